/*
 * Answers what an agent asks about the room: pictures, what rays hit, which elements are near, and
 * where the user stands and looks. Nearest does the ray work for Probe and Me and passes over
 * players. Picture alone takes several frames, as it waits its turn, draws with a temporary camera
 * and encodes on a worker; the others answer at once. Figures are rounded before they go out,
 * except the normal of the user's aim.
 */
#include "app/links/agents/AgentSight.h"

#include "app/files/pictures/ReadBack.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/links/agents/AgentObjects.h"
#include "app/making/topview/QueltTopView.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "base/Workers.h"
#include "base/data/Base64.h"
#include "engine/device/Texture.h"
#include "engine/files/Pixels.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Mcp {

namespace {

constexpr size_t MostElements = 200;

// The second argument is the number of steps per unit: 1.2367 becomes 1.24 with 100 and 1.237 with
// 1000.
Json Rounded(float value, float parts) { return FromFloat(std::nearbyint(value * parts) / parts); }
Json Rounded(Vector3 value, float parts) {
  return {Rounded(value.x, parts), Rounded(value.y, parts), Rounded(value.z, parts)};
}

// Null if the collider belongs to no element, or to one that has no id yet.
Json IdOf(const Physics::Hit& hit) {
  const auto* element = hit.collider->node().Above<RuntimeMadeObject>();
  return element && !element->objectApiID.empty() ? Json(element->objectApiID) : Json();
}

// Degrees from 0 to 360, with 0 along z and 90 along x. A direction along negative x comes out as
// -90 and is turned into 270.
float Yaw(Vector3 direction) {
  const float degrees = std::atan2(direction.x, direction.z) * 180 / Pi;
  return degrees < 0 ? degrees + 360 : degrees;
}

}  // namespace

Json AgentSight::Round(Vector3 value) { return Rounded(value, 100); }
Json AgentSight::Round(float value) { return Rounded(value, 100); }
Json AgentSight::Point(Vector3 value) { return Rounded(value, 1000); }

// ---- pictures

Task<Json> AgentSight::Picture(Json question) {
  static PerRun<double> next;
  // Each caller books its turn before it waits, so calls that come together line up. Three at
  // second 10 draw at 10, then one and two times PictureEvery later.
  const double turn = std::max(*next, Clock::RealTime());
  next = turn + PictureEvery;
  while (Clock::RealTime() < turn) co_await NextFrame();

  // Looked up after the wait, as the main camera may have changed by then.
  const Camera* eyes = Camera::Main();
  if (!eyes) co_return Json{{"jpg", nullptr}};
  constexpr int Narrowest = 320, Usual = 960, Widest = 1280;
  // The picture is always 16:9: the usual width of 960 gives a height of 540, and 2000 is cut to
  // 1280 by 720.
  const int width = std::clamp(IntOf(question, "width", Usual), Narrowest, Widest), height = width * 9 / 16;
  const auto target = Make<RenderTarget>(width, height, TargetOptions{.samples = 2});
  Node& place = Scenes::Kept().Add("QueltMcpSnapshot");
  place.SetPosition(AgentObjects::Vec(PartOf(question, "pos"), eyes->node().position()));
  place.SetRotation(eyes->node().rotation());
  if (PartOf(question, "lookAt").is_array()) {
    const Vector3 way = AgentObjects::Vec(PartOf(question, "lookAt"), {}) - place.position();
    // A target within a millimetre of the camera gives no direction, so the user's own view
    // direction stays.
    if (way.LengthSquared() > 1e-6f) place.SetRotation(Quaternion::Looking(way));
  }
  place.Add<Camera>([&](Camera& shot) {
    shot.CopyFrom(*eyes);
    // The copy may carry matrices set for the user's own view. Without them, the place, angle and
    // aspect set here take effect.
    shot.ownView = shot.ownProjection = shot.ownCulling = std::nullopt;
    shot.viewport = {0, 0, 1, 1};
    shot.layers &= ~Layers::Mask({"UI"});  // in a headset, windows hang in the space
    shot.aspect = static_cast<float>(width) / static_cast<float>(height);
    shot.SetTarget(target);
    if (const auto degrees = AsNumber(PartOf(question, "fov")))
      shot.fieldOfView = std::clamp(static_cast<float>(*degrees), 20.0f, 100.0f);
    if (const auto near = AsNumber(PartOf(question, "near"))) {
      shot.near = std::max(static_cast<float>(*near), 0.01f);
      // Keeps at least 50 metres of depth: near 100 with far 120 moves far to 150.
      shot.far = std::max(shot.far, shot.near + 50);
    }
    shot.SetEnabled(false);  // it draws only this once
  });
  // The screen that shows all flat windows hangs there, too.
  const QueltVirtualScreen* screen = QueltVirtualScreen::Instance.Get();
  Node* panel = screen && screen->Panel() ? &screen->Panel()->node() : nullptr;
  // The panel sits on the masked layer for this one render only. No frame passes before it is put
  // back, so the user's own view doesn't lose it.
  const uint8_t layer = panel ? std::exchange(panel->layer, static_cast<uint8_t>(Layers::Number("UI"))) : 0;
  place.Get<Camera>()->Render();
  if (panel) panel->layer = layer;
  DestroyNow(place);
  const std::shared_ptr<Pixels> pixels = co_await ReadBack(target);
  if (!pixels) co_return Json{{"jpg", nullptr}};
  // The worker holds the pixels through its own shared pointer, so they last until the encoding is
  // done.
  const std::string jpeg = co_await Workers::Run([pixels] { return Base64::Encode(pixels->EncodeJpeg(75)); });
  co_return Json{{"jpg", jpeg}};
}

