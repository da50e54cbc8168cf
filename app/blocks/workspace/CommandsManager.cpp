/*
 * Shows and hides the block editor over the room, and keeps its open page in step with the stored
 * document, the other people and the page lock. Opening a page shows its stored document in the
 * workspace; each edit marks the page as edited and is broadcast at once, while Fold writes the
 * workspace back into the repository. So Fold has to run before the open page is replaced and
 * before its document is read. Changes by others come in whole, through HearPage, or as batches,
 * through HearOthers. OnFrame drives the scale, the state of saving, the lights of running scripts
 * and the keys.
 */
#include "app/blocks/workspace/CommandsManager.h"

#include <set>

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/TPSaver.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageLockRequestRouter.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/PageVariables.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/EditPayloads.h"
#include "app/blocks/workspace/EditorToolbar.h"
#include "app/blocks/workspace/EmptyPage.h"
#include "app/blocks/workspace/HoldBanner.h"
#include "app/blocks/workspace/MissedNotes.h"
#include "app/blocks/workspace/PagesBar.h"
#include "app/blocks/workspace/SaveLoadButtons.h"
#include "app/blocks/workspace/ScenePane.h"
#include "app/blocks/workspace/ScriptLights.h"
#include "app/blocks/workspace/ZoomPanel.h"
#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/blocks/world/PutBack.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltWorkLetters.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFairSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/editing/together/DeletionWatch.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/room/MainSceneUI.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;

namespace {

constexpr int AboveTheBars = 2600;  // and below dialogs
struct Copied {
  std::vector<UnifiedBlock> scripts;                   // with their places
  std::vector<UnifiedVariable> variables, shared;      // of their page and of their scene, as far as they use them
  std::vector<std::pair<std::string, bool>> messages;  // by name, and whether they are shared
};
PerRun<Copied> clipboard;
PerRun<std::set<std::string>> noticed;  // pages of which it was said that some of their scripts can't be shown

// Blocks name them in a list, and texts in braces.
Copied WithNames(UnifiedBlock script) {
  // The script is searched as written text, so a name counts wherever it stands in quotes or
  // braces. An accidental hit merely takes one variable more along.
  const std::string text = Record::Write(script);
  const auto has = [&](const std::string& label) {
    return text.find('"' + label + '"') != std::string::npos || text.find('{' + label + '}') != std::string::npos;
  };
  const VariablesManager& page = VariablesManager::Instance();
  Copied copied{.variables = page.Stored(), .shared = SceneVariablesManager::Instance().Stored()};
  std::erase_if(copied.variables, [&](const UnifiedVariable& one) { return !has(one.Key); });
  // A bare name means the scene's variable only if the page has none of that name. If both have
  // "score", a script that says "score" takes the page's along, and only the label with the prefix
  // takes the scene's.
  std::erase_if(copied.shared, [&](const UnifiedVariable& one) {
    const bool byName = !page.GetVariableByKey(one.Key) && has(one.Key);
    return !byName && !has(std::string(VariableLabel::ScenePrefix) + one.Key);
  });
  for (const Own<BlockMessage>& one : MessagesManager::Instance().GetMessages()) {
    if (text.find('"' + one->Value + '"') != std::string::npos) copied.messages.emplace_back(one->Value, one->IsShared);
  }
  copied.scripts.push_back(std::move(script));
  return copied;
}

// Whoever has written a script and goes to try it would wonder why nothing happens.
void OfferToRun(const Own<PageData>& page) {
  // A page that runs already, that has AutoStart off or that has no scripts gets no offer.
  if (!page || page->IsExecuting || !page->AutoStart) return;
  const auto document = ProjectRepository::Instance().TryGetPage(page->Id);
  if (!document || document->Roots.empty()) return;
  // The action holds the page itself, so it still runs this one if another has been opened before
  // it is pressed.
  QueltToasts::ShowAction(QueltLoc::Get("flow.page.stands", {page->Name}), "play_arrow", QueltLoc::Get("flow.run"),
                          Action<>([page] { PutBack::Run(*page); }));
}

}  // namespace

// ---- the window

bool CommandsManager::Covers() { return EditorShown() && Instance->canvas_ && Instance->canvas_->node().active(); }

