#include "app/making/catalogue/CatalogueNotice.h"

#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

CatalogueNotice& CatalogueNotice::Build(Node& page, Action<> retry) {
  Box& notice = Factory::Rect(page, "Notice");
  notice.SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeDelta({-40, 140}).SetAnchoredPosition({0, 0});
  Factory::Column(notice, 12, {}, Align::MiddleCenter);
  Factory::Size(notice).SetIgnored(true);
  auto& made = notice.node().Add<CatalogueNotice>();
  Label& words = Factory::Text(notice, "Words", TextRole::Body, "", "", Align::MiddleCenter);
  words.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  words.SetWrap(true);
  Factory::Size(words, -1, -1, 1);
  QueltButton& again =
      QueltCardFactory::Button(notice, "Retry", "common.retry", "refresh", ButtonVariant::Secondary, 1, 44, 15);
  again.clicked.Listen(std::move(retry));
  made.words_ = words;
  made.retry_ = again.node();
  made.Say("");
  return made;
}

void CatalogueNotice::Say(std::string_view key, bool mayRetry) {
  node().SetActive(!key.empty());
  retry_->SetActive(mayRetry);
  if (!key.empty()) LocalizedText::Say(words_.Get(), key);
}

}  // namespace Quelt::UI
