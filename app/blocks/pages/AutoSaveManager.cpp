/*
 * Remembers which pages have unsaved edits, sends them to the page store when they are due, and
 * deals with the answers. MarkDirty fills a page's entry, OnFrame picks what is due, FlushPage
 * lets one save per page run at a time, and Save hands the result to Saved or Failed. A version
 * conflict goes on to Settle, which may wait for the room or ask the person. These waits span
 * frames in which an entry can be erased or edited, so the code looks it up by its id again
 * afterwards.
 */
#include "app/blocks/pages/AutoSaveManager.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/PersonMemory.h"
#include "app/blocks/pages/LeftPages.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/UnaskedQuestion.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::Answer;
using Quelt::UI::QueltLoc;
using Quelt::UI::QueltPopup;
using Quelt::UI::QueltToasts;
using Quelt::UI::ToastKind;
using Quelt::UI::UnaskedQuestion;

namespace {

PerRun<std::string> person;  // who is here; they may have signed out when the world closes

constexpr double LongestWord = 1, LongestReturn = 20;  // seconds until the room, or who comes back, tells of a save

// "409: somebody saved it"
int LeadingStatus(const std::string& why) {
  // Gives 409 for "409: somebody saved it". Without a leading number it gives 0, and Failed then
  // goes by the words instead.
  return why.size() > 3 && why[3] == ':' ? Numbers::ParseInt(why.substr(0, 3)).value_or(0) : 0;
}

std::string NameOf(const std::string& pageId) {
  PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(pageId) : nullptr;
  return page ? page->Name : pageId;
}

}  // namespace

void AutoSaveManager::OnCreate() {
  Instance = this;
  person = PersonMemory::Who();
  Application::Now().pauseChanged.Listen(this, [this](bool paused) {
    if (paused) FlushAll();
  });
}

void AutoSaveManager::MarkDirty(const std::string& pageId) {
  if (pageId.empty()) return;
  Page& page = pages_[pageId];
  // Starts a new stretch of unsent edits. Save sets this to 0, so an edit during a save counts
  // from its own time, not from that of the edits already sent.
  if (!page.edited || page.since == 0) page.since = Clock::RealTime();
  page.edited = Clock::RealTime();
  // Save remembers this number, and Saved compares it to see whether anything was edited while the
  // save was under way.
  page.edit = ++edits_;
  // A new edit overrides what was decided about the earlier ones: the page is no longer saved just
  // for others, put beside, or let go.
  page.forOthers = page.beside = page.letGo = false;
  page.parked = page.failed = readOnly_;  // then it stays here
}

void AutoSaveManager::SaveForOthers(const std::string& pageId) {
  if (IsDirty(pageId) || readOnly_) return;
  MarkDirty(pageId);
  // Set after MarkDirty, which clears it. Settle then never asks anybody about this page.
  pages_[pageId].forOthers = true;
  FlushPage(pageId);
}

bool AutoSaveManager::IsDirty(const std::string& pageId) const {
  auto page = pages_.find(pageId);
  return page != pages_.end() && page->second.edited;
}

bool AutoSaveManager::IsSaving(const std::string& pageId) const {
  auto page = pages_.find(pageId);
  return page != pages_.end() && page->second.saving;
}

// Settle may once save over a version that the room already knows without asking; this mark takes
// that away until a save succeeds.
void AutoSaveManager::AskBeforeOverwriting(const std::string& pageId) { pages_[pageId].ask = true; }

void AutoSaveManager::DropEdits(const std::string& pageId) {
  if (auto page = pages_.find(pageId); page != pages_.end()) page->second.edited = std::nullopt;
  // The entry stays, since a save may still be under way. With the edits gone, StillAsks ends the
  // question that waits behind the popup.
  if (!pageId.empty() && asked_ == pageId) QueltPopup::Close();
}

void AutoSaveManager::OnFrame() {
  // Collected first, because a save erases the entry of a page that has no document any more,
  // which would break the loop over the map.
  std::vector<std::string> due;
  for (auto& [id, page] : pages_) {
    if (page.saving && Clock::RealTime() - page.sent > StuckSaveTimeoutSeconds) {
      Log::Warning("[AutoSave] Nobody answered when page '" + id + "' was saved.");
      page.saving = false;
      // Counts as a fresh edit, so the quiet time starts again.
      page.edited = Clock::RealTime();
    }
    if (!page.edited || page.parked || page.saving) continue;
    const double now = Clock::RealTime();
    // With an edit every 5 seconds the page is never quiet for 10, but it is still sent 30 seconds
    // after the first unsent edit.
    if (now - *page.edited >= DebounceSeconds || (page.since > 0 && now - page.since >= LongestSeconds))
      due.push_back(id);
  }
  for (const std::string& id : due) FlushPage(id);
}

