#pragma once
#include "content/motions/Posing.h"

// Sitting on a seat whose top is 0.36 sizes over the floor. The hips are then 0.5 over the floor and 0.33 behind
// the place where the body stood.
Posing Sitting(float time, bool looksAbout);  // without its arms
HumanPose Seated(float time, const Humanoid& body);
HumanPose AtTable(float time, const Humanoid& body);  // of a classroom: writes and reads
HumanPose SittingDown(float time, const Humanoid& body);
HumanPose StandingUp(float time, const Humanoid& body);
// Lifts hands that would sink into the legs.
void KeepOffThighs(const Humanoid& body, HumanPose& pose);
inline constexpr float SitSeconds = 2.23f, StandUpSeconds = 2.27f, TableSeconds = 6;
