// Elements that show a model: its file, its import, and what people bump into.
#include "app/files/downloads/CacheSystem.h"
#include "app/files/downloads/Link.h"
#include "app/files/models/GlbScenes.h"
#include "app/files/models/QueltMeshLods.h"
#include "app/files/models/QueltPartMerge.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltFetchNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/FileTurn.h"
#include "app/space/elements/QueltSpawnPlaceholder.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/ShownFile.h"
#include "app/space/physics/ElementPhysics.h"
#include "app/space/physics/PartColliders.h"
#include "app/space/physics/QueltHull.h"
#include "app/space/physics/QueltModelColliders.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/files/Photo.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using namespace QUELT::GlbTools;

namespace {

// Null while no scene maker exists, so callers check it before each use.
SceneMaker* Maker() { return SceneMaker::Instance.Get(); }

// While a desktop still hides the world, nobody sees frames that take long.
bool ImportsFlatOut() { return Maker() && !Maker()->IsSceneFullyLoaded && DeviceManager::IsDesktop(); }

constexpr size_t PartsATurn = 500;  // that get their colliders in one frame

// Files that could not be shown, and why: none is read twice.
PerRun<std::map<std::string, std::string>> broken;

// The element keeps the model that it showed before.
void NoModel(RuntimeMadeObject& element) {
  element.Built();
  if (!element.node().Need<ShownFile>().model) QueltSpawnPlaceholder::ShowMissing(element.node());
}

}  // namespace

// ---- its file

void RuntimeMadeObject::StartContent(std::vector<std::string> links) {
  CacheSystem* files = CacheSystem::Instance.Get();
  if (spawnedLink.empty() || !files) return;
  // The file is already on this device. If another element shows the same model, this one is built
  // at once from that import; otherwise it takes its place in the spawn queue, so that reading the
  // file waits its turn.
  if (files->doesModelExist(spawnedLink)) {
    SpawnedObject* same = Maker() ? Maker()->findObjectByLink(spawnedLink) : nullptr;
    if (!same || !same->model) return AddToObjectSpawnQueue();
    Maker()->NoteDirectSpawn(*this);
    return CreateObject();
  }
  // The placeholder and the notice are for people who can see the world, so neither appears under
  // the loading cover. An element that was built before gets no placeholder, only the notice.
  if (!PersistentLoadingCamera::CoverUp()) {
    if (!node().Need<ShownFile>().built) QueltSpawnPlaceholder::Show(node());
    QueltFetchNotice::Begin(node().id(), ElementName::Shown(*this));
  }
  // Callers pass an empty string for a file that the element doesn't have, such as a missing
  // material picture.
  std::erase(links, "");
  files->DownloadObject({.links = std::move(links),
                         .callback = {this, &RuntimeMadeObject::AddToObjectSpawnQueue},
                         .callbackfail = {this, &RuntimeMadeObject::OnFailedToDownloadObject},
                         .bytes = {this, [this](int64_t landed, int64_t worth) {
                                     QueltFetchNotice::Report(node().id(), landed, worth);
                                   }}});
}

// Clears the notice, the placeholder and the queue entry for every kind of failure, and only then
// looks at the reason. A cancelled download ends there, without a log line or a mark for a missing
// model. A denied one is logged and marked, but doesn't end its file turn as failed.
void RuntimeMadeObject::OnFailedToDownloadObject(const std::string& why) {
  QueltFetchNotice::End(node().id());
  QueltSpawnPlaceholder::Hide(node());
  if (Maker()) {
    Maker()->NoteDirectSpawn(*this);
    Maker()->RemoveObjectFromQueue(*this);
  }  // nobody waits for it
  if (why == CacheSystem::CancelledReason) return;
  Log::Error("[RuntimeMadeObject] " + myName + ": " + why);
  if (!node().Need<ShownFile>().model) QueltSpawnPlaceholder::ShowMissing(node());
  if (why != CacheSystem::DeniedReason) FileTurn(*this).End(false);
}

// ---- importing it

void RuntimeMadeObject::CreateModel() {
  // Checks what can be checked without waiting, then leaves the import to GLTFCreateObject. The
  // path is empty when the file isn't on this device.
  CacheSystem* files = CacheSystem::Instance.Get();
  std::string path = files ? files->isFileExists(spawnedLink) : "";
  if (path.empty()) return NoModel(*this);
  // One import at a time for each element. A link that changes during the import isn't lost:
  // GLTFCreateObject compares links at its end and calls Stand again.
  if (isSpawnInFlight) return;
  SpawnedObject* same = Maker() ? Maker()->findObjectByLink(spawnedLink) : nullptr;
  // An entry whose model has gone is not reused; the file is read anew.
  if (same && !same->model) same = nullptr;
  // The extension matters only when the file must be read here. A shared import has been through
  // that already.
  if (!same && Link::Extension(path) != ".glb") {
    SayModelFailed("'" + Link::LastPart(path) + "' is no model that can be shown");
    return NoModel(*this);
  }
  isSpawnInFlight = true;
  GLTFCreateObject(path, same ? same->gltfImporter : nullptr).Forget();
}

