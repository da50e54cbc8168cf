#include "engine/interface/graphics/GlyphAtlas.h"

#include <unordered_map>

#include "engine/render/Device.h"
#include "engine/render/Texture.h"

namespace {

constexpr int Smallest = 1024, Largest = 4096;

struct Shelf {
  int y, height, used;
};

struct Atlas {
  int size = Smallest;
  std::vector<uint8_t> grey = std::vector<uint8_t>(Smallest * Smallest);
  std::vector<Shelf> shelves;
  int top = 0;
  std::unordered_map<uint64_t, GlyphAtlas::Cell> cells;
  uint32_t generation = 1;
  int changedFrom = 0, changedTo = 0;  // rows that the device doesn't have yet
  Own<Texture> texture;

  // Letters of like height share a shelf.
  bool Place(int width, int height, GlyphAtlas::Cell& cell) {
    for (Shelf& shelf : shelves) {
      if (shelf.height < height || shelf.height > height + height / 4 + 2 || shelf.used + width > size) continue;
      cell.x = static_cast<uint16_t>(shelf.used), cell.y = static_cast<uint16_t>(shelf.y);
      shelf.used += width;
      return true;
    }
    int room = (height + 3) / 4 * 4;
    if (top + room > size || width > size) return false;
    shelves.push_back({top, room, width});
    cell.x = 0, cell.y = static_cast<uint16_t>(top);
    top += room;
    return true;
  }

  void Grow() {
    std::vector<uint8_t> larger(static_cast<size_t>(size) * static_cast<size_t>(size) * 4);
    for (int y = 0; y < size; ++y) {
      std::memcpy(&larger[static_cast<size_t>(y) * static_cast<size_t>(size) * 2], &grey[static_cast<size_t>(y) * static_cast<size_t>(size)],
                  static_cast<size_t>(size));
    }
    grey = std::move(larger);
    size *= 2;
    texture = nullptr;
  }

  void Empty() {
    std::fill(grey.begin(), grey.end(), uint8_t{0});
    shelves.clear();
    cells.clear();
    top = 0;
    changedFrom = 0, changedTo = size;
    ++generation;
  }
};

Atlas& All() {
  static Atlas atlas;
  return atlas;
}

}  // namespace

GlyphAtlas::Cell GlyphAtlas::Get(Face::Id face, uint16_t glyph, float pixels, int phase) {
  Atlas& atlas = All();
  auto sixteenths = static_cast<uint64_t>(std::clamp(std::lround(pixels * 16), 1L, 16'000L));
  uint64_t key = static_cast<uint64_t>(face) << 48 | static_cast<uint64_t>(glyph) << 32 | sixteenths << 8 | static_cast<uint64_t>(phase);
  if (auto found = atlas.cells.find(key); found != atlas.cells.end()) return found->second;

  static GlyphPixels drawn;
  Cell cell;
  if (Face::Get(face).Draw(glyph, static_cast<float>(sixteenths) / 16, static_cast<float>(phase) / Phases, drawn)) {
    int width = drawn.width + 2, height = drawn.height + 2;
    while (!atlas.Place(width, height, cell)) {
      if (atlas.size < Largest) atlas.Grow();
      else if (atlas.top > 0) atlas.Empty();
      else return atlas.cells[key] = {};
    }
    cell.width = static_cast<uint16_t>(width), cell.height = static_cast<uint16_t>(height);
    cell.left = static_cast<int16_t>(drawn.left - 1);
    cell.bottom = static_cast<int16_t>(drawn.top - drawn.height - 1);
    for (int row = 0; row < drawn.height; ++row) {
      size_t y = static_cast<size_t>(cell.y + drawn.height - row);
      std::memcpy(&atlas.grey[y * static_cast<size_t>(atlas.size) + cell.x + 1], &drawn.grey[static_cast<size_t>(row * drawn.width)],
                  static_cast<size_t>(drawn.width));
    }
    if (atlas.changedFrom == atlas.changedTo) atlas.changedFrom = cell.y, atlas.changedTo = cell.y + height;
    atlas.changedFrom = std::min(atlas.changedFrom, static_cast<int>(cell.y));
    atlas.changedTo = std::max(atlas.changedTo, cell.y + height);
  }
  return atlas.cells[key] = cell;
}

uint32_t GlyphAtlas::Generation() { return All().generation; }

const Texture& GlyphAtlas::Picture() {
  Atlas& atlas = All();
  if (!atlas.texture) {
    TextureOptions options;
    options.format = TextureFormat::R8;
    atlas.texture = Make<Texture>(atlas.size, atlas.size, options);
    atlas.texture->name = "Letters";
    atlas.changedFrom = 0, atlas.changedTo = atlas.size;
  }
  if (atlas.changedFrom < atlas.changedTo) {
    atlas.texture->Write(0, atlas.changedFrom, atlas.size, atlas.changedTo - atlas.changedFrom,
                         &atlas.grey[static_cast<size_t>(atlas.changedFrom) * static_cast<size_t>(atlas.size)]);
    atlas.changedFrom = atlas.changedTo = 0;
  }
  return *atlas.texture;
}
