#pragma once
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// The name over the head of a character, and what it is.
class QueltCharacterPlate final : public Component {
 public:
  static constexpr float Unit = 0.025f;                         // metres for a unit of the interface
  static constexpr float Tall = 6, Pad = 2.4f, MostWords = 56;  // units
  static QueltCharacterPlate& Make();
  void Show(const std::string& name, const std::string& role);
  void Place(Vector3 head, float over);  // so many metres above it

 private:
  void Build();
  Ref<Image> rim_, plate_;
  Ref<Label> name_, role_;
};

}  // namespace Quelt::Creator
