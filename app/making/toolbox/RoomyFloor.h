#pragma once
#include "app/making/panels/CreatorEdit.h"
#include "base/Event.h"
#include "base/PerRun.h"

// Finds the place for a new thing: on the floor or a table, where it fits and can be seen. Sizes are in metres, as the
// thing stands there.
struct RoomyFloor {
  static constexpr Vector3 Person{0.7f, 1.8f, 0.7f};
  // Adds the feet of those who stand in the room without being players or things that makers have placed.
  static inline PerRun<Event<std::vector<Vector3>&>> Visitors;
  // For what a button makes: where one looks, if that isn't far away, or two metres ahead, or the nearest free floor to
  // that.
  static Quelt::Creator::CreatorEdit::Spot NewSpot(Vector3 size = Person);
  // The same for somebody to talk to: rather where nobody who comes to them stands in an area that starts something.
  static Quelt::Creator::CreatorEdit::Spot NewPerson();
  // The same for an area of the floor: things may stand in it, but no other area.
  static Quelt::Creator::CreatorEdit::Spot NewArea(Vector3 size);
  // On the surface at which one looks. None where that is far away, or full.
  static std::optional<Vector3> Looked(Vector3 size, const Node* own = nullptr);
  // At the start or near it. What the thing meets of itself doesn't count.
  static Vector3 Near(Vector3 start, Vector3 size, const Node* own = nullptr, float heading = 0);
  static float BackFor(Vector3 size);  // large things stand so much further away: one sees all of them
  static bool IsFree(const Bounds& place, const Node* own);  // nobody and nothing else that was placed is there
  // From side to side under no panel, and behind no wall and no other thing.
  static bool IsSeen(Vector3 place, Vector3 size, const Node* own = nullptr);
};
