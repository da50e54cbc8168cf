/*
 * Ties a toggle to the shared snap setting in both directions: its changes go to EditSurfaceSnap,
 * whose Changed event brings it up to date through Follow. On a node without a toggle, a left
 * click flips the setting instead.
 */
#include "app/making/editing/handles/QueltSnapSwitch.h"

#include "app/making/editing/handles/EditSurfaceSnap.h"

using Quelt::Editing::EditSurfaceSnap;

namespace Quelt::UI {

void QueltSnapSwitch::Attach(Node* onto) {
  if (onto) onto->Need<QueltSnapSwitch>();
}

void QueltSnapSwitch::OnCreate() {
  chip_ = Ref<Toggle>(node().Get<Toggle>());
  if (!chip_) return;
  // Drops whatever listened to this toggle before, so that from here on it only switches snapping.
  chip_->changed.Clear();
  chip_->changed.Listen(Action<bool>(this, &EditSurfaceSnap::SetEnabled));
  EditSurfaceSnap::Changed->Listen(this, &QueltSnapSwitch::Follow);
  Follow();
}

void QueltSnapSwitch::Follow() { chip_->SetQuietly(EditSurfaceSnap::Enabled()); }

void QueltSnapSwitch::OnPointerClick(PointerEvent& event) {
  if (!chip_ && event.button == PointerEvent::Left) EditSurfaceSnap::SetEnabled(!EditSurfaceSnap::Enabled());
}

}  // namespace Quelt::UI
