/*
 * Hangs a plate with words, name and page count over a node, one bubble for each, which is used
 * again for the next line. `Show` fills it and switches it on. From then on `OnLateFrame` turns
 * the pages, places the bubble for the camera, moves it clear of cards or film bars, points the
 * tail, and every 0.2 seconds decides whether a subtitle takes over. While it does, only the
 * canvas is off: the node stays active, as these frames have to go on.
 */
#include "app/activity/characters/QueltSpeechBubble.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltSpeech.h"
#include "app/activity/characters/SpeechInView.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/LettersInRoom.h"
#include "app/interface/notices/OverRoom.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/people/avatars/TopOfHead.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr float Least = 0.35f;                  // of its size: right before one's eyes
constexpr float OnPhones = 1.4f;                // they are small
constexpr float FarthestAside = 0.6f;           // of its width: beyond that it would seem to be somebody else's
constexpr int Lowest = 2, Highest = 6;          // in quarters of its height: below that it would cover their face
constexpr float Tail = 2.4f, LongestTail = 16;  // units

// Above the words stand the speaker's name and, where there are several pages, their count: in units.
struct Around {
  float letters, height;
};
const Around& Small() {
  static constexpr Around Elsewhere{2, 2.8f}, OnAPhone{2.9f, 3.7f};
  return UI::QueltPhoneSize::IsPhone() ? OnAPhone : Elsewhere;
}
constexpr Color FaintInk{0.36f, 0.42f, 0.47f, 1};

PerRun<Ref<QueltSpeechBubble>> subtitled;  // the last one that became a subtitle

// Some hide who they are.
std::string NameOf(const Node& bubble) {
  // Empty without a character above, without its definition, or where the name tag is off.
  // `ShowPage` then switches the name off, and without a count its row too.
  const auto* character = bubble.Above<QueltCharacter>();
  return character && character->Def() && character->Def()->body.nameTag ? character->Name() : std::string();
}

// With a window open the bubble keeps clear of cards, even while `Quiet` is on.
bool IsFilm() { return Quiet::Now() && !(*UI::ScreenPlaces::WindowOpen)(); }

// A film has no cards, but black bars, and its view moves all the time.
void KeepInFilm(Node& bubble, const Box& plate, const Camera& eye) {
  constexpr float Side = 0.01f, Bar = 0.12f;  // of the picture
  const std::optional<Rect> seen = UI::ClearOfCards::AreaOf(plate, eye);
  // Both sizes are divided by below.
  if (!seen || seen->width <= 0 || seen->height <= 0) return;
  const auto way = [](float from, float size, float edge) {
    // How far to move, as a share of the picture: a plate of width 0.2 at 0.95 may begin at 0.79
    // at most, so it moves by -0.16. The inner `max` keeps the upper bound from falling below the
    // lower one, which `std::clamp` doesn't allow, and a plate that is too large begins at the
    // edge.
    return std::clamp(from, edge, std::max(edge, 1 - edge - size)) - from;
  };
  // From shares of the picture to the plate's own units: -0.16 of the picture is -0.8 of a plate
  // that is 0.2 wide.
  bubble.SetPosition(bubble.world().Point({way(seen->x, seen->width, Side) / seen->width * plate.width(),
                                           way(seen->y, seen->height, Bar) / seen->height * plate.height(), 0}));
}
}  // namespace

QueltSpeechBubble& QueltSpeechBubble::On(Node& over) {
  if (Node* known = over.Child("SpeechBubble")) return *known->Get<QueltSpeechBubble>();
  Node& node = over.AddChild("SpeechBubble");
  // It stays off until `Show` has given it pages, since `ShowPage` reads one without asking
  // whether there are any.
  node.SetActive(false);
  auto& bubble = node.Add<QueltSpeechBubble>();
  bubble.Build();
  return bubble;
}

