#include "app/interface/widgets/QueltDialogFrame.h"

#include "app/interface/focus/QueltHoldsFocus.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

class DialogVeil final : public Component {
 public:
  void OnEnable() override {
    QueltHoldsFocus::Changed->Listen(this, &DialogVeil::ShowLast);
    all_->push_back(this);
    ShowLast();
  }
  void OnDisable() override {
    QueltHoldsFocus::Changed->Stop(this, &DialogVeil::ShowLast);
    std::erase(*all_, this);
  }

 private:
  int Place() const {
    const auto* holder = node().Above<QueltHoldsFocus>();
    if (!holder) holder = node().Below<QueltHoldsFocus>();
    return holder ? holder->Place() : -1;
  }
  void ShowLast() {
    constexpr float Strength = 0.55f;  // one for all: people still see where they are
    auto* look = node().Get<QueltThemedImage>();
    if (!look) return;  // this dialog is just ending
    const int own = Place();
    const bool last = own < 0 || std::ranges::none_of(*all_, [&](const DialogVeil* one) { return one->Place() > own; });
    const float wanted = last ? Strength : 0;
    if (std::exchange(look->opacity, wanted) != wanted) look->Apply();
  }
  static inline PerRun<std::vector<DialogVeil*>> all_;
};

}  // namespace

Image& QueltDialogFrame::Veil(Node& canvas, std::string name) {
  Image& veil = Factory::Panel(canvas, std::move(name), ColorRole::Overlay, 0);
  veil.node().Add<DialogVeil>();
  Factory::Stretch(veil.box());
  return veil;
}

Box& QueltDialogFrame::Card(Node& parent, std::string name, Vector2 size, const QueltLift* lift) {
  constexpr float EdgedRadius = 20;
  Box& card = lift ? Factory::Rect(parent, std::move(name))
                   : Factory::Panel(parent, std::move(name), ColorRole::Surface, EdgedRadius).box();
  card.SetSize(size);
  if (size.y <= 0) card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  if (lift) {
    const QueltTheme* theme = QueltThemes::Current();
    AddCardBack(card, ColorRole::Surface, theme ? theme->metrics.radiusLarge : 16, *lift);
  } else {
    Factory::Size(Factory::Outline(card, "Edge", ColorRole::Border, EdgedRadius)).SetIgnored(true);
  }
  return card;
}

}  // namespace Quelt::UI
