#pragma once
#include "app/making/panels/CreatorMarkers.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Off.h"

// While one lives, whoever edits sees the space as players do: without what only makers see, and without the handles
// and the outline of what is selected. The editor goes on waiting; `Quiet` takes its panels away.
class EditorAway {
 public:
  EditorAway();

 private:
  Quelt::Creator::CreatorMarkers::Away marks_;
  std::vector<Renderer::Hide> handles_;
  std::vector<Off> outlines_;
};
