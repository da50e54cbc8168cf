#pragma once
#include "base/Math.h"

class Camera;

// Whether somebody stands between the eye and a place, and hides what is there. One's own body counts where one sees
// it.
bool SomebodyStandsBefore(const Camera& eye, Vector3 place);
