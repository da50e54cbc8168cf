/*
 * Carries edits of pages, variables and messages between the people in a room and applies those
 * that arrive. An edit made here gets the page's next number, goes into the repository and is
 * sent; a copy stays in sent_ for a while, to go out again after a lost connection. An edit from
 * others is checked against the page's lock, waits until the page is loaded and is applied if its
 * number is new. A gap in the numbers or an edit that doesn't fit puts the page in doubt, and
 * OnFrame then fetches it anew. Edits of others stay listed in unsaved_ until a save of them is
 * reported or somebody here makes it.
 */
#include "app/blocks/pages/WorkspaceEditSync.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"

namespace {

constexpr double LongestSilence = 15;  // seconds after which a dead line is known to be one
// Each new doubt about a page starts this wait again, so a run of gaps ends in one fetch and not
// in many.
constexpr double ResyncQuietSeconds = 1.5;
constexpr size_t MostInBatch = 5000, LargestEdit = 400000;  // bytes; more travels as the whole page

size_t Count(const BatchPayload& batch) {
  return batch.BlockCreates.size() + batch.BlockMoves.size() + batch.ParamChanges.size() + batch.BlockLocks.size() +
         batch.CommentChanges.size() + batch.BlockDeletes.size();
}

// Calls `visit` with each list and the event by which a single one of its edits travels.
template <class Batch, class F>
void EachList(Batch& batch, F visit) {
  visit(batch.BlockCreates, EditEvents::EvBlockCreate);
  visit(batch.BlockMoves, EditEvents::EvBlockMove);
  visit(batch.ParamChanges, EditEvents::EvParamChange);
  visit(batch.BlockLocks, EditEvents::EvBlockLock);
  visit(batch.CommentChanges, EditEvents::EvBlockCommentChange);
  visit(batch.BlockDeletes, EditEvents::EvBlockDelete);
}

// Makes a batch of a single edit too, so that the receiving side has one path for both. A lone
// block move, for example, becomes a batch with one entry in BlockMoves and with the page and
// number of that entry. Text that can't be read, or a code that belongs to none of the lists,
// gives nothing.
std::optional<BatchPayload> Read(uint8_t code, const std::string& text) {
  BatchPayload batch;
  if (code == EditEvents::EvBatch) {
    auto read = Record::Read<BatchPayload>(text);
    return read ? std::optional(std::move(*read)) : std::nullopt;
  }
  EachList(batch, [&](auto& list, EditEvents::Code each) {
    if (each != code) return;
    // The type to read comes from the list itself, so a new kind of edit needs its line in
    // EachList but none here.
    auto edit = Record::Read<std::remove_cvref_t<decltype(list[0])>>(text);
    if (!edit) return;
    batch.PageId = edit->PageId;
    batch.Seq = edit->Seq;
    list.push_back(std::move(*edit));
  });
  return Count(batch) ? std::optional(std::move(batch)) : std::nullopt;
}

}  // namespace

void WorkspaceEditSync::OnCreate() {
  Instance = this;
  Calls& calls = node().Need<NetView>().view().calls;
  calls.Add("RPC_MessageCrud", this, &WorkspaceEditSync::RPC_MessageCrud);
  calls.Add("RPC_PageSaved", this, &WorkspaceEditSync::RPC_PageSaved);
  Multiplayer::Client().Happened.Listen(this, &WorkspaceEditSync::OnEvent);
  // Joining a room, also after the line was lost, sends what is still in sent_.
  Multiplayer::Client().RoomJoined.Listen(this, &WorkspaceEditSync::SendAgain);
  ProjectRepository::Instance().OnVersionChanged.Listen(this, &WorkspaceEditSync::HearVersion);
}

// ---- from here

void WorkspaceEditSync::Send(Sent edit) {
  edit.at = Clock::RealTime();
  Raise(edit);
  // Raise does nothing outside a room, so while we may return the edit is kept for SendAgain. In a
  // room it is kept as well, because the line may already be dead without anybody knowing. If
  // there is no way back, nothing is kept.
  if (Multiplayer::InRoom() || Multiplayer::Client().MayReturn()) sent_.push_back(std::move(edit));
}

