#include "app/interface/panels/RoomBeside.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

// On low screens, nobody would be large enough in less.
float LeastFree() { return UI::QueltPhoneSize::IsPhone() ? 560.0f : 400.0f; }
float FromEdge() { return UI::QueltPhoneSize::IsPhone() ? 64.0f : 20.0f; }

// Moves what a camera sees to the right, without turning it.
class PictureAside final : public Component {
 public:
  float wanted = 0;  // half pictures
  void OnLateFrame() override {
    constexpr float Smoothing = 0.12f, Still = 0.001f;
    Camera& camera = *node().Get<Camera>();
    if (Camera::Main() != &camera) wanted = 0;  // a film has begun, and the card may go before that ends
    const float delta = Clock::RealDelta();
    if (UI::QueltMotion::Reduced() || std::abs(wanted - now_) < Still)
      now_ = wanted;
    else if (delta > 0)
      now_ = Pursue(now_, wanted, speed_, Smoothing, delta);
    camera.ownProjection.reset();
    if (now_ == 0) return Rest();
    Matrix4 moved = camera.ProjectionMatrix();
    moved(0, 2) += now_;
    camera.ownProjection = moved;
  }
  void OnDisable() override {
    wanted = now_ = speed_ = 0;
    node().Get<Camera>()->ownProjection.reset();
  }

 private:
  float now_ = 0, speed_ = 0;
};

}  // namespace

void RoomBeside::On(Box& card) {
  // Seeing people counts more than larger letters.
  const Canvas& screen = Canvas::Of(card.node())->Root();
  const float width = screen.node().Get<Box>()->width() * UI::QueltPhoneSize::Of(screen),
              both = FromEdge() + card.width() + LeastFree();
  if (auto* size = screen.node().Get<UI::QueltPhoneSize>(); size && both <= width) size->SetCard({both, 0});
  if (!card.node().Get<RoomBeside>()) UI::ScreenPieces::Add(card, {.rank = UI::ScreenRank::Last});  // bubbles avoid it
  auto& beside = card.node().Need<RoomBeside>();
  beside.Wake();
  beside.OnLateFrame();
}

bool RoomBeside::Fits(const Box& card) {
  const Canvas& screen = Canvas::Of(card.node())->Root();
  return !DeviceManager::IsHeadset() && screen.kind() != Canvas::Kind::World &&
         screen.node().Get<Box>()->width() - FromEdge() - card.width() >= LeastFree();
}

void RoomBeside::OnLateFrame() {
  Box& card = *node().Get<Box>();
  const Canvas* canvas = Canvas::Of(node());
  if (!canvas->enabled()) {
    Leave(0);
    return Rest();
  }
  const float width = canvas->Root().node().Get<Box>()->width(), taken = FromEdge() + card.width();
  const bool beside = Fits(card);
  // Only the pivot moves the card aside. Its anchor stays in the middle, so the motion that brings it in still fits.
  card.SetPivot({beside ? (width / 2 - FromEdge()) / card.width() : 0.5f, 1});
  // Beside the card, the room isn't darkened: people there may speak.
  if (Node* veil = node().parent()->Child("Scrim")) veil->Need<Group>().SetAlpha(beside ? 0 : 1);
  Leave(beside ? taken / width : 0);
}

void RoomBeside::OnDisable() { Leave(0); }

void RoomBeside::Leave(float covered) {
  Camera* eye = Camera::Main();
  auto* picture = eye ? eye->node().Get<PictureAside>() : nullptr;
  if (!eye || (!picture && covered == 0)) return;
  if (!picture) picture = &eye->node().Add<PictureAside>();
  if (std::exchange(picture->wanted, covered) != covered) picture->Wake();
}

}  // namespace Quelt::Creator
