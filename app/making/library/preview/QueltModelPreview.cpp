/*
 * Shows one item in a single modal window, with the viewing itself left to a stage chosen for the
 * item's kind. Open copies the request, closes an earlier window and runs Build, which makes the
 * stage first because the rows around it ask it what they need. After that the window polls:
 * OnFrame ticks the stage and rereads its state into labels, bars and buttons. Input runs the
 * other way, from the pointer layer, slider and buttons through small methods into stage_. What
 * only models can do goes through model_, which is null for other stages.
 */
#include "app/making/library/preview/QueltModelPreview.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/making/library/preview/QueltPreviewModelStage.h"
#include "app/making/library/preview/QueltPreviewStills.h"
#include "app/making/library/preview/QueltPreviewTimed.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"
#include "engine/input/Fingers.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;
using Cards = QueltCardFactory;
using Kind = QueltPreviewRequest::Kind;

namespace {

// Turns what fingers and the mouse do over the picture into movements of it.
class QueltPreviewPointer final : public Component, public DragHandler, public ScrollHandler {
 public:
  // One unit of scroll enlarges by 0.12, the same measure a pinch that widens by twelve percent
  // gives.
  static constexpr float ScrollStep = 0.12f;
  Ref<QueltModelPreview> owner;
  void OnDrag(PointerEvent& event) override {
    // The pinch divides by the earlier distance, so fingers that nearly touch would turn a tiny
    // move into a huge jump.
    constexpr float LeastPinch = 10;  // pixels
    const auto fingers = Fingers::All();
    // The mouse lands here too, since it leaves the list of fingers with fewer than two entries.
    if (fingers.size() < 2) return owner->Drag(event.delta);
    // With three or more fingers it isn't clear which two belong together, so nothing moves.
    if (fingers.size() > 2) return;
    // The comparison gives an index: if the first finger caused this event, true picks entry 1,
    // otherwise false picks entry 0.
    const Vector2 other = fingers[fingers[0].id == event.id].position;
    // Taking the delta away gives where this finger was before. The other finger counts as still,
    // as its own movement comes with its own event. Going from 200 to 220 pixels apart gives 220 /
    // 200 - 1 = 0.1.
    const float before = (event.position - event.delta - other).Length();
    if (before >= LeastPinch) owner->Closer((event.position - other).Length() / before - 1);
  }
  void OnPointerScroll(PointerEvent& event) override { owner->Closer(event.scroll.y * ScrollStep); }
};

// Notes when the slider is pressed and let go. The slider's change event alone doesn't say whether
// a hand is on it, and OnFrame has to know that.
class QueltPreviewScrubWatch final : public Component, public DownHandler, public UpHandler {
 public:
  Ref<QueltModelPreview> owner;
  void OnPointerDown(PointerEvent&) override { owner->Held(true); }
  void OnPointerUp(PointerEvent&) override { owner->Held(false); }
};

// Picks the stage that does the showing. A shape or an addressable counts before the kind, so such
// a request gets the model stage even if its kind says something else.
Own<QueltPreviewStage> StageFor(const QueltPreviewRequest& item) {
  if (item.shape || !item.addressable.empty()) return Make<QueltPreviewModelStage>();
  switch (item.kind) {
    case Kind::Model:
    case Kind::Environment: return Make<QueltPreviewModelStage>();
    case Kind::Image: return Make<QueltPreviewImageStage>();
    case Kind::Video: return Make<QueltPreviewVideoStage>();
    case Kind::Audio: return Make<QueltPreviewAudioStage>();
    case Kind::Text: return Make<QueltPreviewTextStage>();
    case Kind::Document: return Make<QueltPreviewDocStage>();
    default: return Make<QueltPreviewMarkStage>();
  }
}

// Pictures and films do. All else stands in the lit room.
bool BringsGround(const QueltPreviewStage& shown) {
  // Asks the stage that was really made, not the request's kind, because StageFor may have passed
  // over the kind.
  return dynamic_cast<const QueltPreviewImageStage*>(&shown) || dynamic_cast<const QueltPreviewVideoStage*>(&shown);
}

// A soft light behind what is shown.
Own<Sprite> Glow() {
  // Painted once per run and shared by later windows, so opening a picture doesn't fill 16384
  // pixels again.
  static PerRun<Own<Sprite>> made;
  if (*made) return *made;
  constexpr int Side = 128;
  Pixels pixels(Side, Side);
  for (int y = 0; y < Side; ++y) {
    for (int x = 0; x < Side; ++x) {
      // Pixels run from 0 to 127, so 63.5 is the exact middle and the glow is even on both sides.
      const float away = std::hypot(static_cast<float>(x) - 63.5f, static_cast<float>(y) - 63.5f);
      const float light = Clamp01(1 - away / 63.5f);
      uint8_t* pixel = pixels.At(x, y);
      // The colour is plain white and only alpha varies, so whoever uses the sprite can tint it.
      std::fill_n(pixel, 3, uint8_t{255});
      // Squaring makes the light fade gently at the rim: halfway out, 0.5 becomes 0.25 and alpha
      // 63.
      pixel[3] = static_cast<uint8_t>(light * light * 255);
    }
  }
  return made = Make<Sprite>(Make<Texture>(pixels));
}

Box& Bar(Node& card, std::string name, float height, float spacing, const Padding& padding) {
  Box& bar = Factory::Rect(card, std::move(name));
  Factory::Row(bar, spacing, padding);
  Factory::Size(bar, -1, height, 1);
  return bar;
}

// For fingers they are larger.
float Side(float side) { return DeviceManager::IsMobile() ? std::max(side, 54.0f) : side; }

QueltButton& IconButton(Node& parent, std::string name, std::string_view icon, float side, std::string_view tip,
                        const Action<>& press) {
  QueltButton& made = Cards::IconButton(parent, std::move(name), icon, Side(side), tip, 1);
  made.clicked.Listen(press);
  return made;
}

// The colour is set by role through the themed component, which the label must already have.
void Tone(Label& text, ColorRole colour) { text.node().Get<QueltThemedText>()->SetColor(colour); }

}  // namespace

