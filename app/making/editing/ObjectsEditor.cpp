#include "app/making/editing/ObjectsEditor.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/making/editing/EditSurfaceSnap.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/room/QueltSharedHud.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/canvas/HitTester.h"

using namespace Quelt::UI;
using namespace Quelt::Editing;
using Factory = QueltUIFactory;

namespace {

constexpr float Bottom = 22, ChipWidth = 96, ChipHeight = 88, Between = 8, Margin = 18, IconUp = 14, WordsUp = 14;

EditSession& Session() { return QueltEditPresenter::Ensure().Session(); }

}  // namespace

// ---- the bar

void ObjectsEditor::Build(Node& root) {
  root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  root.Add<PointerTester>();
  root.Add<ObjectsEditor>();
}

void ObjectsEditor::OnCreate() {
  if (!Instance.Get()) Instance = this;
  Image& bar = Factory::Panel(node(), "ObjectsEditor", ColorRole::Surface, 16);
  bar.node().Get<QueltThemedImage>()->opacity = 0.96f;
  bar.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, Bottom}).SetSize({400, 120});
  Factory::Outline(bar.node(), "Edge", ColorRole::Border, 16).node().Need<LayoutSize>().SetIgnored(true);
  Factory::Row(bar.node(), Between, {Margin, Margin, 16, 16});
  bar.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
  bar_ = bar.node();
  focus_ = Chip("Focus", "center_focus_strong", "edit.focus", &ObjectsEditor::Focus);
  Part();
  move_ = Chip("Move", "open_with", EditLocalizationKeys::ToolMove, &ObjectsEditor::Move);
  turn_ = Chip("Turn", "rotate_right", EditLocalizationKeys::ToolRotate, &ObjectsEditor::Turn);
  size_ = Chip("Size", "open_in_full", EditLocalizationKeys::ToolScale, &ObjectsEditor::Size);
  all_ = Chip("All", "control_camera", EditLocalizationKeys::ToolAll, &ObjectsEditor::All);
  Part();
  world_ = Chip("World", "public", EditLocalizationKeys::SpaceGlobal, &ObjectsEditor::World);
  snap_ = Chip("Snap", "straighten", EditLocalizationKeys::SnapTitle, &ObjectsEditor::Snap);
  Part();
  duplicate_ = Chip("Duplicate", "content_copy", "edit.duplicate", &ObjectsEditor::Duplicate);
  undo_ = Chip("Undo", "undo", EditLocalizationKeys::Undo, &ObjectsEditor::Undo);
  redo_ = Chip("Redo", "redo", EditLocalizationKeys::Redo, &ObjectsEditor::Redo);
  delete_ = Chip("Delete", "delete", "edit.delete", &ObjectsEditor::Delete);
  delete_->SetVariant(ButtonVariant::Danger);
  Part();
  Chip("Done", "logout", "edit.done", &ObjectsEditor::Done).SetVariant(ButtonVariant::Primary);
  bar.node().SetActive(false);
}

QueltButton& ObjectsEditor::Chip(std::string name, std::string_view icon, std::string_view key, Press press) {
  QueltButton& chip = Factory::IconButton(*bar_, std::move(name), 0xE145);
  chip.node().Need<Box>().SetSize({ChipWidth, ChipHeight});
  Factory::Size(chip.node(), ChipWidth, ChipHeight);
  if (Image* picture = chip.ShowPicture(icon)) picture->box().SetAnchoredPosition({0, IconUp});
  Label& words = Factory::Text(chip.node(), "Words", TextRole::Caption, key, "", Align::MiddleCenter);
  words.node().Need<LayoutSize>().SetIgnored(true);
  words.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, WordsUp}).SetSize({ChipWidth, 20});
  words.SetWrap(false);
  words.node().Get<QueltThemedText>()->manageColor = false;  // it goes with the icon
  words.pointerTarget = false;
  chip.label = words;
  chip.Restyle();
  chip.clicked.Listen(this, press);
  return chip;
}

void ObjectsEditor::Part() { Factory::Size(Factory::Divider(*bar_, "Part", true).node(), 1, 48); }

