#pragma once
#include "app/activity/controls/QueltControl.h"
#include "app/network/hub/RoomEntries.h"

namespace Quelt::Creator {

// Follows the controls of a room: their states, whoever changes them, and what moves on them. On the device that
// decides it checks the codes of keypads.
class ControlDesk final : public Component {
 public:
  static constexpr const char *SayUsed = "control.used", *AskTry = "control.code", *SayAnswer = "control.codeAnswer",
                              *SayPersonal = "control.personal", *SayAllowed = "control.allow";
  struct Use {
    std::string id;
    std::optional<std::string> item;
    FIELDS(id, item)
  };
  struct Code {
    std::string id, code;
    FIELDS(id, code)
  };
  struct Answer {
    std::string id;
    bool ok = false;
    float wait = 0;  // seconds
    FIELDS(id, ok, wait)
  };
  struct Personal {
    std::string id, state;
    FIELDS(id, state)
  };
  struct Allowed {
    std::string id;
    bool allow = true;
    FIELDS(id, allow)
  };

  static void Boot();
  static void Follow(QueltControl& control);  // until it rests
  static void TellUse(const QueltControl& control, const std::string& item);
  static void AskCode(const QueltControl& control, const std::string& code);
  static bool IsRight(const QueltControl& control, const std::string& code);
  static bool HeldDown();  // a button or a finger

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  static constexpr int Tries = 3;
  static constexpr double Wait = 10;  // seconds
  void Check(RoomPlayer* by, const Code& ask);
  static void PressThing();
  const Own<RoomEntries<std::string>> states_ = Make<RoomEntries<std::string>>(QueltControl::StateKey);
  std::vector<Ref<QueltControl>> moving_;
  int content_ = 0;
  bool editing_ = false;
};

}  // namespace Quelt::Creator
