/*
 * Splits text with tags into plain text and stretches of one look each. Reader walks over the
 * source once: Apply recognises a tag, Open or Close changes the current look, and Write adds the
 * letters before the tag with the look they had. Each kind of tag has its own stack of earlier
 * looks, so tags may cross. What isn't understood as a tag stays in the text as letters.
 * Afterwards IndexAt finds the stretch that a byte of the finished text belongs to.
 */
#include "engine/interface/text/Markup.h"

#include <unicode/ucasemap.h>
#include <unicode/utf8.h>

#include <charconv>
#include <optional>

namespace {

char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }
// The second word must be in lower case already; only the first is lowered.
bool SameWord(std::string_view a, std::string_view lower) {
  return a.size() == lower.size() &&
         std::equal(a.begin(), a.end(), lower.begin(), [](char x, char y) { return Lower(x) == y; });
}

std::string_view Trim(std::string_view text) {
  while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
  return text;
}

std::string_view Unquoted(std::string_view value) {
  if (value.size() >= 2 && (value.front() == '"' || value.front() == '\'') && value.back() == value.front()) {
    return value.substr(1, value.size() - 2);
  }
  return value;
}

// Everything must be read as digits: "12G" gives nothing, and neither does a number beyond 32
// bits.
std::optional<uint32_t> Hex(std::string_view digits) {
  uint32_t value = 0;
  auto end = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
  if (digits.empty() || end.ec != std::errc() || end.ptr != digits.data() + digits.size()) return {};
  return value;
}

std::optional<Color> ReadColor(std::string_view value) {
  value = Unquoted(value);
  if (!value.empty() && value.front() == '#') {
    value.remove_prefix(1);
    std::optional<uint32_t> number = Hex(value);
    if (!number) return {};
    uint32_t n = *number;
    if (value.size() == 3 || value.size() == 4) {
      // Three digits get full alpha as a fourth, then each digit is doubled: 123 becomes 123F,
      // then 112233FF.
      if (value.size() == 3) n = n << 4 | 15;
      n = (n >> 12 & 15) * 0x11000000 + (n >> 8 & 15) * 0x110000 + (n >> 4 & 15) * 0x1100 + (n & 15) * 0x11;
    } else if (value.size() == 6) {
      n = n << 8 | 255;
    } else if (value.size() != 8) {
      return {};
    }
    return Color::Hex(n >> 8, static_cast<float>(n & 255) / 255);
  }
  static constexpr std::pair<std::string_view, uint32_t> names[] = {
      {"white", 0xFFFFFF},  {"black", 0x000000}, {"red", 0xFF0000},    {"green", 0x00FF00}, {"blue", 0x0000FF},
      {"yellow", 0xFFEB04}, {"grey", 0x808080},  {"orange", 0xFF8000}, {"purple", 0xA020F0}};
  for (auto& [name, rgb] : names) {
    if (SameWord(value, name)) return Color::Hex(rgb);
  }
  return {};
}

// With share, the value is a factor and not a number of units; relative says that a sign stood in
// front.
struct Length {
  float value;
  bool share = false, relative = false;
};

