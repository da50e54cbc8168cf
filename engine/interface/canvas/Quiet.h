#pragma once
#include <optional>
#include <utility>

class Canvas;

// The screen for one thing alone, such as a film: as long as one lives, canvases below its order are neither drawn nor
// hit, also those that open later. Canvases in the world stay.
class Quiet {
 public:
  explicit Quiet(int below);
  Quiet(Quiet&& other) noexcept : below_(std::exchange(other.below_, std::nullopt)) {}
  Quiet& operator=(Quiet&& other) noexcept {
    std::swap(below_, other.below_);
    return *this;
  }
  ~Quiet();

  static bool Now();  // somebody has it
  static bool Hides(const Canvas& canvas);
  // The same little by little, for windows: canvases below an order fade together, and with nothing left they are as if
  // hidden. Nobody has the screen alone meanwhile.
  static void Fade(int below, float left);
  static float Left(const Canvas& canvas);
  static void Spare(Canvas& canvas, bool spared = true);  // it stays in sight: a host needs it during a film

 private:
  std::optional<int> below_;
};
