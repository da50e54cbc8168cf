// Elements that show a model: its file, its import, and what people bump into.
#include "app/entry/content/CacheSystem.h"
#include "app/entry/content/GlbScenes.h"
#include "app/entry/content/Link.h"
#include "app/entry/content/MemoryOptimizer.h"
#include "app/interface/messages/QueltToasts.h"
#include "app/space/elements/ElementPhysics.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/SceneMaker.h"
#include "base/Log.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace {

SceneMaker* Maker() { return SceneMaker::Instance.Get().Get(); }

}  // namespace

// ---- its file

void RuntimeMadeObject::StartContent(std::vector<std::string> links) {
  CacheSystem* files = CacheSystem::Instance.Get().Get();
  if (spawnedLink.empty() || !files) return;
  // With the file here already, a model of the same link in the scene lets this one be built at
  // once from its import. Without such a model it takes its turn in the queue.
  if (files->doesModelExist(spawnedLink)) {
    SpawnedObject* same = Maker() ? Maker()->findObjectByLink(spawnedLink) : nullptr;
    if (!same || !same->model) return AddToObjectSpawnQueue();
    Maker()->NoteDirectSpawn(*this);
    return CreateObject();
  }
  std::erase(links, "");
  files->DownloadObject({.links = std::move(links),
                         .callback = {this, &RuntimeMadeObject::AddToObjectSpawnQueue},
                         .callbackfail = {this, &RuntimeMadeObject::OnFailedToDownloadObject}});
}

void RuntimeMadeObject::OnFailedToDownloadObject(const std::string& why) {
  if (why != CacheSystem::CancelledReason) Log::Error("[RuntimeMadeObject] " + myName + ": " + why);
  if (Maker()) Maker()->NoteDirectSpawn(*this), Maker()->RemoveObjectFromQueue(*this);  // nobody waits for it
}

// ---- importing it

void RuntimeMadeObject::CreateModel() {
  CacheSystem* files = CacheSystem::Instance.Get().Get();
  std::string path = files ? files->isFileExists(spawnedLink) : "";
  // Without a file it counts as built with nothing in it, so that its place in the queue becomes
  // free.
  if (path.empty()) return Built();
  if (isSpawnInFlight) return;
  SpawnedObject* same = Maker() ? Maker()->findObjectByLink(spawnedLink) : nullptr;
  if (same && !same->model) same = nullptr;
  // Only a fresh import depends on the extension: "chair.obj" is refused unless the scene already
  // has a model of that link whose import can be used again.
  if (!same && Link::Extension(path) != ".glb") {
    SayModelFailed("'" + Link::LastPart(path) + "' is no model that can be shown");
    return Built();
  }
  isSpawnInFlight = true;
  LoadModel(path, same ? same->gltfImporter : nullptr).Forget();
}

Task<> RuntimeMadeObject::LoadModel(std::string path, Own<Model> import) {
  SceneMaker* maker = Maker();
  if (!import) {
    import = Model::Load(path, {.unbroken = maker && !maker->IsSceneFullyLoaded, .pictures = MemoryOptimizer::ModelPictures()});
    co_await import->task();
    // The element can be gone after the wait, and nothing of it may be touched then.
    if (Ended()) co_return;
  }
  // Cleared before the retry below, or CreateModel would return at once when the file has come
  // again.
  isSpawnInFlight = false;
  // A damaged file that the cache drops is fetched anew. Built comes first, so the queue goes on
  // during the download; AddToObjectSpawnQueue brings the element back when the file is here.
  if (Ref<CacheSystem> files = CacheSystem::Instance.Get(); !import->problem.empty() && files && files->DropDamaged(spawnedLink)) {
    Built();
    co_return StartContent({spawnedLink});
  }
  Node* model = QUELT::GlbTools::GlbScenes::Instantiate(import.Get(), &node());
  if (!model) {
    SayModelFailed(import->problem.empty() ? "there is nothing in it" : import->problem);
    co_return Built();
  }
  model->SetLayers(static_cast<uint8_t>(Layers::Number("Grabbable")));
  model->SetLocalPosition({});
  model->SetActive(true);
  // Asked for again, since the maker may have gone while the import ran. The entry made here is
  // what findObjectByLink can hand to later elements with this link, which then share the import
  // instead of loading the file once more.
  if (maker = Maker(); maker) {
    auto loaded = Make<SpawnedObject>();
    loaded->apiID = objectApiID;
    loaded->model = *model;
    loaded->link = spawnedLink;
    loaded->runtimemade = Ref<RuntimeMadeObject>(this);
    loaded->gltfImporter = import;
    maker->AddSpawnedObject(loaded);
  }
  addColliderToParts().Forget();
  Built();
}

void RuntimeMadeObject::SayModelFailed(const std::string& why) {
  Log::Warning("[Model] " + myName + ": " + why);
  // The log gets it on every machine that fails, the message goes only to the one whose element it
  // is.
  if (pv && pv->IsMine()) {
    QueltToasts::ShowKeyWith("world.model.failed", ToastKind::Warning, {myName.empty() ? "?" : myName});
  }
}

// ---- what people bump into

// Hidden elements get theirs too: somebody may show them later.
Task<> RuntimeMadeObject::addColliderToParts() {
  co_await Seconds(0.5f);
  if (Ended()) co_return;
  ChildRec();
  co_await Seconds(0.5f);
  if (Ended()) co_return;
  if (auto* body = node().Get<ElementPhysics>()) body->Settle();
}

void RuntimeMadeObject::ChildRec() {
  for (Renderer* part : node().AllBelow<Renderer>()) {
    const Own<Mesh>& mesh = part->mesh();
    if (!mesh) continue;
    // The old collider goes at once and not later, so that a second run doesn't leave two on the
    // part.
    if (auto* old = part->node().Get<Collider>()) DestroyNow(*old);
    part->node().Add<Collider>([&](Collider& made) {
      Vector3 size = mesh->bounds.size();
      // Flat parts get a box with some thickness instead of a mesh. A sheet of 2 x 0.001 x 1 has
      // longest 2 and least 0.02; its 0.001 is under the limit of 0.002, so it is flat and its box
      // becomes 2 x 0.02 x 1.
      float longest = std::max({size.x, size.y, size.z}), least = std::max(0.005f, 0.01f * longest);
      bool flat = std::min({size.x, size.y, size.z}) <= 0.001f * longest;
      if (isBoxCollider || flat) made.SetBox(mesh->bounds.center(), {std::max(size.x, least), std::max(size.y, least), std::max(size.z, least)});
      else made.SetMesh(mesh->Solid(), true);
      made.SetTrigger(isTrigger);
    });
    part->node().layer = static_cast<uint8_t>(Layers::Number("Grabbable"));
  }
}
