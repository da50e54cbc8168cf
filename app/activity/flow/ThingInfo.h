#pragma once
#include <map>

#include "app/network/hub/RoomEntries.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// What the room knows of things in the space, beyond what their makers have set: a text for each, under a prefix of its
// own. Who comes later hears it too, and it waits for things that come later than it, or that are brought back.
class ThingInfo final : public Object {
 public:
  using Heard = std::function<void(Node& thing, const std::string& text)>;  // empty: there is none any more
  ThingInfo(std::string prefix, Heard heard);

  void Write(const Node& thing, const std::string& text);  // for everybody; an empty one takes it away
  // As the room has it now. Who decides asks this: what was heard is a moment old.
  std::string Read(const Node& thing) const;

  // A name that a scene can keep, and that means the same thing on every device.
  static std::string KeyOf(const Node* thing);
  static Node* Find(std::string_view key);

 private:
  using Texts = RoomEntries<std::string>;
  void Hear(const std::string& key, const Texts::Entry& before, const Texts::Entry& now);
  void Refilled();
  void TryAgain();
  void HearOfThings();
  static Task<> TryLater(Ref<ThingInfo> info);
  void Take(const std::string& key, const std::string& text);
  Own<Texts> texts_;
  Heard heard_;
  void AwaitOrForget(const std::string& key);
  std::map<std::string, Ref<Node>> told_;  // by the keys of things; none: it isn't here
  static constexpr int Tries = 10;
  int tries_ = 0;  // left for what its makers have removed: it may be on its way back
  bool triesLater_ = false;
};

}  // namespace Quelt::Creator
