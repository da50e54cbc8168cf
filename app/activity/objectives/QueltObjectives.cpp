/*
 * Turns the progress texts kept in the room's and the player's network properties into parsed
 * progress and views, and tells the player here what is new in them. A changed property arrives in
 * OnRoomChanged or OnPlayerChanged, which reload the text through LoadProgress and then let
 * ShowChanges compare the result with the progress it saw last. mine_ points into known_, so
 * Reset, which empties that map, has to point it at a fresh entry before it ends. Among the lists
 * that show, ChoosePinned picks the one for the player to see.
 */
#include "app/activity/objectives/QueltObjectives.h"

#include "app/activity/guides/QueltGuide.h"
#include "app/activity/objectives/ObjectivesHud.h"
#include "app/activity/objectives/ObjectivesNews.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/backend/records/SceneDocument.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/QueltNotices.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::PlayNotice, UI::QueltUICue, UI::QueltUISound, UI::ToastKind;

// ---- which lists there are

std::string QueltObjectives::Title() const {
  std::string title = block().title.Get();
  return title.empty() ? Name() : title;
}

bool QueltObjectives::ForMe() const { return !EditMode::IsOn() && Net::Online(); }

int64_t QueltObjectives::Now() {
  // A progress uses 0 for "not finished", so the clock starts at 1: 0.4 milliseconds would be cut
  // to 0 and become 1.
  return std::max(static_cast<int64_t>(Multiplayer::Client().Seconds() * 1000), int64_t{1});
}

bool QueltObjectives::Showing() const {
  const ObjectiveProgress& progress = Progress();
  // A list that finished at 60000 still shows at 74999 and is gone at 75000.
  return progress.Started() && ForMe() && (progress.finished == 0 || Now() - progress.finished < ShownAfterEnd);
}

// The one that was chosen, as long as it shows; else one that isn't finished, by name.
void QueltObjectives::ChoosePinned() {
  QueltObjectives* best = nullptr;
  const auto comesBefore = [](const QueltObjectives& a, const QueltObjectives& b) {
    // Unfinished lists come before finished ones; sortsAs_ decides only between two of the same
    // sort.
    const bool aEnded = a.Progress().finished > 0, bEnded = b.Progress().finished > 0;
    return aEnded != bEnded ? bEnded : a.sortsAs_ < b.sortsAs_;
  };
  for (QueltObjectives* list : Present()) {
    if (!list->Showing()) continue;
    // The pinned list wins at once, even if it has finished and others haven't, but only while it
    // passes Showing above.
    if (list->Id() == *pinned_) {
      best = list;
      break;
    }
    if (!best || comesBefore(*list, *best)) best = list;
  }
  if (std::exchange(shown_.Get(), best) != best) (*Progressed)();
}

QueltObjectives* QueltObjectives::Pinned() { return shown_.Get(); }

void QueltObjectives::Pin(const std::string& id) {
  *pinned_ = id;
  *pinnedAt_ = Clock::RealTime();
  // Sent only if it differs from what the others have already, which spares the network a message
  // when the same list is pinned again.
  if (Net::Online() && Net::Info(Net::Me(), TurnedToKey) != id) Net::SetInfo(Net::Me(), TurnedToKey, id);
  // This raises Progressed only if the shown list becomes another one; the call after it also
  // covers pinning the list that is shown already.
  ChoosePinned();
  (*Progressed)();
}

// ---- what the room says

const QueltObjectives::Known& QueltObjectives::None() {
  // Stands in until the first Reset, so that mine_ is never null and Progress() can be read
  // without a check.
  static const Known none{.text = {}, .progress = std::make_shared<ObjectiveProgress>(), .view = {}};
  return none;
}

QueltObjectives::Known& QueltObjectives::LoadProgress(const std::string& key) {
  // A map keeps its entries in place when others are added, so mine_ stays good through later
  // loads; only clearing known_ ends it.
  Known& known = known_[key];
  const std::string_view text = block().IsShared() ? Net::RoomInfo(key) : Net::Info(Net::Me(), key);
  // The same text has to keep the same progress object, because ShowChanges tells news by
  // comparing pointers. A new entry has an empty text too, so the check for a progress makes sure
  // that it is read once.
  if (known.progress && known.text == text) return known;
  known.text = text;
  known.progress = std::make_shared<ObjectiveProgress>(ObjectiveProgress::Read(text));
  known.view = ObjectiveView(block(), *known.progress);
  known.due = DueAt(known);
  return known;
}

