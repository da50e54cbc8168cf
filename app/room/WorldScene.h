#pragma once
#include <string>

class Scene;

// What every world has: its keeper, its spawner, its loader with the places for its elements, surroundings, and the
// person who plays here.
void BuildWorldScene(Scene& scene);
// The same for a ready-made space, whose surroundings are always these.
void BuildReadyMadeSpace(Scene& scene, const std::string& surroundings);
