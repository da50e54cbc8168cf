#include "app/interface/widgets/BarWord.h"

#include <algorithm>

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

constexpr float Letters = 12.5f, OnPhones = 14, OnTablets = 11;

// At the top of a room. Under fingers, all of the bar is larger.
float InRoom() { return QueltPhoneSize::IsPhone() ? OnPhones : QueltPhoneSize::IsTablet() ? OnTablets : Letters; }

// Also in a window, which may be drawn smaller than the bars: so that one can read it under fingers.
float At(const Node& node) {
  const Canvas* canvas = DeviceManager::IsMobile() ? Canvas::Of(node) : nullptr;
  if (!canvas) return InRoom();
  const Canvas& root = canvas->Root();
  float growth = 1;
  for (const Node* at = &node; at && at != &root.node(); at = at->parent()) growth *= at->localScale().x;
  if (QueltPhoneSize::IsPhone()) return QueltPhoneSize::Letters(OnPhones, growth * QueltPhoneSize::Of(*canvas));
  constexpr float Least = QueltPhoneSize::LeastLetters * 0.51f;  // a tablet's screen is twice as high as a phone's
  const float unit = root.Scale() * growth;
  return unit > 0 ? std::max(OnTablets, root.PixelSize().y * Least / unit) : OnTablets;
}

// Its icon stands in the middle of what the word leaves.
void Lift(const QueltButton& button, float high) {
  button.icon->box().Fill(0, high, 0, 0);
  if (button.iconImage) button.iconImage->box().SetAnchoredPosition({0, high / 2});
}

// The button's own words, or new ones.
Label& Write(QueltButton& button, std::string_view key, float letters, float high, float foot) {
  if (!button.label) button.label = Factory::Text(button, "Word", TextRole::Caption, key, "", Align::MiddleCenter);
  Label& word = *button.label;
  auto& themed = *word.node().Get<QueltThemedText>();
  themed.role = TextRole::Caption;
  themed.Apply();
  themed.keepAuthoredSize = true;
  themed.manageColor = false;  // the button paints it
  word.SetSize(letters).SetWrap(false);
  Factory::Size(word).SetIgnored(true);
  word.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({-4, foot}).SetOffsetMax({4, foot + high});
  if (auto* row = button.node().Get<RowLayout>())
    row->SetPadding({0, 0, 0, high});
  else
    Lift(button, high);
  return word;
}

// Words are longer in some languages.
class WideAsWord final : public Component {
 public:
  float before = 0;
  bool isAtHome = true;  // where it keeps its size
  void OnEnable() override {
    QueltLoc::Changed().Listen(this, &WideAsWord::Fit);
    if (!isAtHome && DeviceManager::IsMobile())
      Canvas::Of(node())->Root().node().Get<Box>()->resized.Listen(this, &WideAsWord::Fit);
    Fit();
  }
  void OnDisable() override { QueltLoc::Changed().Stop(this, &WideAsWord::Fit); }
  void Fit() {
    const auto& button = *node().Get<QueltButton>();
    const bool hasPlate = isAtHome && button.variant <= ButtonVariant::Secondary;
    const float beside = hasPlate ? 11 : 6;
    Label& word = *button.label;
    if (auto* words = word.node().Get<LocalizedText>()) words->Apply();
    if (!isAtHome) word.SetSize(At(node()));  // some phones unfold into a tablet
    node().Need<LayoutSize>().SetMinWidth(std::max(word.Preferred().x + 2 * beside + before, 48.0f));
  }
};

}  // namespace

void BarWord::AddToRail(QueltButton& button, std::string_view key) {
  if (key.empty()) return QueltButtonGround::Set(button, QueltButtonGround::Kind::Bar);
  struct Measures {
    float letters, width, high, foot, button;
  };
  // Under fingers, all of the rail is larger, and that of phones ends above the stick for walking.
  const Measures size = QueltPhoneSize::IsPhone()    ? Measures{OnPhones, 66, High, 4, 46}
                        : QueltPhoneSize::IsTablet() ? Measures{10.5f, 54, 16, 4, 52}
                                                     : Measures{Letters, 64, 18, 4, 54};
  Label& word = Write(button, key, size.letters, size.high, size.foot);
  QueltButtonGround::Set(button, QueltButtonGround::Kind::Bar);
  constexpr float Closer = -3;  // hundredths of their size: long words rather move together than shrink
  if (word.Preferred().x > size.width) word.SetLetterSpacing(Closer);
  word.SetSize(size.letters * std::min(size.width / word.Preferred().x, 1.0f));
  Factory::Size(button, -1, size.button);
}

void BarWord::AddToTop(QueltButton& button, std::string_view key, bool light) {
  if (key.empty() || DeviceManager::IsHeadset()) return QueltButtonGround::Set(button, QueltButtonGround::Kind::Bar);
  const float before = light ? LightRoom : 0;
  Label& word = Write(button, key, InRoom(), High, 2);
  QueltButtonGround::Set(button, QueltButtonGround::Kind::Bar);
  word.box().SetOffsetMin({before - 4, 2});
  Factory::Size(button, -1, 46);
  button.node().Add<WideAsWord>([&](WideAsWord& wide) {
    wide.before = before;
    wide.isAtHome = false;
  });
}

void BarWord::Fit(const Node& window) {
  for (WideAsWord* word : window.AllBelow<WideAsWord>()) word->Fit();
}

void BarWord::PutBelow(QueltButton& button) {
  const auto* tip = button.node().Get<QueltTooltipTarget>();
  std::string key = tip ? tip->key : "";
  if (QueltLoc::Has(key + ".phone")) key += ".phone";  // a single word, also where the tip says more
  if (QueltPhoneSize::IsPhone()) {
    Write(button, key, 18, 18, 5);
  } else if (QueltPhoneSize::IsTablet()) {
    Write(button, key, 15, 18, 3);
    Factory::Size(button, -1, 56);
  } else {
    Write(button, key, 13, High, 1);
    Factory::Size(button, -1, 48);
  }
  button.node().Add<WideAsWord>();
}

void BarWord::PutBelowQuiet(const Node& bar) {
  for (QueltButton* button : bar.AllBelow<QueltButton>()) {
    if (DeviceManager::IsMobile() || button->variant > ButtonVariant::Secondary) PutBelow(*button);
  }
}

}  // namespace Quelt::UI