ObjectiveProgress QueltObjectives::ProgressOf(const RoomPlayer* player) const {
  const std::string key = KeyOf(player);
  // Read anew at each call and not put into known_, so asking about others leaves what this device
  // follows as it is.
  return ObjectiveProgress::Read(block().IsShared() ? Net::RoomInfo(key) : Net::Info(player, key));
}

// Its block, the player's team or the room is another one. What is done there already is no news.
void QueltObjectives::Reset() {
  const std::string key = KeyOf(nullptr);
  // With the same key, seen_ stays, and the next ShowChanges compares the reloaded progress with
  // it task by task.
  if (std::exchange(myKey_, key) != key) {
    seen_ = nullptr;
    announced_.clear();
    begun_.clear();
    overdue_.clear();
  }
  // From here until mine_ is set again below, it points to an entry that no longer exists: nothing
  // in between may call Progress() or View().
  known_.clear();
  if (block().IsShared() && Net::Decides()) {
    const std::string mine = std::string(ProgressKey) + Id();
    for (const auto& [each, text] : Net::RoomInfoStartingWith(mine)) {
      // The prefix alone would match too much: for list 17 it finds "ob.17", "ob.17.red" and
      // "ob.170", and the last must not pass. The size is compared first, so the index stays
      // within the key.
      if (each.size() == mine.size() || each[mine.size()] == '.') LoadProgress(each).due = 0;
    }
  }
  Known& known = LoadProgress(myKey_);
  known.due = 0;
  mine_ = &known;
  guidedFor_ = nullptr;
  nextUpdate_ = 0;
}

void QueltObjectives::OnRoomChanged(const RoomTable& changed) {
  for (const auto& [key, value] : changed) {
    // A key that isn't text becomes an empty name, which matches neither prefix.
    const std::string_view name = key.text() ? *key.text() : std::string_view();
    if (name.starts_with(StartedKey)) UpdateSoon();
    if (!name.starts_with(ProgressKey)) continue;
    const std::string_view id = name.substr(ProgressKey.size());
    // Cuts off the team: "17.red" gives "17". Without a dot, find returns npos and the whole rest
    // is the id.
    QueltObjectives* list = Find(id.substr(0, id.find('.')));
    if (!list || !list->block().IsShared()) continue;
    // Other teams' progress is read only by the device that keeps it; the rest follow their own
    // key.
    if (name == list->myKey_ || list->OwnsProgress()) list->LoadProgress(std::string(name));
    if (name == list->myKey_) list->ShowChanges();
  }
}

void QueltObjectives::OnPlayerChanged(RoomPlayer* player, const RoomTable& changed) {
  // A change that names no player is taken as one of the player here.
  if (player && player != Net::Me()) return;
  for (const auto& [key, value] : changed) {
    const std::string_view name = key.text() ? *key.text() : std::string_view();
    if (name.starts_with(StartedKey)) UpdateSoon();
    if (!name.starts_with(ProgressKey)) continue;
    // A person's key has no team at its end, so all that follows the prefix is the id.
    QueltObjectives* list = Find(name.substr(ProgressKey.size()));
    if (!list || list->block().IsShared()) continue;
    list->LoadProgress(list->myKey_);
    list->ShowChanges();
  }
}

// ---- what the player here sees of it

void QueltObjectives::ShowChanges() {
  // A copy of the pointer, which keeps this progress alive even if a listener called below makes
  // the list load a newer one.
  const Shared now = mine_->progress;
  if (!now->Started()) {
    // Forgotten is told once, when a progress that was seen has gone, and not for a list that
    // never began.
    if (std::exchange(seen_, nullptr)) ObjectivesNews::Forgotten();
    begun_.clear();
    overdue_.clear();
    return;
  }
  // seen_ moves on before the check of ForMe, so what changes while somebody edits isn't told to
  // them later.
  const Shared before = std::exchange(seen_, now);
  if (before == now) return;
  ChoosePinned();
  (*Progressed)();
  if (!ForMe()) return;
  // With nothing to compare to, tasks that were done earlier are passed over and only what is to
  // do now is announced.
  if (!before) {
    announced_.clear();
    return Announce();
  }
  ShowClosed(*before);
  ShowHints(*before);
  // The end is told only on the step from 0 to a time; later changes of a finished list go to
  // Announce.
  if (now->finished == 0 || before->finished > 0) return Announce();
  StopGuide();
  QueltUISound::Play(QueltUICue::Success);
  ObjectivesNews::Finished(*this);
}

