// What an element shows, by its kind.
#include "app/entry/backend/ApiConnection.h"
#include "app/entry/content/CacheSystem.h"
#include "app/entry/content/GlbScenes.h"
#include "app/entry/content/Link.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/messages/QueltToasts.h"
#include "app/space/elements/ElementText.h"
#include "app/space/elements/QueltElementTraits.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/SavedElements.h"
#include "app/space/elements/SceneMaker.h"
#include "base/Text.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Waits.h"
#include "engine/sound/SoundSource.h"

using namespace Quelt::UI;

namespace {

SceneMaker* Maker() { return SceneMaker::Instance.Get().Get(); }

void MoveToLayer(Node& node, uint8_t layer) {
  node.layer = layer;
  for (Node* child : node.children()) MoveToLayer(*child, layer);
}

void Place(Node& node, const ElementPose& pose) {
  node.SetPosition(SavedElement::Position(pose));
  node.SetRotation(SavedElement::Rotation(pose));
}

}  // namespace

// ---- models: their file first

void RuntimeMadeObject::StartContent(std::vector<std::string> links) {
  CacheSystem* files = CacheSystem::Instance.Get().Get();
  if (spawnedLink.empty() || !files) return;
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
}

void RuntimeMadeObject::AddToObjectSpawnQueue() {
  SceneMaker* maker = Maker();
  if (!maker) return;
  maker->AddTotalObjectsToLoad(1);
  maker->AddObjectToQueue(*this);
}

// ---- building

void RuntimeMadeObject::CreateObject() {
  if (mytype == "myimage") {
    auto* picture = node().Below<SpriteRenderer>();
    auto* backend = ApiConnection::Instance.Get().Get();
    if (!picture || !backend || spawnedLink.empty()) return OnFinishLoadingImages();
    return backend->getCachedImage(spawnedLink, {this, &RuntimeMadeObject::OnFinishLoadingImages}, picture);
  }
  if (mytype == "myaudio") return LoadSound().Forget();
  if (!SavedElement::IsModel(mytype)) return Built();

  CacheSystem* files = CacheSystem::Instance.Get().Get();
  std::string path = files ? files->isFileExists(spawnedLink) : "";
  if (path.empty()) return Built();
  if (isSpawnInFlight) return;
  SpawnedObject* same = Maker() ? Maker()->findObjectByLink(spawnedLink) : nullptr;
  if (same && !same->model) same = nullptr;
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
    import = Model::Load(path, {.unbroken = maker && !maker->IsSceneFullyLoaded});
    co_await import->task();
    if (Ended()) co_return;
  }
  isSpawnInFlight = false;
  Node* model = QUELT::GlbTools::GlbScenes::Instantiate(import.Get(), &node());
  if (!model) {
    SayModelFailed(import->problem.empty() ? "there is nothing in it" : import->problem);
    co_return Built();
  }
  MoveToLayer(*model, static_cast<uint8_t>(Layers::Number("Grabbable")));
  model->SetLocalPosition({});
  model->SetActive(true);
  if (maker = Maker(); maker) {
    auto loaded = Make<SpawnedObject>();
    loaded->apiID = objectApiID;
    loaded->model = *model;
    loaded->link = spawnedLink;
    loaded->runtimemade = Ref<RuntimeMadeObject>(this);
    loaded->gltfImporter = import;
    maker->AddSpawnedObject(loaded);
  }
  Run(addColliderToParts());
  Built();
}

// It is only made ready: who plays it is another matter.
Task<> RuntimeMadeObject::LoadSound() {
  auto* backend = ApiConnection::Instance.Get().Get();
  if (!backend || spawnedLink.empty()) co_return Built();
  Reading<ApiConnection::Sound> sound = co_await backend->getAudioFromLink(spawnedLink);
  if (Ended()) co_return;
  if (auto* source = node().Get<SoundSource>(); source && sound) {
    source->Stop();
    source->clip = sound->clip;
  }
  Built();
}

void RuntimeMadeObject::SayModelFailed(const std::string& why) {
  Log::Warning("[Model] " + myName + ": " + why);
  if (pv && pv->IsMine()) {
    QueltToasts::ShowKeyWith("world.model.failed", ToastKind::Warning, {myName.empty() ? "?" : myName});
  }
}

