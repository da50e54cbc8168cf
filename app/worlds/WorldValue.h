#pragma once
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Record.h"

// One value of the room, as text: the whole state of a game in a ready-made world. Only the device that decides writes
// it.
class WorldValue final : public Object {
 public:
  explicit WorldValue(std::string_view name);
  const std::string& text() const { return text_; }  // empty: nothing has happened yet
  void Write(std::string text);
  Event<> Changed;

 private:
  void OnRoomChanged(const RoomTable& changes);
  void Read();
  std::string key_, text_;
};

// The state of a game in a ready-made world, as a record. Looks follow it alone, so that late comers and the next
// deciding device have the same game.
//
//   WorldState<BowlingState> game_{"bowling"};
//   game_.Changed().Listen(this, &BowlingLane::Refresh);  // then also call Refresh once
//   game_.Change([&](BowlingState& state) { ++state.thrown; });  // does nothing where another device decides
//
// Any learner's device may decide, also one with a changed program. If the record has lists or numbers that something
// is looked up with, give it `void Bound()`: it is called after each reading, and brings them into their limits.
template <class State>
class WorldState {
 public:
  explicit WorldState(std::string_view name) : value_(Make<WorldValue>(name)) {}
  Event<>& Changed() const { return value_->Changed; }
  const State& operator*() const {
    if (read_ != value_->text()) {
      read_ = value_->text();
      Reading<State> state = read_.empty() ? Reading<State>(State{}) : Record::Read<State>(read_, Record::Blocks);
      state_ = state ? std::move(*state) : State{};
      if constexpr (requires { state_.Bound(); }) state_.Bound();
    }
    return state_;
  }
  const State* operator->() const { return &**this; }
  template <class F>
  void Change(F change) {
    if (!Quelt::Creator::QueltCreatorNet::Decides()) return;
    State next = **this;
    change(next);
    value_->Write(Record::Write(next, Record::Blocks));
  }

 private:
  Own<WorldValue> value_;
  mutable std::string read_;
  mutable State state_;
};
