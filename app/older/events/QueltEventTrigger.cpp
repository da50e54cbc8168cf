/*
 * Supplies the stored names of the event enums, and the group, shown texts and new ids of events.
 * NameOf uses an enum's value as the index into these lists and ByItsName turns the index back
 * into the value, so each list has to keep exactly the order and length of its enum.
 */
#include "app/older/events/QueltEventTrigger.h"

#include <array>

#include "app/interface/kit/QueltLoc.h"
#include "base/Random.h"

namespace Quelt::Creator {

template <>
std::span<const std::string_view> NamesOf<QueltEventsType>() {
  // RollDice has the value 14 and so must be names[14]. A value added to the enum but not here
  // would make NameOf read past the end, or give its neighbours' names to others.
  static constexpr std::array<std::string_view, 17> names{"None",
                                                          "StartAnimation",
                                                          "PauseAnimation",
                                                          "StopAnimation",
                                                          "ResumeAnimation",
                                                          "ShowObject",
                                                          "HideObject",
                                                          "DeleteObject",
                                                          "ChangeParent",
                                                          "PlayAudio",
                                                          "PlayIntegratedAnimation",
                                                          "StopIntegratedAnimation",
                                                          "AddToCounter",
                                                          "SubFromCounter",
                                                          "RollDice",
                                                          "StartIotSynch",
                                                          "StopIotSynch"};
  // The span only points at the array, which therefore has to be static.
  return names;
}

template <>
std::span<const std::string_view> NamesOf<QueltTriggersType>() {
  // The spelling is uneven, "EnterCollide" beside "ExitCollider", but records are matched by these
  // texts and only case is ignored: evening it out would leave stored triggers unrecognised.
  static constexpr std::array<std::string_view, 5> names{"ClickObject", "EnterCollideWithPlayer",
                                                         "ExitColliderWithPlayer", "EnterCollideWithTarget",
                                                         "ExitColliderWithTarget"};
  return names;
}

template <>
std::span<const std::string_view> NamesOf<QueltConditionType>() {
  static constexpr std::array<std::string_view, 5> names{"IsCounterBigger", "IsCounterEqual", "IsCounterSmaller",
                                                         "IsObjectVisible", "IsObjectHidden"};
  return names;
}

const std::string& QueltEventTrigger::Group() const {
  // The method returns a reference, so the fallback needs a string that outlives the call.
  static const std::string ungrouped = Ungrouped;
  return groupName.empty() ? ungrouped : groupName;
}

std::string QueltEventTrigger::ShownName() const { return UI::QueltDefaultNames::Show(eventName); }
std::string QueltEventTrigger::ShownDescription() const { return UI::QueltDefaultNames::Show(description); }

// As stored events have them: a GUID, followed by seven digits.
std::string QueltEventTrigger::NewId() {
  // The lower bound keeps the number at seven digits, without leading zeros to fill in.
  return Secure::Id() + std::to_string(Random::Shared().Whole(1000000, 9999999));
}

}  // namespace Quelt::Creator
