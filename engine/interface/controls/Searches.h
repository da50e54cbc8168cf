#pragma once
#include "engine/scene/Component.h"

// Beside a text field that searches a list. Nobody minds if these words are lost: Escape takes them back.
class Searches final : public Component {};
