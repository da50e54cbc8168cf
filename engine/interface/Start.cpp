#include "engine/interface/Start.h"

#include "engine/interface/EventSystem.h"
#include "engine/interface/Layout.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/scene/Loop.h"

void StartCanvases(Start& start) {
  start.BeforeFirstScene([] {
    Loop::Now().input.Listen(Action<>(&EventSystem::Update));  // the devices have reported by then
    Loop::Now().layout.Listen(Action<>(&Layout::Update));
  });
  start.BeforeFirstScene(HookUpCanvases);
}
