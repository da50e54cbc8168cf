/*
 * Spreads reflection probes over the part of the world where things stand and has them drawn one
 * after another. Twice a second OnFrame takes a fingerprint of all that matters for mirrors; a new
 * one sets due_, and after a quiet time Layout chooses the places. Places within a measured house
 * come first, then a grid fills up what the budget leaves. Look then walks through the probes with
 * current_ and request_, and a new Layout waits until that round is over. The probes hang below a
 * node of the SceneMaker and go when it goes.
 */
#include "app/space/surroundings/QueltAutoLighting.h"

#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Log.h"
#include "base/data/Hash.h"
#include "engine/physics/Physics.h"
#include "engine/render/Environment.h"
#include "engine/render/Quality.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

namespace {

// One filter for the rays, for the meshes that Layout counts and for what the probes draw. So a
// layer left out here neither blocks a ray nor shows up in a mirror.
const Physics::Filter& World() {
  static const Physics::Filter world{
      ~Layers::Mask({"UI", "LocalAvatarHead", "LocalAvatarBody", "Player", "Ignore Raycast"}), Physics::Filter::Pass};
  return world;
}

// Gives back exactly `most` when nothing is in the way; PlaceFor knows the open sky by that.
float Reach(Vector3 from, Vector3 way, float most) {
  Physics::Hit hit;
  return Physics::Cast({from, way}, hit, most, World()) ? Distance(from, hit.point) : most;
}

}  // namespace

QueltAutoLighting::Budget QueltAutoLighting::Allowed() {
  static constexpr Budget Table[3][3] = {{{4, 64}, {4, 128}, {6, 128}},    // phones
                                         {{6, 128}, {9, 256}, {12, 256}},  // desktops
                                         {{4, 64}, {6, 128}, {8, 128}}};   // headsets
  // The quality is held within the three columns, so a tier of 5 counts as 2. The family is taken
  // as it comes and must be 0, 1 or 2.
  return Table[QueltGraphicsTier::CurrentFamily()][std::clamp(QueltGraphicsTier::Current(), 0, 2)];
}

size_t QueltAutoLighting::ProbeCount() {
  return static_cast<size_t>(std::ranges::count_if(ReflectionProbe::All(), [](const ReflectionProbe* probe) {
    // Being static, this has no holder_ to ask and goes by the name of the parent, which must stay
    // the same as the one given in OnFrame.
    const Node* parent = probe->node().parent();
    return parent && parent->name == "[QUELT] Auto probes";
  }));
}

void QueltAutoLighting::TearDown() {
  if (holder_) DestroyNow(*holder_);
  probes_.clear();
  current_ = SIZE_MAX;
  // Fingerprint doesn't give 0, so the next check finds a change and leads to a new layout.
  print_ = 0;
}

// Places count in steps of five centimetres, and only while somebody edits.
uint64_t QueltAutoLighting::Fingerprint() {
  // When nobody edits, moves_ keeps its last value: things that move in play leave the fingerprint
  // as it was.
  if (EditMode::IsOn()) {
    moves_ = 0;
    for (const RuntimeMadeObject* thing : RuntimeMadeObject::All.Get()) {
      // Twenty steps to the metre: 1.00 and 1.02 both round to 20, 1.03 gives 21.
      const Vector3 at = thing->node().position() * 20, size = thing->node().worldScale() * 20;
      // A step of 1/30 in the direction is about two degrees.
      const Vector3 ahead = thing->node().forward() * 30;
      for (float value : {at.x, at.y, at.z, ahead.x, ahead.y, ahead.z, size.x + size.y + size.z})
        moves_ = Hash::Mix(moves_, static_cast<int64_t>(std::lround(value)));
      moves_ = Hash::Mix(moves_, static_cast<int64_t>(thing->IsSeen()));
      const auto* lamp = dynamic_cast<const Lumiere*>(thing->objectData.get());
      if (!lamp) continue;
      for (const auto* value : {&lamp->Type, &lamp->Color, &lamp->Intensity, &lamp->Distance, &lamp->Angle})
        moves_ = Hash::Mix(moves_, Hash::OfText(value->value_or("")));
    }
  }
  uint64_t print = Hash::Mix(moves_, static_cast<int64_t>(*RuntimeMadeObject::ContentVersion));
  print = Hash::Mix(print, static_cast<int64_t>(*forced));
  // Goes by the address of the material: another sky is a change, another tint on the same
  // material is not.
  print = Hash::Mix(print, Environment::Now().sky.Get());
  // The last bit is set so that the result can't be 0, which TearDown uses for "nothing known".
  return Hash::Mix(print, static_cast<int64_t>(Quality::Index())) | 1;
}

