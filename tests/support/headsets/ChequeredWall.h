#pragma once
#include "headsets/pictures/HeadsetLens.h"
#include "headsets/pictures/VideoDecoder.h"

// A wall of black and white squares, straight ahead of somebody with a headset. Places are tangents of the angles to
// the right and up.
namespace ChequeredWall {

bool IsWhite(double across, double up);
bool NearEdge(double across, double up);  // of a square
// As the display shows it to both eyes: a part of it, each pixel for so many of its own.
Quelt::HeadsetHub::VideoPicture OnDisplay(const Quelt::HeadsetHub::CropRect& part, int coarse);

}  // namespace ChequeredWall
