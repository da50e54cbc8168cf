#pragma once
#include <string>
#include <string_view>
#include <vector>

class RoomPlayer;

namespace Quelt::Creator {

// Who may use something, in a word that a thing keeps: "all", "host", "role:cook" or "team:red". Anything else means
// everybody.
class WhoRule {
 public:
  static constexpr const char *All = "all", *Host = "host";
  static bool Allows(std::string_view rule, const RoomPlayer* player = nullptr);  // none: who plays here
  struct Choice {
    std::string rule, name;
  };
  static std::vector<Choice> Choices();  // for who sets up the scene, in their language
};

}  // namespace Quelt::Creator
