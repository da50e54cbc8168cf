/*
 * Checks how events become the state that a program reads from keyboard, mouse, fingers and
 * actions, and how SDL's events are turned into ours. Most tests queue events, run one stage frame
 * and look at what that frame shows; presses, releases and movement last for that frame only. The
 * window test puts an SdlSource under Input instead and pushes events into SDL's queue. That
 * source may spread what came at once over several frames, so that no click, tap or letter is
 * lost.
 */
#include <SDL.h>
#include <gtest/gtest.h>

#include "engine/input/Fingers.h"
#include "engine/input/Input.h"
#include "engine/input/InputAction.h"
#include "engine/input/SdlSource.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

namespace {

struct InputTest : testing::Test {
  Stage stage;
  // Queues the events in the order given and then runs one frame. Without events it just lets a
  // frame pass, which ends whatever lasts for a single one.
  template <class... Events>
  void Frame(Events... events) {
    (Input::Queue(events), ...);
    stage.Frame();
  }
};

TEST_F(InputTest, KeysGoDownAndUpForOneFrame) {
  // Nothing has been reported yet, so there is no keyboard. The key event that follows needs no
  // PlugEvent before it.
  EXPECT_FALSE(Keyboard::Present());
  Frame(KeyEvent{Key::W, true});
  EXPECT_TRUE(Keyboard::WentDown(Key::W) && Keyboard::Held(Key::W) && Keyboard::AnyWentDown());
  // The second `true` marks a repeat: the key is still held and there is a new stroke, but it
  // doesn't go down again.
  Frame(KeyEvent{Key::W, true, true});
  EXPECT_TRUE(Keyboard::Held(Key::W));
  EXPECT_FALSE(Keyboard::AnyWentDown());
  EXPECT_TRUE(Keyboard::Strokes()[0].repeated);
  // Q goes down and up within one frame. Both must be seen, although it isn't held when the frame
  // ends.
  Frame(KeyEvent{Key::W, false}, KeyEvent{Key::Q, true}, TextEvent{"q"}, KeyEvent{Key::Q, false});
  EXPECT_TRUE(Keyboard::WentUp(Key::W) && Keyboard::WentDown(Key::Q) && Keyboard::WentUp(Key::Q));
  EXPECT_FALSE(Keyboard::Held(Key::W) || Keyboard::Held(Key::Q));
  EXPECT_EQ(Keyboard::Strokes()[1].text, "q");
  Frame();
  EXPECT_FALSE(Keyboard::WentUp(Key::W) || Keyboard::WentDown(Key::Q));
}

TEST_F(InputTest, LettersFollowTheLayout) {
  EXPECT_EQ(Keyboard::Printing("z"), Key::Z);
  EXPECT_EQ(Keyboard::Label(Key::W), "W");
  std::string before = Keyboard::Layout();
  // The table has the printed character at the place of each key. After the swap the key W prints
  // a z, so looking for "Z" must find Key::W.
  Keyboard::Prints french = Keyboard::UsPrints();
  std::swap(french[size_t(Key::W)], french[size_t(Key::Z)]);
  std::swap(french[size_t(Key::Q)], french[size_t(Key::A)]);
  french[size_t(Key::Digit2)] = U'é';
  Frame(LayoutEvent{"French", french});
  EXPECT_NE(Keyboard::Layout(), before);
  EXPECT_EQ(Keyboard::Printing("Z"), Key::W);
  // Capitals are found by their small letter. A letter that no key prints gives None, and a key
  // that prints nothing is labelled with its name.
  EXPECT_EQ(Keyboard::Printing("É"), Key::Digit2);
  EXPECT_EQ(Keyboard::Printing("ж"), Key::None);
  EXPECT_EQ(Keyboard::Label(Key::Digit2), "É");
  EXPECT_EQ(Keyboard::Label(Key::LeftShift), "Left Shift");
}

TEST_F(InputTest, TheMouseAddsUpWhatHappensInAFrame) {
  EXPECT_FALSE(Mouse::Current());
  EXPECT_EQ(Mouse::Look(), Vector2{});
  // The last position counts, while the movements add up, 3 + 2 = 5. The button is down in the
  // first event and up in the second, so it went both ways and isn't held.
  Frame(MouseEvent{nullptr, {{10, 20}, {3, 0}, {}, 1}}, MouseEvent{nullptr, {{12, 20}, {2, 0}, {0, 120}, 0}});
  const Mouse& mouse = *Mouse::Current();
  EXPECT_EQ(mouse.position(), (Vector2{12, 20}));
  EXPECT_EQ(mouse.movement(), (Vector2{5, 0}));
  EXPECT_TRUE(mouse.WentDown() && mouse.WentUp() && !mouse.Held());
  // The 5 pixels are scaled by 0.05, and one notch of 120 counts as 0.1.
  EXPECT_FLOAT_EQ(Mouse::Look().x, 0.25f);
  EXPECT_FLOAT_EQ(Mouse::Wheel(), 0.1f);
  Frame();
  EXPECT_EQ(mouse.movement(), Vector2{});
  // While the cursor is locked, the pointer is the middle of the screen, wherever the mouse was
  // last.
  Cursor::SetLocked(true);
  EXPECT_EQ(Mouse::Pointer(), Screen::Size() / 2);
}

// Listens on behalf of the tests: Keep makes the panel's mouse the current one again, and Count
// counts calls. `panel` is a Ref, which turns empty once its mouse has been removed.
struct Taker : Object {
  Ref<Mouse> panel;
  int performed = 0;
  void Keep() {
    if (panel) panel->MakeCurrent();
  }
  void Count() { ++performed; }
};

// A mouse that the program plays stays the current one although the real one moves.
TEST_F(InputTest, APlayedMouseTakesThePlaceOfTheRealOne) {
  Taker taker;
  taker.panel = Mouse::Add("Panel");
  // Runs with each frame, so the panel's mouse takes its place back after the real one has
  // reported something.
  Input::beforeUpdate().Listen(&taker, &Taker::Keep);
  taker.panel->Queue({{100, 50}, {}, {}, 1});
  Frame(MouseEvent{nullptr, {{7, 7}, {}, {}, 0}});
  Frame();
  EXPECT_EQ(Mouse::Current(), taker.panel);
  EXPECT_EQ(Mouse::Current()->position(), (Vector2{100, 50}));
  taker.panel->Remove();
  EXPECT_FALSE(taker.panel);
  // The real mouse was followed all along, so it takes over where it was last seen, at (7, 7).
  EXPECT_EQ(Mouse::Current()->position(), (Vector2{7, 7}));
}

TEST_F(InputTest, FingersKeepTheirNumberAndTheFirstIsPrimary) {
  // 901 and 77 are the numbers the events carry. The fingers get their own, 0 and 1 in order of
  // arrival, and number 0 is the primary one.
  Frame(FingerEvent{FingerEvent::Begin, 901, {10, 10}});
  Frame(FingerEvent{FingerEvent::Begin, 77, {50, 50}}, FingerEvent{FingerEvent::Move, 901, {14, 10}});
  ASSERT_EQ(Fingers::All().size(), 2u);
  EXPECT_EQ(Fingers::Primary()->movement, (Vector2{4, 0}));
  EXPECT_EQ(Fingers::Primary()->start, (Vector2{10, 10}));
  // A finger that is lifted stays for this one frame, marked as ended. After it the other keeps
  // its number 1 and doesn't move up to primary.
  Frame(FingerEvent{FingerEvent::End, 901, {14, 10}});
  EXPECT_TRUE(Fingers::Primary()->ended);
  Frame();
  EXPECT_FALSE(Fingers::Primary());
  EXPECT_EQ(Fingers::All()[0].id, 1);
  // The new finger takes the free number 0 and so becomes primary, while number 1 is still there
  // as ended.
  Frame(FingerEvent{FingerEvent::End, 77, {50, 50}}, FingerEvent{FingerEvent::Begin, 5, {1, 1}});
  ASSERT_TRUE(Fingers::Primary());
  EXPECT_EQ(Fingers::Primary()->id, 0);
  EXPECT_TRUE(Fingers::Find(1)->ended);
}

TEST_F(InputTest, APhoneIsPlayedWithTheMouse) {
  Frame(MouseEvent{nullptr, {{5, 5}, {}, {}, 0}});
  Input::SetMouseTouches(true);
  EXPECT_FALSE(Mouse::Current());
  // News of the real devices must change nothing while the mouse plays a finger: the mouse doesn't
  // come back, and a missing touch screen doesn't take the fingers away.
  Frame(PlugEvent{PlugEvent::Mouse, true}, PlugEvent{PlugEvent::TouchScreen, false});
  EXPECT_TRUE(!Mouse::Current() && Fingers::Present());
  // Pressing the button puts the finger down, moving with it held drags the finger by 9 - 5 = 4,
  // and letting go lifts it. Moving without a button makes no finger.
  Frame(MouseEvent{nullptr, {{5, 5}, {}, {}, 1}});
  Frame(MouseEvent{nullptr, {{9, 5}, {}, {}, 1}});
  EXPECT_EQ(Fingers::Primary()->movement, (Vector2{4, 0}));
  Frame(MouseEvent{nullptr, {{9, 5}, {}, {}, 0}});
  EXPECT_TRUE(Fingers::Primary()->ended);
  Frame(MouseEvent{nullptr, {{20, 5}, {}, {}, 0}});
  EXPECT_TRUE(Fingers::All().empty());
  EXPECT_FALSE(Mouse::Current());

  const auto apart = [] { return Fingers::All()[1].position.x - Fingers::All()[0].position.x; };
  // A notch of the wheel becomes two fingers that move apart over several frames, as in a pinch.
  // After ten frames they are more than 50 pixels further apart, and after forty they are gone.
  Frame(MouseEvent{nullptr, {{300, 200}, {}, {0, 120}, 0}});  // the wheel
  ASSERT_EQ(Fingers::All().size(), 2u);
  const float before = apart();
  for (int i = 0; i < 10; ++i) Frame();
  EXPECT_GT(apart(), before + 50);
  for (int i = 0; i < 30; ++i) Frame();
  EXPECT_TRUE(Fingers::All().empty());

  // The same notch again, but now a press comes in the next frame, while the two fingers are still
  // at work. The one finger at the mouse must take their place.
  Frame(MouseEvent{nullptr, {{300, 200}, {}, {0, 120}, 0}});
  Frame(MouseEvent{nullptr, {{20, 5}, {}, {}, 1}});
  ASSERT_TRUE(Fingers::Primary()) << "a press ends it";
  EXPECT_EQ(Fingers::Primary()->position, (Vector2{20, 5}));
  Frame(MouseEvent{nullptr, {{20, 5}, {}, {}, 0}});
  Frame();
  EXPECT_TRUE(Fingers::All().empty());
}

TEST_F(InputTest, ActionsHearEveryDeviceTheyAreBoundTo) {
  Taker taker;
  InputAction use("Use"), cut("Cut"), stick("Stick", InputAction::Value, "<XRController>{LeftHand}/{Primary2DAxis}");
  // Any one of the three bindings is enough. The last makes a button of the trigger, so an amount
  // of 0.9 on the right hand presses it, and the same on the left hand doesn't.
  use.Bind("<Keyboard>/e")
      .Bind("<XRController>{RightHand}/{PrimaryButton}")
      .Bind("<XRController>{RightHand}/triggerPressed");
  // Neither O nor Ctrl alone performs this, only O pressed while Ctrl is held. The right Ctrl must
  // do for "ctrl".
  cut.BindWith("<Keyboard>/ctrl", "<Keyboard>/o");
  for (InputAction* action : {&use, &cut, &stick}) {
    action->performed.Listen(&taker, &Taker::Count);
    action->Enable();
  }
  // One row is one frame. Keys and controllers stay as the row before left them, so rows can't be
  // moved about or left out. `performed` counts the calls of the three actions together, while
  // `pressed` is the one whose state is checked.
  struct Case {
    std::vector<InputEvent> events;
    int performed;
    InputAction& pressed;
    bool held;
  } cases[] = {
      {{KeyEvent{Key::E, true}}, 1, use, true},
      {{ControllerEvent{Hand::Right, {.connected = true, .primary = true}}}, 0, use, true},  // it is held already
      {{KeyEvent{Key::E, false}}, 0, use, true},
      {{ControllerEvent{Hand::Right, {}}}, 0, use, false},  // unplugged
      {{KeyEvent{Key::E, true}, KeyEvent{Key::E, false}}, 1, use, true},
      {{KeyEvent{Key::O, true}}, 0, cut, false},
      {{KeyEvent{Key::O, false}, KeyEvent{Key::RightControl, true}}, 0, cut, false},
      {{KeyEvent{Key::O, true}}, 1, cut, true},
      {{ControllerEvent{Hand::Left, {.connected = true, .trigger = 0.9f}}}, 0, use, false},
      {{ControllerEvent{Hand::Right, {.connected = true, .trigger = 0.9f}}}, 1, use, true},
      {{ControllerEvent{Hand::Left, {.connected = true, .stick = {0, -0.8f}}}}, 1, stick, true},
  };
  // While E holds `use`, the controller's button doesn't perform it again, and letting go of E
  // leaves it pressed until the controller lets go too. In the fifth row E goes down and up within
  // the frame, and the action still counts as pressed in it.
  for (const Case& one : cases) {
    taker.performed = 0;
    for (const InputEvent& event : one.events) Input::Queue(event);
    stage.Frame();
    EXPECT_EQ(taker.performed, one.performed) << "case " << &one - cases;
    EXPECT_EQ(one.pressed.Pressed(), one.held) << "case " << &one - cases;
  }
  EXPECT_EQ(stick.Axis(), (Vector2{0, -0.8f}));
  // The right trigger is still at 0.9, so only the disabling can have let go of the action.
  use.Disable();
  EXPECT_FALSE(use.Pressed());
  // A path that names no key must leave the action without effect, even when it is enabled.
  InputAction unreadable("Odd", InputAction::Button, "<Keyboard>/nothing");
  unreadable.Enable();
  stage.Frame();
  EXPECT_FALSE(unreadable.Pressed());
}

TEST_F(InputTest, WhatIsUnpluggedLetsGo) {
  Frame(KeyEvent{Key::W, true}, MouseEvent{nullptr, {{1, 1}, {}, {}, 1}}, FingerEvent{FingerEvent::Begin, 3, {1, 1}});
  Ref<Mouse> mouse = Mouse::Current();
  // Unplugging counts as letting go. The key is up and the mouse is gone, so the Ref to it is
  // empty, but the finger stays for one frame as ended, so that whoever follows it learns of the
  // end.
  Frame(PlugEvent{PlugEvent::Keyboard, false}, PlugEvent{PlugEvent::Mouse, false},
        PlugEvent{PlugEvent::TouchScreen, false});
  EXPECT_FALSE(Keyboard::Held(Key::W) || Keyboard::Present() || mouse || Mouse::Current() || Fingers::Present());
  EXPECT_TRUE(Fingers::Primary()->ended);
  Frame();
  EXPECT_TRUE(Fingers::All().empty());
}

// What the window reports arrives in our units: pixels from the bottom left, 120 a notch.
TEST_F(InputTest, TheWindowSpeaksInPixelsFromTheBottomLeft) {
  // SDL's dummy driver makes a window without a display, so the test can run where there is none.
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "dummy");
  ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_VIDEO), 0);
  SDL_Window* window = SDL_CreateWindow("", 0, 0, 800, 600, 0);
  // Twice the window's 800 by 600, so one of SDL's units is two of our pixels.
  Screen::Set({1600, 1200});
  {
    SdlSource source(window);
    Input::SetSource(&source);
    stage.Frame();
    // Starts from an empty event and lets the caller fill in what matters. SDL copies it into its
    // queue, so a local one will do.
    auto push = [](auto fill) {
      SDL_Event event{};
      fill(event);
      SDL_PushEvent(&event);
    };
    push([](SDL_Event& e) {
      e.type = SDL_MOUSEMOTION;
      e.motion.x = 100;
      e.motion.y = 200;
      e.motion.xrel = 3;
      e.motion.yrel = 4;
    });
    push([](SDL_Event& e) {
      e.type = SDL_MOUSEBUTTONDOWN;
      e.button.button = SDL_BUTTON_RIGHT;
      e.button.x = 100;
      e.button.y = 200;
    });
    push([](SDL_Event& e) {
      e.type = SDL_MOUSEWHEEL;
      e.wheel.preciseY = -0.5f;
    });
    push([](SDL_Event& e) {
      e.type = SDL_KEYDOWN;
      e.key.keysym.scancode = SDL_SCANCODE_LSHIFT;
    });
    push([](SDL_Event& e) {
      e.type = SDL_FINGERDOWN;
      e.tfinger.x = 0.25f;
      e.tfinger.y = 0.25f;
    });
    stage.Frame();
    ASSERT_TRUE(Mouse::Current());
    // SDL counts y from the top: 200 there is 400 pixels down, and 1200 - 400 = 800. The movement
    // (3, 4) doubles and turns over to (6, -8), and half a notch back is -0.5 * 120 = -60. The
    // finger's y of a quarter is 300 down, so 900.
    EXPECT_EQ(Mouse::Current()->position(), (Vector2{200, 800}));
    EXPECT_EQ(Mouse::Current()->movement(), (Vector2{6, -8}));
    EXPECT_EQ(Mouse::Current()->scroll(), (Vector2{0, -60}));
    EXPECT_TRUE(Mouse::Current()->WentDown(Mouse::RightButton));
    EXPECT_TRUE(Keyboard::Held(Key::LeftShift));
    EXPECT_EQ(Fingers::Primary()->position, (Vector2{400, 900}));
    EXPECT_EQ(Keyboard::Label(Key::A), "A");

    // The window has room for 1600 by 1200, so 300 are left over, 150 for each bar. The mouse is
    // 400 from the top, 250 below the upper bar, and 900 - 250 = 650.
    Screen::Set({1600, 900});  // between bars at the top and the bottom
    push([](SDL_Event& e) {
      e.type = SDL_MOUSEMOTION;
      e.motion.x = 100;
      e.motion.y = 200;
    });
    stage.Frame();
    EXPECT_EQ(Mouse::Current()->position(), (Vector2{200, 650}));

    // "ab", Tab, "c", all before the next frame.
    source.TakeText(true, {});
    // A key as SDL reports it: first the key, then its text as an event of its own. An empty text,
    // as for Tab, sends the key alone.
    auto type = [&](SDL_Scancode key, const char* text) {
      push([&](SDL_Event& e) {
        e.type = SDL_KEYDOWN;
        e.key.keysym.scancode = key;
      });
      if (*text)
        push([&](SDL_Event& e) {
          e.type = SDL_TEXTINPUT;
          std::strcpy(e.text.text, text);
        });
    };
    type(SDL_SCANCODE_A, "a");
    type(SDL_SCANCODE_B, "b");
    type(SDL_SCANCODE_TAB, "");
    type(SDL_SCANCODE_C, "c");
    // Each string is what one frame may bring. Tab comes by itself and "c" a frame later, so there
    // is time for Tab to lead to another field before the letter arrives. The last frame is empty,
    // since nothing may come twice.
    for (const char* expected : {"ab", "Tab", "c", ""}) {
      stage.Frame();
      std::string struck;
      for (const Keyboard::Stroke& stroke : Keyboard::Strokes()) struck += stroke.key == Key::Tab ? "Tab" : stroke.text;
      EXPECT_EQ(struck, expected);
    }

    // A click and a letter before the next frame: the letter waits for whatever field the click has opened. Without one
    // it was no text.
    source.TakeText(false, {});
    // Spare frames, so that nothing held back from one part reaches the next.
    for (int i = 0; i < 4; ++i) stage.Frame();
    for (const bool opens : {true, false}) {
      for (auto what : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
        push([&](SDL_Event& e) {
          e.type = what;
          e.button.button = SDL_BUTTON_LEFT;
        });
      }
      type(SDL_SCANCODE_D, "d");
      std::string struck;
      for (int i = 0; i < 4; ++i) {
        stage.Frame();
        // Plays a field that opens when the click is let go. The letter has to reach it within the
        // four frames, and once only.
        if (opens && Mouse::Current()->WentUp()) source.TakeText(true, {});
        for (const Keyboard::Stroke& stroke : Keyboard::Strokes()) struck += stroke.text;
      }
      EXPECT_EQ(struck, opens ? "d" : "");
      source.TakeText(false, {});
      for (int i = 0; i < 4; ++i) stage.Frame();
    }

    // Two clicks before the next frame: each is seen held, and then let go.
    for (auto what : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP, SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
      push([&](SDL_Event& e) {
        e.type = what;
        e.button.button = SDL_BUTTON_LEFT;
      });
    }
    // One change of the button for each frame: the four events fill four frames, and the fifth
    // shows that it stays up.
    for (bool held : {true, false, true, false, false}) {
      stage.Frame();
      EXPECT_EQ(Mouse::Current()->Held(), held);
    }
    // So is a tap.
    const auto touch = [&](uint32_t what) { push([&](SDL_Event& e) { e.type = what; }); };
    // The finger from the beginning of this test is still down. It is lifted first, and the second
    // frame clears it away.
    touch(SDL_FINGERUP);
    stage.Frame();
    stage.Frame();
    touch(SDL_FINGERDOWN);
    touch(SDL_FINGERUP);
    for (bool held : {true, false}) {
      stage.Frame();
      EXPECT_EQ(Fingers::Primary() && !Fingers::Primary()->ended, held);
    }
    // Input was given the address of `source`, which ends with this block, so it has to be taken
    // back before. The window goes last, as the source was made for it.
    Input::SetSource(nullptr);
  }
  SDL_DestroyWindow(window);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

}  // namespace
