#include "app/people/pointing/LabelSpot.h"

#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "engine/interface/canvas/Box.h"
#include "engine/scene/Node.h"

Vector3 LabelSpot::Beside(const Bounds& thing, const Node* prompt) {
  constexpr float Ahead = 0.1f, Apart = 0.05f, Above = 0.05f, AboveEye = 0.1f;  // metres
  const Node* eye = QueltViewer::Eye();
  const Vector3 middle = thing.center(), half = thing.size() / 2;
  const Vector3 from = eye ? eye->position() : middle - Forward * 3;
  const Vector3 flat{from.x - middle.x, 0, from.z - middle.z};
  const Vector3 towards = flat.LengthSquared() <= 0.0001f ? -Forward : flat.Unit(), right = Cross(towards, Up);
  const float along = std::abs(towards.x) * half.x + std::abs(towards.z) * half.z + Ahead;
  float width = QueltWorldPrompt::WidthAt(Distance(from, middle));
  if (const Node* pill = prompt ? prompt->Child("Pill") : nullptr)  // its words are shorter than the longest
    width = std::min(width, pill->Get<Box>()->width() * prompt->worldScale().x);
  const float aside = width / 2 + std::abs(right.x) * half.x + std::abs(right.z) * half.z + Apart;
  Vector3 at = middle + towards * along;
  at.y = std::min(thing.max.y + Above, from.y + AboveEye);
  side_ = QueltGrowPrompt::LabelSide(at + right * aside, at - right * aside, width, side_);
  return at + right * (aside * side_);
}
