/*
 * Turns a piece to the object's "angle" at an even speed. To asks for the deed "turn", DoTurn
 * stores the snapped angle, and OnLab takes it as the wanted one, which OnFrame approaches. Try
 * sets only the wanted angle, on this device.
 */
#include "app/lab/core/LabTurn.h"

#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEvents.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

namespace {

constexpr float Speed = 360;  // degrees a second

float Folded(float angle) {  // -180 up to, but not including 180
  const float turned = angle + 180;
  // 270 becomes 450, less 360 is 90, less 180 is -90.
  return turned - std::floor(turned / 360) * 360 - 180;
}

Json DoTurn(LabDeed& deed) {
  constexpr float Most = 3600;  // what is beyond that, nobody has dragged
  const std::optional<double> angle = AsNumber(PartOf(deed.with, "angle"));
  // The empty result tells To that nothing was turned, and it raises no event.
  if (!deed.lab().MovementAllowsTurn() || !angle || std::abs(*angle) > Most) return {};
  deed.lab().Force("angle", LabTurn::Snap(deed.lab(), static_cast<float>(*angle)));
  return true;
}

}  // namespace

void LabTurn::Boot() { LabDeeds::Add("turn", &DoTurn); }

float LabTurn::Step(const LabObject& lab) {
  const std::string step = lab.Text("step");
  return step == "1" ? 1 : step == "5" ? 5 : step == "15" ? 15 : 0;
}

// To the nearest step or tenth of a degree; halves go to the even one.
float LabTurn::Snap(float step, float angle) {
  const float folded = Folded(angle);
  // With steps of 15, 352 folds to -8 and gives -15. Rounding can reach 180 itself: 179 does.
  if (step > 0) return std::nearbyint(folded / step) * step;
  return static_cast<float>(std::nearbyint(double{folded} * 10) / 10);
}

void LabTurn::To(LabObject& lab, float angle) {
  LabDeeds::Ask(lab, "turn", {{"angle", angle}}, {&lab, [&lab](const Json& turned) {
                                                    if (!turned.is_null())
                                                      (*LabEvents::ParamChanged)(lab, "angle",
                                                                                 Creator::QueltCreatorNet::Me());
                                                  }});
}

void LabTurn::Try(const LabObject& lab, float angle) {
  auto* turn = lab.node().Below<LabTurn>();
  if (!turn) return;
  turn->wanted_ = Snap(lab, angle);
  turn->Wake();
}

void LabTurn::OnCreate() {
  if (!part) part = node();
  rest_ = part->localRotation();
  Rest();
}

void LabTurn::OnLab(LabObject& lab, const LabChange& change) {
  if (!change.Has("angle")) return;
  wanted_ = lab.Number("angle");
  // A change of everything shows the angle at once, without a visible turn.
  if (change.Everything()) {
    shown_ = *wanted_;
    Apply();
  } else {
    Wake();
  }
}

void LabTurn::OnFrame() {
  // The short way round: from 170 to -170 it is 20 degrees on through 180, not 340 back.
  const float left = -Folded(*shown_ - *wanted_), most = Speed * Clock::Delta();
  if (std::abs(left) <= most) {
    shown_ = *wanted_;
    Rest();
  } else {
    shown_ = *shown_ + std::copysign(most, left);
  }
  Apply();
}

void LabTurn::Apply() {
  if (!part) return;
  const Node* parent = part->parent();
  // Upright in the parent's own frame, so a tilted parent doesn't tilt the axis.
  const Vector3 up = parent ? parent->rotation().Inverse() * Up : Up;
  // Each time from the rest rotation, so rounding errors don't add up.
  part->SetLocalRotation(Quaternion::Around(up, -*shown_) * *rest_);
}

}  // namespace Quelt::Interactables
