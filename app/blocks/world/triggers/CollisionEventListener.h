#pragma once
#include <map>

#include "base/PerRun.h"
#include "engine/physics/Contacts.h"

// Tells those who listen to a thing what touches it, with any of its parts: once when it begins, once when the last of
// its parts lets go, and at each step in between. All share one: `Acquire` it, listen, and `Release` it.
class CollisionEventListener final : public Component {
 public:
  static CollisionEventListener& Acquire(Node& thing);
  void Release();
  // Places that nothing bumps into, as zones are, say themselves whether something is in them:
  // `CollisionEventListener::holds->Listen(&Zones::Answer)` fills that in for a place and a thing.
  static inline PerRun<Event<const Node&, const Node&, std::optional<bool>&>> holds;
  Event<Node*> Entered, Staying, Exited;  // the latter with none where the other has ended

  void OnEnable() override;
  void OnDisable() override { state_->touching.clear(); }

 private:
  using Pair = std::pair<const Collider*, const Collider*>;
  struct Other {
    uint32_t id;
    Ref<Node> node;
  };
  struct State {
    int users = 0;
    std::vector<Ref<Contacts>> ears, own;  // own: made for this
    std::map<Pair, Other> touching;
  };
  Routine WatchColliders();
  Routine GoUnlessWanted();
  void Hear(Node& part);
  Node* OtherOf(const Contact& contact) const;
  void Begin(const Contact& contact);
  void Stay(const Contact& contact);
  void End(const Contact& contact);
  bool Touches(uint32_t other) const;
  Live<State> state_;  // who copies a thing doesn't copy who listens to it
};
