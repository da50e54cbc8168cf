/*
 * Shows a character in a panel who repeats a motion. Build loads the body onto a stage in the
 * background; what should play is kept in fields, so Play and ShowBase can be called before
 * anybody stands there, and Restart applies it once the body is ready. From then on OnLateFrame
 * draws the stage into the image and begins a finished motion again after a pause. Both the
 * loading and the drawing give way: a newer build replaces an older one, and nothing is drawn
 * while the panel is covered.
 */
#include "app/activity/motions/QueltMotionPreview.h"

#include "app/backend/session/UserData.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "engine/animation/Animator.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

QueltMotionPreview& QueltMotionPreview::Make(Node& parent, int width, int height) {
  Box& box = Factory::Rect(parent, "MotionPreview");
  CreatorUI::Loose(box.node());
  Factory::Stretch(box);
  auto& preview = box.node().Add<QueltMotionPreview>();
  preview.width_ = width;
  preview.height_ = height;
  preview.view_ = box.node().Add<TextureImage>();
  // Hidden until Build has a body to show.
  preview.view_->SetEnabled(false);
  return preview;
}

void QueltMotionPreview::OnStart() {
  // If Show was called before the start, a build has been counted already, and a second one would
  // only load the default look in vain.
  if (builds_ == 0) Build().Forget();
}

void QueltMotionPreview::Show(std::string look, float height) {
  look_ = std::move(look);
  Frame(height);
  Build().Forget();
}

// Also puts the distance back to its start, so a zoom made by hand is lost: 1.78 metres give 2.5 *
// 1.78 = 4.45.
void QueltMotionPreview::Frame(float height) {
  tall_ = std::clamp(height, 0.5f, 3.0f);
  distance_ = 2.5f * tall_;
}

std::string QueltMotionPreview::Look() const {
  return look_.empty() && UserData::Instance ? UserData::Instance->avatarLink : look_;
}

// Only the latest counts.
Task<> QueltMotionPreview::Build() {
  // Each build remembers its number. After a wait, a different number in builds_ means that a
  // newer one has begun, and this one leaves without touching the fields.
  const int build = ++builds_;
  const auto stage = ::Make<MotionStage>();
  const std::string look = Look();
  bool stands = co_await stage->Load(look, width_, height_);
  if (!stands && look_.empty() && !Ended() && build == builds_)  // one's own can't be had
    stands = co_await stage->Load(std::string(QueltAvatarDefaults::AvatarUrl), width_, height_);
  if (Ended() || build != builds_) co_return;
  if (!stands) co_return BodyFailed();
  // Replaced only now that the new body has loaded, so an earlier one stays in view during the
  // wait and after a failure.
  stage_ = stage;
  motion_ = CharacterMotion::Of(*stage->Body());
  motion_->onTheSpot = true;
  motion_->SetBase(CharacterMotion::Standing, "anim:idle_relaxed");
  view_->SetEnabled(true);
  BodyReady();
  Restart();
}

void QueltMotionPreview::Play(const std::string& motion, float speed) {
  playing_ = motion;
  base_ = CharacterMotion::Standing;
  held = false;
  trying_ = nullptr;
  speed_ = speed;
  Restart();
}

// The entry itself is kept, not just its id, so settings that aren't saved yet can be shown.
// Restart prefers it to a lookup.
void QueltMotionPreview::Play(QueltAnimations::Entry entry) {
  playing_ = entry ? entry->id : "";
  base_ = CharacterMotion::Standing;
  held = false;
  trying_ = std::move(entry);
  speed_ = 1;
  Restart();
}

