#pragma once
#include "app/activity/hands/TakeableThings.h"
#include "app/people/pointing/QueltFocusHighlight.h"
#include "engine/input/Controllers.h"
#include "engine/physics/Physics.h"

namespace Quelt::Creator {

// The hands of who wears a headset: the grip takes the item that a hand touches or points at, and lets it go, into a
// drop spot if one is near, below the hand, or what the hand points at, or if the item belongs there.
class QueltItemHands final : public Component {
 public:
  static constexpr float TakeReach = 0.15f, PointReach = 3, GiveReach = 0.4f;  // metres
  static constexpr double AnswerWait = 2;                                      // seconds
  static bool On();  // in a headset, unless the scene wants prompts there too

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override { LetGoOfAll(); }

 private:
  void ReachOut();
  void Carry();
  Takeable NearestThing(bool& left) const;
  Takeable ThingAhead(bool& left, float reach) const;
  bool Offers(Hand hand, const Physics::Hit& hit) const;
  static QueltDropSpot* SpotNear(const Node& hand);
  static QueltDropSpot* SpotAhead(const Node& hand);
  static QueltDropSpot* SpotFor(const Node& hand);
  static void Light(Ref<QueltFocusHighlight>& light, Node* thing);
  void LetGoOfAll();

  Takeable offered_;
  bool offeredLeft_ = false, gripping_ = false;
  Ref<QueltDropSpot> spotNear_;
  Ref<QueltFocusHighlight> itemLight_, spotLight_;
  double waitingUntil_ = -1, nextLook_ = 0;
};

}  // namespace Quelt::Creator
