/*
 * Turns script blocks into calls on QueltPresent and QueltCalls. RegisterPresentBlocks ties
 * command names to the functions here and sets up three lists to choose from. A function works out
 * the audience, starts the effect and, where it is a task, may hold its script until the effect is
 * over. Narrate also takes turns with other pages through GreetingTurn.
 */
#include "app/activity/present/PresentBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/present/GreetingTurn.h"
#include "app/activity/present/QueltCalls.h"
#include "app/activity/present/QueltPresent.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/space/nodes/UseWords.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Flow = CreatorFlowBlocks;

namespace {

constexpr const char *Cards = "creator.cards", *Lines = "creator.narration_lines", *Tracks = "creator.music_tracks";
constexpr Color FadeColor{0, 0, 0, 1};

std::string Word(const std::optional<Choice>& choice) { return Text::Lower(Text::Trim(choice.value_or(Choice()))); }

// ---- cards and lines

Task<> ShowCard(ScriptRun run, Choice card, std::optional<Choice> audience, std::optional<Choice> wait) {
  // Checked before the wait for the screen, so a missing card is reported at once.
  if (!QueltPresent::Pieces().Card(card)) {
    Flow::Missing("Show the card", "no such card in this scene.");
    co_return;
  }
  const Audience whom = ScriptAuthority::ParseAudience(audience.value_or(Choice()), Audience::Everyone);
  // Only a card for the person who triggered the run here waits for the screen; for other
  // audiences nothing is held up.
  if (whom.Kind == Audience::Kinds::TriggeringPlayer && run.TriggeredHere()) co_await ScreenBusy::UntilFree(run.Token);
  // Worked out after the wait, so it fits the people of that moment.
  const QueltPresent::People people = Flow::PlayersOrAll(audience, run);
  if (WaitChosen(wait))
    co_await QueltPresent::CardAndWait(card, people, run.Token);
  else
    QueltPresent::Card(card, people);
}

Task<> Narrate(ScriptRun run, Choice line, std::optional<Choice> audience, std::optional<Choice> wait) {
  constexpr float Pause = 0.2f;  // seconds
  // Asked for before the first co_await, while this script is still the one entering; Come needs
  // it.
  const Own<RunningScript> script(ScriptEngine::Entering());
  const bool greets = GreetingTurn::Needs(script.Get(), audience.value_or(Choice()), run);
  // Must come before the line starts, or two pages would talk over each other.
  if (greets) co_await GreetingTurn::Come(script, run);
  const float seconds = QueltPresent::Narrate(line, Flow::PlayersOrAll(audience, run));
  if (seconds <= 0) Flow::Missing("Narrate", "no such line in this scene.");
  // A line of 4 seconds keeps other pages away for 5.5, with the pause that GreetingTurn adds. A
  // script that waits goes on after 4.2, so its next line can renew the turn in time.
  if (greets) GreetingTurn::Keep(run, seconds);
  if (seconds > 0 && WaitChosen(wait)) co_await RealSeconds(seconds + Pause, run.Token);
}

// ---- the view

Color ColourOf(const std::optional<Choice>& choice) {
  static constexpr std::pair<std::string_view, Color> Colours[]{{"white", {1, 1, 1, 1}},
                                                                {"dark blue", Color::Hex(0x1E3A5F)},
                                                                {"red", Color::Hex(0x7A1F2B)},
                                                                {"cream", Color::Hex(0xF4E3C1)}};
  // " Dark Blue " finds "dark blue", since Word trims and lowers it; a word that isn't in the
  // table gives black.
  const std::string word = Word(choice);
  const auto* found = std::ranges::find(Colours, word, [](const auto& one) { return one.first; });
  return found == std::end(Colours) ? FadeColor : found->second;
}

Task<> Fade(ScriptRun run, std::optional<Choice> colour, std::optional<Choice> audience, float wanted) {
  // The view and the wait use the same limited length: 0 becomes 0.3, and 60 becomes 30.
  const float seconds = std::clamp(wanted, 0.3f, 30.0f);
  QueltPresent::Fade(ColourOf(colour), seconds, true, Flow::PlayersOrAll(audience, run),
                     run.Context ? run.Context->PageId() : std::string());
  co_await RealSeconds(seconds, run.Token);
}

Task<> FadeIn(ScriptRun run, std::optional<Choice> audience) {
  constexpr float Length = 1;
  QueltPresent::Fade(FadeColor, Length, false, Flow::PlayersOrAll(audience, run));
  co_await RealSeconds(Length, run.Token);
}

Task<> TeleportWithFade(ScriptRun run, std::optional<Choice> audience, Choice target) {
  constexpr float Length = 1.2f;
  const Node* thing = run.Target(target, "Teleport with a fade");
  if (!thing) co_return;
  // Here an audience left out means the person who triggered the run, not everyone.
  const Audience me{Audience::Kinds::TriggeringPlayer, {}};
  const Audience whom = ScriptAuthority::ParseAudience(audience.value_or(Choice()), me);
  QueltPresent::People people;
  if (whom != Audience::Everyone) people = QueltPlayers::Of(whom, &run);
  // Uses thing before the wait, since a plain pointer may not outlast it.
  QueltPresent::TeleportWithFade(SceneTargets::KeyOf(thing), people);
  co_await RealSeconds(Length, run.Token);
}

// ---- music

void Music(ScriptRun, std::optional<Choice> action, std::optional<Choice> track) {
  MusicCue cue;
  const std::string word = Word(action);
  for (const std::string_view one : MusicCue::Actions) {
    // A choice may have more words after the action. If several fit, the last in the list wins; if
    // none does, cue keeps its default.
    if (word.starts_with(one)) cue.action = one;
  }
  cue.track = track.value_or(Choice());
  QueltPresent::Music(cue);
}

bool MusicIs(ExecutableContext*, const std::string& track) {
  const std::string now = QueltPresent::MusicNow();
  // Without the first test, an empty track would count as playing while nothing plays.
  return !now.empty() && now == track;
}

// ---- calls

Task<> Call(ScriptRun run, std::optional<std::string> caller, std::optional<Choice> first, std::optional<Choice> second,
            std::optional<Choice> third, std::optional<Choice> audience, std::optional<Choice> wait) {
  std::vector<std::string> lines;
  for (const auto& line : {first, second, third}) {
    // Empty lines are left out and the rest move up: with the first and third filled, two are
    // passed on, in that order.
    if (line && !line->empty()) lines.push_back(*line);
  }
  if (lines.empty()) Flow::Missing("Phone call", "no line to say.");
  co_await QueltCalls::Call(caller.value_or(""), std::move(lines), Flow::PlayersOrAll(audience, run), WaitChosen(wait),
                            run.Token);
}

// ---- lists

template <class T>
std::vector<NamedRecord> Named(const std::vector<T>& all) {
  std::vector<NamedRecord> named;
  for (const T& one : all) {
    // A track has its name as a field, the other types through a method; if constexpr compiles
    // just the branch that fits.
    if constexpr (std::same_as<T, MusicTrack>)
      named.push_back({one.id, one.name});
    else
      named.push_back({one.id, one.Name()});
  }
  return named;
}

void AddLists() {
  constexpr const char* Gone = "flow.score.unknown";
  // The pieces are read anew at each request, so the list follows them; PiecesChanged below tells
  // the dropdowns that something is new.
  RecordLists::Add(Cards, [] { return Named(QueltPresent::Pieces().cards); }, Gone);
  RecordLists::Add(Lines, [] { return Named(QueltPresent::Pieces().lines); }, Gone);
  RecordLists::Add(Tracks, [] { return Named(QueltPresent::Pieces().tracks); }, Gone);
  QueltPresent::PiecesChanged->Listen(Action<>([] {
    for (const char* list : {Cards, Lines, Tracks}) DynamicDropdownRegistry::Changed(list);
  }));
}

}  // namespace

void RegisterPresentBlocks() {
  AddLists();
  // The names stand in the order of the function's parameters after run; a change to one needs the
  // same change to the other.
  BlockCommandRegistry::Register("present_card", {"card", "audience", "wait"}, &ShowCard);
  UseWords::Add("present_card", "use.read");
  BlockCommandRegistry::Register("present_fade", {"colour", "audience", "s"}, &Fade);
  BlockCommandRegistry::Register("present_fade_in", {"audience"}, &FadeIn);
  BlockCommandRegistry::Register("present_teleport_fade", {"audience", "target"}, &TeleportWithFade);
  UseWords::Add("present_teleport_fade", "use.go", UseWords::AfterNames);
  BlockCommandRegistry::Register("present_narrate", {"line", "audience", "wait"}, &Narrate);
  BlockCommandRegistry::Register("present_music", {"action", "track"}, &Music);
  BlockCommandRegistry::Register("present_call", {"caller", "line1", "line2", "line3", "audience", "wait"}, &Call);
  BoolReporters::Register("reporter_music_is", &MusicIs, Tracks);
}

}  // namespace Quelt::Creator
