#pragma once
#include "app/people/headset/QueltXRRig.h"
#include "engine/scene/Scene.h"

class QueltVirtualScreen;

// Everything that is there for who wears a headset, in all scenes: their body, the panel with the flat screens, the
// keyboard. Their eyes are the only camera that shows the world, and their ears the only ones that hear it.
class QueltXRSession final : public Component {
 public:
  static constexpr std::string_view RigResource = "QUELT/VR/QueltXRRig";
  static inline Only<QueltXRSession> Instance;  // none on other devices
  static void Boot();                           // if this is a headset
  static QueltXRSession* Ensure();
  static void Recentre();
  // Told once, when the rig is there: others add what belongs to it.
  static inline PerRun<Event<QueltXRRig&>> Made;

  QueltXRRig* Rig() const { return rig_.Get(); }
  QueltVirtualScreen* Screen() const { return screen_.Get(); }

  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnSceneLoaded(Scene& scene, SceneMode mode);
  void SeeAndHearAlone(Scene& scene);
  Ref<QueltXRRig> rig_;
  Ref<QueltVirtualScreen> screen_;
  Ref<Node> floor_;  // to stand on between rooms
};
