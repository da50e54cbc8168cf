/*
 * Supplies the kinds of condition by which a task counts as done, and fills the memory that some
 * of them read. For a kind, BuildFields writes the creator's choices into a TaskCondition, Met
 * tests it during play, Problem tells the creator what stands in the way, and Defaults proposes a
 * first target. Register makes the kinds known. Listen turns talks, uses, looks and ended
 * dialogues into TaskMemory notes and asks for an update; Talk, Use, LookAt and Dialogue look
 * these up, while Reach, Put, Carry, Hunt and Tasks judge the state of the moment.
 */
#include "app/activity/objectives/BuiltInConditions.h"

#include "app/activity/cards/QueltInfo.h"
#include "app/activity/conditions/TaskMemory.h"
#include "app/activity/controls/OwnUse.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/DialogueTalk.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRun.h"
#include "app/activity/dialogues/studio/DialogueChecks.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/hands/ItemLookCloser.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/inspect/QueltInspect.h"
#include "app/activity/items/ItemMaking.h"
#include "app/activity/items/ItemSupply.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskOrder.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/activity/zones/GateState.h"
#include "app/activity/zones/QueltZone.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/space/elements/ElementName.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "base/Text.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

namespace {

using Options = TaskConditions::Options;
using Field = TaskConditions::Field;
using Conditions = TaskConditions;

// ---- what one can choose

template <class T>
Options OptionsOf(const std::vector<T*>& all) {
  Options options;
  for (const T* one : all) {
    // A condition stores the id, and an empty one there means that nothing is chosen, so what has
    // no id can't be offered.
    if (!one->Id().empty()) options.push_back({.id = one->Id(), .words = one->Name()});
  }
  Conditions::SortByName(options);
  return options;
}

// The things that are this already, then those that could become it.
template <class F>
Options ThingsFor(std::string_view role, F isAlready) {
  // Without such a role, `wanted` is null: then the list holds just what `isAlready` accepts, and
  // nothing is offered that would have to be changed first.
  const ObjectRole* wanted = QueltObjectRoles::Find(role);
  Options now, others;
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    if (!thing->node().shown() || thing->objectApiID.empty() || GuideTargets::IsRecord(*thing)) continue;
    CreatorPick::Option option{.id = thing->objectApiID, .words = GuideTargets::Say("object:" + thing->objectApiID)};
    if (isAlready(*thing) || (wanted && QueltObjectRoles::Has(*wanted, *thing)))  // it becomes one in a moment
      now.push_back(std::move(option));
    else if (wanted && QueltObjectRoles::Can(*wanted, *thing))
      others.push_back(std::move(option));
  }
  // The two groups are sorted apart and joined afterwards. One sort over both would mix things
  // that are ready with those that a choice would change.
  Conditions::SortByName(now);
  Conditions::SortByName(others);
  now.insert(now.end(), others.begin(), others.end());
  return now;
}

// The thing chosen for a task gets the feature that the task needs.
void Become(std::string_view role, const std::string& id) {
  // Does nothing if the thing is gone, the role is unknown or the thing can't take it on. The
  // callback is empty, so the caller doesn't learn when the role is there; ThingsFor bridges that
  // time by asking Has as well.
  RuntimeMadeObject* thing = RuntimeMadeObject::WithId(id);
  const ObjectRole* wanted = QueltObjectRoles::Find(role);
  if (thing && wanted && QueltObjectRoles::Can(*wanted, *thing)) wanted->make(*thing, Action<bool>([](bool) {}));
}

bool IsControl(const RuntimeMadeObject& thing) { return thing.node().Get<QueltControl>(); }
// One that was made a control in spite of that is pressed.
bool HasOwnUse(const RuntimeMadeObject* thing) { return thing && !IsControl(*thing) && (*OwnUse::Has)(thing->node()); }
// Either of the two is enough, as Listen notes a "look" for both of them.
bool IsLookedAt(const RuntimeMadeObject& thing) {
  return thing.node().Get<QueltInspect>() || thing.node().Get<QueltInfo>();
}

// Its makers let people take it into their hands.
bool IsLoose(const RuntimeMadeObject& thing) {
  // Having the component isn't enough, its switch must be on too.
  const auto* hold = thing.node().Get<ApiObjectGrabbable>();
  return hold && hold->isGrabbable;
}

// One that its makers gave a name counts by that. Controls stay where they are, so what people take doesn't become one.
Options Controls() {
  Options all =
      ThingsFor(QueltControl::Kind, [](const RuntimeMadeObject& one) { return IsControl(one) || HasOwnUse(&one); });
  // Takes out loose things that could merely become a control. One that is a control already, or
  // has a use of its own, stays in the list even if people can pick it up.
  std::erase_if(all, [](const CreatorPick::Option& one) {
    const RuntimeMadeObject* thing = RuntimeMadeObject::WithId(one.id);
    return thing && !IsControl(*thing) && !HasOwnUse(thing) && IsLoose(*thing);
  });
  for (CreatorPick::Option& one : all) {
    if (const QueltControl* control = QueltControl::Find(one.id)) one.words = control->Name();
  }
  return all;
}

constexpr const char* TooFew = BuiltInConditions::TooFew;

// Without a name, any item will do. `spot`: where it counts only if it belongs there.
std::string ItemProblem(const TaskCondition& condition, const QueltDropSpot* spot = nullptr) {
  const std::string item(condition.Item());
  // A tag stands for any number of types and is no entry of the library, so it isn't looked up
  // there.
  if (!item.starts_with(ItemUnit::TagPrefix) && QueltItems::Library().IsGone(item)) return Conditions::Gone;
  // A type counts if it fits the item or tag asked for, and if the spot, where one is given,
  // accepts it. An empty item leaves the decision to the spot alone.
  const auto counts = [&](const std::string& type) {
    const ItemUnit unit{.type = type};
    return (item.empty() || unit.Is(item)) && (!spot || spot->Accepts(unit));
  };
  // A count of 0 or less is read as 1, as in Put::Met and Carry::Met.
  const int needed = std::max(condition.count, 1);
  if (ItemSupply::Of(item, counts) < needed) return TooFew;
  // What stays in the bag can be owned but not put down. With 3 needed, 5 that count and 2 of
  // those that can be held, the supply check above passes and this one reports "staysInBag".
  const auto canBePut = [&](const std::string& type) { return counts(type) && ItemSupply::CanBeHeld(type); };
  return condition.kind == "put" && ItemSupply::Of(item, canBePut) < needed ? "check.task.staysInBag" : "";
}

// Each learner shall have one.
void LetEachTake(std::string_view item) { ItemSupply::LetEachTake(ItemSupply::OnlyForOne(item)); }