void CommandsManager::Toggle() {
  if (Instance) Instance->SetEditModeVisible(!EditorShown());
}

bool CommandsManager::MayOpen() {
  return ScenePermissionService::Instance().CanEditScenarios() && !DeviceManager::IsHeadset();
}

void CommandsManager::OnCreate() {
  Instance = this;
  if (MayOpen()) CobbleShapes::Masks();  // while the room is still covered
}

void CommandsManager::OnStart() {
  // Without a PageManager nothing is listened to, and SetEditModeVisible refuses to open as well.
  // The other managers used below are taken to exist once it does.
  if (!PageManager::Instance) return;
  QueltLoc::Changed().Listen(this, &CommandsManager::Rebuild);
  ProjectRepository::Instance().OnPageUpserted.Listen(this, &CommandsManager::HearPage);
  PageManager::Wanted->Listen(this, &CommandsManager::HearWanted);
  PageManager& pages = *PageManager::Instance;
  pages.OnPageLeaving.Listen(this, &CommandsManager::Leave);
  pages.OnPageSwitched.Listen(this, &CommandsManager::Open);
  pages.OnPageExecutionChanged.Listen(this, &CommandsManager::HearPageState);
  pages.OnPageDeletedByOthers.Listen(this, &CommandsManager::HearDeleted);
  pages.OnPageRenamed.Listen(this, &CommandsManager::HearPageState);
  AutoSaveManager::Instance->OnPageSaveFailed.Listen(this, &CommandsManager::HearFailure);
  // A save that succeeds takes back the mark of an earlier failure, but only for the same page.
  AutoSaveManager::Instance->OnPageSaved.Listen(this, [this](const std::string& id, int64_t) {
    if (failed_ == id) failed_.clear();
  });
  WorkspaceEditSync::Instance->arrived.Listen(this, &CommandsManager::HearOthers);
  PageLockManager::Instance->Lost.Listen(this, &CommandsManager::HearLoss);
}

// One unit is a pixel at 1920 × 1080, and grows with the window. In smaller windows, words are as large as in the
// studios, as long as the picture of the room fits beside the blocks. On phones, all of them can be read.
float CommandsManager::Unit() {
  constexpr float PhoneHeight = 565, TabletHeight = 675, WithRoom = 1600;
  const Vector2 screen = Screen::Size();
  // The tighter side decides. A phone of 2400 × 1130 gets min(1130 / 565, 2400 / 1200) = 2; a
  // tablet of 2048 × 1350 gets min(2, 1.71) = 1.71.
  if (DeviceManager::IsMobile())
    return std::min(screen.y / (QueltPhoneSize::IsPhone() ? PhoneHeight : TabletHeight), screen.x / 1200);
  const float readable = std::min(QueltFairSize::Unit(screen), screen.x / WithRoom);
  // At 1280 × 720 the plain ratio is 0.67 and readable is at most 1280 / 1600 = 0.8, so the floor
  // of 0.8 holds. At 1600 × 900 it is at least 0.83, and at most 1 if the letters need it.
  return std::max({std::min(screen.x / 1920, screen.y / 1080), 0.8f, readable});
}

// Runs every frame, and does nothing until the window or the height of the toolbar has changed.
// Build relies on it to set bar_ as well.
void CommandsManager::Scale() {
  const float bar = EditorToolbar::Height();  // grows with the letters that people want
  if (screen_ == Screen::Size() && bar_ == bar) return;
  screen_ = Screen::Size();
  bar_ = bar;
  canvas_->SetScaler({.scaling = Canvas::Scaling::Pixels, .factor = Unit()});
  canvas_->Fit();
  // On the first build the toolbar doesn't exist yet, and Build places everything itself.
  if (toolbar_) Arrange();
}

void CommandsManager::FitPalette() {
  Box &palette = palette_->node().Need<Box>(), &board = workspace_->board().viewport();
  // The palette is given the width of the window in units, not pixels: 1280 pixels at a unit of
  // 0.8 are 1600.
  palette_->Fit(screen_.x / Unit());
  // The board begins where the palette ends. With a left offset of 37.5 and a width of 300, both
  // edges lie at 337.5, so neither covers the other.
  const float right = palette.offsetMin().x + palette_->Width();
  palette.SetOffsetMax({right, -bar_});
  board.SetOffsetMin({right, board.offsetMin().y});
}