void QueltAutoLighting::OnFrame() {
  constexpr double CheckEvery = 0.5, Quiet = 1.5, QuietUnderCover = 1;  // seconds
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker) {
    if (holder_) TearDown();
    return;
  }
  if (!holder_) {
    // The holder may have gone with its maker. This also drops the empty references to its probes
    // before a new one is made.
    TearDown();
    holder_ = maker->node().AddChild("[QUELT] Auto probes");
  }
  const double now = Clock::RealTime();
  if (now >= nextCheck_) {
    nextCheck_ = now + CheckEvery;
    // Each change starts the quiet time anew: with changes found at 10.0 and 10.5 seconds, the
    // layout comes at 12.0 at the earliest, or at 11.5 under the cover.
    if (const uint64_t print = Fingerprint(); std::exchange(print_, print) != print) {
      changedAt_ = now;
      due_ = true;
    }
  }
  // While a round is going on, due_ stays set, so a change in the meantime is put off and not
  // lost.
  const bool looks = current_ < probes_.size();
  if (due_ && !looks && now - changedAt_ >= (*Quelt::UI::QueltLoadingCover::IsShowing ? QuietUnderCover : Quiet)) {
    due_ = false;
    Layout();
  }
  Look();
}

// request_ is 0 when nothing has been asked for. Otherwise this waits for the current probe, steps
// on to the next one and asks that in the same call. Past the last probe the round is over, and
// OnFrame may lay out again.
void QueltAutoLighting::Look() {
  if (current_ >= probes_.size()) return;
  if (request_ && probes_[current_] && !probes_[current_]->Finished(request_)) return;
  if (request_) ++current_;
  request_ = 0;
  if (current_ >= probes_.size() || !probes_[current_]) return;
  request_ = probes_[current_]->Render(!*Quelt::UI::QueltLoadingCover::IsShowing);
}

// Whether a probe of the room itself lights this place.
bool QueltAutoLighting::Served(Vector3 place) const {
  return std::ranges::any_of(ReflectionProbe::All(), [&](const ReflectionProbe* probe) {
    return probe->node().parent() != holder_.Get() && probe->WorldBox().Contains(place);
  });
}

