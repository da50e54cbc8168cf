/*
 * Replaces groups of small parts that look alike with one mesh for each group. For the first copy
 * of a model a plan is made and kept on the model; a worker builds its meshes, and further copies
 * wait for that plan and share it. Each copy then gets a component that hides its own parts and
 * shows the merged meshes under a separate node. After each frame's movement this node follows the
 * model, and a group whose parts no longer match the plan is split again. Parts are known by their
 * place in the list of renderers, so that list must keep its order and length.
 */
#include "app/files/models/QueltPartMerge.h"

#include <map>

#include "app/files/models/QueltMeshLods.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "engine/animation/Animator.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace QUELT::GlbTools {

namespace {

constexpr size_t MeshesATurn = 1000;  // that are copied in one frame
constexpr int MostOpaque = 2500;      // of the queues: what comes later is seen through and stays apart

bool Shown(const MeshRenderer& part) { return part.enabled() && part.node().shown(); }

// Walks up from the part and asks each node below the model whether it is active. The model's own
// state is left out, so a model that is still asleep can be planned. The part must be the model
// itself or below it.
bool ShownWithin(const MeshRenderer& part, const Node& model) {
  const Node* node = &part.node();
  while (node != &model && node->active()) node = node->parent();
  return part.enabled() && node == &model;
}

bool Small(const Mesh& mesh) {
  return mesh.readable() && mesh.PartCount() == 1 && mesh.shapes.empty() &&
         mesh.TriangleCount() < QueltPartMerge::SmallPart;
}

// The properties that parts must share to be merged.
auto LookOf(const MeshRenderer& part) {
  const Mesh& mesh = *part.mesh();
  // Whether colors, second texture coordinates and tangents exist counts too, so meshes with and
  // without them don't end up in one batch.
  return std::tuple(part.material(), part.node().layer, part.shadows, part.receivesShadows, mesh.colors.empty(),
                    mesh.uv[1].empty(), mesh.tangents.empty());
}

}  // namespace

// ---- once for each model

Task<> QueltPartMerge::Attach(Own<Model> import, Ref<Node> model) {
  if (!import || !Enabled || !model) co_return;
  auto parts = model->AllBelow<MeshRenderer>();
  const std::string name = model->name;
  Own<Plan> plan(static_cast<Plan*>(import->merged.Get()));
  // The plan is stored before the first wait, so a second copy that comes meanwhile finds it and
  // waits below instead of building the meshes again.
  if (!plan) {
    import->merged = plan = Make(*model, parts);
    try {
      co_await Combine(plan, parts, name);
    } catch (const std::exception& error) {
      Log::Warning("[QueltPartMerge] " + name + " is drawn part by part: " + error.what());
      // Without batches nothing is merged. The plan is still completed afterwards, or the other
      // copies would wait for good.
      plan->batches.clear();
    }
    std::vector<Ref<Mesh>> meshes;
    for (const Batch& batch : plan->batches) meshes.emplace_back(batch.mesh.Get());
    QueltMeshLods::Generate(std::move(meshes)).Forget();
    plan->made.Complete();
  }
  co_await plan->made.task();
  if (!model || plan->batches.empty()) co_return;
  // Gathered anew, since renderers may have come or gone during the wait and the old pointers
  // can't be relied on.
  parts = model->AllBelow<MeshRenderer>();
  // A model that something holds hidden isn't merged.
  const auto shows = [](const MeshRenderer* part) {
    return !part->hiddenByOthers() && part->ActiveAndEnabled() == Shown(*part);
  };
  // The plan names parts by their place in this list, so another count would make its numbers
  // point at wrong parts.
  if (parts.size() == plan->renderers && std::ranges::all_of(parts, shows))
    model->Add<QueltPartMerge>().Draw(plan, parts);
}

