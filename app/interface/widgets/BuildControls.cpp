/*
 * Builds whole controls as small trees of nodes. A builder first makes the boxes, images and
 * labels, then adds the control itself in a callback that hands it these parts, and last the
 * components for feel and behaviour. Sizes and radii come from the current theme, with fixed
 * values where there is none. The order in which children are made matters, since rows place them
 * in it and later ones lie above earlier ones.
 */
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/kit/QueltWorkLetters.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/interface/widgets/QueltPasswordReveal.h"
#include "app/interface/widgets/QueltSliderFeel.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/interface/widgets/lists/QueltScroll.h"
#include "base/Numbers.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/graphics/Masks.h"

// The builders of whole controls: pieces of the factory with the behaviour that goes with them.

namespace Quelt::UI {

namespace {

// The radius for most controls here; 10 stands in while there is no theme.
float MediumRadius() {
  QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->metrics.radiusMedium : 10;
}
float HeightOf(ControlSize size) {
  QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->Height(size) : 44;
}

// Sliced, so that the round corners keep their shape when the box is stretched.
Image& Shape(Node& node, const Own<Sprite>& sprite) {
  Image& image = node.Add<Image>();
  image.SetSprite(sprite).SetMode(Image::Mode::Sliced);
  return image;
}

// A label that the theme does not repaint, in the small text of lists.
Label& PlainText(Box& box) {
  QueltTheme* theme = QueltWorkLetters::ThemeAt(box.node());
  // It lets the pointer through, so that the control it belongs to gets the press.
  Label& label = box.node().Add<Label>([](Label& made) { made.pointerTarget = false; });
  if (theme && theme->typography.regular) label.SetFont(*theme->typography.regular);
  label.SetSize((theme ? theme->typography.bodySmall : 14) * QueltWorkLetters::ShareAt(box.node()));
  label.SetAlign(AlignX::Left, AlignY::Middle);
  // One line, cut with dots, and without tags, so that the text of an entry is shown as it is
  // written.
  label.SetWrap(false)
      .SetOverflow(Overflow::Ellipsis)
      .SetTags(false)
      .SetColor(QueltPaper::At(box.node(), ColorRole::TextPrimary));
  return label;
}

// Also the mark by which FillWidth recognises a row that still has the padding Button gave it.
constexpr float ButtonSide = 18;

}  // namespace

void QueltUIFactory::FillWidth(Node& widget, float flexible) {
  // Button makes the width follow the words. That has to be released first, or it would work
  // against the width the parent hands out.
  if (auto* fitter = widget.Get<ContentFitter>()) fitter->SetWidth(ContentFitter::Free);
  Size(widget, -1, -1, flexible, -1);
  // Buttons that share a row have little room: there the words come first.
  auto* row = widget.Get<QueltButton>() ? widget.Get<RowLayout>() : nullptr;
  // Only a centred row with the original padding is changed, so one that was set up differently
  // keeps its own. Going from 18 to 8 on both sides gives the words 20 more.
  if (row && row->padding().left == ButtonSide && row->align() == Align::MiddleCenter) row->SetPadding({8, 8, 0, 0});
}

QueltButton& QueltUIFactory::Button(Node& parent, std::string name, std::string_view key, ButtonVariant variant,
                                    ControlSize size, char32_t glyph) {
  constexpr float LeastOnTablets = 36;
  // On tablets a button is never lower than 36, whatever the theme says; elsewhere the theme's
  // height stands.
  float radius = MediumRadius(), height = std::max(HeightOf(size), QueltPhoneSize::IsTablet() ? LeastOnTablets : 0),
        font = FontSizeFor(QueltWorkLetters::ThemeAt(parent), size);
  Box& box = Rect(parent, std::move(name));
  box.SetSize({180, height});
  Node& root = box.node();
  Image& background = Shape(root, QueltSprites::Rounded(Numbers::RoundToInt(radius)));
  Row(root, 8, {ButtonSide, ButtonSide, 0, 0}, Align::MiddleCenter);
  // The width of 180 above is only a start: from here on it follows the icon, the words and the
  // padding.
  root.Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  Image& outline = Outline(root, "Outline", ColorRole::Border, radius);
  outline.node().Get<QueltThemedImage>()->SetEnabled(false);  // the button paints its edge
  // The outline is a child of the row but must not take a place in it, or it would push the icon
  // and the label aside.
  Size(outline.node()).SetIgnored(true);
  // Stays null without a glyph, and the button then gets an empty reference.
  Label* icon = nullptr;
  if (glyph) {
    icon = &Icon(root, "Icon", glyph, font + 4);
    Size(icon->node(), font + 6);
  }
  // Made after the icon, so the row puts it to the right of that.
  Label& label = Text(root, "Label", TextRole::Button, key, "", Align::MiddleCenter);
  label.SetTags(false);                                  // it may be a name that people gave
  label.SetWrap(false).SetOverflow(Overflow::Ellipsis);  // never over its icon
  auto& themed = *label.node().Get<QueltThemedText>();
  // The button colours its label by variant and state; the theme would paint over that.
  themed.manageColor = false;
  if (size == ControlSize::Small && !QueltPhoneSize::IsPhone()) {  // there, all buttons have letters of one size
    // Without this the theme would put the size of its role back over the one set below.
    themed.keepAuthoredSize = true;
    label.SetSize(DeviceManager::IsMobile() ? font : font - 1);  // semi-bold ones look larger than those beside them
  }
  Size(root, -1, height);
  QueltButton& button = root.Add<QueltButton>([&](QueltButton& made) {
    made.target = background;
    made.background = background;
    made.outline = outline;
    made.label = label;
    // The icon may be missing, so it is wrapped as a pointer, while the other parts are there in
    // every case.
    made.icon = Ref<Label>(icon);
    made.variant = variant;
  });
  root.Add<QueltPressLock>();
  return button;
}

QueltButton& QueltUIFactory::IconButton(Node& parent, std::string name, char32_t glyph, std::string_view tooltipKey,
                                        ControlSize size, ButtonVariant variant) {
  // Used for both sides, so the button is square.
  float height = HeightOf(size);
  Box& box = Rect(parent, std::move(name));
  box.SetSize({height, height});
  Node& root = box.node();
  Image& background = Shape(root, QueltSprites::Rounded(Numbers::RoundToInt(MediumRadius())));
  const float share = size == ControlSize::Small ? 0.66f : 0.5f;  // a tiny cross is neither seen nor aimed at
  const Canvas* canvas = QueltPhoneSize::IsPhone() ? Canvas::Of(parent) : nullptr;
  // The lower bound holds only on phones whose canvas reports a finger size. At a height of 44 and
  // a share of 0.5 the icon would be 22 and is raised to 27.
  const float least = canvas && canvas->finger() > 0 ? 27 : 0;  // it lies in the middle of what one presses
  Label& icon = Icon(root, "Icon", glyph, std::max(height * share, least));
  Stretch(icon.box());
  Size(root, height, height);
  // Neither a label nor an outline is set here, so code that takes any QueltButton has to check
  // for them.
  QueltButton& button = root.Add<QueltButton>([&](QueltButton& made) {
    made.target = background;
    made.background = background;
    made.icon = icon;
    made.variant = variant;
  });
  if (!tooltipKey.empty()) root.Need<QueltTooltipTarget>().key = tooltipKey;
  return button;
}

QueltButton& QueltUIFactory::AsLink(QueltButton& button) {
  button.SetVariant(ButtonVariant::Link);
  // The words take the place of the plate as the target. The button therefore needs a label, which
  // one from IconButton does not have.
  button.target = button.label;
  return button;
}

QueltFieldRefs QueltUIFactory::Field(Node& parent, std::string name, std::string_view labelKey,
                                     std::string_view placeholderKey, bool password, char32_t glyph) {
  QueltTheme* theme = QueltThemes::Current();
  float radius = MediumRadius(), height = theme ? theme->metrics.controlHeightLarge : 56;
  Box& root = Rect(parent, std::move(name));
  // Name, box and error stand below one another.
  Column(root.node(), 6);
  Label& label = Text(root.node(), "Label", TextRole::Label, labelKey);
  label.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);  // as the names of all other controls
  Image& box = Panel(root.node(), "Box", ColorRole::SurfaceSunken, radius);
  Size(box.node(), -1, height);
  Image& outline = Outline(box.node(), "Outline", ColorRole::Border, radius);
  outline.node().Get<QueltThemedImage>()->SetEnabled(false);  // the field paints its edge