// What was all in sight stays so, unless somebody has moved it.
void CommandsManager::FollowPalette() {
  FitPalette();
  if (!workspace_->board().IsFitted()) return;
  // The new edge must be laid out first, or Fit would measure the board as it was.
  Layout::Update();
  workspace_->board().Fit(ZoomBoard::Readable);
}

// All that lies below the bar.
void CommandsManager::Arrange() {
  toolbar_->Fit();
  FitPalette();
  ScenePane::Instance->node().Need<Box>().SetAnchoredPosition({0, -bar_});
  // The pages bar arranges itself while it is shown; otherwise the board gets the whole width up
  // to the right edge.
  if (PagesBar::Instance->node().shown())
    PagesBar::Instance->Arrange();
  else
    MakeRoom(0);
}

void CommandsManager::Build() {
  // Stays hidden until all parts are built and listened to, at the end of this method.
  Node& root = node().AddHiddenChild("CobbleCanvas");
  canvas_ = root.Add<Canvas>([](Canvas& canvas) { canvas.SetOrder(AboveTheBars); });
  Quiet::Spare(*canvas_);  // it is the page that dialogs lie over
  BehindWindows::AddPage(root);
  root.Add<PointerTester>();
  root.Add<QueltHoldsFocus>();
  root.Add<QueltWorkLetters>();
  // An empty size gets Scale past its early return even if the window is the same as at the last
  // build. The offsets below need the bar_ that it sets.
  screen_ = {};
  Scale();
  Node& edit = root.AddChild("EditUI");
  edit.Add<Box>().Fill();
  Box& over = root.AddChild("DragLayer").Add<Box>().Fill();
  workspace_ = Workspace::Build(edit, over);
  palette_ = BlockPalette::Build(edit);
  const float side = QueltPhoneSize::IsPhone() ? 37.5f : 0;
  workspace_->board().viewport().Fill(0, 0, 0, bar_);
  palette_->node()
      .Need<Box>()
      .SetAnchors({0, 0}, {0, 1})
      .SetPivot({0, 0.5f})
      .SetOffsetMin({side, 0})
      .SetOffsetMax({side, -bar_});
  FitPalette();
  palette_->widthChanged.Listen(this, &CommandsManager::FollowPalette);
  if (side > 0) {  // fingers cover it
    Image& strip = QueltUIFactory::Panel(edit, "Strip", ColorRole::Surface, 0);
    strip.box().SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetOffsetMin({0, 0}).SetOffsetMax({side, 0});
  }
  toolbar_ = EditorToolbar::Build(edit, side);
  ZoomPanel::Build(*workspace_);
  EmptyPage::Build(*workspace_);
  (*Built)(*workspace_);
  HoldBanner::Build(workspace_->node());
  ScenePane::Build(edit);
  // The pages bar starts out shown only where the scene pane gets any width in this canvas.
  PagesBar::Build(edit).node().SetActive(ScenePane::SizeIn(edit.Need<Box>()).x > 0);
  workspace_->edited.Listen(this, &CommandsManager::HearEdit);
  workspace_->shown.Listen(this, &CommandsManager::NoticeHeldBack);
  root.SetActive(true);
}

// All of it says something else in another language.
void CommandsManager::Rebuild() {
  if (!canvas_) return;
  bool shown = shown_;
  // Fold needs open_, so the edits are written back before it is cleared.
  Leave();
  open_ = nullptr;  // nobody has closed it: it keeps its page, and doesn't offer to run it
  SetEditModeVisible(false);
  // Destroyed at once, because SetEditModeVisible builds a new canvas only when canvas_ is empty.
  // If the editor was hidden, that waits until it is shown again.
  DestroyNow(canvas_->node());
  SetEditModeVisible(shown);
}

// The room beside it is as wide as what else is shown.
void CommandsManager::MakeRoom(float right) {
  // Offsets count inwards from the top right corner, hence the minus signs: 300 units of room
  // under a bar of 60 give (-300, -60).
  if (workspace_) workspace_->board().viewport().SetOffsetMax({-right, -bar_});
}

