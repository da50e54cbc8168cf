/*
 * Paints buttons by theme and state, and scales them under the pointer. A change of state,
 * selection, variant or theme leads to a Restyle, which takes colours from
 * QueltButtonPalette::Resolve and hands them to Paint. QueltButton is a control itself and bends
 * those colours by the ground it lies on and by the panel around it. QueltButtonSkin sits beside a
 * foreign Control, handles the pointer events itself and looks in late frames whether that control
 * can still be used. Both keep the scale at rest from their first start, reckon from it, and
 * return to it when disabled.
 */
#include "app/interface/widgets/QueltButton.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLitGround.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/OpenLine.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltTick.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {

constexpr Color Clear{0, 0, 0, 0};

// Parts that a button doesn't have are passed as null and skipped.
void Paint(const QueltButtonPalette& colors, Image* background, Image* outline,
           std::initializer_list<Graphic*> contents) {
  if (background) background->SetColor(colors.fill);
  if (outline) outline->SetColor(colors.edge);
  for (Graphic* content : contents) {
    if (content) content->SetColor(colors.content);
  }
}

float PressScale() {
  QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->motion.pressScale : 0.97f;
}

// A window shows many choices that are right already: none of them may shine as much as the next step.
QueltButtonPalette Lit(const QueltTheme& theme) {
  return {ChosenGround(theme), theme.palette.textPrimary, theme.palette.textMuted};
}

// Others are coloured, and stay so.
bool IsLitWhenChosen(ButtonVariant variant) {
  using V = ButtonVariant;
  return variant != V::Primary && variant != V::Danger && variant != V::Success && variant != V::Link;
}

}  // namespace

// Being unusable is decided first, so hovering doesn't count there; after that, selection goes
// before hovering. A primary button that is both selected and hovered gets accentPressed, not
// accentHover.
QueltButtonPalette QueltButtonPalette::Resolve(const QueltTheme& theme, ButtonVariant variant, bool usable,
                                               bool hovered, bool selected) {
  const QueltTheme::Palette& p = theme.palette;
  using V = ButtonVariant;
  if (!usable) {
    if (selected && IsLitWhenChosen(variant)) return Lit(theme);  // still the choice
    const Color faint = p.textMuted.WithAlpha(0.6f);              // fainter than hints, which are there to be read
    // A quarter of the way from the surface to the full colour: a channel of 0.2 on the surface
    // and 0.8 in the colour gives 0.35.
    const auto dull = [&](const Color& fill) {
      return QueltButtonPalette{Lerp(p.surface, fill, 0.25f), p.textMuted.WithAlpha(0.85f), Clear};
    };
    switch (variant) {  // the next step stays the next step: it lights up once it can be done
      case V::Primary: return dull(p.accent);
      case V::Danger: return dull(p.danger);
      case V::Success: return dull(p.success);
      case V::Ghost:
      case V::Icon:
      case V::Link: return {Clear, faint, Clear};
      // A plate would stand out more than the buttons beside it that can be used, or be taken for what is chosen.
      default: return {Clear, faint, p.border};
    }
  }
  // Hovering goes 12% of the way to white: a channel of 0.5 becomes 0.56.
  auto tinted = [&](const Color& color) { return hovered ? Lerp(color, {1, 1, 1, 1}, 0.12f) : color; };
  switch (variant) {
    case V::Primary: return {selected ? p.accentPressed : hovered ? p.accentHover : p.accent, p.textOnAccent, Clear};
    case V::Danger: return {tinted(p.danger), p.textOnAccent, Clear};  // light text could not be read on it
    case V::Success: return {tinted(p.success), p.textOnAccent, Clear};
    case V::Link: return {Clear, hovered ? p.accentHover : p.accent, Clear};
    case V::Ghost:
    case V::Icon:
      if (selected) return Lit(theme);
      return hovered ? QueltButtonPalette{p.surfaceRaised, p.textPrimary, Clear}
                     : QueltButtonPalette{Clear, p.textSecondary, Clear};
    default:
      if (selected) return Lit(theme);
      // It stands out from groups of settings, too, which are raised themselves.
      return {Lerp(p.surfaceRaised, p.textPrimary, hovered ? 0.13f : 0.05f), p.textPrimary, p.borderStrong};
  }
}

// ---- our own buttons

