#include "app/activity/screens/ScreenBell.h"

#include "app/activity/screens/QueltScreenNotices.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/QueltTagFacing.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

constexpr float Size = 60;

Image& AddDisc(Node& parent, const char* name, float size, float alpha) {
  Image& disc = UI::QueltUIFactory::Rect(parent, name).node().Add<Image>();
  disc.pointerTarget = false;
  disc.SetSprite(UI::QueltSprites::Rounded(48)).SetMode(Image::Mode::Sliced).SetMultiplier(1.6f);
  disc.SetColor({0.133f, 0.827f, 0.933f, alpha});
  disc.box().SetAnchors({0.5f, 0.5f}).SetSize({size, size});
  return disc;
}

}  // namespace

ScreenBell& ScreenBell::Over(const QueltObjectScreen& screen, Action<> seen) {
  Node& node = Scenes::Active().Add("ScreenBell");
  node.Add<EditExcludeFromBounds>();
  node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 4;
  });
  node.SetLocalScale(One * Unit);
  node.Need<Box>().SetSize({Size, Size});
  ScreenBell& bell = node.Add<ScreenBell>();
  bell.over_ = screen.node();
  bell.seen_ = std::move(seen);
  bell.ring_ = AddDisc(node, "Ring", Size, 0.35f);
  AddDisc(node, "Disc", 48, 1);
  UI::QueltIconSprites::Make(node, "Icon", "notifications", 30, {0.06f, 0.09f, 0.13f, 1}).pointerTarget = false;
  if (Bounds seenOfIt; UI::QueltParts::DrawnBounds(&screen.node(), seenOfIt))
    bell.top_ = seenOfIt.max.y - screen.node().position().y + 0.3f;
  node.SetPosition(screen.node().position() + Up * bell.top_);
  QueltTagFacing::On(&node, 0);
  return bell;
}

std::optional<Readable::Words> ScreenBell::ToRead() const {
  return Words{.corners = node().Get<Box>()->Corners(), .lines = 2};
}

void ScreenBell::OnLateFrame() {
  constexpr float Pulse = 1.4f, Bob = 0.04f;  // seconds, metres
  if (!over_) return Destroy(node());
  const auto time = static_cast<float>(std::fmod(Clock::RealTime(), 1000.0));
  const Vector3 place = over_->position();
  node().SetPosition(place + Up * (top_ + Bob * std::sin(3 * time)));
  const float share = std::fmod(time, Pulse) / Pulse;
  ring_->node().SetLocalScale(One * (1 + 0.6f * share));
  ring_->SetColor(ring_->color().WithAlpha(0.45f * (1 - share)));
  const std::optional<Vector3> feet = MyFeet();
  if (!feet || std::hypot(feet->x - place.x, feet->z - place.z) > QueltScreenNotices::SeenWithin) return;
  Destroy(node());
  std::exchange(seen_, {})();
}

}  // namespace Quelt::Creator
