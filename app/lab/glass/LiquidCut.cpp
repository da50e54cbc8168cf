/*
 * Passes the measures of a layer of liquid to its shader and works out how the surface swings.
 * AddLayer makes the renderer, Show gives it the current planes and colours, and Follow turns the
 * movement of the glass into the tilt from which Normal() gets the direction of the surface.
 */
#include "app/lab/glass/LiquidCut.h"

#include <map>

#include "base/PerRun.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

namespace {

// One material per shader name serves all layers; what differs between them goes through the
// overrides in Show.
const Own<Material>& Shared(const char* shader) {
  static PerRun<std::map<std::string, Own<Material>>> materials;
  Own<Material>& material = materials.Get()[shader];
  if (!material) material = Material::Of(shader);
  return material;
}

Vector4 Of(Vector3 v) { return {v.x, v.y, v.z, 0}; }

}  // namespace

void LiquidCut::Show(MeshRenderer& layer) const {
  static const PropertyId TopPoint("_TopPoint"), TopNormal("_TopNormal"), BottomPoint("_BottomPoint"),
      BottomNormal("_BottomNormal"), Body("_Color"), Surface("_TopColor"), Cloudy("_Cloud"), Grown("_CloudGrown"),
      Cloud("_CloudColor");
  static Overrides values;
  values.Set(TopPoint, Of(top));
  values.Set(TopNormal, Of(topNormal));
  values.Set(BottomPoint, Of(bottom));
  values.Set(BottomNormal, Of(Up));
  values.Set(Body, body);
  values.Set(Surface, surface);
  values.Set(Cloudy, cloudy);
  values.Set(Grown, cloudGrown);
  values.Set(Cloud, cloud);
  layer.SetOverrides(values);
  layer.SetEnabled(true);
}

MeshRenderer& LiquidCut::AddLayer(Node& parent, const char* name, int order, const char* shader) {
  return parent.AddChild(name).Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMaterial(Shared(shader));
    made.shadows = Shadows::Off;
    made.receivesShadows = made.mirrorsPlace = made.lightFromPlace = false;
    made.order = order;
  });
}

bool LiquidSwing::Follow(const Node& glass) {
  const Vector3 place = glass.position();
  const Quaternion turn = glass.rotation();
  // The lower limit keeps the divisions below finite; the upper one keeps the swing from growing
  // without end after a long frame.
  const float time = std::clamp(Clock::Delta(), 1e-4f, 0.05f);
  const Vector3 moved = known_ ? place - place_ : Vector3{};
  const Quaternion turned = known_ ? turn * turn_.Inverse() : Quaternion{};
  place_ = place;
  turn_ = turn;
  known_ = true;
  const Vector2 speed = moved.Length() < 0.5f ? Vector2{moved.x, moved.z} / time : Vector2{};   // else it was put there
  const Vector3 axis = Vector3{turned.x, turned.y, turned.z} * (turned.w < 0 ? -2 : 2) / time;  // small turns
  const Vector2 push = speed * -0.02f + Vector2{axis.z, -axis.x} * 0.004f - tilt * 60;
  speed_ = speed_ + push * time - speed_ * (4 * time);
  tilt = tilt + speed_ * (time * 10);
  // A tilt of 0.25 leans the surface by about 14 degrees, as Normal() sets it against a height of
  // 1.
  if (const float length = tilt.Length(); length > 0.25f) tilt = tilt * (0.25f / length);
  if (tilt.Length() > 1e-4f || speed_.Length() > 1e-4f) return true;
  tilt = speed_ = {};
  // Even with a level surface, a glass that moved must be followed, as the cut is given in world
  // coordinates.
  return moved.LengthSquared() > 1e-10f || std::abs(turned.w) < 0.999999f;
}

}  // namespace Quelt::Interactables
