// All that the kit has stands in the gallery. People press it as they do: they
// slip a little, and they press twice.
#include <gtest/gtest.h>

#include <set>

#include "app/Start.h"
#include "app/gallery/Gallery.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/headset/QueltXRRig.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

// Check adds this to the node under test, so it hears the same clicks as the node's own handlers.
// clicks is the total, while inARow keeps what the last event said of its place in a run of
// clicks.
struct Presses final : Component, ClickHandler {
  int clicks = 0, inARow = 0;
  void OnPointerClick(PointerEvent& event) override {
    ++clicks;
    inARow = event.clicks;
  }
};

// Once true, begun stays true until the probe goes. Drags that begin without the threshold are
// left out, since a small slip is no mistake there.
struct Drags final : Component, DragBeginHandler {
  bool begun = false;
  void OnDragBegin(PointerEvent& event) override { begun = begun || event.useThreshold; }
};

class PressTest : public testing::TestWithParam<DeviceManager::device> {
 public:
  // The headset must be set before the stage starts the app, while the phone's screen size and
  // density can only be set once there is a stage.
  PressTest() : order_(GetParam()) {
    if (GetParam() == DeviceManager::VR) Headset::SetDevice(&headset_);
    stage_.emplace(StartQuelt, std::string(Gallery::SceneName));
    if (GetParam() == DeviceManager::MOBILE) Screen::Set({1920, 1080}, 400);
    stage_->Run(0.5);
  }
  // The stage ends first, while its headset still exists. The pointer is then cleared, because
  // headset_ dies with this fixture.
  ~PressTest() {
    stage_.reset();
    Headset::SetDevice(nullptr);
  }

 protected:
  Stage& stage() { return *stage_; }
  // Presses there, slips by most of what is allowed, and lets go.
  void Press(Vector2 at) {
    // At 0.8 of the allowed slip the pointer moves noticeably but stays under the limit, so the
    // press must still count as a press and not as a drag.
    constexpr float Most = 0.8f;
    const Vector2 slip{0, Most * Screen::Slip()};
    if (GetParam() == DeviceManager::MOBILE) {
      stage_->Touch(at);
      stage_->Touch(at + slip);
      return stage_->LiftFinger();
    }
    if (GetParam() == DeviceManager::PC) {
      stage_->MoveMouse(at);
      stage_->HoldMouse(true);
      stage_->MoveMouse(at + slip);
      return stage_->HoldMouse(false);
    }
    // The hand first points with the trigger open, then pulls it, turns upwards while holding it,
    // and lets go at the turned angle.
    Aim(at, 0, 0);
    Aim(at, 0, 1);
    Aim(at, Most * PointerModule::HandSlip, 1);
    Aim(at, Most * PointerModule::HandSlip, 0);
  }
  void Open(std::string_view page) {  // as it was at first, and nothing over it
    EventSystem::Current()->Select(nullptr);
    for (int i = 0; i < 2; ++i) stage().Press(Key::Escape);
    stage().Find("Gallery").Get<Gallery>()->Open(page);
    stage().Run(0.6);
  }
  // The index counts the boxes below the sheet in the order of AllBelow. Callers keep the index
  // and not the node, and ask again after Open. The box needs a ScrollView above it, which brings
  // it into view before anything is aimed at.
  Node& Show(size_t index) {
    Box& box = *Sheet().AllBelow<Box>(false).at(index);
    box.node().Above<ScrollView>()->Show(box, 60);
    stage().Run(0.6);
    return box.node();
  }
  Node& Sheet() { return stage().Find("Sheet"); }
  bool IsNew(Node& thing) const;
  Node* NewAbove();  // in what has opened over the page: a window, a menu, a question
  void Check(Node& thing);
  // Kinds that Check has had, as KindOf writes them. The set lasts over all pages of one run, but
  // each device starts with an empty one, as each run has its own fixture.
  std::set<std::string> tried_;

 private:
  void Aim(Vector2 pixel, float degreesUp, float trigger) {
    const Vector2 half{QueltVirtualScreen::PixelWidth / 2.0f, QueltVirtualScreen::PixelHeight / 2.0f};
    const Vector2 place = pixel - half;
    const Node& panel = QueltVirtualScreen::Instance->Panel()->node();
    // The controller's pose is given in the space of the rig's offset, so world points go through
    // its inverse first.
    const Matrix4 back = QueltXRRig::Current->Origin()->offset->world().Inverse();
    Controller& hand = headset_.hand(Hand::Right);
    hand.connected = hand.tracked = true;
    // The hand is held a little to the side of the head and below it, and the ray is then turned
    // from there to the wanted point on the panel.
    hand.position = back.Point(QueltXRRig::Current->Head()->node().position() + Vector3{0.2f, -0.3f, 0.2f});
    const Vector3 way = back.Point(panel.world().Point({place.x, place.y, 0})) - hand.position;
    hand.rotation = Quaternion::Looking(way) * Quaternion::Around(Right, -degreesUp);
    hand.trigger = trigger;
    stage_->Run(0.05);
  }

  OrderedDevice order_;
  SimulatedHeadset headset_;
  // Optional, so that the constructor can set the device before the app starts and the destructor
  // can end the app before the device goes.
  std::optional<Stage> stage_;
};

// Joins the names of the component types in their order, so components A and B give "A B ". The
// two probes are left out, or a node would seem to be of a new kind once Check has added one.
std::string KindOf(const Node& node) {
  std::string kind;
  for (const Own<Component>& one : node.components()) {
    if (!As<Presses>(*one) && !As<Drags>(*one)) kind += one->type().Name() + " ";
  }
  return kind;
}

