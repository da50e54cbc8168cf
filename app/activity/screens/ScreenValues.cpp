/*
 * Turns the short tokens kept in the lines of screens into words, through one shared list of
 * modules that each know a kind of value. A token is split into a kind and a target: the kind
 * finds the module, whose `read` gives the present value and whose `say` gives the words a maker
 * chooses by. Boot has to fill the list first, since a kind that isn't in it reads as a dash. For
 * a whole line, the tokens are read into a list of values, and these are then put into its text.
 */
#include "app/activity/screens/ScreenValues.h"

#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/DialogueVariables.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/screens/IdsByName.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Log.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::QueltNumbers;

namespace {

// Stands in wherever there is no value: an unknown kind, a read that gives none or throws, or a
// control whose state is empty.
constexpr const char* None = "-";

// Things are looked up by id at the moment their words are made, so one may be gone by then and
// come in as null.
template <class Thing>
std::string NameOf(const Thing* thing) {
  return thing ? thing->Name() : "?";
}

std::string Whole(int number) { return QueltNumbers::Say(static_cast<float>(number), "0"); }

// Works in two steps: it picks the raw state, then puts it into words by the kind of control.
// Where the value is for the room and each person has their own, no single state is true for
// everybody, so the block's start is shown instead.
std::string StateOf(const QueltControl& control, bool room) {
  const ControlBlock& block = control.block();
  const std::string state = room && block.IsPersonal() ? block.Start() : control.State();
  // The state of a dial is text. If it doesn't parse as a number, the dial's start value is put
  // into words instead.
  if (block.kind == ControlBlock::Dial)
    return control.ValueWords(Numbers::ParseFloat(state).value_or(block.dial.start));
  if (block.kind == ControlBlock::Keypad)
    return QueltLoc::Get(state == QueltControl::Open ? "screens.value.open" : "screens.value.closed");
  return state.empty() ? None : state;
}

void AddPeople() {
  // The inner function keeps just the pointer to the key, so pass string literals. The words are
  // looked up at each call, not once at boot.
  const auto say = [](const char* key) { return [key](const std::string&) { return QueltLoc::Get(key); }; };
  ScreenValues::Register(
      {.name = "viewer.name",
       .groupKey = "screens.value.group.viewer",
       .read = [](const std::string&,
                  bool) { return Net::Online() ? Net::NameOf(Net::Me()) : QueltLoc::Get("screens.value.you"); },
       .say = say("screens.value.viewerName")});
  // Offline there is no list of people to count, and the viewer alone makes 1.
  ScreenValues::Register(
      {.name = "players",
       .groupKey = "screens.value.group.viewer",
       .read = [](const std::string&,
                  bool) { return Whole(Net::Online() ? static_cast<int>(Net::EveryoneNow().size()) : 1); },
       .say = say("screens.value.players")});
}

// The target here is the variable's own name rather than an id, so a token looks like "var:score"
// and stops matching once the variable is renamed.
void AddVariables() {
  ScreenValues::Register(
      {.name = "var",
       .groupKey = "screens.value.group.variables",
       .read = [](const std::string& name, bool) { return ScreenValues::Words(DialogueVariables::Read(name)); },
       .say = [](const std::string& name) { return QueltLoc::Get("screens.value.variable", {name}); },
       .targets =
           [] {
             std::vector<std::string> names;
             for (const Own<Variable>& one : SceneVariablesManager::Instance().GetAllVariables())
               names.push_back(one->Key);
             std::ranges::sort(names, [](const auto& a, const auto& b) { return Text::Order(a, b) < 0; });
             return names;
           }});
}

// Targets are ids, and each call looks its thing up again, so no module holds a pointer to
// something that may be destroyed. A missing zone or spot counts as 0, while a missing hunt,
// control or total gives none and so shows the dash.
void AddThings() {
  ScreenValues::Register(
      {.name = "zone.count",
       .groupKey = "screens.value.group.zones",
       .read =
           [](const std::string& id, bool) {
             const QueltZone* zone = QueltZone::Get(id);
             return Whole(zone ? QueltZonePresence::CountIn(zone) : 0);
           },
       .say =
           [](const std::string& id) { return QueltLoc::Get("screens.value.zoneCount", {NameOf(QueltZone::Get(id))}); },
       .targets = [] { return IdsByName(QueltZone::Present()); }});
  ScreenValues::Register({.name = "spot.count",
                          .groupKey = "screens.value.group.spots",
                          .read =
                              [](const std::string& id, bool) {
                                const QueltDropSpot* spot = QueltDropSpot::Get(id);
                                return Whole(spot ? spot->Count() : 0);
                              },
                          .say =
                              [](const std::string& id) {
                                return QueltLoc::Get("screens.value.spotCount", {NameOf(QueltDropSpot::Get(id))});
                              },
                          .targets = [] { return IdsByName(QueltDropSpot::Present()); }});
  ScreenValues::Register({.name = "spot.total",
                          .groupKey = "screens.value.group.spots",
                          .read = [](const std::string& id, bool) -> std::optional<std::string> {
                            const QueltDropSpot* spot = QueltDropSpot::Get(id);
                            if (!spot || spot->block().total.empty()) return {};
                            return spot->TotalInWords();
                          },
                          .say =
                              [](const std::string& id) {
                                return QueltLoc::Get("screens.value.spotTotal", {NameOf(QueltDropSpot::Get(id))});
                              },
                          .targets =
                              [] {
                                // Offers just the spots that `read` would answer for. A token
                                // chosen earlier stays in its line when the spot's total is
                                // emptied, and reads as a dash from then on.
                                return IdsByName(QueltDropSpot::Present(),
                                                 [](const QueltDropSpot& spot) { return !spot.block().total.empty(); });
                              }});
  ScreenValues::Register({.name = "hunt.found",
                          .groupKey = "screens.value.group.hunts",
                          .read = [](const std::string& id, bool) -> std::optional<std::string> {
                            const QueltHunt* hunt = QueltHunt::Get(id);
                            if (!hunt) return {};
                            // Three found out of ten reads "3 / 10".
                            return Whole(hunt->FoundCount()) + " / " + Whole(hunt->Total());
                          },
                          .say =
                              [](const std::string& id) {
                                const QueltHunt* hunt = QueltHunt::Get(id);
                                return QueltLoc::Get("screens.value.huntFound", {hunt ? hunt->Title() : "?"});
                              },
                          .targets = [] { return IdsByName(QueltHunt::Present()); }});
  ScreenValues::Register({.name = "control",
                          .groupKey = "screens.value.group.controls",
                          .read = [](const std::string& id, bool room) -> std::optional<std::string> {
                            const QueltControl* control = QueltControl::Get(id);
                            if (!control) return {};
                            return StateOf(*control, room);
                          },
                          .say =
                              [](const std::string& id) {
                                return QueltLoc::Get("screens.value.control", {NameOf(QueltControl::Get(id))});
                              },
                          .targets =
                              [] {
                                return IdsByName(QueltControl::Present(), [](const QueltControl& one) {
                                  return one.block().kind != ControlBlock::Button;
                                });
                              }});
}

// `module` is null for an unknown kind, which callers check before use. It points into the shared
// list, so don't keep it across a Register, which erases and adds entries.
struct Parts {
  const ScreenValues::Module* module;
  std::string target;
};
// Only the first colon counts: "zone.count:17" gives the kind "zone.count" and the target "17",
// and further colons stay in the target. Without a colon the whole token is the kind and the
// target is empty.
Parts Split(std::string_view token) {
  const size_t colon = token.find(':');
  return {ScreenValues::Modules->Find(token.substr(0, colon)),
          colon == std::string_view::npos ? "" : std::string(token.substr(colon + 1))};
}

}  // namespace

