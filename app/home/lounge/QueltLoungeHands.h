#pragma once
#include "engine/input/Controllers.h"
#include "engine/render/Material.h"
#include "engine/scene/Node.h"

// A glove on a controller, for as long as its wearer has no body yet. Its fingers close as the controller is pressed.
class QueltLoungeHands final : public Component {
 public:
  enum class Drive : uint8_t { Thumb, Trigger, Grip };
  struct Finger {
    std::vector<Ref<Node>> joints;  // the knuckle first
    std::vector<Quaternion> rest;
    std::vector<float> bend;  // degrees when it is closed
    Drive drive;
  };
  static QueltLoungeHands& Create(Node& controller, Hand side, const Own<Material>& glove, const Own<Material>& cuff);
  const std::vector<Finger>& fingers() const { return fingers_; }

  void OnFrame() override;

 private:
  void Build(const Own<Material>& glove, const Own<Material>& cuff);
  void AddFinger(const Own<Material>& glove, Vector3 knuckle, float segment, Drive drive,
                 const std::vector<float>& bend, Vector3 lay);
  std::vector<Finger> fingers_;
  Hand side_ = Hand::Left;
  float now_[3] = {0, 0, 0};  // by drive, 0 open to 1 closed
};
