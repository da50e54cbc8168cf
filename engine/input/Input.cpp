/*
 * Turns queued input events into one picture per frame of keys, mice, fingers and controllers,
 * from which the static functions answer. Events wait in a queue until Update, which Begin hooks
 * into the loop. Update lets the source poll, clears what belonged to the last frame and hands
 * each queued event to the overload of Apply for its type. InputAction::UpdateAll runs after that,
 * so it finds the frame complete. A mouse that is set to touch comes back in as finger events and
 * takes the same path as real fingers.
 */
#include "engine/input/Input.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <bitset>
#include <optional>

#include "base/PerRun.h"
#include "engine/input/Fingers.h"
#include "engine/input/InputAction.h"
#include "engine/input/PointerWay.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Screen.h"

namespace {

struct State {
  std::vector<InputEvent> queue, now;
  Event<> beforeUpdate, afterUpdate;
  InputSource* source = nullptr;
  CursorLook cursor;
  bool mouseTouches = false;

  bool keyboard = false;
  // `held` lasts across frames, while `down` and `up` are cleared by each Update. A key struck and
  // released within one frame has both set and isn't held.
  std::bitset<256> held, down, up;
  std::vector<Keyboard::Stroke> strokes;
  std::string composing, layout = "US";
  Keyboard::Prints prints = Keyboard::UsPrints();

  std::vector<Own<Mouse>> mice;  // the real one has no name
  Ref<Mouse> mouse;

  bool touchScreen = false;
  std::vector<Finger> fingers;
  // The place in this list is the finger's number. Freed places are filled again from the front:
  // with 70 and 81 touching as 0 and 1, lifting 70 lets the next finger be 0 while 81 stays 1.
  std::vector<int64_t> fingerIds;  // the system's own, by our number; -1 where that is free
  int primary = -1;
  std::vector<PointerWay::Step> mouseWay, fingerWay;

  Controller controllers[2];

  // Two fingers that the wheel of such a mouse spreads or pinches.
  struct Pinch {
    Vector2 middle;
    float apart = 0, wanted = 0;  // pixels, on each side
    int rested = 0;               // frames
  };
  std::optional<Pinch> pinch;
};
PerRun<State> state;

Mouse* RealMouse() {
  for (const Own<Mouse>& mouse : state->mice) {
    if (mouse->name.empty()) return mouse.Get();
  }
  return nullptr;
}

// Apply passes sums of vectors, since one infinite or undefined part leaves the whole sum not
// finite.
bool Finite(Vector2 v) { return std::isfinite(v.x) && std::isfinite(v.y); }

}  // namespace

struct Input::Apply {
  State& now;

  void operator()(const KeyEvent& event) {
    now.keyboard = true;
    auto key = static_cast<size_t>(event.key);
    if (event.down) {
      // Reads `held` before this event changes it, so a stroke carries the modifiers that were
      // down before it.
      const auto with = [this](Key left, Key right) {
        return now.held[static_cast<size_t>(left)] || now.held[static_cast<size_t>(right)];
      };
      now.strokes.push_back(
          {.key = event.key,
           .repeated = event.repeated,
           .shift = with(Key::LeftShift, Key::RightShift),
           .control = with(Key::LeftControl, Key::RightControl) || with(Key::LeftMeta, Key::RightMeta),
           .alt = with(Key::LeftAlt, Key::RightAlt)});
      // A repeat leaves `held` alone. Otherwise a key cleared by Take() would count as pressed
      // again at its next repeat, though nobody had let go of it.
      if (event.repeated) return;  // it may be taken
      if (!now.held[key]) now.down[key] = true;
    } else if (now.held[key]) {
      now.up[key] = true;
    }
    now.held[key] = event.down;
  }

  void operator()(const TextEvent& event) {
    if (event.composing) {
      now.composing = event.text;
    } else {
      // Finished text replaces what was being composed, so the two are never there together.
      now.composing.clear();
      now.strokes.push_back({.text = event.text});
    }
  }

