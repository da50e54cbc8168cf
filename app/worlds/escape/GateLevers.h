#pragma once
#include "app/worlds/ObjectReseter.h"

class LightningController;
class RoomPlayer;
struct EscapeDeed;
struct EscapeState;

// Levers with animals at the wall of the last level. Each right one pulls a bolt from the gate to the garden; a wrong
// one makes lightning in the glass ball and stands up again.
class GateLevers final : public Component {
 public:
  static constexpr const char* StormNotice = "world.storm";  // of a wrong one, to everybody
  int32_t Right() const { return right_; }                   // a bit for each that pulls a bolt
  void OnCreate() override;

 private:
  struct Lever {
    Ref<ObjectReseter> stick, bolt;  // the latter: none, if it is a wrong one
    Vector3 open;                    // where its bolt goes
  };
  void AddLever(const std::string& animal, Node& stick);
  void Storm(RoomPlayer* by, const EscapeDeed& pulled);
  void Follow(const EscapeState& game, bool atOnce);
  static Quaternion Pulled(const Lever& lever);
  std::vector<Lever> levers_;
  std::vector<Ref<ObjectReseter>> leaves_;
  Ref<LightningController> storm_;
  int32_t right_ = 0;
};
