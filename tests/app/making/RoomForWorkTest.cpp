// Who works on the space itself sees it: bars and panels fold away, and come back.
#include "app/activity/paths/QueltPathDrawer.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/toolbox/QueltSpawnGhost.h"
#include "app/room/QueltSharedHud.h"
#include "app/settings/QueltSettingsPanel.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

namespace {

// Measures how much of the screen bars and panels take while a creator works, and checks that they
// make way and come back. Each test lets a visitor enter the studio on a screen of a certain size,
// acts through the mouse, fingers or keys, and runs the stage for a while so that folding can
// finish before anything is read. Some tests look at the covered share of the screen, others at
// single pieces, their opacity or their area. Desktop, tablet and phone differ by screen size and
// by the permission to edit on mobile.
void ChooseGlobe() {
  const auto globe =
      std::ranges::find_if(*RuntimeMadeObject::All, [](const auto* thing) { return IsCalled(thing->myName, "Globe"); });
  Quelt::Creator::CreatorEdit::choose.Get()(**globe, true);
}

// Samples the screen at 40 by 40 points and returns the share that lies over bars and panels. One
// point counts 1/1600, so a limit of 0.01 allows at most 15 covered points.
float ShareCovered() {
  constexpr int Steps = 40;
  int covered = 0;
  for (int y = 0; y < Steps; ++y) {
    for (int x = 0; x < Steps; ++x) {
      // The half moves each sample to the middle of its cell: on a screen 1600 wide the first
      // column is at 20, not on the very edge.
      const Vector2 at = Screen::Size() * Vector2{(x + 0.5f) / Steps, (y + 0.5f) / Steps};
      covered += Quelt::Editing::EditPointerOverUi::Chrome(at);
    }
  }
  return static_cast<float>(covered) / (Steps * Steps);
}

TEST(RoomForWork, OnlyTheBarOfAToolStaysWhileItIsInUse) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1600, 900}));
  const float before = ShareCovered();
  EXPECT_GT(before, 0.2f);

  const Vector2 tile = mila.stage.Reach(mila.stage.Shown("ToolBox/Card/Shelf/Viewport/Content/Armchair"));
  mila.stage.MoveMouse(tile);
  mila.stage.HoldMouse(true);
  // The mouse goes in three steps with the button held, so that it is a drag and not a jump from
  // the tile to the room.
  for (float share : {0.2f, 0.5f, 1.0f}) mila.stage.MoveMouse(Lerp(tile, {800, 400}, share));
  mila.Run(0.5);
  EXPECT_TRUE(QueltSpawnGhost::Instance);
  EXPECT_LT(ShareCovered(), 0.01f) << "a thing on its way may be put anywhere";
  // Escape comes while the button is still down. Letting go afterwards must not matter: the bars
  // cover what they did before.
  mila.stage.Press(Key::Escape);
  mila.stage.HoldMouse(false);
  mila.Run(0.5);
  EXPECT_NEAR(ShareCovered(), before, 0.01f);

  mila.PressInTool("Tool_points", "Add/paths.panel.addPath");
  ASSERT_TRUE(mila.Until([] { return Quelt::Creator::QueltPathDrawer::Active(); }, 10));
  mila.Run(1);
  // Together with the next check this leaves a narrow band, between 16 and 96 of the 1600 points:
  // something is there, but it is no more than a bar.
  EXPECT_LT(ShareCovered(), 0.06f);
  EXPECT_GT(ShareCovered(), 0.01f) << "its bar is there, with the way to end it";
  EXPECT_TRUE(Quelt::UI::WordsInRoom::Handles().empty()) << "one draws where the arrows of the path would be";
  mila.stage.Press(Key::Escape);
  mila.Run(0.5);
  EXPECT_GT(ShareCovered(), 0.2f);
  EXPECT_FALSE(Quelt::UI::WordsInRoom::Handles().empty());
}