// ---- opening and closing

bool QueltModelPreview::CanPreview(const std::string& link) {
  // Without a cache there is nowhere a model could lie on this device, so the answer is no.
  CacheSystem* files = CacheSystem::Instance.Get();
  return !link.empty() && files && files->doesModelExist(link);
}

// Models have to pass the stricter test above. Pictures, films, sound and documents only need a
// link, and the remaining kinds are accepted even without one.
bool QueltModelPreview::CanPreview(Kind kind, const std::string& link) {
  switch (kind) {
    case Kind::Image:
    case Kind::Video:
    case Kind::Audio:
    case Kind::Document: return !link.empty();
    case Kind::Model:
    case Kind::Environment: return CanPreview(link);
    default: return true;
  }
}

void QueltModelPreview::Open(const QueltPreviewRequest& request) {
  // A picture may come with no link but with a poster to show. CanPreview would refuse it for the
  // empty link, so it is let through here.
  const bool posed = request.kind == Kind::Image && request.link.empty() && request.poster;
  if (!request.shape && request.addressable.empty() && !posed && !CanPreview(request.kind, request.link)) return;
  // Build and its helpers use the current theme without asking whether there is one.
  if (!QueltThemes::Current()) return;
  const QueltPreviewRequest item = request;  // closing the other one may end whoever asked
  // There is one window at a time. This has to come after the copy, since the request may belong
  // to what is now destroyed.
  Close();
  Node& canvas = MakeOverlay("QueltModelPreview", Order).node();
  QueltPhoneSize::On(*canvas.Get<Canvas>());
  canvas.Add<QueltHoldsFocus>([](QueltHoldsFocus& focus) { focus.escape = Action<>(&QueltModelPreview::Close); });
  // The item is stored before Build runs, because Build chooses the stage from it.
  live = canvas.Add<QueltModelPreview>([&](QueltModelPreview& made) { made.item_ = item; });
  live->Build();
  // It doesn't stay open over the home screen.
  Quelt::Creator::QueltCreatorNet::InRoomChanged->Listen(Action<bool>(live.Get(), [](bool in) {
    if (!in) Close();
  }));
}

void QueltModelPreview::Close() {
  // Destroying at once, not at the end of the frame, lets Open put up the next window straight
  // away.
  if (live) DestroyNow(live->node());
}

