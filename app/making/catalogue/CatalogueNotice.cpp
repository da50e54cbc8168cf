/*
 * Builds a centred sign with words and two buttons, and later switches its parts on and off. Build
 * makes them all once, hooks the two actions to their buttons and leaves the notice hidden. From
 * then on Say sets what is seen, from a key for the words and a way out.
 */
#include "app/making/catalogue/CatalogueNotice.h"

#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/LitStage.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

CatalogueNotice& CatalogueNotice::Build(Node& page, Action<> retry, Action<> showAll) {
  Box& notice = Factory::Rect(page, "Notice");
  notice.SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeDelta({-40, 220}).SetAnchoredPosition({0, 0});
  Factory::Column(notice, 12, {}, Align::MiddleCenter).SetExpand(false, false);
  // Out of the page's own layout, so that the anchors above hold it in the middle.
  Factory::Size(notice).SetIgnored(true);
  auto& made = notice.node().Add<CatalogueNotice>();
  made.sign_ = Quelt::Creator::LitStage::Sign(notice, "search_off");
  Label& words = Factory::Text(notice, "Words", TextRole::Body, "", "", Align::MiddleCenter);
  words.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  words.SetWrap(true);
  Factory::Size(words, -1, -1, 1);
  const auto way = [&](const char* name, const char* key, const char* icon, Action<> press) {
    QueltButton& button = QueltCardFactory::Button(notice, name, key, icon, ButtonVariant::Secondary, 1, 44, 15);
    button.clicked.Listen(std::move(press));
    return Ref<Node>(button.node());
  };
  made.words_ = words;
  made.retry_ = way("Retry", "common.retry", "refresh", std::move(retry));
  made.all_ = way("ShowAll", "models.showAll", "", std::move(showAll));
  made.Say("");
  return made;
}

void CatalogueNotice::Say(std::string_view key, Way out) {
  node().SetActive(!key.empty());
  retry_->SetActive(out == Way::Retry);
  all_->SetActive(out == Way::ShowAll);
  // The sign is switched by its parent. With Way::None both buttons and the sign are gone, and the
  // words stand alone.
  sign_->node().parent()->SetActive(out != Way::None);
  QueltIconSprites::Set(sign_.Get(), out == Way::Retry ? "cloud_off" : "search_off");
  if (!key.empty()) LocalizedText::Say(words_.Get(), key);
}

}  // namespace Quelt::UI
