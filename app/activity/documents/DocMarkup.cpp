// The small markup of sheets: **bold**, *italic*, "- " for a bullet, and a few tags.
#include "app/activity/documents/DocPages.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

// Only the "<" is matched; what follows is looked at but not consumed, so Styled replaces that one
// character. In "a < b <b>c</b>" the first "<" matches and the tags don't. A color, size or mark
// needs a value of 1 to 24 characters without angle brackets, or it counts as plain text.
const Pattern& NotAStyle() {
  static const Pattern pattern("<(?!/?(?:b|i|u|s|sup|sub|br)>|(?:color|size|mark)=[^<>]{1,24}>|/(?:color|size|mark)>)",
                               Pattern::Ignored);
  return pattern;
}

// Searches are marked in all texts of a page: the pattern is made once.
const Pattern& Marker(const std::string& words) {
  // One pattern is kept, so the returned reference holds only until a call with other words. Tags
  // come first in the alternation and are taken whole, so words inside a tag are never found. The
  // words need at least one that isn't blank, or the second group would match everywhere.
  static PerRun<std::pair<std::string, std::optional<Pattern>>> last;
  auto& [known, pattern] = *last;
  if (!pattern || known != words) {
    std::vector<std::string> parts;
    for (const std::string& word : Text::Split(words, " ")) {
      if (!word.empty()) parts.push_back(Pattern::Escaped(word));
    }
    pattern.emplace("(<[^<>]*>)|(" + Text::Join(parts, "\\s+") + ")", Pattern::Ignored);
    known = words;
  }
  return *pattern;
}

bool MayMark(std::string_view words) { return Text::Length(words) >= 2; }

}  // namespace

std::string DocPages::Styled(std::string_view words) {
  if (words.find('<') == std::string_view::npos) return std::string(words);
  return NotAStyle().Replace(words, "<noparse><</noparse>");
}

std::string DocPages::Rich(std::string_view words, std::string_view highlight) {
  // A star that opens italics may not be followed by a space, nor touch a letter or another star
  // on its outer side: "2 * 3 * 4" stays as it is.
  static const Pattern bold(R"(\*\*(.+?)\*\*)"), italic(R"((?<![*\w])\*(?!\s)(.+?)(?<!\s)\*(?![*\w]))"),
      bullet(R"((?m)^[^\S\n]*[-•][^\S\n]+([^\n]*)$)");
  // This comes first: later it would also turn the tags added below, such as indent, into visible
  // text.
  std::string text = Styled(words);
  const auto wrap = [&](const Pattern& pattern, std::string_view before, std::string_view after) {
    text = pattern.Replace(
        text, [&](const Pattern::Match& match) { return std::string(before).append(match.groups[1]).append(after); });
  };
  if (text.find('*') != std::string::npos) {
    wrap(bold, "<b>", "</b>");
    wrap(italic, "<i>", "</i>");
  }
  wrap(bullet, "<indent=0%>• </indent><indent=4%>", "</indent>");
  const std::string wanted = Text::Trim(highlight);
  if (!MayMark(wanted)) return text;
  // Marking comes last, so Marker can step over every tag made above. An empty second group means
  // that a tag was matched, and it goes back unchanged.
  return Marker(wanted).Replace(text, [](const Pattern::Match& match) {
    return match.groups[2].empty() ? match.groups[0] : std::string(Mark) + match.groups[0] + "</mark>";
  });
}

std::string DocPages::Unstyled(std::string_view words) {
  static const Pattern lineBreak("<br>", Pattern::Ignored),
      tag("</?(?:b|i|u|s|sup|sub)>|<(?:color|size|mark)=[^<>]{1,24}>|</(?:color|size|mark)>", Pattern::Ignored);
  if (words.find('<') == std::string_view::npos) return std::string(words);
  // Breaks become spaces before the tags go, or "one<br>two" would end as one word. Stars and
  // bullets stay.
  return tag.Replace(lineBreak.Replace(words, " "), "");
}

int DocPages::CountWords(std::string_view text) {
  int words = 0;
  bool inWord = false;
  for (char32_t c : Text::Characters(text)) {
    const bool space = Text::IsSpace(c);
    // A word counts at its first character, so "a  b" gives 2 however wide the gap is.
    words += !space && !inWord;
    inWord = !space;
  }
  return words;
}

}  // namespace Quelt::Creator
