/*
 * Adds switches for physics and visibility to a SelectionRows page, driven by a table that pairs a
 * read and a write of State with the words for them. Add picks the entry, wraps its write so that
 * a toast and a refill follow, and leaves the row itself to Turn. Since the values come from the
 * State form of Of, the changes go through SelectionRows::Edit and can be undone.
 */
#include "app/making/inspector/StateSwitches.h"

#include "app/interface/notices/QueltToasts.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;
using State = EditObjectState;

namespace {

// The switch knows all axes or none. A thing frozen on one axis reads as on, and switching that
// off frees its other axes too.
EditFrozenAxes Frozen(bool on) { return on ? EditFrozenAxes::All : EditFrozenAxes::None; }

struct SwitchRow {
  std::string_view name, key, on, off;  // `on` and `off`: what is said of it
  bool (*read)(const State&);
  void (*write)(State&, bool);
};
// Kind is the index into this table, so the order must match the enum: Solid is 0 and "Collider",
// KeepsDirection is 5 and "FreezeRot". The first entry is turned round: solid means that IsTrigger
// is false.
constexpr SwitchRow Switches[]{{"Collider", "object.collider", "feedback.solidOn", "feedback.solidOff",
                                [](const State& state) { return !state.Physics.IsTrigger; },
                                [](State& state, bool on) { state.Physics.IsTrigger = !on; }},
                               {"RemoveMeshRenderer", "object.showMesh", "feedback.shapeShown", "feedback.shapeHidden",
                                [](const State& state) { return state.Appearance.IsVisible; },
                                [](State& state, bool on) { state.Appearance.IsVisible = on; }},
                               {"Gravity", "object.gravity", "feedback.gravityOn", "feedback.gravityOff",
                                [](const State& state) { return state.Physics.UsesGravity; },
                                [](State& state, bool on) {
                                  state.Physics.UsesGravity = on;
                                  // Switching gravity on also makes the thing solid and no longer
                                  // kinematic; switching it off leaves both as they are.
                                  if (on)
                                    state.Physics.IsKinematic = state.Physics.IsTrigger =
                                        false;  // or it could not fall
                                }},
                               {"Kinematic", "object.kinematic", "feedback.kinematicOn", "feedback.kinematicOff",
                                [](const State& state) { return state.Physics.IsKinematic; },
                                [](State& state, bool on) { state.Physics.IsKinematic = on; }},
                               {"FreezePos", "object.freezePos", "feedback.frozen", "feedback.unfrozen",
                                [](const State& state) { return state.Physics.FrozenPosition != EditFrozenAxes::None; },
                                [](State& state, bool on) { state.Physics.FrozenPosition = Frozen(on); }},
                               {"FreezeRot", "object.freezeRot", "feedback.rotFrozen", "feedback.rotUnfrozen",
                                [](const State& state) { return state.Physics.FrozenRotation != EditFrozenAxes::None; },
                                [](State& state, bool on) { state.Physics.FrozenRotation = Frozen(on); }}};

}  // namespace

Toggle& StateSwitches::Add(SelectionRows& rows, Kind kind, std::string_view hintKey) {
  const SwitchRow& row = Switches[kind];
  auto value = rows.Of<bool>(row.read, row.write);
  // The capture copies the former write before it is replaced, so the new one calls that and not
  // itself. `rows` is held by reference and must outlive the switch; `row` lies in the constant
  // table.
  value.write = [&rows, &row, write = value.write, read = value.read](bool on, bool paced) {
    write(on, paced);
    // Reads the state back from the leading thing, so the toast appears if the change really took
    // hold there, and not if its target can't be written.
    if (rows.object() && read(rows.leading()) == on)
      UI::QueltToasts::ShowQuiet(QueltLoc::Get(on ? row.on : row.off), "check_circle", 2);
    // One switch can move others, as gravity does, and a refused change has to put its own switch
    // back.
    rows.Fill();
  };
  Toggle& toggle = rows.Turn(row.key, value, hintKey, std::string(row.key) + ".tip");
  toggle.node().parent()->name = row.name;
  return toggle;
}

}  // namespace Quelt::Creator
