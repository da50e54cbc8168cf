/*
 * Three helpers for controls that hold text. The eye hides or shows a password: its press toggles
 * the owner, which sets the field's hidden state and repaints, and puts the caret back if the
 * press interrupted typing. The plain-text helper cleans a label once and then sleeps until the
 * label is rewritten. The slider helper turns a figure into a button; a click lays a field over
 * it, and the end of typing sends the parsed number to the slider and removes the field.
 */
#include "app/interface/widgets/QueltPasswordReveal.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/sound/QueltUISound.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

// ---- the eye

bool QueltPasswordReveal::IsPassword(const TextField* field) {
  using Content = TextField::Content;
  // A field that is hidden at the moment counts whatever its content kind; a password or pin field
  // counts even while its text is shown. Null gives false.
  return field && (field->hidden() || field->content() == Content::Password || field->content() == Content::Pin);
}

void QueltPasswordReveal::OnCreate() { field_ = Ref<TextField>(node().Get<TextField>()); }

// The eye is built on the first enable that finds a field, and kept for later ones.
void QueltPasswordReveal::OnEnable() {
  if (!eye_ && field_) Build();
  if (field_) field_->ended.Listen(this, &QueltPasswordReveal::HearEnd);
  Paint();
}

// Hides the text again, so that a password left open is not still readable when the page comes
// back.
void QueltPasswordReveal::OnDisable() {
  if (field_) field_->ended.Stop(this);
  if (shown_) Set(false);
}

// Only the frame is kept: TypedUntilNow is true just within the frame in which typing ended, so it
// has to be asked during the press itself. The initial -1 stands for no end so far.
void QueltPasswordReveal::HearEnd(const std::string&) { endedOn_ = Clock::Frame(); }
bool QueltPasswordReveal::TypedUntilNow() const { return endedOn_ == Clock::Frame(); }
void QueltPasswordReveal::TypeOn() {
  if (field_) QueltTabKey::Focus(field_->node());
}

void QueltPasswordReveal::Build() {
  Node* row = node().Child("Row");
  Box& own = node().Need<Box>();
  bool inRow = row && row->Get<RowLayout>();
  // Outside a row the eye takes 0.7 of the field's height, from 24 to 72: a height of 40 gives 28,
  // and 120 gives 72 instead of 84. A height of 1 or less, as before a layout has run, counts as
  // 40.
  float height = own.height() > 1 ? own.height() : 40, size = inRow ? 32 : std::clamp(0.7f * height, 24.0f, 72.0f);
  Box& eye = QueltUIFactory::Rect(inRow ? *row : node(), "Reveal");
  if (inRow) {
    QueltUIFactory::Size(eye.node(), size, size, 0, 0);
  } else {
    eye.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetSize({size, size}).SetAnchoredPosition({-0.25f * size, 0});
    // The eye is inset by a quarter of its size, so the text gives up 1.25 sizes on the right: for
    // an eye of 28 that is 7 + 28 = 35. Only a viewport stretched across the field is narrowed
    // this way.
    if (Box* view = field_->viewport(); view && view->anchorMin().x != view->anchorMax().x) {
      view->SetOffsetMax(view->offsetMax() - Vector2{size * 1.25f, 0});
    }
  }
  eye.node().Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  icon_ = QueltIconSprites::Make(eye.node(), "Icon", ShowIcon, Numbers::Round(size * 0.62f), {1, 1, 1, 1});
  eye.node().Add<QueltTooltipTarget>();
  // OnState uses owner without a check, so owner is handed over in the setup of the button.
  eye.node().Add<QueltPasswordRevealPress>([&](QueltPasswordRevealPress& press) {
    press.owner = this;
    press.target = icon_;
    press.forKeys = forKeys;
  });
  eye_ = eye.node();
  if (auto* hint = dynamic_cast<Label*>(field_->placeholder())) hint->SetWrap(false).SetOverflow(Overflow::Ellipsis);
}

// Without a field nothing changes, so shown_ does not drift from the field's hidden state.
void QueltPasswordReveal::Set(bool show) {
  if (!field_) return;
  shown_ = show;
  field_->SetHidden(!show);
  Paint();
}

void QueltPasswordReveal::Hover(bool on) {
  hovered_ = on;
  Paint();
}

// Does nothing until Build has run. The eye is bright while hovered or while the text is shown,
// and the tooltip names what the next press will do.
void QueltPasswordReveal::Paint() {
  if (!icon_ || !eye_) return;
  QueltIconSprites::Set(icon_.Get(), shown_ ? HideIcon : ShowIcon);
  const QueltTheme* theme = QueltPaper::ThemeAt(node());
  bool lit = hovered_ || shown_;
  icon_->SetColor(!theme ? Color{1, 1, 1, lit ? 1 : 0.55f}
                  : lit  ? theme->palette.textPrimary
                         : theme->palette.textMuted);
  eye_->Get<QueltTooltipTarget>()->SetKey(shown_ ? HideKey : ShowKey);
}

void QueltPasswordRevealPress::Press() {
  owner->Toggle();
  QueltUISound::Play(QueltUICue::Toggle);
}

// The answer is good for this frame only and the click may come many frames later, so it is kept
// in interrupts_.
void QueltPasswordRevealPress::OnPointerDown(PointerEvent& event) {
  interrupts_ = owner->TypedUntilNow();
  Button::OnPointerDown(event);
}

