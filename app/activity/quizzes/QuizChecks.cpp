#include "app/activity/quizzes/QuizChecks.h"

#include <set>

#include "app/activity/questions/QuestionTypes.h"

namespace Quelt::Creator {

namespace {

// In any of its lists: answers, cards, keys...
bool HasEmptyAnswer(const QuizItem& item) {
  if (!item.data.is_object()) return false;
  for (const auto& [key, list] : item.data.items()) {
    const bool isOfWords = list.is_array() && !list.empty() && list[0].is_object() && list[0].contains("text");
    if (isOfWords && std::ranges::any_of(QuestionTypes::Words(item.data, key), &QuizWord::IsBlank)) return true;
  }
  return false;
}

void CheckQuestion(const QuizDef& quiz, const QuizItem& item, std::vector<QuizCheck>& checks) {
  const IQuestionType* type = QuestionTypes::Get(item.type);
  if (!type) return checks.push_back({item.id, "quiz.check.unknownType", true});
  if (item.text.IsEmpty()) checks.push_back({item.id, "quiz.check.noText", true});
  if (quiz.IsGraded() || type->Graded()) {
    for (const std::string_view key : type->Validate(item))
      checks.push_back({item.id, std::string(key), quiz.IsGraded()});
  }
  if (HasEmptyAnswer(item)) checks.push_back({item.id, "quiz.check.emptyAnswer", false});
  for (const std::string& language : quiz.languages) {
    if (language != quiz.mainLanguage && item.text.In(language).empty())
      checks.push_back({item.id, "quiz.check.translation." + language, false});
  }
}

}  // namespace

std::vector<QuizCheck> QuizChecks::Of(const QuizDef& quiz) {
  std::vector<QuizCheck> checks;
  const std::vector<const QuizItem*> questions = quiz.Questions();
  for (const QuizItem* question : questions) CheckQuestion(quiz, *question, checks);
  std::set<std::string_view> ids;
  for (const QuizItem& item : quiz.items) ids.insert(item.id);
  for (const QuizLink& link : quiz.links) {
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