void CommandsManager::SetEditModeVisible(bool visible) {
  // Asking for the state that it already has does nothing, so closing twice neither releases the
  // lock twice nor repeats the offer to run.
  if (visible == shown_ || !PageManager::Instance) return;
  PageManager& pages = *PageManager::Instance;
  if (visible && !canvas_) Build();
  // Set before anything is told about it, since EditorShown, Covers and Hold all read it.
  shown_ = visible;
  canvas_->node().SetActive(visible);
  if (MainSceneUI::Instance) MainSceneUI::Instance->enableAllUI(!visible, true, true);
  if (visible) {
    QueltMoveLock::Hold(this, true);
    QueltPointerMode::Hold(this);
    if (TPSaver::SceneId() < 1) pages.MakeFirstPage();  // else the scene's pages are being fetched
    Open();
    // Open returns early if the page is the one that was shown before, so fitting can't be left to
    // it. The layout comes first, since a canvas that has only just become active has no current
    // sizes to fit to.
    Layout::Update();
    workspace_->board().Fit(ZoomBoard::Readable);
  } else {
    // Writes the edits back while the page is still locked; only then may others take it. open_
    // stays set, so showing the same page again keeps the workspace as it is.
    Leave();
    if (open_) PageLockManager::Instance->ReleaseLock(open_->Id);
    QueltMoveLock::Drop(this);
    QueltPointerMode::Drop(this);
    if (ActiveAndEnabled()) OfferToRun(open_);  // not to people who have left the room
  }
  restated();
}

// Only the canvas goes away. shown_, the open page and its lock stay, so EditorShown remains true
// while Covers turns false, and OnFrame rests until the canvas is back.
void CommandsManager::StandAside(bool aside) {
  if (!shown_ || !canvas_) return;
  canvas_->node().SetActive(!aside);
  if (aside)
    QueltMoveLock::Drop(this);
  else
    QueltMoveLock::Hold(this, true);
  if (MainSceneUI::Instance && aside) MainSceneUI::Instance->enableRotation();
  if (MainSceneUI::Instance && !aside) MainSceneUI::Instance->enableAllUI(false, true, true);
}

void CommandsManager::OnDisable() {
  if (shown_) SetEditModeVisible(false);
}

void CommandsManager::OnDestroy() {
  // SetEditModeVisible returns early if PageManager has gone first, so what is held in the name of
  // this component is dropped here in any case.
  QueltMoveLock::Drop(this);
  QueltPointerMode::Drop(this);
}

// ---- pages

void CommandsManager::Open() {
  const Own<PageData>& page = PageManager::Instance->CurrentPage;
  if (!workspace_ || !page || open_ == page) return;
  // Writes the page that is being left, so it has to come before open_ changes.
  Fold();
  // The handlers of the workspace's events read open_, so it is set before the new document is
  // shown.
  open_ = page;
  edited_ = false;
  // These blocks belong to the page before; GiveUp would look for them in vain on this one.
  mine_.clear();
  if (auto document = ProjectRepository::Instance().GetOrCreatePage(page->Id, page->Name)) workspace_->Show(*document);
  workspace_->board().Fit(ZoomBoard::Readable);
  restated();
}

void CommandsManager::Leave() {
  // Typing ends first, so that a value still in its field can become an edit before Fold writes
  // the page.
  FieldTyping::End();
  Fold();
}

void CommandsManager::NoticeHeldBack() {
  const auto kept = static_cast<int>(workspace_->HeldBack());
  if (!kept || !open_) return;
  Log::Warning("[UnifiedDeserializer] Page '" + open_->Id + "': " + std::to_string(kept) +
               " script(s) use blocks this app version cannot show; kept unchanged.");
  // The log gets a line each time, but people are told once per page and run: insert reports false
  // for a page that is already in the set.
  if (noticed->insert(open_->Id).second) QueltToasts::Warning(QueltLoc::Plural("flow.keptScripts", kept, {kept}));
}

