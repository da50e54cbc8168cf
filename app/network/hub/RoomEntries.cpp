#include "app/network/hub/RoomEntries.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

RoomWatch::RoomWatch(std::string beginning) : beginning_(std::move(beginning)) {
  Net::RoomChanged->Listen(this, &RoomWatch::HearChanges);
  Net::RoomWritten->Listen(this, &RoomWatch::HearChanges);
  Net::InRoomChanged->Listen(this, &RoomWatch::HearRoom);
  // The last values that the former deciding device wrote may never have arrived.
  Net::MasterChanged->Listen(Action<>(this, [this] { LookAtAll(); }));
}

void RoomWatch::HearChanges(const RoomTable& changes) {
  for (const auto& [name, _] : changes) {
    const std::string* key = name.text();
    if (key && key->starts_with(beginning_)) Look(*key);
  }
}

void RoomWatch::HearRoom(bool in) {
  if (in)
    LookAtAll();
  else
    Forget();
}

}  // namespace Quelt::Creator
