#pragma once
#include <functional>
#include <span>

#include "engine/scene/Node.h"

// Whoever has one is marked on the map of the room.
class MapBlip final : public Component {
 public:
  Color color{1, 1, 1};
  float sizeOnMap = 0.065f;                             // as a share of the map's height, the same at every zoom
  std::function<void(Node& mark, float size)> addFace;  // none: it is a dot
  Live<Ref<Node>> mark;                                 // that the map has for it
  static std::span<MapBlip* const> Live();
  static MapBlip& AddBlip(Node& node) { return node.Need<MapBlip>(); }
  static void AddPerson(Node& node, std::function<void(Node& mark, float size)> addFace);
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
};
