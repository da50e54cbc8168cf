/*
 * Keeps the list of the open scene's pages and turns changes and runs into steps on this device
 * plus news for the room. Edits made here, such as RenamePage, ask the lock first, change the
 * page, then tell the room and mark the page for saving; Apply takes the same news from others
 * through the silent forms. Blocks live in ProjectRepository, live names, variables and run state
 * in PageData, and Take and Document carry a page between the two. A run goes from ExecutePage,
 * over a save if one is due, to Launch, which broadcasts it or starts the page here.
 */
#include "app/blocks/pages/PageManager.h"

#include <algorithm>

#include "app/backend/session/UserData.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/ForeverWaitValidator.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/PagesTogether.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/pages/RoomEffects.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

constexpr double LongestSave = 5;  // seconds that a start waits for it

// Adds only messages whose names are unknown here; a known one keeps its own shared flag, and none
// is removed.
void TakeMessages(const UnifiedPageDocument& page) {
  for (const UnifiedMessage& message : page.Messages) {
    if (!MessagesManager::Instance().GetByName(message.Name)) {
      MessagesManager::Instance().AddMessage(message.Name, message.IsShared);
    }
  }
}

void Tell(const char* operation, const PageData& page, std::string name = {}) {
  if (WorkspaceEditSync::Instance) {
    WorkspaceEditSync::Instance->BroadcastPageCrud({operation, page.Id, std::move(name)});
  }
}

void NoteEdit(const PageData& page) {
  if (AutoSaveManager::Instance) AutoSaveManager::Instance->MarkDirty(page.Id);
}

}  // namespace

void PageManager::OnCreate() {
  Instance = this;
  if (!PhotonCobblenewSync::Instance) node().AddChild("PhotonCobblenewSync").Add<PhotonCobblenewSync>();
  node().Need<AutoSaveManager>();
  node().Need<PageStateLoader>();
}

void PageManager::OnDestroy() {
  // Saved first, since Document reads from the variables, messages and repository that are emptied
  // below.
  if (AutoSaveManager::Instance) AutoSaveManager::Instance->SaveBeforeEnd();
  PageExecutionRegistry::StopAll(false);
  ScriptEffects::Apply("freeze", "0", 0, 0);
  ScriptAuthority::Away = false;
  VariablesManager::Forget();
  SceneVariablesManager::Forget();
  MessagesManager::Instance().Clear();
  ProjectRepository::Instance().Clear();
  PageSeqTracker::Instance().ResetAll();
  PageOpenRegistry::SetOpen("");
}

// ---- the list

PageData* PageManager::GetPage(std::string_view id) const {
  auto found = std::ranges::find(pages_, id, [](const Own<PageData>& page) -> const std::string& { return page->Id; });
  return found == pages_.end() ? nullptr : found->Get();
}

PageData* PageManager::GetPageByName(std::string_view name) const {
  for (const Own<PageData>& page : pages_) {
    if (Text::EqualIgnoringCase(page->Name, name)) return page.Get();
  }
  return nullptr;
}

std::string PageManager::ResolveUniqueName(const std::string& name, const PageData* exclude) const {
  // Tries the name itself, then counts up: with "Door" and "Door (2)" taken, "Door" becomes "Door
  // (3)". Case matters here, unlike in GetPageByName, and exclude lets a page keep its own name.
  std::string free = name;
  auto taken = [&](const Own<PageData>& page) { return page != exclude && page->Name == free; };
  for (int number = 2; std::ranges::any_of(pages_, taken); ++number) free = name + " (" + std::to_string(number) + ")";
  return free;
}

void PageManager::SwitchToPage(PageData& page) {
  if (CurrentPage == &page) return;
  OnPageLeaving();
  CurrentPage = Own<PageData>(&page);
  // Page, variables and open page id are all changed before OnPageSwitched, so its listeners see
  // them agree.
  VariablesManager::SetCurrent(page.VariablesManager.Get());
  PageOpenRegistry::SetOpen(page.Id);
  OnPageSwitched();
}

