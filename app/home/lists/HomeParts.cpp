/*
 * Builds the heads, card lists, sheets and dialogs that home's panels are put together from, and
 * fits them to the room there is. The builders run once and attach small components, which do the
 * fitting later, in OnLateFrame or OnResized. Three of these remember the last Layout::Arranged()
 * and measure only after it has changed. RoomForSheet narrows what lies beside an open sheet, and
 * CardGrid then chooses its columns anew. Some parts are found again by their child names, such as
 * "Title" and "End", so those names have to stay the same on both sides.
 */
#include "app/home/lists/HomeParts.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLitGround.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/questions/QuestionCard.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "base/Numbers.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/Searches.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

constexpr float BesideCards = 16;  // there lists have their bar, clear of the cards that grow under the pointer

Color Of(ColorRole role) { return QueltThemes::Current()->Resolve(role); }

// A picture behind round corners, with something in its place until it is there.
struct Framed {
  Image& cover;
  Node& placeholder;
};
Framed FillFrame(Image& frame, float iconSize) {
  frame.pointerTarget = false;
  frame.node().Add<ShapeMask>();
  Node& placeholder = Factory::Rect(frame, "Placeholder");
  Factory::Stretch(*placeholder.Get<Box>());
  Quelt::Creator::LitStage::Under(placeholder);  // a dark one would look like a hole
  Image& icon = QueltIconSprites::Make(placeholder, "Icon", "public", iconSize, Quelt::Creator::LitStage::Ink);
  icon.box().SetAnchors({0.5f, 0.5f});
  Box& picture = Factory::Rect(frame, "Cover");
  Factory::Stretch(picture);
  // Off at first, so that the placeholder, made before it, is what people see until a picture is
  // there.
  Image& cover = picture.node().Add<Image>([](Image& made) {
    made.pointerTarget = false;
    made.SetEnabled(false);
  });
  return {cover, placeholder};
}

// The round buttons of a sheet lie on its picture. On phones the picture is low, and they stand beside it.
struct Signs {
  float size, apart, inset;
  static Signs Now() {
    if (QueltPhoneSize::IsPhone()) return {66, 10, HomeParts::SheetInset};
    return {QueltPhoneSize::IsTablet() ? 45.0f : 34.0f, 8, 32};
  }
  // Room for two signs: 2 * (66 + 10) = 152 on phones. Elsewhere they lie on the picture, which
  // then keeps its full width.
  static float BesideCover() { return QueltPhoneSize::IsPhone() ? 2 * (Now().size + Now().apart) : 0; }
};

// Under fingers, questions are larger than the home screen is. It is only known once one is asked how large that is.
class AsLargeAsQuestions final : public Component {
 public:
  void OnEnable() override {
    // Taken anew whenever it wakes, relative to its own canvas: a growth of 1.5 on a canvas that
    // is already at 1.2 gives a scale of 1.25.
    node().SetLocalScale(One * (QueltPhoneSize::Growth() / QueltPhoneSize::Of(*Canvas::Of(node()))));
  }
};

// In a low sheet its picture is smaller, so that there is room for words. Where few are said, it is whole, and a sheet
// that has nothing to scroll ends with them.
class CoverGivesWay final : public Component {
 public:
  Ref<Node> top;  // with the picture
  void OnLateFrame() override {
    constexpr float Others = 340, Least = 64;  // a title of two lines, some words, two ways in
    // Without a new layout since the last look, the sizes below would come out the same.
    if (std::exchange(*seen_, Layout::Arranged()) == Layout::Arranged()) return;
    const float whole = std::round((node().Get<Box>()->width() - Signs::BesideCover()) * HomeParts::CoverShare);
    Box& sheet = *node().parent()->Get<Box>();
    // Measured on the sheet's parent, not on the sheet: its own height is changed at the end, and
    // would feed back into the next measurement.
    const float page = sheet.node().parent()->Get<Box>()->height() - HomeParts::SheetTop - HomeParts::Margin;
    const float room = page - 2 * HomeParts::SheetInset;
    bool scrolls = false;
    float left = room;
    // Takes from the room what each visible part besides the picture needs, with one spacing each.
    // What is left could go to the picture; it may fall below zero.
    for (Node* part : node().children()) {
      if (part == top.Get() || !part->active()) continue;
      const auto* words = part->Get<ScrollView>();
      scrolls |= words != nullptr;
      const float high = Layout::Preferred(*part->Get<Box>(), 1);  // of words, the least that they get
      left -= node().Get<ColumnLayout>()->spacing() + (words ? std::max(words->content()->height(), high) : high);
    }
    // The picture's fair share, even if the words would like it all: of a room of 900 it is 297,
    // of 500 only 160, since Others keeps its 340.
    const float least = std::min(room * 0.33f, room - Others);
    const float high = std::clamp(std::max(least, left), Least, std::max(whole, Least));
    Factory::Size(*top, -1, high);
    // Height that neither picture nor words use lifts the sheet's lower edge: with 500 left and a
    // picture of 300, by 200. Where words scroll there is none to give away.
    const float spare = scrolls ? 0 : std::max(std::floor(left - high), 0.0f);
    sheet.SetOffsetMin({sheet.offsetMin().x, HomeParts::Margin + spare});
  }

