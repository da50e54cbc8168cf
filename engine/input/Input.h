#pragma once
#include <variant>

#include "base/Event.h"
#include "engine/input/Controllers.h"
#include "engine/input/Cursor.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"

struct KeyEvent {
  Key key;
  bool down;
  bool repeated = false;
};
struct TextEvent {
  std::string text;
  bool composing = false;
};
struct LayoutEvent {
  std::string name;
  Keyboard::Prints prints;
};
struct MouseEvent {
  Ref<Mouse> mouse;  // none: the real one
  Mouse::State state;
};
struct FingerEvent {
  enum What : uint8_t { Begin, Move, End } what;
  int64_t id;  // the system's own
  Vector2 position;
};
struct ControllerEvent {
  Hand hand;
  Controller state;
};
struct PlugEvent {
  enum Device : uint8_t { Keyboard, Mouse, TouchScreen } device;
  bool present;
};
using InputEvent = std::variant<KeyEvent, TextEvent, LayoutEvent, MouseEvent, FingerEvent, ControllerEvent, PlugEvent>;

// A source of input: the window, or a test.
class InputSource {
 public:
  virtual ~InputSource() = default;
  virtual void Poll() {}  // queues what has happened since the last frame
  virtual void Show(const CursorLook& look) {}
  virtual void TakeText(bool on, Rect caret) {}  // shows the system's keyboard, where there is one
};

// Gathers what the devices report and makes one picture of it in each frame.
class Input {
 public:
  static void Begin();                         // at the start of the program: joins the frame
  static void SetSource(InputSource* source);  // none: only what is queued counts
  static void Queue(InputEvent event);
  static void Update();
  static Event<>& beforeUpdate();
  static Event<>& afterUpdate();  // the pictures are new, and actions have been told
  // A phone played with a mouse: its left button is a finger, and its wheel spreads or pinches two.
  static void SetMouseTouches(bool on);
  // For a field that takes text, with the place of its caret in pixels.
  static void TakeText(bool on, Rect caret = {});
  static void ShowCursor(const CursorLook& look);

 private:
  struct Apply;
};
