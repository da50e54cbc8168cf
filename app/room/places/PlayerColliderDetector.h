#pragma once
#include "engine/physics/Contacts.h"

// Does something when the person who plays here walks into its colliders, which are triggers: at once, or after asking.
class PlayerColliderDetector final : public Component {
 public:
  static constexpr float AskAgain = 5;  // seconds
  Event<Node&> EventToTrigger;          // with who came
  Event<> confirmEvent, declineEvent;
  std::string titlePopUp, descriptionPopUp;  // keys
  bool canActivatePopUpAgain = true, useConfirm = false;

  void OnCreate() override;

 private:
  void Came(const Contact& contact);
  Routine Pause();
};