void CommandsManager::Fold() {
  // edited_ is cleared only if there is a page and a workspace, as the exchange comes last. An
  // unedited page isn't written, so it can't replace a newer copy.
  if (!open_ || !workspace_ || !std::exchange(edited_, false)) return;
  ProjectRepository& repository = ProjectRepository::Instance();
  auto known = repository.TryGetPage(open_->Id);
  if (!known) return;
  // Starts from the stored document, so that whatever Write leaves alone is kept.
  UnifiedPageDocument document = *known;
  workspace_->Write(document);
  // UpsertPage makes the repository announce the page. Without this flag HearPage would take our
  // own writing for somebody else's copy, forget the undo history and show the page anew.
  folding_ = true;
  repository.UpsertPage(std::move(document));
  folding_ = false;
}

void CommandsManager::HearWanted(const std::string& id) {
  // Brings the repository up to date before the document is read. Only the open page can have
  // edits that are still in the workspace alone.
  if (open_ && open_->Id == id) Fold();
}

// Somebody else's copy has taken the place of the open page.
void CommandsManager::HearPage(const std::string& id) {
  if (folding_ || !open_ || open_->Id != id) return;
  // The undo steps were made on the former copy and may name blocks that this one doesn't have.
  UndoRedoManager::Instance().Forget(id);
  if (auto document = ProjectRepository::Instance().TryGetPage(id)) workspace_->Show(*document);
  // The workspace now shows what is stored, so there is nothing to fold.
  edited_ = false;
  restated();
}

void CommandsManager::HearDeleted(const UnifiedPageDocument& page, int32_t by) {
  using namespace Quelt::Creator;
  const RoomPlayer* who = QueltCreatorNet::WhoIs(by);
  // The action carries its own copy of the document, as the repository may no longer have the page
  // when somebody wants it back. A player who can't be found gives an empty name.
  if (shown_)
    DeletionWatch::Say(who ? QueltCreatorNet::NameOf(who) : "", page.PageName,
                       Action<>([page] { QueltFlowWriter::AddPage(page, false); }));
}

void CommandsManager::HearPageState(PageData& page) {
  if (open_ == &page) restated();
}

void CommandsManager::HearEdit(const BlockEdit& edit) {
  edited_ = true;
  BatchPayload told = EditPayloads::Of(edit);
  told.PageId = open_->Id;
  // Gathered before the batch is moved away. GiveUp compares these times with the moment at which
  // the lock was lost.
  for (std::string& guid : EditPayloads::Blocks(told)) mine_.emplace_back(Clock::RealTime(), std::move(guid));
  WorkspaceEditSync::Instance->BroadcastBatch(std::move(told));
}

void CommandsManager::HearOthers(const BatchPayload& edits) {
  // The undo history hears about edits on every page, also on those that aren't open.
  UndoRedoManager::Instance().NoteOthers(edits);
  if (!open_ || open_->Id != edits.PageId) return;
  // The batch is expected to be in the repository already: the page is read from there without a
  // check, and only the blocks that the batch names are renewed.
  workspace_->Renew(*ProjectRepository::Instance().TryGetPage(edits.PageId), EditPayloads::Blocks(edits));
}

