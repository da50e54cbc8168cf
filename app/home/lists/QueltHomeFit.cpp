#include "app/home/lists/QueltHomeFit.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltTopBar.h"

using namespace Quelt::UI;

namespace {
// Phones and tablets have it so large if there is room, but words come first, down to what a finger needs.
constexpr float ForFingers = 1.3f, OnPhones = 1.1f, OnTablets = 0.95f;

// What lies between the buttons gives way before their words do, except on tablets.
class Gaps {
 public:
  explicit Gaps(Node& bar) : row_(*bar.Get<RowLayout>()) {
    const auto shown = std::ranges::count_if(bar.children(), [](const Node* child) { return child->active(); });
    count_ = static_cast<float>(std::max<std::ptrdiff_t>(shown - 1, 1));
  }
  float Spare() const { return (row_.spacing() - Narrow()) * count_; }
  float Fill(float free) {  // returns what is left
    const float wider = std::clamp(std::floor(free / count_), 0.0f, Wide - Narrow());
    row_.SetSpacing(Narrow() + wider);
    return free - wider * count_;
  }

 private:
  static constexpr float Wide = 14;
  static float Narrow() { return QueltPhoneSize::IsTablet() ? Wide : QueltPhoneSize::IsPhone() ? 10 : 2; }
  LineLayout& row_;
  float count_ = 1;
};

// A second label for a button that has its words beside its sign: below that, as quiet buttons have theirs, it needs
// less room.
class WordBelow final : public Component {
 public:
  void OnCreate() override {
    const QueltButton& button = *node().Get<QueltButton>();
    beside_ = node().Get<RowLayout>()->padding();
    Node& words = button.label->node();
    const bool shown = words.active();
    words.SetActive(false);
    plain_ = Layout::Preferred(*node().Get<Box>(), 0);
    words.SetActive(shown);
    const auto* text = words.Get<LocalizedText>();
    Label& word =
        QueltUIFactory::Text(node(), "WordBelow", TextRole::Caption, text ? text->key : "", "", Align::MiddleCenter);
    auto& themed = *word.node().Get<QueltThemedText>();
    themed.keepAuthoredSize = true;
    themed.SetColor(ColorRole::TextPrimary);
    word.SetSize(Letters).SetWrap(false);
    QueltUIFactory::Size(word).SetIgnored(true);
    word.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({-4, Foot}).SetOffsetMax({4, Foot + High});
    word.node().SetActive(false);
    word_ = word;
  }
  bool IsShown() const { return word_->node().active(); }
  float Wider() const { return std::max(Width(), plain_) - plain_; }  // than with the sign alone
  void Show(bool below) {
    word_->node().SetActive(below);
    node().Get<RowLayout>()->SetPadding(below ? Padding{0, 0, 0, High} : beside_);
    node().Need<LayoutSize>().SetMinWidth(below ? std::max(Width(), plain_) : -1);
  }

 private:
  static constexpr float Letters = 13, High = 16, Foot = 3, Beside = 11;
  float Width() const { return word_->Preferred().x + 2 * Beside; }
  Ref<Label> word_;
  Padding beside_;
  float plain_ = 0;
};

bool IsQuiet(const QueltButton& button) { return button.variant > ButtonVariant::Secondary; }

}  // namespace

// Quiet buttons have their words below their signs, and under fingers all have them there. On phones, letters are no
// larger than they must be even where all of it is small: more buttons can show theirs.
void QueltHomeFit::OnStart() {
  BarWord::PutBelowQuiet(node());
  if (!QueltPhoneSize::IsPhone()) return;
  std::vector<Node*> rows{&node()};
  for (const Ref<Box>& row : tabs) rows.push_back(&row->node());
  for (const Node* row : rows) {
    for (QueltThemedText* words : row->AllBelow<QueltThemedText>()) {
      if (std::exchange(words->keepAuthoredSize, true)) continue;
      words->node().Get<Label>()->SetSize(QueltPhoneSize::Letters(0, OnPhones));
    }
  }
}

void QueltHomeFit::OnLateFrame() {
  if (std::exchange(*seen_, Layout::Arranged()) == Layout::Arranged()) return;
  auto row = std::ranges::find_if(tabs, [](const Ref<Box>& one) { return one && one->node().shown(); });
  Canvas* canvas = Canvas::Of(node());
  if (row == tabs.end() || !canvas) return;
  const float room =
                  canvas->Root().node().Get<Box>()->width() + QueltTopBar::Inset.x - Gap - (*row)->anchoredPosition().x,
              needs = Layout::Preferred(**row, 0) + Layout::Preferred(*node().Get<Box>(), 0);
  const float full = DeviceManager::IsMobile() ? ForFingers : 1;
  const float least = QueltPhoneSize::IsPhone() ? OnPhones : DeviceManager::IsMobile() ? OnTablets : 1;
  Gaps gaps(node());
  const float used = room / least - gaps.Fill(ShareAmongWords(room / least - needs + gaps.Spare()));
  Scale(std::clamp(room / std::max(used, 1.0f), Smallest, full));
}

float QueltHomeFit::ShareAmongWords(float free) {
  if (DeviceManager::IsMobile()) return free;  // there, they stand below the pictures
  constexpr float Spacing = 8;                 // between a button's picture and its words
  constexpr float MostShrunk = 60;             // all of the bar may shrink by so much for words that one needs
  const auto width = [](const QueltButton* button) { return button->label->Preferred().x + Spacing; };
  std::vector<QueltButton*> buttons = node().AllBelow<QueltButton>(false);
  std::erase_if(buttons, [](const QueltButton* button) {
    return IsQuiet(*button) || !button->label || button->label->text().empty() || (!button->icon && !button->iconImage);
  });
  std::ranges::reverse(buttons);  // the first one has to wait: a plus is understood without words
  float beside = 0, below = 0;
  for (QueltButton* button : buttons) {
    const auto& word = button->node().Need<WordBelow>();
    free += button->label->node().active() ? width(button) : word.IsShown() ? word.Wider() : 0;
    beside += width(button);
    below += word.Wider();
  }
  const bool areBelow = beside > free && below <= free + MostShrunk;
  for (QueltButton* button : buttons) {
    button->node().Need<WordBelow>().Show(areBelow);
    if (areBelow) button->label->node().SetActive(false);
  }
  if (areBelow) return free - below;
  for (QueltButton* button : buttons) {
    Node& words = button->label->node();
    const bool fit = width(button) <= free;
    if (fit) free -= width(button);
    words.SetActive(fit);
    if (!fit) button->node().Need<QueltTooltipTarget>().words = Ref(words.Get<LocalizedText>());
  }
  return free;
}

// All of it stays on one line with the program's name, which keeps its size.
void QueltHomeFit::Scale(float scale) {
  constexpr float Middle = 54;  // below the screen's upper edge
  if (std::abs(node().localScale().x - scale) < 0.002f) return;
  const auto fit = [scale](Box& row) {
    row.node().SetLocalScale({scale, scale, 1});
    row.SetAnchoredPosition({row.anchoredPosition().x, row.height() * scale / 2 - Middle});
  };
  fit(*node().Get<Box>());
  for (const Ref<Box>& row : tabs) {
    if (row) fit(*row);
  }
}
