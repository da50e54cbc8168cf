#include "engine/headset/SimulatedHeadset.h"

#include "engine/input/Input.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/render/Camera.h"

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
  const float side = static_cast<float>(width) / static_cast<float>(height);
  for (int eye = 0; eye < 2; ++eye) {
    const float inwards = eye ? -0.15f : 0.15f;  // an eye sees further outwards than past the nose
    TargetOptions options;
    options.samples = 4;
    eyes_.push_back({.left = -side - inwards,
                     .right = side - inwards,
                     .target = Make<RenderTarget>(width, height, options)});
  }
}

std::span<const HeadsetEye> SimulatedHeadset::Eyes() {
  for (size_t eye = 0; eye < eyes_.size(); ++eye) {
    const Vector3 aside = Right * (eye ? BetweenEyes / 2 : -BetweenEyes / 2);
    eyes_[eye].pose = {now.head.position + now.head.rotation * aside, now.head.rotation};
  }
  return eyes_;
}

void SimulatedHeadset::PlayWithMouseAndKeys() {
  const Mouse* mouse = Mouse::Real();
  if (mouse && mouse->Held(Mouse::RightButton)) {
    look_ += mouse->movement() * 0.2f;
    look_.y = std::clamp(look_.y, -85.0f, 85.0f);
  }
  Quaternion heading = Quaternion::Euler({0, look_.x, 0});
  now.head.rotation = Quaternion::Euler({-look_.y, look_.x, 0});
  Controller &left = hand(Hand::Left), &right = hand(Hand::Right);
  Vector3 chest{now.head.position.x, now.head.position.y - 0.4f, now.head.position.z};
  left.position = chest + heading * Vector3{-0.2f, 0, 0.35f};
  right.position = chest + heading * Vector3{0.2f, 0, 0.35f};
  left.rotation = heading;
  if (const Camera* camera = Camera::Main(); camera && mouse) {
    // At what is seen there, in the head's own space, whatever place its room has in the world.
    Ray ray = camera->Through(mouse->position());
    Hit hit = Hits::FirstAlong(ray);
    Vector3 seen = (hit ? hit.place : ray.At(5)) - camera->node().position();
    Point(Hand::Right, now.head.position + now.head.rotation * (camera->node().rotation().Inverse() * seen));
  }
  auto pressed = [](bool held) { return held ? 1.0f : 0.0f; };
  auto key = [&](Key one) { return pressed(Keyboard::Held(one)); };
  left.stick = {key(Key::D) - key(Key::A), key(Key::W) - key(Key::S)};
  right.stick = {0, std::clamp(mouse ? mouse->scroll().y / 120 : 0, -1.0f, 1.0f)};
  right.trigger = pressed(mouse && (mouse->Held() || mouse->WentDown()));
  left.grip = key(Key::Q);
  right.grip = key(Key::E);
  left.primary = Keyboard::Held(Key::F);
  right.primary = Keyboard::Held(Key::R);
  left.menu = Keyboard::Held(Key::Tab);
}
