/*
 * Builds the text of a table in memory and hands it over to be saved. Texts first pass through
 * WithoutFormulas and are then quoted where needed, while numbers go straight to Put, so that -5
 * stays a number. Put sets the separators, and EndRow must close each row added cell by cell.
 */
#include "app/interface/files/CsvWriter.h"

#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"

namespace Quelt::UI {

namespace {

// A program that expects another separator, or breaks lines inside quotes, begins a new cell after each of these.
constexpr std::string_view Separators = ",;\t\r\n", FormulaSigns = "=+-@";

// "-5 °C" and "+3 points" calculate nothing. "-5-2" would.
bool IsAmount(std::string_view text) {
  constexpr std::string_view Calculates = "=+-*/^&<>()[]{}|!:'\"@#$";
  const std::string_view rest = text.substr(1, text.find_first_of(Separators) - 1);
  return (text[0] == '+' || text[0] == '-') && !rest.empty() && rest[0] >= '0' && rest[0] <= '9' &&
         rest.find_first_of(Calculates) == rest.npos;
}

bool IsFormula(std::string_view text) { return FormulaSigns.find(text[0]) != text.npos && !IsAmount(text); }

std::string WithoutFormulas(std::string_view text) {
  std::string safe;
  bool begins = true;
  for (size_t at = 0; at < text.size(); ++at) {
    // Quotes after a separator are skipped to find what the cell would begin with, so "a;=1"
    // becomes "a;'=1". At the very start a quote counts as text, since Add doubles it.
    const size_t first = at == 0 ? 0 : text.find_first_not_of('"', at);
    if (begins && first != text.npos && IsFormula(text.substr(first))) safe += '\'';
    safe += text[at];
    begins = Separators.find(text[at]) != std::string_view::npos;
  }
  return safe;
}

}  // namespace

CsvWriter::CsvWriter() : CsvWriter(QueltLoc::Language()) {}

CsvWriter::CsvWriter(std::string_view language) : point_(QueltNumbers::ShownIn(language).point[0]) {
  // Where the comma marks the fraction, 1,5 would otherwise fall into two cells.
  separator_ = point_ == ',' ? ';' : ',';
}

void CsvWriter::Add(std::string_view text) {
  const std::string safe = WithoutFormulas(text);
  if (safe.find('"') == std::string::npos && safe.find_first_of(Separators) == std::string::npos) return Put(safe);
  std::string quoted = "\"";
  // Quotes inside are doubled: say "hi" becomes "say ""hi""".
  for (char c : safe) quoted.append(c == '"' ? 2 : 1, c);
  Put(quoted + '"');
}

void CsvWriter::AddWhole(int64_t number) { Put(std::to_string(number)); }

void CsvWriter::AddNumber(double number, std::string_view pattern) {
  const std::string_view point(&point_, 1);
  // Infinity and NaN leave an empty cell, which keeps the later cells in their columns.
  Put(std::isfinite(number) ? Numbers::Format(number, pattern, {.point = point, .group = ""}) : "");
}

void CsvWriter::Put(std::string_view cell) {
  // Asks begun_ and not the text, so an empty first cell still gets its separator after it.
  if (begun_) text_ += separator_;
  begun_ = true;
  text_ += cell;
}

void CsvWriter::EndRow() {
  text_ += '\n';
  begun_ = false;
}

void CsvWriter::Save(std::string fileName, Action<const std::string&> done) const {
  QueltFilePicker::SaveText(std::move(fileName), text_, "text/csv", std::move(done));
}

}  // namespace Quelt::UI
