/*
 * One kept stage draws what is presented over the view: title cards, subtitles, a colour that
 * covers the view, film bars and the hint to skip. Calls from outside mostly set targets and end
 * times, and the late frame moves everything towards them and switches the canvas off when nothing
 * is left to see. Cards and bars also hold a quiet that keeps the interface of play away.
 * Subtitles depend on the rest, since bars, cards, windows and ordinary play each change where and
 * how they appear.
 */
#include "app/activity/stage/PresentStage.h"

#include "app/activity/lines/DialoguePages.h"
#include "app/activity/stage/StageWords.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/CreatorShapes.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/sound/QueltMusic.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::ScreenPlaces;

namespace {

constexpr Color NoTint{1, 1, 1, 1}, Black{0, 0, 0, 1}, Clear{0, 0, 0, 0};
constexpr float Endless = std::numeric_limits<float>::max();
constexpr float SubtitleAbove = 150;                        // the lower edge
constexpr float OnScreen = 30, InBar = 26, InHeadset = 24;  // letters of what is said

Only<PresentStage> stage;

// Moves by at most one step and never past the goal. Callers often pass a bool as the goal, which
// counts as 0 or 1.
float Towards(float from, float to, float step) {
  return from < to ? std::min(from + step, to) : std::max(from - step, to);
}
bool IsWhite(Color colour) { return colour.r > 0.9f && colour.g > 0.9f && colour.b > 0.9f; }

Image& AddImage(Node& parent, const char* name, Color colour) {
  Image& image = Factory::Rect(parent, name).node().Add<Image>();
  image.pointerTarget = false;
  image.SetColor(colour);
  return image;
}

}  // namespace

PresentStage& PresentStage::Get() {
  // Made on first use. Callers that only want to change a stage that is already there ask Exists
  // first, so that they don't create one.
  if (!stage) {
    stage = Scenes::Kept().Add("QueltPresentStage").Add<PresentStage>();
    stage->Build();
  }
  return *stage;
}

bool PresentStage::Exists() { return bool(stage); }

// ---- what it is made of

void PresentStage::Build() {
  // Parts are made in the order in which they are drawn, from the fade at the back to the notes in
  // front. A part that is made later needs KeepOrder.
  canvas_ = CreatorUI::Canvas("QueltPresentUI", Order);
  Node& root = canvas_->node();
  fade_ = AddImage(root, "Fade", Clear);
  fade_->box().Fill();
  for (const auto& [bar, name, edge] : {std::tuple(&barTop_, "BarTop", 1.0f), {&barBottom_, "BarBottom", 0.0f}}) {
    *bar = AddImage(root, name, Black).box();
    (*bar)->SetAnchors({0, edge}, {1, edge}).SetPivot({0.5f, edge}).SetSizeDelta({}).SetAnchoredPosition({});
    UI::ScreenPieces::Add(**bar, {.rank = UI::ScreenRank::Talk});  // bubbles keep off them
  }
  cardRoot_ = Factory::Rect(root, "Card");
  cardRoot_->Fill();
  cardGroup_ = cardRoot_->node().Add<Group>();
  cardGroup_->SetAlpha(0);
  cardGroup_->SetBlocksHits(false);
  BuildSubtitle();
  BuildSkip();
  if (DeviceManager::IsHeadset()) BuildVeil();
  // Off until something shows. The late frame switches it on, but cards and immediate fades do so
  // themselves because they can't wait for it.
  canvas_->SetEnabled(false);
}

Image& PresentStage::SubtitlePlate(Node& parent, Padding around) {
  Image& plate = AddImage(parent, "Subtitle", SubtitleGround);
  plate.SetSprite(UI::QueltSprites::Rounded(16)).SetMode(Image::Mode::Sliced);
  Factory::Column(plate, 4, around, Align::UpperCenter);
  plate.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  return plate;
}

