#pragma once
#include "base/Task.h"
#include "engine/device/RenderTarget.h"

// A cube to draw into, whose memory is taken beside the main thread: for a large one, the device can need longer than a
// frame. It has no depth, and is there as soon as the task is done.
Task<Own<RenderTarget>> BringCube(int side, TextureFormat format);
