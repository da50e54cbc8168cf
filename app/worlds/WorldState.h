#pragma once
#include "app/network/hub/RoomEntries.h"

// The state of a game in a ready-made world, as a record that the room keeps. Looks follow it alone, so that late
// comers and the next deciding device have the same game. The next session begins without it.
//
//   WorldState<BowlingState> game_{"bowling"};
//   game_.Changed().Listen(this, &BowlingLane::Refresh);  // then also call Refresh once
//   game_.Change([&](BowlingState& state) { ++state.thrown; });  // does nothing where another device decides
template <class State>
class WorldState {
  using Kept = Quelt::Creator::RoomRecord<State>;

 public:
  explicit WorldState(std::string_view name) : kept_(Make<Kept>("wd." + std::string(name))) {}
  Event<>& Changed() const { return kept_->Changed; }
  const State& operator*() const { return **kept_; }
  const State* operator->() const { return &**kept_; }
  template <class F>
  void Change(F change) {
    if (!Quelt::Creator::QueltCreatorNet::Decides()) return;
    State next = **kept_;
    change(next);
    kept_->Put(next);
  }

 private:
  Own<Kept> kept_;
};
