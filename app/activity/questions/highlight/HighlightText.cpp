/*
 * Runs questions in which learners mark passages of a text, where the author puts the right places
 * in square brackets. Parse splits the text into numbered tokens, and an answer stores the
 * positions of the marked ones along with the language that was read. Grading, describing and
 * summing up therefore parse the passage of that same language again before they read the
 * positions. Rich writes the tokens as tagged text, with each position in a link. Changing how
 * Parse splits would shift the meaning of stored positions.
 */
#include "app/activity/questions/highlight/HighlightText.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/interface/kit/QueltChatWords.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

namespace {

// A full stop that the pen touches costs nothing, and none is needed.
bool IsWord(const HighlightText::Token& token) {
  for (const char32_t character : Text::Characters(token.text)) {
    if (Text::IsLetter(character) || Text::IsDigit(character)) return true;
  }
  return false;
}

// The words of each place, by its number. A place of signs alone is made of these.
std::map<int, std::vector<size_t>> Places(const HighlightText::Tokens& tokens) {
  std::map<int, std::vector<size_t>> words, all;
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (tokens[i].part < 0) continue;
    all[tokens[i].part].push_back(i);
    if (IsWord(tokens[i])) words[tokens[i].part].push_back(i);
  }
  // Merging moves over only the numbers that are absent from words, so a place that has words
  // keeps its signs out of the count.
  words.merge(all);
  return words;
}

bool IsFound(const std::vector<size_t>& place, const HighlightText::Flags& on) {
  const auto hits = std::ranges::count_if(place, [&](size_t i) { return on[i]; });
  // Rounded up, so a part of a word never suffices: the marked words must reach the place's size
  // times Enough.
  return static_cast<float>(hits) >= std::ceil(static_cast<float>(place.size()) * HighlightText::Enough);
}

// Stretches that were marked beside all places.
int Strays(const HighlightText::Tokens& tokens, const HighlightText::Flags& on) {
  int strays = 0;
  bool within = false;
  for (size_t i = 0; i < tokens.size(); ++i) {
    // Signs neither begin nor end a stretch. An unmarked word or a word of a place ends it: marks
    // on words 1, 2 and 4, with 3 left out, make two strays.
    if (!IsWord(tokens[i])) continue;
    const bool stray = on[i] && tokens[i].part < 0;
    if (stray && !within) ++strays;
    within = stray;
  }
  return strays;
}

}  // namespace

HighlightText::HighlightText()
    : QuestionTypeBase({.id = "highlight",
                        .group = "choose",
                        .icon = "ink_highlighter",
                        .place = 13,
                        .parts = true,
                        .columns = {"quiz.sheet.passage"}}) {}

std::vector<std::string> HighlightText::Passages(const QuizItem& item) {
  std::vector<std::string> texts;
  const Json& passages = PartOf(item.data, "passage");
  if (!passages.is_object()) return texts;
  for (const Json& one : passages) {
    if (std::string text = AsText(one).value_or(""); !Text::IsBlank(text)) texts.push_back(std::move(text));
  }
  return texts;
}

std::string HighlightText::Passage(const QuizItem& item, const std::string& language) {
  // A blank passage counts as none, and the first one that is not blank stands in for it.
  if (std::string own = TextOf(PartOf(item.data, "passage"), language); !Text::IsBlank(own)) return own;
  const std::vector<std::string> texts = Passages(item);
  return texts.empty() ? std::string() : texts[0];
}

// "A [big cat], yes" gives A, big, cat, a comma and yes. Here big and cat have part 0 and the
// others -1, and the comma is glued to cat.
HighlightText::Tokens HighlightText::Parse(std::string_view passage) {
  Tokens tokens;
  Token next;
  int places = 0;
  bool spaced = true;
  auto flush = [&] {
    if (next.text.empty()) return;
    // A bracket ends a token without setting spaced, so what follows directly is glued on. The
    // first token never is.
    next.glued = !spaced && !tokens.empty();
    tokens.push_back(next);
    next.text.clear();
    next.lineBreak = spaced = false;
  };
  for (const char32_t character : Text::Characters(passage)) {
    const bool bracket = character == '[' || character == ']';
    if (!bracket && !Text::IsSpace(character)) {
      Text::Add(next.text, character);
      continue;
    }
    flush();
    if (bracket) {
      // Each opening bracket takes a new number, even if nothing follows in it, so numbers can
      // have gaps. Brackets do not nest: the first closing one ends the place.
      next.part = character == '[' ? places++ : -1;
      continue;
    }
    spaced = true;
    if (character == '\n') next.lineBreak = true;
  }
  flush();
  return tokens;
}

