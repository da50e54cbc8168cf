/*
 * Makes the veil and the card that dialogs stand on, and keeps the veils of several dialogs from
 * adding up. Each enabled veil enters itself in a shared list and, whenever the holders of the
 * focus change, works out whether its dialog is the last. Only then does it show its colour; the
 * others turn clear but stay in place. When no dialog is left, a separate veil takes over at the
 * same canvas order and fades out.
 */
#include "app/interface/widgets/QueltDialogFrame.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

constexpr float Strength = 0.55f;  // one for all: people still see where they are

// What is left of the last veil for a moment. Dialogs often follow each other: without it, the whole screen would flash
// up between them.
class FadingVeil {
 public:
  // While a dialog is open, with its veil; null: none is.
  static void Follow(const Node* last) {
    // Kept when null comes, since the alpha of the veil that has just gone is read below.
    if (last) *last_ = *last;
    const std::optional<int> order = last ? std::optional(Canvas::Of(*last)->order()) : std::nullopt;
    // Every veil reports on each change, so most calls bring the same order and end here.
    if (std::exchange(*below_, order) == order || DeviceManager::IsHeadset()) return;
    if (order) {
      if (!*veil_) Make();
      // Made ready while the dialog is open, but hidden: it has the right order at the moment the
      // dialog goes.
      Canvas::Of((*veil_)->node())->SetOrder(*order);
      return (*veil_)->node().SetActive(false);
    }
    // The fade starts from the alpha the last veil had, or from 1 if the veil is gone or has no
    // group. At 0 there is nothing to fade.
    const auto* look = *last_ ? (*last_)->Get<Group>() : nullptr;
    const float left = look ? look->alpha() : 1;  // beside some cards, the room was bright
    if (!*veil_ || left <= 0) return;
    (*veil_)->SetAlpha(left);
    (*veil_)->node().SetActive(true);
    QueltMotion::FadeOut(veil_->Get(), true, QueltMotion::Normal());
  }

 private:
  static void Make() {
    Image& veil = Factory::Panel(MakeOverlay("FadingVeil", 0).node(), "Veil", ColorRole::Overlay, 0);
    veil.pointerTarget = false;
    auto& look = *veil.node().Get<QueltThemedImage>();
    look.opacity = Strength;
    look.Apply();
    Factory::Stretch(veil.box());
    *veil_ = veil.node().Add<Group>();
  }
  static inline PerRun<std::optional<int>> below_;
  static inline PerRun<Ref<const Node>> last_;
  static inline PerRun<Ref<Group>> veil_;
};

class DialogVeil final : public Component {
 public:
  void OnEnable() override {
    QueltHoldsFocus::Changed->Listen(this, &DialogVeil::ShowLast);
    all_->push_back(this);
    ShowLast();
  }
  void OnDisable() override {
    QueltHoldsFocus::Changed->Stop(this, &DialogVeil::ShowLast);
    // Taken out before Last() looks, or the closing dialog could be found as the last one.
    std::erase(*all_, this);
    FadingVeil::Follow(Last());
  }

 private:
  int Place() const {
    // The holder may sit above the veil or below it; -1 means there is none.
    const auto* holder = node().Above<QueltHoldsFocus>();
    if (!holder) holder = node().Below<QueltHoldsFocus>();
    return holder ? holder->Place() : -1;
  }
  static const Node* Last() {
    const Node* last = nullptr;
    int highest = 0;
    for (const DialogVeil* one : *all_) {
      const Canvas* canvas = one->Place() < 0 ? nullptr : Canvas::Of(one->node());
      // The highest canvas order wins; of two equal ones, the one enabled first.
      if (!canvas || (last && canvas->order() <= highest)) continue;
      last = &one->node();
      highest = canvas->order();
    }
    return last;
  }
  void ShowLast() {
    FadingVeil::Follow(Last());
    auto* look = node().Get<QueltThemedImage>();
    if (!look) return;  // this dialog is just ending
    const int own = Place();
    // A veil without a holder cannot be compared and counts as last, so it is shown.
    const bool last = own < 0 || std::ranges::none_of(*all_, [&](const DialogVeil* one) { return one->Place() > own; });
    const float wanted = last ? Strength : 0;
    // Applied only when the opacity really changes.
    if (std::exchange(look->opacity, wanted) != wanted) look->Apply();
  }
  static inline PerRun<std::vector<DialogVeil*>> all_;
};

}  // namespace

Image& QueltDialogFrame::Veil(Node& canvas, std::string name) {
  Image& veil = Factory::Panel(canvas, std::move(name), ColorRole::Overlay, 0);
  veil.node().Add<DialogVeil>();
  BehindWindows::FadeFor(veil.node());
  Factory::Stretch(veil.box());
  return veil;
}

Box& QueltDialogFrame::Card(Node& parent, std::string name, Vector2 size, const QueltLift* lift) {
  constexpr float EdgedRadius = 20;
  Box& card = lift ? Factory::Rect(parent, std::move(name))
                   : Factory::Panel(parent, std::move(name), ColorRole::Surface, EdgedRadius).box();
  card.SetSize(size);
  // The fitter takes over the height, so the 0 set above does not last.
  if (size.y <= 0) card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  if (lift) {
    const QueltTheme* theme = QueltThemes::Current();
    AddCardBack(card, ColorRole::Surface, theme ? theme->metrics.radiusLarge : 16, *lift);
  } else {
    // Left out of the layout, so that the edge does not count towards the height of the card.
    Factory::Size(Factory::Outline(card, "Edge", ColorRole::Border, EdgedRadius)).SetIgnored(true);
  }
  return card;
}

}  // namespace Quelt::UI
