#pragma once
#include "base/Math.h"
#include "base/Object.h"

// A mouse as it is in this frame: the real one, or one that the program plays itself. Places are pixels from
// the bottom left of the screen; a notch of the wheel counts 120.
class Mouse final : public Object {
 public:
  enum Button : uint8_t { Left, RightButton, Middle };
  struct State {
    Vector2 position, movement, scroll;
    uint8_t buttons = 0;  // a bit for each button
  };

  explicit Mouse(std::string name) : name(std::move(name)) {}
  const std::string name;
  float slip = 0;  // pixels that it moves by itself during a press, where a hand in the air plays it
  Vector2 position() const { return state_.position; }
  Vector2 movement() const { return state_.movement; }
  Vector2 scroll() const { return state_.scroll; }
  bool Held(int button = Left) const { return state_.buttons >> button & 1; }
  bool WentDown(int button = Left) const { return down_ >> button & 1; }
  bool WentUp(int button = Left) const { return up_ >> button & 1; }

  // The one used last, or chosen; none if there is no mouse.
  static Mouse* Current();
  static Mouse* Real();  // the user's own; none if there is none
  void MakeCurrent();
  // One that the program plays: it takes effect with the next input update.
  static Mouse& Add(std::string name);
  void Queue(const State& state);
  void Remove();  // it has ended when the call returns

  // The current mouse on the scale on which views turn and zoom: 0.05 a pixel, 0.1 a notch. Zero without one.
  static Vector2 Look();
  static float Wheel();
  // The place at which the user points: the middle of the screen while the cursor is locked, the mouse, or nowhere (-1,
  // -1).
  static Vector2 Pointer();

 private:
  friend class Input;
  State state_;
  uint8_t down_ = 0, up_ = 0;
};
