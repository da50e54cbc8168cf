#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/data/Record.h"

// One thing that the chat-bot does in a scene instead of only talking.
struct InteractionObject {
  enum actions : int32_t { spawn, destroy, hide, show, color, rename };
  std::string objectToAffect, description, action, param;
  FIELDS(objectToAffect, description, action, param)

  std::optional<actions> Kind() const;  // none: nothing that the bot can do
  std::string NotFound() const;         // what the bot says where there is no such thing
};

// The chat-bot's answer from the service: words, or a list of things to do.
namespace BotAnswer {

// The call with which the person who asked shows the answer to the others: id, who asked, question, answer, language.
// The room server writes the name, and lets nothing through that the service hasn't just answered.
inline constexpr std::string_view Call = "DiffuseMessage";
inline constexpr size_t LongestQuestion = 1000;
inline constexpr std::string_view InvalidColor = "Failed to change color, Invalid color!";

std::optional<std::vector<InteractionObject>> Actions(std::string_view answer);  // none: it is words
// Whether the bot can have said this in the end, once it had done what the answer asks for.
bool MayEndAs(std::string_view answer, std::string_view said);

}  // namespace BotAnswer
