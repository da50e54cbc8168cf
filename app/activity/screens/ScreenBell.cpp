/*
 * Builds a small world canvas above a screen and keeps it there until the feet of the player here
 * come near. Over makes the node with its discs and icon, hands it the screen's node and an
 * action, and measures how high it must float. From then on OnLateFrame does the work: it follows
 * the screen, lets BesideWords move the bell away from speech, pulses the ring and decides when
 * the bell ends.
 */
#include "app/activity/screens/ScreenBell.h"

#include "app/activity/screens/QueltScreenNotices.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/QueltTagFacing.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/render/Camera.h"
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
  // The canvas is laid out in units of 0.0065 m: the ring's 60 units come to 0.39 m.
  node.SetLocalScale(One * Unit);
  node.Need<Box>().SetSize({Size, Size});
  ScreenBell& bell = node.Add<ScreenBell>();
  bell.over_ = screen.node();
  bell.seen_ = std::move(seen);
  bell.ring_ = AddDisc(node, "Ring", Size, 0.35f);
  AddDisc(node, "Disc", 48, 1);
  UI::QueltIconSprites::Make(node, "Icon", "notifications", 30, {0.06f, 0.09f, 0.13f, 1}).pointerTarget = false;
  // Measured once, when the bell is made: a node at 1 m whose drawing ends at 1.8 m gives 0.8 +
  // 0.3 = 1.1. Without bounds the default of 0.35 stays.
  if (Bounds seenOfIt; UI::QueltParts::DrawnBounds(&screen.node(), seenOfIt))
    bell.top_ = seenOfIt.max.y - screen.node().position().y + 0.3f;
  node.SetPosition(screen.node().position() + Up * bell.top_);
  QueltTagFacing::On(&node, 0);
  return bell;
}

std::optional<Readable::Words> ScreenBell::ToRead() const {
  return Words{.corners = node().Get<Box>()->Corners(), .lines = 2};
}

// What somebody says would hide it: it stands beside their bubble, still over its screen.
Vector3 ScreenBell::BesideWords(Vector3 place) {
  // At its widest the ring reaches 60 * 0.0065 * 1.6 / 2 = 0.312 m from the middle, which 0.35
  // covers.
  constexpr float Half = 0.35f, Glide = 6;  // metres, with its ring; a second
  const Camera* eye = Camera::Main();
  if (!eye || DeviceManager::IsHeadset()) return place;
  const Vector3 right = eye->node().rotation() * Right;
  const auto isFree = [&](float aside) {
    const Vector3 middle = place + right * aside, seen = eye->ToScreen(middle);
    const float half = eye->ToScreen(middle + right * Half).x - seen.x;
    const Rect area{seen.x - half, seen.y - half, 2 * half, 2 * half};
    return std::ranges::none_of(UI::WordsInRoom::Said(), [&](const Rect& said) { return Overlap(said, area); });
  };
  // Tried in this order, so the bell stays in the middle if it can, and else takes the nearest
  // free place. If all are covered it returns to the middle.
  constexpr float Places[] = {0, 0.4f, -0.4f, 0.8f, -0.8f};  // metres
  const float* free = std::ranges::find_if(Places, isFree);
  const float wanted = free == std::end(Places) ? 0 : *free;
  // Each frame goes a share of the way that is left, a tenth at 60 frames a second. The cap at 1
  // keeps a long frame from overshooting.
  aside_ += (wanted - aside_) * std::min(Glide * Clock::RealDelta(), 1.0f);
  return place + right * aside_;
}

void ScreenBell::OnLateFrame() {
  constexpr float Pulse = 1.4f, Bob = 0.04f;  // seconds, metres
  // The bell is a node of its own in the scene, not a child of the screen, so it has to notice by
  // itself that the screen is gone. The action isn't called then.
  if (!over_) return Destroy(node());
  const auto time = static_cast<float>(std::fmod(Clock::RealTime(), 1000.0));
  const Vector3 place = over_->position();
  node().SetPosition(BesideWords(place + Up * (top_ + Bob * std::sin(3 * time))));
  const float share = std::fmod(time, Pulse) / Pulse;
  ring_->node().SetLocalScale(One * (1 + 0.6f * share));
  ring_->SetColor(ring_->color().WithAlpha(0.45f * (1 - share)));
  // Measured from the screen's place, so that neither the bobbing nor a step aside changes when it
  // counts as seen.
  const std::optional<Vector3> feet = MyFeet();
  if (!feet || std::hypot(feet->x - place.x, feet->z - place.z) > QueltScreenNotices::SeenWithin) return;
  Destroy(node());
  std::exchange(seen_, {})();
}

}  // namespace Quelt::Creator
