/*
 * Feeds changed input to the readers of plain values: JSON, records, text, numbers, dates,
 * settings and packed bytes. Most checks go in a circle, where what was read is written and must
 * read back the same. Where an input may hold a NaN, written texts are compared or the NaN is let
 * through.
 */
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "base/data/GZip.h"
#include "base/data/Record.h"
#include "base/data/Settings.h"
#include "base/words/Dates.h"
#include "tests/fuzz/Fuzz.h"

namespace {

// Has a field of each shape a record is tried with, and holds itself in a list, so inputs can
// nest.
struct Leaf {
  std::string text;
  float number = 1;
  std::optional<int> whole;
  std::map<int, bool> flags;
  std::vector<Leaf> inner;
  ByName<Json> rest;
  FIELDS(text, number, whole, flags, inner, rest)
};

}  // namespace

READER(Json, R"({"a":[1,-2.5e3,true,null,"\ud83d\ude00\n"],"b":{}})", "[[],{\"\":0.1}]", "\xEF\xBB\xBF\"\\u0041\"") {
  Reading<Json> tree = ReadJson(input);
  if (!tree) return Check(!tree.why.empty());
  // What was written reads as the same tree.
  for (bool indented : {false, true}) Check(*ReadJson(WriteJson(*tree, indented)) == *tree);
}

READER(Record, R"({"text":"a","number":1.5,"whole":null,"flags":{"1":true},"inner":[{"inner":[]}],"rest":{"x":[1]}})",
       R"({"TEXT":5,"number":"NaN","flags":[],"inner":null})") {
  // The input is read under both sets of rules, but what was written is read with the default
  // ones.
  for (const JsonRules& rules : {Record::Documents, Record::Blocks}) {
    auto leaf = Record::Read<Leaf>(input, rules);
    if (!leaf) continue;
    std::string written = Record::Write(*leaf);
    auto again = Record::Read<Leaf>(written);
    Check(again && Record::Write(*again) == written);
  }
}

READER(Text, "aé😀b \xFF", "Crème BRÛLÉE\r\n\u00A0x", "\xED\xA0\x80") {
  std::string text(input), fixed = Text::Repaired(text);
  Check(Text::IsValid(fixed) && Text::FromUtf16(Text::ToUtf16(text)) == fixed);
  // Length counts UTF-16 units, so an emoji beyond the first 65536 characters counts as two.
  Check(Text::ToUtf16(fixed).size() == Text::Length(fixed));
  for (size_t length : {0u, 1u, 2u, 3u, 50u}) {
    std::string cut = Text::Cut(fixed, length);
    // A cut may come out shorter than asked: "aé😀b" cut to 3 can keep no more than "aé", since
    // half an emoji isn't valid.
    Check(Text::IsValid(cut) && Text::Length(cut) <= length && fixed.starts_with(cut));
  }
  // Changing case must keep the length, which rules out turning ß into SS.
  Check(Text::Length(Text::Upper(fixed)) == Text::Length(fixed) &&
        Text::Length(Text::Lower(fixed)) == Text::Length(fixed));
  Check(Text::Order(text, text) == 0 &&
        Text::EqualIgnoringCase(Text::Lower(text), text) == Text::EqualIgnoringCase(text, Text::Lower(text)));
  Text::Folded(text);
  Text::Trim(text);
  Text::Lines(text);
  Text::Composed(text);
  Text::IsBlank(text);
  static const Pattern words("(?<![a-z])(\\w+)\\s*");
  words.Replace(text, "-");
}

READER(Numbers, "0.##;-0;'x'", "{0:00}:{1,5:N2}", "-1.5e-7", "#,##0.00 %", "{{{0}}}", "\\0;;F12") {
  for (double value : {0.0, -0.0049, 1234567.895, 1e300, -4e-310}) {
    Numbers::TryFormat(value, input);
    Numbers::TryFormat(static_cast<float>(value), input);
  }
  Numbers::TryFormat(INT64_MIN, input);
  Numbers::Fill(input, {"text", 7, 2.5f});
  // A NaN would fail this comparison, so it also demands that the parser gives none.
  if (auto number = Numbers::ParseDouble(input)) Check(Numbers::ParseDouble(Numbers::Shortest(*number)) == number);
  if (auto number = Numbers::ParseFloat(input)) Check(Numbers::ParseFloat(Numbers::Shortest(*number)) == number);
  if (auto number = Numbers::ParseLong(input)) Check(Numbers::ParseLong(std::to_string(*number)) == number);
}

READER(Dates, "2025-03-04T09:05:07.1234567+01:00", "2024-02-29 10:00", "yyyy-MMM-dd'T'HH:mm:ss.fff", "0001-01-01") {
  Moment now = Dates::FromSeconds(1.7e9);
  Dates::Format(now, input);
  Dates::FormatLocal(now, input);
  // Seven digits keep a fraction such as .1234567 whole; fewer would lose the end.
  if (auto moment = Dates::Parse(input)) Check(Dates::Parse(Dates::Utc(*moment, 7)) == moment);
}

READER(Settings, "{\n  \"a\": \"one\",\n  \"b\": 2,\n  \"c\": 0.5\n}\n", "{\n  \"a\": \"one\",\n  \"b\": 2") {
  // Runs once, before the first file is written, and keeps the settings in a folder of their own
  // under out/fuzz.
  static const bool prepared = [] {
    Files::UseProfile("out/fuzz/settings");
    Log::SetOn(false);
    return true;
  }();
  Files::Write(Files::Data() + "/settings.json", input);
  std::string text = Settings::Text("a");
  float number = Settings::Float("c");
  Settings::SetInt("new", prepared);
  Check(Settings::Save());
  // Ending the run drops what is held in memory, so the checks below read the saved file. The
  // second EndRun lets the next input start afresh.
  PerRunState::EndRun();
  Check(Settings::Text("a") == text && Settings::Int("new") == 1);
  Check(Settings::Float("c") == number || std::isnan(number));
  PerRunState::EndRun();
}

// The length is given because the bytes hold zeros, which would end the text early.
READER(GZip, std::string("\x1f\x8b\x08\0\0\0\0\0\0\x03\x4b\x04\0\x43\xbe\xb7\xe8\x01\0\0\0", 21)) {
  auto bytes = GZip::Unpack(input, 1 << 20);
  // The limit keeps a small input from unpacking to more than 1 << 20 bytes.
  if (bytes) Check(bytes->size() <= 1 << 20 && GZip::Unpack(GZip::Pack(*bytes)) == bytes);
}
