/*
 * Holds the table of ready-made scripts and turns a person's choices into blocks. Each entry of
 * the table pairs its slots with a build function, which reads the chosen values by slot key and
 * returns the finished stacks. Trial builds with partial choices show which scripts and choices
 * can run here, while other functions work out the options, which slots apply and what is still to
 * be filled in. Slot keys are the only link between table and builders, so a key has to change in
 * both.
 */
#include "app/activity/ideas/QueltReadyScripts.h"

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Writer = QueltFlowWriter;
using UI::QueltLoc;
using Chosen = QueltReadyScripts::Chosen;
using Blocks = QueltReadyScripts::Blocks;
using Slot = QueltReadyScripts::Slot;

namespace {

// Media joins two list names with "+", which OptionsOf splits again.
constexpr const char *Trigger = "User who triggered event", *Everyone = "All users connected",
                     *Things = "scene_objects", *Media = "scene_objects.video+scene_objects.audio";

// A key that isn't there reads as empty, so the builders also work on incomplete choices.
// ChoicesOf and Missing rely on this.
std::string Of(const Chosen& chosen, const char* key) {
  const auto found = chosen.find(key);
  return found == chosen.end() ? std::string() : found->second;
}
// The fallbacks that the builders pass repeat the starts in the table, such as 4 seconds or 10
// points. Keep the two in step.
float Number(const Chosen& chosen, const char* key, float otherwise) {
  return UI::QueltNumbers::Parse(Of(chosen, key), otherwise);
}

UnifiedBlock Clicked(const Chosen& chosen, UnifiedBlock then) {
  return Writer::When(
      Writer::Block("trigger_selection_on_mouse", {{"target", Of(chosen, "object")}, {"action", "Click"}}),
      {std::move(then)});
}
UnifiedBlock Crosses(const Chosen& chosen, const char* action, UnifiedBlock then) {
  return Writer::When(Writer::Block("trigger_zone_player", {{"action", action}, {"zone", Of(chosen, "zone")}}),
                      {std::move(then)});
}
// Reads the key "text", so every script whose builder uses this needs a slot of that key.
UnifiedBlock Message(const Chosen& chosen) {
  return Writer::Block("players_show_message",
                       {{"message", Of(chosen, "text")}, {"audience", Trigger}, {"wait", "Skip"}});
}
UnifiedBlock OpensGate(const Chosen& chosen) {
  return Writer::Block("zones_open_gate", {{"gate", Of(chosen, "gate")}, {"audience", Everyone}});
}
UnifiedBlock Sounds(const Chosen& chosen, const char* action) {
  return Writer::Block("audio_control_audio",
                       {{"action", action}, {"target", Of(chosen, "sound")}, {"audience", Trigger}});
}

// ---- what each of them writes

Blocks ClickInfo(const Chosen& chosen) {
  const std::string show = Of(chosen, "show");
  if (show == "info")
    return {Clicked(chosen, Writer::Block("info_open", {{"info", Of(chosen, "info")}, {"audience", Trigger}}))};
  if (show == "doc") {
    return {Clicked(chosen,
                    Writer::Block("docs_open", {{"document", Of(chosen, "doc")}, {"page", 1}, {"audience", Trigger}}))};
  }
  // Any other value, an empty one included, ends up as a message.
  return {Clicked(chosen, Message(chosen))};
}

Blocks ClickToggle(const Chosen& chosen) {
  return {Clicked(chosen, Writer::Block("appearance_inverse_visibility",
                                        {{"target", Of(chosen, "target")}, {"audience", Everyone}}))};
}

Blocks ClickPlay(const Chosen& chosen) {
  const std::string media = Of(chosen, "media");
  // The media slot offers videos and sounds together, and the chosen id alone doesn't tell which
  // it is. It is therefore looked up among the videos; whatever isn't found there gets the audio
  // block.
  const bool film = std::ranges::any_of(QueltReadyScripts::OptionsOf({.list = "scene_objects.video"}, chosen),
                                        [&](const auto& option) { return option.id == media; });
  return {Clicked(chosen, Writer::Block(film ? "action_video_control_video" : "audio_control_audio",
                                        {{"action", Of(chosen, "does")}, {"target", media}, {"audience", Everyone}}))};
}

Blocks ButtonDoor(const Chosen& chosen) {
  return {Writer::When(Writer::Block("trigger_control_used", {{"control", Of(chosen, "control")}, {"item", "any"}}),
                       {OpensGate(chosen)})};
}

Blocks CodeDoor(const Chosen& chosen) {
  return {Writer::When(Writer::Block("trigger_keypad_code", {{"keypad", Of(chosen, "keypad")}, {"which", "Right"}}),
                       {OpensGate(chosen)})};
}

Blocks Spin(const Chosen& chosen) {
  const std::string thing = Of(chosen, "object");
  // The lower limit keeps the duration above zero, whatever was typed. One round lasts this long
  // in both modes: with 4 seconds and a distance of 1, the thing rises by 1 in 2 seconds and sinks
  // by 1 in the next 2.
  const float seconds = std::max(Number(chosen, "seconds", 4), 0.1f), far = Number(chosen, "distance", 1);
  const auto moves = [&](float up) {
    return Writer::Block("motion_move_by", {{"target", thing}, {"x", 0}, {"y", up}, {"z", 0}, {"dur", seconds / 2}});
  };
  Blocks steps;
  // The two moves cancel out, so the thing is back where it began before the loop repeats. Unequal
  // moves would make it drift further each round. Without "move", one full turn does the same for
  // the rotation.
  if (Of(chosen, "how") == "move")
    steps = {moves(far), moves(-far)};
  else
    steps = {
        Writer::Block("motion_rotate_by", {{"target", thing}, {"rx", 0}, {"ry", 360}, {"rz", 0}, {"dur", seconds}})};
  return {Writer::WhenPageStarts({Writer::When(Writer::Block("control_forever"), std::move(steps))})};
}

Blocks AreaMessage(const Chosen& chosen) { return {Crosses(chosen, "Enters", Message(chosen))}; }

Blocks AreaSound(const Chosen& chosen) {
  // Starting and stopping need a trigger each, so this builder returns two stacks rather than one.
  Blocks both{Crosses(chosen, "Enters", Sounds(chosen, "Play")), Crosses(chosen, "Leaves", Sounds(chosen, "Stop"))};
  // Moves the second stack down so that it doesn't lie on the first.
  both[1].Y = 460;
  return both;
}

Blocks AreaTeleport(const Chosen& chosen) {
  return {Crosses(chosen, "Enters",
                  Writer::Block("players_teleport", {{"audience", Trigger}, {"target", Of(chosen, "point")}}))};
}

Blocks Welcome(const Chosen& chosen) {
  return {Writer::When(Writer::Block("events_player_joins_leaves", {{"action", "Joins"}}), {Message(chosen)})};
}

Blocks Greeter(const Chosen& chosen) {
  // The same character is both the one that has to be near and the one that speaks.
  const std::string character = Of(chosen, "character");
  return {Writer::When(
      Writer::Block("trigger_character_near", {{"character", character}, {"distance", Number(chosen, "distance", 3)}}),
      {Writer::Block(
          "characters_say",
          {{"character", character}, {"phrase", Of(chosen, "phrase")}, {"audience", Trigger}, {"wait", "Skip"}})})};
}

Blocks Talk(const Chosen& chosen) {
  // Runs at the start of the page and not on an event: it only ties the dialogue to the character.
  return {Writer::WhenPageStarts({Writer::Block(
      "characters_set_dialogue", {{"character", Of(chosen, "character")}, {"dialogue", Of(chosen, "dialogue")}})})};
}

Blocks TaskPoints(const Chosen& chosen) {
  return {Writer::When(
      Writer::Block("trigger_task_done", {{"task", Of(chosen, "task")}}),
      {Writer::Block(
          "score_add",
          {{"n", Number(chosen, "points", 10)}, {"score", Of(chosen, "score")}, {"audience", Trigger}, {"why", ""}})})};
}

Blocks ListResults(const Chosen& chosen) {
  return {Writer::When(Writer::Block("trigger_list_done", {{"list", Of(chosen, "list")}}),
                       {Writer::Block("score_results", {{"audience", Trigger}})})};
}

// ---- what can run here

bool Runs(const std::vector<UnifiedBlock>& blocks) {
  // Goes down through all branches, so one block that can't run, however deep, rules out the whole
  // script. An empty list passes, which ends the recursion.
  return std::ranges::all_of(blocks, [](const UnifiedBlock& block) {
    const BlockDefinition* known = BlockCatalog::Find(block.Type);
    // Types that the catalogue doesn't know are looked up by name among the registered commands
    // instead.
    return (known ? BlockCommandRegistry::Runs(*known) : BlockCommandRegistry::IsRegistered(block.Type)) &&
           std::ranges::all_of(block.Body, [](const UnifiedBranch& branch) { return Runs(branch.Statements); });
  });
}

void AddOptions(CreatorPick::Options& options, std::string_view list, const std::string* linked) {
  const DropdownList* known = DynamicDropdownRegistry::Get(list);
  // An unknown list adds nothing, and a slot left without options this way is what Missing
  // reports.
  if (!known) return;
  // The linked value only matters to lists that can filter by it; others give all their options.
  for (const std::string& value : known->optionsFor&& linked ? known->optionsFor(*linked) : known->options()) {
    if (value.empty()) continue;
    if (known->ofObjects) {  // labels differ between devices
      // The stored id is the key of the object, while the person still reads the value.
      options.push_back({.id = ObjectSelectorRegistry::KeyOf(value), .words = value});
    } else {
      // The most specific label wins: one that depends on the linked value, then the list's own,
      // then the bare value.
      options.push_back({.id = value,
                         .words = linked && known->sayFor ? known->sayFor(value, *linked)
                                  : known->say            ? known->say(value, "")
                                                          : value});
    }
  }
}

}  // namespace

