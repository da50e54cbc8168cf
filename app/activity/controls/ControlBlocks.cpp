/*
 * Gives scripts their blocks for controls: commands that set a state, turn a dial or allow a
 * control, triggers that fire when people use one, and values and lists to choose from.
 * RegisterControlBlocks enters them all under their names. A control and one of its states travel
 * as a single string, which States puts together and Split takes apart again. Whether a control is
 * personal decides whom a command reaches and whether a trigger fires for one person or for the
 * room.
 */
#include "app/activity/controls/ControlBlocks.h"

#include "app/activity/controls/ControlDesk.h"
#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/flow/PersonValues.h"
#include "app/activity/items/ItemUnit.h"
#include "app/activity/items/QueltItems.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/hub/ForPeople.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

constexpr char Between = '|';  // a control and one of its states

// The control is null if none has that id here, and the state is empty if the value names none;
// callers check what they need.
struct Wanted {
  QueltControl* control;
  std::string state;
};
Wanted Split(const std::string& value) {
  // The first separator counts: "door|Open" gives the control "door" and the state "Open", and a
  // state's name may hold further separators, but an id may not. Without one, substr up to npos
  // takes the whole value as the id, so the bare id of a dial works here too.
  const size_t at = value.find(Between);
  return {QueltControl::Find(std::string_view(value).substr(0, at)),
          at == std::string::npos ? "" : value.substr(at + 1)};
}

// ---- what they do

void Set(QueltControl& control, const std::string& state, const std::optional<Choice>& audience, const ScriptRun& run) {
  // A shared control has one state for the whole room, so the audience plays no part.
  if (!control.block().IsPersonal()) return control.SetState(state);
  // Without a list it is for everybody, and one notice through ForPeople does it; with one, each
  // player on it is set by themselves.
  const auto people = CreatorFlowBlocks::PlayersOrAll(audience, run);
  if (!people) {
    const ControlDesk::Personal all{control.Id(), state};
    return ForPeople::Tell(ControlDesk::SayPersonal, all.id, all, std::nullopt);
  }
  for (RoomPlayer* player : *people) control.SetStateFor(player, state);
}

void SetState(ScriptRun run, Choice state, std::optional<Choice> audience) {
  const Wanted wanted = Split(state);
  // A bare id is turned down as well, or the control would be set to an empty state.
  if (!wanted.control || wanted.state.empty())
    return CreatorFlowBlocks::Missing("Set control state", "no such control or state in this scene.");
  Set(*wanted.control, wanted.state, audience, run);
}

// Between two steps too: only hands are held to them.
void SetDial(ScriptRun run, Choice dial, std::optional<float> value, std::optional<Choice> audience) {
  QueltControl* control = QueltControl::Find(dial);
  if (!control) return CreatorFlowBlocks::Missing("Set dial", "no such dial in this scene.");
  const DialRules& rules = control->block().dial;
  // std::clamp needs its lower bound first, and a dial may run downwards: from 10 to 0, a value of
  // 12 becomes 10. A missing value counts as 0 before it is clamped, so a dial from 4 to 10 goes
  // to 4.
  const float kept = std::clamp(value.value_or(0), std::min(rules.from, rules.to), std::max(rules.from, rules.to));
  // A dial keeps its number as the text of its state, which reporter_dial_value parses again.
  Set(*control, Numbers::Shortest(kept), audience, run);
}

void Allow(ScriptRun run, std::optional<Choice> action, Choice control, std::optional<Choice> audience) {
  QueltControl* found = QueltControl::Find(control);
  if (!found) return CreatorFlowBlocks::Missing("Allow control", "no such control in this scene.");
  // Whatever isn't "block" allows, a missing action too; case and spaces around it don't matter.
  const bool allow = !Text::EqualIgnoringCase(Text::Trim(action.value_or(Choice())), "block");
  const Audience whom = ScriptAuthority::ParseAudience(audience.value_or(Choice()), Audience::Everyone);
  // Offline there is nobody to pick out, so any audience is handled as everyone, without a list.
  if (whom.Kind == Audience::Kinds::Everyone || !QueltCreatorNet::Online()) return found->Allow(allow, nullptr);
  const std::vector<RoomPlayer*> people = CreatorFlowBlocks::PlayersOf(audience, run);
  found->Allow(allow, &people);
}