// A place is shared if it has a goal of its own, or if any shared list here has a "put" task for
// it. One such task is enough, even if the list being edited is a personal one. LetEachPut then
// leaves the place as it is.
bool IsForAllTogether(const QueltDropSpot& spot) {
  return spot.block().goal > 0 || std::ranges::any_of(QueltObjectives::Present(), [&](const QueltObjectives* list) {
           return list->block().IsShared() && std::ranges::any_of(list->block().All(), [&](const TaskDef* task) {
                    return task->done.kind == "put" && task->done.Target() == spot.Id();
                  });
         });
}

// Where everybody has the task for themselves, they also fill the place for themselves: what others put there takes no
// room from them, and is no deed of theirs.
void LetEachPut(const TaskCondition& condition) {
  QueltDropSpot* spot = QueltDropSpot::Get(condition.Target());
  // The list may be null when no task is being edited; the place then is treated as for a personal
  // list.
  const QueltObjectives* list = TaskWindow::Edited().list;
  if (!spot || (list && list->block().IsShared()) || IsForAllTogether(*spot)) return;
  // A place that is personal already isn't written again and shows no message, but the items below
  // still need to be there for each learner.
  if (!spot->block().IsPersonal()) {
    QueltRecords::Change(*spot, [](DropSpotBlock& block) {
      block.contents = DropSpotBlock::Personal;
      // A number equal to the default of a fresh block is taken as not chosen and becomes 0, which
      // Put::Problem reads as no limit. Another number stays.
      if (block.holds == DropSpotBlock().holds) block.holds = 0;  // nobody has chosen a number
    });
    UI::QueltToasts::Show(QueltLoc::Get("objectives.eachPuts", {spot->ShownName()}));
  }
  ItemSupply::LetEachTake(BuiltInConditions::OnlyForOne(condition));
}

Options ItemsAndTags(std::string_view chosen = {}) {
  Options options;
  for (const auto& type : QueltItems::Here()) options.push_back({.id = type.id, .words = type.Name()});
  // Sorted before the tags are added, so that the tags follow the types as a group of their own.
  // Their ids carry TagPrefix, by which ItemProblem tells them from types.
  Conditions::SortByName(options);
  for (const std::string& tag : QueltItems::AllTags())
    options.push_back(
        {.id = std::string(ItemUnit::TagPrefix) + tag, .words = QueltLoc::Get("items.spot.tagChip", {tag})});
  // The item chosen before is handed over with its name, as it may not be among the types and tags
  // found here.
  if (!chosen.empty()) Conditions::Keep(options, chosen, QueltItems::NameOf(chosen));
  return options;
}

Options Dialogues(std::string_view chosen = {}) {
  Options options;
  for (const auto& dialogue : QueltDialogues::Here()) {
    options.push_back({.id = dialogue.id,
                       .words = dialogue.title.Get(),
                       .here = QueltOrganizer::BelongsHere(DialogueDef::Kind, dialogue.id)});
  }
  Conditions::SortByName(options);
  if (!chosen.empty()) Conditions::Keep(options, chosen, QueltDialogues::Library().NameOf(std::string(chosen)));
  return options;
}

// ---- rows. Each writes one value of the condition, and has the page built anew.

struct Rows {
  // The callbacks copy the whole Rows, since some callers build it as a temporary. Such a copy
  // still refers to the same page and condition, so the condition has to outlive the callbacks;
  // `changed` is copied along with it.
  Node& page;
  TaskCondition& condition;
  Action<> changed;  // what one chooses calls it long after the page was built

  // The member pointer says which optional text of the condition this row writes. An empty id is
  // stored as nullopt, so "none chosen" and "absent" are one and the same to whoever reads the
  // field.
  void Pick(const Field& asked, const Options& options, std::optional<std::string> TaskCondition::* field,
            std::string_view noneKey = {}) const {
    Conditions::Pick(page, asked, options, (condition.*field).value_or(""),
                     Action<const std::string&>([*this, field](const std::string& id) {
                       condition.*field = id.empty() ? std::nullopt : std::optional(id);
                       changed();
                     }),
                     noneKey);
  }
  // Its endings or states are others than those of the one before.
  void Target(const Field& asked, const Options& options) const {
    Conditions::Pick(page, asked, options, std::string(condition.Target()),
                     Action<const std::string&>([*this](const std::string& id) {
                       condition.target = id;
                       condition.extra.reset();
                       changed();
                     }));
  }
  // One that isn't such a thing yet becomes one.
  void Thing(const Field& asked, const Options& options, const char* role) const {
    Conditions::Pick(page, asked, options, std::string(condition.Target()),
                     Action<const std::string&>([*this, role](const std::string& id) {
                       // Comes before `changed`, so that the role is already asked for when the
                       // page is built anew. The extra is dropped below because it belonged to the
                       // thing chosen before, such as one of its states.
                       Become(role, id);
                       condition.target = id;
                       condition.extra.reset();
                       changed();
                     }));
  }
  void Count(std::string_view key, int least, std::string_view unitKey = {}) const {
    Conditions::Number(page, key, static_cast<float>(condition.count), Action<float>([*this, least](float typed) {
                         // Rounds first and then keeps the number between `least` and 99. With a
                         // least of 1, a typed 0 becomes 1 and 250 becomes 99. Hunt passes 0,
                         // which has a meaning of its own there.
                         condition.count = std::clamp(Numbers::RoundToInt(typed), least, 99);
                         changed();
                       }),
                       unitKey);
  }
};

std::string Words(std::string_view key, const QueltLoc::Arguments& arguments = {}) {
  return QueltLoc::Get("objectives.sum." + std::string(key), arguments);
}
std::string Of(std::string_view kind, std::string_view id) {
  // An empty id gives an empty text instead of a bare "char:", so a condition without a target
  // doesn't look as if it had one. "anna" of the kind "char" gives "char:anna".
  return id.empty() ? std::string() : std::string(kind).append(":").append(id);
}

// ---- the kinds

// How far somebody is from a place. Of a thing, its nearest side counts: nobody could get to the middle of a table.
float AwayFrom(Vector3 feet, const GuideTargets::Place& place, bool isThing) {
  // Collects the bounds of the renderers that are shown. The box stays empty for a place that is
  // no thing, has no shape or shows nothing, and then the distance goes to the position of the
  // place.
  Bounds all;
  if (isThing && place.shape) {
    for (const Renderer* shown : place.shape->AllBelow<Renderer>(false)) {
      if (shown->ActiveAndEnabled()) all.Add(shown->WorldBounds());
    }
  }
  if (all.Empty()) return GuideTargets::Away(feet, place.position);
  // Moves the feet into the box along x and z to find the nearest side, and takes the height from
  // the place. For a table from x 2 to x 4, somebody at x 1 is measured to x 2, and somebody at x
  // 3 to x 3, which is no distance along that axis.
  return GuideTargets::Away(
      feet, {std::clamp(feet.x, all.min.x, all.max.x), place.position.y, std::clamp(feet.z, all.min.z, all.max.z)});
}