// A grid over the part of the world in which things stand.
void QueltAutoLighting::Layout() {
  constexpr float Widest = 400, Around = 80, LeastCell = 6;
  Bounds world;
  std::vector<float> x, z;
  for (const Renderer* part : Renderer::All()) {
    const auto* mesh = dynamic_cast<const MeshRenderer*>(part);
    // The shift comes before the `& 1`, so this tests the one bit of the part's layer.
    if (!mesh || !(World().layers >> (part->node().layer & 31) & 1) || part->hiddenByOthers()) continue;
    const Bounds& bounds = part->WorldBounds();
    const Vector3 size = bounds.size();
    // Something wider than 400 metres, like a backdrop, would stretch the grid far beyond the
    // things people see.
    if (bounds.Empty() || std::max({size.x, size.y, size.z}) > Widest) continue;
    world.Add(bounds.min);
    world.Add(bounds.max);
    x.push_back(bounds.center().x);
    z.push_back(bounds.center().z);
  }
  const SpawnManager* spawner = SpawnManager::Instance.Get();
  const Vector3 arrival =
      spawner && !spawner->spawnPositions.empty() ? spawner->spawnPositions.front().position : Vector3{};
  // An empty world gets a square of 40 metres around the arrival. It also gives the medians below
  // a value to take.
  if (x.empty()) {
    world.Add(arrival - Vector3{20, 5, 20});
    world.Add(arrival + Vector3{20, 5, 20});
    x = {arrival.x};
    z = {arrival.z};
  }
  std::ranges::nth_element(x, x.begin() + static_cast<ptrdiff_t>(x.size() / 2));
  std::ranges::nth_element(z, z.begin() + static_cast<ptrdiff_t>(z.size() / 2));
  // The median, not the mean: with things at 0, 1, 2, 3 and 500 the middle is 2 and the grid ends
  // at 82, so one lost thing doesn't pull it away. The y of these vectors holds the world's z.
  const Vector2 middle{x[x.size() / 2], z[z.size() / 2]};
  const Vector2 low{std::max(world.min.x, middle.x - Around), std::max(world.min.z, middle.y - Around)},
      high{std::min(world.max.x, middle.x + Around), std::min(world.max.z, middle.y + Around)};
  Physics::Hit hit;
  const float floor = Physics::Cast({arrival + Up * 0.5f, -Up}, hit, 30, World()) ? hit.point.y : world.min.y;

  const Budget budget = Allowed();
  std::vector<Box> places = WithinHouse(floor);
  const auto inHouse = [houses = places](Vector3 place) {
    return std::ranges::any_of(houses, [&](const Box& house) { return house.room.Contains(place); });
  };
  const float wide = std::max(high.x - low.x, 1.0f), deep = std::max(high.y - low.y, 1.0f);
  // Square cells that would just use up the budget. Rounding up can exceed it: 50 x 30 metres for
  // 8 probes gives 13.7, so 4 x 3 = 12. One step of 1.15 makes it 15.7, and 4 x 2 = 8 fits.
  float cell = std::max(LeastCell, std::sqrt(wide * deep / static_cast<float>(budget.probes)));
  const auto count = [&](float side) { return std::max<size_t>(1, static_cast<size_t>(std::ceil(side / cell))); };
  while (count(wide) * count(deep) > budget.probes) cell *= 1.15f;
  const size_t across = count(wide), along = count(deep);
  const float stepX = wide / static_cast<float>(across), stepZ = deep / static_cast<float>(along);
  for (size_t i = 0; i < across; ++i) {
    for (size_t j = 0; j < along; ++j) {
      // A quarter of the shorter side: a place moved aside stays within its cell.
      auto place =
          PlaceFor(low.x + stepX * (static_cast<float>(i) + 0.5f), low.y + stepZ * (static_cast<float>(j) + 0.5f),
                   std::min(stepX, stepZ) / 4, floor, world.max.y);
      if (place && !Served(place->eye) && !inHouse(place->eye)) places.push_back(*place);
    }
  }
  // Cuts from the end, so the grid gives way before the rooms of the house do.
  if (places.size() > budget.probes) places.resize(budget.probes);
  // Probes are used again from one layout to the next; just the surplus goes.
  while (probes_.size() > places.size()) {
    if (probes_.back()) DestroyNow(probes_.back()->node());
    probes_.pop_back();
  }
  for (size_t i = 0; i < places.size(); ++i) {
    if (i == probes_.size()) probes_.emplace_back(holder_->AddChild("Probe").Add<ReflectionProbe>());
    ReflectionProbe& probe = *probes_[i];
    probe.node().SetPosition(places[i].eye);
    // Counted from the probe's own node: for a room from 0 to 10 with the eye at 3 it is 2.
    probe.center = places[i].room.center() - places[i].eye;
    probe.size = places[i].room.size();
    probe.boxed = !places[i].open;
    probe.resolution = budget.pixels;
    probe.layers = World().layers;
    probe.near = 0.1f;
    probe.far = 500;
    probe.shadowDistance = 0;  // nobody misses shadows in a mirror, and the sun's map stays as it is
  }
  current_ = 0;
  request_ = 0;
  Log::Info("[AutoLighting] " + std::to_string(places.size()) + " probes at " + std::to_string(budget.pixels) +
            " px over " + std::to_string(std::lround(wide)) + " x " + std::to_string(std::lround(deep)) + " m");
}