void AutoSaveManager::FlushAll() {
  std::vector<std::string> all;
  for (auto& [id, page] : pages_) {
    // Parked pages are taken too: OnFrame passes over them, FlushPage doesn't.
    if (page.edited) all.push_back(id);
  }
  for (const std::string& id : all) FlushPage(id);
}

// If somebody else has saved the page meanwhile, ours is saved beside it. If nobody answers, it waits on this device.
void AutoSaveManager::SaveBeforeEnd() {
  // Set first: Save and Settle look at it when they go on, and then touch neither popups nor
  // listeners.
  ending_ = true;
  // FlushPage passes over pages that are being asked about, and nobody will answer now.
  for (auto& [id, page] : pages_) page.asking = false;
  if (!asked_.empty()) QueltPopup::Close();
  // The copies on the device are made before anything is sent. Save removes one only when it knows
  // that the work is kept elsewhere, so an answer that never comes loses nothing that was copied.
  for (const auto& [id, page] : pages_) {
    const bool left = PageManager::Instance && page.edited && !page.letGo && !page.deleted;
    if (const auto document = left ? PageManager::Instance->Document(id) : std::nullopt)
      LeftPages::Keep(*person, *document);
  }
  FlushAll();
}

void AutoSaveManager::FlushPage(const std::string& pageId) {
  auto page = pages_.find(pageId);
  if (page == pages_.end() || readOnly_ || page->second.asking) return;
  if (page->second.saving) {
    // Two saves of one page at once would conflict with each other. Saved sends the page again if
    // edits are left by then.
    page->second.again = true;
    return;
  }
  if (ApiConnection::LoginRefused() || ProjectRepository::Instance().SceneId().empty()) return;
  Save(pageId, 0, How::Normally).Forget();
}

bool AutoSaveManager::SavingBeforeLeaving() {
  if (!Instance) return false;
  WorkspaceEditSync::SaveForPeopleWhoAreGone();
  bool any = false;
  // Goes through a copy, since a save may erase entries. Therefore the saving mark is asked of the
  // manager itself, where it may just have been set.
  for (const auto& [id, page] : std::map(Instance->pages_)) {
    if (page.beside)
      Instance->KeepOurs(id).Forget();
    else if (page.edited && !page.failed)
      Instance->FlushPage(id);
    any = any || page.asking || Instance->IsSaving(id);
  }
  return any;
}

size_t AutoSaveManager::CountUnsaved() {
  if (!Instance) return 0;
  return static_cast<size_t>(std::ranges::count_if(
      Instance->pages_, [](const auto& page) { return page.second.edited && !page.second.forOthers; }));
}

void AutoSaveManager::LetGo() {
  if (!Instance) return;
  // Only marks the pages: SaveBeforeEnd then makes no copy of them on the device. The next edit
  // clears the mark.
  for (auto& [id, page] : Instance->pages_) page.letGo = true;
}

Task<bool> AutoSaveManager::SaveAll() {
  if (Instance) {
    // In a read-only session FlushPage does nothing, so the mark has to go before the flush.
    Instance->TryAgain();
    Instance->FlushAll();
  }
  co_await UnsavedWork::SavesEnd();
  const bool saved = CountUnsaved() == 0;
  // If the session became read-only again, MarkSessionReadOnly has already shown its own notice.
  if (!saved && !Instance->readOnly_) QueltToasts::ShowKey("flow.saveFailed", ToastKind::Error);
  co_return saved;
}

// ---- a save

Task<> AutoSaveManager::Save(std::string pageId, int64_t over, How how) {
  auto document = PageManager::Instance ? PageManager::Instance->Document(pageId) : std::nullopt;
  if (!document) {
    pages_.erase(pageId);
    co_return;
  }
  // The document goes out as if it were built on the given version, so that version is no longer a
  // conflict.
  if (over > 0) document->Version = over;
  Page& page = pages_[pageId];
  // If edit 12 is sent and edit 13 comes during the wait, Saved sees that the numbers differ and
  // keeps the page dirty.
  const int64_t last = page.edit;
  page.saving = true;
  page.sent = Clock::RealTime();
  page.since = 0;
  std::string scene = document->SceneId;
  auto saved = co_await IPageStore::Current().Save(scene, *document);
  if (Ended() || ending_) {  // the person is gone, and can't be asked
    const bool conflict = !saved && ApiPageStore::IsVersionConflict(saved.why);
    // The work is kept if it was saved and not edited since, or if a conflict let it be put beside
    // the other version. After any other failure the copy on the device stays.
    const bool kept = saved ? pages_[pageId].edit == last : conflict && co_await LeftPages::SaveBeside(*document);
    if (kept) LeftPages::Forget(*person, *document);
  } else if (saved) {
    Saved(pageId, last, *saved, how);
  } else {
    Failed(pageId, saved.why, how);
  }
}

