/*
 * Puts a catalogue card together from nodes and keeps a reference to each part that changes later
 * in a QueltCardView. Build works from back to front: shadow, plate and edge first, then the
 * picture with what lies over it, then the words, and the mark of choice last. Pieces that get a
 * fixed colour pass through Plain or Words first, so that the theme doesn't paint them again.
 * Corner rests on IconButton and that on Button, each changing what the one before has made. Sizes
 * come in for scale 1 and are multiplied where they are used.
 */
#include "app/interface/cards/QueltCardFactory.h"

#include <algorithm>

#include "app/interface/cards/QueltThumbFill.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Numbers.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;
using Icons = QueltIconSprites;

namespace {

// ReachAround takes both the centre of the button and the room kept free in the row from this, so
// that the two stay in step.
constexpr float MoreSide = 30;

// At least 1, so that a thin edge doesn't vanish: a width of 1 at scale 0.4 would round to 0.
int EdgeWidth(float width, float scale) { return std::max(1, Numbers::RoundToInt(width * scale)); }

// Takes the box out of its parent's layout, so that it stays where its anchors put it.
void Ignored(Box& box) { Factory::Size(box.node()).SetIgnored(true); }

// Along the upper or lower edge of the parent, so far inside it.
Box& Along(Box& box, bool top, float left, float right, float inset, float height) {
  // Offsets from the upper edge count downwards as negative numbers. With inset 0 and height 4,
  // the box goes from -4 to 0 at the top; with inset 36 and height 26, it goes from 36 to 62 at
  // the bottom.
  float side = top ? 1 : 0, low = top ? -inset - height : inset;
  box.SetAnchors({0, side}, {1, side}).SetPivot({0.5f, side});
  return box.SetOffsetMin({left, low}).SetOffsetMax({-right, low + height});
}

// The text starts empty and stays on one line, so a name that is too long ends in an ellipsis
// instead of pushing into its neighbours.
Label& Line(Node& parent, std::string name, TextRole role, float size, float scale, const Color& color) {
  Label& text = Factory::Text(parent, std::move(name), role, "", "", Align::MiddleLeft);
  text.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  return QueltCardFactory::Words(text, size, scale, &color);
}

// A finger finds it though the words beside it keep their room: what it presses reaches over them and the card's edge.
void ReachAround(QueltButton& more, float scale) {
  constexpr float Sign = 26;
  Box& box = *more.node().Get<Box>();
  // The side may differ from the 30 units that the words give up. The box is centred on that
  // strip, 15 units from the right edge, so whatever it has more spreads to both sides.
  const float side = QueltFingerSize::Apart(more.node(), MoreSide * scale);
  Ignored(box);
  box.SetAnchors({1, 0.5f}).SetPivot({0.5f, 0.5f}).SetSize({side, side});
  box.SetAnchoredPosition({-MoreSide / 2 * scale, 0});
  Factory::Size(*more.iconImage, Sign * scale, Sign * scale);
  // The row doesn't count an ignored button, so without this padding the status would run under
  // the icon.
  more.node().parent()->Get<RowLayout>()->SetPadding({0, MoreSide * scale, 0, 0});
}

}  // namespace

// The picture is 150 high and 232 - 2 * 8 = 216 wide, so a card gains about 0.69 in height for
// each unit of width and the picture keeps its proportions. Elsewhere 0: cards keep their height.
float QueltCardFactory::Growth() { return QueltPhoneSize::IsTablet() ? PictureHeight / (CellWidth - 2 * Inset) : 0; }

