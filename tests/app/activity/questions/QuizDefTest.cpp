/*
 * Checks the stored form of a quiz: reading it with gaps and odd values, counting its questions
 * and points, and giving ids to items and answers. The tests work on data alone and click nothing;
 * words of answers are read out of an item's JSON, changed and written back.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct Quizzes : testing::Test {
  Stage stage{StartQuelt};
};

TEST_F(Quizzes, KeepTheirDefaultsWhereAStoredOneSaysNothing) {
  // Only attempts and partial are stored, so the pass mark and the other options must come from
  // the defaults. The unknown key and the lists where objects belong must not make the read fail.
  auto quiz =
      Record::Read<QuizDef>(R"({"title": "Water", "languages": ["fr"], "settings": {"attempts": 3}, "layout": [],
      "items": [{"id": "q1", "sound": [], "options": {"partial": true}, "later": 1}]})");
  ASSERT_TRUE(quiz) << quiz.why;
  EXPECT_EQ(quiz->Name(), "Water");
  EXPECT_EQ(quiz->languages, std::vector<std::string>{"fr"});
  EXPECT_EQ(quiz->settings.passMark, 60);
  EXPECT_EQ(quiz->settings.attempts, 3);
  const QuizOptions& options = quiz->items[0].options;
  EXPECT_TRUE(options.partial && options.showRight && options.explainTries && options.required);
  const Json written = Record::ToTree(*quiz);
  EXPECT_EQ(written["items"][0]["sound"], Json::object());
  EXPECT_TRUE(written["items"][0]["skill"].is_null());
  EXPECT_FALSE(QuizDef().Name().empty());
}

TEST_F(Quizzes, CountWhatAnAttemptAsksAndCanEarn) {
  QuizDef quiz;
  auto add = [&](const char* id, float points, const char* type = "single") {
    QuizItem item;
    item.id = id;
    item.type = type;
    item.points = points;
    quiz.items.push_back(std::move(item));
  };
  add("q1", 10);
  add("q3", 5);
  EXPECT_EQ(quiz.NewItemId(), "q4");  // q3 is taken
  add("p1", 10, QuizItem::Pool);
  quiz.items.back().pool = {"q3", "q9"};
  quiz.items.back().draw = 2;
  // The expected total is 20: q1 with 10 points and two questions at 5.
  EXPECT_EQ(quiz.QuestionCount(), 3);
  EXPECT_FLOAT_EQ(quiz.TotalPoints(), 10 + 2 * 5);
  quiz.items[1].name = "cloud";
  // The number comes from the place in the quiz, not from the id q3.
  EXPECT_EQ(quiz.items[1].Label(quiz), "Q2 · cloud");
  EXPECT_EQ(quiz.items[2].Label(quiz), "p1");
  EXPECT_EQ(quiz.Item("Q1"), nullptr);
}

TEST_F(Quizzes, ReadAndWriteWordsOfAnswers) {
  Json data = Json::parse(R"({"odd": {"a": 1}, "choices": [{"id": "a", "text": "Rain", "effects": []}, 7,
                              {"id": "c", "value": 0.00005, "picture": null}]})");
  EXPECT_TRUE(QuestionTypes::Words(data, "odd").empty());
  QuizWords words = QuestionTypes::Words(data, "choices");
  // The bare 7 is no answer and is skipped.
  ASSERT_EQ(words.size(), 2u);
  EXPECT_EQ(words[0].text.In("en"), "Rain");
  QuestionTypes::SetWords(data, "choices", words);
  const Json& written = data["choices"][1];
  // Values that say nothing are not written, and 0.00005 is small enough to count as none. The
  // flag for right is written although the source lacked it.
  for (const char* left : {"value", "effects", "reply", "picture"}) EXPECT_FALSE(written.contains(left)) << left;
  EXPECT_TRUE(written.contains("right"));
}

// Its voice and its old results would come back with it.
TEST_F(Quizzes, NeverGiveADeletedAnswersIdToAnotherOne) {
  Json data = Json::object();
  QuizWords words;
  for (int i = 0; i < 3; ++i)
    words.push_back(QuestionTypes::Word(QuestionTypes::NewWordId(words, data), "en", std::to_string(i)));
  QuestionTypes::SetWords(data, "choices", words);
  words.erase(words.begin() + 1);
  QuestionTypes::SetWords(data, "choices", words);
  // With b deleted, a and c remain; the next id is d, not the free b.
  EXPECT_EQ(QuestionTypes::NewWordId(QuestionTypes::Words(data, "choices"), data), "d");
  words.clear();
  // After z the letters start over with a number.
  for (int i = 0; i < 27; ++i) words.push_back(QuestionTypes::Word(QuestionTypes::NewWordId(words), "en", ""));
  EXPECT_EQ(words[25].Id(), "z");
  EXPECT_EQ(words[26].Id(), "a1");
}

}  // namespace
