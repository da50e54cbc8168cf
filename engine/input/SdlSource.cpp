#include "engine/input/SdlSource.h"

#include <SDL.h>

#include "engine/scene/Screen.h"

namespace {
constexpr float Notch = 120;
constexpr int FramesBetweenFields = 3;  // nothing that is typed while the focus moves gets lost

// Whether an event may lead to another text field, or close this one.
bool LeadsOn(const SDL_Event& event) {
  if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_FINGERDOWN) return true;
  auto key = event.key.keysym.scancode;
  return event.type == SDL_KEYDOWN && (key == SDL_SCANCODE_TAB || key == SDL_SCANCODE_RETURN ||
                                       key == SDL_SCANCODE_KP_ENTER || key == SDL_SCANCODE_ESCAPE);
}
}  // namespace

SdlSource::SdlSource(SDL_Window* window) : window_(window) {
  // Fingers and mouse come apart; the interface tells them from one another.
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // the click that comes to this window also presses its button
  StopText();
  Input::Queue(PlugEvent{PlugEvent::Keyboard, true});
  Input::Queue(PlugEvent{PlugEvent::Mouse, true});
  Input::Queue(PlugEvent{PlugEvent::TouchScreen, SDL_GetNumTouchDevices() > 0});
  ReadLayout();
}

SdlSource::~SdlSource() {
  if (cursor_) SDL_FreeCursor(static_cast<SDL_Cursor*>(cursor_));
}

// The system goes on telling what is typed: one who clicks into a field and writes at once is faster than a slow frame,
// and nobody takes the text before that frame. An input method must rest meanwhile, or it would swallow the keys with
// which one walks.
void SdlSource::StopText() {
  takesText_ = false;
  SDL_StopTextInput();
  if (composes_) return;
  SDL_EventState(SDL_TEXTINPUT, SDL_ENABLE);
  SDL_EventState(SDL_TEXTEDITING, SDL_ENABLE);
}

void SdlSource::Poll() {
  SDL_PumpEvents();
  if (textEnds_ && --textEnds_ == 0) StopText();
  const bool texts = takesText_;
  bool typed = false, left = false, pressed = false, clicked = false, touched = false;
  SDL_Event event;
  while (SDL_PeepEvents(&event, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0) {
    // Some people type faster than frames come. Input before and after a Tab or a click gets frames of its own, so that
    // every letter reaches the field that it was meant for.
    bool leads = LeadsOn(event) && (texts || event.type == SDL_KEYDOWN),
         types = !leads && (event.type == SDL_TEXTINPUT || event.type == SDL_KEYDOWN);
    if ((leads && typed) || ((types || leads) && left)) return;
    // These letters may be meant for a field that the click opens.
    const bool writes = types && (event.type == SDL_TEXTINPUT || event.key.keysym.scancode < SDL_SCANCODE_LCTRL);
    if (writes && (pressed || clicked)) return;
    if (event.type == SDL_MOUSEBUTTONDOWN && clicked) return;  // the second of two quick clicks is one of its own
    // A quick click or tap is held for a frame, so that all see it.
    if ((event.type == SDL_MOUSEBUTTONUP && pressed) || (event.type == SDL_FINGERUP && touched)) return;
    // A press or a drop belongs to the thing that was under the mouse at that moment, so later moves wait for the next
    // frame.
    if (event.type == SDL_MOUSEMOTION && (pressed || clicked)) return;
    pressed |= event.type == SDL_MOUSEBUTTONDOWN;
    clicked |= event.type == SDL_MOUSEBUTTONUP;
    touched |= event.type == SDL_FINGERDOWN;
    typed |= types;
    left |= leads;
    SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT);
    Take(event);
  }
}

void SdlSource::Wait(double seconds) { SDL_WaitEventTimeout(nullptr, static_cast<int>(seconds * 1000)); }

// The screen stands in the middle of the window, and fills it at least one way.
SdlSource::Place SdlSource::ScreenInWindow() const {
  int width = 1, height = 1;
  SDL_GetWindowSize(window_, &width, &height);
  const Vector2 screen = Screen::Size(),
                points{static_cast<float>(std::max(width, 1)), static_cast<float>(std::max(height, 1))};
  const float scale = std::max(screen.x / points.x, screen.y / points.y);
  return {points * scale, (points * scale - screen) / 2, scale};
}

Vector2 SdlSource::Pixel(float x, float y) const {
  const Place place = ScreenInWindow();
  return {x * place.scale - place.margin.x, place.window.y - y * place.scale - place.margin.y};
}

void SdlSource::QueueMouse() {
  Input::Queue(MouseEvent{nullptr, mouse_});
  mouse_.movement = mouse_.scroll = {};
}