 private:
  Live<uint32_t> seen_;
};

// Beside the sheet of a small window, what the page is called comes before a search that nobody uses.
class SearchGivesWay final : public Component {
 public:
  Ref<TextField> field;
  Ref<Node> search;
  void OnLateFrame() override {
    constexpr float Name = TitleFirst::Most;  // longer names of spaces are cut
    if (std::exchange(*seen_, Layout::Arranged()) == Layout::Arranged()) return;
    // The field is never narrower than its placeholder text, so that the hint can be read whole.
    const float least = field->placeholder()->node().Get<Label>()->Preferred().x + 62;  // and the icon
    Factory::Size(*search).SetMinWidth(least);
    float needs = least;
    // Adds up the least width of the whole row, with the search counted from the start even while
    // it is hidden. Otherwise hiding it would make room, and it would come and go.
    for (Node* part : node().children()) {
      if (part == search.Get() || !part->active()) continue;
      const Node* title = part->Child("Title");
      float wide = title ? std::min(title->Get<Label>()->Preferred().x, Name) : Layout::Wants(*part->Get<Box>(), 0).min;
      if (part->Get<QueltButton>() && part->Get<RowLayout>()) {  // the way back keeps all of its word
        wide = part->Get<RowLayout>()->Wants(0).preferred;
        Factory::Size(*part).SetMinWidth(wide);
      }
      needs += wide + node().Get<RowLayout>()->spacing();
    }
    const float room = node().Get<Box>()->width();
    // A search in use stays, however tight it is: hiding it would leave the list filtered by words
    // that nobody sees.
    search->SetActive(needs <= room || !field->text().empty() || field->typing());
    // So does the choice of devices, as long as nobody has chosen one.
    constexpr float Devices = 200;
    Node* devices = node().Child("Platforms");
    if (!devices) return;
    // The row without the search. A hidden choice was skipped in the sum, so its 200 are added
    // here: needs of 500 with a least of 200 make 300 + 200 = 500, and it returns only if that
    // fits.
    const float others = needs - least + (devices->active() ? 0 : Devices);
    devices->SetActive(others <= room || devices->Get<DropDown>()->value() > 0);
  }

 private:
  Live<uint32_t> seen_;
};

// On phones, two lines say more than one of larger letters.
void MakeRoomForTwoLines(Label& title) {
  title.node().Get<QueltThemedText>()->keepAuthoredSize = true;
  title.SetSize(QueltPhoneSize::Letters(0));
}

}  // namespace

