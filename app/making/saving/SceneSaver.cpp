/*
 * Writes the room's changes to the backend and brings in what others have saved. A save waits for
 * its turn among those in the room, reads the stored scene, merges it with the local one, sends
 * the changed records in batches and the deletions after them, and then tells the room through a
 * property. `saving_` keeps two saves apart, and what others say meanwhile is only noted in
 * `readAgain_` and read afterwards. Nearly every step waits, so the scene, the room or this
 * component may be gone when it goes on; that is why they are checked again after the waits.
 */
#include "app/making/saving/SceneSaver.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/QueltTutorialSession.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/QueltSceneWarmer.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/saving/SaveJob.h"
#include "app/making/saving/SceneMerge.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "base/Log.h"
#include "base/data/Settings.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "rooms/RoomLine.h"

using Quelt::Tutorial::QueltTutorialSession;
using Quelt::UI::Answer, Quelt::UI::QueltLoc, Quelt::UI::QueltPopup, Quelt::UI::QueltToasts, Quelt::UI::ToastKind;

namespace {

constexpr const char* SavedKey = "quelt.saved";  // of the room: changes with each save
constexpr const char* TurnKey = "quelt.saves";   // of the room: who does so now
constexpr std::string_view AutoSaveKey = "QUELT.SavesByItself";
constexpr double SlowSeconds = 3;
constexpr double EchoSeconds = RoomLine::Silence + 2;  // by then a line that says nothing is given up
// Whoever hasn't got the turn after `TurnSeconds` saves without it; until then a free turn is
// asked for once a second.
constexpr double TurnSeconds = 15, AskAgainSeconds = 1;

// The key of a text that explains the failure, or an empty one if the cause isn't clear. `Send`
// builds on this: a 403 has a key and ends the whole save, while a 500 with an error that doesn't
// look offline has none, so the batches after it are still tried.
std::string Why(int status, std::string_view error) {
  switch (status) {
    case 401: return "tools.saveWhy.signedOut";
    case 403: return "tools.saveWhy.notYours";
    case 404: return "tools.saveWhy.gone";
    case 507: return "tools.saveWhy.full";
    default: return ApiConnection::LooksOffline(error) ? "tools.saveWhy.offline" : "";
  }
}

}  // namespace

bool SceneSaver::BlocksSaving() { return QueltTutorialSession::BlocksSaving(); }

void SceneSaver::OnCreate() {
  if (!Instance) Instance = this;
  // Unless somebody has turned it off on this device: what makers do in windows is kept as well.
  autoSaves_ = !BlocksSaving() && Settings::Int(AutoSaveKey, 1);
  nextAutoSave_ = Clock::RealTime() + AutoSaveSeconds;
  Multiplayer::Client().RoomPropertiesChanged.Listen(this, &SceneSaver::HearRoom);
}

// ---- what begins it

void SceneSaver::OnSetAutoSave(bool on) {
  if (on && BlocksSaving()) return QueltTutorialSession::SayNothingSaved();
  autoSaves_ = on;
  Settings::SetInt(AutoSaveKey, on);
  Settings::Save();
  nextAutoSave_ = Clock::RealTime() + AutoSaveSeconds;
}

// Nothing is saved in the middle of a drag, unless that never ends.
void SceneSaver::OnFrame() {
  // An announcement that came too early, or without a room, is tried again each frame until it is
  // out.
  if (tells_) TellRoomSoon();
  // Below zero until the save is due. With a drag going on it is put off until `late` reaches 30,
  // so the latest moment is 120 + 30 = 150 seconds after the timer was set.
  const double late = Clock::RealTime() - nextAutoSave_;
  if (!autoSaves_ || late < 0) return;
  const bool held = QueltEditPresenter::Instance && QueltEditPresenter::Instance->IsHolding();
  if (held && late < MostWaitForHands) return;
  // Set again before the checks below, so if there is nothing to save they are next made after
  // another 120 seconds and not in each frame.
  nextAutoSave_ = Clock::RealTime() + AutoSaveSeconds;
  // Who only looks on, or plays, leaves the work of others to them.
  const bool changed = RoomBaseline::Instance->HasOwn() && QueltSceneChanges::Ensure().Count();
  if (changed && !saving_ && ScenePermissionService::Instance().MayEditScene()) SaveNow(true).Forget();
}

