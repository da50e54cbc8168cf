/*
 * Starts dialogues and keeps the one run that this device has. Starting by name finds the dialogue
 * and fills its cast; then mode and people decide whether it plays here, for several people each
 * on their own, or as one shared run. Local and shared runs on this device both go through Make,
 * which stores the run and announces it. The handle covers all three kinds: its methods look at
 * local, shared or people, whichever is set.
 */
#include "app/activity/dialogues/QueltDialogues.h"

#include "app/activity/dialogues/DialogueOwnRuns.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/interface/notices/PlayNotice.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Phase = DialogueRun::Phase;

namespace {
constexpr double SaveTakes = 10;  // seconds; then the others get what is saved
PerRun<Own<DialogueRun>> current;
}  // namespace

DialogueRun* QueltDialogues::Current() { return current->Get(); }

// ---- starting

Task<Own<DialogueHandle>> QueltDialogues::Start(std::string nameOrId, DialogueOptions options) {
  Dialogue dialogue = co_await Find(std::move(nameOrId));
  if (!dialogue || !dialogue->Node(dialogue->start)) co_return nullptr;
  DialogueCast cast = options.cast ? *options.cast : CastFor(*dialogue, options.with.Get());
  const std::string& usual = dialogue->settings.defaultMode;
  // The caller's mode goes before the dialogue's own, and without either each person has it alone.
  const std::string mode = !options.mode.empty() ? options.mode : !usual.empty() ? usual : DialogueModes::EachOwn;
  const int32_t me = SharedRun::Me();

  const Own<DialogueHandle> handle = ::Make<DialogueHandle>();
  handle->dialogue = dialogue->id;
  handle->key = options.key;
  if (mode == DialogueModes::EachOwn) {
    // For the person here alone nothing has to be saved first. If the start is refused, the handle
    // still comes back, without a run and without people, so Over is true at once.
    if (!options.people || *options.people == std::vector{me}) {
      handle->Watch(Start(std::move(dialogue), cast, {.record = options.record}));
      if (handle->local && !options.key.empty()) DialogueOwnRuns::Outlast(*handle->local, cast, options.key);
      co_return handle;
    }
    handle->people = *options.people;
    for (const int32_t person : handle->people) {
      const RoomPlayer* player = Net::WhoIs(person);
      // Outcomes are kept by person, but whether somebody is still there is asked by actor. Where
      // the room doesn't know the person, their number stands for both.
      handle->lines.push_back(player ? player->actor : person);
    }
    // Comes before the wait for saving and before the start, so that the handle is in place by the
    // time anybody can finish.
    DialogueOwnRuns::Wait(options.key, handle);
    dialogue = co_await Saved(std::move(dialogue));
    DialogueOwnRuns::Start(*dialogue, cast, handle->people, options.key, options.record);
    co_return handle;
  }
  dialogue = co_await Saved(std::move(dialogue));
  handle->shared = SharedRuns::Start({.dialogue = std::move(dialogue),
                                      .cast = std::move(cast),
                                      .mode = mode,
                                      .people = options.people.value_or(std::vector{me}),
                                      .roles = std::move(options.roles),
                                      .picker = options.picker,
                                      .late = options.late,
                                      .record = options.record,
                                      .whom = std::move(options.whom)});
  handle->wasShared_ = true;
  co_return handle->shared ? handle : nullptr;
}

Own<DialogueRun> QueltDialogues::Start(Dialogue dialogue, DialogueCast cast, DialogueRun::Options how) {
  if (!dialogue || !dialogue->Node(dialogue->start)) return nullptr;
  const Own<DialogueRun> now = *current;
  if (now && now->State() != Phase::Ended) {
    // A paused run gives way to a new one. A run in progress gives way only to a preview;
    // otherwise the person gets a notice, and nothing starts.
    if (!how.preview && now->State() != Phase::Paused) {
      UI::PlayNotice::ShowKey("dialogues.play.busy");
      return nullptr;
    }
    now->Stop();
  }
  const Own<DialogueRun> run = Make(std::move(dialogue), std::move(cast), how, nullptr);
  // Make has already told Started, so listeners are in place before the first step.
  run->Play().Forget();
  return run;
}

