// The lists that come with pictures name each kind of fault.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "app/Start.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/WordFaults.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltThemedText;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

void Put(Box& box, const Rect& area) {  // from the upper left corner, y down
  box.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({area.width, area.height}).SetAnchoredPosition({area.x, -area.y});
}

void Write(Node& card, const char* text, const Rect& area, float size = 30) {
  Label& label = CreatorUI::Words(card, text);
  label.node().name = text + std::to_string(area.y);
  label.node().Get<QueltThemedText>()->keepAuthoredSize = true;
  label.SetSize(size).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Put(label.box(), area);
}

void AddButton(Node& card, const Rect& area) {
  Image& plate = Factory::Panel(card, "Plate" + std::to_string(area.x), ColorRole::SurfaceRaised, 8);
  Put(plate.box(), area);
  plate.node().Add<::Button>();
}

TEST(WordFaults, AreNamedByTheirKind) {
  const struct {
    const char* fault;  // none: all is well
    DeviceManager::device device;
    void (*build)(Node& card);
  } cases[]{
      {"", DeviceManager::PC,
       [](Node& card) {
         Write(card, "The first line", {40, 40, 400, 40});
         Write(card, "Another one", {40, 100, 400, 40});
       }},
      {"cut: Far too long", DeviceManager::PC, [](Node& card) { Write(card, "Far too long", {40, 40, 90, 40}); }},
      {"covered: Half of it", DeviceManager::PC,
       [](Node& card) {
         Write(card, "Half of it", {40, 40, 400, 40});
         Put(Factory::Panel(card, "Over", ColorRole::SurfaceRaised, 8).box(), {100, 20, 400, 80});
       }},
      {"said 2 times: the same again", DeviceManager::PC,
       [](Node& card) {
         Write(card, "The same again", {40, 40, 400, 40});
         Write(card, "The same again", {40, 100, 400, 40});
       }},
      {"other language: Annuler", DeviceManager::PC, [](Node& card) { Write(card, "Annuler", {40, 40, 400, 40}); }},
      {"edges left 6: ", DeviceManager::PC,
       [](Node& card) {
         Write(card, "The first line", {40, 40, 400, 40});
         Write(card, "Another one", {46, 100, 400, 40});
       }},
      {"small: Tiny words", DeviceManager::MOBILE,
       [](Node& card) { Write(card, "Tiny words", {40, 40, 400, 40}, 20); }},
      {"near ", DeviceManager::MOBILE,
       [](Node& card) {
         AddButton(card, {40, 40, 60, 90});
         AddButton(card, {104, 40, 60, 90});
       }},
  };
  for (const auto& [fault, device, build] : cases) {
    const OrderedDevice ordered(device);
    Stage stage(StartQuelt);
    Scenes::Kept().Add("Device").Add<DeviceManager>();
    Screen::Set(device == DeviceManager::MOBILE ? Vector2{1600, 720} : Vector2{1920, 1080});
    Node& root = stage.Add("Screen");
    root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    root.Add<PointerTester>();
    Image& card = Factory::Panel(root, "Card", ColorRole::Surface, 8);
    Put(card.box(), {100, 100, 700, 500});
    build(card.node());
    stage.Run(0.2);
    const std::string found = WordFaults();
    EXPECT_THAT(found, testing::StartsWith(fault));
    EXPECT_EQ(std::ranges::count(found, '\n'), *fault ? 1 : 0) << found;
  }
}

}  // namespace
