/*
 * Hangs a card with a speaker's name and words in the scene, as a child of the speaker's node, and
 * uncovers the words over time. Show finds or builds the bubble of that node, stores the words and
 * opens page 0; ShowPage sets the times of a page, and LayOut sizes the card around it. From then
 * on OnLateFrame compares those times with Clock::RealTime to turn pages, uncover letters and move
 * the bars, and FaceViewer places, turns and scales the canvas. Show has to come first, since the
 * work of each frame rests on the words and times it leaves behind.
 */
#include "app/activity/dialogues/DialogueBubble.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/characters/SpeechInView.h"
#include "app/activity/dialogues/DialogueVoice.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/LettersInRoom.h"
#include "app/interface/notices/OverRoom.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/people/avatars/TopOfHead.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Text.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltTheme;

namespace {

constexpr float Gap = 6, BubblePadding = 28.8f, BarWidth = 3.5f, BarRest = 6, Tail = 14, LongestTail = 130;
constexpr float LettersASecond = 28, NearestDistance = 3, LargestScale = 2.2f, OnPhones = 1.4f;
constexpr float HeadRoom = 0.3f;   // metres between a head and the words above
constexpr float AsOnCards = 1.3f;  // its letters are then as large as those of what is said on the screen

// Of the name above what is said. On the small screen of a phone, it needs nearly as large letters.
float NameSize() { return UI::QueltPhoneSize::IsPhone() ? 18 : 15; }
float NameHeight() { return UI::QueltPhoneSize::IsPhone() ? 23 : 20; }

// Hung on the upper left corner of the card.
Label& AddText(Node& card, const char* name, float size, Color colour, AlignX align, bool bold) {
  Box& box = Factory::Rect(card, name);
  // With anchor and pivot both in the upper left corner, LayOut can give places as x to the right
  // and a negative y downwards.
  box.SetAnchors({0, 1}).SetPivot({0, 1});
  Label& label = box.node().Add<Label>();
  label.SetTags(false).SetSize(size).SetBold(bold).SetAlign(align, AlignY::Top);
  label.SetColor(colour);
  label.pointerTarget = false;
  return label;
}

}  // namespace

// The child's name is the only link between a body and its bubble. Show creates it under the same
// name; if the two differed, each line would build another bubble.
DialogueBubble* DialogueBubble::On(const Node& over) {
  const Node* known = over.Child("DialogueBubble");
  return known ? known->Get<DialogueBubble>() : nullptr;
}

void DialogueBubble::Hide(const Node& over) {
  if (DialogueBubble* bubble = On(over)) bubble->node().SetActive(false);
}

// A bubble whose words are shown as a subtitle keeps its node active but has its canvas off, so
// both are checked.
bool DialogueBubble::IsOver(const QueltCharacter& character) {
  const DialogueBubble* bubble = character.Body() ? On(*character.Body()) : nullptr;
  return bubble && bubble->IsShown() && bubble->node().Get<Canvas>()->enabled();
}

// Switches the canvas and not the node: OnLateFrame goes on turning pages, and IsReadable can
// still find that the bubble has come into view again.
void DialogueBubble::BecomeSubtitle(bool is) const { node().Get<Canvas>()->SetEnabled(!is); }

DialogueBubble& DialogueBubble::Show(Node& over, Words words) {
  DialogueBubble* bubble = On(over);
  if (!bubble) {
    Node& node = over.AddChild("DialogueBubble");
    // Inactive until ShowPage, so that no frame runs on a bubble whose labels don't exist yet.
    node.SetActive(false);
    bubble = &node.Add<DialogueBubble>();
    bubble->Build();
  }
  QueltSpeechBubble::Hide(over);
  // Without pages, ShowPage would return early and leave the previous line standing. One empty
  // page still opens the card with the name.
  if (words.pages.empty()) words.pages.emplace_back();
  // Counts for the whole line, not for a page: the bars keep moving over a page turn and stop when
  // the voice is over.
  bubble->voiceUntil_ = Clock::RealTime() + words.seconds;
  *bubble->words_ = std::move(words);
  // The bubble is used again, and its canvas may still be off from an earlier line that became a
  // subtitle.
  bubble->BecomeSubtitle(false);
  bubble->ShowPage(0);
  return *bubble;
}

