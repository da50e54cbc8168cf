#pragma once
#include "app/activity/questions/table/MatchTable.h"

namespace Quelt::Creator {

// The rows of a table whose cells are filled by the learner. A press on a cell offers the texts of its column.
class TableBoard final : public Component {
 public:
  static TableBoard& Make(Node& parent, QuizPlayContext& context);
  void OnDestroy() override;

 private:
  void Build(Node& parent);
  void BuildRow(const std::string& row, int number);
  void BuildCell(Node& line, const std::string& row, const QuizWord& column, float share);
  float Weight(const QuizWord& column) const;
  void Choose(const std::string& id, const QuizWord& column);
  void Put(const std::string& id, const std::string& card);  // an empty card clears the cell
  void ShowText(const std::string& id);
  void Count();
  size_t OpenColumns() const { return table_->columns.size() - table_->open; }
  std::string Say(const QuizWord& word) const;

  Own<QuizPlayContext> context_;
  std::optional<MatchTable::Table> table_;
  Json placed_ = Json::object();  // the card in each cell: the id of a cell of the same column
  ByName<Ref<QueltButton>> slots_;
  ByName<std::string> titles_;  // of rows
  Ref<QueltButton> confirm_;
};

}  // namespace Quelt::Creator
