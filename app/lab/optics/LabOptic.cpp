/*
 * Measures the pieces that light can meet and describes each as an Optic: a flat sheet or a solid
 * block, with its optical values. Moves and changed values just mark a piece as stale;
 * LabBeamTrace calls Measure, which does the work through the Fill of the kind and reports whether
 * figures() is new. Showing or hiding a piece raises the shared generation, which tells the tracer
 * that its list no longer matches by index.
 */
#include "app/lab/optics/LabOptic.h"

#include "app/lab/core/LabParts.h"
#include "app/lab/stations/LabReadings.h"
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

namespace {

const Mesh* MeshOf(const Node* node) {
  const MeshRenderer* drawn = node ? node->Get<MeshRenderer>() : nullptr;
  return drawn ? drawn->mesh().Get() : nullptr;
}

// The middle of a thin piece, as a sheet. Its front looks away from `behind`.
bool SheetOf(const Node* node, const Vector3* behind, OpticShape& into) {
  const Mesh* mesh = MeshOf(node);
  if (!mesh) return false;
  const Vector3 size = mesh->bounds.size();
  // Picks the axis with the smallest size, the earlier one if two are equal. A size of (0.1, 0.1,
  // 0.002) gives 2, so the sheet spans axes 0 and 1.
  const int thin = size.x <= size.y && size.x <= size.z ? 0 : size.y <= size.z ? 1 : 2;
  const auto half = [&](int axis) {
    Vector3 way;
    way[axis] = size[axis] / 2;
    return node->world().Direction(way);
  };
  const Vector3 middle = node->world().Point(mesh->bounds.center());
  Vector3 across = half((thin + 1) % 3);
  const Vector3 up = half((thin + 2) % 3);
  // Turning one half axis round reverses the normal but leaves the outline as it was.
  if (behind && Dot(Cross(across, up), middle - *behind) < 0) across = -across;
  into = OpticShape::Sheet(middle, across, up);
  return true;
}

}  // namespace

// ---- all of them

void LabOptic::OnCreate() { lab_ = node().Above<LabObject>(); }

void LabOptic::OnShown() {
  ++*generation_;
  stale_ = true;
}

void LabOptic::OnHidden() { ++*generation_; }

std::string LabOptic::Text(std::string_view key, std::string_view fallback) const {
  // The fallback serves only a piece without a lab object; with one, the object's own answer is
  // returned, whatever it is.
  return lab_ ? lab_->Text(key) : std::string(fallback);
}

bool LabOptic::ShowsAngles() const {
  return lab_ && lab_->Bool("angles") && LabReadings::Shows(*lab_, LabReadings::Angle);
}

// This can raise the mark but not lower it, so a move that is still waiting to be measured isn't
// lost.
void LabOptic::CheckReadings() { stale_ = stale_ || ShowsAngles() != figures_.showsAngles; }

bool LabOptic::Measure() {
  if (!std::exchange(stale_, false)) return false;
  node().world();  // asked for, it is told when the node moves again
  // Starts from fresh figures, so nothing from an earlier Fill remains. A failed Fill empties the
  // shape and still returns true, because the tracer has to learn that the piece is gone from its
  // old place.
  figures_ = {.kind = Kind(), .showsAngles = ShowsAngles()};
  if (!Fill(figures_)) figures_.shape = {};
  return true;
}

// ---- each

void LabMirrorOptic::OnCreate() {
  LabOptic::OnCreate();
  if (!surface) surface = LabParts::Find(&node(), "_Surface");
  if (!behind) behind = LabParts::Find(&node(), "_Plate");
}

bool LabMirrorOptic::Fill(Optic& figures) const {
  if (!surface) return false;
  // Without a plate, a point behind the surface stands in for it, so the front is where the
  // surface looks.
  const Vector3 back = behind ? LabParts::BoundsOf(*behind).center() : surface->position() - surface->forward();
  figures.reflects = Text("reflect", "100") == "50" ? 0.5f : 1;
  return SheetOf(surface.Get(), &back, figures.shape);
}

