#pragma once
#include <array>

#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::UI {

// Something that stands in for the device's screen and pointer, as a headset's floating panel does. A component
// offers it.
class IQueltScreenSurface {
 public:
  virtual ~IQueltScreenSurface() = default;
  virtual int Width() const = 0;
  virtual int Height() const = 0;
  virtual bool HasPointer() const = 0;
  virtual Vector2 PointerPosition() const = 0;  // pixels from the bottom left
  virtual bool PointerHeld() const = 0;
  virtual bool PointerPressedThisFrame() const = 0;
  virtual bool PointerReleasedThisFrame() const = 0;
};

// The one view of the screen and of the main pointer: a finger, while one touches.
class QueltScreen {
 public:
  static IQueltScreenSurface* Surface();  // none: the device's own
  static void SetSurface(Component* surface);

  static int Width();
  static int Height();
  static bool HasHoverPointer();
  static Vector2 PointerPosition();
  static bool PointerHeld();
  static bool PointerPressedThisFrame();
  static bool PointerReleasedThisFrame();

  static const View* CameraFor(const Box* box);                 // none for a canvas over the screen
  static std::array<Vector3, 4> ScreenCorners(const Box& box);  // lower left, upper left, upper right, lower right
  static bool PointerOver(const Box* box);
};

// The canvases that show something.
class QueltCanvases {
 public:
  static int Count() { return Canvas::Count(); }
  static std::vector<Canvas*>& All(std::vector<Canvas*>& into);
  static std::vector<Canvas*>& Roots(std::vector<Canvas*>& into);
};

}  // namespace Quelt::UI
