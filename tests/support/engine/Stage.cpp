/*
 * Runs the program without a window and plays the player's hands. Input goes into the queue, and a
 * frame after each event lets the program take it in before the next. Actions by name first go
 * through Reach, which lays out the interface and checks that the pointer can hit the node, and
 * then use the plain mouse and finger methods with the place found.
 */
#include "tests/support/engine/Stage.h"

#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "base/data/Files.h"
#include "engine/bundles/Resources.h"
#include "engine/device/Texture.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/PointerModule.h"
#include "tests/support/Patience.h"
#include "tests/support/engine/Tempo.h"

Stage::DataFolder::DataFolder() {
  static int count = 0;
  // Process number and counter make the name, so neither test programs running side by side nor
  // several stages in one program share files. The folder is a member before the program: it is
  // there first and goes last.
  Files::UseProfile((std::filesystem::temp_directory_path() /
                     ("quelt-stage-" + std::to_string(getpid()) + "-" + std::to_string(++count)))
                        .string());
}
Stage::DataFolder::~DataFolder() { Files::Remove(Files::Data()); }

namespace {
// HookUp is a plain function that can't carry values, so the stage's own hook waits here.
void (*chosen)(Start&) = nullptr;

// To read the large picture behind the first screens takes longer than most tests.
void LeaveOutBackdrop() {
  Resources::Add("QUELT/Pictures/Studio", []() -> Own<Object> { return Make<Texture>(16, 9); });
}

// The stage's hook comes first, then the one for all stages, then the small picture that replaces
// the backdrop unless everything is to be real.
void HookUp(Start& start) {
  chosen(start);
  if (Stage::also) Stage::also(start);
  if (!Stage::real) start.Loaded(LeaveOutBackdrop);
}
}  // namespace

// The comma stores the hook before the program is made, which calls HookUp.
Stage::Stage(void (*hookUp)(Start&), const std::string& scene) : program_((chosen = hookUp, HookUp), scene) {
  now_ = this;
}

void Stage::Run(double seconds) {
  // Rounds up to whole frames. The small amount taken off keeps a product a hair above 18 from
  // giving 19.
  for (int frames = static_cast<int>(std::ceil(seconds * 60 - 1e-6)); frames > 0; --frames) Frame();
}

void Stage::LiveFrame(double seconds) {
  using namespace std::chrono;
  // Alone, the test's clock needn't follow the real one: it waits only as long as Patience asks
  // and passes the given seconds.
  if (others == 0 && !real) {
    std::this_thread::sleep_until(shownAt_ + duration<double, std::milli>(Patience::Crowd()));
    shownAt_ = steady_clock::now();
    return Frame(seconds);
  }
  constexpr double Longest = 0.1;  // what a slow machine shows people
  std::this_thread::sleep_until(shownAt_ + duration<double>(seconds / Tempo::times));
  const auto now = steady_clock::now();
  // Measures real time since the last such frame, sped up by Tempo. At twice the speed, a frame of
  // 1/60 waits 1/120 and still counts as 1/60.
  const double passed = duration<double>(now - std::exchange(shownAt_, now)).count() * Tempo::times;
  // At the first call there is no earlier frame to measure from and the time can be huge; the
  // limit takes care of that too.
  Frame(others ? std::min(passed, Longest) : seconds);
}

// A frame runs before each question, so even what holds already costs one.
bool Stage::Until(const std::function<bool()>& holds, double seconds, double frame) {
  for (Patience patience(seconds); patience.Lasts();) {
    LiveFrame(frame);
    if (holds()) return true;
  }
  return false;
}

Node* Stage::Look(std::string_view name) {
  // A name without a slash is taken whole. For "Menu/List/Row" this finds Menu and then asks it
  // for "List/Row".
  const std::string_view first = name.substr(0, name.find('/'));
  Node* found = Scenes::Find(first);
  return found && first.size() < name.size() ? found->Child(name.substr(first.size() + 1)) : found;
}

Node& Stage::Find(std::string_view name) {
  Node* found = Look(name);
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
  // Movement and scrolling count once; left in place, they would be sent again with the next
  // event. Position and buttons stay.
  mouse_.movement = mouse_.scroll = {};
  Frame();
}

void Stage::MoveMouse(Vector2 to) {
  mouse_.movement = to - mouse_.position;
  mouse_.position = to;
  QueueMouse();
}

void Stage::HoldMouse(bool down, int button) {
  // One bit for each button: with button 0 held, pressing 1 turns 1 into 3, and letting 1 go
  // leaves 1.
  mouse_.buttons = static_cast<uint8_t>(down ? mouse_.buttons | 1 << button : mouse_.buttons & ~(1 << button));
  QueueMouse();
}