void QueltButton::CaptureRest() {
  // OnCreate and OnEnable both come here, but the first call alone stores the scale. A later one
  // could catch the button while it is grown or pressed, and that size would then become its rest.
  if (std::exchange(captured_, true)) return;
  restScale_ = node().localScale();
}

void QueltButton::SetSelected(bool selected) {
  if (std::exchange(selected_, selected) != selected) Restyle();
}

// An empty name leaves the glyph as it is and returns null. The first picture fixes size and
// place; later calls swap the sprite in the same image.
Image* QueltButton::ShowPicture(std::string_view name) {
  if (name.empty()) return nullptr;
  if (iconImage) {
    QueltIconSprites::Set(iconImage.Get(), name);
    return iconImage.Get();
  }
  constexpr float LargerDots = 1.4f;  // on phones: they are the smallest of all signs
  const float size = icon ? icon->format().size : 20;
  const bool isDots = name == "more_horiz" && QueltPhoneSize::IsPhone();
  Node& parent = icon ? *icon->node().parent() : node();
  Image& image = QueltIconSprites::Make(parent, "IconImage", name, isDots ? LargerDots * size : size,
                                        icon ? icon->color() : Color{1, 1, 1, 1});
  if (icon) {
    // The picture takes the place of the glyph among its siblings, so a row keeps its order once
    // the glyph is hidden.
    image.node().SetIndex(icon->node().index());
    icon->node().SetActive(false);
  } else if (label) {
    image.node().SetIndex(label->node().index());  // before its words
  }
  // Within a layout group the group places the picture; elsewhere it is centred here.
  if (!parent.Get<LayoutGroup>()) image.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({0, 0});
  iconImage = image;
  Restyle();
  return &image;
}

void QueltButton::SetVariant(ButtonVariant value) {
  variant = value;
  Restyle();
}

// Starts from the palette of the variant, then lets the ground change it. The steps overwrite one
// another, so their order decides: lit ground, field, card, kept ground, light words, and last the
// grave red.
void QueltButton::Restyle() {
  const QueltTheme* theme = QueltPaper::ThemeAt(node());
  if (!theme) return;
  using Ground = QueltButtonGround::Kind;
  // Only the look changes in a calm panel. The variant stays Primary, so the rules below that ask
  // for a secondary button pass it by.
  const bool calm = variant == ButtonVariant::Primary && node().Above<QueltCalmPanel>();
  const ButtonVariant look = calm ? ButtonVariant::Secondary : variant;
  const bool secondary = variant == ButtonVariant::Secondary;
  const auto* given = node().Get<QueltButtonGround>();
  // Without the component this is empty and equals none of the kinds, so the comparisons below are
  // false.
  const std::optional<Ground> ground = given ? std::optional(given->kind) : std::nullopt;
  const bool isRow = ground == Ground::Row;
  const bool opens = ground == Ground::Bar || ground == Ground::Tab;
  // In a bar or on a tab, selected means open. That is shown by the line at the foot, so Resolve
  // is told that the button isn't chosen.
  const bool isOpen = opens && selected_, isChosen = selected_ && !isOpen;
  // These borrow the palette of an icon button: no plate at rest, a raised one under the pointer.
  // Their ground is drawn by something else, or they are a lone sign that can't be used now.
  const bool plain = secondary && (isRow || ground == Ground::Shared || ground == Ground::Tab ||
                                   ground == Ground::Filter || (!interactable() && !label));
  QueltButtonPalette colours = QueltButtonPalette::Resolve(*theme, plain ? ButtonVariant::Icon : look, interactable(),
                                                           pointerInside_ && interactable(), isChosen);
  // Called when closed too, since that is what takes the line away again.
  if (opens) OpenLine::Show(node(), isOpen, ground == Ground::Tab);
  // Rows and cards are lit when chosen even if their variant is a coloured one, such as Primary.
  const bool lit = isChosen && (IsLitWhenChosen(variant) || isRow || ground == Ground::Card);
  if (lit) {
    colours = Lit(*theme);
    colours.edge = Clear;  // the lit ground has its own, also where there is no outline
  }
  if (secondary && ground == Ground::Field && interactable()) {
    colours.fill = theme->palette.surfaceSunken;
    colours.edge = pointerInside_ ? theme->palette.borderStrong : theme->palette.border;
  }
  // The words keep the colour that was resolved above; the plate and its edge are replaced.
  if (secondary && ground == Ground::Card && !selected_)
    colours = {pointerInside_ && interactable() ? ChosenGround(*theme) : theme->palette.surface, colours.content,
               theme->palette.borderStrong};
  if (variant == ButtonVariant::Ghost && interactable() && !selected_ && keepsGround) {
    colours.fill = theme->palette.surfaceRaised;
    colours.edge = theme->palette.border;
  }
  if ((ground == Ground::Bar || isOpen) && interactable()) colours.content = theme->palette.textPrimary;
  // An unusable grave button keeps its faint colours. A usable one has a fill of alpha 0 until the
  // pointer is on it, then 0.2.
  if (ground == Ground::Grave && interactable()) {
    const Color& red = theme->palette.danger;
    colours = {red.WithAlpha(pointerInside_ ? 0.2f : 0), red, secondary || keepsGround ? theme->palette.border : Clear};
  }
  QueltLitGround::Set(node(), lit, background.Get());
  Paint(colours, background.Get(), outline.Get(), {label.Get(), icon.Get(), iconImage.Get()});
  // Comes after the last change of colours, so the tick matches the words beside it.
  if (auto* tick = node().Get<QueltTick>()) tick->Show(selected_, colours.content);
}

