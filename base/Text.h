#pragma once
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Text is UTF-8 in std::string. Lengths and places count UTF-16 units, because limits and stored places do.
// `==` and `<` compare by code; nothing here depends on the machine's language.
namespace Text {

size_t Length(std::string_view text);
std::string Cut(std::string_view text, size_t length);  // at most so long; never leaves half a character
std::string Part(std::string_view text, size_t from, size_t length = SIZE_MAX);
size_t ByteAt(std::string_view text, size_t place);  // where that place begins in the string
bool IsValid(std::string_view text);
std::string Repaired(std::string text);  // whatever is no UTF-8 becomes U+FFFD
std::u16string ToUtf16(std::string_view text);
std::string FromUtf16(std::u16string_view text);

// `for (char32_t character : Text::Characters(text))`; wrong bytes read as U+FFFD.
char32_t Read(std::string_view text, size_t& at);
void Add(std::string& text, char32_t character);
class Characters {
 public:
  struct End {};
  struct Iterator {
    std::string_view text;
    size_t at, next;
    char32_t character;
    char32_t operator*() const { return character; }
    Iterator& operator++() {
      at = next;
      if (at < text.size()) character = Read(text, next);
      return *this;
    }
    bool operator==(End) const { return at >= text.size(); }
  };
  explicit Characters(std::string_view text) : text_(text) {}
  explicit Characters(const char* text) : text_(text) {}
  explicit Characters(std::string&& text) : kept_(std::move(text)), text_(kept_) {}
  Characters(const Characters&) = delete;
  Iterator begin() const { return ++Iterator{text_, 0, 0, 0}; }
  End end() const { return {}; }

 private:
  std::string kept_;
  std::string_view text_;
};

bool IsLetter(char32_t character);
bool IsDigit(char32_t character);  // decimal digits of any script
bool IsSpace(char32_t character);
bool IsMark(char32_t character);  // takes no room of its own: accents of a decomposed text
bool IsPunctuation(char32_t character);

// One character for one, so that lengths stay.
char32_t Upper(char32_t character);
char32_t Lower(char32_t character);
std::string Upper(std::string_view text);
std::string Lower(std::string_view text);

std::string Decomposed(std::string_view text);  // normal form D: accents stand after their letters
std::string Composed(std::string_view text);    // normal form C
std::string WithoutAccents(std::string_view text);
std::string Folded(std::string_view text);  // lower case without accents, for searching

bool EqualIgnoringCase(std::string_view a, std::string_view b);  // accents count
bool ContainsIgnoringCase(std::string_view text, std::string_view part);
// For lists that people read: below 0 when `a` comes first, 0 when they differ at most in case.
int Order(std::string_view a, std::string_view b);

bool IsBlank(std::string_view text);
std::string Trim(std::string_view text);
std::string Trim(std::string_view text, std::string_view characters);  // ASCII ones
std::string Replace(std::string_view text, std::string_view what, std::string_view with);
std::vector<std::string> Split(std::string_view text, std::string_view by);
std::vector<std::string> Lines(std::string_view text);  // \n, \r\n or \r end them
std::string Join(const std::vector<std::string>& parts, std::string_view between);
std::string Hex(std::string_view bytes);  // two lower-case digits a byte

}  // namespace Text

// A regular expression. Costs time to make: keep it, `static const Pattern links("(https?://\\S+)")`.
class Pattern {
 public:
  enum Case { Exact, Ignored };
  struct Match {
    size_t at = 0, end = 0;           // in bytes
    std::vector<std::string> groups;  // the first is the whole match
  };
  explicit Pattern(std::string_view pattern, Case letters = Exact);
  static std::string Escaped(std::string_view text);  // stands for itself in a pattern

  bool In(std::string_view text) const;
  std::optional<Match> Find(std::string_view text, size_t fromByte = 0) const;
  std::vector<Match> All(std::string_view text) const;
  std::string Replace(std::string_view text, const std::function<std::string(const Match&)>& with) const;
  std::string Replace(std::string_view text, std::string_view with) const;

 private:
  struct Compiled;
  template <class F>
  void Each(std::string_view text, size_t from, F visit) const;
  std::shared_ptr<const Compiled> compiled_;
};
