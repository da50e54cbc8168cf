/*
 * Keeps a text for each thing in the room's info, under the prefix and the thing's key, and hands
 * arriving texts to heard_. Changes of the room and entering it both lead to Take, which remembers
 * the text in told_. A text whose thing isn't found waits there and is tried again, after half a
 * second or when the things change.
 */
#include "app/making/hub/ThingInfo.h"

#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

ThingInfo::ThingInfo(std::string prefix, Heard heard) : prefix_(std::move(prefix)), heard_(std::move(heard)) {
  QueltCreatorNet::RoomChanged->Listen(this, &ThingInfo::HearRoom);
  QueltCreatorNet::InRoomChanged->Listen(this, &ThingInfo::HearInRoom);
  ObjectSelectorRegistry::ItemsChanged->Listen(this, &ThingInfo::HearOfThings);
}

// Find looks in the same order, objectApiID first and SceneTargets second; the two must change
// together.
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

std::string ThingInfo::Read(const Node& thing) const {
  return std::string(QueltCreatorNet::RoomInfo(prefix_ + KeyOf(&thing)));
}

void ThingInfo::HearOfThings() {
  tries_ = Tries;
  TryAgain();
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
  if (!QueltCreatorNet::Rejoined) told_.clear();
  if (!in) return;
  for (const auto& [key, text] : QueltCreatorNet::RoomInfoStartingWith(prefix_)) Take(key.substr(prefix_.size()), text);
}

void ThingInfo::TryAgain() {
  // The keys are gathered first because Take and AwaitOrForget may erase from told_ during the
  // loop. Take also gets a copy of the text, as it overwrites the entry that holds it.
  std::vector<std::string> missing;
  for (const auto& [key, told] : told_) {
    if (!told.thing) missing.push_back(key);
  }
  for (const std::string& key : missing) {
    const auto told = told_.find(key);
    if (told == told_.end()) continue;
    if (Find(key))
      Take(key, std::string(told->second.text));
    else
      AwaitOrForget(key);
  }
}

// Things that others have made are here some time before they are known by name.
Task<> ThingInfo::TryLater(Ref<ThingInfo> info) {
  // One wait serves all missing keys. The flag falls before TryAgain, so that a key still missing
  // can start the next wait.
  if (std::exchange(info->triesLater_, true)) co_return;
  co_await RealSeconds(0.5f);
  if (!info) co_return;
  info->triesLater_ = false;
  --info->tries_;
  info->TryAgain();
}

// What play has taken away doesn't come back, and scripts may make and take away things for hours.
void ThingInfo::AwaitOrForget(const std::string& key) {
  // A key that isn't gone is awaited without limit, one that was removed only while tries_ lasts.
  // Otherwise it is forgotten, and whoever decides clears it for the room. The key is used after
  // the erase, so it must not refer into told_.
  if (!QueltRemovedObjects::IsGone(key)) return TryLater(this).Forget();
  if (QueltRemovedObjects::WasRemoved(key)) {  // its makers may bring it back
    if (tries_ > 0) TryLater(this).Forget();
    return;
  }
  told_.erase(key);
  if (QueltCreatorNet::Decides()) QueltCreatorNet::SetRoomInfo(prefix_ + key, RoomValue());
}

void ThingInfo::Take(const std::string& key, const std::string& text) {
  Node* thing = Find(key);
  if (text.empty())
    told_.erase(key);
  else
    told_[key] = {text, thing};
  // An empty text is passed on too, so that the listener hears when a thing's text is taken away.
  if (thing)
    heard_(*thing, text);
  else if (!text.empty())
    TryLater(this).Forget();
}

}  // namespace Quelt::Creator
