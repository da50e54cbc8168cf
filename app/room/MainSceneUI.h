#pragma once
#include <functional>

#include "base/Only.h"
#include "base/Task.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Label.h"

// The interface of a room: where one is, and the way out.
class MainSceneUI final : public Component {
 public:
  static inline Only<MainSceneUI> Instance;
  static void Build(Node& root);

  Ref<Group> upperMenu;
  Ref<Node> leftMenu, reactions;
  Ref<Node> micMute, micUnmute;  // shown while the microphone is on, and while it is off
  Ref<Label> sceneName, modeName;

  // Features that need the whole screen hide the rest, and may hold the person still meanwhile.
  void enableAllUI(bool show, bool controlMovement, bool controlRotation);
  void enableUpperMenu(bool usable) { upperMenu->SetInteractable(usable); }
  void enableRotation();
  // Features add questions for people who are about to leave; they are asked one after another. False: the person
  // stays.
  static void AskBeforeLeaving(std::function<Task<bool>()> ask);
  static Task<bool> MayLeave();  // asks all that, for whatever leads out of the room
  static bool MayClose();        // the same before the program ends, which it does after the answers
  void OnClickLeaveRoom() { Run(AskAll()); }
  void AskLeave();
  void LeaveRoom();
  void CancelLeaveRoom();
  void OnClickResetPosition();
  void OnClickMicrophone();
  void changeMicStatus();
  void ShowNames();  // of the space, as `SceneData` has them

  void OnCreate() override;
  void OnStart() override;

 private:
  Routine AskAll();
  Routine AskInPopup();
};
