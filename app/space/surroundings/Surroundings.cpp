/*
 * Brings a furnished space into the room and makes it solid. Each space's name has a template
 * whose component waits for the plan, which a worker reads and a map keeps for the run. Once it is
 * there, the space is drawn, the lighting is told, and walls, furniture and movable pieces get
 * colliders. Only then does Stands go out, so listeners find a finished building. Here and Coming
 * tell the rest of the program which one stands and which is on its way.
 */
#include "app/space/surroundings/Surroundings.h"

#include <map>
#include <set>

#include "app/interface/cover/RoomOpening.h"
#include "app/network/NetView.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/moving/SqueezePast.h"
#include "app/people/players/LetsNamesPast.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/surroundings/QueltHeadsetSurfaces.h"
#include "app/space/surroundings/RoomLight.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Environment.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"
#include "engine/shapes/MeshShape.h"

using Space = std::shared_ptr<const FurnishedSpace>;

namespace {

// Keeps the task, not the space, so that whoever asks while a reading is still going on shares it.
// A reading that failed stays as null for the run.
PerRun<std::map<std::string, Task<Space>>> prepared;

// Runs on a worker. An unknown name gives null without a word, as it may be no building of ours; a
// known one that can't be read gives null and a warning.
Space Read(const std::string& name) {
  std::vector<std::string> known = FurnishedSpace::Names();
  if (std::find(known.begin(), known.end(), name) == known.end()) return nullptr;
  auto space = std::make_shared<FurnishedSpace>();
  std::string wrong = FurnishedSpace::Read(name, *space);
  if (wrong.empty()) return space;
  Log::Warning("[Surroundings] " + wrong);
  return nullptr;
}

// It stops people, in headsets too, but not the camera behind them.
void HideWall(Node& wall) {
  wall.Add<UnseenWall>();
  wall.layer = static_cast<uint8_t>(Layers::Number("NotInMap"));
}

// A box that stops people, or a ramp: then its upper side runs from the lower edge to the upper one.
void AddWall(Node& parent, const FurnishedSpace::Wall& wall) {
  constexpr float Thickness = 0.2f;  // metres
  Vector3 size = wall.bounds.size(), center = wall.bounds.center();
  Node& node = parent.AddChild(wall.name);
  if (wall.unseen) HideWall(node);
  if (wall.name.starts_with("door leaf")) node.Add<LetsPast>();
  if (wall.name.starts_with("glass")) node.Add<LetsNamesPast>();
  if (wall.rises == Vector3{}) {
    node.Add<Collider>([&](Collider& made) { made.SetBox(center, size); });
    return;
  }
  // The longer way of a ramp is the one it rises along. With size {4, 1, 2} and rises {1, 0, 0},
  // the slope is {4, 1, 0}, and the box becomes 2 wide, 0.2 thick and about 4.12 long, turned so
  // that its length follows the slope.
  bool alongX = wall.rises.x != 0;
  Vector3 slope = wall.rises * (alongX ? size.x : size.z) + Up * size.y;
  node.SetLocalPose(center, Quaternion::Looking(slope), One);
  node.Add<Collider>([&](Collider& made) {
    // Lowered by half its thickness, so that the upper face, not the middle of the box, lies on
    // the slope.
    made.SetBox(Up * (-Thickness / 2), {alongX ? size.z : size.x, Thickness, slope.Length()});
  });
}

// The land goes on, what carries people doesn't.
void FenceIn(Node& parent, const Bounds& lawn) {
  constexpr float High = 4, Wide = 0.5f;  // metres
  // The fence begins at the top of the lawn and lies inside its edge. A lawn of 20 by 30 gets two
  // boxes 30 long and two 20 long, each 4 high and 0.5 wide, which overlap in the corners.
  const Vector3 from{lawn.min.x, lawn.max.y, lawn.min.z}, to = lawn.max + Up * High;
  for (const auto& [a, b] : {std::pair{from, Vector3{from.x + Wide, to.y, to.z}},
                             {Vector3{to.x - Wide, from.y, from.z}, to},
                             {from, Vector3{to.x, to.y, from.z + Wide}},
                             {Vector3{from.x, from.y, to.z - Wide}, to}}) {
    FurnishedSpace::Wall end{.name = "end of the lawn", .unseen = true};
    end.bounds.Add(a);
    end.bounds.Add(b);
    AddWall(parent, end);
  }
}

// A twelve-sided tube around its own centre, without lids; it is oval where x and z differ.
// Corners come in pairs, the upper at 2i and the lower at 2i + 1. The remainder closes the ring:
// for side 11, next is 0, and the faces are 22, 23, 0 and 0, 23, 1.
std::shared_ptr<MeshShape> Round(Vector3 size) {
  constexpr uint32_t Sides = 12;
  std::vector<Vector3> corners;
  std::vector<uint32_t> faces;
  for (uint32_t i = 0; i < Sides; ++i) {
    const float turn = 2 * Pi * static_cast<float>(i) / Sides;
    const Vector3 rim{std::cos(turn) * size.x / 2, size.y / 2, std::sin(turn) * size.z / 2};
    corners.insert(corners.end(), {rim, rim - Up * size.y});
    const uint32_t next = (i + 1) % Sides;
    faces.insert(faces.end(), {2 * i, 2 * i + 1, 2 * next, 2 * next, 2 * i + 1, 2 * next + 1});
  }
  return MeshShape::Of(std::move(corners), std::move(faces));
}

constexpr float EyesHigh = 1.2f;

// Chairs, stools and plants in pots, not tables and shelves.
bool IsLight(Vector3 size) {
  constexpr float Wide = 0.75f, High = 0.95f;  // metres
  return std::max(size.x, size.z) <= Wide && size.y <= High;
}

void AddThing(Node& parent, const FurnishedSpace::Thing& thing) {
  Node& node = parent.AddChild(thing.name);
  node.SetLocalPose(thing.center, Quaternion::Euler({0, thing.heading, 0}), One);
  // The camera looks over low furniture, and past plants and lamps. A board on a bench also stops light.
  constexpr float BoardThick = 0.1f;  // metres
  // A board 0.05 deep and 0.4 high stays in the way of rays, although it is lower than the eyes.
  const bool isBoard = std::min(thing.size.x, thing.size.z) < BoardThick;
  if (thing.round || (thing.size.y < EyesHigh && !isBoard))
    node.layer = static_cast<uint8_t>(Layers::Number("Ignore Raycast"));
  // Has to come after the layer above, since it sets one too: unseen things end in NotInMap,
  // however low they are.
  if (thing.unseen) HideWall(node);
  if (IsLight(thing.size) && !thing.unseen) node.Add<LetsPast>();
  node.Add<Collider>([&](Collider& made) {
    if (thing.round)
      made.SetMesh(Round(thing.size), true);
    else
      made.SetBox({}, thing.size);
  });
}

// Its box, as it is drawn.
void AddPiece(Node& piece) {
  // Only direct children count, and their mesh bounds are taken as the piece's own, which holds as
  // long as the parts have no pose of their own. A piece that draws nothing gets no collider.
  Bounds area;
  for (const Node* part : piece.children()) {
    if (const auto* drawn = part->Get<MeshRenderer>()) area.Add(drawn->mesh()->bounds);
  }
  if (area.Empty()) return;
  if (area.size().y < EyesHigh) piece.layer = static_cast<uint8_t>(Layers::Number("Ignore Raycast"));
  piece.Add<Collider>([&](Collider& made) { made.SetBox(area.center(), area.size()); });
}

}  // namespace

