/*
 * Reads furnished spaces by name and makes them the surroundings of a world. Prepare starts the
 * reading on a worker and keeps its task under the name; Open waits for that task and then lets
 * Show place the space and the colliders of its walls. AddTemplates registers a template for each
 * known name, whose root carries this component with its identifier filled in. Until a space has
 * been read, Arrivals is empty.
 */
#include "app/space/room/Surroundings.h"

#include <map>

#include "app/entry/rooms/NetView.h"
#include "app/space/elements/SceneMaker.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Environment.h"
#include "engine/scene/Scene.h"

using Space = std::shared_ptr<const FurnishedSpace>;

namespace {

PerRun<std::map<std::string, Task<Space>>> prepared;

// A name that isn't known gives none silently; a known one that can't be read also leaves a
// warning.
Space Read(const std::string& name) {
  std::vector<std::string> known = FurnishedSpace::Names();
  if (std::find(known.begin(), known.end(), name) == known.end()) return nullptr;
  auto space = std::make_shared<FurnishedSpace>();
  std::string wrong = FurnishedSpace::Read(name, *space);
  if (wrong.empty()) return space;
  Log::Warning("[Surroundings] " + wrong);
  return nullptr;
}

// A box that stops people, or a ramp: then its upper side runs from the lower edge to the upper one.
void AddWall(Node& parent, const FurnishedSpace::Wall& wall) {
  constexpr float Thickness = 0.2f;
  Vector3 size = wall.bounds.size(), center = wall.bounds.center();
  Node& node = parent.AddChild(wall.name);
  if (wall.rises == Vector3{}) {
    node.Add<Collider>([&](Collider& made) { made.SetBox(center, size); });
    return;
  }
  bool alongX = wall.rises.x != 0;
  // With rises (1, 0, 0), 4 long and 3 high, the slope is (4, 3, 0) and its length 5. The box is
  // made 5 long and sunk by half its thickness, so that its upper face, not its middle, runs from
  // edge to edge.
  Vector3 slope = wall.rises * (alongX ? size.x : size.z) + Up * size.y;
  node.SetLocalPose(center, Quaternion::Looking(slope), One);
  node.Add<Collider>([&](Collider& made) {
    made.SetBox(Up * (-Thickness / 2), {alongX ? size.z : size.x, Thickness, slope.Length()});
  });
}

}  // namespace

Task<Space> Surroundings::Prepare(std::string name) {
  // The task is kept rather than its result, so asking again during the reading joins it.
  Task<Space>& reading = prepared.Get()[name];
  if (!reading) reading = Workers::Run([name] { return Read(name); });
  return reading;
}

void Surroundings::AddTemplates() {
  for (const std::string& name : FurnishedSpace::Names()) {
    Templates::Add(name, [name](Node& root) {
      root.Add<NetView>();
      root.Add<Body>([](Body& body) { body.SetKinematic(true); });
      root.Add<RuntimeMadeObject>();
      root.Add<Surroundings>([&](Surroundings& made) { made.identifier = name; });
    });
  }
}

// The room opens when it stands.
Task<> Surroundings::Open() {
  const SceneMaker::Awaited awaited(&SceneMaker::PendingEnvironments);
  space_ = co_await Prepare(identifier);
  // The component may have ended during the wait, or the reading may have given none; then nothing
  // is shown.
  if (!Ended() && space_) Show();
}

void Surroundings::Show() {
  // Reset before the space is shown, as a reset afterwards would wipe whatever the space had set.
  Environment::Now() = {};
  space_->Show(node());
  Node& walls = node().AddChild("Walls");
  for (const FurnishedSpace::Wall& wall : space_->Walls()) AddWall(walls, wall);
  Here = Ref<Surroundings>(this);
}

std::vector<FurnishedSpace::Place> Surroundings::Arrivals() const { return space_ ? space_->Places("spawn") : std::vector<FurnishedSpace::Place>(); }
