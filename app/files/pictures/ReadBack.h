#pragma once
#include <memory>

#include "base/Task.h"
#include "engine/device/RenderTarget.h"

// The pixels of a render target, once the graphics card has finished it: nothing waits for that. None if it can't be
// read.
Task<std::shared_ptr<Pixels>> ReadBack(Own<RenderTarget> target);