// Its file may be replaced at any time: then it begins again with the new one.
Task<> RuntimeMadeObject::GLTFCreateObject(std::string path, Own<Model> import) {
  // True when this call reads the file itself; an import taken over from another element skips the
  // reading, the texture compression and the mesh levels.
  const bool own = !import;
  // Kept because spawnedLink may change during any of the waits below. What was loaded belongs to
  // this link, and a difference later means that the element must begin again.
  const std::string link = spawnedLink;
  // An empty text means that no problem is known; looking up a new path creates such an entry.
  std::string problem = broken.Get()[path];
  if (own && problem.empty()) {
    import = Model::Load(
        path, {.unbroken = ImportsFlatOut(), .uniqueNames = true, .pictures = MemoryOptimizer::ModelPictures()});
    co_await import->task();
    // The element may have been removed during the wait, so this is asked after each wait before
    // its members are used.
    if (Ended()) co_return;
    broken.Get()[path] = problem = import->problem;
    for (const std::string& note : import->notes) Log::Warning("[Model] " + myName + ": " + note);
  }
  // A damaged file that the cache agrees to drop is fetched once more. Its entry in broken must go
  // too, or the new file at the same path would be refused unread. The flag is cleared first,
  // since CreateModel returns early while it is set.
  if (Ref<CacheSystem> files = CacheSystem::Instance.Get(); !problem.empty() && files && files->DropDamaged(link)) {
    broken.Get().erase(path);
    isSpawnInFlight = false;
    if (link != spawnedLink) co_return Stand();
    Built();
    co_return StartContent({spawnedLink});
  }
  Ref<Node> model;
  if (problem.empty()) model = co_await GlbScenes::InstantiateAsync(import, Ref<Node>(node()), true, ImportsFlatOut());
  if (Ended()) co_return;
  // Either the file had a problem, or it was read well and held nothing to show; the message tells
  // these two apart.
  if (!model) {
    isSpawnInFlight = false;
    if (link != spawnedLink) co_return Stand();
    SayModelFailed(problem.empty() ? "there is nothing in it" : problem);
    co_return NoModel(*this);
  }
  model->SetLayers(static_cast<uint8_t>(Layers::Number("Grabbable")));
  model->SetLocalPosition({});
  // Nobody sees it before it can be stood on.
  co_await QueltModelColliders::Build(Ref<Node>(node()), model);
  // The new model can vanish during the wait as well, apart from the element.
  if (Ended() || !model) co_return;
  auto& shown = node().Need<ShownFile>();
  // The old entry is found by the old link, so it must be removed before shown.link changes. The
  // old model stays in view until this point, which is why a failed import leaves it standing.
  if (SceneMaker* maker = Maker(); maker && shown.model) maker->DeleteObjectByLinkAndModel(shown.link, *this);
  if (shown.model) DestroyNow(*shown.model);
  shown.model = model;
  shown.link = link;
  shown.misses = 0;
  model->SetActive(true);
  if (own) {
    MemoryOptimizer::CompressModelTextures(&node());
    QueltMeshLods::Generate(&node());
  }
  // Must come after shown.link is set, because the entry made for the scene maker takes its link
  // from there. From then on other elements can find this import and share it.
  OnMaterialsLoad(*model, import);
  QueltPartMerge::Attach(import, model).Forget();
  isSpawnInFlight = false;
  // It counts as built once it can be stood on.
  co_await ChildRec();
  if (Ended()) co_return;
  Built();
  // The finished model is shown even if it is outdated by now; then the element starts over with
  // the new link.
  if (link != spawnedLink) co_return Stand();
  addColliderToParts().Forget();
}

void RuntimeMadeObject::OnMaterialsLoad(Node& model, const Own<Model>& import) {
  // The picture is put on only if the model's name equals the name in the element's row.
  if (auto* row = dynamic_cast<ElementsEnvironnement*>(objectData.get()); row && row->Nom == model.name) {
    WearPicture(row->MTLFile.value_or(""), Ref<MeshRenderer>(model.Below<MeshRenderer>(false))).Forget();
  }
  SceneMaker* maker = Maker();
  if (!maker) return;
  auto loaded = Make<SpawnedObject>();
  loaded->apiID = objectApiID;
  loaded->model = model;
  loaded->link = node().Need<ShownFile>().link;
  loaded->runtimemade = Ref<RuntimeMadeObject>(this);
  loaded->gltfImporter = import;
  maker->AddSpawnedObject(loaded);
}