// Without a theme it returns before anything is added to the parent. Icons and colours set here
// are only a start; the texts stay empty until the page sets them.
QueltCardView* QueltCardFactory::Build(Node& parent, const QueltTheme* theme, float scale, std::string_view addTip,
                                       std::string_view moreTip) {
  if (!theme) return nullptr;
  const auto& colors = theme->palette;
  const auto& metrics = theme->metrics;
  Node& card = Factory::Rect(parent, "Card").node();
  // Nothing is seen of this image, but unlike those from Fill it isn't taken out of pointer hits,
  // so the card can be hit anywhere on its area.
  card.Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  auto& view = card.Add<QueltCardView>();

  // All that is seen hangs below the body, so moving or hiding view.body takes everything along
  // while the card keeps its place.
  Box& body = Factory::Rect(card, "Body");
  Factory::Stretch(body);
  view.body = body;
  Shadow(body, *theme, scale);
  Image& plate = Fill(body, "Plate", colors.surface, metrics.radiusMedium, scale);
  Factory::Stretch(plate.box());
  view.plate = plate;
  Image& edge = Factory::Outline(body, "Edge", ColorRole::None, metrics.radiusMedium * scale, EdgeWidth(1.5f, scale));
  edge.SetColor({0, 0, 0, 0});
  view.edge = edge;

  Box& frame = Factory::Rect(body, "Picture");
  // 224 - 150 - 8 leaves 66 units for the words. The frame is held by its distances to the edges,
  // so in a higher card the picture gets the extra height.
  const float below = (CellHeight - PictureHeight - Inset) * scale;
  frame.Fill(Inset * scale, below, Inset * scale, Inset * scale);
  Image& mat = Fill(frame, "Mat", colors.surfaceSunken, metrics.radiusSmall, scale);
  Factory::Stretch(mat.box());
  // Cuts what lies below the mat to its rounded shape. The photo needs this, since QueltThumbFill
  // lets it reach past the mat.
  mat.node().Add<ShapeMask>();
  view.mat = mat;

  Image& art = Icons::Make(mat, "Art", "view_in_ar", 56 * scale, colors.textMuted);
  Centre(art.box());
  view.art = art;
  Image& photo = Plain(Factory::Panel(mat, "Photo", ColorRole::None, 0));
  Factory::Stretch(photo.box());
  // White leaves the colours of a photo as they are. There is no sprite until the page has one.
  photo.SetSprite(nullptr).SetMode(Image::Mode::Whole).SetColor({1, 1, 1, 1});
  photo.pointerTarget = false;
  photo.node().Add<QueltThumbFill>();
  view.picture = photo;
  Image& folder = Icons::Make(mat, "Folder", "folder_fill", 108 * scale, colors.accent);
  Centre(folder.box(), Vector2{0, 2} * scale);
  view.folderArt = folder;
  // A child of the folder, so that it is hidden along with it.
  Image& folderMark = Icons::Make(folder, "Mark", "view_in_ar", 34 * scale, colors.surfaceSunken);
  Centre(folderMark.box(), Vector2{0, -6} * scale);
  view.folderMark = folderMark;

  Box& kind = Factory::Rect(mat, "Kind");
  kind.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize(Vector2{30, 30} * scale).SetAnchoredPosition(Vector2{8, -8} * scale);
  Color disc = colors.surface;
  disc.a = 0.92f;
  Image& badge = Fill(kind, "Disc", disc, 0, scale);
  badge.SetSprite(QueltSprites::Circle(64)).SetMode(Image::Mode::Whole);
  Factory::Stretch(badge.box());
  view.badge = badge;
  Image& badgeMark = Icons::Make(kind, "Mark", "view_in_ar_fill", 17 * scale, colors.accent);
  Centre(badgeMark.box());
  view.badgeMark = badgeMark;

  Box& track = Factory::Rect(mat, "Track");
  Along(track, false, 0, 0, 0, 5 * scale);
  view.track = track;
  Factory::Stretch(Fill(track, "Back", {0, 0, 0, 0.45f}, 0, scale).box());
  Image& fill = Fill(track, "Fill", colors.accent, 0, scale);
  // Both anchors are at the left edge, so the band has no width yet. Moving the right one to 0.4
  // fills 40 % of the track.
  fill.box().SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetOffsetMin({0, 0}).SetOffsetMax({0, 0});
  view.trackFill = fill;
  view.add = Corner(mat, scale, addTip);

  Label& title = Line(body, "Name", TextRole::Body, 15, scale, colors.textPrimary);
  // The name ends 62 units above the lower edge, just under the picture, which begins at 66.
  Along(title.box(), false, 12 * scale, 12 * scale, 36 * scale, 26 * scale);
  Weight(title, theme->typography.medium);
  view.title = title;
  Box& line = Factory::Rect(body, "Line");
  Along(line, false, 12 * scale, 8 * scale, 10 * scale, 28 * scale);
  Factory::Row(line, 6 * scale);
  view.statusMark = Icons::Make(line, "Mark", "download_done", 15 * scale, colors.textMuted);
  // Small text on a plate is only easy to read in the stronger of the two quiet colours.
  Label& status = Line(line, "Status", TextRole::Caption, 12.5f, scale, colors.textSecondary);
  // The status takes the spare width of the row, which keeps the More button at its right end.
  Factory::Size(status, -1, -1, 1);
  view.status = status;
  view.more = IconButton(line, "More", "more_horiz", MoreSide, moreTip, scale);
  // Comes after IconButton, whose size and place in the row it replaces.
  if (DeviceManager::IsMobile()) ReachAround(*view.more, scale);

  Image& flag = Fill(body, "Chosen", colors.accent, 2, scale);
  Along(flag.box(), true, 14 * scale, 14 * scale, 0, 4 * scale);
  view.flag = flag;
  return &view;
}

