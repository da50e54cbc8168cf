/*
 * Gives answers their measures and colours, and keeps the list that holds them at a fitting
 * height. A state goes in through Set, which puts a QuizLookMark on the button if it has none; the
 * mark then colours its layers and the badge, and Of reads the state back from it. The list's
 * height is worked out apart from this, in QuizAnswersFit: a resize of the content or a new limit
 * wakes it, and one late pass settles growth, bottom padding and height in that order.
 */
#include "app/activity/questions/QuizLook.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltIconSprites;
using UI::QueltSprites;

// The padding counts on both sides: 940 - 56 = 884 on mobile, 1040 - 56 = 984 elsewhere.
float QuizLook::AnswersWidth() { return (DeviceManager::IsMobile() ? CardWidthPhone : CardWidth) - 2 * CardPadding; }
float QuizLook::AnswersCap() { return DeviceManager::IsMobile() ? 520 : 560; }
float QuizLook::RowHeight() {
  constexpr float OnPhones = 80;  // 7.5 mm
  return UI::QueltPhoneSize::IsPhone() ? OnPhones : DeviceManager::IsDesktop() ? 56 : 64;
}
float QuizLook::AnswerLetters() { return UI::QueltPhoneSize::IsPhone() ? 26 : AnswerText; }

Color QuizLook::Tone(const Node& at, State state) {
  // Indexed by State, so the order has to follow the enum. Missed shares the colour of Right and
  // differs by weaker tints and another icon.
  constexpr ColorRole Roles[] = {ColorRole::Border, ColorRole::TextPrimary, ColorRole::Success, ColorRole::Danger,
                                 ColorRole::Success};
  return UI::QueltPaper::At(at, Roles[state]);
}

void QuizLook::Set(QueltButton& button, State state) { button.node().Need<QuizLookMark>().Apply(state); }

// Reading a state adds no mark: a button without one is at rest.
QuizLook::State QuizLook::Of(const QueltButton& button) {
  const auto* mark = button.node().Get<QuizLookMark>();
  return mark ? mark->state() : Rest;
}

QuizLook::State QuizLook::From(std::optional<bool> mark, bool chosen) {
  // A mark outweighs the choice: false gives Wrong even where the answer was not chosen, so an
  // answer that should stay at rest needs an empty mark.
  if (mark) return !*mark ? Wrong : chosen ? Right : Missed;
  return chosen ? Selected : Rest;
}

void QuizLook::Words(Label& label, float size) {
  label.SetSize(UI::QueltPhoneSize::Letters(size)).SetWrap(true).SetOverflow(Overflow::Show);
}

// ---- the mark

void QuizLookMark::Build() {
  auto layer = [&](const char* name, const Own<Sprite>& sprite) -> Image& {
    Box& box = Factory::Rect(node(), name);
    box.Fill();
    CreatorUI::Loose(box);
    return box.node().Add<Image>([&](Image& made) {
      made.pointerTarget = false;
      made.SetSprite(sprite).SetMode(Image::Mode::Sliced);
    });
  };
  tint_ = layer("StateTint", QueltSprites::Rounded(QuizLook::Radius));
  // The tint goes behind the answer's own content, while Apply keeps the ring in front of it.
  tint_->node().SetIndex(0);
  ring_ = layer("StateRing", QueltSprites::RoundedOutline(QuizLook::Radius, 2));
  BuildIcon();
}

void QuizLookMark::BuildIcon() {
  // Without a row to stand in, the icon is pinned to a corner even if none was asked for. The
  // corner flags are read only here, so they have to be set before the first state other than
  // Rest.
  const bool pinned = corner || !node().Get<RowLayout>();
  const float size = corner ? 26 : 24;
  Image& icon = QueltIconSprites::Make(node(), "StateIcon", "check_circle", size, {1, 1, 1, 1});
  icon.pointerTarget = false;
  icon_ = icon;
  if (pinned) {
    const float side = cornerLeft ? 0 : 1;
    CreatorUI::Loose(icon);
    icon.box().SetAnchors({side, 1}).SetPivot({side, 1}).SetSize({size, size});
    // The offset points inwards from the chosen corner: 10 to the right or left, and 10 down.
    icon.box().SetAnchoredPosition({cornerLeft ? 10.0f : -10.0f, -10});
  } else {
    Factory::Size(icon, size, size, 0, 0);
  }
}

void QuizLookMark::Apply(QuizLook::State state) {
  state_ = state;
  const bool marked = state != QuizLook::Rest;
  // An answer that has only ever been at rest gets no layers. Once made they stay, and Rest merely
  // hides them.
  if (marked && !tint_) Build();
  if (tint_) {
    const Color tone = QuizLook::Tone(node(), state);
    for (const Ref<Image>& part : {tint_, ring_, icon_}) part->node().SetActive(marked);
    const float strength = state == QuizLook::Missed ? 0.06f : state == QuizLook::Selected ? 0.16f : 0.2f;
    tint_->SetColor(tone.WithAlpha(strength));
    ring_->SetColor(tone);
    icon_->SetColor(tone);
    QueltIconSprites::Set(icon_.Get(), state == QuizLook::Wrong    ? "cancel"
                                       : state == QuizLook::Missed ? "check_circle"
                                                                   : "check_circle_fill");
    // Children may have been added since the ring was made, so it becomes the last one again.
    if (marked) ring_->node().SetIndex(static_cast<int>(node().children().size()) - 1);
  }
  // This also runs for Rest, so that a badge gets its plain look back.
  Node* badge = node().Child("Badge");
  if (!badge) badge = node().Child("Caption/Badge");
  if (badge) ShowBadge(*badge);
}

