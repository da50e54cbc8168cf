#include "app/blocks/workspace/CommandsManager.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/pages/ForeverWaitValidator.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/EditorToolbar.h"
#include "app/blocks/workspace/PagesBar.h"
#include "app/blocks/workspace/ZoomPanel.h"
#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/people/moving/QueltPointerMode.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;
using T = CobbleTheme;

namespace {

constexpr int AboveTheBars = 2600;  // and below dialogs
PerRun<std::optional<UnifiedBlock>> clipboard;

void ForgetGuids(UnifiedBlock& block) {
  block.Guid.clear();
  for (auto& [socket, value] : *block.Arguments) {
    if (value.block()) ForgetGuids(*value.block());
  }
  for (UnifiedBranch& branch : block.Body) std::ranges::for_each(branch.Statements, &ForgetGuids);
}

bool OpenPageRuns() {
  return PageManager::Instance && PageManager::Instance->CurrentPage && PageManager::Instance->CurrentPage->IsExecuting;
}

}  // namespace

// ---- the window

void CommandsManager::Toggle() {
  if (Instance) Instance->SetEditModeVisible(!EditorShown());
}

void CommandsManager::OnCreate() {
  Instance = this;
  if (ScenePermissionService::Instance().CanEditScene()) CobbleShapes::Masks();  // while the room is still covered
}

// One unit is a pixel at 1920 × 1080, and grows with the window.
void CommandsManager::Scale() {
  if (screen_ == Screen::Size()) return;
  screen_ = Screen::Size();
  float factor =
      DeviceManager::IsMobile() ? screen_.y / 675 : std::max(std::min(screen_.x / 1920, screen_.y / 1080), 0.8f);
  canvas_->SetScaler({.scaling = Canvas::Scaling::Pixels, .factor = factor});
  canvas_->Fit();
}

void CommandsManager::Build() {
  Node& root = node().AddHiddenChild("CobbleCanvas");
  canvas_ = root.Add<Canvas>([](Canvas& canvas) { canvas.SetOrder(AboveTheBars); });
  root.Add<PointerTester>();
  Scale();
  Node& edit = root.AddChild("EditUI");
  edit.Add<Box>().Fill();
  Box& over = root.AddChild("DragLayer").Add<Box>().Fill();
  workspace_ = Workspace::Build(edit, over);
  palette_ = BlockPalette::Build(edit);
  float side = DeviceManager::IsMobile() ? 37.5f : 0, palette = T::PaletteWidth + side;
  workspace_->viewport().Fill(palette, 0, 0, T::ToolbarHeight);
  palette_->node()
      .Need<Box>()
      .SetAnchors({0, 0}, {0, 1})
      .SetPivot({0, 0.5f})
      .SetOffsetMin({side, 0})
      .SetOffsetMax({palette, -T::ToolbarHeight});
  EditorToolbar::Build(edit, side);
  ZoomPanel::Build(workspace_->node());
  PagesBar::Build(edit);
  workspace_->edited.Listen(this, &CommandsManager::HearEdit);
  PageManager::Instance->OnPageExecutionChanged.Listen(this, &CommandsManager::HearRun);
  root.SetActive(true);
}

void CommandsManager::SetEditModeVisible(bool visible) {
  if (visible == shown_ || !PageManager::Instance) return;
  if (visible && !canvas_) Build();
  shown_ = visible;
  canvas_->node().SetActive(visible);
  if (visible) {
    QueltMoveLock::Hold(this, true);
    QueltPointerMode::Hold(this);
    if (!PageManager::Instance->CurrentPage) Open(FirstPage());
    Layout::Update();
    workspace_->Fit();
  } else {
    FieldTyping::End();
    Fold();
    QueltMoveLock::Drop(this);
    QueltPointerMode::Drop(this);
  }
  restated();
}

void CommandsManager::OnDisable() {
  if (shown_) SetEditModeVisible(false);
}

void CommandsManager::OnDestroy() {
  QueltMoveLock::Drop(this);
  QueltPointerMode::Drop(this);
}

// ---- pages

PageData& CommandsManager::FirstPage() {
  PageManager& pages = *PageManager::Instance;
  if (!pages.Pages().empty()) return *pages.Pages().front();
  // Everybody's first page of a scene is the same one.
  return pages.CreatePageWithoutBroadcast(QueltLoc::Get("flow.firstPage"),
                                          "page-" + ProjectRepository::Instance().SceneId());
}

void CommandsManager::Open(PageData& page) {
  PageManager& pages = *PageManager::Instance;
  if (pages.CurrentPage == &page) return;
  Fold();
  pages.CurrentPage = Own<PageData>(&page);
  VariablesManager::SetCurrent(page.VariablesManager.Get());
  PageOpenRegistry::SetOpen(page.Id);
  UndoRedoManager::Instance().Clear();
  if (auto document = ProjectRepository::Instance().GetOrCreatePage(page.Id, page.Name)) workspace_->Show(*document);
  kept_ = ProjectRepository::Instance().GetVersion(page.Id) > 0 ? Kept::Saved : Kept::Changed;
  workspace_->Fit();
  restated();
}

