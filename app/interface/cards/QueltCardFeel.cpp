/*
 * Keeps two flags, over and held, up to date from pointer events, and lets Apply work out size,
 * plate colour and the opacity of the quiet group from them. On binds the parts and calls Settle,
 * which sets the group without motion; OnDisable brings the card back to rest. The plate's colour
 * is read into rest once, because later it may be a brightened one. QueltStagger stands apart and
 * plays the entrance of a list.
 */
#include "app/interface/cards/QueltCardFeel.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::UI {

QueltCardFeel& QueltCardFeel::On(Node& card, Image* plate, Group* quiet) {
  auto& feel = card.Need<QueltCardFeel>();
  feel.plate = Ref<Image>(plate);
  feel.quiet = Ref<Group>(quiet);
  feel.Settle();
  return feel;
}

::Button& QueltCardFeel::Press(Node& card, Image& plate) {
  On(card, &plate, nullptr);
  return card.Add<::Button>([&](::Button& button) {
    button.target = plate;
    // Apply colours the plate, and a tint from the button would work against it.
    button.tinted = false;
  });
}

bool QueltCardFeel::Touchscreen() { return DeviceManager::IsMobile(); }

void QueltCardFeel::Settle() {
  // Before it is shown, a plate doesn't have the theme's colour yet.
  if (plate && !hasRest && node().shown()) {
    rest = plate->color();
    hasRest = true;
  }
  if (!quiet) return;
  // A fade still running would overwrite the value set next.
  Tween::StopAll(*quiet);
  quiet->SetAlpha(Touchscreen() || keepQuiet || over ? 1 : 0);
}

void QueltCardFeel::Apply() {
  // Settle may have run before the card was shown. The first pointer event then reads the colour,
  // before anything has brightened it.
  if (plate && !std::exchange(hasRest, true)) rest = plate->color();
  // A wide row that grew would stick out of its column: it only gets lighter.
  constexpr float Row = 4;  // times as wide as high
  const Box* box = node().Get<Box>();
  // A row of 400 by 60 is wider than 4 * 60 and keeps its size; a card of 232 by 224 rises. A
  // press comes before both.
  const bool rises = over && (!box || box->width() < Row * box->height());
  QueltMotion::ScaleTo(&node(),
                       held    ? Give
                       : rises ? Lift
                               : 1,
                       held ? QueltMotion::Fast() * 0.7f : QueltMotion::Normal());
  if (plate && hasRest) {
    QueltMotion::ColorTo(plate.Get(), over ? Lerp(rest, {1, 1, 1, 1}, Clamp01(brighten)) : rest, QueltMotion::Normal());
  }
  if (!quiet || Touchscreen() || keepQuiet) return;
  Tween::StopAll(*quiet);
  if (QueltMotion::Reduced())
    quiet->SetAlpha(over);
  else
    Tween::FadeTo(*quiet, over, QueltMotion::Fast()).InRealTime();
}

void QueltCardFeel::OnDisable() {
  // Cleared before Settle runs, which would otherwise leave the quiet parts visible.
  const bool lit = std::exchange(over, false);
  held = false;
  Tween::StopAll(node());
  node().SetLocalScale(One);
  if (!lit) return;
  // Its page was left by a click on it: whoever comes back finds it at rest.
  if (plate) {
    Tween::StopAll(*plate);
    plate->SetColor(rest);
  }
  Settle();
}

void QueltCardFeel::OnPointerEnter(PointerEvent&) {
  if (Touchscreen()) return;
  over = true;
  Apply();
}
void QueltCardFeel::OnPointerExit(PointerEvent&) {
  // A press that leaves the card ends as well, or the card would stay pushed in.
  over = held = false;
  Apply();
}
void QueltCardFeel::OnPointerDown(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  held = true;
  Apply();
}
void QueltCardFeel::OnPointerUp(PointerEvent&) {
  held = false;
  Apply();
}
void QueltCardFeel::OnPointerClick(PointerEvent& event) {
  if (event.button == PointerEvent::Right) menu(event.position);
}

void QueltStagger::Play(Node* list, int most, float step) {
  if (!list || QueltMotion::Reduced()) return;
  int count = 0;
  for (Node* child : list->children()) {
    if (!child->active()) continue;
    // Hidden children don't count, and those past the limit are left as they are. With a step of
    // 0.04 the third one shown waits 0.08 seconds.
    if (count >= most) return;
    float delay = step * static_cast<float>(count++);
    QueltMotion::FadeIn(&child->Need<Group>(), QueltMotion::Slow(), delay);
    Tween::StopAll(*child);
    child->SetLocalScale(One * 0.965f);
    Tween::ScaleTo(*child, 1, QueltMotion::Slow()).SetDelay(delay).SetEase(Ease::OutCubic).InRealTime();
  }
}

}  // namespace Quelt::UI
