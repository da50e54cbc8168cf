/*
 * Registers its calls on the view of its own node and passes each on to the view whose number
 * comes as the first argument. Most go through Play, which runs the thing's own call on this
 * device; media commands go straight to ElementMedia. A number that no view has is ignored.
 */
#include "app/blocks/pages/ObjectCalls.h"

#include "app/network/Multiplayer.h"
#include "app/space/media/ElementMedia.h"
#include "app/space/models/ModelClips.h"

void ObjectCalls::OnCreate() {
  Calls& calls = node().Need<NetView>().view().calls;
  calls.Add("RPC_SetGravity", this, &ObjectCalls::RPC_SetGravity);
  calls.Add("RPC_SetKinematic", this, &ObjectCalls::RPC_SetKinematic);
  calls.Add("RPC_SetSolid", this, &ObjectCalls::RPC_SetSolid);
  calls.Add("RPC_SetParent", this, &ObjectCalls::RPC_SetParent);
  calls.Add("RPC_MediaPlayerCommand", this, &ObjectCalls::RPC_MediaPlayerCommand);
  calls.Add("RPC_AnimationCommand", this, &ObjectCalls::RPC_AnimationCommand);
}

template <class... Args>
void ObjectCalls::Play(int32_t viewId, std::string_view call, const Args&... args) {
  NetView* thing = NetView::Find(viewId);
  if (!thing) return;
  const SentBy now{.at = static_cast<uint64_t>(Multiplayer::Client().Seconds() * 1000), .view = &thing->view()};
  // The name gets the ByPlay prefix in front, and the arguments are packed as room values. The
  // time is in milliseconds: 12.5 seconds become 12500.
  thing->view().calls.Run(std::string(Calls::ByPlay).append(call), RoomList{RoomValue(args)...}, now);
}

void ObjectCalls::RPC_SetGravity(int32_t viewId, bool useGravity) {
  Play(viewId, "RPC_Set_Object_Gravity", useGravity);
}

void ObjectCalls::RPC_SetKinematic(int32_t viewId, bool isKinematic) {
  Play(viewId, "RPC_Set_Object_Kinematic", isKinematic);
}

// The thing's call asks for a trigger, the opposite of solid, so true is passed on as false.
void ObjectCalls::RPC_SetSolid(int32_t viewId, bool solid) { Play(viewId, "RPC_Set_Object_Trigger", !solid); }

void ObjectCalls::RPC_SetParent(int32_t childViewId, int32_t parentViewId) {
  // 0 goes through without a lookup. Any other parent must be found, or the child is left as it
  // is.
  if (parentViewId == 0 || NetView::Find(parentViewId)) Play(childViewId, "RPC_Set_Object_Parent", parentViewId);
}

void ObjectCalls::RPC_MediaPlayerCommand(int32_t viewId, const std::string& action) {
  const NetView* thing = NetView::Find(viewId);
  auto* media = thing ? thing->node().Get<ElementMedia>() : nullptr;
  if (!media) return;
  // Play and Resume do the same. Unmute sets the gain to 1, not to what it was before Mute. An
  // unknown action changes nothing.
  if (action == "Play" || action == "Resume") media->Run(true);
  if (action == "Pause") media->Run(false);
  if (action == "Stop") media->StopHere();
  if (action == "Mute" || action == "Unmute") media->SetLocalGain(action == "Mute" ? 0 : 1);
}

void ObjectCalls::RPC_AnimationCommand(int32_t viewId, const std::string& action, const std::string& animationName) {
  Play(viewId, ModelClips::Command, action, animationName);
}
