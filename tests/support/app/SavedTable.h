#pragma once
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// A table that somebody has saved for a spreadsheet, with its titles in the first row.
struct SavedTable {
  using Row = std::vector<std::string>;
  std::vector<Row> rows;

  explicit SavedTable(std::string_view text) {
    Row row(1);
    bool quoted = false;
    for (const char next : text) {
      if (next == '"') {
        quoted = !quoted;
      } else if (quoted || (next != ',' && next != '\n')) {
        row.back() += next;
      } else if (next == ',') {
        row.emplace_back();
      } else {
        rows.push_back(std::exchange(row, Row(1)));
      }
    }
  }
  size_t Column(std::string_view title) const {
    return rows.empty() ? 0 : static_cast<size_t>(std::ranges::find(rows[0], title) - rows[0].begin());
  }
  // Empty where there is no such row or title. A row is known by its first cell.
  std::string Cell(std::string_view name, std::string_view title) const {
    for (const Row& row : rows) {
      if (row[0] == name && Column(title) < row.size()) return row[Column(title)];
    }
    return "";
  }
  double Sum(std::string_view title) const {
    double sum = 0;
    for (const Row& row : rows) sum += Column(title) < row.size() ? std::atof(row[Column(title)].c_str()) : 0;
    return sum;
  }
};