namespace HomeParts {

// Makes the row along a panel's top edge. It stretches with the panel's width, less Margin on both
// sides, while its height stays HeadHeight.
Box& Head(Node& panel) {
  Box& head = Factory::Rect(panel, "Head");
  head.node().SetIndex(0);  // the keys come to it before the cards
  head.SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetOffsetMin({Margin, -HeadTop - HeadHeight})
      .SetOffsetMax({-Margin, -HeadTop});
  Factory::Row(head, 12);
  return head;
}

// An empty key means that the title is a name people gave, which the caller sets on the label
// returned. This decides about two lines here, and through isOurs how much width TitleFirst asks
// for.
Label& Heading(Node& head, std::string name, std::string_view key, const Ref<Node>& content, std::string_view one,
               std::string_view many) {
  Box& row = Factory::Rect(head, std::move(name));
  Factory::Row(row, 16);
  Factory::Size(row, -1, HeadHeight, 1);
  // Names that people gave may be long. Under fingers, where rows are full of buttons, they have two lines.
  const bool twoLines = key.empty() && DeviceManager::IsMobile();
  Label& title =
      Factory::Text(row, "Title", twoLines ? TextRole::Subheading : TextRole::Title, key, "", Align::MiddleLeft);
  title.SetWrap(twoLines).SetMaxLines(twoLines ? 2 : 1).SetOverflow(Overflow::Ellipsis);
  if (twoLines && QueltPhoneSize::IsPhone()) MakeRoomForTwoLines(title);
  Label& count = Factory::Text(row, "Count", TextRole::Body, "", "", Align::MiddleLeft);
  count.SetWrap(false);
  count.node().Add<QueltCountLabel>([&](QueltCountLabel& counter) {
    counter.content = content;
    counter.oneKey = one;
    counter.manyKey = many;
  });
  row.node().Add<TitleFirst>([&](TitleFirst& fit) {
    fit.title = title;
    fit.count = count;
    fit.isOurs = !key.empty();
  });
  return title;
}

TextField& Search(Node& head, std::string_view placeholderKey) {
  QueltFieldRefs field = Factory::Field(head, "Search", "", placeholderKey, false, 0xEF7A);
  field.input.node().Add<Searches>();
  field.root.node().Child("Label")->SetActive(false);
  // No share of spare width goes to the field: it wants 352, and SearchGivesWay sets the least
  // that it may shrink to.
  Factory::Size(field.root, -1, HeadHeight, 0).SetPreferredWidth(352);
  head.Add<SearchGivesWay>([&](SearchGivesWay& fit) {
    fit.field = field.input;
    fit.search = field.root.node();
  });
  return field.input;
}

DropDown& Choice(Node& head, std::string name, float least) {
  const float words = QueltPhoneSize::IsPhone() ? 30 : 0;  // which are larger there
  DropDown& choice = Factory::Dropdown(head, std::move(name));
  Factory::Size(choice.node(), 212 + words, HeadHeight).SetMinWidth(least + words);
  return choice;
}

// Finds how many cards of the least width fit, then widens them to fill the row. Gap is added to
// the room because n cards have only n - 1 gaps: with a Gap of 20, a room of 1000 holds 1020 /
// 320, so 3 cards of 1020 / 3 - 20 = 320. A room too small for one card still gets one column.
float CardWidth(float room) {
  constexpr float Narrowest = 300, ForFingers = 360;  // on phones, fewer are larger
  const float least = DeviceManager::IsMobile() ? ForFingers : Narrowest;
  const int columns = std::max(1, static_cast<int>((room + Gap) / (least + Gap)));
  return (room + Gap) / static_cast<float>(columns) - Gap;
}

ScrollView& Cards(Node& parent, std::string name, float wordsHeight) {
  ScrollView& list = Factory::ScrollView(parent, std::move(name));
  // The list reaches 12 further out at the left and the top, and the grid's padding takes the 12
  // back. Cards still begin at Margin and ListTop, but can grow under the pointer without being
  // cut at the edge.
  list.node().Get<Box>()->Fill(Margin - 12, 0, Margin - BesideCards, ListTop - 12);
  Node& content = list.content()->node();
  content.Add<GridLayout>().SetSpacing({Gap, Gap}).SetPadding({12, BesideCards - 2, 12, Fade});
  content.Add<CardGrid>([&](CardGrid& grid) { grid.wordsHeight = wordsHeight; });
  FadeOut(list, Fade);
  return list;
}

void FadeOut(ScrollView& list, float height) {
  // CardGrid::FadeIfMore looks for this child by its name to switch it off.
  Box& end = Factory::Rect(list, "End");
  end.SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({0, 0}).SetOffsetMax({-12, height});
  end.node().Add<Gradient>([](Gradient& gradient) {
    // The clear end is the ground's own colour with no alpha. Another colour there would tint the
    // middle of the fade.
    Color ground = Of(ColorRole::Background), clear = ground;
    clear.a = 0;
    gradient.pointerTarget = false;
    gradient.SetColor(clear);
    gradient.SetFrom(ground);
  });
}

// Builds what stands in a list's place when it has no cards to show. The state is not passed once
// but asked for through now, so the caller's function has to stay valid as long as the panel.
ListMessage& BuildMessage(Node& parent, std::function<ListMessage::State()> now, Action<> loadAgain) {
  Box& place = Factory::Rect(parent, "Message");
  place.Fill(Margin, 0, Margin, ListTop);
  Box& message = Factory::Rect(place, "Words");
  message.SetAnchors({0.5f, 0.7f}).SetSize({560, 240});
  Factory::Column(message, 16, {}, Align::MiddleCenter).SetExpand(false, false);
  Image& plate = Factory::Panel(message, "Plate", ColorRole::SurfaceRaised, 20);
  Quelt::Creator::LitStage::Paint(plate, 20);
  Factory::Size(plate, 72, 72, 0, 0);
  Image& icon = QueltIconSprites::Make(plate, "Icon", "meeting_room", 36, Quelt::Creator::LitStage::Ink);
  icon.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});
  Label& title = Factory::Text(message, "Title", TextRole::Heading, "", "", Align::MiddleCenter);
  Label& body = Factory::Text(message, "Body", TextRole::Body, "", "", Align::UpperCenter);
  QueltButton& again =
      Factory::Button(message, "Again", "browse.again", ButtonVariant::Primary, ControlSize::Medium, 0xE5D5);
  again.clicked.Listen(std::move(loadAgain));
  // Sits on the outer place and is given the inner column as its message, so that the column can
  // be switched off while this stays awake.
  return place.node().Add<ListMessage>([&](ListMessage& words) {
    words.now = std::move(now);
    words.message = message.node();
    words.again = again.node();
    words.title = title;
    words.body = body;
    words.icon = icon;
  });
}

