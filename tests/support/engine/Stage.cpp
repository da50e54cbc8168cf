#include "tests/support/engine/Stage.h"

#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <stdexcept>

#include "base/Files.h"

Stage::DataFolder::DataFolder() {
  static int count = 0;
  Files::UseProfile((std::filesystem::temp_directory_path() /
                     ("quelt-stage-" + std::to_string(getpid()) + "-" + std::to_string(++count))).string());
}
Stage::DataFolder::~DataFolder() { Files::Remove(Files::Data()); }

Stage::Stage(void (*hookUp)(Start&), const std::string& scene) : program_(hookUp, scene) {}

void Stage::Run(double seconds) {
  for (int frames = static_cast<int>(std::ceil(seconds * 60 - 1e-6)); frames > 0; --frames) Frame();
}

Node& Stage::Find(std::string_view name) {
  std::string_view first = name.substr(0, name.find('/'));
  Node* found = Scenes::Find(first);
  if (found && first.size() < name.size()) found = found->Child(name.substr(first.size() + 1));
  if (!found) throw std::runtime_error("There is no node named " + std::string(name));
  return *found;
}

void Stage::Hold(Key key, bool down) {
  Input::Queue(KeyEvent{key, down});
  Frame();
}

void Stage::Press(Key key) {
  Hold(key);
  Hold(key, false);
}

void Stage::Press(Key modifier, Key key) {
  Hold(modifier);
  Press(key);
  Hold(modifier, false);
}

void Stage::Type(std::string_view text) {
  Input::Queue(TextEvent{std::string(text)});
  Frame();
}

void Stage::QueueMouse() {
  Input::Queue(MouseEvent{nullptr, mouse_});
  mouse_.movement = mouse_.scroll = {};
  Frame();
}

void Stage::MoveMouse(Vector2 to) {
  mouse_.movement = to - mouse_.position;
  mouse_.position = to;
  QueueMouse();
}

void Stage::HoldMouse(bool down, int button) {
  mouse_.buttons = static_cast<uint8_t>(down ? mouse_.buttons | 1 << button : mouse_.buttons & ~(1 << button));
  QueueMouse();
}

void Stage::ClickAt(Vector2 at, int button) {
  MoveMouse(at);
  HoldMouse(true, button);
  HoldMouse(false, button);
}

void Stage::Scroll(float notches) {
  mouse_.scroll = {0, notches * 120};
  QueueMouse();
}

void Stage::Touch(Vector2 at, int finger) {
  bool known = fingers_.contains(finger);
  fingers_[finger] = at;
  Input::Queue(FingerEvent{known ? FingerEvent::Move : FingerEvent::Begin, finger, at});
  Frame();
}

void Stage::LiftFinger(int finger) {
  auto found = fingers_.find(finger);
  if (found == fingers_.end()) return;
  Input::Queue(FingerEvent{FingerEvent::End, finger, found->second});
  fingers_.erase(found);
  Frame();
}

void Stage::Tap(Vector2 at) {
  Touch(at);
  LiftFinger();
}
