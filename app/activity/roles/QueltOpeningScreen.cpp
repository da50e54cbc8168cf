/*
 * Covers the whole view with a colour and perhaps a picture when the local person has arrived,
 * holds it for the set seconds and fades it out. Arrive starts a showing through Begin, and
 * OnFrame carries it on by two times that stay at -1 until reached: shownAt_, when the loading
 * cover is gone, and pictureAt_, when the picture has come or is no longer waited for. Finish ends
 * each showing, whether faded out, stopped or destroyed, and lets go of the move lock that Begin
 * took.
 */
#include "app/activity/roles/QueltOpeningScreen.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int OverEverything = 32000;
constexpr float FadeIn = 0.45f, FadeOut = 0.6f, PictureWait = 4, CoverWait = 25;  // seconds

}  // namespace

void QueltOpeningScreen::Boot() {
  QueltPlayers::Busy->Add(&QueltOpeningScreen::Showing);
  QueltPlayers::Arrived->Listen(Action<>([] { Arrive(QueltPlayers::Setup().opening); }));
  QueltCreatorNet::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (!in) Stop();
  }));
}

bool QueltOpeningScreen::Showing() { return instance_ && instance_->showing_; }

void QueltOpeningScreen::Stop() {
  if (instance_) instance_->Finish();
}

bool QueltOpeningScreen::Arrive(const OpeningScreenDef& settings) {
  if (!settings.on || EditMode::IsOn() || Showing()) return false;
  if (!instance_) instance_ = &Scenes::Kept().Add("QueltOpeningScreen").Add<QueltOpeningScreen>();
  instance_->Begin(settings);
  return true;
}

Task<> QueltOpeningScreen::WhenGone(Cancel cancel) {
  while (Showing()) co_await NextFrame(cancel);
}

void QueltOpeningScreen::Begin(const OpeningScreenDef& settings) {
  settings_ = settings;
  // Set before anything is seen, so WhenGone also waits while the loading cover is still up.
  showing_ = true;
  arrivedAt_ = Clock::RealTime();
  shownAt_ = pictureAt_ = -1;
  if (!screen_) Build();
  // A colour that can't be read turns black, and one with transparency is made solid.
  colour_->SetColor(UI::QueltTheme::TryHex(settings.colour).value_or(Color{0, 0, 0, 1}).WithAlpha(1));
  picture_->SetEnabled(false);
  group_->SetAlpha(1);
  QueltMoveLock::Hold(this);
}

void QueltOpeningScreen::Build() {
  Canvas& canvas = CreatorUI::Canvas("QueltOpeningScreen", OverEverything);
  screen_ = canvas.node();
  screen_->SetActive(false);
  screen_->Add<ForWearersToo>();
  group_ = screen_->Need<Group>();
  const auto image = [&](const char* name) -> Image& { return Factory::Rect(canvas, name).node().Add<Image>(); };
  colour_ = image("Colour");
  Factory::Stretch(*colour_->node().Get<Box>());
  picture_ = image("Picture");
  picture_->SetKeepsAspect(true);
  picture_->pointerTarget = false;
  picture_->node().Get<Box>()->SetAnchors({0.2f, 0.25f}, {0.8f, 0.75f}).Fill();
}

bool QueltOpeningScreen::Covered() const {
  return Clock::RealTime() < arrivedAt_ + CoverWait && PersistentLoadingCamera::CoverUp();
}

Task<> QueltOpeningScreen::LoadPicture(std::string link) {
  // The time marks this showing: after a Stop and a new Begin it differs, and the late picture is
  // dropped.
  const double shown = shownAt_;
  const Own<Sprite> picture = co_await CreatorPictures::Get(std::move(link));
  if (!showing_ || shownAt_ != shown) co_return;  // another time
  if (picture) {
    picture_->SetSprite(picture);
    picture_->SetColor({1, 1, 1, 0});
    picture_->SetEnabled(true);
  }
  if (pictureAt_ < 0) pictureAt_ = Clock::RealTime();
}

void QueltOpeningScreen::OnFrame() {
  if (!showing_) return;
  const double now = Clock::RealTime();
  if (!QueltCreatorNet::Online() || EditMode::IsOn()) return Finish();
  if (shownAt_ < 0) {
    if (Covered()) return;
    screen_->SetActive(true);
    // Set ahead of LoadPicture, which reads it at its start.
    shownAt_ = now;
    if (const std::string link = settings_.picture.value_or(""); !link.empty())
      LoadPicture(link).Forget();
    else
      pictureAt_ = now;
  }
  if (pictureAt_ < 0 && now > shownAt_ + PictureWait) pictureAt_ = now;
  if (pictureAt_ < 0) return;
  const auto since = static_cast<float>(now - pictureAt_);
  if (picture_->enabled()) picture_->SetColor({1, 1, 1, Clamp01(since / FadeIn)});
  // With 5 seconds set, it stays whole until 5, is at half at 5.3 and ends at 5.6; a setting of 0
  // counts as 1.
  const float left = 1 - Clamp01((since - std::clamp(settings_.seconds, 1.0f, 30.0f)) / FadeOut);
  group_->SetAlpha(left);
  if (left <= 0) Finish();
}

void QueltOpeningScreen::Finish() {
  // A second call does nothing, so the lock is dropped once for each Begin.
  if (!std::exchange(showing_, false)) return;
  if (screen_) screen_->SetActive(false);
  QueltMoveLock::Drop(this);
}

}  // namespace Quelt::Creator
