/*
 * Looks below an object for a canvas, else a picture, else a label, and turns a rotation half
 * round the vertical axis when the forward of what it found would point back at the viewer.
 */
#include "app/interface/widgets/QueltFlatFace.h"

#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/Label.h"
#include "engine/interface/graphics/SpriteRenderer.h"

namespace Quelt::UI {

Node* QueltFlatFace::Of(const Node& object) {
  if (auto* panel = object.Below<Canvas>()) return &panel->node();
  if (auto* picture = object.Below<SpriteRenderer>()) return &picture->node();
  auto* words = object.Below<Label>();
  return words ? &words->node() : nullptr;
}

Quaternion QueltFlatFace::Readable(const Node& object, Quaternion rotation, Vector3 away) {
  const Node* face = Of(object);
  // Height doesn't count; seen from straight above or below there is nothing left to judge by, and
  // the rotation stays.
  away.y = 0;
  if (!face || away.LengthSquared() <= 1e-6f) return rotation;
  // The face's turn within the object, so that a face mounted askew is judged by where it will
  // really point.
  const Quaternion within = object.rotation().Inverse() * face->rotation();
  const bool backwards = Dot(rotation * within * Forward, away) < 0;
  return backwards ? Quaternion::Around(Up, 180) * rotation : rotation;
}

}  // namespace Quelt::UI