// The holder of a control, or of one of its states.
HeldBy HolderOf(const std::string& value) {
  // Serves two reporters: one hands over a control with a state, the other the bare id of a dial.
  // A control that is gone counts as the room's.
  const QueltControl* control = Split(value).control;
  return control && control->block().IsPersonal() ? HeldBy::Person : HeldBy::Room;
}

// ---- what they hear of

class ControlUsed final : public FeatureTrigger {
 public:
  explicit ControlUsed(BlockParameters& inputs)
      : control_(inputs.GetDropdown("control")), item_(inputs.GetDropdown("item")) {}

 private:
  void Hook() override { Hear(*QueltControl::Used, &ControlUsed::OnUsed); }
  void OnUsed(QueltControl& control, const ItemUnit* with) {
    // An empty item or "any" lets every use of this control through, with an empty hand too.
    // Otherwise something must have been used on it that matches the kind or the tag, in the form
    // in which AnyItems lists them.
    if (control.Id() == control_ && (item_.empty() || item_ == "any" || (with && with->Is(item_)))) Fire();
  }
  std::string control_, item_;
};

class ControlShows final : public FeatureTrigger {
 public:
  explicit ControlShows(BlockParameters& inputs) : state_(inputs.GetDropdown("state")) {}

 private:
  void Hook() override { Hear(*QueltControl::StateChanged, &ControlShows::OnState); }
  void OnState(QueltControl& control, const std::string& state) {
    // Looked up anew at each change, so the trigger also hears a control that came into the scene
    // after the script began.
    const Wanted wanted = Split(state_);
    if (wanted.control != &control || !Text::EqualIgnoringCase(wanted.state, state)) return;
    // A change of a personal control concerns one person, that of a shared one everybody in the
    // room.
    if (control.block().IsPersonal())
      Fire();
    else
      FireForRoom(state_);
  }
  std::string state_;
};

class KeypadCode final : public FeatureTrigger {
 public:
  explicit KeypadCode(BlockParameters& inputs)
      : keypad_(inputs.GetDropdown("keypad")), which_(Text::Lower(Text::Trim(inputs.GetDropdown("which")))) {}

 private:
  void Hook() override { Hear(*QueltControl::CodeEntered, &KeypadCode::OnCode); }
  void OnCode(QueltControl& control, bool right, float) {
    // Compares with the opposite outcome, so that any other choice, an empty one too, hears both.
    // With "right" chosen, a wrong code compares "right" with "right" and doesn't fire.
    if (control.Id() == keypad_ && which_ != (right ? "wrong" : "right")) Fire();
  }
  std::string keypad_, which_;
};

class DialRight final : public FeatureTrigger {
 public:
  explicit DialRight(BlockParameters& inputs) : dial_(inputs.GetDropdown("dial")) {}

 private:
  void Hook() override { Hear(*QueltControl::DialRight, &DialRight::OnRight); }
  void OnRight(QueltControl& control) {
    if (control.Id() != dial_) return;
    // The same split as in ControlShows: for the person if each has their own dial, else for the
    // room.
    if (control.block().IsPersonal())
      Fire();
    else
      FireForRoom(dial_);
  }
  std::string dial_;
};

// ---- lists

template <class F>
std::vector<NamedRecord> Controls(F fits) {
  std::vector<NamedRecord> all;
  for (const QueltControl* one : QueltControl::Present()) {
    // Scripts refer to a control by its id, so one without an id can't be offered.
    if (!one->Id().empty() && fits(one->block().kind)) all.push_back({one->Id(), one->Name()});
  }
  return RecordLists::Sorted(std::move(all));
}

std::vector<NamedRecord> States() {
  std::vector<NamedRecord> all;
  for (const NamedRecord& one : Controls([](const std::string&) { return true; })) {
    const ControlBlock& block = QueltControl::Find(one.id)->block();
    const auto add = [&](const std::string& state, const std::string& words) {
      all.push_back({one.id + Between + state, QueltLoc::Get("flow.objects.stateOf", {one.name, words})});
    };
    // Asks for the kind first: states may be filled in on a block whose kind doesn't use them.
    // Buttons and dials add nothing to this list.
    if (block.HasStates()) {
      for (const ControlState& state : block.states) add(state.name, state.name);
    }
    // A keypad's one state here isn't among its block's states. Its value keeps the fixed name,
    // and only the words shown are translated.
    if (block.kind == ControlBlock::Keypad) add(QueltControl::Open, QueltLoc::Get("screens.value.open"));
  }
  return all;
}