PageData& PageManager::CreatePageWithoutBroadcast(std::string name, std::string id) {
  if (Text::IsBlank(name)) name = "Page " + std::to_string(pages_.size() + 1);
  auto page = Make<PageData>();
  // A given id must be kept, since it is how devices mean the same page; a new one is drawn only
  // for a page that begins here.
  page->Id = id.empty() ? Secure::Id() : std::move(id);
  page->Name = ResolveUniqueName(name);
  page->VariablesManager = Make<::VariablesManager>();
  page->VariablesManager->pageId = page->Id;
  page->Context = Make<ExecutableContext>();
  page->Context->PageVariables = page->VariablesManager;
  page->Context->pageId = page->Id;
  pages_.push_back(page);
  ProjectRepository::Instance().GetOrCreatePage(page->Id, page->Name);
  // The first page becomes the current one before OnPageCreated is raised, so its listeners
  // already find a CurrentPage.
  if (!CurrentPage) SwitchToPage(*page);
  OnPageCreated(*page);
  DynamicDropdownRegistry::Changed(PagesList);
  return *page;
}

PageData& PageManager::CreatePage(std::string name) {
  PageData& page = CreatePageWithoutBroadcast(std::move(name));
  Tell("create", page, page.Name);
  NoteEdit(page);
  return page;
}

void PageManager::MakeFirstPage() {
  // The id comes from the scene, for instance "first-of-42" for scene 42, so devices that each
  // make this page mean the same one.
  if (pages_.empty()) CreatePageWithoutBroadcast("Page 1", "first-of-" + ProjectRepository::Instance().SceneId());
}

void PageManager::RenamePageWithoutBroadcast(PageData& page, const std::string& name) { Rename(page, name, false); }

void PageManager::Rename(PageData& page, const std::string& name, bool tells) {
  if (Text::IsBlank(name) || page.Name == name) return;
  // The unique name is worked out while the old one still stands. It may differ from the one asked
  // for, so everything below uses page.Name.
  const std::string before = std::exchange(page.Name, ResolveUniqueName(name, &page));
  ProjectRepository::Instance().RenamePage(page.Id, page.Name);
  OnPageRenamed(page);
  // PageStateLoader blanks the name of its makeshift page for a while; coming back from blank,
  // there is no old name for blocks to follow.
  if (before.empty()) return;
  // Blocks that start, stop or wait for it follow on every device. Each page is saved by whoever has it, or from here.
  if (CurrentPage) (*Wanted)(CurrentPage->Id);
  const PageLockManager* locks = PageLockManager::Instance.Get();
  for (const std::string& id : ProjectRepository::Instance().RenameChoice(PagesList, before, page.Name)) {
    // When nobody holds a page that uses the name, only the device where the rename began (tells)
    // saves it, so the room doesn't save it once per device; the others change just their copy.
    const bool saves = locks && (locks->Holds(id) || (tells && !locks->IsLockedByOther(id)));
    if (saves && AutoSaveManager::Instance) AutoSaveManager::Instance->MarkDirty(id);
  }
  DynamicDropdownRegistry::Rename(PagesList, before, page.Name);
}

void PageManager::RenamePage(PageData& page, const std::string& name) {
  if (PageLockManager::Refuses(page.Id)) return;
  std::string before = page.Name;
  Rename(page, name, true);
  // The name can come out unchanged: "Door (2)" asked to become a taken "Door" ends as "Door (2)"
  // again, and then there is nothing to tell. Otherwise the resolved name is sent, not the one
  // typed.
  if (page.Name == before) return;
  Tell("rename", page, page.Name);
  NoteEdit(page);
}

void PageManager::SetAutoStart(PageData& page, bool on) {
  if (page.AutoStart == on || PageLockManager::Refuses(page.Id)) return;
  page.AutoStart = on;
  ProjectRepository::Instance().SetAutoStart(page.Id, on);
  Tell("autostart", page, on ? "1" : "0");
  NoteEdit(page);
}

void PageManager::DeletePageWithoutBroadcast(PageData& page) {
  auto place = std::ranges::find(pages_, &page, &Own<PageData>::Get);
  if (place == pages_.end() || pages_.size() < 2) return;
  // Keeps the page alive after it leaves pages_, since the lines below and the listeners of
  // OnPageDeleted still use it.
  Own<PageData> gone(&page);
  // Moves the editor to the page before it, or to the second one if the first goes: of A, B and C,
  // deleting C shows B, and deleting A shows B as well. It has to happen before the erase, while
  // place is still valid.
  if (CurrentPage == &page) SwitchToPage(place == pages_.begin() ? *pages_[1] : **(place - 1));
  StopPageWithoutBroadcast(page);
  std::erase(pages_, gone);
  ProjectRepository::Instance().RemovePage(page.Id);
  if (AutoSaveManager::Instance) AutoSaveManager::Instance->ForgetPage(page.Id);
  if (PhotonCobblenewSync::Instance) PhotonCobblenewSync::Instance->Forget(page.Id);
  OnPageDeleted(page);
  DynamicDropdownRegistry::Changed(PagesList);
}