// Somebody who runs passes a place between two looks, and another floor is another place.
struct Reach final : ITaskCondition {
  static constexpr float Least = 0.5f, Most = 20;  // metres
  std::string_view Id() const override { return "reach"; }
  std::string_view Icon() const override { return "location_on"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    Rows{page, condition, changed}.Pick("objectives.field.place", GuideTargets::Everything(), &TaskCondition::target);
    // A zone has its own extent, and Met doesn't read the radius for it, so the number is asked
    // only for other targets.
    if (condition.Target().starts_with("zone:") || condition.Target().empty()) return;
    Conditions::Number(page, "objectives.field.radius", condition.radius,
                       Action<float>([&condition, changed](float typed) {
                         condition.radius = std::clamp(typed, Least, Most);
                         changed();
                       }),
                       "objectives.unit.metres");
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck& check) const override {
    const std::string_view target = condition.Target();
    if (target.empty() || !check.to) return false;
    // Without an earlier position the way shrinks to the point where somebody stands now.
    const Vector3 to = *check.to, from = check.from.value_or(to);
    if (target.starts_with("zone:")) {
      const QueltZone* zone = QueltZone::Find(target.substr(5));
      // Being inside at the moment of the look is enough, and so is having crossed the zone since
      // the last one. Without the second test, a narrow zone could be missed by somebody who runs.
      return zone && (GuideTargets::IsIn(*zone, to) || GuideTargets::WentThrough(*zone, from, to));
    }
    const auto place = GuideTargets::Resolve(target);
    if (!place) return false;
    // Looks for the point of the way that is closest to the place, seen from above. From (0, 0) to
    // (10, 0) with a place at (4, 1), length is 100 and share 40 / 100 = 0.4, so the nearest point
    // is (4, 0), 1 metre away. Neither end of the way is that close.
    const Vector3 way = to - from, there = place->position - from;
    const float length = way.x * way.x + way.z * way.z;
    // The clamp keeps the point between the two looks: a place behind the start gives 0, one
    // beyond the end gives 1. Somebody who stands still has a length of 0, and the fixed 1 avoids
    // dividing by it.
    const float share = length > 0 ? std::clamp((way.x * there.x + way.z * there.z) / length, 0.0f, 1.0f) : 1;
    const Vector3 nearest = from + way * share;
    // The floor is tested at the nearest point, whose height lies on the way as well, and not at
    // either end. A radius below Least, such as 0, still counts as half a metre.
    return GuideTargets::OnOneFloor(nearest, place->position) &&
           AwayFrom(nearest, *place, target.starts_with("object:")) <= std::max(condition.radius, Least);
  }
  // Learners are led back out of a closed zone.
  static bool StaysClosed(const QueltZone& zone) {
    const KeepOutEffect& rule = zone.block().effects.keepOut;
    // Four things must come together: the zone is on, its rule is on, it doesn't start open, and
    // nothing is known to open it. If one fails, a learner may get in and the task can be done.
    return zone.block().on && rule.on && rule.starts != KeepOutEffect::Open &&
           !GateState::SomebodyOpens(zone.Id(), zone.Name());
  }
  std::string Problem(const TaskCondition& condition) const override {
    const std::string_view target = condition.Target();
    const QueltZone* zone = target.starts_with("zone:") ? QueltZone::Find(target.substr(5)) : nullptr;
    // Asked before the test for existence, as a closed zone does exist. If the zone isn't found,
    // the pointer is null and the test below decides.
    if (zone && StaysClosed(*zone)) return "check.task.closed";
    const bool isThere = GuideTargets::Resolve(condition.Target()) || !GuideTargets::Only(condition.Target()).empty();
    return isThere ? "" : Conditions::Gone;
  }
  Presence::Is Needs() const override { return Presence::Unseen; }
  std::string TargetOf(const TaskCondition& condition) const override { return std::string(condition.Target()); }
  std::string Summary(const TaskCondition& condition) const override {
    // In a list, "Point:" tells places from things; a sentence needs the name alone.
    const std::string target(condition.Target());
    return Words("reach", {target.starts_with("point:") ? GuideTargets::Say(target)
                                                        : Conditions::NameOf(GuideTargets::Only(target), target)});
  }
  void Defaults(TaskCondition& condition) const override {
    // Other kinds keep bare ids in the same field, for instance Talk that of a character. A target
    // without one of these four prefixes therefore can't be read here and is replaced, while one
    // that has a prefix is kept.
    const std::string_view now = condition.Target();
    for (const char* kind : {"zone:", "point:", "char:", "object:"}) {
      if (now.starts_with(kind)) return;
    }
    Conditions::Choose(condition, &TaskCondition::target, GuideTargets::Everything());
  }
};

