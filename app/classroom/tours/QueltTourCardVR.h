#pragma once
#include "app/classroom/tours/CoachCard.h"
#include "app/interface/kit/ProgressBar.h"
#include "base/Event.h"
#include "engine/animation/Tween.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Tutorial {

// The card of a tour for who wears a headset. It floats before them, and follows once they look elsewhere.
class QueltTourCardVR final : public Component {
 public:
  static constexpr float Distance = 1.3f, Drop = 0.12f, FollowAngle = 32, Scale = 0.00115f;
  static QueltTourCardVR& Create();

  void Show(const CoachCard& content);
  void LeaveInSight(Vector3 light) { light_ = light; }  // it stands beside what it speaks of, until the next `Show`
  void Celebrate();
  void Hide() { node().SetActive(false); }
  Event<> LeaveRequested, StepSkipRequested;

  void OnCreate() override;
  void OnLateFrame() override { Place(false); }
  // The card's next place, for eyes that look along `heading`; none: it stays. `apart`: from the light, in degrees.
  static std::optional<Vector3> Wanted(Vector3 eyes, Vector3 heading, Vector3 card, bool following,
                                       const std::optional<Vector3>& light = {}, float apart = 22);

 private:
  void BuildHeader(Node& card);
  void BuildFooter(Node& card);
  void FillKeys(const std::vector<KeyCap>& keys);
  void Place(bool snap);

  Ref<Node> card_, keys_, skipStep_;
  Ref<Image> icon_;
  Ref<UI::ProgressBar> progress_;
  Ref<Label> eyebrow_, counter_, line_;
  std::optional<Vector3> light_;
  bool following_ = false;
};

}  // namespace Quelt::Tutorial
