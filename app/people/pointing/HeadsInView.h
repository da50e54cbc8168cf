#pragma once
#include <optional>
#include <span>
#include <vector>

#include "base/Math.h"

class Animator;
class Camera;

// Where one sees one's own back, and the heads of people and characters who are near, as shares of the picture. What
// one has to read or press keeps off them.
class HeadsInView {
 public:
  static const std::vector<Rect>& Now(const Camera& eye);  // looked up once in each frame
  static std::span<const Rect> OfOthers(const Camera& eye);
  static std::optional<Rect> OwnBack(const Camera& eye);
  static std::optional<Vector3> MiddleOf(const Animator* body);  // of a person's, while they are seen
  static void AddCharacters(std::vector<Vector3>& heads);        // the middles of theirs
  // Of a head with its middle there; nothing if it is behind the eye, or farther away.
  static std::optional<Rect> AreaOf(Vector3 head, const Camera& eye, float farthest);
  static bool SeesFace(const Camera& eye, Vector3 head);  // no wall stands before it
};
