/*
 * Builds a foldout with a grid that sets the pivot's x and y, buttons that set its z, a switch for
 * moving it freely and two fields for snap steps. Grid and depth buttons go through Choose, which
 * edits the selection in the session, while the steps are written straight to the gizmo handles.
 * The marks are read back from the leading selected thing in each late frame, so a new selection
 * or a change made elsewhere shows as well.
 */
#include "app/making/inspector/PivotSection.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/handles/PivotGridPolicy.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;
using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

// Three cells and the two gaps between them: 3 * 48 + 2 * 6 = 156. The depth column takes the same
// height, so both end level.
constexpr float CellSize = 48, CellGap = 6, GridExtent = 3 * CellSize + 2 * CellGap;

EditSession& CurrentSession() { return QueltEditPresenter::Ensure().Session(); }

// Without a living selection this gives a default vector, so the marks always have something to
// read.
Vector3 PivotNow() {
  const IEditTarget* leading = CurrentSession().Selection();
  return leading && leading->IsAlive() ? leading->State().Transform.Pivot : Vector3();
}

}  // namespace

PivotSection& PivotSection::Add(Node& page) {
  Box& fold = CreatorUI::Foldout(page, "pivot", "edit.pivot.more");
  return CreatorUI::Column(fold, "PivotAndSnap", 10, {0, 0, 0, 4}).node().Add<PivotSection>();
}

void PivotSection::OnCreate() {
  free_ = CreatorUI::SwitchRow(node(), "edit.pivot", "edit.pivot.place_freely", CurrentSession().IsPivotFreeMove(),
                               Action<bool>(&CurrentSession(), &EditSession::SetPivotFreeMove), "edit.pivot.free.tip");
  free_->node().parent()->name = "PivotFree";
  // The session can change this from elsewhere too, so the switch follows its event and not just
  // its own clicks.
  CurrentSession().PivotFreeMoveChanged.Listen(this, [this](bool on) {
    if (!free_) return;
    free_->SetQuietly(on);
    free_->node().Get<UI::QueltSwitch>()->Refresh(false);
  });
  Box& body = CreatorUI::Row(node(), "PivotBody", 12, GridExtent, Align::UpperLeft);
  AddGrid(body);
  AddDepths(body);
  Factory::Divider(node());
  AddSteps();
  // Must come after the grid and the depths are built, as it reaches into every cell and button to
  // set the marks.
  OnLateFrame();
}

void PivotSection::AddGrid(Node& body) {
  Box& grid = CreatorUI::Grid(body, "PivotGrid", {CellSize, CellSize}, CellGap);
  Factory::Size(grid, GridExtent, GridExtent, 0, 0);
  for (int cell = 0; cell < PivotGridPolicy::CellCount; ++cell) {
    Image& plate = Factory::Panel(grid, "Cell" + std::to_string(cell), ColorRole::SurfaceSunken, 6);
    plate.pointerTarget = true;
    CreatorUI::Loose(Factory::Outline(plate, "Edge", ColorRole::BorderStrong, 6));
    Image& fill = Factory::Panel(plate, "Fill", ColorRole::Accent, 6);
    // The fill lies on the plate and must let the pointer through, or a marked cell would catch
    // the click itself.
    fill.pointerTarget = false;
    Factory::Stretch(fill.box(), 7);
    cells_[static_cast<size_t>(cell)] = fill.node();
    UI::QueltTooltipTarget::Explain(&plate, "edit.pivot.cell.tip");
    plate.node()
        .Add<::Button>([&](::Button& made) { made.target = plate; })
        .clicked.Listen(Action<>(this, [this, cell] {
          Choose([cell](Vector3& pivot) {
            // Only x and y are taken from the cell. The pivot keeps its own z, so the depth passed
            // here does not reach the result.
            const Vector3 chosen = PivotGridPolicy::PivotFor(cell, PivotGridPolicy::CentreDepth);
            pivot = {chosen.x, chosen.y, pivot.z};
          });
        }));
  }
}

