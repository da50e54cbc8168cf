#pragma once
#include <array>
#include <optional>
#include <span>
#include <vector>

#include "base/Math.h"

class Camera;

// What people read in the room: a board, a sheet, a sign. Names, the map of phones and notices keep off it while one
// stands near enough to read it. A component says so by being one:
//
//   class DoorSign final : public Component, public Readable {
//     std::optional<Words> ToRead() const override { return Words{node().Need<Box>().Corners()}; }
//   };
class Readable {
 public:
  struct Words {
    std::array<Vector3, 4> corners;  // seen from the front: lower left, upper left, upper right, lower right
    float lines = 15;                // from top to bottom: a sheet full of words is read from nearer than a title
    Vector2 filled = {1, 1};         // how much of its width and its height has letters, around its middle
    Vector3 middle() const { return (corners[0] + corners[2]) * 0.5f; }
  };
  Readable();
  Readable(const Readable&);
  Readable& operator=(const Readable&) = default;
  virtual ~Readable();

  virtual std::optional<Words> ToRead() const = 0;  // none: nothing stands there now
  static void Boot();
  struct Sign {
    Words words;
    Rect area;  // in pixels of the picture
  };
  static std::vector<Sign> SeenBy(const Camera& eye);  // what one can read now
  static std::span<const Sign> InSight();              // the same, as `WordsInRoom` was told it last
  // What one may read now, a few signs at most, also where something is before them that may fade away: see InTheWay.
  // Valid until the next question.
  static std::span<const Words> ReadNow(const Camera& eye);
};
