/*
 * Builds the panels, rows, dialogs and lists of the interface on a test stage, works them with
 * mouse and keyboard, and checks what they report, how large they become and which colours they
 * take. The fixture gives the tests a canvas, a card to fill and a listener that writes callbacks
 * down as words. Controls are found by the names of their nodes, so these names are part of what
 * the tests rely on. Layout, fading and rebuilding need time: most checks come after the stage has
 * run for a frame or longer.
 */
#include <gmock/gmock.h>

#include "app/Start.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltCounts.h"
#include "app/making/panels/CreatorLauncher.h"
#include "app/making/panels/CreatorPick.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/TranslationHint.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;
using testing::ElementsAre;

namespace {

// Turns callbacks of different kinds into words in a single list, so that one comparison covers
// their number, their values and their order across several controls.
struct Ears final : Component {
  std::vector<std::string> heard;
  void Number(int value) { heard.push_back(std::to_string(value)); }
  void Words(const std::string& words) { heard.push_back(words); }
  void Flag(bool on) { heard.push_back(on ? "on" : "off"); }
  void Close() { heard.push_back("close"); }
};

// The members are made in the order in which they stand here. The stage has to come first, since
// the canvas, the card and the listener are all built while it runs.
struct PanelsTest : testing::Test {
  Stage stage{StartQuelt};
  Node& panel = CreatorUI::Canvas("Panel").node();
  Box& card = CreatorUI::Card(panel, "Card");
  Ears& ear = stage.Add("Ear").Add<Ears>();
  PanelsTest() { card.SetSize({420, 900}); }
};

}  // namespace

TEST_F(PanelsTest, ControlsTellWhatPeopleChangeAndNothingElse) {
  CreatorUI::SwitchRow(card, "Fast", "", true, {&ear, &Ears::Flag});
  CreatorUI::Choice(card, "Size", {"Small", "Large"}, 0, {&ear, &Ears::Number});
  // There are three entries, so 7 points past the end. The list settles on the last one, index 2,
  // and reports nothing about this correction.
  DropDown& list = CreatorUI::Dropdown(card, {"one", "two", "three"}, 7, {&ear, &Ears::Number});
  CreatorUI::Field(card, "Name", "old", {&ear, &Ears::Words});
  CreatorUI::Swatches(card, {"none", "#22D3EE"}, "#22d3ee", {&ear, &Ears::Words});
  EXPECT_EQ(list.value(), 2);
  stage.Run(0.5);
  EXPECT_THAT(ear.heard, ElementsAre());
  stage.Click("Fast/Switch");
  // The words beside a switch work it, too: the first click turns it off, this one turns it on
  // again.
  stage.Click("Fast/Words");
  stage.Click("Size/Choice1");
  stage.Run(1);
  stage.Click("Size/Choice1");  // the chosen one once more
  stage.Click("Swatches/Swatch");
  stage.Click("Field/Box");
  // Moves the caret behind "old", so that the two letters make it "older".
  stage.Press(Key::End);
  stage.Type("er");
  EXPECT_EQ(ear.heard.size(), 5u);  // not with each letter
  stage.Press(Key::Enter);
  EXPECT_THAT(ear.heard, ElementsAre("off", "on", "1", "1", "none", "older"));
  EXPECT_TRUE(stage.Find("Size/Choice1").Get<QueltButton>()->selected());
}

TEST_F(PanelsTest, ChoicesAreEquallyWideAsLongAsTheLongestFits) {
  const auto widths = [&](const CreatorUI::Keys& keys) {
    std::vector<float> all;
    // An empty callback will do here, since nobody presses these buttons and just their widths
    // count.
    const std::vector<QueltButton*> buttons = CreatorUI::Choice(card, "Size", keys, 0, {});
    stage.Frame();
    for (const QueltButton* button : buttons) {
      EXPECT_FALSE(button->label->layout().cut()) << button->label->text();
      all.push_back(button->node().Get<Box>()->width());
    }
    return all;
  };
  // The longer label fits into half of the row, so both buttons get the same width. In the next
  // case it doesn't, and the short button gives room away rather than have the long label cut.
  const std::vector<float> even = widths({"A", "Somewhat longer"});
  EXPECT_FLOAT_EQ(even[0], even[1]);
  const std::vector<float> uneven = widths({"A", "So long that it needs far more than half"});
  EXPECT_LT(uneven[0], uneven[1]);
}