void PageManager::DeletePage(PageData& page) {
  if (pages_.size() < 2 || PageLockManager::Refuses(page.Id)) return;
  Own<PageData> gone(&page);
  DeletePageWithoutBroadcast(page);
  Tell("delete", page);
  if (AutoSaveManager::Instance) AutoSaveManager::Instance->DeletePage(page.Id).Forget();
}

void PageManager::Apply(const PageCrudPayload& edit, int32_t by) {
  PageData* page = GetPage(edit.PageId);
  if (edit.PageId.empty() || ReservedPageIds::IsReserved(edit.PageId)) return;
  // The sender's id is kept. page stays null here, so a create ends at the next line; for a page
  // already known, create changes nothing.
  if (!page && edit.Op == "create") CreatePageWithoutBroadcast(edit.Name, edit.PageId);
  if (!page) return;
  if (edit.Op == "rename") RenamePageWithoutBroadcast(*page, edit.Name);
  if (edit.Op == "delete") {
    if (page == CurrentPage.Get()) OnPageDeletedByOthers(*Document(page->Id), by);
    DeletePageWithoutBroadcast(*page);
  }
  // After a delete, page may point to nothing; only edit.Op is read before the return.
  if (edit.Op != "autostart") return;
  page->AutoStart = edit.Name == "1";
  ProjectRepository::Instance().SetAutoStart(page->Id, page->AutoStart);
}

// ---- documents

void PageManager::Take(UnifiedPageDocument document) {
  ProjectRepository& repository = ProjectRepository::Instance();
  // Copied because document is moved into the repository below; the version is read before the
  // move for the same reason.
  std::string id = document.PageId;
  if (id.empty()) return;
  TakeMessages(document);
  // A reserved id has no PageData; its variables belong to the scene's table.
  if (ReservedPageIds::IsReserved(id)) {
    SceneVariablesManager::Instance().Become(document.Variables);
  } else {
    PageData* page = GetPage(id);
    if (page)
      RenamePageWithoutBroadcast(*page, document.PageName);
    else
      page = &CreatePageWithoutBroadcast(document.PageName, id);
    const std::string before = std::exchange(page->GroupName, document.GroupName.value_or(""));
    page->AutoStart = document.AutoStart.value_or(true);
    page->VariablesManager->Become(document.Variables);
    if (page->GroupName != before) OnPageRenamed(*page);  // lists put it there
  }
  PageSeqTracker::Instance().OverrideFromSnapshot(id, document.Seq);
  int64_t version = document.Version;
  repository.UpsertPage(std::move(document));
  repository.SetVersion(id, version);
}

std::optional<UnifiedPageDocument> PageManager::Document(const std::string& pageId) {
  (*Wanted)(pageId);
  PageData* page = GetPage(pageId);
  bool ofScene = ReservedPageIds::IsReserved(pageId);
  if (!page && !ofScene) return std::nullopt;
  UnifiedPageDocument document;
  // The stored copy supplies the blocks and whatever isn't set below; name, group, messages and
  // variables are then overwritten with what is live here.
  if (auto stored = ProjectRepository::Instance().TryGetPage(pageId)) document = *stored;
  document.SceneId = ProjectRepository::Instance().SceneId();
  document.PageId = pageId;
  document.PageName = page ? page->Name : pageId;
  if (page) {
    document.GroupName = page->GroupName;
    document.AutoStart = page->AutoStart;
    // A page carries the full message list, not only the messages it uses, so a device that takes
    // just this page learns the names it lacks.
    document.Messages.clear();
    for (const Own<BlockMessage>& message : MessagesManager::Instance().GetMessages()) {
      document.Messages.push_back({message->Value, message->IsShared});
    }
  }
  const VariableTable& variables =
      page ? static_cast<VariableTable&>(*page->VariablesManager) : SceneVariablesManager::Instance();
  document.Variables = variables.Stored();
  document.User = UserData::Instance ? UserData::Instance->id : "";
  document.UpdatedAt = UnifiedPageDocument::Now();
  document.Version = ProjectRepository::Instance().GetVersion(pageId);
  document.Seq = PageSeqTracker::Instance().PeekOutbound(pageId);
  return document;
}

// ---- running