Task<Space> Surroundings::Prepare(std::string name) {
  // An empty task means that nobody has asked for this name yet. The reference stays good, as a
  // map doesn't move its entries.
  Task<Space>& reading = prepared.Get()[name];
  if (!reading) reading = Workers::Run([name] { return Read(name); });
  return reading;
}

void Surroundings::AddTemplates() {
  for (const std::string& name : FurnishedSpace::Names()) {
    Templates::Add(name, [name](Node& root) {
      root.Add<NetView>();
      root.Add<Body>([](Body& body) { body.SetKinematic(true); });
      ElementTemplates::MakeElement(root);
      root.Add<Surroundings>([&](Surroundings& made) { made.identifier = name; });
    });
  }
}

// The room opens when it stands.
Task<> Surroundings::Open() {
  // Lives until the coroutine ends, so it also covers the wait for the plan and, if there is one,
  // the building.
  const RoomOpening::Wait wait("environment(s)");
  Coming = this;
  space_ = co_await Prepare(identifier);
  // Another one may have begun during the wait; its mark must stay. This one may also have been
  // taken away meanwhile, and then nothing is built.
  if (Coming == this) Coming = nullptr;
  if (!Ended() && space_) Show();
}

void Surroundings::Show() {
  // Cleared before the space writes its own, so that nothing of the former surroundings shines
  // through.
  Environment::Now() = {};
  space_->Show(node());
  Here = this;  // whoever hears that it stands looks for it
  RoomLight::SpaceStands(node().Below<Light>());
  // Runs before MakeSolid adds its nodes, which mark themselves as parts of the building.
  for (Node* group : node().children()) {
    const bool isRoof = group->name == "overhead";
    group->Add<PartOfBuilding>().isWall = group->name == "building" || isRoof;
    if (!isRoof) continue;  // from above, one wants to see what is below it
    for (const MeshRenderer* part : group->AllBelow<MeshRenderer>())
      part->node().layer = static_cast<uint8_t>(Layers::Number("NotInMap"));
  }
  SmoothForHeadset(node(), *space_);
  MakeSolid(node(), *space_);
  Stands->operator()(*this);
}

