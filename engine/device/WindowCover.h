#pragma once

struct SDL_Window;

// Whether another window hides all of ours. Only X11 tells; elsewhere a window counts as in sight.
class WindowCover {
 public:
  explicit WindowCover(SDL_Window* window);
  ~WindowCover();
  WindowCover(const WindowCover&) = delete;
  WindowCover& operator=(const WindowCover&) = delete;

  bool Hidden();  // looks at most twice a second

 private:
  bool Look() const;

  void* display_ = nullptr;  // a line of its own: nobody else gets its answers
  unsigned long window_ = 0;
  double lookAt_ = 0;  // in seconds
  bool hidden_ = false;
};
