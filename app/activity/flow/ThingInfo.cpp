/*
 * Holds a text per thing in the room's entries and passes each on to one listener. Write changes
 * the entries; what the room then reports comes in through Hear and Take, which looks up the thing
 * and calls the listener. Where the thing isn't found, told_ keeps its key with a null node, and
 * TryAgain looks again after half a second or when the items change.
 */
#include "app/activity/flow/ThingInfo.h"

#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

ThingInfo::ThingInfo(std::string prefix, Heard heard) : texts_(Make<Texts>(prefix)), heard_(std::move(heard)) {
  texts_->Changed.Listen(this, &ThingInfo::Hear);
  texts_->Refilled.Listen(this, &ThingInfo::Refilled);
  ObjectSelectorRegistry::ItemsChanged->Listen(this, &ThingInfo::HearOfThings);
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
  if (text.empty())
    texts_->Remove(KeyOf(&thing));
  else
    texts_->Put(KeyOf(&thing), text);
}

std::string ThingInfo::Read(const Node& thing) const {
  const Texts::Entry text = texts_->Find(KeyOf(&thing));
  return text ? *text : std::string();
}

void ThingInfo::HearOfThings() {
  // Each change of the items grants ten more rounds, about five seconds, to things that were
  // removed.
  tries_ = Tries;
  TryAgain();
}

void ThingInfo::Hear(const std::string& key, const Texts::Entry&, const Texts::Entry& now) {
  Take(key, now ? *now : std::string());
}

void ThingInfo::Refilled() {
  if (texts_->all().empty()) told_.clear();
}

void ThingInfo::TryAgain() {
  // The keys are gathered first because Take and AwaitOrForget may erase from told_, which the
  // loop above is walking. For the same reason each key is looked up again before use.
  std::vector<std::string> missing;
  for (const auto& [key, thing] : told_) {
    if (!thing) missing.push_back(key);
  }
  for (const std::string& key : missing) {
    const Texts::Entry text = texts_->Find(key);
    if (!text || !told_.contains(key)) continue;
    if (Find(key))
      Take(key, *text);
    else
      AwaitOrForget(key);
  }
}

// Things that others have made are here some time before they are known by name.
Task<> ThingInfo::TryLater(Ref<ThingInfo> info) {
  // One timer serves all the missing keys: who asks while it runs leaves at once.
  if (std::exchange(info->triesLater_, true)) co_return;
  co_await RealSeconds(0.5f);
  if (!info) co_return;
  info->triesLater_ = false;
  --info->tries_;
  info->TryAgain();
}

// A thing that play has deleted doesn't come back, and scripts may make and delete things for hours.
void ThingInfo::AwaitOrForget(const std::string& key) {
  // What isn't gone is awaited without a limit, so tries_ may drop below 0 meanwhile.
  if (!QueltRemovedObjects::IsGone(key)) return TryLater(this).Forget();
  if (QueltRemovedObjects::WasRemoved(key)) {  // its makers may bring it back
    if (tries_ > 0) TryLater(this).Forget();
    return;
  }
  told_.erase(key);
  if (QueltCreatorNet::Decides()) texts_->Remove(key);
}

void ThingInfo::Take(const std::string& key, const std::string& text) {
  Node* thing = Find(key);
  if (text.empty())
    told_.erase(key);
  else
    told_[key] = thing;
  // An empty text for a thing that isn't here needs neither a call nor a wait.
  if (thing)
    heard_(*thing, text);
  else if (!text.empty())
    TryLater(this).Forget();
}

}  // namespace Quelt::Creator
