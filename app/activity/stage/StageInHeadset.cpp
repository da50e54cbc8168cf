// In a headset the stage is a panel that floats before the eyes, and its fades are a veil right before them.
#include "app/activity/stage/HeadsetCinema.h"
#include "app/activity/stage/PresentStage.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr float Larger = 1.6f;  // than on a screen, so that its smallest letters can be read from there
// 1200 by 675 units. BuildVeil multiplies by Larger again, so the panel is still 2.304 m wide at
// full distance (1200 * 0.0012 * 1.6) while what is drawn on it grows.
constexpr Vector2 Size{1920 / Larger, 1080 / Larger};
constexpr float VeilAway = 0.25f, VeilWidth = 2;  // metres
constexpr uint32_t Walls = 1u | 1u << 8 | 1u << 30;

}  // namespace

// Needs canvas_ to be made already, for it turns that one into the panel. The veil gets a canvas
// of its own with a higher order, and starts clear and disabled.
void PresentStage::BuildVeil() {
  canvas_->SetKind(Canvas::Kind::World);
  canvas_->textSharpness = 4;
  canvas_->node().Add<RayTester>();
  canvas_->node().Get<Box>()->SetSize(Size);
  canvas_->node().SetLocalScale(One * (FollowScale * Larger));

  constexpr float Units = 100;
  Node& node = this->node().AddChild("QueltPresentVeil");
  veilCanvas_ = node.Add<Canvas>([](Canvas& made) {
    made.SetKind(Canvas::Kind::World);
    made.SetOrder(Order + 10);
  });
  node.Need<Box>().SetSize({Units, Units});
  // 100 units become 2 m; at 0.25 m from the eye that reaches about 76 degrees to each side.
  node.SetLocalScale(One * (VeilWidth / Units));
  veil_ = UI::QueltUIFactory::Rect(node, "Veil").node().Add<Image>();
  veil_->pointerTarget = false;
  veil_->SetColor({0, 0, 0, 0});
  veil_->box().Fill();
  veilCanvas_->SetEnabled(false);
}

void PresentStage::OnLayer(uint8_t layer) {
  canvas_->node().SetLayers(layer);
  if (veilCanvas_) veilCanvas_->node().SetLayers(layer);
}

// The veil is set on the eye without easing, since a lag would let its edge into view; the panel
// glides after the heading instead.
void PresentStage::Follow(float step) {
  constexpr float Body = 0.2f, BeforeWall = 0.1f, Nearest = 0.8f, FarOff = 4, Swiftness = 3;  // metres, but Swiftness
  constexpr float BeforeScreen = 0.01f;
  const bool fillsView = card_.alone && card_.until > Clock::RealTime() && cardGroup_->alpha() > 0.001f && !WindowUp();
  if (fillsView)
    HeadsetCinema::Enter(this);
  else
    HeadsetCinema::Leave(this);
  HeadsetCinema::Tick();
  const Node* eye = QueltViewer::Eye();
  if (!eye) return;
  const Vector3 from = eye->position();
  veilCanvas_->node().SetPosition(from + eye->forward() * VeilAway);
  veilCanvas_->node().SetRotation(eye->rotation());

  Node& panel = canvas_->node();
  OverWorld::Set(panel, !HeadsetCinema::On());  // no table hides what is said
  if (HeadsetCinema::On()) {
    panel.SetPosition(HeadsetCinema::Position() - HeadsetCinema::Rotation() * Forward * BeforeScreen);
    panel.SetRotation(HeadsetCinema::Rotation());
    panel.SetLocalScale(One * (HeadsetCinema::Scale * Larger));
    placed_ = false;  // back in the room it is where it belongs at once
    return;
  }
  const Vector3 way = HeadingOf(eye->rotation());
  float away = FollowAway;
  Physics::Hit wall;
  // A hit at 1.5 m puts the panel at 1.4 m; one nearer than 0.9 m leaves it at 0.8 m.
  if (Physics::SweepBall(from, Body, way, wall, FollowAway, {Walls, Physics::Filter::Pass}))
    away = std::max(wall.distance - BeforeWall, Nearest);
  const Vector3 target = from + way * away;
  // The exchange stands first, so that placed_ becomes true whichever way the test goes.
  const bool jumps = !std::exchange(placed_, true) || (panel.position() - target).Length() > FarOff;
  // Eases alike at any frame rate: 1/60 s covers about 5% of what is left, a second about 95%.
  const float share = jumps ? 1 : 1 - std::exp(-Swiftness * step);
  panel.SetPosition(Lerp(panel.position(), target, share));
  // Shrinks with the distance, so the panel fills the same angle: at 1.4 m the scale is about
  // 0.00122 instead of 0.00192.
  panel.SetLocalScale(One * Lerp(panel.localScale().x, FollowScale * Larger * away / FollowAway, share));
  // Uses where the panel is now, not its target, so it faces the eye while still on its way.
  panel.SetRotation(Quaternion::Looking(panel.position() - from, Up));
}

}  // namespace Quelt::Creator