const Slot* QueltReadyScripts::Script::Find(std::string_view key) const {
  // The result points into the script's own slots, so it lives no longer than the script does.
  const auto found = std::ranges::find(slots, key, &Slot::key);
  return found == slots.end() ? nullptr : &*found;
}

const std::vector<QueltReadyScripts::Script>& QueltReadyScripts::All() {
  // These slots are copied into several scripts below, so a change here reaches all of them.
  static const Slot object{.key = "object", .list = Things, .goes = "catalogue"},
      zone{.key = "zone", .list = "creator.zones", .makes = "zone"},
      gate{.key = "gate", .list = "creator.gates", .makes = "gate"},
      character{.key = "character", .list = "creator.characters", .goes = "characters"};
  // The table is static because Offered, Missing and Waiting hand out pointers into it. The order
  // of the slots counts too: Missing and Waiting report the first that fits, and PageName takes
  // its words from the first pick that has a value.
  static const std::vector<Script> all{
      {"clickInfo",
       "info",
       "objects",
       {object,
        {.key = "show", .choices = {"message", "info", "doc"}, .start = "message"},
        {.key = "text", .start = "ready.clickInfo.start", .onlyWhenKey = "show", .onlyWhenValue = "message"},
        {.key = "info", .list = "creator.infos", .onlyWhenKey = "show", .onlyWhenValue = "info"},
        {.key = "doc",
         .list = "creator.docs",
         .onlyWhenKey = "show",
         .onlyWhenValue = "doc",
         .goes = "library:documents"}},
       &ClickInfo},
      {"clickToggle",
       "visibility",
       "objects",
       {object, {.key = "target", .list = Things, .goes = "catalogue"}},
       &ClickToggle},
      {"clickPlay",
       "play_circle",
       "objects",
       {object,
        {.key = "media", .list = Media, .goes = "catalogue"},
        {.key = "does", .choices = {"Play", "Stop"}, .start = "Play"}},
       &ClickPlay},
      {"buttonDoor",
       "touch_app",
       "objects",
       {{.key = "control", .list = "creator.controls", .goes = "catalogue"}, gate},
       &ButtonDoor},
      {"codeDoor",
       "pin",
       "objects",
       {{.key = "keypad", .list = "creator.keypads", .goes = "catalogue"}, gate},
       &CodeDoor},
      {"spin",
       "rotate_right",
       "objects",
       {object,
        {.key = "how", .choices = {"spin", "move"}, .start = "spin"},
        {.key = "seconds", .number = true, .start = "4"},
        {.key = "distance", .number = true, .start = "1", .onlyWhenKey = "how", .onlyWhenValue = "move"}},
       &Spin},
      {"areaMessage",
       "notifications",
       "areas",
       {zone, {.key = "text", .start = "ready.areaMessage.start"}},
       &AreaMessage},
      {"areaSound",
       "volume_up",
       "areas",
       {zone, {.key = "sound", .list = "scene_objects.audio", .goes = "catalogue"}},
       &AreaSound},
      {"areaTeleport",
       "near_me",
       "areas",
       {zone, {.key = "point", .list = "creator.points", .makes = "point"}},
       &AreaTeleport},
      {"welcome", "waving_hand", "welcome", {{.key = "text", .start = "ready.welcome.start"}}, &Welcome},
      {"greeter",
       "person",
       "characters",
       {character,
        {.key = "phrase", .list = "creator.character_phrases", .linkedTo = "character"},
        {.key = "distance", .number = true, .start = "3"}},
       &Greeter},
      {"talk",
       "forum",
       "characters",
       {character, {.key = "dialogue", .list = "creator.dialogues", .goes = "library:dialogues"}},
       &Talk},
      {"taskPoints",
       "checklist",
       "progress",
       {{.key = "task", .list = "creator.objective_tasks", .goes = "objectives"},
        {.key = "score", .list = "creator.scores", .goes = "scoring"},
        {.key = "points", .number = true, .start = "10"}},
       &TaskPoints},
      {"listResults",
       "emoji_events",
       "progress",
       {{.key = "list", .list = "creator.objective_lists", .goes = "objectives"}},
       &ListResults}};
  return all;
}

