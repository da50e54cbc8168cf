/*
 * Passes on what QueltKit raises for the player here to the events of a component in a scene, from
 * OnEnable until OnDisable. A listener added in one must be stopped in the other.
 */
#include "app/activity/kit/QueltKitEvents.h"

#include "base/Text.h"

namespace Quelt::Creator {

void QueltKitEvents::OnEnable() {
  QueltKit::ClueAdded->Listen(this, &QueltKitEvents::OnAdded);
  QueltKit::PhotoTaken->Listen(this, &QueltKitEvents::OnTaken);
  QueltKit::Scanned->Listen(this, &QueltKitEvents::OnScanned);
  QueltKit::NoteChanged->Listen(this, &QueltKitEvents::OnWritten);
}

void QueltKitEvents::OnDisable() {
  QueltKit::ClueAdded->Stop(this);
  QueltKit::PhotoTaken->Stop(this);
  QueltKit::Scanned->Stop(this);
  QueltKit::NoteChanged->Stop(this);
}

void QueltKitEvents::OnAdded(const std::string& id) {
  // The event brings only the id; who found the clue stands in the book.
  const NoteClue* clue = QueltKit::Book().Clue(id);
  if (clue && clue->by == QueltCreatorNet::AccountOf(nullptr)) onClue(QueltCreatorNet::Me(), id);
}

void QueltKitEvents::OnTaken(const NotePhoto& photo) {
  onPhoto(QueltCreatorNet::Me(), photo.id, Text::Join(photo.subjects, ","));
}

}  // namespace Quelt::Creator