void WorkspaceEditSync::Raise(const Sent& edit) {
  if (!Multiplayer::InRoom()) return;
  // There are three ways out. Code 0 marks edits that travel as a call, for messages if they name
  // no page and for pages if they do. Other edits are raised as events with their text. Without a
  // text the whole page is sent, as it is at this moment.
  if (edit.code == 0)
    node().Get<NetView>()->view().Call(CallTo::Others, edit.pageId.empty() ? "RPC_MessageCrud" : "RPC_PageCrud",
                                       edit.text);
  else if (!edit.text.empty())
    Multiplayer::Client().Raise(edit.code, edit.text);
  else if (auto page = PageManager::Instance->Document(edit.pageId))
    PhotonCobblenewSync::Instance->BroadcastPageReload(*page);
}

// Others pass over what they heard before.
void WorkspaceEditSync::SendAgain() {
  // Send puts each edit into sent_ again, so the old list has to be taken out before the loop.
  std::deque<Sent> sent = std::exchange(sent_, {});
  for (Sent& edit : sent) {
    // If we lost the lock of a page meanwhile, our edits of it are dropped: somebody else may be
    // editing it, and the others would refuse ours. Calls and the scene's own page need no lock.
    if (edit.code == 0 || ReservedPageIds::IsReserved(edit.pageId) || PageLockManager::StillHas(edit.pageId))
      Send(std::move(edit));
  }
  // Saves are told after the edits. In the other order the others would find themselves behind the
  // saved number and doubt a copy that is about to be complete.
  for (const auto& [page, saved] : std::exchange(savedAway_, {})) TellSaved(page, saved.first, saved.second);
}

void WorkspaceEditSync::BroadcastBatch(BatchPayload batch) {
  size_t count = Count(batch);
  if (batch.PageId.empty() || count == 0) return;
  // The number is taken before the batch is applied, so that our own copy and the others get the
  // same one.
  batch.Seq = PageSeqTracker::Instance().NextOutbound(batch.PageId);
  ProjectRepository::Instance().ApplyBatch(batch);
  if (AutoSaveManager::Instance) AutoSaveManager::Instance->MarkDirty(batch.PageId);
  Sent edit{.code = EditEvents::EvBatch, .pageId = batch.PageId};
  EachList(batch, [&](auto& list, EditEvents::Code code) {
    // A single edit travels without the batch around it, and Read takes the page from the edit
    // itself; hence each one carries the id.
    for (auto& each : list) each.PageId = batch.PageId;
    // Goes on only for the one list that holds the only edit. That edit takes over the batch's
    // number and is sent under its own code.
    if (count > 1 || list.empty()) return;
    list[0].Seq = batch.Seq;
    edit.code = code;
    edit.text = Record::Write(list[0]);
  });
  if (count > 1) edit.text = Record::Write(batch);
  // An empty text makes Raise send the whole page. With 5001 edits this happens however short they
  // are, and with 5000 only if the text is over 400000 bytes.
  if (count > MostInBatch || edit.text.size() > LargestEdit) edit.text.clear();
  Send(std::move(edit));
}

void WorkspaceEditSync::Keep(const VariableCrudPayload& edit) {
  ProjectRepository& repository = ProjectRepository::Instance();
  // The scene's reserved page may not exist yet when its first variable is changed.
  if (ReservedPageIds::IsReserved(edit.PageId)) repository.GetOrCreatePage(edit.PageId, edit.PageId);
  repository.ApplyVariableCrud(edit);
}

void WorkspaceEditSync::BroadcastVariableCrud(VariableCrudPayload edit) {
  // Several may change those of the scene at a time: they have no common order.
  if (!ReservedPageIds::IsReserved(edit.PageId)) edit.Seq = PageSeqTracker::Instance().NextOutbound(edit.PageId);
  Keep(edit);
  if (AutoSaveManager::Instance) AutoSaveManager::Instance->MarkDirty(edit.PageId);
  Send({.code = EditEvents::EvVariableCrud, .pageId = edit.PageId, .text = Record::Write(edit)});
}

void WorkspaceEditSync::AddMessage(const std::string& name, bool shared) {
  MessagesManager::Instance().AddMessage(name, shared);
  if (Instance) Instance->BroadcastMessageCrud({.Op = "create", .Name = name, .IsShared = shared});
}