std::vector<std::string> HighlightText::Parts(const Tokens& tokens) {
  // Sorted by number, which is also the order of the places in the text.
  std::map<int, std::string> parts;
  for (const Token& token : tokens) {
    if (token.part < 0) continue;
    std::string& text = parts[token.part];
    if (!text.empty()) text += ' ';
    text += token.text;
  }
  std::vector<std::string> texts;
  for (auto& [part, text] : parts) texts.push_back(std::move(text));
  return texts;
}

// Words of one colour share a mark, with the spaces between them.
std::string HighlightText::Rich(const Tokens& tokens, const Flags& on, const Look& look) {
  // The flags must be as many as the tokens.
  std::string text;
  std::string_view open;
  auto close = [&] {
    if (!open.empty()) text += "</mark>";
    open = {};
  };
  for (size_t i = 0; i < tokens.size(); ++i) {
    const Token& token = tokens[i];
    // Before the reveal all marks look alike. Afterwards those in a place are green and words
    // beside them red, while signs beside them lose their mark.
    const std::string_view mark = !on[i]            ? ""
                                  : !look.reveal    ? "#FBD34D66"
                                  : token.part >= 0 ? "#34D39980"
                                  : IsWord(token)   ? "#F8717180"
                                                    : "";
    const bool missed = look.reveal && look.showRight && token.part >= 0 && !on[i];
    const bool hovered = !look.reveal && static_cast<int>(i) == look.hover;
    // Closed before the space is written: between two colours it stays plain, and within one it is
    // covered.
    if (token.lineBreak || mark != open) close();
    if (token.lineBreak)
      text += '\n';
    else if (i > 0 && !token.glued)
      text += ' ';
    if (mark != open) {
      text.append("<mark=").append(mark) += '>';
      open = mark;
    }
    if (missed)
      text += "<u color=#34D399><color=" + look.missed + ">";
    else if (hovered)
      text += "<u color=#FBD34D>";
    // HighlightPen reads this number back from the link to find the word.
    text.append("<link=\"").append(std::to_string(i)).append("\">").append(UI::QueltChatWords::Plain(token.text));
    text += "</link>";
    if (missed)
      text += "</color></u>";
    else if (hovered)
      text += "</u>";
  }
  close();
  return text;
}

int HighlightText::Runs(const Flags& on) {
  int runs = 0;
  // Counts beginnings only: on, on, off, on makes two.
  for (size_t i = 0; i < on.size(); ++i) runs += on[i] && (i == 0 || !on[i - 1]);
  return runs;
}

HighlightText::Flags HighlightText::Read(const Json& positions, size_t count) {
  Flags on(count);
  if (!positions.is_array()) return on;
  for (const Json& one : positions) {
    const std::optional<int64_t> position = AsWhole(one);
    // Positions that are no whole numbers, negative or past the end are passed over, so an answer
    // to a longer text still reads. Doubles change nothing.
    if (position && *position >= 0 && static_cast<uint64_t>(*position) < count)
      on[static_cast<size_t>(*position)] = true;
  }
  return on;
}

Json HighlightText::Write(const Flags& on) {
  Json positions = Json::array();
  for (size_t i = 0; i < on.size(); ++i) {
    if (on[i]) positions.push_back(i);
  }
  return positions;
}

Json HighlightText::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  data["passage"][language] = "";
  return data;
}

std::vector<std::string_view> HighlightText::Validate(const QuizItem& item) const {
  for (const std::string& passage : Passages(item)) {
    // One language with a bracketed place is enough.
    if (!Parts(Parse(passage)).empty()) return {};
  }
  return {"quiz.check.highlight"};
}

// Places are not needed here, only some text in any language.
bool HighlightText::CanBeAnswered(const QuizItem& item) const { return !Parse(Passage(item, "")).empty(); }

