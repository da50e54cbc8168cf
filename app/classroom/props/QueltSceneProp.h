#pragma once
#include <functional>

#include "app/network/NetView.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/carrying/HandHeld.h"
#include "base/Only.h"
#include "engine/physics/Body.h"

class PropFlight;

// A small thing of a ready-made space that people carry, throw, push and use: a ball, a pair of scissors. It belongs to
// the space, so nobody saves it. One device at a time moves it, the others follow: whoever takes or pushes it; the one
// that decides for those whose line has dropped.
class QueltSceneProp final : public Component, public HandHeld {
 public:
  enum PropKind : uint8_t { Throwable, Tool };  // used while it is carried, the first is thrown and the second dropped
  static constexpr float ChestHeight = 1.05f, SnapDistance = 3;  // metres
  static inline Only<QueltSceneProp> Carried;                    // by who plays here

  PropKind kind = Throwable;
  float throwForward = 6, throwUp = 3;  // metres a second
  bool rollFromFloor = false;           // put on the floor first
  bool aimWithView = false;             // thrown to where one looks; its way shows before
  float throwSpeed = 8.5f, maxThrowSpeed = 14;
  float throwLift = 28, hoopEntry = 50;  // degrees at which it comes down: anywhere, and on a hoop
  float handBoost = 1.15f;               // of the speed of a headset's hand
  bool pushable = false;                 // by who walks against it
  float reach = 2.2f;                    // metres from which it is offered
  std::optional<Quaternion> onPalm;      // how it lies there, towards who holds it; none: it is held before the chest
  std::string pickUpKey = "interact.pickUp";  // what its prompt says; it may lie out of view at one's feet
  std::string useHintKey;                     // said when it is taken; ".touch" or ".mouse" is added
  Action<bool&> available;
  std::function<Vector3(Vector3 from, Vector3 direction)> aim;  // bends a plain throw
  Event<> Taken, Used;
  Event<Vector3> Released;  // with the velocity it leaves with

  bool HeldHere() const { return heldHere_; }
  bool Held() const;  // by anybody who is here; not by somebody whose line has dropped
  bool Authority() const;
  bool IsOnItsWay() const;  // it rolls or flies, too fast for a hand
  Bounds Area() const;
  bool Offered() const;
  void Pressed();  // takes it, throws it or drops it
  void TakeInFront();
  void Throw();
  void LetGo(Vector3 velocity, bool setVelocity);
  void ForceRelease();
  // A game has it there now, whoever holds it. Each device does so by itself.
  void PutAt(Vector3 position, Quaternion rotation);
  void Push(Vector3 velocity);
  static void AllHome();  // to where their space has them, for everybody, out of whoever's hands
  Vector3 AimedThrow(Vector3 from) const;
  void UseView(NetView& view);  // the number by which the room knows it

  static bool PressedInRoom();  // the person has clicked or tapped on the world, not on the interface

  // ---- in a headset's hand
  Node& HeldNode() override { return node(); }
  bool MayTake() override;
  const Node* Grip() override { return grip_.Get(); }
  void OnTaken(Hand hand) override;
  void OnLetGo() override;
  void OnTrigger() override;

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;
  void OnLateFrame() override;
  void OnStep() override;
  void OnDisable() override;

 private:
  void Claim();
  void Carry();
  void ReachOut() const;
  float HoldHeight() const;  // above the floor
  bool LostHold() const;
  void IgnoreAvatar(bool ignore);
  void PlacePrompt();
  void ShowPrompt();
  void RPC_AskProp() { ++asked_; }
  void Write(RoomList& values);
  void Read(StreamReader& values, const SentBy& by);
  void Follow();
  void Adopt();
  void LookForHome();
  Vector3 HandSpeed() const;
  Vector3 OnFloorAhead(Vector3 direction) const;
  void StayBeforeWalls();
  int32_t OwnActor() const;

  Ref<NetView> view_;
  Ref<Body> body_;
  std::vector<Ref<Collider>> own_, avatar_;  // the latter: of who threw it, while it passes through them
  Ref<QueltInteractable> prompt_;
  Ref<Node> spot_, grip_;
  Ref<PropFlight> flight_;
  bool heldHere_ = false, inHand_ = false;
  int32_t holder_ = 0;  // the number of who holds it; 0: nobody
  uint8_t asked_ = 0;   // each time, its place is told once more
  double claimedAt_ = -10, touchedAt_ = -10, pushedAt_ = -10, ignoreUntil_ = 0;
  float holdDistance_ = 0, holdAside_ = 0, holdLift_ = 0, radius_ = 0.2f, side_ = 1;
  Quaternion turned_;             // towards the person's heading
  std::optional<uint8_t> locks_;  // of its body, until it was taken

  struct Heard {
    Vector3 position, velocity;
    Quaternion rotation;
    double at = -1;
  } heard_;
  struct Trail {
    Vector3 position;
    double at = 0;
  };
  std::array<Trail, 8> trail_;  // of the hand that holds it, the newest first
  size_t trailCount_ = 0;
  Vector3 home_;
  Quaternion homeTurn_;
  double strayedAt_ = -1;
};

// Lets the person who walks here push what they walk against.
class QueltPropPusher final : public Component {
 public:
  void OnCreate() override;
};