void QueltSpeechBubble::Build() {
  node().Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 12;
  });
  node().Add<UI::ClearOfCards>();
  node().Need<Box>().SetSize({MaxWidth + 2 * Pad, 20});
  Image& plate = Factory::Rect(node(), "Plate").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  plate.SetSprite(UI::QueltSprites::Rounded(48)).SetMode(Image::Mode::Sliced).SetMultiplier(12);
  plate.SetColor(SaidLine::Paper);
  UI::OverRoom::Add(plate.box(), UI::OverRoom::Bubble);
  plate_ = plate;
  tail_ = UI::PlateTail::On(plate.node(), {.foot = 4, .length = Tail, .corner = 4, .longest = LongestTail},
                            SaidLine::Paper);
  const auto text = [&](const char* name, float size, Color colour, AlignX align) -> Label& {
    Label& label = Factory::Rect(node(), name).node().Add<Label>();
    label.SetTags(false).SetSize(size).SetAlign(align, AlignY::Middle);
    label.SetColor(colour);
    label.pointerTarget = false;
    return label;
  };
  words_ = text("Words", 3.2f, SaidLine::Ink, AlignX::Left);
  words_->SetWrap(true);
  counter_ = text("Counter", Small().letters, FaintInk, AlignX::Right);
  name_ = text("Name", Small().letters, SaidLine::NameInk, AlignX::Left);
  name_->SetBold(true).SetLetterSpacing(12).SetUpperCase(true).SetWrap(false);
  UI::QueltOnTop::Apply(&node());
}

void QueltSpeechBubble::Show(Node& over, std::vector<Page> pages, float seconds, float height) {
  // Without pages nothing changes: a bubble that stands there keeps its words and its time.
  if (pages.empty()) return;
  QueltSpeechBubble& bubble = On(over);
  *bubble.pages_ = std::move(pages);
  bubble.page_ = 0;
  bubble.until_ = Clock::Time() + seconds;
  bubble.height_ = height;
  bubble.node().Get<UI::ClearOfCards>()->Begin();
  // The next late frame decides about the subtitle at once, without the usual wait.
  bubble.nextRead_ = 0;
  bubble.node().SetActive(true);
  // Before `Place`, which lifts the bubble by half the height that the plate gets here.
  bubble.ShowPage();
  bubble.Place();  // else it is as large as a house until the next frame
}

void QueltSpeechBubble::Hide(const Node& over) {
  if (Node* known = over.Child("SpeechBubble")) known->SetActive(false);
}

bool QueltSpeechBubble::IsOver(const Node& body) {
  const Node* known = body.Child("SpeechBubble");
  return known && known->shown();
}

bool QueltSpeechBubble::Names(const QueltCharacter& character) {
  const Node* known = character.Body() ? character.Body()->Child("SpeechBubble") : nullptr;
  // The node is still shown while a subtitle stands for it, but the canvas is off, and then nobody
  // reads the name there.
  return known && known->shown() && known->Get<Canvas>()->enabled();
}

bool QueltSpeechBubble::IsReadable(const QueltCharacter& character) {
  // This also makes sure that the body and its bubble are there for the next line.
  if (!Names(character)) return false;
  const auto* bubble = character.Body()->Child("SpeechBubble")->Get<QueltSpeechBubble>();
  return SpeechInView::Hidden(bubble->plate_->box(), bubble->name_->box()) < SpeechInView::MostHidden;
}