void QueltModelPreview::OnEnable() {
  // Both holds are taken in this window's name, and OnDisable gives back the same two. A hold
  // added here needs its drop there, or the player stays stuck after closing.
  QueltPointerMode::Hold(this);
  QueltMoveLock::Hold(this);
}
void QueltModelPreview::OnDisable() {
  QueltPointerMode::Drop(this);
  QueltMoveLock::Drop(this);
}

void QueltModelPreview::OnDestroy() {
  // The stage is missing if the window goes before Build has made one.
  if (stage_) stage_->Dispose();
}

// ---- building

void QueltModelPreview::Build() {
  const QueltTheme& theme = *QueltThemes::Current();
  Image& scrim = QueltDialogFrame::Veil(node(), "Scrim");
  const Vector2 room = node().Get<Canvas>()->scaler().reference;
  const bool phone = DeviceManager::IsMobile();
  // Shares of the canvas's reference size, not of pixels. With a reference of 1600 by 900, a
  // desktop card is 896 by 684.
  Vector2 size{room.x * (phone ? 0.9f : WidthShare), room.y * (phone ? 0.94f : HeightShare)};
  // Here the height follows from the width and the shape of the screen. A card 900 wide on a
  // screen of 2000 by 1500 becomes 900 * 0.97 * 0.75 = 654.75 high.
  if (QueltPhoneSize::IsTablet()) size.y = size.x * 0.97f * Screen::Size().y / Screen::Size().x;  // pages are high
  Box& card = Factory::Rect(node(), "Card");
  card.SetSize(size);
  Factory::Column(card, 0);
  Image& plate = Factory::Panel(card, "Plate", ColorRole::Surface, theme.metrics.radiusLarge);
  Image& edge = Factory::Outline(card, "Edge", ColorRole::Border, theme.metrics.radiusLarge);
  // Plate and edge lie behind the whole card. They are left out of the column, or they would take
  // up rows of their own.
  for (Image* behind : {&plate, &edge}) {
    Factory::Stretch(behind->box());
    Factory::Size(*behind).SetIgnored(true);
  }
  scrim.node()
      .Add<QueltBackdropDismiss>([&](QueltBackdropDismiss& made) { made.dialog = card; })
      .dismissed.Listen(Action<>(&QueltModelPreview::Close));
  QueltFitOnScreen::On(&card, 16);

  // The stage comes before the rows: BuildStage asks whether it brings its own ground, and
  // BuildFoot asks for its hint.
  stage_ = StageFor(item_);
  // Stays null for stages that don't show models; the tour code tests it before use.
  model_ = dynamic_cast<QueltPreviewModelStage*>(stage_.Get());
  stage_->Attach(*this, item_);
  BuildHead(card);
  BuildAbout(card, size.x);
  Box& inner = BuildStage(card);
  BuildTransport(card);
  BuildTour(card);
  BuildFoot(card);
  // Hides the transport bar before the layout is worked out, so that the stage is measured with
  // the room it will really have.
  Dress();
  Layout::Rebuild(card);  // the stage wants to know how large it is
  stage_->Build(inner, theme);
  // Fills in facts, clock and tour at once, so the window's first picture isn't half empty.
  OnFrame();
}

void QueltModelPreview::BuildHead(Node& card) {
  // On a phone the buttons are 54 high, so the bar grows to 60. Elsewhere 38 + 6 is less than
  // HeadHeight, which then counts.
  Box& head = Bar(card, "Head", std::max(HeadHeight, Side(38) + 6), 10, {20, 12, 0, 0});
  // A translated text stands in only where the item has no title. Otherwise the key is empty and
  // the title itself is shown.
  Label& title = Factory::Text(head, "Title", TextRole::Heading, item_.title.empty() ? "preview.title" : "",
                               QueltDefaultNames::Show(item_.title), Align::MiddleLeft);
  // Titles may contain angle brackets, which should be shown as written, and a long one is cut off
  // rather than pushing the buttons out.
  title.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(title, 0, -1, 1);
  IconButton(head, "Recentre", "center_focus_strong", 38, "preview.recentre", {this, &QueltModelPreview::Recentre});
  IconButton(head, "Close", "close", 38, "common.close", Action<>(&QueltModelPreview::Close));
  Factory::Divider(card);
}

