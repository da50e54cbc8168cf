/*
 * Holds what the previews share: readable times and sizes, the centred sign, and the words that
 * stand in for an item. Busy comes first and remembers its label; Fail then changes the words and
 * adds a sign, and Arrive hides both again.
 */
#include "app/making/library/preview/QueltPreviewStage.h"

#include "app/interface/kit/ClockText.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"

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
  if (!busy_) return;
  busy_->node().SetActive(true);
  ShowMissing(true);
}

// Above the words that say so, the sign of what should be there. Sounds have one in any case.
void QueltPreviewStage::ShowMissing(bool missing) {
  // Fail and Arrive test busy_ before they come here, since it is used without a check.
  Node& panel = *busy_->node().parent();
  Node* sign = panel.Child("Missing");
  // The sign is made at the first failure and found by its name at later ones. A panel that has a
  // "Mark" of its own gets none.
  if (!sign && missing && !panel.Child("Mark")) {
    Image& made = Mark(panel, QueltObjectKinds::Art(Item.kind), QueltPaper::At(panel, ColorRole::TextMuted), 72);
    made.box().SetAnchoredPosition({0, 28});
    // The words were centred over the whole panel. They become a strip 40 below the middle, as the
    // sign stands 28 above it.
    busy_->box().SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeDelta({0, 24}).SetAnchoredPosition({0, -40});
    sign = &made.node();
    // Mark names it "Mark"; without the new name the next lookup would miss it.
    sign->name = "Missing";
  }
  if (sign) sign->SetActive(missing);
}

void QueltPreviewStage::Arrive() {
  failed_ = false;
  if (!busy_) return;
  busy_->node().SetActive(false);
  ShowMissing(false);
}
