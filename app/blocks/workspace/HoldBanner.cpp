#include "app/blocks/workspace/HoldBanner.h"

#include "app/blocks/workspace/canvas/PageHold.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltEffects.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;
using T = CobbleTheme;

HoldBanner& HoldBanner::Build(Node& workspace) {
  Node& node = workspace.AddChild("Locked");
  node.Add<Box>().Fill();
  node.Add<Canvas>();
  node.Add<PointerTester>();
  HoldBanner& banner = node.Add<HoldBanner>();
  Image& veil = node.AddHiddenChild("Veil").Add<Image>();
  veil.SetColor(T::WorkspaceBg().WithAlpha(0.5f));
  veil.pointerTarget = false;  // one may look around
  veil.box().Fill();
  banner.veil_ = veil.node();
  Node& card = node.AddHiddenChild("Banner");
  float edge = DeviceManager::IsMobile() ? 0 : 1;  // notices take the upper one of a phone
  card.Add<Box>().SetAnchors({0.5f, edge}).SetPivot({0.5f, edge}).SetAnchoredPosition({0, 20 - 40 * edge});
  ScreenPieces::Add(*card.Get<Box>());
  AddCardBack(card, ColorRole::SurfaceRaised, 10, QueltLift::Menu);
  Factory::Row(card, 14, {22, 10, 0, 0});
  Factory::Size(card, -1, 64);
  card.Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  banner.card_ = card;
  banner.icon_ = QueltIconSprites::Make(card, "Icon", "lock", 24, T::P().warning);
  banner.text_ = CreatorUI::Words(card, "", TextRole::BodyStrong);
  banner.text_->SetWrap(false);
  banner.button_ =
      CreatorUI::Button(card, "flow.lock.ask", ButtonVariant::Primary, {}, {&banner, [&banner] { banner.press_(); }});
  live = banner;
  return banner;
}

void HoldBanner::Remind() {
  if (live.Get() && live.Get()->card_) QueltPop::On(*live.Get()->card_);
}

void HoldBanner::OnFrame() {
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + 0.25;
  auto hold = PageHolds::Now();
  card_->SetActive(hold.has_value());
  veil_->SetActive(hold && hold->veils);
  if (!hold) return shown_.clear();
  press_ = hold->press;
  std::string shown = hold->text + "/" + hold->actionKey;
  if (shown == shown_) return;
  shown_ = shown;
  text_->SetText(hold->text);
  QueltIconSprites::Set(icon_.Get(), hold->icon);
  button_->node().SetActive(!hold->actionKey.empty());
  if (!hold->actionKey.empty()) button_->label->SetText(QueltLoc::Get(hold->actionKey));
}
