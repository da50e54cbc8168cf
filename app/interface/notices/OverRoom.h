#pragma once
#include <cstdint>

class Box;

namespace Quelt::UI {

// The call for bars, tools and bubbles that lie over a room while people play. Say what the plate is: its place among
// all others, and how it makes way for them, come along. `ScreenPieces.h` says on which canvas it stands.
//
//   OverRoom::Add(plate.box(), OverRoom::Bar);
//
// What comes by itself and goes again is news: `QueltToasts::ShowKey` for a line, `ScreenNews::Show` for a card. A card
// with a few words or a figure is `ScreenPlaces::Add`, whatever else has a place of its own `ScreenPieces::Add`.
class OverRoom {
 public:
  enum Kind : uint8_t {
    // Frames the view all the time. It steps back for who plays, and goes while somebody talks with them: a button that
    // one needs then has `StaysInTalk`.
    Bar,
    Work,    // the bar of a tool with which one works on the space: all other bars and panels fold away meanwhile
    Beside,  // what such a tool shows beside its bar
    Bubble,  // what somebody says, in the room: nothing else that floats lies over it
  };
  static void Add(Box& plate, Kind kind);
};

}  // namespace Quelt::UI
