#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/scene/Node.h"

class Animator;
class PlayerMovement;

// A person in the room: the one who plays here, or somebody else's copy. Wears an avatar, and is found by all who
// look for people.
class PlayerNetworkSetup final : public Component {
 public:
  static inline PerRun<Ref<PlayerNetworkSetup>> Instance;         // who plays here
  static inline PerRun<std::vector<Ref<PlayerNetworkSetup>>> Live;  // everybody who is here

  bool mine = false;      // played on this device
  bool isFrozen = false;  // by a moderator: neither moves nor falls
  bool avatarLoaded = false;
  Ref<Camera> cam;
  Ref<Node> avatarUI;  // the board with the name, above the head
  Event<Node&> onPlayerLoaded;  // with the top of the head, each time an avatar is worn

  Node* model() const { return model_.Get(); }
  Node* head() const { return head_.Get(); }
  void Wear(Node& model);
  void TakeOff();

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  Ref<Node> model_, head_;
};