void QueltPasswordRevealPress::OnPointerClick(PointerEvent& event) {
  Button::OnPointerClick(event);
  // The caret goes back after the base class has handled the click. Clearing the flag keeps a
  // later click from taking the focus without cause.
  if (std::exchange(interrupts_, false)) owner->TypeOn();
}

// ---- plain text

std::string QueltPlainText::Clean(std::string_view text) {
  // Replaced in this order, each pass over the result of the one before: "&amp;lt;" turns into
  // "&lt;" and then "<", and "a&lt;br&gt;b" ends as two lines.
  static constexpr std::pair<std::string_view, std::string_view> Entities[] = {
      {"&nbsp;", " "}, {"&amp;", "&"}, {"&lt;", "<"},   {"&gt;", ">"},    {"&quot;", "\""}, {"&#39;", "'"},
      {"&apos;", "'"}, {"<br>", "\n"}, {"<br/>", "\n"}, {"<br />", "\n"}, {"</p>", "\n"},   {"<p>", ""}};
  if (text.empty()) return "";
  std::string plain(text);
  for (auto [entity, meaning] : Entities) plain = Text::Replace(plain, entity, meaning);
  return Text::Trim(plain);
}

// Rest comes before SetText, so if the new text itself wakes the component, that wake is not
// undone.
void QueltPlainText::OnLateFrame() {
  Label* label = node().Get<Label>();
  if (!label) return;
  label->rewritten.Listen(this, &QueltPlainText::Wake);
  Rest();
  label->SetText(Clean(label->text()));
}

// ---- typed sliders

namespace {
const Pattern& Number() {
  static const Pattern number(R"(-?\d+(?:[.,]\d+)?)");
  return number;
}
// The first number in the text, with its sign and with a point or a comma: "-12,5 dB" gives
// "-12,5". Without a number the result is empty.
std::string NumberIn(std::string_view text) {
  auto found = Number().Find(text);
  return found ? found->groups[0] : "";
}
}  // namespace

// A label that already has a button is left alone, so attaching twice adds no second handler. The
// click holds references and does nothing once the slider or the label is gone.
void QueltSliderTyping::Attach(Slider* bar, Label* figure, ToBar toBar) {
  if (!bar || !figure || figure->node().Get<Button>()) return;
  figure->pointerTarget = true;
  TextFormat format = figure->format();
  format.underlined = true;
  figure->SetFormat(format);
  QueltTooltipTarget::Explain(figure, "slider.type.tip");
  Button& button = figure->node().Add<Button>([&](Button& made) {
    made.target = Ref<Graphic>(figure);
    made.tinted = false;
  });
  button.clicked.Listen(&button, [bar = Ref<Slider>(bar), figure = Ref<Label>(figure), toBar] {
    if (bar && figure) Open(*bar, *figure, toBar);
  });
}

// The child named "Type" marks a field that is already open, so a second click makes no other.
void QueltSliderTyping::Open(Slider& bar, Label& figure, const ToBar& toBar) {
  if (figure.node().Child("Type")) return;
  bool percent = figure.text().find('%') != std::string::npos;
  QueltFieldRefs built = QueltUIFactory::Field(figure.node(), "Type", "");
  built.root.node().Child("Label")->SetActive(false);
  QueltUIFactory::Size(built.root.node()).SetIgnored(true);
  built.root.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetAnchoredPosition({0, 0}).SetSize(
      {std::max(figure.box().width(), 64.0f), 28});
  QueltUIFactory::Size(built.input.node(), -1, 28);
  built.input.label()->SetSize(figure.format().size);
  built.input.SetContent(TextField::Content::Decimal);
  built.input.SetQuietly(NumberIn(figure.text()));
  Color color = figure.color();
  // The field is a child of the label, so the label is made transparent rather than inactive; its
  // old color travels with the handler below.
  figure.SetColor(color.WithAlpha(0));
  built.input.ended.Listen(&bar,
                           [bar = Ref<Slider>(bar), figure = Ref<Label>(figure), field = Ref<TextField>(built.input),
                            root = Ref<Node>(built.root.node()), color, percent, toBar](const std::string& typed) {
                             if (figure) figure->SetColor(color);
                             // If the field is still selected, the selection moves to the label
                             // before the field is destroyed. If it has already gone elsewhere, it
                             // stays there.
                             if (figure && field && EventSystem::Selected() == &field->node())
                               EventSystem::Current()->Select(&figure->node());  // ended by a key
                             if (!(field && field->cancelled())) Commit(bar.Get(), typed, percent, toBar);
                             if (root) Destroy(*root);
                           });
  built.input.StartTyping();
}

// Text without a number leaves the slider as it was. With percent, "12,5" becomes 12.5 and then
// 0.125; toBar, if given, receives that divided value.
void QueltSliderTyping::Commit(Slider* bar, std::string_view typed, bool percent, const ToBar& toBar) {
  auto number = Numbers::ParseFloat(Text::Replace(NumberIn(typed), ",", "."));
  if (!bar || !number) return;
  float value = percent ? *number / 100 : *number;
  bar->LetGoAt(toBar ? toBar(value) : value);
}

}  // namespace Quelt::UI