// ---- rays

bool AgentSight::Nearest(const Ray& ray, float reach, Physics::Hit& hit) {
  // The hits are compared by distance, so their order doesn't matter. If nothing is left without
  // the players, the caller's hit stays untouched.
  const std::vector<Physics::Hit> all = Physics::CastAll(ray, reach, {Physics::Filter::All, Physics::Filter::Pass});
  const Physics::Hit* best = nullptr;
  for (const Physics::Hit& one : all) {
    if (!one.collider->node().Above<PlayerNetworkSetup>() && (!best || one.distance < best->distance)) best = &one;
  }
  if (best) hit = *best;
  return best;
}

Json AgentSight::Probe(const Json& rays) {
  Json hits = Json::array();
  for (const Json& ray : rays.is_array() ? rays : Json::array()) {
    const Vector3 way = AgentObjects::Vec(PartOf(ray, "dir"), -Up);
    Physics::Hit hit;
    // A direction of length zero can't be made a unit vector, so such a ray counts as a miss.
    const bool met = way.Length() > 1e-5f &&
                     Nearest({AgentObjects::Vec(PartOf(ray, "from"), {}), way.Unit()}, NumberOf(ray, "max", 200), hit);
    if (!met) {
      // A miss still takes its place in the list, so the answers line up with the rays.
      hits.push_back(nullptr);
      continue;
    }
    hits.push_back({{"point", Round(hit.point)},
                    {"normal", Round(hit.normal)},
                    {"distance", Round(hit.distance)},
                    {"on", hit.collider->node().name},
                    {"id", IdOf(hit)}});
  }
  return {{"hits", std::move(hits)}};
}

// ---- things

Json AgentSight::SizeOf(const RuntimeMadeObject& element) {
  // The identity matrix measures along the axes of the world, so a turned element can give a
  // larger box than its own sides.
  const Bounds box = EditBounds::Exact(Matrix4(), element.node());
  return box.Empty() ? Json() : Point(box.size());
}

