/*
 * Lists what is unfinished or out of date in a quiz, without changing it. Of gathers the checks in
 * a fixed order: the questions through CheckQuestion, then links, pools and the quiz as a whole.
 * Outdated compares two states of a quiz to find translations that were left behind, and none of
 * its checks block. Blocks then reads from such a list whether the quiz can start.
 */
#include "app/activity/quizzes/QuizChecks.h"

#include <set>

#include "app/activity/questions/QuestionTypes.h"
#include "app/making/guidance/ExampleWords.h"

namespace Quelt::Creator {

namespace {

// From good to bad: RowsOf takes the greatest, so the order matters.
enum class Rows : uint8_t { Written, OneIsEmpty, TooFewWritten };

// Of any of its lists: answers, cards, keys... Learners don't see empty rows while two others are left.
Rows RowsOf(const QuizItem& item) {
  Rows worst = Rows::Written;
  if (!item.data.is_object()) return worst;
  for (const auto& [key, list] : item.data.items()) {
    // Only lists of objects with a text are rows; other arrays in the data are passed over.
    if (!list.is_array() || list.empty() || !list[0].is_object() || !list[0].contains("text")) continue;
    const QuizWords words = QuestionTypes::Words(item.data, key);
    const auto empty = std::ranges::count_if(words, &QuizWord::IsBlank);
    // Two empty rows of four leave two, which is bearable; two of three leave one, which is too
    // few.
    if (empty > 0) worst = std::max(worst, std::ssize(words) - empty < 2 ? Rows::TooFewWritten : Rows::OneIsEmpty);
  }
  return worst;
}

void CheckQuestion(const QuizDef& quiz, const QuizItem& item, std::vector<QuizCheck>& checks) {
  const IQuestionType* type = QuestionTypes::Get(item.type);
  // Nothing more is checked then, as the rest needs the type.
  if (!type) return checks.push_back({item.id, "quiz.check.unknownType", true});
  if (item.text.IsEmpty()) checks.push_back({item.id, "quiz.check.noText", true});
  // In a quiz without grades, a graded type is still validated, but what it finds doesn't block.
  if (quiz.IsGraded() || type->Graded()) {
    for (const std::string_view key : type->Validate(item))
      checks.push_back({item.id, std::string(key), quiz.IsGraded()});
  }
  if (const Rows rows = RowsOf(item); rows != Rows::Written)
    checks.push_back({item.id, QuizCheck::EmptyAnswer, rows == Rows::TooFewWritten});
  for (const std::string& language : quiz.languages) {
    // Not before some question is written in that language: otherwise a language just added would
    // be reported for each of them.
    if (language != quiz.mainLanguage && item.text.In(language).empty() && QuizChecks::IsWrittenIn(quiz, language))
      checks.push_back({item.id, "quiz.check.translation." + language, false});
  }
}

// The question comes first and the choices follow in their order, since Outdated compares by
// position.
std::vector<LocText> TextsOf(const QuizItem& item) {
  std::vector<LocText> texts{item.text};
  for (const QuizWord& word : QuestionTypes::Words(item.data, "choices")) texts.push_back(word.text);
  return texts;
}

}  // namespace

bool QuizChecks::IsWrittenIn(const QuizDef& quiz, const std::string& language) {
  // The text of one question is enough; its choices don't count.
  return std::ranges::any_of(quiz.items, [&](const QuizItem& item) { return !item.text.In(language).empty(); });
}

std::vector<QuizCheck> QuizChecks::Outdated(const QuizDef& before, const QuizDef& now) {
  std::vector<QuizCheck> outdated;
  for (const QuizItem& item : now.items) {
    const QuizItem* old = before.Item(item.id);
    // A new question has nothing to compare with, so only words left from an example can be
    // reported for it.
    const std::vector<LocText> then = old ? TextsOf(*old) : std::vector<LocText>(), texts = TextsOf(item);
    std::set<std::string> languages = ExampleWords::LeftBehind(Record::ToTree(item));
    for (size_t i = 0; i < std::min(then.size(), texts.size()); ++i) {
      const auto isNew = [&](const std::string& language) { return texts[i].In(language) != then[i].In(language); };
      if (std::ranges::none_of(now.languages, isNew)) continue;
      for (const std::string& language : now.languages) {
        // If the English text changes and the German one stays, German is outdated. An empty text
        // is missing, not outdated.
        if (!isNew(language) && !texts[i].In(language).empty()) languages.insert(language);
      }
    }
    for (const std::string& language : languages)
      outdated.push_back({item.id, "quiz.check.outdated." + language, false});
  }
  return outdated;
}

std::vector<QuizCheck> QuizChecks::Of(const QuizDef& quiz) {
  std::vector<QuizCheck> checks;
  const std::vector<const QuizItem*> questions = quiz.Questions();
  for (const QuizItem* question : questions) CheckQuestion(quiz, *question, checks);
  std::set<std::string_view> ids;
  for (const QuizItem& item : quiz.items) ids.insert(item.id);
  for (const QuizLink& link : quiz.links) {
    // A link without an end gets an empty id, which is reported as broken unless an item has it.
    const std::string from = link.from.value_or(""), to = link.to.value_or("");
    if (!ids.contains(from) || (to != QuizLink::End && !ids.contains(to)))
      checks.push_back({from, "quiz.check.brokenLink", true});
  }
  for (const QuizItem& item : quiz.items) {
    if (!item.IsPool()) continue;
    if (item.pool.empty())
      checks.push_back({item.id, "quiz.check.emptyPool", true});
    else if (std::ssize(item.pool) < item.draw)
      checks.push_back({item.id, "quiz.check.poolDraw", true});
  }
  if (questions.empty()) checks.push_back({"", "quiz.check.noQuestions", true});
  return checks;
}

bool QuizChecks::Blocks(const std::vector<QuizCheck>& checks) {
  return std::ranges::any_of(checks, &QuizCheck::blocks);
}

}  // namespace Quelt::Creator
