#pragma once
#include <string_view>
#include <vector>

// Who has which page open in the editor. Each player's own property says it, so that the room tells those who come
// later, or who are still loading.
class PageSubscriptionRegistry {
 public:
  static constexpr std::string_view OpenPageProperty = "cn_page";

  static bool IsSubscribed(std::string_view pageId, int32_t actor);
  static std::vector<int32_t> GetTargetActors(std::string_view pageId);  // of a page's edits: those, and the master
  static void Begin();                                                   // with the program
};