void QueltModelPreview::BuildAbout(Node& card, float width) {
  const std::string about = Text::Trim(item_.description);
  if (about.empty()) return;
  constexpr int MostLines = 3;
  Box& holder = Factory::Rect(card, "About");
  Factory::Column(holder, 0, {20, 20, 10, 10});
  Factory::Size(holder, -1, -1, 1);
  // The sample letters are there only to measure the height of one line; the real words replace
  // them below.
  Label& words = Factory::Text(holder, "Words", TextRole::BodySmall, "", "Ag", Align::UpperLeft);
  words.SetTags(false).SetWrap(true).SetOverflow(Overflow::Ellipsis);
  Tone(words, ColorRole::TextSecondary);
  const float line = words.Preferred().y;
  words.SetText(about);
  Factory::Size(words, -1, std::min(words.Preferred(std::max(width - 40, 200.0f)).y, MostLines * line) + 2, 1);
  Factory::Divider(card);
}

Box& QueltModelPreview::BuildStage(Node& card) {
  const QueltTheme& theme = *QueltThemes::Current();
  // The order of the layers matters: first the mat, then the ground, then what the stage draws,
  // and the pointer layer on top.
  Box& stage = Factory::Rect(card, "Stage");
  Factory::Size(stage, -1, 0, 1, 1);
  auto within = [](Box& box) -> Box& {
    Factory::Stretch(box, 12);
    return box;
  };
  Image& mat = Factory::Panel(stage, "Mat", ColorRole::SurfaceSunken, theme.metrics.radiusMedium);
  mat.pointerTarget = false;
  within(mat.box());
  if (!BringsGround(*stage_)) {
    Quelt::Creator::LitStage::Paint(mat, theme.metrics.radiusMedium);
    stage.node().Add<QueltPaper>();
  } else {
    Box& pool = within(Factory::Rect(stage, "Pool"));
    pool.node().Add<Image>([&](Image& made) {
      made.SetSprite(Glow()).SetColor(theme.palette.textPrimary.WithAlpha(0.05f));
      made.pointerTarget = false;
    });
  }
  Box& inner = within(Factory::Rect(stage, "Inner"));
  // An enlarged picture grows past its frame; this cuts it off there, before it covers the bars.
  inner.node().Add<ClipBox>();
  Box& pointer = within(Factory::Rect(stage, "Pointer"));
  // Clear to the eye but, unlike mat and glow, still a target for the pointer. It lies over the
  // whole stage, so drags arrive here whatever is shown beneath.
  pointer.node().Add<Image>([](Image& made) { made.SetColor({0, 0, 0, 0}); });
  pointer.node().Add<QueltPreviewPointer>([this](QueltPreviewPointer& made) { made.owner = this; });
  return inner;
}

// The bar is built for every kind and then shown or hidden by Dress, as the stage's Plays decides
// in each frame.
void QueltModelPreview::BuildTransport(Node& card) {
  divider_ = Factory::Divider(card).node();
  Box& bar = Bar(card, "Transport", std::max(BarHeight, Side(34)), 12, {16, 16, 0, 0});
  bar_ = bar.node();
  play_ = IconButton(bar, "Play", "play_arrow", 34, "preview.play", {this, &QueltModelPreview::Toggle});
  scrub_ = Factory::Slider(bar, "Scrub", 0);
  Factory::Size(*scrub_, -1, 28, 1);
  scrub_->changed.Listen(this, &QueltModelPreview::Scrubbed);
  scrub_->node().Add<QueltPreviewScrubWatch>([this](QueltPreviewScrubWatch& made) { made.owner = this; });
  Label& clock = Factory::Text(bar, "Clock", TextRole::Caption, "", "0:00 / 0:00", Align::MiddleRight);
  Tone(clock, ColorRole::TextSecondary);
  clock.SetWrap(false).SetEvenDigits(true);
  // A fixed least width, together with even digits, keeps the slider beside it from changing
  // length as the seconds run.
  Factory::Size(clock).SetMinWidth(86);
  clock_ = clock;
}

