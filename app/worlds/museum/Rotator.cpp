/*
 * Turns the node a little further each frame, by the time passed, so the frame rate doesn't set
 * the speed.
 */
#include "app/worlds/museum/Rotator.h"

#include "engine/scene/Clock.h"

void Rotator::OnFrame() {
  node().SetLocalRotation(node().localRotation() * Quaternion::Euler(rotation * Clock::Delta()));
}
