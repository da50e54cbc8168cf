/*
 * Gives a room without a building a ground to stand on, with sun, sky and a platform where people
 * arrive. OnFrame compares IsOpen with whether the ground is there and calls Stand or Clear. Every
 * change of the look goes through Apply, which keeps it, sets place and size, fetches the material
 * if it is another one and paints it. Material and picture arrive later from coroutines, and each
 * checks on its return whether it is still wanted.
 */
#include "app/space/surroundings/QueltGround.h"

#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/surroundings/QueltAtmosphere.h"
#include "app/space/surroundings/RoomLight.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/device/Texture.h"
#include "engine/interface/graphics/Sprite.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float Thickness = 1, PlatformHigh = 0.012f, LookEvery = 0.5f;  // metres, seconds

// A flat ring; without an inner radius a disc. Its picture repeats every four metres.
Own<Mesh> Annulus(float inner, float outer) {
  // Each side adds an inner and an outer point, and two triangles join them to the next pair. That
  // needs 97 pairs for 96 sides, the last one lying on the first. With an inner radius of 0 all
  // inner points meet in the middle, and one triangle of each two has no area.
  constexpr uint32_t Sides = 96;
  auto made = Make<Mesh>("QUELT platform");
  std::vector<Vector2> uv;
  std::vector<uint32_t> faces;
  for (uint32_t side = 0; side <= Sides; ++side) {
    const float angle = 2 * Pi * static_cast<float>(side) / Sides;
    for (float radius : {inner, outer}) {
      made->positions.push_back({std::sin(angle) * radius, 0, std::cos(angle) * radius});
      made->normals.push_back(Up);
      uv.push_back({made->positions.back().x / 4, made->positions.back().z / 4});
    }
    const uint32_t i = 2 * side;
    if (side < Sides) faces.insert(faces.end(), {i, i + 1, i + 3, i, i + 3, i + 2});
  }
  made->uv[0] = std::move(uv);
  made->SetTriangles(std::move(faces));
  made->Changed();
  return made;
}

// A sky costs 60 MB and a quarter of a second: none for a room whose building is on its way.
bool IsOpen() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  return !Surroundings::Here.Get() && !Surroundings::Coming && !(maker && maker->ExpectsSurroundings());
}

}  // namespace

void QueltGround::OnCreate() {
  RoomLight::Changed->Listen(this, &QueltGround::Colour);
  if (IsOpen()) Stand();
}

void QueltGround::OnDestroy() {
  // After Clear, or when another ground has taken over, the wish for the look isn't this one's to
  // take back.
  if (Here != this) return;
  Here = nullptr;
  RoomLight::Forget(RoomLight::Look);
}

void QueltGround::Stand() {
  // Has to come before QueltAtmosphere::Apply, which passes on a wish only if Here is set.
  Here = this;
  Environment::Now() = {};
  Node& sun = node().AddChild("Sun");
  sun.Add<Light>([](Light& light) {
    light.kind = Light::Kind::Sun;
    light.shadows = true;
  });
  Node& ground = node().AddChild("Ground");
  ground_ = ground;
  collider_ = ground.Add<Collider>([](Collider& made) { made.SetBox(Up * (-Thickness / 2), {1, Thickness, 1}); });
  Node& skin = ground.AddChild("Skin");
  // So the skin is one metre wide like the collider, and the scale that Place gives to their
  // parent is the size of both in metres.
  skin.SetLocalPose({}, {}, {0.1f, 1, 0.1f});  // the mesh is ten metres wide
  skin_ = skin.Add<MeshRenderer>([](MeshRenderer& renderer) {
    renderer.SetMesh(Mesh::Ground());
    renderer.shadows = Shadows::Off;
  });
  RoomLight::SpaceStands(sun.Get<Light>());
  QueltAtmosphere::Apply(*look_);
  Apply(*look_);
  (*Stands)();
}

void QueltGround::Clear() {
  Here = nullptr;
  RoomLight::Forget(RoomLight::Look);
  for (Node* child : std::vector<Node*>(node().children().begin(), node().children().end())) DestroyNow(*child);
  // The next Stand makes a new skin. With these forgotten, its Apply fetches the material again,
  // and the picture is laid again too.
  worn_ = nullptr;
  wornId_ = picture_ = "";
}

