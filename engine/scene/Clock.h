#pragma once
#include <cstdint>

// The program's times, in seconds. Within a frame they stand still; game time also stands still while the
// scale is 0. The interface lives in real time.
namespace Clock {

double Time();  // game time
float Delta();  // game time since the last frame
double RealTime();
float RealDelta();
double SinceStart();  // always running, also within a frame
int64_t Frame();      // number of this frame, from 1
float Step();         // length of a physics step
int32_t Ticks();      // milliseconds since the start; wraps
float Scale();
void SetScale(float scale);

// Called by the frame loop. Game time never jumps: after a long sleep it goes on with a third of a second.
void Advance(double realDelta);

}  // namespace Clock
