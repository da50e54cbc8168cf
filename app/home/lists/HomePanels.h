#pragma once
#include "engine/scene/Node.h"

class QueltSpaceManager;
class TPSLoader;

// The panels of the home screen. They are made asleep, so that they wake with all their parts.
TPSLoader& BuildSpacesPanel(Node& root);
QueltSpaceManager& BuildWorldsPanel(Node& root);
// A few ready-made spaces for who has none of their own.
void BuildShelf(TPSLoader& spaces, QueltSpaceManager& worlds);
