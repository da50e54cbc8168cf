/*
 * Passes on what other features want from the editing session: which tool to use, what to select,
 * what to let go of and whether input is heard. SelectTarget itself changes nothing here. The
 * session answers through Announce, which keeps mainTargetRoot and raises onSelectionChanged, so
 * both follow the session and not the request.
 */
#include "app/making/editing/TransformGizmo.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/making/editing/LineRendererManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Editing;

TransformGizmo& TransformGizmo::Ensure() {
  // Instance is set in OnCreate, so the presenter, which is expected to bring the component with
  // it, has to be there before Instance is read.
  QueltEditPresenter::Ensure();
  return *Instance;
}

EditTool TransformGizmo::ToolFor(HandleType type) {
  switch (type) {
    case POSITION: return EditTool::Move;
    case ROTATION: return EditTool::Rotate;
    case SCALE: return EditTool::Scale;
    default: return EditTool::All;
  }
}

void TransformGizmo::CreateHandles() {
  if (isEnabled) QueltEditPresenter::Ensure().Session().SetTool(ToolFor(type));
}

void TransformGizmo::SelectTarget(Node* object, bool force) {
  auto* target = object ? object->Get<QueltEditTarget>() : nullptr;
  // Force gets past IsEditable alone; the block on this device, tested next, still holds.
  if (!target || (!force && !target->IsEditable())) return;
  if (ScenePermissionService::Instance().IsEditBlockedOnThisDevice()) return;
  EditSession& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  session.Select(target, Clock::RealTime());
}

void TransformGizmo::ClearTargets() {
  // Instance and not Ensure: letting go needs no editor, so none is made for it.
  if (QueltEditPresenter::Instance) QueltEditPresenter::Instance->Session().Deselect();
}

void TransformGizmo::SetObjectMovementFrozen(bool frozen) {
  frozen_ = frozen;
  if (QueltEditPresenter::Instance) QueltEditPresenter::Instance->Input().IsListening = !frozen;
}

// Everybody in the room sees who is busy with what. The line goes by itself when nothing is selected any more.
void TransformGizmo::Announce(Node* selected) {
  if (mainTargetRoot == selected && (selected || !mainTargetRoot)) return;
  const Ref<Node> before = std::exchange(mainTargetRoot, Ref<Node>(selected));
  const auto* person = PlayerNetworkSetup::Instance.Get();
  auto* mine = person ? person->node().Get<NetView>() : nullptr;
  const auto* theirs = selected ? selected->Get<NetView>() : nullptr;
  if (mine && theirs && theirs->id()) mine->Keep(LineRendererManager::DrawLine, theirs->id(), true);
  onSelectionChanged(before.Get(), selected);
}
