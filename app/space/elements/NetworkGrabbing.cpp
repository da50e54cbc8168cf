/*
 * Asks the room for an element and finishes a pending deletion once the answer comes.
 * TransferOwnership only sends the request; OnGiven or OnRefused takes it from there, and both act
 * only on an element marked `beingDeleted`.
 */
#include "app/space/elements/NetworkGrabbing.h"

#include "app/space/elements/RuntimeMadeObject.h"

void NetworkGrabbing::OnCreate() {
  NetView* net = node().Get<NetView>();
  if (!net) return;
  RoomView& view = net->view();
  view.SetTaking(RoomView::Taking::RoomAnswers);
  view.Given.Listen(this, &NetworkGrabbing::OnGiven);
  view.Refused.Listen(this, &NetworkGrabbing::OnRefused);
}

void NetworkGrabbing::TransferOwnership() {
  NetView* net = node().Get<NetView>();
  if (net && !net->IsMine()) net->view().AskForIt();
}

void NetworkGrabbing::OnGiven(RoomPlayer*) {
  auto* element = node().Get<RuntimeMadeObject>();
  // It may have been given to somebody else, hence the check that it is ours.
  if (element && element->beingDeleted && node().Get<NetView>()->IsMine()) element->DeleteOurs();
}

void NetworkGrabbing::OnRefused() {
  auto* element = node().Get<RuntimeMadeObject>();
  if (element && element->beingDeleted) element->KeepAfterAll();
}