void PivotSection::AddDepths(Node& body) {
  Box& column = CreatorUI::Column(body, "PivotDepth", 9);
  Factory::Size(column, -1, GridExtent, 1);
  // In the order of the depth indexes: the place of a key here is the number given to DepthOffset,
  // and there must be a key for each depth.
  const char* keys[]{"edit.pivot.front", "edit.pivot.centre", "edit.pivot.back"};
  for (int depth = 0; depth < PivotGridPolicy::DepthCount; ++depth) {
    QueltButton& button = CreatorUI::Button(
        column, keys[depth], ButtonVariant::Secondary, "",
        Action<>(this,
                 [this, depth] { Choose([depth](Vector3& pivot) { pivot.z = PivotGridPolicy::DepthOffset(depth); }); }),
        ControlSize::Small);
    button.node().name = "Depth" + std::to_string(depth);
    Factory::FillWidth(button);
    Factory::Size(button, -1, 46);
    depths_[static_cast<size_t>(depth)] = button;
  }
}

void PivotSection::AddSteps() {
  Box& row = CreatorUI::Row(node(), "SnapRow", 10, 62);
  // A step of 0 is shown as an empty field, the same as SetSteps leaves it.
  const auto field = [&](const char* name, const char* key, float step) -> TextField& {
    Box& column = CreatorUI::Column(row, name, 4);
    Factory::Size(column, -1, -1, 1);
    CreatorUI::Label(column, key, TextRole::Caption, ColorRole::TextSecondary);
    return CreatorUI::Field(column, "edit.snap.off", step > 0 ? QueltNumbers::Say(step, "0.###") : "",
                            Action<const std::string&>(this, [this](const std::string&) { SetSteps(); }), -1, true, 36);
  };
  const EditGizmoDrag& handles = QueltEditPresenter::Ensure().Input().Handles;
  position_ = field("SnapPosition", "edit.snap.position", handles.PositionStep);
  angle_ = field("SnapAngle", "edit.snap.angle", handles.AngleStep);
}

// Runs when either field changes and reads both, so both must exist by then. Negative numbers
// count as no step: -2 becomes 0 and empties the field, while 0.25 is kept.
void PivotSection::SetSteps() {
  EditGizmoDrag& handles = QueltEditPresenter::Ensure().Input().Handles;
  const auto read = [](TextField& field) {
    const float step = std::max(QueltNumbers::Parse(field.text()), 0.0f);
    if (step == 0) field.SetQuietly("");  // it says that there is none
    return step;
  };
  handles.PositionStep = read(*position_);
  handles.AngleStep = read(*angle_);
}

// Each selected thing gets it, as one step of undo.
void PivotSection::Choose(const std::function<void(Vector3&)>& change) {
  const IEditTarget* leading = CurrentSession().Selection();
  if (!leading || !leading->IsAlive()) return;
  // A copy, so the thing itself stays as it is until the session makes the edit.
  EditObjectState state = leading->State();
  Vector3 pivot = state.Transform.Pivot;
  change(pivot);
  state.Transform = state.Transform.WithPivot(pivot);
  CurrentSession().EditEach([&](EditObjectState& each) { each.Transform = state.Transform; });
  // Moves the marks at once rather than with the next late frame.
  OnLateFrame();
}

// The first call always draws, as nothing has been shown yet. After that the pivot must move by
// about 0.00001: the limit 1e-10 is that distance squared. A shift of 0.001 gives 1e-6 and
// redraws.
void PivotSection::OnLateFrame() {
  const Vector3 pivot = PivotNow();
  if (shown_ && (pivot - *shown_).LengthSquared() < 1e-10f) return;
  shown_ = pivot;
  ShowPivot();
}

// Needs shown_ to be set, which OnLateFrame does just before. Cell and depth are read apart, so
// one can be marked while the other is not; a reading that equals no index leaves its whole group
// unmarked.
void PivotSection::ShowPivot() {
  const auto cell = PivotGridPolicy::TryReadCell(*shown_), depth = PivotGridPolicy::TryReadDepth(*shown_);
  for (int i = 0; i < PivotGridPolicy::CellCount; ++i) cells_[static_cast<size_t>(i)]->SetActive(cell == i);
  for (int i = 0; i < PivotGridPolicy::DepthCount; ++i) depths_[static_cast<size_t>(i)]->SetSelected(depth == i);
}

}  // namespace Quelt::Creator