void PresentStage::BuildSubtitle() {
  const bool headset = DeviceManager::IsHeadset();
  Image& plate = SubtitlePlate(canvas_->node(), {28, 28, 14, 16});
  subtitle_ = plate.box();
  // Anchored at its foot, so more lines make it grow upwards. In a headset this position stays, as
  // SubtitleFits returns there before it moves anything.
  subtitle_->SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, headset ? 40 : SubtitleAbove});
  subtitleWho_ = StageWords::Add(plate, "Who", "", {.size = 20, .bold = true, .wraps = false});
  subtitleWords_ = StageWords::Add(plate, "Words", "", {});
  subtitleGroup_ = plate.node().Add<Group>();
  subtitleGroup_->SetAlpha(0);
  subtitleGroup_->SetBlocksHits(false);
  if (headset) UI::ScreenPlaces::ToldInRoom->Add(this, &PresentStage::HasSubtitle);
}

void PresentStage::BuildSkip() {
  skip_ = Factory::Rect(canvas_->node(), "Skip");
  skip_->SetAnchors({1, 0}).SetPivot({1, 0}).SetSize({420, 44}).SetAnchoredPosition({-40, 36});
  Image& plate = AddImage(skip_->node(), "Plate", Black.WithAlpha(0.62f));  // where there is no black bar
  plate.SetSprite(UI::QueltSprites::Rounded(16)).SetMode(Image::Mode::Sliced);
  skipPlate_ = plate.box();
  skipPlate_->SetAnchors({1, 0}, {1, 1}).SetPivot({1, 0.5f}).SetAnchoredPosition({14, 0});
  // Both rings are made alike, and the field ends up with the second one, which fills. The first
  // is the faint full circle behind it and is fetched by name below.
  for (const char* name : {"RingBack", "Ring"}) {
    skipRing_ = AddImage(skip_->node(), name, NoTint);
    skipRing_->SetSprite(CreatorShapes::Ring(24));
    skipRing_->box().SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetSize({34, 34}).SetAnchoredPosition({});
  }
  skip_->node().Child("RingBack")->Get<Image>()->SetColor(NoTint.WithAlpha(0.25f));
  skipRing_->SetMode(Image::Mode::Radial).SetShare(0);
  const auto words = [](Box& box, float alpha, float size, AlignX align) -> Label& {
    return StageWords::Add(box.node(), "Words", "",
                           {.size = size, .colour = NoTint.WithAlpha(alpha), .wraps = false, .align = align});
  };
  skipWords_ = words(*skip_, 0.85f, 20, AlignX::Right);
  skipWords_->box().Fill(0, 0, 48, 0);
  skip_->node().SetActive(false);

  note_ = Factory::Rect(canvas_->node(), "Note");
  note_->SetAnchors({0, 0}).SetPivot({0, 0}).SetSize({600, 44}).SetAnchoredPosition({40, 36});
  noteWords_ = words(*note_, 0.7f, 18, AlignX::Left);
  noteWords_->box().Fill();
  note_->node().SetActive(false);
}

// The first of them is drawn first.
void PresentStage::KeepOrder() {
  // Parts that don't exist take no number, so the places stay without gaps.
  int place = 0;
  for (Box* part : {&fade_->box(), barTop_.Get(), barBottom_.Get(), cardRoot_.Get(), subtitle_.Get(), skip_.Get(),
                    note_.Get(), skipButton_ ? skipButton_->node().Get<Box>() : nullptr}) {
    if (part) part->node().SetIndex(place++);
  }
}

// ---- cards

int PresentStage::ShowCard(const CardDef& card, float seconds, bool untilClicked, Action<> clicked) {
  constexpr float Least = 0.8f;
  // The picture of the card before goes at once, even if it was still fading. The new one takes
  // over whatever opacity the group has.
  CreatorUI::Clear(*cardRoot_);
  canvas_->SetEnabled(true);
  canvas_->Fit();
  Art(*cardRoot_, card);
  if (untilClicked) {
    Label& hint = StageWords::Add(*cardRoot_, "ClickHint", QueltLoc::Get("present.card.continue"),
                                  {.size = 20, .colour = NoTint.WithAlpha(0.75f), .wraps = false});
    hint.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({900, 40}).SetAnchoredPosition({0, 150});
  }
  const double now = Clock::RealTime();
  // The number grows with each card, so a caller that hides its own card by number can't take away
  // a later one. A card that waits for a click gets an end that never comes.
  card_ = {.number = card_.number + 1,
           .until = untilClicked ? Endless : now + std::max(seconds, Least),
           .shownAt = now,
           .waits = untilClicked,
           .alone = card.FillsScreen(),
           .clicked = std::move(clicked)};
  MoveCard(0);
  if (!card.sound.empty()) PlayCue(card.sound);
  return card_.number;
}

