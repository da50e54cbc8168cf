/*
 * Shows a person from a small stage of their own as an image on a plate. Make sets up the image at
 * once, while Build loads the avatar later, so Wear and Move can be called before there is a body:
 * they store their wishes, and Build carries them out. OnLateFrame then redraws during a motion,
 * for a moment after a change, or when the image has a new size. Otherwise the last picture stays.
 */
#include "app/activity/roles/OwnFigure.h"

#include "app/activity/motions/CharacterMotion.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/LitStage.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/AvatarOf.h"
#include "content/people/FaceExpression.h"
#include "engine/animation/Animator.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr int PictureSize = 480;  // of its picture at first
constexpr double Settling = 0.5;  // seconds until it stands as usual

// Gives an empty link if the other person has no body yet or no user data exists; Build then takes
// the default avatar.
std::string LinkOf(const RoomPlayer* somebody) {
  if (const PlayerNetworkSetup* body = somebody ? AvatarOf(somebody) : nullptr) return body->AvatarUrl();
  return !somebody && UserData::Instance ? UserData::Instance->avatarLink : "";
}

}  // namespace

OwnFigure& OwnFigure::Make(Node& plate, View view, const RoomPlayer* somebody) {
  Box& box = Factory::Rect(plate, "OwnFigure");
  Factory::Size(box).SetIgnored(true);
  Factory::Stretch(box);
  auto& figure = box.node().Add<OwnFigure>();
  figure.look_ = view;
  figure.avatar_ = LinkOf(somebody);
  figure.view_ = box.node().Add<TextureImage>([](TextureImage& image) {
    image.pointerTarget = false;  // a press on it belongs to the plate
  });
  // Off until Build has a person to show, so the plate stays plain if loading fails.
  figure.view_->SetEnabled(false);
  return figure;
}

OwnFigure& OwnFigure::InRoom(Node& parent, float height) {
  Image& plate = Factory::Panel(parent, "Figure", UI::ColorRole::SurfaceRaised, 12);
  LitStage::Paint(plate, 12);
  plate.pointerTarget = false;
  Factory::Size(plate, -1, height);
  return Make(plate, View::Half);
}

void OwnFigure::OnStart() { Build().Forget(); }

Task<> OwnFigure::Build() {
  const auto stage = ::Make<MotionStage>();
  bool stands = !avatar_.empty() && co_await stage->Load(avatar_, PictureSize, PictureSize);
  if (!stands && !Ended())
    stands = co_await stage->Load(std::string(QueltAvatarDefaults::AvatarUrl), PictureSize, PictureSize);
  // The component may have ended during either wait. stage_ is set after this check, so elsewhere
  // a stage_ that isn't null means a loaded body.
  if (Ended() || !stands) co_return;
  stage_ = stage;
  const Node* top = QueltHumanoid::HeadTop(stage->Body()->Below<Animator>());
  // Measured from the body's origin up to the top of the head. Without such a node the default of
  // 1.7 m stays.
  if (top) tall_ = top->position().y - stage->Body()->position().y;
  auto& motion = CharacterMotion::Of(*stage->Body());
  motion.onTheSpot = true;
  motion.SetBase(CharacterMotion::Standing, "anim:idle_relaxed");
  FaceExpression::Of(*stage->Body()).Show(FaceExpression::Happy);
  Dress();
  // Emptied first, because Move does nothing when the motion equals the stored one.
  if (!motion_.empty()) Move(std::exchange(motion_, {}));
  view_->SetEnabled(true);
}

void OwnFigure::Wear(const RoleDef* role, const TeamDef* team) {
  const auto id = [](const auto* one) { return one ? std::string_view(one->id) : std::string_view(); };
  // Roles and teams are compared by id; if both are the same, the outfit isn't built again. Copies
  // are kept, as Dress may need them long after this call.
  if (id(role) == id(role_ ? &*role_ : nullptr) && id(team) == id(team_ ? &*team_ : nullptr)) return;
  role_ = role ? std::optional(*role) : std::nullopt;
  team_ = team ? std::optional(*team) : std::nullopt;
  Dress();
}

void OwnFigure::Dress() {
  settledAt_ = Clock::RealTime() + Settling;
  if (!stage_) return;
  // The old outfit goes before the new one is put on, and without a role the body stays as it was
  // loaded.
  worn_ = nullptr;
  top_ = tall_;
  if (!role_) return;
  Node& body = *stage_->Body();
  worn_ = ::Make<WornOutfit>();
  worn_->Wear(*role_, team_ ? &*team_ : nullptr, body, body.Below<Animator>());
  // A hat that reaches 1.85 m on a person of 1.7 m makes this 1.85, which moves the half view up.
  top_ = std::max(tall_, worn_->Top() - body.position().y);
  // Parts that were just put on need the stage's layer as well, so this comes after Wear.
  body.SetLayers(QueltModelStage::StageLayer);
}

void OwnFigure::Move(const std::string& motion) {
  if (motion_ == motion) return;
  // A stored motion also keeps OnLateFrame drawing, until Rest clears it.
  motion_ = motion;
  if (stage_ && !UI::QueltMotion::Reduced()) CharacterMotion::Of(*stage_->Body()).Play(motion, {});
}

void OwnFigure::Rest() {
  if (motion_.empty()) return;
  motion_.clear();
  // Drawing goes on for half a second, so the picture doesn't freeze in the middle of the gesture.
  settledAt_ = Clock::RealTime() + Settling;
  if (stage_) CharacterMotion::Of(*stage_->Body()).StopGesture();
}

void OwnFigure::OnLateFrame() {
  if (!stage_) return;
  if (!stage_->IsSeen())
    settledAt_ = Clock::RealTime() + Settling;  // it may change until it is seen
  else if (!motion_.empty() || Clock::RealTime() < settledAt_ || drawnFor_ != view_->box().size())
    Draw();
}

void OwnFigure::Draw() {
  drawnFor_ = view_->box().size();  // its card may still find its width
  stage_->ShowIn(*view_, 1024);
  if (look_ == View::Half)  // head and chest, with a little room above the hat
    stage_->Draw(12, top_ - 0.34f, 1.5f);
  else if (look_ == View::Large) {  // with both arms up
    constexpr float Seen = 0.87f;   // of a body, on a plate of the usual shape
    // A plate of 300 by 504 has a shape of 1.68, so `more` is 1.2. The view gets 1.2 times as high
    // and its middle sinks by half of what was added, from 0.70 to 0.613 of the body; so the upper
    // edge stays and legs appear below. A width of 0, before the layout is done, counts as 1.
    const float more = std::clamp(drawnFor_.y / std::max(drawnFor_.x, 1.0f) / LargeShape, 1.0f, ToTheFeet);
    stage_->Draw(16, (0.70f - Seen / 2 * (more - 1)) * tall_, 1.52f * more * tall_);
  } else
    stage_->Draw(0, 0.61f * tall_, 2.27f * tall_);
}

}  // namespace Quelt::Creator
