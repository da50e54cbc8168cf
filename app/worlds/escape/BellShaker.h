#pragma once
#include "app/worlds/CarriedPiece.h"
#include "app/worlds/ObjectReseter.h"
#include "app/worlds/escape/SwingCounter.h"

class SoundSource;
struct EscapeState;

// The hand bell of the second level. Each swing lights one of thirteen painted bells; at the eighth the stone wheel
// turns, at the twelfth it rolls aside, and after the last the lamps take oil.
class BellShaker final : public Component {
 public:
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Shake();
  void Follow(const EscapeState& game, bool atOnce);
  Ref<CarriedPiece> bell_;
  Ref<ObjectReseter> wheel_;
  Ref<SoundSource> sound_;
  std::vector<Ref<Node>> lit_;
  int shown_ = 0;
  SwingCounter swing_;
};