void PresentStage::HideCard() {
  // Only ends the card's time. The picture stays and fades over the next frames. The callback is
  // dropped without being called, because hiding isn't a click.
  card_.until = -1;
  card_.waits = false;
  card_.clicked = nullptr;
}

void PresentStage::HideCard(int number) {
  if (card_.number == number) HideCard();
}

bool PresentStage::HasScreen() { return stage && stage->quiet_->has_value(); }
bool PresentStage::TakesClicks() { return HasScreen() || (stage && stage->WaitingForClick()); }
// A card takes a click only once it is more than half visible and no window lies over it.
bool PresentStage::WaitingForClick() const { return card_.waits && cardGroup_->alpha() > 0.5f && !WindowUp(); }

void PresentStage::Click() {
  constexpr double Calm = 0.4;  // seconds: the click that caused it doesn't end it
  const double now = Clock::RealTime();
  if (!WaitingForClick() || now < card_.shownAt + Calm) return;
  card_.until = now;
  card_.waits = false;
  // The callback is taken out before it runs, so it may show another card with a callback of its
  // own without losing that one afterwards.
  std::exchange(card_.clicked, nullptr)();
}

// A dialog that holds the player, or the cover of a room that opens. Standing notices lie as high, but leave people
// free.
bool PresentStage::WindowUp() {
  if ((*UI::QueltMusic::coverUp)()) return true;
  const UI::QueltHoldsFocus* dialog = UI::QueltHoldsFocus::Current();
  // An open dialog counts only if its canvas lies at the order of modal windows or above.
  const Canvas* canvas = dialog ? Canvas::Of(dialog->node()) : nullptr;
  return canvas && canvas->order() >= CreatorUI::ModalOrder;
}

void PresentStage::MoveCard(float step) {
  constexpr float Fading = 0.35f;  // seconds
  const double now = Clock::RealTime();
  // A window hides the card without ending it.
  const bool paused = card_.until > now && WindowUp(), shown = card_.until > now && !paused;
  // A timed card gets back each frame spent under a window: with 2 seconds left when the window
  // opens, it still has about 2 when the window closes. A waiting card has no end to move.
  if (paused && !card_.waits) card_.until += step;
  cardGroup_->SetAlpha(Towards(cardGroup_->alpha(), shown, step / Fading));
  cardGroup_->SetBlocksHits(shown && card_.waits);
  // A card that fills the screen keeps play quiet from the moment it shows until it has faded
  // below half. The interface then returns while the rest of the card goes.
  const bool alone = card_.alone && (shown || cardGroup_->alpha() >= 0.5f);
  if (alone && !*quiet_)
    quiet_->emplace(ScreenPlaces::AllOfPlay);
  else if (!alone)
    quiet_->reset();
}

// ---- words that are said

void PresentStage::Subtitle(std::string_view who, Color colour, std::string_view words, float seconds) {
  constexpr int TwoLines = 130, OnSmallScreens = 76;  // letters
  if (words.empty()) return ClearSubtitle();
  const double lasts = std::max(seconds, 1.0f);
  subtitleUntil_ = Clock::RealTime() + lasts;
  subtitleWho_->node().SetActive(!who.empty());
  subtitleWho_->SetText(who).SetColor(colour);
  whoColour_ = colour;
  // Time is shared out by letters, not by pages: 200 letters in 10 seconds give 0.05 seconds each,
  // so a page of 80 letters stays for 4 seconds.
  pages_ = {.words = DialoguePages::Split(words, DeviceManager::IsMobile() ? OnSmallScreens : TwoLines),
            .turnsAt = Clock::RealTime(),
            .perLetter = lasts / static_cast<double>(std::max<size_t>(Text::Length(words), 1))};
  // The card in the room belongs to the words before. Without it, MoveSubtitle builds a new one,
  // which copies speaker and words from the labels, so ShowPage has to fill these first.
  if (told_) Destroy(told_->node());
  told_ = nullptr;
  ShowPage();
  MoveSubtitle(0);
}

