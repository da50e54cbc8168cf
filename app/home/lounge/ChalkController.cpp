/*
 * Builds the chalk picture of a controller from strokes, along with the positions of its parts.
 * Strokes break down into lines, and lines into round dots, which collect in a buffer holding one
 * coverage value per pixel. Draw then reads that buffer once, roughens it with grain and noise and
 * writes it as the alpha of a texture. Coordinates are written for the right hand, and both
 * strokes and part positions go through the same mirroring, so labels stay on their buttons.
 */
#include "app/home/lounge/ChalkController.h"

#include "app/home/lounge/Noise.h"
#include "base/Random.h"
#include "engine/files/Pixels.h"

namespace {

class Chalk {
 public:
  explicit Chalk(bool right) : mirrored_(!right) {}
  // Mirrors about x = 260, the middle of the 520 pixels: 225 stays 225 on the right controller and
  // becomes 295 on the left.
  float X(float x) const { return mirrored_ ? 2 * Middle - x : x; }

  void Line(Vector2 a, Vector2 b, float thick) {
    // Dots lie about 1.5 pixels apart, close enough to merge into a stroke. The minimum of 2 keeps
    // the division below from dividing by zero when both ends are the same.
    const int count = std::max(2, static_cast<int>((b - a).Length() / 1.5f));
    for (int i = 0; i <= count; ++i) Dot(a + (b - a) * (static_cast<float>(i) / static_cast<float>(count)), thick / 2);
  }
  // Against the clock, in degrees.
  void Arc(Vector2 center, float radius, float from, float to, float thick) {
    // One straight piece for about 3 pixels of arc: a full circle of radius 42 is 264 pixels round
    // and gets 87 pieces. Small arcs still get 8.
    const int count = std::max(8, static_cast<int>(std::abs(to - from) * ToRadians * radius / 3));
    Vector2 before;
    for (int i = 0; i <= count; ++i) {
      const float angle = (from + (to - from) * static_cast<float>(i) / static_cast<float>(count)) * ToRadians;
      const Vector2 point = center + Vector2{std::cos(angle), std::sin(angle)} * radius;
      if (i > 0) Line(before, point, thick);
      before = point;
    }
  }
  void Circle(Vector2 center, float radius, float thick) { Arc(center, radius, 0, 360, thick); }
  float At(int x, int y) const { return cover_[static_cast<size_t>(y * ChalkController::Width + x)]; }

 private:
  static constexpr float Middle = 260;
  void Dot(Vector2 at, float radius) {
    // The ranges are cut to the picture, so a stroke that runs over the edge never writes outside
    // the buffer.
    const auto first = [&](float center) { return std::max(0, static_cast<int>(center - radius - 1)); };
    const auto last = [&](float center, int size) { return std::min(size - 1, static_cast<int>(center + radius + 1)); };
    for (int y = first(at.y); y <= last(at.y, ChalkController::Height); ++y) {
      for (int x = first(at.x); x <= last(at.x, ChalkController::Width); ++x) {
        const float away = (Vector2{static_cast<float>(x), static_cast<float>(y)} - at).Length();
        float& cover = cover_[static_cast<size_t>(y * ChalkController::Width + x)];
        // The edge fades over one pixel: with radius 3, a pixel 2.5 away is full, one 3 away half
        // and one 3.5 away empty. Taking the maximum keeps overlapping dots from adding up and
        // hardening that edge.
        cover = std::max(cover, std::clamp(radius - away + 0.5f, 0.0f, 1.0f));
      }
    }
  }
  bool mirrored_;
  std::vector<float> cover_ =
      std::vector<float>(static_cast<size_t>(ChalkController::Width) * static_cast<size_t>(ChalkController::Height));
};

}  // namespace

ChalkController ChalkController::Draw(bool right) {
  Chalk chalk(right);
  const auto at = [&](float x, float y) { return Vector2{chalk.X(x), y}; };
  // The ring is symmetrical, so its angles serve both.
  chalk.Arc(at(260, 500), 170, -40, 220, 7);
  chalk.Arc(at(260, 500), 140, -20, 200, 4);
  chalk.Line(at(195, 410), at(205, 130), 6);
  chalk.Line(at(335, 410), at(315, 130), 6);
  chalk.Arc(at(260, 130), 55, 180, 360, 6);
  chalk.Line(at(170, 430), at(360, 430), 5);
  chalk.Circle(at(225, 470), 42, 5);
  chalk.Circle(at(225, 470), 22, 4);
  chalk.Circle(at(305, 455), 22, 5);
  chalk.Circle(at(325, 515), 18, 4);
  chalk.Circle(at(275, 400), 11, 4);
  // This arc is open to one side, so its angles need mirroring as well: an angle a becomes 180 -
  // a, which turns 100 to 260 into 80 to -80.
  chalk.Arc(at(150, 470), 34, right ? 100 : -80, right ? 260 : 80, 6);
  chalk.Line(at(182, 330), at(178, 210), 9);

  Pixels pixels(Width, Height);
  Random chance(right ? 5 : 3);
  for (int y = 0; y < Height; ++y) {
    for (int x = 0; x < Width; ++x) {
      // About 8 of 100 pixels are specks of 0.45, and the noise takes away up to 0.3 more softly.
      // A fully covered speck where the noise is 0 ends at 0.45 * 0.7 = 0.315, an alpha of 80.
      const float grain = chance.Unit() < 0.08f ? 0.45f : 1,
                  cover = grain * (0.7f + 0.3f * Noise(0.35f * static_cast<float>(x), 0.35f * static_cast<float>(y))) *
                          chalk.At(x, y);
      uint8_t* pixel = pixels.At(x, y);
      // Empty pixels get the chalk colour too, so the smaller mips don't blend a foreign colour
      // into the edges of strokes.
      pixel[0] = pixel[1] = 236;
      pixel[2] = 226;
      pixel[3] = static_cast<uint8_t>(std::clamp(cover, 0.0f, 1.0f) * 255);
    }
  }
  ChalkController drawn;
  drawn.picture = Make<Texture>(pixels, TextureOptions{.mips = true});
  // The first four repeat the centres of the circles above and have to move with them.
  drawn.parts = {{"stick", at(225, 470)}, {"a", at(305, 455)},       {"b", at(325, 515)},
                 {"menu", at(275, 400)},  {"trigger", at(160, 470)}, {"grip", at(200, 270)}};
  return drawn;
}
