/*
 * Writes numbers as text and reads them back. A number is first taken apart into decimal digits
 * and a power of ten, so rounding and patterns work on the digits one sees, not on a binary value.
 * FormatAny then hands it with its pattern to Standard or Custom, while Written needs no pattern.
 * Fill puts such texts into a larger one. Parsing rests on std::from_chars, after Inner has cut
 * what that function won't take.
 */
#include "base/Numbers.h"

#include "base/Text.h"

namespace {

// A number as its decimal digits: 0.digits times ten to the power. Zero has no digits.
struct Digits {
  // 12.5 is "125" with power 2, and 0.05 is "5" with power -1. Zeros at either end are left out,
  // which is why an empty string can stand for zero.
  std::string digits;
  int power = 0;
  bool negative = false;

  // Leaves so many digits behind the point; halves go away from zero.
  void RoundTo(int decimals) {
    // 9.96 to one decimal: keep is 2, the 6 rounds up, both nines drop out and "1" with power 2 is
    // left, which is 10. With keep 0 the first digit alone decides, so 0.05 becomes 0.1; with
    // less, nothing is left.
    int keep = power + decimals;
    if (keep >= static_cast<int>(digits.size())) return;
    bool up = keep >= 0 && digits[static_cast<size_t>(keep)] >= '5';
    digits.resize(static_cast<size_t>(std::max(keep, 0)));
    while (up && !digits.empty() && digits.back() == '9') digits.pop_back();
    if (up && digits.empty()) {
      digits = "1";
      ++power;
    } else if (up) {
      ++digits.back();
    }
    while (!digits.empty() && digits.back() == '0') digits.pop_back();
  }
  char At(int place) const {  // 0 is the digit before the point, -1 the one behind it
    int index = power - 1 - place;
    return index >= 0 && index < static_cast<int>(digits.size()) ? digits[static_cast<size_t>(index)] : '0';
  }
};

// From "d.ddde+xx".
Digits FromScientific(std::string_view text) {
  Digits result;
  result.negative = text.starts_with('-');
  if (result.negative) text.remove_prefix(1);
  size_t e = text.find('e');
  for (char letter : text.substr(0, e)) {
    if (letter != '.') result.digits += letter;
  }
  std::string_view power = text.substr(e + 1);
  if (power.starts_with('+')) power.remove_prefix(1);
  std::from_chars(power.data(), power.data() + power.size(), result.power);
  // 0.digits needs one more than d.ddd: 1.25e+01 gives "125" with power 2.
  ++result.power;
  while (!result.digits.empty() && result.digits.back() == '0') result.digits.pop_back();
  return result;
}

// std::to_chars gives the fewest digits that read back in T itself, so a float must not be widened
// first: 0.35f gives "35" and rounds to 0.4, but as a double it lies just below the half.
template <class T>
Digits DigitsOf(T value) {
  char room[48];
  if constexpr (std::integral<T>) {
    Digits result;
    result.digits = {room, std::to_chars(room, room + sizeof room, value).ptr};
    result.negative = value < 0;
    if (result.negative) result.digits.erase(0, 1);
    // Counted before the zeros go: 1200 has power 4 and the digits "12".
    result.power = static_cast<int>(result.digits.size());
    while (!result.digits.empty() && result.digits.back() == '0') result.digits.pop_back();
    return result;
  } else {
    return FromScientific({room, std::to_chars(room, room + sizeof room, value, std::chars_format::scientific).ptr});
  }
}

const char* Unreal(double value) { return std::isnan(value) ? "NaN" : value < 0 ? "-Infinity" : "Infinity"; }

void PutWhole(std::string& out, const Digits& number, int least, bool grouped, std::string_view group) {
  for (int place = std::max(number.power, least) - 1; place >= 0; --place) {
    out += number.At(place);
    // 1234567 gets its marks after places 6 and 3, never after the last digit.
    if (grouped && place > 0 && place % 3 == 0) out += group;
  }
}

// One letter and perhaps a number of digits: "N0", "F2", "D3".
std::optional<std::string> Standard(Digits number, char letter, int decimals, bool whole, Numbers::Marks marks) {
  std::string out;
  if (letter == 'D' || letter == 'd') {
    if (!whole) return std::nullopt;
    if (number.negative) out += '-';
    PutWhole(out, number, std::max(decimals, 1), false, {});
    return out;
  }
  if (letter != 'N' && letter != 'n' && letter != 'F' && letter != 'f') return std::nullopt;
  if (decimals < 0) decimals = 2;
  number.RoundTo(decimals);
  // Asked after rounding, so -0.001 as F2 is 0.00 without a minus.
  if (number.negative && !number.digits.empty()) out += '-';
  PutWhole(out, number, 1, letter == 'N' || letter == 'n', marks.group);
  if (decimals > 0) out += marks.point;
  for (int place = -1; place >= -decimals; --place) out += number.At(place);
  return out;
}

// One section of a pattern, taken apart.
struct Section {
  // The needed places reach from the point to the outermost 0 of the pattern: "#,##0.0#" has 4
  // whole places with 1 needed, and 2 decimals with 1 needed.
  int whole = 0, decimals = 0, neededWhole = 0, neededDecimals = 0;
  bool grouped = false, percent = false;
};

// Calls put for each letter that stands for itself, and place for each digit and the point.
template <class Put, class Place>
void Walk(std::string_view section, Put put, Place place) {
  // An unclosed quote runs to the end of the section, and a backslash at the very end stands for
  // itself.
  for (size_t i = 0; i < section.size(); ++i) {
    char letter = section[i];
    if (letter == '\\' && i + 1 < section.size()) {
      put(section[++i]);
    } else if (letter == '\'' || letter == '"') {
      while (++i < section.size() && section[i] != letter) put(section[i]);
    } else if (letter == '0' || letter == '#' || letter == '.' || letter == ',') {
      place(letter);
    } else {
      put(letter);
    }
  }
}

Section Read(std::string_view text) {
  Section section;
  bool behind = false, comma = false;
  Walk(
      text, [&](char letter) { section.percent |= letter == '%'; },
      [&](char letter) {
        if (letter == '.') {
          behind = true;
        } else if (letter == ',') {
          // Takes effect only when another whole place follows and picks it up. A comma in front
          // of all places or just before the point groups nothing.
          comma = !behind && section.whole > 0;
        } else if (behind) {
          ++section.decimals;
          if (letter == '0') section.neededDecimals = section.decimals;
        } else {
          section.grouped |= std::exchange(comma, false);
          ++section.whole;
          if (letter == '0' || section.neededWhole) ++section.neededWhole;
        }
      });
  return section;
}

// Skips quoted and escaped letters by the same rules as Walk, so a semicolon among them splits
// nothing. There is at least one section, even for an empty pattern; Custom relies on that.
std::vector<std::string_view> Sections(std::string_view pattern) {
  std::vector<std::string_view> sections;
  size_t begin = 0;
  for (size_t i = 0; i < pattern.size(); ++i) {
    if (pattern[i] == '\\') {
      ++i;
    } else if (pattern[i] == '\'' || pattern[i] == '"') {
      size_t end = pattern.find(pattern[i], i + 1);
      if (end == pattern.npos) break;
      i = end;
    } else if (pattern[i] == ';') {
      sections.push_back(pattern.substr(begin, i - begin));
      begin = i + 1;
    }
  }
  sections.push_back(pattern.substr(begin));
  return sections;
}

std::string Custom(const Digits& exact, std::string_view pattern, Numbers::Marks marks) {
  std::vector<std::string_view> sections = Sections(pattern);
  auto has = [&](size_t section) { return sections.size() > section && !sections[section].empty(); };
  size_t chosen = exact.digits.empty() ? (has(2) ? 2 : 0) : exact.negative && has(1) ? 1 : 0;
  Digits number;
  Section section;
  // A number can round to nothing in its section and then needs another: -0.001 with
  // "+0.##;-0.##;0" begins in the second and ends in the third. Each pass starts from the exact
  // digits, since percent and decimals belong to the section. A second pass is the last.
  for (;;) {
    number = exact;
    section = Read(sections[chosen]);
    if (section.percent) number.power += 2;
    number.RoundTo(section.decimals);
    if (!number.digits.empty() || exact.digits.empty() || chosen == 2) break;
    if (!has(2) && chosen == 0) break;  // rounded to nothing: shown as zero is
    chosen = has(2) ? 2 : 0;
  }
  std::string out;
  // The second section writes its own sign; the first needs one when it serves negative numbers,
  // too.
  if (number.negative && !number.digits.empty() && chosen == 0) out += '-';
  int left = section.whole, behind = 0;  // places of the pattern still to come, and places written behind the point
  bool begun = false;
  // The power of a zero means nothing, so it counts for no places. 0.5 has power 0, and "#.##"
  // needs no whole place, so it is shown as .5 there.
  int shown = std::max(number.digits.empty() ? 0 : number.power, section.neededWhole);
  auto digit = [&](int place) {
    if (place >= shown) return;
    out += number.At(place);
    if (section.grouped && place > 0 && place % 3 == 0) out += marks.group;
  };
  int decimals = std::max(section.neededDecimals, static_cast<int>(number.digits.size()) - number.power);
  if (number.digits.empty()) decimals = section.neededDecimals;
  bool pointed = false;
  Walk(
      sections[chosen], [&](char letter) { out += letter; },
      [&](char letter) {
        if (letter == ',') return;
        if (letter == '.') {
          if (!std::exchange(pointed, true) && decimals > 0) out += marks.point;
        } else if (pointed) {
          if (++behind <= decimals) out += number.At(-behind);
        } else {
          // The first place takes whatever the number has in front of it.
          if (!std::exchange(begun, true)) {
            // 12345 with "00-00": left is 4, so place 4 goes out first and the text becomes
            // 123-45.
            for (int place = shown - 1; place >= left; --place) digit(place);
          }
          digit(--left);
        }
      });
  return out;
}

template <class T>
std::optional<std::string> FormatAny(T value, std::string_view pattern, Numbers::Marks marks) {
  if constexpr (std::floating_point<T>) {
    if (!std::isfinite(value)) return Unreal(value);
  }
  if (pattern.empty()) {
    if constexpr (std::floating_point<T>) {
      std::string plain = std::same_as<T, float> ? Numbers::Plain(static_cast<float>(value)) : Numbers::Shortest(value);
      if (const size_t point = plain.find('.'); point != plain.npos) plain.replace(point, 1, marks.point);
      return plain;
    }
    pattern = "0";
  }
  // A letter with up to two digits asks for a standard format, which keeps the decimals below 100.
  // In "kg" the rest is no number, so it goes on to Custom as plain letters.
  if (Text::IsLetter(static_cast<uint8_t>(pattern[0])) && pattern.size() <= 3) {
    int decimals = -1;
    auto [end, error] = std::from_chars(pattern.data() + 1, pattern.data() + pattern.size(), decimals);
    if (pattern.size() == 1 || (end == pattern.data() + pattern.size() && decimals >= 0)) {
      return Standard(DigitsOf(value), pattern[0], decimals, std::integral<T>, marks);
    }
  }
  return Custom(DigitsOf(value), pattern, marks);
}

// With a letter E, a sign and at least two digits, as in 1.5E-05.
std::string Exponent(const Digits& number) {
  // Needs at least one digit, which Written makes sure of. "15" with power -4 becomes 1.5E-05: one
  // digit moves in front of the point, so the power drops by one.
  std::string out = number.negative ? "-" : "";
  out += number.digits[0];
  if (number.digits.size() > 1) out.append(".").append(number.digits, 1);
  int power = number.power - 1;
  out += power < 0 ? "E-" : "E+";
  power = std::abs(power);
  if (power < 10) out += '0';
  return out + std::to_string(power);
}

// mostPower is how many digits may stand in front of the point: with 7, 9999999 is written out and
// 10000000 is 1E+07. At the low end 0.0001 has power -3 and is still written out.
std::string Written(const Digits& number, int mostPower) {
  if (number.digits.empty()) return "0";
  if (number.power > mostPower || number.power < -3) return Exponent(number);
  std::string out = number.negative ? "-" : "";
  PutWhole(out, number, 1, false, {});
  int decimals = static_cast<int>(number.digits.size()) - number.power;
  if (decimals > 0) out += '.';
  for (int place = 1; place <= decimals; ++place) out += number.At(-place);
  return out;
}

std::string_view Inner(std::string_view text) {
  auto space = [](char letter) { return letter == ' ' || (letter >= '\t' && letter <= '\r'); };
  while (!text.empty() && space(text.front())) text.remove_prefix(1);
  while (!text.empty() && space(text.back())) text.remove_suffix(1);
  // std::from_chars refuses a plus. One before another sign stays, so that "+-5" fails instead of
  // reading as -5.
  if (text.size() > 1 && text[0] == '+' && text[1] != '-' && text[1] != '+') text.remove_prefix(1);
  return text;
}

template <class T>
std::optional<T> ParseReal(std::string_view text) {
  text = Inner(text);
  // Keeps out "inf" and "nan", which std::from_chars would read.
  if (text.empty() || text.find_first_not_of("0123456789+-.eE") != text.npos) return std::nullopt;
  T value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (end != text.data() + text.size() || error == std::errc::invalid_argument) return std::nullopt;
  if (error == std::errc::result_out_of_range) {
    // Too large is no number, too small is zero: that hangs on the power of its first digit.
    size_t e = std::min(text.find_first_of("eE"), text.size());
    int64_t power = 0;
    std::string_view written = text.substr(std::min(e + 1, text.size()));
    if (written.starts_with('+')) written.remove_prefix(1);
    if (!written.empty()) {
      auto result = std::from_chars(written.data(), written.data() + written.size(), power);
      // An exponent too long for 64 bits gets a bound that leaves room for the sum below.
      if (result.ec == std::errc::result_out_of_range) power = written[0] == '-' ? INT32_MIN : INT32_MAX;
    }
    std::string_view digits = text.substr(0, e);
    auto first = static_cast<int64_t>(digits.find_first_of("123456789"));
    auto point = static_cast<int64_t>(std::min(digits.find('.'), digits.size()));
    // For 1e-400 this is 1 - 0 - 400, so zero; for 1e400 it is 401, so none. A rough figure will
    // do, as numbers out of range are far from power 0.
    if (point - first + power > 0) return std::nullopt;
    return text[0] == '-' ? -T(0) : T(0);
  }
  return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// The whole text has to be used up, so "12a", "1.0" and empty text give none.
template <class T>
std::optional<T> ParseWhole(std::string_view text) {
  text = Inner(text);
  T value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  return end == text.data() + text.size() && error == std::errc() ? std::optional(value) : std::nullopt;
}

}  // namespace

namespace Numbers {

// Works in binary, unlike the patterns: 1.005 to two decimals scales to just below 100.5 and gives
// 1. If scaling overflows, the value comes back unrounded.
double Round(double value, int decimals) {
  double scale = std::pow(10.0, decimals);
  double scaled = value * scale;
  return std::isfinite(scaled) ? std::nearbyint(scaled) / scale : value;
}

std::string Plain(float value) {
  if (!std::isfinite(value)) return Unreal(value);
  char room[32];
  auto end = std::to_chars(room, room + sizeof room, value, std::chars_format::scientific, 6).ptr;
  return Written(FromScientific({room, end}), 7);
}

std::string Shortest(float value) { return std::isfinite(value) ? Written(DigitsOf(value), 9) : Unreal(value); }
std::string Shortest(double value) { return std::isfinite(value) ? Written(DigitsOf(value), 15) : Unreal(value); }

std::optional<std::string> TryFormat(double value, std::string_view pattern, Marks marks) {
  return FormatAny(value, pattern, marks);
}
std::optional<std::string> TryFormat(float value, std::string_view pattern, Marks marks) {
  return FormatAny(value, pattern, marks);
}
std::optional<std::string> TryFormat(int64_t value, std::string_view pattern, Marks marks) {
  return FormatAny(value, pattern, marks);
}

Filling::Filling(std::string text) : value_(std::move(text)) {}
Filling::Filling(const Filling& other) = default;
Filling::~Filling() = default;

std::optional<std::string> Filling::Text(std::string_view pattern, Marks marks) const {
  if (auto* text = std::get_if<std::string>(&value_)) return *text;
  if (auto* number = std::get_if<int64_t>(&value_)) return TryFormat(*number, pattern, marks);
  if (auto* number = std::get_if<float>(&value_)) return TryFormat(*number, pattern, marks);
  return TryFormat(std::get<double>(value_), pattern, marks);
}

// Builds the result in one pass and gives back the original text at the first wrong place, so
// nothing half filled gets out.
std::string Fill(std::string_view text, const std::vector<Filling>& values, Marks marks) {
  std::string out;
  for (size_t at = 0; at < text.size();) {
    char letter = text[at++];
    bool brace = letter == '{' || letter == '}';
    if (brace && at < text.size() && text[at] == letter) {
      ++at;  // written twice, it stands for itself
    } else if (brace) {
      size_t end = text.find('}', at);
      if (letter == '}' || end == text.npos) return std::string(text);
      std::string_view place = text.substr(at, end - at);
      at = end + 1;
      size_t colon = std::min(place.find(':'), place.size());
      // Searched only before the colon: in "0:#,##0" the comma belongs to the pattern.
      size_t comma = std::min(place.find(','), colon);
      std::optional<int64_t> index = ParseWhole<int64_t>(place.substr(0, comma)), width = 0;
      if (comma < colon) width = ParseWhole<int64_t>(place.substr(comma + 1, colon - comma - 1));
      if (!index || *index < 0 || *index >= static_cast<int64_t>(values.size()) || !width || std::abs(*width) > 1000) {
        return std::string(text);
      }
      auto filled = values[static_cast<size_t>(*index)].Text(place.substr(std::min(colon + 1, place.size())), marks);
      if (!filled) return std::string(text);
      auto length = static_cast<int64_t>(Text::Length(*filled));
      // A positive width pads in front, a negative one behind: 42 with {0,5} gets three spaces
      // before it, with {0,-5} three after it.
      if (*width > length) out.append(static_cast<size_t>(*width - length), ' ');
      out += *filled;
      if (-*width > length) out.append(static_cast<size_t>(-*width - length), ' ');
      continue;
    }
    out += letter;
  }
  return out;
}

std::optional<float> ParseFloat(std::string_view text) { return ParseReal<float>(text); }
std::optional<double> ParseDouble(std::string_view text) { return ParseReal<double>(text); }
std::optional<int32_t> ParseInt(std::string_view text) { return ParseWhole<int32_t>(text); }
std::optional<int64_t> ParseLong(std::string_view text) { return ParseWhole<int64_t>(text); }

}  // namespace Numbers
