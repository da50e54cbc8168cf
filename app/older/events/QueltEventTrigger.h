#pragma once
#include <optional>
#include <span>

#include "base/Text.h"
#include "base/data/Record.h"

namespace Quelt::Creator {

// What can happen in an event, when it begins, and on what it may depend. Stored by name.
enum class QueltEventsType : uint8_t {
  None,
  StartAnimation,
  PauseAnimation,
  StopAnimation,
  ResumeAnimation,
  ShowObject,
  HideObject,
  DeleteObject,
  ChangeParent,
  PlayAudio,
  PlayIntegratedAnimation,
  StopIntegratedAnimation,
  AddToCounter,
  SubFromCounter,
  RollDice,
  StartIotSynch,
  StopIotSynch
};
enum class QueltTriggersType : uint8_t {
  ClickObject,
  EnterCollideWithPlayer,
  ExitColliderWithPlayer,
  EnterCollideWithTarget,
  ExitColliderWithTarget
};
enum class QueltConditionType : uint8_t {
  IsCounterBigger,
  IsCounterEqual,
  IsCounterSmaller,
  IsObjectVisible,
  IsObjectHidden
};

// The names of these in their order, and back, whatever their case.
template <class E>
std::span<const std::string_view> NamesOf();
template <class E>
std::string NameOf(E value) {
  return std::string(NamesOf<E>()[static_cast<size_t>(value)]);
}
template <class E>
std::optional<E> ByItsName(std::string_view name) {
  const auto names = NamesOf<E>();
  for (size_t i = 0; i < names.size(); ++i) {
    if (Text::EqualIgnoringCase(names[i], name)) return static_cast<E>(i);
  }
  return std::nullopt;
}

// One step of an event: an effect on an element, or a condition without which the rest isn't done. Elements are named
// by their ids in the backend, so a step outlives its element: undo may bring that back.
struct DoubleTarget {
  bool isEvent = true;               // false: a condition
  std::string kind;                  // the name of a QueltEventsType, or of a QueltConditionType
  std::string target;                // the element it acts on or looks at
  std::string AdditionalTarget;      // the new parent; empty: none
  std::string AdditionalTargetName;  // an animation's name, or a number
  FIELDS(isEvent, kind, target, AdditionalTarget, AdditionalTargetName)

  std::optional<QueltEventsType> Effect() const { return isEvent ? ByItsName<QueltEventsType>(kind) : std::nullopt; }
  std::optional<QueltConditionType> Condition() const {
    return isEvent ? std::nullopt : ByItsName<QueltConditionType>(kind);
  }
  bool operator==(const DoubleTarget&) const = default;
};

// A rule that its makers gave to an element: when this happens to it, do that.
struct QueltEventTrigger {
  static constexpr const char* Ungrouped = "Ungrouped";
  std::string id, eventName, description;
  std::string groupName;   // events of a group are started and stopped together
  std::string trigger;     // the name of a QueltTriggersType
  std::string mainObject;  // the element that carries it
  std::vector<DoubleTarget> targetObjects;
  bool hideOnStart = false;  // what it acts on is hidden as soon as the event can begin
  bool deleteOnTrigger = true;
  bool isStarted = false;  // it can begin, each time its trigger happens
  int number = 0;          // its place in the room's list
  FIELDS(id, eventName, description, groupName, trigger, mainObject, targetObjects, hideOnStart, deleteOnTrigger,
         isStarted, number)

  std::optional<QueltTriggersType> queltTrigger() const { return ByItsName<QueltTriggersType>(trigger); }
  const std::string& Group() const;
  // As people read them: what came with the program speaks today's language.
  std::string ShownName() const;
  std::string ShownDescription() const;
  static std::string NewId();
  bool operator==(const QueltEventTrigger&) const = default;
};

}  // namespace Quelt::Creator
