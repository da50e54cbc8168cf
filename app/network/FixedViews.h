#pragma once
#include "rooms/wire/Chat.h"

// The numbers of what every room has from its start: the same on every device, and all of them listed here. Take one
// with `RoomView::TakeFixed`. What is told to it before it stands here waits for it.
struct FixedViews {
  static constexpr int32_t Scripts = 11, Chat = ::Chat::View, Doors = 13, RaisedHands = 14, Gathering = 15,
                           Arrangement = 16, Notifications = 17, Targets = 18, Chairs = 19,
                           WebScreens = 20,  // and one up for each further screen
      Boards = 40, Props = 999;              // and one down for each further prop
};
