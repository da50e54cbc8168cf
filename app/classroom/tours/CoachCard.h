#pragma once
#include <string>
#include <vector>

#include "base/Action.h"

namespace Quelt::Tutorial {

// Where a card stands.
enum class CoachPlacement : int32_t {
  Auto,    // below, above, right or left of what it speaks of: the first that fits; without that, in the middle
  Side,    // the same, beginning with the sides
  Top,     // where news stand, or below what it speaks of
  Center,  // large, in the middle
};

// A key or a movement of the hand, drawn on the card.
struct KeyCap {
  std::string label;  // as it stands on the key, or the key of a text
  std::string icon;
  bool wide = false;  // holds a word
  float turn = 0;     // of the icon, in degrees to the left

  static KeyCap Key(std::string label, bool wide = false) { return {std::move(label), "", wide, 0}; }
  static KeyCap Icon(std::string icon) { return {"", std::move(icon), false, 0}; }
  static KeyCap Both(std::string icon, std::string label) { return {std::move(label), std::move(icon), true, 0}; }
  static KeyCap Turned(std::string icon, float turn, std::string label) {
    return {std::move(label), std::move(icon), true, turn};
  }
  std::string_view TextKey() const { return label.starts_with("tutorial.") ? label : std::string_view(); }
  bool operator==(const KeyCap&) const = default;
};

struct CoachChoice {
  std::string id, label;
  bool primary = false;
  Action<> onChoose;
};

// The words and buttons of one step of a tour. Keys name texts; empty ones leave their part out.
struct CoachCard {
  std::string lineId;      // "walk" says "tutorial.walk"
  std::string eyebrowKey;  // the small title; "tutorial.ui.homeTour" unless given
  std::string icon = "school";
  std::vector<KeyCap> keys;
  std::vector<CoachChoice> choices;
  std::string primaryKey, primaryIcon = "arrow_forward";
  Action<> onPrimary;
  std::string secondaryKey;
  Action<> onSecondary;
  bool showSkip = true;       // one may leave the tour
  bool stackButtons = false;  // a large button over a link
  bool escSkips = true;       // Escape asks to leave as well
  bool showSkipStep = false;
  int step = 0, total = 0;  // 0 in total: it counts nothing
};

}  // namespace Quelt::Tutorial