// Done once the character was talked to and, where a dialogue is named, that dialogue has ended.
// Both are looked up in TaskMemory, so they may have happened before anybody checks.
struct Talk final : ITaskCondition {
  std::string_view Id() const override { return "talk"; }
  std::string_view Icon() const override { return "forum"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    const Rows rows{page, condition, changed};
    Conditions::Pick(page, {"objectives.field.character", "characters"}, OptionsOf(QueltCharacter::Present()),
                     std::string(condition.Target()), Action<const std::string&>([&condition, changed](const auto& id) {
                       condition.target = id;
                       // Overwrites the dialogue of the character chosen before. It has to run
                       // ahead of `changed`, as the page built then shows the new one in the row
                       // below.
                       TakeDialogue(condition);
                       changed();
                     }));
    rows.Pick({"objectives.field.dialogue", "dialogues"}, Dialogues(condition.Extra()), &TaskCondition::extra,
              "objectives.field.anyDialogue");
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    // The two notes are independent of each other: the one for the end carries the dialogue but
    // not the character. Any ending will do, since no outcome is asked for.
    return !condition.Target().empty() && TaskMemory::Has("talk", condition.Target()) &&
           (condition.Extra().empty() || TaskMemory::Has("end", condition.Extra()));
  }
  std::string Problem(const TaskCondition& condition) const override {
    constexpr std::string_view Offers[]{"characters_set_dialogue", "trigger_character_talked_to"};
    const QueltCharacter* character = QueltCharacter::Find(condition.Target());
    if (!character) return Conditions::Gone;
    // A script block may name the character either way, so both are looked for.
    const std::string names[]{character->Id(), character->Name()};
    // One of three is enough: the character has no definition to judge by, it has a dialogue, or a
    // script block deals with it.
    const bool talks =
        !character->Def() || !DialogueTalk::DialogueOf(*character).empty() || SceneBlocks::HasFor(Offers, names);
    const bool begins = condition.Extra().empty() || BuiltInConditions::CanBegin(std::string(condition.Extra()));
    // Having nothing to say at all is reported before the lack of the one dialogue, as it is the
    // wider problem.
    if (!talks) return BuiltInConditions::NoTalk;
    return begins ? "" : BuiltInConditions::NoDialogue;  // they were given another one since
  }
  std::string TargetOf(const TaskCondition& condition) const override { return Of("char", condition.Target()); }
  std::string Summary(const TaskCondition& condition) const override {
    return Words("talk", {Conditions::NameOf(OptionsOf(QueltCharacter::Present()), condition.Target())});
  }
  void Defaults(TaskCondition& condition) const override {
    Conditions::Choose(condition, &TaskCondition::target, OptionsOf(QueltCharacter::Present()));
    TakeDialogue(condition);
  }
  // Proposes the dialogue of the chosen character: the task is done at its end, not at the first word.
  static void TakeDialogue(TaskCondition& condition) {
    const QueltCharacter* character = QueltCharacter::Find(condition.Target());
    const std::string dialogue = character ? DialogueTalk::DialogueOf(*character) : "";
    // Only the part before '@' is the id that the notes and lists use: "greet@x" becomes "greet".
    // Without an '@', find gives npos and substr keeps the whole text. No character or no dialogue
    // clears the field, which stands for any dialogue.
    condition.extra = dialogue.empty() ? std::nullopt : std::optional(dialogue.substr(0, dialogue.find('@')));
  }
};

// With a state, it is done as soon as the control has it, whoever sees to that.
struct Use final : ITaskCondition {
  std::string_view Id() const override { return "use"; }
  std::string_view Icon() const override { return "touch_app"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    const Rows rows{page, condition, changed};
    rows.Thing("objectives.field.control", Controls(), QueltControl::Kind);
    const QueltControl* control = QueltControl::Get(condition.Target());
    // The row also appears for a stored state that the control no longer has, even if it has no
    // states at all now. Otherwise the creator couldn't get rid of it, and Problem would go on
    // reporting it.
    if (control && (control->block().HasStates() || Lacks(*control, condition.Extra()))) {
      Options states;
      if (control->block().HasStates()) {
        for (const ControlState& state : control->block().states)
          states.push_back({.id = state.name, .words = state.name});
      }
      rows.Pick("objectives.field.state", states, &TaskCondition::extra, "objectives.field.anyUse");
    }
    // Met reads no item in either case, so a choice here would have no effect.
    if (HasOwnUse(Thing(condition)) || !condition.Extra().empty()) return;  // with whatever it takes
    Conditions::Pick(page, "objectives.field.with", ItemsAndTags(condition.Item()), std::string(condition.Item()),
                     Action<const std::string&>([&condition, changed](const std::string& id) {
                       condition.item = id.empty() ? std::nullopt : std::optional(id);
                       AskFor(condition);
                       changed();
                     }),
                     "objectives.field.anyItem");
  }
  // It takes what the task names, unless it asks for something already.
  static void AskFor(const TaskCondition& condition) {
    QueltControl* control = QueltControl::Get(condition.Target());
    // An item that the control asks for already is left alone, even if it differs from that of the
    // task; Problem compares the two later. Past this line the control itself is changed and not
    // just the task, which is why a message tells of it.
    if (!control || condition.Item().empty() || !NeededBy(*control).empty()) return;
    QueltRecords::Change(*control, [&](ControlBlock& block) { block.use.item = condition.item; });
    UI::QueltToasts::Show(QueltLoc::Get("objectives.asksForIt", {control->Name()}));
  }
  static std::string NeededBy(const QueltControl& control) { return control.block().use.item.value_or(""); }
  static const RuntimeMadeObject* Thing(const TaskCondition& condition) {
    return RuntimeMadeObject::WithId(condition.Target());
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    if (condition.Target().empty()) return false;
    // Asked before states and items, because such a thing has no QueltControl to ask. Listen notes
    // its use by id alone.
    if (HasOwnUse(Thing(condition))) return TaskMemory::Has("use", condition.Target());
    // Finds items and tags alike, as Listen notes a use once for the type of the item and once for
    // each of its tags.
    if (condition.Extra().empty()) return TaskMemory::Has("use", condition.Target(), condition.Item());
    const QueltControl* control = QueltControl::Get(condition.Target());
    // Compares the state of this moment and needs no note of a use. Case doesn't matter, so "Open"
    // meets "open".
    return control && Text::EqualIgnoringCase(control->State(), condition.Extra());
  }
  std::string TargetOf(const TaskCondition& condition) const override { return Of("object", condition.Target()); }
  std::string Summary(const TaskCondition& condition) const override {
    const std::string name = Conditions::NameOf(Controls(), condition.Target());
    return condition.Extra().empty() ? Words("use", {name}) : Words("useState", {name, std::string(condition.Extra())});
  }
  // Nothing becomes a control unasked.
  void Defaults(TaskCondition& condition) const override {
    Options ready = OptionsOf(QueltControl::Present());
    // Adds the things with a use of their own to the controls that exist. HasOwnUse is false for a
    // control, so nothing gets into the list twice.
    std::ranges::copy_if(Controls(), std::back_inserter(ready),
                         [](const CreatorPick::Option& one) { return HasOwnUse(RuntimeMadeObject::WithId(one.id)); });
    Conditions::Choose(condition, &TaskCondition::target, ready);
  }
  std::string Problem(const TaskCondition& condition) const override {
    if (HasOwnUse(Thing(condition))) return "";
    const QueltControl* control = QueltControl::Get(condition.Target());
    if (!control || Lacks(*control, condition.Extra())) return Conditions::Gone;
    constexpr std::string_view Sets[]{"objects_set_state"};
    const std::string needed = NeededBy(*control);
    // A block that sets states can bring the control into the one asked for without anybody using
    // it, so the item it needs no longer matters. Any such block in the scene is enough; it isn't
    // matched with this control.
    if (!condition.Extra().empty() && SceneBlocks::HasAny(Sets)) return "";
    // This is the item that the control wants, whatever the task says. One that can be held is
    // enough, as it is used once.
    if (!needed.empty() && ItemSupply::ToHold(needed) < 1) return TooFew;
    // Beyond this point there is an item named by the task, and no state.
    if (!condition.Extra().empty() || condition.Item().empty()) return "";
    const std::string problem = ItemProblem(condition);
    // Looks for a type that satisfies task and control together. If the task names the tag "metal"
    // and the control wants the type "key", there must be keys that carry this tag; if there are
    // none, the result is "otherItem". A problem found by ItemProblem goes first.
    const auto isBoth = [&](const std::string& type) {
      const ItemUnit unit{.type = type};
      return unit.Is(needed) && unit.Is(condition.Item());
    };
    return !problem.empty() || ItemSupply::Of(condition.Item(), isBoth) > 0 ? problem : "check.task.otherItem";
  }
  // A switch may have become a button since, or its state may have another name.
  static bool Lacks(const QueltControl& control, std::string_view state) {
    // No state asked for is never lacking. A button lacks any state, and a control with states
    // lacks one that isn't among them: "open" after the states were renamed to "up" and "down".
    const ControlBlock& block = control.block();
    return !state.empty() && (block.kind == ControlBlock::Button || (block.HasStates() && !block.State(state)));
  }
};