  Box& row = Rect(box.node(), "Row");
  Stretch(row);
  // The children fill the height of the box but not its width, which the text area takes below.
  Row(row.node(), 10, {14, 14, 0, 0}).SetExpand(false, true);
  if (glyph) Size(Icon(row.node(), "Leading", glyph, 20, ColorRole::TextMuted).node(), 22);
  Box& area = Rect(row.node(), "TextArea");
  // Takes all the width that the leading icon leaves.
  Size(area.node(), -1, -1, 1);
  // Text that is longer than the area is cut here, or it would run over the icon and the edge.
  area.node().Add<ClipBox>().SetPadding({-2, -6, -2, -6});
  Label& placeholder = Text(area.node(), "Placeholder", TextRole::Body, placeholderKey, "", Align::MiddleLeft);
  placeholder.node().Get<QueltThemedText>()->SetColor(ColorRole::TextMuted);
  placeholder.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Stretch(placeholder.box());
  Label& text = Text(area.node(), "Text", TextRole::Body, "", "", Align::MiddleLeft);
  text.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  // What people type stays on one line and is shown letter by letter, never read as tags.
  text.SetWrap(false).SetTags(false);
  Stretch(text.box());

  TextField& input = box.node().Add<TextField>([&](TextField& made) {
    made.target = box;
    made.tinted = false;
    // The group is on the box alone, so the name above and the error below do not fade with it.
    made.fades = box.node().Add<Group>();
    made.caretColor = QueltPaper::At(parent, ColorRole::Accent);
    made.selectionColor = QueltPaper::At(parent, ColorRole::AccentSoft);
    // The area, the typed text and the placeholder must exist by now; the field works on these
    // three.
    made.SetParts(&area, &text, &placeholder);
    if (password) made.SetContent(TextField::Content::Password);
  });
  QueltFieldCare::Ready(&input);
  QueltFieldDragPass::On(&input);
  if (password) box.node().Add<QueltPasswordReveal>();
  Label& error = Text(root.node(), "Error", TextRole::Caption).SetTags(false);
  error.node().Get<QueltThemedText>()->SetColor(ColorRole::Danger);
  // Hidden until there is an error, so that it takes no room in the column.
  error.node().SetActive(false);
  QueltField& field = root.node().Add<QueltField>([&](QueltField& made) {
    made.input = input;
    made.outline = outline;
    made.errorLabel = error;
    made.label = label;
  });
  return {root, input, field, error};
}