void Stage::ClickAt(Vector2 at, int button) {
  NeedEvents();
  MoveMouse(at);
  HoldMouse(true, button);
  HoldMouse(false, button);
}

void Stage::Scroll(float notches) {
  mouse_.scroll = {0, notches * 120};
  QueueMouse();
}

void Stage::Touch(Vector2 at, int finger) {
  // A finger that is already down moves; a new one begins a touch.
  bool known = fingers_.contains(finger);
  fingers_[finger] = at;
  Input::Queue(FingerEvent{known ? FingerEvent::Move : FingerEvent::Begin, finger, at});
  Frame();
}

void Stage::LiftFinger(int finger) {
  auto found = fingers_.find(finger);
  // A finger that isn't down needs no event and no frame.
  if (found == fingers_.end()) return;
  Input::Queue(FingerEvent{FingerEvent::End, finger, found->second});
  fingers_.erase(found);
  Frame();
}

void Stage::Tap(Vector2 at) {
  NeedEvents();
  Touch(at);
  LiftFinger();
}

// ---- on the interface

Node& Stage::Shown(std::string_view name) {
  std::string_view first = name.substr(0, name.find('/'));
  Node* found = nullptr;
  // Goes depth first and skips everything below a hidden node. It gets itself as an argument,
  // since a lambda can't call itself by name. Where the rest of the path is missing or hidden, it
  // goes on to the next node of the same first name.
  auto search = [&](auto& search, Node& node) -> void {
    if (found || !node.shown()) return;
    if (node.name == first) {
      Node* end = first.size() == name.size() ? &node : node.Child(name.substr(first.size() + 1));
      if (end && end->shown()) found = end;
    }
    for (Node* child : node.children()) search(search, *child);
  };
  for (Scene* scene : Scenes::All()) search(search, scene->top());
  search(search, Scenes::Kept().top());
  if (found) return *found;
  Find(name);  // says that there is none
  throw std::runtime_error(std::string(name) + " is hidden");
}

// Kept scenes hold the new system, and a second call finds it and adds nothing.
void Stage::NeedEvents() {
  if (EventSystem::Current()) return;
  Node& system = Scenes::Kept().Add("EventSystem");
  system.Add<EventSystem>();
  system.Add<PointerModule>();
}

Vector2 Stage::Reach(std::string_view name) {
  NeedEvents();
  Frame();  // lays out what is new, and may build a page again
  return Aim(Shown(name));
}

Vector2 Stage::Reach(Node& node) {
  NeedEvents();
  Frame();
  return Aim(node);
}

Vector2 Stage::Aim(Node& node) {
  Box* box = node.Get<Box>();
  Canvas* canvas = Canvas::Of(node);
  if (!box || !canvas) throw std::runtime_error(node.name + " is no part of the interface");
  Vector2 middle = box->rect().center();
  Vector3 place = node.world().Point({middle.x, middle.y, 0});
  // A canvas seen through a view has its place in the world, which must first be turned into
  // pixels.
  if (const View* view = canvas->view()) place = view->ToScreen(place);
  Hit hit = Hits::First({place.x, place.y});
  if (!hit.tester) throw std::runtime_error("No pointer can hit " + node.name);
  // The hit may be a part of the node, or something around it that takes the pointer for it, as a
  // button does for its label. Anything else covers it.
  if (!hit.node->IsBelow(node) && !node.IsBelow(*hit.node))
    throw std::runtime_error(node.name + " is covered by " + hit.node->name + " of " +
                             Canvas::Of(*hit.node)->node().name);
  return {place.x, place.y};
}

void Stage::Click(Node& node, int button) { ClickAt(Reach(node), button); }

void Stage::Scroll(std::string_view name, float notches) {
  Hover(name);
  Scroll(notches);
}

void Stage::Drag(std::string_view name, Vector2 by) {
  Vector2 from = Reach(name);
  Drag(from, from + by);
}

void Stage::Drag(std::string_view name, std::string_view to) {
  Vector2 from = Reach(name);
  // The second Reach runs another frame after the start was measured, so the start has to keep its
  // place.
  Drag(from, Reach(to));
}

void Stage::Drag(Vector2 from, Vector2 to) {
  MoveMouse(from);
  HoldMouse(true);
  // Between 0 and 100 the mouse stops at 25, 50, 75 and 100, so the program sees a movement with
  // the button held before it is let go.
  for (int step = 1; step <= 4; ++step) MoveMouse(Lerp(from, to, static_cast<float>(step) / 4));
  HoldMouse(false);
}

void Stage::TypeInto(std::string_view field, std::string_view text) {
  Click(field);
  // The click may put the caret anywhere in the text; End moves it behind what stands there.
  Press(Key::End);
  Type(text);
}