// A house has long floors and tables: what they mirror must lie where it stands. So its rooms have probes of their own,
// each in the middle of one, and the walls are the sides of the box.
std::vector<QueltAutoLighting::Box> QueltAutoLighting::WithinHouse(float floor) const {
  constexpr float Longest = 12, Furniture = 2;  // metres: of a room, before a wall
  const std::vector<LightGrid>& measured = Environment::Now().grids;
  std::vector<Box> rooms;
  if (measured.empty()) return rooms;
  const Bounds& house = measured.front().area;
  const Vector3 size = house.size();
  // Divides along x alone: 30 metres make 3 parts with their middles at 5, 15 and 25. In z each
  // stands in the middle of the house.
  const int count = std::max(1, static_cast<int>(std::lround(size.x / Longest)));
  for (int i = 0; i < count; ++i) {
    const float x = house.min.x + size.x * (static_cast<float>(i) + 0.5f) / static_cast<float>(count);
    std::optional<Box> room = PlaceFor(x, house.center().z, 1, floor, house.max.y);
    if (!room || Served(room->eye)) continue;
    room->open = false;
    for (int axis = 0; axis < 3; ++axis) {
      float &low = room->room.min[axis], &high = room->room.max[axis];
      // A side that ends less than two metres before the wall has probably met furniture and is
      // moved to the wall: with the wall at 0, 1.4 becomes 0 and 2.5 stays. A side beyond the wall
      // is brought back to it.
      if (low < house.min[axis] + Furniture) low = house.min[axis];
      if (high > house.max[axis] - Furniture) high = house.max[axis];
    }
    rooms.push_back(*room);
  }
  return rooms;
}

// At eye height above the floor, beside what stands there. None where there is no free spot.
std::optional<QueltAutoLighting::Box> QueltAutoLighting::PlaceFor(float x, float z, float step, float floor,
                                                                  float top) const {
  constexpr float EyesHigh = 1.5f, Head = 0.3f, Far = 60, Sky = 40, Knees = 0.6f;  // metres
  // The place itself first, then one step to each side; the first free one is taken.
  for (const Vector2 aside : {Vector2{}, Vector2{step, 0}, {-step, 0}, {0, step}, {0, -step}}) {
    const Vector3 column{x + aside.x, floor, z + aside.y};
    Physics::Hit hit;
    // Counts as ground when it is less steep than about 45 degrees; otherwise the floor of the
    // arrival is used.
    const bool stands = Physics::Cast({column + Up * 2.5f, -Up}, hit, 8, World()) && hit.normal.y > 0.7f;
    const float ground = stands ? hit.point.y : floor;
    const Vector3 eye{column.x, ground + EyesHigh, column.z};
    if (Physics::Touches(eye, Head, World())) continue;
    // A low table doesn't end a room, nor does a shelf at eye height.
    const auto reach = [&](Vector3 way) {
      // The longer of two rays, at eye and at knee height: a sofa at 1.5 metres before a wall at 4
      // gives 4. At least a metre, so the eye is well inside the box.
      return std::max({1.0f, ::Reach(eye, way, Far), ::Reach({eye.x, ground + Knees, eye.z}, way, Far)});
    };
    float above = ::Reach(eye, Up, Sky);
    Box found{eye, {}, above >= Sky};
    // Nothing above gives a height, so the box ends at the top of the world, 4 to 40 metres over
    // the eye. `open` has to be settled before this changes `above`.
    if (found.open) above = std::clamp(top - eye.y, 4.0f, Sky);
    // Five centimetres lower than the ground, so that the floor itself lies within the box.
    found.room.Add(Vector3{eye.x - reach(-Right), ground - 0.05f, eye.z - reach(-Forward)});
    found.room.Add(Vector3{eye.x + reach(Right), eye.y + std::max(above, 1.0f), eye.z + reach(Forward)});
    return found;
  }
  return {};
}
