/*
 * Makes a humanoid model out of a character's definition and reaches the parts of its face that
 * can be moved. Build loads the model, turns away what isn't human, then scales it and sets its
 * base animations. Shapes searches a body's meshes by parts of names; SetShape moves one of its
 * finds, and Check uses the same search to tell what a face supports.
 */
#include "app/activity/characters/QueltCharacterBody.h"

#include "app/activity/motions/CharacterMotion.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "base/Text.h"
#include "engine/animation/Animator.h"

namespace Quelt::Creator {

// Both arguments are taken by value, so they outlive the wait for the model. A loaded model that
// isn't human is destroyed before null is returned; otherwise it would stay below the parent.
Task<Ref<Node>> QueltCharacterBody::Build(CharacterDef character, Ref<Node> parent) {
  const std::string link = character.body.File();
  if (link.empty() || !parent) co_return nullptr;
  const Ref<Node> body = co_await QueltAvatarLoader::LoadAsync(link, parent);
  if (!body) co_return nullptr;
  const auto* animator = body->Below<Animator>();
  if (!animator || !animator->IsHuman()) {
    Destroy(*body);
    co_return nullptr;
  }
  Fit(*body, character.body.heightM);
  Animate(CharacterMotion::Of(*body), character.animations);
  co_return body;
}

// Hair stands above the top of the head.
float QueltCharacterBody::NaturalHeight(const Node& body) {
  constexpr float WithHair = 1.06f;
  const Node* top = QueltHumanoid::HeadTop(body.Below<Animator>());
  // Dividing by the world scale removes the scaling of parents and of an earlier Fit, so fitting
  // twice gives the same size.
  return top ? (top->position().y - body.position().y) / std::max(body.worldScale().y, 0.0001f) * WithHair : 0;
}

void QueltCharacterBody::Fit(Node& body, float height) {
  constexpr float Least = 0.3f;  // metres: below that it isn't one
  const float natural = NaturalHeight(body);
  // With a natural height of 1.5 and 1.8 wished for, the scale is 1.2; a wish of 5 counts as 3. A
  // body without a head measures 0 and keeps its scale.
  if (natural >= Least) body.SetLocalScale(One * (std::clamp(height, 0.5f, 3.0f) / natural));
}

void QueltCharacterBody::Animate(CharacterMotion& motion, const CharacterAnimations& animations) {
  motion.SetBase(CharacterMotion::Standing, animations.standing);
  motion.SetBase(CharacterMotion::Walking, animations.walking);
  motion.SetBase(CharacterMotion::Running, animations.running);
  motion.SetBase(CharacterMotion::Talking, animations.talking);
}

std::vector<QueltCharacterBody::Shape> QueltCharacterBody::Shapes(const Node& body, Names names) {
  std::vector<Shape> found;
  for (SkinnedRenderer* skin : body.AllBelow<SkinnedRenderer>()) {
    if (!skin->mesh()) continue;
    for (size_t i = 0; i < skin->mesh()->shapes.size(); ++i) {
      std::string name = Text::Lower(skin->mesh()->shapes[i].name);
      // The shape's name is lowered first, so the names searched for must be in small letters.
      if (std::ranges::any_of(names, [&](std::string_view one) { return name.find(one) != name.npos; }))
        found.push_back({skin, static_cast<int>(i), std::move(name)});
    }
  }
  return found;
}

void QueltCharacterBody::SetShape(const Shape& shape, float share) {
  if (shape.skin) shape.skin->SetWeight(shape.index, std::clamp(share, 0.0f, 1.0f) * 100);
}

QueltCharacterBody::Support QueltCharacterBody::Check(const Node* body) {
  if (!body) return {};
  const auto* animator = body->Below<Animator>();
  return {!Shapes(*body, MouthNames).empty(), animator && animator->IsHuman() && animator->Bone(HumanBone::Jaw),
          !Shapes(*body, BlinkNames).empty()};
}

}  // namespace Quelt::Creator
