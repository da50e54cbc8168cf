#pragma once
#include "base/Task.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

// What people bump into of the parts of an element: each as its box, as a hull around it, or as it is.
class PartColliders {
 public:
  enum class Form : uint8_t { Box, Hull, Hollow };

  // The element's renderers, without helpers for editing.
  static std::vector<Renderer*> Of(const Node& element);
  // Flat things have no inside that a hull could go around.
  static bool CanHull(const Mesh& mesh);
  // Beside the main thread, so that adding them takes no time.
  static Task<> Cook(std::vector<Ref<Renderer>> parts, Form form);
  // None for parts without a shape. What is flat gets a thin box.
  static Collider* Add(Renderer& part, Form form, bool through);
};
