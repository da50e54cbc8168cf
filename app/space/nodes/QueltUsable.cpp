/*
 * Looks for an object's id in the local player's comma-separated list of forbidden ones. An empty
 * id or list forbids nothing.
 */
#include "app/space/nodes/QueltUsable.h"

#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"

using Net = Quelt::Creator::QueltCreatorNet;

bool QueltUsable::Allowed(std::string_view objectId) {
  const std::string_view list = Net::Info(Net::Me(), InfoKey);
  if (objectId.empty() || list.empty()) return true;
  auto ids = Text::Split(list, ",");
  return std::ranges::find(ids, objectId) == ids.end();
}