// ---- who may edit, and who does

void ObjectsEditor::OnStart() {
  EditSession& session = Session();
  session.EditingChanged.Listen(this, &ObjectsEditor::ShowEditing);
  session.ToolChanged.Listen(this, [this](EditTool) { ShowMarks(); });
  session.SpaceChanged.Listen(this, [this](EditSpace) { ShowMarks(); });
  session.SelectionsChanged.Listen(this, [this](const EditSession::Selected&) { ShowMarks(); });
  QueltEditPresenter::Ensure().History().Changed.Listen(this, &ObjectsEditor::ShowMarks);
  EditSurfaceSnap::Changed->Listen(this, &ObjectsEditor::ShowMarks);
  ScenePermissionService::Instance().OnPermissionsResolved.Listen(this, &ObjectsEditor::ShowMay);
  ShowMay();
  ShowEditing(session.IsEditing());
}

void ObjectsEditor::ShowMay() {
  if (!ScenePermissionService::Instance().CanEditScene()) Session().SetEditing(false);
  QueltSharedHud::Refresh();
}

void ObjectsEditor::ShowEditing(bool editing) {
  bar_->SetActive(editing);
  QueltSharedHud::Refresh();
  ShowMarks();
}

void ObjectsEditor::AddButton() {
  QueltSharedHud::Add(QueltSharedHud::Bar::Rail,
                      {.name = "Edit",
                       .icon = "edit",
                       .tipKey = "edit.begin.tip",
                       .press = Action<>([] { Session().SetEditing(!Session().IsEditing()); }),
                       .shown = [] { return ScenePermissionService::Instance().CanEditScene(); },
                       .lit = &QueltEditPresenter::IsEditing});
}

void ObjectsEditor::Done() { Session().SetEditing(false); }

// What is chosen now, whoever chose it: keys and other panels do so too.
void ObjectsEditor::ShowMarks() {
  const EditSession& session = Session();
  for (auto [chip, tool] : {std::pair(&move_, EditTool::Move),
                            {&turn_, EditTool::Rotate},
                            {&size_, EditTool::Scale},
                            {&all_, EditTool::All}})
    (*chip)->SetSelected(session.Tool() == tool);
  world_->SetSelected(session.Space() == EditSpace::Global);
  world_->SetInteractable(EditSpacePolicy::AppliesTo(session.Tool()));
  snap_->SetSelected(EditSurfaceSnap::Enabled());
  for (auto* chip : {&focus_, &duplicate_, &delete_}) (*chip)->SetInteractable(session.SelectionCount() > 0);
  const EditHistory& history = QueltEditPresenter::Ensure().History();
  undo_->SetInteractable(history.CanUndo());
  redo_->SetInteractable(history.CanRedo());
}

// ---- what the chips do

void ObjectsEditor::Tool(EditTool tool) const { Session().SetTool(tool); }
void ObjectsEditor::Focus() { Session().Focus(); }
void ObjectsEditor::World() { Session().ToggleSpace(); }
void ObjectsEditor::Snap() { EditSurfaceSnap::SetEnabled(!EditSurfaceSnap::Enabled()); }
void ObjectsEditor::Undo() { QueltEditPresenter::Ensure().UndoOnce(); }
void ObjectsEditor::Redo() { QueltEditPresenter::Ensure().RedoOnce(); }

std::vector<Ref<RuntimeMadeObject>> ObjectsEditor::Selected() const {
  std::vector<Ref<RuntimeMadeObject>> all;
  for (const auto& target : Session().Selections()) {
    if (!IEditTarget::Lives(target) || target->IsSurroundings()) continue;
    if (auto* element = target->node().Get<RuntimeMadeObject>()) all.emplace_back(element);
  }
  return all;
}

void ObjectsEditor::Duplicate() {
  constexpr float Beside = 0.5f;  // metres
  for (const auto& element : Selected()) element->CloneObjectAt(element->node().position() + Right * Beside).Forget();
}

void ObjectsEditor::Delete() {
  const auto all = Selected();
  Session().Deselect();
  for (const auto& element : all) element->OnClickDelete();
}
