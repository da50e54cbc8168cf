#pragma once
class Visual;

// Whether a visual is drawn: all that holds it is on, in its place and not faded out. Who draws pictures for one, frame
// by frame, asks first.
bool IsSeen(const Visual& visual);
