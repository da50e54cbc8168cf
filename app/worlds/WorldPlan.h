#pragma once
#include "content/spaces/FurnishedSpace.h"

class ObjectReseter;

// The pieces and places of the ready-made world that stands here, by the names that its plan gives them.
namespace WorldPlan {

std::vector<Node*> Pieces(std::string_view name);
Node& Piece(std::string_view name);                                         // the first of that name
ObjectReseter& Moved(Node& piece);                                          // to be moved by a game
std::vector<FurnishedSpace::Place> Places(const char* kind);                // in the plan's order
FurnishedSpace::Place Place(const char* kind, std::string_view what = "");  // the first; or the one called so
Quaternion Turn(const FurnishedSpace::Place& place);
Node& AddAt(Node& parent, std::string name, const FurnishedSpace::Place& place);

}  // namespace WorldPlan
