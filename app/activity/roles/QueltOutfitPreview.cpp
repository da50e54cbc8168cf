/*
 * Shows one's own avatar in a role's outfit, as a picture drawn anew in each frame in which it is
 * seen. Show only stores what to put on. The frame step builds the stage as soon as the avatar has
 * a model, then dresses the copy once for each call of Show, turns it and draws it.
 */
#include "app/activity/roles/QueltOutfitPreview.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr int Width = 400, Height = 560;
constexpr float TurnsPerSecond = 0.06f, DegreesPerUnit = 0.4f;

}  // namespace

QueltOutfitPreview& QueltOutfitPreview::Make(Node& card) {
  Box& screen = UI::QueltUIFactory::Rect(card, "Stage");
  UI::QueltUIFactory::Size(screen, Width, Height).SetMinHeight(0);  // smaller where the window is low
  auto& preview = screen.node().Add<QueltOutfitPreview>();
  preview.screen_ = UI::QueltUIFactory::Rect(screen, "Picture").node().Add<TextureImage>();
  preview.screen_->SetEnabled(false);
  return preview;
}

void QueltOutfitPreview::Show(const RoleDef& role, const TeamDef* team) {
  dressed_ = false;
  // Role and team are copied, because this runs in a later frame, when the caller's own may have
  // moved or gone.
  dress_ = [this, role, team = team ? std::optional(*team) : std::nullopt] {
    PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
    if (!me || !me->model() || !stage_->Standing()) return;
    worn_->Wear(role, team ? &*team : nullptr, *stage_->Standing(), me->node().Below<Animator>(), me->model());
    stage_->Standing()->SetLayers(QueltModelStage::StageLayer);
  };
}

// One's avatar may still be on its way.
void QueltOutfitPreview::Build() {
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me || !me->model()) return;
  stage_ = ::Make<QueltModelStage>();
  QueltOutfit::Undressed(*me, [&] { stage_->Load(*me->model(), Width, Height); });
  worn_ = ::Make<WornOutfit>();
  screen_->SetTexture(stage_->Film());
  stage_->shownIn = screen_;
  screen_->SetEnabled(true);
}

void QueltOutfitPreview::OnLateFrame() {
  if (!stage_) Build();
  const float height = node().Get<Box>()->height();
  // The picture keeps the shape of 400 by 560 at any height: 420 high makes it 300 wide.
  screen_->box().SetSize({height * Width / Height, height});
  if (!stage_ || !stage_->IsSeen()) return;
  if (!std::exchange(dressed_, true) && dress_) dress_();
  // That is 21.6 degrees a second, so a full turn takes nearly 17 seconds.
  if (!held_) yaw_ += Clock::RealDelta() * TurnsPerSecond * 360;
  yaw_ = std::fmod(yaw_, 360.0f);
  stage_->Draw(yaw_, 6, 1);
}

void QueltOutfitPreview::OnDrag(PointerEvent& event) {
  held_ = true;
  yaw_ += event.delta.x * DegreesPerUnit;
}

}  // namespace Quelt::Creator
