#include "service/rooms/Authoring.h"

#include <algorithm>
#include <array>

bool Authoring::IsCall(std::string_view name) {
  constexpr std::array<std::string_view, 4> Calls{"RPC_PageCrud", "RPC_MessageCrud", "RPC_ApplyPageReload",
                                                  "RPC_ApplyPageReloadCompressed"};
  return std::ranges::find(Calls, name) != Calls.end();
}
