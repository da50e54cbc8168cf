// What an element shows, by its kind.
#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/notices/QueltFetchNotice.h"
#include "app/space/elements/EditBounds.h"
#include "app/space/elements/ElementText.h"
#include "app/space/elements/QueltSpawnPlaceholder.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/SavedElements.h"
#include "app/space/elements/SceneMaker.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "base/Text.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/scene/Waits.h"
#include "engine/sound/SoundSource.h"

using namespace Quelt::UI;

namespace {

SceneMaker* Maker() { return SceneMaker::Instance.Get(); }

void Place(Node& node, const ElementPose& pose) {
  node.SetPosition(SavedElement::Position(pose));
  node.SetRotation(SavedElement::Rotation(pose));
}

}  // namespace

void RuntimeMadeObject::AddToObjectSpawnQueue() {
  QueltFetchNotice::End(node().id());
  SceneMaker* maker = Maker();
  if (!maker) return;
  if (!PersistentLoadingCamera::CoverUp()) QueltSpawnPlaceholder::Show(node());
  maker->AddTotalObjectsToLoad(1);
  maker->AddObjectToQueue(*this);
}

// ---- building

void RuntimeMadeObject::CreateObject() {
  if (mytype == "myimage") {
    auto* picture = node().Below<SpriteRenderer>();
    auto* backend = ApiConnection::Instance.Get();
    if (!picture || !backend || spawnedLink.empty()) return OnFinishLoadingImages();
    return backend->getCachedImage(spawnedLink, {this, &RuntimeMadeObject::OnFinishLoadingImages}, picture);
  }
  if (mytype == "myaudio") return LoadSound().Forget();
  if (auto* board = node().Get<QueltPdfBoard>()) return board->Begin({this, &RuntimeMadeObject::OnFinishLoadingImages});
  if (SavedElement::IsModel(mytype)) return CreateModel();
  Built();
}

// It is only made ready: who plays it is another matter.
Task<> RuntimeMadeObject::LoadSound() {
  auto* backend = ApiConnection::Instance.Get();
  if (!backend || spawnedLink.empty()) co_return Built();
  Reading<ApiConnection::Sound> sound = co_await backend->getAudioFromLink(spawnedLink);
  if (Ended()) co_return;
  if (auto* source = node().Get<SoundSource>(); source && sound) {
    source->Stop();
    source->clip = sound->clip;
  }
  Built();
}

std::string RuntimeMadeObject::FilmAddress(const std::string& link) {
  if (link.empty()) return link;
  CacheSystem* files = CacheSystem::Instance.Get();
  std::string kept = files ? files->isFileExists(link) : "";
  auto* backend = ApiConnection::Instance.Get();
  if (!kept.empty() || !backend) return kept;
  if (Text::Lower(link).starts_with("http")) return link;
  return Text::Trim(backend->ObjectsDomain, "/") + "/" +
         link.substr(std::min(link.find_first_not_of('/'), link.size()));
}

void RuntimeMadeObject::OnFinishLoadingImages() {
  addColliderToParts().Forget();
  Built();
}

void RuntimeMadeObject::Built() {
  QueltSpawnPlaceholder::Hide(node());
  if (auto* traits = node().Get<QueltElementTraits>()) traits->Wear();
  SetMeshRenderer(isMeshVisible);
  if (SceneMaker* maker = Maker()) maker->RemoveObjectFromQueue(*this);
}

void RuntimeMadeObject::SetMeshRenderer(bool visible) {
  isMeshVisible = visible;
  ShowParts();
  onVisibilityChanged(visible);
}

RuntimeMadeObject* RuntimeMadeObject::HangsUnder() const {
  const Node* parent = node().parent();
  return parent ? parent->Above<RuntimeMadeObject>() : nullptr;
}

bool RuntimeMadeObject::IsSeen() const {
  const RuntimeMadeObject* above = HangsUnder();
  return isMeshVisible && (!above || above->IsSeen());
}

void RuntimeMadeObject::ShowParts() {
  auto seen = [of = this, is = IsSeen()](const Component& part) mutable {
    if (auto* element = part.node().Above<RuntimeMadeObject>(); element != of) {
      of = element;
      is = element->IsSeen();
    }
    return is;
  };
  for (Renderer* renderer : node().AllBelow<Renderer>()) {
    if (!renderer->node().Get<EditExcludeFromBounds>()) renderer->SetEnabled(seen(*renderer));
  }
  for (ElementText* text : node().AllBelow<ElementText>()) text->SetVisible(seen(*text));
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
  static constexpr Sort sorts[] = {{"AMBIENTLIGHT", Light::Kind::Sun},    {"DIRECTIONALLIGHT", Light::Kind::Sun},
                                   {"HEMISPHERELIGHT", Light::Kind::Sun}, {"POINTLIGHT", Light::Kind::Lamp},
                                   {"RECTAREALIGHT", Light::Kind::Lamp},  {"SPOTLIGHT", Light::Kind::Spot}};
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
