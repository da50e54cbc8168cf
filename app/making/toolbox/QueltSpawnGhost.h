#pragma once
#include "app/backend/records/ToolBoxBTN.h"
#include "app/making/toolbox/TileSpawner.h"
#include "base/Only.h"
#include "engine/device/Device.h"

// A thing of the toolbox on its way into the space: it stands on, or hangs at, what is under the pointer, as the thing
// will once it is let go.
class QueltSpawnGhost final : public Component {
 public:
  static constexpr float Reach = 40, Fallback = 4;  // metres: how far one points, and where nothing is to be met
  static inline Only<QueltSpawnGhost> Instance;
  static QueltSpawnGhost& Make(const ToolBoxBTN& tile, const Own<Texture>& poster);
  void Aim(Vector2 pixel);
  SpawnSpot Spot() const;
  bool Aimed() const { return aimed_; }

 private:
  void Embody(const ToolBoxBTN& tile, const Own<Texture>& poster);
  SpawnSpot spot_;
  Bounds box_{{}, {}};
  float scale_ = 1;  // of things whose size in this space is known
  bool aimed_ = false, faces_ = false;
};
