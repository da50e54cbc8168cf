/*
 * Keeps the wearer, the room around them and their body in step. The head moves by itself within
 * the room, so placing somebody means moving the room until the head is where it should be. Feet
 * and Yaw are worked out from the head whenever they are asked for, and placing, fitting the body
 * and sending the pose build on it too. Being in a room and not seated is what switches the body
 * on.
 */
#include "app/people/headset/QueltXRRig.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/headset/QueltComfort.h"
#include "app/people/headset/QueltComfortEffects.h"
#include "app/people/headset/QueltXRMoves.h"
#include "app/people/moving/Passage.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/headset/Headset.h"
#include "engine/physics/Mover.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"

namespace {

constexpr float StandRadius = 0.2f;  // metres
constexpr float Jump = 0.5f;         // metres: whoever is put further away doesn't see the way

}  // namespace

void QueltXRRig::OnCreate() {
  Current = this;
  origin_ = Ref<HeadsetOrigin>(node().Below<HeadsetOrigin>());
  if (origin_) body_ = Ref<Mover>(origin_->node().Get<Mover>());
  if (Camera* head = Head()) {
    head->layers &= ~Layers::Mask({"LocalAvatarHead", "Map"});
    effects_ = head->node().Add<QueltComfortEffects>([this](QueltComfortEffects& made) { made.rig = this; });
  }
  moves_ = node().Add<QueltXRMoves>([this](QueltXRMoves& made) { made.rig = this; });
}

// ---- how they stand

void QueltXRRig::SetInRoom(bool inRoom) {
  inRoom_ = inRoom;
  seated_ = false;
  seat_->clear();
  if (!inRoom) moves_->StandUp();
  moves_->StopFalling();
  moves_->WasPut();
  FitBody();
}

void QueltXRRig::SetSeated(bool seated, float seatHeight) {
  seatHeight_ = std::clamp(seatHeight, LowestSeat, HighestSeat);
  SetSeated(seated);
}

void QueltXRRig::SetSeated(bool seated) {
  seated_ = seated;
  // Forgotten when getting up as well, or PassesThrough would go on letting rays through a chair
  // nobody sits on.
  seat_->clear();
  if (seated) {
    moves_->StandUp();
    NoteSeat();
  }
  moves_->StopFalling();
  FitBody();
}

void QueltXRRig::NoteSeat() {
  Collider* around[32];
  const Vector3 feet = Feet(), head = Head() ? Head()->node().position() : feet + Up;
  // The capsule's lower end reaches 0.15 m below the feet (0.3 - 0.45), so it touches the floor
  // too, which the size test below has to sort out.
  const size_t count = Physics::TouchCapsule(feet + Up * 0.3f, head, 0.45f, around, {SolidLayers()});
  for (size_t i = 0; i < count; ++i) {
    // Floors and walls are no seats: they reach far.
    const Vector3 size = around[i]->bounds().size();
    if (std::max(size.x, size.z) < 3) seat_->push_back(Ref<Collider>(around[i]));
  }
}

void QueltXRRig::TeleportTo(Vector3 feet, float yaw) {
  // Listeners are told before anything moves, so they still find the wearer at the old place.
  // PutAt alone doesn't tell them.
  Passage::BeforeMove.Get()();
  PutAt(feet, yaw);
}

void QueltXRRig::PutAt(Vector3 feet, float yaw) {
  // One NaN or infinity spoils the sum, so a single test covers all four numbers, and the rig
  // stays put.
  if (!std::isfinite(feet.x + feet.y + feet.z + yaw)) return;
  const Camera* head = Head();
  if (!head) {
    node().SetPosition(feet);
    return node().SetRotation(Quaternion::Euler({0, yaw, 0}));
  }
  const bool stands = body_ && body_->enabled();
  // The body is off while its node is moved directly, and comes back only if it was on before.
  if (stands) body_->SetEnabled(false);
  Node& room = origin_->node();
  const Vector3 before = Feet(), eyes = head->node().position();
  const Quaternion turn = Quaternion::Around(Up, WrapDegrees(yaw - Yaw()));
  // Turning about the eyes keeps the wearer in place: with the eyes at x 1, z 0, the room at 0, 0
  // and a quarter turn to the right, the room goes to 1, 1 and the feet stay.
  room.SetPosition(eyes + turn * (room.position() - eyes));
  room.SetRotation(turn * room.rotation());
  room.SetPosition(room.position() + feet - Feet());
  if (stands) body_->SetEnabled(true);
  moves_->StopFalling();
  const float moved = (feet - before).Length();
  // Turning on the spot moves 0 m and does neither. A move of 0.3 m counts as being put, and 2 m
  // blinks as well.
  if (moved > 0.05f) moves_->WasPut();
  if (moved > Jump) effects_->Blink();
}