Card BuildCard(Node& parent, std::string name, float wordsHeight) {
  Image& plate = Factory::Panel(parent, std::move(name), ColorRole::Surface, 12);
  Node& node = plate.node();
  Image& frame = Factory::Panel(node, "Frame", ColorRole::SurfaceSunken, 8);
  // The words get a strip of fixed height at the bottom, and the picture takes the rest of the
  // cell. CardGrid counts on the same wordsHeight when it sets the cell's height.
  frame.box().Fill(CardInset, wordsHeight, CardInset, CardInset);
  Framed picture = FillFrame(frame, 40);

  Label& title = Factory::Text(node, "Title", TextRole::Subheading, "", "", Align::UpperLeft);
  const bool phone = QueltPhoneSize::IsPhone();
  if (phone) MakeRoomForTwoLines(title);
  const float Line = phone ? 26 : 25;
  // Two lines need 14 above them and their own height: with lines of 25 that is 64, so a strip of
  // 63 gets one line and one of 64 gets two.
  const int lines = wordsHeight < 14 + 2 * Line ? 1 : 2;
  const float height = static_cast<float>(lines) * Line;
  title.SetTags(false).SetOverflow(Overflow::Ellipsis).SetMaxLines(lines).SetWrap(lines > 1);
  // The title hangs 14 below the picture: in a strip of 90 with two lines of 25 it spans from 76
  // down to 26, measured from the card's lower edge.
  title.box()
      .SetAnchors({0, 0}, {1, 0})
      .SetPivot({0, 1})
      .SetOffsetMin({CardInset, wordsHeight - 14 - height})
      .SetOffsetMax({-CardInset, wordsHeight - 14});

  node.Add<Button>([&](Button& button) {
    button.target = plate;
    button.tinted = false;
  });
  QueltCardFeel::On(node, &plate, nullptr);
  return {node, picture.cover, picture.placeholder, title};
}

// Adds a line of 20 in height, with bottom counted from the card's lower edge. It ends 44 before
// the right edge, and longer words are cut there with an ellipsis.
Label& IconLine(Node& parent, std::string name, std::string_view icon, float bottom) {
  Box& line = Factory::Rect(parent, std::move(name));
  line.SetAnchors({0, 0}, {1, 0}).SetPivot({0, 0}).SetOffsetMin({CardInset, bottom}).SetOffsetMax({-44, bottom + 20});
  Factory::Row(line, 8);
  Factory::Size(QueltIconSprites::Make(line, "Icon", icon, 18, Of(ColorRole::TextSecondary)).node(), 18, 18);
  Label& label = Factory::Text(line, "Words", TextRole::BodySmall, "", "", Align::MiddleLeft);
  label.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  label.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  return label;
}

// Counts places from the sheet's right edge, 0 being the corner. With signs of 34, 8 apart and 32
// in, place 1 lies at -32 - 42 = -74. On phones only places 0 and 1 are clear of the picture, as
// BesideCover leaves room for two.
void PlaceSign(QueltButton& button, int fromRight) {
  const auto [size, apart, inset] = Signs::Now();
  Box& box = *button.node().Get<Box>();
  box.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({size, size});
  box.SetAnchoredPosition({-inset - (size + apart) * static_cast<float>(fromRight), -inset});
}

