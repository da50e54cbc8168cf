/*
 * Checks how question types whose answers have several parts grade, describe, chart and play:
 * orders, sorted cards, tables and cards to find. A test first picks a type and its JSON data with
 * Use, then either hands answers straight to the type or builds the player's view with Show and
 * works it by clicks, drags and typing. The view keeps its progress in the JSON state of one play
 * context, which outlives a rebuilt view, so tests read that state and call Show again midway.
 * Sent answers gather in one list, and an unfinished answer has to leave it empty.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/questions/QuestionEditor.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/order/PutInOrder.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

// Questions whose answers have several parts: orders, groups, tables and cards to find.
struct PartsOfAnswers : testing::Test {
  Stage stage{StartQuelt};
  Node& screen = stage.Add("Screen");
  Own<QuizPlayContext> play = Make<QuizPlayContext>();
  std::vector<Json> answers;
  QuizItem item;
  const IQuestionType* type = nullptr;
  Ref<Node> column;

  PartsOfAnswers() {
    screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    screen.Add<PointerTester>();
  }
  // Must come before the other helpers, which all follow the type pointer. The first assertion
  // returns before a null pointer is used in the second.
  void Use(const char* id, const char* data) {
    item.id = "q1";
    item.type = id;
    item.data = Json::parse(data);
    type = QuestionTypes::Get(id);
    ASSERT_TRUE(type);
    ASSERT_TRUE(type->HasParts());
  }
  struct Case {
    const char* answer;
    int hits, all;
  };
  // Checks the three figures of a grade against each other: 2 hits of 4 mean not right, a fraction
  // of 0.5 and 2 mistakes. The number of parts must not be zero, as it is the divisor.
  void ExpectGrades(std::initializer_list<Case> cases) const {
    for (const Case& one : cases) {
      const QuizGrade grade = type->Grade(item, Json::parse(one.answer));
      EXPECT_EQ(grade.right, one.hits == one.all) << one.answer;
      EXPECT_FLOAT_EQ(grade.fraction, static_cast<float>(one.hits) / static_cast<float>(one.all)) << one.answer;
      EXPECT_EQ(grade.mistakes, one.all - one.hits) << one.answer;
    }
  }
  // Turns the bars into one string, each as label, plus or minus for right or wrong, the value cut
  // to a whole number, and a space. The text given must be a JSON array with one entry per player.
  std::string Chart(const char* given) const {
    std::string text;
    for (const QuizBar& bar : type->Summary(item, Json::parse(given).get<std::vector<Json>>(), "en"))
      text += bar.label + (bar.right ? "+" : "-") + std::to_string(static_cast<int>(bar.value)) + " ";
    return text;
  }
  // Replaces the column but not the play state, so a second call shows what a player finds when
  // the view is built anew. The item is copied into the context here; a later change to it is seen
  // only after another call.
  void Show() {
    if (column) DestroyNow(*column);
    Box& box = CreatorUI::Column(screen, "Column", 8);
    box.SetSize({900, 1000});
    column = box.node();
    play->item = QuizItem(item);
    play->language = "en";
    play->Answer = [this](const Json& answer) { answers.push_back(answer); };
    type->BuildPlayer(*column, *play);
    stage.Run(0.5);
  }
  // Does what follows a wrong try: the type writes the parts that were right into the play state.
  // The cast to a reference throws if the type cannot keep parts.
  void Keep(const char* tried) {
    dynamic_cast<const IKeepsRight&>(*type).KeepRight(item, Json::parse(tried), *play->state);
  }
};

// ---- orders

constexpr const char* Letters = R"({"items": [{"id": "a", "text": "A"}, {"id": "b", "text": "B"},
                                              {"id": "c", "text": "C"}, {"id": "d", "text": "D"}]})";

TEST_F(PartsOfAnswers, AnOrderCountsByPlace) {
  Use("order", Letters);
  // Each place is compared by itself: a, b, d, c has two items in place and earns 2 of 4. In the
  // row of five a's only the first place fits, and the surplus entry changes nothing. An answer
  // that is no list scores zero without failing.
  ExpectGrades({{R"(["a", "b", "c", "d"])", 4, 4},
                {R"(["b", "c", "d", "a"])", 0, 4},
                {R"(["a", "b", "d", "c"])", 2, 4},
                {R"(["a", "a", "a", "a", "a"])", 1, 4},
                {R"({"a": 1})", 0, 4},
                {"null", 0, 4}});
  // Equal orders share one bar, and the right one leads although it was given second. The null and
  // the plain string get no bar.
  EXPECT_EQ(Chart(R"([["b", "a"], ["a", "b", "c", "d"], ["a", "b", "c", "d"], null, "x"])"),
            "A > B > C > D+2 B > A-1 ");
  // The row's texts are trimmed and the empty one skipped, which leaves a for First and b for
  // Last. Describing then drops the unknown id zz.
  type->FromRow(item, {" First", "", "Last "}, "en");
  EXPECT_EQ(type->Describe(item, {"b", "zz", "a"}, "en"), "Last > First");
}

TEST_F(PartsOfAnswers, ItemsWithTheSameTextCanStandForEachOther) {
  Use("order",
      R"({"items": [{"id": "a", "text": "Rinse"}, {"id": "b", "text": "Soap"}, {"id": "c", "text": "Rinse"}]})");
  // The texts decide, but an item counts only once. In b, c, a just the last place reads right; in
  // c, c, c the first c uses up the item, so the one in third place earns nothing.
  ExpectGrades({{R"(["c", "b", "a"])", 3, 3}, {R"(["b", "c", "a"])", 1, 3}, {R"(["c", "c", "c"])", 1, 3}});
  EXPECT_EQ(Chart(R"([["c", "b", "a"], ["a", "b", "c"]])"), "Rinse > Soap > Rinse+2 ");
  // Only the first place reads right. What is pinned there is a, the item that belongs to the
  // place, not the c that was tried.
  Keep(R"(["c", "a", "b"])");
  EXPECT_EQ((*play->state)["pinned"], Json::array({"a"}));
}

// A pinned item keeps its index while the others close up around it. With c pinned at 2, moving d
// to 0 gives d, a, c, b. Aiming at the pinned place itself stops on the side the item comes from:
// a ends at 1 and d stays at 3. A target past the end, such as 9, means the last place.
TEST_F(PartsOfAnswers, PinnedItemsStayWhereTheyAre) {
  const struct {
    const char* moved;
    size_t to;
    std::vector<std::string> pinned, after;
  } cases[] = {{"d", 0, {"c"}, {"d", "a", "c", "b"}}, {"d", 2, {"c"}, {"a", "b", "c", "d"}},
               {"a", 2, {"c"}, {"b", "a", "c", "d"}}, {"a", 3, {}, {"b", "c", "d", "a"}},
               {"c", 0, {"c"}, {"a", "b", "c", "d"}}, {"d", 9, {}, {"a", "b", "c", "d"}}};
  for (const auto& one : cases)
    EXPECT_EQ(PutInOrder::Moved({"a", "b", "c", "d"}, one.pinned, one.moved, one.to), one.after)
        << one.moved << " to " << one.to;
}

TEST_F(PartsOfAnswers, TwoPressesSwapItemsAndADragMovesOne) {
  Use("order", Letters);
  Show();
  const Json first = (*play->state)["arranged"];
  EXPECT_NE(first, Json({"a", "b", "c", "d"}));  // never right already
  // The starting order is not fixed, so what is expected is worked out from it. From b, c, d, a
  // the two presses would give d, c, b, a, and the drag down would then carry d to the end: c, b,
  // a, d.
  stage.Click("Answer_0");
  stage.Click("Answer_2");
  Json swapped = first;
  std::swap(swapped[0], swapped[2]);
  Show();  // a rebuilt view keeps it
  stage.Drag("Answer_0/Grip", Vector2{0, -260});
  stage.Run(0.5);
  stage.Click("Confirm");
  EXPECT_EQ(answers, std::vector<Json>({{swapped[1], swapped[2], swapped[3], swapped[0]}}));

  // Here a and d are already right and stay, which leaves c and b to be swapped by two presses.
  // The first row has to look right before anything is pressed.
  Keep(R"(["a", "c", "b", "d"])");
  Show();
  EXPECT_EQ(QuizLook::Of(*stage.Find("Answer_0").Get<QueltButton>()), QuizLook::Right);
  stage.Click("Answer_1");
  stage.Click("Answer_2");
  stage.Click("Confirm");
  EXPECT_TRUE(type->Grade(item, answers.back()).right);
}

// ---- groups

constexpr const char* Groups = R"({"similar": ["g2|g3"],
    "groups": [{"id": "g1", "text": "Air"}, {"id": "g2", "text": "Land"}, {"id": "g3", "text": "Soil"}],
    "cards": [{"id": "a", "text": "Cloud", "group": "g1"}, {"id": "b", "text": "Lake", "group": "g2"},
              {"id": "c", "text": "Well", "group": "g3"}, {"id": "d", "text": "Lost"}]})";

TEST_F(PartsOfAnswers, CardsCountInTheirGroupAndInSimilarOnes) {
  Use("sort", Groups);
  // Lake and Well may change places because g2 and g3 are similar, but Lost has no group and can
  // never score, so 3 of 4 is the most. An empty group does not match the missing one, and a group
  // wrapped in a list is not read as its id.
  ExpectGrades({{R"({"a": "g1", "b": "g3", "c": "g2"})", 3, 4},
                {R"({"a": "g2", "b": "g1", "c": "zz", "d": ""})", 0, 4},
                {R"(["g1"])", 0, 4},
                {R"({"a": ["g1"], "b": "g2"})", 1, 4}});
  EXPECT_EQ(type->Validate(item), std::vector<std::string_view>{"quiz.check.cardGroup"});
  // A dash stands for a card that was not placed as well as for one in an unknown group.
  EXPECT_EQ(type->Describe(item, {{"a", "g2"}, {"b", "zz"}}, "en"), "Cloud > Land; Lake > -; Well > -; Lost > -");
  // There is one bar per card, and its value counts right placements only: Lake was put into Air
  // once and still shows 0.
  EXPECT_EQ(Chart(R"([{"a": "g1"}, {"a": "g1", "b": "g1"}, null])"), "Cloud+2 Lake+0 Well+0 Lost+0 ");
}

TEST_F(PartsOfAnswers, CardsArePlacedTakenBackAndCarried) {
  Use("sort", Groups);
  Show();
  // This copy is taken before any card is laid, so id(0) to id(3) go on naming the cards in the
  // order in which the deck deals them.
  const Json pile = (*play->state)["pile"];
  const auto id = [&](size_t i) { return pile[i].get<std::string>(); };
  stage.Click("Answer_0");
  stage.Click("Answer_1");
  // The card returns in front of the two not dealt yet. The drag therefore carries id(0) to the
  // third group, and the two clicks after it lay id(2) and id(3) in the first.
  stage.Click("Card_" + id(0));  // back on top of the deck
  stage.Click("Confirm");        // cards are left
  EXPECT_TRUE(answers.empty());
  stage.Drag("Deck", "Answer_2");
  Show();
  for (int i = 0; i < 2; ++i) stage.Click("Answer_0");
  stage.Click("Confirm");
  EXPECT_EQ(answers, std::vector<Json>({{{id(0), "g3"}, {id(1), "g2"}, {id(2), "g1"}, {id(3), "g1"}}}));
  // Lake does not belong in Air, so only Cloud remains sorted; the placements from the round
  // before are gone too.
  Keep(R"({"a": "g1", "b": "g1"})");
  EXPECT_EQ((*play->state)["sorted"], Json({{"a", "g1"}}));
}

TEST_F(PartsOfAnswers, ACardWithoutWordsKeepsItsPictureInItsGroup) {
  Use("sort", Groups);
  QuizWords cards{QuestionTypes::Word("a", "en", "", false, "g1"), QuestionTypes::Word("b", "en", "Lake", false, "g2")};
  cards[0].picture = "cloud.png";
  QuestionTypes::SetWords(item.data, "cards", cards);
  Show();
  // Both cards go to the first group, whichever comes first. Lake is wrong there, which does not
  // matter, as nothing is graded yet.
  for (int i = 0; i < 2; ++i) stage.Click("Answer_0");
  EXPECT_TRUE(stage.Find("Card_a").Find("Picture"));
  EXPECT_FALSE(stage.Find("Card_b").Find("Picture"));
}

TEST_F(PartsOfAnswers, TheLastPlacedCardComesBackWhole) {
  Use("sort", Groups);
  const std::string id = "a-card-with-a-rather-long-name";
  QuestionTypes::SetWords(item.data, "cards", {QuestionTypes::Word(id, "en", "Cloud", false, "g1")});
  Show();
  // The only card is laid in the second group, taken back by the undo and laid in the first. The
  // answer must hold its full id and just the last group.
  for (const char* press : {"Answer_1", "quiz.play.undo", "Answer_0", "Confirm"}) stage.Click(press);
  ASSERT_EQ(answers.size(), 1u);
  EXPECT_EQ(answers[0], Json::object({{id, "g1"}}));
}

TEST_F(PartsOfAnswers, WhoseTimeRunsOutSeesWhereTheCardsBelong) {
  Use("sort", Groups);
  play->reveal = true;
  play->given = nullptr;
  // A card that is not on the stage counts as resting, so the pass with showRight off does not
  // look for a missing node.
  const auto look = [&](const char* card) {
    return stage.Has(card) ? QuizLook::Of(*stage.Find(card).Get<QueltButton>()) : QuizLook::Rest;
  };
  for (const bool showRight : {true, false}) {
    play->showRight = showRight;
    Show();
    // Card d is left out because it belongs to no group and has no place to be shown in.
    for (const char* card : {"Card_a", "Card_b", "Card_c"}) {
      EXPECT_EQ(stage.Has(card), showRight) << card;
      EXPECT_EQ(look(card), showRight ? QuizLook::Missed : QuizLook::Rest) << card;
    }
  }
}

TEST_F(PartsOfAnswers, TheDeckStaysInViewWhenItsListScrolls) {
  Use("sort", Groups);
  QuizWords cards;
  for (int i = 0; i < 30; ++i)
    cards.push_back(QuestionTypes::Word("c" + std::to_string(i), "en", "Card " + std::to_string(i), false, "g1"));
  QuestionTypes::SetWords(item.data, "cards", cards);
  // With 29 cards laid, one remains in the deck while the groups make the list long. The state is
  // filled directly, which spares the clicks.
  for (int i = 0; i < 29; ++i) (*play->state)["sorted"]["c" + std::to_string(i)] = "g2";
  const CreatorUI::List list = CreatorUI::Scroll(screen, "List");
  Box& view = *list.view.node().Get<Box>();
  view.SetAnchors({0.5f, 0.5f}).SetSize({900, 500});
  play->item = QuizItem(item);
  type->BuildPlayer(list.content, *play);
  stage.Run(0.4);
  list.view.SetPosition({0, 0.3f});
  stage.Run(0.1);
  // Without real overflow the deck would be in view anyway and the next check would prove nothing.
  ASSERT_GT(list.view.Overflow().y, 500);
  // The same corner of deck and view is compared, so the deck has to sit at the edge of the view,
  // to within 2 units.
  EXPECT_NEAR(stage.Find("Deck").Get<Box>()->Corners()[1].y, view.Corners()[1].y, 2);
}

// What a card's row shows is what is stored.
TEST_F(PartsOfAnswers, ANewCardLiesInTheGroupThatItShows) {
  Use("sort", Groups);
  auto quiz = std::make_shared<QuizDef>();
  quiz->items.push_back(QuizItem(item));
  Box& box = CreatorUI::Column(screen, "Editor", 8);
  box.SetSize({900, 1000});
  // Building the editor is enough: the card Lost, fourth in the list, gets the first group written
  // into its data, and the complaint about it goes. The quiz holds its own copy of the item, so
  // that copy is checked.
  QuestionEditor::Make(box, quiz, "q1", "en", {});
  stage.Run(0.1);
  EXPECT_EQ(QuestionTypes::Words(quiz->items[0].data, "cards")[3].group, "g1");
  EXPECT_TRUE(type->Validate(quiz->items[0]).empty());
}

// ---- tables

constexpr const char* Table = R"({"rows": ["r1", "r2", "r3"], "firstFixed": true,
    "columns": [{"id": "c1", "text": "Form"}, {"id": "c2", "text": "Wet"}, {"id": "c3", "text": "State"}],
    "cells": [{"id": "r1:c1", "text": "Ice"}, {"id": "r1:c2", "text": "No"}, {"id": "r1:c3", "text": "Solid"},
              {"id": "r2:c1", "text": "Rain"}, {"id": "r2:c2", "text": "Yes"}, {"id": "r2:c3", "text": "Liquid"},
              {"id": "r3:c1", "text": "Steam"}, {"id": "r3:c2", "text": {"fr": "Non", "en": "no"}},
              {"id": "r3:c3", "text": "Gas"}]})";

TEST_F(PartsOfAnswers, ARowOfATableCountsAsAWhole) {
  Use("table", Table);
  // The first column is given, so a row counts once its other two cells fit. Cells match by text
  // without regard to case, which lets No and no trade places in the first answer. A row with one
  // cell filled, like r2 in the second, earns nothing.
  ExpectGrades({{R"({"r1:c2": "r3:c2", "r1:c3": "r1:c3", "r2:c2": "r2:c2", "r2:c3": "r2:c3", "r3:c2": "r1:c2",
               "r3:c3": "r3:c3"})",
                 3, 3},
                {R"({"r1:c2": "r1:c2", "r1:c3": "r1:c3", "r2:c2": "r2:c2"})", 1, 3},
                {R"({"r1:c2": "r2:c2", "r1:c3": "r1:c3"})", 0, 3},
                {R"([1, 2])", 0, 3}});
  // Each row starts with its fixed text. Cells left empty are skipped, rows without a placed cell
  // are dropped, and an unknown id shows as a question mark.
  EXPECT_EQ(type->Describe(item, {{"r1:c2", "r2:c2"}, {"r2:c3", "zz"}}, "en"), "Ice: Yes; Rain: ?");
  EXPECT_EQ(Chart(R"([{"r1:c2": "r1:c2", "r1:c3": "r1:c3"}, "x"])"), "Ice+1 Rain+0 Steam+0 ");
  // Indexes 2 and 8 are r1:c3 and r3:c3.
  for (const size_t cell : {2, 8}) item.data["cells"][cell]["text"] = "";  // nobody can tell these apart
  ExpectGrades({{R"({"r1:c2": "r1:c2", "r1:c3": "r3:c3"})", 1, 3}});
}

TEST_F(PartsOfAnswers, ATextIsOfferedOnceAndMovesFromCellToCell) {
  Use("table", Table);
  Show();
  stage.Click("Slot_r1:c2");
  stage.Run(0.3);
  Node& list = stage.Find("CreatorPick");
  int offered = 0;
  for (Node* row : list.Below<ScrollView>()->content()->node().children()) offered += row->name == "Option";
  EXPECT_EQ(offered, 2);  // yes and no
  stage.Press(Key::Escape);
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("CreatorPick"));
  for (const char* slot : {"Slot_r1:c3", "Slot_r2:c3"}) {
    stage.Click(slot);
    stage.Run(0.3);
    for (Node* row : stage.Find("CreatorPick").Below<ScrollView>()->content()->node().children()) {
      if (row->name != "Option" || row->Below<::Label>()->text() != "Gas") continue;
      // The loop ends right after the click, which may change the very rows it walks through.
      stage.Click(*row);
      break;
    }
    stage.Run(0.1);
  }
  // Gas was put into row 1 first; choosing it for row 2 takes it out of there instead of using it
  // twice.
  EXPECT_EQ((*play->state)["placed"], Json({{"r2:c3", "r3:c3"}}));
  stage.Click("Confirm");
  EXPECT_TRUE(answers.empty());
}

// ---- cards to find

constexpr const char* Hidden = R"({"cards": [
    {"id": "a", "title": {"en": "Eiffel Tower", "fr": "Tour Eiffel"}, "content": {"en": "It is high."}},
    {"id": "b", "title": {"en": "Castles"}, "accept": {"fr": "Château; fort"}}]})";

TEST_F(PartsOfAnswers, CardsAreFoundByAnyOfTheirNames) {
  Use("reveal", Hidden);
  // Each known card counts once, so the second a and the unknown zz add nothing, and the number of
  // tries does not lower the grade.
  ExpectGrades({{R"({"found": ["b", "a"], "tries": 3})", 2, 2},
                {R"({"found": ["a", "a", "zz"]})", 1, 2},
                {R"({"found": "a"})", 0, 2},
                {R"(["a"])", 0, 2}});
  EXPECT_EQ(Chart(R"([{"found": ["a", "a"]}, {"found": ["a", "b"]}, 3])"), "Eiffel Tower+2 Castles+1 ");

  Show();
  // The number beside a guess is how many cards are found after it. Case, extra words and plural
  // endings are forgiven, and so is the missing accent in chateaux. One word of a longer name or a
  // word cut short is not enough, and a second name of a found card adds nothing.
  const std::pair<const char*, size_t> guesses[] = {
      {"eiffel", 0}, {"It is the EIFFEL towers!", 1}, {"tour eiffel", 1}, {"castl", 1}, {"les chateaux", 2}};
  for (const auto& [guess, found] : guesses) {
    stage.Type(guess);
    // This compares pointers, which works because the guess refers to an element of the same
    // array. One guess goes through the button, the rest through Enter.
    if (guess == guesses[1].first)
      stage.Click("quiz.reveal.try");
    else
      stage.Press(Key::Enter);
    stage.Frame();
    EXPECT_EQ(PartOf(*play->state, "found").size(), found) << guess;
  }
  EXPECT_TRUE(answers.empty());  // the last card still turns
  Show();                        // the view is built anew meanwhile
  ASSERT_EQ(answers.size(), 1u);
  // All five guesses count as tries, including those that found nothing new.
  EXPECT_EQ(answers[0], Json({{"found", {"a", "b"}}, {"tries", 5}}));
}

TEST_F(PartsOfAnswers, InAPageEitherTheAnswersScrollOrThePageDoes) {
  const CreatorUI::List page = CreatorUI::Scroll(screen, "Page");
  page.view.node().Get<Box>()->SetSize({900, 400});
  Box& words = Factory::Rect(page.content, "Words").node().Need<Box>();
  const CreatorUI::List answers = CreatorUI::Scroll(page.content, "Answers");
  QuizAnswersFit::On(answers.view);
  Factory::Size(Factory::Rect(answers.content, "Rows"), -1, 700);
  // The page is 400 high and the rows 700. Words of 50 leave the answers room to scroll by
  // themselves; words of 500 overfill the page, so the page scrolls and the answers stand at full
  // height. The third step checks the way back.
  for (const float height : {50.0f, 500.0f, 50.0f}) {
    Factory::Size(words, -1, height);
    stage.Run(0.5);
    EXPECT_EQ(answers.view.Overflow().y > 1, height < 400) << height;
    EXPECT_EQ(page.view.Overflow().y > 1, height > 400) << height;
  }
}

}  // namespace
