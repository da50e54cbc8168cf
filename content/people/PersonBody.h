#pragma once
#include "content/people/PersonModel.h"
#include "engine/animation/Animator.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"

// A person in the scene. The meshes belong to the model and are shared by all its bodies.
// Pictures, measurements and tests use it. The program itself dresses people with avatars.
class PersonBody {
 public:
  explicit PersonBody(const PersonModel& model);

  // A root named "Avatar" with the joints below it, the skin and the face, and an animator that knows the body but
  // has no plan yet.
  Node& Stand(Node& parent) const;

 private:
  std::array<Vector3, HumanBoneCount> joints_;
  Vector3 headTop_;
  Own<Mesh> face_, body_;
  Own<Material> material_;
};
