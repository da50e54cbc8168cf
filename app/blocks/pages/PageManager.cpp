#include "app/blocks/pages/PageManager.h"

#include <algorithm>

#include "app/backend/session/QueltOrganizer.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/pages/ForeverWaitValidator.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/SceneMaker.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace {

constexpr float LongestPause = 30;  // seconds between two tries to fetch the pages

void TakeMessages(const UnifiedPageDocument& page) {
  for (const UnifiedMessage& message : page.Messages) {
    if (!MessagesManager::Instance().GetByName(message.Name)) {
      MessagesManager::Instance().AddMessage(message.Name, message.IsShared);
    }
  }
}

}  // namespace

void PageManager::OnCreate() {
  Instance = this;
  if (!PhotonCobblenewSync::Instance) node().AddChild("PhotonCobblenewSync").Add<PhotonCobblenewSync>();
  RoomClient& room = Multiplayer::Client();
  foundRunning_ = Multiplayer::InRoom() && room.room()->players.size() > 1;
  room.MasterChanged.Listen(this, &PageManager::OnMaster);
  room.RoomJoined.Listen(this, &PageManager::OnJoined);
  room.Disconnected.Listen(this, &PageManager::OnDropped);
}

void PageManager::OnStart() { Run(FetchPages()); }

void PageManager::OnDestroy() {
  PageExecutionRegistry::StopAll(false);
  ScriptAuthority::Away = false;
  VariablesManager::Forget();
  SceneVariablesManager::Forget();
  MessagesManager::Instance().Clear();
  ProjectRepository::Instance().Clear();
  PageSeqTracker::Instance().ResetAll();
  PageOpenRegistry::SetOpen("");
}

Routine PageManager::FetchPages() {
  while (!SceneMaker::Instance || !SceneMaker::Instance->IsSceneFullyLoaded) co_await NextFrame();
  if (QueltOrganizer::SceneId() < 1) co_return;
  std::string scene = std::to_string(QueltOrganizer::SceneId());
  ProjectRepository::Instance().SetSceneId(scene);
  for (float pause = 1;; pause = std::min(pause * 2, LongestPause)) {
    auto list = co_await IPageStore::Current().List(scene);
    if (list) {
      Apply(std::move(*list));
      co_return;
    }
    Log::Warning("[PageManager] The pages of scene " + scene + " couldn't be fetched: " + list.why);
    co_await RealSeconds(pause);
  }
}

void PageManager::Apply(std::vector<PageMetadata> list) {
  for (PageMetadata& listed : list) {
    if (listed.Document) Take(std::move(*listed.Document));
  }
  OnPagesListed();
  std::vector<Own<PageData>> all = pages_;
  for (const Own<PageData>& page : all) {
    if (page->AutoStart) ExecutePageWithoutBroadcast(*page, foundRunning_);
  }
  if (PhotonCobblenewSync::Instance) PhotonCobblenewSync::Instance->CatchUp();
}

void PageManager::Take(UnifiedPageDocument document) {
  ProjectRepository& repository = ProjectRepository::Instance();
  std::string id = document.PageId;
  if (id.empty()) return;
  TakeMessages(document);
  if (ReservedPageIds::IsReserved(id)) {
    SceneVariablesManager::Instance().Add(document.Variables);
  } else {
    PageData* page = GetPage(id);
    if (!page) page = &CreatePageWithoutBroadcast(document.PageName, id);
    page->GroupName = document.GroupName.value_or("");
    page->AutoStart = document.AutoStart.value_or(true);
    page->VariablesManager->Add(document.Variables);
  }
  PageSeqTracker::Instance().OverrideFromSnapshot(id, document.Seq);
  int64_t version = document.Version;
  repository.UpsertPage(std::move(document));
  repository.SetVersion(id, version);
}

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
  std::string free = name;
  auto taken = [&](const Own<PageData>& page) { return page != exclude && page->Name == free; };
  for (int number = 2; std::ranges::any_of(pages_, taken); ++number) free = name + " (" + std::to_string(number) + ")";
  return free;
}

PageData& PageManager::CreatePageWithoutBroadcast(std::string name, std::string id) {
  if (Text::IsBlank(name)) name = "Page " + std::to_string(pages_.size() + 1);
  auto page = Make<PageData>();
  page->Id = id.empty() ? Secure::Id() : std::move(id);
  page->Name = ResolveUniqueName(name);
  page->VariablesManager = Make<::VariablesManager>();
  page->Context = Make<ExecutableContext>();
  page->Context->PageVariables = page->VariablesManager;
  page->Context->pageId = page->Id;
  pages_.push_back(page);
  ProjectRepository::Instance().GetOrCreatePage(page->Id, page->Name);
  OnPageCreated(*page);
  return *page;
}

void PageManager::ExecutePage(PageData& page, bool validate) {
  auto document = ProjectRepository::Instance().TryGetPage(page.Id);
  if (validate && document && ForeverWaitValidator::Refuse(*document)) return;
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

void PageManager::StopAll() {
  if (PhotonCobblenewSync::Instance) PhotonCobblenewSync::Instance->BroadcastStop();
}

Routine PageManager::StartAll() {
  std::vector<Own<PageData>> all = pages_;
  for (size_t i = 0; i < all.size(); ++i) {
    if (i > 0 && i % 5 == 0) co_await NextFrame();
    ExecutePage(*all[i], true);
  }
}

void PageManager::ExecutePageWithoutBroadcast(PageData& page, bool joiningRun) {
  if (page.IsExecuting) return;
  auto document = ProjectRepository::Instance().TryGetPage(page.Id);
  if (!document) return;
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
  PageExecutionRegistry::Unregister(page.Id);
  page.Context->Stop(true);
  Run(ResetVariables(Own<PageData>(page)));
  if (PageExecutionRegistry::RunningIds().empty()) {
    ScriptEffects::Apply("freeze", "0", 0, 0);
    if (PhotonCobblenewSync::Instance && ScriptAuthority::RunsRoomScripts()) {
      PhotonCobblenewSync::Instance->ForgetKeptEffects();
    }
  }
  OnPageExecutionChanged(page);
}

Routine PageManager::ResetVariables(Own<PageData> page) {
  co_await Seconds(0.1f);
  if (page->IsExecuting || !ScriptAuthority::RunsRoomScripts()) co_return;
  VariableNews::Reset(*page->VariablesManager, page->Id);
}

void PageManager::SettleScripts() {
  for (const std::string& id : PageExecutionRegistry::RunningIds()) {
    Own<ExecutableContext> context(PageExecutionRegistry::GetContext(id));
    if (!context) continue;
    context->TakeOverStartScripts();
    context->YieldStartScripts();
  }
}

void PageManager::OnJoined() {
  ScriptAuthority::Away = false;
  SettleScripts();
}

void PageManager::OnDropped(Cause) {
  ScriptAuthority::Away = true;
  SettleScripts();
}
