#pragma once
#include <vector>

#include "engine/render/Renderer.h"

class Camera;

// What one camera sees through, as one body of glass: it covers all behind it evenly, and nothing inside it shows. Its
// shadows stay, and other cameras see it whole.
class Glass {
 public:
  Glass();
  ~Glass();
  Glass(const Glass&) = delete;

  const Camera* view = nullptr;
  float seen = 1;               // of it
  Vector3 middle;               // what else is transparent is drawn before it or after it by its depth
  int order = 0;                // among all that is transparent, as that of a canvas: it goes before the depth
  const Node* thing = nullptr;  // all of which is glass, if it is one node
  void Add(Renderer& renderer, Mesh::Part triangles = {});  // as much of its mesh; none: all
  void Clear() { parts_.clear(); }

  // ---- for drawing
  struct Cut {
    const Glass* glass;
    Mesh::Part triangles;
  };
  static bool IsSeenBy(const Camera* camera);
  // Whether the camera sees hardly anything of the thing that this is a part of.
  static bool HasFaded(const Node& part, const Camera* camera);
  // All that is glass of a renderer, in the order of its triangles. Valid until the next question.
  static const std::vector<Cut>& CutsOf(const Renderer& renderer, const Camera* camera);

 private:
  struct Part {
    const Renderer* at;  // they are sorted by it
    Ref<Renderer> renderer;
    Mesh::Part triangles;
  };
  std::vector<Part> parts_;
};
