#pragma once
#include "app/people/headset/QueltXRRig.h"
#include "base/AnyOf.h"
#include "engine/physics/Physics.h"
#include "engine/physics/WorldPointer.h"

class LineRenderer;
class RayModule;

// Makes a headset's hand what the mouse is on a flat screen: things in the world hear when it points at them, presses,
// drags and lets go. The hand that pressed last is the one that counts.
class QueltXRPointerBridge final : public Component {
 public:
  static constexpr float Reach = 40;  // metres
  static constexpr int RaySortingOrder = 32600;
  static constexpr int Order = -60;  // whoever walks asks what the stick does
  static QueltXRPointerBridge& Attach(QueltXRRig& rig);

  // Asked when somebody presses and points at nothing they could use. Who says yes has used the press: people who sit
  // get up.
  static inline PerRun<AnyOf<>> PressedAir;

  // Asked what a hand points at: its grip would take it.
  static inline PerRun<AnyOf<Hand, const Physics::Hit&>> Takes;

  bool ScrollsWithRightStick() const { return scrolls_; }
  Hand active() const { return active_; }
  Node* hovered() const { return hovered_.Get(); }

  void OnCreate() override;
  void OnFrame() override;

 private:
  bool OnInterface(Hand hand) const;
  bool Meet(Hand hand, Physics::Hit& hit) const;
  void Hover(Node* target, Node* body);
  void LetGo();  // of what is pressed
  void ReadTriggers();
  void DrawRay(Hand hand);
  bool FindScroll() const;
  static void Tell(const Ref<Node>& thing, const Ref<Node>& body, PointerTarget::Message message);
  static bool Used(Node* thing);

  Ref<QueltXRRig> rig_;
  Ref<RayModule> rays_;
  Ref<LineRenderer> lines_[2];
  Ref<Node> hovered_, hoveredBody_, pressed_, pressedBody_;
  Hand active_ = Hand::Right;
  bool held_[2] = {false, false}, went_[2] = {false, false}, scrolls_ = false;
};
