/*
 * Works out from positions alone which glass a stopper closes and which one catches its gas.
 * Neither is stored, so the answers follow as soon as something is moved. While the stopper is
 * shown, Look runs on each tick of LabRunner and draws the hose to match Receiver.
 */
#include "app/lab/glass/LabStopper.h"

#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/glass/LabContainer.h"
#include "engine/render/LineRenderer.h"

namespace Quelt::Interactables {

void LabStopper::OnShown() { LabRunner::Ticks->Listen(this, &LabStopper::Look); }

void LabStopper::OnHidden() { LabRunner::Ticks->Stop(this); }

void LabStopper::OnStart() { gasOut_ = LabParts::Find(&node(), "_GasOut"); }

LabContainer* LabStopper::Closes() const {
  // The stopper must sit within 12 mm of the mouth to count as closing it.
  const auto closed = [&](const LabContainer* glass) { return Distance(glass->Mouth(), node().position()) < 0.012f; };
  auto found = std::ranges::find_if(LabContainer::Present(), closed);
  return found == LabContainer::Present().end() ? nullptr : *found;
}

LabContainer* LabStopper::Receiver() const {
  if (!gasOut_) return nullptr;
  return LabContainer::Below(gasOut_->position(), Closes(), HoseReach);
}

LabContainer* LabStopper::ReceiverOf(const LabContainer& source) {
  for (const LabStopper* stopper : Present()) {
    if (stopper->Closes() == &source) return stopper->Receiver();
  }
  return nullptr;
}

std::optional<Quaternion> LabStopper::TurnToGlass() const {
  const LabContainer* closed = Closes();
  if (!closed || !gasOut_ || Receiver()) return {};
  const Vector3 from = node().position(), arm = gasOut_->position() - from;
  const auto heading = [](Vector3 way) { return std::atan2(way.x, way.z) * ToDegrees; };
  std::optional<Quaternion> turn;
  float nearest = std::numeric_limits<float>::max();
  for (const LabContainer* glass : LabContainer::Present()) {
    const Vector3 way = glass->Mouth() - from;
    const float away = std::hypot(way.x, way.z);
    // Turns about the vertical only, by the difference of headings: a tube that points to 30° and
    // a glass at 75° give 45°.
    const Quaternion turned = Quaternion::Around(Up, heading(way) - heading(arm));
    if (glass == closed || !glass->Receives() || away >= nearest) continue;
    // Tries where the tube's end would be after the turn; of the glasses that pass, the nearest on
    // the level wins.
    if (!glass->UnderOpening(from + turned * arm, HoseReach)) continue;
    nearest = away;
    turn = turned * node().rotation();
  }
  return turn;
}

void LabStopper::Look() {
  const LabContainer* receiver = Receiver();
  if (!receiver) {
    if (hose_) hose_->SetEnabled(false);
    return;
  }
  if (!hose_) {
    hose_ = Ref<LineRenderer>(node().AddChild("Hose").Add<LineRenderer>([](LineRenderer& line) {
      constexpr Color Rubber{0.86f, 0.74f, 0.58f, 0.85f};
      line.SetLook({.startWidth = 0.006f, .endWidth = 0.006f, .startColor = Rubber, .endColor = Rubber, .corners = 3});
      line.SetMaterial(Material::Of("Sprites/Default"));
    }));
  }
  const Vector3 from = gasOut_->position(), end = receiver->HoseEnd(from);
  // The bend lies straight above the hose's end, 1 cm over the rim or higher, so that the hose
  // enters from above, but never higher than the outlet. With the rim at 0.15, the end below it
  // and the outlet at 0.30, it is at 0.16.
  const float over = std::min(from.y, std::max(end.y, receiver->Mouth().y + 0.01f));
  const Vector3 points[]{from, {end.x, over, end.z}, end};
  hose_->SetEnabled(true);
  if (!std::ranges::equal(hose_->points(), points)) hose_->SetPoints({std::begin(points), std::end(points)});
}

}  // namespace Quelt::Interactables
