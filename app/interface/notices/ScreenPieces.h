#pragma once
#include <functional>
#include <vector>

#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// Who gets a place first: whoever comes later keeps clear of it.
enum class ScreenRank : uint8_t {
  Bar,       // bars, rail and map of a room
  Panel,     // what the player has opened: tools, chat, the card of a lab thing
  Stick,     // with which thumbs walk
  Talk,      // what is said, and the replies
  Standing,  // "You are muted", "An agent works here"
  Task,
  News,
  Invitation,
  Score,  // hunts and gauges, too
  Keys,   // and the bag
  Toast,
  Last = Toast
};

// A place that a piece would take, and how far from there it may go to lie on nothing, in units of its canvas.
struct ScreenSpot {
  Vector2 corner;        // of the screen: {1, 1} is the upper right one, {0.5f, 0} the middle of the lower edge
  Vector2 inwards = {};  // from there
  float aside = 0, down = 0, up = 0;
};

struct ScreenPiece {
  ScreenRank rank = ScreenRank::Panel;
  std::vector<ScreenSpot> spots = {};  // the best first
  bool covers = false;                 // it never waits: without room, open panels do, or what lies at its first spot
  bool isRound = false;                // others may come near its corners
  // Sizes of the forms that it can take, the best first; without them, the size of its box. `take` hears in each frame
  // which one has room, and gives the box that form.
  std::function<void(std::vector<Vector2>& sizes)> forms = {};
  std::function<void(size_t form)> take = {};
  std::function<bool()> isHeld = {};  // by a finger: it stays where it is
};

// Gives all that lies over the room while people play its place, once in each frame. A few words or a figure are a
// card: `ScreenPlaces::Add` has its plate and its place. What looks otherwise is a piece on a canvas of its own:
//
//   Canvas& canvas = MakeOverlay("Compass", ScreenPlaces::Order, false);
//   Box& plate = QueltUIFactory::Panel(canvas, "Plate", ColorRole::Surface, 16).box().SetSize({120, 120});
//   plate.node().SetLocalScale(One * QueltUiScale::PhoneBars());  // larger on phones, as the bars are
//   const ScreenSpot belowBar{.corner = {1, 1}, .inwards = {22, 100}, .down = 500};
//   ScreenPieces::Add(plate, {.rank = ScreenRank::Score, .spots = {belowBar}});
//
// `MakeOverlay` and `QueltUiScale` stand in app/interface/screen, `QueltUIFactory` in app/interface/kit: its `Text`
// writes on the plate. A component that `AddToRooms` (app/room/WorldScene.h) puts into every room makes all this in its
// `OnStart`; `false` ends the canvas with the room. Its rank is that of whatever in the list may push it aside.
//
// It keeps its place as long as that is free, and waits out of sight where there is no room. Without spots it stands
// where it was put, and others keep clear of it.
// - Show and hide it as you like: what is hidden, clear or without a size takes no place.
// - Makers see it too. If they don't need it, hide it while `EditMode::IsOn()`; cards do so by themselves.
// - Who wears a headset sees it at its first spot, on a panel that only comes when there is something to press.
// - Add it in `ShowAll` of `TogetherTest`, which shows it beside all others:
//   `Add("Compass", *mila_->stage.Find("Compass/Plate").Get<Box>())`.
class ScreenPieces {
 public:
  // Its parent is as large as the screen. Until the box ends; again: it has other spots now.
  static void Add(Box& box, ScreenPiece piece = {});
  static bool Has(const Node& node);  // it belongs to a piece
  static bool Waits(const Box& box);  // its time stands still meanwhile
  // Whether nothing lies on an area, in pixels. One piece may not matter, nor all after a rank.
  static bool IsFree(const Rect& area, const Box* but = nullptr, ScreenRank last = ScreenRank::Last);
  // The areas of all pieces up to a rank.
  static void Each(ScreenRank last, const std::function<void(const Rect& area)>& tell);
  static inline PerRun<Event<>> Begins;  // the places are given out now: the last moment to change sizes and spots
};

}  // namespace Quelt::UI
