/*
 * Shows one list of options over the whole canvas that its anchor stands on, and tells the caller
 * which was picked. Show and ShowPlain both go through the local Open, which closes the list
 * before, gives the new one its data and then builds it; Build reads that data, so it has to be
 * set first. Choosing, Escape and a press beside the card all end in Close. Field wraps this in a
 * button whose state outlives each list, so the next one opens with the last choice marked.
 */
#include "app/making/panels/CreatorPick.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/PickField.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Only.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// `Least`, `LeastPlain` and `Most` bound the card's width, `Lowest` and `Highest` the height of
// its list.
constexpr float Least = 360, LeastPlain = 320, Most = 560, Margin = 12, Lowest = 48, Highest = 340;

// An id that no option has gives empty words.
std::string WordsOf(const CreatorPick::Options& options, std::string_view id) {
  auto found = std::ranges::find(options, id, &CreatorPick::Option::id);
  return found == options.end() ? std::string() : found->words;
}

void OnOneLine(Label& label) {
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
}

// The list while it is open, over all else of its screen.
class PickList final : public Component {
 public:
  static inline Only<PickList> Open;
  CreatorPick::Options options;
  std::string current;
  CreatorPick::Picked picked;
  std::optional<CreatorPick::Plain> plain;

  void Build(Box& layer, Box& anchor);
  void OnDestroy() override {
    // A closed list is destroyed later, maybe after the next one has opened, and must not clear
    // that one's entry.
    if (Open == this) Open = nullptr;
  }

 private:
  void Fill(const std::string& typed);
  void AddRow(const CreatorPick::Option& option);
  void AddLines(Box& row, const CreatorPick::Option& option);
  void Place(Box& layer, Box& anchor);
  void Choose(const std::string& id);
  Ref<Box> card_, list_;
  Ref<ScrollView> view_;
};

void PickList::Build(Box& layer, Box& anchor) {
  CreatorUI::Loose(node());
  Factory::Stretch(*node().Get<Box>());
  // Not seen, but it covers the layer, so that presses beside the card reach the button that
  // closes the list.
  node().Add<Image>().SetColor({0, 0, 0, 0});
  node()
      .Add<::Button>([](::Button& beside) { beside.tinted = beside.forKeys = false; })
      .clicked.Listen(Action<>(&CreatorPick::Close));
  node().Add<UI::QueltHoldsFocus>([](UI::QueltHoldsFocus& focus) { focus.escape = &CreatorPick::Close; });
  // The field may be scaled otherwise than the layer, so its corners are turned into the layer's
  // units before they give a width.
  const Vector3 left = layer.node().world().Inverse().Point(anchor.Corners()[0]),
                right = layer.node().world().Inverse().Point(anchor.Corners()[3]);
  Box& card = CreatorUI::Card(node(), "Panel", ColorRole::SurfaceRaised, 12, 10, 8);
  // A field 300 wide gets a card of 360, or 320 if plain; one of 700 gets 560. With this pivot,
  // the card's position is that of its upper left corner, and it grows downwards.
  card.SetAnchors({0.5f, 0.5f})
      .SetPivot({0, 1})
      .SetSize({std::clamp(right.x - left.x, plain ? LeastPlain : Least, Most), 100});
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  CreatorUI::Edge(card, CreatorUI::C(ColorRole::BorderStrong, {0.5f, 0.5f, 0.5f, 1}), 1);
  card_ = card;
  const bool searches = !plain && CreatorUI::IsLong(options.size());
  TextField* search = searches ? &CreatorUI::SearchBox(card, {this, &PickList::Fill}) : nullptr;
  CreatorUI::List list = CreatorUI::Scroll(card, "Options");
  list.content.node().Get<ColumnLayout>()->SetSpacing(4);
  list_ = list.content;
  view_ = list.view;
  // The rows have to be there before Place, which measures the card.
  Fill("");
  if (plain && plain->cleared) {
    // Keeps its own copy of `cleared`, as the list is closed before the caller is told.
    auto clear = [tell = plain->cleared] {
      CreatorPick::Close();
      tell();
    };
    Factory::FillWidth(CreatorUI::Button(card, plain->clearKey, ButtonVariant::Ghost, "close", Action<>(clear)));
  }
  Place(layer, anchor);
  if (search && DeviceManager::IsDesktop()) search->StartTyping();  // elsewhere, a keyboard would cover the list
}