// The entrance for every kind of save; the other `Save` does the work. A quiet save that runs is
// waited for, as its person can't know why the button would refuse. Any other one turns the new
// save away, with a toast if it was asked for by hand.
Task<bool> SceneSaver::Save(bool automatically, bool isPart, bool wasTold) {
  if (BlocksSaving()) {
    if (!automatically) QueltTutorialSession::SayNothingSaved();
    co_return false;
  }
  while (saving_ && quietly_) co_await NextFrame();  // nobody knows of it
  if (Ended()) co_return false;
  if (saving_) {
    if (!automatically) QueltToasts::ShowKey("tools.saveBusy");
    co_return false;
  }
  SetSaving(true, automatically && isPart);
  QueltSceneLook::Flush();  // what was just changed belongs to it
  auto job = std::make_shared<SaveJob>();
  job->automatically = automatically;
  job->isPart = isPart;
  job->wasTold = wasTold;
  try {
    // Whatever is thrown in there ends here. The lines below have to run in any case, or the turn
    // would stay ours and `saving_` would block the saves after this one.
    co_await Save(job);
  } catch (...) {
    LogEscaped("Saving", std::current_exception());
    job->good = false;
  }
  GiveTurn();
  nextAutoSave_ = Clock::RealTime() + AutoSaveSeconds;
  SetSaving(false);
  Say(*job);
  // Only now, with `saving_` off again: `ReadAgain` throws away what it has read while a save
  // runs.
  if (std::exchange(readAgain_, false)) ReadAgain().Forget();
  // An automatic save that left conflicts open counts as not done even if all it sent was stored,
  // so `WindowSaver` comes back to it. After a save by hand they don't matter here, as the person
  // was asked.
  co_return job->good && (!automatically || job->open.empty());
}

Task<> SceneSaver::WhenFree() {
  while (Instance && Instance->saving_) co_await NextFrame();
}

Task<bool> SceneSaver::SaveLatest() {
  co_await WhenFree();
  co_return !Ended() && co_await Save(false, true);
}

// Reads the stored scene, makes it the saved state, and then reverts what differs from it here. It
// holds `saving_` like a save, so neither can start inside the other.
Task<bool> SceneSaver::LoadSaved() {
  Ref<SceneMaker> maker = SceneMaker::Instance.Get();
  const TPSaver* chosen = TPSaver::Instance.Get();
  if (!maker || !maker->myTP || !chosen || chosen->sceneID <= 0) co_return false;
  if (saving_) {
    QueltToasts::ShowKey("tools.saveBusy");
    co_return false;
  }
  SetSaving(true);
  auto job = std::make_shared<SaveJob>();
  job->scene = chosen->sceneID;
  const Task<bool> reading = ReadFirst(job);
  bool said = false;
  // The reading is watched frame by frame instead of awaited, so that one toast can appear after
  // three seconds while it still runs.
  for (const double slow = Clock::RealTime() + SlowSeconds; !reading.Done(); co_await NextFrame()) {
    if (Clock::RealTime() >= slow && !std::exchange(said, true)) QueltToasts::ShowKey("scene.load.slow");
  }
  const bool read = reading.Result() && maker;
  if (read) {
    // Our own pointer keeps the old scene alive, whatever `UseSaved` does with the maker's. The
    // merge has to compare with this old state and is therefore made before `UseSaved`.
    const std::shared_ptr<const TP> before = maker->myTP;
    const SceneMerge merge(job->known, *before);
    maker->UseSaved(job->known.Copy());
    co_await QueltSceneChanges::Ensure().Known();
    // Two things are undone together: our own changes, counted against the state just read, and
    // the removals among what the merge would take from others.
    std::vector<QueltSceneChanges::Entry> all = QueltSceneChanges::Ensure().Entries();
    std::ranges::copy_if(merge.taken, std::back_inserter(all),
                         [](const auto& entry) { return entry.Kind == QueltSceneChanges::Kind::Removed; });
    co_await QueltSceneChanges::Revert(std::move(all));
  }
  SetSaving(false);
  if (read)
    QueltToasts::ShowKey("scene.load.done", ToastKind::Success);
  else
    QueltToasts::ShowKeyWith("scene.load.failed", ToastKind::Error, {job->why.empty() ? "" : QueltLoc::Get(job->why)});
  co_return read;
}