Toggle& QueltUIFactory::Switch(Node& parent, std::string name, std::string_view labelKey, bool trackFirst) {
  Box& box = Rect(parent, std::move(name));
  box.SetSize({320, 32});
  Node& root = box.node();
  // Invisible, but it makes the whole row a target for presses, including the gap between the
  // words and the track.
  Image& area = root.Add<Image>([](Image& made) { made.SetColor({0, 0, 0, 0}); });
  Row(root, 12);
  Label& label = Text(root, "Label", TextRole::Body, labelKey, "", Align::MiddleLeft);
  label.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  // With a share of 1 the label takes the free width and pushes the track to the far end. With the
  // track first it takes none and stays beside it.
  Size(label.node(), -1, -1, trackFirst ? 0 : 1);
  label.node().SetActive(!labelKey.empty());  // or its gap would push the track aside
  // Only the words fade with the toggle; the track and the knob are left to QueltSwitch.
  Group& words = label.node().Add<Group>();
  Image& track = Panel(root, "Track", ColorRole::SurfaceSunken, 14);
  Size(track.node(), 52, 28);
  if (trackFirst) {
    // The track was made after the label, so it is moved to the front. The row then shrinks to its
    // contents instead of keeping its 320.
    track.node().SetIndex(0);
    root.Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  }
  Box& knobBox = Rect(track.node(), "Knob");
  // The middle of the knob is 14 from the left, so it covers 4 to 24 of the track's 52. The 4 that
  // remain match the gap above and below, (28 - 20) / 2.
  knobBox.SetAnchors({0, 0.5f}).SetSize({20, 20}).SetAnchoredPosition({14, 0});
  Image& knob = knobBox.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  knob.SetSprite(QueltSprites::Circle(64)).SetColor(QueltPaper::At(parent, ColorRole::TextSecondary));
  Toggle& toggle = root.Add<Toggle>([&](Toggle& made) {
    made.target = area;
    made.tinted = false;
    made.fades = words;
  });
  QueltSwitch& look = root.Add<QueltSwitch>([&](QueltSwitch& made) {
    made.toggle = toggle;
    made.track = track;
    made.knob = knob;
  });
  // Called after the parts are set, so that the switch shows its toggle's state from the start.
  look.Refresh(true);
  return toggle;
}

