/*
 * Finds the one number in a typed text and lists the values it may stand for. ReadTypedNumber goes
 * to the first digit, looks back for a decimal mark and a minus, then lets TakeBody move the
 * position past digits and marks. After an optional exponent, the rest is searched for signs of a
 * second number. Readings then decides what the points and commas mean; the language settles the
 * order of two readings, not which ones exist.
 */
#include "app/activity/questions/number/TypedNumber.h"

#include <algorithm>
#include <cmath>

#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

bool IsDigit(char32_t c) { return c >= U'0' && c <= U'9'; }
bool IsMinus(char32_t c) { return c == U'-' || c == U'\u2212' || c == U'\u2013' || c == U'\u2012'; }
bool IsSpace(char32_t c) { return c == U' ' || c == U'\u00A0' || c == U'\u202F' || c == U'\u2009'; }
bool IsGap(char32_t c) { return IsSpace(c) || c == U'\'' || c == U'\u2019'; }  // between thousands

size_t DigitsFrom(std::u32string_view text, size_t at) {
  size_t count = 0;
  while (at + count < text.size() && IsDigit(text[at + count])) ++count;
  return count;
}

// Digits with the marks between them; spaces only where three digits follow.
std::string TakeBody(std::u32string_view text, size_t& at) {
  std::string body;
  for (; at < text.size(); ++at) {
    const char32_t c = text[at];
    // The digits after each character decide whether it belongs: "1 000" gives "1000", while "1
    // 00" stops at the space.
    const size_t next = DigitsFrom(text, at + 1);
    if (IsDigit(c))
      body += static_cast<char>(c);
    else if ((c == U'.' || c == U',') && next > 0)
      body += static_cast<char>(c);
    else if (!(IsGap(c) && next == 3 && !body.empty() && body.find_first_of(".,") == std::string::npos))
      break;
  }
  return body;
}

// Removes a mark that parts thousands; false if it doesn't.
bool Join(std::string& whole, char mark) {
  size_t from = whole.find(mark);
  // A text without the mark counts as joined; one to three digits must stand before the first
  // mark.
  if (from == 0 || from > 3) return from == std::string::npos;
  while (from != std::string::npos) {
    const size_t next = whole.find(mark, from + 1);
    // A distance of 4 is the mark and its three digits: "12,345,678" passes and "12,34" doesn't. A
    // failed check leaves the text unchanged.
    if ((next == std::string::npos ? whole.size() : next) - from != 4) return false;
    from = next;
  }
  std::erase(whole, mark);
  return true;
}

std::vector<std::string> Readings(std::string body, std::string_view language) {
  const size_t last = body.find_last_of(".,");
  if (last == std::string::npos) return {body};
  const char mark = body[last], other = mark == '.' ? ',' : '.';
  const bool once = std::ranges::count(body, mark) == 1;
  std::string joined = body, whole = body.substr(0, last);
  if (body.find(other) != std::string::npos) {  // the last one is the decimal point
    // "1.234,5" becomes "1234.5"; a decimal mark that occurs twice makes the text unreadable.
    if (!once || !Join(whole, other)) return {};
    return {whole + "." + body.substr(last + 1)};
  }
  // A leading zero rules out thousands, so "0,125" is read only as a fraction.
  const bool thousands = Join(joined, mark) && body[0] != '0';
  if (!once) return thousands ? std::vector<std::string>{joined} : std::vector<std::string>();
  std::vector<std::string> readings{whole + "." + body.substr(last + 1)};
  // English reads "1,000" as 1000 first and then 1; "1.000" gives 1 first in either language.
  if (thousands) readings.insert(mark == ',' && language != "fr" ? readings.begin() : readings.end(), joined);
  return readings;
}

}  // namespace

std::vector<double> ReadTypedNumber(std::string_view typed, std::string_view language) {
  std::u32string text;
  for (const char32_t c : Text::Characters(typed)) text += c;
  size_t at = 0;
  while (at < text.size() && !IsDigit(text[at])) ++at;
  if (at == text.size()) return {};
  size_t before = at;
  // Takes in the mark of ".5", which the search for a digit passed over.
  if (before > 0 && (text[before - 1] == U'.' || text[before - 1] == U',')) --at, --before;
  while (before > 0 && IsSpace(text[before - 1])) --before;
  const bool minus = before > 0 && IsMinus(text[before - 1]);
  if (minus && before > 1 && IsMinus(text[before - 2])) return {};

  const std::string body = TakeBody(text, at);
  std::string exponent;
  if (at + 1 < text.size() && (text[at] == U'e' || text[at] == U'E')) {
    const bool sign = IsMinus(text[at + 1]) || text[at + 1] == U'+';
    const size_t from = at + 1 + sign, digits = DigitsFrom(text, from);
    if (digits > 0 && digits < 4) {
      exponent = sign && text[at + 1] != U'+' ? "e-" : "e";
      for (size_t i = 0; i < digits; ++i) exponent += static_cast<char>(text[from + i]);
      at = from + digits;
    }
  }
  // A unit may follow, as "m2"; a second number may not, as in "1/2".
  while (at < text.size() && IsSpace(text[at])) ++at;
  // A minus after the number, as in "5-3", makes it a calculation and not one number.
  if (at < text.size() && IsMinus(text[at])) return {};
  for (size_t i = at; i < text.size() && !Text::IsLetter(text[i]); ++i) {
    if (IsDigit(text[i])) return {};
  }
  // A digit right after a space starts a second number, so "5 m 2" gives nothing but "5 m2" gives
  // 5.
  for (size_t i = at; i < text.size(); ++i) {
    if (IsDigit(text[i]) && IsSpace(text[i - 1])) return {};
  }
  std::vector<double> values;
  for (const std::string& reading : Readings(body, language)) {
    const std::string number = reading.starts_with('.') ? "0" + reading : reading;
    if (const auto value = Numbers::ParseDouble(number + exponent)) values.push_back(minus ? -*value : *value);
  }
  return values;
}

}  // namespace Quelt::Creator
