#pragma once
#include "app/activity/zones/QueltZone.h"

namespace Quelt::Creator {

// Brings people back who went into a zone that is closed to them: to where they were last allowed to be, or, if it
// closed around them, to the nearest floor that is open.
class ZoneKeepOut final : public Component {
 public:
  static constexpr double MessageEvery = 4, Glide = 0.3;  // seconds
  static bool Closed(const QueltZone& zone);              // to who plays here
  static bool Allowed(const QueltZone& zone);             // they may go in though others may not
  static bool Bars(Vector3 from, Vector3 to);             // a closed zone lies on the way

  void Look();
  void OnCreate() override;
  void OnFrame() override;

 private:
  static const QueltZone* ClosedAt(Vector3 place);
  void Return(QueltZone& zone, Vector3 from, Vector3 to);
  void ForgetWay() { feet_ = std::nullopt; }

  std::optional<Vector3> feet_;     // at the last look
  std::optional<Vector3> allowed_;  // where they were last allowed to be
  struct Glided {
    Vector3 from, to;
    double since;
  };
  std::optional<Glided> glide_;
  double saidAt_ = -100;
};

}  // namespace Quelt::Creator
