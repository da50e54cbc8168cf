/*
 * Finds nodes and planned places of the present surroundings by name. Piece and Place expect a
 * match, so they suit what a game can't do without, while the plural forms leave it to the caller
 * to check. The lookups go through Surroundings::Here and may only be called while it is set.
 */
#include "app/worlds/WorldPlan.h"

#include "app/space/surroundings/Surroundings.h"
#include "app/worlds/ObjectReseter.h"

std::vector<Node*> WorldPlan::Pieces(std::string_view name) { return Surroundings::Here->Pieces(name); }

Node& WorldPlan::Piece(std::string_view name) {
  const std::vector<Node*> all = Pieces(name);
  Expect(!all.empty(), "The world has no " + std::string(name));
  return *all.front();
}

ObjectReseter& WorldPlan::Moved(Node& piece) { return piece.Need<ObjectReseter>(); }

std::vector<FurnishedSpace::Place> WorldPlan::Places(const char* kind) {
  return Surroundings::Here->Plan()->Places(kind);
}

FurnishedSpace::Place WorldPlan::Place(const char* kind, std::string_view what) {
  const auto found = Surroundings::Here->Plan()->FindPlace(kind, what);
  Expect(found.has_value(), "The world has no place for " + std::string(kind) + " " + std::string(what));
  return *found;
}

Quaternion WorldPlan::Turn(const FurnishedSpace::Place& place) { return Quaternion::Around(Up, place.heading); }

Node& WorldPlan::AddAt(Node& parent, std::string name, const FurnishedSpace::Place& place) {
  Node& node = parent.AddChild(std::move(name));
  // The place is read in the parent's coordinates.
  node.SetLocalPose(place.position, Turn(place), One);
  return node;
}
