#pragma once
#include "engine/animation/BodyMotion.h"

// Standing, walking, running, jumping, falling and landing, as the body's object moves and its animator says
// whether it has ground under it.
Own<BodyMotion> MakeOnFeet();
// Sitting, talking and so on, by name: "seated", "wave", "talk3". None for what is unknown.
Own<BodyMotion> MotionNamed(std::string_view name);
std::vector<std::string> MotionNames();
