// What the card says and offers in each step.
#include "app/classroom/tours/QueltCoach.h"
#include "app/interface/kit/KeyLine.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"

namespace Quelt::Tutorial {

using namespace UI;
using Creator::CreatorUI;
using Factory = QueltUIFactory;

namespace {

void Reveal(const Component& part, bool shown) { part.node().SetActive(shown); }

// An empty key hides the button whatever shown says, and its old text stays.
void Offer(QueltButton& button, const std::string& key, bool shown) {
  Reveal(button, shown && !key.empty());
  if (!key.empty()) LocalizedText::Say(button.label.Get(), key);
}

// It goes at once, so that the layout no longer counts it.
void Empty(Node& container) {
  // The children are copied first, as destroying one changes the list that is being walked.
  for (const std::vector<Node*> old(container.children().begin(), container.children().end()); Node * one : old)
    DestroyNow(*one);
}

// What fingers do has no plate: it would look like a button.
Node& BuildGround(Node& line) {
  // FillKeys measures the RowLayout of what comes back, so both kinds of ground need one.
  if (!DeviceManager::IsMobile()) return KeyLine::Cap(line, QueltCoach::KeyHeight).node();
  Node& ground = Factory::Rect(line, "Key");
  Factory::Row(ground, 8);
  Factory::Size(ground, -1, QueltCoach::KeyHeight);
  return ground;
}

Box& BuildKey(Node& line, const KeyCap& key) {
  Node& cap = BuildGround(line);
  if (!key.icon.empty()) {
    Image& icon = QueltIconSprites::Make(cap, "Icon", key.icon, 22, QueltPaper::At(cap, ColorRole::TextPrimary));
    icon.node().SetLocalRotation(Quaternion::Around(Forward, key.turn));
  }
  if (!key.label.empty()) {
    // A label such as "tutorial.walk" is handed over as a text key too; for "W" TextKey is empty.
    Factory::Text(cap, "Label", TextRole::BodyStrong, key.TextKey(), key.label, Align::MiddleCenter)
        .SetWrap(false)
        .SetTags(false);
  }
  return *cap.Get<Box>();
}

}  // namespace

void QueltCoach::PressPrimary() {
  if (!current_) return;
  const Action<> press = current_->onPrimary;  // it may show the next card
  press();
}

void QueltCoach::PressSecondary() {
  if (!current_) return;
  // The copy keeps the action alive should the press replace current_.
  const Action<> press = current_->onSecondary;
  press();
}

void QueltCoach::Fill() {
  // There must be a card here, and ShowHero belongs before this: hero_ decides sizes and
  // visibility below, and ShowHero afterwards would bring back an icon that PutLineInHead has
  // hidden.
  const CoachCard& card = *current_;
  const std::string_view icon = card.icon.empty() ? "school" : std::string_view(card.icon);
  QueltIconSprites::Set(icon_.Get(), icon);
  QueltIconSprites::Set(badgeIcon_.Get(), icon);
  LocalizedText::Say(eyebrow_.Get(), card.eyebrowKey.empty() ? "tutorial.ui.homeTour" : card.eyebrowKey);
  eyebrow_->SetEnabled(hero_ || !QueltPhoneSize::IsPhone());  // small cards have no room for it there
  LocalizedText::Say(line_.Get(), "tutorial." + card.lineId);
  if (QueltPhoneSize::IsPhone()) {
    constexpr float BesideButtons = 240, TwoLines = 2.5f;  // the second: less than three
    // At 240 wide, the line goes into the head if it takes at most two rows: with rows 20 high, 40
    // is below 50, but 60 isn't.
    PutLineInHead(!hero_ && line_->Preferred(BesideButtons).y < TwoLines * line_->Preferred().y);
  }

  const bool counts = card.total > 0;
  ShowCounter(true);
  Reveal(*progress_, counts);
  // The check also keeps a total of 0 out of the division; step 3 of 4 glides to 0.75.
  if (counts) {
    LocalizedText::Say(counter_.Get(), "tutorial.ui.step", {card.step, card.total});
    progress_->GlideTo(static_cast<float>(card.step) / static_cast<float>(card.total));
  }
  FillKeys();
  FillChoices();
  FillButtons();
}

// On phones, a row for the cross alone would take a third of a small card.
void QueltCoach::PutLineInHead(bool inHead) {
  Node &line = line_->node(), &head = *icon_->node().parent();
  Reveal(*eyebrow_, !inHead);
  Reveal(*icon_, !inHead && !hero_);
  Factory::Size(head, -1, inHead ? 0 : 28).SetMinHeight(28);
  // Nothing moves if the line has the right parent already.
  if (inHead == (line.parent() == &head)) return;
  line.SetParent(inHead ? &head : &card_->node(), Keep::Local);
  line.SetIndex((inHead ? eyebrow_->node() : badge_->node()).index() + 1);
  Factory::Size(line, -1, -1, inHead ? 1 : 0);
}

// On phones, the bar below says it alone.
void QueltCoach::ShowCounter(bool hasRoom) {
  Reveal(*counter_, hasRoom && current_->total > 0 && !QueltPhoneSize::IsPhone());
}

void QueltCoach::FillKeys() {
  const float widest = (hero_ ? HeroWidth : PlainWidth()) - 48;
  Empty(*keys_);
  Reveal(*keys_, !current_->keys.empty());
  Box* line = nullptr;
  float used = 0;
  int lines = 0;
  const auto begin = [&] {
    line = &Factory::Rect(*keys_, "Line");
    Factory::Row(*line, KeyGap);
    Factory::Size(*line, -1, KeyHeight);
    ++lines;
  };
  for (const KeyCap& key : current_->keys) {
    if (!line) begin();
    Box& cap = BuildKey(*line, key);
    // The key has to be laid out before its width can be asked for.
    Layout::Rebuild(cap);
    const float width = std::max(KeyHeight, cap.node().Get<RowLayout>()->Wants(0).preferred);
    // A key is built in the current line and moved to a new one if it overflows. With a gap of 8
    // and 300 to fill, 250 used and a key of 50 make 308, so it moves. The first key of a line
    // stays however wide it is, or an empty line would be left.
    if (used > 0 && used + KeyGap + width > widest) {
      begin();
      cap.node().SetParent(&line->node(), Keep::Local);
      used = width;
    } else {
      used += (used > 0 ? KeyGap : 0) + width;
    }
  }
  const auto count = static_cast<float>(lines);
  // The gaps lie between lines: 3 lines have 2 of them.
  if (lines) Factory::Size(*keys_, -1, count * KeyHeight + (count - 1) * KeyGap);
}

void QueltCoach::FillChoices() {
  Empty(*choices_);
  Reveal(*choices_, !current_->choices.empty());
  for (const CoachChoice& choice : current_->choices) {
    QueltButton& button =
        Factory::Button(*choices_, "Choice_" + choice.id, "",
                        choice.primary ? ButtonVariant::Primary : ButtonVariant::Secondary, ControlSize::Large);
    // The label is shown as it is, not looked up as a key.
    button.label->SetText(choice.label);
    button.forKeys = false;
    Factory::FillWidth(button);
    if (choice.onChoose) button.clicked.Listen(choice.onChoose);
  }
}

void QueltCoach::FillButtons() {
  const CoachCard& card = *current_;
  // Stacked cards put the same two texts on stackPrimary_ and stackLink_, others on primary_ and
  // secondary_. The unused pair is hidden.
  const bool stacked = card.stackButtons, primary = !stacked && !card.primaryKey.empty(),
             secondary = !stacked && !card.secondaryKey.empty();
  Offer(*primary_, card.primaryKey, primary);
  Reveal(*primaryArrow_, !card.primaryIcon.empty());
  if (!card.primaryIcon.empty()) {
    QueltIconSprites::Set(primaryArrow_.Get(), card.primaryIcon);
    stackPrimary_->ShowPicture(card.primaryIcon);
  }
  Offer(*secondary_, card.secondaryKey, secondary);
  Reveal(*stack_, stacked);
  Offer(*stackPrimary_, card.primaryKey, stacked);
  Offer(*stackLink_, card.secondaryKey, stacked);

  // Skipping the tour gives way to a secondary button, while skipping a step also gives way to a
  // primary or stacked one. close_ follows showSkip alone.
  const bool skip = card.showSkip && !secondary, skipStep = card.showSkipStep && !primary && !stacked && !secondary;
  Reveal(*skip_, skip);
  Reveal(*skipStep_, skipStep);
  Reveal(*close_, card.showSkip);
  // Only a hero card with at most skip_ in its footer is centred; with nothing in it the footer
  // goes.
  const bool centered = hero_ && !primary && !secondary && !skipStep;
  Reveal(*spacer_, !centered);
  footer_->node().Get<RowLayout>()->SetAlign(centered ? Align::MiddleCenter : Align::MiddleLeft);
  Reveal(*footer_, primary || secondary || skip || skipStep);
}

float QueltCoach::PlainWidth() { return DeviceManager::IsMobile() ? 380 : CardWidth; }

void QueltCoach::ShowHero(bool hero) {
  hero_ = hero;
  card_->SetSize(0, hero ? HeroWidth : PlainWidth());
  Reveal(*badge_, hero);
  Reveal(*icon_, !hero);
  line_->SetAlign(hero ? AlignX::Center : AlignX::Left, AlignY::Top);
  QueltThemedText& look = *line_->node().Get<QueltThemedText>();
  look.role = hero ? TextRole::Heading : TextRole::Subheading;
  look.Apply();
  // A tween that runs forever doesn't end by itself, so that of an earlier card is stopped first.
  if (breathing_) breathing_->Stop();
  if (!hero || QueltMotion::Reduced()) return;
  // The stopped tween may have left the glow half grown.
  badgeGlow_->node().SetLocalScale(One);
  breathing_ = Tween::ScaleTo(*badgeGlow_, 1.12f, 1.4f).SetEase(Ease::InOutSine).Forever().InRealTime();
  Node& disc = *badge_->node().Child("Disc");
  // An earlier pop may still be running and would pull on the scale as well.
  Tween::StopAll(disc);
  disc.SetLocalScale(One * 0.6f);
  Tween::ScaleTo(disc, 1, 0.45f).SetEase(Ease::OutBack).InRealTime();
}

}  // namespace Quelt::Tutorial
