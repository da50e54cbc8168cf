/*
 * Draws a glass and what LabContainer says is in it, without changing the contents. Shape picks
 * the meshes when a setting of the vessel changes; liquid, solid and foam share the mesh of the
 * inside, and Draw shows a slice of it for each. Bubbles, steam and a soft shade on the ground are
 * made when first needed. A new mix or a change of the lab object wakes the component, and
 * OnLateFrame then draws until nothing moves any more.
 */
#include "app/lab/glass/LabLiquid.h"

#include "app/interface/kit/EditMarks.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/glass/GlassShapes.h"
#include "app/lab/glass/LabContainer.h"
#include "app/lab/glass/LiquidCut.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "engine/bundles/Resources.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

namespace {

// Solids on the ground are drawn first, then bubbles and the liquid around them, and the glass last.
enum Order { Settled = -2, BubblesFirst = -1, Filling = 0, Foam = 1, Glass = 2 };

// The ring is one unit wide and scaled to 3.4 inner radii, so its hole of radius 1 / 3.4 fits the
// glass: for 0.02 m the shade reaches from 0.02 to 0.034 m.
constexpr float ShadeWide = 3.4f;  // for a radius of the glass

// Around a glass, not below it: what it holds keeps its colour. As wide as a quad, whose picture it shows.
const Own<Mesh>& ShadeRing() {
  static PerRun<Own<Mesh>> ring;
  if (*ring) return *ring;
  constexpr int Steps = 32;
  ring = Make<Mesh>("GlassShade");
  std::vector<uint32_t> triangles;
  std::vector<Vector3> picture;
  // One pair of points more than there are steps: the last lies on the first and closes the ring.
  for (uint32_t i = 0; i <= Steps; ++i) {
    const float angle = static_cast<float>(i) / Steps * 2 * Pi;
    for (const float radius : {1 / ShadeWide, 0.5f}) {
      const Vector3 at{std::cos(angle) * radius, std::sin(angle) * radius, 0};
      (*ring)->positions.push_back(at);
      (*ring)->normals.push_back(-Forward);
      picture.push_back(at + Vector3{0.5f, 0.5f, 0});
    }
    // Even numbers are on the inner edge, odd ones on the outer. The last pair has no next one to
    // join.
    if (i < Steps) triangles.insert(triangles.end(), {2 * i, 2 * i + 1, 2 * i + 2, 2 * i + 2, 2 * i + 1, 2 * i + 3});
  }
  (*ring)->uv[0] = picture;
  (*ring)->SetTriangles(std::move(triangles));
  (*ring)->Changed();
  return *ring;
}

// How far a cloud of fresh solid has spread, 0 to 1. What joins it comes into a cloud that is there already.
float Spread(const LabMix& mix, double now) {
  constexpr double Seconds = 1.5;
  double longest = 0;
  for (const LabMix::Solid& solid : mix.solids) {
    if (solid.Settled(now) < 1) longest = std::max(longest, now - solid.born);
  }
  // The oldest solid that hasn't settled counts: with two of 0.6 s and 0.1 s, the result is 0.6 /
  // 1.5 = 0.4.
  return static_cast<float>(std::min(longest / Seconds, 1.0));
}

void Hide(const Ref<MeshRenderer>& layer) {
  if (layer) layer->SetEnabled(false);
}

}  // namespace

void LabLiquid::OnCreate() {
  glass_ = node().Get<LabContainer>();
  if (glass_) glass_->MixChanged.Listen(this, [this] { Wake(); });
}

void LabLiquid::OnLab(LabObject& lab, const LabChange& change) {
  if (change.Has("capacity") || change.Has("graduations") || change.Has("stopper")) Shape(lab);
  Wake();
}

MeshRenderer& LabLiquid::Layer(Ref<MeshRenderer>& layer, const char* name, int order) {
  if (!layer) layer = LiquidCut::AddLayer(node(), name, order, order == Glass ? "Quelt/LabGlass" : "Quelt/LabLiquid");
  return *layer;
}

void LabLiquid::Shape(const LabObject& lab) {
  const LabVessel& vessel = LabVessel::For(lab.kind, lab.Text("capacity"));
  MeshRenderer& glassware = Layer(glassware_, "Glass", Glass);
  glassware.SetMesh(GlassShapes::Glass(vessel, lab.kind == "beaker", lab.Bool("graduations")));
  for (auto [layer, name] : {std::pair(&liquid_, "Liquid"), std::pair(&solid_, "Solid"), std::pair(&foam_, "Foam")})
    Layer(*layer, name,
          layer == &foam_    ? Foam
          : layer == &solid_ ? Settled
                             : Filling)
        .SetMesh(GlassShapes::Inside(vessel));
  if (auto* area = node().Get<Collider>()) {
    const float wide = 2 * (vessel.innerR + GlassShapes::Wall);
    area->SetBox(Up * (vessel.top / 2), {wide, vessel.top, wide});
  }
  if (!bung_) bung_ = node().Find("Bung");
  if (bung_) {
    // The scale is 1 for an inner radius of 8 mm, so 10 mm gives 1.25.
    bung_->SetLocalPose(Up * vessel.top, {}, One * (vessel.innerR / 0.008f));
    bung_->SetActive(lab.Bool("stopper"));
  }
}