void WorkspaceEditSync::BroadcastMessageCrud(const MessageCrudPayload& edit) {
  ProjectRepository::Instance().ApplyMessageCrud(edit);
  Send({.code = 0, .text = Record::Write(edit)});
  // A message names no page, so the open page is marked as changed in its place.
  const PageData* open = PageManager::Instance ? PageManager::Instance->CurrentPage.Get() : nullptr;
  if (open && AutoSaveManager::Instance) AutoSaveManager::Instance->MarkDirty(open->Id);
}

void WorkspaceEditSync::BroadcastPageCrud(const PageCrudPayload& edit) {
  Send({.code = 0, .pageId = edit.PageId, .text = Record::Write(edit)});
}

void WorkspaceEditSync::BroadcastPage(const std::string& pageId) {
  // Without a text, Raise sends the page as a whole.
  Send({.code = EditEvents::EvBatch, .pageId = pageId});
}

void WorkspaceEditSync::TellSaved(const std::string& pageId, int64_t version, int32_t seq) {
  // Our save holds the edits of others as well, so nobody needs to save the page for them. Outside
  // a room only the latest save of each page is remembered, until SendAgain tells it.
  unsaved_.erase(pageId);
  if (!Multiplayer::InRoom())
    savedAway_[pageId] = {version, seq};
  else
    node().Get<NetView>()->view().Call(CallTo::Others, "RPC_PageSaved", pageId, static_cast<int32_t>(version), seq);
}

// ---- from others. What they name may still be on its way.

bool WorkspaceEditSync::MayEdit(const std::string& pageId, int32_t sender) {
  // Anybody may change the scene's own page. Other pages take edits only from the holder of their
  // lock, though without a lock manager there is nothing to check and the edit passes.
  if (ReservedPageIds::IsReserved(pageId)) return true;
  const PageLockManager* locks = PageLockManager::Instance.Get();
  if (!locks || locks->IsLockHolder(pageId, sender)) return true;
  // Each pair of page and sender is logged once, and after 100 pairs no more are, so that a stream
  // of refused edits can't fill the log.
  if (refused_.size() < 100 && refused_.emplace(pageId, sender).second) {
    Log::Warning("[WorkspaceEditSync] Dropping edits of page '" + pageId + "' from actor " + std::to_string(sender) +
                 " — not the lock holder.");
  }
  return false;
}

void WorkspaceEditSync::OnEvent(const RoomEvent& event) {
  bool edits = event.code >= EditEvents::EvBlockCreate && event.code <= EditEvents::EvVariableCrud;
  const std::string* text = edits ? event.content.As<std::string>() : nullptr;
  // Our own edits are in our copy already, so an event that comes back to us is passed over.
  if (!text || event.sender == Multiplayer::Client().me().actor || !PageStateLoader::Instance) return;
  if (event.code == EditEvents::EvVariableCrud) return OnVariable(*text, event.sender);
  auto batch = Read(event.code, *text);
  // The lock is checked on arrival and not when the edit is applied: by then the page may have
  // loaded late and the lock may have passed to somebody else.
  if (!batch || Count(*batch) > MostInBatch || !MayEdit(batch->PageId, event.sender)) return;
  const std::string page = batch->PageId;  // the batch itself goes with the action
  // The action may run much later, so it owns the batch and looks for the Instance again instead
  // of holding on to this object.
  PageStateLoader::Instance->WhenHere(page, [batch = std::move(*batch)] {
    if (Instance) Instance->ApplyBatch(batch);
  });
}

void WorkspaceEditSync::OnVariable(const std::string& text, int32_t sender) {
  auto edit = Record::Read<VariableCrudPayload>(text);
  if (!edit || !MayEdit(edit->PageId, sender)) return;
  PageStateLoader::Instance->WhenHere(edit->PageId, [edit = *edit] {
    if (Instance) Instance->ApplyVariableCrud(edit);
  });
}

void WorkspaceEditSync::RPC_MessageCrud(const std::string& json) {
  auto edit = Record::Read<MessageCrudPayload>(json);
  if (!edit || !PageStateLoader::Instance) return;
  // A message belongs to no page, hence the empty id.
  PageStateLoader::Instance->WhenHere({}, [edit = *edit] {
    if (Instance) Instance->ApplyMessageCrud(edit);
  });
}

