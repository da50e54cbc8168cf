/*
 * Reads, writes, measures and changes UTF-8 text. `Read` and `Add` turn bytes into characters and
 * back, and most of what looks at whole characters goes through them, so broken bytes become
 * U+FFFD in one way everywhere. Measuring and cutting work on the bytes alone, through `Units`.
 * Several functions let pure ASCII take a short way round decoding; ICU supplies the kinds of
 * characters, case beyond ASCII, normal forms and the order of lists.
 */
#include "base/Text.h"

#include <unicode/coll.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include "base/Log.h"

namespace {

// Also a character that a text may rightly contain, so getting it from `Read` does not prove an
// error; see `IsValid`.
constexpr char32_t Unreadable = 0xFFFD;

// Only ASCII bytes have a clear top bit, and the mask tests eight of them at once. memcpy is there
// because the text may begin at any address.
bool IsAscii(std::string_view text) {
  const char* at = text.data();
  size_t left = text.size();
  for (; left >= 8; at += 8, left -= 8) {
    uint64_t eight;
    std::memcpy(&eight, at, 8);
    if (eight & 0x8080808080808080u) return false;
  }
  for (; left; ++at, --left) {
    if (*at & 0x80) return false;
  }
  return true;
}

// Units that a byte begins: none inside a character, two for the long ones.
size_t Units(char byte) {
  auto value = static_cast<uint8_t>(byte);
  // Following bytes look like 10xxxxxx and count 0. So é (C3 A9) gives 1 + 0, and U+1F600 (F0 9F
  // 98 80) gives 2 + 0 + 0 + 0, its surrogate pair.
  return static_cast<size_t>((value & 0xC0) != 0x80) + static_cast<size_t>(value >= 0xF0);
}

// `map` must turn ASCII into ASCII, since that result is added as a single byte without `Add`.
template <class F>
std::string Mapped(std::string_view text, F map) {
  std::string result;
  result.reserve(text.size());
  for (size_t at = 0; at < text.size();) {
    if (!(text[at] & 0x80)) {
      result += static_cast<char>(map(static_cast<char32_t>(text[at++])));
    } else {
      Text::Add(result, map(Text::Read(text, at)));
    }
  }
  return result;
}

// ASCII is the same in both normal forms. Other text is repaired first, and that repaired text is
// the answer if ICU reports an error while normalizing.
std::string Normal(std::string_view text, const icu::Normalizer2* (*form)(UErrorCode&)) {
  if (IsAscii(text)) return std::string(text);
  std::string valid = Text::Repaired(std::string(text)), result;
  UErrorCode status = U_ZERO_ERROR;
  icu::StringByteSink<std::string> sink(&result);
  form(status)->normalizeUTF8(0, valid, sink, nullptr, status);
  return U_SUCCESS(status) ? result : valid;
}

const icu::Collator& ShownOrder() {
  static const std::unique_ptr<icu::Collator> collator = [] {
    UErrorCode status = U_ZERO_ERROR;
    std::unique_ptr<icu::Collator> made(icu::Collator::createInstance(icu::Locale::getRoot(), status));
    Expect(U_SUCCESS(status), "The tables of languages are missing");
    // At this strength accents still decide, but case does not: "a" and "A" compare equal, "a" and
    // "á" do not. The root locale keeps the order the same whatever the device's language.
    made->setStrength(icu::Collator::SECONDARY);
    return made;
  }();
  return *collator;
}

}  // namespace