// The room has given the page to somebody else. What was done here since then may have reached nobody: what isn't on
// the page as the others have it can be pasted.
Task<> CommandsManager::GiveUp(std::string id, double since) {
  struct Script {
    UnifiedBlock copy;
    std::map<std::string, std::string> changed;  // blocks, as they were here
  };
  // The stacks serve only as keys, to gather the changes of one script. After the wait below they
  // may be gone, so they are never followed again.
  std::map<BlockStack*, Script> scripts;
  std::string name = open_ && open_->Id == id ? open_->Name : "";
  if (!name.empty()) {
    FieldTyping::End();
    for (const auto& [at, guid] : std::exchange(mine_, {})) {
      // With since at 120.0, an edit at 118.5 is passed over and one at 121.0 counts. Blocks that
      // have been deleted meanwhile aren't found and are skipped.
      const BlockView* block = at >= since ? workspace_->Find(guid) : nullptr;
      if (!block) continue;
      Script& script = scripts[block->stack.Get()];
      // The whole script is copied once, from its top block, however many of its blocks were
      // changed.
      if (script.changed.empty()) script.copy = workspace_->Copy(*block->stack->blocks.front());
      script.changed[guid] = Record::Write(block->Write());
    }
    // Otherwise the next Fold would write the lost edits over the page that is about to be
    // fetched.
    edited_ = false;
  }
  // One that isn't open any more may have something unsaved as well.
  std::optional<UnifiedPageDocument> left;
  if (name.empty() && AutoSaveManager::Instance && AutoSaveManager::Instance->IsDirty(id))
    left = PageManager::Instance->Document(id);
  if (left) name = left->PageName;
  // All that is needed from this side is gathered before the wait, as the fetched page may take
  // its place. The id is a copy for the same reason: the caller's string needn't last that long.
  co_await PageStateLoader::Instance->FetchLive(id);
  // No name means that the page was neither open nor unsaved here, so there is nothing to tell.
  if (Ended() || name.empty()) co_return;
  std::vector<UnifiedBlock> missing;
  if (left) {
    std::set<std::string> there;
    if (const auto now = PageManager::Instance->Document(id)) {
      for (const UnifiedBlock& script : now->Roots) there.insert(Record::Write(script));
    }
    for (UnifiedBlock& script : left->Roots) {
      // Scripts are compared by all of their text, so any difference makes one count as lost.
      if (there.contains(Record::Write(script))) continue;
      // The original may still be on the page in another state, and a pasted copy must not share
      // its ids.
      Workspace::ForgetGuids(script);
      // Paste reads both coordinates without a check, so every script on the clipboard needs them.
      script.X = script.X.value_or(0);
      script.Y = script.Y.value_or(0);
      missing.push_back(std::move(script));
    }
    // For a page that wasn't open, a notice is worth it only if something was lost. For the open
    // page it comes in either case.
    if (missing.empty()) co_return;
  }
  for (auto& [stack, script] : scripts) {
    // A script has arrived only if each changed block is on the fetched page exactly as it was
    // here. If one of two is absent, the whole script goes to the clipboard, as it does if another
    // page was opened during the wait.
    bool there = std::ranges::all_of(script.changed, [&](const auto& block) {
      const BlockView* now = workspace_ && open_ && open_->Id == id ? workspace_->Find(block.first) : nullptr;
      return now && Record::Write(now->Write()) == block.second;
    });
    if (!there) missing.push_back(std::move(script.copy));
  }
  const PageLockManager::LockInfo* holder = PageLockManager::Instance->GetLockHolder(id);
  std::string who = holder && !holder->UserName.empty() ? holder->UserName : QueltLoc::Get("flow.anotherUser");
  QueltToasts::Show(QueltLoc::Get(missing.empty() ? "flow.lock.lost" : "flow.lock.lostCopy", {who, name}),
                    ToastKind::Warning, 10);
  // Replaces what was copied before, but only when there is something to rescue.
  if (!missing.empty()) *clipboard = {.scripts = std::move(missing)};
}

// ---- saving and running

CommandsManager::Kept CommandsManager::kept() const {
  const AutoSaveManager* saves = AutoSaveManager::Instance.Get();
  if (!open_ || !saves) return Kept::Saved;
  // The order decides: a save under way hides an earlier failure, and a read-only session says
  // Changed without asking whether the page is dirty.
  if (saves->IsSaving(open_->Id)) return Kept::Saving;
  if (saves->IsReadOnlySession()) return Kept::Changed;
  if (!saves->IsDirty(open_->Id)) return Kept::Saved;
  return failed_ == open_->Id ? Kept::Failed : Kept::Saving;  // soon, by itself
}

void CommandsManager::HearFailure(const std::string& id, const std::string& why) {
  const bool knows = why.starts_with("override_declined") || AutoSaveManager::Instance->IsReadOnlySession();
  // Says it once per page until a save succeeds or somebody presses "Save", though saving by
  // itself may fail again and again. The page is marked as failed even when no notice is shown.
  if (std::exchange(failed_, id) != id && !knows) QueltToasts::ShowKey("flow.saveFailed", ToastKind::Error);
}

void CommandsManager::Save() {
  FieldTyping::End();
  // Whoever saves by hand hears of a failure again, even if it was announced before.
  failed_.clear();
  SaveLoadButtons::Save();
}

