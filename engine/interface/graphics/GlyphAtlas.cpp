#include "engine/interface/graphics/GlyphAtlas.h"

#include <unordered_map>

#include "engine/device/Device.h"
#include "engine/device/Texture.h"

namespace {

// One texture, filled from below in shelves on which letters of like height stand. It begins small and grows upwards: a
// window full of new letters must not hold up the picture.
class Sheet {
 public:
  Sheet(const char* name, TextureFormat format, int size)  // the most, along each side
      : name_(name), format_(format), depth_(format == TextureFormat::R8 ? 1 : 4), size_(size) {}

  // Makes room if it can. False: it is full.
  bool Place(int width, int height, GlyphAtlas::Cell& cell) {
    while (!Find(width, height, cell)) {
      if (height_ >= size_) return false;
      Grow();
    }
    return true;
  }

  void Write(const GlyphAtlas::Cell& cell, const GlyphPixels& drawn) {
    for (int row = 0; row < drawn.height; ++row) {
      std::memcpy(At(cell.x + 1, cell.y + drawn.height - row),
                  &drawn.bytes[static_cast<size_t>(row * drawn.width) * depth_],
                  static_cast<size_t>(drawn.width) * depth_);
    }
    if (changedFrom_ == changedTo_) {
      changedFrom_ = cell.y;
      changedTo_ = cell.y + cell.height;
    }
    changedFrom_ = std::min(changedFrom_, static_cast<int>(cell.y));
    changedTo_ = std::max(changedTo_, cell.y + cell.height);
  }

  void Empty() {
    std::fill(pixels_.begin(), pixels_.end(), uint8_t{0});
    shelves_.clear();
    top_ = changedFrom_ = 0;
    changedTo_ = height_;
  }

  const Texture& Picture() {
    if (!height_) return Texture::White();  // none of its letters is used
    if (!texture_) {
      TextureOptions options;
      options.format = format_;
      texture_ = Make<Texture>(size_, height_, options);
      texture_->name = name_;
      changedFrom_ = 0;
      changedTo_ = height_;
    }
    if (changedFrom_ < changedTo_)
      texture_->Write(0, changedFrom_, size_, changedTo_ - changedFrom_, At(0, changedFrom_));
    changedFrom_ = changedTo_ = 0;
    return *texture_;
  }

 private:
  struct Shelf {
    int y, height, used;
  };

  uint8_t* At(int x, int y) {
    return &pixels_[(static_cast<size_t>(y) * static_cast<size_t>(size_) + static_cast<size_t>(x)) * depth_];
  }

  bool Find(int width, int height, GlyphAtlas::Cell& cell) {
    for (Shelf& shelf : shelves_) {
      if (shelf.height < height || shelf.height > height + height / 4 + 2 || shelf.used + width > size_) continue;
      cell.x = static_cast<uint16_t>(shelf.used);
      cell.y = static_cast<uint16_t>(shelf.y);
      shelf.used += width;
      return true;
    }
    int room = (height + 3) / 4 * 4;
    if (top_ + room > height_ || width > size_) return false;
    shelves_.push_back({top_, room, width});
    cell.x = 0;
    cell.y = static_cast<uint16_t>(top_);
    top_ += room;
    return true;
  }

  // Glyphs that are in it keep their places. Its height stays a power of two: where there is no graphics processor,
  // others would have the driver compile the program of the canvases once more.
  void Grow() {
    constexpr int FirstShare = 16;
    const size_t row = static_cast<size_t>(size_) * depth_;
    if (!height_) pixels_.reserve(row * static_cast<size_t>(size_));  // untouched memory costs nothing
    height_ = height_ ? 2 * height_ : size_ / FirstShare;
    pixels_.resize(row * static_cast<size_t>(height_));
    texture_ = nullptr;
  }

  const char* name_;
  TextureFormat format_;
  size_t depth_;  // bytes of a pixel
  int size_, height_ = 0, top_ = 0;
  std::vector<uint8_t> pixels_;
  std::vector<Shelf> shelves_;
  int changedFrom_ = 0, changedTo_ = 0;  // rows that the device doesn't have yet
  Own<Texture> texture_;
};

struct Atlas {
  Sheet letters{"Letters", TextureFormat::R8, 4096}, colored{"Colored letters", TextureFormat::Rgba8, 2048};
  std::unordered_map<uint64_t, GlyphAtlas::Cell> cells;
  uint32_t generation = 1;
};

Atlas& All() {
  static Atlas& atlas = *new Atlas;  // its textures must not outlive the device's own end
  return atlas;
}

}  // namespace

GlyphAtlas::Cell GlyphAtlas::Get(Face::Id face, uint16_t glyph, float pixels, int phase) {
  Atlas& atlas = All();
  auto sixteenths = static_cast<uint64_t>(std::clamp(std::lround(pixels * 16), 1L, 16'000L));
  uint64_t key = static_cast<uint64_t>(face) << 48 | static_cast<uint64_t>(glyph) << 32 | sixteenths << 8 |
                 static_cast<uint64_t>(phase);
  if (auto found = atlas.cells.find(key); found != atlas.cells.end()) return found->second;

  static GlyphPixels drawn;
  Cell cell;
  if (Face::Get(face).Draw(glyph, static_cast<float>(sixteenths) / 16, static_cast<float>(phase) / Phases, drawn)) {
    cell.colored = drawn.colored;
    cell.width = static_cast<uint16_t>(drawn.width + 2);
    cell.height = static_cast<uint16_t>(drawn.height + 2);
    cell.left = static_cast<int16_t>(drawn.left - 1);
    cell.bottom = static_cast<int16_t>(drawn.top - drawn.height - 1);
    Sheet& sheet = drawn.colored ? atlas.colored : atlas.letters;
    if (!sheet.Place(cell.width, cell.height, cell)) {
      atlas.letters.Empty();
      atlas.colored.Empty();
      atlas.cells.clear();
      ++atlas.generation;
      if (!sheet.Place(cell.width, cell.height, cell)) return atlas.cells[key] = {};
    }
    sheet.Write(cell, drawn);
  }
  return atlas.cells[key] = cell;
}

uint32_t GlyphAtlas::Generation() { return All().generation; }
const Texture& GlyphAtlas::Letters() { return All().letters.Picture(); }
const Texture& GlyphAtlas::ColoredLetters() { return All().colored.Picture(); }
