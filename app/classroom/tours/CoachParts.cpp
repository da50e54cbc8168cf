// What the card and its spotlight consist of.
#include "app/classroom/tours/QueltCoach.h"
#include "app/classroom/tours/QueltCoachDim.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Only.h"
#include "engine/device/Texture.h"
#include "engine/files/Pixels.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::Tutorial {

using namespace UI;
using Creator::CreatorUI;
using Factory = QueltUIFactory;

namespace {

// The radius also rounds the ring and the ripple, so the three lie around the hole in one shape.
constexpr int HaloRadius = 18, HaloFalloff = 22;

// Empty until Instance() builds the coach. Exists() and Explains() only look at it, so asking them
// builds nothing.
Only<QueltCoach> coach;
PerRun<Own<Sprite>> halo;

// A glow outside a rounded square, nothing within: it can be stretched around anything.
const Own<Sprite>& Halo() {
  if (*halo) return *halo;
  // 18 + 22 on each side and 2 in the middle make 82 pixels. The borders below take 40 each, so
  // the 2 in the middle are what stretches, and the corners keep their shape.
  constexpr int Size = 2 * (HaloRadius + HaloFalloff) + 2;
  constexpr float Half = Size / 2.0f, Core = Half - HaloFalloff - HaloRadius;
  Pixels pixels(Size, Size);
  for (int y = 0; y < Size; ++y) {
    for (int x = 0; x < Size; ++x) {
      const float across = std::abs(static_cast<float>(x) + 0.5f - Half) - Core;
      const float up = std::abs(static_cast<float>(y) + 0.5f - Half) - Core;
      // Signed distance from the rounded square, below zero inside it. In the middle it is about
      // -18.5, so alpha is 0. At the outermost pixel of a side it is about 21.5, where alpha is
      // under 0.01: the glow runs out before the texture ends.
      const float away = std::min(std::max(across, up), 0.0f) +
                         Vector2{std::max(across, 0.0f), std::max(up, 0.0f)}.Length() - HaloRadius;
      const float fade = away / (0.45f * HaloFalloff);
      // The factor away / 2 lets the glow set in over two pixels; without it the inner edge would
      // jump from 0 to nearly full.
      const float alpha = away <= 0 ? 0 : std::exp(-fade * fade) * Clamp01(away / 2);
      uint8_t* pixel = pixels.At(x, y);
      // White, with the shape in alpha alone, so the colour set on the image decides how it looks.
      pixel[0] = pixel[1] = pixel[2] = 255;
      pixel[3] = static_cast<uint8_t>(std::lround(alpha * 255));
    }
  }
  constexpr float Border = HaloRadius + HaloFalloff;
  *halo = ::Make<Sprite>(::Make<Texture>(pixels), Sprite::Borders{Border, Border, Border, Border});
  (*halo)->name = "CoachHalo";
  return *halo;
}

// No decoration is a pointer target, so that clicks reach what lies under it.
Image& Decoration(Node& parent, const char* name, const Own<Sprite>& sprite, Color colour) {
  Image& image = Factory::Rect(parent, name).node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  image.SetSprite(sprite).SetMode(Image::Mode::Sliced).SetColor(colour);
  return image;
}

Image& PlainOutline(Node& parent, const char* name, int thickness) {
  Image& image = Decoration(parent, name, QueltSprites::RoundedOutline(HaloRadius, thickness),
                            QueltCoach::Accent(ColorRole::Accent));
  image.SetFillsCenter(false);
  return image;
}

void Rename(QueltButton& button, const char* name) { button.node().name = name; }

}  // namespace

QueltCoach& QueltCoach::Instance() {
  if (!coach) {
    Canvas& canvas = MakeOverlay("QueltCoach", SortingOrder);
    constexpr float BesideWindows = 1400;  // larger still, it would cover the settings that it explains
    QueltPhoneSize::On(canvas, {BesideWindows, 0});
    coach = canvas.node().Add<QueltCoach>();
    coach->Build();
  }
  return *coach;
}

bool QueltCoach::Exists() { return bool(coach); }
bool QueltCoach::Explains() { return coach && coach->IsShowing(); }

Color QueltCoach::Accent(ColorRole role) { return CreatorUI::C(role, {0.13f, 0.83f, 0.93f, 1}); }

// The parts come first and the keys last: the loop at the end reaches only controls that exist by
// then, so one that is added later needs its forKeys switched off where it is made.
void QueltCoach::Build() {
  group_ = node().Add<Group>([](Group& group) {
    // Invisible and deaf to input until Show() turns all three around; Hide() turns them back.
    group.SetAlpha(0);
    group.SetBlocksHits(false);
    group.SetInteractable(false);
  });
  root_ = Factory::Rect(node(), "Root");
  Factory::Stretch(*root_);
  BuildSpotlight();
  BuildCard();
  // Tours are for the pointer: the arrow keys and Tab belong to what they speak of.
  for (Control* control : node().AllBelow<Control>()) control->forKeys = false;
}

