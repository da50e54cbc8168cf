/*
 * Builds the nodes for a wearer's head and hands and moves them to the poses that Headset gives.
 * The component follows once when it is created and then at each `moved`. Those poses are local to
 * the offset node, so moving the origin takes the wearer along with all that is tracked.
 */
#include "engine/headset/HeadsetRig.h"

#include "engine/headset/Headset.h"
#include "engine/physics/Mover.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"

void HeadsetOrigin::OnCreate() {
  Current = this;
  Headset::moved().Listen(this, &HeadsetOrigin::Follow);
  Follow();
}

void HeadsetOrigin::Follow() {
  // Without a tracked head the nodes keep their last poses.
  if (!Headset::Tracked()) return;
  // Without a known floor, heights count from the head at the start: with a lift of 0.3 the offset
  // stands at 1.9 metres, with a floor at 0.3.
  if (offset) offset->SetLocalPosition({0, (Headset::KnowsFloor() ? 0 : EyeHeight) + lift, 0});
  auto put = [](Node& node, Vector3 place, Quaternion turn) { node.SetLocalPose(place, turn, node.localScale()); };
  if (head) put(head->node(), Headset::Head().position, Headset::Head().rotation);
  for (Hand side : {Hand::Left, Hand::Right}) {
    Node* hand = (side == Hand::Left ? left : right).Get();
    if (!hand) continue;
    const Controller& controller = Controller::Of(side);
    hand->SetActive(controller.tracked);
    if (controller.tracked) put(*hand, controller.position, controller.rotation);
  }
}

void HeadsetRig::Build(Node& rig) {
  Node& origin = rig.AddChild("XR Origin");
  Node& offset = origin.AddChild("Camera Offset");
  offset.SetLocalPosition({0, HeadsetOrigin::EyeHeight, 0});
  Node& head = offset.AddChild("Main Camera");
  head.tag = "MainCamera";
  Camera& camera = head.Add<Camera>([](Camera& made) { made.near = 0.05f; });
  origin.Add<Mover>([](Mover& body) {
    body.SetShape({0, 0.9f, 0}, 0.2f, 1.7f);
    body.SetEnabled(false);  // until its wearer stands in a room
  });
  origin.Add<HeadsetOrigin>([&](HeadsetOrigin& made) {
    made.offset = offset;
    made.head = camera;
    made.left = offset.AddChild("Left Controller");
    made.right = offset.AddChild("Right Controller");
  });
}

void HeadsetRig::Begin() { Templates::Add("QUELT/VR/QueltXRRig", Build); }