// Builds the details at the panel's right edge, over its full height below SheetTop. The width set
// here is a first one: RoomForSheet moves the left edge later, and CoverGivesWay the lower one.
Sheet BuildSheet(Node& panel) {
  Image& plate = Factory::Panel(panel, "Details", ColorRole::Surface, 20);
  Node& node = plate.node();
  plate.box()
      .SetAnchors({1, 0}, {1, 1})
      .SetPivot({1, 1})  // it may change its size while it slides in
      .SetOffsetMin({-Margin - SheetWidth, Margin})
      .SetOffsetMax({-Margin, -SheetTop});
  Factory::Outline(node, "Edge", ColorRole::Border, 20);
  node.Add<QueltSlideIn>([](QueltSlideIn& slide) { slide.distance = 32; });

  Box& column = Factory::Rect(node, "Column");
  Factory::Stretch(column, SheetInset);
  Factory::Column(column, 16);
  Box& top = Factory::Rect(column, "Top");
  Image& frame = Factory::Panel(top, "Frame", ColorRole::SurfaceSunken, 14);
  frame.box().Fill(0, 0, Signs::BesideCover(), 0);
  // Top is given no height here. CoverGivesWay sets it, and the frame inside follows.
  column.node().Add<CoverGivesWay>([&](CoverGivesWay& fit) { fit.top = top.node(); });
  Framed picture = FillFrame(frame, 56);
  frame.node().Add<QueltCoverPlaceholder>([&](QueltCoverPlaceholder& keeper) {
    keeper.cover = picture.cover;
    keeper.mark = picture.placeholder;
  });
  Image& loading = Factory::Panel(frame, "Loading", ColorRole::SurfaceSunken, 0);  // over the placeholder
  loading.pointerTarget = false;
  loading.box().SetAnchors({0.5f, 0.5f}).SetSize({64, 64});
  Image& spinner = QueltIconSprites::Make(loading, "Spinner", "autorenew", 36, Of(ColorRole::Accent));
  spinner.box().SetAnchors({0.5f, 0.5f});
  spinner.node().Add<QueltSpinner>();
  loading.node().SetActive(false);

  Label& title = Factory::Text(column, "Title", TextRole::Heading, "", "", Align::UpperLeft);
  title.SetTags(false).SetOverflow(Overflow::Ellipsis).SetMaxLines(3);

  QueltButton& close =
      Factory::IconButton(node, "Close", 0xE5CD, "common.close", ControlSize::Small, ButtonVariant::Secondary);
  PlaceSign(close, 0);
  return {node, column, picture.cover, loading, title, close};
}

// Returns the card, to which the caller adds its content. What sleeps is the veil around it, so
// that is the node to wake when the dialog is to open; waking the card alone shows nothing.
Box& BuildDialog(Node& panel, std::string name, std::string_view titleKey) {
  Image& scrim = QueltDialogFrame::Veil(panel, std::move(name));
  Box& card = QuestionCard::Make(scrim, "Card");
  card.node().Add<AsLargeAsQuestions>();
  card.node().Add<QueltAppear>();
  QuestionCard::Title(card, titleKey);
  scrim.node().SetActive(false);
  return card;
}

}  // namespace HomeParts

void CardGrid::OnResized() {
  auto* grid = node().Get<GridLayout>();
  Box* box = node().Get<Box>();
  if (!grid || !box) return;
  float room = box->width() - grid->padding().Along(0), gap = HomeParts::Gap;
  // Before the first layout there is no real width yet, and columns made from it would be wrong.
  if (room < 10) return;
  const auto* list = node().Above<ScrollView>();
  // The usual width comes from the whole page, not from the list, which an open sheet makes
  // narrower. So cards keep about the same size when a sheet opens, and there are just fewer in a
  // row.
  const float page = list ? list->node().parent()->Get<Box>()->width() - 2 * HomeParts::Margin : room;
  const float usual = HomeParts::CardWidth(page);
  // Rounds to the nearest count, so cards may get a little narrower than usual: with a Gap of 20,
  // a usual width of 320 and a room of 900, 920 / 340 = 2.7 gives 3 columns of about 287.
  const int columns = std::max(1, Numbers::RoundToInt((room + gap) / (usual + gap)));
  float width = (room + gap) / static_cast<float>(columns) - gap;
  const float height = std::round(10 + (width - 20) * HomeParts::CoverShare + wordsHeight);
  // Has to come before the grid is changed: it reads the old column count and the old cell height
  // from it.
  if (list) Hold(*grid, columns, height);
  grid->SetColumns(columns).SetCell({width, height});
  // A shelf is as high as its header and one row of cards, so it follows their height.
  if (shelf) shelf->SetOffsetMax({0, shelf->offsetMin().y + ShelfHeader + height});
  if (list) FadeIfMore(*list, *grid);
}