  void operator()(const LayoutEvent& event) {
    now.layout = event.name;
    now.prints = event.prints;
  }

  void operator()(const MouseEvent& event) {
    if (!Finite(event.state.position + event.state.movement + event.state.scroll)) return;
    Mouse* mouse = event.mouse ? event.mouse.Get() : RealMouse();
    if (now.mouseTouches && !event.mouse) {
      // The mouse plays the system's finger 0, and whether that number is listed tells if it
      // already touches. Pressed and listed is a move, pressed and not listed a beginning, listed
      // and not pressed an end.
      const bool pressed = event.state.buttons & 1, before = std::ranges::find(now.fingerIds, 0) != now.fingerIds.end();
      // The two pinching fingers go first, so that the one set down now can find itself alone and
      // become the primary.
      if (pressed && now.pinch) EndPinch();
      if (pressed || before) {
        (*this)(FingerEvent{pressed ? before ? FingerEvent::Move : FingerEvent::Begin : FingerEvent::End, 0,
                            event.state.position});
      }
      if (!pressed && event.state.scroll.y != 0) Pinch(event.state);
      return;
    }
    if (!mouse) {
      now.mice.push_back(Make<Mouse>(""));
      mouse = now.mice.back().Get();
    }
    Mouse::State before = mouse->state_;
    mouse->state_ = event.state;
    // Several events may come in one frame. Movement and scroll add up until Update clears them,
    // while position and buttons are those of the last event.
    mouse->state_.movement += before.movement;
    mouse->state_.scroll += before.scroll;
    // Only bits that changed count: going from buttons 1 to 3 sets bit 2 in `down_`, and going
    // back to 1 sets bit 2 in `up_`.
    mouse->down_ |= event.state.buttons & ~before.buttons;
    mouse->up_ |= before.buttons & ~event.state.buttons;
    // The way holds steps of one mouse only, so another one taking over starts it afresh.
    if (now.mouse != mouse) now.mouseWay.clear();
    now.mouse = mouse;
    const bool isHeld = event.state.buttons & 1;
    now.mouseWay.push_back({event.state.position, isHeld, isHeld && !(before.buttons & 1)});
  }

  void operator()(const FingerEvent& event) {
    if (!Finite(event.position)) return;
    now.touchScreen = true;
    auto known = std::find(now.fingerIds.begin(), now.fingerIds.end(), event.id);
    if (event.what == FingerEvent::Begin && known == now.fingerIds.end()) {
      known = std::find(now.fingerIds.begin(), now.fingerIds.end(), -1);
      // The insertion may move the list's memory, so `known` has to be taken anew from its result.
      if (known == now.fingerIds.end()) known = now.fingerIds.insert(known, -1);
      *known = event.id;
      int id = static_cast<int>(known - now.fingerIds.begin());
      // One that was lifted in this frame may have had the same number.
      bool alone = std::all_of(now.fingers.begin(), now.fingers.end(), [](const Finger& other) { return other.ended; });
      std::erase_if(now.fingers, [id](const Finger& other) { return other.id == id; });
      now.fingers.push_back({id, event.position, event.position, {}, Clock::RealTime(), true});
      // Only a finger that comes while no other touches gets to be primary. Those that were lifted
      // in this frame don't count as touching.
      if (alone) now.primary = id;
      now.fingerWay.push_back({event.position, true, true, id});
      return;
    }
    if (known == now.fingerIds.end()) return;
    int id = static_cast<int>(known - now.fingerIds.begin());
    for (Finger& finger : now.fingers) {
      if (finger.id != id) continue;
      finger.movement += event.position - finger.position;
      finger.position = event.position;
      now.fingerWay.push_back({event.position, event.what != FingerEvent::End, false, id});
      finger.ended = event.what == FingerEvent::End;
    }
    // The number is free at once, but the finger stays in `fingers` as ended until the next
    // Update, so that this frame can still see it.
    if (event.what == FingerEvent::End) *known = -1;
  }