void PickList::Fill(const std::string& typed) {
  view_->SetPosition({0, 1});
  CreatorUI::Clear(*list_);
  std::vector<const CreatorPick::Option*> here, other;
  for (const CreatorPick::Option& option : options) {
    if (CreatorUI::Finds(option.words, typed)) (option.here ? here : other).push_back(&option);
  }
  if (here.empty() && other.empty()) CreatorUI::Hint(*list_, "list.none.search");
  if (!here.empty() && !plain) CreatorUI::Overline(*list_, "list.scope.here");
  for (const CreatorPick::Option* option : here) AddRow(*option);
  // A plain list heads only the others, even when they stand alone. A full one leaves this heading
  // out when nothing from here matches, as there is nothing to set them apart from.
  if (!other.empty() && (plain || !here.empty()))
    CreatorUI::Overline(*list_, plain ? plain->otherKey : "list.scope.other");
  for (const CreatorPick::Option* option : other) AddRow(*option);
  Layout::Rebuild(*list_);
  // Rows 20 high in all get 48; rows of 900 get 340 and scroll. Place isn't called again after a
  // search, so the card's upper edge stays and only the lower one moves.
  Factory::Size(*view_, -1, std::clamp(Layout::Preferred(*list_, 1), Lowest, Highest), 1);
}

void PickList::AddRow(const CreatorPick::Option& option) {
  const bool chosen = option.id == current;
  Box& row = CreatorUI::Card(*list_, "Option", ColorRole::SurfaceRaised, 8, 0, 0);
  Factory::Row(row, 8, {10, 10, 4, 4});
  Factory::Size(row, -1, DeviceManager::IsMobile() ? 48 : 36, 1);
  row.node().Child("Edge")->SetActive(false);
  if (chosen) ShowChosen(row);
  if (plain) {
    AddLines(row, option);
  } else {
    Label& words = CreatorUI::Words(row, option.words, TextRole::BodySmall);
    OnOneLine(words);
    Factory::Size(words, -1, 24, 1).SetMinWidth(0);
  }
  if (chosen) CreatorUI::Icon(row, "check", 18, ColorRole::Accent);
  Image& face = *row.node().Get<Image>();
  UI::QueltCardFeel::On(row, &face, nullptr).brighten = 0.09f;
  // The listener keeps a copy of the id, as it runs long after this call has ended.
  row.node()
      .Add<::Button>([&](::Button& button) {
        button.target = face;
        button.tinted = false;
      })
      .clicked.Listen(Action<>(this, [this, id = option.id] { Choose(id); }));
}

void PickList::AddLines(Box& row, const CreatorPick::Option& option) {
  // AddRow has set a fixed height. Here it becomes a least one, so that the row grows with words
  // that wrap.
  row.node().Need<LayoutSize>().SetMinHeight(48).SetPreferredHeight(-1);
  Box& lines = CreatorUI::Column(row, "Lines", 2);
  Factory::Size(lines, 0, -1, 1).SetMinWidth(0);
  Label& words = CreatorUI::Words(lines, option.words);
  words.SetTags(false).SetWrap(true);
  if (!option.note.empty() && option.id != current) words.SetColor(words.color().WithAlpha(0.6f));  // used elsewhere
  if (!option.note.empty())
    CreatorUI::Words(lines, option.note, TextRole::BodySmall, ColorRole::Warning).SetTags(false).SetWrap(true);
}

