/*
 * Names an exhibit on a plaque and fades in a card of text above it while a pointer rests on it.
 * OnStart builds both with empty labels, and Relabel fills them and has Fit size the card to its
 * text, then and at each change of language. OnPointer only counts pointers; OnFrame turns that
 * count into visibility.
 */
#include "app/home/lounge/QueltLoungeExhibit.h"

#include "app/home/lounge/QueltLoungeUI.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/scene/Clock.h"

using Quelt::UI::ColorRole;
using Quelt::UI::QueltLoc;
using UI = QueltLoungeUI;

void QueltLoungeExhibit::OnStart() {
  BuildPlaque();
  BuildCard();
  Relabel();
  QueltLoc::Changed().Listen(this, &QueltLoungeExhibit::Relabel);
}

void QueltLoungeExhibit::OnPointer(Message message) {
  // Two hands can point at once, so entries are counted: after two Enter and one Leave the card
  // stays. The floor of 0 keeps a Leave without its Enter from swallowing the next one.
  hovering_ = std::max(0, hovering_ + (message == Enter ? 1 : -1));
}

void QueltLoungeExhibit::BuildPlaque() {
  Node& holder = node().AddChild("Plaque");
  holder.SetLocalPosition(plaqueOffset);
  Node& plate = UI::WorldCanvas(holder, "PlaqueCanvas", {320, 76}, 105).node();
  UI::Panel(plate, "Rim", {320, 76}, {}, UI::Brass);
  UI::Panel(plate, "Face", {308, 64}, {}, {0.12f, 0.1f, 0.08f, 1});
  plaqueTitle_ =
      UI::Text(plate, "Name", "", 46, {0.95f, 0.82f, 0.55f, 1}, {296, 60}, {}, AlignX::Center, AlignY::Middle, true);
}

void QueltLoungeExhibit::BuildCard() {
  Node& root = node().AddChild("InfoCard");
  cardRoot_ = root;
  root.SetLocalPosition(Up * cardHeight);
  Node& card = UI::WorldCanvas(root, "Card", {CardWidth, 300}, 130).node();
  // The card starts invisible and blocks no hits, so it does not come between the pointer and what
  // lies behind it.
  card_ = card.Add<Group>([](Group& group) {
    group.SetAlpha(0);
    group.SetInteractable(false);
    group.SetBlocksHits(false);
  });
  shadow_ = UI::Panel(card, "Shadow", {}, {}, {0, 0, 0, 0.35f}).box();
  edge_ = UI::Panel(card, "Edge", {}, {}, UI::Of(ColorRole::Accent).WithAlpha(0.6f)).box();
  back_ = UI::Panel(card, "Back", {}, {}, UI::Of(ColorRole::Surface).WithAlpha(0.97f)).box();
  accent_ = UI::Panel(card, "Accent", {72, 7}, {}, UI::Of(ColorRole::Accent)).box();
  title_ = UI::Text(card, "Title", "", 46, UI::Of(ColorRole::TextPrimary), {TextWidth, TitleHeight}, {}, AlignX::Left,
                    AlignY::Middle, true);
  body_ =
      UI::Text(card, "Body", "", 31, UI::Of(ColorRole::TextSecondary), {TextWidth, 100}, {}, AlignX::Left, AlignY::Top);
  body_->SetLineSpacing(8);
  root.SetActive(false);
}

void QueltLoungeExhibit::Relabel() {
  const std::string name = QueltLoc::Get(key + ".title");
  title_->SetText(name);
  plaqueTitle_->SetText(name);
  body_->SetText(QueltLoc::Get(key + ".body"));
  Fit();
}

// The card is as high as its text, and stays centred.
void QueltLoungeExhibit::Fit() {
  // The 118 is the 34 of padding above plus 84 for title and accent. A text 200 high gives a
  // height of 352 and a top of 142; the body's centre then lies at -42 and its lower end at -142,
  // which leaves 34 to the edge at -176.
  const float text = std::ceil(body_->Preferred(TextWidth).y), height = text + 118 + CardPadding,
              top = height / 2 - CardPadding;
  card_->node().Get<Box>()->SetSize({CardWidth, height});
  back_->SetSize({CardWidth, height});
  edge_->SetSize({CardWidth + 8, height + 8});
  shadow_->SetSize({CardWidth + 12, height + 12}).SetAnchoredPosition({0, -8});
  title_->box().SetAnchoredPosition({0, top - 32});
  accent_->SetAnchoredPosition({-260, top - 68});
  body_->box().SetSize({TextWidth, text}).SetAnchoredPosition({0, top - 84 - text / 2});
}

void QueltLoungeExhibit::OnFrame() {
  // The time is renewed while somebody points, so the card lingers for 1.2 seconds afterwards and
  // does not flicker when the pointer slips off briefly. A full fade takes a quarter of a second.
  if (hovering_ > 0) shownAt_ = Clock::RealTime();
  const float goal = Clock::RealTime() - shownAt_ < 1.2 ? 1 : 0, step = 4 * Clock::RealDelta();
  visible_ += std::clamp(goal - visible_, -step, step);
  cardRoot_->SetActive(visible_ > 0.001f);
  if (!cardRoot_->active()) return;
  const float eased = SmoothStep(0, 1, visible_);
  card_->SetAlpha(eased);
  // While it fades in, the card rises the last 0.06 metres and grows from 0.92 to its full size.
  cardRoot_->SetLocalPosition(Up * (cardHeight - 0.06f * (1 - eased)));
  cardRoot_->SetLocalScale(One * (0.92f + 0.08f * eased));
  UI::FaceHead(*cardRoot_, QueltViewer::Eye(), 1);
}
