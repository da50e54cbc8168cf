#pragma once
#include "engine/scene/Node.h"

// On what the program draws as a keyboard: who presses something below it leaves what is selected as it is.
class KeepsSelection final : public Component {};
