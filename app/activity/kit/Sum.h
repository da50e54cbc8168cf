#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace Quelt::Creator {

// A sum that is typed into the calculator, and its result: "2+3×4". The keys are digits, "+", "−", "×", "÷", "%", "=",
// "C", "back" and the comma of the language.
class Sum {
 public:
  static constexpr size_t Longest = 32;  // characters that one can type

  // The result, when this key gave one.
  std::optional<double> Press(std::string_view key, char comma);
  const std::string& typed() const { return typed_; }
  const std::string& above() const { return above_; }  // what the result came from
  bool failed() const { return failed_; }              // the last "=" gave no number

  static std::optional<double> Evaluate(std::string_view sum, char comma);
  static std::string Say(double number, char comma);

 private:
  void Percent(char comma);
  void Append(std::string_view key);
  std::string typed_, above_;
  bool showsResult_ = false, failed_ = false;
};

}  // namespace Quelt::Creator
