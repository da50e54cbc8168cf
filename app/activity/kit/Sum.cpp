/*
 * Runs the calculator's line of text key by key. Press edits `typed_`, and on "=" has Evaluate
 * work it out, puts the sum into `above_` and the result in its place. `showsResult_` lets the
 * next key know whether it goes on from a result or starts anew.
 */
#include "app/activity/kit/Sum.h"

#include <array>
#include <cmath>
#include <vector>

#include "app/activity/clues/KitTools.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

// These signs take several bytes in UTF-8, so they are compared as text and skipped by their size.
// The plain "-" is no operator; Evaluate uses it only as the sign of a number.
constexpr std::string_view Minus = "−", Times = "×", Divided = "÷";
constexpr std::array<std::string_view, 4> Operators{"+", Minus, Times, Divided};

// The operator that begins there; empty if none does.
std::string_view OperatorAt(std::string_view text, size_t at) {
  for (const std::string_view one : Operators) {
    if (text.substr(at).starts_with(one)) return one;
  }
  return {};
}

std::string_view OperatorAtEnd(std::string_view text) {
  for (const std::string_view one : Operators) {
    if (text.ends_with(one)) return one;
  }
  return {};
}

// The position at which the last number begins.
size_t LastNumber(std::string_view text) {
  // Counted in bytes: in "12×34" the last number begins at 4, as × takes two.
  size_t begin = 0;
  for (size_t at = 0; at < text.size(); ++at) {
    if (const std::string_view one = OperatorAt(text, at); !one.empty()) begin = at + one.size();
  }
  return begin;
}

std::optional<double> Parse(std::string text, char comma) {
  if (comma == ',') text = Text::Replace(text, ",", ".");
  return Numbers::ParseDouble(text);
}

}  // namespace

std::optional<double> Sum::Evaluate(std::string_view sum, char comma) {
  std::vector<double> numbers;
  std::vector<std::string_view> between;
  std::string number;
  bool afterOperator = true;
  for (size_t at = 0; at < sum.size();) {
    const std::string_view one = OperatorAt(sum, at);
    // A minus where a number should begin is its sign, so "2×−3" is -6. A second one in a row
    // finds only "-" to read, and the sum fails.
    if (one == Minus && number.empty() && afterOperator) {
      number = "-";  // a sign
      afterOperator = false;
    } else if (!one.empty()) {
      const std::optional<double> read = Parse(number, comma);
      if (!read) return std::nullopt;
      numbers.push_back(*read);
      between.push_back(one);
      number.clear();
      afterOperator = true;
    } else {
      number += sum[at];
    }
    at += std::max<size_t>(one.size(), 1);
  }
  const std::optional<double> last = Parse(number, comma);
  if (!last) return std::nullopt;
  numbers.push_back(*last);

  // Times and divided come first, from left to right. The result takes the place of both numbers
  // and `i` stays, so the next operator works on it: "8÷4×2" goes from 8, 4, 2 to 2, 2 and then 4.
  for (size_t i = 0; i < between.size();) {
    if (between[i] != Times && between[i] != Divided) {
      ++i;
      continue;
    }
    if (between[i] == Divided && numbers[i + 1] == 0) return std::nullopt;
    numbers[i] = between[i] == Times ? numbers[i] * numbers[i + 1] : numbers[i] / numbers[i + 1];
    numbers.erase(numbers.begin() + static_cast<ptrdiff_t>(i) + 1);
    between.erase(between.begin() + static_cast<ptrdiff_t>(i));
  }
  double value = numbers[0];
  for (size_t i = 0; i < between.size(); ++i) value += between[i] == Minus ? -numbers[i + 1] : numbers[i + 1];
  // A result too large for a double counts as a failure.
  return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

std::string Sum::Say(double number, char comma) {
  const std::string said = KitTools::Say(number);
  return comma == ',' ? Text::Replace(said, ".", ",") : said;
}

void Sum::Append(std::string_view key) {
  if (Text::Length(typed_) < Longest) typed_ += key;
}

std::optional<double> Sum::Press(std::string_view key, char comma) {
  const bool shown = std::exchange(showsResult_, false);
  failed_ = false;
  if (key == "C") {
    typed_.clear();
    above_.clear();
  } else if (key == "back") {
    // Goes back over a whole result, or else one character. The max keeps an empty line from
    // counting below zero.
    typed_ = shown ? "" : Text::Cut(typed_, std::max<size_t>(Text::Length(typed_), 1) - 1);
  } else if (key == "=") {
    if (typed_.empty()) return std::nullopt;
    showsResult_ = true;
    const std::optional<double> value = Evaluate(typed_, comma);
    failed_ = !value;
    if (!value) return std::nullopt;
    above_ = typed_;
    typed_ = Say(*value, comma);
    return value;
  } else if (key == "%") {
    Percent(comma);
  } else if (!OperatorAt(key, 0).empty()) {
    // A new operator replaces the one at the end: "5+" and then × is "5×". On an empty line only a
    // minus is taken, as a sign.
    typed_.resize(typed_.size() - OperatorAtEnd(typed_).size());
    if (!typed_.empty() || key == Minus) Append(key);
  } else {
    if (shown) {
      typed_.clear();
      above_.clear();
    }
    // A second comma within the same number is ignored; after "1.5+2" it is taken, as the search
    // begins at the 2.
    const bool second = key[0] == comma && typed_.find(comma, LastNumber(typed_)) != std::string::npos;
    if (!second) Append(key);
  }
  return std::nullopt;
}

// "200+10" with a percent is "200+20": so much of what stands before.
void Sum::Percent(char comma) {
  const size_t begin = LastNumber(typed_);
  std::optional<double> number = Evaluate(std::string_view(typed_).substr(begin), comma);
  if (!number) return;
  const std::string_view before = std::string_view(typed_).substr(0, begin), sign = OperatorAtEnd(before);
  if (sign == "+" || sign == Minus) {
    // For "200+10", 10 × 200 / 100 is 20. After × or ÷ this step is skipped, so "200×10" becomes
    // "200×0.1". A lone "−10" has nothing before its sign and becomes "−0.1".
    if (const auto whole = Evaluate(before.substr(0, before.size() - sign.size()), comma)) number = *number * *whole;
  }
  typed_ = std::string(before) + Say(*number / 100, comma);
}

}  // namespace Quelt::Creator
