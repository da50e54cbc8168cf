#pragma once
#include "app/room/InteractionsManager.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Events.h"

// Lays its buttons out on a circle, the first one at the top, around the one that closes it.
class QueltReactionWheel final : public Component {
 public:
  float radius = 250, spoke = 150, centre = 110;  // in units of the canvas
  float from = 90;                                // degrees, against the clock from the right
  std::string middleName = "Middle";
  std::vector<std::string> notSpokes{"Backdrop"};

  // A closed one, with the first four of them.
  static QueltReactionWheel& Build(Node& parent, const std::vector<InteractionAnimation>& reactions);
  void Lay();
  static bool IsOpen() { return *open_; }
  void OnEnable() override {
    counted_ = -1;
    aside_.reset();
    *open_ = true;
  }
  void OnDisable() override { *open_ = false; }
  void OnLateFrame() override;

 private:
  std::vector<Node*> Spokes() const;
  float BesideOneself(Vector2 screen, float down) const;
  int counted_ = -1;
  std::optional<float> aside_;  // of the middle of the screen
  static inline PerRun<bool> open_;
};

// A button of the wheel: grows and shows its ring under the pointer.
class QueltReactionSpoke final : public Component, public EnterHandler, public ExitHandler {
 public:
  Ref<Node> ring;
  float hoverScale = 1.08f;
  void OnEnable() override;
  void OnDisable() override;
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;

 private:
  std::optional<Vector3> rest_;
};

// Says which reaction a button plays.
class InteractionElement final : public Component {
 public:
  int32_t animID = 0;
  void onClick();
};
