#pragma once
#include <vector>

#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

// How a camera films people: all of them as others see them, also who watches, but nobody who stands so close that they
// would fill the picture.
//
//   FilmSight::Prepare(camera);
//   sight.Look(camera.node().position());  // before each picture; ends with the object
class FilmSight {
 public:
  static constexpr float TooClose = 0.5f;  // metres
  static void Prepare(Camera& camera);
  void Look(Vector3 eye);
  static void Boot();

 private:
  struct Body {
    Ref<Node> feet;
    int actor = -1;
    std::vector<Renderer::Hide> hidden;
  };
  void FindBodies();
  std::vector<Body> bodies_;
  size_t people_ = 0;
  int characters_ = -1;  // the version that the list is from
};

}  // namespace Quelt::Creator
