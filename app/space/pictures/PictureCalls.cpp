/*
 * Registers two calls with the element's network view and passes them on to the picture below its
 * node. Without a view nothing is registered.
 */
#include "app/space/pictures/PictureCalls.h"

#include "app/network/NetView.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "base/Log.h"

void PictureCalls::OnCreate() {
  NetView* view = node().Get<NetView>();
  if (!view) return;
  view->view().calls.Add("RPC_GrowImage", this, &PictureCalls::RPC_GrowImage);
  view->view().calls.Add("RPC_MinimizeImage", this, &PictureCalls::RPC_MinimizeImage);
}

void PictureCalls::RPC_GrowImage() {
  if (auto* picture = node().Below<ViewImageOnClick>()) return picture->Grow();
  Log::Warning("[RPC_GrowImage] No ViewImageOnClick on '" + node().name + "'. Block targeted a non-image object?");
}

void PictureCalls::RPC_MinimizeImage() {
  if (auto* picture = node().Below<ViewImageOnClick>()) picture->ForgetGrow();
  ViewImageOnClick* shown = ViewImageOnClick::LastGrown.Get();
  // If the picture last grown is not below this node, the viewer stays open for it. With none
  // remembered, it closes.
  bool others = shown && !shown->node().IsBelow(node());
  if (ViewImageOnClickManager::IsOpen() && !others) ViewImageOnClickManager::Instance->Close();
}
