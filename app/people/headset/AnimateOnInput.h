#pragma once
#include <string>
#include <vector>

#include "engine/input/InputAction.h"
#include "engine/scene/Node.h"

// Poses the fingers of a hand model by what its controller does: each finger has the same named poses, and inputs whose
// names contain "Grab" or "Pinch" choose among them.
// Nothing in the program uses it now. It stays for models of hands that bring such poses.
class AnimateOnInput final : public Component {
 public:
  struct Input {
    std::string animationPropertyName;
    Own<InputAction> action;
  };
  struct Pose {  // of one finger: the angles of each joint that takes part, in degrees
    std::string name;
    struct Joint {
      bool used = true;
      Vector3 angles;
    } joints[4];
  };
  struct Finger {
    std::string name;
    std::vector<Pose> poses;
  };
  static constexpr size_t MostFingers = 5;

  std::vector<Input> animationInputs;
  std::vector<Ref<Node>> fingers;  // the first joint of each
  std::vector<Finger> bends;       // in the same order
  bool leftHand = true;
  int neg = 1;  // -1 mirrors the poses, for the other hand

  void BendFingers(std::string_view pose);  // in any case; one that nobody knows changes nothing
  void BendFingers(size_t pose);
  void CopyCurrentFingersPositions();  // as another pose of every finger
  void OnFrame() override;
};
