#include "app/people/players/NameBoard.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "engine/interface/Canvas.h"
#include "engine/render/Camera.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

Label& NameBoard::Build(Node& board) {
  board.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
  board.SetLocalScale(One * 0.005f);  // a unit is half a centimetre
  board.Need<Box>().SetSize({240, 28});
  board.Add<NameBoard>();
  Factory::Row(board, 0, {}, Align::MiddleCenter);
  Image& plate = Factory::Panel(board, "Plate", ColorRole::Background, 14);
  plate.pointerTarget = false;
  plate.node().Get<QueltThemedImage>()->opacity = 0.86f;
  Factory::Row(plate.node(), 0, {14, 14, 5, 5}, Align::MiddleCenter);
  Label& name = Factory::Text(plate.node(), "Name", TextRole::BodyStrong, "", "", Align::MiddleCenter);
  name.SetTags(false).SetWrap(false);
  return name;
}

void NameBoard::OnLateFrame() {
  Camera* eye = Camera::Main();
  if (!eye) return;
  Vector3 away = node().position() - eye->node().position();
  float size = std::clamp(away.Length() / 4, 0.3f, 2.0f);
  if (std::abs(size / size_ - 1) > 0.02f) node().SetLocalScale(node().localScale() * (size / std::exchange(size_, size)));
  away.y = 0;
  if (away.LengthSquared() > 1e-4f) node().SetRotation(Quaternion::Looking(away));
}
