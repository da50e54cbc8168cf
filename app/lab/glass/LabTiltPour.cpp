/*
 * On each tick, finds the glass in the hand of a headset player, works out from its tilt and
 * filling how fast it flows, and draws the stream from its lip. The amount gathers in the one
 * state, pour, and PassOn hands it to the glass below or spills it, every ShareEvery seconds while
 * it flows. When the flow ends or the glass changes, the rest is spilled at once.
 */
#include "app/lab/glass/LabTiltPour.h"

#include "app/interface/notices/PlayNotice.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/core/LabWear.h"
#include "app/space/carrying/HeadsetGrab.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

namespace {

struct TiltedPour {
  Ref<LabContainer> glass;  // in the hand
  Ref<LineRenderer> stream;
  double pending = 0;  // mL that have left it, and that nobody was told of yet
  double next = 0;
  bool refused = false;  // until they hold it upright again, or take another one
};
PerRun<TiltedPour> pour;

LabContainer* InHand() {
  auto* hands = QueltXRRig::Current ? QueltXRRig::Current->node().Get<HeadsetGrab>() : nullptr;
  if (!hands) return nullptr;
  for (LabContainer* glass : LabContainer::Present()) {
    // Bottles are left out, so tilting one in the hand pours nothing.
    if (glass->Lab().kind != "bottle" && hands->Holds(glass->node())) return glass;
  }
  return nullptr;
}

float Tilt(const LabContainer& glass) {
  // 0° is upright, 90° on its side. Rounding may push up.y just past 1, where acos has no answer,
  // hence the clamp.
  const Vector3 up = glass.node().world().Direction(Up).Unit();
  return std::acos(std::clamp(up.y, -1.0f, 1.0f)) * ToDegrees;
}

// No glass means the floor. Only whole drops go, and the remainder stays pending for the next
// share.
void PassOn(LabContainer* into) {
  if (pour->pending <= 1e-4 || pour->refused || !pour->glass) return;
  const double ml = LabMix::WholeDrops(pour->pending);
  pour->pending -= ml;
  if (ml <= 0) return;
  LabContainer& from = *pour->glass;
  // PourInto refuses by moving nothing; for the floor, the question about corrosive liquids is
  // asked here. Either way refused stops the stream.
  if (into)
    pour->refused = from.PourInto(*into, ml) <= 0;
  else if (LabWear::Blocks(LabChem::Corrosive(from.Mix())))
    pour->refused = true;
  else
    from.Spill(ml);
}

Vector3 Floor(Vector3 from) {
  constexpr float Deepest = 3;
  std::array<Physics::Hit, 8> hits;
  const Physics::Filter filter{Physics::Filter::Usual, Physics::Filter::Pass};
  const size_t count = Physics::CastAll({from, -Up}, hits, Deepest, filter);
  // Where nothing is hit within 3 m, the stream ends 1 m below the lip.
  Vector3 end = from - Up;
  float nearest = Deepest;
  for (const Physics::Hit& hit : std::span(hits).first(count)) {
    const float deep = from.y - hit.point.y;
    // Glasses don't count as floor, or the one in the hand could catch its own stream.
    if (deep > nearest || hit.collider->node().Above<LabContainer>()) continue;
    nearest = deep;
    end = hit.point;
  }
  return end;
}

void ShowStream(Vector3 from, Vector3 to, Color colour) {
  if (!pour->stream) {
    pour->stream = Ref<LineRenderer>(Scenes::Kept().Add("QueltLabPourStream").Add<LineRenderer>([](LineRenderer& line) {
      line.SetMaterial(Material::Of("Sprites/Default"));
    }));
  }
  colour.a = std::max(colour.a, 0.6f);
  LineRenderer& stream = *pour->stream;
  stream.SetLook({.startWidth = 0.005f, .endWidth = 0.003f, .startColor = colour, .endColor = colour});
  stream.SetPoints({from, to});
  stream.SetEnabled(true);
}

void HideStream() {
  if (pour->stream) pour->stream->SetEnabled(false);
}

void Tick() {
  if (!DeviceManager::IsHeadset()) return;
  LabContainer* held = InHand();
  if (pour->glass != held) {
    // Has to run before pour->glass changes, since it spills from the glass that was held until
    // now.
    PassOn(nullptr);
    pour->glass = held;
    pour->pending = 0;
    pour->refused = false;
  }
  const float rate = held && held->Volume() >= 0.01 ? LabTiltPour::Rate(*held) : 0;
  if (rate <= 0) {
    PassOn(nullptr);
    pour->pending = 0;
    pour->refused = false;
    return HideStream();
  }
  const Vector3 lip = LabTiltPour::Lip(*held);
  LabContainer* into = LabContainer::Below(lip, held, 0.4f);
  // A glass that can't receive is passed over, and the liquid goes to the floor.
  if (into && !into->Receives()) into = nullptr;
  // The exchange keeps the notice to one for as long as refused stays set.
  if (into && !into->Lab().MayUse() && !std::exchange(pour->refused, true))
    UI::PlayNotice::ShowKey("lab.toast.notAllowed", UI::ToastKind::Warning);
  if (pour->refused) {
    pour->pending = 0;
    return HideStream();
  }
  pour->pending += rate * Clock::Delta();
  ShowStream(lip, into ? into->SurfacePoint() : Floor(lip), held->Colour());
  // The stream is drawn on every tick, but amounts go out only every 0.12 s: at the full 25 mL a
  // second, 3 mL each time.
  if (Clock::RealTime() < pour->next) return;
  pour->next = Clock::RealTime() + LabTiltPour::ShareEvery;
  PassOn(into);
}

}  // namespace

float LabTiltPour::Threshold(const LabContainer& glass) {
  // An empty glass would flow from 100°, a half full one from 62.5° and a full one from 25°.
  return 100 - 75 * Clamp01(static_cast<float>(glass.Volume()) / std::max(glass.vessel().capacityMl, 1.0f));
}

float LabTiltPour::Rate(const LabContainer& glass) {
  const float beyond = Tilt(glass) - Threshold(glass);
  // Starts with 15% of FullRate, 3.75 mL a second, right at the threshold and reaches all of it
  // about 38° beyond. A stopper holds everything back.
  return beyond < 0 || glass.Lab().Bool("stopper") ? 0 : Clamp01(beyond / 45 + 0.15f) * FullRate;
}

Vector3 LabTiltPour::Lip(const LabContainer& glass) {
  // down is the part of the world's downward direction that lies in the plane of the mouth, so it
  // points to the lowest spot of the rim. Upright it vanishes, and the middle of the mouth is
  // taken.
  const Vector3 up = glass.node().world().Direction(Up).Unit(), down = -Up - up * Dot(-Up, up);
  const float radius = glass.vessel().innerR * glass.node().worldScale().x;
  return glass.Mouth() + (down.LengthSquared() > 1e-6f ? down.Unit() * radius : Vector3{});
}

void LabTiltPour::Boot() { LabRunner::Ticks->Listen(Action<>(&Tick)); }

}  // namespace Quelt::Interactables
