#include "app/blocks/workspace/CommandsManager.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/pages/ForeverWaitValidator.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/EditorToolbar.h"
#include "app/blocks/workspace/EmptyPage.h"
#include "app/blocks/workspace/HoldBanner.h"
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
#include "app/room/MainSceneUI.h"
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
  screen_ = {};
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
  if (side > 0) {  // fingers cover it
    Image& strip = QueltUIFactory::Panel(edit, "Strip", ColorRole::Surface, 0);
    strip.box().SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetOffsetMin({0, 0}).SetOffsetMax({side, 0});
  }
  EditorToolbar::Build(edit, side);
  ZoomPanel::Build(workspace_->node());
  EmptyPage::Build(*workspace_);
  HoldBanner::Build(workspace_->node());
  PagesBar::Build(edit);
  workspace_->edited.Listen(this, &CommandsManager::HearEdit);
  ProjectRepository::Instance().OnPageUpserted.Listen(this, &CommandsManager::HearPage);
  QueltLoc::Changed().Listen(this, &CommandsManager::Rebuild);
  PageManager::Instance->OnPageExecutionChanged.Listen(this, &CommandsManager::HearRun);
  root.SetActive(true);
}

// All of it says something else in another language.
void CommandsManager::Rebuild() {
  if (!canvas_) return;
  Own<PageData> page = open_;
  bool shown = shown_;
  SetEditModeVisible(false);
  Fold();
  open_ = nullptr;
  DestroyNow(canvas_->node());
  PageManager::Instance->CurrentPage = page;
  SetEditModeVisible(shown);
}

// The room beside it is as wide as what else is shown.
void CommandsManager::MakeRoom(float right) {
  if (workspace_) workspace_->viewport().SetOffsetMax({-right, -T::ToolbarHeight});
}

void CommandsManager::SetEditModeVisible(bool visible) {
  if (visible == shown_ || !PageManager::Instance) return;
  if (visible && !canvas_) Build();
  shown_ = visible;
  canvas_->node().SetActive(visible);
  if (MainSceneUI::Instance) MainSceneUI::Instance->enableAllUI(!visible, true, true);
  if (visible) {
    QueltMoveLock::Hold(this, true);
    QueltPointerMode::Hold(this);
    if (!open_) Open(PageManager::Instance->CurrentPage ? *PageManager::Instance->CurrentPage : FirstPage());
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
  if (open_ == &page) return;
  Fold();
  open_ = Own<PageData>(&page);
  PageManager::Instance->CurrentPage = open_;
  VariablesManager::SetCurrent(page.VariablesManager.Get());
  PageOpenRegistry::SetOpen(page.Id);
  UndoRedoManager::Instance().Clear();
  if (auto document = ProjectRepository::Instance().GetOrCreatePage(page.Id, page.Name)) workspace_->Show(*document);
  kept_ = ProjectRepository::Instance().GetVersion(page.Id) > 0 ? Kept::Saved : Kept::Changed;
  workspace_->Fit();
  if (auto kept = static_cast<int>(workspace_->HeldBack()))
    QueltToasts::Warning(QueltLoc::Plural("flow.keptScripts", kept, {kept}));
  restated();
}

void CommandsManager::Fold() {
  const PageData* page = open_.Get();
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
  folding_ = true;
  repository.UpsertPage(std::move(document));
  folding_ = false;
}

// Somebody else's copy has taken the place of the open page.
void CommandsManager::HearPage(const std::string& id) {
  if (folding_ || !open_ || open_->Id != id) return;
  if (auto document = ProjectRepository::Instance().TryGetPage(id)) workspace_->Show(*document);
  kept_ = Kept::Saved;
  restated();
}

// ---- saving and running

void CommandsManager::HearEdit(const BlockEdit&) {
  ++edits_;
  kept_ = Kept::Changed;
  restated();
}

void CommandsManager::HearRun(PageData& page) {
  if (open_ == &page) restated();
}

Task<bool> CommandsManager::SaveAsync() {
  Fold();
  Own<PageData> page = open_;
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
  if (kept_ != Kept::Saving && open_) SaveAsync().Forget();
}

// Others fetch the page by its version: it is saved first, and runs here even where that fails.
Task<> CommandsManager::ExecuteAsync() {
  Own<PageData> page = open_;
  if (kept_ != Kept::Saved) co_await SaveAsync();
  if (Ended() || !PageManager::Instance || page->IsExecuting) co_return;
  PageManager::Instance->ExecutePage(*page, true);
}

void CommandsManager::Execute() {
  if (!open_ || open_->IsExecuting || kept_ == Kept::Saving) return;
  Fold();
  auto document = ProjectRepository::Instance().TryGetPage(open_->Id);
  if (document && ForeverWaitValidator::Refuse(*document)) return;
  ExecuteAsync().Forget();
}

std::optional<PageHold> CommandsManager::RunningHold() {
  if (!Instance || !Instance->open_ || !Instance->open_->IsExecuting) return std::nullopt;
  return PageHold{.text = QueltLoc::Get("flow.runs"),
                  .icon = "play_arrow",
                  .actionKey = "flow.stop",
                  .press = {Instance.Get(), &CommandsManager::Stop},
                  .veils = false};
}

void CommandsManager::Stop() {
  if (open_) PageManager::Instance->StopPage(*open_);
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

void CommandsManager::Paste(std::optional<Vector2> at) {
  if (!*clipboard) return;
  Rect seen = workspace_->Seen();
  float inset = 80 / workspace_->zoom();
  Vector2 place = at.value_or(Vector2{seen.x + inset, seen.top() - inset});
  workspace_->Do({{.kind = BlockEdit::Create, .spot = {.at = place}, .script = **clipboard}});
}

void CommandsManager::AddToMenu(BlockView* block, BlockMenu::Items& items) {
  using Item = QueltContextMenu::Item;
  CommandsManager* manager = Instance.Get();
  if (!manager) return;
  if (block) {
    items.insert(items.begin(), Item::Keyed("flow.menu.copy", "content_copy", {manager, &CommandsManager::Copy}));
    items.insert(items.begin() + 1, Item::Keyed("flow.menu.duplicate", "control_point_duplicate",
                                                {manager, [manager] {
                                                   const BlockView* chosen = manager->workspace_->selected();
                                                   if (!chosen) return;
                                                   manager->Copy();
                                                   Vector2 beside{40, -40};
                                                   manager->Paste(manager->workspace_->PlaceOf(*chosen) + beside);
                                                 }}));
  } else {
    items.push_back(
        Item::Keyed("flow.menu.paste", "content_paste", {manager, [manager] { manager->Paste(); }}).Off(!*clipboard));
  }
}
