#include "app/lab/devices/LabBench.h"

#include "app/lab/core/LabObject.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

namespace {

// All benches share the two.
struct Materials {
  Own<Material> top = Make("LabBenchTop", {0.86f, 0.87f, 0.88f, 1}, 0, 0.38f),
                frame = Make("LabBenchFrame", {0.22f, 0.25f, 0.29f, 1}, 0.35f, 0.45f);
  static Own<Material> Make(const char* name, const Color& color, float metallic, float smoothness) {
    auto made = ::Make<Material>(Shader::Lit(), name);
    made->SetColor(color);
    made->Set("_Metallic", metallic);
    made->Set("_Smoothness", smoothness);
    return made;
  }
};
PerRun<Materials> materials;

void AddBox(Node& bench, const char* name, Vector3 middle, Vector3 size, const Own<Material>& material) {
  Node& box = bench.AddChild(name);
  box.SetLocalPose(middle, {}, size);
  box.Add<MeshRenderer>([&](MeshRenderer& shown) {
    shown.SetMesh(Mesh::Box());
    shown.SetMaterial(material);
  });
}

}  // namespace

float LabBench::TopY() const { return node().position().y + measure_.height * node().worldScale().y; }

void LabBench::OnCreate() {
  if (!built_) Build();
}

void LabBench::OnLab(LabObject& lab, const LabChange&) {
  const Measure usual;
  const Measure wanted{.width = lab.Number("width", usual.width),
                       .depth = lab.Number("depth", usual.depth),
                       .height = lab.Number("height", usual.height),
                       .shelf = lab.Bool("shelf")};
  if (wanted == measure_ && built_) return;
  measure_ = wanted;
  Build();
}

void LabBench::Build() {
  constexpr float Thick = 0.035f, Inset = 0.06f;  // metres; of the top; of legs and back from the edges
  const auto& [w, d, h, shelf] = measure_;
  const auto& [top, frame] = materials.Get();
  if (built_) DestroyNow(*built_);
  Node& bench = node().AddHiddenChild("Bench");
  built_ = bench;
  AddBox(bench, "Top", {0, h - Thick / 2, 0}, {w, Thick, d}, top);
  AddBox(bench, "Edge", {0, h - 0.065f, -d / 2 + 0.012f}, {w - 0.02f, 0.06f, 0.024f}, frame);
  for (const float x : {-1.0f, 1.0f}) {
    for (const float z : {-1.0f, 1.0f})
      AddBox(bench, "Leg", {x * (w / 2 - Inset), (h - Thick) / 2, z * (d / 2 - Inset)}, {0.05f, h - Thick, 0.05f},
             frame);
  }
  AddBox(bench, "Back", {0, h - 0.195f, d / 2 - Inset}, {w - 2 * Inset, 0.26f, 0.02f}, frame);
  if (shelf) AddBox(bench, "Shelf", {0, 0.16f, 0}, {w - 0.17f, 0.02f, d - 0.17f}, top);
  bench.SetActive(true);
  node().Need<Collider>().SetBox({0, h / 2, 0}, {w, h, d});
}

}  // namespace Quelt::Interactables
