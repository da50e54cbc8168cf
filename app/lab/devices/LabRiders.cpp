/*
 * Finds the nodes that go along with a thing of the lab: a rack brings the glasses at its slots,
 * and a glass brings its thermometers and stoppers. Add serves both the listener on CarryRules and
 * the constructor, so that carrying and putting down agree on what belongs together.
 */
#include "app/lab/devices/LabRiders.h"

#include "app/lab/core/LabParts.h"
#include "app/lab/devices/LabThermometer.h"
#include "app/lab/glass/LabContainer.h"
#include "app/lab/glass/LabStopper.h"
#include "app/space/carrying/CarryRules.h"

namespace Quelt::Interactables {

namespace {

void AddOfGlass(const LabContainer& glass, std::vector<Node*>& into) {
  for (LabThermometer* one : LabThermometer::Present()) {
    if (one->In() == &glass) into.push_back(&one->node());
  }
  for (LabStopper* one : LabStopper::Present()) {
    if (one->Closes() == &glass) into.push_back(&one->node());
  }
}

void AddOfRack(Node& rack, std::vector<Node*>& into) {
  constexpr float Inside = 0.015f;  // metres from its place
  std::vector<Node*> slots;
  LabParts::FindAll(rack, "_Slot_", slots);
  // Glasses are matched to the rack by position: one 1 cm from a slot goes along, one 2 cm away
  // stays behind.
  for (LabContainer* glass : LabContainer::Present()) {
    const Vector3 at = glass->node().position();
    if (std::ranges::none_of(slots, [&](const Node* slot) { return Distance(slot->position(), at) < Inside; }))
      continue;
    into.push_back(&glass->node());
    AddOfGlass(*glass, into);
  }
}

void Add(const Node& thing, std::vector<Node*>& into) {
  const auto* lab = thing.Get<LabObject>();
  if (lab && lab->kind == "rack") AddOfRack(lab->node(), into);
  if (const auto* glass = thing.Get<LabContainer>()) AddOfGlass(*glass, into);
}

}  // namespace

LabRiders::LabRiders(const Node& carried) {
  std::vector<Node*> riders;
  Add(carried, riders);
  all_.assign(riders.begin(), riders.end());
  // Add lists only the companions, so the thing itself joins here; otherwise Has would miss its
  // own parts.
  all_.push_back(&carried);
}

bool LabRiders::Has(const Node& part) const {
  return std::ranges::any_of(all_, [&](const Node* one) { return part.IsBelow(*one); });
}

void LabRiders::Boot() { CarryRules::Riders->Listen(Action<const Node&, std::vector<Node*>&>(&Add)); }

}  // namespace Quelt::Interactables