namespace Text {

size_t Length(std::string_view text) {
  size_t length = 0;
  for (char byte : text) length += Units(byte);
  return length;
}

// Stops at the first character that no longer fits whole. In "a", U+1F600, "b", place 2 lies
// inside the pair and gives byte 1, where the pair begins; place 3 gives byte 5, as following
// bytes add no units and are passed over. A place beyond the end gives the size.
size_t ByteAt(std::string_view text, size_t place) {
  size_t at = 0;
  for (size_t length = 0; at < text.size(); ++at) {
    size_t units = Units(text[at]);
    if (units && length + units > place) break;
    length += units;
  }
  return at;
}

std::string Cut(std::string_view text, size_t length) {
  if (text.size() <= length) return std::string(text);  // never more units than bytes
  return std::string(text.substr(0, ByteAt(text, length)));
}

// A start in the middle of a surrogate pair moves back to the whole character, which then counts
// fully towards `length`.
std::string Part(std::string_view text, size_t from, size_t length) {
  return Cut(text.substr(ByteAt(text, from)), length);
}

// `at` must be inside the text. It moves on by at least one byte, so loops come to an end. A byte
// that does not fit is not consumed: E2 82 41 reads as U+FFFD and then as "A".
char32_t Read(std::string_view text, size_t& at) {
  auto byte = [&](size_t i) { return static_cast<uint8_t>(text[i]); };
  uint8_t first = byte(at++);
  if (first < 0x80) return first;
  int more = first >= 0xC2 && first < 0xE0   ? 1
             : first >= 0xE0 && first < 0xF0 ? 2
             : first >= 0xF0 && first < 0xF5 ? 3
                                             : 0;
  if (!more) return Unreadable;
  // Keeps the payload of the first byte: five bits when one more follows, four for two, three for
  // three.
  char32_t character = first & (0x3F >> more);
  // The second byte says whether the character is too short, a surrogate or beyond the last one.
  uint8_t low = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
  uint8_t high = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
  for (; more; --more, ++at) {
    if (at == text.size() || byte(at) < low || byte(at) > high) return Unreadable;
    character = character << 6 | (byte(at) & 0x3F);
    // Only the second byte has narrower bounds; after it any following byte will do.
    low = 0x80;
    high = 0xBF;
  }
  return character;
}

// Surrogates and numbers past the last character are written as U+FFFD, so the bytes added are
// valid UTF-8. U+20AC takes the middle way and becomes E2 82 AC.
void Add(std::string& text, char32_t character) {
  auto put = [&](char32_t byte) { text += static_cast<char>(byte); };
  if (character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) character = Unreadable;
  if (character < 0x80) return put(character);
  if (character < 0x800) {
    put(0xC0 | character >> 6);
  } else {
    if (character < 0x10000) {
      put(0xE0 | character >> 12);
    } else {
      put(0xF0 | character >> 18);
      put(0x80 | (character >> 12 & 0x3F));
    }
    put(0x80 | (character >> 6 & 0x3F));
  }
  put(0x80 | (character & 0x3F));
}

bool IsValid(std::string_view text) {
  if (IsAscii(text)) return true;
  for (size_t at = 0; at < text.size();) {
    size_t begin = at;
    // A U+FFFD that is spelled out in the text is valid; one that stands for wrong bytes comes
    // from other bytes than these.
    if (Read(text, at) == Unreadable && text.substr(begin, at - begin) != "\xEF\xBF\xBD") return false;
  }
  return true;
}

std::string Repaired(std::string text) {
  if (IsValid(text)) return text;
  std::string result;
  for (char32_t character : Characters(text)) Add(result, character);
  return result;
}

std::u16string ToUtf16(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (char32_t character : Characters(text)) {
    if (character >= 0x10000) {
      // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 within the same sum. U+1F600 gives
      // 0xD7C0 + 0x7D = D83D, then DC00 | 0x200 = DE00.
      result += static_cast<char16_t>(0xD7C0 + (character >> 10));
      result += static_cast<char16_t>(0xDC00 | (character & 0x3FF));
    } else {
      result += static_cast<char16_t>(character);
    }
  }
  return result;
}

std::string FromUtf16(std::u16string_view text) {
  std::string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    char32_t unit = text[i];
    // Only a high half directly followed by a low one makes a pair. A lone half goes to `Add` as
    // it is and becomes U+FFFD.
    if (unit >= 0xD800 && unit < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00) {
      unit = 0x10000 + ((unit & 0x3FF) << 10 | (text[++i] & 0x3FF));
    }
    Add(result, unit);
  }
  return result;
}

