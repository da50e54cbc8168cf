#pragma once
#include <set>

#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// The answers that a learner has picked so far, where several can be. They stay when the view is built anew.
class PickedAnswers final : public Component {
 public:
  // `need`: how many are right, if learners are told.
  static PickedAnswers& On(Node& list, QuizPlayContext& context, size_t need = 0);
  bool Has(const std::string& id) const { return std::ranges::find(ids_, id) != ids_.end(); }
  void Toggle(const std::string& id, QueltButton& button);
  void AddConfirm(Node& parent);
  // How a picked answer is marked when it is shown: right or wrong, and what would have been right.
  std::optional<bool> MarkOf(const QuizWord& word) const;

  static std::set<std::string> RightOnes(const QuizWords& words);
  // The value of the picked answers: each wrong one takes back a right one.
  static QuizGrade Grade(const std::set<std::string>& picked, const std::set<std::string>& right);

 private:
  void ShowCount();
  Own<QuizPlayContext> context_;
  std::vector<std::string> ids_;
  Ref<QueltButton> confirm_;
  size_t need_ = 0;
};

}  // namespace Quelt::Creator