void PresentStage::TurnPage() {
  // The last page never turns. It stays until the subtitle's own time is over.
  if (pages_.now + 1 >= pages_.words.size() || Clock::RealTime() < pages_.turnsAt) return;
  ++pages_.now;
  ShowPage();
}

void PresentStage::ShowPage() {
  // Has to come first: fitting may replace this page by several shorter ones, and both the words
  // and their time are read from what is left.
  FitPage();
  const std::string& words = pages_.words[pages_.now];
  // Added to the planned moment and not to the present one, so late frames don't add up over many
  // pages.
  pages_.turnsAt += pages_.perLetter * static_cast<double>(Text::Length(words));
  if (told_) told_->body().Get<SaidLine>()->words().SetText(words);
}

void PresentStage::FitPage() {
  constexpr float Widest = 1100, Side = 160;
  // A canvas 1920 wide gives 1100, one of 900 gives 740, and a very small one still gives 400.
  const float room = std::min(Widest, std::max(canvas_->node().Get<Box>()->width() - Side, 400.0f));
  subtitleWords_->SetText(pages_.words[pages_.now]);
  const auto fit = [&](float letters) {
    subtitleWords_->SetSize(UI::QueltPhoneSize::Letters(letters));
    const float width = std::min(subtitleWords_->Preferred().x + 1, room);
    Factory::Size(*subtitleWords_, width);
    UI::QueltEvenLines::Fit(*subtitleWords_, width);
    // The layout is rebuilt right away because FitsInBar reads the height of the plate directly
    // afterwards.
    Layout::Rebuild(subtitle_->node());
  };
  // Attempts go from best to worst: normal letters, smaller letters, single lines, and if nothing
  // fits the bar, normal letters again.
  fit(DeviceManager::IsHeadset() ? InHeadset : OnScreen);
  if (!barsWanted_ || FitsInBar()) return;
  fit(InBar);  // where a bar is high, two lines of them do
  if (FitsInBar()) return;
  // The current page is now the first of the new lines, so it is fitted from the start.
  if (CutToLines(room)) return FitPage();
  fit(OnScreen);
}

// A low bar has room for one line at a time. False: not even for that, or the page is one.
bool PresentStage::CutToLines(float width) {
  constexpr float Longer = 1.35f;  // a page may have so many times the letters that one asks for
  const float all = subtitleWords_->Preferred().x;
  // What the lines after the first add to the height. If the plate doesn't fit the bar even
  // without them, cutting wouldn't help.
  const float others = subtitleWords_->Preferred(width).y - subtitleWords_->Preferred().y;
  if (all <= width || !FitsInBar(others)) return false;
  const std::string page = pages_.words[pages_.now];
  // A page of 100 letters that is twice as wide as the room has 50 letters to a line. Divided by
  // 1.35 that asks for 37, so that a part which runs over may still fit.
  const float letters = static_cast<float>(Text::Length(page)) * width / all / Longer;
  std::vector<std::string> lines = DialoguePages::Split(page, static_cast<int>(letters));
  if (lines.size() < 2) return false;
  // The index stays the same and so points to the first of the lines put in here. Later pages move
  // back.
  const auto at = pages_.words.erase(pages_.words.begin() + static_cast<ptrdiff_t>(pages_.now));
  pages_.words.insert(at, std::make_move_iterator(lines.begin()), std::make_move_iterator(lines.end()));
  return true;
}

// Below the picture of a film, which it then doesn't cover.
bool PresentStage::FitsInBar(float less) const {
  constexpr float Around = 12;  // of what its plate has above and below the words, the bar may lack so much
  return barsWanted_ && subtitle_->height() - less - Around <= BarShare * canvas_->node().Get<Box>()->height();
}

