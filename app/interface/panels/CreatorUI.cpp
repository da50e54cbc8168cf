/*
 * Puts together the pieces that panels are built from: columns, rows, cards, texts and buttons. A
 * method here typically has the factory make a node under the given parent, sets its layout and
 * colour role, and returns it for the caller to go on with. Later calls find pieces again by their
 * names, so Arrive needs a child called Card, and Edge and PlainEdge need the Edge that Card
 * makes. Colours come from themed components, which are switched off while a colour set by hand is
 * to stay. Buttons are fitted to their row as they join it.
 */
#include "app/interface/panels/CreatorUI.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLitGround.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/AddsMore.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/FitRow.h"
#include "app/interface/panels/QueltGridFit.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/InLine.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/BelongsTo.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::LocalizedText;
using UI::QueltIconSprites;
using UI::QueltMotion;
using UI::QueltThemedImage;
using UI::QueltThemedText;
using UI::QueltThemes;

// ---- canvases and panels

Color CreatorUI::C(ColorRole role, Color fallback) {
  UI::QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->Resolve(role) : fallback;
}

::Canvas& CreatorUI::Canvas(std::string name, int order, bool keep) {
  return UI::MakeOverlay(std::move(name), order, keep);
}

// Selection elsewhere is left alone, so a panel that closes doesn't end the typing in another one.
void CreatorUI::LetGoOfKeyboard(const Node& canvas) {
  EventSystem* events = EventSystem::Current();
  if (events && events->selected() && events->selected()->IsBelow(canvas)) events->Select(nullptr);
}

Box* CreatorUI::FindCard(const Node& under) {
  Node* card = under.Find("Card");
  return card ? card->Get<Box>() : nullptr;
}

// Fades the card in while it grows from 97% of its size. With reduced motion, or without a card,
// it returns before anything is altered, so the card stays fully visible.
void CreatorUI::Arrive(const Node* canvas) {
  Box* card = canvas && !QueltMotion::Reduced() ? FindCard(*canvas) : nullptr;
  if (!card) return;
  Group& group = card->node().Need<Group>();
  // Tweens of an earlier arrival would go on writing the same scale and alpha as the new ones.
  Tween::StopAll(card->node());
  Tween::StopAll(group);
  group.SetAlpha(0);
  // Read before the scale is altered below. A card at 1.5 starts at 1.455 and ends at 1.5, while
  // one at 0.98, left there by an arrival that was broken off, counts as 1 and ends at full size.
  const float larger = card->node().localScale().x, whole = larger > 1.1f ? larger : 1;  // panels are, on phones
  card->node().SetLocalScale(One * (0.97f * whole));
  Tween::FadeTo(group, 1, QueltMotion::Normal()).SetEase(Ease::OutCubic).InRealTime();
  Tween::ScaleTo(card->node(), whole, QueltMotion::Slow()).SetEase(Ease::OutCubic).InRealTime();
}

namespace {

// A field that is selected without being typed in gives null, as does a selected node that has no
// field itself.
const TextField* TypedIn() {
  const Node* selected = EventSystem::Selected();
  const auto* field = selected ? selected->Get<TextField>() : nullptr;
  return field && field->typing() ? field : nullptr;
}

// Somebody types in a page that is built anew. That is well if they go on in its new field.
Task<> CheckTypingGoesOn(Ref<Node> page) {
  co_await NextFrame();
  if (page && page->shown() && !TypedIn())
    Log::Error("[Typing] '" + page->name + "' was built anew while somebody typed there. Refill waits for them.");
}

}  // namespace

void CreatorUI::Clear(Node& container) {
  // Asked before the children go, since the field could not be found afterwards. The check itself
  // waits a frame, which gives the caller time to build the new field and select it.
  if (const TextField* typed = TypedIn(); typed && typed->node().IsBelow(container))
    CheckTypingGoesOn(container).Forget();
  // Backwards, so the indices still to come hold even if a child leaves the list as it goes.
  for (size_t i = container.children().size(); i-- > 0;) {
    Node& child = *container.children()[i];
    child.SetActive(false);
    Destroy(child);
  }
}

