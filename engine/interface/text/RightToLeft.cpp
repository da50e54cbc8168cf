#include "engine/interface/text/RightToLeft.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include <algorithm>
#include <array>
#include <unordered_map>

#include "base/Text.h"

namespace {

enum Form { Isolated, Final, Initial, Middle };

bool IsMark(char32_t c) {
  bool arabic = (c >= 0x600 && c < 0x700) || (c >= 0x8D0 && c < 0x900);
  return arabic && u_charType(static_cast<UChar32>(c)) == U_NON_SPACING_MARK;
}

struct Forms {
  std::unordered_map<char32_t, std::array<char32_t, 4>> ofLetter;
  std::unordered_map<char32_t, char32_t> alefOf;  // from a final alef to the one that lam takes in
  std::unordered_map<char32_t, std::array<char32_t, 4>> lamWith;
};

// The standard says of each form which letters it stands for.
const Forms& AllForms() {
  static const Forms forms = [] {
    Forms all;
    UErrorCode error = U_ZERO_ERROR;
    const UNormalizer2* normal = unorm2_getNFKCInstance(&error);
    for (UChar32 c = 0xFB50; c <= 0xFEFC; ++c) {
      int kind = u_getIntPropertyValue(c, UCHAR_DECOMPOSITION_TYPE);
      int form = kind == U_DT_ISOLATED  ? Isolated
                 : kind == U_DT_FINAL   ? Final
                 : kind == U_DT_INITIAL ? Initial
                 : kind == U_DT_MEDIAL  ? Middle
                                        : -1;
      UChar letters[32];  // some stand for whole sentences
      int size = form < 0 ? 0 : unorm2_getRawDecomposition(normal, c, letters, std::size(letters), &error);
      if (size == 1) all.ofLetter[letters[0]][static_cast<size_t>(form)] = static_cast<char32_t>(c);
      if (size == 2 && letters[0] == 0x644 && c >= 0xFEF5)
        all.lamWith[letters[1]][static_cast<size_t>(form)] = static_cast<char32_t>(c);
    }
    for (auto& [alef, ligatures] : all.lamWith) all.alefOf[all.ofLetter[alef][Final]] = alef;
    return all;
  }();
  return forms;
}

// Lam before alef is one letter, also with a mark between them.
std::u32string Ligatures(const std::u32string& letters) {
  const Forms& forms = AllForms();
  const auto& lam = forms.ofLetter.at(0x644);
  std::u32string joined;
  for (size_t i = 0; i < letters.size(); ++i) {
    joined += letters[i];
    if (letters[i] != lam[Initial] && letters[i] != lam[Middle]) continue;
    size_t next = i + 1;
    while (next < letters.size() && IsMark(letters[next])) ++next;
    auto alef = next < letters.size() ? forms.alefOf.find(letters[next]) : forms.alefOf.end();
    if (alef == forms.alefOf.end()) continue;
    joined.back() = forms.lamWith.at(alef->second)[letters[i] == lam[Middle] ? Final : Isolated];
    joined.append(letters, i + 1, next - i - 1);
    i = next;
  }
  return joined;
}

}  // namespace

std::vector<RightToLeft::Mark> RightToLeft::TakeMarks(std::u32string& letters) {
  std::vector<Mark> marks;
  size_t kept = 0;
  for (size_t i = 0; i < letters.size(); ++i) {
    if (IsMark(letters[i])) {
      marks.push_back({i, letters[i]});
    } else {
      letters[kept++] = letters[i];
    }
  }
  letters.resize(kept);
  return marks;
}

void RightToLeft::PutBack(const std::vector<Mark>& marks, std::u32string& letters) {
  std::u32string whole;
  whole.reserve(letters.size() + marks.size());
  size_t next = 0;
  for (const Mark& mark : marks) {
    while (whole.size() < mark.at && next < letters.size()) whole += letters[next++];
    whole += mark.mark;
  }
  whole.append(letters, next);
  letters = std::move(whole);
}

void RightToLeft::Join(std::u32string& letters) {
  auto joins = [](char32_t c) { return u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_JOINING_TYPE); };
  auto toNext = [](int type) {
    return type == U_JT_DUAL_JOINING || type == U_JT_JOIN_CAUSING || type == U_JT_LEFT_JOINING;
  };
  auto toLast = [](int type) {
    return type == U_JT_DUAL_JOINING || type == U_JT_JOIN_CAUSING || type == U_JT_RIGHT_JOINING;
  };
  const Forms& forms = AllForms();
  int before = U_JT_NON_JOINING;
  for (size_t i = 0; i < letters.size(); ++i) {
    int type = joins(letters[i]);
    if (type == U_JT_TRANSPARENT) continue;
    size_t next = i + 1;
    while (next < letters.size() && joins(letters[next]) == U_JT_TRANSPARENT) ++next;
    bool last = toNext(before) && toLast(type);
    bool on = toNext(type) && next < letters.size() && toLast(joins(letters[next]));
    before = type;
    auto found = forms.ofLetter.find(letters[i]);
    if (found == forms.ofLetter.end()) continue;
    char32_t form = found->second[last && on ? Middle : last ? Final : on ? Initial : Isolated];
    if (form) letters[i] = form;
  }
}