::Slider& QueltUIFactory::Slider(Node& parent, std::string name, float value) {
  Box& box = Rect(parent, std::move(name));
  box.SetSize({320, 28});
  Node& root = box.node();
  Size(root, -1, 28, 1);
  // Keeps a part 10 away from both ends. That is half the smallest handle, which therefore just
  // reaches the edge of the control at either end.
  auto across = [](Box& part, float halfHeight) {
    part.SetAnchors({0, 0.5f}, {1, 0.5f}).SetOffsetMin({10, -halfHeight}).SetOffsetMax({-10, halfHeight});
  };
  // Its line is thin: a press a little above, below or beyond it counts, too.
  Box& reach = Rect(root, "Reach");
  // As wide as the whole control, so 10 more than the line on each side, and 28 or seven
  // millimetres high, whichever is more.
  reach.SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeDelta({0, std::max(28.0f, QueltFingerSize::Millimetres(root, 7))});
  reach.SetAnchoredPosition({});
  reach.node().Add<Visual>();
  Image& track = Panel(root, "Track", ColorRole::SurfaceSunken, 3);
  across(track.box(), 3);
  Outline(track, "Edge", ColorRole::Border, 3);  // else it can't be seen on a sunken card
  Box& fillArea = Rect(root, "Fill Area");
  across(fillArea, 3);
  Box& fill = Panel(fillArea.node(), "Fill", ColorRole::Accent, 3).box();
  Stretch(fill);
  Box& handleArea = Rect(root, "Handle Slide Area");
  // The same inset as that of the fill, so that the fill ends under the middle of the handle.
  handleArea.SetAnchors({0, 0}, {1, 1}).SetOffsetMin({10, 0}).SetOffsetMax({-10, 0});
  Box& handle = Rect(handleArea.node(), "Handle");
  // At least 3.2 millimetres on the screen, so that it can still be seen and held where the units
  // are small.
  const float size = std::max(20.0f, QueltFingerSize::Millimetres(root, 3.2f));
  handle.SetAnchors({0, 0.5f}).SetSize({size, size});
  Image& knob = handle.node().Add<Image>();
  knob.SetSprite(QueltSprites::Circle(96))
      .SetKeepsAspect(true)
      .SetColor(QueltPaper::At(parent, ColorRole::TextPrimary));
  ::Slider& slider = root.Add<::Slider>([&](::Slider& made) {
    made.target = knob;
    made.tinted = false;
    made.fades = root.Add<Group>();
    made.SetFill(&fill);
    made.SetHandle(&handle);
  });
  // After the fill and the handle are set, since the value decides where they stand.
  slider.SetQuietly(value);
  root.Add<QueltSliderFeel>();
  return slider;
}

