#pragma once
#include "base/Task.h"
#include "base/data/Json.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;

namespace Quelt::Mcp {

// What an agent sees of the open scene: pictures, what its rays meet, how large things are, and where its user stands
// and looks.
class AgentSight {
 public:
  static constexpr double PictureEvery = 1;  // seconds: each holds up the user's frame

  static Task<Json> Picture(Json question);  // {"jpg": Base64 or null}, once it is its turn
  static Json Probe(const Json& rays);
  static Json Elements(const Json& question);
  static Json Me(Node& body);
  static Json SizeOf(const RuntimeMadeObject& element);  // along the world's axes; null if nothing is drawn

  // The first thing in the way of a ray that is no person.
  static bool Nearest(const Ray& ray, float reach, Physics::Hit& hit);

  static Json Round(Vector3 value);  // to 2 decimals, halves to the even one
  static Json Round(float value);
  static Json Point(Vector3 value);  // to 3 decimals
};

}  // namespace Quelt::Mcp
