#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Program.h"

void StartEngineInterface(Start& start) {
  start.BeforeFirstScene([] {
    Loop::Now().input.Listen(Action<>(&EventSystem::Update));  // the devices have reported by then
    Loop::Now().layout.Listen(Action<>(&Layout::Update));
  });
  start.BeforeFirstScene(HookUpCanvases);
}
