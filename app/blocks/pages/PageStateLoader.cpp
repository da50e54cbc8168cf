/*
 * Brings the scene's pages from the store to this device and keeps them in step with the room.
 * FetchPageList retries until the list is there, and Apply passes its documents to PageManager.
 * Fetch and FetchLive load single pages, from the store or from people in the room, and loading_
 * allows one load per page at a time. Edits from others go through WhenHere into held_, and Replay
 * runs them once the list is there, no hold is on and their page isn't loading. Manifests compare
 * versions and sequence numbers with another device to find what to fetch or delete.
 */
#include "app/blocks/pages/PageStateLoader.h"

#include <algorithm>

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/TPSaver.h"
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/LeftPages.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageSnapshots.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Waiting.h"
#include "engine/scene/AskWhileWanted.h"
#include "engine/scene/Clock.h"

namespace {
constexpr float LongestPause = 30;   // seconds between two tries to fetch the pages
constexpr double LoadPatience = 60;  // seconds after which one may write without them
constexpr double LongestHold = 20;   // seconds
constexpr double FirstSteps = 0.5;   // seconds in which scripts that have begun show what they begin with
}  // namespace

void PageStateLoader::OnStart() { Run(FetchPageList()); }

Routine PageStateLoader::FetchPageList() {
  while (!SceneMaker::Instance || !SceneMaker::Instance->IsSceneFullyLoaded) co_await NextFrame();
  scriptsBy_ = 0;
  // Without a scene the backend has no pages; whoever keeps them elsewhere has named what they belong to.
  const bool hasScene = TPSaver::SceneId() >= 1;
  if (!hasScene && dynamic_cast<ApiPageStore*>(&IPageStore::Current())) co_return;
  std::string scene = hasScene ? std::to_string(TPSaver::SceneId()) : ProjectRepository::Instance().SceneId();
  ProjectRepository::Instance().SetSceneId(scene);
  // The device that runs the room's scripts needs all blocks, also those that only the backend knows.
  Task<> catalog = BlockCatalog::LoadAsync({}, true);
  const double begun = Clock::RealTime();
  scriptsBy_ = begun + LoadPatience;
  for (float pause = 1;; pause = std::min(pause * 2, LongestPause)) {
    while (ApiConnection::LoginRefused()) co_await RealSeconds(1);
    co_await LeftPages::Send(scene);
    auto list = co_await IPageStore::Current().List(scene);
    if (list) {
      // The blocks are waited for before the pages that use them are applied.
      co_await catalog;
      Apply(std::move(*list));
      co_return;
    }
    Log::Warning("[PageStateLoader] The pages of scene " + scene + " couldn't be fetched: " + list.why);
    // If the tries themselves take no time, they come after 0, 1, 3, 7, 15 and 31 seconds. The one
    // at 31 is the first whose pause, 30 by then, would pass the 60, so the page is made there and
    // not after the pause. Fetching goes on afterwards.
    if (Clock::RealTime() - begun + pause >= LoadPatience && PageManager::Instance->Pages().empty()) {
      PageManager::Instance->MakeFirstPage();
      makeshift_ = *PageManager::Instance->CurrentPage;
    }
    co_await RealSeconds(pause);
  }
}

bool PageStateLoader::AwaitsFirstScripts() { return Instance && Clock::RealTime() < Instance->scriptsBy_; }

void PageStateLoader::Apply(std::vector<PageMetadata> list) {
  PageManager& manager = *PageManager::Instance;
  // Blanked for the time being so that a stored "Page 1" gets its name and not "Page 1 (2)". If it
  // is still blank after the loop, no document in the list was for this very page, as Take would
  // have named it.
  const std::string name = makeshift_ ? std::exchange(makeshift_->Name, "") : "";
  bool any = false;
  for (PageMetadata& listed : list) {
    any = any || (!listed.PageId.empty() && !ReservedPageIds::IsReserved(listed.PageId));
    if (listed.Document)
      manager.Take(std::move(*listed.Document));
    else if (!listed.PageId.empty())
      FetchListed(listed.PageId).Forget();
  }
  if (!any) manager.MakeFirstPage();
  // A page made before the stored ones were known gives way to them, unless somebody has written on it.
  if (makeshift_ && makeshift_->Name.empty()) {
    const auto written = manager.Document(makeshift_->Id);
    const bool untouched = written->Roots.empty() && written->Variables.empty() && written->Version == 0;
    if (any && untouched)
      manager.DeletePageWithoutBroadcast(*makeshift_);
    else
      manager.RenamePageWithoutBroadcast(*makeshift_, name);
  }
  // Has to be set before Replay, which holds everything back until then. Listeners of
  // OnPagesListed and the sync hear of the pages before the held edits change them.
  listed_ = true;
  scriptsBy_ = Clock::RealTime() + FirstSteps;
  manager.OnPagesListed();
  if (PhotonCobblenewSync::Instance) PhotonCobblenewSync::Instance->OnLocalPagesReady();
  Replay();
}

