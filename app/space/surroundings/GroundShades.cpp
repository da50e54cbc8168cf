#include "app/space/surroundings/GroundShades.h"

#include <algorithm>
#include <cstring>

#include "app/interface/kit/EditMarks.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/people/pointing/Presence.h"
#include "base/AlongGround.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

namespace {

constexpr double Still = 0.3;          // seconds
constexpr int AtOnce = 6;              // things that are measured in one frame
constexpr size_t Turns = 16;           // frames within which one notices that a thing was taken
constexpr float Lift = 0.004f;         // metres above the ground
constexpr float Flat = 0.02f;          // lower things are rugs and sheets
constexpr float LowPart = 0.1f;        // of its height, in which a thing touches the ground
constexpr size_t MostCorners = 20000;  // of a mesh: of finer ones, every second or third is looked at
constexpr float MostWide = 5;          // larger ones are ground themselves
constexpr float Gap = 0.03f;           // metres; how far above the ground a thing may end
constexpr float MostMargin = 0.25f;    // how far a spot reaches beyond its thing
constexpr float ThinMargin = 0.12f;    // and at least beyond a high thin one

}  // namespace

void GroundShades::OnCreate() {
  drawn_ = node().Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Make<Mesh>("GroundShades"));
    QueltBlobShadow::Paint(made);
    made.SetEnabled(false);
  });
}

void GroundShades::OnLateFrame() {
  const double now = Clock::RealTime();
  bool changed = false;
  if (std::exchange(version_, RuntimeMadeObject::ContentVersion.Get()) != version_) {
    List();
    changed = true;
  }
  int measures = AtOnce;
  const auto turn = static_cast<size_t>(Clock::Frame()) % Turns;
  for (size_t i = 0; i < things_.size(); ++i) {
    Thing& thing = things_[i];
    if (!thing.element) continue;
    const Node& node = thing.element->node();
    const bool asks = i % Turns == turn || thing.element->isMeshVisible != thing.seen;
    const bool seen = asks ? Presence::Of(node) == Presence::Here : thing.seen;
    // Byte by byte, as it is looked at for each thing in each frame.
    if (seen != thing.seen || std::memcmp(&node.world(), &thing.place, sizeof thing.place) != 0) {
      thing.place = node.world();
      thing.seen = seen;
      thing.since = now;
      thing.measured = false;
      thing.look = 0;
      changed |= thing.spot.has_value();
      thing.spot.reset();
    } else if (!thing.measured && now - thing.since > Still && measures-- > 0) {
      thing.measured = true;
      const bool had = thing.spot.has_value();
      thing.spot = seen ? Measure(thing) : std::nullopt;
      changed |= had || thing.spot;
    }
  }
  if (changed) Draw();
}

// Something has come, gone, or looks different now: all are measured again, and keep their spots until then.
void GroundShades::List() {
  const std::vector<Thing> before = std::exchange(things_, {});
  auto next = before.begin();  // both lists are in the order in which things came
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    const auto known = std::find_if(next, before.end(), [&](const Thing& thing) { return thing.element == element; });
    Thing thing;
    if (known != before.end()) {
      thing = *known;
      next = known + 1;
    }
    thing.element = element;
    thing.measured = false;
    thing.since = Clock::RealTime();
    things_.push_back(std::move(thing));
  }
}

// None under what hangs, lies flat or throws no shadow, and under people, who have their own.
std::optional<GroundShades::Spot> GroundShades::Measure(Thing& thing) {
  const RuntimeMadeObject& element = *thing.element;
  const Node& node = element.node();
  if (element.env || element.isSceneEnvironment || node.Below<QueltBlobShadow>()) return {};
  std::vector<const MeshRenderer*> parts;
  size_t look = 1;
  for (const MeshRenderer* part : node.AllBelow<MeshRenderer>(false)) {
    if (!part->enabled() || part->shadows == Shadows::Off || !part->mesh()) continue;
    if (part->node().Above<EditExcludeFromBounds>() || !RuntimeMadeObject::Holds(node, *part)) continue;
    parts.push_back(part);
    look = look * 31 + std::hash<const Mesh*>()(part->mesh().Get()) + part->mesh()->version();
  }
  if (std::exchange(thing.look, look) != look) thing.sole = SoleOf(node, parts);
  if (!thing.sole) return {};
  Spot spot = *thing.sole;
  const auto under = [&](Vector3 place) {
    return Physics::Nearest({place + Up * Gap, -Up}, 2 * Gap, {Physics::Filter::All, Physics::Filter::Pass},
                            [&](const Collider& one) { return !one.node().IsBelow(node); });
  };
  const std::optional<Physics::Hit> ground = under(spot.middle);
  if (!ground) return {};
  // Around a rail on a wall, it would hang in the air.
  for (const Vector3 half : {spot.along, spot.aside}) {
    const Vector3 beyond = half * (1 + spot.Margin() / 2 / std::max(half.Length(), 0.001f));
    if (!under(spot.middle + beyond) && !under(spot.middle - beyond)) return {};
  }
  spot.middle.y = std::max(spot.middle.y, ground->point.y) + Lift;
  return spot;
}