// Its card was opened, or it was looked at closely.
struct LookAt final : ITaskCondition {
  static Options Things() { return ThingsFor(QueltInspect::Kind, &IsLookedAt); }
  std::string_view Id() const override { return "look"; }
  std::string_view Icon() const override { return "visibility"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    Rows{page, condition, changed}.Thing("objectives.field.control", Things(), QueltInspect::Kind);
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    // A look made at any time since the notes began counts, be it at a card, at the thing itself
    // or at an item of the same id.
    return TaskMemory::Has("look", condition.Target());
  }
  std::string TargetOf(const TaskCondition& condition) const override { return Of("object", condition.Target()); }
  std::string Summary(const TaskCondition& condition) const override {
    return Words("look", {Conditions::NameOf(Things(), condition.Target())});
  }
  static bool IsThere(std::string_view id) {
    const RuntimeMadeObject* thing = RuntimeMadeObject::WithId(id);
    return thing && IsLookedAt(*thing);
  }
  void Defaults(TaskCondition& condition) const override {
    Options ready = Things();
    // Things() also lists what could become such a thing. Those are dropped here, so that a
    // default never points at something that can't be looked at yet.
    std::erase_if(ready, [](const CreatorPick::Option& one) { return !IsThere(one.id); });
    Conditions::Choose(condition, &TaskCondition::target, ready);
  }
  std::string Problem(const TaskCondition& condition) const override {
    return IsThere(condition.Target()) ? "" : Conditions::Gone;
  }
};

// Counts what lies in a place now, not what was ever put there, so it needs no note in TaskMemory.
struct Put final : ITaskCondition {
  static Options Spots() {
    Options all =
        ThingsFor(QueltDropSpot::Kind, [](const auto& one) { return one.node().template Get<QueltDropSpot>(); });
    for (CreatorPick::Option& one : all) {
      // Where the thing is a place already, its own name replaces the general one of the object.
      if (const QueltDropSpot* spot = QueltDropSpot::Find(one.id)) one.words = spot->Name();
    }
    return all;
  }
  std::string_view Id() const override { return "put"; }
  std::string_view Icon() const override { return "inventory_2"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    const Rows rows{page, condition, changed};
    // Which place and which item are chosen decides whether things must be made personal, so both
    // of these rows go through LetEachPut first. Count and rightOnly change nothing about that and
    // use the plain `changed`.
    const Action<> chosen([&condition, changed] {
      LetEachPut(condition);
      changed();
    });
    const Rows choices{page, condition, chosen};
    choices.Thing("objectives.field.spot", Spots(), QueltDropSpot::Kind);
    choices.Pick({"objectives.field.what", "items"}, ItemsAndTags(condition.Item()), &TaskCondition::item,
                 "objectives.field.anyItem");
    rows.Count("objectives.field.count", 1);
    CreatorUI::SwitchRow(page, "objectives.field.rightOnly", "objectives.field.rightOnly.hint", condition.rightOnly,
                         Action<bool>([&condition, changed](bool on) {
                           condition.rightOnly = on;
                           changed();
                         }));
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    const QueltDropSpot* spot = QueltDropSpot::Find(condition.Target());
    if (!spot) return false;
    // A wrong item is passed over only if rightOnly is set, and an empty item lets any unit count.
    // With a count of 2 and one right and one wrong key in the place, the task is done without
    // rightOnly and not done with it.
    const auto counts = [&](const SpotEntry& entry) {
      return (entry.right || !condition.rightOnly) && (condition.Item().empty() || entry.unit.Is(condition.Item()));
    };
    return std::ranges::count_if(spot->Contents(), counts) >= std::max(condition.count, 1);
  }
  std::string TargetOf(const TaskCondition& condition) const override { return Of("object", condition.Target()); }
  std::string Summary(const TaskCondition& condition) const override {
    const int count = std::max(condition.count, 1);
    const std::string place = Conditions::NameOf(Spots(), condition.Target());
    if (condition.Item().empty()) return QueltLoc::Plural("objectives.sum.putAny", count, {count, place});
    return QueltLoc::Plural("objectives.sum.put", count,
                            {count, Conditions::NameOf(ItemsAndTags(condition.Item()), condition.Item()), place});
  }
  // Nothing becomes a place for items unasked.
  void Defaults(TaskCondition& condition) const override {
    Conditions::Choose(condition, &TaskCondition::target, OptionsOf(QueltDropSpot::Present()));
    // The proposed place is treated like one that was picked, so opening a new task can already
    // make it personal.
    LetEachPut(condition);
  }
  std::string Problem(const TaskCondition& condition) const override {
    const QueltDropSpot* spot = QueltDropSpot::Find(condition.Target());
    if (!spot) return Conditions::Gone;
    const DropSpotBlock& block = spot->block();
    // There is room if the place has no limit, if things vanish from it once they are put, or if
    // the count fits. A count of 4 with a limit of 3 gives "noRoom".
    const bool hasRoom = block.holds < 1 || block.after == DropSpotBlock::Vanish || condition.count <= block.holds;
    // What the spot accepts matters if wrong items don't count or are turned away. In other cases
    // null is passed, and ItemProblem looks at the item alone.
    const bool isRight = condition.rightOnly || block.wrong.action == DropWrong::Refuse;
    return hasRoom ? ItemProblem(condition, isRight ? spot : nullptr) : "check.task.noRoom";
  }
};

