/*
 * Keeps the tiles of features in one list per run and makes toolbox records from them. Each record
 * carries the id of its tile as its feature, by which Of finds the tile again, and with it the
 * action that places the thing.
 */
#include "app/making/toolbox/ToolboxTiles.h"

#include <ranges>

#include "app/interface/kit/QueltLoc.h"
#include "base/NamedList.h"

namespace {
PerRun<NamedList<ToolboxTiles::Tile>> tiles;
}

void ToolboxTiles::Add(Tile tile) { tiles->Put(std::move(tile)); }

void ToolboxTiles::Replace(std::string_view beginning, std::vector<Tile> own) {
  const auto isOwn = [beginning](const Tile& tile) { return tile.id.starts_with(beginning); };
  const auto same = [](const Tile& a, const Tile& b) { return a.id == b.id && a.title == b.title; };
  // Order, ids and titles decide: where they are equal, nothing is stored and Changed stays
  // silent.
  if (std::ranges::equal(tiles.Get() | std::views::filter(isOwn), own, same)) return;
  std::erase_if(tiles.Get(), isOwn);
  std::ranges::move(own, std::back_inserter(tiles.Get()));
  (*Changed)();
}

const ToolboxTiles::Tile* ToolboxTiles::Of(const ToolBoxBTN& tile) {
  return tile.feature.empty() ? nullptr : tiles->Find(tile.feature);
}

std::vector<ToolBoxBTN> ToolboxTiles::All() {
  std::vector<ToolBoxBTN> all;
  for (const Tile& tile : *tiles) {
    const std::string name = tile.key.empty() ? tile.title : Quelt::UI::QueltLoc::Get(tile.key);
    all.push_back({.objtype = ToolBoxBTN::UnityObject, .name = name, .feature = tile.id});
  }
  return all;
}