bool PresentStage::HasSubtitle() const { return Clock::RealTime() < subtitleUntil_; }
void PresentStage::ClearSubtitle() { subtitleUntil_ = -1; }

// Below the card of a window, if there is room: of what lies under a card one would see the edges alone.
bool PresentStage::SubtitleFits() {
  constexpr float Gap = 12;
  if (DeviceManager::IsHeadset()) return true;
  // Besides answering, this places and colours the plate, so it has to run in each frame in which
  // the subtitle is seen. Where it says no, the plate stays as it was and fades out.
  if ((*UI::QueltMusic::coverUp)()) return false;
  const UI::QueltHoldsFocus* window = WindowUp() ? UI::QueltHoldsFocus::Current() : nullptr;
  const Box* card = window ? CreatorUI::FindCard(window->node()) : nullptr;
  constexpr float AtFoot = 36;  // below the words of a title card, which has them alone
  // The skip hint is near the foot too, so while it shows the words keep their usual height even
  // over a title card.
  float above = cardGroup_->alpha() > 0 && !skip_->node().active() ? AtFoot : SubtitleAbove;
  if (card) {
    if ((*SaidLine::AreOver)()) return false;
    // Screen pixels become canvas units here. With the window's card ending at 200 and a subtitle
    // 80 high, 120 are left, and the words stand 60 above the edge with 60 over them.
    const float below = UI::QueltScreen::ScreenCorners(*card)[0].y / canvas_->Scale() - subtitle_->height();
    if (below < 2 * Gap) return false;
    above = std::min(above, below / 2);
  }
  const bool inBar = !card && FitsInBar();
  // Centred in the bar: if it is 120 high and the plate 70, there are 25 above and below.
  if (inBar) above = (BarShare * canvas_->node().Get<Box>()->height() - subtitle_->height()) / 2;
  subtitle_->SetAnchoredPosition({0, above});
  // Beside a window it looks as what people say in the room. Films have plain subtitles.
  subtitle_->node().Get<Image>()->SetColor(card ? SaidLine::Paper : inBar ? Clear : SubtitleGround);
  subtitleWho_->SetUpperCase(card).SetLetterSpacing(card ? 12 : 0).SetColor(card ? SaidLine::NameInk : whoColour_);
  subtitleWords_->SetColor(card ? SaidLine::Ink : NoTint);
  subtitle_->node().Get<ColumnLayout>()->SetAlign(card ? Align::UpperLeft : Align::UpperCenter);
  return true;
}

// While people play it stands where conversations do. A film, a headset and editing have no such place.
void PresentStage::MoveSubtitle(float step) {
  constexpr float Fading = 0.2f;  // seconds
  const bool shown = HasSubtitle();
  if (shown) TurnPage();
  const bool inPlay = !DeviceManager::IsHeadset() && !Quiet::Now() && !(*ScreenPlaces::Away)();
  // The order of the tests matters, since SubtitleFits moves the plate and should do so only when
  // the plate is to be seen.
  const bool seen = shown && !inPlay && SubtitleFits();
  // The veil of a window would make it hard to read. Fades and bars have to stay below it.
  const bool alone = seen && !DeviceManager::IsHeadset() && bars_ <= 0 && Current() <= 0;
  const UI::QueltHoldsFocus* window = alone && WindowUp() ? UI::QueltHoldsFocus::Current() : nullptr;
  canvas_->SetOrder(window ? Canvas::Of(window->node())->order() + 1 : Order);
  // When play takes the words over, a step of 1 clears the plate at once, so they never stand in
  // both places.
  subtitleGroup_->SetAlpha(Towards(subtitleGroup_->alpha(), seen, inPlay ? 1 : step / Fading));
  // Made once for each subtitle. If play is interrupted the card is only switched off, and it
  // comes back with the page that is then current.
  if (shown && inPlay && !told_) {
    UI::ScreenCard& card = ScreenPlaces::Add(UI::ScreenPlace::Narration, "Narration");
    told_ = card;
    SaidLine& line = SaidLine::On(card.body(), 22);
    line.Hug();
    line.SetWho(subtitleWho_->node().active() ? subtitleWho_->text() : "");
    line.words().SetText(subtitleWords_->text());
  }
  if (told_ && told_->node().active() != (shown && inPlay)) told_->node().SetActive(shown && inPlay);
}

