#pragma once
#include "app/activity/questions/order/PutInOrder.h"

namespace Quelt::Creator {

// The rows of a question whose items are put in order.
class OrderBoard final : public Component {
 public:
  static OrderBoard& Make(Node& parent, QuizPlayContext& context);
  PutInOrder::Order order, pinned;

  void AddRow(size_t index, const QuizWord& word, size_t rightPlace);
  void ShowHint();

 private:
  void Press(const std::string& id);
  void Dragged(int from, int to);
  void Show(PutInOrder::Order order);  // and keeps it
  void Look(const std::string& id, bool picked);
  Own<QuizPlayContext> context_;
  ByName<Ref<QueltButton>> rows_;
  std::string picked_;  // changes places with the next one that is pressed
};

}  // namespace Quelt::Creator
