/*
 * Docks the headset's virtual screen on a television and moves it between there and its wearer.
 * OnStart prepares a copy of the picture and a sign; OnFrame first waits for the screen to exist,
 * then handles the button, rests or wakes the media and updates copy and sign. floating_ chooses
 * the sign's words, while resting_ says that the panel is shown and docked. The copy hides the
 * change between panel and media.
 */
#include "app/home/lounge/QueltLoungeHomeTv.h"

#include "app/home/lounge/QueltLoungeMedia.h"
#include "app/home/lounge/QueltLoungeUI.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/moving/QueltInput.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"

using Quelt::UI::ColorRole;
using Quelt::UI::QueltLoc;
using UI = QueltLoungeUI;

void QueltLoungeHomeTv::OnStart() {
  media_ = Ref<QueltLoungeMedia>(node().Get<QueltLoungeMedia>());
  // The media stays at rest until the screen has been found, because OnFrame returns early before
  // that and does not reach its own call of Rest.
  if (media_) media_->Rest(true);
  BuildCopy();
  BuildHint();
  Relabel();
  QueltLoc::Changed().Listen(this, &QueltLoungeHomeTv::Relabel);
}

// Beside the television, not below it: that one is stretched.
Node& QueltLoungeHomeTv::Before(std::string name, Vector3 place) {
  Node& made = node().parent()->AddChild(std::move(name));
  made.SetPosition(place);
  made.SetRotation(Quaternion::Looking(-node().forward(), node().rotation() * Up));
  return made;
}

void QueltLoungeHomeTv::BuildCopy() {
  const Vector3 size = node().worldScale();
  const Vector2 pixels = Vector2{size.x, size.y} * UI::PixelsPerMetre;
  // The copy hangs 0.008 metres in front of the face, which looks against the forward axis. Its
  // canvas is as large as the television, whose node scale is its size in metres.
  copy_ = UI::WorldCanvas(Before("TvCopy", node().position() - node().forward() * 0.008f), "Copy", pixels, 40);
  copyGroup_ = copy_->node().Add<Group>([](Group& group) {
    group.SetAlpha(0);
    group.SetInteractable(false);
    group.SetBlocksHits(false);
  });
  Image& frame = UI::Panel(copy_->node(), "Frame", pixels, {}, UI::Of(ColorRole::Background));
  frame.node().Add<ShapeMask>();
  picture_ = UI::Rect(frame, "Picture", pixels).node().Add<TextureImage>();
  picture_->pointerTarget = false;
  copy_->SetEnabled(false);
}

// The sign comes along with the screen, since it says how to send that back.
void QueltLoungeHomeTv::PlaceHint() {
  if (!screen_->IsShowing()) return;
  const Node& panel = screen_->Panel()->node();
  // The turn that leads from the television's pose to the panel's. Applied to the sign's original
  // offset and rotation, it keeps the sign in the same place relative to the panel as it had to
  // the television.
  const Quaternion turn = panel.rotation() * Quaternion::Looking(node().forward(), node().rotation() * Up).Inverse();
  // How wide the panel is compared with the television. At half the width the sign is half as
  // large and half as far away.
  const float size = panel.localScale().x * QueltVirtualScreen::PixelWidth / node().worldScale().x;
  sign_->SetPosition(panel.position() + turn * (signPlace_ - node().position()) * size);
  sign_->SetRotation(turn * signTurn_);
  sign_->SetLocalScale(One * size);
}

// On the brass plate below it.
void QueltLoungeHomeTv::BuildHint() {
  constexpr float Plate = 0.033f;  // metres behind the television's face
  const Vector3 down = node().rotation() * Up * (node().worldScale().y / 2 + 0.26f);
  signPlace_ = node().position() - down + node().forward() * Plate;
  Node& holder = Before("TvHint", signPlace_);
  sign_ = holder;
  signTurn_ = holder.rotation();
  Node& sign = UI::WorldCanvas(holder, "Hint", {1100, 110}, 45).node();
  UI::Panel(sign, "Edge", {1100, 110}, {}, UI::Brass.WithAlpha(0.9f));
  UI::Panel(sign, "Back", {1092, 102}, {}, {0.08f, 0.07f, 0.06f, 0.82f});
  hint_ = UI::Text(sign, "Text", "", 44, {0.95f, 0.88f, 0.72f, 1}, {1040, 96}, {});
  hint_->SetAutoSize(30, 44).SetWrap(false);
}

void QueltLoungeHomeTv::Relabel() {
  if (hint_) hint_->SetText(QueltLoc::Get(floating_ ? "lounge.tv.back" : "lounge.tv.bring"));
}

void QueltLoungeHomeTv::OnFrame() {
  // The screen may come into being after this component, so it is looked for in each frame until
  // it is there, then docked once and its picture given to the copy.
  if (!screen_) {
    screen_ = Ref<QueltVirtualScreen>(QueltVirtualScreen::Instance.Get());
    if (!screen_) return;
    screen_->Dock(&node(), node().worldScale().x);
    picture_->SetTexture(Own<Texture>(screen_->Picture()));
  }
  for (QueltHand hand : {QueltHand::Left, QueltHand::Right}) {
    if (!QueltInput::ControllerPressed(hand, QueltControllerButton::Primary)) continue;
    // Passing the docked state as the wish to float makes the button a toggle. The break matters:
    // with both hands pressing in one frame, a second toggle could undo the first.
    screen_->SetFloating(screen_->IsDocked());
    break;
  }
  if (const bool floating = screen_->HasDock() && !screen_->IsDocked(); floating != std::exchange(floating_, floating))
    Relabel();
  const bool rests = screen_->IsShowing() && screen_->IsDocked();
  if (rests != std::exchange(resting_, rests)) {
    changedAt_ = Clock::RealTime();
    // When the panel leaves, the copy stands in at full strength at once, so the television does
    // not go blank before the media has faded in.
    if (!rests && screen_->IsShowing()) copyLevel_ = 1;
  }
  if (media_) media_->Rest(resting_);
  ShowCopy();
  PlaceHint();
}

// A copy of the panel on the television's face covers for it while it comes and goes.
void QueltLoungeHomeTv::ShowCopy() {
  // While the panel is docked but still in flight the copy fades in, and once it has landed the
  // copy vanishes within 0.05 seconds. After the panel has left, the level is held for 0.45
  // seconds and then falls over 0.8, so a full copy is gone after about 1.25.
  float goal = 0, seconds = FadeOutSeconds;
  if (resting_) {
    goal = screen_->InFlight() ? 1 : 0;
    seconds = screen_->InFlight() ? FadeInSeconds : 0.05f;
  } else if (Clock::RealTime() - changedAt_ < HoldSeconds) {
    goal = copyLevel_;
  }
  const float step = Clock::RealDelta() / seconds;
  copyLevel_ += std::clamp(goal - copyLevel_, -step, step);
  copy_->SetEnabled(copyLevel_ > 0.001f);
  copyGroup_->SetAlpha(SmoothStep(0, 1, copyLevel_));
}

void QueltLoungeHomeTv::OnDestroy() {
  // Takes back the dock, which was this node and is about to go.
  if (screen_ && screen_->HasDock()) screen_->Dock(nullptr, 0);
}
