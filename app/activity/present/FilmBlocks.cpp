/*
 * Gives block scripts their hold on films: commands to play and stop one, triggers for its end and
 * for skipping, and a reporter that tells whether it is playing. All of them go through
 * CutscenePlayer, whose events the triggers hear and compare by the film's id. A script that waits
 * does so through LastingScripts, which knows UntilEnded under the name registered here.
 */
#include "app/activity/present/FilmBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/GreetingTurn.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/space/nodes/UseWords.h"

namespace Quelt::Creator {

using Flow = CreatorFlowBlocks;

namespace {

constexpr const char *Films = "creator.cutscenes", *Film = "film";

Task<> Play(ScriptRun run, Choice film, std::optional<Choice> audience, std::optional<Choice> wait) {
  // Taken before the first wait and owned through all of them, as both the greeting and the wait
  // for the end need it.
  const Own<RunningScript> script(ScriptEngine::Entering());
  const bool greets = GreetingTurn::Needs(script.Get(), audience.value_or(Choice()), run);
  if (greets) co_await GreetingTurn::Come(script, run);
  const float seconds = CutscenePlayer::Play(film, Flow::PlayersOrAll(audience, run));
  if (seconds <= 0) {
    // Said only if the film can't be found; one that exists but gives no length ends the block
    // quietly.
    if (!QueltCutscene::Get(film)) Flow::Missing("Play the cutscene", "no such cutscene in this scene.");
    co_return;
  }
  // The turn is kept for as long as the film runs, which is known only once Play has returned.
  if (greets) GreetingTurn::Keep(run, seconds);
  if (WaitChosen(wait)) co_await LastingScripts::Until(script, run.Token, Film, film);
}

void Stop(ScriptRun) { CutscenePlayer::StopForEveryone(); }

bool IsPlaying(ExecutableContext*, const std::string& film) { return CutscenePlayer::IsPlaying(film); }

class EndsTrigger final : public FeatureTrigger {
 public:
  explicit EndsTrigger(BlockParameters& inputs) : film_(inputs.GetDropdown("cutscene")) {}

 private:
  void Hook() override {
    Hear(*CutscenePlayer::EndedForAll, &EndsTrigger::OnEndedForAll);
    Hear(*CutscenePlayer::EndedForSome, &EndsTrigger::OnEndedForSome);
  }
  void OnEndedForAll(const std::string& film, const std::string& showing) {
    // Every device hears this end, so the text that is the same on all of them goes along.
    if (Means(film)) FireForRoom(showing);
  }
  void OnEndedForSome(const std::string& film) {
    // Heard only where the film was started, so there is no showing to name.
    if (Means(film)) Fire();
  }
  bool Means(const std::string& film) const {
    // Looked up at each event, not once in the constructor, so the choice may name a film that
    // appears later. One that can't be found matches nothing.
    const QueltCutscene* meant = QueltCutscene::Get(film_);
    return meant && meant->Id() == film;
  }
  std::string film_;
};

class SkippedTrigger final : public FeatureTrigger {
 public:
  explicit SkippedTrigger(BlockParameters& inputs) : film_(inputs.GetDropdown("cutscene")) {}

 private:
  void Hook() override { Hear(*CutscenePlayer::Skipped, &SkippedTrigger::OnSkipped); }
  void OnSkipped(const std::string& film) {
    const QueltCutscene* meant = QueltCutscene::Get(film_);
    if (meant && meant->Id() == film) Fire();
  }
  std::string film_;
};

}  // namespace

void RegisterFilmBlocks() {
  // Must bear the same name that Play passes to LastingScripts::Until, and be registered before a
  // script waits.
  LastingScripts::Register(Film, &CutscenePlayer::UntilEnded);
  RecordLists::AddByName(Films, &QueltCutscene::Present, "flow.score.unknown");
  BlockCommandRegistry::Register("present_cutscene", {"cutscene", "audience", "wait"}, &Play);
  UseWords::Add("present_cutscene", "use.film");
  BlockCommandRegistry::Register("present_stop", {}, &Stop);
  BlockCommandRegistry::Register<EndsTrigger>("trigger_cutscene_ends");
  BlockCommandRegistry::Register<SkippedTrigger>("trigger_cutscene_skipped");
  BoolReporters::Register("reporter_cutscene_playing", &IsPlaying, Films);
  BuildsOn::Add("present", {"reporter_cutscene_", "reporter_music_"});
}

}  // namespace Quelt::Creator