// Whether it isn't in our copy yet. One that is further ahead tells that we missed others.
bool WorkspaceEditSync::IsNews(const std::string& pageId, int32_t seq) {
  PageSeqTracker& numbers = PageSeqTracker::Instance();
  int32_t last = numbers.PeekOutbound(pageId);
  // If our last number is 7, then 7 and below are old and 8 is next. A 10 puts the page in doubt,
  // since 8 and 9 are missing, but is still offered to TryAccept. Numbers of 0 or less skip both
  // checks and are left to TryAccept.
  if (seq > 0 && seq <= last) return false;
  if (seq > last + 1) Doubt(pageId);
  return numbers.TryAccept(pageId, seq);
}

void WorkspaceEditSync::ApplyBatch(const BatchPayload& batch) {
  // IsNews comes last because it can accept the number or raise a doubt, and neither may happen
  // for a page that isn't here.
  if (!PageManager::Instance || !PageManager::Instance->GetPage(batch.PageId) || !IsNews(batch.PageId, batch.Seq))
    return;
  (*PageManager::Wanted)(batch.PageId);  // what was done here comes first
  if (!ProjectRepository::Instance().ApplyBatch(batch)) Doubt(batch.PageId);
  // Each further edit sets the time anew, so SaveWhatWasLeft counts from the last one.
  unsaved_[batch.PageId] = Clock::RealTime();
  arrived(batch);
}

VariableTable* WorkspaceEditSync::TableOf(const std::string& pageId) {
  // The variables of the reserved page live in the scene's table, not in that of a page.
  if (ReservedPageIds::IsReserved(pageId)) return &SceneVariablesManager::Instance();
  PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(pageId) : nullptr;
  return page ? page->VariablesManager.Get() : nullptr;
}

void WorkspaceEditSync::ApplyVariableCrud(const VariableCrudPayload& edit) {
  VariableTable* table = TableOf(edit.PageId);
  if (!table || edit.Key.empty() || !IsNews(edit.PageId, edit.Seq)) return;
  Keep(edit);
  unsaved_[edit.PageId] = Clock::RealTime();
  // A variable that exists already keeps its value. One without a default starts with "0".
  if (edit.Op == "create" && !table->GetVariableByKey(edit.Key))
    table->AddVariable(edit.Key, Variable::Word::Type(edit.VarType.value_or("")), edit.DefaultValue.value_or("0"));
  if (edit.Op == "delete") table->RemoveVariable(edit.Key);
  if (edit.Op == "rename") table->Rename(edit.Key, edit.NewKey.value_or(""));
}

void WorkspaceEditSync::ApplyMessageCrud(const MessageCrudPayload& edit) {
  if (edit.Name.empty()) return;
  ProjectRepository::Instance().ApplyMessageCrud(edit);
  MessagesManager& messages = MessagesManager::Instance();
  if (edit.Op == "create" || edit.Op == "shared") messages.AddMessage(edit.Name, edit.IsShared);
  if (edit.Op == "delete") messages.Remove(edit.Name);
  if (edit.Op == "rename") messages.Rename(edit.Name, edit.NewName.value_or(""));
}

// Their save has all edits up to that number: whoever has them too has the same version.
void WorkspaceEditSync::RPC_PageSaved(const std::string& pageId, int32_t version, int32_t seq) {
  // Suppose the save has number 12. With 12 here we take over the version and nothing is left to
  // save. With 14 we take it too, but 13 and 14 are still unsaved. With 10 we missed something:
  // people who may edit put the page in doubt, the others fetch the saved page.
  if (!ProjectRepository::Instance().TryGetPage(pageId)) return;
  const int32_t ours = PageSeqTracker::Instance().PeekOutbound(pageId);
  if (!ScenePermissionService::Instance().CanEditScenarios() && (ours < seq || doubtful_.contains(pageId))) {
    // People who may not ask for unsaved changes can have the page now.
    doubtful_.erase(pageId);
    return PageStateLoader::Instance->Fetch(pageId, version).Forget();
  }
  // A copy in doubt may differ from the saved page even if the numbers agree, so it must not get
  // that version. Its fetch is still to come.
  if (doubtful_.contains(pageId)) return;
  if (ours < seq) return Doubt(pageId);
  ProjectRepository::Instance().SetVersion(pageId, version);
  if (ours == seq) unsaved_.erase(pageId);
}

