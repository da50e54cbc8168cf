/*
 * Hangs two black sheets before the eyes, one whole and one with a clear middle, and moves their
 * opacity towards a goal in each late frame. Jumps, holders, a lost state of the rig's moves and a
 * head in a wall all feed the one goal of the whole sheet, so any of them is enough to darken it.
 * Blink shows its darkness at once, while Prepare, Hold and SetMoving only leave state behind for
 * the next OnLateFrame.
 */
#include "app/people/headset/QueltComfortEffects.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/people/headset/FreeStanding.h"
#include "app/people/headset/QueltComfort.h"
#include "app/people/headset/QueltXRMoves.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/scene/Clock.h"

using Factory = Quelt::UI::QueltUIFactory;

namespace {

constexpr float Side = 1000;  // units of a millimetre, right before the eyes

// A black sheet that nothing in the world hides.
Group& AddSheet(Node& eyes, std::string name, float away, int order) {
  Node& sheet = eyes.AddHiddenChild(std::move(name));
  sheet.layer = eyes.layer;
  sheet.Add<Canvas>([&](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(order);
  });
  OverWorld::Set(sheet, true);
  sheet.Need<Box>().SetSize({Side, Side});
  // A thousand units at a scale of 0.001 make a sheet one metre wide; at 6 cm from the eyes it
  // spans about 166 degrees.
  sheet.SetLocalPose({0, 0, away}, {}, One * 0.001f);
  Group& group = sheet.Add<Group>();
  group.SetAlpha(0);
  return group;
}

void AddBlack(Node& sheet, std::string name, Vector2 from, Vector2 to) {
  Box& box = Factory::Rect(sheet, std::move(name));
  box.SetAnchors(from, to).SetSize({0, 0});
  box.node().Add<Image>([](Image& image) {
    image.pointerTarget = false;
    image.SetColor({0, 0, 0, 1});
  });
}

}  // namespace

void QueltComfortEffects::OnCreate() {
  Group& fade = AddSheet(node(), "QueltComfortFade", 0.06f, FadeOrder);
  AddBlack(fade, "Black", {0, 0}, {1, 1});
  fade_ = fade;
  Group& rim = AddSheet(node(), "QueltComfortRim", 0.07f, FadeOrder - 1);
  // With 0.42 the clear square runs from 0.29 to 0.71 both ways. Left and Right take the full
  // height, so Below and Above fill only the gap between them.
  constexpr float Open = 0.42f;  // what stays clear on each side of the middle, as a share
  AddBlack(rim, "Left", {0, 0}, {0.5f - Open / 2, 1});
  AddBlack(rim, "Right", {0.5f + Open / 2, 0}, {1, 1});
  AddBlack(rim, "Below", {0.5f - Open / 2, 0}, {0.5f + Open / 2, 0.5f - Open / 2});
  AddBlack(rim, "Above", {0.5f - Open / 2, 0.5f + Open / 2}, {0.5f + Open / 2, 1});
  rim_ = rim;
}

void QueltComfortEffects::Blink() {
  if (!QueltComfort::TeleportBlink()) return;
  // Until then the goal stays 1, or the next late frame would already begin to brighten the view.
  blinkUntil_ = Clock::RealTime() + BlinkIn;
  alpha_ = 1;
  Show();
}

void QueltComfortEffects::Prepare(bool jump) { preparing_ = jump && QueltComfort::TeleportBlink(); }

void QueltComfortEffects::Hold(const Object* owner) {
  // An owner is listed once however often it asks, so a single Release is enough.
  if (!owner || std::ranges::any_of(*holds_, [&](const auto& one) { return one == owner; })) return;
  holds_->push_back(Ref<Object>(const_cast<Object*>(owner)));
}

void QueltComfortEffects::Release(const Object* owner) {
  if (std::erase_if(*holds_, [&](const auto& one) { return one == owner; }) && holds_->empty()) easing_ = true;
}

void QueltComfortEffects::OnLateFrame() {
  // A holder that ended without a Release drops out here, or the view would stay dark for good.
  if (std::erase_if(*holds_, [](const auto& one) { return !one; }) && holds_->empty()) easing_ = true;
  const bool held = IsHeld(), blinking = preparing_ || Clock::RealTime() < blinkUntil_,
             lost = rig->InRoom() && rig->Moves().Lost(),
             inWall = rig->InRoom() && QueltComfort::WallFade() &&
                      FreeStanding::HeadIsIn(*rig, node().position(), WallProbe);
  // A hold alone darkens in 0.25 s, anything else in 0.1 s. A frame counts for 1/30 s at most, so
  // that a hitch cannot swallow the fade: at 0.1 s, one frame moves the opacity by no more than a
  // third.
  const float goal = held || blinking || lost || inWall ? 1 : 0,
              speed = goal > alpha_ ? 1 / (blinking || !held ? BlinkIn : HoldIn) : 1 / (easing_ ? HoldOut : BlinkOut),
              step = speed * std::min(Clock::RealDelta(), 1.0f / 30);
  alpha_ += std::clamp(goal - alpha_, -step, step);
  if (held || alpha_ <= 0) easing_ = false;
  Show();
  ShowRim();
}

void QueltComfortEffects::Show() {
  fade_->node().SetActive(alpha_ > 0.001f);
  fade_->SetAlpha(alpha_);
}

void QueltComfortEffects::ShowRim() {
  // The flag is cleared as it is read, so whoever moves the wearer has to set it again for each
  // frame, and the rim opens once they stop.
  const float goal = std::exchange(moving_, false) && QueltComfort::Vignette() ? 1 : 0;
  rimAlpha_ += std::clamp(goal - rimAlpha_, -4 * Clock::RealDelta(), 4 * Clock::RealDelta());
  rim_->node().SetActive(rimAlpha_ > 0.001f);
  rim_->SetAlpha(rimAlpha_);
}
