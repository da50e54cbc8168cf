/*
 * Keeps the picked ids of a question in step in three places: the component's own list, the
 * "picked" entry of the play state and the look of the buttons. The list is filled when the view
 * is built, changed by each toggle and sent by the confirm button. Marks and grades are worked out
 * from ids, not from positions.
 */
#include "app/activity/questions/PickedAnswers.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"

namespace Quelt::Creator {

PickedAnswers& PickedAnswers::On(Node& list, QuizPlayContext& context, size_t need) {
  return list.Add<PickedAnswers>([&](PickedAnswers& made) {
    made.context_ = Own(&context);
    made.need_ = need;
    // After the reveal the given answer counts; before it, the picks come back from the state that
    // Toggle writes.
    const Json& picked = context.reveal ? context.given : PartOf(*context.state, "picked");
    made.ids_ = QuestionTypes::Ids(picked);
  });
}

void PickedAnswers::Toggle(const std::string& id, QueltButton& button) {
  // erase returns how many ids went: 0 means that this one was not picked yet, so it is added.
  const bool added = std::erase(ids_, id) == 0;
  if (added) ids_.push_back(id);
  (*context_->state)["picked"] = ids_;
  QuizLook::Set(button, added ? QuizLook::Selected : QuizLook::Rest);
  ShowCount();
  context_->Picking(Json(ids_), added ? id : std::string());
  context_->Changed();
}

void PickedAnswers::AddConfirm(Node& parent) {
  if (context_->reveal) return;
  const Ref<PickedAnswers> self(this);
  confirm_ = QuestionTypes::Confirm(
      parent, *context_, [self] { return self ? Json(self->ids_) : Json(); },
      [self] { return self && !self->ids_.empty(); });
  ShowCount();
}

std::optional<bool> PickedAnswers::MarkOf(const QuizWord& word) const {
  if (!context_->reveal) return {};
  if (Has(word.Id())) return word.right;
  return word.right && context_->showRight ? std::optional(true) : std::nullopt;
}

void PickedAnswers::ShowCount() {
  const int count = static_cast<int>(ids_.size());
  context_->Hint(need_ ? QueltLoc::GetIn(context_->language, "quiz.play.pickedOf", {count, static_cast<int>(need_)})
                       : QueltLoc::GetIn(context_->language, "quiz.play.pickedN", {count}));
  QuestionTypes::Ready(confirm_.Get(), count > 0);
}

std::set<std::string> PickedAnswers::RightOnes(const QuizWords& words) {
  std::set<std::string> ids;
  for (const QuizWord& word : words) {
    if (word.right) ids.insert(word.Id());
  }
  return ids;
}

QuizGrade PickedAnswers::Grade(const std::set<std::string>& picked, const std::set<std::string>& right) {
  // Equal sets are a full hit, except when both are empty.
  if (picked == right) return QuizGrade::Of(!right.empty());
  const int hits = static_cast<int>(std::ranges::count_if(picked, [&](const auto& id) { return right.contains(id); }));
  const int wrong = static_cast<int>(picked.size()) - hits, all = static_cast<int>(right.size());
  // With 3 right ones, 2 hits and 1 wrong pick give (2 - 1) / 3, and 3 - 2 + 1 = 2 mistakes.
  const float share = all ? static_cast<float>(hits - wrong) / static_cast<float>(all) : 0;
  return {false, std::max(share, 0.0f), all - hits + wrong};
}

}  // namespace Quelt::Creator
