/*
 * Switches a room between surroundings that already stand in the scene. SelectEnvironement checks
 * a wish and hands it to the NetView under the name of a call; the handler registered for that
 * name in OnCreate does the switching. Names are passed on in small letters, and currentEnv is
 * kept that way after the first switch.
 */
#include "app/space/surroundings/EnvironementSelector.h"

#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/PlayerMovement.h"
#include "base/Text.h"

void EnvironementSelector::OnCreate() {
  pv = Ref<NetView>(node().Get<NetView>());
  if (pv) pv->view().calls.Add("SelectEnvironementEvent", this, &EnvironementSelector::SelectEnvironementEvent);
}

const EnvironementSelectorClass* EnvironementSelector::Find(std::string_view name) const {
  // Only the stored names are lowered here, so callers must pass small letters: "Garden" is found
  // by "garden", not by "Garden".
  auto found = std::ranges::find(envs, name, [](const auto& one) { return Text::Lower(one.envName); });
  return found == envs.end() ? nullptr : &*found;
}

// An unknown name would replace the environment that newcomers are to see.
void EnvironementSelector::SelectEnvironement(std::string_view name) {
  const std::string wanted = Text::Lower(name);
  if (pv && wanted != currentEnv && Find(wanted)) pv->Keep("SelectEnvironementEvent", wanted);
}

void EnvironementSelector::SelectEnvironementEvent(const std::string& name) {
  // Checked before the loop, which would otherwise switch every environment off for an unknown
  // name.
  if (name == currentEnv || !Find(name)) return;
  for (const auto& one : envs) {
    if (one.envObject) one.envObject->SetActive(Text::Lower(one.envName) == name);
  }
  currentEnv = name;
  // Only now, since the floor is to be tested against the new surroundings.
  KeepOnFloor();
}

// If something stands in their place now, or the ground is gone, people step to the nearest free floor.
void EnvironementSelector::KeepOnFloor() {
  PlayerMovement* person = PlayerMovement::Instance();
  if (!person) return;
  const Vector3 feet = person->node().position();
  if (FreeFloor::At(feet)) return;
  if (const std::optional<Vector3> free = FreeFloor::Near(feet)) person->changeMyPosition(*free);
}

void EnvironementSelectorUI::OnStart() {
  if (envBtn) envBtn->node().SetActive(selector && !selector->IsNull());
}

void EnvironementSelectorUI::SelectEnvironement(std::string_view name) {
  if (selector) selector->SelectEnvironement(name);
}
