#pragma once
#include "app/interface/panels/Studio.h"

class RoomPlayer;

namespace Quelt::Creator {

// What a host can do for one person: show the way, tick off a task, send a hint or a message, give points, go there.
class HostHelp final : public Object {
 public:
  static constexpr const char* Message = "score.message";
  static void Boot();
  explicit HostHelp(Studio& studio) : studio_(studio) {}
  void Build(RoomPlayer& player);
  void Refresh();  // what the person is at now

 private:
  RoomPlayer* Player() const;  // none once they have left
  void BuildPoints(Node& body);
  void Give(float sign);
  void Send();
  void ShowTheWay();
  void TickOff();
  void SendHint();
  void GoTo();
  Task<> BeginAgain();
  void Told(const char* key, std::vector<std::string> more = {}) const;

  Studio& studio_;
  int32_t person_ = 0;
  Ref<::Label> task_, since_;
  Ref<TextField> message_, amount_, why_, hint_;
  Ref<QueltButton> guide_, complete_;
  std::string offered_;  // the hint that the task has
  std::vector<std::string> scores_;
  int score_ = 0;
};

}  // namespace Quelt::Creator
