#include "app/room/map/MapBlip.h"

#include "base/PerRun.h"

namespace {
PerRun<std::vector<MapBlip*>> live;
}

std::span<MapBlip* const> MapBlip::Live() { return *live; }
void MapBlip::OnEnable() { live->push_back(this); }
void MapBlip::OnDisable() { std::erase(*live, this); }
