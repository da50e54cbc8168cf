#pragma once
#include <chrono>
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "engine/Start.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"

// The program on a stage: no window, a clock that the test turns. A small scene of its own costs a test a few
// milliseconds.
class Stage {
 public:
  explicit Stage(void (*hookUp)(Start&) = StartEngine, const std::string& scene = "");
  ~Stage() { now_ = nullptr; }
  static Stage* Now() { return now_; }  // the one whose program runs
  // For pictures and measures: everything is read as it is for people, also what tests don't look at, and waiting
  // takes as long.
  static inline bool real = false;
  static inline void (*also)(Start&) = nullptr;  // hooks that every stage has

  void Run(double seconds);  // in frames of a sixtieth of a second
  void Frame(double seconds = 1.0 / 60) { program_.Frame(seconds); }
  // One while the test waits for others, who get time for their part. Seconds fly by as long as this program is alone.
  // Beside other programs they are as long as there: else this one would give up long before those can answer.
  void LiveFrame(double seconds = 1.0 / 60);
  static inline int others = 0;  // programs
  // Such frames go on until it holds, or for too long.
  bool Until(const std::function<bool()>& holds, double seconds = 30, double frame = 1.0 / 60);
  Node& Add(std::string name) { return Scenes::Active().Add(std::move(name)); }
  // The first node of that name or path; the test fails with a clear word where there is none.
  Node& Find(std::string_view name);
  bool Has(std::string_view name) { return Look(name); }

  // ---- the player's hands; each of these takes the frames it needs
  void Press(Key key);                // and lets go again
  void Press(Key modifier, Key key);  // the modifier is held meanwhile
  void Hold(Key key, bool down = true);
  void Type(std::string_view text);
  // On what is shown of the interface, by name or path. The test fails where something else lies over it.
  void Click(std::string_view name, int button = Mouse::Left) { ClickAt(Reach(name), button); }
  void Click(Node& node, int button = Mouse::Left);
  void Tap(std::string_view name) { Tap(Reach(name)); }
  void Hover(std::string_view name) { MoveMouse(Reach(name)); }
  void Scroll(std::string_view name, float notches);
  void Drag(std::string_view name, Vector2 by);  // in pixels, in several steps
  void Drag(std::string_view name, std::string_view to);
  void TypeInto(std::string_view field, std::string_view text);  // after what stands there

  Node& Shown(std::string_view name);  // the first of that name or path that is shown
  Vector2 Reach(std::string_view name);
  Vector2 Reach(Node& node);       // the middle of its box on the screen, once the pointer can hit it there
  static Vector2 Aim(Node& node);  // the same at once: a frame later, its page may have been built anew

  // Pixels from the bottom left of the screen.
  void MoveMouse(Vector2 to);
  void HoldMouse(bool down, int button = Mouse::Left);
  void ClickAt(Vector2 at, int button = Mouse::Left);
  void Drag(Vector2 from, Vector2 to);
  void Scroll(float notches);
  void Touch(Vector2 at, int finger = 0);  // puts the finger there, or moves it there
  void LiftFinger(int finger = 0);
  void Tap(Vector2 at);

 private:
  // Settings and files of its own, empty at first and gone with it.
  struct DataFolder {
    DataFolder();
    ~DataFolder();
  };
  static inline Stage* now_ = nullptr;
  static Node* Look(std::string_view name);
  void NeedEvents();  // unless the program has an event system of its own
  void QueueMouse();
  DataFolder data_;
  Program program_;
  Mouse::State mouse_;
  std::map<int, Vector2> fingers_;
  std::chrono::steady_clock::time_point shownAt_;
};
