/*
 * Turns typed names into keys; accents go first, or their letters would be dropped whole.
 */
#include "app/blocks/workspace/names/FlowNames.h"

#include "base/Text.h"

std::string FlowNames::ToKey(std::string_view typed) {
  static const Pattern gaps("[\\s\\-]+"), others("[^a-zA-Z0-9_]");
  return others.Replace(gaps.Replace(Text::WithoutAccents(Text::Trim(typed)), "_"), "").substr(0, LongestKey);
}
