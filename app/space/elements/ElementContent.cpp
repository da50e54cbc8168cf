// What an element shows, by its kind.
#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/notices/QueltFetchNotice.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/QueltSpawnPlaceholder.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/ShownFile.h"
#include "base/Text.h"
#include "engine/render/Renderer.h"

using Quelt::UI::QueltFetchNotice;

namespace {

SceneMaker* Maker() { return SceneMaker::Instance.Get(); }

}  // namespace

void RuntimeMadeObject::AddToObjectSpawnQueue() {
  QueltFetchNotice::End(node().id());
  SceneMaker* maker = Maker();
  if (!maker) return;
  // The placeholder stands in only for a file that isn't built yet, and only once the loading
  // cover is gone, since nobody would see it behind that.
  if (!node().Need<ShownFile>().built && !PersistentLoadingCamera::CoverUp()) QueltSpawnPlaceholder::Show(node());
  maker->AddObjectToQueue(*this);
}

// ---- building

void RuntimeMadeObject::CreateObject() { ElementKind::Named(mytype).Build(*this); }

// A film plays from the cached copy if there is one, else from its address. Without a backend the
// answer is empty, even for a full http link.
std::string RuntimeMadeObject::FilmAddress(const std::string& link) {
  if (link.empty()) return link;
  CacheSystem* files = CacheSystem::Instance.Get();
  std::string kept = files ? files->isFileExists(link) : "";
  auto* backend = ApiConnection::Instance.Get();
  if (!kept.empty() || !backend) return kept;
  if (Text::Lower(link).starts_with("http")) return link;
  // One slash joins both parts, whatever they bring: "//films/a.mp4" adds "films/a.mp4". A link of
  // slashes alone finds no other character, and min turns that npos into the length, so substr
  // yields an empty text instead of throwing.
  return Text::Trim(backend->ObjectsDomain, "/") + "/" +
         link.substr(std::min(link.find_first_not_of('/'), link.size()));
}

void RuntimeMadeObject::OnFinishLoadingImages() {
  addColliderToParts().Forget();
  Built();
}

void RuntimeMadeObject::Built() {
  node().Need<ShownFile>().built = true;
  QueltSpawnPlaceholder::Hide(node());
  ContentBuilt();
  // Comes after the content is there, so that fresh parts take on the visibility that was set
  // while the file was still loading.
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

bool RuntimeMadeObject::Holds(const Node& element, const Component& part) {
  return part.node().Above<RuntimeMadeObject>() == element.Above<RuntimeMadeObject>();
}

bool RuntimeMadeObject::IsSeen() const {
  const RuntimeMadeObject* above = HangsUnder();
  return isMeshVisible && (!above || above->IsSeen());
}

void RuntimeMadeObject::ShowParts() {
  // Remembers the answer for the element of the part before, so a run of parts from one element
  // climbs the tree once. Take a visible cup on a hidden table: the cup's own flag is true, but
  // IsSeen asks the table too, and the cup's parts stay off.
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
