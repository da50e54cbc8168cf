#include "app/making/library/preview/QueltPreviewStage.h"

#include "app/interface/kit/ClockText.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNumbers.h"

using namespace Quelt::UI;

std::string QueltPreviewStage::Clock(double seconds) { return ClockText::Minutes(seconds); }

std::string QueltPreviewStage::Readable(int64_t bytes) { return QueltNumbers::Bytes(static_cast<double>(bytes)); }

Image& QueltPreviewStage::Mark(Node& panel, std::string_view icon, const Color& tint, float size) {
  Image& mark = QueltIconSprites::Make(panel, "Mark", icon, size, tint);
  mark.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, 0});
  QueltUIFactory::Size(mark).SetIgnored(true);
  return mark;
}

Label& QueltPreviewStage::Busy(Node& over) {
  Label& busy = QueltUIFactory::Text(over, "Busy", TextRole::BodySmall, "preview.loading", "", Align::MiddleCenter);
  busy.node().Get<QueltThemedText>()->SetColor(ColorRole::TextMuted);
  busy.pointerTarget = false;
  QueltUIFactory::Stretch(busy.box());
  QueltUIFactory::Size(busy).SetIgnored(true);
  busy_ = busy;
  return busy;
}

void QueltPreviewStage::Fail(std::string_view key) {
  failed_ = true;
  LocalizedText::Say(busy_.Get(), key);
  if (busy_) busy_->node().SetActive(true);
}

void QueltPreviewStage::Arrive() {
  failed_ = false;
  if (busy_) busy_->node().SetActive(false);
}