// A row of fields with a fixed height, more colours than fit into a line, and a label of several lines.
TEST_F(PanelsTest, UnderFingersFormsGrowInHeightAndNeverInWidth) {
  stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::MOBILE; });
  const auto area = [](const Node& node) { return PixelArea(node, node.Get<Box>()->rect()); };
  Box& numbers = CreatorUI::Row(card, "Numbers", 10, 58);
  FormRows::Cell(numbers, "Width", 2, {});
  FormRows::Cell(numbers, "Height", 1, {});
  CreatorUI::Swatches(CreatorUI::LabelledRow(card, "Colour"), {CreatorUI::Palette.begin(), CreatorUI::Palette.end()},
                      "", {});
  Box& wordy = CreatorUI::LabelledRow(card, "As loud as this while somebody near it speaks to all of the others", 100);
  CreatorUI::Field(wordy, "", "35", {});
  Node& last = CreatorUI::Row(card, "Last", 0, 20).node();
  // The rows stand already when the canvas hears of fingers. They have to grow afterwards, and
  // what lies below them has to move down.
  panel.Get<Canvas>()->SetFinger(60);
  stage.Run(0.2);

  // A label that is lower than its words need at its present width would be cut. The 0.1 leaves
  // room for rounding.
  for (const Label* label : card.node().AllBelow<Label>(false))
    EXPECT_GE(label->box().height() + 0.1f, label->Preferred(label->box().width()).y) << label->text();
  const Rect room = area(card);
  // Upwards is positive here: y is the lower edge of an area and top() the upper one. The search
  // starts at the top of the card and sinks to the lowest swatch, which must still end above the
  // wordy row.
  float lowest = room.top();
  for (const Box* box : card.node().AllBelow<Box>(false)) {
    EXPECT_LE(area(box->node()).right(), room.right() + 0.1f) << box->node().name;
    if (box->node().name == "Swatch") lowest = std::min(lowest, area(box->node()).y);
  }
  EXPECT_GE(lowest, area(wordy).top());
  EXPECT_GE(area(wordy).y, area(last).top());
}

TEST_F(PanelsTest, ACardHasALineOnlyWhereItsColourDoesNotPartItFromItsGround) {
  const auto hasLine = [&](Node& parent, ColorRole fill) {
    return CreatorUI::Card(parent, "Inner", fill).node().Child("Edge")->Get<Image>()->color().a > 0;
  };
  EXPECT_TRUE(hasLine(panel, ColorRole::Surface)) << "over a room";
  EXPECT_FALSE(hasLine(card, ColorRole::Surface));
  EXPECT_TRUE(hasLine(card, ColorRole::SurfaceSunken)) << "as the card below it";
  // Two cards of this name lie in the card by now. What follows needs the first one, with the
  // Surface fill, which was just seen to have no line: after PlainEdge its line has to vanish
  // again.
  Node& inner = *card.node().Child("Inner");
  CreatorUI::Edge(inner, CreatorUI::C(ColorRole::Accent));
  EXPECT_EQ(inner.Child("Edge")->Get<Image>()->color(), CreatorUI::C(ColorRole::Accent));
  CreatorUI::PlainEdge(inner);
  EXPECT_EQ(inner.Child("Edge")->Get<Image>()->color().a, 0);
}

TEST_F(PanelsTest, WhatIsChosenLooksTheSameWhateverItLiesAmong) {
  const auto face = [](Node& node) { return node.Get<Image>()->color(); };
  // Accepts both ways of having no edge: a node that doesn't exist and one that is merely switched
  // off after use.
  const auto hasEdge = [](Node& node) { return node.Child("ChosenEdge") && node.Child("ChosenEdge")->active(); };
  Node& sunken = CreatorUI::Card(card, "Sunken", ColorRole::SurfaceSunken).node();
  Node& clear = CreatorUI::Card(card, "Clear", ColorRole::Transparent).node();
  QueltButton& row = CreatorUI::Button(card, "Row", ButtonVariant::Ghost, "", {});
  Quelt::UI::QueltButtonGround::Set(row, Quelt::UI::QueltButtonGround::Kind::Row);
  const Color before = face(sunken);
  // The three start from different grounds, one sunken, one transparent and one a button in a row.
  // Their faces must be equal afterwards, so the colour of the choice can't be mixed with what was
  // there before.
  ShowChosen(sunken);
  ShowChosen(clear);
  row.SetSelected(true);
  EXPECT_NE(face(sunken), before);
  EXPECT_EQ(face(sunken), face(clear));
  EXPECT_EQ(face(sunken), face(row.node()));
  for (Node* chosen : {&sunken, &clear, &row.node()}) EXPECT_TRUE(hasEdge(*chosen)) << chosen->name;
  ShowChosen(sunken, false);
  row.SetSelected(false);
  EXPECT_EQ(face(sunken), before);
  EXPECT_FALSE(hasEdge(sunken));
  EXPECT_FALSE(hasEdge(row.node()));
}

