#pragma once
#include "engine/scene/Component.h"

// Beside a label that shows what is being typed: each of its lines is filled before the next one begins.
class TypedLines final : public Component {};
