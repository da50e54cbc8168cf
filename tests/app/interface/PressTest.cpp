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

struct Presses final : Component, ClickHandler {
  int clicks = 0, inARow = 0;
  void OnPointerClick(PointerEvent& event) override {
    ++clicks;
    inARow = event.clicks;
  }
};

class PressTest : public testing::TestWithParam<DeviceManager::device> {
 public:
  PressTest() : order_(GetParam()) {
    if (GetParam() == DeviceManager::VR) Headset::SetDevice(&headset_);
    stage_.emplace(StartQuelt, std::string(Gallery::SceneName));
    if (GetParam() == DeviceManager::MOBILE) Screen::Set({1920, 1080}, 400);
    stage_->Run(0.5);
  }
  ~PressTest() {
    stage_.reset();
    Headset::SetDevice(nullptr);
  }

 protected:
  Stage& stage() { return *stage_; }
  // Presses there, slips by most of what is allowed, and lets go.
  void Press(Vector2 at) {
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
    Aim(at, 0, 0);
    Aim(at, 0, 1);
    Aim(at, Most * PointerModule::HandSlip, 1);
    Aim(at, Most * PointerModule::HandSlip, 0);
  }

 private:
  void Aim(Vector2 pixel, float degreesUp, float trigger) {
    const Vector2 half{QueltVirtualScreen::PixelWidth / 2.0f, QueltVirtualScreen::PixelHeight / 2.0f};
    const Vector2 place = pixel - half;
    const Node& panel = QueltVirtualScreen::Instance->Panel()->node();
    const Matrix4 back = QueltXRRig::Current->Origin()->offset->world().Inverse();
    Controller& hand = headset_.hand(Hand::Right);
    hand.connected = hand.tracked = true;
    hand.position = back.Point(QueltXRRig::Current->Head()->node().position() + Vector3{0.2f, -0.3f, 0.2f});
    const Vector3 way = back.Point(panel.world().Point({place.x, place.y, 0})) - hand.position;
    hand.rotation = Quaternion::Looking(way) * Quaternion::Around(Right, -degreesUp);
    hand.trigger = trigger;
    stage_->Run(0.05);
  }

  OrderedDevice order_;
  SimulatedHeadset headset_;
  std::optional<Stage> stage_;
};

std::string KindOf(const Node& node) {
  std::string kind;
  for (const Own<Component>& one : node.components()) kind += one->type().Name() + " ";
  return kind;
}

Vector2 MiddleOf(const Node& thing) {
  const std::array<Vector3, 4> corners = thing.Get<Box>()->Corners();
  const Vector3 middle = (corners[0] + corners[2]) / 2;
  const View* view = Canvas::Of(thing)->view();
  const Vector3 pixel = view ? view->ToScreen(middle) : middle;
  return {pixel.x, pixel.y};
}

TEST_P(PressTest, EveryKindOfControlTakesAPressThatSlipsAndASecondOne) {
  Gallery& gallery = *stage().Find("Gallery").Get<Gallery>();
  std::set<std::string> tried;
  const auto next = [&]() -> Control* {
    for (Control* one : stage().Find("Sheet").AllBelow<Control>(false)) {
      if (one->Usable() && !As<Scrollbar>(*one) && tried.insert(KindOf(one->node())).second) return one;
    }
    return nullptr;
  };
  int pressed = 0;
  for (const Gallery::Page& page : Gallery::Pages()) {
    gallery.Open(page.name);
    stage().Run(0.1);
    while (Control* control = next()) {
      Node& thing = control->node();
      SCOPED_TRACE(std::string(page.name) + ": " + thing.name + " " + KindOf(thing));
      thing.Above<ScrollView>()->Show(*thing.Get<Box>(), 60);
      stage().Run(0.6);
      const Vector2 at = MiddleOf(thing);
      const Hit hit = Hits::First(at);
      if (!hit || Events::Find<DownHandler>(hit.node.Get()) != &thing) continue;  // it only shows how one looks
      ++pressed;
      if (const Ref<Slider> slider(As<Slider>(*control)); slider) {
        slider->SetQuietly(slider->max());
        Press(at);
        EXPECT_LT(slider->value(), slider->max());
      } else if (const auto* field = As<TextField>(*control)) {
        Press(at);
        EXPECT_TRUE(field->typing());
      } else if (Events::Handles<ClickHandler>(thing)) {
        const Ref<Presses> presses(thing.Add<Presses>());
        Press(at);
        EXPECT_TRUE(!presses || presses->clicks == 1);
        Press(at);
        EXPECT_TRUE(!presses || presses->clicks == 1 || presses->inARow == 2);
      }
      EventSystem::Current()->Select(nullptr);  // the keyboard of a headset would lie before the next one
      stage().Press(Key::Escape);
      gallery.Open(page.name);  // as it was
      stage().Run(0.6);
    }
  }
  EXPECT_GT(pressed, 25);
}

INSTANTIATE_TEST_SUITE_P(With, PressTest, testing::Values(DeviceManager::PC, DeviceManager::MOBILE, DeviceManager::VR),
                         [](const auto& one) {
                           return one.param == DeviceManager::PC       ? "AMouse"
                                  : one.param == DeviceManager::MOBILE ? "AFinger"
                                                                       : "AHand";
                         });

}  // namespace
