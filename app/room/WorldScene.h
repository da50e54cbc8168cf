#pragma once
#include <functional>
#include <string>

class Scene;

// The parts of every world: its keeper, its spawner, its loader with the places for its elements, surroundings, and the
// person who plays here.
void BuildWorldScene(Scene& scene);
// The same for a ready-made space, whose surroundings are always these.
void BuildReadyMadeSpace(Scene& scene, const std::string& surroundings);
// Lets a feature add something to every world: `AddToRooms([](Scene& scene) { scene.Add("Toolbox").Add<...>(); })`.
void AddToRooms(std::function<void(Scene&)> add);