namespace {
bool InAscii(char32_t character, char first, char last) {
  return character >= static_cast<char32_t>(first) && character <= static_cast<char32_t>(last);
}
// ICU gives the category as a number; U_MASK makes it one bit, to be tested against a set of
// categories.
bool IsKind(char32_t character, uint32_t kinds) { return U_MASK(u_charType(static_cast<UChar32>(character))) & kinds; }

// What people type for letters that their keyboard lacks.
std::string_view Apart(char32_t character) {
  // Normal form D leaves these whole, so taking off marks alone would not change them.
  switch (character) {
    case U'œ': return "oe";
    case U'Œ': return "OE";
    case U'æ': return "ae";
    case U'Æ': return "AE";
    case U'ß': return "ss";
    default: return {};
  }
}

}  // namespace

bool IsLetter(char32_t character) {
  // The bit 0x20 turns capitals into small letters, so one range serves both: "A" (41) becomes 61.
  // "[" (5B) becomes 7B and stays outside.
  if (character < 0x80) return InAscii(character | 0x20, 'a', 'z');
  return IsKind(character, U_GC_L_MASK);
}
bool IsDigit(char32_t character) {
  if (character < 0x80) return InAscii(character, '0', '9');
  return IsKind(character, U_GC_ND_MASK);
}
bool IsSpace(char32_t character) {
  if (character < 0x80) return character == ' ' || InAscii(character, '\t', '\r');
  return u_isUWhiteSpace(static_cast<UChar32>(character));
}
bool IsMark(char32_t character) { return character >= 0x80 && IsKind(character, U_GC_MN_MASK); }
bool IsPunctuation(char32_t character) { return IsKind(character, U_GC_P_MASK); }

// The dotted and the dotless i of Turkish have no partner outside their language.
char32_t Upper(char32_t character) {
  if (character < 0x80) return InAscii(character, 'a', 'z') ? character - 32 : character;
  return character == 0x131 ? character : static_cast<char32_t>(u_toupper(static_cast<UChar32>(character)));
}
char32_t Lower(char32_t character) {
  if (character < 0x80) return InAscii(character, 'A', 'Z') ? character + 32 : character;
  if (character < 0x80) return character >= 'A' && character <= 'Z' ? character + 32 : character;
  return character == 0x130 ? character : static_cast<char32_t>(u_tolower(static_cast<UChar32>(character)));
}
std::string Upper(std::string_view text) {
  return Mapped(text, [](char32_t character) { return Upper(character); });
}
std::string Lower(std::string_view text) {
  return Mapped(text, [](char32_t character) { return Lower(character); });
}

std::string Decomposed(std::string_view text) { return Normal(text, icu::Normalizer2::getNFDInstance); }
std::string Composed(std::string_view text) { return Normal(text, icu::Normalizer2::getNFCInstance); }

// Takes letters and accents apart, drops the accents and composes what is left, so that other
// characters that were split, such as Korean syllables, are whole again. The result may be longer:
// "œ" becomes "oe", and "ǽ" first loses its accent and becomes "ae".
std::string WithoutAccents(std::string_view text) {
  if (IsAscii(text)) return std::string(text);
  std::string result;
  for (char32_t character : Characters(Decomposed(text))) {
    if (const std::string_view letters = Apart(character); !letters.empty())
      result += letters;
    else if (!IsMark(character))
      Add(result, character);
  }
  return Composed(result);
}

std::string Folded(std::string_view text) { return WithoutAccents(Lower(text)); }

