/*
 * Judges a written answer by its text alone. The answer and the texts it is held against both pass
 * through Plain first, so they differ only in what counts. Accepts then compares whole answers,
 * while Found asks each group through In, which looks for whole words in the form that Spaced
 * gives. Groups reads the item anew on each call, and Found keeps its order, so a flag and its
 * group share an index.
 */
#include "app/activity/questions/text/FreeText.h"
#include "base/Text.h"

// Whether a text says what was asked for. Typing errors count.

namespace Quelt::Creator {

namespace {

constexpr std::string_view Ends = ".!?,;: ";

// Commas, semicolons and line breaks part words just as slashes do: "car, auto/van" gives three.
// Empty pieces are dropped.
std::vector<std::string> SplitWords(std::string text) {
  for (char& c : text) {
    if (c == ',' || c == ';' || c == '\n') c = '/';
  }
  std::vector<std::string> words;
  for (const std::string& piece : Text::Split(text, "/")) {
    if (std::string word = Text::Trim(piece); !word.empty()) words.push_back(std::move(word));
  }
  return words;
}

bool IsApostrophe(char32_t c) { return c == U'\u2019' || c == U'\u2018' || c == U'\u02BC' || c == U'`'; }

}  // namespace

std::string FreeText::Plain(std::string_view text) {
  std::string plain;
  for (const char32_t c : Text::Characters(Text::Folded(text))) {
    if (!Text::IsSpace(c))
      Text::Add(plain, IsApostrophe(c) ? U'\'' : c);
    else if (!plain.ends_with(' '))
      plain += ' ';
  }
  // The blank among Ends lets "Yes !" lose its mark and the blank before it in one go.
  std::string bare = Text::Trim(plain, Ends);
  return bare.empty() ? Text::Trim(plain) : bare;  // "?" can be an answer
}

std::string FreeText::Spaced(std::string_view plain) {
  std::string spaced;
  for (const char32_t c : Text::Characters(plain)) {
    // Other signs part words, so "rock'n'roll" becomes "rock n roll".
    if (Text::IsLetter(c) || Text::IsDigit(c))
      Text::Add(spaced, c);
    else if (!spaced.empty() && !spaced.ends_with(' '))
      spaced += ' ';
  }
  return Text::Trim(spaced);
}

// ---- keywords

std::string FreeText::WordGroup::Say(const Json& texts, std::string_view language) {
  if (!texts.is_object()) return {};
  std::string own = language.empty() ? std::string() : TextOf(texts, language);
  if (!Text::IsBlank(own)) return own;
  // Any language is better than none: a group without a text in the wanted one still gets a name.
  for (const Json& one : texts) {
    std::string text = AsText(one).value_or("");
    if (!Text::IsBlank(text)) return text;
  }
  return {};
}

std::string FreeText::WordGroup::Name(std::string_view language) const { return Say(PartOf(data, "name"), language); }

std::vector<std::string> FreeText::WordGroup::Words(std::string_view language) const {
  return SplitWords(Say(PartOf(data, "words"), language));
}

std::vector<std::string> FreeText::WordGroup::AllWords() const {
  std::vector<std::string> all;
  const Json& words = PartOf(data, "words");
  if (!words.is_object()) return all;
  for (const Json& one : words) {
    // Words of all languages count, whichever one the learner plays in.
    for (std::string& word : SplitWords(AsText(one).value_or(""))) all.push_back(std::move(word));
  }
  return all;
}

bool FreeText::WordGroup::In(std::string_view plain) const {
  // The blanks around the text let its first and last words match as whole ones: " art " isn't in
  // " start ".
  const std::string text = " " + Spaced(plain) + " ";
  return std::ranges::any_of(AllWords(), [&](const std::string& word) {
    const std::string wanted = Spaced(Plain(word));
    // A lone "*" leaves nothing to look for and must not match every text. For "photo*" the
    // closing blank is left out, so " photo" finds " photography ".
    return !wanted.empty() && text.find(" " + wanted + (word.ends_with('*') ? "" : " ")) != std::string::npos;
  });
}

std::vector<FreeText::WordGroup> FreeText::Groups(const QuizItem& item) {
  std::vector<WordGroup> groups;
  const Json& list = PartOf(item.data, "groups");
  if (!list.is_array()) return groups;
  for (const Json& one : list) {
    if (one.is_object()) groups.push_back({one});
  }
  return groups;
}

int FreeText::Needed(const QuizItem& item) {
  const int all = static_cast<int>(Groups(item).size()), need = IntOf(item.data, "need");
  // Zero, a missing number or one above the count means all: of 3 groups, 2 stays 2, but 5 becomes
  // 3.
  return need > 0 && need <= all ? need : all;
}

std::vector<bool> FreeText::Found(const QuizItem& item, std::string_view answer) {
  const std::string plain = Plain(answer);
  std::vector<bool> found;
  for (const WordGroup& group : Groups(item)) found.push_back(group.In(plain));
  return found;
}

// ---- accepted answers

// Slashes part them, but one may stand in the answer: "km/h".
bool FreeText::Accepts(const QuizItem& item, std::string_view answer) {
  const std::string plain = Plain(answer);
  const Json& accepted = PartOf(item.data, "accepted");
  // Without this, a blank accepted text would equal a blank answer.
  if (plain.empty() || !accepted.is_object()) return false;
  return std::ranges::any_of(accepted, [&](const Json& one) {
    const std::string text = AsText(one).value_or("");
    return Plain(text) == plain ||
           std::ranges::any_of(Text::Split(text, "/"), [&](const std::string& piece) { return Plain(piece) == plain; });
  });
}

}  // namespace Quelt::Creator