void SceneSaver::UseOthersSave(TP details) {
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker) return;
  maker->UseSaved(std::move(details));
  // The running save may have read the backend before these details were stored, so it has to look
  // once more when it ends.
  if (saving_) readAgain_ = true;  // it has read before this
  TellRoomSoon();
}

Task<bool> SceneSaver::TakeOverSaved() {
  Ref<SceneMaker> maker = SceneMaker::Instance.Get();
  // Taken before the wait, so that a scene chosen meanwhile doesn't change which one is read.
  const int scene = TPSaver::SceneId();
  co_await WhenFree();
  if (!maker || !maker->myTP || scene <= 0) co_return false;
  auto job = std::make_shared<SaveJob>();
  job->scene = scene;
  // If a save has begun during the reading, what we hold may be older than what it writes, so this
  // gives up.
  if (!co_await ReadFirst(job) || !maker || saving_) co_return false;
  // Compared with the old scene before `UseOthersSave` hands over the new one. Only `taken` is
  // brought in afterwards; conflicts are left as they are here.
  const SceneMerge merge(job->known, *maker->myTP);
  UseOthersSave(job->known.Copy());
  co_await QueltSceneChanges::TakeOver(merge.taken);
  co_return true;
}

void SceneSaver::SetSaving(bool saving, bool quietly) {
  saving_ = saving;
  // Falls back to false through the default argument whenever a save ends. The bar is refreshed
  // after both flags, so it finds the new state.
  quietly_ = quietly;
  Quelt::Editing::EditBar::Refresh();
}

// ---- the way of one save

Task<> SceneSaver::Save(std::shared_ptr<SaveJob> job) {
  if (QueltEditRecorder::Instance) QueltEditRecorder::Instance->Flush();
  Ref<SceneMaker> maker = SceneMaker::Instance.Get();
  TPSaver* chosen = TPSaver::Instance.Get();
  if (!maker || !maker->myTP || !chosen || chosen->sceneID <= 0) {
    job->why = "tools.saveWhy.notReady";
    co_return;
  }
  job->scene = chosen->sceneID;
  co_await TakeTurn();
  if (!maker) co_return;
  // The latest changes have to come back from the room first.
  Task<> heard = BundleSpawner::Instance ? BundleSpawner::Instance->HearAll() : Task<>();
  if (!co_await ReadFirst(job)) co_return;
  for (const double until = Clock::RealTime() + EchoSeconds; heard && !heard.Done() && Clock::RealTime() < until;)
    co_await NextFrame();
  if (!maker) co_return;
  co_await Merge(job, maker->myTP);
  if (!maker) co_return;
  const size_t batches = job->Batches();
  // A batch that fails without a clear cause doesn't hold up the next: if the second of three is
  // refused, the third is still sent and what was stored is kept. `lost` ends the loop, as further
  // requests would fail the same way.
  for (size_t i = 0; i < batches && !job->lost; ++i) {
    const Json request = job->Batch(i);
    Reading<TP> saved = co_await Send("/scenes/saveObjects", request, 45, job);
    if (saved) job->Keep(i, *saved);
  }
  // No batches at all is good as well: 0 of 0.
  job->good = job->saved == batches;
  const TP gone = job->Deletions();
  // Nothing to delete counts as deleted. If the save is lost before this, the request isn't sent,
  // `deleted` stays false and the removals go to `open` below.
  bool deleted = job->gone.empty();
  if (!deleted && !job->lost) {
    Log::Info("[Saving] Deleting " + std::to_string(job->gone.size()) + " elements.");
    const Json request = Record::ToTree(gone);
    deleted = bool(co_await Send("/scenes/deleteObjects/" + std::to_string(job->scene), request, 15, job));
    if (!deleted && job->why.empty()) job->why = "tools.saveWhy.delete";
  }
  if (deleted) {
    job->known.Remove(job->gone);
    QueltRemovedObjects::Settle(job->gone);
  } else {
    job->good = false;
    job->open.insert(job->gone.begin(), job->gone.end());
  }
  if (job->lost) job->good = false;
  Log::Info("[Saving] " + std::to_string(job->saved) + " of " + std::to_string(batches) + " batches are saved.");
  // Another scene may have been chosen during the waits, and what was saved to the old one mustn't
  // become its saved state.
  if (maker && chosen->sceneID == job->scene) maker->UseSaved(job->Seen());
  RoomBaseline::Instance->Settle(job->Unsaved());
  // Told after a partial save, too: one stored batch is enough to make what the others have read
  // old.
  if (job->saved || !job->gone.empty()) TellRoom();
}

