#pragma once
#include "app/worlds/CarriedPiece.h"
#include "app/worlds/ObjectReseter.h"

class SoundSource;
struct EscapeState;

// The hand bell of the second level. Each swing lights one of thirteen painted bells; at the eighth the stone wheel
// turns, at the twelfth it rolls aside, and after the last the lamps take oil.
class BellShaker final : public Component {
 public:
  static constexpr float MoveThreshold = 0.2f;  // metres from one turning point to the next that count as a swing
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Shake();
  void CountSwings();
  void Follow(const EscapeState& game, bool atOnce);
  Ref<CarriedPiece> bell_;
  Ref<ObjectReseter> wheel_;
  Ref<SoundSource> sound_;
  std::vector<Ref<Node>> lit_;
  int shown_ = 0;
  struct Swing {
    Vector3 from, last;  // where the hand turned last, seen from the person; and where it was in the last frame
    bool counted = false, held = false;
  } swing_;
};