bool QueltXRRig::Grounded() const { return !moves_ || moves_->Grounded(); }

// The body stands below the head, however its wearer walks about in their own room.
void QueltXRRig::FitBody() {
  if (!body_) return;
  const bool stands = inRoom_ && !seated_;
  if (stands && Head()) {
    const Vector3 eyes = origin_->node().world().Inverse().Point(Head()->node().position());
    const float height = std::max(eyes.y, LowestBody);
    const Vector3 center{eyes.x, height / 2 + body_->skin, eyes.z};
    // While the body is on, shifts of up to 5 mm are let be. A body that is off gets its shape
    // first and is switched on after it.
    if (!body_->enabled() || Distance(center, body_->center()) > 0.005f) body_->SetShape(center, StandRadius, height);
  }
  if (body_->enabled() != stands) body_->SetEnabled(stands);
}

// ---- where they are

Vector3 QueltXRRig::Stands() const { return moves_ && moves_->Lost() ? moves_->FreeFeet() : Feet(); }

Vector3 QueltXRRig::Feet() const {
  const Camera* head = Head();
  if (!head) return node().position();
  const Vector3 eyes = head->node().position();
  return {eyes.x, origin_->node().position().y, eyes.z};
}

float QueltXRRig::Yaw() const {
  const Node& looks = Head() ? Head()->node() : node();
  const Vector3 ahead = looks.forward();
  // Looking straight up or down leaves hardly any direction along the floor for atan2 to work
  // with.
  if (ahead.x * ahead.x + ahead.z * ahead.z < 1e-6f) return looks.rotation().ToEuler().y;
  const float yaw = std::atan2(ahead.x, ahead.z) * ToDegrees;
  // Looking along -x gives -90 from atan2, which becomes 270.
  return yaw < 0 ? yaw + 360 : yaw;
}

// As if the body stood right below the head: it may have been left behind on the near side of a wall.
bool QueltXRRig::TryGetPose(const Node& root, Quelt::XR::RigPose& pose) {
  pose = {};
  const Camera* head = Head();
  if (!head || !Headset::Tracked()) return false;
  // Shifts the parts as if the wearer's feet were at root: with root at x 2 and the feet at x 3, a
  // head at x 3 is taken at x 2.
  const Vector3 aside = root.position() - Feet();
  const Matrix4 toRoot = root.world().Inverse();
  const Quaternion turn = root.rotation().Inverse();
  const auto take = [&](const Node& part, Vector3& place, Quaternion& turned) {
    place = toRoot.Point(part.position() + aside);
    turned = turn * part.rotation();
  };
  take(head->node(), pose.HeadPosition, pose.HeadRotation);
  if (const Node* left = LeftHand()) {
    take(*left, pose.LeftPosition, pose.LeftRotation);
    pose.LeftTracked = left->shown();
  }
  if (const Node* right = RightHand()) {
    take(*right, pose.RightPosition, pose.RightRotation);
    pose.RightTracked = right->shown();
  }
  const Controller &left = Controller::Of(Hand::Left), &right = Controller::Of(Hand::Right);
  pose.LeftGrip = left.grip;
  pose.LeftTrigger = left.trigger;
  pose.RightGrip = right.grip;
  pose.RightTrigger = right.trigger;
  pose.Crouched = moves_->Crouched();
  // Two bits are kept, so the number starts over after 3: a count of 5 gives 1.
  pose.Wearer = static_cast<uint8_t>(Headset::TimesWorn() & 3);
  return true;
}

void QueltXRRig::ShowControllerModels(bool show) {
  for (Hand hand : {Hand::Left, Hand::Right}) {
    if (Node* model = HandOf(hand) ? HandOf(hand)->Child("Model") : nullptr) model->SetActive(show);
  }
}

// ---- what is in their way

uint32_t QueltXRRig::SolidLayers() {
  static const uint32_t solid =
      ~Layers::Mask({"UI", "Ignore Raycast", "LocalAvatarHead", "LocalAvatarBody", "Player", "ChatBot", "Map"});
  return solid;
}

bool QueltXRRig::PassesThrough(const Collider& collider) const {
  const Node& thing = collider.node();
  if (collider.kind() == Collider::Kind::Mover || thing.IsBelow(node()) || thing.Above<PlayerNetworkSetup>())
    return true;
  const auto* held = thing.Above<QueltNetworkTransform>();
  return (held && held->IsHeld()) || std::ranges::any_of(*seat_, [&](const auto& one) { return one == &collider; });
}
