#pragma once
#include "base/Math.h"
#include "content/people/FaceExpression.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Environment.h"

class Animator;
class Node;
class PlayerNetworkSetup;

// Takes a picture of somebody's face, as they stand there now.
class QueltAvatarPortrait {
 public:
  static constexpr uint8_t Layer = 23;  // nothing else may ever stand on it
  struct Looks {                        // on the picture, whatever their face does now
    FaceExpression::Mood mood = FaceExpression::Happy;
    float share = 0.6f;  // of all that the mood can make of a face
  };
  // None where they have no avatar that can be seen.
  static Own<RenderTarget> Take(const PlayerNetworkSetup* player, Color background, int size);
  // From so near that one also knows them on a small picture: from the chin to the hair, wherever they look.
  static Own<RenderTarget> Face(const Node& model, const Animator* animator, Color background, int size, Looks looks);
  static Own<RenderTarget> Face(const Node& model, const Animator* animator, Color background, int size) {
    return Face(model, animator, background, size, Looks());
  }
  // What lies around a face that looks there: a little more from below, so that no chin is dark.
  static Harmonics SoftLight(Vector3 facing);
};