std::u32string RightToLeft::Order(const std::u32string& letters) {
  std::u32string joined = Ligatures(letters);
  if (joined.empty()) return joined;
  UErrorCode error = U_ZERO_ERROR;
  auto count = static_cast<int32_t>(joined.size());
  std::u16string typed(joined.size() * 2, u'\0'), drawn(joined.size() * 2, u'\0');
  int32_t size = 0;
  u_strFromUTF32WithSub(typed.data(), static_cast<int32_t>(typed.size()), &size,
                        reinterpret_cast<const UChar32*>(joined.data()), count, 0xFFFD, nullptr, &error);
  UBiDi* order = ubidi_openSized(size, 0, &error);
  ubidi_setPara(order, typed.data(), size, 1, nullptr, &error);
  size = ubidi_writeReordered(order, drawn.data(), static_cast<int32_t>(drawn.size()),
                              UBIDI_DO_MIRRORING | UBIDI_KEEP_BASE_COMBINING, &error);
  ubidi_close(order);
  std::u32string turned(joined.size(), U'\0');
  int32_t length = 0;
  u_strToUTF32(reinterpret_cast<UChar32*>(turned.data()), static_cast<int32_t>(turned.size()), &length, drawn.data(),
               size, &error);
  if (U_FAILURE(error)) return joined;
  turned.resize(static_cast<size_t>(length));
  return turned;
}

std::string RightToLeft::FromItsEnd(std::string_view text) {
  std::string all;
  for (size_t from = 0; from <= text.size();) {
    const size_t to = std::min(text.find('\n', from), text.size());
    std::u32string letters;
    for (char32_t letter : Text::Characters(text.substr(from, to - from))) letters += letter;
    const auto marks = TakeMarks(letters);
    Join(letters);
    PutBack(marks, letters);
    letters = Order(letters);
    for (size_t i = letters.size(); i-- > 0;) Text::Add(all, letters[i]);
    if (to < text.size()) all += '\n';
    from = to + 1;
  }
  return all;
}

bool RightToLeft::Begins(std::string_view text) {
  size_t at = 0;
  char32_t first = text.empty() ? 0 : Text::Read(text, at);
  return (first >= 0x590 && first < 0x900) || (first >= 0xFB1D && first < 0xFEFF);
}

RightToLeft::TypedLine::TypedLine(std::string_view text) : size_(text.size()) {
  std::u32string typed;
  std::u16string single;  // a bullet stands for what would take two
  for (size_t at = 0; at < text.size();) {
    letters.push_back({at, 0, 0, false});
    char32_t letter = Text::Read(text, at);
    typed += letter;
    single += letter < 0x10000 ? static_cast<char16_t>(letter) : u'\u2022';
  }
  Join(typed);
  const size_t count = typed.size();
  std::vector<int32_t> order(count);  // from what is seen to what was typed
  UErrorCode error = U_ZERO_ERROR;
  UBiDi* lines = ubidi_openSized(static_cast<int32_t>(count), 0, &error);
  ubidi_setPara(lines, single.data(), static_cast<int32_t>(count), 1, nullptr, &error);
  if (count > 0) ubidi_getVisualMap(lines, order.data(), &error);
  for (size_t i = 0; i < count; ++i) {
    if (U_FAILURE(error)) order[i] = static_cast<int32_t>(i);
    letters[i].back = U_SUCCESS(error) && ubidi_getLevelAt(lines, static_cast<int32_t>(i)) % 2 == 1;
  }
  ubidi_close(lines);
  auto isMark = [&](size_t seen) {
    auto letter = static_cast<size_t>(order[seen]);
    return letters[letter].back && u_charType(static_cast<UChar32>(typed[letter])) == U_NON_SPACING_MARK;
  };
  for (size_t i = 0; i < count; ++i) {  // vowel signs are drawn after their letter
    size_t base = i;
    while (base + 1 < count && isMark(base)) ++base;
    std::reverse(order.begin() + static_cast<ptrdiff_t>(i), order.begin() + static_cast<ptrdiff_t>(base) + 1);
    i = base;
  }
  for (int32_t place : order) {
    Letter& letter = letters[static_cast<size_t>(place)];
    char32_t drawn = typed[static_cast<size_t>(place)];
    letter.seenFrom = shown.size();
    Text::Add(shown, letter.back ? static_cast<char32_t>(u_charMirror(static_cast<UChar32>(drawn))) : drawn);
    letter.seenTo = shown.size();
  }
}

size_t RightToLeft::TypedLine::CaretAt(size_t byte) const {
  for (const Letter& letter : letters) {
    if (letter.from >= byte) return letter.back ? letter.seenTo : letter.seenFrom;
  }
  return letters.empty() ? 0 : letters.back().back ? letters.back().seenFrom : letters.back().seenTo;
}

size_t RightToLeft::TypedLine::ByteOf(size_t caret) const {
  auto away = [&](size_t byte) {
    size_t at = CaretAt(byte);
    return at > caret ? at - caret : caret - at;
  };
  size_t best = size_;
  for (const Letter& letter : letters) {
    if (away(letter.from) < away(best)) best = letter.from;
  }
  return best;
}
