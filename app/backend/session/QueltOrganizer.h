#pragma once
#include <algorithm>

#include "app/backend/session/TPSaver.h"

// The open scene as the creator's features name it to the backend.
struct QueltOrganizer {
  static int SceneId() { return TPSaver::Instance ? std::max(TPSaver::Instance->sceneID, 0) : 0; }  // 0: none
};