// ---- layout

Box& CreatorUI::Column(Node& parent, std::string name, float spacing, const Padding& pad) {
  Box& box = Factory::Rect(parent, std::move(name));
  Factory::Column(box, spacing, pad);
  Factory::Size(box, -1, -1, 1);
  return box;
}

Box& CreatorUI::Row(Node& parent, std::string name, float spacing, float height, Align align) {
  Box& box = Factory::Rect(parent, std::move(name));
  Factory::Row(box, spacing, {}, align);
  Factory::Size(box, -1, height, 1);
  return box;
}

Box& CreatorUI::Grid(Node& parent, std::string name, Vector2 cell, float spacing) {
  Box& box = Factory::Rect(parent, std::move(name));
  box.node().Add<GridLayout>().SetCell(cell).SetSpacing({spacing, spacing});
  box.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  Factory::Size(box, -1, -1, 1);
  // A cell of 220 by 90 may not become narrower than 220. One of 64 by 64 leaves the fit at its
  // own default.
  if (cell.x > cell.y)
    box.node().Add<QueltGridFit>().least = cell.x;  // what is square or upright keeps its shape
  else
    box.node().Add<QueltGridFit>();
  return box;
}

LayoutSize& CreatorUI::Loose(Node& element) { return element.Need<LayoutSize>().SetIgnored(true); }
// It has no size of its own and takes the width left over. A Column, Row or Card beside it has the
// same weight of 1 and so shares that width with it.
void CreatorUI::Spring(Node& parent) { Factory::Size(Factory::Rect(parent, "Spring"), 0, 0, 1); }

CreatorUI::List CreatorUI::Scroll(Node& parent, std::string name) {
  ScrollView& view = Factory::ScrollView(parent, std::move(name));
  view.SetVerticalBar(view.verticalBar(), ScrollView::Bars::WhenNeededBeside, 10);  // it touches no words
  view.node().Add<UI::BarInMargin>();
  Box& content = *view.content();
  Factory::Column(content, 14, {0, 0, 0, 8});
  return {view, content};
}

Box& CreatorUI::Card(Node& parent, std::string name, ColorRole fill, float radius, float pad, float spacing) {
  // Panel and outline both use the limited radius, so their corners match: 28 becomes 20 for both,
  // 14 stays.
  radius = std::min(radius, 20.0f);
  Box& box = Factory::Panel(parent, std::move(name), fill, radius).box();
  Factory::Column(box, spacing, {pad, pad, pad, pad});
  Image& edge = Factory::Outline(box, "Edge", ColorRole::Border, radius);
  // Otherwise the card's column would give the outline a place among the contents.
  Loose(edge);
  // Asked of the parent, as the card would answer with its own fill.
  const ColorRole ground = GroundOf(parent);
  if (ground != ColorRole::None && ground != fill) {  // its colour is enough to part it from there
    auto& themed = *edge.node().Get<QueltThemedImage>();
    // Hidden instead of removed, so that Edge still finds it and can give it a colour. The opacity
    // is a plain field, which shows once Apply has run.
    themed.opacity = 0;
    themed.Apply();
  }
  Factory::Size(box, -1, -1, 1);
  return box;
}

// The nearest ground wins, beginning with the node itself, and paper goes before a themed image on
// the same node. Images that are switched off are passed over, such as that of a card which
// ShowChosen marks. The test for a ground relies on the order of ColorRole: from Background up to,
// but without, Overlay.
ColorRole GroundOf(const Node& parent) {
  for (const Node* at = &parent; at; at = at->parent()) {
    if (const auto* paper = at->Get<UI::QueltPaper>(); paper && paper->enabled()) return ColorRole::Surface;
    const auto* themed = at->Get<QueltThemedImage>();
    if (themed && themed->enabled() && themed->role >= ColorRole::Background && themed->role < ColorRole::Overlay)
      return themed->role;
  }
  return ColorRole::None;
}