// ---- one page

PageStateLoader::PageLoadState PageStateLoader::StateOf(const std::string& pageId) const {
  if (loading_.contains(pageId)) return PageLoadState::Loading;
  return ProjectRepository::Instance().TryGetPage(pageId) ? PageLoadState::Fresh : PageLoadState::Unknown;
}

// Else its scripts would be missing for the whole visit after a line that was down for a moment.
Task<> PageStateLoader::FetchListed(std::string pageId) {
  co_await AskWhileWanted([&] { return HasFetched(pageId); }, [&] { return !Ended(); });
}

Task<bool> PageStateLoader::HasFetched(std::string pageId) {
  // Asks for version 1, so a page stored here with a version of 1 or more isn't loaded again.
  co_await Fetch(pageId, 1);
  co_return !Ended() && StateOf(pageId) == PageLoadState::Fresh;
}

Task<> PageStateLoader::Fetch(std::string pageId, int64_t version) {
  auto older = [&] { return ProjectRepository::Instance().GetVersion(pageId) < version; };
  // A load under way may already bring what is wanted, so it is awaited first and the version
  // checked afterwards.
  if (auto underWay = loading_.find(pageId); underWay != loading_.end()) {
    Task<> load = underWay->second;
    if (load) co_await load;
    if (Ended()) co_return;
  }
  // Somebody else who waited for the same load may have started the next one already.
  if (!older() || loading_.contains(pageId)) co_return;
  // The empty entry marks the page as loading before Load runs, for Load may finish at once and
  // remove it. Storing the finished task after that would leave the page loading for good, hence
  // the check of Done.
  loading_[pageId] = Task<>();
  Task<> load = Load(pageId);
  if (!load.Done()) loading_[pageId] = load;
  co_await load;
}

Task<> PageStateLoader::Load(std::string pageId) {
  auto page = co_await IPageStore::Current().Load(ProjectRepository::Instance().SceneId(), pageId);
  // Removed first, or Replay below would still skip the edits of this page. Replay runs after a
  // failed load as well, so that they don't stay held.
  loading_.erase(pageId);
  if (Ended() || !PageManager::Instance) co_return;
  AutoSaveManager* saves = AutoSaveManager::Instance.Get();
  if (!page)
    Log::Warning("[PageStateLoader] Page '" + pageId + "' couldn't be fetched: " + page.why);
  else if (saves && saves->IsDirty(pageId))
    saves->AskBeforeOverwriting(pageId);  // what was edited here stays
  else
    PageManager::Instance->Take(std::move(*page));
  Replay();
}

Task<> PageStateLoader::FetchLive(std::string pageId, int64_t version) {
  if (loading_.contains(pageId)) co_return;
  // The same kind of entry as for an ordinary load, so a Fetch for this page waits for the live
  // copy first.
  loading_[pageId] = Task<>();
  Task<> load = LoadLive(pageId);
  if (!load.Done()) loading_[pageId] = load;
  co_await load;
  // If the live copy has at least this version, Fetch returns without loading.
  if (!Ended()) co_await Fetch(pageId, version);  // nobody may have answered
}

Task<> PageStateLoader::LoadLive(std::string pageId) {
  auto live = co_await PageSnapshots::Instance->RequestLiveSnapshot(pageId);
  loading_.erase(pageId);
  if (Ended() || !PageManager::Instance) co_return;
  if (live) {  // else ours is as good as any
    AutoSaveManager::Instance->DropEdits(pageId);
    PageSeqTracker::Instance().Reset(pageId);  // they go on from theirs
    PageManager::Instance->Take(std::move(*live));
  }
  Replay();
}

