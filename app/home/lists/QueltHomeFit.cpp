#include "app/home/lists/QueltHomeFit.h"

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
  const auto width = [](const QueltButton* button) { return button->label->Preferred().x + Spacing; };
  std::vector<QueltButton*> buttons = node().AllBelow<QueltButton>(false);
  std::erase_if(buttons, [](const QueltButton* button) {
    return IsQuiet(*button) || !button->label || button->label->text().empty() || (!button->icon && !button->iconImage);
  });
  std::ranges::reverse(buttons);  // the first one has to wait: a plus is understood without words
  for (const QueltButton* button : buttons) free += button->label->node().active() ? width(button) : 0;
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