// Posts and signs are thin, but high: what they take of the light doesn't end at their edges.
float GroundShades::Spot::Margin() const {
  return std::clamp(1.2f * std::min(along.Length(), aside.Length()), std::min(0.02f + 0.15f * height, ThinMargin),
                    MostMargin);
}

// A tree stands on its trunk, a chair on its legs.
std::optional<GroundShades::Spot> GroundShades::SoleOf(const Node& node,
                                                       const std::vector<const MeshRenderer*>& parts) {
  const Quaternion turn = Quaternion::Looking(HeadingOf(node.forward()));
  const Matrix4 frame = Matrix4::Pose(node.position(), turn), into = frame.Inverse();
  const auto each = [&](auto see) {
    for (const MeshRenderer* part : parts) {
      const Matrix4 place = into * part->node().world();
      const std::vector<Vector3>& corners = part->mesh()->positions;
      for (size_t i = 0, step = 1 + corners.size() / MostCorners; i < corners.size(); i += step)
        see(place.Point(corners[i]));
    }
  };
  Bounds box, sole;
  each([&](Vector3 corner) { box.Add(corner); });
  if (box.size().y < Flat) return {};
  const float low = box.min.y + std::max(Flat, LowPart * box.size().y);
  each([&](Vector3 corner) {
    if (corner.y <= low) sole.Add(corner);
  });
  const Vector3 size = sole.size();
  if (std::max(size.x, size.z) > MostWide) return {};
  return Spot{frame.Point({sole.center().x, box.min.y, sole.center().z}), turn * Forward * (size.z / 2),
              turn * Right * (size.x / 2), box.size().y};
}

// Each spot is darkest below its thing and fades out around it: nine fields, with the picture's middle in the middle
// one.
void GroundShades::Draw() {
  const Own<Mesh>& mesh = drawn_->mesh();
  mesh->positions.clear();
  mesh->normals.clear();
  std::vector<Vector2> picture;
  std::vector<uint32_t> triangles;
  for (const Thing& thing : things_) {
    if (!thing.element || !thing.spot) continue;
    const Spot& spot = *thing.spot;
    const float length = spot.along.Length(), width = spot.aside.Length();
    const float margin = spot.Margin();
    const auto first = static_cast<uint32_t>(mesh->positions.size());
    for (const int row : {-2, -1, 1, 2}) {
      for (const int column : {-2, -1, 1, 2}) {
        const auto at = [&](int step, float half) {
          return (step < 0 ? -1.0f : 1.0f) * (std::abs(step) == 1 ? 0.8f : 1 + margin / std::max(half, 0.001f));
        };
        mesh->positions.push_back(spot.middle + spot.along * at(row, length) + spot.aside * at(column, width));
        mesh->normals.push_back(Up);
        const auto seen = [](int step) { return 0.5f + (step < 0 ? -0.5f : 0.5f) * (std::abs(step) == 1 ? 0.32f : 1); };
        picture.push_back({seen(column), seen(row)});
      }
    }
    for (uint32_t field = 0; field < 9; ++field) {
      const uint32_t corner = first + field / 3 * 4 + field % 3;
      triangles.insert(triangles.end(), {corner, corner + 4, corner + 1, corner + 1, corner + 4, corner + 5});
    }
  }
  drawn_->SetEnabled(!triangles.empty());
  if (triangles.empty()) return;
  mesh->uv[0] = picture;
  mesh->SetTriangles(std::move(triangles));
  mesh->Changed();
}
