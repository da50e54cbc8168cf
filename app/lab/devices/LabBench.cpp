/*
 * Builds a bench out of boxes below a single child node, and throws that child away to build anew
 * when the measure changes. OnCreate builds only if there is no bench yet; OnLab reads the wanted
 * measure from the lab object and calls Build only when it differs. The boxes take their materials
 * from one shared set, and one collider on the node itself covers the whole bench.
 */
#include "app/lab/devices/LabBench.h"

#include "app/lab/core/LabObject.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

namespace {

// All benches share them.
struct Materials {
  Own<Material> top = Make("LabBenchTop", {0.86f, 0.87f, 0.88f, 1}, 0, 0.38f),
                frame = Make("LabBenchFrame", {0.22f, 0.25f, 0.29f, 1}, 0.35f, 0.45f),
                mat = Make("LabBenchMat", {0.69f, 0.79f, 0.74f, 1}, 0, 0.2f),
                lines = Make("LabBenchLines", {0.82f, 0.88f, 0.84f, 1}, 0, 0.2f);
  static Own<Material> Make(const char* name, const Color& color, float metallic, float smoothness) {
    // The leading colons call the free function; without them the name would mean this method.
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

// A line every ten centimetres, counted from the middle: one sees how large things are.
Own<Mesh> LinesOn(Vector3 sheet, float height) {
  // All lines go into one mesh, so that the whole grid needs a single renderer.
  constexpr float Apart = 0.1f, Wide = 0.003f, Thick = 0.0003f;  // metres
  auto made = Make<Mesh>("LabBenchLines");
  const auto draw = [&](float length, const auto& line) {
    // The 0.1 keeps lines at least a centimetre from the edge of the sheet. A sheet 1.36 wide
    // gives 6.7, so 6 on each side and 13 in all; one 0.61 deep gives 2.95, so 2 on each side,
    // since a third would lie 5 millimetres from the edge.
    const int most = static_cast<int>(length / 2 / Apart - 0.1f);
    for (int i = -most; i <= most; ++i) {
      const auto [middle, size] = line(Apart * static_cast<float>(i));
      made->Append(*Mesh::Box(), Matrix4::Pose(middle + Up * (height + Thick / 2), {}, size));
    }
  };
  draw(sheet.x, [&](float at) { return std::pair{Vector3{at, 0, 0}, Vector3{Wide, Thick, sheet.z}}; });
  draw(sheet.z, [&](float at) { return std::pair{Vector3{0, 0, at}, Vector3{sheet.x, Thick, Wide}}; });
  made->Changed();
  return made;
}

}  // namespace

// Only the height is scaled, so this holds while the bench stands upright.
float LabBench::TopY() const { return node().position().y + measure_.height * node().worldScale().y; }

void LabBench::OnCreate() {
  if (!built_) Build();
}

void LabBench::OnLab(LabObject& lab, const LabChange&) {
  // The defaults of the struct serve as fallbacks for the three lengths.
  const Measure usual;
  const Measure wanted{.width = lab.Number("width", usual.width),
                       .depth = lab.Number("depth", usual.depth),
                       .height = lab.Number("height", usual.height),
                       .shelf = lab.Bool("shelf")};
  // Other changes of the object arrive here too and must not cost a rebuild. A missing bench is
  // built even when the measure is the usual one.
  if (wanted == measure_ && built_) return;
  measure_ = wanted;
  Build();
}

void LabBench::Build() {
  constexpr float Thick = 0.035f, Inset = 0.06f;  // metres; of the top; of legs and back from the edges
  const auto& [w, d, h, shelf] = measure_;
  const auto& [top, frame, mat, lines] = materials.Get();
  if (built_) DestroyNow(*built_);
  Node& bench = node().AddHiddenChild("Bench");
  built_ = bench;
  // The box hangs half its thickness below h, which puts its upper face exactly at h: for 0.9 the
  // middle is at 0.8825.
  AddBox(bench, "Top", {0, h - Thick / 2, 0}, {w, Thick, d}, top);
  // Thinner than the shades of glasses lie above the top.
  constexpr float Sheet = 0.0006f, Bare = 0.07f;
  // The mat leaves a rim of 7 centimetres bare on every side.
  const Vector3 sheet{w - 2 * Bare, Sheet, d - 2 * Bare};
  AddBox(bench, "Mat", {0, h + Sheet / 2, 0}, sheet, mat);
  bench.AddChild("Lines").Add<MeshRenderer>([&](MeshRenderer& shown) {
    // The lines start on the upper face of the mat and end 0.0009 above the top. Faces at the same
    // height would flicker.
    shown.SetMesh(LinesOn(sheet, h + Sheet));
    shown.SetMaterial(lines);
    shown.shadows = Shadows::Off;
  });
  AddBox(bench, "Edge", {0, h - 0.065f, -d / 2 + 0.012f}, {w - 0.02f, 0.06f, 0.024f}, frame);
  // The signs give the four corners. Legs end at the underside of the top: 0.865 for a height of
  // 0.9.
  for (const float x : {-1.0f, 1.0f}) {
    for (const float z : {-1.0f, 1.0f})
      AddBox(bench, "Leg", {x * (w / 2 - Inset), (h - Thick) / 2, z * (d / 2 - Inset)}, {0.05f, h - Thick, 0.05f},
             frame);
  }
  AddBox(bench, "Back", {0, h - 0.195f, d / 2 - Inset}, {w - 2 * Inset, 0.26f, 0.02f}, frame);
  if (shelf) AddBox(bench, "Shelf", {0, 0.16f, 0}, {w - 0.17f, 0.02f, d - 0.17f}, top);
  bench.SetActive(true);
  // The box also fills the space between the legs, and its upper face is level with the top.
  node().Need<Collider>().SetBox({0, h / 2, 0}, {w, h, d});
}

}  // namespace Quelt::Interactables
