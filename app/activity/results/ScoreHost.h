#pragma once
#include "app/activity/results/HostPeople.h"
#include "base/Only.h"

namespace Quelt::Creator {

class PastSessions;

// The window of whoever leads a session: the class at work, and the sessions of the past.
class ScoreHost final : public Component {
 public:
  static void Boot();
  static void Open(std::string_view tab = "people");
  static void Close();
  static bool IsOpen();

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Build();
  void ShowSession();  // how long it runs, and whether one can end it
  static Task<> AskEnd();
  void HearEnded();

  static inline Only<ScoreHost> instance_;
  Own<Studio> studio_;
  Own<HostPeople> people_;
  Own<PastSessions> past_;
  Ref<QueltButton> end_;
  Ref<::Label> state_;
  std::string said_, asked_;  // asked_: the session that is to end
};

}  // namespace Quelt::Creator