namespace {

std::string_view TickIcon(bool on) { return on ? "check_box" : "check_box_outline_blank"; }

}  // namespace

// The box starts white and unticked; the Restyle after it reaches Show, which gives it the
// selection and colour of the button.
QueltButton& QueltTick::Add(QueltButton& button) {
  auto& tick = button.node().Add<QueltTick>();
  tick.box_ = Before(button.node(), false, {1, 1, 1, 1});
  button.Restyle();
  return button;
}

Image& QueltTick::Before(Node& row, bool on, const Color& colour) {
  constexpr float Size = 18;
  Image& box = QueltIconSprites::Make(row, "Tick", TickIcon(on), Size, colour);
  box.node().SetIndex(0);
  return box;
}

void QueltTick::Show(bool on, const Color& colour) {
  // A Restyle may find the component before Add has given it its box.
  if (!box_) return;
  QueltIconSprites::Set(box_.Get(), TickIcon(on));
  box_->SetColor(colour);
}

// A second call changes the kind of the same component. The letters change for a filter alone, and
// only if its label takes its style from the theme.
void QueltButtonGround::Set(QueltButton& button, Kind kind) {
  button.node().Need<QueltButtonGround>().kind = kind;
  if (auto* words = button.label ? button.label->node().Get<QueltThemedText>() : nullptr;
      words && kind == Kind::Filter) {
    words->role = TextRole::BodySmall;
    words->Apply();
  }
  button.Restyle();
}

// It is lit, not coloured: colour is for the next step.
Color ChosenGround(const QueltTheme& theme) {
  // An ordinary secondary plate goes 5% of this same way at rest and 13% when hovered, so the
  // chosen ground lies between the two.
  return Lerp(theme.palette.surfaceRaised, theme.palette.textPrimary, 0.09f);
}

void QueltButton::OnEnable() {
  CaptureRest();
  // Restyle sets the colours itself; a tint by the control would lie on top of them.
  tinted = false;
  QueltThemes::Changed().Listen(this, &QueltButton::Restyle);
  restated.Listen(this, &QueltButton::Restyle);  // within a panel that can't be used yet its state stays the same
  Button::OnEnable();
  Restyle();
}

void QueltButton::OnDisable() {
  QueltThemes::Changed().Stop(this, &QueltButton::Restyle);
  // Forgotten here, or the button could come back painted as if the pointer were still on it.
  pointerInside_ = false;
  Button::OnDisable();
  // Stopped before the scale is put back: a running tween would move it away again.
  Tween::StopAll(node());
  node().SetLocalScale(restScale_);
}

void QueltButton::OnState(State state, bool atOnce) {
  pointerInside_ = hovered() && state != State::Disabled;
  Restyle();
  // Before the scale at rest is captured there is nothing to reckon from. A change that applies at
  // once gets its colours but no animation.
  if (captured_ && !atOnce) ScaleFor(state);
}

