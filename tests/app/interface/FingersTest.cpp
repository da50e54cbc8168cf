// What fingers do on the glass of a phone.
#include <gtest/gtest.h>

#include "app/activity/documents/DocPaper.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltHostView.h"
#include "app/home/lists/HomeScene.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/core/LabKinds.h"
#include "app/lab/glass/LabPour.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/EditedScript.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/OrderedDevice.h"

using namespace Quelt::Creator;
using namespace Quelt::Interactables;

namespace {

struct FingersTest : testing::Test {
  static constexpr float Dense = 400;  // pixels in an inch
  // Made before the visitor, so that she starts on a phone. The stage below refers to hers and
  // must therefore come after her.
  OrderedDevice phone{DeviceManager::MOBILE};
  Visitor mila;
  Stage& stage = mila.stage;
  FingersTest() {
    // At 400 pixels to the inch this glass is 6 inches wide and 2.7 high, which matters where a
    // distance decides between a tap and a drag.
    Screen::Set({2400, 1080}, Dense);
    if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  }
  // Touches steps + 1 points, the first at the start itself, 16 ms apart; {0, 160} in 5 steps
  // moves 32 pixels at a time. The finger lifts right after the last move, with no rest, so a list
  // keeps its speed and glides. steps must be above 0, as it divides.
  void Slide(Vector2 from, Vector2 by, int steps) {
    for (int i = 0; i <= steps; ++i) {
      stage.Touch(from + by * (static_cast<float>(i) / static_cast<float>(steps)));
      mila.Run(0.016);
    }
    stage.LiftFinger();
  }
};

TEST_F(FingersTest, OpenACardThoughTheySlipAndStopAListThatGlides) {
  Scenes::Add("HomeScene", BuildHomeScene);
  BundleLoader::Instance->LoadScene("HomeScene");
  ASSERT_TRUE(
      mila.Until([&] { return TPSLoader::Instance && !TPSLoader::Instance->alltps.empty() && mila.In("HomeScene"); }));
  TPSLoader& list = *TPSLoader::Instance;
  mila.Run(1);
  const Vector2 card = stage.Reach("The studio");
  // Without enough to scroll the list couldn't glide, and the next check would prove nothing.
  ASSERT_GT(list.tpSpawnContent->Above<ScrollView>()->Overflow().y, 100);
  Slide(card, {0, 160}, 5);
  // The tap comes 0.08 s after the slide, while the list still moves, and must stop it without
  // opening the card.
  mila.Run(0.08);
  stage.Tap(card);
  mila.Run(0.8);
  EXPECT_FALSE(list.sceneDetailsMenu->active()) << "the touch only stopped the list";
  // The card is looked up again because the list has moved. The finger slips about 27 pixels, some
  // 0.07 inch on this glass, and that must still count as a tap.
  Slide(stage.Reach("The studio"), {12, 24}, 4);
  mila.Run(0.6);
  EXPECT_TRUE(list.sceneDetailsMenu->active());
}

TEST_F(FingersTest, ScrollThePeopleOnTheBoardOfAHost) {
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  Draft<PlayersSetup> draft = QueltPlayers::Edit();
  draft->roles.push_back({.id = "cook"});
  // The host gives out the roles and none is given here, so the learners gather in the column of
  // people without one.
  draft->assign.roles = AssignRules::Host;
  QueltPlayers::SaveSetup(draft);
  ASSERT_TRUE(mila.Until([] { return QueltPlayers::Setup().HasRoles(); }, 5));
  Learners learners(mila);
  ASSERT_TRUE(learners.Come(14));
  QueltHostView::Open();
  mila.Run(1);
  ScrollView& list = *stage.Shown("Column_none").Find("People")->Get<ScrollView>();
  ASSERT_GT(list.Overflow().y, 100);
  // The finger starts on a person's row, the third, so the row must hand the movement on to the
  // list instead of keeping it.
  Slide(Stage::Aim(*list.content()->node().children()[2]), {0, 200}, 8);
  mila.Run(0.5);
  EXPECT_GT(list.content()->anchoredPosition().y, 50);
}

TEST_F(FingersTest, EnlargeAPageWithTwoAndTurnNone) {
  ASSERT_TRUE(mila.EnterStudio());
  DocDef sheet;
  // Three breaks between four headings make four pages, so there are others that a mistaken swipe
  // could turn to.
  for (const char* type : {"heading", "pagebreak", "heading", "pagebreak", "heading", "pagebreak", "heading"}) {
    sheet.blocks.emplace_back().id = sheet.NewBlockId();
    sheet.blocks.back().t = type;
  }
  auto made = QueltDocs::Library().Create(sheet);
  ASSERT_TRUE(mila.Until([&] { return made.Done(); }));
  int turned = 0;
  DocReader::Open(made.Result().document->Ref(), 2, Action<int>([&](int) { ++turned; }));
  ASSERT_TRUE(mila.Until([&] { return stage.Has("QueltDocReader") && stage.Find("QueltDocReader").Find("Blocks"); }));
  mila.Run(0.6);
  const DocPaper& paper = *stage.Find("PageScroll").Get<DocPaper>();
  const Vector2 middle = stage.Reach("PageScroll");
  // The fingers part from about 122 to 600 pixels, nearly five times as far. Each travels 240
  // pixels sideways, which must not be taken for a swipe.
  for (int i = 0; i <= 12; ++i) {
    const Vector2 half{60 + 20.0f * static_cast<float>(i), 10};
    stage.Touch(middle - half, 0);
    stage.Touch(middle + half, 1);
    mila.Run(0.02);
  }
  // For a moment one finger is left on the glass, and that must not turn a page either.
  stage.LiftFinger(0);
  stage.LiftFinger(1);
  mila.Run(0.5);
  EXPECT_EQ(turned, 0);
  EXPECT_GT(paper.zoom(), 1.5f);
}

// On a desktop with a touch screen.
TEST(HeldButtons, GoOnUntilTheFingerLeavesThem) {
  Visitor mila;
  Stage& stage = mila.stage;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  PlayerMovement::Stand({0, 0.05f, -0.7f}, 0);
  // Puts a beaker on the table at the given x and runs until it is made. With 0 ml it is left
  // empty.
  const auto glass = [&](float x, double ml) -> LabContainer& {
    auto made = PrefabPhotonSpawnManager::Place(LabKinds::Get("beaker")->prefab, "Glass", {{x, 0.9f, 0.3f}, {}, One});
    EXPECT_TRUE(mila.Until([&] { return made.Done(); }));
    auto& one = *made.Result()->node().Get<LabContainer>();
    if (ml > 0) one.Fill("water", ml);
    return one;
  };
  LabContainer &from = glass(-0.2f, 200), &into = glass(0.1f, 0);
  mila.Run(0.5);
  LabCard::Open(from.Lab());
  mila.Run(0.5);
  LabPour::Show(from, into, false);
  mila.Run(1.5);
  const Vector2 button = stage.Reach("Taps/lab.pour.slowly");
  stage.Touch(button);
  mila.Run(0.3);
  // The finger wanders 50 pixels in five moves without leaving the button. The volume is read
  // after that, so the growth must come from pouring that went on through the slipping.
  for (int i = 1; i <= 5; ++i) stage.Touch(button + Vector2{10, 0} * static_cast<float>(i));
  const double before = into.Volume();
  mila.Run(1.5);
  EXPECT_GT(into.Volume(), before + 0.5);
  stage.LiftFinger();
  mila.Run(0.5);
  const double after = into.Volume();
  mila.Run(1);
  // Equal to the last digit: half a second after the finger has left, no more water may arrive.
  EXPECT_EQ(into.Volume(), after);
}

TEST_F(FingersTest, OpenTheMenuOfABlockWithTwoTaps) {
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(EditScript(mila, "Taps", {AtStart({WaitSecond("a")})}));
  BlockView& block = *Workspace::Instance->Find("a");
  // The point lies 6 to the right of the block's corner and 16 below it, measured in the stack's
  // own space and then turned into a place on the screen.
  const Vector3 corner = block.stack->node().world().Point({block.corner.x + 6, block.corner.y - 16, 0});
  const auto twice = [&](Vector2 at) {
    for (int i = 0; i < 2; ++i) stage.Tap(at);
    mila.Run(0.4);
  };
  twice({corner.x, corner.y});
  EXPECT_TRUE(stage.Has("flow.menu.duplicate"));
  stage.Press(Key::Escape);
  mila.Run(0.5);
  // This point is beside the blocks, so the menu is that of the whole ground, told apart by its
  // entry for deleting all.
  twice({1900, 180});
  EXPECT_TRUE(stage.Has("flow.menu.deleteAll"));
  stage.Press(Key::Escape);
  mila.GoHome();
}

}  // namespace