// The old entry goes before the new one is added, so a kind registered again moves to the end of
// what Offer lists.
void ScreenValues::Register(Module module) {
  std::erase_if(Modules.Get(), [&](const Module& one) { return one.name == module.name; });
  Modules->push_back(std::move(module));
}

void ScreenValues::Boot() {
  AddPeople();
  AddVariables();
  AddThings();
}

// The reverse of Split. An empty target leaves out the colon too, so "players" comes back as it
// was.
std::string ScreenValues::Token(std::string_view kind, std::string_view target) {
  std::string token(kind);
  if (!target.empty()) token.append(":").append(target);
  return token;
}

std::string ScreenValues::Read(std::string_view token, bool room) {
  const auto [module, target] = Split(token);
  if (!module) return None;
  // Modules come from several features, and one that throws must not keep the other values from
  // being drawn. The failure is logged on each read and shows as a dash.
  try {
    return module->read(target, room).value_or(None);
  } catch (const std::exception& error) {
    Log::Warning("[Screens] " + std::string(token) + ": " + error.what());
    return None;
  }
}

std::string ScreenValues::Say(std::string_view token) {
  const auto [module, target] = Split(token);
  return module ? module->say(target) : QueltLoc::Get("screens.value.gone");
}

std::vector<ScreenValues::Offered> ScreenValues::Offer() {
  std::vector<Offered> all;
  for (const Module& module : *Modules) {
    // A module without `targets` gets one empty target, so it is offered once. One whose `targets`
    // finds nothing adds no entry at all.
    for (const std::string& target : module.targets ? module.targets() : std::vector<std::string>{""})
      all.push_back({module.groupKey, Token(module.name, target), module.say(target)});
  }
  return all;
}

// A zero-width space after each "<" keeps a tag from being recognised, while the text looks the
// same to a reader.
std::string ScreenValues::Plain(std::string_view text) { return Text::Replace(text, "<", "<\u200B"); }

bool ScreenValues::Read(const std::vector<std::string>& tokens, bool room, std::vector<std::string>& values) {
  // A different count is a change in itself, even if the values that remain are equal. With "3"
  // and "5" held and "3" and "6" read, just the second is replaced and the result is true.
  bool changed = values.size() != tokens.size();
  values.resize(tokens.size());
  for (size_t i = 0; i < tokens.size(); ++i) {
    std::string now = Read(tokens[i], room);
    if (now == values[i]) continue;
    values[i] = std::move(now);
    changed = true;
  }
  return changed;
}

// Placeholders count from one, the list from zero: "{1} of {2}" with "3" and "10" becomes "3 of
// 10". Placeholders beyond the last value stay in the text.
std::string ScreenValues::Fill(std::string text, const std::vector<std::string>& values) {
  for (size_t i = 0; i < values.size() && !text.empty(); ++i)
    text = Text::Replace(text, "{" + std::to_string(i + 1) + "}", Plain(values[i]));
  return text;
}

std::string ScreenValues::Words(const std::optional<std::string>& raw) {
  if (!raw) return None;
  if (*raw == "true") return QueltLoc::Get("common.yes");
  if (*raw == "false") return QueltLoc::Get("common.no");
  // A code may begin with zeros, or have more digits than a number keeps.
  if (raw->find_first_not_of("0123456789") == raw->npos) return *raw;
  // What gets here has something other than digits in it, such as a sign or a point: "2.50" is
  // shown with at most two decimals, and text that isn't a number comes back unchanged.
  float number = 0;
  return QueltNumbers::TryParse(*raw, number) ? QueltNumbers::Say(number, "0.##") : *raw;
}

}  // namespace Quelt::Creator