void QueltSpeechBubble::ShowPage() {
  const Page& page = (*pages_)[page_];
  constexpr float Between = 2;  // the name and the count
  const bool several = pages_->size() > 1;
  turns_ = Clock::Time() + page.seconds;
  words_->SetText(page.text);
  name_->SetText(NameOf(node()));
  name_->node().SetActive(!name_->text().empty());
  counter_->node().SetActive(several);
  counter_->SetText(several ? std::to_string(page_ + 1) + " / " + std::to_string(pages_->size()) : std::string());
  // The row above the words needs room for the name, and for the gap and the count where there are
  // several pages.
  const float head = name_->Preferred().x + (several ? Between + counter_->Preferred().x : 0);
  constexpr float BesideCard = 42;  // a large card leaves no more
  const float most = (*UI::ScreenPlaces::WindowOpen)() ? BesideCard : MaxWidth;
  // As wide as the words, up to the limit, but never narrower than the row above: words of 20
  // under a row of 40 get 40, words of 90 wrap at 60, or at 42 beside a window.
  const float width = std::max(std::min(words_->Preferred().x + 0.1f, most), head);
  const float height = words_->Preferred(width).y, above = head > 0 ? Small().height : 0;
  // Words 8 high under a row of 2.8 make a plate of 15, with 4.2 for the edges. The words move
  // down by 1.4 and the row's middle stands at 4, so that they meet at 2.6 without overlapping.
  plate_->box().SetSize({width + 2 * Pad, height + above + 1.4f * Pad});
  words_->box().SetSize({width, height}).SetAnchoredPosition({0, -above / 2});
  for (Label* part : {name_.Get(), counter_.Get()})
    part->box().SetSize({width, Small().height}).SetAnchoredPosition({0, height / 2});
  // The subtitle has a label of its own, which has to turn the page too.
  if (subtitle_) subtitle_->node().Find("Words")->Get<Label>()->SetText(page.text);
}

// ---- on the screen instead

// A film has its own subtitles, and who wears a headset or edits has no cards that could hide it.
bool QueltSpeechBubble::NeedsSubtitle() const {
  const Camera* eye = Camera::Main();
  if (!eye || DeviceManager::IsHeadset() || Quiet::Now() || (*UI::ScreenPlaces::Away)()) return false;
  const float away = Distance(eye->node().position(), node().position());
  if (away > SpeechInView::Near) return false;
  // One at a time, from the nearest: several would cover whom one stands before.
  const QueltSpeechBubble* other = subtitled->Get();
  // At the same distance the other one keeps its subtitle. If this one is nearer it takes the
  // place in `subtitled`, and the other gives up at its own next check.
  if (other && other != this && other->subtitle_ && Distance(eye->node().position(), other->node().position()) <= away)
    return false;
  if (!subtitle_ && node().Get<UI::ClearOfCards>()->Moves()) return false;  // it still moves to where it can be read
  constexpr float ReturnsAt = 0.04f;  // it doesn't change all the time where a card just reaches its words
  // Of the 24 dots that are looked at, 3 hidden ones (0.125) bring the subtitle. It then stays
  // while even one is hidden (about 0.042), and goes when none is.
  return SpeechInView::Hidden(plate_->box(), name_->box()) >= (subtitle_ ? ReturnsAt : SpeechInView::MostHidden);
}

void QueltSpeechBubble::ShowSubtitle(bool shown) {
  // Called at every check, but only a change does anything.
  if (bool(subtitle_) == shown) return;
  node().Get<Canvas>()->SetEnabled(!shown);
  if (!shown) {
    Destroy(subtitle_->node());
    subtitle_ = nullptr;
    return;
  }
  constexpr float Letters = 22;
  *subtitled = *this;
  subtitle_ = UI::ScreenPlaces::Add(UI::ScreenPlace::Narration, "SpeechSubtitle");
  SaidLine& line = SaidLine::On(subtitle_->body(), Letters);
  line.Hug();
  const auto* character = node().Above<QueltCharacter>();
  line.SetWho(character ? character->Name() : "");
  line.words().SetText((*pages_)[page_].text);
}

// A film has gone on without who speaks.
bool QueltSpeechBubble::IsOutOfFilm() const {
  const Camera* eye = Camera::Main();
  if (!eye || !Quiet::Now()) return false;
  constexpr float Half = 0.2f;  // metres, of a head
  const Vector3 face = Top() - Up * Half;
  const Vector3 aside = eye->node().rotation() * Right * Half;
  const Vector3 left = eye->ToScreen(face - aside), right = eye->ToScreen(face + aside);
  const Rect picture = eye->Area();
  // Sideways the head has to be out with its whole width, or behind the camera. For up and down
  // one point is enough, as both lie equally high in the picture.
  return left.z <= 0 || right.x < picture.x || left.x > picture.right() || left.y < picture.y || left.y > picture.top();
}

