#pragma once
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

class QueltInspect;

// What who wears a headset looks at closely: a copy of the thing that floats to them, lies in their hand while they
// hold its grip, and flies back into the thing. Nobody else sees it, and there is one at most.
class QueltInspectCopy final : public Component {
 public:
  static constexpr float HandSize = 0.3f, FarAway = 2.5f;  // metres
  static constexpr double WaitSeconds = 10, ReturnSeconds = 0.45, ShrinkSeconds = 0.12;

  static bool Offer(QueltInspect& thing, bool trying);  // false: nothing is drawn of it
  static bool TakeInHand(QueltInspect& thing, bool leftHand);
  static void SendBack();
  static void LetGoOf(const QueltInspect& thing);  // at once
  static bool Active();
  static QueltInspectCopy* Current();

  enum class Phase : uint8_t { Floating, Held, Returning };
  Phase phase() const { return phase_; }
  float scale() const { return node().localScale().x; }

  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  static QueltInspectCopy* Make(QueltInspect& thing);
  void Begin(Phase phase);
  void Grab(bool leftHand);
  void Float();
  void Hold();
  void Return();
  void Place(Vector3 to, Quaternion turned, float scale, float share);
  float Half() const { return heldScale_ * size_ / 2; }

  Ref<QueltInspect> thing_;
  Ref<QueltWorldPrompt> prompt_;
  Live<std::vector<Renderer::Hide>> hidden_;    // the thing itself, as long as its copy is away from it
  Live<std::optional<Presence::Limit>> hides_;  // and what stands beside it
  Phase phase_ = Phase::Floating;
  bool leftHand_ = false, trying_ = false;
  float size_ = 1, heldScale_ = 1, fromScale_ = 1;
  double since_ = 0;  // seconds in this phase
  Vector3 floatAt_, stoodAt_, from_;
  Quaternion fromTurned_, inHand_;
};

}  // namespace Quelt::Creator
