#include "app/space/room/Surroundings.h"

#include <map>

#include "app/entry/content/PersistentLoadingCamera.h"
#include "app/entry/content/QueltSceneWarmer.h"
#include "app/entry/entering/QueltLoadingCover.h"
#include "app/entry/session/TPSaver.h"
#include "app/space/elements/SceneMaker.h"
#include "app/space/room/OpenGround.h"
#include "base/Workers.h"
#include "engine/physics/Collider.h"
#include "engine/render/Environment.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoadingCover;
using Space = std::shared_ptr<const FurnishedSpace>;

namespace {

PerRun<std::map<std::string, Task<Space>>> prepared;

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
  Vector3 slope = wall.rises * (alongX ? size.x : size.z) + Up * size.y;
  node.SetLocalPose(center, Quaternion::Looking(slope), One);
  node.Add<Collider>([&](Collider& made) {
    made.SetBox(Up * (-Thickness / 2), {alongX ? size.z : size.x, Thickness, slope.Length()});
  });
}

}  // namespace

Task<Space> Surroundings::Prepare(std::string name) {
  Task<Space>& reading = prepared.Get()[name];
  if (!reading) reading = Workers::Run([name] { return Read(name); });
  return reading;
}

void Surroundings::OnCreate() { BuildOpenGround(node()); }

void Surroundings::OnStart() {
  TPSaver* chosen = TPSaver::Instance.Get().Get();
  if (own.empty() && (!chosen || chosen->sceneID <= 0)) return Settle();
  QueltLoadingCover::Hold("boot.preparing");
  QueltLoadingCover::Progress(-1);
  Open().Forget();
}

void Surroundings::OnLateFrame() {
  if (!ready_ || furnishing_) QueltLoadingCover::Keep();
}

// Somebody went home before it stood: the cover now belongs to that way.
void Surroundings::OnDisable() {
  if ((!ready_ || furnishing_) && PersistentLoadingCamera::CoverUp()) QueltLoadingCover::Show("loading.leaving");
}

Task<std::optional<TP>> Surroundings::Details() {
  int scene = TPSaver::Instance.Get()->sceneID;
  std::optional<TP> details = QueltSceneWarmer::TakeHandOff(scene);
  if (details) co_return details;
  QueltSceneWarmer::Details fetched = co_await QueltSceneWarmer::Fetch(scene);
  co_return fetched ? std::optional(std::move(*fetched)) : std::nullopt;
}

Task<> Surroundings::Open() {
  std::optional<TP> details;
  if (own.empty()) details = co_await Details();
  std::string wanted = details ? details->environnementUnity.identifier.value_or("") : own;
  Space space = co_await Prepare(wanted);
  if (!Ended() && space) Show(space), identifier = wanted;
  if (Ended()) co_return;
  furnishing_ = true;
  Settle();
  if (Ref<SceneMaker> maker = SceneMaker::Instance.Get(); maker && details) {
    maker->UseDetails(std::move(*details));
    while (!Ended() && maker && !maker->IsSceneFullyLoaded) co_await NextFrame();
  }
  furnishing_ = false;
  if (!Ended()) QueltLoadingCover::Drop();
}

void Surroundings::Settle() {
  ready_ = true;
  opened();
}

void Surroundings::Show(Space space) {
  for (Node* child : std::vector<Node*>(node().children().begin(), node().children().end())) DestroyNow(*child);
  Environment::Now() = {};
  space_ = space;
  space_->Show(node());
  Node& walls = node().AddChild("Walls");
  for (const FurnishedSpace::Wall& wall : space_->Walls()) AddWall(walls, wall);
}

std::vector<FurnishedSpace::Place> Surroundings::Arrivals() const {
  std::vector<FurnishedSpace::Place> places = space_ ? space_->Places("spawn") : std::vector<FurnishedSpace::Place>();
  return places.empty() ? std::vector{FurnishedSpace::Place{}} : places;
}