  // Plays the system's fingers 1 and 2, left and right of the middle. It reads `pinch`, which must
  // therefore be set before the beginning and reset only after the end.
  void Touch(FingerEvent::What what) {
    const Vector2 aside{now.pinch->apart, 0};
    (*this)(FingerEvent{what, 1, now.pinch->middle - aside});
    (*this)(FingerEvent{what, 2, now.pinch->middle + aside});
  }
  void Pinch(const Mouse::State& mouse) {
    constexpr float Close = 40, Far = 240, Least = 10, Notch = 40;  // pixels
    if (!now.pinch) {
      // Spreading starts close together and pinching far apart, which leaves room to move. One
      // notch of 120 upwards starts at 40 and wants 80; one downwards starts at 240 and wants 200.
      // Further notches shift the wanted distance of the same pinch.
      const float first = mouse.scroll.y > 0 ? Close : Far;
      now.pinch = {mouse.position, first, first};
      Touch(FingerEvent::Begin);
    }
    now.pinch->wanted = std::max(now.pinch->wanted + mouse.scroll.y / 120 * Notch, Least);
    now.pinch->rested = 0;
  }
  void GoOnPinching() {
    constexpr float Step = 15;    // pixels a frame
    constexpr int Patience = 10;  // frames
    auto& [middle, apart, wanted, rested] = *now.pinch;
    // From 40 to 80 this goes 55, 70, 80. The fingers then rest, and lift once more than ten
    // frames have passed without a new notch.
    apart += std::clamp(wanted - apart, -Step, Step);
    const bool ends = apart == wanted && ++rested > Patience;
    if (ends)
      EndPinch();
    else
      Touch(FingerEvent::Move);
  }
  void EndPinch() {
    Touch(FingerEvent::End);
    now.pinch.reset();
  }

  void operator()(const ControllerEvent& event) {
    Controller& controller = now.controllers[static_cast<int>(event.hand)];
    if (controller.connected && !event.state.connected) {
      Log::Info(event.hand == Hand::Left ? "[Input] The left controller is gone"
                                         : "[Input] The right controller is gone");
    }
    // The whole state is replaced, so the last event of a frame wins, and a controller that is
    // gone falls back to nothing pressed.
    controller = event.state.connected ? event.state : Controller();
  }

  // Keys and buttons that were held on a device that is gone count as released.
  void operator()(const PlugEvent& event) {
    if (now.mouseTouches && event.device != PlugEvent::Keyboard) return;  // a phone keeps what it plays
    switch (event.device) {
      case PlugEvent::Keyboard:
        if (now.keyboard && !event.present) Log::Info("[Input] The keyboard is gone");
        now.keyboard = event.present;
        if (!event.present) {
          // Released keys are noted in `up` before `held` is emptied, or nobody would learn of
          // their release.
          now.up |= now.held;
          now.held.reset();
        }
        break;
      case PlugEvent::Mouse:
        if (Mouse* mouse = RealMouse(); mouse && !event.present) {
          Log::Info("[Input] The mouse is gone");
          mouse->Remove();
        } else if (!mouse && event.present) {
          now.mice.push_back(Make<Mouse>(""));
          // Plugging in doesn't take over from a mouse that is current already; its first event
          // does.
          if (!now.mouse) now.mouse = now.mice.back();
        }
        break;
      case PlugEvent::TouchScreen:
        if (now.touchScreen && !event.present) Log::Info("[Input] The touch screen is gone");
        now.touchScreen = event.present;
        if (!event.present) {
          // The fingers end here but stay listed until the next Update. Their system numbers are
          // forgotten at once, so late events for them find nothing.
          for (Finger& finger : now.fingers) finger.ended = true;
          now.fingerIds.clear();
        }
    }
  }
};

void Input::Begin() { Loop::Now().input.Listen(Action<>(&Input::Update)); }

void Input::SetSource(InputSource* source) { state->source = source; }
void Input::Queue(InputEvent event) { state->queue.push_back(std::move(event)); }
Event<>& Input::beforeUpdate() { return state->beforeUpdate; }
Event<>& Input::afterUpdate() { return state->afterUpdate; }

