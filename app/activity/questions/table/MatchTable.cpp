/*
 * Reads a table question from its JSON, checks and grades it, and turns answers into words and
 * bars. The methods that need a Table parse a fresh one from the item, so nothing is cached
 * between calls. An answer is a JSON object that maps the id of a cell to the id of the card put
 * there, and a card is itself a cell of the table. Fits judges one such pair and Right joins the
 * pairs of a row; grades, summaries and kept answers rest on these two.
 */
#include "app/activity/questions/table/MatchTable.h"

#include "app/activity/questions/AnswerParts.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/table/TableBoard.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Table = MatchTable::Table;

// ---- the table

Table::Table(const QuizItem& item)
    : columns(QuestionTypes::Words(item.data, "columns")), cells(QuestionTypes::Words(item.data, "cells")) {
  if (const Json& ids = PartOf(item.data, "rows"); ids.is_array()) rows = Ids(ids);
  // A lone column stays open even if firstFixed is set, or nothing would be left to fill. So
  // `open` is below the number of columns unless there are none.
  if (columns.size() > 1 && FlagOf(item.data, "firstFixed", true)) open = 1;
  // Keeps positions, not pointers, so a copied Table still finds its own cells. For a repeated id
  // the first cell wins, as emplace doesn't overwrite. Cells added or removed later aren't
  // reflected here, so Cell must not be used after such a change.
  for (size_t i = 0; i < cells.size(); ++i) places_.emplace(cells[i].Id(), i);
}

// Row "r1" and column "c2" give "r1:c2". Fits and the editor's removals depend on this order and
// on the colon.
std::string Table::CellId(std::string_view row, const QuizWord& column) { return std::string(row) + ":" + column.Id(); }

const QuizWord* Table::Cell(std::string_view id) const {
  auto found = places_.find(id);
  return found == places_.end() ? nullptr : &cells[found->second];
}

// Follows the order of the rows. A missing cell is left out, so the result can be shorter than
// `rows`, which is how CanBeAnswered notices gaps.
std::vector<const QuizWord*> Table::In(const QuizWord& column) const {
  std::vector<const QuizWord*> found;
  for (const std::string& row : rows) {
    if (const QuizWord* cell = Cell(CellId(row, column))) found.push_back(cell);
  }
  return found;
}

// Cards with equal texts are interchangeable within a column: if "r1:c2" and "r2:c2" both say
// "Blue", either one fits either cell. An id that no cell has never fits.
bool Table::Fits(const std::string& card, const std::string& cellId) const {
  const QuizWord *put = Cell(card), *cell = Cell(cellId);
  if (!put || !cell) return false;
  if (put == cell) return true;
  // Takes what follows the colon: "r2:c1" in "r1:c2" compares "c1" with "c2" and fails, even if
  // the texts are the same.
  if (put->Id().substr(put->Id().find(':') + 1) != cellId.substr(cellId.find(':') + 1)) return false;  // the column
  if (put->text.IsEmpty() && cell->text.IsEmpty()) return true;
  // One shared language is enough. Empty translations are skipped, or two cells that both lack a
  // language would match by it.
  return std::ranges::any_of(cell->text.ByLanguage, [&](const auto& one) {
    return !one.second.empty() && Text::EqualIgnoringCase(one.second, put->text.In(one.first));
  });
}

// Columns before `open` aren't looked at, and an unfilled open cell makes the row wrong.
bool Table::Right(const std::string& row, const Json& placed) const {
  for (size_t i = open; i < columns.size(); ++i) {
    const std::string id = CellId(row, columns[i]);
    if (!Fits(TextOf(placed, id), id)) return false;
  }
  return true;
}

std::string Table::Label(const std::string& row, const std::string& language) const {
  const QuizWord* cell = columns.empty() ? nullptr : Cell(CellId(row, columns[0]));
  return cell ? QuestionTypes::Say(cell->text, language) : std::string();
}

// ---- the type

MatchTable::MatchTable()
    : QuestionTypeBase(
          {.id = "table", .group = "order", .icon = "grid_view", .place = 6, .parts = true, .spread = true}) {}