void QueltMotionPreview::Restart() {
  // Clears the pause first, even without a body, so that a time set for the former motion can't
  // restart the new one.
  again_ = 0;
  if (!motion_) return;
  motion_->StopGesture();
  motion_->talking = base_ == CharacterMotion::Talking;
  motion_->speed = base_ == CharacterMotion::Walking ? walkSpeed : base_ == CharacterMotion::Running ? runSpeed : 0;
  handle_ = nullptr;
  if (playing_.empty()) return;
  const QueltAnimations::Entry entry = trying_ ? trying_ : QueltAnimations::Get(playing_);
  // An adjusted copy shows how it was adjusted.
  if (entry && entry->category == "walking" && entry->loop && !entry->IsMotion() && !entry->IsOfLibrary()) {
    motion_->SetBase(CharacterMotion::Walking, playing_);
    motion_->SetBase(CharacterMotion::Running, playing_);
    // These walk by speed, not as a gesture. With the default speeds, "run" has a pace of 3, above
    // 1.35, and goes at 3.2 * speed_. No handle is set, so OnLateFrame never restarts them.
    motion_->speed = (entry->GaitPace() > walkSpeed ? runSpeed : walkSpeed) * speed_;
    return;
  }
  handle_ = trying_ ? motion_->Play(trying_, {}) : motion_->Play(playing_, {.speed = speed_});
}

void QueltMotionPreview::ShowBase(CharacterMotion::Slot slot) {
  playing_.clear();
  trying_ = nullptr;
  base_ = slot;
  Restart();
}

void QueltMotionPreview::OnPointerScroll(PointerEvent& event) {
  // The limits follow the height: for 1.78 metres they are about 1.42 and 7.12.
  distance_ = std::clamp(distance_ - 0.25f * event.scroll.y, 0.8f * tall_, 4 * tall_);
}

// Whether another window covers the preview. Menus and tips leave some of it free.
bool QueltMotionPreview::IsCovered() const {
  const Canvas* canvas = Canvas::Of(node());
  if (!canvas || canvas->Root().kind() != Canvas::Kind::Overlay) return false;
  const auto corners = node().Get<Box>()->Corners();
  // Three points between two corners are tested. A single one that hits nothing, or something of
  // the preview's own canvas, is enough to go on drawing.
  for (const float share : {0.1f, 0.5f, 0.9f}) {
    const Vector3 point = Lerp(corners[0], corners[2], share);
    const Hit hit = Hits::First({point.x, point.y});
    if (!hit || hit.node->IsBelow(canvas->Root().node())) return false;
  }
  return true;
}

void QueltMotionPreview::OnLateFrame() {
  constexpr double Pause = 0.8;  // seconds
  constexpr int LookEvery = 8;   // frames
  if (!Body()) return;
  // Looked up only every eighth frame and remembered in between, so drawing can stop or resume a
  // few frames late.
  if (Clock::Frame() % LookEvery == 0) covered_ = IsCovered();
  if (covered_ || !(*stage_)->IsSeen()) return;
  (*stage_)->ShowIn(*view_, 2048);
  if (*handle_ && (*handle_)->Finished().Done() && !held) {
    // Zero means that the pause hasn't begun. The first frame after the end sets the time, later
    // ones wait for it, and Restart puts it back to zero.
    if (again_ == 0)
      again_ = Clock::RealTime() + Pause;
    else if (Clock::RealTime() >= again_)
      Restart();
  }
  // The closer, the more it is the face that one looks at.
  const float near = Clamp01((distance_ - 2.5f * tall_) / ((0.8f - 2.5f) * tall_));
  // Who sits is in the middle as well.
  const Node* top = (*stage_)->Sits() ? QueltHumanoid::HeadTop(Body()->Below<Animator>()) : nullptr;
  // The share of the full height that the head reaches: 1.3 metres for somebody of 1.78 gives
  // about 0.73. Whoever stands counts as 1.
  const float upright = top ? std::clamp((top->position().y - Body()->position().y) / tall_, 0.5f, 1.0f) : 1;
  // Approaches the new share by the time passed, not by frames, so it looks alike at any frame
  // rate. It scales both the height looked at and the distance, which keeps a seated body as large
  // in the picture.
  upright_ = Lerp(upright_, upright, 1 - std::exp(-6 * Clock::RealDelta()));
  (*stage_)->Draw(yaw_, Lerp(0.52f, 0.93f, near) * tall_ * upright_, distance_ * upright_);
}

}  // namespace Quelt::Creator
