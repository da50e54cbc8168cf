/*
 * Lets the user pick the language from a list at a button, or step through the languages one by
 * one, and writes the texts that depend on it anew. Both ways end in QueltLoc::SetLanguage, and
 * the components follow QueltLoc::Changed from OnEnable until OnDisable. The list is built when it
 * is first opened; after that it is only shown, placed and hidden. While it is open, each frame
 * keeps it in front and looks for a press elsewhere.
 */
#include "app/interface/widgets/QueltLanguageMenu.h"

#include <algorithm>

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/widgets/QueltButton.h"
#include "base/Text.h"

namespace Quelt::UI {

std::string QueltLanguageMenu::Native(std::string_view code) {
  for (const auto& option : QueltLoc::Available) {
    if (option.code == code) return std::string(option.nativeName);
  }
  // A language that isn't in the list goes by its code in capitals.
  return Text::Upper(code);
}

void QueltLanguageMenu::OnEnable() {
  trigger_ = Ref<Button>(node().Get<Button>());
  if (trigger_) trigger_->clicked.Listen(this, &QueltLanguageMenu::Turn);
  QueltLoc::Changed().Listen(this, &QueltLanguageMenu::Describe);
  Describe();
  Close();
}

void QueltLanguageMenu::OnDisable() {
  // The list hangs on the canvas, so it wouldn't vanish along with this node.
  Close();
  if (trigger_) trigger_->clicked.Stop(this);
  QueltLoc::Changed().Stop(this);
}

void QueltLanguageMenu::Describe() {
  if (currentLabel) currentLabel->SetText(Native(QueltLoc::Language()));
  // No marks exist before the first Build. After it, mark i belongs to language i of Available.
  for (size_t i = 0; i < marks_.size(); ++i) {
    if (marks_[i]) marks_[i]->SetActive(QueltLoc::Available[i].code == QueltLoc::Language());
  }
}

void QueltLanguageMenu::Turn() {
  if (open_) return Close();
  if (!panel_) Build();
  panel_->node().SetActive(true);
  Place();
  open_ = true;
  armed_ = false;
  Describe();
  QueltMotion::Rise(panel_.Get(), 8);
}

void QueltLanguageMenu::Build() {
  using Factory = QueltUIFactory;
  Canvas* canvas = Canvas::Of(node());
  // On the canvas the list is free of the layout around the button. Without a canvas the button
  // needs a parent.
  Node& host = canvas ? canvas->node() : *node().parent();
  QueltTheme* theme = QueltThemes::Current();
  Box& panel = Factory::Rect(host, "LanguageMenu");
  Node& root = panel.node();
  // Only the width is fixed here; the height comes from the ContentFitter below.
  panel.SetPivot({alignRight ? 1.0f : 0.0f, 1}).SetSize(0, 220);
  AddCardBack(root, ColorRole::SurfaceRaised, theme ? theme->metrics.radiusMedium : 10, QueltLift::Menu);
  Factory::Size(root).SetIgnored(true);
  Factory::Column(root, 4, {8, 8, 8, 8});
  root.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  marks_.clear();
  for (const auto& option : QueltLoc::Available) {
    QueltButton& row = Factory::Button(root, std::string(option.code), "", ButtonVariant::Ghost);
    Factory::FillWidth(row.node());
    Factory::Size(row.node(), -1, 40, -1, 0);
    row.node().Get<RowLayout>()->SetAlign(Align::MiddleLeft);
    row.label->SetText(option.nativeName).SetAlign(AlignX::Left, AlignY::Middle);
    Box& tick = Factory::Icon(row.node(), "Tick", 0xE668, 18, ColorRole::Accent).box();
    tick.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetSize({20, 20}).SetAnchoredPosition({-10, 0});
    Factory::Size(tick.node()).SetIgnored(true);
    marks_.push_back(tick.node());
    row.clicked.Listen(this, [this, code = option.code] {
      QueltLoc::SetLanguage(code);
      Describe();
      Close();
    });
  }
  root.SetActive(false);
  root.Add<QueltHoldsFocus>([&](QueltHoldsFocus& focus) { focus.escape = {this, &QueltLanguageMenu::Close}; });
  panel_ = panel;
}

void QueltLanguageMenu::Place() {
  Node& list = panel_->node();
  if (!list.parent() || !list.parent()->Get<Box>()) return;
  list.SetIndex(INT32_MAX);
  float own = list.worldScale().x, wanted = node().worldScale().x;
  // The list takes the scale of its button: at world scales of 1 for the list and 0.5 for the
  // button, its local scale is halved.
  if (own > 0.0001f && wanted > 0.0001f) list.SetLocalScale(list.localScale() * (wanted / own));
  // The test of the lower edge further down needs the final height.
  Layout::Rebuild(list);
  // Below the button, or above it where the screen ends.
  for (bool below : {true, false}) {
    panel_->SetPivot({alignRight ? 1.0f : 0.0f, below ? 1.0f : 0.0f});
    // The list hangs by its upper corner from a lower corner of the button (0 left, 3 right), or
    // stands with its lower corner on an upper one (1 left, 2 right).
    list.SetPosition(node().Get<Box>()->Corners()[below ? (alignRight ? 3 : 0) : (alignRight ? 2 : 1)]);
    panel_->SetAnchoredPosition(panel_->anchoredPosition() - Vector2{0, below ? 8.0f : -8.0f});
    // If neither place fits, the last one tried stays: above the button.
    if (QueltScreen::ScreenCorners(*panel_)[0].y >= 0) break;
  }
}

void QueltLanguageMenu::Close() {
  open_ = false;
  if (panel_) panel_->node().SetActive(false);
}

void QueltLanguageMenu::OnFrame() {
  if (!open_ || !panel_) return;
  // Siblings that were added since would otherwise be drawn over it.
  panel_->node().SetIndex(INT32_MAX);
  if (!armed_) {  // the press that opened it must not close it
    armed_ = !QueltScreen::PointerHeld();
    return;
  }
  // The button counts as inside: its own click closes the list through Turn, and closing it here
  // first would make that click open it again.
  bool inside = QueltScreen::PointerOver(panel_.Get()) || QueltScreen::PointerOver(node().Get<Box>());
  if (QueltScreen::PointerPressedThisFrame() && !inside) Close();
}

// ---- one press, next language

void QueltLanguageToggle::OnEnable() {
  if (auto* button = node().Get<Button>()) button->clicked.Listen(this, &QueltLanguageToggle::Next);
  QueltLoc::Changed().Listen(this, &QueltLanguageToggle::Describe);
  Describe();
}

void QueltLanguageToggle::OnDisable() {
  if (auto* button = node().Get<Button>()) button->clicked.Stop(this);
  QueltLoc::Changed().Stop(this);
}

void QueltLanguageToggle::Describe() {
  if (auto* tip = node().Get<QueltTooltipTarget>()) {
    tip->SetText(QueltLoc::Get("settings.language.tip", {QueltLanguageMenu::Native(QueltLoc::Language())}));
  }
}

void QueltLanguageToggle::Next() {
  const auto& all = QueltLoc::Available;
  // If the present language isn't found, the first one counts as present and the second comes
  // next.
  size_t index = 0;
  for (size_t i = 0; i < all.size(); ++i) {
    if (all[i].code == QueltLoc::Language()) index = i;
  }
  // After the last comes the first: with 3 languages, index 2 gives (2 + 1) % 3 = 0.
  const auto& next = all[(index + 1) % all.size()];
  QueltLoc::SetLanguage(next.code);
  QueltToasts::Show(next.nativeName, ToastKind::Info, 2);
}

// ---- choices

void QueltLocalizedChoices::OnEnable() {
  QueltLoc::Changed().Listen(this, &QueltLocalizedChoices::Fill);
  Fill();
}
void QueltLocalizedChoices::OnDisable() { QueltLoc::Changed().Stop(this); }

void QueltLocalizedChoices::Fill() {
  auto* dropdown = node().Get<DropDown>();
  if (!dropdown || keys.empty()) return;
  // The choice is kept by its place, not by its words: with 3 keys, a value of 5 becomes 2.
  // Without keys the upper limit would be -1, hence the return above.
  int chosen = std::clamp(dropdown->value(), 0, static_cast<int>(keys.size()) - 1);
  std::vector<std::string> texts;
  for (const std::string& key : keys) texts.push_back(QueltLoc::Get(key));
  dropdown->SetOptions(texts);
  dropdown->SetQuietly(chosen);
  // Raised by hand though the place may be the same, so that listeners can take up the new words.
  dropdown->changed(chosen);
}

}  // namespace Quelt::UI
