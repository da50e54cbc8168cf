#pragma once
#include "app/lab/glass/LabVessel.h"
#include "engine/render/Mesh.h"

namespace Quelt::Interactables {

// Shapes of glassware, turned on a lathe. Glasses of the same kind and size share them.
struct GlassShapes {
  static constexpr float Wall = 0.0011f;                                           // metres
  static const Own<Mesh>& Inside(const LabVessel& vessel);                         // what a liquid can fill
  static const Own<Mesh>& Glass(const LabVessel& vessel, bool spout, bool marks);  // marks: how much is in it
};

}  // namespace Quelt::Interactables