// ---- what went wrong

void WorkspaceEditSync::Doubt(const std::string& pageId) { doubtful_[pageId] = Clock::RealTime() + ResyncQuietSeconds; }

bool WorkspaceEditSync::IsBehind(const std::string& pageId) {
  if (auto doubt = doubtful_.find(pageId); doubt != doubtful_.end()) {
    // Setting both times to 0 makes the next OnFrame fetch the page without the quiet time, if we
    // may edit scripts.
    doubt->second = lookAt_ = 0;  // somebody waits for it
    return true;
  }
  return PageStateLoader::Instance && PageStateLoader::Instance->IsLoading(pageId);
}

void WorkspaceEditSync::OnFrame() {
  double now = Clock::RealTime();
  // The work below is done about twice a second, not in each frame.
  if (now < lookAt_) return;
  lookAt_ = now + 0.5;
  while (Multiplayer::InRoom() && !sent_.empty() && now - sent_.front().at > LongestSilence) sent_.pop_front();
  // Others have no use for what isn't saved, and may not ask for it.
  bool author = !doubtful_.empty() && ScenePermissionService::Instance().CanEditScenarios();
  std::erase_if(doubtful_, [&](const auto& page) {
    // For people who may not edit, the doubt stays until RPC_PageSaved clears it and fetches the
    // saved page.
    if (!author || now < page.second) return false;
    PageStateLoader::Instance->FetchLive(page.first).Forget();
    return true;
  });
  if (!unsaved_.empty()) SaveWhatWasLeft();
}

void WorkspaceEditSync::SaveForPeopleWhoAreGone() {
  WorkspaceEditSync* sync = Instance.Get();
  const JoinedRoom* room = Multiplayer::Client().room();
  if (!sync || !room || !AutoSaveManager::Instance || !ScenePermissionService::Instance().CanEditScenarios()) return;
  // Unlike SaveWhatWasLeft this doesn't wait. Pages whose lock holder is still active in the room
  // are left to that person; those without a holder, or with one who is gone or inactive, are
  // saved now.
  std::erase_if(sync->unsaved_, [&](const auto& page) {
    const PageLockManager::LockInfo* lock = PageLockManager::Instance->GetLockHolder(page.first);
    const RoomPlayer* author = lock ? room->Find(lock->ActorNumber) : nullptr;
    if (author && !author->inactive) return false;
    AutoSaveManager::Instance->SaveForOthers(page.first);
    return true;
  });
}

// The editor of a page saves it. If they leave before that, the first of the others who may does.
void WorkspaceEditSync::SaveWhatWasLeft() {
  const JoinedRoom* room = Multiplayer::Client().room();
  if (!room || !AutoSaveManager::Instance || !ScenePermissionService::Instance().CanEditScenarios()) return;
  // Each active player listed before us adds two seconds, so that not everybody saves at once. The
  // first waits 4 seconds and the third of three active players 4 + 2 + 2 = 8. When the first has
  // saved, the report takes the page off the others' lists before their turn.
  double patience = 4;
  for (const auto& [actor, player] : room->players) {
    if (player->local) break;
    if (!player->inactive) patience += 2;
  }
  // While somebody holds the lock the time is set anew on each look, so the patience counts from
  // about when the lock was released.
  for (auto& [page, since] : unsaved_) {
    if (PageLockManager::Instance->GetLockHolder(page)) since = Clock::RealTime();
  }
  std::erase_if(unsaved_, [&](const auto& page) {
    // The scene's page is edited without a lock, so its author may well be here still. The extra
    // time leaves room for their own automatic save.
    double others = ReservedPageIds::IsReserved(page.first) ? 2 * AutoSaveManager::DebounceSeconds : 0;
    if (Clock::RealTime() - page.second < patience + others) return false;
    AutoSaveManager::Instance->SaveForOthers(page.first);
    return true;
  });
}
