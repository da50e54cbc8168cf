// Writing quizzes: what holds their parts together, the ways between them, and the studio.
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/studio/QuizFlow.h"
#include "app/activity/quizzes/studio/QuizParts.h"
#include "app/activity/quizzes/studio/QuizSettingsWindow.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/interface/panels/Picker.h"
#include "app/interface/panels/ZoomBoard.h"
#include "app/interface/screen/VisualArea.h"
#include "base/Rects.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;

namespace {

// Compared with the overlap of two areas to tell whether one lies wholly inside the other.
float Size(const Rect& area) { return area.width * area.height; }

// "q1/s1 p1/s2(q3,q9)": items with their sections; of pools, what they draw from.
QuizDef Quiz(std::initializer_list<const char*> sections, std::string_view items) {
  QuizDef quiz;
  for (const char* id : sections) quiz.sections.push_back({.id = id});
  for (const std::string& word : Text::Split(items, " ")) {
    QuizItem& item = quiz.items.emplace_back();
    const size_t slash = word.find('/'), open = word.find('(');
    item.id = word.substr(0, slash);
    // Without a bracket, open is npos and the length comes out huge, which substr cuts at the end
    // of the word. In "p1/s2(q3,q9)" slash is 2 and open is 5, so the two letters "s2" are taken.
    item.section = word.substr(slash + 1, open - slash - 1);
    if (open == std::string::npos) continue;
    item.type = QuizItem::Pool;
    // The length leaves out both brackets: "p1/s2(q3,q9)" has 12 characters, and 12 - 5 - 2 = 5
    // gives "q3,q9".
    item.pool = Text::Split(word.substr(open + 1, word.size() - open - 2), ",");
  }
  return quiz;
}

// As one reads it: "[s1] q1=1 p1 >q3=2".
std::string Outline(const QuizDef& quiz) {
  std::string all;
  // A row without an item is the heading of a section. A row with a pool is a question that pool
  // draws from, marked with ">". A number of 0 means the row isn't counted, as with pools
  // themselves, and is left out.
  for (const QuizParts::Row& row : QuizParts::Rows(quiz)) {
    if (!all.empty()) all += ' ';
    if (row.item.empty())
      all += "[" + row.section + "]";
    else
      all += (row.pool.empty() ? "" : ">") + row.item + (row.number ? "=" + std::to_string(row.number) : "");
  }
  return all;
}

TEST(QuizParts, StandWhereOneReadsThem) {
  // Two of these ids lead nowhere: q4 names a section that doesn't exist and is listed in the
  // first one, and q9 is drawn by the pool without being an item, so it gets no row. The numbers
  // run on across sections, past the pool.
  QuizDef quiz = Quiz({"s1", "s2"}, "q1/s1 p1/s2(q3,q9) q2/s1 q3/s2 q4/gone");
  EXPECT_EQ(Outline(quiz), "[s1] q1=1 q2=2 q4=3 [s2] p1 >q3=4");
  // The positions count within the section, not within all items: in s1, place 1 is q2, although
  // p1 stands between q1 and q2 in the vector. The two swap around it, so p1 keeps index 1.
  QuizParts::Reorder(quiz, "s1", 1, 0);
  EXPECT_EQ(Outline(quiz), "[s1] q2=1 q1=2 q4=3 [s2] p1 >q3=4");
  EXPECT_EQ(quiz.items[1].id, "p1") << "others keep their places";
  // A part that is already first in its section stays there; moving up doesn't carry it into the
  // section before.
  QuizParts::Move(quiz, "p1", -1);
  EXPECT_EQ(Outline(quiz), "[s1] q2=1 q1=2 q4=3 [s2] p1 >q3=4") << "it is the first there";
  quiz.links = {{.from = "q1", .to = "q3"}, {.from = "q2", .to = "end"}};
  // Deleting a question has to clear whatever names it too: the link from q1 goes, the one from q2
  // to the end stays, and the pool keeps q9 alone.
  QuizParts::Delete(quiz, "q3");
  EXPECT_EQ(Outline(quiz), "[s1] q2=1 q1=2 q4=3 [s2] p1");
  EXPECT_EQ(quiz.links.size(), 1u);
  EXPECT_EQ(quiz.Item("p1")->pool, std::vector<std::string>{"q9"});
  // Rows hang on sections, so a quiz without any has no rows, whatever its items say.
  EXPECT_EQ(Outline(Quiz({}, "q1/s1")), "");
}

TEST(QuizFlow, PutsCardsInRows) {
  QuizDef quiz = Quiz({"a", "b", "c"}, "q1/a q2/a q3/a q4/a q5/a q6/a q7/a q8/c");
  const auto at = [&](const char* id) {
    // at() throws for a card that got no place, so a missing card fails the test instead of
    // reading as 0,0.
    const Vector2 place = QuizFlow::Places(quiz).at(id);
    return std::to_string(static_cast<int>(place.x)) + "," + std::to_string(static_cast<int>(place.y));
  };
  // Five cards fit in a row, 300 apart: q5 stands at 150 + 4 * 300 = 1350, and q6 starts the next
  // row, 210 lower. Section a fills two rows and the empty b takes none, so q8 is at 60 + 2 * 210
  // = 480. The start and the end sit 21 lower than the cards of their row, and the end follows the
  // last card: 150 + 300 = 450.
  const struct {
    const char *id, *place;
  } cases[]{{"q1", "150,60"},  {"q5", "1350,60"},    {"q6", "150,270"},
            {"q8", "150,480"}, {"__start", "24,81"}, {"end", "450,501"}};
  for (const auto& [id, place] : cases) EXPECT_EQ(at(id), place) << id;
  // A kept place needs both coordinates. With one number it is ignored, and the card goes where
  // the rows would put it.
  quiz.layout["q1"] = {400};
  quiz.layout["q2"] = {7, 8};
  EXPECT_EQ(at("q1"), "150,60") << "half a place is none";
  EXPECT_EQ(at("q2"), "7,8");
  // With no cards left, the end takes the first column of the first row: 60 + 21 = 81.
  quiz.items.clear();
  EXPECT_EQ(at("end"), "150,81");
}

// The studio pointer is null until Open, or the test itself, fetches it. It isn't cleared when the
// studio closes, so a test that closes it asks the section again.
struct QuizStudioTest : SignedIn {
  QuizStudio* studio = nullptr;
  void Open(QuizDef quiz) {
    QueltLibrary::Open("quizzes");
    // The quizzes have to be read before one is created and opened. The studio is fetched after
    // that, since the section has one only while a quiz is open; a loop may call Open again and
    // gets the new one.
    EXPECT_TRUE(Until([] { return QuizLibrary::MineRead(); }));
    QuizzesSection::Current().Open(*Wait(QuizLibrary::Create(std::move(quiz))).document);
    studio = QuizzesSection::Current().studio();
    stage->Run(0.6);
  }
  // Reads through the studio at each call, so a test sees the quiz as it is after an undo or a
  // change from elsewhere.
  const QuizDef& quiz() { return studio->quiz(); }
  // Gives the interface time to follow the click. Where the next step must come at once, tests
  // call the stage's own Click.
  void Click(const std::string& path) {
    stage->Click(path);
    stage->Run(0.3);
  }
};

TEST_F(QuizStudioTest, AQuizIsWrittenAndKeptByItself) {
  QueltLibrary::Open("quizzes");
  ASSERT_TRUE(Until([] { return QuizLibrary::MineRead(); }));
  stage->Run(0.6);
  Click("quiz.new");
  // Nothing is clicked first: the window for a new quiz has to put the cursor in the name field by
  // itself.
  stage->Type("Planets");
  Click("quiz.new.create");
  ASSERT_TRUE(Until([] { return QuizzesSection::Current().studio() != nullptr; }));
  studio = QuizzesSection::Current().studio();
  stage->Run(0.6);
  EXPECT_EQ(quiz().Name(), "Planets");
  ASSERT_EQ(quiz().items.size(), 1u);

  stage->Type("Which planet is the largest?");  // where one writes is known
  EXPECT_EQ(quiz().items[0].text.Get("en"), "Which planet is the largest?");
  Click("quiz.addQuestion");
  ASSERT_TRUE(Picker::IsOpen());
  // The picker is searched by typing, and Enter takes what was found.
  stage->Type("true");
  stage->Press(Key::Enter);
  stage->Run(0.3);
  ASSERT_EQ(quiz().items.size(), 2u);
  EXPECT_EQ(quiz().items[1].type, "truefalse");
  EXPECT_EQ(studio->selected(), quiz().items[1].id);

  // The steps come back in reverse: first the added question, then the whole typed sentence at
  // once, not letter by letter.
  studio->document().Undo();
  EXPECT_EQ(quiz().items.size(), 1u);
  studio->document().Undo();
  EXPECT_TRUE(quiz().items[0].text.In("en").empty()) << "what was typed in one place is one change";
  // Brings back the sentence but not the second question, so the kept quiz can be checked for its
  // text.
  studio->document().Redo();
  const std::string id = quiz().id;
  // Saving runs on its own, so the test waits for it. The text is checked along with the state,
  // because Done alone could belong to an earlier saving.
  ASSERT_TRUE(Until([&] {
    const auto kept = QuizLibrary::FindMine(id);
    return kept && kept->items[0].text.Get("en") == "Which planet is the largest?" &&
           QuizLibrary::Library().SavingOf(id) == QuizLibrary::Store::State::Done;
  }));
}

TEST_F(QuizStudioTest, ItsArrowLeadsToTheListAndItsCrossBackToWhereOneWas) {
  for (const char* way : {"Left/Back", "Right/Close"}) {
    // Opened anew in each round, since either way closes the studio. They differ in whether the
    // library is still open behind it.
    Open({});
    Click("QueltQuizStudio/Card/Bar/" + std::string(way));
    EXPECT_FALSE(QuizzesSection::Current().studio());
    EXPECT_EQ(QueltLibrary::IsOpen(), way == std::string_view("Left/Back")) << way;
  }
}

TEST_F(QuizStudioTest, ANewCardIsTakenBackInOneStep) {
  QuizDef draft = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  draft.items[0] = QuizLibrary::NewQuestion(draft, "sort", "s1");
  Open(draft);
  // A change made just before, which the undo of the card must not swallow. If the card took two
  // steps, the second undo below would not reach the title.
  studio->document().Do([](QuizDef& open) { open.title.Set("en", "Moons"); });
  Click("quiz.edit.addCard");
  const auto cards = [&] { return QuestionTypes::Words(quiz().items[0].data, "cards"); };
  // A new question for sorting starts with two cards. The added third gets its group in the same
  // change, so one undo takes back both.
  ASSERT_EQ(cards().size(), 3u);
  EXPECT_EQ(cards()[2].group, "g1");
  studio->document().Undo();
  stage->Run(0.3);
  EXPECT_EQ(cards().size(), 2u);
  studio->document().Undo();
  EXPECT_EQ(quiz().Name(), "Planets");
}

// Groups and keys are written first, and chosen beside the cards and locks below.
TEST_F(QuizStudioTest, ListsFollowTheNamesThatAreTyped) {
  for (const char* type : {"sort", "keys"}) {
    QuizDef draft = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
    draft.items[0] = QuizLibrary::NewQuestion(draft, type, "s1");
    Open(draft);
    // Counts the lists whose closed face reads "Inner". It climbs to the root first, because the
    // lists stand elsewhere in the tree than the question's text.
    const auto offered = [&] {
      size_t lists = 0;
      const Node* top = &stage->Shown("QuestionText");
      while (top->parent()) top = top->parent();
      for (const DropDown* list : top->AllBelow<DropDown>())
        lists += !list->options().empty() && list->caption && list->caption->text() == "Inner";
      return lists;
    };
    ASSERT_EQ(offered(), 0u) << type;
    stage->TypeInto("Word/Row/Field", "Inner");
    // Clicking another field ends the typing, and the lists have to show the new name after that.
    stage->Click("QuestionText");
    stage->Run(0.3);
    EXPECT_EQ(offered(), 1u) << type;
  }
}

TEST_F(QuizStudioTest, AnAnswerHasAVoiceOfItsOwn) {
  QuizDef draft = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  QuizWords words = QuestionTypes::Words(draft.items[0].data, "choices");
  // The voice is put in before opening, so that there is one to remove.
  words[0].sound["en"] = "https://media/venus.wav";
  QuestionTypes::SetWords(draft.items[0].data, "choices", words);
  Open(draft);
  // The tools of a row come up while the mouse is over it, so it has to be there before Voice can
  // be clicked.
  stage->Hover("Word/Row/Field");
  Click("Word/Row/Voice");
  Click("RemoveVoice");
  // The entry itself has to go: a language left with a blank sound would still count as one.
  EXPECT_TRUE(QuestionTypes::Words(quiz().items[0].data, "choices")[0].sound.empty());
}

TEST_F(QuizStudioTest, AnAnswerHasTheRoomOfItsToolsWhileNobodyUsesThem) {
  Open(QuizLibrary::Blank("Planets", QuizDef::Graded, "en"));
  const auto widthAfter = [&](double seconds) {
    stage->Run(seconds);
    return stage->Shown("Word/Row/Field").Get<Box>()->width();
  };
  // Moves the mouse off the rows, so the first width is that of a field whose tools are hidden.
  stage->MoveMouse({1, 1});
  const float alone = widthAfter(0.5);
  stage->Hover("Word/Row/Field");
  // The tools take more than 60 from the field while they show, and the last check wants exactly
  // the old width back.
  EXPECT_LT(widthAfter(0.5), alone - 60);
  EXPECT_TRUE(stage->Shown("Word/Row").Child("Remove")->shown());
  stage->MoveMouse({1, 1});
  EXPECT_EQ(widthAfter(0.5), alone);
}

TEST_F(QuizStudioTest, WhateverIsWrittenCanBeSpoken) {
  for (const char* type : {"poll", "order", "keys", "sort", "words"}) {
    QuizDef draft = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
    draft.items[0] = QuizLibrary::NewQuestion(draft, type, "s1");
    Open(draft);
    const Node& row = stage->Shown("Word/Row");
    // Child finds a part whether or not it is shown, so no hovering is needed here.
    EXPECT_TRUE(row.Child("Voice")) << type;
    EXPECT_FALSE(row.Child("Reaction")) << type << ": nobody picks one of them";
  }
}

TEST_F(QuizStudioTest, RowsOfASpreadsheetBecomeQuestions) {
  Open(QuizLibrary::Blank("Planets", QuizDef::Graded, "en"));
  Click("quiz.paste");
  // Covers the odd cases at once: Windows line ends, an empty line that must not become a
  // question, an empty cell, and a semicolon inside a row divided by tabs.
  stage->TypeInto("PastedRows", "Capital?;Paris;;Lyon\r\n\r\nLargest; planet\tJupiter\tMars");
  for (int press = 0; press < 2; ++press) stage->Press(Key::Escape);
  stage->Run(1);
  Click("quiz.paste");  // what was pasted is still there
  Click("quiz.paste.add");
  // The blank question stays first, so the two pasted ones are at 1 and 2.
  ASSERT_EQ(quiz().items.size(), 3u);
  EXPECT_EQ(quiz().items[1].text.Get("en"), "Capital?");
  EXPECT_EQ(quiz().items[2].text.Get("en"), "Largest; planet") << "tabs divide a row that has any";
  const QuizWords answers = QuestionTypes::Words(quiz().items[2].data, "choices");
  // Jupiter and Mars are the answers of the second row; the one next to the question counts as
  // right.
  ASSERT_EQ(answers.size(), 2u);
  EXPECT_TRUE(answers[0].right);
  EXPECT_EQ(studio->selected(), quiz().items[1].id) << "one sees what came";
}

TEST_F(QuizStudioTest, WhatIsDoneToAnswersIsTakenBackStepByStep) {
  Open(QuizLibrary::Blank("Planets", QuizDef::Graded, "en"));
  const auto answers = [&] { return QuestionTypes::Words(quiz().items[0].data, "choices"); };
  const bool right = answers()[1].right;
  stage->TypeInto("QuestionText", "Largest?");
  stage->TypeInto("Word/Row/Field", "Jupiter");
  Node *first = stage->Shown("Word/Row").parent(), *second = nullptr;
  // Rows of answers share the name "Word", so a path reaches the first. The second is found as the
  // next sibling of that name.
  for (Node* child : first->parent()->children()) {
    if (child->name == "Word" && child != first && !second) second = child;
  }
  // One click does two things, and they have to become two steps in this order: the typed answer,
  // then the mark. That is why the first undo below leaves "Jupiter" standing, and the second
  // leaves the question's text.
  stage->Click(*second->Child("Row")->Child("Right"));  // at once, which ends the typing too
  EXPECT_EQ(answers()[0].text.In("en"), "Jupiter");
  EXPECT_NE(answers()[1].right, right);
  studio->document().Undo();
  EXPECT_EQ(answers()[1].right, right);
  EXPECT_EQ(answers()[0].text.In("en"), "Jupiter");
  studio->document().Undo();
  EXPECT_NE(answers()[0].text.In("en"), "Jupiter");
  EXPECT_EQ(quiz().items[0].text.In("en"), "Largest?");
}

TEST_F(QuizStudioTest, WhatStandsInAFieldIsKeptWhenTheProgramEnds) {
  Open(QuizLibrary::Blank("Planets", QuizDef::Graded, "en"));
  stage->TypeInto("Word/Row/Field", "Jupiter");
  // Called while the cursor is still in the field and with no time run afterwards, so the text
  // must reach the library within this call.
  Application::Now().ending();
  const auto kept = QuizLibrary::FindMine(quiz().id);
  EXPECT_EQ(QuestionTypes::Words(kept->items[0].data, "choices")[0].text.In("en"), "Jupiter");
}

// Somebody who has the cursor in a field, but hasn't typed, goes on with what the other device has written.
TEST_F(QuizStudioTest, AnotherDevicesTextComesOnceNobodyTypes) {
  Open(QuizLibrary::Blank("Planets", QuizDef::Graded, "en"));
  stage->Click("QuestionText");
  // A copy with the same id, so saving it through the library replaces this quiz as another device
  // would.
  QuizDef theirs = quiz();
  theirs.items[0].text.Set("en", "Theirs");
  ASSERT_TRUE(Wait(QuizLibrary::Library().Save(theirs)).document);
  stage->Run(0.3);
  // The cursor in the field holds the other text back; Escape leaves the field and lets it in.
  EXPECT_TRUE(quiz().items[0].text.In("en").empty());
  stage->Press(Key::Escape);
  stage->Run(0.3);
  EXPECT_EQ(quiz().items[0].text.In("en"), "Theirs");
}

TEST_F(QuizStudioTest, ASearchedRowIsDraggedToWhereItIsDropped) {
  QuizDef made = Quiz({"s1"}, "q1/s1 q2/s1 q3/s1 q4/s1");
  made.title.Set("en", "Planets");
  for (QuizItem& item : made.items) item.text.Set("en", item.id == "q1" || item.id == "q3" ? "Other" : "Moon");
  Open(std::move(made));
  // Leaves q2 and q4 in the list and hides q1 and q3.
  studio->window().search().SetText("Moon");
  stage->Run(0.3);
  const Vector2 up{0, 16};
  // Dropped a little above the middle of q2, q4 goes before it. That is the first of the rows one
  // sees but the second of the section, so the place has to be worked out among the hidden rows
  // too: q1, q4, q2, q3.
  stage->Drag(stage->Reach(stage->Shown("Item_q4")), stage->Reach(stage->Shown("Item_q2")) + up);
  stage->Run(0.3);
  EXPECT_EQ(Outline(quiz()), "[s1] q1=1 q4=2 q2=3 q3=4");
}

TEST_F(QuizStudioTest, TheMapOpensWhole) {
  Open(Quiz({"s1", "s2"}, "q1/s1 q2/s1 q3/s2 q4/s2 q5/s2 q6/s2"));
  // Selected before the map opens, so a card in the middle is in focus and still the start and the
  // end must both be in view.
  studio->Select("q5");
  studio->window().OpenTab(QuizStudio::Map);
  stage->Run(1.5);
  const auto area = [](std::string_view name) {
    Node& node = *Scenes::Find(name);
    return PixelArea(node, node.Get<Box>()->rect());
  };
  const Rect map = area("Map");
  // What a card shares with the map must be as large as the card itself, to within 1, which means
  // nothing of it is cut off.
  for (const char* card : {"Node_start", "Node_q1", "Node_q6", "Node_end"})
    EXPECT_NEAR(Size(Common(area(card), map)), Size(area(card)), 1) << card;
}

TEST_F(QuizStudioTest, SignsOfLinksKeepClearOfTheButtonsOfTheMap) {
  QuizDef quiz = Quiz({"s1", "s2"}, "q1/s1 q2/s1 q3/s2 q4/s2 q5/s2 q6/s2");
  quiz.links = {{.from = "q1", .to = "end"}};
  Open(quiz);
  studio->window().OpenTab(QuizStudio::Map);
  stage->Run(1.5);
  const auto area = [](const Node& node) { return PixelArea(node, node.Get<Box>()->rect()); };
  Node &map = *Scenes::Find("Map"), &buttons = *map.Child("Zoom"), &sign = *Scenes::Find("Link_0");
  // The way from the sign to the buttons, in pixels. The board pans in its own units, hence the
  // division: at a scale of 2, 100 pixels are 50 units. Without giving way, the sign would end up
  // right on the buttons.
  const Vector2 way = area(buttons).center() - area(sign).center();
  map.Get<ZoomBoard>()->Pan(way * (1 / Canvas::Of(map)->Scale()));
  stage->Run(0.2);
  EXPECT_FALSE(Overlap(area(buttons), area(sign)));
  // Keeping clear must not push the sign off the map.
  EXPECT_TRUE(Overlap(area(map), area(sign)));
}

TEST_F(QuizStudioTest, TheMapAndTheSettingsFollowTheLanguage) {
  using Quelt::UI::QueltLoc;
  Open(Quiz({"s1"}, "q1/s1 p1/s1(q1)"));
  studio->window().OpenTab(QuizStudio::Map);
  const Own<Object> settings = Make<QuizSettingsWindow>(*studio);
  // Looks the key up at each call, so it expects the words of the language set at that moment.
  const auto says = [&](const char* part, const char* key) {
    return std::ranges::any_of(stage->Shown(part).AllBelow<Label>(false),
                               [&](const Label* label) { return label->text() == QueltLoc::Get(key); });
  };
  // The map and the window are built once, before the loop, so the change to French has to reach
  // labels that already exist.
  for (const char* language : {"en", "fr"}) {
    QueltLoc::SetLanguage(language);
    stage->Run(0.5);
    EXPECT_TRUE(says("Node_p1", "quiz.map.pool")) << language;
    EXPECT_TRUE(says("QueltQuizSettings/Card", "quiz.settings.endShows.score_and_answers")) << language;
  }
}

// Another device adds a question and a link while somebody drags a card.
TEST_F(QuizStudioTest, TheMapMayChangeDuringADrag) {
  Open(QuizLibrary::Blank("Planets", QuizDef::Graded, "en"));
  studio->window().OpenTab(QuizStudio::Map);
  stage->Run(0.5);
  const std::string first = quiz().items[0].id;
  const Vector2 at = stage->Reach(*Scenes::Find("Node_" + first));
  stage->MoveMouse(at);
  stage->HoldMouse(true);
  stage->MoveMouse(at + Vector2{40, 0});
  // Changes the map while the mouse is held, and the undo below takes the new card and link away
  // again. The dragged card has to survive both and still get its place on release.
  studio->document().Do([&](QuizDef& quiz) {
    const std::string added = QuizParts::AddQuestion(quiz, "single", "s1", "");
    quiz.links.push_back({.from = first, .to = added});
  });
  stage->MoveMouse(at + Vector2{80, 0});
  studio->document().Undo();
  stage->MoveMouse(at + Vector2{120, 0});
  stage->HoldMouse(false);
  stage->Run(0.3);
  EXPECT_EQ(quiz().layout.count(first), 1u);
  const auto layout = quiz().layout;
  // The mouse still rests where the card was let go, so pressing again takes hold of the same
  // card. Escape comes before the release, which then must not store a place.
  stage->HoldMouse(true);
  stage->MoveMouse(at);
  stage->Press(Key::Escape);
  stage->HoldMouse(false);
  stage->Run(0.3);
  EXPECT_EQ(quiz().layout, layout);
}

TEST_F(QuizStudioTest, EscapePutsBackWhatIsDraggedOnTheMap) {
  QuizDef made = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  QuizParts::AddQuestion(made, "single", "s1", "");
  Open(std::move(made));
  studio->window().OpenTab(QuizStudio::Map);
  stage->Run(0.5);
  const std::string card = "Node_" + quiz().items[0].id, next = "Node_" + quiz().items[1].id;
  const Vector2 place = stage->Reach(card), to = stage->Reach(next);
  // The card itself is dragged to change its place, its port to make a link. Escape has to call
  // off either, leaving no layout and no link.
  for (const std::string& name : {card, card + "/Port"}) {
    const Vector2 at = stage->Reach(name);
    stage->MoveMouse(at);
    stage->HoldMouse(true);
    // Goes halfway first, so the drag is under way before the pointer reaches the other card.
    for (const float share : {0.5f, 1.0f}) stage->MoveMouse(Lerp(at, to, share));
    stage->Press(Key::Escape);
    stage->HoldMouse(false);
    stage->Run(0.3);
    EXPECT_TRUE(quiz().layout.empty() && quiz().links.empty()) << name;
    EXPECT_EQ(stage->Reach(card), place) << name;
  }
}

TEST_F(QuizStudioTest, LinksLeadFromAnswersToOtherQuestions) {
  QuizDef made = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  // With the one a blank quiz starts with, that makes three questions; the link skips the middle
  // one.
  for (int i = 0; i < 2; ++i) QuizParts::AddQuestion(made, "single", "s1", "");
  Open(std::move(made));
  studio->window().OpenTab(QuizStudio::Map);
  stage->Run(0.5);
  const std::string from = quiz().items[0].id, to = quiz().items[2].id;
  stage->Drag("Node_" + from + "/Port", "Node_" + to);
  stage->Run(0.3);
  ASSERT_EQ(quiz().links.size(), 1u);
  EXPECT_EQ(quiz().links[0].to, to);
  EXPECT_EQ(quiz().links[0].when.kind, QuizCondition::Right);
  EXPECT_EQ(studio->Link(), 0u) << "its condition can be set at once";
  // A second link from the same question, so that there is an order to change. It is added at 1
  // while the drawn one, at 0, stays selected.
  studio->document().Do([&](QuizDef& quiz) { quiz.links.push_back({.from = from, .to = "end"}); });
  stage->Run(0.3);
  // Moves the selected link behind the other, and the selection goes along with it from 0 to 1.
  Click("Later");
  EXPECT_EQ(quiz().links[0].to, "end") << "the other one is looked at first now";
  EXPECT_EQ(studio->Link(), 1u);
  // Selects the question instead of the link, so Delete removes the question. The link to it goes
  // as well, and the one to the end remains.
  studio->ShowInList(to);
  stage->Run(0.3);
  stage->Press(Key::Delete);
  stage->Run(0.3);
  EXPECT_EQ(quiz().items.size(), 2u);
  EXPECT_EQ(quiz().links.size(), 1u) << "no link leads to what is gone";
}

}  // namespace
