#pragma once
#include "engine/input/Input.h"

struct SDL_Window;
union SDL_Event;

// The devices of a window.
class SdlSource final : public InputSource, public Object {
 public:
  explicit SdlSource(SDL_Window* window);
  ~SdlSource() override;

  void Poll() override;
  void Show(const CursorLook& look) override;
  void TakeText(bool on, Rect caret) override;
  void Wait(double seconds);  // or until there is something to poll

  // Events that are no input: sizes, focus, the wish to close.
  Event<const SDL_Event&> other;

 private:
  void Take(const SDL_Event& event);
  void ReadLayout();
  void StopText();
  struct Place {
    Vector2 window, margin;  // in pixels
    float scale;             // pixels a point
  };
  Place ScreenInWindow() const;
  Vector2 Pixel(float x, float y) const;  // from the window's points
  void QueueMouse();

  SDL_Window* window_;
  Mouse::State mouse_;
  int layouts_ = 0, textEnds_ = 0;
  bool takesText_ = false, composes_ = false;  // composes: the user writes with an input method
  void* cursor_ = nullptr;
  std::shared_ptr<const CursorPicture> picture_;
};
