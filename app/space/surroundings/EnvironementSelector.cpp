#include "app/space/surroundings/EnvironementSelector.h"

#include "app/people/moving/PlayerMovement.h"
#include "base/Text.h"

void EnvironementSelector::OnCreate() {
  pv = Ref<NetView>(node().Get<NetView>());
  if (pv) pv->view().calls.Add("SelectEnvironementEvent", this, &EnvironementSelector::SelectEnvironementEvent);
}

const EnvironementSelectorClass* EnvironementSelector::Find(std::string_view name) const {
  auto found = std::ranges::find(envs, name, [](const auto& one) { return Text::Lower(one.envName); });
  return found == envs.end() ? nullptr : &*found;
}

// What nobody has would take the place of what newcomers are to see.
void EnvironementSelector::SelectEnvironement(std::string_view name) {
  const std::string wanted = Text::Lower(name);
  if (pv && wanted != currentEnv && Find(wanted)) pv->Keep("SelectEnvironementEvent", wanted);
}

void EnvironementSelector::SelectEnvironementEvent(const std::string& name) {
  constexpr float AboveNewGround = 4;
  if (name == currentEnv || !Find(name)) return;
  for (const auto& one : envs) {
    if (one.envObject) one.envObject->SetActive(Text::Lower(one.envName) == name);
  }
  currentEnv = name;
  if (PlayerMovement* person = PlayerMovement::Instance())
    person->changeMyPosition(person->node().position() + Up * AboveNewGround);
}

void EnvironementSelectorUI::OnStart() {
  if (envBtn) envBtn->node().SetActive(selector && !selector->IsNull());
}

void EnvironementSelectorUI::SelectEnvironement(std::string_view name) {
  if (selector) selector->SelectEnvironement(name);
}