TEST_F(PanelsTest, WhatIsChosenIsToldByItsLineAndShinesLessThanTheNextStep) {
  // Brightness as the eye weighs it, with a power of 2.2 to make the parts linear. The 0.05 is
  // added here already, so that contrast is a plain quotient: white gives 1.05, black 0.05, and
  // the two together 21.
  const auto light = [](const Color& colour) {
    const auto linear = [](float part) { return std::pow(part, 2.2f); };
    return 0.2126f * linear(colour.r) + 0.7152f * linear(colour.g) + 0.0722f * linear(colour.b) + 0.05f;
  };
  const auto contrast = [&](const Color& one, const Color& other) {
    return std::max(light(one), light(other)) / std::min(light(one), light(other));
  };
  // The same demands hold on a plain card and on one with paper, where the ground behind the
  // buttons may have another colour. The trace tells which of the two failed.
  for (const bool paper : {false, true}) {
    SCOPED_TRACE(paper);
    Box& ground = CreatorUI::Card(panel, "Ground");
    if (paper) ground.node().Add<Quelt::UI::QueltPaper>([](auto& made) { made.window = true; });
    QueltButton& chosen = CreatorUI::Button(ground, "Chosen", ButtonVariant::Secondary, "group", {});
    QueltButton& other = CreatorUI::Button(ground, "Other", ButtonVariant::Secondary, "group", {});
    Quelt::UI::QueltCounts::Show(chosen, 3, 0);
    Label& count = *chosen.node().Child("Count")->Get<Label>();
    const QueltButton& next = CreatorUI::Button(ground, "Next", ButtonVariant::Primary, "", {});
    // Both colours are taken before the choice is made: the one of the count to compare it at the
    // end, the one of the ground to measure the fills against.
    const Color before = count.color(), behind = Quelt::UI::QueltPaper::At(ground.node(), ColorRole::SurfaceSunken);
    chosen.SetSelected(true);
    const Color fill = chosen.background->color();
    EXPECT_GE(contrast(chosen.node().Child("ChosenEdge")->Get<Image>()->color(), other.background->color()), 3);
    // The chosen button must stay quieter than the one that leads on. If its fill has a contrast
    // of 1.4 with the ground, the primary button needs at least 2.8.
    EXPECT_GE(contrast(next.background->color(), behind), 2 * contrast(fill, behind));
    for (const Graphic* words : {static_cast<Graphic*>(chosen.label.Get()), static_cast<Graphic*>(&count)})
      EXPECT_GE(contrast(fill, words->color()), 4.5f) << words->node().name;
    chosen.SetSelected(false);
    EXPECT_EQ(count.color(), before);
  }
}

TEST_F(PanelsTest, ButtonsAreAsHighAsTheFieldOrListBeforeThem) {
  const auto heights = [&](Box& row) {
    // Brings the layout up to date at once, so that heights can be read without running a frame.
    Layout::Update();
    std::vector<float> all;
    for (Node* part : row.node().children()) all.push_back(part->Get<Box>()->height());
    return all;
  };
  // Both sizes must end at 38, the height of the field or list in the row. A button that kept the
  // height of its own size would fail in at least one round.
  for (const ControlSize size : {ControlSize::Small, ControlSize::Medium}) {
    Box& written = CreatorUI::Row(card, "Written", 8);
    CreatorUI::Field(written, "", "", {});
    CreatorUI::Button(written, "Add", ButtonVariant::Secondary, "add", {}, size);
    CreatorUI::IconButton(written, "More", "more_horiz", "", {}, size, ButtonVariant::Secondary);
    EXPECT_THAT(heights(written), testing::Each(38));
    Box& listed = CreatorUI::Row(card, "Listed", 8);
    CreatorUI::Dropdown(listed, {"one"}, 0, {});
    CreatorUI::Button(listed, "Add", ButtonVariant::Primary, "", {}, size);
    EXPECT_THAT(heights(listed), testing::Each(38));
  }
}

