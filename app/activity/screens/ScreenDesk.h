#pragma once
#include "app/activity/screens/QueltObjectScreen.h"

namespace Quelt::Creator {

// Hears for the screens of a room what is shown on them, and makes its pictures, films and PDFs screens too.
class ScreenDesk final : public Component {
 public:
  static constexpr double MediaSeconds = 2;
  static bool ByScript(const RoomPlayer* by);  // may show something to others
  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnRoomChanged(const RoomTable& changes);
  void AdoptMedia();
  void OnRecordChanged(std::string_view kind, RuntimeMadeObject& element);
  int content_ = -1;
  bool waits_ = false;
  double nextMedia_ = 0;
};

}  // namespace Quelt::Creator
