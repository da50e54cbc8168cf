/*
 * Splits text from coarse to fine: into sentences, then a sentence that is too long into clauses,
 * then such a clause into groups of words. A Packer joins neighbouring pieces with a space while
 * the page has room. Split lets pieces run over a little, and at the end may join a short last
 * page to the one before.
 */
#include "app/activity/lines/DialoguePages.h"

#include "base/Text.h"

namespace Quelt::Creator {

namespace {

// Not after an initial ("J. Smith"), nor before marks that belong to the sentence (French has spaces there).
const Pattern& Sentence() {
  // The possessive \s++ gives no space back. With a plain \s+, two spaces before "»" would match
  // as one, and the text would be cut there after all. Line breaks cut even without a mark before
  // them.
  static const Pattern pattern(
      "(?<=[.!?…]\\s?[»”\"')]?)(?<!\\b[A-Z]\\.)\\s++(?![»”\"')!?:;])"
      "|\\s*[\\r\\n]+\\s*");
  return pattern;
}
const Pattern& Clause() {
  static const Pattern pattern("(?<=[,;:])\\s+");
  return pattern;
}

std::vector<std::string> CutAt(const Pattern& boundary, std::string_view text) {
  std::vector<std::string> parts;
  size_t from = 0;
  const auto add = [&](size_t end) {
    std::string part = Text::Trim(text.substr(from, end - from));
    if (!part.empty()) parts.push_back(std::move(part));
  };
  for (const Pattern::Match& match : boundary.All(text)) {
    add(match.at);
    from = match.end;
  }
  // The rest after the last boundary; a text without boundaries comes back whole through this.
  add(text.size());
  return parts;
}

// Fills one page after the other.
struct Packer {
  size_t letters;
  std::vector<std::string> pages;
  std::string open;
  size_t length = 0;  // of what is open

  void Add(const std::string& piece) {
    const size_t more = Text::Length(piece);
    // The 1 is the joining space: at 20 letters, 12 that are open and 7 more just fit, 8 more
    // begin a new page. A piece longer than a page gets one of its own.
    if (!open.empty() && length + more + 1 > letters) Close();
    if (!open.empty()) {
      open += ' ';
      ++length;
    }
    open += piece;
    length += more;
  }
  void Close() {
    if (!open.empty()) pages.push_back(std::move(open));
    open.clear();
    length = 0;
  }
};

std::vector<std::string> WordGroups(std::string_view text, size_t letters) {
  Packer groups{letters};
  for (const std::string& word : Text::Split(text, " ")) groups.Add(word);
  groups.Close();
  return std::move(groups.pages);
}

}  // namespace

std::vector<std::string> DialoguePages::Split(std::string_view text, int letters) {
  const std::string whole = Text::Trim(text);
  if (whole.empty()) return {};
  const auto fits = [&](const std::string& piece, float stretch) {
    return static_cast<float>(letters) * stretch >= static_cast<float>(Text::Length(piece));
  };
  // With 120 letters a whole text of up to 132 stays on one page, and a sentence or clause of up
  // to 144 stays uncut.
  if (letters < 1 || fits(whole, 1.1f)) return {whole};
  Packer packer{static_cast<size_t>(letters)};
  for (const std::string& sentence : CutAt(Sentence(), whole)) {
    if (fits(sentence, 1.2f)) {
      packer.Add(sentence);
      continue;
    }
    for (const std::string& clause : CutAt(Clause(), sentence)) {
      if (fits(clause, 1.2f)) {
        packer.Add(clause);
        continue;
      }
      for (const std::string& group : WordGroups(clause, packer.letters)) packer.Add(group);
    }
  }
  packer.Close();
  std::vector<std::string>& pages = packer.pages;
  if (pages.size() < 2) return std::move(pages);
  const size_t last = Text::Length(pages.back()), before = Text::Length(pages[pages.size() - 2]);
  // With 120 letters, a last page under 40 is joined if both have less than 162: 118 and 30 become
  // one page, 140 and 30 stay apart.
  if (last < packer.letters / 3 && static_cast<float>(letters) * 1.35f > static_cast<float>(last + before)) {
    std::string end = std::move(pages.back());
    pages.pop_back();
    pages.back() += " " + end;
  }
  return std::move(pages);
}

}  // namespace Quelt::Creator