void DialogueBubble::Build() {
  node().Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(590);
    canvas.textSharpness = 2;
  });
  node().Need<Box>().SetSize({MaxWidth + 2 * Pad, 100});
  const Color paper = SaidLine::Paper;
  card_ = Factory::Rect(node(), "Card").node().Add<Image>();
  card_->SetSprite(UI::QueltSprites::Rounded(48)).SetMode(Image::Mode::Sliced).SetMultiplier(1.4f);
  // The pivot is at the middle of the lower edge, so a longer text makes the card grow upwards,
  // away from the head and the tail.
  card_->box().SetPivot({0.5f, 0});
  UI::OverRoom::Add(card_->box(), UI::OverRoom::Bubble);
  card_->SetColor(paper);
  card_->pointerTarget = false;
  tail_ = UI::PlateTail::On(card_->node(), {.foot = 28, .length = Tail, .corner = 34, .longest = LongestTail}, paper);
  name_ = AddText(*card_, "Name", NameSize(), paper, AlignX::Left, true);
  name_->SetLetterSpacing(12).SetWrap(false).SetUpperCase(true);
  count_ = AddText(*card_, "Count", NameSize() - 1, QueltTheme::Hex("#5B6B78"), AlignX::Right, true);
  text_ = AddText(*card_, "Words", 24, SaidLine::Ink, AlignX::Left, false);
  text_->SetWrap(true);
  for (size_t i = 0; i < bars_.size(); ++i) {
    bars_[i] = Factory::Rect(*card_, "Bar" + std::to_string(i)).node().Add<Image>();
    bars_[i]->box().SetAnchors({0, 1}).SetPivot({0.5f, 0});
    bars_[i]->pointerTarget = false;
  }
  UI::QueltOnTop::Apply(&node());
}

void DialogueBubble::ShowPage(int page) {
  const Words& words = *words_;
  if (words.pages.empty()) return;
  page_ = std::clamp(page, 0, static_cast<int>(words.pages.size()) - 1);
  const auto at = static_cast<size_t>(page_);
  const std::string& text = words.pages[at];
  // A page without a time of its own gets the time it takes to read it.
  const float seconds = at < words.pageSeconds.size() ? words.pageSeconds[at] : DialogueVoice::Reading(text);
  shownAt_ = Clock::RealTime();
  pageEnds_ = shownAt_ + seconds;
  letters_ = static_cast<int>(Text::Length(text));
  // Letters come at 28 a second but are done after 70% of the page's time at the latest, and take
  // at least 0.4 seconds. 56 letters on a page of 4 seconds take min(2.8, 2.3) = 2.3 seconds; on a
  // page of 2 seconds, 1.4.
  revealFor_ = std::min(std::max(seconds * 0.7f, 0.4f), std::max(letters_ / LettersASecond + 0.3f, 0.4f));
  node().SetActive(true);
  LayOut(text);
}

void DialogueBubble::LayOut(const std::string& page) {
  name_->SetText(words_->who);
  name_->SetColor(words_->colour);
  // The whole page is set at once with no letter visible, so the sizes measured below are final
  // and the card doesn't grow while letters appear.
  text_->SetText(page).SetVisibleCharacters(0);
  const float named = name_->Preferred().x, nameHeight = NameHeight();
  // Words wrap at MaxWidth, but a long name may push the card beyond it: a name 420 wide gives
  // 460.
  const float width = std::max({std::min(text_->Preferred(MaxWidth).x + 1, MaxWidth), named + 40, 120.0f});
  const float height = text_->Preferred(width).y;
  text_->box().SetSize({width, height}).SetAnchoredPosition({Pad, -(BubblePadding / 2 + nameHeight + Gap)});
  name_->box().SetSize({named, nameHeight}).SetAnchoredPosition({Pad, -BubblePadding / 2});
  // Half of BubblePadding lies above the name and half below the words. With a name 20 high and
  // words 60 high, the card is 60 + 20 + 6 + 28.8 = 114.8 high.
  card_->box().SetSize({width + 2 * Pad, height + nameHeight + Gap + BubblePadding}).SetAnchoredPosition({0, Tail});
  const bool several = words_->pages.size() > 1;
  count_->node().SetActive(several);
  count_->SetText(std::to_string(page_ + 1) + " / " + std::to_string(words_->pages.size()));
  count_->box().SetSize({60, nameHeight}).SetAnchoredPosition({width + Pad - 60, -BubblePadding / 2});
  // The foot of the bars, 0.8 of the way down the name. Their pivot is at the bottom, so they grow
  // upwards from there.
  const Vector2 first{named + Pad + 12, -BubblePadding / 2 - 0.8f * nameHeight};
  for (size_t i = 0; i < bars_.size(); ++i) {
    bars_[i]->SetColor(words_->colour);
    bars_[i]->box().SetSize({BarWidth, 8}).SetAnchoredPosition({first.x + 6 * static_cast<float>(i), first.y});
  }
}