// Built hidden for every item. DressTour brings the bar out once the model stage has a tour, which
// may be only after loading.
void QueltModelPreview::BuildTour(Node& card) {
  roundsDivider_ = Factory::Divider(card).node();
  Box& bar = Bar(card, "Rounds", 54, 8, {16, 16, 0, 0});
  rounds_ = bar.node();
  // Every step button asks for model_ when pressed, not when built, so on other stages a press
  // does nothing.
  auto step = [&](std::string name, std::string_view icon, std::string_view tip, auto press) {
    IconButton(bar, std::move(name), icon, 38, tip, {this, [this, press] {
                                                       if (model_) press(*model_);
                                                     }});
  };
  step("Overview", "view_in_ar", "tour.overview", [](QueltPreviewModelStage& stage) { stage.Overview(); });
  step("Before", "chevron_left", "tour.previous", [](QueltPreviewModelStage& stage) { stage.Spot(-1, true); });
  spots_ = Factory::Dropdown(bar, "Spots");
  Factory::Size(*spots_, 300, 36);
  // Entry 0 is the overview, so entry 3 stands for spot 2. The false marks a place in the list,
  // where the arrows pass a step of one with true.
  spots_->changed.Listen(this, [this](int which) {
    if (!model_) return;
    if (which == 0)
      model_->Overview();
    else
      model_->Spot(which - 1, false);
  });
  step("After", "chevron_right", "tour.next", [](QueltPreviewModelStage& stage) { stage.Spot(1, true); });
  Factory::Size(Factory::Rect(bar, "Gap"), 0, 0, 1);
  smooth_ = Cards::Button(bar, "Smooth", "tour.smooth", "play_arrow", ButtonVariant::Secondary, 1, 38, 14);
  Factory::Size(*smooth_, 190, 38);
  QueltTooltipTarget::Explain(smooth_.Get(), "tour.smooth.tip");
  smooth_->clicked.Listen(this, [this] {
    if (model_ && model_->Tour()) model_->Smooth(!model_->Tour()->Smooth());
  });
  rounds_->SetActive(false);
  roundsDivider_->SetActive(false);
}

void QueltModelPreview::BuildFoot(Node& card) {
  Factory::Divider(card);
  Box& foot = Bar(card, "Facts", std::max(FootHeight, Side(40) + 10), FootGap, {20, 14, 0, 0});
  Label& facts = Factory::Text(foot, "Numbers", TextRole::BodySmall, "", "", Align::MiddleLeft);
  Tone(facts, ColorRole::TextSecondary);
  facts.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(facts, 0, -1, 1);
  facts_ = facts;
  Label& hint = Factory::Text(foot, "Hint", TextRole::Caption, stage_->HintKey(), "", Align::MiddleRight);
  Tone(hint, ColorRole::TextMuted);
  hint.SetWrap(false);
  hint_ = hint;
  // The second button comes only along with the main one: with no act, also is left out even if it
  // is set.
  if (!item_.act) return;
  if (item_.also) BuildAction(foot, item_.also, item_.alsoKey, item_.alsoIcon, false);
  BuildAction(foot, item_.act, item_.actKey, QueltIconSprites::ForGlyph(item_.actGlyph), true);
}

void QueltModelPreview::BuildAction(Node& foot, const Action<>& act, std::string_view key, std::string_view icon,
                                    bool main) {
  QueltButton& button = Cards::Button(foot, main ? "Act" : "Also", key, icon.empty() ? "add" : icon,
                                      main ? ButtonVariant::Primary : ButtonVariant::Secondary, 1, Side(40), 15);
  // Only the main button is kept, so Dress greys out that one when the stage failed while the
  // other stays usable.
  if (main) act_ = button;
  button.clicked.Listen(Action<>([act] {
    // Close destroys the button and with it this very function and its captured act. The copy on
    // the stack is what can still be run.
    const Action<> then = act;  // the window holds this one
    // Closing first lets the action open another preview without having it closed again right
    // after.
    Close();
    then();
  }));
}

// ---- keeping up with what is shown

