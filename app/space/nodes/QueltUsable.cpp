#include "app/space/nodes/QueltUsable.h"

#include "base/Text.h"

bool QueltUsable::Allowed(std::string_view objectId) {
  const std::string_view list = *forbidden ? (*forbidden)() : std::string_view();
  if (objectId.empty() || list.empty()) return true;
  auto ids = Text::Split(list, ",");
  return std::ranges::find(ids, objectId) == ids.end();
}
