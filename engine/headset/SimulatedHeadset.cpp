#include "engine/headset/SimulatedHeadset.h"

#include "engine/input/Input.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

SimulatedHeadset::SimulatedHeadset() {
  now.worn = true;
  now.head.position = {0, 1.6f, 0};
  for (Hand side : {Hand::Left, Hand::Right}) {
    Controller& made = hand(side);
    made.connected = made.tracked = true;
    made.position = {side == Hand::Left ? -0.2f : 0.2f, 1.2f, 0.35f};
  }
}

void SimulatedHeadset::Point(Hand side, Vector3 at) {
  hand(side).rotation = Quaternion::Looking(at - hand(side).position);
}

void SimulatedHeadset::ShowEyes(int width, int height) {
  eyes_.clear();
  if (width <= 0) return;
  const float side = static_cast<float>(width) / static_cast<float>(height);
  for (int eye = 0; eye < 2; ++eye) {
    const float inwards = eye ? -0.15f : 0.15f;  // an eye sees further outwards than past the nose
    TargetOptions options;
    options.samples = 4;
    eyes_.push_back(
        {.left = -side - inwards, .right = side - inwards, .target = Make<RenderTarget>(width, height, options)});
  }
}

std::span<const HeadsetEye> SimulatedHeadset::Eyes() {
  for (size_t eye = 0; eye < eyes_.size(); ++eye) {
    const Vector3 aside = Right * (eye ? BetweenEyes / 2 : -BetweenEyes / 2);
    eyes_[eye].pose = {now.head.position + now.head.rotation * aside, now.head.rotation};
  }
  return eyes_;
}

namespace {

// The way along a ray to the first thing that a hand could point at, in the interface or in the room.
float FarIn(const Ray& ray) {
  constexpr float Nothing = 5, Farthest = 40;  // metres
  if (const Hit hit = Hits::FirstAlong(ray)) return Distance(ray.origin, hit.place) / ray.direction.Length();
  static const uint32_t things =
      ~Layers::Mask({"Ignore Raycast", "UI", "Player", "LocalAvatarBody", "LocalAvatarHead"});
  Physics::Hit hits[16];
  const size_t count = Physics::CastAll(ray, hits, Farthest, {things, Physics::Filter::Count});
  float first = Farthest;
  for (const Physics::Hit& hit : std::span(hits, count)) {
    if (hit.collider->kind() != Collider::Kind::Mover && (!hit.collider->trigger() || WorldPointer::Answers(hit)))
      first = std::min(first, hit.distance);
  }
  return first < Farthest ? first / ray.direction.Length() : Nothing;
}

}  // namespace

void SimulatedHeadset::PlayWithMouseAndKeys(bool typing) {
  constexpr float Arm = 0.75f, BeforeThing = 0.04f, WristByNotch = 12;  // metres from the chest; degrees
  const Mouse* mouse = Mouse::Real();
  if (mouse && mouse->Held(Mouse::RightButton)) {
    look_ += mouse->movement() * 0.2f;
    look_.y = std::clamp(look_.y, -85.0f, 85.0f);
  }
  const auto held = [typing](Key one) { return !typing && (Keyboard::Held(one) || Keyboard::WentDown(one)); };
  const auto key = [&](Key one) { return held(one) ? 1.0f : 0.0f; };
  const Vector2 way{key(Key::D) - key(Key::A), key(Key::W) - key(Key::S)};
  const bool steps = held(Key::LeftShift);
  Quaternion heading = Quaternion::Euler({0, look_.x, 0});
  now.head.rotation = Quaternion::Euler({-look_.y, look_.x, 0});
  if (steps) now.head.position += heading * Vector3{way.x, 0, way.y} * (1.2f * std::min(Clock::RealDelta(), 0.1f));
  Controller &left = hand(Hand::Left), &right = hand(Hand::Right);
  Vector3 chest{now.head.position.x, now.head.position.y - 0.4f, now.head.position.z};
  left.position = chest + heading * Vector3{-0.25f, -0.1f, 0.3f};
  right.position = chest + heading * Vector3{0.2f, 0.2f, 0.35f};  // its ray passes over the keyboard that hangs there
  left.rotation = heading;
  if (held(Key::T)) {  // as one looks at a watch
    left.position = now.head.position + now.head.rotation * Vector3{-0.06f, -0.12f, 0.4f};
    left.rotation = now.head.rotation * Quaternion::Euler({0, 90, 0});
    right.position =
        now.head.position + now.head.rotation * Vector3{0.25f, -0.25f, 0.1f};  // it points at the menu there
  }
  const bool grips = held(Key::E), closes = grips && right.grip == 0;
  const float notches = mouse ? mouse->scroll().y / 120 : 0;
  if (const Camera* camera = Camera::Main(); camera && mouse) {
    // The hand points at what the mouse is over, given in the space of the head.
    const Ray ray = camera->Through(mouse->position());
    if (right.grip == 0) aimsAt_ = FarIn(ray);  // what a hand holds moves with the mouse, and is nothing to aim at
    const Vector3 seen = ray.At(aimsAt_) - camera->node().position();
    const Vector3 at = now.head.position + now.head.rotation * (camera->node().rotation().Inverse() * seen);
    Point(Hand::Right, at);
    if (closes) {
      const float away = Distance(right.position, at);
      reach_ = away < Arm ? std::max(away - BeforeThing, 0.0f) : 0;
      wrist_ = 0;
    }
    if (grips) {
      wrist_ += notches * WristByNotch;
      right.position += right.rotation * Forward * reach_;
      right.rotation = right.rotation * Quaternion::Around(Forward, wrist_);
    }
  }
  left.stick = steps ? Vector2{} : way;
  // The wheel doesn't push so far that it would aim for a teleport.
  const float wheel = grips ? 0 : std::clamp(notches, -1.0f, 1.0f) * 0.6f;
  right.stick = {key(Key::Right) - key(Key::Left), held(Key::Up) ? 1 : wheel};
  right.trigger = mouse && (mouse->Held() || mouse->WentDown()) ? 1 : 0;
  left.trigger = key(Key::Z);
  left.grip = key(Key::Q);
  right.grip = grips ? 1 : 0;
  left.primary = held(Key::F);
  left.secondary = held(Key::X);
  right.primary = held(Key::R) || held(Key::Space);
  right.secondary = held(Key::C);
  left.menu = held(Key::Tab);
}