std::vector<const QueltReadyScripts::Script*> QueltReadyScripts::Offered() {
  std::vector<const Script*> offered;
  for (const Script& script : All()) {
    // Every slot with choices must keep at least one that runs. The script is then built with its
    // starting values, so the choice it starts with has to run as well.
    const bool choices = std::ranges::all_of(
        script.slots, [&](const Slot& slot) { return slot.choices.empty() || !ChoicesOf(script, slot).empty(); });
    if (choices && Runs(script.build(Start(script)))) offered.push_back(&script);
  }
  return offered;
}

Chosen QueltReadyScripts::Start(const Script& script) {
  Chosen chosen;
  for (const Slot& slot : script.slots) {
    // The start of a text slot is the key of a translated text, that of other slots the value
    // itself. Slots without a start stay out of the map and so count as not filled in.
    if (!slot.start.empty()) chosen[slot.key] = slot.IsText() ? QueltLoc::Get(slot.start) : slot.start;
  }
  return chosen;
}

std::vector<std::string> QueltReadyScripts::ChoicesOf(const Script& script, const Slot& slot) {
  std::vector<std::string> choices = slot.choices;
  // Each choice is tried in a build where nothing else is set. That is enough because the other
  // values end up inside the blocks, while the choice can decide their types: "doc" stays in
  // clickInfo only if docs_open runs, along with the click trigger.
  std::erase_if(choices, [&](const std::string& choice) { return !Runs(script.build({{slot.key, choice}})); });
  return choices;
}

