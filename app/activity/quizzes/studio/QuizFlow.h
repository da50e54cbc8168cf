#pragma once
#include "app/activity/questions/QuestionType.h"
#include "base/Math.h"

namespace Quelt::Creator {

class QuizStudio;

// The way through a quiz as its map shows it: what stands where, and the words for the links between.
class QuizFlow {
 public:
  static constexpr const char* Start = "__start";
  static constexpr float CardWidth = 240;
  static constexpr std::array<std::string_view, 6> Operators{"=", "!=", ">", "<", ">=", "<="};

  static std::vector<const QuizItem*> Order(const QuizDef& quiz);                        // without what is in pools
  static int Number(const QuizDef& quiz, const QuizItem& item);                          // of a question on the map
  static std::map<std::string, Vector2> Places(const QuizDef& quiz, bool tidy = false);  // down is positive
  static std::string Words(const QuizItem& item, const std::string& language);

  // ---- links
  using Choice = QuizChoice;
  static std::vector<Choice> Choices(const QuizItem& item, const std::string& language);  // that a link can ask for
  static std::vector<std::string> Kinds(const QuizDef& quiz, const QuizItem* from);       // of conditions
  static QuizCondition Usual(const QuizDef& quiz, const QuizItem& from, const std::string& language);
  static void SetKind(QuizCondition& when, const std::string& kind, const std::vector<Choice>& choices);
  static std::vector<size_t> LinksFrom(const QuizDef& quiz, std::string_view item);  // their places
  static std::string Describe(const QuizDef& quiz, const QuizLink& link, const std::string& language);
  static std::string OperatorWord(std::string_view op);
  static Color ColourOf(const QuizCondition& when);
  static void Remove(QuizStudio& studio, size_t link);
};

}  // namespace Quelt::Creator
