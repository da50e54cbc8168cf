#pragma once
#include "app/activity/characters/CharacterDef.h"
#include "base/Task.h"
#include "engine/render/SkinnedRenderer.h"

namespace Quelt::Creator {

class CharacterMotion;

// Makes bodies of characters, and finds what of their faces can move.
class QueltCharacterBody {
 public:
  // As large as it shall be, standing, below the parent. None where there is no such model, or it is no person.
  static Task<Ref<Node>> Build(CharacterDef character, Ref<Node> parent);
  static void Fit(Node& body, float height);
  static float NaturalHeight(const Node& body);  // metres, in its own size; 0 without a head
  static void Animate(CharacterMotion& motion, const CharacterAnimations& animations);

  struct Shape {
    Ref<SkinnedRenderer> skin;
    int index = 0;
    std::string name;  // in small letters
  };
  // Models call them by many names: those whose name has one of these in it.
  using Names = std::span<const std::string_view>;
  static constexpr std::array<std::string_view, 7> MouthNames{"jawopen",   "mouthopen", "viseme", "mouth_open",
                                                              "mouthwide", "vrc.v_",    "fcl_mth"};
  static constexpr std::array<std::string_view, 5> BlinkNames{"eyeblink", "eyesclosed", "blink", "eyes_closed",
                                                              "fcl_eye_close"};
  static std::vector<Shape> Shapes(const Node& body, Names names);
  static void SetShape(const Shape& shape, float share);

  struct Support {
    bool mouthShapes = false, jaw = false, blinks = false;
    bool Mouth() const { return mouthShapes || jaw; }
  };
  static Support Check(const Node* body);
};

}  // namespace Quelt::Creator
