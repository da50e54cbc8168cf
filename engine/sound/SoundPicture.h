#pragma once
#include <span>

#include "engine/files/Pixels.h"

// A sound as one sees it: a row of bars, as high as it is loud there. Dull sounds are blue, bright ones red.
Pixels SoundPicture(std::span<const float> samples, int width, int height);