void CreatorUI::Edge(Node& card, Color colour, int thickness) {
  Node* edge = card.Child("Edge");
  if (!edge) return;
  // Off first, or the theme could paint its own colour over the one set here. PlainEdge switches
  // it on again.
  edge->Get<QueltThemedImage>()->SetEnabled(false);
  edge->Get<Image>()->SetSprite(UI::QueltSprites::RoundedOutline(14, thickness)).SetFillsCenter(false).SetColor(colour);
}

void CreatorUI::PlainEdge(Node& card) {
  Node* edge = card.Child("Edge");
  if (!edge) return;
  edge->Get<Image>()->SetSprite(UI::QueltSprites::RoundedOutline(14, 1)).SetFillsCenter(false);
  edge->Get<QueltThemedImage>()->SetEnabled(true);
  edge->Get<QueltThemedImage>()->SetRole(ColorRole::Border);
}

void ShowChosen(Node& card, bool chosen) {
  auto& own = *card.Get<QueltThemedImage>();
  // The themed image doubles as the memory of the state: on means not chosen. A new card has it
  // on, so a call with false returns here, and one with true goes on.
  if (own.enabled() != chosen) return;  // it shows that already
  own.SetEnabled(!chosen);
  Image& face = *card.Get<Image>();
  const UI::QueltTheme* theme = UI::QueltPaper::ThemeAt(card);
  if (!chosen)
    own.Apply();
  else if (theme)
    face.SetColor(UI::ChosenGround(*theme));
  UI::QueltLitGround::Set(card, chosen);
  auto* feel = card.Get<UI::QueltCardFeel>();
  // The feel keeps the colour that the card goes back to after a touch. It is taken anew once the
  // face has its new colour, and running tweens are stopped first, as they would lead back to the
  // old one.
  if (!feel || !feel->hasRest) return;
  Tween::StopAll(face);
  feel->rest = face.color();
}

// ---- texts

void CreatorUI::Tone(::Label& text, ColorRole colour) {
  if (auto* themed = text.node().Get<QueltThemedText>()) themed->SetColor(colour);
}

::Label& CreatorUI::Label(Node& parent, std::string_view key, TextRole role, ColorRole colour,
                          const QueltLoc::Arguments& arguments) {
  ::Label& label = Factory::Text(parent, "Label", role, arguments.empty() ? key : "", "", Align::MiddleLeft);
  // The factory got an empty key above in this case, so the text is set here together with its
  // arguments.
  if (!arguments.empty() && !key.empty()) LocalizedText::Say(&label, key, arguments);
  label.SetTags(false);  // a name that people gave may stand in it
  Tone(label, colour);
  return label;
}

::Label& CreatorUI::Words(Node& parent, std::string_view words, TextRole role, ColorRole colour) {
  ::Label& label = Factory::Text(parent, "Words", role, "", words, Align::MiddleLeft);
  label.SetTags(false);  // people write them
  Tone(label, colour);
  return label;
}

::Label& CreatorUI::Overline(Node& parent, std::string_view key) {
  ::Label& label =
      Factory::Text(parent, "Overline", TextRole::Overline, "", "", Align::LowerLeft);  // near what follows
  auto& localized = label.node().Need<LocalizedText>();
  localized.upperCase = true;
  // Set last, so that the words are already in capitals when they first appear.
  localized.SetKey(key);
  Tone(label, ColorRole::TextMuted);
  Factory::Size(label, -1, -1, 1).SetMinHeight(18);  // French ones may need two lines
  label.node().Add<BelongsTo>().side = BelongsTo::Part;
  return label;
}

::Label& CreatorUI::Hint(Node& parent, std::string_view key, const QueltLoc::Arguments& arguments) {
  ::Label& label = Label(parent, key, DeviceManager::IsMobile() ? TextRole::BodySmall : TextRole::Caption,
                         ColorRole::TextMuted, arguments);
  label.SetWrap(true).SetAlign(AlignX::Left, AlignY::Top);
  label.node().Add<BelongsTo>();
  return label;
}

