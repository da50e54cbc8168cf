#pragma once
#include "engine/animation/Tween.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Graphic.h"

namespace Quelt::UI {

// The few movements that all panels share, as long as the theme says, in real time. Who prefers less motion sees
// only their ends. Each first stops what still moves its target. The answer is none where nothing was started.
class QueltMotion {
 public:
  static constexpr std::string_view ReducedMotionPref = "QUELT.ReducedMotion";
  static bool Reduced();
  static void SetReduced(bool reduced);
  static float Fast();
  static float Normal();
  static float Slow();

  // Durations below 0 stand for the usual one.
  static Ref<Tween> FadeIn(Group* group, float seconds = -1, float delay = 0);
  static Ref<Tween> FadeOut(Group* group, bool deactivate = false, float seconds = -1);
  static Ref<Tween> Rise(Box* box, float distance = 24, float delay = 0, float seconds = -1);
  static Ref<Tween> Pop(Node* node, float strength = 0.06f);
  static Ref<Tween> ScaleTo(Node* node, float scale, float seconds = -1);
  static Ref<Tween> MoveTo(Box* box, Vector2 position, float seconds = -1);
  static Ref<Tween> Nudge(Box* box);
  static Ref<Tween> ColorTo(Graphic* graphic, const Color& color, float seconds = -1);

  static Vector2 GoalOf(const Box& box);  // where it stands once a movement that still runs has ended
  // Lays out what places the box, so that its position can be read; answers the topmost group that does.
  static Box* SettleLayout(Box* box);
  static Box* LayoutRootAbove(Box* box);
};

// Slides its panel in from an edge each time it is shown.
class QueltSlideIn final : public Component {
 public:
  enum class Edge : int32_t { Right, Left, Bottom, Top };
  Edge from = Edge::Right;
  float distance = 48;
  void OnEnable() override;
};

// A background picture that drifts and breathes slowly, and leans away from the mouse.
class QueltParallax final : public Component {
 public:
  float driftDistance = 24, driftDuration = 19, breath = 0.03f, breathDuration = 12;
  float pointerDistance = 16, pointerEasing = 2.5f;

  void OnCreate() override;
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  Vector2 WantedLean() const;
  Vector2 home_, lean_;
  Vector3 baseScale_ = One;
  Live<float> drift_, breathing_;  // 0 to 1
  Live<Ref<Tween>> driftTween_, breathTween_;
};

}  // namespace Quelt::UI
