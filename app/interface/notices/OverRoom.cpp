/*
 * Gives a plate the components its kind needs, then enters it among the pieces of the screen with
 * the rank of a bar. A bubble returns before that and is not entered here.
 */
#include "app/interface/notices/OverRoom.h"

#include "app/interface/notices/AwayInTalk.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/interface/notices/SaidInRoom.h"
#include "app/interface/notices/ScreenPieces.h"

namespace Quelt::UI {

void OverRoom::Add(Box& plate, Kind kind) {
  Node& node = plate.node();
  switch (kind) {
    case Bar:
      // A plate without an image can't turn faint, but still makes way in a talk.
      if (Image* ground = node.Get<Image>()) FaintFrame::Add(*ground);
      node.Add<AwayInTalk>();
      break;
    case Work: node.Add<RoomForWork>(); [[fallthrough]];
    case Beside: node.Add<StaysForWork>(); break;
    case Bubble: node.Add<SaidInRoom>(); return;
  }
  ScreenPieces::Add(plate, {.rank = ScreenRank::Bar});
}

}  // namespace Quelt::UI