// ---- a colour over the view

void PresentStage::Fade(Color colour, float seconds, bool towards) {
  constexpr float Least = 0.3f, LeastWhite = 1;  // seconds: quick flashes of white are dangerous to some
  const double now = Clock::RealTime();
  // Read before anything is changed, since it is worked out from the very fields that are set
  // below.
  const float covered = Current();
  const bool clear = covered <= 0.001f;
  // A cover that is being lifted keeps its own colour. Changing it midway would be seen as a jump.
  if (towards || clear) veiled_.colour = colour;
  // Lifting from a clear view starts fully covered, so a scene can open out of a colour without a
  // fade towards it first. Otherwise it goes on from what covers the view now.
  veiled_.from = !towards && clear ? 1 : covered;
  veiled_.to = towards;
  veiled_.start = now;
  veiled_.length = std::max(seconds, Least);
  if (!IsWhite(colour)) return;
  // A second fade to white less than a second after the last white one takes at least a second
  // itself.
  if (towards && now - veiled_.lastWhite < LeastWhite) veiled_.length = std::max(veiled_.length, LeastWhite);
  veiled_.lastWhite = now;
}

void PresentStage::FadeNow(Color colour, float amount) {
  veiled_.colour = colour;
  veiled_.from = veiled_.to = Clamp01(amount);
  // A length of zero makes Current give the target straight away, and keeps it from dividing by
  // zero.
  veiled_.length = 0;
  // Already in this frame: a film that begins in the dark would flash up first.
  ShowFade(veiled_.to);
  if (veiled_.to > 0) canvas_->SetEnabled(true);
}

float PresentStage::Current() const {
  if (veiled_.length <= 0) return veiled_.to;
  const double since = Clock::RealTime() - veiled_.start;
  return Lerp(veiled_.from, veiled_.to, Clamp01(static_cast<float>(since) / veiled_.length));
}

void PresentStage::Lift() {
  // Asks for no time and so gets the shortest fade of 0.3 seconds. A cover that is already on its
  // way out is left to finish.
  if (veiled_.to > 0) Fade(veiled_.colour, 0, false);
}

void PresentStage::ShowFade(float amount) {
  if (!veil_) return (void)fade_->SetColor(veiled_.colour.WithAlpha(amount));
  // A bright colour before both eyes hurts.
  constexpr float Brightest = 0.35f;
  const Color colour = veiled_.colour;
  // All three channels shrink by the same share, which keeps the hue: full white becomes 0.35 in
  // each, while a colour already below that isn't changed.
  const float light = std::max({colour.r, colour.g, colour.b}), share = light > Brightest ? Brightest / light : 1;
  veil_->SetColor({colour.r * share, colour.g * share, colour.b * share, amount});
  veilCanvas_->SetEnabled(amount > 0.001f);
}

// ---- around a film

void PresentStage::Letterbox(bool on) {
  // While the bars draw back, play is still kept quiet. The late frame lets go of this once they
  // are gone.
  if (barsWanted_ && !on && bars_ > 0) betweenBars_->emplace(ScreenPlaces::AllOfPlay);
  if (on) betweenBars_->reset();  // the film has the screen by itself
  barsWanted_ = on;
}

void PresentStage::LetterboxNow(bool on) {
  // Sets the present state along with the wanted one, so nothing slides, and no quiet is needed in
  // between.
  bars_ = barsWanted_ = on;
  betweenBars_->reset();
}