// Done while the bag holds enough of the item. Its picker offers things that are no items yet as
// well, and turns the chosen one into an item before the condition stores anything.
struct Carry final : ITaskCondition {
  // Tells a thing from an item or tag within one list of options. BuildFields looks for it to
  // decide whether an item must be made first.
  static constexpr std::string_view ThingPrefix = "object:";
  // Things that people can take into their hands, but that are no items yet.
  static Options Loose() {
    Options options;
    for (const RuntimeMadeObject* thing : ItemMaking::Models()) {
      if (IsLoose(*thing) && !thing->node().Get<QueltItem>() && !thing->objectApiID.empty())
        options.push_back({.id = std::string(ThingPrefix) + thing->objectApiID, .words = ElementName::Shown(*thing)});
    }
    return options;
  }
  // The chosen thing becomes an item.
  static Task<> MakeItem(std::string id, Action<const std::string&> made) {
    // Held as a Ref over the wait below and tested again after it, because the thing can be
    // deleted meanwhile. The id is taken by value for the same reason: the caller's text may be
    // gone by then.
    const Ref<RuntimeMadeObject> thing(RuntimeMadeObject::WithId(id.substr(ThingPrefix.size())));
    if (!thing) co_return;
    const QueltItems::Typed type = co_await ItemMaking::MakeType(thing->myName, thing);
    // If there is no type, the thing stays as it was and `made` isn't called, so the condition
    // keeps its old item.
    if (!type || !thing) co_return;
    // Has to come before `made`, which leads to LetEachTake: that one searches for items of this
    // type and should find the new one.
    ItemMaking::MakeItem(*thing, type->id);
    made(type->id);
  }
  std::string_view Id() const override { return "carry"; }
  std::string_view Icon() const override { return "front_hand"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    const Rows rows{page, condition, changed};
    Options options = ItemsAndTags(condition.Item());
    std::ranges::move(Loose(), std::back_inserter(options));
    // Both ways end here. An item or tag arrives at once, a thing only after MakeItem has
    // finished, and then with the id of its new type. So the "object:" id of the picker isn't what
    // the condition stores.
    const Action<const std::string&> choose(&page, [&condition, changed](const std::string& id) {
      LetEachTake(id);
      condition.item = id;
      changed();
    });
    Conditions::Pick(page, {"objectives.field.what", "items"}, options, std::string(condition.Item()),
                     Action<const std::string&>([choose](const std::string& id) {
                       if (id.starts_with(ThingPrefix))
                         MakeItem(id, choose).Forget();
                       else
                         choose(id);
                     }));
    rows.Count("objectives.field.count", 1);
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    // Unlike in Put, an empty item doesn't mean any item: nothing chosen is never done, and
    // Problem reports it.
    return !condition.Item().empty() && QueltBag::Count(condition.Item()) >= std::max(condition.count, 1);
  }
  std::string TargetOf(const TaskCondition& condition) const override { return Of("item", condition.Item()); }
  std::string Summary(const TaskCondition& condition) const override {
    const int count = std::max(condition.count, 1);
    return QueltLoc::Plural("objectives.sum.carry", count,
                            {count, Conditions::NameOf(ItemsAndTags(condition.Item()), condition.Item())});
  }
  void Defaults(TaskCondition& condition) const override {
    if (condition.Item().empty()) Conditions::Choose(condition, &TaskCondition::item, ItemsAndTags());
    // Runs for an item kept from before as well, since the task may have been of another kind
    // until now and its items not yet meant for each learner.
    LetEachTake(condition.Item());
  }
  std::string Problem(const TaskCondition& condition) const override {
    return condition.Item().empty() ? Conditions::Gone : ItemProblem(condition);
  }
};

// Follows one hunt. A count of 0 stands for the whole hunt, a higher one for that many finds.
struct Hunt final : ITaskCondition {
  std::string_view Id() const override { return "hunt"; }
  std::string_view Icon() const override { return "search"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    const Rows rows{page, condition, changed};
    rows.Pick({"objectives.field.hunt", "hunts"}, OptionsOf(QueltHunt::Present()), &TaskCondition::target);
    // The least is 0 here and not 1, because 0 means all of them; the unit text says so.
    rows.Count("objectives.field.found", 0, "objectives.field.found.all");
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    const QueltHunt* hunt = QueltHunt::Find(condition.Target());
    return hunt && (condition.count < 1 ? hunt->IsDone() : hunt->FoundCount() >= condition.count);
  }
  std::string Summary(const TaskCondition& condition) const override {
    const std::string name = Conditions::NameOf(OptionsOf(QueltHunt::Present()), condition.Target());
    return condition.count < 1 ? Words("hunt", {name}) : Words("huntN", {condition.count, name});
  }
  void Defaults(TaskCondition& condition) const override {
    Conditions::Choose(condition, &TaskCondition::target, OptionsOf(QueltHunt::Present()));
  }
  std::string Problem(const TaskCondition& condition) const override {
    const QueltHunt* hunt = QueltHunt::Find(condition.Target());
    if (!hunt) return Conditions::Gone;
    // For a count of 0 the total is needed: 5 things to find of which 4 can be found give TooFew.
    // The outer max keeps the need at 1 or more, so a hunt with nothing in it is reported too.
    return hunt->CanFind() < std::max(condition.count < 1 ? hunt->Total() : condition.count, 1) ? TooFew : "";
  }
};