// Works as long as something moves, fizzes, settles or boils.
void LabLiquid::OnLateFrame() {
  if (!glass_ || !liquid_) return Rest();
  const double now = LabNet::Clock();
  // Comes before Draw, which takes the tilt of the surface from swing_.
  const bool swings = swing_->Follow(node());
  Draw(now);
  const LabMix& mix = glass_->Mix();
  Shade(!swings);
  const bool settles = std::ranges::any_of(mix.solids, [&](const auto& solid) { return solid.Settled(now) < 1; });
  // Asked after Draw and with the same time: once the fizz is over, that last drawing has already
  // hidden the foam and stopped bubbles and steam.
  if (!swings && !settles && now >= mix.fizzUntil) Rest();
}

// Clear glass throws no shadow that one sees: a soft one on the ground says where it stands.
void LabLiquid::Shade(bool still) {
  constexpr float Reach = 0.012f, Upright = 0.99f;  // metres; a cosine
  const Vector3 foot = node().position();
  const auto ground = [&] {
    // The ray runs from 12 mm above the foot to 12 mm below it and ignores the glass's own
    // colliders. It is cast only for a glass that is still and within about 8 degrees of upright.
    return Physics::Nearest({foot + Up * Reach, -Up}, 2 * Reach, {Physics::Filter::All, Physics::Filter::Pass},
                            [&](const Collider& one) { return !one.node().IsBelow(node()); });
  };
  const bool stands = still && Dot(node().rotation() * Up, Up) > Upright && ground();
  if (stands && !shade_) {
    Node& made = node().AddChild("Shade");
    made.Add<QueltTraitsExempt>();
    made.Add<EditExcludeFromBounds>();
    made.Add<MeshRenderer>([](MeshRenderer& disc) {
      disc.SetMesh(ShadeRing());
      QueltBlobShadow::Paint(disc, 1);
    });
    shade_ = made;
  }
  if (!shade_) return;
  const float size = glass_->vessel().innerR * ShadeWide;
  // A millimetre up, so that the shade doesn't flicker in the same plane as the ground.
  shade_->SetLocalPose(Up * 0.001f, Quaternion::Looking(-Up, Forward), {size, size, 1});
  shade_->SetActive(stands);
}

void LabLiquid::Draw(double now) {
  const LabMix& mix = glass_->Mix();
  const LabVessel& vessel = glass_->vessel();
  const Matrix4& world = node().world();
  const Vector3 base = world.Point(Up * vessel.bottom), up = world.Direction(Up).Unit();
  // The lower limit of 0.3 gives the contents some height even in a glass that lies on its side or
  // is upside down.
  const float scale = node().worldScale().y, upright = std::max(up.y, 0.3f);
  const Vector3 normal = swing_->Normal();
  const double volume = mix.Volume();
  const LabChem::Look settled = LabChem::Settled(mix, now), cloud = LabChem::Cloud(mix, now);
  // A tenth of a millilitre would be too thin a layer to be seen in a beaker.
  const float seen = vessel.bottom + 0.0025f * Clamp01(static_cast<float>(settled.amount) * 10);
  const float ground = std::max(vessel.HeightFor(settled.amount), seen);
  // The solid takes up room below the liquid, so both amounts raise the surface.
  const float surface = vessel.HeightFor(volume + settled.amount);
  // The more it is tilted, the lower it stands.
  const auto at = [&](float height) { return base + Up * (upright * scale * (height - vessel.bottom)); };

  if (volume > 0.005) {
    const Color body = LabChem::Colour(mix);
    const Color top = Lerp(body, {1, 1, 1, 1}, 0.25f).WithAlpha(Clamp01(body.a + 0.15f));
    const auto cloudy = static_cast<float>(cloud.amount);
    // The liquid reaches down to where the solid ends. Its surface follows the swing, while that
    // of the solid stays level.
    LiquidCut{at(surface), normal, at(ground), body, top, cloud.colour, cloudy, Spread(mix, now)}.Show(*liquid_);
  } else {
    Hide(liquid_);
  }
  if (settled.amount > 0.002) {
    const Color body = settled.colour.WithAlpha(0.92f);
    LiquidCut{at(ground), Up, base - Up * 0.05f, body, body}.Show(*solid_);
  } else {
    Hide(solid_);
  }
  const bool fizzes = now < mix.fizzUntil && volume > 0.005;
  if (fizzes && mix.foam) {
    const float high = scale * (surface - vessel.bottom);
    // The foam thins out towards the end: at fizz 0.5, 2 s left give 0.5 * 0.008 = 4 mm, and the
    // last moment 2 mm. With 4 s or more left, the limit of 0.012 holds.
    const float thick = mix.fizz * std::min(static_cast<float>(mix.fizzUntil - now) * 0.002f + 0.004f, 0.012f);
    constexpr Color Froth{0.97f, 0.98f, 1, 0.85f};
    LiquidCut{base + Up * (high + thick), normal, base + Up * high, Froth, Froth}.Show(*foam_);
  } else {
    Hide(foam_);
  }
  Bubble(fizzes, surface - vessel.bottom);
  // LabContainer::Heat holds a boiling mix at its boiling point and renews its fizz, so the two
  // together stand for steam.
  Steam(fizzes && mix.temp >= LabChem::Boil(mix) - 0.5f);
}

