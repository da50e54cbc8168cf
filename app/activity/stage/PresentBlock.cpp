/*
 * Lookups by id, free ids and the names by which cards and lines are listed, which fall back to
 * the id when there are no words.
 */
#include "app/activity/stage/PresentBlock.h"

#include <algorithm>

#include "base/ById.h"
#include "base/Text.h"

namespace Quelt::Creator {

std::string CardDef::Name() const {
  for (const LocText* words : {&title, &over}) {
    if (std::string text = words->Get(); !text.empty()) return text;
  }
  return id;
}

std::string NarrationLine::Name() const {
  // Words of 42 letters stay whole. From 43 on, at most 40 are kept and three dots follow, so a
  // name never gets longer than 43.
  constexpr size_t Longest = 42, Cut = 40;  // letters
  const std::string words = text.Get();
  if (words.empty()) return id;
  if (Text::Length(words) <= Longest) return words;
  return Text::Trim(Text::Cut(words, Cut)) + "...";
}

const CardDef* PresentBlock::Card(std::string_view id) const { return ById(cards, id); }
const NarrationLine* PresentBlock::Line(std::string_view id) const { return ById(lines, id); }
const MusicTrack* PresentBlock::Track(std::string_view id) const { return ById(tracks, id); }

std::string PresentBlock::FreeId(std::string_view stem, const std::vector<std::string>& taken) {
  // Counts up from 1, so the lowest gap is filled first.
  for (int number = 1;; ++number) {
    std::string id = std::string(stem) + std::to_string(number);
    if (!std::ranges::count(taken, id)) return id;
  }
}

}  // namespace Quelt::Creator
