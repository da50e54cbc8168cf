#pragma once
#include <string>
#include <string_view>
#include <vector>

class RoomPlayer;

namespace Quelt::Interactables {

// Who may use something, in a word that a thing keeps: "all", "host", "role:cook" or "team:red". Anything else means
// everybody.
struct Who {
  static constexpr const char *All = "all", *Host = "host", *Role = "role:", *Team = "team:";
  static bool Allows(std::string_view rule, const RoomPlayer* player = nullptr);  // none: who plays here
  // The rules that the setup of this scene knows, with the words for its makers.
  static std::vector<std::pair<std::string, std::string>> Choices();
};

}  // namespace Quelt::Interactables
