/*
 * Turns the blocks of a sheet into interface nodes below a column. Draw picks a method by the type
 * of the block, the method gets its words from Say in the language given at construction, and
 * Words makes labels of them with the highlight marked. Whether something is read from the right
 * is judged from the words themselves, so one sheet can hold both directions. The purpose decides
 * whether pictures are fetched, whether they grow with the page and whether a click opens them.
 */
#include "app/activity/documents/DocBlocks.h"

#include "app/activity/items/QueltItems.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/space/pictures/QueltPictureViewer.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/text/RightToLeft.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltIconSprites, UI::QueltLoc, UI::QueltSprites;

namespace {

constexpr Color White{1, 1, 1}, HeaderCell{0.90f, 0.92f, 0.94f}, StepColour{0.13f, 0.55f, 0.66f},
    NoPicture{0.90f, 0.90f, 0.88f};

// A plate lets clicks through unless its caller changes that. With radius 0 it stays a plain
// rectangle, else the sprite is sliced so that its corners keep their shape at any size.
Image& Plate(Node& parent, std::string name, Color colour, int radius = 0) {
  Image& plate =
      Factory::Rect(parent, std::move(name)).node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  if (radius) plate.SetSprite(QueltSprites::Rounded(radius)).SetMode(Image::Mode::Sliced);
  plate.SetColor(colour);
  return plate;
}

Box& Column(Node& parent, std::string name, float spacing) {
  Box& column = Factory::Rect(parent, std::move(name));
  Factory::Column(column, spacing);
  Factory::Size(column, -1, -1, 1);
  return column;
}

// What is read from the right begins there: the first thing of a row is added last.
template <class First, class Second>
void InOrder(bool fromRight, First first, Second second) {
  if (!fromRight) first();
  second();
  if (fromRight) first();
}

}  // namespace

Box* DocBlocks::Draw(Node& column, const SheetBlock& block) const {
  if (block.t == SheetBlock::Heading) return &Heading(column, block);
  if (block.t == SheetBlock::Text) return &Paragraph(column, block);
  if (block.t == SheetBlock::Picture) return &Picture(column, block);
  if (block.t == SheetBlock::Table) return &Table(column, block);
  if (block.t == SheetBlock::Steps) return &Steps(column, block);
  if (block.t == SheetBlock::Callout) return &Callout(column, block);
  if (block.t == SheetBlock::ItemProps) return &ItemProps(column, block);
  // Nothing has been added to the column by now, so a caller can pass over the null and go on with
  // the next block.
  return nullptr;
}

Label& DocBlocks::Words(Node& parent, std::string_view words, const Style& style) const {
  Label& label = Factory::Rect(parent, "Text").node().Add<Label>([](Label& made) { made.pointerTarget = false; });
  const UI::QueltTheme* theme = UI::QueltThemes::Current();
  // Without a theme, or a regular font in it, the label keeps the font it was made with.
  if (theme && theme->typography.regular) label.SetFont(*theme->typography.regular);
  label.SetSize(style.size).SetBold(style.bold).SetItalic(style.italic).SetText(DocPages::Rich(words, highlight_));
  label.SetColor(style.colour);
  // Judged from the bare words, not from what Rich makes of them. Callers that need another
  // alignment, such as captions and step numbers, set it afterwards.
  if (RightToLeft::Begins(words)) label.SetAlign(AlignX::Right, AlignY::Top);
  Factory::Size(label, -1, -1, 1);
  return label;
}

Box& DocBlocks::Heading(Node& column, const SheetBlock& block) const {
  Box& heading = Column(column, "Heading", 8);
  if (block.picture) Art(heading, *block.picture, 190);
  // A heading without words shows a general one in its place, so that the block can still be seen.
  Words(heading, Say(block.text, QueltLoc::Get("docs.block.heading")), {.size = 32, .bold = true});
  Factory::Size(Plate(heading, "Rule", DocPages::Rule), -1, 2, 1);
  return heading;
}

Box& DocBlocks::Paragraph(Node& column, const SheetBlock& block) const {
  return Words(column, Say(block.text), {}).SetLineSpacing(8).box();
}

