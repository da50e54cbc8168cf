#pragma once
class Scene;

// What every world has: its keeper, its spawner, its loader with the places for its elements, surroundings, and the
// person who plays here.
void BuildWorldScene(Scene& scene);