Json AgentSight::Elements(const Json& question) {
  const Json &ids = PartOf(question, "ids"), &near = PartOf(question, "near");
  const Vector3 middle = AgentObjects::Vec(near, {});
  const float radius = NumberOf(question, "radius", 6);
  Json found = Json::array();
  for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    if (found.size() == MostElements) break;
    const Node& node = element->node();
    // Both filters apply if both are sent. The distance is taken to the element's origin, not to
    // its box, so a long wall beside the point may be left out.
    if (ids.is_array() && std::ranges::find(ids, Json(element->objectApiID)) == ids.end()) continue;
    if (near.is_array() && Distance(node.position(), middle) > radius) continue;
    // In metres along the element's own axes.
    const Bounds box = EditBounds::Exact(Matrix4::Pose(node.position(), node.rotation(), One).Inverse(), node);
    // The pose leaves out the scale, so the box includes it: a cube of 1 metre at scale 2 measures
    // 2 metres.
    found.push_back({{"id", element->objectApiID},
                     {"name", element->myName},
                     {"kind", element->mytype},
                     {"pos", Round(node.position())},
                     {"rot", Round(node.rotation().ToEuler())},
                     {"box", box.Empty() ? Json() : Json{{"min", Point(box.min)}, {"max", Point(box.max)}}},
                     {"visible", !box.Empty() && node.shown()}});
  }
  return {{"objects", std::move(found)}};
}

// ---- the user

Json AgentSight::Me(Node& body) {
  constexpr float Steep = 0.95f, EyeHeight = 1.6f, Body = 3, Flying = 8, Down = 60, Reach = 100;
  Vector3 place = body.position();
  const float facing = body.rotation().ToEuler().y;
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return {{"pos", Point(place)}, {"facing", Round(facing)}};

  const Vector3 eyes = camera->node().position(), forward = camera->node().forward();
  Vector3 heading = forward;
  // Looking almost straight up or down leaves too little of the forward vector on the ground. The
  // top of the head then shows the heading: looking down it points ahead, looking up it points
  // back, hence the sign.
  if (std::abs(forward.y) > Steep) heading = camera->node().rotation() * Up * (forward.y > 0 ? -1.0f : 1.0f);
  heading.y = 0;
  const float looking = heading.LengthSquared() > 1e-4f ? Yaw(heading) : facing;

  Vector3 eye = place + Up * EyeHeight;
  // How far the camera is from the body on the ground plane, without height. It decides below
  // whether the body or the camera tells where the user is.
  const float apart = Vector3{eyes.x - place.x, 0, eyes.z - place.z}.Length();
  const bool headset = DeviceManager::IsHeadset(), flying = !headset && !QueltTopView::Active() && apart > Flying;
  Physics::Hit hit;
  if (headset) {
    eye = eyes;
    // Someone who has walked a little away from the body's origin is placed under their head, at
    // the body's height.
    if (apart < Body) place = {eyes.x, place.y, eyes.z};
  } else if (flying) {
    eye = eyes;
    // A flying user is placed on whatever lies below the camera, up to 60 metres down. With
    // nothing there, the body's height is used.
    place = Nearest({eyes, -Up}, Down, hit) ? hit.point : Vector3{eyes.x, place.y, eyes.z};
  }

  Json aim;
  if (Nearest({eyes, forward}, Reach, hit)) {
    // The distance runs from the user's place and not from the eyes. If the ray hits nothing, the
    // aim stays null.
    aim = {{"pos", Point(hit.point)},
           {"normal", {FromFloat(hit.normal.x), FromFloat(hit.normal.y), FromFloat(hit.normal.z)}},
           {"distance", Round(Distance(place, hit.point))},
           {"on", hit.collider->node().name},
           {"id", IdOf(hit)}};
  }
  return {{"pos", Point(place)}, {"facing", Round(facing)}, {"looking", Round(looking)},
          {"eye", Point(eye)},   {"flying", flying},        {"aim", std::move(aim)}};
}

}  // namespace Quelt::Mcp
