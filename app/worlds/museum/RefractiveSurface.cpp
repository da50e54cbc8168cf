#include "app/worlds/museum/RefractiveSurface.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/space/nodes/ElementText.h"

void RefractiveSurface::OnCreate() {
  constexpr float Above = 0.18f;  // metres over the bench
  Node& label = node().AddChild("Index");
  label.SetPosition(node().position() + Up * Above);
  label.SetRotation(Quaternion::Looking(-Right));  // to be read by those who stand before the bench
  tmp_ = ElementText::Build(label);
  tmp_->SetSize(0.3f);
  tmp_->SetColor(Color::Hex(0xD9632F));  // seen before the white bench and before the dark board
  Quelt::UI::QueltLoc::Changed().Listen(this, [this] { SetIndex(refractiveIndex); });
}

void RefractiveSurface::SetIndex(float index) {
  refractiveIndex = index;
  tmp_->SetText(Quelt::UI::QueltLoc::Get("world.refraction", {Quelt::UI::QueltNumbers::Say(index, "0.000")}));
}

Matrix4 RefractiveSurface::Pose() const {
  return node().world() * Matrix4::Pose(middle, Quaternion::Around(Up, turned));
}
