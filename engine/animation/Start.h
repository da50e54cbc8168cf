#pragma once
#include "engine/scene/Program.h"

// Tweens move things first, then clips and animators write their poses.
void StartAnimation(Start& start);
