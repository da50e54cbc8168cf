/*
 * Runs a set of switches from one table, in which each row pairs its words with a function that
 * reads the state and one that writes it. Build makes a switch for each row, Switch writes a
 * change through the edit session, and Show brings all switches back in line with the target's
 * state. The row's index ties a switch to its entry in the table.
 */
#include "app/making/inspector/PhysicsTab.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorUI.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;

namespace {

// Axes are frozen all together or not at all. The rows read anything but None as on, so a thing
// with one frozen axis shows as frozen, and switching that off frees it entirely.
EditFrozenAxes Frozen(bool on) { return on ? EditFrozenAxes::All : EditFrozenAxes::None; }

struct Row {
  std::string_view name, key, on, off;  // `on` and `off`: what is said of it
  bool (*read)(const EditObjectState&);
  void (*write)(EditObjectState&, bool);
};
using State = EditObjectState;
// On is not always the raw flag: Collider is on when IsTrigger is false, and RemoveMeshRenderer is
// on when the shape is visible.
constexpr Row Rows[]{
    {"Collider", "object.collider", "feedback.solidOn", "feedback.solidOff",
     [](const State& state) { return !state.Physics.IsTrigger; },
     [](State& state, bool on) { state.Physics.IsTrigger = !on; }},
    {"Gravity", "object.gravity", "feedback.gravityOn", "feedback.gravityOff",
     [](const State& state) { return state.Physics.UsesGravity; },
     [](State& state, bool on) {
       // Works one way: switching gravity off leaves the other two flags as they are.
       state.Physics.UsesGravity = on;
       if (on) state.Physics.IsKinematic = state.Physics.IsTrigger = false;  // or it could not fall
     }},
    {"Kinematic", "object.kinematic", "feedback.kinematicOn", "feedback.kinematicOff",
     [](const State& state) { return state.Physics.IsKinematic; },
     [](State& state, bool on) { state.Physics.IsKinematic = on; }},
    {"Grabbable", "object.grabbable", "feedback.grabbable", "feedback.notGrabbable",
     [](const State& state) { return state.Interaction.IsGrabbable; },
     [](State& state, bool on) { state.Interaction.IsGrabbable = state.Interaction.IsDistanceGrabbable = on; }},
    {"FreezePos", "object.freezePos", "feedback.frozen", "feedback.unfrozen",
     [](const State& state) { return state.Physics.FrozenPosition != EditFrozenAxes::None; },
     [](State& state, bool on) { state.Physics.FrozenPosition = Frozen(on); }},
    {"FreezeRot", "object.freezeRot", "feedback.rotFrozen", "feedback.rotUnfrozen",
     [](const State& state) { return state.Physics.FrozenRotation != EditFrozenAxes::None; },
     [](State& state, bool on) { state.Physics.FrozenRotation = Frozen(on); }},
    {"RemoveMeshRenderer", "object.showMesh", "feedback.shapeShown", "feedback.shapeHidden",
     [](const State& state) { return state.Appearance.IsVisible; },
     [](State& state, bool on) { state.Appearance.IsVisible = on; }}};

}  // namespace

void PhysicsTab::Build(Node& page, RuntimeMadeObject& object) {
  // The switches are stored by row index, so a row added to the table needs Count raised with it.
  static_assert(std::size(Rows) == Count);
  target_ = Ref<QueltEditTarget>(object.node().Get<QueltEditTarget>());
  for (size_t i = 0; i < Count; ++i) {
    Toggle& toggle = CreatorUI::SwitchRow(page, Rows[i].key, "", Rows[i].read(target_->State()),
                                          Action<bool>(this, [this, i](bool on) { Switch(i, on); }),
                                          std::string(Rows[i].key) + ".tip");
    toggle.node().parent()->name = Rows[i].name;
    toggles_[i] = toggle;
  }
}

// Others change the same thing, and some switches move others.
void PhysicsTab::Show() {
  if (!target_ || !target_->IsAlive()) return;
  const State& state = target_->State();
  for (size_t i = 0; i < Count; ++i) {
    Toggle* toggle = toggles_[i].Get();
    // Past this line the switch differs from the state, so flipping it gives the right value.
    if (!toggle || toggle->isOn() == Rows[i].read(state)) continue;
    toggle->SetQuietly(!toggle->isOn());
    toggle->node().Get<UI::QueltSwitch>()->Refresh(false);
  }
}

void PhysicsTab::Switch(size_t row, bool on) {
  QueltEditPresenter::Ensure().Session().EditEach([&](State& state) { Rows[row].write(state, on); });
  // Says it only if the target took the value. If it did not, the notice is left out and Show
  // turns the switch back.
  if (target_ && Rows[row].read(target_->State()) == on)
    UI::QueltToasts::ShowQuiet(QueltLoc::Get(on ? Rows[row].on : Rows[row].off), "check_circle", 2);
  Show();
}

}  // namespace Quelt::Creator
