#pragma once
#include "app/activity/hunts/QueltHunt.h"
#include "app/interface/notices/ScreenCard.h"

namespace Quelt::Creator {

// Says how far the hunts are that run now: two of them at most. Also looks after what one sees of them in the space.
class HuntCard final : public Component {
 public:
  static constexpr size_t Most = 2;
  void OnCreate() override;
  void OnFrame() override;
  static std::string OnWrist();  // for a headset: the first that isn't done

 private:
  void Redraw();
  void Fill(UI::ScreenCard& card, const QueltHunt& hunt);
  std::vector<Ref<UI::ScreenCard>> cards_;
  bool stale_ = true;
  double next_ = 0;
  size_t running_ = 0;
};

}  // namespace Quelt::Creator
