#pragma once
#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"

class Box;

// How far it is to where a ray comes into a box: 0 from within, below 0 where it passes by.
float EntryInto(const Bounds& box, const Ray& ray);

// Draws things in plain colours, where a camera shows them, to find out what stands in front. Of two that are equally
// far the one of the later queue shows.
class IdPicture final : public Object {
 public:
  explicit IdPicture(int size) : size_(size) {}
  bool Ready();  // false where the device can't do it

  void Begin(const Camera& camera, const Rect& window);  // the pixels of the camera's picture that fill this one
  // `fades`: it is left out where it has faded from the camera's view.
  void Add(Renderer& renderer, const Color& color, int queue = 2000, bool fades = false);
  void Add(const Box& panel, const Rect& part, const Color& color, int queue = 2000);
  RenderTarget& Draw();

 private:
  struct Paints {
    const char* without;  // the pass that the others need
    std::vector<Own<Material>> all;
    size_t used = 0;
    Material* Take(const Color& color, int queue);
  };
  const Material& Plain(const Color& color, int queue);
  int size_;
  Own<RenderTarget> target_;
  Paints plain_{"Sprites"}, sprites_{"Meshes"};
  Material* last_ = nullptr;
  DrawList* list_ = nullptr;
};
