/*
 * Holds the words that the handles share: tools, spaces, what a press took hold of and which axis.
 * The hit test yields a grab and an axis, Resolve makes a tool of the grab, and OrientationFor
 * then says along whose axes that tool works. The numbers of the enums are cast into one another,
 * so they have to be changed together.
 */
#pragma once
#include "base/Math.h"

namespace Quelt::Editing {

enum class EditTool : int32_t { Select = 0, Move = 1, Rotate = 2, Scale = 3, All = 4 };  // All: the handle decides
enum class EditSpace : int32_t { Local = 0, Global = 1 };                                // along whose axes
// Arm, Ring and Centre bear the numbers of Move, Rotate and Scale in EditTool, and None that of
// Select, because Resolve casts one to the other.
enum class GizmoGrab : int32_t { None = 0, Arm = 1, Ring = 2, Centre = 3 };              // what a press took hold of
// X, Y and Z are the index of an arm or ring plus 1, and Screen is the fourth ring, with index 3;
// GizmoHitPolicy counts on that.
enum class GizmoAxis : int32_t {
  None = 0,
  X = 1,
  Y = 2,
  Z = 3,
  Screen = 4
};  // Screen: the plane that faces the viewer

namespace EditSpacePolicy {
// Things are only ever stretched along their own axes.
constexpr bool UsesObjectAxes(EditSpace space, EditTool tool) {
  // All counts as the thing's own axes even in Global space. Once Resolve has made it Move or
  // Rotate, the chosen space counts again.
  return space == EditSpace::Local || tool == EditTool::Scale || tool == EditTool::All;
}
constexpr Quaternion OrientationFor(EditSpace space, EditTool tool, Quaternion object) {
  return UsesObjectAxes(space, tool) ? object : Quaternion();
}
// Whether the choice of space makes a difference: Scale keeps to the thing's axes in either.
constexpr bool AppliesTo(EditTool tool) { return tool == EditTool::Move || tool == EditTool::Rotate; }
constexpr EditSpace Toggle(EditSpace space) { return space == EditSpace::Local ? EditSpace::Global : EditSpace::Local; }
}  // namespace EditSpacePolicy

namespace EditToolResolution {
constexpr EditTool Resolve(EditTool chosen, GizmoGrab grab) {
  // With All, a grabbed ring (2) becomes Rotate (2), and no grab (0) becomes Select. Any other
  // chosen tool stays, whatever was grabbed.
  return chosen == EditTool::All ? EditTool(grab) : chosen;  // an arm moves, a ring turns, the centre scales
}
constexpr bool DrawsRings(EditTool tool) { return tool == EditTool::Rotate || tool == EditTool::All; }
// True for Select as well, so ask IsEditing to tell that one apart.
constexpr bool DrawsArms(EditTool tool) { return tool != EditTool::Rotate; }
constexpr bool IsEditing(EditTool tool) { return tool != EditTool::Select; }
}  // namespace EditToolResolution

// Messages about editing, by their keys in the texts.
namespace EditLocalizationKeys {
inline constexpr const char *NotYours = "edit.authority.not_yours", *TakenOver = "edit.authority.taken_over",
                            *PartlyApplied = "edit.authority.partly_applied";
// ToolScale has the same key as Size below, "edit.size", so a change to that text shows in both
// places.
inline constexpr const char *ToolSelect = "edit.select", *ToolMove = "edit.move", *ToolRotate = "edit.turn",
                            *ToolScale = "edit.size", *ToolAll = "edit.all", *SpaceLocal = "edit.local",
                            *SpaceGlobal = "edit.world";
inline constexpr const char *CameraWalk = "edit.camera.walk", *CameraFly = "edit.camera.fly";
inline constexpr const char *Position = "edit.transform.position", *Rotation = "edit.transform.rotation",
                            *Size = "edit.size";
inline constexpr const char *Pivot = "edit.pivot", *PivotDepthFront = "edit.pivot.front",
                            *PivotDepthCentre = "edit.pivot.centre", *PivotDepthBack = "edit.pivot.back",
                            *PivotPlaceFreely = "edit.pivot.place_freely";
inline constexpr const char *SnapTitle = "edit.snap.title", *SnapPosition = "edit.snap.position",
                            *SnapAngle = "edit.snap.angle", *SnapOff = "edit.snap.off";
inline constexpr const char *SelectedCount = "edit.selection.count", *Locked = "edit.selection.locked";
inline constexpr const char *Undo = "edit.undo", *Redo = "edit.redo", *NothingToUndo = "edit.history.nothing_to_undo",
                            *NothingToRedo = "edit.history.nothing_to_redo",
                            *UndoSkippedStale = "edit.history.skipped_stale", *UndoStale = "edit.history.stale",
                            *UndoStaleThing = "edit.history.stale.thing";
inline constexpr const char *Copied = "edit.clipboard.copied", *Duplicated = "edit.clipboard.duplicated";
}  // namespace EditLocalizationKeys

}  // namespace Quelt::Editing
