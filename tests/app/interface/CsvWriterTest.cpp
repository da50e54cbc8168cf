/*
 * Checks the text that CsvWriter builds from rows: separators and decimal marks by language,
 * quotes, and an apostrophe before what a spreadsheet could read as a formula.
 */
#include <gtest/gtest.h>

#include "app/interface/files/CsvWriter.h"

using Quelt::UI::CsvWriter;

namespace {

TEST(CsvWriter, WritesWhatTheSpreadsheetOfEachLanguageReads) {
  // In French the comma marks decimals, so semicolons part the cells.
  for (const auto& [language, expected] : {std::pair("en", "person,points,runs\n\"Zoé, \"\"Z\"\"\",-2.5,3\n,,1\n"),
                                           {"fr", "person;points;runs\n\"Zoé, \"\"Z\"\"\";-2,5;3\n;;1\n"}}) {
    CsvWriter table(language);
    table.Row("person", std::string("points"), "runs");
    table.Row("Zoé, \"Z\"", -2.5, 3);
    table.Row("", std::nan(""), 1u);
    EXPECT_EQ(table.text(), expected);
  }
}

TEST(CsvWriter, LeavesNoFormulaInWhatPeopleWrote) {
  // A signed number stays as it is, even with a unit behind it; -5-2 could be calculated, so it
  // gets the apostrophe.
  const std::pair<const char*, const char*> cells[] = {
      {"=SUM(A1)", "'=SUM(A1)"},
      {"-5 °C", "-5 °C"},
      {"+100", "+100"},
      {"-5-2", "'-5-2"},
      {"+1|cmd", "'+1|cmd"},
      {"- milk", "'- milk"},
      {"a-b = c", "a-b = c"},
      {"x;=1+1", "\"x;'=1+1\""},  // where semicolons part the cells
      {"x,\"=1+1\"", "\"x,'\"\"=1+1\"\"\""},
      {"x\n@y", "\"x\n'@y\""},
  };
  for (const auto& [text, expected] : cells) {
    CsvWriter table("en");
    table.Row(text);
    EXPECT_EQ(table.text(), std::string(expected) + "\n") << text;
  }
}

}  // namespace
