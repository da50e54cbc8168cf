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

// Anchor and pivot both sit in the upper left corner, and the canvas counts y upwards from there,
// so y changes its sign: {40, 100, 400, 40} lands at (40, -100).
void Put(Box& box, const Rect& area) {  // from the upper left corner, y down
  box.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({area.width, area.height}).SetAnchoredPosition({area.x, -area.y});
}

struct Piece {
  const char* words;  // none: a button's plate
  Rect area;
  float letters = 30;
};

// Pieces become children of the card in the order they are listed, so in the covered case the
// plate comes after the words it hides.
void Add(Node& card, const Piece& piece) {
  if (!piece.words) {
    Image& plate = Factory::Panel(card, "Plate" + std::to_string(piece.area.x), ColorRole::SurfaceRaised, 8);
    Put(plate.box(), piece.area);
    plate.node().Add<::Button>();
    return;
  }
  Label& label = CreatorUI::Words(card, piece.words);
  // The y in the name keeps two labels with the same words apart.
  label.node().name = piece.words + std::to_string(piece.area.y);
  label.node().Get<QueltThemedText>()->keepAuthoredSize = true;
  // Without wrapping, words too wide for their area end in an ellipsis. The cut case relies on it,
  // with an area only 90 wide.
  label.SetSize(piece.letters).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Put(label.box(), piece.area);
}

TEST(WordFaults, AreNamedByTheirKind) {
  constexpr Rect Above{40, 40, 400, 40}, Below{40, 100, 400, 40};
  // The areas make the faults: left edges at 40 and 46 are 6 apart, and the first plate ends at 40
  // + 60 = 100, 4 before the next one at 104.
  const struct {
    const char* fault;  // none: all is well
    DeviceManager::device device;
    std::vector<Piece> pieces;
  } cases[]{
      {"", DeviceManager::PC, {{"The first line", Above}, {"Another one", Below}}},
      {"cut: Far too long", DeviceManager::PC, {{"Far too long", {40, 40, 90, 40}}}},
      {"covered: Half of it", DeviceManager::PC, {{"Half of it", Above}, {nullptr, {100, 20, 400, 80}}}},
      {"said 2 times: the same again", DeviceManager::PC, {{"The same again", Above}, {"The same again", Below}}},
      {"other language: Annuler", DeviceManager::PC, {{"Annuler", Above}}},
      {"edges left 6: ", DeviceManager::PC, {{"The first line", Above}, {"Another one", {46, 100, 400, 40}}}},
      {"small: Tiny words", DeviceManager::MOBILE, {{"Tiny words", Above, 20}}},
      {"near ", DeviceManager::MOBILE, {{nullptr, {40, 40, 60, 90}}, {nullptr, {104, 40, 60, 90}}}},
  };
  for (const auto& [fault, device, pieces] : cases) {
    // Declared before the stage, so it is destroyed after it.
    const OrderedDevice ordered(device);
    Stage stage(StartQuelt);
    Scenes::Kept().Add("Device").Add<DeviceManager>();
    Screen::Set(device == DeviceManager::MOBILE ? Vector2{1600, 720} : Vector2{1920, 1080});
    Node& root = stage.Add("Screen");
    root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    root.Add<PointerTester>();
    Image& card = Factory::Panel(root, "Card", ColorRole::Surface, 8);
    Put(card.box(), {100, 100, 700, 500});
    for (const Piece& piece : pieces) Add(card.node(), piece);
    stage.Run(0.2);
    const std::string found = WordFaults();
    EXPECT_THAT(found, testing::StartsWith(fault));
    // StartsWith accepts anything after the prefix, and an empty prefix fits any text. Counting
    // the lines shows that nothing else was found.
    EXPECT_EQ(std::ranges::count(found, '\n'), *fault ? 1 : 0) << found;
  }
}

}  // namespace