ParticleRenderer& LabLiquid::Particles(Ref<ParticleRenderer>& system, const char* name) {
  if (!system) {
    system = Ref<ParticleRenderer>(node().AddChild(name).Add<ParticleRenderer>([&](ParticleRenderer& made) {
      made.playsOnStart = false;
      // The address tells which system this is, so the member itself has to be passed and not a
      // copy.
      made.SetMaterial(ParticleRenderer::Surface(&system == &steam_ ? ParticleRenderer::Shape::Soft
                                                                    : ParticleRenderer::Shape::Ring));
      if (&system == &bubbles_) made.order = BubblesFirst;
    }));
  }
  return *system;
}

void LabLiquid::Bubble(bool on, float height) {
  if (!on) {
    if (bubbles_ && bubbles_->playing()) bubbles_->Stop();
    return;
  }
  const LabVessel& vessel = glass_->vessel();
  const float fizz = glass_->Mix().fizz, speed = fizz * 0.04f + 0.03f;
  ParticleRenderer& bubbles = Particles(bubbles_, "Bubbles");
  // They start 3 mm above the bottom: at fizz 0.5 and a height of 0.053 m, 0.05 m at 0.05 m/s take
  // 1 s. The lower limit keeps the life above zero in a very shallow liquid.
  const float life = std::max((height - 0.003f) / speed, 0.05f);  // they end at the surface
  // Narrow glasses get fewer: at fizz 0.5, a radius of 0.02 m gives 80 a second and 0.008 m gives
  // 62.
  const float rate = fizz * 120 * Clamp01(vessel.innerR / 0.02f + 0.3f) + 20;
  const ParticleRenderer::Look& look = bubbles.look();
  // Draw comes here frame after frame, so the look is set again only if life or rate has moved
  // noticeably.
  if (std::abs(look.life.from - life) > 0.02f || std::abs(look.rate - rate) > 1) {
    bubbles.node().SetLocalPosition(Up * (vessel.bottom + 0.003f));
    bubbles.SetLook({.rate = rate,
                     .most = 300,
                     .radius = vessel.innerR * 0.75f,
                     .life = {life, life},
                     .speed = {speed, speed},
                     .size = {0.0008f, 0.0022f},
                     .first = {1, 1, 1, 0.7f},
                     .other = {1, 1, 1, 0.7f},
                     .goes = 0.05f});
  }
  if (!bubbles.playing()) bubbles.Play();
}

void LabLiquid::Steam(bool on) {
  if (!on) {
    if (steam_ && steam_->playing()) steam_->Stop();
    return;
  }
  // Has to be asked before Particles, which fills steam_.
  const bool isNew = !steam_;
  ParticleRenderer& steam = Particles(steam_, "Steam");
  if (isNew) {
    const LabVessel& vessel = glass_->vessel();
    steam.node().SetLocalPosition(Up * vessel.top);
    steam.SetLook({.rate = 14,
                   .most = 300,
                   .radius = vessel.innerR * 0.8f,
                   .life = {1.6f, 1.6f},
                   .speed = {0.06f, 0.06f},
                   .size = {0.01f, 0.03f},
                   .first = {1, 1, 1, 0.3f},
                   .other = {1, 1, 1, 0.3f},
                   .grow = 0.5f,
                   .grown = 2.5f,
                   .appears = 0.2f,
                   .goes = 0.8f});
  }
  if (!steam.playing()) steam.Play();
}

}  // namespace Quelt::Interactables