::Scrollbar& QueltUIFactory::Scrollbar(Node& parent, std::string name) {
  Box& box = Rect(parent, std::move(name));
  // Tied to the right edge over the full height of its parent, 6 wide.
  box.SetAnchors({1, 0}, {1, 1}).SetPivot({1, 1}).SetSizeDelta({6, 0}).SetAnchoredPosition({0, 0});
  // The ground is clear, so only the handle is seen.
  Shape(box.node(), QueltSprites::Rounded(3)).SetColor({0, 0, 0, 0});
  Box& area = Rect(box.node(), "Sliding Area");
  Stretch(area);
  Box& handle = Rect(area.node(), "Handle");
  handle.SetAnchors({0, 0}, {1, 1}).SetSizeDelta({0, 0});
  Image& look = Shape(handle.node(), QueltSprites::Rounded(3));
  handle.node().Add<QueltThemedImage>([](QueltThemedImage& themed) { themed.role = ColorRole::BorderStrong; });
  return box.node().Add<::Scrollbar>([&](::Scrollbar& made) {
    made.target = look;
    made.tinted = false;
    made.SetAlong(Along::BottomToTop);
    made.SetHandle(&handle);
  });
}

::ScrollView& QueltUIFactory::ScrollView(Node& parent, std::string name, bool horizontal) {
  Node& root = Rect(parent, std::move(name));
  Box& viewport = Rect(root, "Viewport");
  Stretch(viewport);
  (horizontal ? viewport.node() : root).Add<ClipBox>().SetPadding({-2, 0, -2, 0});  // edges and round signs end there
  if (!horizontal) viewport.node().Add<ClipBox>();
  // Drags that begin in the gaps between the entries have to move the list, too.
  DragCatcher(viewport.node());
  Box& content = Rect(viewport.node(), "Content");
  // Fixed to the top with its pivot there, so a growing content extends downwards and its
  // beginning stays in place.
  content.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({0, 0}).SetAnchoredPosition({0, 0});
  auto& fitter = content.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  if (horizontal) {  // it is as wide as what it holds
    // Held at the left corner only; stretched between both sides, it could not take the width of
    // its contents.
    content.SetAnchors({0, 1}).SetPivot({0, 1});
    fitter.SetWidth(ContentFitter::Preferred);
  }
  ::ScrollView& list = root.Add<::ScrollView>([&](::ScrollView& made) {
    made.horizontal = horizontal;
    made.vertical = !horizontal;
    made.sensitivity = 28;
    made.SetViewport(&viewport);
    made.SetContent(&content);
  });
  ::Scrollbar& bar = Scrollbar(root, "Scrollbar");
  QueltScrollbarFeel::On(&bar, 12);
  list.SetVerticalBar(&bar, ::ScrollView::Bars::WhenNeededBeside, -10);
  // What follows concerns vertical lists alone.
  if (horizontal) return list;
  QueltSmoothWheel::On(&list);
  QueltScrollHint::On(&list);
  // Looks for the nearest vertical list around this one and registers there, then stops.
  // Horizontal ones are passed over. Each step goes on from the parent of the list just seen, so
  // the search moves up and ends at the top.
  for (auto* outer = parent.Above<::ScrollView>(); outer;
       outer = outer->node().parent() ? outer->node().parent()->Above<::ScrollView>() : nullptr) {
    if (!outer->vertical) continue;
    QueltNestedFit::Register(outer, root.Get<Box>());
    break;
  }
  return list;
}

