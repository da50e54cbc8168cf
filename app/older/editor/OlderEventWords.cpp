/*
 * Turns stored names of triggers, steps and groups into localized words, and tells which elements
 * a step can target and what else it needs. A step's kind is looked up among effects or
 * conditions, depending on isEvent; an unknown kind keeps its raw name and gets no extra and no
 * special filter. List builds on FilterOf, which in turn asks ExtraOf, so a step that works with a
 * counter is offered counters alone.
 */
#include "app/older/editor/OlderEventWords.h"

#include "app/activity/animations/AnimationSystem.h"
#include "app/activity/counters/CounterVariable.h"
#include "app/activity/counters/DiceRoller.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

namespace {

// A kind that this program doesn't know keeps its name.
std::string Words(std::string_view group, std::string_view name) {
  // An effect named RollDice is looked up as "events.older.effect.RollDice".
  const std::string key = "events.older." + std::string(group) + "." + std::string(name);
  return UI::QueltLoc::Exists(key) ? UI::QueltLoc::Get(key) : std::string(name);
}

using Keep = ObjectSelectorRegistry::Keep;

template <class T>
bool Has(Node& thing) {
  return thing.Get<T>() != nullptr;
}

Keep FilterOf(bool isEvent, std::string_view kind) {
  // Comes before the test of isEvent because conditions can need a counter as well as effects.
  if (EventTargets::ExtraOf(isEvent, kind) == EventTargets::Extra::Value) return &Has<CounterVariable>;
  if (!isEvent) return {};
  switch (ByItsName<QueltEventsType>(kind).value_or(QueltEventsType::None)) {
    case QueltEventsType::PlayAudio:
      // Uses the element without a null check, so it relies on List testing for RuntimeMadeObject
      // before it calls the filter.
      return [](Node& thing) { return thing.Get<RuntimeMadeObject>()->mytype == "myaudio"; };
    case QueltEventsType::StartAnimation:
    case QueltEventsType::PauseAnimation:
    case QueltEventsType::StopAnimation:
    case QueltEventsType::ResumeAnimation:
      // An element whose system holds no animations has nothing to start or stop and isn't
      // offered.
      return [](Node& thing) {
        const auto* system = thing.Get<AnimationSystem>();
        return system && !system->animations.empty();
      };
    case QueltEventsType::RollDice: return [](Node& thing) { return Rollable::Of(thing) != nullptr; };
    default: return {};
  }
}

}  // namespace

std::string OlderEventWords::Group(const std::string& name) {
  return name == QueltEventTrigger::Ungrouped ? UI::QueltLoc::Get("events.older.ungrouped")
                                              : UI::QueltDefaultNames::Show(name);
}

std::string OlderEventWords::Trigger(std::string_view name) { return Words("trigger", name); }

std::string OlderEventWords::Step(bool isEvent, std::string_view kind) {
  return Words(isEvent ? "effect" : "condition", kind);
}

std::string OlderEventWords::FirstStep(const QueltEventTrigger& event) {
  return event.targetObjects.empty() ? "" : Step(event.targetObjects.front());
}

EventTargets::Extra EventTargets::ExtraOf(bool isEvent, std::string_view kind) {
  if (!isEvent) {
    const auto condition = ByItsName<QueltConditionType>(kind);
    const bool counts = condition == QueltConditionType::IsCounterBigger ||
                        condition == QueltConditionType::IsCounterEqual ||
                        condition == QueltConditionType::IsCounterSmaller;
    return counts ? Extra::Value : Extra::None;
  }
  switch (ByItsName<QueltEventsType>(kind).value_or(QueltEventsType::None)) {
    case QueltEventsType::ChangeParent: return Extra::Parent;
    case QueltEventsType::StartAnimation: return Extra::Animation;
    case QueltEventsType::AddToCounter:
    case QueltEventsType::SubFromCounter: return Extra::Value;
    default: return Extra::None;
  }
}

std::vector<EventTargets::Choice> EventTargets::List(bool isEvent, std::string_view kind) {
  const Keep wanted = FilterOf(isEvent, kind);
  // The order of these tests matters, as wanted may use the element unchecked. An empty wanted
  // lets through whatever passes the others.
  const Keep keep = [&](Node& thing) {
    const auto* element = thing.Get<RuntimeMadeObject>();
    return element && !element->objectApiID.empty() && !element->beingDeleted && (!wanted || wanted(thing));
  };
  std::vector<Choice> choices;
  // Names are matched to elements by position: the nth element kept here gets the nth name. This
  // needs the same filter in both places and the same order of elements; the size check keeps the
  // index within names.
  const std::vector<std::string> names = ObjectSelectorRegistry::GetDisplayNames(keep);
  for (Node* thing : ObjectSelectorRegistry::GetAll()) {
    if (keep(*thing) && choices.size() < names.size())
      choices.push_back({thing->Get<RuntimeMadeObject>()->objectApiID, names[choices.size()]});
  }
  return choices;
}

std::vector<std::string> EventTargets::AnimationsOf(std::string_view target) {
  const RuntimeMadeObject* element = RuntimeMadeObject::WithId(target);
  // An unknown target and one without animations both give an empty list.
  const auto* system = element ? element->node().Get<AnimationSystem>() : nullptr;
  return system ? system->Names() : std::vector<std::string>();
}

std::string EventTargets::NameOf(std::string_view id) {
  // An element that is being deleted counts as gone, though it can still be found by its id.
  const RuntimeMadeObject* element = id.empty() ? nullptr : RuntimeMadeObject::WithId(id);
  return element && !element->beingDeleted ? ObjectSelectorRegistry::LabelOf(&element->node()) : "";
}

}  // namespace Quelt::Creator
