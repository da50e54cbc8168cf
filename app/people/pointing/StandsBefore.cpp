/*
 * Gathers the feet of those who may stand in the way, from a list that others fill and from
 * players whose bodies are drawn, then tests the line of sight against each as an upright body.
 */
#include "app/people/pointing/StandsBefore.h"

#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/LabelSpot.h"
#include "base/AlongGround.h"
#include "engine/render/Camera.h"

bool SomebodyStandsBefore(const Camera& eye, Vector3 place) {
  constexpr float Half = 0.3f, Tall = 1.8f, Nearest = 0.3f;  // metres: of a body; of one before the eye
  static std::vector<Vector3> people;                        // their feet; its room serves the next look
  people.clear();
  (*LabelSpot::People)(people);
  for (const Ref<PlayerNetworkSetup>& one : *PlayerNetworkSetup::Live) {
    const bool isSeen = one && one->model() && one->model()->shown() && !OwnBodyFade::Fades(one->node());
    if (isSeen) people.push_back(one->node().position());
  }
  const Vector3 from = eye.node().position(), way = place - from, along = AlongGround(way);
  const float length = along.Length();
  // Without a length along the ground there is nothing to divide by, so nobody hides a place right
  // above or below the eye.
  return length > 0 && std::ranges::any_of(people, [&](Vector3 feet) {
           const float away = Dot(feet - from, along) / length;
           // Where the sight line passes the body: from an eye at 1.6 m to a place 4 m off at 1 m,
           // somebody 2 m away is passed at 1.3 m.
           const Vector3 passed = from + way * (away / length);
           return away > Nearest && away < length - Half && FlatDistance(passed, feet) < Half && passed.y > feet.y &&
                  passed.y < feet.y + Tall;
         });
}