void RuntimeMadeObject::OnFinishLoadingImages() {
  Run(addColliderToParts());
  Built();
}

void RuntimeMadeObject::Built() {
  if (auto* traits = node().Get<QueltElementTraits>()) traits->Wear();
  SetMeshRenderer(isMeshVisible);
  if (SceneMaker* maker = Maker()) maker->RemoveObjectFromQueue(*this);
}

void RuntimeMadeObject::SetMeshRenderer(bool visible) {
  isMeshVisible = visible;
  for (Renderer* renderer : node().AllBelow<Renderer>()) renderer->SetEnabled(visible);
}

// ---- what people bump into

Routine RuntimeMadeObject::addColliderToParts() {
  co_await Seconds(0.5f);
  for (Renderer* part : node().AllBelow<Renderer>()) {
    const Own<Mesh>& mesh = part->mesh();
    if (!mesh) continue;
    if (auto* old = part->node().Get<Collider>()) DestroyNow(*old);
    part->node().Add<Collider>([&](Collider& made) {
      Vector3 size = mesh->bounds.size();
      float longest = std::max({size.x, size.y, size.z}), least = std::max(0.005f, 0.01f * longest);
      bool flat = std::min({size.x, size.y, size.z}) <= 0.001f * longest;
      if (isBoxCollider || flat) made.SetBox(mesh->bounds.center(), {std::max(size.x, least), std::max(size.y, least), std::max(size.z, least)});
      else made.SetMesh(mesh->Solid(), true);
      made.SetTrigger(isTrigger);
    });
    part->node().layer = static_cast<uint8_t>(Layers::Number("Grabbable"));
  }
  co_await Seconds(0.5f);
  auto* body = node().Get<Body>();
  if (!body || env) co_return;
  if (isTrigger) body->SetGravity(false);
  body->SetLocks(static_cast<uint8_t>((isRBPosFrozen ? Body::Move : 0) | (isRBRotFrozen ? Body::Turn : 0)));
  body->SetKinematic(isKinematic || isTrigger || !pv || !pv->IsMine());
}

// ---- what comes from the record alone

void RuntimeMadeObject::SetCameraData(Camera& camera, const TPCamera& record) {
  camera.node().name = record.Nom.value_or("");
  Place(node(), record);
  camera.fieldOfView = SavedElement::toFloat(record.Fov);
  camera.near = SavedElement::toFloat(record.Near);
  camera.far = SavedElement::toFloat(record.Far);
}

void RuntimeMadeObject::SetTextData(ElementText& text, const TPTexte& record) {
  text.SetText(record.Text.value_or(""));
  if (auto color = QueltTheme::TryHex(record.Couleur.value_or(""))) text.SetColor(*color);
  text.SetSize(SavedElement::toFloat(record.Taille));
  Place(node(), record);
}

void RuntimeMadeObject::SetLightData(Light& light, const Lumiere& record) {
  struct Sort {
    std::string_view name;
    Light::Kind kind;
  };
  static constexpr Sort sorts[] = {{"AMBIENTLIGHT", Light::Kind::Sun},      {"DIRECTIONALLIGHT", Light::Kind::Sun},
                                   {"HEMISPHERELIGHT", Light::Kind::Sun},   {"POINTLIGHT", Light::Kind::Lamp},
                                   {"RECTAREALIGHT", Light::Kind::Lamp},    {"SPOTLIGHT", Light::Kind::Spot}};
  light.node().name = record.Nom.value_or("");
  std::string type = Text::Upper(record.Type.value_or(""));
  for (const Sort& sort : sorts) {
    if (sort.name != type) continue;
    light.kind = sort.kind;
    if (auto color = QueltTheme::TryHex(record.Color.value_or(""))) light.color = *color;
    light.intensity = SavedElement::toFloat(record.Intensity);
    if (sort.kind != Light::Kind::Sun) light.range = SavedElement::toFloat(record.Distance);
  }
  if (float angle = SavedElement::toFloat(record.Angle); angle > 0) light.angle = angle / 3.1415927f;
  Place(node(), record);
}
