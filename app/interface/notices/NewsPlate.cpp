/*
 * Builds the ground of a notice and the round place for its sign. Whether the ground is light
 * paper or a raised card is settled once, while it is built.
 */
#include "app/interface/notices/NewsPlate.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/notices/PlayNotice.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

bool NewsPlate::IsInPlay() {
  // What comes through `PlayNotice` counts as play whatever else is open. Otherwise there has to
  // be a room, with editing off and nothing holding the focus.
  return PlayNotice::Now() || ((*BehindWindows::IsRoom)() && !EditMode::IsOn() && !QueltHoldsFocus::Current());
}

Image& NewsPlate::Under(Node& content) {
  // Asked once and kept, so that paper, colour and shade agree with each other.
  const bool inPlay = IsInPlay();
  if (inPlay) content.Add<QueltPaper>().window = true;
  const QueltTheme* theme = QueltThemes::Current();
  // Without a theme, the corners fall back to a radius of 16.
  Image& plate = AddCardBack(content, inPlay ? ColorRole::Background : ColorRole::SurfaceRaised,
                             theme ? theme->metrics.radiusLarge : 16, QueltLift::Menu);
  if (inPlay) content.Child("Shade")->SetActive(false);  // the cards beside it throw none
  return plate;
}

Node& NewsPlate::Sign(Node& row, ColorRole tint) {
  constexpr float Hint = 0.16f;
  Box& disc = Factory::Rect(row, "Accent");
  Factory::Size(disc, SignSize, SignSize, 0, 0);
  Factory::Row(disc, 0, {}, Align::MiddleCenter);
  disc.node().Add<Image>([&](Image& image) {
    image.pointerTarget = false;
    image.SetSprite(QueltSprites::Circle(static_cast<int>(SignSize)));
    image.SetColor(QueltPaper::At(row, tint).WithAlpha(Hint));
  });
  return disc;
}

}  // namespace Quelt::UI
