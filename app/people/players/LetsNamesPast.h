#pragma once
#include "engine/scene/Component.h"

// On a wall of glass and on characters: one reads the names of those who stand behind.
class LetsNamesPast final : public Component {};
