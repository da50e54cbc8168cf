#include "engine/interface/Start.h"

#include "engine/interface/Layout.h"
#include "engine/scene/Loop.h"

void StartCanvases(Start& start) {
  start.Reset([] { Loop::Now().layout.Listen(Action<>(&Layout::Update)); });
}
