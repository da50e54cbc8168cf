/*
 * Opens a list of rows at a small field, types or presses keys as somebody at a keyboard would,
 * and compares what the list reports. Both callbacks write into one text, "[id]" for a row that is
 * marked and "pick id" for one that is taken, so a test sees their order too. A mark is heard
 * after a rest: tests that press the next key without letting time pass expect none.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/panels/Picker.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct PickerTest : testing::Test {
  Stage stage{StartQuelt};
  std::string heard;
  Box* field = nullptr;
  std::optional<Picker::Row> last;

  // The first group has a title and grows by rows n0, n1 and so on; the second has no title. The
  // last text of the plum is a further word by which it is found.
  std::vector<Picker::Group> Groups(int more = 0) {
    std::vector<Picker::Row> mine{{"apple", "Apple", "round and red", "music_note"}, {"pear", "Pear"}};
    for (int i = 0; i < more; ++i) mine.push_back({"n" + std::to_string(i), "Nut " + std::to_string(i)});
    return {{"library.title", std::move(mine)}, {"", {{"plum", "Plum", "", "", {}, "prune"}}}};
  }
  // What is in last goes into the list here, so a test has to set it before.
  void Open(std::vector<Picker::Group> groups, std::string chosen = "") {
    field = &CreatorUI::Row(CreatorUI::Canvas("Panel").node(), "Field", 0, 40);
    field->SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({200, -900}).SetSize({240, 40});
    stage.Run(0.1);
    Picker::Open(*field,
                 {.groups = std::move(groups),
                  .chosen = std::move(chosen),
                  .last = last,
                  .pick = Action<const std::string&>([this](const std::string& id) { heard += "pick " + id; }),
                  .mark = Action<const std::string&>([this](const std::string& id) { heard += "[" + id + "]"; })});
    stage.Run(0.1);
  }
};

TEST_F(PickerTest, OneTypesRestsAndTakesIt) {
  Open(Groups());
  stage.Type("prun");  // another word for it
  stage.Run(0.4);
  stage.Press(Key::Enter);
  // The rest of 0.4 s marks the plum, and Enter ends that with an empty mark before the pick.
  EXPECT_EQ(heard, "[plum][]pick plum") << "what is marked plays, and ends before it is taken";
  EXPECT_FALSE(Picker::IsOpen());
}

TEST_F(PickerTest, ANameComesBeforeWhatIsSaidOfOthers) {
  // "number" occurs in both rows, in the first just in its description. By order alone, "several"
  // would be taken.
  Open({{"", {{"several", "Several answers", "any number of answers"}, {"number", "Number"}}}});
  stage.Type("number");
  stage.Press(Key::Enter);
  EXPECT_EQ(heard, "pick number");
}

TEST_F(PickerTest, EscapeTakesNothing) {
  Open(Groups());
  stage.Press(Key::Down);
  stage.Press(Key::Escape);
  EXPECT_EQ(heard, "");
  EXPECT_FALSE(Picker::IsOpen());
}

TEST_F(PickerTest, ALongListOpensAtWhatIsChosenAndStaysOnTheScreen) {
  // n700 is marked from the start, so a single Down reaches n701.
  Open(Groups(900), "n700");
  const Node& panel = stage.Find("Picker/Panel");
  EXPECT_GE(panel.Get<Box>()->Corners()[0].y, field->Corners()[2].y) << "above the field: there is no room below";
  stage.Press(Key::Down);
  stage.Press(Key::Enter);
  EXPECT_EQ(heard, "pick n701");
}

// Whoever looks for one that isn't there is told how to get it.
TEST_F(PickerTest, TheRowBelowStaysWhateverOneTypes) {
  last = Picker::Row{"new", "Make one"};
  Open(Groups(100));
  stage.Type("zebra");
  stage.Press(Key::Down);
  stage.Press(Key::Enter);
  EXPECT_EQ(heard, "pick new");
}

TEST_F(PickerTest, NoKeyboardComesOverTheListByItself) {
  DeviceManager& device = stage.Add("Device").Add<DeviceManager>();
  for (const auto other : {DeviceManager::MOBILE, DeviceManager::VR}) {
    device.myDevice = other;
    Open(Groups());
    EXPECT_FALSE(EventSystem::Selected()) << other;
    Picker::Close();
  }
}

TEST_F(PickerTest, WhatComesLaterJoinsWhatWasTyped) {
  Open({});
  stage.Type("pea");
  // The list was empty while "pea" was typed. The new rows are filtered by it at once, which
  // leaves the pear for Enter.
  Picker::Update(Groups());
  stage.Press(Key::Enter);
  EXPECT_EQ(heard, "pick pear");
}

}  // namespace
