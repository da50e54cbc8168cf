// A character in a space, arranged by its page in the object panel and taken back with the keys.
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/making/panels/QueltEditRail.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

// Place() saves a level, enters it and sets a character down from the tool. It has to come first,
// since Ada() takes the first character present without looking whether there is one.
struct CharacterTabTest : testing::Test {
  OwnSpace space{TP()};
  Stage& stage = space.stage;
  void Place() {
    CharacterDef ada;
    ada.name = LocText("Ada");
    const auto made = QueltCharacters::Library().Create(ada);
    ASSERT_TRUE(space.Until([&] { return made.Done(); }) && made.Result().document);
    TP level = ElementsTest::Level();
    TPTexte& door = level.Textes[0];
    door.properties = R"({"point":{"name":"Door"}})";
    // Four metres off along x, far enough from where the character is put for the test to notice
    // that it moved there.
    door.PositionX = "4";
    // Leaves the point as the only text of the level.
    level.Textes.resize(1);
    space.Save(level);
    ASSERT_TRUE(space.Enter());
    QueltEditRail::OpenTool("characters");
    ASSERT_TRUE(space.Until([&] { return stage.Has("characters.panel.place"); }));
    stage.Run(0.5);
    stage.Click("characters.panel.place");
    ASSERT_TRUE(space.Until([] { return QueltCharacter::Present().size() == 1; }));
    stage.Run(1);
  }
  static QueltCharacter& Ada() { return *QueltCharacter::Present()[0]; }
  void Undo() {
    stage.Press(Key::LeftControl, Key::Z);
    stage.Run(1);
  }
};

TEST_F(CharacterTabTest, OneUndoBringsItBackFromItsStartAndItsNameBack) {
  Place();
  const Vector3 before = Ada().node().position();
  stage.Click("characters.tab.start/Dropdown");
  stage.Run(0.4);
  // The rows of the open list are known by their labels, and what takes the click is the parent of
  // the label. The loop ends right after the click, since that may take the rows away.
  for (Label* row : stage.Find("characters.tab.start").Find("Dropdown List")->AllBelow<Label>(false)) {
    if (row->text() != "Door") continue;
    stage.Click(*row->node().parent());
    break;
  }
  ASSERT_TRUE(space.Until([&] { return Distance(Ada().node().position(), before) > 1; }, 5));
  stage.Run(0.5);
  Undo();
  EXPECT_LT(Distance(Ada().node().position(), before), 0.01f);

  // The name is the first text field of the panel. Selecting all before typing replaces "Ada"
  // where "Eva" would otherwise be added to it.
  stage.Click(stage.Find("ObjectPanel").Below<TextField>()->node());
  stage.Press(Key::LeftControl, Key::A);
  stage.Type("Eva");
  stage.Press(Key::Enter);
  stage.Run(0.5);
  EXPECT_EQ(Ada().Name(), "Eva");
  Undo();
  EXPECT_EQ(Ada().Name(), "Ada");
}

}  // namespace