Box& DocBlocks::Picture(Node& column, const SheetBlock& block) const {
  Box& picture = Column(column, "PictureBlock", 6);
  // A picture that has no link in this language still gets its plate, at the same height.
  Image& art = Art(picture, block.PictureIn(language_).value_or(""), 250);
  const std::string caption = Say(block.caption);
  if (!caption.empty()) {
    Words(picture, caption, {.size = 17, .colour = DocPages::InkSoft, .italic = true})
        .SetAlign(AlignX::Center, AlignY::Top);
  }
  // The block then keeps its own height, 250 for the art and the caption below it, which is what
  // measuring is to find out.
  if (purpose_ == Measured) return picture;
  // Pictures alone take the height that is left on their page.
  Factory::Size(picture, -1, -1, -1, 1);
  // The art has to grow together with its block, or the height gained would stay empty.
  Factory::Size(art, -1, -1, -1, 1);
  return picture;
}

Image& DocBlocks::Art(Node& parent, const std::string& link, float height) const {
  Image& art = Plate(parent, "Picture", NoPicture);
  Factory::Size(art, -1, height, 1);
  // The plate has its height before the picture is there, so the words around it don't jump when
  // it arrives.
  if (purpose_ != Measured && !link.empty()) Show(link, Ref(art), purpose_ == Read).Forget();
  return art;
}

// Static, with the link taken by value, since the fetch can outlast the DocBlocks that began it.
// It must not touch members.
Task<> DocBlocks::Show(std::string link, Ref<Image> art, bool opens) {
  const Own<Sprite> picture = co_await CreatorPictures::GetFor(link, art);
  // The sheet may have been closed during the wait, so the art is checked before it is used. If
  // there is no picture, the empty plate stays.
  if (!picture || !art) co_return;
  // The colour tints the sprite, so the grey of the empty plate has to give way to white.
  art->SetSprite(picture).SetKeepsAspect(true).SetColor(White);
  if (!opens) co_return;
  // Plates ignore the pointer, so it is turned on here, once there is a picture to open.
  art->pointerTarget = true;
  // The listener holds the picture itself, so it is still there when the click comes.
  art->node().Add<::Button>([](::Button& made) { made.tinted = false; }).clicked.Listen(art.Get(), [picture] {
    QueltPictureViewer::Show(picture);
  });
}

Box& DocBlocks::Table(Node& column, const SheetBlock& block) const {
  // The grid lines are this plate showing through: the column leaves a margin of 1 and gaps of 1
  // between rows, and the rows leave gaps of 1 between cells.
  Image& table = Plate(column, "Table", DocPages::Rule, 8);
  Factory::Column(table, 1, {1, 1, 1, 1});
  Factory::Size(table, -1, -1, 1);
  // One direction is found for the whole table. If each row chose its own, the cells of one column
  // could end up on different sides.
  std::string all;
  for (const auto& cells : block.rows) {
    for (const LocText& cell : cells) all += Say(cell) + " ";
  }
  const bool fromRight = RightToLeft::Begins(all);
  for (size_t at = 0; at < block.rows.size(); ++at) {
    // Only the first row can be a header, and only if the block says so.
    const bool header = block.header && at == 0;
    Box& row = Factory::Rect(table, "Row");
    Factory::Row(row, 1).SetExpand(false, false);
    Factory::Size(row, -1, -1, 1, 0);  // no higher than its words
    const std::vector<LocText>& cells = block.rows[at];
    for (size_t i = 0; i < cells.size(); ++i) {
      Image& cell = Plate(row, "Cell", header ? HeaderCell : White);
      Factory::Column(cell, 0, {12, 12, 8, 8});
      // All columns are equally wide, whatever stands in them, and cells as high as their row.
      Factory::Size(cell, 0, -1, 1, 1).SetMinWidth(10);
      // Read from the right, the cells are added in reverse: of three, i = 0 takes cells[2] and i
      // = 2 takes cells[0], so the first one stands at the right edge.
      Words(cell, Say(cells[fromRight ? cells.size() - 1 - i : i]), {.size = 18, .bold = header});
    }
  }
  return table.box();
}

