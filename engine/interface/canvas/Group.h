#pragma once
#include "engine/scene/Node.h"

// Told when a group above its node changed whether it may be used.
class GroupHandler {
 public:
  virtual ~GroupHandler() = default;
  virtual void OnGroupChanged() = 0;
};

// Fades, disables or lets through everything on its node and below.
class Group final : public Component {
 public:
  float alpha() const { return alpha_; }
  bool interactable() const { return interactable_; }
  bool blocksHits() const { return blocksHits_; }
  bool ignoresParents() const { return ignoresParents_; }
  void SetAlpha(float alpha);  // multiplied down the tree; does not stop hits
  void SetInteractable(bool interactable);
  void SetBlocksHits(bool blocks);
  void SetIgnoresParents(bool ignores);

  // The values of all groups from the node upwards, put together.
  struct Sum {
    float alpha = 1;
    bool interactable = true, blocksHits = true;
  };
  static Sum Of(const Node& node);

  void OnEnable() override;
  void OnDisable() override { OnEnable(); }

 private:
  void Changed();
  float alpha_ = 1;
  bool interactable_ = true, blocksHits_ = true, ignoresParents_ = false;
};
