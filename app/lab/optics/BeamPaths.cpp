/*
 * Follows the light of one laser and collects its straight pieces, the angles at surfaces and the
 * targets it hits. Trace puts the rays into a waiting list and hands the strongest to Follow,
 * which runs to the next surface; what goes on from there comes back into the list through Queue.
 * The optics and the room are only referred to, so they must outlive the call to Trace. Fading
 * light, used up range and the limit on segments bring it to an end.
 */
#include "app/lab/optics/BeamPaths.h"

namespace Quelt::Interactables {

namespace {

constexpr float Apart = 0.006f;          // metres between the rays of a laser
constexpr float Faintest = 0.04f;        // weaker light isn't followed
constexpr float LeastReflected = 0.08f;  // or nobody would see it
constexpr float Alike = 0.001f;          // indices that differ less leave a ray alone
constexpr float FilterPasses = 0.85f;
constexpr float ShowsAngles = 0.15f;  // angles of weaker light would only hide those that matter

}  // namespace

std::string BeamPaths::Mark::Words() const {
  const auto degrees = [](float angle) { return std::to_string(static_cast<int>(std::nearbyint(angle))) + "°"; };
  // Rounded to whole degrees. AngleLabels compares these words, so marks that read the same share
  // a row.
  return "θi " + degrees(angleIn) + (total ? "  (total)" : "  θr " + degrees(angleOut));
}

// The oldest entry moves to the front and is overwritten: {3, 1, -1, -1} with 5 becomes {5, 3, 1,
// -1}.
void BeamPaths::Left::Add(int optic) {
  std::ranges::rotate(optics, optics.end() - 1);
  optics[0] = optic;
}

void BeamPaths::Clear() {
  segments.clear();
  marks.clear();
  touches.clear();
}

void BeamPaths::Trace(const Beam& beam, std::span<const Optic> optics, const Room& room) {
  Clear();
  beam_ = beam;
  optics_ = optics;
  room_ = &room;
  waiting_.clear();
  const Vector3 side = Cross(Up, beam.direction).Unit() * Apart;
  for (int i = 0; i < beam.rays; ++i) {  // the middle one first
    // Five rays get the places 0, -1, 1, -2 and 2; an even number leaves one side with a ray more.
    const float place = static_cast<float>(i % 2 ? -(i + 1) / 2 : i / 2);
    waiting_.push_back({{beam.from + side * place, beam.direction}, 1, beam.range, beam.bounces});
  }
  while (!waiting_.empty() && segments.size() < MostSegments) {
    const auto strongest = std::ranges::max_element(waiting_, {}, &Way::intensity);
    // A copy, because the entry is erased and Follow adds to the same list.
    const Way way = *strongest;
    waiting_.erase(strongest);
    Follow(way);
  }
}

// Light that is too weak ends here: 0.5 with a share of 0.05 leaves 0.025. A share of 0 therefore
// needs no check by the caller.
void BeamPaths::Queue(Way way, float share) {
  way.intensity *= share;
  if (way.intensity > Faintest && way.range > 0) waiting_.push_back(way);
}

bool BeamPaths::Bends(const Optic& optic) const { return std::abs(optic.indices[beam_.colour] - 1) >= Alike; }

BeamPaths::Met BeamPaths::Nearest(const Way& way, float most) const {
  Met nearest;
  OpticShape::Crossing crossing;
  for (size_t i = 0; i < optics_.size(); ++i) {
    const Optic& optic = optics_[i];
    // Within a block, what else stands there can still be met, but no other block.
    if (optic.kind == OpticKind::Refractor && (way.inside != Nothing || !Bends(optic))) continue;
    if (!optic.shape.Enter(way.ray, most, crossing) || way.left.Has(static_cast<int>(i))) continue;
    // At equal distance, the optic that comes first in the list wins.
    if (nearest.optic != Nothing && crossing.distance >= nearest.at.distance) continue;
    nearest = {static_cast<int>(i), crossing};
    most = crossing.distance;
  }
  return nearest;
}

// Finds a block that directly follows the one being left, so that light passes between touching
// blocks without air in between.
int BeamPaths::BlockBehind(const Way& way) const {
  for (size_t i = 0; i < optics_.size(); ++i) {
    const Optic& optic = optics_[i];
    if (optic.kind == OpticKind::Refractor && static_cast<int>(i) != way.inside && Bends(optic) &&
        optic.shape.Holds(way.ray))
      return static_cast<int>(i);
  }
  return Nothing;
}

// One straight piece, up to the next surface.
void BeamPaths::Follow(Way way) {
  OpticShape::Crossing out;
  float most = way.range, distance = way.range;
  if (way.inside != Nothing) {
    if (!optics_[static_cast<size_t>(way.inside)].shape.Leave(way.ray, out)) return;
    distance = std::min(distance, out.distance);
    // A thing pressed against the block, such as a mirror, belongs to its surface.
    most = std::min(most, out.distance + OpticShape::Touching);
  }
  const Met met = Nearest(way, most);
  if (met.optic != Nothing) most = distance = met.at.distance;
  const float free = (*room_)(way.ray, most);
  const bool stopped = free < most;
  if (stopped) distance = free;
  segments.push_back({way.ray.origin, way.ray.At(distance), way.intensity});
  // What the room stops, or what has used up its range, has its segment but meets no surface.
  if (stopped || distance >= way.range) return;

  way.ray.origin = way.ray.At(distance);
  way.range -= distance;
  // Farther on, the ray may meet the same surfaces again; within this distance they still count as
  // just left.
  if (distance > OpticShape::Touching) way.left = {};
  if (met.optic == Nothing) {
    // Refract wants a normal that faces the ray, so the one found on the way out is turned round.
    if (way.inside != Nothing) Refract(way, -out.normal, way.inside, BlockBehind(way));
    return;
  }
  const Optic& optic = optics_[static_cast<size_t>(met.optic)];
  way.left.Add(met.optic);
  const bool front = Dot(way.ray.direction, optic.shape.normal()) < 0;
  switch (optic.kind) {
    case OpticKind::Mirror:
      // The back of a full mirror swallows light, while one that lets some through reflects on
      // both sides.
      if (front || optic.reflects < 1) Reflect(way, met.at.normal, optic);
      break;
    // It comes from the air, as Nearest skips blocks while the ray is inside one.
    case OpticKind::Refractor: Refract(way, met.at.normal, Nothing, met.optic); break;
    case OpticKind::Target:
      if (front) touches.push_back({static_cast<size_t>(met.optic), way.intensity});
      break;
    case OpticKind::Filter:
      if (optic.colour == beam_.colour) Queue(way, FilterPasses);
      break;
    case OpticKind::Blocker: break;
  }
}

// The way keeps its block, so light from a mirror pressed against glass runs back through the
// glass.
void BeamPaths::Reflect(Way way, Vector3 normal, const Optic& mirror) {
  Queue(way, 1 - mirror.reflects);  // what passes hasn't bounced
  if (--way.bounces < 0) return;
  const Vector3 back = LabLight::Mirrored(way.ray.direction, normal).Unit();
  Note(way, normal, back, false, false, mirror.showsAngles);
  way.ray.direction = back;
  way.left = {};
  // The place is worked out from the address, so the mirror must be an element of optics_ and not
  // a copy.
  way.left.Add(static_cast<int>(&mirror - optics_.data()));
  Queue(way, mirror.reflects);
}

// From one block, or the air, into another. The normal faces the ray.
void BeamPaths::Refract(const Way& way, Vector3 normal, int from, int to) {
  bool shows = false, reflects = false;
  Way on = way, back = way;
  on.inside = to;
  back.left = {};
  for (const int block : {from, to}) {
    if (block == Nothing) continue;
    const Optic& optic = optics_[static_cast<size_t>(block)];
    shows = shows || optic.showsAngles;
    reflects = reflects || optic.showsReflected;
    on.left.Add(block);
    // The reflected ray stays on its own side, so only the block it didn't enter is barred to it.
    if (block != from) back.left.Add(block);
  }
  const float before = IndexOf(from), after = IndexOf(to);
  // Between equal indices light goes straight on, without a mark or a reflection.
  if (std::abs(before - after) < Alike) return Queue(on, 1);

  const LabLight::Bent bent = LabLight::Refract(way.ray.direction, normal, before, after);
  if (!bent.passes) {
    // Total reflection takes no strength from the light, so it costs a bounce; otherwise light
    // caught in a block would go round until its range or the segments run out.
    if (--back.bounces < 0) return;
    Note(way, normal, bent.direction, false, true, shows);
    back.ray.direction = bent.direction.Unit();
    return Queue(back, 1);
  }
  // Turned on the way out of a block, so that the mark's normal points outwards there too.
  Note(way, from == Nothing ? normal : -normal, bent.direction, true, false, shows);
  on.ray.direction = bent.direction;
  if (!reflects) return Queue(on, 1);
  // A share of 0.04 is raised to 0.08 and 0.92 goes on, so the two still add up to the whole.
  const float share = std::max(LabLight::Reflected(way.ray.direction, normal, before, after), LeastReflected);
  Queue(on, 1 - share);
  back.ray.direction = LabLight::Mirrored(way.ray.direction, normal).Unit();
  Queue(back, share);
}

void BeamPaths::Note(const Way& way, Vector3 normal, Vector3 out, bool refracted, bool total, bool show) {
  // Marks that aren't shown count towards the limit too.
  if (marks.size() >= MostMarks) return;
  marks.push_back({way.ray.origin, normal, LabLight::AngleToNormal(way.ray.direction, normal),
                   LabLight::AngleToNormal(out, normal), refracted, total,
                   (show || beam_.showsAngles) && way.intensity > ShowsAngles});
}

}  // namespace Quelt::Interactables