CreatorPick::Options QueltReadyScripts::OptionsOf(const Slot& slot, const Chosen& chosen) {
  CreatorPick::Options options;
  const std::string linked = Of(chosen, slot.linkedTo.c_str());
  // A linked slot passes its linked value even when that is still empty, whereas a slot without a
  // link passes null and gets the unfiltered list.
  for (const std::string& list : Text::Split(slot.list, "+"))
    AddOptions(options, list, slot.linkedTo.empty() ? nullptr : &linked);
  return options;
}

bool QueltReadyScripts::Shown(const Script& script, const Slot& slot, const Chosen& chosen) {
  if (slot.onlyWhenKey.empty()) return true;
  std::string value = Of(chosen, slot.onlyWhenKey.c_str());
  const Slot* other = script.Find(slot.onlyWhenKey);
  // Until something is chosen, the other slot counts as being at its start. For clickInfo with no
  // choices, "show" reads as "message", so the text is shown while the info and the document are
  // not.
  if (value.empty() && other) value = other->start;
  return value == slot.onlyWhenValue;
}

const Slot* QueltReadyScripts::Missing(const Script& script) {
  for (const Slot& slot : script.slots) {
    // Linked slots are skipped, since their options depend on a choice that hasn't been made. For
    // greeter, a space without characters reports the character slot, but a character without
    // phrases isn't noticed here.
    if (slot.IsPick() && slot.linkedTo.empty() && Shown(script, slot, {}) && OptionsOf(slot, {}).empty()) return &slot;
  }
  return nullptr;
}

const Slot* QueltReadyScripts::Waiting(const Script& script, const Chosen& chosen) {
  for (const Slot& slot : script.slots) {
    // Hidden slots don't hold anything up: clickInfo set to "message" doesn't wait for a document.
    // Text made of spaces alone still counts as blank, and null means that everything needed is
    // there.
    if (Shown(script, slot, chosen) && Text::IsBlank(Of(chosen, slot.key.c_str()))) return &slot;
  }
  return nullptr;
}

std::string QueltReadyScripts::WordsOf(const Slot& slot, const std::string& value, const Chosen& chosen) {
  // The limit lies above the cut so that a text isn't shortened just to gain a character or two.
  // One of 48 stays whole; one of 60 becomes 46 and three dots, 49 in all.
  constexpr size_t Longest = 48, Cut = 46;
  if (slot.number) return value;
  if (slot.IsText()) return Text::Length(value) > Longest ? Text::Cut(value, Cut) + "..." : value;
  if (!slot.choices.empty()) return QueltLoc::Get("ready.choice." + slot.key + "." + value);
  for (const CreatorPick::Option& option : OptionsOf(slot, chosen)) {
    if (option.id == value) return option.words;
  }
  // A value that is no longer among the options, such as that of a deleted object, is given as it
  // is.
  return value;
}

std::string QueltReadyScripts::PageName(const Script& script, const Chosen& chosen) {
  std::string name = QueltLoc::Get("ready." + script.id);
  for (const Slot& slot : script.slots) {
    const std::string value = Of(chosen, slot.key.c_str());
    // Only the first filled pick is added. A script without picks, such as welcome, keeps its
    // plain name.
    if (slot.IsPick() && !value.empty()) return name + " · " + WordsOf(slot, value, chosen);
  }
  return name;
}

}  // namespace Quelt::Creator
