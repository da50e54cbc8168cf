#include "app/making/editing/LineRendererManager.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartMakingEditing(Start& start) {
  start.Loaded([] { Templates::Extend("PC/Player", [](Node& player) { player.Add<LineRendererManager>(); }); });
}