TEST_F(PanelsTest, AListFillsAlsoWhileItIsOpen) {
  std::vector<CreatorLists::Option> known{{"a", "Apple"}};
  // The list gets a function instead of finished options and can ask again later. It reports the
  // id of an option, not its place.
  DropDown& list = CreatorLists::Dropdown(card, [&] { return known; }, "a", {&ear, &Ears::Words});
  stage.Run(0.5);
  stage.Click(list.node());
  ASSERT_TRUE(list.isOpen());
  known.insert(known.begin(), {"p", "Pear"});
  // Goes with the change of the options: once this count has risen, the list has to ask its
  // function again, even while it is open.
  ++*CreatorLists::documentsRead;
  stage.Run(0.1);
  ASSERT_TRUE(list.isOpen());
  // Apple was at 0 and is at 1 now that Pear stands before it. The choice follows the id "a" and
  // not the old place.
  EXPECT_EQ(list.value(), 1);
  stage.Click("Item 0: Pear");
  EXPECT_THAT(ear.heard, ElementsAre("p"));
}

TEST_F(PanelsTest, ASectionStaysOpenWhenItsPanelIsBuiltAnew) {
  auto build = [&] { CreatorUI::Words(CreatorUI::Foldout(card, "more", "More"), "inside"); };
  build();
  stage.Run(0.1);
  EXPECT_FALSE(stage.Find("FoldBody_more").shown());
  stage.Click("Fold_more");
  CreatorUI::Clear(card);
  EXPECT_FALSE(stage.Find("Fold_more").active());  // out of the layout at once
  // The cleared section can still be found by its name at first, as the check above shows. A frame
  // lies between, so that the search below meets the new one.
  stage.Frame();
  build();
  EXPECT_TRUE(stage.Find("FoldBody_more").shown());
}

// Whoever types a name and presses the next button means both, whatever the name changes on the page.
TEST_F(PanelsTest, APageThatSomebodyUsesIsBuiltAnewLater) {
  std::string name = "old";
  int built = 0, pressed = 0;
  // Declared before it has a value because the two need each other: the field made by fill calls
  // refill, and refill hands fill over for the next building.
  std::function<void()> refill;
  const auto fill = [&] {
    ++built;
    CreatorUI::Field(card, "Name", name, Action<const std::string&>([&](const std::string& typed) {
                       name = typed;
                       refill();
                     }));
    CreatorUI::Field(card, "Note", "", {}).node().name = "Note";
    CreatorUI::Button(card, "Next", ButtonVariant::Primary, "", Action<>([&] { ++pressed; }));
    CreatorUI::List list = CreatorUI::Scroll(card, "Rows");
    Quelt::UI::QueltUIFactory::Size(list.view, 300, 200);
    // Nine rows of 50 make 450 in a view that is 200 high, so there is something to scroll.
    for (int i = 0; i < 9; ++i) CreatorUI::Row(list.content, "Row", 0, 50);
  };
  refill = [&] { CreatorUI::Refill(card, Action<>(fill)); };
  refill();
  stage.Run(0.3);
  const auto scrolled = [&] { return stage.Shown("Rows").Get<ScrollView>()->content()->anchoredPosition().y; };
  stage.Scroll("Rows", -3);
  stage.Run(1);
  const float place = scrolled();
  ASSERT_GT(place, 0);

  stage.TypeInto("Field/Box", "er");
  // The field holds words that it hasn't reported yet. Building now would throw them away, so the
  // page has to wait.
  refill();  // somebody else has changed something
  stage.MoveMouse(stage.Reach(stage.Shown("Next")));
  stage.Run(0.3);
  EXPECT_EQ(built, 1);
  stage.HoldMouse(true);
  stage.Run(0.3);
  // Pressing the mouse elsewhere ends the typing, and the field reports "older". That asks for
  // another refill, yet the button under the mouse must survive until it is released, or the press
  // would be lost.
  EXPECT_EQ(name, "older");
  EXPECT_EQ(built, 1);
  stage.HoldMouse(false);
  EXPECT_EQ(pressed, 1);
  // Two refills were asked for in the meantime, and the page is built just once for both.
  EXPECT_EQ(built, 2);
  stage.Frame();
  EXPECT_EQ(stage.Shown("Field").Below<TextField>()->text(), "older");
  EXPECT_EQ(scrolled(), place);

  // With the Tab key, one goes on typing in the next field.
  stage.TypeInto("Field/Box", "s");
  // The field reports "olders" on leaving and asks for a new page, but the keyboard is in the next
  // field already, so the page goes on waiting.
  stage.Press(Key::Tab);
  stage.Type("late");
  EXPECT_EQ(name, "olders");
  EXPECT_EQ(built, 2);
  EXPECT_EQ(stage.Shown("Note").Below<TextField>()->text(), "late");
}