Vector3 QueltSpeechBubble::Top() const {
  const Node& over = *node().parent();
  // Where the top isn't known it follows from the height asked for: words at 2.06 metres mean a
  // head at 1.8.
  return TopOfHead::Of(over).value_or(over.position() + Up * (height_ - QueltSpeech::HeadRoom));
}

// Equally large on the screen from near and far, and upright whatever it hangs on.
void QueltSpeechBubble::Place() {
  const Node& over = *node().parent();
  const Vector3 top = Top();
  Vector3 foot = over.position() + Up * height_;
  foot.y = std::min(foot.y, top.y + QueltSpeech::HeadRoom);  // they may sit
  float unit = Unit;
  if (const Camera* eye = Camera::Main()) {
    const Vector3 from = eye->node().position();
    // It grows with the distance: what seems 6 metres away gets twice the unit, 0.05. At 1 metre a
    // third would be left, but `Least` holds it at 0.35, so that it doesn't shrink further.
    unit *= std::max(Least, UI::LettersInRoom::SeemsAway(*eye, Distance(from, foot)) / ReadingDistance);
    if (UI::QueltPhoneSize::IsPhone()) unit *= OnPhones;
    // The tail needs room between head and plate. Its length depends on `unit`, so the factor for
    // phones has to be in it already.
    foot.y = std::max(foot.y, TopOfHead::Over(*eye, top).y + Tail * unit);
    // The node is the middle of the plate, not its lower edge.
    const Vector3 place = foot + Up * (plate_->box().size().y / 2 * unit);
    node().SetPosition(place);
    if (!DeviceManager::IsHeadset())
      node().SetRotation(eye->node().rotation());
    else if (Distance(place, from) > 0.01f)
      node().SetRotation(Quaternion::Looking(place - from));
  }
  const Vector3 scale = over.worldScale();
  // The scale of what it hangs on is divided out: over a body scaled by 2 it gets half. The small
  // number keeps a scale of 0 from a division by zero.
  const auto share = [&](float by) { return unit / std::max(std::abs(by), 0.0001f); };
  node().SetLocalScale({share(scale.x), share(scale.y), share(scale.z)});
}

void QueltSpeechBubble::OnLateFrame() {
  const double now = Clock::Time();
  if (now >= until_ || !node().parent()) return node().SetActive(false);
  // The last page stays until the bubble's own end, which comes later than the pages' seconds by
  // what `Show` was given on top.
  if (now >= turns_ && page_ + 1 < pages_->size()) {
    ++page_;
    ShowPage();
  }
  // Anew in each frame, before it is moved aside: both ways below start from the place over the
  // head. The tail comes after them, as it points from where the plate has ended up.
  Place();
  if (const Camera* eye = Camera::Main(); eye && !DeviceManager::IsHeadset() && IsFilm()) {
    KeepInFilm(node(), plate_->box(), *eye);
  } else if (eye && !DeviceManager::IsHeadset()) {
    node().Get<UI::ClearOfCards>()->Keep(
        plate_->box(), *eye, {.aside = FarthestAside, .down = Lowest, .up = Highest, .step = 0.25f, .overFace = true});
  }
  if (const Camera* eye = Camera::Main()) tail_->PointAt(TopOfHead::Over(*eye, Top()));
  constexpr double ReadEvery = 0.2;  // seconds
  if (now >= nextRead_) {
    nextRead_ = now + ReadEvery;
    ShowSubtitle(NeedsSubtitle());
  }
  // Two reasons can switch the canvas off, so it is set from both here, after the subtitle has
  // been decided.
  node().Get<Canvas>()->SetEnabled(!subtitle_ && !IsOutOfFilm());
}

}  // namespace Quelt::Creator
