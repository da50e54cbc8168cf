/*
 * Tells an answer of plain words from a list of actions, and checks whether a given sentence can
 * be what the bot said after it.
 */
#include "rooms/bot/BotAnswer.h"

#include <algorithm>

std::optional<InteractionObject::actions> InteractionObject::Kind() const {
  // The order must be that of the enum, because the index becomes the value: "hide" is at 2, which
  // is hide.
  constexpr std::string_view Names[] = {"spawn", "destroy", "hide", "show", "color", "rename"};
  const auto found = std::ranges::find(Names, action);
  if (found == std::end(Names)) return std::nullopt;
  return static_cast<actions>(found - std::begin(Names));
}

std::string InteractionObject::NotFound() const {
  const std::string text = "Couldnt find object [" + objectToAffect + "]";
  // An unknown action is worded like destroy, without an ending.
  switch (Kind().value_or(destroy)) {
    case spawn: return text + " to spawn";
    case hide: return text + " ";
    case color: return text + " to color";
    default: return text;
  }
}

std::optional<std::vector<InteractionObject>> BotAnswer::Actions(std::string_view answer) {
  if (!answer.starts_with('[')) return std::nullopt;
  Reading<std::vector<InteractionObject>> read = Record::Read<std::vector<InteractionObject>>(answer);
  // Text that starts with a bracket but can't be read as a list counts as words.
  if (!read) return std::nullopt;
  return *std::move(read);
}

bool BotAnswer::MayEndAs(std::string_view answer, std::string_view said) {
  if (answer == said) return true;
  const auto actions = Actions(answer);
  return actions && std::ranges::any_of(*actions, [&](const InteractionObject& one) {
           const auto kind = one.Kind();
           // A single action that matches is enough; unknown ones are passed over.
           return kind && (said == one.description || said == one.NotFound() ||
                           (kind == InteractionObject::color && said == InvalidColor));
         });
}
