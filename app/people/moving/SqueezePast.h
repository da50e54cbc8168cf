#pragma once
#include "engine/physics/Mover.h"

// On what people squeeze past when they push against it: a chair, an open door's leaf.
class LetsPast final : public Component {};

// Between a table, a chair and a wall, nobody is caught: whoever pushes against something that lets people past, and
// doesn't get on, is soon through.
class SqueezePast final : public Component {
 public:
  void OnStart() override;
  void OnFrame() override;

 private:
  void OnBump(const Mover::Bump& bump);
  Ref<Mover> walker_;
  std::vector<Ref<Collider>> past_;  // they hold up nobody until the person has left them
  double heldSince_ = -1, heldAt_ = -1;
};