// Whoever has scrolled away from the chosen card keeps the first one in view.
void CardGrid::Hold(GridLayout& grid, int columns, float height) {
  const int before = grid.ColumnCount();
  // With the same number of columns each card stays in its row, and the scroll position is left
  // alone.
  if (before == columns) return;
  Box& box = *node().Get<Box>();
  const Vector2 at = box.anchoredPosition();
  const float row = grid.cell().y + HomeParts::Gap, seen = node().Above<ScrollView>()->viewport()->height();
  // By default the first card of the topmost row in sight is held: scrolled by 700 with rows of
  // 300 and 4 columns, that is card 8.
  int place = 0, held = static_cast<int>(at.y / row) * before;
  for (Node* card : node().children()) {
    if (!card->active()) continue;
    if (QueltLitGround::IsBelow(*card)) held_ = Ref<Node>(*card);
    // The upper edge of the card's row as seen from the top of the view. The chosen card replaces
    // the default only if some of its row is in sight.
    const float top = static_cast<float>(place / before) * row - at.y;
    if (card == held_->Get() && top > -row && top < seen) held = place;
    // Only active cards take a place in the grid, so hidden ones are not counted.
    ++place;
  }
  const float was = static_cast<float>(held / before) * row;
  const float is = static_cast<float>(held / columns) * (height + HomeParts::Gap);
  // Scrolls by as much as the held card's row has moved. Card 8 in rows of 300 was at 600; with 3
  // columns and rows of 260 it is at 520, so 700 becomes 620 and the card stays 100 above the
  // view's edge.
  box.SetAnchoredPosition({at.x, std::max(at.y + is - was, 0.0f)});
}

// Where all cards are in sight, the last ones don't fade out.
void CardGrid::FadeIfMore(const ScrollView& list, GridLayout& grid) {
  constexpr float Foot = 12;
  Padding padding = grid.padding();
  // The lower padding is taken off because it is what this method sets. Left in, the last answer
  // would sway the next, and the fade could flicker on and off.
  const float cards = Layout::Preferred(*node().Get<Box>(), 1) - padding.bottom;
  // In a view of 800, cards of 780 with a foot of 12 fit without a fade, and cards of 795 don't.
  const bool more = cards + Foot > list.viewport()->height();
  padding.bottom = more ? HomeParts::Fade : Foot;
  grid.SetPadding(padding);
  if (Node* end = list.node().Child("End")) end->SetActive(more);
}

namespace {
// Fields give way. Buttons are as wide as their words.
float Least(Box& part) {
  const auto wants = Layout::Wants(part, 0);
  return part.node().Get<ContentFitter>() ? wants.preferred : wants.min;
}
}  // namespace

// The width that the other parts of the row leave, even if they take no more than they must.
float TitleFirst::Room() const {
  Node& row = *node().parent();
  const auto* line = row.Get<RowLayout>();
  float room = row.Get<Box>()->width();
  // Parts that MakeRoom has put offstage are still active and count here too. So each decision
  // starts from the full row, and they come back as soon as there is room.
  for (Node* other : row.children()) {
    Box* box = other->Get<Box>();
    if (box && other != &node() && other->active()) room -= Least(*box) + (line ? line->spacing() : 0);
  }
  return std::max(room, 0.0f);
}

