/*
 * Keeps a person's forbidden ids as one comma-separated text in their info. The list is rebuilt
 * without empty parts and without the given id, which is added again only if it is to be
 * forbidden.
 */
#include "app/making/hub/SetUsable.h"

#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/QueltUsable.h"
#include "base/Text.h"

void Quelt::Creator::SetUsable(std::string_view objectId, RoomPlayer* person, bool usable) {
  constexpr const char* Key = QueltUsable::InfoKey;
  if (objectId.empty()) return;
  std::string forbidden;
  auto add = [&](std::string_view id) {
    if (!forbidden.empty()) forbidden += ',';
    forbidden += id;
  };
  // From "a,b", forbidding a gives "b,a", and allowing b gives "a".
  for (const std::string& id : Text::Split(QueltCreatorNet::Info(person, Key), ",")) {
    if (!id.empty() && id != objectId) add(id);
  }
  if (!usable) add(objectId);
  QueltCreatorNet::SetInfo(person, Key, forbidden.empty() ? RoomValue() : RoomValue(forbidden));
}
