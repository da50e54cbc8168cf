#pragma once
#include "base/data/Json.h"
#include "engine/render/Environment.h"
#include "engine/scene/Node.h"

// A furnished space by night: what was measured by day goes down, and its lamps go on. Their light is added to the soft
// light once, at the corners of the surfaces and where people stand: no frame computes it. What throws shadows are the
// beams of the moon: they take the place of the sun.
class NightLight final : public Component {
 public:
  // None where the space has no lamps. Stands on the node that shows it.
  static NightLight* On(Node& space, const std::string& name);
  void Show(bool night);
  // For people: in the house and around it, from what was measured by day, and further out.
  std::vector<LightGrid> Grids(const std::vector<LightGrid>& day, const Harmonics& garden) const;
  Harmonics Garden(Harmonics day) const;
  struct Moon {
    Vector3 from, soft;  // soft: what reaches people from all around there
    Vector3 rim;         // of what grows
    Color colour;        // of its beams
    float strength = 0;
    float height = 0;  // degrees over the horizon: it is seen lower than its light comes from, or lawns would be black
    float mist = 1;    // how thick the air is below it
    float Azimuth() const { return std::atan2(from.x, from.z) * ToDegrees; }
  };
  const Moon& moon() const { return moon_; }

 private:
  struct Lamp {
    Vector3 at, light;
    float reach, size;  // in metres; what is large loses less of its light on the way
    bool outwards;      // a window: only before the house
    float Falling(Vector3 way) const;
  };
  Vector3 FromLamps(Vector3 place, Vector3 normal) const;
  void AddLamps(LightGrid& grid) const;
  void HangHalos(const Json& bulbs, Color colour);

  struct Surface {
    Ref<class MeshRenderer> shown;
    std::vector<float> day;  // its soft light, as it was
  };
  std::vector<Lamp> lamps_;
  std::vector<Surface> surfaces_;
  Ref<Node> halos_;
  Vector3 inside_, garden_, peopleOutside_;
  Moon moon_;
  float people_ = 1;
  Bounds house_;
};