void AutoSaveManager::Saved(const std::string& pageId, int64_t last, const UnifiedPageDocument& saved, How how) {
  Page& page = pages_[pageId];
  if (page.deleted) {  // it has come back by this
    pages_.erase(pageId);
    DeletePage(pageId).Forget();
    return;
  }
  // Clearing the adopted mark lets a later conflict be settled once without asking again.
  page.saving = page.adopted = page.ask = page.failed = page.parked = false;
  if (page.edit == last) page.edited = std::nullopt;
  // A flush that was asked for during the save counts only if something is still unsaved;
  // otherwise the same page would go out twice.
  const bool again = std::exchange(page.again, false) && page.edited;
  ProjectRepository::Instance().SetVersion(pageId, saved.Version);
  if (WorkspaceEditSync::Instance) WorkspaceEditSync::Instance->TellSaved(pageId, saved.Version, saved.Seq);
  OnPageSaved(pageId, saved.Version);
  // Others in the room still have the version that was overwritten, so they get the whole page.
  if (how == How::OverOthers && WorkspaceEditSync::Instance) WorkspaceEditSync::Instance->BroadcastPage(pageId);
  if (again) FlushPage(pageId);
}

void AutoSaveManager::Failed(const std::string& pageId, const std::string& why, How how) {
  Page& page = pages_[pageId];
  page.saving = false;
  page.failed = true;
  if (page.deleted) {
    pages_.erase(pageId);
    return;
  }
  // The words are searched only where no status number leads, so a message that merely mentions
  // "forbidden" can't outvote its number.
  int status = LeadingStatus(why);
  bool refused = status == 403 || (status == 0 && (Text::ContainsIgnoringCase(why, "unauthorized") ||
                                                   Text::ContainsIgnoringCase(why, "forbidden")));
  if (status == 401 || ApiConnection::LooksExpired(why)) {
    // Trying every few seconds wouldn't help without a valid login. The page waits for the next
    // edit or an explicit flush.
    page.parked = true;
  } else if (status == 409 || (status == 0 && ApiPageStore::IsVersionConflict(why))) {
    Settle(pageId, why, how).Forget();
    return;
  } else if (refused) {
    MarkSessionReadOnly(why);
  } else {
    // The quiet time starts anew from here, which spaces out the tries while the backend can't be
    // reached.
    page.edited = Clock::RealTime();
  }
  Log::Warning("[AutoSave] Page '" + NameOf(pageId) + "' couldn't be saved: " + why);
  OnPageSaveFailed(pageId, why);
}

// Otherwise the page has gone, or others have it.
bool AutoSaveManager::StillAsks(const std::string& pageId) {
  auto page = Ended() || ending_ ? pages_.end() : pages_.find(pageId);
  if (page == pages_.end()) return false;
  // Also false when the edits were dropped during the wait: then there is nothing left to ask
  // about.
  page->second.asking = page->second.edited.has_value();
  return page->second.asking;
}

