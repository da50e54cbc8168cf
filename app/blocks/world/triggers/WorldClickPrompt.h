#pragma once
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/people/pointing/QueltInteractable.h"

// Lets who stands near a thing click it without aiming: a prompt beside it, on the side of the viewer.
class WorldClickPrompt final : public Component {
 public:
  static constexpr float AimAngle = 35;  // degrees
  Ref<WorldPointerListener> owner;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  float Distance() const;
  bool Close() const;
  void Place();
  void Say();
  bool Solid();
  void Available(bool& may);
  void Area(Bounds& area);

  Ref<QueltInteractable> use_;
  Ref<Node> anchor_;
  Bounds area_;
  bool hasArea_ = false;
  double nextPlace_ = 0;
};
