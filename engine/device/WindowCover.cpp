/*
 * Finds out whether a single window above ours covers all of it that is on the screen. Hidden
 * repeats its last answer until half a second has passed, then lets Look ask the X server. Look
 * climbs to the ancestor of ours directly below the root and goes through the windows stacked
 * above that. When a question about ours fails, it counts as in sight.
 */
#include "engine/device/WindowCover.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xlib.h>

#include <algorithm>
#include <memory>

#include "engine/scene/Clock.h"

namespace {

struct Freed {
  void operator()(void* memory) const { XFree(memory); }
};

// Other windows can close while one asks about them; Xlib would end the program for that.
class Forgiving {
 public:
  // The handler counts for the whole process, so the one before is put back afterwards. Meanwhile
  // a failed request only shows in what the call returns.
  Forgiving() : before_(XSetErrorHandler([](Display*, XErrorEvent*) { return 0; })) {}
  ~Forgiving() { XSetErrorHandler(before_); }

 private:
  XErrorHandler before_;
};

struct Family {
  Window root = 0, parent = 0;
  std::unique_ptr<Window[], Freed> children;  // the lowest first
  unsigned int count = 0;

  Family(Display* display, Window window) {
    Window* list = nullptr;
    if (!XQueryTree(display, window, &root, &parent, &list, &count)) count = 0;
    // Xlib allocates this list, so it has to be released with XFree, not with delete.
    children.reset(list);
  }
};

}  // namespace

WindowCover::WindowCover(SDL_Window* window) {
  SDL_SysWMinfo info;
  // SDL wants to know the version of the struct before it fills it in.
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
  window_ = info.info.x11.window;
  display_ = XOpenDisplay(DisplayString(info.info.x11.display));
}

WindowCover::~WindowCover() {
  if (display_) XCloseDisplay(static_cast<Display*>(display_));
}

bool WindowCover::Hidden() {
  constexpr double Every = 0.5;  // seconds
  const double now = Clock::SinceStart();
  if (!display_ || now < lookAt_) return hidden_;
  lookAt_ = now + Every;
  return hidden_ = Look();
}

bool WindowCover::Look() const {
  const Forgiving forgiving;
  Display* display = static_cast<Display*>(display_);
  Window frame = window_;  // with what the desktop has put around it
  // Stacking can only be compared between siblings, so the climb ends at the child of the root
  // that holds our window.
  for (Family above(display, frame); above.parent && above.parent != above.root; above = Family(display, frame))
    frame = above.parent;
  XWindowAttributes ours, screen;
  const Window root = DefaultRootWindow(display);
  if (!XGetWindowAttributes(display, frame, &ours) || !XGetWindowAttributes(display, root, &screen)) return false;
  // What lies beyond the edge of the screen needn't be covered: from x = -100 with a width of 500,
  // only 0 to 400 count.
  const int left = std::max(ours.x, 0), top = std::max(ours.y, 0);
  const int right = std::min(ours.x + ours.width, screen.width), bottom = std::min(ours.y + ours.height, screen.height);
  const Family all(display, root);
  Window* const end = all.children.get() + all.count;
  Window* at = std::find(all.children.get(), end, frame);
  // Steps past our own window to those above it. If it wasn't found, `at` is already the end and
  // the loop doesn't run.
  for (at += at != end; at < end; ++at) {
    XWindowAttributes other;
    // Windows that aren't shown, or only take input, hide nothing.
    if (!XGetWindowAttributes(display, *at, &other) || other.map_state != IsViewable || other.c_class != InputOutput)
      continue;
    if (other.x <= left && other.y <= top && other.x + other.width >= right && other.y + other.height >= bottom &&
        other.depth <= 24)  // one sees through those with an alpha channel
      return true;
  }
  return false;
}