// Done when the dialogue has ended, with the named outcome if there is one. It reads the "end"
// notes that Listen writes, so who led the dialogue plays no part.
struct Dialogue final : ITaskCondition {
  std::string_view Id() const override { return "dialogue"; }
  std::string_view Icon() const override { return "forum"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    const Rows rows{page, condition, changed};
    rows.Target({"objectives.field.dialogue", "dialogues"}, Dialogues(condition.Target()));
    // The endings can be listed only for a dialogue that is found, so without one there is no such
    // row.
    if (const auto dialogue = QueltDialogues::Library().FindHere(std::string(condition.Target())))
      rows.Pick("objectives.field.ending", Endings(*dialogue), &TaskCondition::extra, "objectives.field.anyEnding");
  }
  // Those to which some way leads.
  static Options Endings(const DialogueDef& dialogue) {
    const std::vector<std::string> unreached = DialogueCheck::Unreached(dialogue);
    Options endings;
    for (const DialogueNode& node : dialogue.nodes) {
      // The outcome is the id of the option, so one shared by several end nodes appears once. An
      // end without an outcome couldn't be told from "any ending" and is left out.
      if (node.type == DialogueNode::End && !node.outcome.empty() && !std::ranges::count(unreached, node.id) &&
          !std::ranges::count(endings, node.outcome, &CreatorPick::Option::id))
        endings.push_back({.id = node.outcome, .words = node.outcome});
    }
    return endings;
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    // Trimmed just as Listen trims the outcome before noting it, so spaces around either of them
    // don't keep the two apart.
    return !condition.Target().empty() && TaskMemory::Has("end", condition.Target(), Text::Trim(condition.Extra()));
  }
  std::string Summary(const TaskCondition& condition) const override {
    return Words("dialogue", {Conditions::NameOf(Dialogues(condition.Target()), condition.Target())});
  }
  void Defaults(TaskCondition& condition) const override {
    Conditions::Choose(condition, &TaskCondition::target, Dialogues());
  }
  std::string Problem(const TaskCondition& condition) const override {
    if (condition.Target().empty()) return Conditions::Gone;
    const auto dialogue = QueltDialogues::Library().FindHere(std::string(condition.Target()));
    const auto isIt = [&](const CreatorPick::Option& ending) {
      return Text::EqualIgnoringCase(Text::Trim(ending.id), Text::Trim(condition.Extra()));
    };
    // An ending that was renamed, removed or cut off from the rest isn't in Endings any more. It
    // is compared without regard to case and outer spaces, so a change in those alone is no
    // problem.
    if (dialogue && !condition.Extra().empty() && std::ranges::none_of(Endings(*dialogue), isIt))
      return Conditions::Gone;
    // The dialogue may be there and still have nobody who begins it, neither a character nor a
    // script.
    return BuiltInConditions::CanBegin(std::string(condition.Target())) ? "" : BuiltInConditions::NoDialogue;
  }
};

// Waits for other tasks, named by "list/task" or by a bare task id that Met looks up in the list
// being checked. A deleted task and one whose list isn't found are kept apart: the first is waited
// for no longer, the second still is.
struct Tasks final : ITaskCondition {
  // Deleted since it was chosen: nobody waits for it.
  static bool IsDeleted(const std::string& reference) {
    const auto place = QueltObjectives::Split(reference);
    const QueltObjectives* list = place ? QueltObjectives::Find(place->list) : nullptr;
    // True only if the list is found and the task isn't in it. A missing list gives false, as its
    // tasks may yet arrive, and so does a bare id, which names no list.
    return list && !list->block().Find(place->task);
  }
  static bool IsOfNoList(const std::string& reference) {  // its list was deleted, or is still on its way
    const auto place = QueltObjectives::Split(reference);
    return place && !QueltObjectives::Find(place->list);
  }
  std::string_view Id() const override { return "tasks"; }
  std::string_view Icon() const override { return "check_circle"; }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    CreatorUI::Hint(page, "objectives.field.tasks.hint");
    const TaskInList edited = TaskWindow::Edited();
    bool isAny = false;
    for (const QueltObjectives* list : QueltObjectives::Present()) {
      for (const TaskDef* task : list->block().All()) {
        const std::string reference = list->Id() + "/" + task->id;
        const bool isOn = std::ranges::count(condition.tasks, reference) > 0;
        // A task that is chosen already stays in the list in spite of the circle, so that it can
        // be switched off.
        if (!isOn && edited.task && TaskOrder::Needs({list, task}, edited)) continue;  // neither would ever be done
        isAny = true;
        CreatorLists::SwitchRow(page, list->Name() + "  ·  " + task->Title(), isOn,
                                Action<bool>([&condition, changed, reference](bool on) {
                                  // Takes the reference out before it may be added again, so it
                                  // can't be in there twice. The same pass removes what was
                                  // deleted or has no list; those have no switch on the page, and
                                  // this is how they leave the condition.
                                  std::erase_if(condition.tasks, [&](const std::string& one) {
                                    return one == reference || IsDeleted(one) || IsOfNoList(one);
                                  });
                                  if (on) condition.tasks.push_back(reference);
                                  changed();
                                }));
      }
    }
    if (!isAny) CreatorUI::Hint(page, "objectives.field.nothingHere");
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck& check) const override {
    // all_of is true for an empty list, so without this test a condition with no tasks, or with
    // deleted ones only, would be done at once. Of three tasks with one deleted, the two others
    // decide.
    return !std::ranges::all_of(condition.tasks, &IsDeleted) &&
           std::ranges::all_of(condition.tasks, [&](const std::string& reference) {
             if (IsDeleted(reference)) return true;
             const auto place = QueltObjectives::Split(reference);
             // A reference with a list is looked up there, a bare one in the list being checked.
             // If the named list isn't found, `task` stays null and the condition isn't met.
             const QueltObjectives* list = place ? QueltObjectives::Find(place->list) : &check.list;
             const TaskDef* task =
                 list ? list->View().Find(place ? place->task : std::string_view(reference)) : nullptr;
             return task && list->View().StateOf(*task) == ObjectiveView::State::Done;
           });
  }
  // One missed or skipped task is enough, because Met needs them all to be done. References that
  // aren't found are passed over here, as they may be deleted or still to come.
  bool Lost(const TaskCondition& condition, const RoomPlayer*) const override {
    return std::ranges::any_of(condition.tasks, [](const std::string& reference) {
      const TaskInList other = TaskOrder::Find(reference);
      if (!other.task) return false;
      const ObjectiveView::State state = other.list->View().StateOf(*other.task);
      return state == ObjectiveView::State::Missed || state == ObjectiveView::State::Skipped;
    });
  }
  std::string Problem(const TaskCondition& condition) const override {
    // Also true if no task was chosen, since all_of holds for an empty list. One reference without
    // its list is a problem even if the others are there.
    const bool none = std::ranges::all_of(condition.tasks, &IsDeleted);
    return none || std::ranges::any_of(condition.tasks, &IsOfNoList) ? Conditions::Gone : "";
  }
  std::string Summary(const TaskCondition& condition) const override {
    // Counts those that are still waited for: 3 references with 1 deleted give 2.
    const int count =
        static_cast<int>(std::ssize(condition.tasks) - std::ranges::count_if(condition.tasks, &IsDeleted));
    return QueltLoc::Plural("objectives.sum.tasks", count, {count});
  }
};

// Can't be met by looking at anything, so Met stays false and the end of the task has to come from
// elsewhere. There is nothing to choose either; the page leads to the flow instead.
struct Script final : ITaskCondition {
  std::string_view Id() const override { return TaskCondition::Script; }
  std::string_view Icon() const override { return "bolt"; }
  void BuildFields(Node& page, TaskCondition&, const Action<>&) const override {
    CreatorLinks::ToFlow(page, "objectives.field.script.hint");
  }
  bool Met(const TaskCondition&, const ObjectiveCheck&) const override { return false; }
  std::string Summary(const TaskCondition&) const override { return Words("script"); }
};

}  // namespace

