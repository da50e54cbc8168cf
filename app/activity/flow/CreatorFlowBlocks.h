#pragma once
#include <algorithm>

#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/language/BlockCommandRegistry.h"

namespace Quelt::Creator {

// Shared by the blocks of all features.
//
// A block never waits for a free screen on behalf of others: it sends its notice, and the device that shows something
// waits for its own (`co_await ScreenBusy::UntilFree()`).
struct CreatorFlowBlocks {
  // The people whom a block means by its input "audience". Outside a room: one entry without a player, for the person
  // here.
  static std::vector<RoomPlayer*> PlayersOf(const std::optional<Choice>& audience, const ScriptRun& run,
                                            const Audience& otherwise = Audience::Everyone);
  // The same, with none for everybody, also those who come later.
  static std::optional<std::vector<RoomPlayer*>> PlayersOrAll(const std::optional<Choice>& audience,
                                                              const ScriptRun& run);
  // "On", unless the choice begins with "No", "Off" or "Block".
  static bool IsOn(const std::optional<Choice>& action);
  // Says in the log what a block lacks: "[Flow] Open the gate: no such gate in this scene."
  static void Missing(std::string_view block, std::string_view what);

  // What belongs to several people, as the score of their team, is changed once: the holders without repetition.
  template <class F>
  static auto HoldersOf(const std::vector<RoomPlayer*>& players, F holderOf) {
    std::vector<std::decay_t<decltype(holderOf(players.front()))>> holders;
    for (RoomPlayer* player : players) {
      auto holder = holderOf(player);
      if (!std::ranges::count(holders, holder)) holders.push_back(std::move(holder));
    }
    return holders;
  }
};

}  // namespace Quelt::Creator