void Input::SetMouseTouches(bool on) {
  state->mouseTouches = on;
  if (!on) return;
  state->touchScreen = true;
  // The real mouse goes away, since its events turn into fingers from now on. Mice added by name
  // stay.
  if (Mouse* mouse = RealMouse()) mouse->Remove();
}

void Input::TakeText(bool on, Rect caret) {
  if (state->source) state->source->TakeText(on, caret);
}

// The source polls before anything is cleared, and what it queues is applied in this same frame.
void Input::Update() {
  State& now = state;
  now.beforeUpdate();
  if (now.source) now.source->Poll();
  now.down.reset();
  now.up.reset();
  now.strokes.clear();
  now.mouseWay.clear();
  now.fingerWay.clear();
  for (const Own<Mouse>& mouse : now.mice) {
    mouse->state_.movement = mouse->state_.scroll = {};
    mouse->down_ = mouse->up_ = 0;
  }
  std::erase_if(now.fingers, [](const Finger& finger) { return finger.ended; });
  // Comes after the lifted fingers are erased, so a primary finger is still found in the frame in
  // which it ends.
  if (!Fingers::Find(now.primary)) now.primary = -1;
  for (Finger& finger : now.fingers) {
    finger.began = false;
    finger.movement = {};
  }
  // Goes on before the new events, so a pinch begun in this frame takes its first step in the next
  // one.
  if (now.pinch) Apply{now}.GoOnPinching();
  // Events queued while these are applied land in the other list. They wait for the next Update
  // and can't upset the loop.
  now.now.swap(now.queue);
  for (const InputEvent& event : now.now) std::visit(Apply{now}, event);
  now.now.clear();
  InputAction::UpdateAll();
  now.afterUpdate();
}

// ---- the pictures

bool Keyboard::Present() { return state->keyboard; }
bool Keyboard::Held(Key key) { return state->held[static_cast<size_t>(key)]; }
bool Keyboard::WentDown(Key key) { return state->down[static_cast<size_t>(key)]; }
bool Keyboard::WentUp(Key key) { return state->up[static_cast<size_t>(key)]; }
bool Keyboard::AnyWentDown() { return state->down.any(); }
// Hides the key from whoever asks later in the frame. Strokes are emptied in place, so spans from
// Strokes() stay valid, and with `held` cleared the later release doesn't count as WentUp.
void Keyboard::Take(Key key) {
  state->held[static_cast<size_t>(key)] = state->down[static_cast<size_t>(key)] = false;
  for (Stroke& stroke : state->strokes) {
    if (stroke.key == key) stroke = {};
  }
}
std::span<const Keyboard::Stroke> Keyboard::Strokes() { return state->strokes; }
bool Keyboard::Struck(Key key) {
  return std::any_of(state->strokes.begin(), state->strokes.end(),
                     [key](const Stroke& stroke) { return stroke.key == key; });
}
const std::string& Keyboard::Composing() { return state->composing; }
const std::string& Keyboard::Layout() { return state->layout; }
const Controller& Controller::Of(Hand hand) { return state->controllers[static_cast<int>(hand)]; }

Keyboard::Prints Keyboard::UsPrints() {
  Prints prints{};
  for (size_t key = 0; key < prints.size(); ++key) {
    const char* name = NameOf(static_cast<Key>(key));
    // Only names of a single character count as printing, in lower case: A gives a. The other keys
    // keep 0.
    if (*name && !name[1]) prints[key] = static_cast<char32_t>(std::tolower(*name));
  }
  return prints;
}

std::span<const PointerWay::Step> PointerWay::OfMouse() { return state->mouseWay; }
std::span<const PointerWay::Step> PointerWay::OfFingers() { return state->fingerWay; }

Mouse* Mouse::Current() { return state->mouse.Get(); }
Mouse* Mouse::Real() { return RealMouse(); }
void Mouse::MakeCurrent() { state->mouse = this; }
void Mouse::Queue(const State& state) { Input::Queue(MouseEvent{this, state}); }