// Too few renderers or something that animates the model give a plan without batches. That plan is
// kept as well, so the next copy doesn't search again.
Own<QueltPartMerge::Plan> QueltPartMerge::Make(const Node& model, std::span<MeshRenderer* const> renderers) {
  auto plan = ::Make<Plan>();
  plan->renderers = renderers.size();
  if (renderers.size() < FewestParts || model.Above<ClipPlayer>() || model.Below<ClipPlayer>() ||
      model.Below<Animator>())
    return plan;
  // Poses are relative to the model, which lets copies at other places share one plan.
  const Matrix4 toModel = model.world().Inverse();
  std::vector<std::pair<decltype(LookOf(*renderers[0])), Batch>> groups;
  for (size_t i = 0; i < renderers.size(); ++i) {
    const MeshRenderer& part = *renderers[i];
    if (!ShownWithin(part, model) || part.OverridesOf(0) || !part.mesh() || !Small(*part.mesh())) continue;
    if (part.materials.size() != 1 || !part.material() || part.material()->queue() > MostOpaque) continue;
    Matrix4 pose = toModel * part.node().world();
    // Leaves out flattened and mirrored parts: a scale of (-1, 1, 1) has the determinant -1, and
    // baking it in would turn the triangles' front to the back.
    if (pose.Determinant3() <= 1e-12f) continue;
    auto look = LookOf(part);
    auto group = std::ranges::find(groups, look, [](const auto& one) { return one.first; });
    if (group == groups.end()) group = groups.insert(group, {look, {}});
    group->second.parts.push_back(i);
    group->second.poses.push_back(pose);
  }
  for (auto& [look, batch] : groups) {
    if (batch.parts.size() >= FewestParts) plan->batches.push_back(std::move(batch));
  }
  return plan;
}

Task<> QueltPartMerge::Combine(Own<Plan> plan, std::vector<MeshRenderer*> renderers, std::string name) {
  // Workers get copies, of each mesh one.
  struct Piece {
    std::shared_ptr<const Own<Mesh>> mesh;
    Matrix4 pose;
  };
  std::vector<std::vector<Own<Mesh>>> meshes;  // what shows them may go meanwhile
  for (const Batch& batch : plan->batches) {
    auto& worn = meshes.emplace_back();
    // Taken for all batches before the first wait, while the renderers are still sure to exist.
    for (size_t part : batch.parts) worn.push_back(renderers[part]->mesh());
  }
  std::map<const Mesh*, std::shared_ptr<const Own<Mesh>>> copies;
  std::vector<std::vector<Piece>> batches(meshes.size());
  for (size_t i = 0; i < meshes.size(); ++i) {
    for (size_t part = 0; part < meshes[i].size(); ++part) {
      const Own<Mesh>& mesh = meshes[i][part];
      auto& copy = copies[mesh.Get()];
      if (!copy) {
        copy = std::make_shared<const Own<Mesh>>(::Make<Mesh>(*mesh));
        // After each 1000 different meshes the rest waits for the next frame, so a large model
        // doesn't hold up a single one.
        if (copies.size() % MeshesATurn == 0) co_await NextFrame();
      }
      batches[i].push_back({copy, plan->batches[i].poses[part]});
    }
  }
  // From here on the batches alone hold the copies, and they move into the worker's task.
  copies.clear();
  if (batches.empty()) co_return;
  auto made = co_await Workers::Run([batches = std::move(batches), name] {
    auto meshes = std::make_shared<std::vector<Own<Mesh>>>();
    for (const auto& pieces : batches) {
      const Own<Mesh>& mesh = meshes->emplace_back(::Make<Mesh>(name + " parts"));
      for (const Piece& piece : pieces) mesh->Append(**piece.mesh, piece.pose);
      mesh->Changed();
      mesh->SendBeside();
    }
    return meshes;
  });
  // One mesh was made for each batch in the same order, so the places match.
  for (size_t i = 0; i < made->size(); ++i) plan->batches[i].mesh = (*made)[i];
}

// ---- each copy