// To be called before the plate is made, so that the shadow lies behind it. It reaches 12 units
// out below but only 3 above, as if lit from the top.
void QueltCardFactory::Shadow(Node& body, const QueltTheme& theme, float scale) {
  constexpr int Side = 5, Top = 3, Bottom = 12;
  Box& box = Factory::Rect(body, "Shade");
  box.SetAnchors({0, 0}, {1, 1}).SetOffsetMin(Vector2{-Side, -Bottom} * scale).SetOffsetMax(Vector2{Side, Top} * scale);
  Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  // The sprite is made for scale 1 whatever the scale is, and the multiplier stretches its borders
  // to match the offsets: at scale 1.5 the lower 12 become 18.
  image.SetSprite(QueltSprites::Shadow(Numbers::RoundToInt(theme.metrics.radiusMedium), Side, Top, Bottom));
  image.SetMode(Image::Mode::Sliced).SetMultiplier(1 / scale).SetColor({0, 0, 0, 0.3f});
}

// Takes the radius unscaled and scales it itself. With radius 0 the image keeps the sprite that
// the panel came with, and the caller may set another.
Image& QueltCardFactory::Fill(Node& parent, std::string name, const Color& color, float radius, float scale) {
  Image& image = Plain(Factory::Panel(parent, std::move(name), ColorRole::None, radius * scale));
  image.SetColor(color);
  image.pointerTarget = false;
  if (radius > 0) Rounded(image, radius, scale);
  return image;
}

Image& QueltCardFactory::Plain(Image& image) {
  if (auto* themed = image.node().Get<QueltThemedImage>()) themed->role = ColorRole::None;
  return image;
}

// Sets the place only; the box keeps the size it came with.
void QueltCardFactory::Centre(Box& box, Vector2 offset) {
  box.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition(offset);
  Ignored(box);
}

QueltButton& QueltCardFactory::Corner(Node& mat, float scale, std::string_view tipKey) {
  QueltButton& button = IconButton(mat, "Add", "add", 36, tipKey, scale);
  Box& box = button.node().Need<Box>();
  box.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize(Vector2{36, 36} * scale).SetAnchoredPosition(Vector2{-8, -8} * scale);
  Ignored(box);
  button.background->SetSprite(QueltSprites::Circle(64)).SetMode(Image::Mode::Whole);
  // IconButton would leave the icon at 36 * 0.58, about 21 units. Box and layout size are both
  // set, so that it is 24 whether a layout places it or not.
  button.iconImage->box().SetSize(Vector2{24, 24} * scale);
  Factory::Size(button.iconImage->node(), 24 * scale, 24 * scale);
  button.SetVariant(ButtonVariant::Primary);
  return button;
}

// Sizes below the theme's caption are raised to it before scaling: 12.5 with a caption of 14
// becomes 14 * scale. Without a colour the text keeps the one it has.
Label& QueltCardFactory::Words(Label& text, float size, float scale, const Color* color) {
  // Removed at once, or it could put the theme's size and colour back over those set below.
  if (auto* themed = text.node().Get<QueltThemedText>()) DestroyNow(*themed);
  const float least = QueltThemes::Current()->typography.caption;  // phones have larger ones
  text.SetSize(std::max(size, least) * scale);
  if (color) text.SetColor(*color);
  return text;
}

