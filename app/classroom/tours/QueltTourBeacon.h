#pragma once
#include <memory>

#include "app/activity/guides/GuideArrow.h"
#include "engine/animation/Tween.h"
#include "engine/render/Material.h"

class Mesh;

namespace Quelt::Tutorial {

// A ring of light on the ground with a column above it, where somebody is to go. While it is out of view, an arrow
// points there. It bursts when they have done it.
class QueltTourBeacon final : public Component {
 public:
  static constexpr float RingRadius = 0.9f;  // metres, at its usual size
  static QueltTourBeacon& Create(Node& parent);

  void ShowAt(Vector3 ground, float radius, Node* thing);  // which one uses there, if any
  void Burst();
  void Hide();

  void OnCreate() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  Node& Part(const char* name, const Own<Mesh>& mesh, const Own<Material>& material);
  void FadeTo(float value, float seconds, bool thenHide);
  void SetFade(float value);
  void SetGoal(Node* thing);
  Own<Material> ringMat_, columnMat_;
  Ref<Node> ring_, goal_;
  Ref<Tween> fade_;
  Live<float> shown_;
  Live<std::unique_ptr<Creator::GuideArrow>> arrow_;
  bool leads_ = false;  // they are still on their way
};

}  // namespace Quelt::Tutorial