void QueltCoach::BuildSpotlight() {
  constexpr float BeyondScreen = 4000;
  Box& dark = Factory::Rect(*root_, "Dim");
  Factory::Stretch(dark, -BeyondScreen);
  dim_ = dark.node().Add<QueltCoachDim>();
  // Alpha starts at 0, and UpdateHole() moves it to the wanted level frame by frame.
  dim_->SetColor(CreatorUI::C(ColorRole::Overlay, {0.03f, 0.04f, 0.06f, 1}).WithAlpha(0));
  ripple_ = PlainOutline(*root_, "Ripple", 2);
  glow_ = Decoration(*root_, "Glow", Halo(), Accent(ColorRole::Accent).WithAlpha(0.55f));
  ring_ = PlainOutline(*root_, "Ring", 4);
  // An empty box around two icons, so that PlaceArrow() moves and turns the shade and the arrow as
  // one.
  arrow_ = Factory::Rect(*root_, "Arrow");
  arrow_->SetSize({CoachLayout::ArrowSize, CoachLayout::ArrowSize});
  QueltIconSprites::Make(*arrow_, "Shade", "arrow_forward", CoachLayout::ArrowSize, {0, 0, 0, 0.55f})
      .box()
      .SetAnchoredPosition({2, -3});
  QueltIconSprites::Make(*arrow_, "Icon", "arrow_forward", CoachLayout::ArrowSize, Accent(ColorRole::Accent));
  // Off until they have somewhere to be: UpdateHole() switches the first three with the hole,
  // PlaceArrow() the arrow.
  for (const Component* part :
       std::initializer_list<const Component*>{ripple_.Get(), glow_.Get(), ring_.Get(), arrow_.Get()})
    part->node().SetActive(false);
}

void QueltCoach::BuildCard() {
  constexpr float Radius = 18, CaretSize = 20;
  card_ = Factory::Rect(*root_, "Card");
  Node& card = *card_;
  // The height of 200 is only a start. The fitter below takes it from the content, which is why
  // whoever changes the content or the width must rebuild the layout before PlaceCard() reads the
  // size.
  card_->SetSize({CardWidth, 200});
  card.Add<QueltPaper>().window = true;  // it is a task, as those of an activity are
  ScreenPieces::Add(*card_, {.rank = ScreenRank::Invitation});
  cardGroup_ = card.Add<Group>();
  card.Add<Image>().SetColor({0, 0, 0, 0});  // clicks on it reach nothing below
  Factory::Column(card, 14, {24, 24, 20, 20});
  card.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);

  const auto& [side, above, below] = QueltLift::Menu;
  Image& shadow = Decoration(card, "Shadow", QueltSprites::Shadow(18, side, above, below), {0, 0, 0, 0.2f});
  shadow.box().Fill(static_cast<float>(-side), static_cast<float>(-below), static_cast<float>(-side),
                    static_cast<float>(-above));
  Image& caret = Factory::Panel(card, "Caret", ColorRole::Background, 3);
  caret.pointerTarget = false;
  caret_ = caret.box();
  caret_->SetSize({CaretSize, CaretSize});
  // A square of 20 turned by 45 degrees: with its middle on the card's edge, a tip of about 14
  // sticks out, half the diagonal.
  caret.node().SetLocalRotation(Quaternion::Around(Forward, 45));
  Image& plate = Factory::Panel(card, "Plate", ColorRole::Background, Radius);
  plate.pointerTarget = false;
  Factory::Stretch(plate.box());
  Image& edge = Factory::Outline(card, "Edge", ColorRole::Border, Radius);
  // These four are children of the column too, but belong to the whole card: they must keep their
  // own places and not become rows among the header, the text and the footer.
  for (Image* loose : {&shadow, &caret, &plate, &edge}) CreatorUI::Loose(*loose);

  BuildHeader();
  BuildBadge();
  line_ = Factory::Text(card, "Line", TextRole::Subheading);
  line_->SetWrap(true);
  keys_ = Factory::Rect(card, "Keys");
  Factory::Column(*keys_, KeyGap);
  choices_ = Factory::Rect(card, "Choices");
  Factory::Row(*choices_, 12, {}, Align::MiddleCenter);
  Factory::Size(*choices_, -1, 56);
  progress_ = ProgressBar::Add(card, "Progress");
  BuildFooter();
}

