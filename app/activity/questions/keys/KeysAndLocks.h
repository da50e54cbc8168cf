#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Each lock has a key that opens it. At once, where a wrong try counts as a mistake, or all together at the end.
class KeysAndLocks final : public QuestionTypeBase, public IShowsRight {
 public:
  class KeyTargetPulse;  // the frame around a lock that waits for the key in hand

  KeysAndLocks();
  static QuizWords Keys(const QuizItem& item);
  static QuizWords Locks(const QuizItem& item);
  static bool Instant(const QuizItem& item) { return FlagOf(item.data, "instant", true); }
  static bool Reuse(const QuizItem& item) { return FlagOf(item.data, "reuse"); }

  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override;
  void Complete(QuizItem& item) const override;
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  std::string RightWords(const QuizItem& item, const std::string& language) const override;
};

}  // namespace Quelt::Creator