std::vector<NamedRecord> AnyItems() {
  std::vector<NamedRecord> all;
  for (const ItemDef& def : QueltItems::Here()) all.push_back({def.id, def.Name()});
  all = RecordLists::Sorted(std::move(all));
  // Put in after the sorting, so that it stays at the top whatever it is called in a language. The
  // tags follow behind the items.
  all.insert(all.begin(), {"any", QueltLoc::Get("flow.objects.anything")});
  for (const std::string& tag : QueltItems::AllTags())
    all.push_back({std::string(ItemUnit::TagPrefix) + tag, QueltLoc::Get("items.spot.tagChip", {tag})});
  return all;
}

void AddLists() {
  constexpr const char* Gone = "flow.objects.unknown";
  RecordLists::Add("creator.controls", [] { return Controls([](const std::string&) { return true; }); }, Gone);
  RecordLists::Add(
      "creator.dials", [] { return Controls([](const std::string& kind) { return kind == ControlBlock::Dial; }); },
      Gone);
  RecordLists::Add(
      "creator.keypads", [] { return Controls([](const std::string& kind) { return kind == ControlBlock::Keypad; }); },
      Gone);
  RecordLists::Add("creator.control_states", &States, Gone);
  RecordLists::Add("creator.items_any", &AnyItems, "flow.items.unknown");
  // The first four lists are drawn from the controls present, so they go stale together; the items
  // have a signal of their own.
  QueltControl::Changed->Listen(Action<>([] {
    for (const char* list : {"creator.controls", "creator.dials", "creator.keypads", "creator.control_states"})
      DynamicDropdownRegistry::Changed(list);
  }));
  QueltItems::Library().MineChanged.Listen(Action<>([] { DynamicDropdownRegistry::Changed("creator.items_any"); }));
}

}  // namespace

// The names in braces stand in the order of each command's parameters after the run. The names of
// the three commands must also match those that ControlDesk accepts notices from.
void RegisterControlBlocks() {
  AddLists();
  BlockCommandRegistry::Register("objects_set_state", {"state", "audience"}, &SetState);
  BlockCommandRegistry::Register("objects_set_dial", {"dial", "value", "audience"}, &SetDial);
  BlockCommandRegistry::Register("objects_allow", {"action", "control", "audience"}, &Allow);
  BlockCommandRegistry::Register<ControlUsed>("trigger_control_used");
  BlockCommandRegistry::Register<ControlShows>("trigger_control_state");
  BlockCommandRegistry::Register<KeypadCode>("trigger_keypad_code");
  BlockCommandRegistry::Register<DialRight>("trigger_dial_right");
  BoolReporters::Register(
      "reporter_control_is",
      [](const RoomPlayer* who, const std::string& value) {
        const Wanted wanted = Split(value);
        // Compares with the state as this person sees it; a control that is gone is in no state,
        // so the answer is false.
        return wanted.control && Text::EqualIgnoringCase(wanted.control->StateFor(who), wanted.state);
      },
      "creator.control_states");
  BuildsOn::Add("control", {"reporter_control_", "reporter_dial_"});
  for (const char* block : {"reporter_control_is", "reporter_dial_value"}) SharedValues::Add(block, &HolderOf);
  ValueReporters::Register(
      "reporter_dial_value",
      [](const RoomPlayer* who, const std::string& id) {
        const QueltControl* control = QueltControl::Find(id);
        // A state that isn't a number gives the value at which the dial starts, and a dial that is
        // gone gives 0.
        return control ? Numbers::ParseFloat(control->StateFor(who)).value_or(control->block().dial.start) : 0;
      },
      "creator.dials");
  ValueReporters::Register(
      "reporter_control_uses",
      [](const RoomPlayer* who, const std::string& id) {
        // Counted for each person and control; whoever has no count yet has 0.
        return PersonValues::Of(who, QueltControl::UsesValue, id).value_or(0);
      },
      "creator.controls");
}

}  // namespace Quelt::Creator