void SdlSource::Take(const SDL_Event& event) {
  switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      if (event.key.keysym.scancode < 256) {
        Input::Queue(
            KeyEvent{static_cast<Key>(event.key.keysym.scancode), event.type == SDL_KEYDOWN, event.key.repeat != 0});
      }
      break;
    case SDL_TEXTINPUT:
      if (takesText_) Input::Queue(TextEvent{event.text.text});
      break;
    case SDL_TEXTEDITING:
      if (takesText_) Input::Queue(TextEvent{event.edit.text, true});
      if (!*event.edit.text || std::exchange(composes_, true)) break;
      if (!takesText_) StopText();
      break;
    case SDL_KEYMAPCHANGED: ReadLayout(); break;
    case SDL_MOUSEMOTION: {
      if (event.motion.which == SDL_TOUCH_MOUSEID) break;
      mouse_.position = Pixel(static_cast<float>(event.motion.x), static_cast<float>(event.motion.y));
      mouse_.movement =
          Pixel(static_cast<float>(event.motion.xrel), static_cast<float>(event.motion.yrel)) - Pixel(0, 0);
      QueueMouse();
      break;
    }
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      if (event.button.which == SDL_TOUCH_MOUSEID) break;
      int button = event.button.button == SDL_BUTTON_LEFT    ? Mouse::Left
                   : event.button.button == SDL_BUTTON_RIGHT ? Mouse::RightButton
                                                             : event.button.button;  // the middle one is 2 for both
      auto bit = static_cast<uint8_t>(1 << button);
      mouse_.buttons =
          static_cast<uint8_t>(event.type == SDL_MOUSEBUTTONDOWN ? mouse_.buttons | bit : mouse_.buttons & ~bit);
      mouse_.position = Pixel(static_cast<float>(event.button.x), static_cast<float>(event.button.y));
      QueueMouse();
      break;
    }
    case SDL_MOUSEWHEEL:
      mouse_.scroll = Vector2{event.wheel.preciseX, event.wheel.preciseY} * Notch;
      QueueMouse();
      break;
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
      auto what = event.type == SDL_FINGERDOWN ? FingerEvent::Begin
                  : event.type == SDL_FINGERUP ? FingerEvent::End
                                               : FingerEvent::Move;
      const Place place = ScreenInWindow();
      const Vector2 at{event.tfinger.x * place.window.x, (1 - event.tfinger.y) * place.window.y};
      Input::Queue(FingerEvent{what, event.tfinger.fingerId, at - place.margin});
      break;
    }
    default: other(event);
  }
}

// The system names no layouts: a number tells one from the next.
void SdlSource::ReadLayout() {
  LayoutEvent layout{"Layout " + std::to_string(++layouts_), {}};
  for (int code = 0; code < 256; ++code) {
    SDL_Keycode printed = SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(code));
    if (printed > SDLK_SPACE && !(printed & SDLK_SCANCODE_MASK) && printed != SDLK_DELETE) {
      layout.prints[static_cast<size_t>(code)] = static_cast<char32_t>(printed);
    }
  }
  Input::Queue(std::move(layout));
}

void SdlSource::Show(const CursorLook& look) {
  SDL_SetRelativeMouseMode(look.locked ? SDL_TRUE : SDL_FALSE);  // back from it, the cursor is where it was
  SDL_ShowCursor(look.visible ? SDL_ENABLE : SDL_DISABLE);
  if (look.picture == picture_) return;
  picture_ = look.picture;
  SDL_Cursor* made = nullptr;
  if (picture_ &&
      picture_->rgba.size() >= static_cast<size_t>(picture_->width) * static_cast<size_t>(picture_->height) * 4) {
    SDL_Surface* surface =
        SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint8_t*>(picture_->rgba.data()), picture_->width,
                                           picture_->height, 32, picture_->width * 4, SDL_PIXELFORMAT_RGBA32);
    made = surface ? SDL_CreateColorCursor(surface, picture_->hotX, picture_->hotY) : nullptr;
    SDL_FreeSurface(surface);
  }
  SDL_SetCursor(made ? made : SDL_GetDefaultCursor());
  if (cursor_) SDL_FreeCursor(static_cast<SDL_Cursor*>(cursor_));
  cursor_ = made;
}

void SdlSource::TakeText(bool on, Rect caret) {
  const Place screen = ScreenInWindow();
  auto points = [&](float pixels) { return static_cast<int>(pixels / screen.scale); };
  SDL_Rect place{points(caret.x + screen.margin.x), points(screen.window.y - screen.margin.y - caret.top()),
                 points(caret.width), points(caret.height)};
  SDL_SetTextInputRect(&place);
  textEnds_ = on ? 0 : FramesBetweenFields;
  if (on && !std::exchange(takesText_, true)) SDL_StartTextInput();
}
