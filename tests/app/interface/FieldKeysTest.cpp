// Somebody writes into a field of a studio, ends that in one of the usual ways, and goes on with keys. It is the same
// for every kind of field that the kit has.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/panels/Studio.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

// Members are destroyed in reverse order, so the studio goes while the stage it lives on still
// stands.
struct FieldKeysTest : testing::Test {
  Stage stage{StartQuelt};
  Own<Studio> studio;
  size_t chosen = 0;
  // The key shows when a text arrived: if the field wrote after Ctrl+N had raised chosen to 1, the
  // words would stand under 1 instead of 0.
  std::map<size_t, std::string> written;  // by what was chosen then
  std::string done;

  // Runs once for each pair of field and way, 5 x 4 = 20 times in the first test, so it resets all
  // that was recorded. The entry {0, "7"} is the value the fields start with, which makes a field
  // that writes nothing compare as "7".
  void Open() {
    Screen::Set({1920, 1080});
    chosen = 0;
    written = {{0, "7"}};
    done.clear();
    studio = Studio::Make("Studio", {});
    studio->Let(Studio::Undo, Action<>([this] { done += "undo "; }));
    studio->Let(Studio::Remove, Action<>([this] { done += "remove "; }));
    studio->Let(Studio::Add, Action<>([this] {
                  ++chosen;
                  done += "add ";
                }));
    // An Escape that went past the field to the studio would leave "closing " in done and spoil
    // the comparison at the end of the round.
    studio->Closing.Listen(Action<>([this] { done += "closing "; }));
    studio->Show(true);
  }
  Action<const std::string&> Write() {
    return Action<const std::string&>([this](const std::string& text) { written[chosen] = text; });
  }
  void Press(std::initializer_list<Key> keys) {
    for (Key key : keys) stage.Press(key);
    stage.Run(0.1);
  }
};

TEST_F(FieldKeysTest, WordsStayWhereTheyWereWrittenAndTheNextKeysAreForTheStudio) {
  enum Kind { Words, Number, Text, Script, Bar };
  // Escape keeps the "12" in fields for words but brings a number or the figure of a bar back to
  // 7. Enter ends the fields except the long text, where it adds a line.
  struct Case {
    Kind kind;
    const char* name;
    const char *entered, *escaped;  // what is written then
  };
  const Case cases[] = {{Words, "words", "12", "12"},
                        {Number, "a number", "12", "7"},
                        {Text, "a long text", "12\n", "12"},
                        {Script, "lines that Enter ends", "12", "12"},
                        {Bar, "the figure of a bar", "12", "7"}};
  const auto add = [&](Kind kind) -> Node& {
    Node& page = studio->Page(720).node();
    if (kind == Bar) {
      Slider& bar = CreatorUI::SliderRow(
          page, "common.confirm", 0, 20, 7, [](float now) { return std::to_string(static_cast<int>(now)); },
          Action<float>([this](float now) { written[chosen] = std::to_string(static_cast<int>(now)); }));
      // The figure beside the bar is a button, and the test clicks it to type there. It is found
      // from the parent of the slider.
      return bar.node().parent()->Below<::Button>()->node();
    }
    TextField& field = kind == Text ? CreatorUI::Area(page, "common.confirm", "7", Write())
                                    : CreatorUI::Field(page, "common.confirm", "7", Write(), -1, kind == Number);
    if (kind == Script) field.SetLines(TextField::Lines::EnterSubmits);
    return field.node();
  };
  for (const Case& each : cases) {
    for (const char* way : {"Enter", "Escape", "a click beside it", "Ctrl+N"}) {
      SCOPED_TRACE(std::string(each.name) + ", ended by " + way);
      Open();
      Node& field = add(each.kind);
      stage.Run(0.5);
      stage.Click(field);
      // Selecting everything first makes the typed text replace the "7"; otherwise the result
      // could be "712".
      stage.Press(Key::LeftControl, Key::A);
      stage.Type("12");
      std::string wanted = "12";
      if (way == std::string("Enter")) {
        wanted = each.entered;
        Press({Key::Enter});
        // Enter leaves the long text open with "12\n", so Escape is needed to end it before the
        // studio's keys are tried.
        if (each.kind == Text) Press({Key::Escape});
      } else if (way == std::string("Escape")) {
        wanted = each.escaped;
        Press({Key::Escape});
      } else if (way == std::string("Ctrl+N")) {
        stage.Press(Key::LeftControl, Key::N);
        // Reads done and empties it in one step, so the last check of the round sees just the keys
        // pressed after the field was left.
        EXPECT_EQ(std::exchange(done, ""), "add ");
      } else {
        stage.ClickAt({960, 200});
      }
      // The whole map is compared, so a text written under a second key fails as well as a wrong
      // one under 0.
      EXPECT_EQ(written, (std::map<size_t, std::string>{{0, wanted}}));
      stage.Run(0.1);
      // Both keys also mean something inside a text field. They reach the studio's actions only if
      // the field has let go of the keyboard.
      stage.Press(Key::LeftControl, Key::Z);
      Press({Key::Delete});
      EXPECT_EQ(done, "undo remove ");
    }
  }
}

TEST_F(FieldKeysTest, ALongTextIsShownWithItsLines) {
  Open();
  EXPECT_EQ(CreatorUI::Area(studio->Page(720), "common.confirm", "Dear all,\nhello", {}).text(), "Dear all,\nhello");
}

}  // namespace