// Below its field, but always on the screen: if need be over the field, or above it where one compares with it.
void PickList::Place(Box& layer, Box& anchor) {
  const Vector3 corner = layer.node().world().Inverse().Point(anchor.Corners()[0]);
  // Rows and buttons were just added, so the card has to be laid out before its size can be read.
  Layout::Rebuild(*card_);
  const Rect room = layer.rect();
  const Vector2 size{card_->width(), card_->height()};
  // The left margin is applied last: a card too wide for the layer runs over at the right.
  const float x = std::max(room.x + Margin, std::min(corner.x, room.right() - size.x - Margin));
  float y = corner.y - 6;
  // In a layer from -300 to 300, a card 300 high under a field from -160 to -200 would start at
  // -206 and end at -506, too low. A full list then starts at 12, which puts its foot just above
  // the margin, over the field. A plain one starts at 146 and ends 6 above the field, unless the
  // top margin pushes it down.
  if (y - size.y < room.y + Margin) {
    const float above = layer.node().world().Inverse().Point(anchor.Corners()[1]).y + 6 + size.y;
    y = plain ? std::min(above, room.y + room.height - Margin) : room.y + Margin + size.y;
  }
  // The anchors are in the middle of the layer, so the place is counted from there.
  card_->SetAnchoredPosition(Vector2{x, y} - room.center());
}

void PickList::Choose(const std::string& id) {
  // Both are copied because Close gives up the list and the row that hold them. It closes before
  // it tells, or a list that the caller opens in answer would be closed at once.
  const CreatorPick::Picked tell = picked;
  const std::string chosen = id;
  CreatorPick::Close();
  tell(chosen);
}

void Open(Box& anchor, CreatorPick::Options options, std::string current, std::optional<CreatorPick::Plain> plain,
          CreatorPick::Picked picked) {
  CreatorPick::Close();
  Canvas* canvas = Canvas::Of(anchor.node());
  if (!canvas) return;
  Box& layer = *canvas->Root().node().Get<Box>();
  PickList::Open = Factory::Rect(layer, "CreatorPick").node().Add<PickList>();
  PickList& list = *PickList::Open;
  list.options = std::move(options);
  list.current = std::move(current);
  list.plain = std::move(plain);
  list.picked = std::move(picked);
  list.Build(layer, anchor);
  UI::QueltUISound::Play(UI::QueltUICue::Open);
}

}  // namespace

QueltButton& CreatorPick::Field(Node& parent, Options options, std::string current, Picked picked) {
  QueltButton& button = PickField::Build(parent, WordsOf(options, current));
  struct State {
    Options options;
    std::string current;
    Picked picked;
  };
  // Shared by the button and the lists it opens, so that a choice is still noted and told when the
  // button is gone.
  auto state = std::make_shared<State>(std::move(options), std::move(current), std::move(picked));
  button.clicked.Listen(Action<>(&button, [&button, state] {
    Show(*button.node().Get<Box>(), state->options, state->current,
         Picked([field = Ref<QueltButton>(button), state](const std::string& id) {
           state->current = id;
           if (field) field->label->SetText(WordsOf(state->options, id));  // its page may be another by now
           state->picked(id);
         }));
  }));
  return button;
}

void CreatorPick::Show(Box& anchor, Options options, std::string current, Picked picked) {
  Open(anchor, std::move(options), std::move(current), {}, std::move(picked));
}

void CreatorPick::ShowPlain(Box& anchor, Options options, std::string current, Plain plain, Picked picked) {
  Open(anchor, std::move(options), std::move(current), std::move(plain), std::move(picked));
}

void CreatorPick::Close() {
  if (!PickList::Open) return;
  Node& node = PickList::Open->node();
  // Let go of first, so that IsOpen is false at once. The node is also hidden now, as Destroy
  // takes effect only later.
  PickList::Open = nullptr;
  node.SetActive(false);
  Destroy(node);
}

bool CreatorPick::IsOpen() { return static_cast<bool>(PickList::Open); }

}  // namespace Quelt::Creator
