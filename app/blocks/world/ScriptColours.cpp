/*
 * Turns what a script calls a colour into a colour: first by a fixed list of names, then as a hex
 * value by way of QueltTheme. Callers choose their own fallback when neither fits.
 */
#include "app/blocks/world/ScriptColours.h"

#include <map>

#include "app/interface/kit/QueltTheme.h"
#include "base/Text.h"

std::optional<Color> ScriptColours::Of(std::string_view name) {
  // Built at the first call and kept. The keys only point at their text, which is fine for
  // literals but not for strings that are put together at run time. They must be in lower case, or
  // the search below can't meet them. Some shades are softer than their name: "black" is a very
  // dark grey, and both spellings of grey give the same value.
  static const std::map<std::string_view, Color> names{{"red", Color::Hex(0xE53E3E)},
                                                       {"orange", Color::Hex(0xF28C1F)},
                                                       {"yellow", Color::Hex(0xF5C518)},
                                                       {"green", Color::Hex(0x3FB950)},
                                                       {"blue", Color::Hex(0x3B82F6)},
                                                       {"purple", Color::Hex(0x8B5CF6)},
                                                       {"pink", Color::Hex(0xEC4899)},
                                                       {"grey", Color::Hex(0x9CA3AF)},
                                                       {"gray", Color::Hex(0x9CA3AF)},
                                                       {"black", Color::Hex(0x1F1F24)},
                                                       {"white", {1, 1, 1}},
                                                       // As people write them by hand.
                                                       {"brown", Color::Hex(0x8B5E3C)},
                                                       {"beige", Color::Hex(0xF5E6C8)},
                                                       {"gold", Color::Hex(0xE0B020)},
                                                       {"silver", Color::Hex(0xC0C5CC)},
                                                       {"cyan", Color::Hex(0x22C7DD)},
                                                       {"turquoise", Color::Hex(0x2DD4BF)},
                                                       {"teal", Color::Hex(0x0F8B8D)},
                                                       {"lime", Color::Hex(0xA3D930)},
                                                       {"olive", Color::Hex(0x7C8A1F)},
                                                       {"navy", Color::Hex(0x1E3A6E)},
                                                       {"magenta", Color::Hex(0xD946EF)},
                                                       {"violet", Color::Hex(0x7C3AED)},
                                                       {"maroon", Color::Hex(0x7F1D2D)}};
  // Case and outer blanks don't count for names: " Red " is looked up as "red" and gives E53E3E.
  // Something like "#22D3EE" isn't in the list and goes on to TryHex, whose empty answer is passed
  // on as it is.
  auto named = names.find(Text::Lower(Text::Trim(name)));
  return named != names.end() ? std::optional(named->second) : Quelt::UI::QueltTheme::TryHex(name);
}
