#pragma once
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"

// What one sees where the mouse rests. It may change without a click, by what others do: a row moves up, a card comes.
namespace RestingMouse {

void Watch(const Mouse& mouse, const Hit& hit, float slip);  // once in each frame
double CameAt();  // real time since which something else can be pressed there; long ago if the mouse went there

}  // namespace RestingMouse
