/*
 * Edits the live values in a line of text and builds simple contents from a text or a link. A line
 * keeps its values in a list and marks their places in the words of each language as {1}, {2} and
 * so on, so both must change together.
 */
#include "app/activity/screens/ScreenBlock.h"

#include "base/Text.h"

namespace Quelt::Creator {

namespace {

std::string Placeholder(size_t number) { return "{" + std::to_string(number) + "}"; }

}  // namespace

void ScreenLine::AddValue(const std::string& token, const std::string& language) {
  values.push_back(token);
  const std::string place = Placeholder(values.size());
  // A line without words becomes the placeholder alone, in the given language; otherwise each
  // language gets it at its end.
  if (text.ByLanguage.empty()) return text.Set(language, place);
  for (auto& [code, words] : text.ByLanguage) words = Text::Trim(words + " " + place);
}

void ScreenLine::RemoveValue(size_t index) {
  if (index >= values.size()) return;
  const size_t before = values.size();
  values.erase(values.begin() + static_cast<ptrdiff_t>(index));
  static const Pattern gaps("\\s{2,}");
  // Goes over a copy, since Set writes to the text being read.
  for (const auto& [language, words] : LocText(text).ByLanguage) {
    std::string left = Text::Replace(words, Placeholder(index + 1), "");
    // With three values, removing index 0 drops {1}, then turns {2} into {1} and {3} into {2}.
    // Going upwards, each new number has just become free.
    for (size_t later = index + 2; later <= before; ++later)
      left = Text::Replace(left, Placeholder(later), Placeholder(later - 1));
    text.Set(language, Text::Trim(gaps.Replace(left, " ")));
  }
}

bool ScreenContent::IsFilm(std::string_view link) {
  const std::string low = Text::Lower(link);
  return low.ends_with(".mp4") || low.ends_with(".webm") || low.ends_with(".mov") ||
         low.find(".mp4?") != std::string::npos;
}

ScreenContent ScreenContent::OfText(std::string_view text) {
  ScreenContent content;
  for (const std::string& words : Text::Split(Text::Replace(text, "\\n", "\n"), "\n")) {
    ScreenLine line{.size = content.lines.empty() ? ScreenLine::Large : ScreenLine::Medium};
    line.text.Set(words);
    for (const char* language : {"en", "fr"}) line.text.Set(language, words);
    content.lines.push_back(std::move(line));
  }
  return content;
}

ScreenContent ScreenContent::OfPicture(const std::string& link) {
  ScreenContent content;
  content.kind = Pictures;
  content.pictures = {link};
  return content;
}

}  // namespace Quelt::Creator