// Two who save at once would each write what the other has just changed as it was before.
Task<> SceneSaver::TakeTurn() {
  // The property holds the actor number of whoever saves. Asking for it isn't having it: this
  // returns early only when our own number can be read there, or when there is no room.
  RoomClient& client = Multiplayer::Client();
  double askAgain = 0;
  for (const double until = Clock::RealTime() + TurnSeconds; client.room() && Clock::RealTime() < until;) {
    const int32_t* who = client.room()->properties.Get<int32_t>(TurnKey);
    if (who && *who == client.me().actor) co_return;
    const RoomPlayer* other = who ? client.room()->Find(*who) : nullptr;
    // The turn is free if nobody has it, or if its holder has left or is inactive. If actor 4 is
    // here and active, we wait until they give it back or the time is up.
    if ((!other || other->inactive) && Clock::RealTime() >= askAgain) {
      askAgain = Clock::RealTime() + AskAgainSeconds;
      // The holder just seen goes along as the value to be replaced, so that two who ask at once
      // don't both count on the same free turn.
      client.SetRoomProperties({{TurnKey, client.me().actor}}, {{TurnKey, who ? RoomValue(*who) : RoomValue()}});
    }
    co_await NextFrame();
  }
}

// Also where the line has dropped since: others would wait for us until our next save.
void SceneSaver::GiveTurn() {
  RoomClient& client = Multiplayer::Client();
  // Our own number goes along as the value to be replaced: if we saved without the turn, that of
  // somebody else stays.
  client.SetRoomProperties({{TurnKey, nullptr}}, {{TurnKey, client.me().actor}});
}

// Changes that others saved since this room opened are newer than what was read here.
Task<bool> SceneSaver::ReadFirst(std::shared_ptr<SaveJob> job) {
  // Starts as a failure so that the loop is entered. Up to three tries, with a second between
  // them.
  Reading<TP> stored = Reading<TP>::Failed("");
  for (int attempt = 0; attempt < MaxRetries && !stored; ++attempt) {
    if (attempt) co_await RealSeconds(1);
    stored = co_await QueltSceneWarmer::Fetch(job->scene);
  }
  if (!stored) {
    Log::Error("[Saving] The scene can't be read: " + stored.why);
    job->why = ApiConnection::LooksExpired(stored.why) ? "tools.saveWhy.signedOut" : "tools.saveWhy.offline";
    co_return false;
  }
  SceneMaker::KeepNewestCopies(*stored);
  // `stored` is moved from here and can't be used any more; `KeepNewestCopies` has to work on it
  // before.
  job->known = SceneRecords(std::move(*stored));
  co_return true;
}

