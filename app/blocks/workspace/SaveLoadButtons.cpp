/*
 * Saves the open page at once, puts stored pages in place of those in the editor, and writes or
 * reads all pages as one file. Taking from the store ends in TakeSaved, which swaps a page and
 * passes it on to the others only if we hold its lock. The coroutines look up the manager again
 * after they have waited, since the room may have changed by then. Reading a file asks first and
 * goes ahead only if no page refuses its lock.
 */
#include "app/blocks/workspace/SaveLoadButtons.h"

#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/pages/SaveSystem.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;

namespace {

// The strings are taken by value because the coroutine outlives the caller's temporaries. An
// answer other than Yes counts as no, so closing the question can't start the work.
Task<bool> Sure(std::string text, std::string titleKey = "flow.load.title", std::string yesKey = "flow.load.yes") {
  std::string title = QueltLoc::Get(titleKey), yes = QueltLoc::Get(yesKey), no = QueltLoc::Get("common.cancel");
  co_return co_await QueltPopup::Ask(
      {.title = title, .message = text, .confirm = yes, .cancel = no, .destructive = true}) == Answer::Yes;
}

// The reason goes to the log only; the user sees one general notice.
void SayFailure(const std::string& what, const std::string& why) {
  Log::Warning("[SaveLoadButtons] " + what + " can't be fetched: " + why);
  QueltToasts::ShowKey("flow.load.failed", ToastKind::Error);
}

// Changes that others made to a page we hold become ours, too.
void TakeSaved(UnifiedPageDocument page) {
  // Unsaved edits of the page are dropped before it is replaced, as they belong to the content
  // that goes away.
  AutoSaveManager::Instance->DropEdits(page.PageId);
  bool ours = PageLockManager::Instance->IsLockedByMe(page.PageId);
  // A page that we pass on needs our next outgoing number, not the one it was stored with. Without
  // the lock it keeps the stored number and is changed here only.
  if (ours) page.Seq = PageSeqTracker::Instance().NextOutbound(page.PageId);
  // Copied out because the page is moved away on the next line.
  const std::string id = page.PageId;
  PageManager::Instance->Take(std::move(page));
  if (ours) WorkspaceEditSync::Instance->BroadcastPage(id);
}

}  // namespace

bool SaveLoadButtons::TryAcquirePageLock(const PageData& page) {
  // A refusal is decided first, so no lock is asked for then. Without a lock manager nothing else
  // stands in the way.
  return !PageLockManager::Refuses(page.Id) &&
         (!PageLockManager::Instance || PageLockManager::Instance->TryAcquireLock(page.Id));
}

void SaveLoadButtons::Save() {
  const PageData* page = PageManager::Instance ? PageManager::Instance->CurrentPage.Get() : nullptr;
  if (!page || !AutoSaveManager::Instance || !TryAcquirePageLock(*page)) return;
  AutoSaveManager::Instance->TryAgain();
  // Marked dirty whether or not anything was edited, and before the flush that follows.
  AutoSaveManager::Instance->MarkDirty(page->Id);
  AutoSaveManager::Instance->FlushPage(page->Id);
}

Task<> SaveLoadButtons::Load() {
  // Held as an Own over the waits below, so that its id and name can still be read if the page is
  // deleted meanwhile.
  Own<PageData> page = PageManager::Instance ? PageManager::Instance->CurrentPage : nullptr;
  std::string scene = ProjectRepository::Instance().SceneId();
  if (!page || scene.empty() || !TryAcquirePageLock(*page)) co_return;
  bool dirty = AutoSaveManager::Instance->IsDirty(page->Id);
  // Only unsaved edits are worth a question; without them the page is fetched straight away.
  if (dirty && !co_await Sure(QueltLoc::Get("flow.load.text", {page->Name}))) co_return;
  auto saved = co_await IPageStore::Current().Load(scene, page->Id);
  if (!PageManager::Instance || !PageManager::Instance->GetPage(page->Id)) co_return;
  if (!saved) co_return SayFailure("Page '" + page->Name + "'", saved.why);
  // Asked a second time, since somebody else may have got the lock during the question and the
  // fetch.
  if (!TryAcquirePageLock(*page)) co_return;
  TakeSaved(std::move(*saved));
}