void PresentStage::SkipHint(std::string_view words, float held) {
  skip_->node().SetActive(!words.empty());
  // Without words the button goes too, along with what it would have done.
  if (words.empty()) return SkipButton({}, {});
  if (skipWords_->text() != words) {
    skipWords_->SetText(words);
    // Measured only when the words change. Words 200 wide give a plate of 276: 48 for the ring and
    // 14 at either end.
    skipPlate_->SetSizeDelta({skipWords_->Preferred().x + 48 + 2 * 14, 8});
  }
  skipPlate_->node().SetActive(!barsWanted_);
  skipRing_->SetShare(Clamp01(held));
}

void PresentStage::SkipButton(std::string_view words, Action<> press) {
  skipPressed_ = std::move(press);
  if (!skipButton_) {
    if (!skipPressed_) return;
    // The button calls whatever action is stored when it is pressed, so one button serves all
    // later callers and only the field has to change.
    skipButton_ = CreatorUI::Button(canvas_->node(), "", ButtonVariant::Secondary, "skip_next",
                                    {this, [this] { skipPressed_(); }}, ControlSize::Large);
    skipButton_->node().name = "SkipButton";
    CreatorUI::Loose(skipButton_->node());
    // In the middle of the black bar.
    Box& box = *skipButton_->node().Get<Box>();
    box.SetAnchors({1, 1 - BarShare / 2}).SetPivot({1, 0.5f}).SetAnchoredPosition({-40, 0});
    // The button comes after all other parts, so their order is set anew to put it in front.
    KeepOrder();
  }
  skipButton_->node().SetActive(bool(skipPressed_));
  if (skipPressed_ && skipButton_->label) skipButton_->label->SetText(words);
}

void PresentStage::Note(std::string_view words) {
  note_->node().SetActive(!words.empty());
  noteWords_->SetText(words);
}

// ---- each frame

void PresentStage::OnLateFrame() {
  const float step = Clock::RealDelta();
  const bool editing = EditMode::IsOn();
  // Lifts the cover once, as editing begins. A cover that is set later during editing stays.
  if (editing && !std::exchange(edited_, editing)) Lift();
  // Needed as well, because the exchange above is skipped while nobody edits, and the next start
  // of editing would then go unnoticed.
  edited_ = editing;
  // Cards go first, since the subtitle takes its height from how visible the card is in this
  // frame.
  MoveCard(step);
  MoveSubtitle(step);
  // From nothing to full height in half a second.
  bars_ = Towards(bars_, barsWanted_, 2 * step);
  if (bars_ <= 0) betweenBars_->reset();
  const float high = bars_ * BarShare * canvas_->node().Get<Box>()->height();
  for (Box* bar : {barTop_.Get(), barBottom_.Get()}) bar->SetSizeDelta({0, high});
  const float amount = Current();
  ShowFade(amount);
  if (veil_) Follow(step);
  // Each part that draws on this canvas has to be named here, or it would vanish whenever it is
  // the only one. The veil and the narration card aren't, as they don't depend on this canvas.
  const bool shows = amount > 0.001f || bars_ > 0.001f || cardGroup_->alpha() > 0.001f ||
                     subtitleGroup_->alpha() > 0.001f || skip_->node().active() || note_->node().active() ||
                     (skipButton_ && skipButton_->node().active());
  if (canvas_->enabled() != shows) canvas_->SetEnabled(shows);
}

// ---- sounds of cards

namespace {

// The link is taken by value, because the caller's text may be gone before the sound has loaded.
Task<> PlayOnce(std::string link) {
  static PerRun<Ref<SoundSource>> source;
  const Own<SoundClip> clip = co_await QueltVoices::Load(link);
  if (!clip) co_return;
  // Asked only after the wait, so two cues that load at the same time still share one source.
  if (!*source) {
    Node& node = Scenes::Kept().Add("QueltPresentCue");
    source = Ref<SoundSource>(node.Add<SoundSource>());
    node.Add<UI::QueltAudioSourceBus>();
  }
  (*source)->PlayOnce(*clip);
}

}  // namespace

// Nobody waits for the sound: the card is there at once, and a clip that can't be loaded just
// stays silent.
void PresentStage::PlayCue(const std::string& link) { PlayOnce(link).Forget(); }

}  // namespace Quelt::Creator
