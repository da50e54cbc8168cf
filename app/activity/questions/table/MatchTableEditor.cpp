/*
 * Builds the fields and buttons that edit a table question, and writes their changes back to the
 * question's JSON. Typing goes through Write, which changes one word and leaves the interface
 * standing. Adding or removing rows and columns works on a freshly read Table and ends in Store,
 * which also asks for a refresh, as the set of fields is then different. The handlers keep copies
 * of ids, not pointers into the Table that BuildEditor read, since that one is gone once the
 * editor is built.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/table/MatchTable.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

// The editor of a table: a field for each cell, below the names of the columns.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Table = MatchTable::Table;

namespace {

// Sizes shared by the head and the rows below it, so that their fields line up.
constexpr float CellHeight = 36, CellGap = 6;

// Changes the word of that id, which is made if it is missing.
void Write(QuizEditContext& context, const std::string& key, const std::string& id, const std::string& row,
           const std::string& typed) {
  // Reads the words anew at each commit, so changes made since the field was built aren't
  // overwritten by an older copy.
  QuizWords words = QuestionTypes::Words(context.Data(), key);
  auto word = std::ranges::find_if(words, [&](const QuizWord& one) { return one.Id() == id; });
  // The position is the end here, so the new word is appended. The result of insert has to be
  // taken, as the old iterator is no longer valid.
  if (word == words.end()) word = words.insert(word, QuestionTypes::Word(id, context.language, "", false, row));
  // Sets the language being edited and leaves the other translations of the word alone.
  word->text.Set(context.language, Text::Trim(typed));
  QuestionTypes::SetWords(context.Data(), key, words);
  context.Changed();
}

TextField& AddField(Node& line, QuizEditContext& context, const std::string& key, const std::string& id,
                    const std::string& row, const QuizWord* word, std::string_view placeholder, float share) {
  // The ids are captured by value because the handler runs long after the arguments are gone. The
  // context is captured by reference and must outlive the field.
  auto commit = [&context, key, id, row](const std::string& typed) { Write(context, key, id, row, typed); };
  TextField& field = CreatorUI::Field(line, placeholder, word ? word->text.In(context.language) : "",
                                      {&context, commit}, -1, false, CellHeight);
  Factory::Size(CreatorUI::FieldBoxOf(field), 0, -1, share).SetMinWidth(0);
  return field;
}

// Columns of longer texts are wider.
float ShareOf(const Table& table, const QuizWord& column, const std::string& language) {
  size_t longest = Text::Length(column.text.In(language));
  for (const QuizWord* cell : table.In(column)) longest = std::max(longest, Text::Length(cell->text.In(language)));
  // The limits keep a column from being more than twice as wide as another: a longest text of 5
  // letters counts as 8, one of 12 as 12 and one of 40 as 16.
  return std::clamp(static_cast<float>(longest), 8.0f, 16.0f);
}

// `Next("r", ids)` is an id that no row has, nor had: answers may still name a deleted one. Columns have theirs by "c".
std::string Next(const char* letter, const std::vector<std::string>& ids, const Json& data) {
  const std::vector<std::string> deleted = [&] {
    std::vector<std::string> gone;  // columns, and cells by row and column
    if (const Json& list = PartOf(data, "deletedIds"); list.is_array()) {
      for (const Json& id : list) gone.push_back(AsText(id).value_or(""));
    }
    return gone;
  }();
  // Starts above the number of ids and goes on past those taken: with "r1" and "r3" it tries "r3",
  // then gives "r4". If "r4:c1" is among the deleted ids, "r4" counts as used too and the result
  // is "r5".
  for (size_t n = ids.size() + 1;; ++n) {
    const std::string id = letter + std::to_string(n);
    // The colon keeps "r1" from being taken for the row of "r10:c1".
    auto uses = [&](const std::string& gone) { return gone == id || gone.starts_with(id + ":"); };
    if (std::ranges::find(ids, id) == ids.end() && std::ranges::none_of(deleted, uses)) return id;
  }
}

// Writes the three lists together, as cells are found by ids made from the other two. Changed
// comes before Refresh, so the new data is reported before the editor is asked to rebuild.
void Store(QuizEditContext& context, const Table& table) {
  context.Data()["rows"] = table.rows;
  QuestionTypes::SetWords(context.Data(), "columns", table.columns);
  QuestionTypes::SetWords(context.Data(), "cells", table.cells);
  context.Changed();
  context.Refresh();
}

// Gives the new column a cell in each row at once: "c3" with rows "r1" and "r2" adds "r1:c3" and
// "r2:c3". Without them CanBeAnswered would fail if the column is open.
void AddColumn(QuizEditContext& context) {
  Table table(context.item());
  if (table.columns.size() >= MatchTable::MostColumns) return;
  std::vector<std::string> ids;
  for (const QuizWord& column : table.columns) ids.push_back(column.Id());
  const QuizWord column = QuestionTypes::Word(Next("c", ids, context.Data()), context.language, "");
  table.columns.push_back(column);
  for (const std::string& row : table.rows)
    table.cells.push_back(QuestionTypes::Word(Table::CellId(row, column), context.language, "", false, row));
  Store(context, table);
}

void RemoveColumn(QuizEditContext& context, const std::string& column) {
  Table table(context.item());
  if (table.columns.size() <= MatchTable::LeastColumns) return;
  std::erase_if(table.columns, [&](const QuizWord& one) { return one.Id() == column; });
  // The cells go with their column. The leading colon matters: ":c1" ends "r2:c1" but not
  // "r2:c11".
  std::erase_if(table.cells, [&](const QuizWord& cell) { return cell.Id().ends_with(":" + column); });
  Store(context, table);
}

// Below each column, as long as there are more than a table needs. `beside`: how wide the button after each row is.
void AddColumnTools(Node& parent, QuizEditContext& context, const Table& table, const std::vector<float>& shares,
                    float beside) {
  // RemoveColumn refuses at this number as well, so buttons here would do nothing.
  if (table.columns.size() <= MatchTable::LeastColumns) return;
  Box& row = CreatorUI::Row(parent, "ColumnTools", CellGap);
  for (size_t i = 0; i < table.columns.size(); ++i) {
    Box& place = CreatorUI::Row(row, "Place", 0, -1, Align::MiddleCenter);
    Factory::Size(place, 0, -1, shares[i]).SetMinWidth(0);
    CreatorUI::IconButton(place, "RemoveColumn", "delete", "quiz.table.removeColumn.tip",
                          {&context, [&context, id = table.columns[i].Id()] { RemoveColumn(context, id); }},
                          ControlSize::Small);
  }
  // An empty space as wide as the button that ends each row, so that these buttons stand below
  // their columns.
  Factory::Size(Factory::Rect(row, "End"), beside, -1, 0);
}

void AddRow(QuizEditContext& context) {
  Table table(context.item());
  if (table.rows.size() >= MatchTable::MostRows) return;
  const std::string row = Next("r", table.rows, context.Data());
  table.rows.push_back(row);
  for (const QuizWord& column : table.columns)
    table.cells.push_back(QuestionTypes::Word(Table::CellId(row, column), context.language, "", false, row));
  // Has to be set before Store asks for the refresh: BuildEditor compares it with the id of each
  // cell and starts typing in the one that matches.
  if (!table.columns.empty()) context.focus = "cells/" + Table::CellId(row, table.columns[0]);
  Store(context, table);
}

void RemoveRow(QuizEditContext& context, const std::string& row) {
  Table table(context.item());
  if (table.rows.size() <= MatchTable::LeastRows) return;
  std::erase(table.rows, row);
  // With the colon, removing "r1" leaves the cells of "r10" alone.
  std::erase_if(table.cells, [&](const QuizWord& cell) { return cell.Id().starts_with(row + ":"); });
  Store(context, table);
}

}  // namespace

void MatchTable::BuildEditor(Node& parent, QuizEditContext& context) const {
  const Table table(context.item());
  CreatorUI::Overline(parent, "quiz.edit.table");
  // No refresh is needed, as the editor shows the same fields whether the first column is fixed or
  // not.
  auto fix = [&context](bool on) {
    context.Data()["firstFixed"] = on;
    context.Changed();
  };
  CreatorUI::SwitchRow(parent, "quiz.table.firstFixed", "quiz.table.firstFixed.hint",
                       FlagOf(context.Data(), "firstFixed", true), {&context, fix});
  Box& head = CreatorUI::Row(parent, "Columns", CellGap, CellHeight);
  std::vector<float> shares;
  for (const QuizWord& column : table.columns) {
    // Worked out once per column and used again for its cells and its remove button, so the three
    // stay aligned.
    shares.push_back(ShareOf(table, column, context.language));
    AddField(head, context, "columns", column.Id(), "", &column, "quiz.table.column", shares.back());
  }
  QueltButton& more = CreatorUI::IconButton(head, "AddColumn", "add", "quiz.table.addColumn.tip",
                                            {&context, [&context] { AddColumn(context); }}, ControlSize::Small);
  more.SetInteractable(table.columns.size() < MostColumns);

  // Collected row by row from left to right, which is the order that Enter follows below.
  std::vector<Ref<TextField>> fields;
  for (const std::string& row : table.rows) {
    Box& line = CreatorUI::Row(parent, "Row_" + row, CellGap, CellHeight);
    for (size_t i = 0; i < table.columns.size(); ++i) {
      const std::string id = Table::CellId(row, table.columns[i]);
      TextField& field = AddField(line, context, "cells", id, row, table.Cell(id), "quiz.table.cell", shares[i]);
      fields.push_back(field);
      if (context.focus == "cells/" + id) field.StartTyping();
    }
    CreatorUI::IconButton(line, "Remove", "delete", "quiz.table.removeRow.tip",
                          {&context, [&context, row] { RemoveRow(context, row); }}, ControlSize::Small)
        .SetInteractable(table.rows.size() > LeastRows);
  }
  // Comes after the head because it needs the width of the add button there.
  AddColumnTools(parent, context, table, shares, more.node().Get<Box>()->width());
  const bool full = table.rows.size() >= MostRows;
  QueltButton& add = CreatorUI::Button(parent, "quiz.table.addRow", ButtonVariant::Secondary, "add",
                                       {&context, [&context] { AddRow(context); }});
  Factory::FillWidth(add);
  add.SetInteractable(!full);
  // Enter goes on to the next cell, and from the last one to a new row.
  for (size_t i = 0; i < fields.size(); ++i) {
    // Empty for the last field, which is how its handler knows to add a row instead. A blank last
    // cell adds none, so pressing Enter repeatedly doesn't pile up empty rows.
    const Ref<TextField> next = i + 1 < fields.size() ? fields[i + 1] : Ref<TextField>();
    fields[i]->submitted.Listen(
        Action<const std::string&>(&*fields[i], [next, full, &context](const std::string& typed) {
          if (next)
            next->StartTyping();
          else if (!full && !Text::IsBlank(typed))
            AddRow(context);
        }));
  }
}

}  // namespace Quelt::Creator
