/*
 * Keeps a list of the blips that are enabled, for the map to go through, and hides or destroys a
 * blip's mark along with it.
 */
#include "app/room/map/MapBlip.h"

#include "base/PerRun.h"

namespace {
PerRun<std::vector<MapBlip*>> live;
}

std::span<MapBlip* const> MapBlip::Live() { return *live; }
void MapBlip::OnEnable() { live->push_back(this); }

void MapBlip::OnDisable() {
  std::erase(*live, this);
  if (*mark) (*mark)->SetActive(false);
}

void MapBlip::OnDestroy() {
  if (*mark) Destroy(**mark);
}

void MapBlip::AddPerson(Node& node, std::function<void(Node& mark, float size)> addFace) {
  constexpr float Face = 0.12f;  // of the map's height
  MapBlip& blip = AddBlip(node);
  blip.sizeOnMap = Face;
  blip.addFace = std::move(addFace);
  // The map makes another, with the new size and face, when it finds none.
  if (*blip.mark) Destroy(**blip.mark);  // they look different now
}