Mouse& Mouse::Add(std::string name) {
  // An empty name is how RealMouse() knows the real one.
  Expect(!name.empty(), "A mouse that the program plays needs a name");
  state->mice.push_back(Make<Mouse>(std::move(name)));
  return *state->mice.back();
}

void Mouse::Remove() {
  // Keeps this mouse alive until the end of the function, since the list may give up its last
  // owner before End() runs.
  Own<Mouse> keep(this);
  std::erase(state->mice, keep);
  End();
  if (!state->mouse && !state->mice.empty()) state->mouse = state->mice.front();
}

Vector2 Mouse::Look() { return Current() ? Current()->movement() * 0.05f : Vector2{}; }
// One notch of 120 gives 0.1.
float Mouse::Wheel() { return Current() ? Current()->scroll().y / 1200 : 0; }

Vector2 Mouse::Pointer() {
  if (Cursor::Locked()) return Screen::Size() / 2;
  return Current() ? Current()->position() : Vector2{-1, -1};
}

bool Fingers::Present() { return state->touchScreen; }
std::span<const Finger> Fingers::All() { return state->fingers; }
// With no primary the number is -1, which no finger has, so this gives null.
const Finger* Fingers::Primary() { return Find(state->primary); }
const Finger* Fingers::Find(int id) {
  for (const Finger& finger : state->fingers) {
    if (finger.id == id) return &finger;
  }
  return nullptr;
}

void Input::ShowCursor(const CursorLook& look) {
  // The source hears only of changes. Pictures are compared by pointer, so new pixels in the same
  // picture don't count as one.
  if (state->cursor == look) return;
  state->cursor = look;
  if (state->source) state->source->Show(look);
}

namespace {
void ChangeCursor(auto change) {
  // Works on a copy, because ShowCursor compares with the old look and would see no change if that
  // were altered in place.
  CursorLook look = state->cursor;
  change(look);
  Input::ShowCursor(look);
}
}  // namespace

bool Cursor::Locked() { return state->cursor.locked; }
bool Cursor::Visible() { return state->cursor.visible; }
void Cursor::SetLocked(bool locked) {
  ChangeCursor([&](CursorLook& look) { look.locked = locked; });
}
void Cursor::SetVisible(bool visible) {
  ChangeCursor([&](CursorLook& look) { look.visible = visible; });
}
void Cursor::SetPicture(std::shared_ptr<const CursorPicture> picture) {
  ChangeCursor([&](CursorLook& look) { look.picture = std::move(picture); });
}

bool Keyboard::WentDown(std::string_view letter, Key usual) {
  // Goes by what the layout prints: where the key Y prints z, asking for z looks at Y. `usual`
  // serves when no key prints the letter.
  const Key key = Printing(letter);
  return WentDown(key == Key::None ? usual : key);
}

Key Keyboard::Printing(std::string_view letter) {
  if (letter.empty()) return Key::None;
  size_t at = 0;
  UChar32 wanted;
  U8_NEXT(letter.data(), at, letter.size(), wanted);
  wanted = u_tolower(wanted);
  // Malformed UTF-8 decodes to a negative value, and 0 would match keys that print nothing, so
  // neither is searched for. Only the first character of `letter` counts.
  for (size_t key = 1; wanted > 0 && key < 256; ++key) {
    if (state->prints[key] == static_cast<char32_t>(wanted)) return static_cast<Key>(key);
  }
  return Key::None;
}

std::string Keyboard::Label(Key key) {
  char32_t printed = state->prints[static_cast<size_t>(key)];
  // Space and keys that print nothing go by their names.
  if (printed <= ' ') return NameOf(key);
  // UTF-8 needs four bytes at most, and the macro doesn't check for room. For é it writes the two
  // bytes of É, and the rest is cut off.
  std::string label(4, 0);
  int32_t length = 0;
  U8_APPEND_UNSAFE(label.data(), length, u_toupper(static_cast<UChar32>(printed)));
  label.resize(static_cast<size_t>(length));
  return label;
}
