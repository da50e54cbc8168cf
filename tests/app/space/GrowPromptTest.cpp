/*
 * Checks when the prompt for enlarging a thing is offered, and where its label goes, with an eye
 * at 1.6 metres and a board 4 metres ahead. Keep registers callbacks that read the fixture's
 * width, may and board position when called, so a test can change these and run the stage without
 * calling Keep again. Offered runs the stage before it looks at the focus, so it also serves to
 * move things on.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

namespace {

// A board on a wall, and somebody before it.
struct GrowPrompts : testing::Test {
  Stage stage{StartQuelt};
  Node &player = stage.Add("Player"), &eye = stage.Add("Eye"), &board = stage.Add("Board");
  float width = 0.4f;
  int grown = 0;
  bool may = true;

  GrowPrompts() {
    player.Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
    eye.tag = "MainCamera";
    eye.SetPosition({0, 1.6f, 0});
    eye.Add<Camera>();
    board.SetPosition({0, 1.5f, 4});
    board.Add<MeshRenderer>([](MeshRenderer& renderer) {
      renderer.SetMesh(Mesh::Quad());
      renderer.SetMaterial(Make<Material>(Shader::Unlit()));
    });
  }
  void Keep(float reach, bool on = true) {
    QueltGrowPrompt::Keep(board, {.on = on,
                                  .reach = reach,
                                  .area =
                                      [this](Bounds& area) {
                                        Vector3 half{width / 2, 0.5f, 0.05f}, center = board.position();
                                        area = {center - half, center + half};
                                      },
                                  .canGrow = [this](bool& can) { can = may; },
                                  .grow = [this] { ++grown; }});
  }
  bool Offered() {
    stage.Run(0.6);
    return QueltInteractable::Focused() != nullptr;
  }
};

TEST_F(GrowPrompts, ShowToWhoIsNearAndLooksThere) {
  struct {
    float reach, heading;
    bool may, offered;
  } cases[] = {{5, 0, true, true},   {3, 0, true, false}, {0, 0, true, true},
               {5, 0, false, false}, {5, 30, true, true}, {5, 50, true, false}};
  // The board is 4 metres off, so a reach of 5 takes it in and 3 does not. Turned by 30 degrees
  // the eye still counts as looking there, by 50 no longer.
  for (const auto& it : cases) {
    Keep(it.reach);
    may = it.may;
    eye.SetRotation(Quaternion::Euler({0, it.heading, 0}));
    EXPECT_EQ(Offered(), it.offered) << it.reach << " m, " << it.heading << " degrees";
  }
  board.SetPosition({0, 1.5f, 7});  // without a reach of its own it is 6 metres
  eye.SetRotation({});
  may = true;
  Keep(0);
  EXPECT_FALSE(Offered());
}

TEST_F(GrowPrompts, OpenWhatTheyStandBeside) {
  Keep(0);
  ASSERT_TRUE(Offered());
  stage.Press(Key::E);
  EXPECT_EQ(grown, 1);
  Keep(0, false);
  EXPECT_FALSE(Offered());
  EXPECT_FALSE(board.Child("GrowPromptAnchor"));
  // The same Keep(0) made an offer above, so it is the headset alone that prevents it now.
  stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::VR; });
  Keep(0);
  EXPECT_FALSE(Offered());
}

TEST_F(GrowPrompts, StandOverTheEdgeOfLargeThingsAndBesideSmallOnes) {
  Keep(0);
  Offered();
  const Node& anchor = *board.Child("GrowPromptAnchor");
  // Beside a small board: half its width, half the label and a gap of 0.08. The side is left open,
  // hence the absolute value.
  EXPECT_NEAR(std::abs(anchor.position().x),
              0.2f + QueltWorldPrompt::WidthAt(Distance(eye.position(), board.position())) / 2 + 0.08f, 0.01f);
  EXPECT_NEAR(anchor.position().y, 1.14f, 0.01f);
  width = 3;
  stage.Run(0.6);
  // Half the width is 1.5 now, so the label is 0.45 inside the edge instead of beyond it.
  EXPECT_NEAR(std::abs(anchor.position().x), 1.05f, 0.01f);
  // The board's lower edge is at -0.5. The 0.14 above it that held before would give -0.36, so the
  // lower limit applies.
  board.SetPosition({0, 0, 4});  // on the floor: not lower than half a metre
  stage.Run(0.6);
  EXPECT_NEAR(anchor.position().y, 0.5f, 0.01f);
}

TEST_F(GrowPrompts, StandWhereTheyCoverLeast) {
  eye.SetPosition({0, 1.6f, -2});
  // The answer 1 means the first place and -1 the second. The last argument is the side used
  // before, so -1 is a real change here.
  float side = QueltGrowPrompt::LabelSide({4.2f, 1, 2}, {-1, 1, 2}, 0.5f, 1);  // cut off at the right
  EXPECT_EQ(side, -1);
  EXPECT_EQ(QueltGrowPrompt::LabelSide({0, 1, 2}, {1.5f, 1, 2}, 0.5f, 1), -1);  // behind the user's own figure
  // Neither place is better, so the label keeps its side and does not jump to and fro.
  for (float before : {1.0f, -1.0f}) EXPECT_EQ(QueltGrowPrompt::LabelSide({1, 1, 2}, {-1, 1, 2}, 0.5f, before), before);
}

TEST_F(GrowPrompts, RiseAboveASubtitleThatHasNoRoomBeside) {
  using Quelt::UI::ClearOfCards, Quelt::UI::ScreenPlaces;
  Keep(0);
  ASSERT_TRUE(Offered());
  const Box& pill = *stage.Find("QueltPrompt").Child("Pill")->Get<Box>();
  const auto seen = [&] { return ClearOfCards::AreaOf(pill, *Camera::Main()).value_or(Rect()); };
  const Rect before = seen();
  ASSERT_TRUE(ClearOfCards::ShowsRoom(before));
  Box& subtitle = Quelt::UI::QueltUIFactory::Rect(Quelt::UI::MakeOverlay("Talk", 100).node(), "Subtitle");
  // Spans the whole width up to the middle of the pill, so moving sideways cannot help and only
  // the way up is left.
  subtitle.SetAnchors({0, 0}, {1, before.center().y}).SetSizeDelta({}).SetAnchoredPosition({});
  Quelt::UI::ScreenPieces::Add(subtitle);
  stage.Run(1.5);
  EXPECT_TRUE(ClearOfCards::ShowsRoom(seen()));
}

}  // namespace
