/*
 * Keeps a turnstile's state as one record among the room's values, under Key and its id.
 */
#include "app/activity/gates/TurnstileState.h"

namespace Quelt::Creator {

TurnstileState TurnstileState::Of(std::string_view id) {
  const std::string_view now = QueltCreatorNet::RoomInfo(std::string(Key).append(id));
  if (now.empty()) return {};
  TurnstileState state = Record::Read<TurnstileState>(now).OrDefault();
  if (state.in.empty() && state.p != 0) state.in = {state.p};  // written by an older version
  return state;
}

void TurnstileState::Write(const std::string& id) const {
  QueltCreatorNet::SetRoomInfo(std::string(Key) + id, Record::Write(*this));
}

void TurnstileState::Add(int actor) {
  if (!Has(actor)) in.push_back(actor);
  p = actor;
}

void TurnstileState::Remove(int actor) {
  std::erase(in, actor);
  // Falls back to the last in the list: with in = {4, 7}, removing 7 makes p 4, and removing 4
  // then makes it 0.
  p = in.empty() ? 0 : in.back();
}

}  // namespace Quelt::Creator
