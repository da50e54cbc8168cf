#include "app/blocks/world/ScriptColours.h"

#include <map>

#include "app/interface/kit/QueltTheme.h"
#include "base/Text.h"

std::optional<Color> ScriptColours::Of(std::string_view name) {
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
                                                       {"white", {1, 1, 1}}};
  auto named = names.find(Text::Lower(Text::Trim(name)));
  return named != names.end() ? std::optional(named->second) : Quelt::UI::QueltTheme::TryHex(name);
}