Box& DocBlocks::Steps(Node& column, const SheetBlock& block) const {
  Box& steps = Column(column, "Steps", 8);
  for (size_t i = 0; i < block.items.size(); ++i) {
    // The direction is found for each step, so a list in two languages has its numbers on both
    // sides.
    const std::string words = Say(block.items[i]);
    Box& row = Factory::Rect(steps, "Step");
    Factory::Row(row, 12, {}, Align::UpperLeft);
    Factory::Size(row, -1, -1, 1);
    InOrder(
        RightToLeft::Begins(words),
        [&] {
          Image& number = Plate(row, "Number", StepColour);
          number.SetSprite(QueltSprites::Circle(64));
          // The minimum keeps the circle round when long words press on the row.
          Factory::Size(number, 32, 32, 0).SetMinWidth(32);
          Label& label = Words(number, std::to_string(i + 1), {.size = 17, .colour = White, .bold = true});
          label.SetAlign(AlignX::Center, AlignY::Middle).SetWrap(false);
          // The plate doesn't lay out what is in it, so the label is spread over the circle and
          // centres its number there.
          Factory::Stretch(label.box());
        },
        [&] { Factory::Size(Words(row, words, {}).SetMargins({.top = 3}), 0, -1, 1); });  // beside its number
  }
  return steps;
}

Box& DocBlocks::Callout(Node& column, const SheetBlock& block) const {
  // A tone other than these two, an empty one included, gets the blue colour and the info sign.
  const bool warns = block.tone == "warning", tip = block.tone == "tip";
  const Color tone = warns ? Color{0.93f, 0.55f, 0.10f} : tip ? Color{0.20f, 0.62f, 0.35f} : Color{0.13f, 0.50f, 0.75f};
  Image& callout = Plate(column, "Callout", tone.WithAlpha(0.12f), 10);
  Factory::Row(callout, 12, {16, 16, 12, 12}, Align::UpperLeft);
  Factory::Size(callout, -1, -1, 1);
  const std::string words = Say(block.text);
  InOrder(
      RightToLeft::Begins(words),
      [&] {
        Image& icon = QueltIconSprites::Make(callout, "Icon", warns ? "warning" : tip ? "lightbulb" : "info", 28, tone);
        Factory::Size(icon, 28, 28, 0).SetMinWidth(28);
      },
      [&] { Factory::Size(Words(callout, words, {}), 0, -1, 1); });
  return callout.box();
}

Box& DocBlocks::ItemProps(Node& column, const SheetBlock& block) const {
  Box& list = Column(column, "ItemProps", 4);
  // A block without an item and an item that isn't known end the same way: a line that says so, in
  // a list that is returned like any other.
  const QueltItems::Typed item = block.item ? QueltItems::Known(*block.item) : nullptr;
  if (!item) {
    Words(list, QueltLoc::Get("docs.block.itemProps.none"), {.size = 18, .colour = DocPages::InkSoft, .italic = true});
    return list;
  }
  Words(list, item->Name(), {.size = 23, .bold = true});
  for (const ItemProperty* property : DocPages::Shown(block, *item)) {
    Box& row = Factory::Rect(list, "Prop");
    Factory::Row(row, 8);
    Factory::Size(row, -1, 26, 1);
    // The key stands in where a property has no name to show.
    const std::string name = Say(property->name, property->key);
    // The name decides for the whole row, even if its value runs the other way.
    const bool fromRight = RightToLeft::Begins(name);
    InOrder(
        fromRight,
        [&] {
          Label& label = Words(row, name, {.size = 19, .colour = DocPages::InkSoft});
          Factory::Size(label.SetWrap(false).SetOverflow(Overflow::Ellipsis), 0, 24, 1);
        },
        [&] {
          // The value keeps to the side away from its name. Both start from width 0 with an equal
          // share, so each gets half of the row and is cut with an ellipsis there.
          Label& value = Words(row, property->Words(property->value), {.size = 19, .bold = true});
          value.SetAlign(fromRight ? AlignX::Left : AlignX::Right, AlignY::Top).SetWrap(false);
          Factory::Size(value.SetOverflow(Overflow::Ellipsis), 0, 24, 1);
        });
  }
  return list;
}

}  // namespace Quelt::Creator
