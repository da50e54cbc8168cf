/*
 * Gives scripts two blocks, one that links a counter to a variable and one that rolls dice, with
 * the dropdown lists of things they can name. Link checks target, component and variable in turn
 * and stops with a warning at the first that fails. Roll starts the throw and can hold the script
 * until the dice have landed.
 */
#include "app/activity/counters/CounterBlocks.h"

#include "app/activity/counters/CounterVariable.h"
#include "app/activity/counters/DiceRoller.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

// A plain name means a variable of the script's own page first.
void Link(ScriptRun run, Choice target, Choice variable) {
  const auto skip = [](const std::string& why) { Log::Warning("[LinkCounterToVariable] " + why); };
  const Node* thing = target.empty() ? nullptr : ObjectSelectorRegistry::GetObject(target);
  if (!thing) return skip("No object named '" + target + "' in selector registry.");
  auto* counter = thing->Get<CounterVariable>();
  if (!counter) return skip("Target '" + thing->name + "' has no CounterVariable component.");
  const Variable* found = VariableLabel::Resolve(variable, run.Context ? run.Context->PageVariables.Get() : nullptr);
  if (!found) return skip("Variable '" + variable + "' not found in any scope; skipping.");
  // CounterVariable::Find takes the reserved page id as a sign to look in the scene alone.
  counter->LinkToVariable(found->Key,
                          found->IsSceneScope ? std::string(SceneVariablesManager::ReservedPageId) : found->PageId);
}

class Landing final : public Object {
 public:
  explicit Landing(Rollable& dice) {
    dice.landed.Listen(Action<>(this, [this] { over = true; }));
  }
  bool over = false;
};

Task<> Roll(ScriptRun run, Choice target, std::optional<Choice> wait) {
  constexpr double Longest = 10;  // seconds
  const Node* thing = run.Target(target, "Roll");
  Rollable* dice = thing ? Rollable::Of(*thing) : nullptr;
  if (!dice) co_return;
  // Listens before Roll is called, so that a landing can't be missed.
  const auto landing = Make<Landing>(*dice);
  dice->Roll();
  if (!wait || !WaitChosen(wait)) co_return;
  // A roll that never lands holds the script for about ten seconds. The loop looks at landing and
  // no longer at dice, which may be gone by then.
  const double until = Clock::Time() + Longest;
  while (!landing->over && Clock::Time() < until) co_await NextFrame(run.Token);
}

template <class T>
void AddList(const char* name) {
  DynamicDropdownRegistry::Register(
      name, ObjectSelectorRegistry::ListOf([](Node& thing) { return thing.Get<T>() != nullptr; }));
}

}  // namespace

void RegisterCounterBlocks() {
  AddList<CounterVariable>("scene_objects.counter");
  // Rollable is no Component, so Of searches for it in place of Get.
  DynamicDropdownRegistry::Register(
      "scene_objects.dice", ObjectSelectorRegistry::ListOf([](Node& thing) { return Rollable::Of(thing) != nullptr; }));
  BlockCommandRegistry::Register("action_link_counter_to_variable", {"target", "variable"}, &Link);
  BlockCommandRegistry::Register("action_roll_dice", {"target", "wait"}, &Roll);
}

}  // namespace Quelt::Creator
