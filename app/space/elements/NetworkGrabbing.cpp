#include "app/space/elements/NetworkGrabbing.h"

#include "app/network/BundleSpawner.h"
#include "app/space/elements/RuntimeMadeObject.h"

void NetworkGrabbing::OnCreate() {
  NetView* view = node().Get<NetView>();
  if (!view) return;
  view->view().Asked.Listen(this, &NetworkGrabbing::OnAsked);
  view->view().Given.Listen(this, &NetworkGrabbing::OnGiven);
}

void NetworkGrabbing::OnAsked(RoomPlayer& by) { node().Get<NetView>()->view().GiveTo(by.actor); }

void NetworkGrabbing::OnGiven(RoomPlayer*) {
  auto* element = node().Get<RuntimeMadeObject>();
  if (element && element->beingDeleted && node().Get<NetView>()->IsMine())
    return BundleSpawner::Instance->DeleteObject(node());
}
