#pragma once
#include "app/activity/clues/ClueDef.h"

namespace Quelt::Creator {

// The info card of a thing in the space. Words that are none of those named here count as the first one.
struct InfoBlock {
  static constexpr float HintSizeMin = 0.5f, HintSizeMax = 4;
  static constexpr size_t TitleLength = 60, TextLength = 1200, MostPictures = 8;

  LocText title, text;                // without a title the thing's own name is shown
  std::vector<std::string> pictures;  // links
  std::optional<std::string> sound;   // a link: somebody reads it
  std::string hint = "look";          // or "always": a badge floats above the thing
  float hintSize = 1;
  std::optional<ClueDef> clue;      // that it gives
  std::string afterClue = "open";   // or "closed", once one has the clue
  std::string beforeClue = "open";  // or "closed", until one has been asked to search for it
  std::string open = "prompt";      // or "press": a click on the thing or its badge
  FIELDS(title, text, pictures, UnlessNull(sound), hint, hintSize, UnlessNull(clue), afterClue, beforeClue, open)

  float HintScale() const { return hintSize > 0 ? std::clamp(hintSize, HintSizeMin, HintSizeMax) : 1; }
  bool Badged() const { return hint == "always"; }
  bool Pressed() const { return open == "press"; }
  std::string ClueId() const { return clue ? clue->id : std::string(); }
  bool ClueIsSought() const { return clue && clue->when == ClueDef::DuringSearch; }
};

}  // namespace Quelt::Creator
