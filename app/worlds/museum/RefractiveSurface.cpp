/*
 * Keeps a label over an optical block that names its refractive index, and gives the pose of the
 * block's form. OnCreate builds a hidden plate and empty words; SetIndex fills them in, fits the
 * plate around the text and shows it. From then on OnLateFrame hides or shows both, depending on
 * whether another label already covers that part of the screen. SetIndex needs what OnCreate
 * built.
 */
#include "app/worlds/museum/RefractiveSurface.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/nodes/ElementText.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"

void RefractiveSurface::OnCreate() {
  constexpr float Above = 0.18f, LetterSize = 0.26f;  // metres over the bench; tenths of a metre
  Node& label = node().AddChild("Index");
  label.SetPosition(node().position() + Up * Above);
  label.Add<Quelt::Creator::CreatorBillboard>([](auto& made) { made.letters = LetterSize / 10; });
  // Dark letters on paper are read before the white bench, before the dark board, and across the edge of both.
  plate_ = label.AddHiddenChild("Plate").Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Mesh::Quad());
    made.SetMaterial(Material::Of("QUELT/TextPlate"));
    made.shadows = Shadows::Off;
  });
  tmp_ = ElementText::Build(label.AddChild("Words"));
  tmp_->node().SetLocalPosition(Forward * -0.003f);
  tmp_->SetSize(LetterSize);
  tmp_->SetColor(Color::Hex(0x1D2733));
  Quelt::UI::QueltLoc::Changed().Listen(this, [this] { SetIndex(refractiveIndex); });
}

void RefractiveSurface::SetIndex(float index) {
  refractiveIndex = index;
  tmp_->SetText(Quelt::UI::QueltLoc::Get("world.refraction", {Quelt::UI::QueltNumbers::Say(index, "0.000")}));
  constexpr float Around = 0.014f, Round = 0.01f;  // metres
  // Words of 0.2 by 0.03 at a scale of 1 get a plate of 0.228 by 0.044: Around on the left and
  // right, half of it above and below.
  const Vector2 size = tmp_->Size() / plate_->node().parent()->worldScale().y + Vector2{2 * Around, Around};
  plate_->node().SetLocalScale({size.x, size.y, 1});
  Overrides look;
  look.Set("_BaseColor", Color::Hex(0xFFF8EC));
  look.Set("_Size", Vector4{size.x, size.y, 0, 0});
  look.Set("_Radius", Round);
  plate_->SetOverrides(look);
  plate_->node().SetActive(true);
}

std::optional<Readable::Words> RefractiveSurface::ToRead() const {
  if (!plate_ || !plate_->node().shown()) return std::nullopt;
  return Words{.corners = Corners(), .lines = 1};
}

std::array<Vector3, 4> RefractiveSurface::Corners() const {
  const auto corner = [&](float x, float y) { return plate_->node().world().Point({x, y, 0}); };
  return {corner(-0.5f, -0.5f), corner(-0.5f, 0.5f), corner(0.5f, 0.5f), corner(0.5f, -0.5f)};
}

// From across the room, some would lie on others: the nearest ones stay.
void RefractiveSurface::OnLateFrame() {
  const Camera* eye = QueltViewer::Camera();
  if (!eye || !plate_ || !tmp_ || tmp_->label->text().empty()) return;
  Bounds area;
  for (const Vector3& corner : Corners()) area.Add(corner);
  const Rect seen = QueltSight::OnScreen(*eye, area);
  const bool isFree = !place_.IsUnder(seen, Quelt::UI::RoomLabel::Rank::Count);
  // A hidden label stands with an empty rectangle and so claims no room on the screen.
  place_.Stand(isFree ? seen : Rect(), Distance(eye->node().position(), area.center()));
  // Just these two nodes are switched off, not the component's own, so the test goes on and the
  // label can come back.
  plate_->node().SetActive(isFree);
  tmp_->node().SetActive(isFree);
}

Matrix4 RefractiveSurface::Pose() const {
  // The form is turned about its own middle first, then moved to it, then placed with the node.
  return node().world() * Matrix4::Pose(middle, Quaternion::Around(Up, turned));
}
