#pragma once
#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// Numbers to text and back, the same on every machine, and the two ways to round.
namespace Numbers {

// Halves go to the even neighbour.
inline float Round(float value) { return std::nearbyint(value); }
inline double Round(double value) { return std::nearbyint(value); }
double Round(double value, int decimals);
// Halves go away from zero.
inline float RoundAway(float value) { return std::round(value); }
inline double RoundAway(double value) { return std::round(value); }
// Converts to the nearest value that fits; NaN becomes 0.
template <std::signed_integral Int = int>
Int ToInt(double value) {
  constexpr double end = -static_cast<double>(std::numeric_limits<Int>::min());
  if (!(value > -end)) return value <= -end ? std::numeric_limits<Int>::min() : Int(0);
  return value < end ? static_cast<Int>(value) : std::numeric_limits<Int>::max();
}
inline int RoundToInt(double value) { return ToInt(Round(value)); }

// Plain text: 7 significant digits; 1E+07 from ten million up, 1E-05 below 0.0001.
std::string Plain(float value);
std::string Shortest(float value);  // reads back as the same number: 0.1, 1
std::string Shortest(double value);

struct Marks {
  std::string_view point = ".", group = ",";
};
inline constexpr Marks French{",", "\u00A0"};

// Writes a number by a pattern like "0.##", "00", "+0.##;-0.##;0", "N0" or "F2". Halves are rounded away from zero.
// None for a bad pattern.
std::optional<std::string> TryFormat(double value, std::string_view pattern, Marks marks = {});
std::optional<std::string> TryFormat(float value, std::string_view pattern, Marks marks = {});
std::optional<std::string> TryFormat(int64_t value, std::string_view pattern, Marks marks = {});
// The same, with plain text for a bad pattern.
template <class T>
  requires std::integral<T> || std::floating_point<T>
std::string Format(T value, std::string_view pattern = "0.#####", Marks marks = {}) {
  using Kind = std::conditional_t<std::integral<T>, int64_t, T>;
  return TryFormat(static_cast<Kind>(value), pattern, marks).value_or(Plain(static_cast<float>(value)));
}

// A text or number that takes its place in another text.
class Filling {
 public:
  Filling(std::string text);
  Filling(std::string_view text) : Filling(std::string(text)) {}
  Filling(const char* text) : Filling(std::string(text)) {}
  Filling(float value) : value_(value) {}
  Filling(double value) : value_(value) {}
  template <std::integral Int>
    requires(!std::same_as<Int, bool>)
  Filling(Int value) : value_(static_cast<int64_t>(value)) {}
  Filling(const Filling& other);
  ~Filling();
  bool operator==(const Filling&) const = default;
  std::optional<std::string> Text(std::string_view pattern, Marks marks) const;

 private:
  std::variant<std::string, int64_t, float, double> value_;
};

// `Fill("{0:00}:{1:00}", {minutes, seconds})`. Text whose places are wrong comes back as it is.
std::string Fill(std::string_view text, const std::vector<Filling>& values, Marks marks = {});

// With spaces around, a sign, a point and an exponent. None for anything else, infinities included.
std::optional<float> ParseFloat(std::string_view text);
std::optional<double> ParseDouble(std::string_view text);
// With spaces around and a sign. None if it doesn't fit.
std::optional<int32_t> ParseInt(std::string_view text);
std::optional<int64_t> ParseLong(std::string_view text);

}  // namespace Numbers
