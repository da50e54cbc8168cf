/*
 * Finds the words for a mode by looking for known parts in its name, whatever their case; the
 * first match in the table decides.
 */
#include "app/backend/session/QueltModeName.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

namespace Quelt::UI {

std::string QueltModeName::Describe(std::string_view mode) {
  constexpr std::pair<std::string_view, std::string_view> Keys[] = {{"tutorial", "mode.tutorial"},
                                                                    {"learn", "mode.learning"},
                                                                    {"train", "mode.training"},
                                                                    {"assetment", "mode.assessment"},
                                                                    {"assess", "mode.assessment"}};
  // "Training tutorial" gives the tutorial's words, since that row comes first.
  for (auto [word, key] : Keys) {
    if (Text::ContainsIgnoringCase(mode, word)) return QueltLoc::Get(key);
  }
  // An unknown mode is shown as it came.
  return std::string(mode);
}

}  // namespace Quelt::UI
