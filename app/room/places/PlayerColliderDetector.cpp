/*
 * Turns contacts with one's own player into events, directly or through an InstantPopup. Contacts
 * of other people are passed over, so things happen on the device of whoever walked in.
 */
#include "app/room/places/PlayerColliderDetector.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/places/InstantPopup.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc;

void PlayerColliderDetector::OnCreate() { node().Need<Contacts>().began.Listen(this, &PlayerColliderDetector::Came); }

void PlayerColliderDetector::Came(const Contact& contact) {
  if (contact.other.Ended() || !canActivatePopUpAgain) return;
  const auto* person = contact.other.node().Above<PlayerNetworkSetup>();
  if (!person || !person->mine) return;
  if (!useConfirm) return EventToTrigger(contact.other.node());
  canActivatePopUpAgain = false;
  // The five seconds run from the question, not from its answer.
  Run(Pause());
  // The new popup enters itself as the instance in OnCreate, which the next line relies on.
  if (!InstantPopup::instance.Get()) node().Add<InstantPopup>();
  InstantPopup::instance->ShowPopUp(true, {this, [this] { confirmEvent(); }}, {this, [this] { declineEvent(); }},
                                    QueltLoc::Get(titlePopUp), QueltLoc::Get(descriptionPopUp));
}

Routine PlayerColliderDetector::Pause() {
  co_await RealSeconds(AskAgain);
  canActivatePopUpAgain = true;
}
