/*
 * Tells the room which page is open here, and works out from the players' properties who should
 * hear of a page's edits. Nothing is stored in between: each question reads the room as it is now.
 */
#include "app/blocks/pages/PageSubscriptionRegistry.h"

#include "app/blocks/pages/ProjectRepository.h"
#include "app/network/Multiplayer.h"

namespace {

// Without an open page the property becomes null, which doesn't read as text, so IsSubscribed
// finds no page.
void Announce(const std::string&, const std::string& open) {
  RoomClient& client = Multiplayer::Client();
  client.SetProperties(
      client.me(), {{PageSubscriptionRegistry::OpenPageProperty, open.empty() ? RoomValue(nullptr) : RoomValue(open)}});
}

}  // namespace

void PageSubscriptionRegistry::Begin() {
  PageOpenRegistry::OnOpenPageChanged->Listen(Action<const std::string&, const std::string&>(&Announce));
}

// Also false outside a room, and for players who are unknown or inactive.
bool PageSubscriptionRegistry::IsSubscribed(std::string_view pageId, int32_t actor) {
  const JoinedRoom* room = Multiplayer::Client().room();
  const RoomPlayer* player = room ? room->Find(actor) : nullptr;
  const std::string* open =
      player && !player->inactive ? player->properties.Get<std::string>(OpenPageProperty) : nullptr;
  return !pageId.empty() && open && *open == pageId;
}

std::vector<int32_t> PageSubscriptionRegistry::GetTargetActors(std::string_view pageId) {
  std::vector<int32_t> actors;
  const JoinedRoom* room = Multiplayer::Client().room();
  if (!room || pageId.empty()) return actors;
  for (const auto& [actor, player] : room->players) {
    // The master hears of each page, open or not. We ourselves and inactive players are left out.
    bool wants = IsSubscribed(pageId, actor) || actor == room->master;
    if (wants && !player->local && !player->inactive) actors.push_back(actor);
  }
  return actors;
}