void CommandsManager::Fold() {
  const PageData* page = PageManager::Instance ? PageManager::Instance->CurrentPage.Get() : nullptr;
  if (!page || !workspace_) return;
  FieldTyping::End();
  ProjectRepository& repository = ProjectRepository::Instance();
  auto known = repository.TryGetPage(page->Id);
  if (!known) return;
  UnifiedPageDocument document = *known;
  document.PageName = page->Name;
  document.GroupName = page->GroupName;
  document.AutoStart = page->AutoStart;
  document.Variables = page->VariablesManager->Stored();
  document.Messages.clear();
  for (const Own<BlockMessage>& message : MessagesManager::Instance().GetMessages())
    document.Messages.push_back({message->Value, message->IsShared});
  workspace_->Write(document);
  repository.UpsertPage(std::move(document));
}

// ---- saving and running

void CommandsManager::HearEdit(const BlockEdit&) {
  ++edits_;
  kept_ = Kept::Changed;
  restated();
}

void CommandsManager::HearRun(PageData& page) {
  if (PageManager::Instance->CurrentPage == &page) restated();
}

Task<bool> CommandsManager::SaveAsync() {
  Fold();
  Own<PageData> page = PageManager::Instance->CurrentPage;
  ProjectRepository& repository = ProjectRepository::Instance();
  uint32_t edits = edits_;
  kept_ = Kept::Saving;
  restated();
  UnifiedPageDocument document = *repository.TryGetPage(page->Id);
  document.Version = repository.GetVersion(page->Id);
  document.UpdatedAt = UnifiedPageDocument::Now();
  auto saved = co_await IPageStore::Current().Save(repository.SceneId(), std::move(document));
  if (Ended()) co_return false;
  if (saved) repository.SetVersion(page->Id, saved->Version);
  kept_ = !saved ? Kept::Failed : edits == edits_ ? Kept::Saved : Kept::Changed;
  if (!saved) {
    Log::Warning("[CommandsManager] Page '" + page->Name + "' couldn't be saved: " + saved.why);
    QueltToasts::ShowKey("flow.saveFailed", ToastKind::Error);
  }
  restated();
  co_return bool(saved);
}

void CommandsManager::Save() {
  if (kept_ != Kept::Saving && PageManager::Instance->CurrentPage) SaveAsync().Forget();
}

// Others fetch the page by its version: it is saved first, and runs here even where that fails.
Task<> CommandsManager::ExecuteAsync() {
  Own<PageData> page = PageManager::Instance->CurrentPage;
  if (kept_ != Kept::Saved) co_await SaveAsync();
  if (Ended() || !PageManager::Instance || page->IsExecuting) co_return;
  PageManager::Instance->ExecutePage(*page, true);
}

void CommandsManager::Execute() {
  if (!PageManager::Instance->CurrentPage || OpenPageRuns() || kept_ == Kept::Saving) return;
  Fold();
  auto document = ProjectRepository::Instance().TryGetPage(PageManager::Instance->CurrentPage->Id);
  if (document && ForeverWaitValidator::Refuse(*document)) return;
  ExecuteAsync().Forget();
}

void CommandsManager::Stop() {
  if (PageManager::Instance->CurrentPage) PageManager::Instance->StopPage(*PageManager::Instance->CurrentPage);
}

// ---- keys

void CommandsManager::OnFrame() {
  if (!shown_) return;
  Scale();
  if (!Quelt::Editing::EditTypingFocus::Active() && !FieldTyping::Active()) Keys();
}

void CommandsManager::Keys() {
  if (Keyboard::Control() || Keyboard::Meta()) {
    UndoRedoManager& history = UndoRedoManager::Instance();
    if (Keyboard::Struck(Key::Z)) return Keyboard::Shift() ? history.Redo() : history.Undo();
    if (Keyboard::Struck(Key::Y)) return history.Redo();
    if (Keyboard::WentDown(Key::S)) return Save();
    if (Keyboard::WentDown(Key::C)) return Copy();
    if (Keyboard::WentDown(Key::V)) return Paste();
    if (Keyboard::WentDown(Key::X)) {
      Copy();
      if (BlockView* block = workspace_->selected()) workspace_->Delete(*block);
    }
    return;
  }
  if (Keyboard::WentDown(Key::Escape)) return workspace_->Select(nullptr);
  BlockView* block = workspace_->selected();
  if (block && (Keyboard::WentDown(Key::Delete) || Keyboard::WentDown(Key::Backspace))) workspace_->Delete(*block);
}

void CommandsManager::Copy() {
  const BlockView* block = workspace_->selected();
  if (!block) return;
  *clipboard = workspace_->WriteFrom(*block);
  ForgetGuids(**clipboard);
}

void CommandsManager::Paste() {
  if (!*clipboard) return;
  Rect seen = workspace_->Seen();
  workspace_->Do({{.kind = BlockEdit::Create,
                   .spot = {.at = {seen.x + 80 / workspace_->zoom(), seen.top() - 80 / workspace_->zoom()}},
                   .script = **clipboard}});
}