// ---- what others do meanwhile

void PageStateLoader::WhenHere(const std::string& pageId, Action<> edit) {
  // Queued even if nothing stands in the way, so that it can't overtake earlier edits of its page;
  // Replay then runs it at once where possible.
  held_.push_back({pageId, std::move(edit)});
  Replay();
}

void PageStateLoader::HoldEdits() { holdUntil_ = Clock::RealTime() + LongestHold; }

void PageStateLoader::ReleaseEdits() {
  holdUntil_ = 0;
  Replay();
}

void PageStateLoader::OnFrame() {
  // Zero means that no hold is on.
  if (holdUntil_ == 0 || Clock::RealTime() < holdUntil_) return;
  Log::Warning("[PageStateLoader] The room didn't say what we missed; edits go on without it.");
  ReleaseEdits();
}

void PageStateLoader::Replay() {
  if (!listed_ || holdUntil_ > 0) return;
  for (size_t i = 0; i < held_.size();) {
    // Edits of a loading page keep their place and order while those of other pages go on.
    if (loading_.contains(held_[i].pageId)) {
      ++i;
      continue;
    }
    // Taken off the list before it runs, because the edit may itself lead to WhenHere or Replay. i
    // stays as it is, since the next one has moved up.
    Held next = std::move(held_[i]);
    held_.erase(held_.begin() + static_cast<ptrdiff_t>(i));
    try {
      next.edit();
    } catch (...) {
      LogEscaped("An edit of a page", std::current_exception());
    }
  }
}

// ---- compared with another device

VersionManifest PageStateLoader::BuildVersionManifest() {
  // Ready stays false until the list is here; the other device then deletes nothing for being
  // absent from ours.
  VersionManifest ours{.Ready = Instance && Instance->listed_};
  if (!PageManager::Instance) return ours;
  for (const Own<PageData>& page : PageManager::Instance->Pages()) {
    ours.Pages.push_back({page->Id, page->Name, ProjectRepository::Instance().GetVersion(page->Id),
                          PageSeqTracker::Instance().PeekOutbound(page->Id)});
  }
  return ours;
}

void PageStateLoader::ProcessVersionManifest(const VersionManifest& theirs) {
  if (!PageManager::Instance) return;
  PageManager& manager = *PageManager::Instance;
  AutoSaveManager* saves = AutoSaveManager::Instance.Get();
  // Unsaved changes concern only people who may go on with them.
  const bool author = ScenePermissionService::Instance().CanEditScenarios();
  for (const PageVersion& listed : theirs.Pages) {
    if (listed.PageId.empty() || ReservedPageIds::IsReserved(listed.PageId)) continue;
    PageData* page = manager.GetPage(listed.PageId);
    if (!page)  // nobody has saved it yet, perhaps
      page = &manager.CreatePageWithoutBroadcast(listed.PageName, listed.PageId);
    else if (!listed.PageName.empty())
      manager.RenamePageWithoutBroadcast(*page, listed.PageName);
    const int32_t ours = PageSeqTracker::Instance().PeekOutbound(listed.PageId);
    if (PageLockManager::Instance->Holds(listed.PageId) && listed.Seq <= ours) {
      // Back from a dropped line: somebody has saved for us what he had of it.
      ProjectRepository::Instance().SetVersion(listed.PageId, listed.Version);
      continue;
    }
    // With our number at 7 and theirs at 9, an author fetches the live copy. Otherwise the store
    // is asked, and only if our version is older than theirs.
    bool behind = author && listed.Seq > ours;
    (behind ? FetchLive(listed.PageId, listed.Version) : Fetch(listed.PageId, listed.Version)).Forget();
  }
  if (!theirs.Ready) return;
  // Walks a copy, because a deletion changes the manager's own list. Pages with unsaved edits
  // stay, even if the other device doesn't know them.
  for (const Own<PageData>& page : std::vector(manager.Pages())) {
    bool known = std::ranges::find(theirs.Pages, page->Id, &PageVersion::PageId) != theirs.Pages.end();
    if (!known && !(saves && saves->IsDirty(page->Id))) manager.DeletePageWithoutBroadcast(*page);
  }
}
