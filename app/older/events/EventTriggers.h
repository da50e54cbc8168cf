#pragma once
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/older/events/QueltEventTrigger.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// Notices when an event should begin. Each device looks at what its own person does: clicks a thing, comes near, goes
// away. The one that decides looks at things that come near each other.
class EventTriggers final : public Component {
 public:
  static constexpr float Near = 1.5f;              // metres around a thing
  static constexpr double Every = 0.1, Pause = 1;  // seconds: between two looks, and two beginnings
  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  // One for each event, so that those on the same thing don't end each other.
  class Armed;
  void Stale() { stale_ = true; }
  void Sync();
  void Look(Armed& armed, double now);
  bool TakesClicks(const Node& thing) const;

  std::vector<Own<Armed>> armed_;
  size_t next_ = 0;  // to be looked at
  bool stale_ = true;
  int contentSeen_ = -1;
  double syncAt_ = 0;
};

}  // namespace Quelt::Creator