// The words of a list don't follow the language by themselves: its page is built anew, unless it shows something else.
TEST_F(PanelsTest, ListsOnAPageSpeakTheNewLanguage) {
  const auto offered = [&] {
    stage.Run(0.1);
    const DropDown* list = card.node().Below<DropDown>();
    return list ? list->options()[0].text : "none";
  };
  // The word is looked up while the page is built and stays as it was then. Hence Refill has to
  // run this again for a new language.
  const auto fill = [&] { CreatorUI::Dropdown(card, {Quelt::UI::QueltLoc::Get("common.yes")}, 0, {}); };
  CreatorUI::Refill(card, Action<>(fill));
  EXPECT_EQ(offered(), "Yes");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  EXPECT_EQ(offered(), "Oui");
  // From here on the card shows something that Refill didn't build. The change of language must
  // not bring the earlier page back over it.
  CreatorUI::Clear(card);
  CreatorUI::Words(card, "Another page");
  Quelt::UI::QueltLoc::SetLanguage("en");
  EXPECT_EQ(offered(), "none");
}

TEST_F(PanelsTest, BadgesShowTheLettersOfAName) {
  // The first pair is written out because it gives the list its type. The cases agree on one rule:
  // the initials of the last two words as capitals, where an apostrophe parts words and numbers
  // give nothing, so "ab 12" leaves "A". Without letters it is a question mark.
  for (auto [name, letters] : {std::pair("red fox", "RF"),
                               {"big red fox", "RF"},
                               {"ab 12", "A"},
                               {"Zed", "Z"},
                               {"Élodie d'Arc", "DA"},
                               {"", "?"},
                               {"  ", "?"}}) {
    Box& badge = CreatorUI::Initials(card, name, 40);
    EXPECT_EQ(badge.node().Child("Letters")->Get<Label>()->text(), letters) << name;
  }
  // Blanks around the search and the case of letters don't count. A search of nothing but blanks
  // finds even an empty name.
  EXPECT_TRUE(CreatorUI::Finds("Red fox", " RED "));
  EXPECT_TRUE(CreatorUI::Finds("Sphère", "sphere")) << "people search without accents";
  EXPECT_TRUE(CreatorUI::Finds("", "  "));
  EXPECT_FALSE(CreatorUI::Finds("", "a"));
}

TEST_F(PanelsTest, ADialogHoldsThePlayerUntilItIsGoneOnWhateverWay) {
  Own<CreatorUI::Modal> modal = CreatorUI::MakeModal("Dialog", "Title", 500, 400);
  modal->Closing.Listen(&ear, &Ears::Close);
  EXPECT_FALSE(QueltMoveLock::Held());
  modal->Show(true);
  stage.Run(0.5);
  EXPECT_TRUE(QueltMoveLock::Held() && QueltPointerMode::IsHeld());
  // Switching the canvas off from outside goes round Show, and the player must be free all the
  // same. Switching it on again takes hold anew.
  modal->canvas->node().SetActive(false);
  EXPECT_FALSE(QueltMoveLock::Held());
  modal->canvas->node().SetActive(true);
  EXPECT_TRUE(QueltMoveLock::Held());
  // It only asks.
  stage.Click("Dialog/Card/Head/Close");
  stage.ClickAt({20, 20});
  stage.Press(Key::Escape);
  EXPECT_THAT(ear.heard, ElementsAre("close", "close", "close"));
  EXPECT_TRUE(modal->IsShown());
  // A slip doesn't throw away what somebody has typed.
  CreatorUI::Field(*modal->body, "Name", "Lena", {});
  stage.Run(0.3);
  stage.ClickAt({20, 20});
  EXPECT_EQ(ear.heard.size(), 4u) << "nobody has typed yet";
  stage.TypeInto("Dialog/Card/Body/Viewport/Content/Field", "Ada");
  stage.ClickAt({20, 20});
  TextField& words = CreatorUI::Area(*modal->body, "Words", "", {});
  stage.Run(0.3);
  stage.Click(words.node());
  stage.Type("Dear all,");
  // Escape ends the typing first and doesn't reach the dialog, so the number stays at 4. The
  // button in the head is meant and asks even now.
  stage.Press(Key::Escape);
  EXPECT_FALSE(words.typing());
  EXPECT_EQ(ear.heard.size(), 4u);
  stage.Click("Dialog/Card/Head/Close");
  EXPECT_EQ(ear.heard.size(), 5u);
  // Letting go of the owner while the dialog is shown must free the player and the pointer and
  // take the nodes away.
  modal = nullptr;
  EXPECT_FALSE(QueltMoveLock::Held() || QueltPointerMode::IsHeld());
  EXPECT_FALSE(stage.Has("Dialog"));
}