void QueltModelPreview::Dress() {
  const bool plays = stage_->Plays();
  bar_->SetActive(plays);
  divider_->SetActive(plays);
  // Compared first, since this runs every frame and the text should be set again only when the key
  // is another one.
  if (auto* said = hint_->node().Get<LocalizedText>(); said && said->key != stage_->HintKey())
    said->SetKey(stage_->HintKey());
  if (act_) act_->SetInteractable(!stage_->Failed());
  DressHint();
  std::vector<std::string> choices = plays ? stage_->Choices() : std::vector<std::string>();
  // The list is compared with the last one, so an open picker isn't refilled in every frame.
  if (choices == choices_) return;
  choices_ = std::move(choices);
  if (choices_.empty()) {
    if (picker_) Destroy(picker_->node());
    // With the reference cleared, a later list of choices builds a new picker.
    picker_ = nullptr;
    return;
  }
  if (!picker_) {
    picker_ = Factory::Dropdown(*bar_, "Choice");
    picker_->node().SetIndex(0);
    Factory::Size(*picker_, 210, 34);
    picker_->changed.Listen(this, [this](int which) { stage_->Choose(which); });
  }
  picker_->SetOptions(choices_);
  // Set quietly, or showing the choice would choose it again. The list can't be empty here, so the
  // upper bound is at least 0.
  picker_->SetQuietly(std::clamp(stage_->Chosen(), 0, static_cast<int>(choices_.size()) - 1));
}

// What the thing is comes first: without room for both, the hint goes. It also goes where there is nothing to turn.
void QueltModelPreview::DressHint() {
  // Adds back the room the hint takes, so the answer is the same whether it shows or not. Facts
  // 300 wide beside a hint of 180 make 300 + 200 = 500; with the hint gone the facts are 500 wide
  // themselves. Otherwise the hint would flicker.
  const float taken = hint_->node().active() ? hint_->box().width() + FootGap : 0;
  const bool fits = facts_->Preferred().x + FootGap + hint_->Preferred().x <= facts_->box().width() + taken;
  hint_->node().SetActive(fits && !stage_->Failed());
}

void QueltModelPreview::DressTour() {
  QueltEnvironmentTour* tour = model_ ? model_->Tour() : nullptr;
  rounds_->SetActive(tour);
  roundsDivider_->SetActive(tour);
  if (!tour) return;
  std::vector<std::string> views = model_->ViewNames();
  // The overview goes in front, which moves each view up by one; the picker's listener takes that
  // one off again.
  views.insert(views.begin(), QueltLoc::Get("tour.overview"));
  if (views != views_) {
    views_ = std::move(views);
    spots_->SetOptions(views_);
  }
  // Follows the tour as it moves by itself. A loud change would be heard as a wish to go to that
  // spot.
  spots_->SetQuietly(model_->Inside() ? tour->At() + 1 : 0);
  const bool runs = model_->Inside() && tour->Smooth();
  auto* said = smooth_->label->node().Get<LocalizedText>();
  const std::string_view key = runs ? "tour.stop" : "tour.smooth";
  // The icon changes only together with the key, so both are left alone while nothing has changed.
  if (!said || said->key == key) return;
  said->SetKey(key);
  QueltIconSprites::Set(smooth_->iconImage.Get(), runs ? "pause" : "play_arrow");
}

void QueltModelPreview::OnFrame() {
  if (!stage_) return;
  stage_->Tick();
  const std::string facts = stage_->Failed() ? "" : stage_->Facts();  // the stage itself says why
  // Compares the written texts: if the facts say no more than the length, they are left blank.
  const bool isLength = stage_->Plays() && facts == QueltPreviewStage::Clock(stage_->Length());
  facts_->SetText(isLength ? "" : facts);  // the bar above says how long it is
  Dress();
  DressTour();
  if (!stage_->Plays()) return;
  QueltIconSprites::Set(play_->iconImage.Get(), stage_->Playing() ? "pause" : "play_arrow");
  // A share below zero means there is no position to show. While the slider is held it isn't
  // moved, or it would slip from under the finger.
  if (const float share = stage_->Progress(); share >= 0 && !scrubbing_) scrub_->SetQuietly(share);
  clock_->SetText(QueltPreviewStage::Clock(stage_->At()) + " / " + QueltPreviewStage::Clock(stage_->Length()));
}

void QueltModelPreview::Toggle() {
  if (stage_->Playing())
    stage_->Pause();
  else
    stage_->Play();
}

void QueltModelPreview::Scrubbed(float value) {
  // Values count only while a hand is on the slider.
  if (scrubbing_) stage_->Seek(value);
}

void QueltModelPreview::Held(bool held) {
  scrubbing_ = held;
  // Seeks once more on letting go, so the end position counts even if the last change came before
  // the press was noted.
  if (!held) stage_->Seek(scrub_->value());
}
