#pragma once
#include <span>

#include "engine/scene/Node.h"

// Whoever has one is marked on the map of the room.
class MapBlip final : public Component {
 public:
  Color color{1, 1, 1};
  float sizeOnMap = 0.065f;  // as a share of the map's height, the same at every zoom
  static std::span<MapBlip* const> Live();
  static MapBlip& AddBlip(Node& node) { return node.Need<MapBlip>(); }
  void OnEnable() override;
  void OnDisable() override;
};