// Pages that others are working on stay as they have them.
Task<> SaveLoadButtons::LoadAllPagesLegacy() {
  std::string scene = ProjectRepository::Instance().SceneId();
  if (scene.empty() || !co_await Sure(QueltLoc::Get("flow.load.textAll"))) co_return;
  auto list = co_await IPageStore::Current().List(scene);
  if (!PageManager::Instance) co_return;
  if (!list) co_return SayFailure("The pages", list.why);
  PageManager& pages = *PageManager::Instance;
  for (PageMetadata& listed : *list) {
    if (!listed.Document || PageLockManager::Instance->IsLockedByOther(listed.PageId)) continue;
    // Somebody has just given it up, and his last save is still on its way.
    const bool newer = PageSeqTracker::Instance().PeekOutbound(listed.PageId) > listed.Document->Seq;
    // With 7 as the outgoing number and 5 in the stored document, the stored one is behind and the
    // page is skipped. If we hold the lock or have unsaved edits here, it is taken all the same:
    // that is what the user has agreed to.
    if (newer && !PageLockManager::Instance->IsLockedByMe(listed.PageId) &&
        !AutoSaveManager::Instance->IsDirty(listed.PageId))
      continue;
    TakeSaved(std::move(*listed.Document));
  }
  // Goes over a copy of the list, so that stopping and starting pages can't disturb the loop.
  // Pages that were skipped above begin anew as well if they run.
  for (const Own<PageData>& page : std::vector(pages.Pages())) {
    if (!PhotonCobblenewSync::Instance->IsPageRunning(page->Id)) continue;
    pages.StopPageWithoutBroadcast(*page);
    pages.ExecutePageWithoutBroadcast(*page);
  }
}

void SaveLoadButtons::ToFile() {
  QueltFilePicker::SaveText("scripts.json", SaveSystem::SerializeProject(true), "application/json",
                            Action<const std::string&>([](const std::string& path) {
                              if (!path.empty()) QueltToasts::ShowKey("flow.file.saved", ToastKind::Success);
                            }));
}

// The text is owned by the coroutine, as it is needed only after the question has been answered.
Task<> SaveLoadButtons::FromFile(std::string text) {
  if (!co_await Sure(QueltLoc::Get("flow.file.text"), "flow.file.title", "flow.file.yes")) co_return;
  if (!PageManager::Instance) co_return;
  const std::vector<Own<PageData>> before = PageManager::Instance->Pages();
  // One page that refuses is enough to leave everything as it is: a file replaces all pages or
  // none.
  if (std::ranges::any_of(before, &PageLockManager::Refuses, [](const auto& page) { return page->Id; })) co_return;
  for (const Own<PageData>& page : before) {
    // Running pages are stopped while their data still exists, before the replacement.
    if (page->IsExecuting) PageManager::Instance->StopPage(*page);
  }
  if (const auto read = SaveSystem::ReplaceForAll(text); !read) {
    Log::Warning("[SaveLoadButtons] A file can't be opened: " + read.why);
    QueltToasts::ShowKey("flow.file.failed", ToastKind::Error);
  }
}

void SaveLoadButtons::OpenMenu() {
  const auto open = [] {
    QueltFilePicker::PickFiles(false, {".json"}, {[](const std::vector<PickedFile>& files) {
                                 FromFile(std::string(files[0].bytes.begin(), files[0].bytes.end())).Forget();
                               }});
  };
  using Item = QueltContextMenu::Item;
  // Without a mouse the menu opens in the middle of the screen.
  QueltContextMenu::Open(
      Mouse::Current() ? Mouse::Pointer() : Screen::Size() / 2,
      {Item::Keyed("flow.load.page", "article", {[] { Load().Forget(); }}),
       Item::Keyed("flow.load.all", "menu_book", {[] { LoadAllPagesLegacy().Forget(); }}),
       Item::Keyed("flow.file.save", "download", {&ToFile}), Item::Keyed("flow.file.open", "upload", {open})});
}
