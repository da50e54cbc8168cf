/*
 * Keeps a local copy of one room entry. Read brings in what the room holds and Write sends the own
 * text out; both raise Changed only if the text differs.
 */
#include "app/worlds/WorldValue.h"

using Net = Quelt::Creator::QueltCreatorNet;

WorldValue::WorldValue(std::string_view name) : key_("wd." + std::string(name)) {
  Net::RoomChanged->Listen(this, &WorldValue::OnRoomChanged);
  Net::InRoomChanged->Listen(this, [this](bool in) {
    if (in) Read();
  });
  Net::MasterChanged->Listen(this, &WorldValue::Read);  // what the last one wrote at its end may never have arrived
  text_ = Net::RoomInfo(key_);
}

void WorldValue::Write(std::string text) {
  if (text == text_) return;
  Net::SetRoomInfo(key_, text);
  // Set without waiting for the room: when the same text comes back, Read finds nothing new.
  text_ = std::move(text);
  Changed();
}

void WorldValue::OnRoomChanged(const RoomTable& changes) {
  if (changes.Find(std::string_view(key_))) Read();
}

void WorldValue::Read() {
  const std::string_view now = Net::RoomInfo(key_);
  if (now == text_) return;
  text_ = now;
  Changed();
}