TEST(RoomForWork, ForAChosenThingTheToolboxGoesAndTheBarHasMoreTools) {
  Visitor mila;
  Screen::Set({1600, 900});
  ASSERT_TRUE(mila.EnterStudio());
  mila.Run(1);
  mila.stage.MoveMouse({800, 400});
  mila.PressPencil();
  const auto shows = [&](const char* piece) { return mila.stage.Find(piece).shown(); };
  EXPECT_FALSE(shows("ToolsPanel/Delete"));
  EXPECT_FALSE(mila.stage.Has("TopBar/Invite")) << "one card has what is for others";
  EXPECT_TRUE(mila.stage.Has("TopBar/Share"));
  mila.stage.Click("TopBar/Creator_tools");
  mila.Run(0.5);
  EXPECT_TRUE(mila.stage.Has("QueltRoomTools/Card/Tools/Group/Tool_Invite"));
  mila.stage.Click("TopBar/Creator_tools");
  mila.Run(0.5);
  mila.stage.MoveMouse({800, 400});
  ChooseGlobe();
  mila.Run(1);
  // The folded toolbox stays in the tree with an opacity of 0, so this reference holds for the
  // whole test and tells folded from open.
  const Group& toolbox = *mila.stage.Find("ToolBox/Card").Get<Group>();
  EXPECT_EQ(toolbox.alpha(), 0);
  EXPECT_FALSE(shows("ToolBox/Folded")) << "the bar has its button";
  mila.stage.Click("ToolsPanel/MoreModels");
  mila.Run(1);
  EXPECT_EQ(toolbox.alpha(), 1);
  mila.stage.Hover("ToolBox/Card/Search");
  mila.Run(0.5);
  // Going from the toolbox to the open room keeps it open, while going to the panel of the chosen
  // thing folds it. Both are tried from the same state, in this order.
  mila.stage.MoveMouse({800, 400});
  mila.Run(1);
  EXPECT_EQ(toolbox.alpha(), 1) << "they look where to put the next one";
  mila.stage.Hover("ObjectPanel/Card/Head");
  mila.Run(1);
  EXPECT_EQ(toolbox.alpha(), 0) << "they turn to the one that stands there";
  mila.stage.Click("ToolsPanel/MoreModels");
  mila.Run(1);
  EXPECT_EQ(toolbox.alpha(), 1);

  // Taken once, before the loop: both presses land on the same spot of the screen, even if the bar
  // has changed its width in between.
  const Vector2 more = mila.stage.Reach("ToolsPanel/MoreTools");
  for (const bool showsAll : {true, false}) {
    mila.stage.ClickAt(more);
    mila.Run(1);
    EXPECT_EQ(shows("ToolsPanel/Focus"), showsAll) << "a second press closes it, wherever the others went";
  }

  // The left edge of the undo button stands for the whole bar. It may not shift while the pointer
  // is still on the bar after deleting; the delete button goes only once the pointer has left.
  const auto undo = [&] { return mila.stage.Shown("ToolsPanel/Undo").Get<Box>()->Corners()[0].x; };
  const float before = undo();
  mila.stage.Click("ToolsPanel/Delete");
  mila.Run(1);
  EXPECT_EQ(undo(), before) << "nothing moves under the pointer";
  mila.stage.MoveMouse({800, 400});
  mila.Run(1);
  EXPECT_FALSE(shows("ToolsPanel/Delete"));
}

TEST(RoomForWork, WhileACardOfToolsIsOpenOtherButtonsTakeOnePress) {
  Visitor mila;
  Screen::Set({1600, 900});
  ASSERT_TRUE(mila.EnterStudio());
  mila.Run(1);
  const auto isOpen = [&] { return mila.stage.Find("QueltRoomTools").Get<Canvas>()->enabled(); };
  mila.stage.Click("TopBar/Creator_tools");
  mila.Run(0.5);
  EXPECT_TRUE(isOpen());
  mila.stage.Click("TopBar/Creator_tools");
  mila.Run(0.5);
  EXPECT_FALSE(isOpen()) << "its own button closes it";
  mila.stage.Click("TopBar/Creator_tools");
  mila.Run(0.5);
  // One click has to do both, close the card of tools and open the settings. If the card swallowed
  // the click, the settings would stay shut.
  mila.stage.Click("TopBar/Settings");
  mila.Run(0.5);
  EXPECT_TRUE(Quelt::UI::QueltSettingsPanel::IsOpen());
  EXPECT_FALSE(isOpen());
}