std::optional<PageHold> CommandsManager::Hold() {
  if (!Instance || !EditorShown()) return std::nullopt;
  const PageData* open = Instance->open_.Get();
  // Being fetched comes first, then running, then the lock, so a running page shows that it runs
  // even if somebody else holds it.
  if (!open || PageStateLoader::Instance->IsLoading(open->Id))
    return PageHold{.text = QueltLoc::Get("flow.fetching"), .icon = "hourglass_empty"};
  if (open->IsExecuting) {
    return PageHold{.text = QueltLoc::Get("flow.runs"), .icon = "play_arrow", .veils = false};  // "Stop" is in the bar
  }
  const PageLockManager& locks = *PageLockManager::Instance;
  if (!locks.IsLockedByOther(open->Id)) return std::nullopt;
  // The holder is read without a check because IsLockedByOther has just said that there is one.
  // The name may still be empty, which has a wording of its own.
  const std::string& name = locks.GetLockHolder(open->Id)->UserName;
  return PageHold{
      .text = name.empty() ? QueltLoc::Get("flow.lock.editing") : QueltLoc::Get("flow.lock.editingBy", {name}),
      .actionKey = "flow.lock.ask",
      .press = {Instance.Get(), [id = open->Id] { PageLockRequestRouter::Instance->RequestEditAccess(id); }}};
}

void CommandsManager::Execute() {
  // What is being typed has to be on the page before it runs.
  FieldTyping::End();
  workspace_->FillEmptyChoices();  // a counter that was made for this script
  if (PageData* page = PageManager::Instance->CurrentPage.Get()) PutBack::Run(*page);
}

void CommandsManager::Stop() {
  if (PageData* page = PageManager::Instance->CurrentPage.Get()) PutBack::Stop(*page);
}

// ---- keys

void CommandsManager::OnFrame() {
  if (!Covers()) return;
  Scale();
  // Compares the state with that of the last frame, so that restated goes out once per change and
  // not in every frame.
  if (std::exchange(told_, kept()) != kept()) restated();
  // Without a run the lights are empty, but they are still passed on, so that those of the last
  // run go out.
  const auto lights = open_ && open_->IsExecuting ? ScriptLights::Of(open_->Id) : ScriptLights::Heads();
  workspace_->ShowRunning(lights.running);
  MissedNotes::Show(*workspace_, lights.missed);
  // Typing and dragging touch the page before any edit comes of them, so a long one doesn't look
  // like idleness.
  if (FieldTyping::Active() || workspace_->dragging()) PageLockManager::TouchCurrentPage();
  // A dialog or a list over the page has the keys.
  if (!Quelt::Editing::EditTypingFocus::Active() && !FieldTyping::Active() &&
      QueltHoldsFocus::Current() == canvas_->node().Get<QueltHoldsFocus>())
    Keys();
}

void CommandsManager::Keys() {
  if (Keyboard::Control() || Keyboard::Meta()) {
    UndoRedoManager& history = UndoRedoManager::Instance();
    // Shortcuts go by the letters that the keys print; on keyboards without such letters, by the places of the keys.
    const auto key = [](std::string_view letter, Key usual) {
      // On a German keyboard "z" is printed by the key at the place of Y, and that one undoes. A
      // Cyrillic layout prints no "z", so the usual place counts.
      const Key printing = Keyboard::Printing(letter);
      return printing == Key::None ? usual : printing;
    };
    if (Keyboard::Struck(key("z", Key::Z))) return Keyboard::Shift() ? history.Redo() : history.Undo();
    if (Keyboard::Struck(key("y", Key::Y))) return history.Redo();
    if (Keyboard::WentDown(key("s", Key::S))) return Save();
    if (Keyboard::WentDown(key("c", Key::C))) return Copy();
    if (Keyboard::WentDown(key("v", Key::V)))
      return Paste(Mouse::Current() ? workspace_->board().PlaceAt(Mouse::Current()->position()) : std::nullopt);
    if (Keyboard::WentDown(key("x", Key::X))) {
      // Copied first, since the block is gone afterwards.
      Copy();
      if (BlockView* block = workspace_->selected()) workspace_->Delete(*block);
    }
    // With Control or Meta held, no key falls through to the plain ones below, such as Delete.
    return;
  }
  if (Keyboard::WentDown(Key::Escape)) return workspace_->Select(nullptr);
  BlockView* block = workspace_->selected();
  if (block && (Keyboard::WentDown(Key::Delete) || Keyboard::WentDown(Key::Backspace))) workspace_->Delete(*block);
}

