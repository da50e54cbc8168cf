/*
 * Decides in each frame which lasers need a new trace, then passes their light on to the view, the
 * targets and the angle labels. Run first collects boxes around whatever changed, from the optics
 * and from the physics moves, and then tests each laser's stored path against them. A path that
 * crosses no box, for a beam that starts as before, is kept. The steps share one State per run, so
 * gathering has to come before the loop over lasers, and touches are reported between LabTarget's
 * BeginFrame and EndFrame.
 */
#include "app/lab/optics/LabBeamTrace.h"

#include "app/lab/core/LabRunner.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/optics/AngleLabels.h"
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabOptic.h"
#include "app/lab/optics/LabTarget.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Moves.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Layers.h"

namespace Quelt::Interactables {

namespace {

struct State {
  bool armed = false;
  uint64_t generation = ~0ull, movesSeen = 0;
  uint32_t layers = 0;          // of what stops light
  std::vector<Optic> optics;    // in the order of LabOptic::Present
  std::vector<Bounds> changed;  // since the last frame: there, light may go another way
  bool allChanged = false;
  size_t lasers = 0;
  int traced = 0;
};
PerRun<State> state;

void NoteChange(const Bounds& bounds) {
  constexpr float Room = 0.001f;
  constexpr size_t Many = 64;  // then it is quicker to trace everything
  if (bounds.Empty()) return;
  if (state->changed.size() >= Many) {
    state->allChanged = true;
    return;
  }
  // Grown by 1 mm on each side, so that a beam which ends right on a surface still crosses the box
  // of that surface despite rounding.
  state->changed.push_back({bounds.min - One * Room, bounds.max + One * Room});
}

uint32_t LayersThatStop() {
  static const uint32_t never = Layers::Mask({"UI"});
  return Physics::Filter::Usual & ~never & ~(LabScene::Settings().peopleBlock ? 0 : LabScene::PeopleMask());
}

void GatherOptics() {
  const std::vector<LabOptic*>& present = LabOptic::Present();
  const bool others = std::exchange(state->generation, LabOptic::Generation()) != LabOptic::Generation();
  if (others) state->allChanged = true;
  state->optics.resize(present.size());
  for (size_t i = 0; i < present.size(); ++i) {
    // A piece that moved alters light in two places: its old box finds the beams it used to meet,
    // its new box those it meets now. When the generation differs, an old entry may belong to
    // another optic, so it is not read; allChanged covers that case.
    Bounds before;
    if (!others) before = state->optics[i].shape.bounds();
    if (!present[i]->Measure() && !others) continue;
    state->optics[i] = present[i]->figures();
    NoteChange(before);
    NoteChange(state->optics[i].shape.bounds());
  }
}

void GatherMoves() {
  Physics::Synchronize();
  const uint64_t count = Physics::MoveCount();
  for (; state->movesSeen < count; ++state->movesSeen) {
    const Physics::Move* move = Physics::GetMove(state->movesSeen);
    if (!move) {
      // Without a record of the move its place is unknown, so everything counts as changed and
      // reading goes on after the newest move.
      state->allChanged = true;
      state->movesSeen = count;
      return;
    }
    if (state->layers >> (move->layer & 31) & 1) NoteChange(move->bounds);
  }
}

// Cuts the ray down to the stretch that lies inside the box on all three axes; if nothing is left,
// they don't meet. For a box from x = 2 to 3 and a ray from 0 along x, a length of 2.5 leaves 2 to
// 2.5 and meets, while 1.5 leaves 2 to 1.5 and doesn't. A direction near zero on an axis is not
// divided by: there the origin itself must lie between the sides.
bool Meets(const Ray& ray, float length, const Bounds& box) {
  float from = 0, to = length;
  for (int axis = 0; axis < 3; ++axis) {
    const float way = ray.direction[axis], low = box.min[axis] - ray.origin[axis],
                high = box.max[axis] - ray.origin[axis];
    if (std::abs(way) < 1e-9f) {
      if (low > 0 || high < 0) return false;
      continue;
    }
    from = std::max(from, std::min(low / way, high / way));
    to = std::min(to, std::max(low / way, high / way));
  }
  return from <= to;
}

bool MeetsChange(const BeamPaths& paths) {
  return std::ranges::any_of(paths.segments, [](const BeamPaths::Segment& piece) {
    const Vector3 way = piece.b - piece.a;
    const float length = way.Length();
    // A piece of no length keeps a zero direction, so Meets only tests whether its point lies in
    // the box.
    const Ray ray{piece.a, length > 0 ? way / length : way};
    return std::ranges::any_of(state->changed, [&](const Bounds& box) { return Meets(ray, length, box); });
  });
}

// Lab objects let light pass, but for their optics. Whose a collider is may change: models load late.
float FreeWay(const Ray& ray, float most) {
  static std::array<Physics::Hit, 64> buffer;
  const Physics::Filter filter{state->layers, Physics::Filter::Pass};
  const size_t count = Physics::CastAll(ray, buffer, most, filter);
  std::vector<Physics::Hit> all;
  // A full buffer may mean that hits were left out, and the nearest could be among them, so the
  // cast is repeated into a vector.
  if (count == buffer.size()) all = Physics::CastAll(ray, most, filter);
  float free = most;
  for (const Physics::Hit& hit :
       all.empty() ? std::span<const Physics::Hit>(buffer.data(), count) : std::span<const Physics::Hit>(all)) {
    if (hit.distance < free && !hit.collider->node().Above<LabObject>()) free = hit.distance;
  }
  return free;
}

bool SameBeam(const BeamPaths::Beam& a, const BeamPaths::Beam& b) {
  // Start and direction are enough here: LabLaser clears `traced` itself when its other beam
  // values change.
  return a.from == b.from && a.direction == b.direction;
}

void ShowAngles() {
  std::vector<const BeamPaths*> light;
  for (const LabLaser* laser : LabLaser::Present()) {
    if (laser->Shown()) light.push_back(&*laser->paths);
  }
  AngleLabels::Show(light);
}

}  // namespace

int LabBeamTrace::TracedLasers() { return state->traced; }

void LabBeamTrace::Ensure() {
  if (std::exchange(state->armed, true)) return;
  LabRunner::Ensure();
  LabRunner::Ticks->Listen(&LabBeamTrace::Run);
  LabRunner::SlowTicks->Listen([] {
    for (LabOptic* optic : LabOptic::Present()) optic->CheckReadings();
    for (LabLaser* laser : LabLaser::Present()) laser->CheckReadings();
  });
}

void LabBeamTrace::Run() {
  static const BeamPaths::Room room = &FreeWay;
  state->changed.clear();
  // This assignment drops the flag of the last frame, and the two calls below can only raise it.
  // GatherMoves also filters by state->layers, so it must run after this line.
  state->allChanged = std::exchange(state->layers, LayersThatStop()) != state->layers;
  GatherOptics();
  GatherMoves();

  const size_t lasers = LabLaser::Present().size();
  bool othersShown = std::exchange(state->lasers, lasers) != lasers;
  LabTarget::BeginFrame();
  for (LabLaser* laser : LabLaser::Present()) {
    const bool lit = laser->Lit();
    // Dark lasers are tested too: the boxes are cleared in the next frame, and a laser lit later
    // would otherwise keep an outdated path.
    if (*laser->traced && (state->allChanged || MeetsChange(*laser->paths))) laser->traced = false;
    BeamPaths::Beam beam;
    const bool emits = lit && laser->Emit(beam);
    const bool anew = emits && (!*laser->traced || !SameBeam(beam, laser->paths->beam()));
    if (anew) {
      laser->paths->Trace(beam, state->optics, room);
      laser->traced = true;
      ++state->traced;
    }
    // Draw stands on the left so that it runs for each laser, even once othersShown is true.
    othersShown = laser->Draw(emits, anew) || othersShown;
    if (!emits) continue;
    // Touches are reported from kept paths as well, since BeginFrame has cleared the targets. The
    // index fits Present() because a new generation sets allChanged, which forces a new trace.
    for (const BeamPaths::Touch& touch : laser->paths->touches) {
      LabObject* lab = LabOptic::Present()[touch.optic]->Lab();
      if (LabTarget* target = lab ? lab->node().Get<LabTarget>() : nullptr)
        target->Touch(LabLight::Colours[beam.colour]);
    }
  }
  LabTarget::EndFrame();
  if (othersShown) ShowAngles();
}

}  // namespace Quelt::Interactables
