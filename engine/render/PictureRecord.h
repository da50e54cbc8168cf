#pragma once
#include <span>
#include <vector>

#include "engine/device/Device.h"
#include "engine/render/Sight.h"

class Mesh;

// Records all that a camera's picture was drawn from. Compared with the record of the next picture, it tells which part
// looks different, so that only this part needs to be drawn.
class PictureRecord {
 public:
  // The record that a camera fills when it is asked for its signature.
  static PictureRecord& Noted();

  struct Thing {
    uint64_t id;                 // which one it is
    uint64_t look;               // all that one sees of it, wherever it stands
    Bounds bounds;               // in the world
    const Mesh* mesh = nullptr;  // with matrices: tells how far each of them moves something
    uint64_t place = 0;          // a digest of where it stands and how it is bent
    uint32_t first = 0, count = 0;
  };

  void Begin(uint64_t common, const Sight& sight, PixelRect area);  // common: what all things depend on
  void Add(Thing thing, std::span<const float> matrices);           // three rows of four each, into the world
  void End();
  uint64_t Digest() const;  // the same as that of another if their pictures are the same

  // The part of the target, in pixels, in which the next picture differs from this one; empty if nowhere. Things that
  // have moved by less than half a pixel wait: the next record has them as they were drawn.
  PixelRect ChangesTo(PictureRecord& next) const;

 private:
  PixelRect PixelsOf(const Bounds& bounds) const;
  bool MovesLittle(const Thing& thing, const PictureRecord& next, const Thing& then) const;
  void Keep(Thing& thing, const PictureRecord& before, const Thing& as);

  uint64_t common_ = 0;
  Matrix4 toClip_;
  PixelRect area_;
  std::vector<Thing> things_;
  std::vector<float> matrices_;
};