void CommandsManager::Copy() {
  const BlockView* block = workspace_->selected();
  // With nothing selected, the clipboard keeps what it has.
  if (!block) return;
  *clipboard = WithNames(workspace_->Copy(*block));
}

void CommandsManager::Paste(std::optional<Vector2> at) {
  if (clipboard->scripts.empty() || !Workspace::MayEdit()) return;
  // Variables and messages come before the blocks that name them. Those that the page or scene
  // already has are left alone, with their own type and value.
  for (const UnifiedVariable& one : clipboard->variables) {
    if (!VariableLabel::Resolve(one.Key, nullptr))
      PageVariables::Create(false, one.Key, Variable::Word::Type(one.Type), one.Default);
  }
  for (const UnifiedVariable& one : clipboard->shared) {
    // Looked up with the prefix, so that a page variable of the same name isn't taken for the
    // scene's.
    if (!VariableLabel::Resolve(std::string(VariableLabel::ScenePrefix) + one.Key, nullptr))
      PageVariables::Create(true, one.Key, Variable::Word::Type(one.Type), one.Default);
  }
  for (const auto& [name, shared] : clipboard->messages) {
    if (!MessagesManager::Instance().GetByName(name)) WorkspaceEditSync::AddMessage(name, shared);
  }
  Rect seen = workspace_->board().Seen();
  // Stays 80 units on the screen at any zoom: at 0.5 it is 160 on the board.
  float inset = 80 / workspace_->board().zoom();
  Vector2 place = at.value_or(Vector2{seen.x + inset, seen.top() - inset});
  // The first script lands on the place and the others keep their distance from it. With the first
  // at (100, -50), another at (300, -50) and the place (500, 0), the other goes to (700, 0).
  Vector2 first{*clipboard->scripts.front().X, *clipboard->scripts.front().Y};
  std::vector<BlockEdit> edits;
  for (const UnifiedBlock& script : clipboard->scripts)
    edits.push_back(
        {.kind = BlockEdit::Create, .spot = {.at = place + Vector2{*script.X, *script.Y} - first}, .script = script});
  workspace_->Do(edits);
}

void CommandsManager::AddToMenu(BlockView* block, BlockMenu::Items& items) {
  using Item = QueltContextMenu::Item;
  CommandsManager* manager = Instance.Get();
  if (!manager) return;
  if (block) {
    // Both go to the front, copying before duplicating, ahead of the items that are there already.
    items.insert(items.begin(),
                 Item::Keyed("flow.menu.copy", "content_copy", {manager, &CommandsManager::Copy}).WithHint("Ctrl+C"));
    items.insert(items.begin() + 1, Item::Keyed("flow.menu.duplicate", "library_add",
                                                {manager, [manager] {
                                                   const BlockView* chosen = manager->workspace_->selected();
                                                   // The selection may have changed between opening the
                                                   // menu and choosing from it.
                                                   if (!chosen) return;
                                                   const Copied kept = *clipboard;  // it isn't what one copied
                                                   manager->Copy();
                                                   // A little to the right and down, as y grows
                                                   // upwards, so that the copy doesn't hide the
                                                   // original.
                                                   Vector2 beside{40, -40};
                                                   manager->Paste(manager->workspace_->PlaceOf(*chosen) + beside);
                                                   *clipboard = kept;
                                                 }}));
  } else {
    Workspace& workspace = *manager->workspace_;
    // Pastes where the menu was opened; by now the pointer is on the menu item.
    auto paste = [manager, &workspace] { manager->Paste(workspace.board().PlaceAt(BlockMenu::OpenedAt())); };
    items.push_back(Item::Keyed(clipboard->scripts.empty() ? "flow.menu.pasteEmpty" : "flow.menu.paste",
                                "content_paste", {&workspace, paste})
                        .Off(clipboard->scripts.empty())
                        .WithHint("Ctrl+V"));
    items.push_back(Item::Line());
    items.push_back(Item::Keyed("flow.menu.deleteAll", "delete_sweep", {&workspace, &Workspace::DeleteAll}, true)
                        .Off(workspace.stacks().empty()));
  }
}
