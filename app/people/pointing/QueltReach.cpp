/*
 * Measures the user's distance and view angle to a box, from the eye and, for distance, also from
 * the chest. With neither of them To gives the largest float, while Faces says yes without an eye.
 */
#include "app/people/pointing/QueltReach.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/BoxDistance.h"

float QueltReach::To(const Bounds& area) {
  constexpr float Chest = 1.1f;  // metres
  float nearest = std::numeric_limits<float>::max();
  const auto from = [&](Vector3 point) { nearest = std::min(nearest, Distance(point, NearestIn(area, point))); };
  if (const Node* eye = QueltViewer::Eye()) from(eye->position());
  if (const PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get())
    from(player->node().position() + Up * Chest);
  return nearest;
}

bool QueltReach::Faces(const Bounds& area, float degrees) {
  const Node* eye = QueltViewer::Eye();
  if (!eye) return true;
  Vector3 way = area.center() - eye->position();
  // Half the box's diagonal gives its angular size: 1 m at 2 m away is about 27 degrees, so with
  // 10 more allowed, 36 passes.
  float length = way.Length(), size = std::atan2(area.size().Length() / 2, std::max(length, 0.1f));
  float off = length < 1e-5f ? 0 : std::acos(std::clamp(Dot(eye->forward(), way) / length, -1.0f, 1.0f));
  return off <= size + degrees * ToRadians;
}
