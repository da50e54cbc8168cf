#pragma once
#include "app/home/lists/ListMessage.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

// What the panels of the home screen are made of. They share their measures, so that nothing jumps between them.
namespace HomeParts {

constexpr float Margin = 32, Gap = 24, HeadTop = 110, HeadHeight = 56, ListTop = 190, Fade = 24;
constexpr float CardInset = 10;  // of a card's picture and its words
constexpr float SheetWidth = 528, SheetInset = 24, SheetTop = 104, CoverShare = 0.5625f;

Box& Head(Node& panel);  // the row with the heading at its left and the tools at its right
// The title of a list, with the number of its entries behind it. Returns the title.
Label& Heading(Node& head, std::string name, std::string_view key, const Ref<Node>& content, std::string_view one,
               std::string_view many);
TextField& Search(Node& head, std::string_view placeholderKey);
// Such as the order of the list. `least`: the width at which its words are whole in both languages.
DropDown& Choice(Node& head, std::string name, float least);

// How wide cards are on a page, also beside a sheet. `room`: what it has between its margins.
float CardWidth(float room);

// A list of cards in columns of equal width. `wordsHeight`: what a card has below its picture.
ScrollView& Cards(Node& parent, std::string name, float wordsHeight);

// What doesn't fit fades out at the list's foot. Its content needs as much padding there.
void FadeOut(ScrollView& list, float height);

// The message in the place of the cards while there are none.
ListMessage& BuildMessage(Node& parent, std::function<ListMessage::State()> now, Action<> loadAgain);

// A card with its frame for a picture.
struct Card {
  Node& node;
  Image& cover;
  Node& placeholder;
  Label& title;
};
Card BuildCard(Node& parent, std::string name, float wordsHeight);  // its name has two lines, if there is room
Label& IconLine(Node& parent, std::string name, std::string_view icon, float bottom);  // at the foot of a card

// The sheet at the right edge that tells more about what was chosen.
struct Sheet {
  Node& node;
  Box& column;  // what is in it, from top to bottom
  Image& cover;
  Node& spinner;
  Label& title;
  Quelt::UI::QueltButton& close;
};
void PlaceSign(Quelt::UI::QueltButton& button, int fromRight);  // one of its round buttons; 0: the last
Sheet BuildSheet(Node& panel);

// The card of a question over everything else in the panel, hidden at first.
Box& BuildDialog(Node& panel, std::string name, std::string_view titleKey);

}  // namespace HomeParts

// Fills the width of a list with columns, and gives the cards the height that goes with it. When columns come or go,
// the chosen card stays at its height on the screen.
class CardGrid final : public Component, public SizeHandler {
 public:
  static constexpr float ShelfHeader = 44;
  float wordsHeight = 100;
  Ref<Box> shelf;  // if set, it is as high as its header and one row
  void OnEnable() override { OnResized(); }
  void OnResized() override;

 private:
  void FadeIfMore(const ScrollView& list, GridLayout& grid);
  void Hold(GridLayout& grid, int columns, float height);
  Live<Ref<Node>> held_;
};

// Keeps a title readable beside what else wants room: a search gives way first, then the number goes.
class TitleFirst final : public Component {
 public:
  static constexpr float Most = 440;  // longer ones are cut, if need be
  Ref<Label> title, count;
  bool isOurs = false;  // not a name that somebody gave: it is never cut
  void OnLateFrame() override;

 private:
  float Room() const;
  float MakeRoom(float room);
  Live<uint32_t> seen_;
};

// Makes room for a sheet once it has been open for a moment, and lets taps through it until then: not before, since the
// card under the pointer would move away, or lie under the sheet, between the two taps that open it.
class RoomForSheet final : public Component {
 public:
  static constexpr float Patience = 0.45f;  // seconds
  Ref<Node> sheet;
  Ref<Node> follows;  // if set, the sheet is open while that is
  std::vector<Ref<Box>> beside;
  bool asCard = false;  // the sheet takes the place of one column of cards
  bool IsOpen() const { return open_ && node().shown(); }
  void OnEnable() override { Make(false); }
  void OnLateFrame() override;

 private:
  void Make(bool room);
  bool made_ = false, open_ = false;
  float page_ = 0;  // its width
  double since_ = 0;
};