// "12", "85%", "1.5em", and "+2" or "-2" where something can be changed by it.
std::optional<Length> ReadLength(std::string_view value) {
  value = Trim(Unquoted(value));
  Length length{0};
  if (!value.empty() && (value.front() == '+' || value.front() == '-')) length.relative = true;
  // from_chars reads a minus but no plus, so only the plus is removed.
  if (!value.empty() && value.front() == '+') value.remove_prefix(1);
  auto end = std::from_chars(value.data(), value.data() + value.size(), length.value);
  // Written so that NaN, which from_chars can read, is refused along with what is too large.
  if (end.ec != std::errc() || !(std::abs(length.value) < 100'000)) return {};
  // In "1.5em" the e begins no exponent, since no digit follows it, so "em" is left as the unit.
  std::string_view unit = value.substr(static_cast<size_t>(end.ptr - value.data()));
  if (unit == "%") {
    length.share = true;
    length.value /= 100;
  } else if (SameWord(unit, "em")) {
    length.share = true;
  } else if (!unit.empty() && !SameWord(unit, "px")) {
    return {};
  }
  return length;
}

// The order counts: kindNames follows it, and Open takes the kinds from Ink to Link as those with
// a value.
enum Kind { Bold, Italic, Underline, Strike, Ink, Alpha, Size, Mark, Link, Sup, Sub, Indent, Unbroken, Kinds };
constexpr std::string_view kindNames[Kinds] = {"b",    "i",    "u",   "s",   "color",  "alpha", "size",
                                               "mark", "link", "sup", "sub", "indent", "nobr"};

// Reads one text and is then done: look_ and the stacks carry over from tag to tag, and tags left
// open would reach into another text.
class Reader {
 public:
  Reader(Markup& into, const Markup::Look& first, bool upperCase)
      : into_(into), first_(first), look_(first), upperCase_(upperCase) {}

  void Read(std::string_view source, bool tags) {
    // What lies before this place has been dealt with. An unknown tag leaves it where it is, and
    // so goes out with the text around it.
    size_t plain = 0;
    bool literal = false;
    for (size_t at = tags ? source.find('<') : std::string_view::npos; at != std::string_view::npos;
         at = source.find('<', at)) {
      // A tag ends before the next one begins, so that no text is searched twice.
      size_t end = source.find_first_of("<>\n", at + 1);
      if (end == std::string_view::npos) break;
      if (source[end] != '>') {
        // Another opening bracket is tried as a tag of its own; a line break ends the attempt, so
        // no tag spans two lines.
        at = end;
        continue;
      }
      std::string_view tag = source.substr(at + 1, end - at - 1);
      size_t begin = std::exchange(at, end + 1);
      // After noparse only its own end counts. If that never comes, the rest is written with its
      // tags as letters.
      if (literal) {
        if (!SameWord(tag, "/noparse")) continue;
        Write(source.substr(plain, begin - plain));
        plain = end + 1;
        literal = false;
        continue;
      }
      bool noparse = SameWord(tag, "noparse");
      Markup::Look before = look_;
      bool line = SameWord(tag, "br") || SameWord(tag, "br/") || SameWord(tag, "br /");
      if (!noparse && !line && !SameWord(tag, "/noparse") && !Apply(tag)) continue;
      // Apply has already changed look_, but the text before the tag needs the old look, so the
      // two change places around Write.
      std::swap(before, look_);
      Write(source.substr(plain, begin - plain));
      std::swap(before, look_);
      if (line) Write("\n");
      plain = end + 1;
      literal = noparse;
    }
    Write(source.substr(plain));
    // Even an empty text has one stretch, so that its look is known.
    if (into_.stretches.empty()) into_.stretches.push_back({0, look_});
  }

 private:
  void Write(std::string_view text) {
    if (text.empty()) return;
    // Taken before the letters are added, as the stretch begins with them. Where the look is the
    // same as before, the last stretch just goes on.
    uint32_t from = static_cast<uint32_t>(into_.text.size());
    if (into_.stretches.empty() || into_.stretches.back().look != look_) into_.stretches.push_back({from, look_});
    // Most texts are plain letters; the others are cleaned.
    bool clean = std::all_of(text.begin(), text.end(),
                             [](char c) { return static_cast<uint8_t>(c) < 0x80 && c != '\r' && c != '\v'; });
    if (clean && !upperCase_) {
      into_.text += text;
      return;
    }
    std::string cleaned;
    cleaned.reserve(text.size());
    auto size = static_cast<int32_t>(text.size());
    for (int32_t at = 0; at < size;) {
      int32_t begin = at;
      UChar32 c;
      U8_NEXT(text.data(), at, size, c);
      // U8_NEXT moves at behind the character and gives a negative one for broken UTF-8, which
      // becomes U+FFFD.
      if (c < 0) {
        cleaned += "\xEF\xBF\xBD";
      } else if (c == '\v' || c == 0x2028 || c == 0x2029 || c == 0x85) {
        cleaned += '\n';
      } else if (c == '\r') {
        // Before a line feed a carriage return is dropped, so the pair makes one line break; alone
        // it becomes one itself.
        if (at >= size || text[static_cast<size_t>(at)] != '\n') cleaned += '\n';
      } else {
        cleaned.append(text, static_cast<size_t>(begin), static_cast<size_t>(at - begin));
      }
    }
    into_.text += upperCase_ ? Upper(cleaned) : cleaned;
  }

  static std::string Upper(const std::string& text) {
    static UCaseMap* map = [] {
      UErrorCode error = U_ZERO_ERROR;
      return ucasemap_open("", 0, &error);
    }();
    std::string upper(text.size() * 3 + 1, '\0');  // no letter grows more
    UErrorCode error = U_ZERO_ERROR;
    int32_t size = ucasemap_utf8ToUpper(map, upper.data(), static_cast<int32_t>(upper.size()), text.data(),
                                        static_cast<int32_t>(text.size()), &error);
    // If ICU fails, the text keeps its own case.
    if (U_FAILURE(error)) return text;
    upper.resize(static_cast<size_t>(size));
    return upper;
  }

  // False for what is no tag.
  bool Apply(std::string_view tag) {
    if (tag.empty()) return false;
    if (tag[0] == '/') {
      for (int kind = 0; kind < Kinds; ++kind) {
        if (SameWord(tag.substr(1), kindNames[kind])) return Close(static_cast<Kind>(kind));
      }
      return false;
    }
    // A colour alone, as in #FF8000, is short for color=#FF8000, and /color ends it.
    if (tag[0] == '#') return Open(Ink, tag, {});
    size_t split = std::min(tag.find_first_of("= "), tag.size());
    std::string_view name = tag.substr(0, split), value, more;
    // What follows '=' is the value, what follows a space is more: size=12 has a value, while u
    // color=red has more.
    if (split < tag.size()) (tag[split] == '=' ? value : more) = Trim(tag.substr(split + 1));
    for (int kind = 0; kind < Kinds; ++kind) {
      if (SameWord(name, kindNames[kind])) return Open(static_cast<Kind>(kind), value, more);
    }
    return false;
  }

  bool Open(Kind kind, std::string_view value, std::string_view more) {
    // Changes go to a copy, so that a tag refused halfway leaves look_ as it was.
    Markup::Look next = look_;
    bool needsValue = kind >= Ink && kind <= Link;
    if (kind == Indent) needsValue = true;
    // Refuses a value where none belongs, as in b=1, and a missing one where it is needed. Only
    // mark may go without, and is then a faint yellow.
    if (needsValue == value.empty() && !(kind == Mark && value.empty())) return false;
    if (!more.empty() && kind != Underline) return false;
    switch (kind) {
      case Bold: next.bold = true; break;
      case Italic: next.italic = true; break;
      case Strike: next.struck = true; break;
      case Unbroken: next.unbroken = true; break;
      case Underline:
        next.underlined = true;
        // Without a colour of its own, the rule begins with that of the text where the tag stands.
        next.ruleColor = next.color;
        next.ruleInked = next.inked;
        if (!more.empty()) {
          size_t split = more.find('=');
          if (split == std::string_view::npos || !SameWord(Trim(more.substr(0, split)), "color")) return false;
          std::optional<Color> color = ReadColor(Trim(more.substr(split + 1)));
          if (!color) return false;
          next.ruleColor = *color;
          next.ruleInked = true;
        }
        break;
      case Ink:
        if (std::optional<Color> color = ReadColor(value)) {
          color->a *= first_.color.a;  // a faded label stays faded
          if (next.underlined && next.ruleColor == next.color && next.ruleInked == next.inked) {
            next.ruleColor = *color;
            next.ruleInked = true;
          }
          next.color = *color;
          next.inked = true;
          break;
        }
        return false;
      case Alpha:
        if (std::optional<uint32_t> alpha = Hex(value.substr(value.empty() || value[0] != '#' ? 0 : 1));
            alpha && *alpha <= 255) {
          // In a label with alpha 0.5, alpha=#80 gives 128 / 255 * 0.5, about 0.25.
          next.color.a = static_cast<float>(*alpha) / 255 * first_.color.a;
          break;
        }
        return false;
      case Size:
        if (std::optional<Length> size = ReadLength(value)) {
          // Shares count from the label's first size, so they don't multiply when nested: from 20,
          // 50% is 10 at any depth. +2 adds to the current size, and 12 replaces it.
          next.size = size->share ? first_.size * size->value : size->relative ? next.size + size->value : size->value;
          // Taking away more than there is ends at 0.
          if (!(next.size >= 0)) next.size = 0;
          break;
        }
        return false;
      case Mark: {
        std::optional<Color> color = value.empty() ? Color::Hex(0xFFFF00, 0.25f) : ReadColor(value);
        if (!color) return false;
        next.mark = *color;
        break;
      }
      case Link:
        // The look holds only the place in links, so the number is taken before the target is
        // added.
        next.link = static_cast<int>(into_.links.size());
        into_.links.emplace_back(Unquoted(value));
        break;
      case Sup:
      case Sub:
        // The rise needs the size before it shrinks. At 20, sup rises by 7.2 and shrinks to 13;
        // another one inside it rises by 4.68 more.
        next.rise += next.size * (kind == Sup ? 0.36f : -0.14f);
        next.size *= 0.65f;
        break;
      case Indent:
        if (std::optional<Length> indent = ReadLength(value); indent && indent->value >= 0) {
          // An em is worked out at once from the current size. A percentage is kept below 0, 15%
          // as -0.15, which tells it from units; this works because negative input is refused.
          next.indent = !indent->share                              ? indent->value
                        : value.find('%') == std::string_view::npos ? indent->value * look_.size
                                                                    : -indent->value;
          break;
        }
        return false;
      case Kinds: return false;
    }
    open_[kind].push_back(look_);
    look_ = next;
    return true;
  }

  // Gives back what this kind changed, and leaves what others did: `<b><i></b></i>` is no mistake.
  bool Close(Kind kind) {
    // An end without a beginning still counts as a tag, so it vanishes from the text.
    if (open_[kind].empty()) return true;
    Markup::Look before = open_[kind].back();
    open_[kind].pop_back();
    switch (kind) {
      case Bold: look_.bold = before.bold; break;
      case Italic: look_.italic = before.italic; break;
      case Underline:
        look_.underlined = before.underlined;
        look_.ruleColor = before.ruleColor;
        look_.ruleInked = before.ruleInked;
        break;
      case Strike: look_.struck = before.struck; break;
      // Both kinds change the same colour, so either end brings back the one from before its own
      // beginning.
      case Ink:
      case Alpha:
        look_.color = before.color;
        look_.inked = before.inked;
        break;
      case Size: look_.size = before.size; break;
      case Mark: look_.mark = before.mark; break;
      case Link: look_.link = before.link; break;
      case Sup:
      case Sub:
        look_.size = before.size;
        look_.rise = before.rise;
        break;
      case Indent: look_.indent = before.indent; break;
      case Unbroken: look_.unbroken = before.unbroken; break;
      case Kinds: break;
    }
    return true;
  }

  Markup& into_;
  Markup::Look first_, look_;
  bool upperCase_;
  std::vector<Markup::Look> open_[Kinds];
};

}  // namespace

void Markup::Read(std::string_view source, const Look& first, bool tags, bool upperCase) {
  // Neither source nor first may point into this object, since it is emptied before they are read.
  text.clear();
  stretches.clear();
  links.clear();
  Reader(*this, first, upperCase).Read(source, tags);
}

size_t Markup::IndexAt(size_t byte) const {
  // Finds the last stretch that doesn't begin after the byte: with beginnings 0, 5 and 9, byte 4
  // gives 0, byte 5 gives 1, and anything from 9 on gives 2. Without stretches the result is 0.
  auto after = std::upper_bound(stretches.begin(), stretches.end(), byte,
                                [](size_t at, const Stretch& s) { return at < s.from; });
  return after == stretches.begin() ? 0 : static_cast<size_t>(after - stretches.begin()) - 1;
}
