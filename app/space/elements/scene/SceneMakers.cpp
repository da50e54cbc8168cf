/*
 * Tells who may edit the open scene by a value that the network holds for each person; PlaceNew
 * asks MayPlace first, which shows a warning when it refuses.
 */
#include "app/space/elements/scene/SceneMakers.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/network/hub/QueltCreatorNet.h"

using Net = Quelt::Creator::QueltCreatorNet;

bool SceneMakers::Includes(const RoomPlayer* person) { return person && Net::Info(person, Right) == "True"; }
bool SceneMakers::IncludesMe() { return !Net::Online() || Includes(Net::Me()); }

bool SceneMakers::MayPlace() {
  if (IncludesMe()) return true;
  Quelt::UI::QueltToasts::ShowKey("edit.rightGone", Quelt::UI::ToastKind::Warning);
  return false;
}
