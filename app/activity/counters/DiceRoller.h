#pragma once
#include "base/Event.h"
#include "engine/scene/Node.h"
#include "rooms/RoomView.h"

namespace Quelt::Creator {

// What scripts can roll. Of several on one thing the last one counts.
class Rollable {
 public:
  virtual ~Rollable() = default;
  virtual void Roll() = 0;  // for everybody, to a number that chance gives
  Event<> landed;           // here, half a second after all has come to rest
  static Rollable* Of(const Node& thing);
};

// A die. The device that decides picks the number; everybody sees the same, and a counter on the die shows it.
class DiceRoller final : public Component, public Rollable {
 public:
  static constexpr const char *RollCall = "RPC_RollDiceTo", *AskRoll = "dice.roll";
  Ref<Node> dice;                                      // that turns
  float shuffleDuration = 0.5f, rotationDuration = 1;  // seconds: tumbling, and turning to the number

  void Roll() override;
  void RollToDesiredNumber(int face);  // here alone; one that still rolls does it afterwards
  void Show(int face);                 // at once
  int rolledNumber() const { return face_; }
  bool isRolling() const { return phase_ != Phase::Rests; }
  static Quaternion FaceUp(int face);

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  enum class Phase : uint8_t { Rests, Tumbles, Turns };
  void RPC_RollDiceTo(int32_t face, const SentBy& by);
  void Begin(Phase phase, Quaternion to);
  void Arrive();
  void Place(Quaternion turn, float high);
  Phase phase_ = Phase::Rests;
  Quaternion from_, to_;
  float at_ = 0;  // seconds in this phase
  int face_ = 1, next_ = 0;
  double tellsAt_ = 0;
};

}  // namespace Quelt::Creator
