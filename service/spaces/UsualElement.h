#pragma once
#include "base/data/Json.h"

// The members that every element of a saved scene has, with their usual values.
Json UsualElement();
Json UsualLamp();  // what only lamps have