TEST_F(PanelsTest, AControlExplainsItselfWhereThereAreWordsForIt) {
  using Quelt::UI::QueltTooltipTarget;
  for (const auto& [key, tip] : {std::pair{"approval.send", "approval.send.tip"}, {"common.close", ""}}) {
    const auto* button =
        CreatorUI::Button(card, key, Quelt::UI::ButtonVariant::Primary, "", {}).node().Get<QueltTooltipTarget>();
    // A control without a target for tips and one with an empty key count as the same. Where there
    // is a tip, its key is that of the label with ".tip" behind it.
    EXPECT_EQ(button ? button->TipKey() : "", tip);
  }
  EXPECT_EQ(CreatorUI::LabelledRow(card, "quiz.mainLanguage").node().Get<QueltTooltipTarget>()->TipKey(),
            "quiz.mainLanguage.tip");
}

TEST_F(PanelsTest, ADialogFollowsTheHeightOfWhatItHolds) {
  Own<CreatorUI::Modal> modal = CreatorUI::MakeModal("Dialog", "Title", 500, 400);
  modal->Show(true);
  Node& filler = CreatorUI::Column(*modal->body, "Filler", 0);
  // The limits of Hug work at both ends: 900 is cut to 600, and 10 is raised to 200.
  for (auto [needs, height] : {std::pair(900.0f, 600.0f), {10.0f, 200.0f}}) {
    Quelt::UI::QueltUIFactory::Size(filler, -1, needs);
    modal->Hug(200, 600);
    stage.Run(1);
    EXPECT_NEAR(modal->card->height(), height, 0.5f);
    EXPECT_EQ(modal->card->node().Get<Group>()->alpha(), 1) << "it was still coming in";
  }
}

TEST_F(PanelsTest, AWindowIsNoHigherThanWhatItHolds) {
  const Own<CreatorUI::Modal> modal = CreatorUI::MakeModal("Dialog", "Title", 500, 700);
  Node& filler = CreatorUI::Column(*modal->body, "Filler", 0);
  const auto height = [&](float needs) {
    Quelt::UI::QueltUIFactory::Size(filler, -1, needs);
    stage.Run(1);
    return modal->card->height();
  };
  modal->Show(true);
  // The card is higher than the 300 of its filler, since its head and margins come on top, but
  // stays well below the 700 it may have.
  const float low = height(300);
  EXPECT_TRUE(low > 300 && low < 480) << low;
  EXPECT_NEAR(height(2000), 700, 1);
  // While it is open, the window grows but doesn't shrink. Hiding and showing it again lets it
  // start from the low height.
  EXPECT_NEAR(height(300), 700, 1) << "nothing moves away from the pointer";
  modal->Show(false);
  stage.Run(0.2);
  modal->Show(true);
  EXPECT_NEAR(height(300), low, 1);
}

TEST_F(PanelsTest, AWideWindowUsesTheWholeOfASmallScreen) {
  Screen::Set({1280, 720});
  Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::ForHeight(720));
  const Own<CreatorUI::Modal> modal = CreatorUI::MakeModal("Library", "Title", 1560, 900);
  Quelt::UI::QueltUIFactory::Size(CreatorUI::Column(*modal->body, "Filler", 0), -1, 2000);
  modal->Show(true);
  stage.Run(1);
  const auto corners = modal->card->Corners();
  // On 1280 by 720 the window, made for 1560 by 900, leaves 16 free on each side: 1280 - 32 = 1248
  // and 720 - 32 = 688.
  EXPECT_NEAR(corners[2].x - corners[0].x, 1248, 2);
  EXPECT_NEAR(corners[2].y - corners[0].y, 688, 2);
  EXPECT_GT(modal->card->node().localScale().x, 0.88f) << "its words can still be read";
}

