#include "app/activity/roles/EndMoment.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

class RisingNumber final : public Component {
 public:
  void OnStart() override {
    words_ = node().Get<Label>()->text();
    from_ = std::min(words_.find_first_of("0123456789"), words_.size());
    until_ = std::min(words_.find_first_not_of("0123456789", from_), words_.size());
    value_ = Numbers::ParseInt(std::string_view(words_).substr(from_, until_ - from_)).value_or(0);
    began_ = Clock::RealTime();
  }
  void OnFrame() override {
    constexpr double Seconds = 0.9;
    Label& label = *node().Get<Label>();
    const float share = Clamp01(static_cast<float>((Clock::RealTime() - began_) / Seconds));
    const float eased = 1 - (1 - share) * (1 - share) * (1 - share);
    const int now = Numbers::RoundToInt(static_cast<float>(value_) * eased);
    label.SetText(share < 1 ? words_.substr(0, from_) + std::to_string(now) + words_.substr(until_) : words_);
    if (share >= 1) SetEnabled(false);
  }

 private:
  std::string words_;
  size_t from_ = 0, until_ = 0;
  int value_ = 0;
  double began_ = 0;
};

}  // namespace

EndMoment EndMoment::Add(Node& parent, float height) {
  Box& row = CreatorUI::Row(parent, "Moment", 24, -1, Align::UpperLeft);
  Image& plate = Factory::Panel(row, "Figure", ColorRole::SurfaceSunken, 16);
  LitStage::Paint(plate, 16);
  Factory::Size(plate, std::round(height * 0.7f), height);
  Box& words = CreatorUI::Column(row, "Page", 14);
  Factory::Size(words, -1, -1, 1).SetMinWidth(10);
  return {words, OwnFigure::Make(plate, OwnFigure::View::Large)};
}

void EndMoment::CountUp(Label& words) {
  if (!UI::QueltMotion::Reduced()) words.node().Add<RisingNumber>();
}

}  // namespace Quelt::Creator