void QueltGround::OnFrame() {
  // ground_ isn't reset by hand: it becomes empty when Clear destroys its node.
  if (const bool open = IsOpen(); open != bool(ground_)) return open ? Stand() : Clear();
  if (!ground_) return;
  Flow();
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + LookEvery;
  // The places of arrival can change without any new look, so they are compared here every half
  // second.
  if (Arriving() != *arrival_) Apply(*look_);
}

QueltGround::Arrival QueltGround::Arriving() const {
  constexpr float Around = 5, Least = 6, Most = 16;  // metres
  Arrival found{ground_ ? ground_->position() : Vector3{}};
  const SpawnManager* spawner = SpawnManager::Instance.Get();
  if (!spawner) return found;
  const auto& places = spawner->spawnPositions;
  // The radius keeps the default of Arrival here, as it does without a spawner.
  if (places.empty()) return {spawner->spawnPosition.position};
  found.centre = {};
  for (const SpawnManager::Place& place : places) found.centre += place.position / static_cast<float>(places.size());
  float farthest = 0;
  for (const SpawnManager::Place& place : places) farthest = std::max(farthest, Distance(found.centre, place.position));
  // Two places four metres apart lie 2 from their centre, which gives 7. A single one would give 5
  // and is raised to 6.
  found.radius = std::clamp(farthest + Around, Least, Most);
  return found;
}

void QueltGround::Apply(const SceneLookBlock& look) {
  *look_ = look;
  if (!ground_) return;
  // Comes first: Paint reads the size of the ground, and the platform is built from arrival_,
  // which is brought up to date here.
  Place();
  // Hides the picture alone; the collider stays, so people can still walk there.
  skin_->SetEnabled(look.shown);
  if (wornId_ != look.ground) Wear();
  Paint();
  if (look.platform && !platform_) BuildPlatform();
  if (platform_) platform_->SetActive(look.platform);
}

void QueltGround::Place() {
  constexpr float Room = 4;  // around the arrival
  if (const Arrival now = Arriving(); now != *arrival_) {
    *arrival_ = now;
    // It was built for the old centre and radius. Apply sees that it is gone and builds another if
    // the look wants one.
    if (platform_) DestroyNow(*platform_);
  }
  // The platform must fit on it with room to spare: a radius of 7 asks for at least 18 metres,
  // even if the look says less.
  const float least = std::max(Smallest, 2 * arrival_->radius + Room), size = std::clamp(look_->size, least, Largest);
  ground_->SetLocalPose({arrival_->centre.x, 0, arrival_->centre.z}, {}, {size, 1, size});
}

void QueltGround::Wear() {
  wornId_ = look_->ground;
  Fetch(wornId_).Forget();
}

Task<> QueltGround::Fetch(std::string id) {
  constexpr double Patience = 5;  // seconds
  const RoomOpening::Wait wait("the ground", Patience);
  const Own<Material> material = co_await SceneLookPresets::OpenGroundMaterial(id);
  // While this waited, the ground may have been cleared or another material chosen. A late one is
  // dropped, or it would replace the newer choice.
  if (Ended() || !skin_ || !material || id != wornId_) co_return;
  worn_ = material;
  ownPicture_ = Own<Texture>(material->picture());
  // The new material doesn't have the creator's picture yet; this makes Paint lay it again.
  picture_ = "";
  skin_->SetMaterial(worn_);
  Paint();
}

void QueltGround::Paint() {
  if (!worn_) return;
  const SceneLookBlock& look = *look_;
  const GroundPreset& ground = preset();
  const Color tint = Quelt::UI::QueltTheme::TryHex(look.tint).value_or(Color{1, 1, 1});
  worn_->SetColor(tint);
  // Below zero means "as the ground has it"; for metal that is 0.
  worn_->Set("_Smoothness", look.gloss >= 0 ? Clamp01(look.gloss) : ground.gloss);
  worn_->Set("_Metallic", look.metal >= 0 ? Clamp01(look.metal) : 0.0f);
  worn_->Set("_QueltReflect", Clamp01(look.reflect));
  // Ripple scales the bumps of moving grounds: 0.5 on a bump of 0.8 gives 0.4, below zero leaves
  // 0.8. On still ground it has no effect.
  const float flat = ground.Moves() && look.ripple >= 0 ? look.ripple * ground.bump : ground.bump;
  worn_->Set("_BumpScale", look.picture.empty() ? flat : 0.0f);
  worn_->Set("_Vary", Vector4{look.picture.empty() ? ground.patches : 0, look.picture.empty() ? ground.second : 0,
                              ground.Moves() ? 1.0f : 0.0f, 0});
  const Vector3 at = ground_->position();
  worn_->Set("_Ends", Vector4{at.x, at.z, ground_->localScale().x / 2, 0});
  Colour();
  Flow();
  // picture_ is set before the loading starts, so a further Paint in the meantime doesn't start it
  // again.
  if (look.picture != picture_) LayPicture(picture_ = look.picture).Forget();
}

