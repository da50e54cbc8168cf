/*
 * Turns the name of ready-made content into an element that stands in the current scene.
 * SpawnObject derives an address and a pose, then Place fills a fresh record with them and hands
 * it to the SceneMaker, which builds the element. The environments' own poses come from the list
 * in templates_, which FetchTemplates fills. Template searches that list without asking the
 * backend, so the fetch has to come first for a listed pose to be used.
 */
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "base/Log.h"
#include "content/spaces/FurnishedSpace.h"

using Quelt::Creator::CreatorEdit;

// An environment's key is its bare name, while an effect called Fire gives Effects/Fire.prefab.
std::string PrefabPhotonSpawnManager::Key(std::string_view name, objectType type) {
  if (name.empty() || type == env) return std::string(name);
  return (type == obj ? "Objects/" : "Effects/") + std::string(name) + ".prefab";
}

// ---- environments

Task<const PrefabPhotonSpawnManager::Templates*> PrefabPhotonSpawnManager::FetchTemplates() {
  if (*templates_) co_return &**templates_;
  auto answer = co_await QueltCreatorApi::Post<Templates>("/UnityEnvironments/getAll", Json(""));
  if (!answer) {
    Log::Warning("[PrefabPhotonSpawnManager] Scene templates not read: " + answer.why);
    // templates_ stays empty here, so the next call asks the backend again.
    co_return nullptr;
  }
  templates_ = std::optional(std::move(*answer));
  co_return &**templates_;
}

// Null for an empty key, for an unknown one and as long as no list has been read. The result
// points into templates_ and is not a copy.
const SceneEnvironementResult* PrefabPhotonSpawnManager::Template(std::string_view key) {
  if (key.empty() || !*templates_) return nullptr;
  auto found = std::ranges::find(**templates_, key, &SceneEnvironementResult::identifier);
  return found == (*templates_)->end() ? nullptr : &*found;
}

// ---- placing

Quelt::Editing::EditPose PrefabPhotonSpawnManager::PoseOf(const std::string& address, objectType type) {
  constexpr float Ahead = 3;  // metres
  if (const SceneEnvironementResult* known = type == env ? Template(address) : nullptr)
    return {known->Position(), known->Rotation(), known->Scale()};
  Quelt::Editing::EditPose pose{{}, {}, One};
  if (const Node* eye = QueltViewer::Eye()) {
    pose.Position = eye->position() + eye->forward() * Ahead;
    if (type == env) pose.Position.y = 1;
    // Raised along the viewer's own up direction, which tilts with the head, and not along the
    // world's.
    if (type == obj) pose.Position = pose.Position + eye->rotation() * Up;
    if (type == effect) pose.Position = CreatorEdit::Floor(pose.Position);  // no fire burns in the air
  }
  return pose;
}

Task<Ref<RuntimeMadeObject>> PrefabPhotonSpawnManager::Place(std::string address, std::string name,
                                                             Quelt::Editing::EditPose pose, std::string properties) {
  auto record = std::make_shared<TPDocument>();
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (maker && maker->myTP) record->idScene = maker->myTP->Id;
  record->Id = "0";
  record->randomNumber = QueltObjectRecord::FreshNumber();
  record->Type = "UnityObject";
  record->Added = "1";
  record->Titre = std::move(name);
  record->Description = address;
  record->gravity = false;
  if (std::ranges::count(FurnishedSpace::Names(), address)) record->isTrigger = false;  // a building has walls
  record->isActive = true;
  record->properties = std::move(properties);
  QueltObjectRecord::SetPose(*record, pose);
  Ref<RuntimeMadeObject> made;
  // Without a maker, made stays null and the call ends in one of the two failures below.
  if (maker) made = co_await maker->PlaceNew(record);
  if (!made && !SceneMakers::IncludesMe()) co_return nullptr;  // which was said
  if (!made) {
    Log::Warning("[PrefabPhotonSpawnManager] No prefab for '" + address + "'; nothing spawned.");
    Quelt::UI::QueltToasts::ShowKey("objects.unavailable", Quelt::UI::ToastKind::Warning);
    co_return nullptr;
  }
  // Selecting runs on its own; the caller gets the element without waiting for it.
  CreatorEdit::SelectNew(made).Forget();
  co_return made;
}

Task<Ref<RuntimeMadeObject>> PrefabPhotonSpawnManager::SpawnObject(std::string objectName, objectType type,
                                                                   std::string prefabname) {
  std::string address = type == env ? objectName : (type == obj ? "Objects/" : "Effects/") + objectName;
  // Worked out in a statement of its own, because the next one moves address away.
  const auto pose = PoseOf(address, type);
  return Place(std::move(address), std::move(prefabname), pose);
}