// If others changed the same value as we did, only the person knows which is right. Nobody is asked in the middle of
// their work: such things wait for the next save.
Task<> SceneSaver::Merge(std::shared_ptr<SaveJob> job, std::shared_ptr<const TP> before) {
  SceneMerge merge(job->known, *before);
  if (const size_t count = merge.conflicts.size()) {
    // Stays so in an automatic save, which sends all conflicts to `open`.
    Answer answer = Answer::Replaced;
    if (!job->automatically) {
      const std::string message = count == 1 ? QueltLoc::Get("save.conflict.one", {merge.conflicts[0].Name})
                                             : QueltLoc::Get("save.conflict.many", {count});
      answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("save.conflict.title"),
                                         .message = message,
                                         .confirm = QueltLoc::Get("save.conflict.ours"),
                                         .other = QueltLoc::Get("save.conflict.theirs")});
    }
    for (const auto& entry : merge.conflicts) {
      // Yes keeps ours: the entry goes into neither set and can be gathered. Other gives way to
      // theirs, and the change is reverted below. Anything else, such as a question that was
      // closed, leaves it open.
      if (answer != Answer::Yes) (answer == Answer::Other ? job->theirs : job->open).insert(entry.Id);
    }
    if (answer == Answer::Other) co_await QueltSceneChanges::Revert(merge.conflicts);
  }
  if (VirtualWorldManager::DropWillRejoin()) {
    // The room shows them once we are back. Taken over now, they would count as our own moves. Until then the next save
    // must know that what we still see is older than what is saved.
    for (const auto& entry : merge.taken) {
      // What is also in `both` isn't marked as theirs, for it is handed to `Gather` at the end.
      if (!merge.both.contains(entry.Id)) job->theirs.insert(entry.Id);
      // Makes an empty place, filled below with a copy of the record as we still see it. Where we
      // have no such record, it stays empty.
      job->unseen[entry.Id];
    }
    SceneRecords::Each(*before, [&](const IQueltRecord& record) {
      const auto unseen = job->unseen.find(*record.randomNumber);
      if (unseen != job->unseen.end()) unseen->second = record.Copy();
    });
  } else if (!merge.taken.empty()) {
    Log::Info("[Saving] Others have saved " + std::to_string(merge.taken.size()) + " changes meanwhile.");
    co_await QueltSceneChanges::TakeOver(merge.taken);
  }
  // Comes last, when the answer is in and `theirs`, `open` and `unseen` are complete.
  job->Gather(merge.both);
}

// A request that was refused may succeed the next time, but not without a connection.
Task<Reading<TP>> SceneSaver::Send(std::string route, Json request, int timeout, std::shared_ptr<SaveJob> job) {
  std::string error = "Not signed in";
  for (int attempt = 0; attempt < MaxRetries; ++attempt) {
    if (attempt) co_await RealSeconds(1);
    if (!UserData::Instance) break;
    const QueltCreatorApi::Answer answer = co_await QueltCreatorApi::Ask(route, Record::Write(request), {}, timeout);
    Reading<TPTemplate> reply = Record::Read<TPTemplate>(answer->body);
    if (answer->error.empty() && reply && reply->success) {
      // Clears what an earlier try has left, or a save that succeeded at the second try would
      // still stop as lost. A reply without data counts as stored, with an empty scene.
      job->lost = false;
      job->why.clear();
      co_return std::move(reply->data).value_or(TP());
    }
    error = !answer->error.empty() ? answer->error : reply ? reply->error : reply.why;
    job->why = Why(answer->status, error);
    Log::Warning("[Saving] " + route + " failed: " + error);
    // Each cause with a text means lost, but only being offline is worth another try; the others
    // end the loop at once. If the third try is offline too, `lost` stays and the batches after it
    // aren't sent.
    job->lost = !job->why.empty();
    if (job->lost && job->why != "tools.saveWhy.offline") break;
  }
  Log::Error("[Saving] " + route + " was given up: " + error);
  co_return Reading<TP>::Failed(error);
}

