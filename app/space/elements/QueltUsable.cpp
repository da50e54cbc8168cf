/*
 * Lets the local player use an object unless the player's own comma-separated list of ids names
 * it.
 */
#include "app/space/elements/QueltUsable.h"

#include "app/network/Multiplayer.h"
#include "base/Text.h"

bool QueltUsable::Allowed(std::string_view objectId) {
  auto list = Multiplayer::Client().me().properties.Get<std::string>(InfoKey);
  if (objectId.empty() || !list) return true;
  auto ids = Text::Split(*list, ",");
  return std::ranges::find(ids, objectId) == ids.end();
}
