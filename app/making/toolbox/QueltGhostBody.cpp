#include "app/making/toolbox/QueltGhostBody.h"

#include "app/files/models/GlbScenes.h"
#include "app/making/toolbox/QueltSpawnSizing.h"
#include "base/Log.h"
#include "engine/device/Texture.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

using QUELT::GlbTools::GlbScenes;
using Shape = Quelt::UI::QueltObjectKinds::Shape;

namespace {

// Each material is copied before it is changed, so whoever shares the old one stays solid.
void SeeThrough(Renderer& part) {
  part.shadows = Shadows::Off;
  part.receivesShadows = false;
  for (Own<Material>& material : part.materials) {
    if (!material) continue;
    material = material->Copy();
    Model::MakeTranslucent(*material);
    material->SetColor(material->color().WithAlpha(QueltGhostBody::Alpha));
  }
}

// The tint has to be set before SeeThrough, which keeps the colour and changes its alpha. Callers
// ask the part for its material afterwards, since it is a copy by then.
MeshRenderer& Part(Node& holder, const char* name, const Own<Mesh>& mesh, const Shader& shader, Color tint) {
  MeshRenderer& part = holder.AddChild(name).Add<MeshRenderer>();
  part.SetMesh(mesh);
  part.SetMaterial(Make<Material>(shader));
  part.material()->SetColor(tint);
  SeeThrough(part);
  return part;
}

// Makes it as large as it will be, and answers its box.
Bounds Fit(Node& holder, float target) {
  // What can't be measured counts as a cube of half a metre. The box is taken before scaling, so
  // its corners are multiplied too: at scale 2, -0.25 to 0.25 becomes -0.5 to 0.5.
  const Bounds box = QueltSpawnSizing::TryMeasure(&holder).value_or(Bounds{One * -0.25f, One * 0.25f});
  const float scale = QueltSpawnSizing::Fit(box, target);
  if (scale <= 0) return box;
  holder.SetLocalScale(One * scale);
  return {box.min * scale, box.max * scale};
}

}  // namespace

Bounds QueltGhostBody::Panel(Node& holder, const Own<Texture>& picture, Color tint, float target) {
  const float ratio = picture && picture->height() > 0
                          ? static_cast<float>(picture->width()) / static_cast<float>(picture->height())
                          : 1;
  // The longer side gets `target`: for 1 metre, a picture of 200 by 100 becomes 1 by 0.5, and one
  // of 100 by 200 becomes 0.5 by 1.
  const Vector3 size{ratio >= 1 ? target : target * ratio, ratio >= 1 ? target / ratio : target, 0.02f};
  MeshRenderer& face = Part(holder, "Face", Mesh::Quad(), Shader::Unlit(), picture ? Color{1, 1, 1} : tint);
  face.node().SetLocalScale({size.x, size.y, 1});
  if (picture) face.material()->SetPicture(picture);
  face.material()->Set("_Cull", 0);
  return {size * -0.5f, size * 0.5f};
}

Bounds QueltGhostBody::Solid(Node& holder, Shape shape, Color tint, float target) {
  const Own<Mesh>& mesh = shape == Shape::Sphere    ? Mesh::Sphere()
                          : shape == Shape::Capsule ? Mesh::Capsule()
                                                    : Mesh::Box();
  Part(holder, "Shape", mesh, Shader::Lit(), tint);
  return Fit(holder, target);
}

Bounds QueltGhostBody::Marker(Node& holder, Color tint) {
  // The part is scaled and not the holder. The box is half of 0.35 to each side, 0.175.
  Part(holder, "Marker", Mesh::Box(), Shader::Lit(), tint).node().SetLocalScale(One * MarkerMetres);
  return {One * (-MarkerMetres / 2), One * (MarkerMetres / 2)};
}

Task<> QueltGhostBody::Fill(Ref<Node> holder, std::string path, float target, Action<const Bounds&> measured) {
  if (!holder || path.empty()) co_return;
  Own<Model> model = Model::Load(path, {.clips = false});
  co_await model->task();
  if (!model->problem.empty()) {
    Log::Warning("[QueltGhostBody] " + model->problem);
    co_return;
  }
  // The holder can go during either wait, so it is asked about after both.
  if (!holder) co_return;
  const Ref<Node> tree = co_await GlbScenes::InstantiateAsync(model, holder);
  if (!holder || !tree) co_return;
  for (Collider* collider : holder->AllBelow<Collider>()) DestroyNow(*collider);
  for (Renderer* part : holder->AllBelow<Renderer>()) SeeThrough(*part);
  // Shown only once the colliders are gone and the materials are see-through.
  tree->SetActive(true);
  measured(Fit(*holder, target));
}
