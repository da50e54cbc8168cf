#pragma once
#include "app/space/elements/QueltElementProps.h"
#include "app/space/looks/SceneLookPresets.h"
#include "engine/device/Texture.h"
#include "engine/scene/Component.h"

// Covers an element with a ground: stone, grass, water, or a picture that repeats. Water flows.
class QueltCladding final : public Component {
 public:
  // The material for all parts of the element. None if it wants none, or until it is loaded.
  static Own<Material> Wear(Node& element, const QueltElementProps& props);
  void OnFrame() override;

 private:
  struct Cut {  // of its properties, what the material shows
    std::string picture, tint;
    float tile = 0, tileAlong = 0, flow = 0, flowDir = 0, ripple = 0;
    bool flowOn = true;
    bool operator==(const Cut&) const = default;
  };
  void Take(const std::string& ground);
  Task<> Load(std::string ground);
  Task<> Lay(std::string picture);
  void Show(const Cut& cut);

  std::string ground_;
  Own<Material> clad_;
  Own<Texture> ownPicture_;
  Color ownColour_;
  Cut cut_;
  bool fresh_ = false;      // nothing is cut yet
  Vector2 flows_, flowed_;  // in pictures, a second and by now
};
