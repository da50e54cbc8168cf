#pragma once
#include <concepts>
#include <string>
#include <string_view>

#include "base/Action.h"

namespace Quelt::UI {

// Writes a table for spreadsheet programs, as those of the reader's language expect it: in French, semicolons stand
// between cells and a comma before the fraction. A text that a spreadsheet would run as a formula gets an apostrophe.
//
//   CsvWriter table;
//   table.Row("person", "points");
//   table.Row(name, 12.5);
//   table.Save("results.csv", done);  // asks where; `done` gets the path, or nothing
class CsvWriter {
 public:
  CsvWriter();  // in today's language
  explicit CsvWriter(std::string_view language);

  template <class... Cells>
  void Row(const Cells&... cells) {
    (Add(cells), ...);
    EndRow();
  }
  // Cell by cell, for rows whose length isn't known.
  void Add(std::string_view text);
  template <class T>
    requires(std::integral<T> && !std::same_as<T, bool>) || std::floating_point<T>
  void Add(T number) {
    if constexpr (std::integral<T>)
      AddWhole(static_cast<int64_t>(number));
    else
      AddNumber(static_cast<double>(number), "0.######");
  }
  void AddNumber(double number, std::string_view pattern);  // "0.##"; an empty cell if it is none
  void EndRow();

  const std::string& text() const { return text_; }
  void Save(std::string fileName, Action<const std::string&> done) const;

 private:
  void AddWhole(int64_t number);
  void Put(std::string_view cell);
  std::string text_;
  char separator_, point_;
  bool begun_ = false;  // the row has a cell
};

}  // namespace Quelt::UI