// In the smallest windows sorting goes, then loading again.
float TitleFirst::MakeRoom(float room) {
  constexpr float Readable = 260;
  // Our own titles ask for their full width up to Most; names that people gave make do with 260,
  // as they may be cut.
  const float wanted = std::min(title->Preferred().x, isOurs ? Most : Readable);
  // Two rounds over the controls after the heading: drop-downs first, then the others. Each one
  // that goes gives its width and a spacing back: a room of 150 with 260 wanted becomes 374
  // without a drop-down of 212 and a spacing of 12, and the buttons stay.
  for (const bool sorting : {true, false}) {
    for (Node* other : node().parent()->children()) {
      Box* box = other->Get<Box>();
      if (!box || !other->active() || other->index() < node().index() || !other->Get<Control>()) continue;
      if (bool(other->Get<DropDown>()) != sorting) continue;
      const bool away = room < wanted;
      if (away) room += Least(*box) + node().parent()->Get<RowLayout>()->spacing();
      // Touching only what changes spares the row needless new layouts.
      if (box->offstage() == away) continue;
      box->SetOffstage(away);
      // Offstage alone would leave a gap: the row must also pass over its place.
      other->Need<LayoutSize>().SetIgnored(away);
    }
  }
  return room;
}

void TitleFirst::OnLateFrame() {
  if (std::exchange(*seen_, Layout::Arranged()) == Layout::Arranged()) return;
  const float named = title->Preferred().x, both = named + 16 + count->Preferred().x;
  // Title and count are asked for together or the title alone, never half a count: a title of 180
  // and a count of 60 need 256, so with 240 to be had it is 180.
  const float most = std::min(MakeRoom(Room()), Most), wide = both <= most ? both : std::min(named, most);
  Factory::Size(node()).SetMinWidth(wide).SetPreferredWidth(wide);
  // Buttons after it don't give way as fields do: there it has less room than it asked for.
  auto left = [](const Box& box) { return box.node().localPosition().x + box.rect().x; };
  const Box& own = *node().Get<Box>();
  const float gap = node().parent()->Get<RowLayout>()->spacing();
  float room = own.width();
  // Looks at where the parts really lie. The nearest one to the right sets the limit, less the
  // row's spacing.
  for (Node* other : node().parent()->children()) {
    const Box* box = other->Get<Box>();
    if (box && other->active() && left(*box) > left(own)) room = std::min(room, left(*box) - left(own) - gap);
  }
  // The 1 forgives rounding in the layout, which could otherwise hide a count that fits.
  const bool counted = both <= room + 1;
  count->SetEnabled(counted);
  count->node().Need<LayoutSize>().SetIgnored(!counted);  // or its place would be kept
}

void RoomForSheet::OnLateFrame() {
  // A sheet that follows another node opens and closes with it, before anything is measured.
  if (follows && sheet) sheet->SetActive(follows->active());
  bool open = sheet && sheet->active();
  if (std::exchange(open_, open) != open) since_ = Clock::RealTime();
  const bool settled = Clock::RealTime() - since_ > Patience;
  // For the first moments presses go through the sheet to what lies beneath, so a second quick
  // press on a card is not caught by the sheet that the first one opened.
  if (open) sheet->Need<Group>().SetBlocksHits(settled);
  const float page = node().Get<Box>()->width();
  // Room is made only once the sheet has been open for Patience, but given back at once when it
  // closes. A sheet that is open only briefly does not make the cards jump.
  if (open != made_ && (!open || settled))
    Make(open);
  else if (page != page_)
    Make(made_);
}

// Sets the sheet's width and moves the right edges beside it. It records the state and the page
// width that it worked with, by which OnLateFrame knows when to call it again.
void RoomForSheet::Make(bool room) {
  constexpr float Least = 320;  // for its words
  made_ = room;
  page_ = node().Get<Box>()->width();
  float wide = HomeParts::SheetWidth;
  // As wide as a card of this page, so that the sheet takes the place of whole columns, but not
  // below Least.
  if (asCard) wide = std::max(HomeParts::CardWidth(page_ - 2 * HomeParts::Margin), Least);
  if (Box* own = sheet ? sheet->Get<Box>() : nullptr)
    own->SetOffsetMin({own->offsetMax().x - wide, own->offsetMin().y});
  // With a Margin of 40, a sheet of 400 and a Gap of 20, the parts beside it end 460 before the
  // panel's edge; without a sheet, 40.
  float right = room ? HomeParts::Margin + wide + HomeParts::Gap : HomeParts::Margin;
  for (const auto& box : beside) {
    bool list = box && box->node().Get<ScrollView>();
    // Lists reach BesideCards further, here to 444, because their bar lies in that strip; this
    // matches the edge that Cards gave them.
    if (box) box->SetOffsetMax({-right + (list ? BesideCards : 0), box->offsetMax().y});
  }
}