TEST_F(PanelsTest, AFieldWithoutATranslationShowsWhatPeopleReadUntilThen) {
  LocText name;
  name.Set("en", "Customer");
  const auto hint = [&](const char* language) {
    TextField& field = CreatorUI::Field(card, "characters.role.placeholder", name.In(language), {});
    return dynamic_cast<Label&>(*TranslationHint::Add(field, name, language).placeholder()).text();
  };
  // There is no French name, so the hint shows the English one. In English the name is written
  // already, and the field keeps its usual hint.
  EXPECT_EQ(hint("fr"), "Customer");
  EXPECT_EQ(hint("en"), QueltLoc::Get("characters.role.placeholder"));
}

TEST_F(PanelsTest, OneOfManyIsPickedFromAListBelowItsField) {
  CreatorPick::Options options{{"1", "Red fox", true}, {"2", "Blue whale"}, {"3", "Green frog", true},
                               {"4", "Grey seal"},     {"5", "White owl"},  {"6", "Black ant"},
                               {"7", "Brown bear"}};
  CreatorPick::Field(card, options, "2", {&ear, &Ears::Words});
  stage.Run(0.5);
  stage.Click("PickField");
  stage.Run(0.5);
  auto rows = [&] {
    // Draws the list as a string, with "o" for an option and "-" for another visible child. Thus
    // "-oo-ooooo" has the two options marked true in front, then the other five, each group after
    // a row of its own.
    std::string rows;
    for (Node* child : stage.Find("CreatorPick").Find("Content")->children())
      if (child->active()) rows += child->name == "Option" ? 'o' : '-';
    return rows;
  };
  EXPECT_EQ(rows(), "-oo-ooooo");
  stage.Type("fr");  // the search has the keyboard
  stage.Run(0.2);
  // Only "Green frog" contains these letters, and the second group disappears together with its
  // leading row.
  EXPECT_EQ(rows(), "-o");
  stage.Click("CreatorPick/Panel/Options/Viewport/Content/Option");
  EXPECT_THAT(ear.heard, ElementsAre("3"));
  EXPECT_FALSE(CreatorPick::IsOpen());
  EXPECT_EQ(stage.Find("PickField").Get<QueltButton>()->label->text(), "Green frog");
  stage.Click("PickField");
  stage.Run(0.3);
  stage.ClickAt({20, 20});
  EXPECT_FALSE(CreatorPick::IsOpen());
  EXPECT_EQ(ear.heard.size(), 1u);
}

TEST_F(PanelsTest, ToolsStandInColumnsAsFarAsTheyNeed) {
  struct Case {
    int items;
    const char* groups;  // of each, a letter
    float width;
  };
  Box& button = CreatorUI::Row(card, "Opener", 0, 40);
  // Seven tools of one group still fit into 400, and the eighth widens the card to 784. Three
  // tools in two groups need 2 * 240 + 14 + 36 = 530.
  for (const Case& it : {Case{7, "-------", 400}, {8, "--------", 784}, {3, "aab", 2 * 240 + 14 + 36}}) {
    auto& launcher = CreatorLauncher::Make("Launcher", "Tools");
    launcher.Show(button, CreatorLauncher::Side::Below, [&] {
      RoomTools::List tools;
      for (int i = 0; i < it.items; ++i) {
        const auto group = it.groups[i] == 'a'   ? RoomTool::Group::Activities
                           : it.groups[i] == 'b' ? RoomTool::Group::People
                                                 : RoomTool::Group::Leading;
        tools.push_back(std::make_shared<const RoomTool>(
            RoomTool{.id = std::to_string(i), .group = group, .icon = "flag", .label = "Name", .tip = "Line"}));
      }
      return tools;
    });
    stage.Run(0.5);
    EXPECT_EQ(launcher.node().Child("Card")->Get<Box>()->width(), it.width) << it.groups;
    EXPECT_TRUE(launcher.node().Find("Tool_0")->shown());
    // Takes the launcher away at once, since the next round makes another of the same name.
    DestroyNow(launcher.node());
  }
}