TEST(RoomForWork, PanelsUnderAWindowWaitWithWhatOneTyped) {
  Visitor mila;
  Screen::Set({1600, 900});
  ASSERT_TRUE(mila.EnterStudio());
  mila.Run(1);
  Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Larger);
  mila.PressPencil();
  const Box& toolbox = *mila.stage.Find("ToolBox/Card").Get<Box>();
  // A reference to the field itself, not a new search later: the text is read from the same field
  // after the window has come and gone.
  TextField& search = *toolbox.node().Child("Search")->Below<TextField>();
  mila.stage.Click(search.node());
  mila.stage.Type("chair");
  mila.Run(0.5);  // it is as high as what it finds
  // Measured only after the search has changed the height, or the comparison at the end would be
  // with a panel of another size.
  const Rect before = Quelt::UI::ClearOfCards::AreaOf(toolbox);
  mila.stage.Click("ToolRail/Ideas");
  mila.Run(0.5);
  EXPECT_TRUE(Quiet::Hides(*Canvas::Of(toolbox.node())));
  mila.stage.Press(Key::Escape);
  mila.Run(0.5);
  EXPECT_FALSE(Quiet::Hides(*Canvas::Of(toolbox.node())));
  EXPECT_EQ(search.text(), "chair");
  EXPECT_EQ(Quelt::UI::ClearOfCards::AreaOf(toolbox), before);
}

// On a phone or tablet whose owner may make things, too.
bool MakeWithFingers(Visitor& mila, Vector2 screen) {
  // The device is set before the studio is entered, so the room is built for fingers from the
  // start.
  AsPhone(mila.stage);
  Screen::Set(screen);
  // ASSERT macros need a function without a result, so failure is handed back for the caller to
  // assert.
  if (!mila.EnterStudio()) return false;
  mila.Run(1);
  // The permission is set by hand and then announced as resolved, and the pencil is pressed only
  // after that.
  ScenePermissionService::Instance().allowForMobile = true;
  ScenePermissionService::Instance().OnPermissionsResolved();
  mila.Run(0.5);
  mila.PressPencil();
  return true;
}

TEST(RoomForWork, OnATabletTheRailFoldsForAChosenThingAndComesBackWithAPress) {
  Visitor mila;
  ASSERT_TRUE(MakeWithFingers(mila, {1440, 1080}));
  mila.Run(0.5);
  const auto shows = [&](const char* piece) { return mila.stage.Find(piece).shown(); };
  EXPECT_TRUE(shows("ToolRail/Ideas"));
  EXPECT_TRUE(shows("UpperMenu/Names"));
  ChooseGlobe();
  mila.Run(1.5);
  EXPECT_FALSE(shows("ToolRail/Ideas"));
  EXPECT_FALSE(shows("UpperMenu/Names"));
  // The rail comes back while the thing is still chosen. The button that unfolds it goes at the
  // same time, and letting go of the thing afterwards must not fold the rail again.
  mila.stage.Tap("ToolRail/Unfold");
  mila.Run(0.5);
  EXPECT_TRUE(shows("ToolRail/Ideas"));
  EXPECT_FALSE(shows("ToolRail/Unfold"));
  mila.stage.Click("ObjectPanel/Card/Head/Deselect");
  mila.Run(0.5);
  EXPECT_TRUE(shows("ToolRail/Ideas"));
}

TEST(RoomForWork, APanelOfAPhoneHasAllTheHeight) {
  Visitor mila;
  ASSERT_TRUE(MakeWithFingers(mila, {1600, 720}));
  ChooseGlobe();
  mila.Run(0.5);
  Quelt::Creator::QueltInspectorTabs::Open("place");
  mila.Run(0.5);
  const auto area = [&](const char* name) {
    return Quelt::UI::ClearOfCards::AreaOf(*mila.stage.Find(name).Get<Box>());
  };
  // The area counts in shares of the screen, so 0.95 is nearly the full height. The bar of tools
  // must end to the left of where the panel begins.
  EXPECT_GT(area("ObjectPanel/Card").height, 0.95f);
  EXPECT_LT(area("ToolsPanel").right(), area("ObjectPanel/Card").x);
  EXPECT_FALSE(Quelt::UI::QueltSharedHud::TopIsShown());
  mila.stage.Click("ObjectPanel/Card/Head/Deselect");
  mila.Run(0.5);
  // Letting go of the thing isn't enough for the top of the screen to be checked again: the
  // toolbox is closed as well first.
  mila.stage.Click("ToolBox/Card/Head/CloseMenu");
  mila.Run(0.5);
  EXPECT_TRUE(Quelt::UI::QueltSharedHud::TopIsShown());
}

}  // namespace