// Somebody else has saved the page meanwhile.
Task<> AutoSaveManager::Settle(std::string pageId, std::string why, How how) {
  int64_t theirs = ApiPageStore::ExtractCurrentVersion(why);
  Page& page = pages_[pageId];  // stays while it is asked about
  page.parked = true;
  // The person has agreed to overwrite one version, not the one that came after it. The page stays
  // parked until it is edited or flushed again.
  if (how == How::OverOthers) {  // and again
    OnPageSaveFailed(pageId, "persistent_version_conflict: " + why);
    co_return;
  }
  page.asking = true;
  // The newer version may be from somebody in this room, whose edits we have already. Wait for their word before
  // asking. Somebody who is on the way back to the room learns there whether they still have the page.
  auto known = [&] { return ProjectRepository::Instance().GetVersion(pageId) >= theirs; };
  auto away = [] { return !Multiplayer::InRoom() && Multiplayer::Client().MayReturn(); };
  const double patience = page.forOthers ? LongestReturn : LongestWord;
  double until = Clock::RealTime() + patience;
  while (away() || (Multiplayer::InRoom() && !known() && Clock::RealTime() < until)) {
    // While the way back is open the deadline moves along, so the full patience is left after the
    // return.
    if (away()) until = Clock::RealTime() + patience;
    co_await NextFrame();
    if (!StillAsks(pageId)) co_return;
  }
  if (pages_[pageId].forOthers) {  // they saved it themselves; else both versions stay
    auto ours = known() ? std::nullopt : PageManager::Instance->Document(pageId);
    pages_.erase(pageId);
    if (ours) co_await LeftPages::SaveBeside(std::move(*ours));
    co_return;
  }
  // If the room has already brought version 8 and 8 is the one in the way, our page is sent on top
  // of it without a question. The exchange comes last, so this one try is used up only when all
  // else fits; a second conflict before a successful save asks.
  if (Page& now = pages_[pageId]; theirs > 0 && known() && !now.ask && !std::exchange(now.adopted, true)) {
    now.asking = false;
    co_return co_await Save(pageId, theirs, How::Normally);
  }
  // Another popup may push the question away. That is no answer, so it is asked again once the
  // screen is free.
  Answer answer = Answer::Replaced;
  while (answer == Answer::Replaced) {
    co_await QueltPopup::Free();
    if (!StillAsks(pageId)) co_return;
    std::string title = QueltLoc::Get("flow.conflict.title"), overwrite = QueltLoc::Get("flow.conflict.overwrite"),
                keep = QueltLoc::Get("flow.conflict.keep"),
                text = theirs > 0 ? QueltLoc::Get("flow.conflict.version", {std::to_string(theirs), NameOf(pageId)})
                                  : QueltLoc::Get("flow.conflict", {NameOf(pageId)});
    // Tells DropEdits and SaveBeforeEnd that the open popup is this one and may be closed.
    asked_ = pageId;
    answer = co_await UnaskedQuestion::Ask(
        {.title = title, .message = text, .confirm = overwrite, .cancel = keep, .destructive = true});
    asked_.clear();
    if (!StillAsks(pageId)) co_return;
  }
  pages_[pageId].asking = false;
  if (answer == Answer::Yes) {
    // Save takes 0 as "don't overwrite", so an unknown version is sent as 1.
    co_await Save(pageId, std::max<int64_t>(theirs, 1), How::OverOthers);
  } else {
    // Nothing is copied yet: SavingBeforeLeaving does that through KeepOurs, unless a new edit
    // clears the mark first.
    pages_[pageId].beside = true;
    OnPageSaveFailed(pageId, "override_declined: " + why);
  }
}

Task<> AutoSaveManager::KeepOurs(std::string pageId) {
  Page& page = pages_[pageId];
  page.beside = false;
  auto ours = PageManager::Instance ? PageManager::Instance->Document(pageId) : std::nullopt;
  if (!ours) co_return;
  const int64_t last = page.edit;
  page.saving = true;
  page.sent = Clock::RealTime();
  page.since = 0;
  const bool kept = co_await LeftPages::SaveBeside(std::move(*ours));
  // The page may have been forgotten during the wait.
  const auto now = Ended() ? pages_.end() : pages_.find(pageId);
  if (now == pages_.end()) co_return;
  now->second.saving = false;
  // If the copy failed, or lacks a later edit, the page stays unsaved.
  if (kept && now->second.edit == last) now->second.edited = std::nullopt;
}

void AutoSaveManager::MarkSessionReadOnly(const std::string& why) {
  // Only the first refusal shows a notice, until TryAgain lifts the mark.
  if (std::exchange(readOnly_, true)) return;
  Log::Warning("[AutoSave] Nothing is saved from here on: " + why);
  QueltToasts::ShowKey("flow.saveDenied", ToastKind::Warning);
}

// ---- pages that go

void AutoSaveManager::ForgetPage(const std::string& pageId) {
  auto page = pages_.find(pageId);
  if (page == pages_.end()) return;
  // The save can't be called back. The entry stays as a marker, so that Saved deletes the page
  // once more and Failed just drops it.
  if (page->second.saving)
    page->second = Page{.saving = true, .deleted = true};
  else
    pages_.erase(page);
}

Task<> AutoSaveManager::DeletePage(std::string pageId) {
  constexpr float Pause = 5;  // seconds
  const std::string scene = ProjectRepository::Instance().SceneId(), who = PersonMemory::Who();
  const auto isBack = [&] { return PageManager::Instance && PageManager::Instance->GetPage(pageId); };
  // Ends when somebody else is signed in or the page is here again, since deleting it then would
  // destroy a page in use.
  while (!scene.empty() && who == PersonMemory::Who() && !isBack()) {
    const auto gone = co_await IPageStore::Current().Delete(scene, pageId);
    // An answer that says no is final; only a call that failed is repeated.
    if (gone && !*gone) Log::Warning("[AutoSave] The backend keeps page '" + pageId + "'.");
    if (gone) co_return;
    Log::Warning("[AutoSave] Page '" + pageId + "' couldn't be deleted yet: " + gone.why);
    co_await RealSeconds(Pause);
  }
}
