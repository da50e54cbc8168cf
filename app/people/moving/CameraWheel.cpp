/*
 * Reads the mouse wheel for the camera, giving 0 while it is claimed.
 */
#include "app/people/moving/CameraWheel.h"

#include "app/people/moving/CameraOrbit.h"
#include "engine/input/Mouse.h"

float CameraWheel::Turned() { return (*Taken)() || CameraOrbit::WheelBelongsToInterface() ? 0 : Mouse::Wheel(); }