void QueltGround::Colour() {
  if (worn_) QueltAtmosphere::Colour(*worn_);
}

// The tiles lie so that one is in the middle of the ground.
void QueltGround::Flow() {
  if (!worn_) return;
  constexpr float Finest = 0.05f;
  const SceneLookBlock& look = *look_;
  const GroundPreset& ground = preset();
  // The least size keeps the divisions below away from zero. Without a tileY of its own a tile is
  // square.
  const float size = ground_->localScale().x, x = std::max(look.tile > 0 ? look.tile : ground.tileMetres, Finest),
              y = std::max(look.tileY > 0 ? look.tileY : x, Finest);
  if (ground.Moves() && look.flowOn) {
    const float speed = (look.flow >= 0 ? look.flow : ground.FlowMetres()) * Clock::Delta(),
                way = look.flowDir * ToRadians;
    drifted_ += Vector2{speed * std::cos(way) / x, speed * std::sin(way) / y};
    // Whole tiles are dropped, which nobody sees as the picture repeats. The drift stays between 0
    // and 1, backwards too (-0.25 becomes 0.75), and doesn't lose precision as time goes by.
    drifted_ = {drifted_.x - std::floor(drifted_.x), drifted_.y - std::floor(drifted_.y)};
  }
  const Vector2 often{size / x, size / y};
  // With 40 metres and tiles of 4 it repeats 10 times, with an offset of 0.5 - 5 = -4.5. The
  // middle of the ground then reads 0.5 * 10 - 4.5 = 0.5, the middle of a tile.
  worn_->Set("_BaseMap_ST",
             Vector4{often.x, often.y, 0.5f - often.x / 2 + drifted_.x, 0.5f - often.y / 2 + drifted_.y});
}

Task<> QueltGround::LayPicture(std::string link) {
  Own<Texture> shown = ownPicture_;
  if (!link.empty()) {
    const Own<Sprite> picture = co_await Quelt::Creator::CreatorPictures::GetFor(link, Ref<QueltGround>(this));
    if (!picture || !picture->texture()) co_return;
    shown = picture->sharedTexture();
    // Flow goes far beyond 0 to 1, so the picture has to repeat.
    shown->SetWrap(Wrap::Repeat);
  }
  // Another picture may have been chosen during the loading; only the one that picture_ names is
  // laid.
  if (!Ended() && worn_ && link == picture_) worn_->SetPicture(shown);
}

// Needs an up-to-date arrival_, so Place has to run before it. The platform is just drawn: it has
// no collider, and people stand on the ground 12 millimetres below.
void QueltGround::BuildPlatform() {
  constexpr float Rim = 0.4f, RimHigh = 0.002f;  // so broad that it looks like stone, not like a line
  Node& platform = node().AddChild("Platform");
  platform_ = platform;
  platform.SetLocalPosition({arrival_->centre.x, PlatformHigh, arrival_->centre.z});
  const auto part = [&](const char* name, float inner, float high, Color colour, float gloss) {
    Node& made = platform.AddChild(name);
    made.SetLocalPosition(Up * high);
    made.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      Own<Material> paint = Material::Of("Standard/Lit");
      paint->SetColor(colour);
      paint->Set("_Smoothness", gloss);
      renderer.SetMesh(Annulus(inner, arrival_->radius));
      renderer.SetMaterial(paint);
      renderer.shadows = Shadows::Off;
    });
  };
  part("Disc", 0, 0, Color::Hex(0xE6E2DA), 0.35f);
  // Lies two millimetres above the disc, which reaches out under it, so the two don't flicker
  // through each other. With a radius of 7 it runs from 6.6 to 7.
  part("Ring", arrival_->radius - Rim, RimHigh, Color::Hex(0xCDC5B8), 0.35f);
}
