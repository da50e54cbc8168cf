#pragma once
#include "base/Only.h"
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
  void OnClickLeaveRoom() { Run(SaveThenAsk()); }
  void LeaveRoom();
  void CancelLeaveRoom();
  void OnClickResetPosition();
  void OnClickMicrophone();
  void changeMicStatus();
  void ShowNames();  // of the space, as `SceneData` has them, and what one does there

  void OnCreate() override;
  void OnStart() override;

 private:
  Routine SaveThenAsk();
  Routine AskLeave();
};
