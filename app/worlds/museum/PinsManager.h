#pragma once
#include <optional>

#include "app/worlds/WorldState.h"
#include "app/worlds/museum/BowlingState.h"
#include "engine/scene/Node.h"

class BowlingBall;
class ElementText;
class NetView;
class Pin;
class StreamReader;
struct SentBy;
struct SpaceWalk;

// The bowling lane, which everybody in the room shares. The device of whoever took the ball last moves the pins, and
// the others follow it. The deciding device counts what lies, and says when the pins stand up again.
class PinsManager final : public Component {
 public:
  float checkDelay = 2;  // seconds for which all pins lie before they are stood up

  const BowlingState& Game() const { return *game_; }
  BowlingBall& Ball() const { return *ball_; }
  const std::vector<Ref<Pin>>& pins() const { return pins_; }
  int Fallen() const;
  std::optional<Vector3> MiddleOfStanding() const;  // none: all lie
  void TransferPinsOwnership() const;               // to who plays here
  void ThrowFinished();                             // on the deciding device

  void Share(SpaceWalk& walk);
  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  bool Moves() const;  // this device moves the pins
  void Write(RoomList& values);
  void Read(StreamReader& values, const SentBy& by);
  void RPC_AskProp() { ++asked_; }
  void FollowPins();
  void Adopt() const;
  void CheckAllDown();
  void ShowGame();

  WorldState<BowlingState> game_{"bowling"};
  Ref<NetView> view_;
  Ref<BowlingBall> ball_;
  std::vector<Ref<Pin>> pins_;
  Ref<ElementText> score_, marks_;
  struct Pose {
    Vector3 position;
    Quaternion rotation;
  };
  std::vector<Pose> heard_;
  int32_t stoodFor_ = 0;  // the frame for which the pins here were stood up
  int32_t returns_ = 0;
  uint8_t asked_ = 0;  // each time, the pins are told once more
  double allDownSince_ = -1;
};
