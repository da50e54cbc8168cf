#include "app/making/hub/ThingInfo.h"

#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

ThingInfo::ThingInfo(std::string prefix, Heard heard) : prefix_(std::move(prefix)), heard_(std::move(heard)) {
  QueltCreatorNet::RoomChanged->Listen(this, &ThingInfo::HearRoom);
  QueltCreatorNet::InRoomChanged->Listen(this, &ThingInfo::HearInRoom);
  ObjectSelectorRegistry::ItemsChanged->Listen(this, &ThingInfo::TryAgain);
}

std::string ThingInfo::KeyOf(const Node* thing) {
  const auto* element = thing ? thing->Get<RuntimeMadeObject>() : nullptr;
  return element && !element->objectApiID.empty() ? element->objectApiID : SceneTargets::KeyOf(thing);
}

Node* ThingInfo::Find(std::string_view key) {
  if (key.empty()) return nullptr;
  RuntimeMadeObject* element = RuntimeMadeObject::WithId(key);
  return element ? &element->node() : SceneTargets::Find(key);
}

void ThingInfo::Write(const Node& thing, const std::string& text) {
  QueltCreatorNet::SetRoomInfo(prefix_ + KeyOf(&thing), text.empty() ? RoomValue() : RoomValue(text));
}

void ThingInfo::HearRoom(const RoomTable& changed) {
  for (const auto& [name, _] : changed) {
    const std::string* key = name.text();
    // What one has written since counts more than an older word that comes back.
    if (key && key->starts_with(prefix_))
      Take(key->substr(prefix_.size()), std::string(QueltCreatorNet::RoomInfo(*key)));
  }
}

void ThingInfo::HearInRoom(bool in) {
  if (!QueltCreatorNet::Rejoined) waiting_.clear();
  if (!in) return;
  for (const auto& [key, text] : QueltCreatorNet::RoomInfoStartingWith(prefix_)) Take(key.substr(prefix_.size()), text);
}

void ThingInfo::TryAgain() {
  for (const auto& [key, text] : std::map(waiting_)) Take(key, text);
}

void ThingInfo::Take(const std::string& key, const std::string& text) {
  Node* thing = Find(key);
  if (thing || text.empty())
    waiting_.erase(key);
  else
    waiting_[key] = text;
  if (thing) heard_(*thing, text);
}

}  // namespace Quelt::Creator