bool BuiltInConditions::ScriptBegins(const std::string& dialogue) {
  constexpr std::string_view Starts[]{"dialogues_start", "characters_set_dialogue"};
  // Blocks can name a dialogue by its id, its title or its scenario name, so all three are
  // searched for. One that isn't found here can be matched by its id alone.
  std::vector<std::string> names{dialogue};
  if (const auto known = QueltDialogues::Library().FindHere(dialogue)) {
    names.push_back(known->title.Get());
    names.push_back(known->scenarioName);
  }
  return SceneBlocks::HasFor(Starts, names);
}

bool BuiltInConditions::CanBegin(const std::string& dialogue) {
  return std::ranges::any_of(QueltCharacter::Present(),
                             [&](const QueltCharacter* one) {
                               // What a character refers to may go on after an '@', so only the
                               // part in front is compared. Scripts are searched only if no
                               // character has the dialogue.
                               const std::string theirs = DialogueTalk::DialogueOf(*one);
                               return theirs.substr(0, theirs.find('@')) == dialogue;
                             }) ||
         ScriptBegins(dialogue);
}

std::string BuiltInConditions::ItemFor(const TaskCondition& condition) {
  // A "use" task that names no item can still need one, because its control asks for it. With a
  // control that wants "key", the answer is "key"; an item named by the task itself goes first.
  const bool isOfLock = condition.kind == "use" && condition.Item().empty();
  const QueltControl* control = isOfLock ? QueltControl::Find(condition.Target()) : nullptr;
  return control ? control->block().use.item.value_or("") : std::string(condition.Item());
}

bool BuiltInConditions::AsksFor(const TaskCondition& condition, const ItemUnit& unit) {
  // A named item decides alone, even for a "put" task, and the spot isn't asked any more. The spot
  // has its say when any item will do; for other kinds without an item the answer is no.
  if (const std::string item = ItemFor(condition); !item.empty()) return unit.Is(item);
  const QueltDropSpot* spot = condition.kind == "put" ? QueltDropSpot::Find(condition.Target()) : nullptr;
  return spot && spot->Accepts(unit);
}

std::vector<QueltItem*> BuiltInConditions::OnlyForOne(const TaskCondition& condition) {
  // The item may be empty here, as with a "put" of anything or a "use" of a locked control. The
  // filter then finds the types, through AsksFor.
  return ItemSupply::OnlyForOne(condition.Item(),
                                [&](const std::string& type) { return AsksFor(condition, ItemUnit{.type = type}); });
}

void BuiltInConditions::Register() {
  Conditions::Register<Reach>();
  Conditions::Register<Talk>();
  Conditions::Register<Use>();
  Conditions::Register<LookAt>();
  Conditions::Register<Put>();
  Conditions::Register<Carry>();
  Conditions::Register<Hunt>();
  Conditions::Register<Dialogue>();
  Conditions::Register<Tasks>();
  Conditions::Register<Script>();
}

void BuiltInConditions::Listen() {
  // In all these listeners the note is written before the update is asked for, so the check that
  // follows already finds it.
  DialogueTalk::TalkedTo->Listen(Action<QueltCharacter&>([](QueltCharacter& character) {
    TaskMemory::Note("talk", character.Id());
    QueltObjectives::UpdateSoon();
  }));
  QueltControl::Done->Listen(Action<QueltControl&, const ItemUnit*>([](QueltControl& control, const ItemUnit* with) {
    TaskMemory::Note("use", control.Id());
    // `with` is null if the control was used with bare hands; then the plain note is the only one.
    // An item "key" with the tags "metal" and "small" leaves four: the plain one, one for the type
    // and one for each tag.
    if (with) {
      TaskMemory::Note("use", control.Id(), with->type);
      // The definition can be missing, and then there are no tags to note. The conditional below
      // gives a copy of the tags, which the loop keeps alive while it runs.
      const auto def = with->Def();
      for (const std::string& tag : def ? def->tags : std::vector<std::string>())
        TaskMemory::Note("use", control.Id(), std::string(ItemUnit::TagPrefix) + tag);
    }
    QueltObjectives::UpdateSoon();
  }));
  OwnUse::Used->Listen(Action<const std::string&>([](const std::string& id) {
    TaskMemory::Note("use", id);
    QueltObjectives::UpdateSoon();
  }));
  // Shared by the three events that count as a look. They are noted alike, so LookAt can't tell
  // afterwards which of them it was.
  const auto look = [](const std::string& id) {
    TaskMemory::Note("look", id);
    QueltObjectives::UpdateSoon();
  };
  QueltInfo::Looked->Listen(Action<QueltInfo&>([look](QueltInfo& card) { look(card.Id()); }));
  QueltInspect::Inspected->Listen(Action<QueltInspect&>([look](QueltInspect& thing) { look(thing.Id()); }));
  // Of what they carry.
  ItemLookCloser::Asked->Listen(Action<const ItemUnit&>([look](const ItemUnit& unit) { look(unit.src); }));
  QueltDialogues::Ended->Listen(Action<const std::string&, const std::string&, bool>(
      [](const std::string& dialogue, const std::string& outcome, bool inGroup) {
        // Everybody in the room hears of a group's dialogue: it counts only for those who take part.
        const DialogueRun* mine = QueltDialogues::Current();
        // All of it must hold: there is a run of one's own, it isn't closed yet, it is of this
        // dialogue, and it is shared with a group whose part has ended. A dialogue led alone has
        // inGroup false and doesn't need this.
        const bool takesPart = mine && mine->State() != DialogueRun::Phase::Ended && mine->Def->id == dialogue &&
                               mine->Shared() && mine->Shared()->State().HasEnded();
        if (inGroup && !takesPart) return;
        // Who breaks it off can begin it again, unless only a script does that.
        const bool comesAgain = std::ranges::any_of(QueltCharacter::Present(), [&](const QueltCharacter* one) {
          const std::string theirs = DialogueTalk::DialogueOf(*one);
          return theirs.substr(0, theirs.find('@')) == dialogue;
        });
        // Leaving early counts as an end only if no character offers the dialogue. Otherwise a
        // learner could finish the task by walking away, though the dialogue can be begun again.
        if (outcome == DialogueRun::Left && comesAgain) return;
        // The plain note serves tasks that accept any ending, the second one those that name an
        // outcome. A blank outcome leaves just the first.
        TaskMemory::Note("end", dialogue);
        if (!Text::IsBlank(outcome)) TaskMemory::Note("end", dialogue, Text::Trim(outcome));
        QueltObjectives::UpdateSoon();
      }));
}

}  // namespace Quelt::Creator