void QueltObjectives::ShowClosed(const ObjectiveProgress& before) const {
  const ObjectiveProgress& now = Progress();
  for (const auto& [id, at] : now.done) {
    // Skips what was done before, and ids that the list no longer has.
    const TaskDef* task = before.done.contains(id) ? nullptr : View().Find(id);
    if (!task) continue;
    const auto who = now.who.find(id);
    // A name is only of use where people share a list. WhoIs may find nobody, and then the notice
    // goes without one.
    const RoomPlayer* by = !block().IsShared() || who == now.who.end() ? nullptr : Net::WhoIs(who->second);
    const std::string name = by && by != Net::Me() ? "  ·  " + Net::NameOf(by) : "";
    QueltUISound::Play(QueltUICue::Success);
    QueltNotices::Minor(QueltLoc::Get("objectives.toast.done", {task->Title()}) + name, "check_circle",
                        ToastKind::Info);
  }
  for (const auto& [id, at] : now.missed) {
    const TaskDef* task = before.missed.contains(id) ? nullptr : View().Find(id);
    if (!task) continue;
    const bool lost = TaskConditions::Get(task->done.kind).Lost(task->done, nullptr);
    PlayNotice::ShowKeyWith(lost ? "objectives.toast.lost" : "objectives.toast.missed", ToastKind::Warning,
                            {task->Title()});
  }
}

// People who come back after half an hour get one hint at most as news: the others are only on the card.
bool QueltObjectives::IsNews(const TaskDef& hinted, const ObjectiveView& view, const ObjectiveProgress& progress) {
  constexpr int64_t Late = 10000;  // milliseconds
  // The hint's delay is in seconds, the rest in milliseconds: a task begun at 100000 with a delay
  // of 60 has its hint at 160000, which is news until 169999. The current task's hint is news at
  // any time.
  const int64_t at = progress.Began(hinted.id) + static_cast<int64_t>(hinted.hint.after * 1000);
  return &hinted == view.Current() || Now() - at < Late;
}

void QueltObjectives::ShowHints(const ObjectiveProgress& before) const {
  for (const std::string& id : Progress().hinted) {
    const TaskDef* task = before.IsHinted(id) ? nullptr : View().Find(id);
    if (!task || !IsNews(*task, View(), Progress())) continue;
    // If the card shows the hint already, a sound is enough; otherwise its text comes as a notice.
    if (ObjectivesHud::ShowsHint(*this, *task))
      QueltUISound::Play(QueltUICue::Notify);
    else
      PlayNotice::ShowIcon(QueltLoc::Get("objectives.hint.toast", {task->hint.text.Get()}), "lightbulb");
    LogTold("hint", *task);
  }
}

void QueltObjectives::Announce() {
  const TaskDef* current = View().Current();
  if (!current) return;
  const bool single = block().IsOneAtATime();
  const std::string what = single ? current->id : ObjectivesNews::WholeList;
  // One at a time, each new current task is told; otherwise the list is told once, until
  // announced_ is cleared.
  if (single ? announced_ == what : !announced_.empty()) return;
  announced_ = what;
  const bool aloud = block().announce != ObjectiveBlock::AnnounceQuiet;
  // The small notice is for single tasks only, when the list is quiet or ObjectivesNews::Announce
  // returns false.
  if ((aloud && ObjectivesNews::Announce(*this, single ? current : nullptr)) || !single) return;
  PlayNotice::ShowIcon(QueltLoc::Get("objectives.toast.new", {current->Title()}), "flag", ToastKind::Info);
}

// ---- its life

bool QueltObjectives::HidesMarker() const { return dynamic_cast<const TPTexte*>(element().objectData.get()); }

void QueltObjectives::OnBlock() {
  // Kept here because ChoosePinned sorts by it; it has to be set again whenever the block changes.
  sortsAs_ = Name();
  Reset();
  (*Changed)();
}

void QueltObjectives::OnHidden() {
  StopGuide();
  // The others' hiding doesn't touch the choice, so only the shown list asks for a new one.
  if (shown_.Get() == this) ChoosePinned();
}

void QueltObjectives::OnDestroy() {
  hidden_->reset();
  (*Changed)();
}

}  // namespace Quelt::Creator