// Wide rows keep their size: growing they would run into their neighbours.
void QueltButton::ScaleFor(State state) {
  // Reckons from the x of the rest, so the scale is taken to be even. With a rest of 1 the
  // defaults give 1.03 when hovered and 0.97 when pressed. A row 300 wide doesn't grow, but still
  // shrinks under a press, which takes 0.6 of the usual time.
  float rest = restScale_.x, scale = rest, seconds = QueltMotion::Fast();
  Box* box = node().Get<Box>();
  if (state == State::Hovered && hoverScale > 0 && (!box || box->width() <= 200)) scale = rest * hoverScale;
  if (state == State::Pressed) {
    scale = rest * PressScale();
    seconds *= 0.6f;
  }
  QueltMotion::ScaleTo(&node(), scale, seconds);
}

void QueltButton::OnPointerEnter(PointerEvent& event) {
  Button::OnPointerEnter(event);
  if (playSounds && Usable()) QueltUISound::Play(hoverCue);
}

void QueltButton::Press() {
  // The cue comes before the press is handled, because a click may destroy the button, as Done
  // does in the colour picker. Until restsUntil the press goes on without its sound.
  if (playSounds && Usable() && Clock::RealTime() >= restsUntil) QueltUISound::Play(clickCue);
  Button::Press();
}

// ---- the buttons of others

void QueltButtonSkin::SetSelected(bool selected) {
  if (std::exchange(selected_, selected) != selected) Restyle();
}

void QueltButtonSkin::Restyle() {
  QueltTheme* theme = QueltThemes::Current();
  if (!theme) return;
  Paint(QueltButtonPalette::Resolve(*theme, variant, Usable(), hovered_ && Usable(), selected_), background.Get(),
        outline.Get(), {label.Get(), icon.Get()});
}

void QueltButtonSkin::OnEnable() {
  control_ = Ref<Control>(node().Get<Control>());
  // An image set by the owner stays; otherwise the one on the same node is painted.
  if (!background) background = Ref<Image>(node().Get<Image>());
  if (!std::exchange(captured_, true)) restScale_ = node().localScale();
  if (control_) {
    control_->tinted = false;
    // A tint left from before would go on colouring what Restyle paints, so it is set back to
    // white.
    if (control_->target) control_->target->SetTint({1, 1, 1, 1});
  }
  if (background) background->SetTint({1, 1, 1, 1});
  QueltThemes::Changed().Listen(this, &QueltButtonSkin::Restyle);
  Restyle();
}

void QueltButtonSkin::OnDisable() {
  QueltThemes::Changed().Stop(this, &QueltButtonSkin::Restyle);
  hovered_ = false;
  Tween::StopAll(node());
  node().SetLocalScale(restScale_);
}

void QueltButtonSkin::OnLateFrame() {
  if (!control_) {
    // The control may be added after the skin. While it is absent, it is looked for once a second,
    // not in each frame.
    if (Clock::RealTime() < nextLook_) return;
    nextLook_ = Clock::RealTime() + 1;
    control_ = Ref<Control>(node().Get<Control>());
    if (!control_) return;
  }
  control_->restated.Listen(this, &QueltButtonSkin::Wake);
  Rest();
  // The exchange returns what was true at the last look, so the repaint happens only when
  // usability has changed.
  if (std::exchange(wasUsable_, Usable()) != Usable()) Restyle();
}

void QueltButtonSkin::ScaleTo(float factor, float seconds) {
  QueltMotion::ScaleTo(&node(), restScale_.x * factor, seconds);
}

void QueltButtonSkin::OnPointerEnter(PointerEvent&) {
  // Noted even while the control can't be used: Restyle masks it with Usable, so the hovered look
  // appears if the control becomes usable under a resting pointer.
  hovered_ = true;
  Restyle();
  if (!Usable()) return;
  ScaleTo(hoverScale);
  if (playSounds) QueltUISound::Play(QueltUICue::Hover);
}

void QueltButtonSkin::OnPointerExit(PointerEvent&) {
  hovered_ = false;
  Restyle();
  ScaleTo(1);
}

void QueltButtonSkin::OnPointerDown(PointerEvent&) { ScaleTo(PressScale(), 0.06f); }
// If the pointer has left during the press, the button goes back to its rest, not to the hovered
// size.
void QueltButtonSkin::OnPointerUp(PointerEvent&) { ScaleTo(hovered_ ? hoverScale : 1); }
void QueltButtonSkin::OnPointerClick(PointerEvent&) {
  if (playSounds && Usable()) QueltUISound::Play(QueltUICue::Click);
}

}  // namespace Quelt::UI