// Its first part alone: others may have the same material.
Task<> RuntimeMadeObject::WearPicture(std::string link, Ref<MeshRenderer> part) {
  CacheSystem* files = CacheSystem::Instance.Get();
  if (!files || link.empty()) co_return;
  const std::string path = files->isFileExists(link);
  if (path.empty()) {  // another thing with the same model has brought that, but not this picture
    // The callback looks for the file before it calls this method again; without that check, a
    // download that left no file would start the next one, endlessly.
    files->DownloadObject({.links = {link}, .callback = {this, [this, link, part] {
                                                           CacheSystem* now = CacheSystem::Instance.Get();
                                                           if (now && !now->isFileExists(link).empty())
                                                             WearPicture(link, part).Forget();
                                                         }}});
    co_return;
  }
  // Reading and decoding run on a worker so that frames go on. The rules are fetched in the
  // capture, on the calling thread, before the worker starts.
  auto upload = co_await Workers::Run([path, rules = MemoryOptimizer::Images()] {
    Pixels pixels;
    std::string file = Files::Read(path).value_or("");
    std::string problem = Photo::Decode({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, pixels);
    if (problem.empty()) return MemoryOptimizer::OptimizeImage(pixels, rules);
    Log::Warning("[RuntimeMadeObject] Could not read the texture " + path + ": " + problem);
    return std::shared_ptr<TextureUpload>();
  });
  // A picture that can't be decoded is dropped and fetched again, as with a damaged model.
  if (!upload && !Ended() && CacheSystem::Instance->DropDamaged(link)) {
    CacheSystem::Instance->DownloadObject(
        {.links = {link}, .callback = {this, [this, link, part] { WearPicture(link, part).Forget(); }}});
  }
  // The part may have been destroyed while the worker ran.
  if (!upload || !part || !part->material()) co_return;
  Own<Texture> picture = upload->Finish();
  picture->SetWrap(Wrap::Repeat);
  Own<Material> worn = part->material()->Copy();
  worn->SetPicture(picture);
  part->SetMaterial(worn);
}

void RuntimeMadeObject::SayModelFailed(const std::string& why) {
  Log::Warning("[Model] " + myName + ": " + why);
  // Everybody's log gets the line, but only the element's owner sees the toast.
  if (pv && pv->IsMine()) {
    QueltToasts::ShowKeyWith("world.model.failed", ToastKind::Warning, {ElementName::Shown(*this)});
  }
}

// ---- what people bump into

// Hidden elements get theirs too: somebody may show them later.
Task<> RuntimeMadeObject::addColliderToParts() {
  co_await Seconds(0.5f);
  if (Ended()) co_return;
  // A second attempt, for a model that still has no collider after half a second. The body settles
  // only after one more pause.
  if (!node().Below<Collider>()) co_await ChildRec();
  co_await Seconds(0.5f);
  if (Ended()) co_return;
  if (auto* body = node().Get<ElementPhysics>()) body->Settle();
}

Task<> RuntimeMadeObject::ChildRec() {
  // Each call takes a new number. A call that wakes from a wait and finds a higher one gives up,
  // so two runs never add colliders to the same parts side by side.
  const int rebuild = ++rebuilds_;
  auto* own = node().Get<QueltModelColliders>();
  Ref<QueltHull> hull(node().Get<QueltHull>());
  if (own && own->Any()) {
    own->Refresh();
  } else {
    std::vector<Ref<Renderer>> parts;
    // Held as references that turn null, because parts can be destroyed during the waits; the loop
    // skips those.
    for (Renderer* part : PartColliders::Of(node())) parts.emplace_back(part);
    const auto form = isBoxCollider ? PartColliders::Form::Box : PartColliders::Form::Hull;
    co_await PartColliders::Cook(parts, form);
    // Another form may be wanted meanwhile.
    if (Ended() || rebuild != rebuilds_) co_return;
    // Fetched again, since the hull may have come or gone while the shapes were cooked.
    hull = Ref<QueltHull>(node().Get<QueltHull>());
    size_t done = 0;
    for (const Ref<Renderer>& part : parts) {
      // With 1200 parts it waits twice, at the 500th and the 1000th. Under the cover on a desktop
      // it runs through without a pause.
      if (++done % PartsATurn == 0 && !ImportsFlatOut()) co_await NextFrame();
      if (Ended() || rebuild != rebuilds_) co_return;
      if (!part) continue;
      auto there = part->node().components();
      // Goes through a copy of the list, because DestroyNow changes the node's own list. Colliders
      // that belong to the hull are kept.
      for (const Own<Component>& one : std::vector(there.begin(), there.end())) {
        auto* old = As<Collider>(*one);
        if (old && !(hull && hull->Owns(*old))) DestroyNow(*old);
      }
      PartColliders::Add(*part, form, isTrigger);
    }
  }
  if (hull) hull->Reassert();
}