void Surroundings::SmoothForHeadset(Node& shown, const FurnishedSpace& space) {
  shown.Add<QueltHeadsetSurfaces>([&](QueltHeadsetSurfaces& made) {
    // Many meshes share a material; each is listed once.
    std::set<const Material*> seen;
    for (const MeshRenderer* part : shown.AllBelow<MeshRenderer>()) {
      for (const Own<Material>& material : part->materials) {
        if (!material || !seen.insert(material.Get()).second) continue;
        if (auto smoothness = space.SmoothnessInHeadset(material->name)) {
          made.surfaces.push_back({.material = material, .smoothness = *smoothness});
        }
      }
    }
  });
}

void Surroundings::MakeSolid(Node& shown, const FurnishedSpace& space) {
  Node& walls = shown.AddChild("Walls");
  walls.Add<PartOfBuilding>();
  for (const FurnishedSpace::Wall& wall : space.Walls()) {
    AddWall(walls, wall);
    if (wall.name == "lawn") FenceIn(walls, wall.bounds);
  }
  Node& furniture = shown.AddChild("Furniture");
  furniture.Add<PartOfBuilding>().isWall = false;
  // Things of an arrangement hang below the drawn group of that name, so they come and go with it.
  // That group must exist.
  for (const FurnishedSpace::Thing& thing : space.Furniture())
    AddThing(thing.arrangement.empty() ? furniture : *shown.Child(thing.arrangement), thing);
  if (const Node* moving = shown.Child(FurnishedSpace::Moving)) {
    for (Node* piece : moving->children()) AddPiece(*piece);
  }
}

// Several pieces may bear the same name, so all are given. Empty where the space has no movable
// ones.
std::vector<Node*> Surroundings::Pieces(std::string_view name) const {
  std::vector<Node*> found;
  const Node* moving = node().Child(FurnishedSpace::Moving);
  if (!moving) return found;
  std::ranges::copy_if(moving->children(), std::back_inserter(found),
                       [&](const Node* one) { return one->name == name; });
  return found;
}

std::vector<FurnishedSpace::Place> Surroundings::Arrivals() const {
  return space_ ? space_->Places("spawn") : std::vector<FurnishedSpace::Place>();
}
