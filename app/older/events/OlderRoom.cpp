#include "app/older/events/OlderRoom.h"

#include "app/network/Multiplayer.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

double OlderRoom::Now() { return Multiplayer::Client().Seconds(); }

RoomValue OlderRoom::NextTurn() { return std::to_string(Numbers::ParseInt(Net::RoomInfo(TurnKey)).value_or(0) + 1); }

}  // namespace Quelt::Creator