void QueltCardFactory::Rounded(Image& image, float radius, float scale) {
  // Unlike in Shadow, the scale is already in the sprite, so the multiplier is 1: radius 10 at
  // scale 1.5 needs a sprite of radius 15.
  image.SetSprite(QueltSprites::Rounded(Numbers::RoundToInt(radius * scale)))
      .SetMode(Image::Mode::Sliced)
      .SetMultiplier(1);
}

QueltButton& QueltCardFactory::Button(Node& parent, std::string name, std::string_view labelKey, std::string_view icon,
                                      ButtonVariant variant, float scale, float height, float fontSize) {
  const QueltTheme* theme = QueltThemes::Current();
  QueltButton& button = Factory::Button(parent, std::move(name), labelKey, variant);
  Node& root = button.node();
  Factory::Size(root, -1, height * scale);
  if (auto* row = root.Get<RowLayout>()) {
    // Stays zero for a button without words, so that its icon isn't pushed aside.
    Padding padding;
    if (!labelKey.empty())
      padding = {float(Numbers::RoundToInt(16 * scale)), float(Numbers::RoundToInt(18 * scale)), 0, 0};
    row->SetPadding(padding).SetSpacing(8 * scale);
  }
  Words(*button.label, fontSize, scale);
  if (theme) Weight(*button.label, theme->typography.medium);
  button.label->node().SetActive(!labelKey.empty());
  if (!icon.empty()) {
    // The label's size has been through Words and holds the scale already. That is why the icon is
    // made after the words.
    const float size = labelKey.empty() ? fontSize * scale : button.label->format().size;  // as large as its words
    Image& image = Icons::Make(root, "Icon", icon, size + 4 * scale, {1, 1, 1, 1});
    // First in the row, so that the icon stands before the words.
    image.node().SetIndex(0);
    button.iconImage = image;
  }
  float radius = theme ? theme->metrics.radiusMedium : 10;
  for (Image* image : root.AllBelow<Image>()) {
    // The icon would lose its picture to a rounded plate, and an image without a sprite is meant
    // to stay plain.
    if (image == button.iconImage.Get() || !image->sprite()) continue;
    Rounded(*image, radius, scale);
    if (image != button.outline.Get()) continue;
    // Replaces the sprite that Rounded has just set with a hollow one, so that the background
    // shows through.
    image->SetSprite(QueltSprites::RoundedOutline(Numbers::RoundToInt(radius * scale), EdgeWidth(1, scale)))
        .SetFillsCenter(false);
  }
  // Last, when label, icon and outline are all in place.
  button.Restyle();
  return button;
}

QueltButton& QueltCardFactory::IconButton(Node& parent, std::string name, std::string_view icon, float side,
                                          std::string_view tipKey, float scale) {
  // Half the side as font size only gives the icon its first size: for 30 at scale 1 that is 15 +
  // 4 = 19, replaced below by 30 * 0.58 = 17.4.
  QueltButton& button = Button(parent, std::move(name), "", icon, ButtonVariant::Ghost, scale, side, side * 0.5f);
  Node& root = button.node();
  // The fitter would shrink the button to its content and undo the fixed square.
  if (auto* fitter = root.Get<ContentFitter>()) {
    fitter->SetWidth(ContentFitter::Free).SetHeight(ContentFitter::Free);
    fitter->SetEnabled(false);
  }
  Factory::Size(root, side * scale, side * scale);
  root.Need<Box>().SetSize(Vector2{side, side} * scale);
  if (button.outline) button.outline->SetEnabled(false);
  // The reference goes too, so that code working through button.outline no longer reaches the
  // image.
  button.outline = nullptr;
  float size = side * 0.58f * scale;
  button.iconImage->box().SetSize({size, size});
  Factory::Size(button.iconImage->node(), size, size);
  if (!tipKey.empty()) root.Need<QueltTooltipTarget>().SetKey(tipKey);
  if (auto* lock = root.Get<QueltPressLock>()) lock->cooldown = 0;
  return button;
}

}  // namespace Quelt::UI
