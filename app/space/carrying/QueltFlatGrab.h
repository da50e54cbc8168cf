#pragma once
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/carrying/CarriedAlong.h"
#include "app/space/carrying/GrabPolicy.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/AnyOf.h"
#include "base/Only.h"

class QueltNetworkTransform;

// Carrying things of the space without a headset: a prompt offers the best one in view, it floats before the person,
// can be turned where pieces of kit are arranged, and is let go again. Everybody sees it move.
class QueltFlatGrab final : public Component {
 public:
  static constexpr float ArmsLength = 1.7f;  // metres from the chest, over a table as well
  static constexpr float AimAngle = 22, ChestHeight = 1.1f, TurnStep = 15;
  static constexpr double OwnershipWait = 0.6;  // seconds, until the room must have given it to us
  static inline Only<QueltFlatGrab> Instance;
  static inline PerRun<bool> Arranging{false};  // things are set down on what stands below, and can be turned
  static inline PerRun<AnyOf<>> HandsBusy;      // the person can't pick anything up now: they sit, for example
  // The prompt says that a click does something else with it, and later where it shall stand.
  static inline PerRun<AnyOf<const Node&>> UsedByClick;

  static void Ensure();                   // where nobody wears a headset
  static Node* Held();                    // none: nothing is carried
  static bool Carries(const Node& part);  // of that, or of what goes along with it
  static Node* Offers();                  // what its prompt would take; or none
  // A prompt at `spot`, beside its parent, that its owner moves to whatever the player aims at.
  static QueltInteractable& AimPrompt(Node& spot, Bounds (*areaOf)(Node& thing));
  static bool Turnable() { return *Arranging && Instance && Instance->claimed_; }
  static bool WheelTaken() { return Turnable() && WheelTurns(); }

  void Carry(RuntimeMadeObject& element);  // unless something is carried
  void Drop() { Release(false); }
  void Turn(int steps);  // clockwise

  void OnCreate() override;
  void OnFrame() override { HearPress(); }
  void OnLateFrame() override;
  void OnDestroy() override { Release(false); }

 private:
  void Available(bool& may);
  void Act();
  static bool CanPickUp();
  void Scan();
  RuntimeMadeObject* Best();
  Quelt::XR::GrabPolicy::Verdict Judge(const RuntimeMadeObject& element, Vector3 chest) const;
  bool Allowed(const RuntimeMadeObject& element, Vector3 chest) const;
  void HearPress();
  void Claim();
  void Follow();
  static bool WheelTurns();  // nothing else wants the wheel
  void TurnFromKeys();
  void Release(bool setDown);
  void SetDown();
  std::optional<float> SurfaceUnder(const Bounds& box, Vector3 offset) const;
  bool Passes(const class Collider& collider) const;  // a part of what is carried, or of a person
  std::optional<Vector3> Wall(Vector3 from, Vector3 to) const;
  void IgnoreMe(bool ignore);
  void PlacePrompt(const Bounds& box);
  void NameAimed();

  Ref<QueltInteractable> prompt_;
  std::string named_;  // what the prompt calls the thing that can be taken
  Ref<Node> spot_;
  std::vector<Ref<RuntimeMadeObject>> candidates_;
  Ref<RuntimeMadeObject> aimed_, tapped_, held_;
  CarriedAlong along_;
  bool claimed_ = false;
  double askedAt_ = 0, nextScan_ = 0, wheelAt_ = 0, keySince_ = -1, keyAt_ = 0;
  float ahead_ = 0, lift_ = 0, side_ = 1;
  Quaternion turned_;  // towards the person's heading
};
