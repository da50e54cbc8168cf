/*
 * Lays out kit pieces from a space's plan and makes networked copies of them on request. Shapes
 * are built once per model from a JSON description and shared by the pieces and by elements made
 * from the templates. The content key, folder plus model, ties it together: AddTemplates registers
 * models under such paths, SpawnCopy writes the key into the record, and IsHandedOut compares it
 * with the pieces in Kit.
 */
#include "app/classroom/props/ObjectGrabCopy.h"

#include "app/blocks/language/SceneTargets.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/Random.h"
#include "content/spaces/PlanShape.h"
#include "engine/bundles/Resources.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

namespace {

constexpr const char* Models[] = {"building block", "weight", "beaker", "flask", "cylinder", "tube rack"};

const Json& Pieces() {
  static PerRun<Json> pieces;
  // After a failed read an empty object is kept, which isn't null, so the error is logged once and
  // the file isn't read again. Models then have no shape.
  if (!pieces->is_null()) return *pieces;
  const Reading<Json> read = ReadJson(Resources::ReadText("kits/pieces").value_or(""));
  if (!read) Log::Error("[ObjectGrabCopy] " + read.why);
  return *pieces = read ? *read : Json::object();
}

struct Drawn {
  Own<Mesh> mesh;
  Own<Material> material;
};

// All copies share their shapes.
const std::vector<Drawn>& ShapeOf(const std::string& model) {
  static PerRun<std::map<std::string, std::vector<Drawn>>> made;
  std::vector<Drawn>& shape = (*made)[model];
  // An unknown model leaves an empty list, and Draw then adds neither parts nor a collider.
  if (!shape.empty() || !Pieces().contains("objects") || !Pieces()["objects"].contains(model)) return shape;
  // Works on a copy, because the plan is replaced by one that holds just this model, while the
  // materials and objects beside it are still needed.
  Json plan = Pieces();
  plan["plan"] = {{"kit", Json::array({{{"use", model}}})}};
  for (const SpacePlan::Surface& surface : SpacePlan(plan).Build())
    shape.push_back(
        {PlanShape::MakeMesh(surface, model), PlanShape::MakeMaterial(plan["materials"][surface.material])});
  return shape;
}

void Draw(Node& node, const std::string& model) {
  Bounds area;
  for (const Drawn& drawn : ShapeOf(model)) {
    Node& part = node.AddChild(drawn.mesh->name);
    part.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(drawn.mesh);
      renderer.SetMaterial(drawn.material);
    });
    // One box around the corners of all parts serves as the collider, rather than one for each
    // part.
    for (const Vector3 corner : drawn.mesh->positions) area.Add(corner);
  }
  if (!area.Empty()) node.Add<Collider>([&](Collider& made) { made.SetBox(area.center(), area.size()); });
}

}  // namespace

void ObjectGrabCopy::AddTemplates() {
  for (const char* model : Models)
    ElementTemplates::AddAt("PhysicsLabPrefabs/" + std::string(model),
                            [model = std::string(model)](Node& element) { Draw(element, model); });
}

void ObjectGrabCopy::AddPieces(const Surroundings& ground, Node& parent) {
  for (const char* places : {"kit", "dispensers"}) {
    for (const FurnishedSpace::Place& place : ground.Plan()->Places(places)) {
      // Stays hidden until its pose, shape and model name are set.
      Node& piece = parent.AddHiddenChild(place.what);
      piece.SetLocalPose(place.position, Quaternion::Around(Up, place.heading), One);
      Draw(piece, place.what);
      piece.Add<ObjectGrabCopy>([&](ObjectGrabCopy& made) { made.objectPrefab = place.what; });
      piece.SetActive(true);
    }
  }
}

std::string ObjectGrabCopy::CopyKey() const {
  // With the default folder, a beaker gives "PhysicsLabPrefabs/beaker". Another folder gives a key
  // that AddTemplates doesn't register.
  return objectPrefab.empty() ? "" : addressablesFolder + "/" + objectPrefab;
}

Task<Ref<RuntimeMadeObject>> ObjectGrabCopy::SpawnCopy(Vector3 at, Quaternion rotation) {
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (CopyKey().empty() || !maker || !Multiplayer::InRoom()) co_return nullptr;
  auto record = std::make_shared<TPDocument>();
  record->Id = "0";
  record->randomNumber = QueltObjectRecord::FreshNumber();
  record->Type = "UnityObject";
  record->Added = "1";
  record->Titre = node().name + "(clone" + std::to_string(Random::Shared().Whole(10000, 99999999)) + ")";
  // This is the mark by which IsHandedOut later knows the copy, so it must stay equal to the
  // piece's CopyKey.
  record->Description = CopyKey();
  record->gravity = useGravity;
  // A piece without gravity gives a kinematic copy, which forces don't move, so it stays where it
  // is put.
  record->kinematic = !useGravity;
  record->grabbable = record->distanceGrabbable = true;  // whoever puts it down may take it again
  record->isTrigger = isTrigger;
  record->isActive = true;
  QueltObjectRecord::SetPose(*record, {at, rotation, node().localScale()});
  const Ref<Node> made = co_await maker->SpawnSavedElement(record, false, true);
  // The result is empty if no node was made or it lacks a RuntimeMadeObject, so callers must check
  // it even inside a room.
  auto* copy = made ? made->Get<RuntimeMadeObject>() : nullptr;
  if (copy) copy->objectApiID = record->randomNumber.value_or("");
  co_return Ref<RuntimeMadeObject>(copy);
}

void ObjectGrabCopy::TidyUp() {
  // Walks a copy of the list, since deleting elements may change the list itself.
  for (RuntimeMadeObject* element : std::vector(*RuntimeMadeObject::All)) {
    if (element->MadeByPlay() && IsHandedOut(*element))
      SceneTargets::DeleteAsync(Ref<Node>(element->node()), {}).Forget();
  }
}

bool ObjectGrabCopy::IsHandedOut(const RuntimeMadeObject& element) {
  const auto* record = dynamic_cast<const TPDocument*>(element.objectData.get());
  const std::string key = record ? record->Description.value_or("") : "";
  // Compares with the pieces that exist now, so copies are recognised only while a piece of the
  // same model is still in Kit. TidyUp therefore has to run before the pieces are destroyed.
  return !key.empty() &&
         std::ranges::any_of(Kit.Get(), [&](const ObjectGrabCopy* one) { return one->CopyKey() == key; });
}
