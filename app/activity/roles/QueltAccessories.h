#pragma once
#include <functional>

#include "app/activity/roles/Body.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"

namespace Quelt::Creator {

// The room in a hat, which hair has to fit into.
struct Hat {
  Vector3 middle, radii;  // on the body at rest; across, up and to the front
  float from = 0;         // metres above its middle; below that, hair is free
};

// The pieces of one accessory, as they are put on a body.
class Wardrobe {
 public:
  Wardrobe(const Body& body, Color tint) : body(body), tint(tint) {}
  const Body& body;
  const Color tint;
  // Hangs a piece on a bone; none where the body lacks it. Place, rotation and size are as on the body at rest.
  Node* Hang(std::string name, const Own<Mesh>& mesh, Color colour, const Body::Joint& bone, Vector3 place,
             Quaternion rotation, Vector3 size = One, const Own<Material>& material = nullptr);
  std::vector<Ref<Node>> pieces;
  std::vector<Hat> hats;
};

struct Accessory {
  std::string id, nameKey, icon;
  std::function<void(Wardrobe& wardrobe)> wear;  // none: the person's own top takes the colour
};

// What people can wear in a role: made in code, and fitted to any person.
class QueltAccessories {
 public:
  static constexpr const char* TopTintId = "blazer";
  static const std::vector<Accessory>& All();
  static const Accessory* Get(std::string_view id);
  static void Register(Accessory accessory);  // one with the same id takes the place of the first

  // An open band around a body, from `from` to `to` degrees, 0 at the front. Shared by all of the same measures.
  struct ShellShape {
    float rx, rz, height, from = 0, to = 360, thickness = 0.012f, topScale = 1;
    int segments = 28;
    float topWiden = 0;
  };
  static Own<Mesh> Shell(const ShellShape& shape);
  static Own<Mesh> Dome();
  static Own<Mesh> Arc(float radius, float tube);
};

}  // namespace Quelt::Creator