DropDown& QueltUIFactory::Dropdown(Node& parent, std::string name) {
  float radius = MediumRadius();
  Image& plate = Panel(parent, std::move(name), ColorRole::SurfaceSunken, radius);
  Node& root = plate.node();
  Image& edge = Outline(root, "Edge", ColorRole::Border, radius);
  Box& labelBox = Rect(root, "Label");
  // The 40 on the right belong to the arrow, which is 24 wide and stands 12 from the edge; that
  // leaves 4 between the words and it.
  labelBox.Fill(14, 0, 40, 0);
  Label& caption = PlainText(labelBox);
  Box& arrow = Icon(root, "Arrow", 0xE5CF, 22, ColorRole::TextMuted).box();
  arrow.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetSize({24, 24}).SetAnchoredPosition({-12, 0});

  Box& pattern = Rect(root, "Template");
  // Hangs 4 below the plate and is as wide. Of its 180, the window below leaves 172, a little more
  // than four entries of 40, so a cut one hints that there are more.
  pattern.SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 1}).SetSizeDelta({0, 180}).SetAnchoredPosition({0, -4});
  AddCardBack(pattern.node(), ColorRole::SurfaceRaised, radius, QueltLift::Menu);
  Box& window = Rect(pattern.node(), "Window");
  // Leaves out the rounded ends of the card, so that entries do not slide over its corners.
  window.Fill(0, 4, 0, 4);
  window.node().Add<ClipBox>();
  Box& viewport = Rect(window.node(), "Viewport");
  Stretch(viewport);
  viewport.node().Add<ClipBox>();
  Box& content = Rect(viewport.node(), "Content");
  content.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({0, 40}).SetAnchoredPosition({0, 0});
  // The pattern for an entry. Its height of 40 is also that of the content, which holds just this
  // one.
  Box& item = Rect(content.node(), "Item");
  item.SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeDelta({0, 40});
  // Clear is the colour of the words without opacity rather than plain black, so a change to the
  // hover plate alters only the opacity and not the hue.
  Color words = QueltPaper::At(parent, ColorRole::TextPrimary), clear = words.WithAlpha(0);
  Image& under = Panel(item.node(), "Hover", ColorRole::None, 6);
  under.SetColor(clear);
  under.box().Fill(4, 2, 4, 2);
  item.node().Add<QueltRowPress>([&](QueltRowPress& press) {
    press.plate = under;
    press.restPlate = clear;
    press.hoverPlate = words.WithAlpha(0.07f);
    press.downPlate = words.WithAlpha(0.12f);
  });
  // Lies above the hover plate and below the words. The toggle has it as its mark, so it shows
  // which entry is chosen.
  Image& mark = Panel(item.node(), "Background", ColorRole::AccentSoft, 6);
  mark.box().Fill(4, 2, 4, 2);
  Box& wordsBox = Rect(item.node(), "Item Label");
  wordsBox.Fill(14, 0, 10, 0);
  Label& itemText = PlainText(wordsBox);
  item.node().Add<Toggle>([&](Toggle& made) {
    made.target = mark;
    made.tinted = false;
    made.SetMark(&mark);
  });
  ::ScrollView& list = pattern.node().Add<::ScrollView>([&](::ScrollView& made) {
    made.sensitivity = 28;
    made.SetViewport(&viewport);
    made.SetContent(&content);
  });
  ::Scrollbar& bar = Scrollbar(pattern.node(), "Scrollbar");
  QueltScrollbarFeel::On(&bar, 12);
  list.SetVerticalBar(&bar, ::ScrollView::Bars::WhenNeededBeside, -10);
  QueltSmoothWheel::On(&list);
  QueltScrollHint::On(&list);
  // It is only a pattern, so it stays hidden. This comes last, when all that belongs to it is in
  // place.
  pattern.node().SetActive(false);
  DropDown& dropdown = root.Add<DropDown>([&](DropDown& made) {
    // Tinting is off, since the press component below changes the edge instead.
    made.target = plate;
    made.tinted = false;
    made.fades = root.Add<Group>();
    made.caption = caption;
    made.itemText = itemText;
    made.pattern = pattern.node();
  });
  root.Add<QueltRowPress>([&](QueltRowPress& press) {
    press.edge = edge;
    // The colours are looked up at the parent, the paper on which the plate lies, and are fixed at
    // this moment.
    press.restEdge = QueltPaper::At(parent, ColorRole::Border);
    press.hoverEdge = QueltPaper::At(parent, ColorRole::BorderStrong);
  });
  root.Add<QueltDropdownFit>();
  return dropdown;
}

}  // namespace Quelt::UI