bool EqualIgnoringCase(std::string_view a, std::string_view b) {
  size_t i = 0, j = 0;
  while (i < a.size() && j < b.size()) {
    char32_t one = Read(a, i), other = Read(b, j);
    // Compares character by character, so the two may differ in bytes, but "ß" never equals "ss".
    // Equal characters skip the case tables.
    if (one != other && Upper(one) != Upper(other)) return false;
  }
  return i == a.size() && j == b.size();
}

bool ContainsIgnoringCase(std::string_view text, std::string_view part) {
  // Both sides are changed in the same way before the bytes are searched. An empty part is found
  // in every text.
  return Upper(text).find(Upper(part)) != std::string::npos;
}

int Order(std::string_view a, std::string_view b) {
  UErrorCode status = U_ZERO_ERROR;
  return ShownOrder().compareUTF8(a, b, status);
}

bool IsBlank(std::string_view text) {
  for (char32_t character : Characters(text)) {
    if (!IsSpace(character)) return false;
  }
  return true;
}

std::string Trim(std::string_view text) {
  // Begins as an empty range turned around; blank text leaves it so and gives an empty string. For
  // " a b ", `begin` becomes 1 and `end` 2, then 4, which leaves "a b".
  size_t begin = text.size(), end = 0;
  for (size_t at = 0; at < text.size();) {
    size_t start = at;
    if (IsSpace(Read(text, at))) continue;
    begin = std::min(begin, start);
    end = at;
  }
  return begin < end ? std::string(text.substr(begin, end - begin)) : std::string();
}

std::string Trim(std::string_view text, std::string_view characters) {
  // Compares single bytes, which is why the characters have to be ASCII.
  size_t begin = text.find_first_not_of(characters);
  if (begin == text.npos) return {};
  return std::string(text.substr(begin, text.find_last_not_of(characters) + 1 - begin));
}

std::string Replace(std::string_view text, std::string_view what, std::string_view with) {
  std::string result;
  size_t done = 0;
  // The search goes on behind the place found, in the old text, so what was put in is not replaced
  // again: "aaa" with "aa" to "b" gives "ba". An empty `what` changes nothing.
  for (size_t found; !what.empty() && (found = text.find(what, done)) != text.npos; done = found + what.size()) {
    result.append(text, done, found - done).append(with);
  }
  return result.append(text, done);
}

// Gives at least one part, and keeps empty ones: "a,,b" by "," gives "a", "" and "b". An empty
// `by` gives the whole text as one part.
std::vector<std::string> Split(std::string_view text, std::string_view by) {
  std::vector<std::string> parts;
  for (size_t found; !by.empty() && (found = text.find(by)) != text.npos; text.remove_prefix(found + by.size())) {
    parts.emplace_back(text.substr(0, found));
  }
  parts.emplace_back(text);
  return parts;
}

std::vector<std::string> Lines(std::string_view text) {
  std::vector<std::string> lines;
  for (size_t end; (end = text.find_first_of("\r\n")) != text.npos;) {
    lines.emplace_back(text.substr(0, end));
    // "\r\n" goes as one ending, or it would leave an empty line between. A text that closes with
    // an ending has an empty last line: "a\n" gives "a" and "".
    text.remove_prefix(end + (text.substr(end, 2) == "\r\n" ? 2 : 1));
  }
  lines.emplace_back(text);
  return lines;
}

std::string Join(const std::vector<std::string>& parts, std::string_view between) {
  std::string result;
  for (const std::string& part : parts) {
    // Compares addresses, not contents, so a later part equal to the first still gets its
    // separator.
    if (&part != &parts.front()) result += between;
    result += part;
  }
  return result;
}

std::string Hex(std::string_view bytes) {
  std::string result;
  result.reserve(bytes.size() * 2);
  for (char byte : bytes) {
    // Without the cast, a byte from 0x80 up could be negative and the index with it. 0xAF gives
    // "a", then "f".
    result += "0123456789abcdef"[static_cast<uint8_t>(byte) >> 4];
    result += "0123456789abcdef"[byte & 15];
  }
  return result;
}

}  // namespace Text
