/*
 * Shows the items of an ordering question as rows that learners rearrange by dragging, or by
 * pressing two rows in turn. The owner fills order and pinned first and then calls AddRow for each
 * place, because the rows look up their state there. Press and Dragged both work out a new order
 * and hand it to Show, which keeps it, saves it in the play state and moves the existing rows to
 * match.
 */
#include "app/activity/questions/order/OrderBoard.h"

#include "app/activity/questions/AnswerParts.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/interface/widgets/lists/QueltReorder.h"

namespace Quelt::Creator {

OrderBoard& OrderBoard::Make(Node& parent, QuizPlayContext& context) {
  Box& column = CreatorUI::Column(parent, "Items", 8);
  QuizAnswersFit::LetGrow(column);
  return column.node().Add<OrderBoard>([&](OrderBoard& made) { made.context_ = Own(&context); });
}

void OrderBoard::AddRow(size_t index, const QuizWord& word, size_t rightPlace) {
  const std::string id = word.Id(), words = QuestionTypes::Say(word.text, context_->language);
  const bool isPinned = std::ranges::find(pinned, id) != pinned.end(), fits = index == rightPlace;
  QuestionTypes::AnswerLook look{
      .voice = &word, .chosen = isPinned, .badge = std::to_string(index + 1), .lights = false};
  // Only a row that is neither revealed nor pinned can be pressed, so a swap can't move a pinned
  // item.
  if (context_->reveal)
    look.mark = fits;
  else if (isPinned)
    look.mark = true;
  else
    look.press = {this, [this, id] { Press(id); }};
  QueltButton& row = QuestionTypes::AnswerButton(node(), static_cast<int>(index), words, *context_, look);
  // Show finds the rows here by id and throws if one is missing, so each id in the order needs its
  // row.
  rows_[id] = row;
  if (context_->reveal) {
    if (!fits && context_->showRight) {
      AnswerParts::SetNote(
          *row.label, words,
          QueltLoc::GetIn(context_->language, "quiz.order.play.belongs", {static_cast<int>(rightPlace + 1)}),
          QuizLook::Tone(node(), QuizLook::Right));
    }
    return;
  }
  const std::string group = "order:" + context_->item.id;
  Box* box = row.node().Get<Box>();
  if (isPinned) {
    QuestionTypes::Still(row, true, false);
    Image& lock = CreatorUI::Icon(row, "lock", 18, ColorRole::Success);
    lock.node().name = "Pinned";
    lock.node().SetIndex(0);
    UI::QueltReorder::Still(box, group);
  } else {
    UI::QueltReorder::On(box, group, {this, &OrderBoard::Dragged}, true);
  }
}

void OrderBoard::ShowHint() {
  context_->Hint(
      QueltLoc::GetIn(context_->language, picked_.empty() ? "quiz.order.play.hint" : "quiz.order.play.swap"));
}

void OrderBoard::Look(const std::string& id, bool picked) {
  if (auto row = rows_.find(id); row != rows_.end())
    QuizLook::Set(*row->second, picked ? QuizLook::Selected : QuizLook::Rest);
}

void OrderBoard::Press(const std::string& id) {
  // The first press remembers its row; the second clears the memory. With "a" picked, pressing "b"
  // swaps the two, and pressing "a" again just lets go of it.
  const std::string other = std::exchange(picked_, picked_.empty() ? id : "");
  Look(id, !picked_.empty());
  if (!other.empty() && other != id) {
    Look(other, false);
    PutInOrder::Order swapped = order;
    std::iter_swap(std::ranges::find(swapped, id), std::ranges::find(swapped, other));
    Show(std::move(swapped));
  }
  ShowHint();
}

void OrderBoard::Dragged(int from, int to) {
  if (from < 0 || to < 0 || static_cast<size_t>(from) >= order.size()) return;
  // A drag ends a swap that was begun, or the next press would trade places with a row picked
  // before the move.
  if (!picked_.empty()) Look(std::exchange(picked_, ""), false);
  // Moved returns the old order for a drop it refuses, and Show then sets the rows back to it.
  Show(PutInOrder::Moved(order, pinned, order[static_cast<size_t>(from)], static_cast<size_t>(to)));
  ShowHint();
}

void OrderBoard::Show(PutInOrder::Order next) {
  order = std::move(next);
  (*context_->state)["arranged"] = order;
  // Going up from place 0 leaves the rows that are already placed where they are.
  for (size_t i = 0; i < order.size(); ++i) {
    Node& row = rows_.at(order[i])->node();
    row.SetIndex(static_cast<int>(i));
    row.name = "Answer_" + std::to_string(i);  // its key is the number that it shows
    row.Child("Badge")->Below<::Label>()->SetText(std::to_string(i + 1));
  }
  context_->Changed();
}

}  // namespace Quelt::Creator
