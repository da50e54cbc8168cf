#pragma once
#include "content/spaces/FurnishedSpace.h"

class Stage;

// Visitors of a space, each as their place says: "sit", or the name of a motion. `number`: the look of the first one.
void PutPeople(Stage& stage, const FurnishedSpace& space, const std::vector<FurnishedSpace::Place>& places,
               uint32_t number = 0);