void DialogueBubble::OnLateFrame() {
  // FaceViewer takes its place and scale from the parent, so without one the bubble goes away
  // before it gets there.
  if (!node().parent()) return node().SetActive(false);
  const double now = Clock::RealTime();
  // The last page stays until somebody hides the bubble or shows other words.
  if (words_->turnsItself && now >= pageEnds_ && page_ + 1 < static_cast<int>(words_->pages.size()))
    ShowPage(page_ + 1);
  const float share = revealFor_ > 0 ? Clamp01(static_cast<float>(now - shownAt_) / revealFor_) : 1;
  // Rounded up, so the first letter comes as soon as time has passed: half of 45 letters shows 23.
  // At the end, -1 lifts the limit.
  text_->SetVisibleCharacters(share < 1 ? static_cast<int>(std::ceil(share * static_cast<float>(letters_))) : -1);
  const bool speaks = words_->voiced && now < voiceUntil_;
  for (size_t i = 0; i < bars_.size(); ++i) {
    bars_[i]->node().SetActive(speaks);
    // The offset of 1.7 for each bar keeps them out of step. The beat lies between 0 and 1, which
    // gives heights from 5 to 14.
    const auto beat = static_cast<float>(std::abs(std::sin(1.7 * static_cast<double>(i) + 9 * now)));
    bars_[i]->box().SetSize(1, speaks ? beat * 9 + 5 : BarRest);
  }
  FaceViewer();
}

// From further away it is larger, and it keeps its size whatever the body's scale.
void DialogueBubble::FaceViewer() {
  const Node& over = *node().parent();
  Vector3 place = over.position() + Up * words_->height;
  const Vector3 top = TopOfHead::Of(over).value_or(place - Up * HeadRoom);
  // Whoever sits has the head lower than the given height says, so the words go at most 0.3 metres
  // above it. Where no head is found, top was derived from place and this changes nothing.
  place.y = std::min(place.y, top.y + HeadRoom);  // they may sit
  node().SetPosition(place);
  float unit = Unit * AsOnCards;
  const Camera* eye = QueltViewer::Camera();
  if (eye) {
    const Vector3 from = eye->node().position();
    const float distance = Distance(place, from);
    // What seems 4.5 metres away is drawn 1.5 times as large. Below 3 metres it stays at 1, and
    // from 6.6 metres on at 2.2.
    unit *= std::clamp(UI::LettersInRoom::SeemsAway(*eye, distance) / NearestDistance, 1.0f, LargestScale);
    if (UI::QueltPhoneSize::IsPhone()) unit *= OnPhones;
    // Closer than a centimetre there is no usable direction to look along, so the old rotation
    // stays.
    if (distance > 0.01f) node().SetRotation(Quaternion::Looking(place - from));
  }
  const Vector3 scale = over.worldScale();
  // Dividing by the parent's scale cancels it: under a body scaled by 2 the local scale is halved.
  // The lower limit avoids a division by zero for a flattened body.
  const auto share = [&](float by) { return unit / std::max(std::abs(by), 0.0001f); };
  node().SetLocalScale({share(scale.x), share(scale.y), share(scale.z)});
  tail_->PointAt(eye ? TopOfHead::Over(*eye, top) : top);
}

bool DialogueBubble::IsReadable() const {
  const Camera* camera = QueltViewer::Camera();
  if (!camera || !IsShown()) return false;
  const Vector3 eye = camera->node().position();
  const Box& card = card_->box();
  // The card's origin is at its lower edge, so its middle is half its height further up.
  const Vector3 middle = card.node().world().Point(Vector3{0, card.height() / 2, 0});
  if (Distance(eye, middle) > SpeechInView::Near) return false;
  if (SpeechInView::Hidden(card, name_->box()) >= SpeechInView::MostHidden) return false;
  return QueltSight::Line(eye, middle, node().parent());
}

}  // namespace Quelt::Creator