Image& CreatorUI::Icon(Node& parent, std::string_view icon, float size, ColorRole colour) {
  return QueltIconSprites::Make(parent, "Icon", icon, size, UI::QueltPaper::At(parent, colour));
}

// ---- buttons

namespace {
constexpr char32_t Placeholder = 0xE5CD;  // keeps the place of the picture that follows
}  // namespace

QueltButton& CreatorUI::Button(Node& parent, std::string_view key, ButtonVariant variant, std::string_view icon,
                               const Action<>& onClick, ControlSize size, std::string_view tipKey) {
  // Whatever adds one more to a list looks the same. Below its rows, it is a quiet row itself, which begins where their
  // contents do. What a page is there to make has its main button.
  const bool addsOne = icon == "add" && !key.empty() && variant != ButtonVariant::Primary;
  const auto* column = parent.Get<ColumnLayout>();
  // An "add" button asked for as Secondary and Medium becomes a small Ghost in a column aligned to
  // the upper left, but stays as it is in a plain row. Primary ones, and those without words, keep
  // what was asked for.
  const bool isRow = addsOne && (parent.Get<AddsMore>() || (column && column->align() == Align::UpperLeft));
  if (addsOne) variant = isRow ? ButtonVariant::Ghost : ButtonVariant::Secondary;
  if (isRow) size = ControlSize::Small;
  QueltButton& button = Factory::Button(parent, key.empty() ? "Button" : std::string(key), key, variant, size,
                                        icon.empty() ? 0 : Placeholder);
  button.ShowPicture(icon);
  // After the button was added, since FitRow goes through the children that are there. It matches
  // buttons to the highest single-line field or list in the row; one that joins later isn't
  // counted in this call.
  FitRow(parent);
  if (isRow) AddsMore::BeQuietRow(button);
  if (variant == ButtonVariant::Ghost || variant == ButtonVariant::Link) button.node().Add<UI::WordsInLine>();
  if (onClick) button.clicked.Listen(onClick);
  // Even without a tipKey, a tooltip is set up where Explained answers with something other than
  // the key itself.
  if (!tipKey.empty() || UI::QueltTooltipTarget::Explained(key) != key)
    UI::QueltTooltipTarget::Explain(&button, tipKey);
  return button;
}

QueltButton& CreatorUI::IconButton(Node& parent, std::string name, std::string_view icon, std::string_view tipKey,
                                   const Action<>& onClick, ControlSize size, ButtonVariant variant) {
  QueltButton& button = Factory::IconButton(parent, std::move(name), Placeholder, tipKey, size, variant);
  button.ShowPicture(icon);
  FitRow(parent);
  if (variant == ButtonVariant::Ghost || variant == ButtonVariant::Icon) button.node().Add<UI::SignInLine>();
  if (onClick) button.clicked.Listen(onClick);
  return button;
}

// The click goes straight to onClick, so asking people first is up to the caller.
QueltButton& CreatorUI::DeleteButton(Node& parent, std::string_view key, const Action<>& onClick, ControlSize size) {
  QueltButton& button = Button(parent, key, ButtonVariant::Ghost, "delete", onClick, size);
  UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Grave);
  return button;
}

QueltButton& CreatorUI::MoreMenu(Node& parent, MenuItems items, std::string_view tipKey, ControlSize size) {
  QueltButton& button = IconButton(parent, "More", "more_horiz", tipKey, {}, size, ButtonVariant::Secondary);
  // The items are asked for at each click, so the menu shows how things stand then. Without a
  // mouse it opens in the middle of the screen.
  button.clicked.Listen(Action<>(&button, [items = std::move(items)] {
    QueltContextMenu::Open(Mouse::Current() ? Mouse::Pointer() : Screen::Size() / 2, items());
  }));
  return button;
}

}  // namespace Quelt::Creator
