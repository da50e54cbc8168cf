/*
 * Takes the pictures for the cards of the lab. Bring answers at once if a picture was taken
 * before; otherwise it queues the request, and a single Work loop goes through the queue. For each
 * new name, Take builds the thing or kit far below the scene, waits two frames, draws it and
 * removes it. The result is kept under that name, even an empty one, so later requests build
 * nothing.
 */
#include "app/lab/kits/LabPictures.h"

#include <deque>

#include "app/lab/core/LabObject.h"
#include "app/lab/kits/LabKits.h"
#include "app/lab/optics/LabOptic.h"
#include "app/making/library/preview/QueltModelStage.h"
#include "engine/device/Texture.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Interactables {

namespace {

constexpr Vector3 Away{0, -8500, 0};
constexpr float Yaw = -28, Pitch = 22, Zoom = 0.92f;

struct Want {
  std::string prefab;
  Action<const Own<Sprite>&> come;
};

PerRun<std::map<std::string, Own<Sprite>>> taken;  // none: there is nothing to see
PerRun<std::deque<Want>> waiting;
PerRun<bool> working{false};

// It shows itself, but no room knows it, and nothing bumps into it.
LabObject* Stand(Node& set, const std::string& prefab, Vector3 at, float yaw) {
  Node* thing = Templates::Make(prefab, &set);
  if (!thing) return nullptr;
  // From the end, as destroying a component shortens the list. Only lab objects, lab parts and
  // renderers stay.
  for (size_t i = thing->components().size(); i-- > 0;) {
    Component& part = *thing->components()[i];
    if (!As<LabObject>(part) && !As<ILabPart>(part) && !As<Renderer>(part)) DestroyNow(part);
  }
  for (Collider* body : thing->AllBelow<Collider>()) DestroyNow(*body);
  thing->SetLocalPose(at, Quaternion::Around(Up, yaw), One);
  // Switched on last, when it has been stripped and is in place.
  thing->SetActive(true);
  return thing->Get<LabObject>();
}

// So much of the bench as is in use. With all of it, one would see its legs and hardly what stands on it.
void LayTop(Node& set, const KitDef& kit) {
  constexpr float Margin = 0.07f, Thick = 0.03f;
  Bounds used;
  for (const KitItem& item : kit.items) {
    if (item.kind != "bench" && item.kind != "station") used.Add(Vector3{item.x, item.y, item.z});
  }
  if (used.Empty()) return;
  Node& top = set.AddChild("Top");
  // Flattened to the lowest item, so the upper face of the plate lies there. In the acid and base
  // kit the items span 0.585 by 0.24 m, which makes the plate 0.725 by 0.38 m.
  used.max.y = used.min.y;
  top.SetLocalPose(used.center() - Up * (Thick / 2), {}, used.size() + Vector3{2 * Margin, Thick, 2 * Margin});
  top.Add<MeshRenderer>([](MeshRenderer& drawn) {
    drawn.SetMesh(Mesh::Box());
    auto pale = ::Make<Material>(Shader::Lit());
    pale->SetColor({0.86f, 0.87f, 0.88f});
    drawn.SetMaterial(pale);
  });
}

void Furnish(Node& set, const KitDef& kit, std::vector<std::pair<Ref<LabObject>, LabBlock>>& setups) {
  for (const KitItem& item : kit.items) {
    if (item.kind == "station") continue;
    if (item.kind == "bench") {
      LayTop(set, kit);
      continue;
    }
    const KindDef* kind = LabKinds::Get(item.kind);
    LabObject* lab = kind ? Stand(set, kind->prefab, {item.x, item.y, item.z}, item.yaw) : nullptr;
    // Only collected here: Take hands out the set-ups a frame after the things were made.
    if (lab && item.block) setups.emplace_back(*lab, Record::Read<LabBlock>(*item.block, Record::Blocks).OrDefault());
  }
}

Task<Own<Sprite>> Take(std::string prefab) {
  const Ref<Node> set(Scenes::Kept().Add("LabPicture"));
  set->SetPosition(Away);
  std::vector<std::pair<Ref<LabObject>, LabBlock>> setups;
  if (!LabKits::IsKit(prefab)) {
    const LabObject* lab = Stand(*set, prefab, {}, 0);
    if (lab && (lab->node().Below<LabMirrorOptic>() || lab->node().Below<LabTargetOptic>()))
      lab->node().SetLocalRotation(Quaternion::Around(Up, 180));  // so that one sees its face
  } else if (const LabKits::Kit kit = LabKits::Find(std::string_view(prefab).substr(LabKits::Prefix.size()))) {
    Furnish(*set, *kit, setups);
  }
  // One frame passes between making and setting up, one more before drawing. Things may vanish
  // during a wait, hence the checks of lab and set.
  co_await NextFrame();
  for (const auto& [lab, block] : setups) {
    if (lab) lab->Adopt(block);
  }
  co_await NextFrame();
  if (!set) co_return nullptr;
  auto stage = ::Make<QueltModelStage>();
  stage->Load(*set, LabPictures::Width, LabPictures::Height);
  stage->Stand();
  stage->Draw(Yaw, Pitch, Zoom);
  auto picture = ::Make<Sprite>(::Make<Texture>(stage->Taken()));
  stage->Dispose();
  Destroy(*set);
  co_return picture;
}

Task<> Work() {
  // Set before the first wait, so that Bring starts no second loop; two sets at once would stand
  // in the same place.
  working = true;
  while (!waiting->empty()) {
    const Want next = std::move(waiting->front());
    waiting->pop_front();
    if (!next.come) continue;  // nobody looks any more
    // A name may be queued several times before its picture is there; later requests use the first
    // result.
    if (!taken->contains(next.prefab)) {
      Own<Sprite> picture = co_await Take(next.prefab);
      taken.Get()[next.prefab] = std::move(picture);
    }
    if (const Own<Sprite> picture = taken.Get()[next.prefab]) next.come(picture);
  }
  working = false;
}

}  // namespace

void LabPictures::Bring(const std::string& prefab, const Action<const Own<Sprite>&>& come) {
  if (const auto known = taken->find(prefab); known != taken->end()) {
    // With nothing to see, the caller isn't called, neither here nor in Work.
    if (known->second) come(known->second);
    return;
  }
  // Queued before Work starts, as Work ends at once when the queue is empty.
  waiting->push_back({prefab, come});
  if (!*working) Work().Forget();
}

}  // namespace Quelt::Interactables