void HighlightText::BuildEditor(Node& parent, QuizEditContext& context) const {
  auto write = [&context](const std::string& typed) {
    Json& passages = context.Data()["passage"];
    if (!passages.is_object()) passages = Json::object();
    const std::string text = Text::Trim(typed);
    if (text.empty())
      passages.erase(context.language);
    else
      passages[context.language] = Text::Cut(text, MostCharacters);
    context.Changed();
    context.Refresh();
  };
  const std::string stored = TextOf(PartOf(context.Data(), "passage"), context.language);
  CreatorUI::Area(parent, "quiz.highlight.placeholder", stored, {&context, write}, 180).limit = MostCharacters;
  CreatorUI::Hint(parent, "quiz.highlight.hint");
  // While this language is empty, the preview shows the places of the passage that stands in for
  // it.
  const std::vector<std::string> parts = Parts(Parse(Passage(context.item(), context.language)));
  if (parts.empty()) return;
  const int count = static_cast<int>(parts.size());
  CreatorUI::Label(parent, QueltLoc::PluralKey("quiz.highlight.parts", count), TextRole::BodySmall,
                   ColorRole::TextSecondary, {count});
  for (const std::string& part : parts) {
    CreatorUI::Words(parent, "")
        .SetTags(true)
        .SetWrap(true)
        .SetText("<mark=#FBD34D55>" + UI::QueltChatWords::Plain(part) + "</mark>");
  }
}

QuizGrade HighlightText::Grade(const QuizItem& item, const Json& answer) const {
  const Tokens tokens = Parse(Passage(item, TextOf(answer, "lang")));
  const Flags on = Read(PartOf(answer, "on"), tokens.size());
  const auto places = Places(tokens);
  // Without places there is nothing to miss, and the share below would divide by zero.
  if (places.empty()) return QuizGrade::Of(true);
  const int all = static_cast<int>(places.size()), strays = Strays(tokens, on);
  const int found =
      static_cast<int>(std::ranges::count_if(places, [&](const auto& place) { return IsFound(place.second, on); }));
  // Each stray costs half a place. With 3 of 4 places found and one stray, the share is (3 - 0.5)
  // / 4 = 0.625, with 1 + 1 = 2 mistakes. Many strays could take it below 0, hence the limit.
  const float share = (static_cast<float>(found) - 0.5f * static_cast<float>(strays)) / static_cast<float>(all);
  return {found == all && strays == 0, std::max(share, 0.0f), all - found + strays};
}

std::string HighlightText::Describe(const QuizItem& item, const Json& answer, const std::string&) const {
  const Tokens tokens = Parse(Passage(item, TextOf(answer, "lang")));
  const Flags on = Read(PartOf(answer, "on"), tokens.size());
  std::string text;
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (!on[i]) continue;
    // Neighbours are joined by a space and separate stretches by a bar: tokens 0, 1 and 4 read as
    // "a b | e".
    if (!text.empty()) text += i > 0 && on[i - 1] ? " " : " | ";
    text += tokens[i].text;
  }
  return text;
}

// Places correspond by their numbers, whatever language each learner read.
std::vector<QuizBar> HighlightText::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                            const std::string& language) const {
  struct Text {
    size_t tokens = 0;
    std::map<int, std::vector<size_t>> places;
  };
  std::map<std::string, Text, std::less<>> texts;  // by passage
  auto read = [&](const std::string& passage) -> const Text& {
    // Each passage is parsed once, however many learners read it. The map's entries stay where
    // they are, so the returned reference holds.
    auto [found, fresh] = texts.try_emplace(passage);
    if (fresh) {
      const Tokens tokens = Parse(passage);
      found->second = {tokens.size(), Places(tokens)};
    }
    return found->second;
  };
  const Tokens shown = Parse(Passage(item, language));
  std::vector<QuizBar> bars;
  for (std::string& part : Parts(shown)) bars.push_back({std::move(part), 0, true});
  std::map<int, size_t> rows;
  // Parts and Places go through the same numbers in the same order, so a row is also the index of
  // its bar. Numbers alone would not do, as they can have gaps.
  for (const auto& [part, place] : Places(shown)) rows.emplace(part, rows.size());
  for (const Json& answer : answers) {
    if (!answer.is_object()) continue;
    const Text& text = read(Passage(item, TextOf(answer, "lang")));
    const Flags on = Read(PartOf(answer, "on"), text.tokens);
    for (const auto& [part, place] : text.places) {
      auto row = rows.find(part);
      // A place that the shown passage lacks has no bar and is left out.
      if (row != rows.end() && IsFound(place, on)) ++bars[row->second].value;
    }
  }
  return bars;
}

void HighlightText::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const {
  if (!item.data.is_object()) item.data = Json::object();
  // Replaces the passages of all languages by this one; a row without cells gives an empty text.
  item.data["passage"] = {{language, cells.empty() ? std::string() : Text::Trim(cells[0])}};
}

}  // namespace Quelt::Creator
