/*
 * Types, points and strikes keys into one text field and compares its text, caret, selection,
 * label and events with what a user would expect. Most input goes through the stage, which passes
 * it on within frames; a few tests queue raw events to control what shares a frame. The field
 * keeps its state within a test, so tables of cases reset the text, and pauses separate clicks
 * that would otherwise count as double. Offsets of caret and anchor are in UTF-16 units, whereas
 * the text itself is UTF-8.
 */
#include <gtest/gtest.h>

#include "base/Text.h"
#include "engine/input/Clipboard.h"
#include "engine/input/Input.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/controls/Searches.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/engine/Plain.h"
#include "tests/support/engine/Stage.h"

namespace {

struct Listener : Component {
  std::string heard;
};

struct TextFieldTest : testing::Test {
  Stage stage;
  Plain plain;
  Canvas& canvas = Plain::AddCanvas();
  Listener& listener = stage.Add("Listener").Add<Listener>();
  TextField& field = plain.AddField(canvas.node(), "Name", "Your name");

  TextFieldTest() { field.node().Get<Box>()->SetSize({300, 40}); }
  // Logs the event as its name, a space and the text, so an empty text leaves "selected " with its
  // space. The name is kept as a bare pointer and has to outlive the field, as a literal does.
  void Listen(Event<const std::string&>& event, const char* name) {
    event.Listen(Action<const std::string&>(&listener, [this, name](const std::string& text) {
      listener.heard += std::string(listener.heard.empty() ? "" : ", ") + name + " " + text;
    }));
  }
  std::string Heard() { return std::exchange(listener.heard, {}); }
  // Keys by name, "^" for Control and "+" for Shift; everything else is typed.
  void Strike(std::initializer_list<const char*> strokes) {
    for (std::string_view stroke : strokes) {
      // Control's sign must come before Shift's: "^+Left" is read as both, while in "+^Left" the
      // "^" would become part of the name.
      bool control = stroke.starts_with('^'), shift = stroke.substr(control).starts_with('+');
      std::string_view name = stroke.substr(control + shift);
      Key key = KeyNamed(name);
      // Without a modifier, single characters and unknown names are typed as text: "x" and "two"
      // are written, "Left" is pressed, and "^X" is pressed because of its sign.
      if (!control && !shift && (key == Key::None || name.size() == 1)) {
        stage.Type(stroke);
        continue;
      }
      if (control) stage.Hold(Key::LeftControl);
      if (shift) stage.Hold(Key::LeftShift);
      stage.Press(key);
      if (shift) stage.Hold(Key::LeftShift, false);
      if (control) stage.Hold(Key::LeftControl, false);
    }
  }
};

TEST_F(TextFieldTest, IsAmongTheControlsOnceAndOnlyWhileItLives) {
  // The address is taken beforehand and merely compared, so it may be used after the field is
  // gone.
  const auto listed = [it = static_cast<Control*>(&field)] { return std::ranges::count(Control::All(), it); };
  field.SetParts(field.viewport(), field.label(), field.placeholder());
  EXPECT_EQ(listed(), 1);
  DestroyNow(field.node());
  EXPECT_EQ(listed(), 0);
}

// On a slow machine it all comes within one frame. The second "a" is typed, and selects nothing.
TEST_F(TextFieldTest, KeysCountAsTheyWereHeldWhenTheyWereStruck) {
  field.SetText("repeat");
  stage.Click(field.node());
  const auto type = [](Key key, const char* letter) {
    Input::Queue(KeyEvent{key, true});
    Input::Queue(TextEvent{letter});
    Input::Queue(KeyEvent{key, false});
  };
  Input::Queue(KeyEvent{Key::LeftControl, true});
  Input::Queue(KeyEvent{Key::A, true});
  Input::Queue(KeyEvent{Key::A, false});
  Input::Queue(KeyEvent{Key::LeftControl, false});
  type(Key::W, "w");
  type(Key::A, "a");
  type(Key::X, "x");
  // Thirteen events are handled in this frame. If Control were looked up at its end, it would be
  // up already, the first A would select nothing, and "repeat" would stay in front of the new
  // letters.
  stage.Frame();
  EXPECT_EQ(field.text(), "wax");
}

TEST_F(TextFieldTest, IsWrittenInAndEnded) {
  Listen(field.changed, "changed");
  Listen(field.submitted, "submitted");
  Listen(field.ended, "ended");
  Listen(field.selected, "selected");
  Listen(field.deselected, "deselected");
  EXPECT_TRUE(field.placeholder()->enabled());
  stage.Click("Name");
  stage.Type("Zoë");
  EXPECT_FALSE(field.placeholder()->enabled());
  stage.Press(Key::Enter);
  EXPECT_FALSE(field.typing());
  EXPECT_FALSE(EventSystem::Selected()) << "the next keys are for others";
  // The order is part of the promise: submitting comes before ending, and losing the selection
  // comes last. The field was empty when selected, hence the space before the first comma.
  EXPECT_EQ(Heard(), "selected , changed Zoë, submitted Zoë, ended Zoë, deselected Zoë");
  stage.Type("x");
  EXPECT_EQ(field.text(), "Zoë");

  stage.Run(0.5);  // or it would be a double click
  stage.Click("Name");
  stage.Type("!");
  stage.Press(Key::Escape);
  EXPECT_FALSE(EventSystem::Selected());
  // Escape ends the typing without submitting, and the words stay.
  EXPECT_EQ(Heard(), "selected Zoë, changed Zoë!, ended Zoë!, deselected Zoë!");
  field.SetQuietly("Ada");
  field.SetText("Bo");
  EXPECT_EQ(Heard(), "changed Bo");
  EXPECT_EQ(field.label()->text(), "Bo");
}

TEST_F(TextFieldTest, EscapeTakesBackNumbersAndSearchesAndNoWords) {
  Listen(field.ended, "ended");
  struct Case {
    TextField::Lines lines;
    TextField::Content content;
    bool searches, keeps;
  };
  using enum TextField::Content;
  for (const Case& each : {Case{TextField::Lines::One, Standard, false, true},
                           {TextField::Lines::EnterSubmits, Standard, false, true},
                           {TextField::Lines::EnterBreaks, Standard, false, true},
                           {TextField::Lines::One, Standard, true, false},
                           {TextField::Lines::One, Decimal, false, false}}) {
    field.SetLines(each.lines);
    field.SetContent(each.content);
    if (each.searches) field.node().Add<Searches>();
    // The same field serves all cases, so the component left by the search case must be gone
    // before the decimal one, which has to take back its text for its own reason.
    if (!each.searches && field.node().Get<Searches>()) DestroyNow(*field.node().Get<Searches>());
    field.SetQuietly("1");
    stage.Run(0.5);
    stage.Click("Name");
    // A place beyond the end becomes the end. This also drops the selection that a click makes in
    // a number field, so that "23" is added to the "1".
    field.SetCaret(SIZE_MAX);
    stage.Type("23");
    stage.Press(Key::Escape);
    EXPECT_EQ(Heard(), each.keeps ? "ended 123" : "ended 1");
    EXPECT_EQ(field.cancelled(), !each.keeps);
  }
}

TEST_F(TextFieldTest, KeysDoWhatHandsExpect) {
  struct Case {
    const char* before;
    std::initializer_list<const char*> strokes;
    const char* after;  // "|" is the caret, "[" the other end of what is selected
  };
  // Visible characters count as one: in the case with the family emoji, two Backspaces remove it
  // and the space, two Lefts pass "e" and "v", and the last Backspace takes "i" together with its
  // combining dots. Undo works by words: after "one two" is typed letter by letter, one step
  // leaves "one ".
  const Case cases[] = {
      {"one two", {"Left", "Left", "x"}, "one tx|wo"},
      {"one two", {"^Left", "^Left", "^Right", "x"}, "one x|two"},
      {"one two", {"^Backspace"}, "one |"},
      {"one two", {"Home", "^Delete"}, "|two"},
      {"one two", {"^+Left"}, "one |two["},
      {"one two", {"^+Left", "x"}, "one x|"},
      {"one two", {"+Home", "Left"}, "|one two"},
      {"one two", {"+Home", "Right"}, "one two|"},
      {"one two", {"^A", "Delete"}, "|"},
      {"nai\u0308ve 👨‍👩‍👧", {"Backspace", "Backspace", "Left", "Left", "Backspace"}, "na|ve"},
      {"one", {"^A", "^X", "^V", "^V"}, "oneone|"},
      {"", {"o", "n", "e", " ", "t", "w", "o", "^Z"}, "one |"},
      {"", {"o", "n", "e", " ", "t", "w", "o", "^Z", "^Z", "^+Z"}, "one |"},
      {"one two", {"^Backspace", "x", "^Z", "^Z"}, "one two|"},
      {"one two", {"^A", "x", "^Z", "^Y"}, "x|"},
  };
  stage.Click("Name");
  for (const Case& each : cases) {
    field.SetQuietly(each.before);
    field.SetCaret(SIZE_MAX);
    Strike(each.strokes);
    std::u16string shown = Text::ToUtf16(field.text());
    size_t caret = field.caret(), anchor = field.anchor();
    // The farther mark goes in first, or it would shift the place of the nearer one. With the
    // caret at 4 and the anchor at 7, "[" is put at 7 and then "|" at 4, giving "one |two[". If
    // both are equal, there is a caret alone.
    shown.insert(std::max(caret, anchor), caret >= anchor ? u"|" : u"[");
    if (caret != anchor) shown.insert(std::min(caret, anchor), caret < anchor ? u"|" : u"[");
    EXPECT_EQ(Text::FromUtf16(shown), each.after) << each.before;
  }
}

TEST_F(TextFieldTest, TakesOnlyWhatItMay) {
  struct Case {
    TextField::Content content;
    int limit;
    const char *typed, *after;
  };
  using enum TextField::Content;
  // A line break becomes a space in a single line, and the control character is dropped. The limit
  // counts UTF-16 units: "a" and one thumb make 3, so the second thumb has no room. Numbers take a
  // minus at the start alone, and a decimal turns the comma into a point and refuses a second one.
  const Case cases[] = {
      {Standard, 0, "a\tb\nc\x01", "a\tb c"}, {Standard, 4, "abcdef", "abcd"}, {Standard, 3, "a👍👍", "a👍"},
      {Integer, 0, "-12.5x-3", "-1253"},      {Decimal, 0, "-1,5.2", "-1.52"}, {Pin, 4, "12a345", "1234"},
  };
  stage.Click("Name");
  for (const Case& each : cases) {
    field.SetContent(each.content);
    field.limit = each.limit;
    field.SetQuietly("");
    stage.Type(each.typed);
    EXPECT_EQ(field.text(), each.after);
  }
  field.limit = 0;
  field.SetContent(Standard);
  field.SetQuietly("ab");
  std::vector<size_t> places;
  // The check may change the character or refuse it by setting 0. "c" is asked about at 2 and "x"
  // at 3; as "x" is refused, "d" is asked about at 3 again.
  field.check = {&listener, [&places](const std::string& text, size_t place, char32_t& typed) {
                   places.push_back(place);
                   typed = typed == U'x' ? 0 : Text::Upper(typed);
                 }};
  stage.Type("cxd");
  EXPECT_EQ(field.text(), "abCD");
  EXPECT_EQ(places, (std::vector<size_t>{2, 3, 3}));
  field.readOnly = true;
  Strike({"x", "Backspace", "^A", "^X", "^V"});
  EXPECT_EQ(field.text(), "abCD");
  // Cutting from a read-only field leaves the text but still copies it.
  EXPECT_EQ(Clipboard::Read(), "abCD");
}

TEST_F(TextFieldTest, PasswordsStayHidden) {
  field.SetContent(TextField::Content::Password);
  Clipboard::Write("before");
  stage.Click("Name");
  stage.Type("pässword one");
  EXPECT_EQ(field.label()->text(), "••••••••••••");
  Strike({"^A", "^C"});
  EXPECT_EQ(Clipboard::Read(), "before");
  // In a hidden text Control and Left go to the very beginning instead of stopping before "one",
  // which would give away where words begin.
  Strike({"^Left", "x"});
  EXPECT_EQ(field.text(), "xpässword one");
  field.SetHidden(false);
  EXPECT_EQ(field.label()->text(), "xpässword one");
}

TEST_F(TextFieldTest, ThePointerPlacesTheCaretAndSelects) {
  field.SetText("one two three");
  stage.Frame();
  const Label& label = *field.label();
  // Finds the place on the screen for a byte of the text: the caret's spot in the label, at half
  // the line's height, is turned into world coordinates, which serve as screen coordinates on this
  // canvas. The label must have been laid out, hence the frame before.
  auto at = [&](size_t byte) {
    TextLayout::Caret caret = label.layout().CaretAt(byte);
    Vector3 place =
        label.node().world().Point({label.corner().x + caret.x, label.corner().y + (caret.bottom + caret.top) / 2, 0});
    return Vector2{place.x, place.y};
  };
  stage.ClickAt(at(4));
  EXPECT_EQ(field.caret(), 4u);
  stage.Run(1);
  stage.MoveMouse(at(4));
  stage.HoldMouse(true);
  stage.MoveMouse(at(7));
  stage.HoldMouse(false);
  EXPECT_EQ(field.Selection(), "two");
  stage.Run(1);
  stage.ClickAt(at(9));
  // The second click in a row takes the word, and the third takes the whole text.
  stage.ClickAt(at(9));
  EXPECT_EQ(field.Selection(), "three");
  stage.ClickAt(at(9));
  EXPECT_EQ(field.Selection(), "one two three");
  stage.Run(1);
  stage.ClickAt(at(2));
  stage.Hold(Key::LeftShift);
  // With Shift held, the anchor stays at 2 where the last click put it, so bytes 2 to 4 are
  // selected.
  stage.ClickAt(at(5));
  stage.Hold(Key::LeftShift, false);
  EXPECT_EQ(field.Selection(), "e t");
}

TEST_F(TextFieldTest, WhoeverBeginsToTypeANumberReplacesIt) {
  const auto point = field.node().world().Point({});
  const Vector2 middle{point.x, point.y};
  const auto typed = [&](const char* text) {
    stage.Type(text);
    return field.text();
  };
  // Typing has to end before a click can count as the first again, and the pause keeps it from
  // pairing with the previous one.
  const auto leave = [&] {
    EventSystem::Current()->Select(nullptr);
    stage.Run(1);
  };
  field.SetContent(TextField::Content::Decimal);
  field.SetText("0");
  stage.Frame();
  stage.ClickAt(middle);
  EXPECT_EQ(typed("10"), "10");
  stage.Run(1);
  stage.ClickAt(middle);
  EXPECT_EQ(typed("5"), "105") << "the second click sets the caret";
  leave();
  stage.MoveMouse(middle);
  stage.HoldMouse(true);
  // So small a move is still a click: the number is selected as a whole, and "7" replaces it.
  stage.MoveMouse(middle + Vector2{-2, 1});  // a hand trembles
  stage.HoldMouse(false);
  EXPECT_EQ(typed("7"), "7");
  leave();
  stage.Touch(middle);
  stage.LiftFinger();
  EXPECT_EQ(typed("8"), "8");
  leave();
  field.StartTyping();
  EXPECT_EQ(typed("6"), "6") << "without a pointer, too";
  leave();
  field.SetContent(TextField::Content::Standard);
  stage.ClickAt(middle);
  EXPECT_EQ(typed("b"), "6b") << "words are written on";
}

TEST_F(TextFieldTest, TheCaretStaysInView) {
  stage.Click("Name");
  stage.Type("a text that is a good deal longer than the field is wide");
  const Box& view = *field.viewport();
  // Measures where the end of the text lies from the view's left edge, not where the caret is. So
  // after Home the value exceeds the view's width, while the label itself is back at 0.
  auto caret = [&] {
    const Label& label = *field.label();
    float x = label.node().localPosition().x + label.corner().x + label.layout().CaretAt(label.text().size()).x;
    return x - view.rect().x;
  };
  EXPECT_NEAR(caret(), view.width() - field.caretWidth, 0.1f);
  stage.Press(Key::Home);
  EXPECT_GT(caret(), view.width());
  EXPECT_NEAR(field.label()->box().anchoredPosition().x, 0, 0.01f);
  field.StopTyping();
  EXPECT_LE(field.label()->layout().lines().front().width, view.width()) << "no letter is cut in its middle";
  stage.Click("Name");
  // The shortened label has to become the full text again, or the end could not be scrolled to.
  stage.Press(Key::End);
  EXPECT_NEAR(caret(), view.width() - field.caretWidth, 0.1f);
  Strike({"^A", "Delete"});
  EXPECT_NEAR(field.label()->box().anchoredPosition().x, 0, 0.01f);
}

TEST_F(TextFieldTest, SeveralLines) {
  field.node().Get<Box>()->SetSize({300, 120});
  field.label()->SetAlign(AlignX::Left, AlignY::Top);
  field.SetLines(TextField::Lines::EnterBreaks);
  stage.Click("Name");
  Strike({"one", "Enter", "two", "Enter", "three"});
  EXPECT_EQ(field.text(), "one\ntwo\nthree");
  // From the end of "three" two steps up reach the end of "one", where "x" is added. Down from the
  // end of that line leads to the end of "two", and Home puts "y" before it.
  Strike({"Up", "Up", "x", "End", "Down", "Home", "y"});
  EXPECT_EQ(field.text(), "onex\nytwo\nthree");
  field.SetLines(TextField::Lines::EnterSubmits);
  field.SetText("one");
  // In this mode Shift and Enter break the line, and Enter alone submits and ends the typing.
  Strike({"+Enter", "two", "Enter"});
  EXPECT_EQ(field.text(), "one\ntwo");
  EXPECT_FALSE(field.typing());
  field.SetLines(TextField::Lines::One);
  // Going back to one line turns the break into a space.
  EXPECT_EQ(field.text(), "one two");
}

TEST_F(TextFieldTest, ShowsWhatIsBeingComposed) {
  stage.Click("Name");
  stage.Type("ab");
  stage.Press(Key::Left);
  Input::Queue(TextEvent{"にほ", true});
  stage.Frame();
  // Unfinished input appears in the label at the caret, between "a" and "b", but not in the text.
  // The finished word then takes its place in both.
  EXPECT_EQ(field.text(), "ab");
  EXPECT_EQ(field.label()->text(), "aにほb");
  Input::Queue(TextEvent{"日本"});
  stage.Frame();
  EXPECT_EQ(field.text(), "a日本b");
  EXPECT_EQ(field.label()->text(), "a日本b");
}

TEST_F(TextFieldTest, HasItsCaretFromTheBeginning) {
  Node& area = *field.label()->node().parent();
  EXPECT_NE(area.Below<TextCaret>(), nullptr);
  Node& copy = field.node().Copy(&canvas.node());
  // The copy brings a caret along, so making another for it would give two. The one it has must
  // serve the copy's field, not the original's.
  EXPECT_EQ(copy.AllBelow<TextCaret>().size(), 1u);
  EXPECT_EQ(copy.Below<TextCaret>()->field.Get(), copy.Get<TextField>());
}

}  // namespace