void QuizLookMark::ShowBadge(Node& badge) const {
  constexpr std::string_view Shapes[] = {"circle_fill", "square_fill", "square_fill", "hexagon_fill"};
  constexpr std::string_view Colours[] = {"#60A5FA", "#FBBF24", "#A78BFA", "#F472B6"};  // none that says right or wrong
  // Chosen or judged answers fill the badge with the colour of their state; a missed one keeps its
  // plain look.
  const bool bold = state_ != QuizLook::Rest && state_ != QuizLook::Missed;
  const ColorRole roles[] = {ColorRole::SurfaceRaised, ColorRole::TextPrimary, ColorRole::Success, ColorRole::Danger,
                             ColorRole::SurfaceRaised};
  auto* fill = badge.Get<UI::QueltThemedImage>();
  // A sign that is not bold brings its own colour, set further down, so the theme's role is taken
  // off first.
  if (fill) fill->SetRole(sign && !bold ? ColorRole::None : roles[state_]);
  if (auto* shape = badge.Get<Image>(); shape && sign) {
    constexpr size_t Count = std::size(Shapes), Diamond = 2;
    QueltIconSprites::Set(shape, Shapes[*sign % Count]);
    const float turned = *sign % Count == Diamond ? 45 : 0;  // its letter stays upright
    badge.SetLocalRotation(Quaternion::Around(Forward, turned));
    if (auto* text = badge.Below<Label>()) text->node().SetLocalRotation(Quaternion::Around(Forward, -turned));
    // After the last shape, each comes again in the next colour.
    const Color colour = UI::QueltTheme::Hex(Colours[(*sign + *sign / Count) % Count]);
    if (!bold) shape->SetColor(UI::QueltPaper::Legible(badge, colour));
  }
  if (auto* text = badge.Below<Label>())
    CreatorUI::Tone(*text, bold || sign ? ColorRole::TextOnAccent : ColorRole::TextSecondary);
}

// ---- the list

namespace {
// Holds nothing: it only marks the column that LetGrow chose, for ShareRoom to find.
class GrowingAnswers final : public Component {};
}  // namespace

void QuizAnswersFit::LetGrow(Box& column) {
  if (!UI::QueltPhoneSize::IsPhone()) return;
  // The column must already have its ColumnLayout. Expanding hands any extra height on to the
  // rows.
  column.node().Get<ColumnLayout>()->SetExpand(true, true);
  column.node().Need<GrowingAnswers>();
}

void QuizAnswersFit::ShareRoom(float room) const {
  constexpr float Most = 60;  // for all rows together: below them it is said whether one was right
  const auto* growing = list_->content()->node().Below<GrowingAnswers>();
  if (!growing) return;
  Node& column = growing->node();
  const float own = column.Get<ColumnLayout>()->Wants(1).preferred;
  // What stands in the content beside the column. Both figures include the column's present
  // height, so it cancels out.
  const float others = Layout::Preferred(*list_->content(), 1) - Layout::Preferred(*column.Get<Box>(), 1);
  // With room 500, others 200 and own 250, the column gets 300. It never gets less than its rows
  // want, nor more than 60 above that.
  const float height = std::floor(std::clamp(room - others, own, own + Most));
  auto& size = column.Need<LayoutSize>();
  // Setting a height resizes the content, which wakes this component again; ignoring differences
  // up to half a unit lets that come to an end.
  if (std::abs(size.height().preferred - height) <= 0.5f) return;
  size.SetPreferredHeight(height);
  Layout::Update();
}

QuizAnswersFit& QuizAnswersFit::On(ScrollView& list) { return list.node().Need<QuizAnswersFit>(); }

void QuizAnswersFit::OnEnable() {
  list_ = node().Get<ScrollView>();
  if (list_ && list_->content()) list_->content()->resized.Listen(this, &QuizAnswersFit::Wake);
  Wake();
}

void QuizAnswersFit::SetMost(float height) {
  if (std::abs(std::exchange(most_, height) - height) > 0.5f) Wake();
}

float QuizAnswersFit::RoomIn(const ScrollView& list) {
  const auto* fit = list.node().Get<QuizAnswersFit>();
  // Takes off the same allowances as the late pass, with Plain once more: a cap of 560 leaves 560
  // - 16 - 8 = 536.
  return std::min(QuizLook::AnswersCap(), fit ? fit->most_ : QuizLook::AnswersCap()) - 2 * Plain - 8;
}

void QuizAnswersFit::OnLateFrame() {
  // Resting comes first, so that a resize caused further down can wake it for another pass.
  Rest();
  auto* column = list_ && list_->content() ? list_->content()->node().Get<ColumnLayout>() : nullptr;
  if (!column) return;
  Layout::Update();  // new answers have no width yet: each would be as high as if it folded after every word
  Padding padding = column->padding();
  const float cap = std::min(QuizLook::AnswersCap(), most_);
  // The content still counts its present bottom padding, so that is added back and Plain is
  // reserved in its place.
  ShareRoom(cap - Plain - 8 + padding.bottom);
  // Measured without the bottom padding, which would otherwise feed its last value into the next
  // one.
  const float bare = Layout::Preferred(*list_->content(), 1) - padding.bottom;
  const float bottom = cap < bare ? Clear : std::clamp(cap - bare - 8, 0.0f, Plain);  // where all fits, nothing scrolls
  if (padding.bottom != bottom) {
    padding.bottom = bottom;
    column->SetPadding(padding);
  }
  const float height = std::min(bare + bottom + 8, cap);
  if (std::abs(std::exchange(height_, height) - height) > 0.5f) Factory::Size(node(), -1, height);
}

}  // namespace Quelt::Creator
