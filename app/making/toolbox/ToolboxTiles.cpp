#include "app/making/toolbox/ToolboxTiles.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/NamedList.h"

namespace {
PerRun<NamedList<ToolboxTiles::Tile>> tiles;
}

void ToolboxTiles::Add(Tile tile) { tiles->Put(std::move(tile)); }

const ToolboxTiles::Tile* ToolboxTiles::Of(const ToolBoxBTN& tile) {
  return tile.feature.empty() ? nullptr : tiles->Find(tile.feature);
}

std::vector<ToolBoxBTN> ToolboxTiles::All() {
  std::vector<ToolBoxBTN> all;
  for (const Tile& tile : *tiles)
    all.push_back({.objtype = ToolBoxBTN::UnityObject, .name = Quelt::UI::QueltLoc::Get(tile.key), .feature = tile.id});
  return all;
}
