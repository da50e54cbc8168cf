/*
 * Puts a word below the icon of a bar button and fits the two to each other. Both ways in first
 * decide whether a word is wanted on this kind of device; if not, the button gets only its ground.
 * Otherwise Write lays out label and icon, and the caller settles the width: the rail shrinks the
 * letters, the top bar widens the button.
 */
#include "app/room/BarWord.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

constexpr float Letters = 12.5f;

Label& Write(QueltButton& button, std::string_view key, float letters, float high, float foot) {
  Label& word = Factory::Text(button, "Word", TextRole::Caption, key, "", Align::MiddleCenter);
  auto& themed = *word.node().Get<QueltThemedText>();
  themed.keepAuthoredSize = true;
  themed.manageColor = false;  // the button paints it
  word.SetSize(letters).SetWrap(false);
  // The word reaches 4 beyond the button on either side and stands between foot and foot + high.
  word.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({-4, foot}).SetOffsetMax({4, foot + high});
  button.label = word;
  QueltButtonGround::Set(button, QueltButtonGround::Kind::Bar);
  button.icon->box().Fill(0, high, 0, 0);
  if (button.iconImage) button.iconImage->box().SetAnchoredPosition({0, high / 2});
  return word;
}

// Words are longer in some languages.
class WideAsWord final : public Component {
 public:
  float before = 0;
  void OnEnable() override {
    QueltLoc::Changed().Listen(this, &WideAsWord::Fit);
    Fit();
  }
  void OnDisable() override { QueltLoc::Changed().Stop(this, &WideAsWord::Fit); }

 private:
  void Fit() {
    constexpr float Beside = 6;
    auto& button = *node().Get<QueltButton>();
    // Renews the word first, so that the new text is measured and not the old one.
    if (auto* words = button.label->node().Get<LocalizedText>()) words->Apply();
    // A word 50 wide with 10 before it needs 50 + 12 + 10 = 72; one of 20 with nothing before it
    // comes to 32 and is raised to 48.
    node().Need<LayoutSize>().SetMinWidth(std::max(button.label->Preferred().x + 2 * Beside + before, 48.0f));
  }
};

}  // namespace

void BarWord::AddToRail(QueltButton& button, std::string_view key) {
  if (key.empty() || QueltPhoneSize::IsPhone()) return QueltButtonGround::Set(button, QueltButtonGround::Kind::Bar);
  const bool tablet = DeviceManager::IsMobile();  // there, all of the rail is larger
  const float letters = tablet ? 10.5f : Letters, width = tablet ? 54 : 64;
  Label& word = Write(button, key, letters, tablet ? 16 : 18, 4);
  // Letters shrink but never grow: at a width of 64, a word measuring 80 goes from 12.5 to 10, and
  // one of 50 keeps 12.5.
  word.SetSize(letters * std::min(width / word.Preferred().x, 1.0f));
  Factory::Size(button, -1, tablet ? 52 : 54);
}

void BarWord::AddToTop(QueltButton& button, std::string_view key, bool light) {
  if (key.empty() || !DeviceManager::IsDesktop()) return QueltButtonGround::Set(button, QueltButtonGround::Kind::Bar);
  const float before = light ? LightRoom : 0;
  Label& word = Write(button, key, Letters, High, 2);
  // Moves only the left edge, to leave room for the light; the -4 is the overhang that Write gave
  // it.
  word.box().SetOffsetMin({before - 4, 2});
  Factory::Size(button, -1, 46);
  button.node().Add<WideAsWord>([&](WideAsWord& wide) { wide.before = before; });
}

}  // namespace Quelt::UI