Json MatchTable::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  data["rows"] = Json::array({"r1", "r2"});
  data["firstFixed"] = true;
  const QuizWords columns{QuestionTypes::Word("c1", language, ""), QuestionTypes::Word("c2", language, "")};
  QuizWords cells;
  for (const char* row : {"r1", "r2"}) {
    for (const QuizWord& column : columns)
      cells.push_back(QuestionTypes::Word(Table::CellId(row, column), language, "", false, row));
  }
  QuestionTypes::SetWords(data, "columns", columns);
  QuestionTypes::SetWords(data, "cells", cells);
  return data;
}

std::vector<std::string_view> MatchTable::Validate(const QuizItem& item) const {
  const Table table(item);
  std::vector<std::string_view> problems;
  if (table.rows.size() < LeastRows) problems.push_back("quiz.check.twoRows");
  if (std::ranges::any_of(table.cells, [](const QuizWord& cell) { return cell.text.IsEmpty(); }))
    problems.push_back("quiz.check.emptyCells");
  return problems;
}

// An open cell that doesn't exist could never be filled rightly, one in an empty column never at all.
bool MatchTable::CanBeAnswered(const QuizItem& item) const {
  const Table table(item);
  if (table.rows.empty() || table.columns.empty()) return false;
  // Adding `open` can't pass the end, as it is 1 only if there are at least two columns.
  return std::ranges::all_of(table.columns.begin() + static_cast<ptrdiff_t>(table.open), table.columns.end(),
                             [&](const QuizWord& column) { return table.In(column).size() == table.rows.size(); });
}

void MatchTable::BuildPlayer(Node& parent, QuizPlayContext& context) const { TableBoard::Make(parent, context); }

QuizGrade MatchTable::Grade(const QuizItem& item, const Json& answer) const {
  const Table table(item);
  // Rows count as wholes: with three rows, two cards swapped between two of them leave one part of
  // three, however many other cells are right.
  return AnswerParts::Grade(static_cast<size_t>(std::ranges::count_if(
                                table.rows, [&](const std::string& row) { return table.Right(row, answer); })),
                            table.rows.size());
}

// Gives the cards by row, such as "label: card, card; label: card". Rows without cards are left
// out, and a card whose cell no longer exists shows as "?".
std::string MatchTable::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  const Table table(item);
  std::string text;
  for (const std::string& row : table.rows) {
    std::string cards;
    for (const QuizWord& column : table.columns) {
      const std::string card = TextOf(answer, Table::CellId(row, column));
      if (card.empty()) continue;
      const QuizWord* cell = table.Cell(card);
      cards += (cards.empty() ? "" : ", ") + (cell ? QuestionTypes::Say(cell->text, language) : "?");
    }
    if (cards.empty()) continue;
    const std::string label = table.Label(row, language);
    text += (text.empty() ? "" : "; ") +
            (label.empty() ? cards : QueltLoc::GetIn(language, "common.labelValue", {label, cards}));
  }
  return text;
}

std::vector<QuizBar> MatchTable::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                         const std::string& language) const {
  const Table table(item);
  return AnswerParts::Count(
      table.rows.size(), answers,
      [&](size_t i) {
        const std::string label = table.Label(table.rows[i], language);
        return label.empty() ? table.rows[i] : label;
      },
      [&](size_t i, const Json& answer) { return table.Right(table.rows[i], answer); });
}

// Replaces what was placed with the cards that fit, cell by cell, so a right card stays even if
// the rest of its row was wrong. TableBoard::Build reads the same "placed" entry back.
void MatchTable::KeepRight(const QuizItem& item, const Json& tried, Json& state) const {
  const Table table(item);
  Json placed = Json::object();
  for (const QuizWord& cell : table.cells) {
    const std::string card = TextOf(tried, cell.Id());
    if (table.Fits(card, cell.Id())) placed[cell.Id()] = card;
  }
  state["placed"] = std::move(placed);
}

}  // namespace Quelt::Creator
