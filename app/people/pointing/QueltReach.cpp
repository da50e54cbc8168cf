#include "app/people/pointing/QueltReach.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"

bool QueltReach::Within(Vector3 point, float metres) {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  for (const Node* from : {QueltViewer::Eye(), player ? &player->node() : nullptr}) {
    if (from && Distance(from->position(), point) <= metres) return true;
  }
  return false;
}

bool QueltReach::Faces(const Bounds& area, float degrees) {
  const Node* eye = QueltViewer::Eye();
  if (!eye) return true;
  Vector3 way = area.center() - eye->position();
  float length = way.Length(), size = std::atan2(area.size().Length() / 2, std::max(length, 0.1f));
  float off = length < 1e-5f ? 0 : std::acos(std::clamp(Dot(eye->forward(), way) / length, -1.0f, 1.0f));
  return off <= size + degrees * ToRadians;
}