void QueltPartMerge::Draw(const Own<Plan>& plan, std::span<MeshRenderer* const> renderers) {
  // Must be held as long as `drawn_`, whose entries point at batches inside the plan.
  plan_ = plan;
  // Stands in the scene and not below the model, so it has to be moved, switched and destroyed by
  // this component.
  Node& holder = node().scene().Add(node().name + " merged parts");
  *holder_ = Ref<Node>(holder);
  for (const Batch& batch : plan->batches) {
    Drawn& drawn = drawn_->emplace_back(Drawn{&batch, {}, {}, {}});
    for (size_t part : batch.parts) {
      drawn.parts.emplace_back(renderers[part]);
      // The part stays hidden for as long as this object lives; `Split` ends that by clearing the
      // list.
      drawn.hides.emplace_back(*renderers[part]);
    }
    const MeshRenderer& first = *drawn.parts[0];
    Node& parts = holder.AddChild("Parts");
    parts.layer = first.node().layer;
    drawn.merged = parts.Add<MeshRenderer>([&](MeshRenderer& merged) {
      merged.SetMesh(batch.mesh);
      merged.materials = first.materials;
      merged.shadows = first.shadows;
      merged.receivesShadows = first.receivesShadows;
      merged.lightFromPlace = first.lightFromPlace;
      merged.mirrorsPlace = first.mirrorsPlace;
    });
  }
  // Sets `toModel_`, which the checks below need. They run once for each renderer, enough to reach
  // every part of a batch, as one call looks at one part of it.
  Follow(true);
  // Some may have changed while the meshes were made.
  for (size_t i = 0; i < renderers.size(); ++i) SplitChanged();
}

// There may be no holder yet: the component is added first and `Draw` makes the node afterwards.
void QueltPartMerge::OnEnable() {
  if (*holder_) (*holder_)->SetActive(true);
}
void QueltPartMerge::OnDisable() {
  if (*holder_) (*holder_)->SetActive(false);
}
void QueltPartMerge::OnDestroy() {
  if (*holder_) Destroy(**holder_);
}

void QueltPartMerge::OnLateFrame() {
  // Once the last batch has been split there is nothing left to watch.
  if (drawn_->empty()) return Destroy(*this);
  // Comes before the check, which measures the parts against the model's pose of this frame.
  // Otherwise a moving model would look as if its parts had moved.
  Follow(false);
  SplitChanged();
}

void QueltPartMerge::SplitChanged() {
  std::erase_if(*drawn_, [this](Drawn& drawn) {
    if (Alike(drawn)) return false;
    Split(drawn);
    return true;
  });
}

void QueltPartMerge::Follow(bool now) {
  const Matrix4& pose = node().world();
  if (!now && pose == lastPose_) return;
  lastPose_ = pose;
  toModel_ = pose.Inverse();
  Node& holder = **holder_;
  holder.SetPosition(node().position());
  holder.SetRotation(node().rotation());
  // The holder has no parent to add a scale, so the model's world scale becomes its local one.
  holder.SetLocalScale(node().worldScale());
}

// One part a frame: a change is noticed within as many frames as there are parts.
bool QueltPartMerge::Alike(Drawn& drawn) {
  const size_t at = drawn.next;
  // With four parts the calls look at 0, 1, 2, 3 and then 0 again.
  drawn.next = (at + 1) % drawn.parts.size();
  const MeshRenderer *first = drawn.parts[0].Get(), *part = drawn.parts[at].Get();
  MeshRenderer* merged = drawn.merged.Get();
  if (!first || !part || !merged || part->OverridesOf(0)) return false;
  if (Shown(*part) != Shown(*first) || part->material() != first->material() ||
      part->node().layer != first->node().layer || part->forcedLevel != first->forcedLevel || !first->material() ||
      first->material()->queue() > MostOpaque) {
    return false;
  }
  const Matrix4 pose = toModel_ * part->node().world(), &planned = drawn.batch->poses[at];
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column) {
      float known = planned(row, column);
      // Allows a thousandth of the planned number, but at least 0.001: 50 may be off by 0.05, and
      // 0.2 by 0.001. This lets rounding pass when the model is far from the origin or turned.
      if (std::abs(pose(row, column) - known) > std::max(std::abs(known), 1.0f) * 0.001f) return false;
    }
  }
  // What the parts have changed together, such as their material or being shown, is handed on to
  // the merged mesh, so the batch can stay.
  if (merged->enabled() != Shown(*first)) merged->SetEnabled(Shown(*first));
  if (merged->material() != first->material()) merged->materials = first->materials;
  merged->node().layer = first->node().layer;
  merged->forcedLevel = first->forcedLevel;
  merged->shadows = first->shadows;
  merged->receivesShadows = first->receivesShadows;
  return true;
}

void QueltPartMerge::Split(Drawn& drawn) {
  // The parts show again and the merged mesh goes in the same call, so no frame has both or
  // neither.
  drawn.hides.clear();
  if (drawn.merged) DestroyNow(drawn.merged->node());
}

}  // namespace QUELT::GlbTools