Vector2 MiddleOf(const Node& thing) {
  const std::array<Vector3, 4> corners = thing.Get<Box>()->Corners();
  // Corners 0 and 2 lie opposite each other, so half their sum is the middle. Without a view the
  // corners are taken as pixels already.
  const Vector3 middle = (corners[0] + corners[2]) / 2;
  const View* view = Canvas::Of(thing)->view();
  const Vector3 pixel = view ? view->ToScreen(middle) : middle;
  return {pixel.x, pixel.y};
}

bool HearsPointers(Node& thing) {
  return Events::Handles<ClickHandler>(thing) || Events::Handles<DownHandler>(thing) ||
         Events::Handles<DragHandler>(thing);
}

// The cheap questions come first, and the hit test last. It asks who would take a pointer at the
// thing's middle: if something covers it, or a child takes the press itself, the thing is not
// counted as new.
bool PressTest::IsNew(Node& thing) const {
  const std::string kind = KindOf(thing);
  auto* control = thing.Get<Control>();
  if (tried_.contains(kind) || !HearsPointers(thing) || (control && (!control->Usable() || As<Scrollbar>(*control))))
    return false;
  const Hit hit = Hits::First(MiddleOf(thing));  // some only show how one looks
  Node* over = hit.node.Get();
  return Events::Find<ClickHandler>(over) == &thing || Events::Find<DownHandler>(over) == &thing ||
         Events::Find<DragHandler>(over) == &thing;
}

// Searches depth first and stops at the first match. A hidden node, the sheet, "Rail" and "Bar"
// are passed over with all that is below them. The lambda gets itself as an argument because it
// cannot name itself otherwise.
Node* PressTest::NewAbove() {
  Node* found = nullptr;
  const auto search = [&](auto& search, Node& node) -> void {
    if (found || !node.shown() || node.name == "Rail" || node.name == "Bar" || &node == &Sheet()) return;
    if (node.Get<Box>() && Canvas::Of(node) && IsNew(node)) found = &node;
    for (Node* child : node.children()) search(search, *child);
  };
  for (Scene* scene : Scenes::All()) search(search, scene->top());
  search(search, Scenes::Kept().top());
  return found;
}

void PressTest::Check(Node& thing) {
  SCOPED_TRACE(thing.name + " " + KindOf(thing));
  // Noted before the press, since the press may destroy the thing. For the same reason the
  // branches below hold a Ref and ask whether it still stands.
  tried_.insert(KindOf(thing));
  const Vector2 at = MiddleOf(thing);
  if (const Ref<Slider> slider(thing.Get<Slider>()); slider) {
    // From the far end, a press in the middle must lower the value. Had the slider stood at its
    // middle, a press that did nothing could not be told from one that worked.
    slider->SetQuietly(slider->max());
    Press(at);
    EXPECT_LT(slider->value(), slider->max());
  } else if (const Ref<TextField> field(thing.Get<TextField>()); field) {
    Press(at);
    EXPECT_TRUE(!field || field->typing());
  } else if (Events::Handles<ClickHandler>(thing)) {
    const Ref<Presses> presses(thing.Add<Presses>());
    const auto isGone = [&] { return !presses || !presses->node().shown(); };  // it has done what it is there for
    Press(at);
    EXPECT_TRUE(isGone() || presses->clicks == 1);
    Press(at);
    // If the second press arrives as a click, it must count as the second in a row. A thing that
    // took only the first, or has gone, passes too.
    EXPECT_TRUE(isGone() || presses->clicks == 1 || presses->inARow == 2);
  } else {
    const Ref<Drags> drags(thing.Add<Drags>());
    Press(at);
    EXPECT_TRUE(!drags || !drags->begun);
  }
}

TEST_P(PressTest, AllThatTheKitHasTakesAPressThatSlipsAndASecondOne) {
  for (const Gallery::Page& page : Gallery::Pages()) {
    SCOPED_TRACE(page.name);
    Open(page.name);
    // Size and box are read anew in each round, because Open runs within the loop and the page's
    // nodes may be others afterwards.
    for (size_t i = 0; i < Sheet().AllBelow<Box>(false).size(); ++i) {
      Node& thing = Sheet().AllBelow<Box>(false)[i]->node();
      // These are pressed even if their kind has been tried, for the sake of what they open.
      const bool opens = thing.name.starts_with("Try ") || thing.name == "PickField";
      const bool isNew = !tried_.contains(KindOf(thing)) && HearsPointers(thing);
      if (!opens && !(isNew && IsNew(Show(i)))) continue;
      if (isNew) {
        Check(Show(i));
        Open(page.name);
      }
      // The sheet is only a start value that lets the loop begin. Each round presses the opener,
      // checks one untried thing above the page and opens the page afresh, then presses again for
      // the next. It ends when nothing new is found, which must come, as Check notes each kind.
      for (Node* above = &Sheet(); above; Open(page.name)) {
        Press(MiddleOf(Show(i)));
        stage().Run(0.7);
        EventSystem::Current()->Select(nullptr);  // a headset's keyboard may lie before a list that one can search
        above = NewAbove();
        if (above) Check(*above);
      }
    }
  }
  // Without this the test would also pass if the search found hardly anything to press.
  EXPECT_GT(tried_.size(), 50u);
}

INSTANTIATE_TEST_SUITE_P(With, PressTest, testing::Values(DeviceManager::PC, DeviceManager::MOBILE, DeviceManager::VR),
                         [](const auto& one) {
                           return one.param == DeviceManager::PC       ? "AMouse"
                                  : one.param == DeviceManager::MOBILE ? "AFinger"
                                                                       : "AHand";
                         });

}  // namespace
