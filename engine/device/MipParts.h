#pragma once
#include <span>

#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"

// Brings the smaller copies of a target up to date where its picture has changed. Making them anew as a whole costs
// far more than most changes do.
void UpdateMips(RenderTarget& target, std::span<const PixelRect> changed);