void PageManager::ExecutePage(PageData& page, bool validate) {
  (*Wanted)(page.Id);
  auto document = ProjectRepository::Instance().TryGetPage(page.Id);
  const auto loops = document ? ForeverWaitValidator::Validate(*document) : std::vector<const UnifiedBlock*>();
  if (!loops.empty()) {
    const std::string count = std::to_string(loops.size());
    if (validate) {
      Log::Warning("[PageManager] ExecutePage blocked — " + count + " forever-without-wait violation(s) on page '" +
                   page.Id + "'.");
      return ForeverWaitValidator::Tell(loops);
    }
    Log::Warning("[PageManager] Page '" + page.Id + "' started by the room or a script with " + count +
                 " forever loop(s) without a wait; they run once a frame.");
  }
  AutoSaveManager* saves = AutoSaveManager::Instance.Get();
  // With nothing to save, or offline, a wait would bring others nothing, so the page is launched
  // at once.
  if (saves && ScriptAuthority::Online() && (saves->IsDirty(page.Id) || saves->IsSaving(page.Id)))
    Run(SaveAndStart(Own<PageData>(&page)));
  else
    Launch(page);
}

// Takes an owning handle by value, because the coroutine outlives the call and a page deleted
// during the wait must stay valid until the check at the end.
Routine PageManager::SaveAndStart(Own<PageData> page) {
  AutoSaveManager& saves = *AutoSaveManager::Instance;
  saves.FlushPage(page->Id);
  double until = Clock::RealTime() + LongestSave;
  while (saves.IsSaving(page->Id) && Clock::RealTime() < until) co_await NextFrame();
  if (saves.IsDirty(page->Id) || saves.IsSaving(page->Id)) {
    Log::Warning("[PageManager] Page '" + page->Name + "' starts before it is saved: others may run an older one.");
  }
  if (GetPage(page->Id)) Launch(*page);  // it may have been deleted meanwhile
}

void PageManager::Launch(PageData& page) {
  if (PhotonCobblenewSync::Instance)
    PhotonCobblenewSync::Instance->BroadcastPlay(page.Id, ProjectRepository::Instance().GetVersion(page.Id));
  else
    ExecutePageWithoutBroadcast(page);
}

void PageManager::StopPage(PageData& page) {
  if (PhotonCobblenewSync::Instance)
    PhotonCobblenewSync::Instance->BroadcastStopPage(page.Id);
  else
    StopPageWithoutBroadcast(page);
}

void PageManager::ExecuteCurrentPage() {
  if (CurrentPage) ExecutePage(*CurrentPage, true);
}

void PageManager::StopCurrentPage() {
  if (CurrentPage) StopPage(*CurrentPage);
}

void PageManager::StopAll() {
  if (PhotonCobblenewSync::Instance) PhotonCobblenewSync::Instance->BroadcastStop();
}

Routine PageManager::StartAll() { co_await PagesTogether::Start(pages_, true); }

void PageManager::ExecutePageWithoutBroadcast(PageData& page, bool joiningRun) {
  if (page.IsExecuting) return;
  auto document = ProjectRepository::Instance().TryGetPage(page.Id);
  if (!document) return;
  // Set before Execute, so that a start of the same page from within its own first steps returns
  // at the first check. Registering comes before Execute too, so the page is already known as
  // running by then.
  page.IsExecuting = true;
  page.VariablesManager->Add(document->Variables);
  page.Context->JoiningRun = joiningRun;
  page.Context->Load(std::move(document));
  PageExecutionRegistry::Register(page.Id, page.Context);
  page.Context->Execute();
  OnPageExecutionChanged(page);
}

void PageManager::StopPageWithoutBroadcast(PageData& page) {
  if (!page.IsExecuting) return;
  page.IsExecuting = false;
  // Must leave the registry before RunningIds is asked below, or the last page to stop would still
  // count as running and the freeze would stay.
  PageExecutionRegistry::Unregister(page.Id);
  page.Context->Stop(true);
  Run(ResetVariables(Own<PageData>(&page)));
  if (PageExecutionRegistry::RunningIds().empty()) {
    ScriptEffects::Apply("freeze", "0", 0, 0);
    if (RoomEffects::Instance && ScriptAuthority::RunsRoomScripts()) RoomEffects::Instance->ForgetKeptEffects();
  }
  OnPageExecutionChanged(page);
}

Routine PageManager::ResetVariables(Own<PageData> page) {
  co_await Seconds(0.1f);
  // A page started again within the 0.1 seconds keeps its variables, and only the device that runs
  // the room's scripts resets them.
  if (page->IsExecuting || !ScriptAuthority::RunsRoomScripts()) co_return;
  VariableNews::Reset(*page->VariablesManager, page->Id);
}