Own<DialogueRun> QueltDialogues::Follow(Dialogue dialogue, DialogueCast cast, SharedRun& shared) {
  // Unlike Start, this never refuses: whatever runs here is stopped. It doesn't call Play either.
  const Own<DialogueRun> now = *current;
  if (now && now->State() != Phase::Ended) now->Stop();
  return Make(std::move(dialogue), std::move(cast), {}, &shared);
}

Own<DialogueRun> QueltDialogues::Make(Dialogue dialogue, DialogueCast cast, DialogueRun::Options how,
                                      SharedRun* shared) {
  const Own<DialogueRun> run = ::Make<DialogueRun>(std::move(dialogue), std::move(cast), how, shared);
  *current = run;
  // The run is stored first, so a listener that asks for Current gets this one.
  Started.Get()(*run);
  return run;
}

DialogueCast QueltDialogues::CastFor(const DialogueDef& dialogue, const QueltCharacter* main) {
  DialogueCast cast;
  // The main character counts as taken from the beginning, so no other speaker is given it as
  // well.
  std::set<const QueltCharacter*> taken{main};
  const std::vector<QueltCharacter*> present = QueltCharacter::Present();
  for (const DialogueSpeaker& speaker : dialogue.speakers) {
    if (speaker.kind != DialogueSpeaker::Character) continue;
    // Makes the entry even if nobody is found: the speaker then has an empty id in the cast.
    std::string& id = cast[speaker.id];
    if (main) {
      // The exchange empties `main`, so only the first speaker who is a character gets it,
      // whatever default that speaker has.
      id = std::exchange(main, nullptr)->Id();
      continue;
    }
    if (speaker.defaultCharacter.empty()) continue;
    const auto meant = [&](const QueltCharacter* one) {
      return one->block().libraryId == speaker.defaultCharacter && !taken.contains(one);
    };
    const auto found = std::ranges::find_if(present, meant);
    if (found == present.end()) continue;
    // Two speakers with the same default need two such characters here. With only one, the second
    // speaker's id stays empty.
    taken.insert(*found);
    id = (*found)->Id();
  }
  return cast;
}

Task<QueltDialogues::Dialogue> QueltDialogues::Saved(Dialogue dialogue) {
  const std::string id = dialogue->id;
  // Looks once a frame until the saving is done, or for 10 s at most, and then goes on with what
  // there is. If it is done already, there is no wait.
  for (const double end = Clock::RealTime() + SaveTakes;
       Library().SavingOf(id) != LibrarySaver::State::Done && Clock::RealTime() < end;)
    co_await NextFrame();
  // Looked up after the wait, to get the version as it is by then. Without an own one, the
  // dialogue that was passed in is used.
  Dialogue mine = FindMine(id);
  co_return mine ? mine : dialogue;
}

// ---- what was started

void DialogueHandle::Watch(Own<DialogueRun> run) {
  local = std::move(run);
  if (!local) return;
  const int32_t me = SharedRun::Me();
  // The run may have ended before anybody listened. Its Ended event wouldn't come again, so the
  // outcome is taken at once.
  if (local->State() == Phase::Ended) return Done(me, local->Outcome());
  local->Ended.Listen(this, [this, me](const std::string& outcome) { Done(me, outcome); });
}

bool DialogueHandle::Over() const {
  if (local) return local->State() == Phase::Ended;
  // A group's run can be gone, which leaves `shared` empty. The flag still tells that it was a
  // group's, and it counts as over.
  if (wasShared_) return !shared || shared->State().HasEnded();
  for (size_t i = 0; i < people.size(); ++i) {
    // Whoever has no outcome holds up the end only while their line is in the room: of two people,
    // one finished and one gone is over. Offline nobody can be looked up, so a missing outcome
    // keeps it open.
    if (!outcomes_.contains(people[i]) && (!Net::Online() || Net::Find(lines[i]))) return false;
  }
  return true;
}

void DialogueHandle::Stop() {
  if (local) local->Stop();
  if (shared) shared->StopForAll();
  if (!people.empty()) DialogueOwnRuns::Stop(dialogue, people);
}

std::optional<std::string> DialogueHandle::OutcomeOf(const RoomPlayer* player) const {
  // A group has one outcome, the same for whichever player is asked about.
  if (shared) return shared->State().HasEnded() ? std::optional(shared->State().outcome) : std::nullopt;
  const auto found = outcomes_.find(player ? player->person : SharedRun::Me());
  return found == outcomes_.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace Quelt::Creator