void SceneSaver::Say(const SaveJob& job) {
  if (job.good) {
    (*SceneSaved)();
    if (job.wasTold) return;
    // Somebody has to say what counts. Whoever saves automatically is told when they press the button.
    const bool byClock = job.automatically && !job.isPart;
    if (const int left = byClock ? 0 : static_cast<int>(job.open.size()); left > 0) {
      return QueltToasts::ShowAction(
          left == 1 ? QueltLoc::Get("scene.changes.one") : QueltLoc::Get("scene.changes.many", {left}), "save",
          QueltLoc::Get("scene.changes.save"), {this, [this] { SaveNow().Forget(); }});
    }
    if (job.isPart || (byClock && !job.saved && job.gone.empty())) return;
    return QueltToasts::ShowKey(job.automatically ? "tools.autoSaved" : "tools.saveDone", ToastKind::Success);
  }
  if (job.wasTold) return;
  // Without a known cause the numbers are told, such as 2 of 3 batches.
  const std::string why =
      job.why.empty() ? QueltLoc::Get("tools.saveWhy.partial", {job.saved, job.Batches()}) : QueltLoc::Get(job.why);
  QueltToasts::ShowAction(QueltLoc::Get("tools.saveFailed", {why}), "error", QueltLoc::Get("tools.save.again"),
                          {this, [this] { SaveNow().Forget(); }});
}

// ---- others in the room who save

// Each time, every maker in the room reads the whole space.
void SceneSaver::TellRoomSoon() {
  constexpr double Apart = 2;  // seconds
  // Told at 10.0 and wanted again at 11.2, it waits for the first frame from 12.0 on. All that is
  // wanted in between becomes one message.
  tells_ = Clock::RealTime() - toldAt_ < Apart;
  if (!tells_) TellRoom();
}

void SceneSaver::TellRoom() {
  // Said without a line, it would give way to what others have saved meanwhile.
  tells_ = !Multiplayer::Client().room();
  if (tells_) return;
  toldAt_ = Clock::RealTime();
  // The actor and the time make each message differ from the last, so the property really changes.
  // It is kept before it is sent, so that `HearRoom` knows our own echo however soon it comes.
  said_ = std::to_string(Multiplayer::Client().me().actor) + " " + std::to_string(Clock::RealTime());
  Multiplayer::Client().SetRoomProperties({{SavedKey, said_}});
}

void SceneSaver::HearRoom(const RoomTable& changes) {
  const std::string* said = changes.Get<std::string>(SavedKey);
  if (!said || *said == said_) return;
  if (saving_)
    readAgain_ = true;
  else
    ReadAgain().Forget();
}

Task<> SceneSaver::ReadAgain() {
  Ref<SceneMaker> maker = SceneMaker::Instance.Get();
  TPSaver* chosen = TPSaver::Instance.Get();
  if (!maker || !maker->myTP || !chosen || !ScenePermissionService::Instance().MayEditScene()) co_return;
  // Only the newest reading counts: if 7 and 8 overlap, 7 finds `reads_` at 8 and gives up, even
  // if it ends last.
  const int scene = chosen->sceneID, read = ++reads_;
  // Stands until the reading has succeeded. If it fails or a save gets in between, the end of the
  // next save finds it and reads again.
  readAgain_ = true;
  Reading<TP> stored = co_await QueltSceneWarmer::Fetch(scene);
  // A save that has ended meanwhile knows more, and reads again.
  if (!stored || !maker || saving_ || read != reads_ || chosen->sceneID != scene) co_return;
  readAgain_ = false;
  maker->UseSaved(std::move(*stored));
}
