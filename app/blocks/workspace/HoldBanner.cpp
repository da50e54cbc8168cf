/*
 * Shows a card at the upper edge of the workspace while something holds the page, and dims the
 * page if the hold asks for it. Nothing notifies the banner: OnFrame asks PageHolds four times a
 * second and rewrites the card only when its words differ from those shown. Remind makes the card
 * pop when a change was attempted.
 */
#include "app/blocks/workspace/HoldBanner.h"

#include "app/blocks/workspace/canvas/PageHold.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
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
  // Pages begin at the upper edge.
  card.Add<Box>().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 20});
  ScreenPieces::Add(*card.Get<Box>());
  AddCardBack(card, ColorRole::SurfaceRaised, 10, QueltLift::Menu);
  Factory::Row(card, 14);
  Factory::Size(card, -1, 64);
  card.Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  banner.card_ = card;
  banner.icon_ = QueltIconSprites::Make(card, "Icon", "lock", 24, T::P().warning);
  banner.text_ = CreatorUI::Words(card, "", TextRole::BodyStrong);
  banner.text_->SetWrap(false);
  // The button calls whatever press_ holds at that moment, so it needs no new listener when the
  // hold changes.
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
  // Forgetting the words makes the next hold write its card anew, even if it says the same.
  if (!hold) return shown_.clear();
  // This stands before the comparison below because a new hold may have the same words but another
  // action.
  press_ = hold->press;
  // Text and action together tell one card from another: the same text with a button added counts
  // as new.
  std::string shown = hold->text + "/" + hold->actionKey;
  if (shown == shown_) return;
  shown_ = shown;
  text_->SetText(hold->text);
  QueltIconSprites::Set(icon_.Get(), hold->icon);
  const bool asks = !hold->actionKey.empty();
  button_->node().SetActive(asks);
  card_->Get<RowLayout>()->SetPadding({18, asks ? 10.0f : 22.0f, 0, 0});  // a button stands nearer to the edge
  if (asks) button_->label->SetText(QueltLoc::Get(hold->actionKey));
}
