/*
 * Builds the plate with a person's name, keeps it above them and lets its rim glow while they
 * speak. Build hands the rim and the speaking icon to QueltNamePlateVoice, and returns the label
 * and the administrator's icon for the caller to fill in. QueltNamePlateAnchor does nothing until
 * it has a body to follow.
 */
#include "app/people/players/NameBoard.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/network/VoiceView.h"
#include "app/people/avatars/TopOfHead.h"
#include "app/people/players/QueltTagFacing.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

NameBoard NameBoard::Build(Node& board, VoiceView& voice) {
  constexpr float UnitsPerMetre = 150, PlateHeight = 28;
  constexpr char32_t VoiceGlyph = 0xE1B8, AdministratorGlyph = 0xE031;
  board.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 2;
  });
  board.Add<QueltPaper>();  // it hangs in the house, not in a window
  board.SetLocalScale(One / UnitsPerMetre);
  // At 150 units per metre, this is 1.6 metres wide and about 0.19 high.
  board.Need<Box>().SetSize({240, PlateHeight});
  Factory::Row(board, 0, {}, Align::MiddleCenter);
  Image& plate = Factory::Panel(board, "Plate", ColorRole::SurfaceRaised, PlateHeight / 2);
  plate.pointerTarget = false;
  plate.node().Get<QueltThemedImage>()->opacity = 0.92f;
  Factory::Row(plate.node(), 6, {14, 14, 4, 4}, Align::MiddleCenter);
  Node& edge = Factory::Rect(plate.node(), "Rim");
  // Outside the layout, the rim can cover the whole plate instead of taking a place in its row.
  edge.Need<LayoutSize>().SetIgnored(true);
  Factory::Stretch(edge.Need<Box>());
  Image& rim = edge.Add<Image>();
  rim.SetSprite(QueltSprites::RoundedOutline(static_cast<int>(PlateHeight) / 2, 2))
      .SetMode(Image::Mode::Sliced)
      .SetFillsCenter(false);
  rim.SetColor({1, 1, 1, 0});
  rim.pointerTarget = false;
  Node& speaks = Factory::Icon(plate.node(), "Speaks", VoiceGlyph, 16, ColorRole::Accent).node();
  Node& keeper = Factory::Icon(plate.node(), "LoggedInTick", AdministratorGlyph, 16, ColorRole::Warning).node();
  keeper.SetActive(false);
  Label& name = Factory::Text(plate.node(), "Name", TextRole::BodyStrong, "", "", Align::MiddleCenter);
  name.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  board.Add<HighlightVoice>([&](HighlightVoice& marks) {
    marks.view = voice;
    marks.speaker = speaks;
  });
  board.Add<QueltNamePlateVoice>([&](QueltNamePlateVoice& glow) {
    glow.rim = rim;
    glow.speaking = speaks;
  });
  board.Add<QueltNamePlateAnchor>();
  QueltTagFacing::On(&board, PlateHeight * 1.15f);
  return {name, keeper};
}

void QueltNamePlateAnchor::OnLateFrame() {
  if (!body) return;
  // Without a given height, the board's own position above the body sets it, and is measured again
  // until it is above 0.
  if (height <= 0) height = node().position().y - body->position().y;
  // The height may have been measured while they crouched: later the head tells it.
  const float up = head ? std::max(height, head->position().y - body->position().y + Clear) : height;
  if (up > 0.01f) node().SetPosition(body->position() + Up * up);
  if (!head) return;
  node().Need<QueltTagFacing>().StandOver(TopOfHead::Of(head->Above<Animator>()).value_or(head->position()));
}

void QueltNamePlateVoice::OnEnable() {
  if (!rim) return;
  // Taken only once: if the plate is enabled again in the middle of a glow, that glow must not
  // become the quiet colour.
  if (!quiet_) quiet_ = rim->color();
  was_ = false;
  since_ = 0;
  rim->SetColor(*quiet_);
}

void QueltNamePlateVoice::OnLateFrame() {
  if (!rim || !quiet_) return;
  bool speaks = speaking && speaking->shown();
  // Restarted at each change, so that every glow begins at the same point of its wave, where the
  // sine is 0.
  if (std::exchange(was_, speaks) != speaks) since_ = Clock::RealTime();
  if (!speaks) {
    rim->SetColor(*quiet_);
    return void();
  }
  // Swings between 0.24 and 1, starting at 0.62; the lower limit for the period keeps the division
  // away from 0.
  double breath = 0.62 + 0.38 * std::sin(2 * Pi * (Clock::RealTime() - since_) / std::max(period, 0.2f));
  Color glow = QueltPaper::At(node(), ColorRole::Accent);
  glow.a = quiet_->a + (1 - quiet_->a) * Clamp01(static_cast<float>(breath));
  rim->SetColor(glow);
}