void QueltCoach::BuildHeader() {
  Box& header = Factory::Rect(*card_, "Header");
  Factory::Row(header, 6);
  Factory::Size(header, -1, 28);
  icon_ = QueltIconSprites::Make(header, "Icon", "school", 20, QueltPaper::At(header, ColorRole::TextSecondary));
  eyebrow_ = Factory::Text(header, "Eyebrow", TextRole::Overline, "", "", Align::MiddleLeft);
  eyebrow_->node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  eyebrow_->SetWrap(false).SetOverflow(Overflow::Ellipsis);
  eyebrow_->node().Need<LocalizedText>().upperCase = !QueltPhoneSize::IsPhone();  // capitals would be cut there
  // It asks for no width and takes what the others leave, so a long title is cut and the buttons
  // stay in the row.
  Factory::Size(*eyebrow_, 0, 22, 1);
  counter_ = Factory::Text(header, "Counter", TextRole::Caption, "", "", Align::MiddleRight);
  counter_->SetWrap(false);
  Factory::Size(*counter_, -1, 22, 0);
  CreatorUI::IconButton(header, "Replay", "replay", "tutorial.ui.replayVoice", {this, [this] { ReplayRequested(); }},
                        ControlSize::Small, ButtonVariant::Ghost);
  // This button, the Skip link in the footer and Escape all end in SkipRequested(); none of them
  // hides the card here.
  close_ = CreatorUI::IconButton(header, "Close", "close", "tutorial.ui.skip", {this, [this] { SkipRequested(); }},
                                 ControlSize::Small, ButtonVariant::Ghost);
}

void QueltCoach::BuildBadge() {
  constexpr float Disc = 78;
  badge_ = Factory::Rect(*card_, "Badge");
  Factory::Size(*badge_, -1, 86);
  badgeGlow_ = Factory::Rect(*badge_, "Glow").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  badgeGlow_->SetSprite(QueltSprites::SoftCircle(150))
      .SetColor(QueltPaper::At(*badge_, ColorRole::Accent).WithAlpha(0.3f));
  badgeGlow_->box().SetSize({150, 150});
  Image& disc = Factory::Panel(*badge_, "Disc", ColorRole::AccentSoft, Disc / 2);
  disc.pointerTarget = false;
  disc.box().SetSize({Disc, Disc});
  Factory::Outline(disc, "Rim", ColorRole::Accent, Disc / 2, 2);
  badgeIcon_ = QueltIconSprites::Make(disc, "Icon", "waving_hand_fill", 40, QueltPaper::At(disc, ColorRole::Accent));
}

// Two sets of buttons for the same answers: the row and, further down, the stack. primary_ and
// stackPrimary_ both lead to PressPrimary(), secondary_ and stackLink_ to PressSecondary(), so a
// change to one of a pair usually concerns the other.
void QueltCoach::BuildFooter() {
  footer_ = Factory::Rect(*card_, "Footer");
  Factory::Row(*footer_, 10);
  Factory::Size(*footer_, -1, 44);
  skip_ = CreatorUI::Button(*footer_, "tutorial.ui.skip", ButtonVariant::Link, "", {this, [this] { SkipRequested(); }});
  Factory::AsLink(*skip_).node().Get<RowLayout>()->SetPadding({});  // its words begin below the others
  Rename(*skip_, "Skip");
  spacer_ = Factory::Rect(*footer_, "Spacer");
  // Takes the width that is left over, which pushes the buttons after it to the right end.
  Factory::Size(*spacer_, 0, -1, 1);
  skipStep_ = CreatorUI::Button(*footer_, "tutorial.ui.skipStep", ButtonVariant::Secondary, "skip_next",
                                {this, [this] { StepSkipRequested(); }}, ControlSize::Small);
  Rename(*skipStep_, "SkipStep");
  secondary_ = CreatorUI::Button(*footer_, "", ButtonVariant::Secondary, "", {this, &QueltCoach::PressSecondary});
  Rename(*secondary_, "Secondary");
  primary_ = CreatorUI::Button(*footer_, "", ButtonVariant::Primary, "", {this, &QueltCoach::PressPrimary});
  Rename(*primary_, "Primary");
  primaryArrow_ = QueltIconSprites::Make(*primary_, "Arrow", "arrow_forward", 20,
                                         QueltPaper::At(*primary_, ColorRole::TextOnAccent));

  stack_ = Factory::Rect(*card_, "Stack");
  Factory::Column(*stack_, 8, {}, Align::UpperCenter);
  stackPrimary_ = CreatorUI::Button(*stack_, "", ButtonVariant::Primary, "view_in_ar",
                                    {this, &QueltCoach::PressPrimary}, ControlSize::Large);
  Rename(*stackPrimary_, "Primary");
  Factory::FillWidth(*stackPrimary_);
  stackLink_ =
      CreatorUI::Button(*stack_, "", ButtonVariant::Link, "", {this, &QueltCoach::PressSecondary}, ControlSize::Small);
  Factory::AsLink(*stackLink_);
  Rename(*stackLink_, "Link");
}

}  // namespace Quelt::Tutorial
