/*
 * Keeps a single ring on a canvas of its own, built at the first Show and used again by later
 * ones. Show says which object to follow and how full the ring is; after that the late frame
 * places it again, since the object or the camera may have moved. On a screen the ring moves
 * within its canvas, while in a headset the whole canvas stands in the room.
 */
#include "app/people/pointing/CreatorHoldRing.h"

#include "app/interface/kit/CreatorShapes.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/Only.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

namespace {
constexpr int CanvasOrder = 2540;
constexpr float Beside = 150, Width = 76;
Only<CreatorHoldRing> live;
}  // namespace

void CreatorHoldRing::Show(Node* at, float amount) {
  if (!live) {
    live = CreatorUI::Canvas("CreatorHoldRing", CanvasOrder).node().Add<CreatorHoldRing>();
    live->Build();
    if (DeviceManager::IsHeadset()) live->HangInRoom();
  }
  live->follow_ = Ref<Node>(at);
  live->fill_->SetShare(Clamp01(amount));
  // Place does nothing while the canvas is off, so this has to come first.
  live->node().Get<Canvas>()->SetEnabled(at);
  live->Place();
}

void CreatorHoldRing::Hide() {
  if (live) live->node().Get<Canvas>()->SetEnabled(false);
}

void CreatorHoldRing::Build() {
  constexpr int Band = 28;  // of 256
  auto part = [](Node& parent, const char* name, Color colour) -> Image& {
    Image& image = UI::QueltUIFactory::Rect(parent, name).node().Add<Image>();
    image.SetSprite(CreatorShapes::Ring(Band)).SetColor(colour);
    // Otherwise the ring could catch the pointer in the middle of a hold.
    image.pointerTarget = false;
    return image;
  };
  Image& ring = part(node(), "Ring", CreatorUI::Alpha(CreatorUI::C(ColorRole::Surface, {0, 0, 0, 1}), 0.85f));
  ring.box().SetAnchors({0.5f, 0.5f}).SetSize({Width, Width});
  Image& fill = part(ring, "Fill", CreatorUI::C(ColorRole::Accent, {0, 1, 1, 1}));
  fill.SetMode(Image::Mode::Radial);
  UI::QueltUIFactory::Stretch(fill.box());
  ring_ = ring.box();
  fill_ = fill;
}

void CreatorHoldRing::HangInRoom() {
  Canvas& canvas = *node().Get<Canvas>();
  canvas.SetKind(Canvas::Kind::World);
  canvas.SetScaler({});
  OverWorld::Set(node(), true);
  node().Get<Box>()->SetSize({Width, Width});
}

// At the left of the prompt, and as large from afar as that is.
void CreatorHoldRing::PlaceInRoom(const Node& eye) {
  const Vector3 way = follow_->position() - eye.position();
  const Quaternion turn = Quaternion::Looking(way);
  // Up to the reading distance the scale stays the same. Beyond it grows with the distance: twice
  // as far away it is doubled, so the ring looks no smaller.
  const float scale =
      QueltWorldPrompt::MetresPerUnit * std::max(way.Length() / QueltWorldPrompt::ReadingDistance, 1.0f);
  // Half the prompt, then one width of the ring up to its middle: half a width stays free between
  // the two.
  const float aside = QueltWorldPrompt::WidthAt(way.Length()) / 2 + Width * scale;
  node().SetLocalPose(follow_->position() - turn * Right * aside, turn, One * scale);
}

// While the object lies behind the camera, the ring stays where it was.
void CreatorHoldRing::Place() {
  Camera* camera = QueltViewer::Camera();
  if (!follow_ || !camera || !node().Get<Canvas>()->enabled()) return;
  if (node().Get<Canvas>()->kind() == Canvas::Kind::World) return PlaceInRoom(camera->node());
  const Vector3 seen = camera->ToScreen(follow_->position());
  if (seen.z <= 0) return;
  // The ring is anchored in the middle of the canvas, so the point is counted from there.
  if (auto point = node().Get<Box>()->PointAt({seen.x, seen.y}, nullptr))
    ring_->SetAnchoredPosition(*point - node().Get<Box>()->rect().center() + Vector2{-Beside, 0});
}

}  // namespace Quelt::Creator