void LabFilterOptic::OnCreate() {
  LabOptic::OnCreate();
  if (!gel) gel = LabParts::Find(&node(), "_Gel");
}

bool LabFilterOptic::Fill(Optic& figures) const {
  figures.colour = LabLight::ColourOf(Text("colour", "red"));
  return SheetOf(gel.Get(), nullptr, figures.shape);
}

bool LabBlockerOptic::Fill(Optic& figures) const {
  // Looked up at each measuring, since "size" may name another piece by then; a size of "M" leads
  // to "_M".
  const Node* piece = LabParts::Find(&node(), "_" + Text("size", "M"));
  const Mesh* mesh = MeshOf(piece);
  if (!mesh) return false;
  figures.shape = OpticShape::Block(std::make_shared<BlockForm>(BlockForm::Box(mesh->bounds)), piece->world());
  return true;
}

void LabTargetOptic::OnCreate() {
  LabOptic::OnCreate();
  if (!head) head = LabParts::Find(&node(), "_Head");
  if (!sensor) sensor = LabParts::Find(&node(), "SensorCentre");
}

bool LabTargetOptic::Fill(Optic& figures) const {
  if (!sensor) return false;
  const Vector3 facing = head ? (sensor->position() - head->position()).Unit() : node().forward();
  Vector3 side = Cross(Up, facing);
  // The squared length is below 0.5 when the sensor looks within 45 degrees of straight up or
  // down. There Up is too near to `facing` to give a steady side, and Right is sure to be far
  // enough from it.
  if (side.LengthSquared() < 0.5f) side = Cross(Right, facing);
  side = side.Unit();
  figures.shape = OpticShape::Sheet(sensor->position(), side * radius, Cross(facing, side) * radius, true);
  return true;
}

// In metres, as they are drawn.
const std::array<LabRefractorOptic::Shape, 3>& LabRefractorOptic::Shapes() {
  constexpr float High = 0.12f;
  // Built once and shared by all refractors. The prism's corners average to zero, so its form is
  // centred on the piece's origin: twice -0.0462 and once 0.0924.
  static const std::array<Shape, 3> shapes{{
      {"rect", "_Rect",
       std::make_shared<BlockForm>(BlockForm::Box({{-0.1f, -High / 2, -0.05f}, {0.1f, High / 2, 0.05f}}))},
      {"half", "_HalfCircle", std::make_shared<BlockForm>(BlockForm::HalfDisc(0.1f, High))},
      {"prism", "_Prism",
       std::make_shared<BlockForm>(BlockForm::Upright({{-0.08f, -0.0462f}, {0.08f, -0.0462f}, {0, 0.0924f}}, High))},
  }};
  return shapes;
}

bool LabRefractorOptic::Fill(Optic& figures) const {
  const std::string value = Text("shape", "rect"), material = Text("material", "glass");
  const auto& shapes = Shapes();
  const auto shape = std::ranges::find(shapes, value, [](const Shape& one) { return std::string_view(one.value); });
  // An unknown value falls back to the first entry, "rect".
  const Shape& chosen = shape == shapes.end() ? shapes[0] : *shape;
  const Node* piece = LabParts::Find(&node(), chosen.piece);
  if (!piece) return false;
  // Each colour gets its own index by wavelength, so one block can bend colours differently.
  for (size_t i = 0; i < LabLight::Colours.size(); ++i)
    figures.indices[i] = LabLight::Index(material, Lab() ? Lab()->Number("index", 1.5f) : 1.5f,
                                         LabLight::Wavelength(LabLight::Colours[i]));
  figures.showsReflected = !Lab() || Lab()->Bool("reflected");
  figures.shape = OpticShape::Block(chosen.form, piece->world());
  return true;
}

}  // namespace Quelt::Interactables
