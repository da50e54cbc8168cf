#pragma once
#include "app/worlds/CarriedPiece.h"
#include "app/worlds/ObjectReseter.h"
#include "content/spaces/FurnishedSpace.h"

class Light;
struct EscapeState;

// The lamps around the stone crocodile. Once the bell has rung each takes a jar of oil; when all have one, the
// crocodile tips over the water and is a bridge, and the way to the last level shows.
class CrocodileStandManager final : public Component {
 public:
  void OnCreate() override;
  void OnFrame() override;

 private:
  void AddBridge();
  void Follow(const EscapeState& game, bool atOnce);
  void PlaceJars(const EscapeState& game);

  std::vector<Ref<CarriedPiece>> jars_;
  std::vector<FurnishedSpace::Place> oil_;  // where a jar stands in each lamp
  std::vector<Ref<Node>> flames_;
  std::vector<int> shown_;  // the jar in each lamp
  Ref<ObjectReseter> stand_;
  Ref<Node> crown_, tunnel_, bridge_, water_;
  double saidAt_ = -1;
  bool over_ = false;
};
