/*
 * Places a space so that its "Spawn" point lies under the local person's feet, and lends the room
 * its ambient light while enabled. Arrive needs the space, its network pose and the feet; if one
 * is missing, the object stays where it was put.
 */
#include "app/classroom/props/QueltBakedSpace.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/MyFeet.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/surroundings/RoomLight.h"
#include "base/AlongGround.h"

namespace {

// Each colour counts for the side it comes from.
Harmonics AmbientOf(const Color& sky, const Color& equator, const Color& ground) {
  Harmonics light = Harmonics::Even(equator);
  const Harmonics above = Harmonics::Even(sky), below = Harmonics::Even(ground);
  // A quarter sky, a quarter ground and half equator: 0.86, 0.55 and 0.74 make 0.7225.
  light.c[0] = (above.c[0] + below.c[0] + light.c[0] * 2) * 0.25f;
  light.c[1] = (above.c[0] - below.c[0]) * (0.886f / 1.023f / 2);  // brighter from where it is brighter
  return light;
}

}  // namespace

Vector3 QueltBakedSpace::PlaceFor(Vector3 feet) const {
  const Node* spawn = Point("Spawn");
  if (!spawn) return feet;
  const Vector3 offset = spawn->position() - node().position();
  return feet - AlongGround(offset);
}

void QueltBakedSpace::Arrive(RuntimeMadeObject& placed) {
  const auto* space = placed.node().Below<QueltBakedSpace>();
  auto* pose = placed.node().Get<QueltNetworkTransform>();
  const std::optional<Vector3> feet = MyFeet();
  if (space && pose && feet) pose->MoveTo(space->PlaceFor(*feet), {}, placed.node().localScale());
}

void QueltBakedSpace::OnEnable() {
  if (!SetAmbient) return;
  applied_ = true;
  RoomLight::Say(RoomLight::Baked, {.ambient = AmbientOf(AmbientSky, AmbientEquator, AmbientGround)});
}

void QueltBakedSpace::OnDisable() {
  // Only a light that was really set is taken back, even if SetAmbient has changed since.
  if (std::exchange(applied_, false)) RoomLight::Forget(RoomLight::Baked);
}
