#include "app/lab/devices/LabSetDown.h"

#include "app/lab/card/LabInput.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/devices/LabAim.h"
#include "app/lab/devices/LabRiders.h"
#include "app/lab/devices/LabSlots.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/space/carrying/CarryRules.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

namespace Quelt::Interactables {

namespace {

constexpr float Gap = 0.002f;  // metres between a thing and what it stands on
constexpr Physics::Filter AllSolid{Physics::Filter::All, Physics::Filter::Pass};  // pointers look past low furniture

// Other glasses are no table.
bool IsLoose(const Node& node) {
  const auto* lab = node.Above<LabObject>();
  return lab && lab->PickUp();
}

// A thing that is put down, with all that stands in it.
struct Burden {
  Node& thing;
  LabRiders all{thing};
  Bounds box = LabParts::BoundsOf(thing);

  bool IsInMyWay(const Collider& other) const {
    return !all.Has(other.node()) && !other.node().Above<PlayerNetworkSetup>();
  }
  bool StandsOn(const Collider& other) const { return IsInMyWay(other) && !IsLoose(other.node()); }

  // How high that is on which something would stand there that is as wide, or has no width. `from`: it lies below that.
  std::optional<float> GroundBelow(Vector3 at, float from, bool wide = true) const {
    constexpr float Deepest = 3, Thin = 0.01f;
    const Vector3 size = wide ? box.size() : Vector3{};
    std::array<Physics::Hit, 32> hits;
    std::optional<float> ground;
    // Its middle has to stand on something, and its rim may look over the edge.
    for (const Vector3 aside : {Vector3{}, Right * size.x * 0.3f, -Right * size.x * 0.3f, Forward * size.z * 0.3f,
                                -Forward * size.z * 0.3f}) {
      const Vector3 begin{at.x + aside.x, from + Thin, at.z + aside.z};
      const size_t count = Physics::CastAll({begin, -Up}, hits, Deepest, AllSolid);
      for (const Physics::Hit& hit : std::span(hits).first(count)) {
        if (StandsOn(*hit.collider)) ground = std::max(ground.value_or(hit.point.y), hit.point.y);
      }
    }
    return ground;
  }
  bool Fits(Vector3 middle) const {
    const Vector3 inside = Max(box.size() - One * 0.004f, One * 0.002f);
    std::array<Collider*, 32> touched;
    const size_t count = Physics::TouchBox(middle, inside, {}, touched, AllSolid);
    return std::ranges::none_of(std::span(touched).first(count), [&](const Collider* one) { return IsInMyWay(*one); });
  }
};

// A person a little too far from a bench means the bench, and neither the floor nor the stool before it. If they hold
// the thing over the bench already, they don't mean the hot plate behind.
Vector3 TowardsBench(const Burden& burden) {
  constexpr float Step = 0.15f, Farthest = 0.91f, Higher = 0.2f;  // metres
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me) return {};
  const Vector3 size = burden.box.size(), middle = burden.box.center();
  float highest = burden.GroundBelow(middle, burden.box.max.y, false).value_or(me->node().position().y);
  Vector3 best;
  Vector3 ahead = middle - me->node().position();
  ahead.y = 0;
  if (ahead.LengthSquared() < 0.01f) return {};
  ahead = ahead.Unit();
  for (float away = Step; away <= Farthest; away += Step) {
    const std::optional<float> ground = burden.GroundBelow(middle + ahead * away, burden.box.max.y);
    if (!ground || *ground < highest + Higher) continue;
    highest = *ground;
    best = ahead * (away + std::max(size.x, size.z) / 2);  // not just at its edge
  }
  return best;
}

// As near as possible to where the person points, or below where they have held it, but not inside another glass.
void Stand(Node& thing) {
  constexpr float Step = 0.05f, SameHeight = 0.01f, Over = 0.03f;  // metres
  constexpr int Rings = 5, Ways = 8;
  const Burden burden{thing};
  const Bounds& box = burden.box;
  const std::optional<Vector3> bench = LabAim().OnBench(thing);
  const float from = bench ? bench->y + Over : box.max.y;  // there may be a shelf above
  Vector3 over = bench ? *bench - box.center() : TowardsBench(burden);
  over.y = 0;
  const std::optional<float> ground = burden.GroundBelow(box.center() + over, from);
  if (!ground) return;
  over.y = *ground + Gap - box.min.y;
  for (int i = 0; i <= Rings * Ways; ++i) {
    const float away = Step * static_cast<float>((i + Ways - 1) / Ways);
    const Vector3 aside = Quaternion::Around(Up, 360.0f / Ways * static_cast<float>(i % Ways)) * Forward * away;
    const Vector3 middle = box.center() + over + aside;
    const std::optional<float> there = i ? burden.GroundBelow(middle, from) : ground;
    if (there && std::abs(*there - *ground) <= SameHeight && burden.Fits(middle))
      return thing.SetPosition(thing.position() + over + aside);
  }
  thing.SetPosition(thing.position() + over);
}

bool PutAway(Node& thing) {
  auto* lab = thing.Get<LabObject>();
  if (!lab || LabEdit::Owner()) return false;
  if (const auto* input = thing.Get<LabInput>(); input && input->OnlyStands()) (*LabEvents::Used)(*lab);
  if (LabSlots::PutIn(*lab)) return true;
  thing.SetRotation(LabParts::Upright(thing));
  Stand(thing);
  return true;
}

// ---- clicks

LabObject* Carried() {
  const Node* held = QueltFlatGrab::Held();
  return held ? held->Get<LabObject>() : nullptr;
}

// Whether a click there, on this thing, says where the carried one shall stand. Most things have a card of their own.
bool SaysWhere(const LabObject& carried, Node& clicked) {
  const auto* lab = clicked.Above<LabObject>();
  const bool isUsed = lab ? lab->kind != "bench" && lab->kind != "station" : ClickableThing(&clicked) != nullptr;
  return LabSlots::IsAimedAt(carried) || (!isUsed && LabAim().OnBench(carried.node()));
}

struct Click {
  explicit Click(Vector2 pixel) { LabAim::Clicked.Get() = pixel; }
  ~Click() { LabAim::Clicked.Get().reset(); }
};

// Its card stays closed: the thing is put there once the button is up again.
bool IsPlace(LabObject& clicked) {
  const LabObject* carried = Carried();
  const Click click(QueltSightGpu::ClickPoint());
  return carried && SaysWhere(*carried, clicked.node());
}

// A short click or tap says where it shall stand.
void HearClick() {
  static PerRun<int64_t> heard{-1};
  const InteractableFocus& now = InteractableFocus::Now;
  if (std::exchange(heard.Get(), now.clickFrame) == now.clickFrame || !now.clicked) return;
  const LabObject* carried = Carried();
  if (!carried || LabEdit::Owner()) return;
  const Click click(now.downAt);
  if (SaysWhere(*carried, *now.clicked)) QueltFlatGrab::Instance->Drop();
}

}  // namespace

void LabSetDown::Boot() {
  CarryRules::PutAway->Add(&PutAway);
  LabRiders::Boot();
  LabInput::taken->Add(&IsPlace);
  LabRunner::Ticks->Listen(&HearClick);
}

}  // namespace Quelt::Interactables
