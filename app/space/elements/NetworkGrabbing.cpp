#include "app/space/elements/NetworkGrabbing.h"

#include "app/space/elements/RuntimeMadeObject.h"

void NetworkGrabbing::OnCreate() {
  NetView* net = node().Get<NetView>();
  if (!net) return;
  RoomView& view = net->view();
  view.SetTaking(RoomView::Taking::RoomAnswers);
  view.Given.Listen(this, &NetworkGrabbing::OnGiven);
  view.Refused.Listen(this, &NetworkGrabbing::OnRefused);
  view.calls.Add("StartNetworkGrabbing", this, &NetworkGrabbing::StartNetworkGrabbing);
  view.calls.Add("StopNetworkGrabbing", this, &NetworkGrabbing::StopNetworkGrabbing);
}

void NetworkGrabbing::OnSelectedEntered() {
  NetView* net = node().Get<NetView>();
  if (!net) return Take(true);
  TransferOwnership();  // first: only who has a thing says that he holds it
  net->Keep("StartNetworkGrabbing");
}

void NetworkGrabbing::OnSelectedExited() {
  NetView* net = node().Get<NetView>();
  if (!net) return Take(false);
  net->Keep("StopNetworkGrabbing");
}

void NetworkGrabbing::TransferOwnership() {
  NetView* net = node().Get<NetView>();
  if (net && !net->IsMine()) net->view().AskForIt();
}

void NetworkGrabbing::Take(bool held) {
  held_ = held;
  HeldChanged();
}

void NetworkGrabbing::OnGiven(RoomPlayer*) {
  auto* element = node().Get<RuntimeMadeObject>();
  if (element && element->beingDeleted && node().Get<NetView>()->IsMine()) element->DeleteOurs();
}

void NetworkGrabbing::OnRefused() {
  auto* element = node().Get<RuntimeMadeObject>();
  if (element && element->beingDeleted) element->KeepAfterAll();
}
