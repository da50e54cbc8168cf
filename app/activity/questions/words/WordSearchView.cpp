/*
 * Shows the puzzle to a learner and takes their finds. Build lays out the grid and the word list
 * from the play state or, at reveal, from the given answer. Drags arrive at Pick directly, while
 * Tap joins two taps into one Pick; Pick compares letters, stores the find in the play state and
 * updates the marks, the row and the count. The answer goes out once every placed word is found,
 * or through Done. A change of room on a phone clears and rebuilds everything, so whatever must
 * survive has to be in the play state or in members that Build leaves alone.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/words/WordSearch.h"
#include "app/activity/questions/words/WordSearchDrag.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Text.h"

// The square of letters, and the words beside it.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltChatWords;

namespace {

constexpr float Gap = 4;
constexpr Vector2 Gaps{Gap, Gap};

std::string Bold(const std::string& words) { return "<b>" + words + "</b>"; }
std::string Struck(const std::string& words) { return "<s>" + words + "</s>"; }
std::string Coloured(const Color& colour, const std::string& words) {
  return "<color=" + UI::QueltTheme::ToHex(colour) + ">" + words + "</color>";
}

class WordSearchView final : public Component {
 public:
  // BuildPlayer sets the context, the words and the puzzle before Build, which needs all three.
  // The puzzle is made once, so a rebuild shows the same letters.
  Own<QuizPlayContext> context;
  QuizWords words;
  WordSearch::Puzzle puzzle;
  Vector2 cell;

  void Build(Node& parent);
  void OnLateFrame() override;
  // Their time may be up while they are asked.
  void OnDestroy() override {
    if (asked_ && !asked_.Done()) UI::QueltPopup::Close();
  }

 private:
  struct Row {
    Ref<Node> card;
    Ref<Image> dot;
    Ref<Label> label;
  };
  // Plain: no word has a line of its own. Clue: the line stands in for the word until it is found
  // or told. OnFind: the line appears below the word only then.
  enum class Mode : uint8_t { Plain, Clue, OnFind };

  bool Found(std::string_view id) const { return std::ranges::find(found_, id) != found_.end(); }
  // Whether words that were not found may be given away.
  bool Told() const { return context->reveal && context->showRight; }
  bool Stands(const QuizWord& word, int fromX, int fromY, int toX, int toY) {
    // Read both ways, so a word may be drawn from either end. A crooked line comes back empty and
    // has to be refused, or it would match a word that has no letters.
    const std::u32string line = puzzle.Line(fromX, fromY, toX, toY), back(line.rbegin(), line.rend());
    const std::u32string letters = WordSearch::Letters(QuestionTypes::Say(word.text, context->language));
    return !line.empty() && (letters == line || letters == back);
  }
  std::string Line(const QuizWord& word) const { return QuestionTypes::Say(word.feedback, context->language); }
  Color Tone(std::string_view id) const {
    auto at = std::ranges::find_if(words, [&](const QuizWord& word) { return word.Id() == id; });
    // The colour follows the word's place in the list, not the order of finding, so it is the same
    // after a rebuild. Past the last colour they start again.
    const size_t place = at == words.end() ? 0 : static_cast<size_t>(at - words.begin());
    return UI::QueltTheme::Hex(QuizLook::Highlighters[place % QuizLook::Highlighters.size()]);
  }

  // Needs list_, so it holds only after Build has looked for the scroll view.
  bool FillsCard() const { return list_ && UI::QueltPhoneSize::IsPhone() && context->Wide(); }
  Vector2 Cell() const;
  void BuildGrid(Node& parent);
  void BuildWords(Node& parent);
  void BuildDone(Node& parent);
  void Mark(const std::string& id, int fromX, int fromY, int toX, int toY, bool missed);
  void MarkFound();
  void ShowWord(size_t index);
  void ShowCount();
  void PaintCell(int x, int y);
  void Tap(int x, int y);
  void Point(int x, int y);
  void Pick(int fromX, int fromY, int toX, int toY);
  const WordSearch::Placement* Near(int fromX, int fromY, int toX, int toY) const;
  void Answer() { context->Answer(Json{{"found", found_}}); }
  Task<> Done();

  Task<UI::Answer> asked_;  // whether they are done
  Mode mode_ = Mode::Plain;
  std::vector<std::string> found_;
  // In the order of words, so one index serves both.
  std::vector<Row> rows_;
  // Row by row like the puzzle's cells: x, y is at y * size + x.
  std::vector<Ref<Image>> cells_;
  Ref<Node> marks_;
  Ref<Label> count_;
  Ref<ScrollView> list_;
  Ref<WordSearchDrag> drag_;
  // The first of two tapped cells, and the cell the keys are on; -1 means none. Build leaves them
  // alone, so PaintCell shows them again after a rebuild.
  int startX_ = -1, startY_ = -1, keyX_ = -1, keyY_ = -1;
};

void WordSearchView::Build(Node& parent) {
  // Has to come before Cell, which asks FillsCard.
  list_ = Ref<ScrollView>(parent.Above<ScrollView>());
  // Both lists are filled again below; the old entries point at nodes that a rebuild has cleared.
  rows_.clear();
  cells_.clear();
  found_ = WordSearch::Found(context->item, context->reveal ? context->given : *context->state);
  if (std::ranges::any_of(words, [&](const QuizWord& word) { return !Line(word).empty(); }))
    mode_ = WordSearch::LineUse(context->item) == WordSearch::LineOnFind ? Mode::OnFind : Mode::Clue;

  cell = Cell();
  if (context->Wide()) {
    Box& row = CreatorUI::Row(parent, "Puzzle", 22, -1, Align::UpperLeft);
    BuildGrid(row);
    BuildWords(row);
  } else {
    BuildWords(parent);
    BuildGrid(parent);
  }
  // Only here do the marks layer, the rows and the count all exist, whichever of the two parts was
  // built first.
  MarkFound();
  for (size_t i = 0; i < words.size(); ++i) ShowWord(i);
  ShowCount();
  if (context->reveal) return;
  const std::string hint = QueltLoc::GetIn(context->language, "quiz.words.play.hint");
  if (!FillsCard()) {
    context->Hint(hint);
    return BuildDone(context->footer ? *context->footer : parent);
  }
  Node& aside = *count_->node().parent();  // below the card's list, they would take two rows of letters
  CreatorUI::Words(aside, hint, TextRole::Caption, ColorRole::TextSecondary).SetWrap(true);
  BuildDone(aside);
}

// On a phone, all letters are in view, and as wide as the card lets them be: a finger has to find each.
Vector2 WordSearchView::Cell() const {
  constexpr float Share = 0.6f, Least = 24, Most = 46, MostForFingers = 72;
  const float count = static_cast<float>(puzzle.size), across = context->width * (context->Wide() ? Share : 1);
  // With a width of 600 beside the words and 10 cells, 360 / 10 - 4 gives 32. Least wins over the
  // room: 16 cells in 300 would get 14 each, are given 24, and the grid grows wider than its room.
  const auto each = [&](float room, float most) { return std::clamp(std::floor(room / count) - Gap, Least, most); };
  // Width and height are worked out separately here, so cells need not be square.
  if (FillsCard()) return {each(across, MostForFingers), each(QuizAnswersFit::RoomIn(*list_), MostForFingers)};
  const float side = each(std::min(across, QuizLook::AnswersCap() - 16), Most);
  return {side, side};
}

void WordSearchView::OnLateFrame() {
  if (!FillsCard()) return Rest();
  // A rebuild would destroy the drag together with its line, so it waits until the line is
  // finished. Comparing with the size last built keeps it from running every frame.
  if (const Vector2 now = Cell(); now == cell || (drag_ && drag_->sx >= 0)) return;
  CreatorUI::Clear(node());
  Build(node());
}

void WordSearchView::BuildGrid(Node& parent) {
  // The same sum as in WordSearchDrag::On and in Mark. The three have to agree, or lines and marks
  // drift away from the letters.
  const Vector2 step = cell + Gaps, span = step * static_cast<float>(puzzle.size) - Gaps;
  Box& place = Factory::Rect(parent, "GridPlace");  // the layout stretches it, not the square
  Factory::Size(place, span.x, span.y, 0, 0).SetMinHeight(span.y);
  Box& grid = Factory::Rect(place, "Grid");
  // Hung from the upper left corner but with its pivot in the middle, hence the half spans in the
  // position.
  grid.SetAnchors({0, 1}).SetPivot({0.5f, 0.5f}).SetSize(span);
  grid.SetAnchoredPosition({span.x / 2, -span.y / 2});
  Image& area = grid.node().Add<Image>();
  // Invisible, yet it catches the pointer for the whole square, gaps included. Plates, letters and
  // capsules all let it through, so events reach the drag on this node. At reveal nothing is
  // caught.
  area.SetColor({0, 0, 0, 0});
  area.pointerTarget = !context->reveal;

  auto layer = [&](const char* name) -> Node& {
    Box& box = Factory::Rect(grid, name);
    box.Fill();
    return box.node();
  };
  // The order matters: marks lie over the plates but under the letters, which stay readable.
  Node &plates = layer("Cells"), &marks = layer("Marks"), &letters = layer("Letters");
  marks_ = marks;
  // Half the cell's height within limits: 32 gives 16, 24 gives 14 rather than 12, and 72 gives
  // 22.
  const float size = std::clamp(Numbers::Round(cell.y / 2), 14.0f, 22.0f);
  for (int y = 0; y < puzzle.size; ++y) {
    for (int x = 0; x < puzzle.size; ++x) {
      const Vector2 centre = WordSearchDrag::Centre(x, y, cell, step, span);
      Box& plate = Factory::Rect(plates, "Cell");
      plate.SetPivot({0.5f, 0.5f}).SetAnchors({0.5f, 0.5f}).SetSizeDelta(cell).SetAnchoredPosition(centre);
      Image& image = plate.node().Add<Image>();
      image.SetSprite(UI::QueltSprites::Rounded(8)).SetMode(Image::Mode::Sliced);
      image.pointerTarget = false;
      // Has to be in the list before PaintCell, which looks it up by its place.
      cells_.push_back(image);
      PaintCell(x, y);
      std::string letter;
      Text::Add(letter, puzzle.At(x, y));
      ::Label& label = CreatorUI::Words(letters, letter, TextRole::BodyStrong);
      label.node().name = "Letter";
      label.box().SetPivot({0.5f, 0.5f}).SetAnchors({0.5f, 0.5f}).SetSizeDelta(cell).SetAnchoredPosition(centre);
      label.SetSize(size).SetAlign(AlignX::Center, AlignY::Middle);
      label.pointerTarget = false;
    }
  }
  if (context->reveal) return;
  WordSearchDrag& drag = WordSearchDrag::On(grid, puzzle.size, cell, step, marks,
                                            CreatorUI::Alpha(UI::QueltPaper::At(node(), ColorRole::Accent), 0.38f));
  drag_ = drag;
  // Taps wait for the same moment as the button in BuildDone.
  drag.restsUntil = context->opens;
  drag.picked = {this, &WordSearchView::Pick};
  drag.tapped = {this, &WordSearchView::Tap};
  drag.pointed = {this, &WordSearchView::Point};
}

// Makes empty rows only; ShowWord and ShowCount put in the text and the colours.
void WordSearchView::BuildWords(Node& parent) {
  Box& aside = CreatorUI::Column(parent, "Aside", 6);
  Factory::Size(aside, -1, -1, 1).SetMinWidth(10);
  count_ = CreatorUI::Words(aside, "", TextRole::Overline, ColorRole::Accent);
  for (size_t i = 0; i < words.size(); ++i) {
    Box& card = CreatorUI::Card(aside, "Word", ColorRole::SurfaceSunken, 10, 10);
    Box& row = CreatorUI::Row(card, "Line", 10);
    Image& dot = CreatorUI::Dot(row, UI::QueltPaper::At(node(), ColorRole::TextMuted), 12);
    ::Label& label = CreatorUI::Words(row, "", mode_ == Mode::Clue ? TextRole::Body : TextRole::BodyStrong);
    // ShowWord writes its bold, struck and coloured words as tags.
    label.SetTags(true).SetWrap(true);
    Factory::Size(label, 10, -1, 1).SetMinWidth(10);
    rows_.push_back({card.node(), dot, label});
  }
}

void WordSearchView::BuildDone(Node& parent) {
  QueltButton& done = CreatorUI::Button(parent, "quiz.play.imDone", ButtonVariant::Secondary, "flag",
                                        {this, [this] { Done().Forget(); }}, ControlSize::Large);
  done.node().name = "Confirm";
  done.restsUntil = context->opens;
}

void WordSearchView::Mark(const std::string& id, int fromX, int fromY, int toX, int toY, bool missed) {
  // Missed words get an outline, found ones a translucent bar in their own colour.
  const Color colour = missed ? UI::QueltPaper::At(node(), ColorRole::Danger) : CreatorUI::Alpha(Tone(id), 0.45f);
  const Vector2 step = cell + Gaps, span = step * static_cast<float>(puzzle.size) - Gaps;
  WordSearchDrag::Lay(WordSearchDrag::Capsule(*marks_, colour, missed), fromX, fromY, toX, toY, cell, step, span);
}

// A word may have been found elsewhere than it was hidden, so the play state also keeps where. In another language it
// stands elsewhere.
void WordSearchView::MarkFound() {
  // Where words were found comes from the play state even at reveal, though found_ then comes from
  // the given answer.
  const Json& lines = PartOf(*context->state, "lines");
  for (const QuizWord& word : words) {
    const std::string id = word.Id();
    const bool found = Found(id);
    if (!found && !Told()) continue;
    const Json& line = PartOf(lines, id);
    if (found && line.is_array() && line.size() == 4) {
      // Whatever is not a whole number becomes -1, and large numbers are cut to 99 before the
      // cast. Line returns nothing for cells outside the grid, so Stands fails and the word is
      // marked where it was hidden.
      int at[4];
      for (size_t i = 0; i < 4; ++i)
        at[i] = static_cast<int>(std::clamp<int64_t>(AsWhole(line[i]).value_or(-1), -1, 99));
      if (Stands(word, at[0], at[1], at[2], at[3])) {
        Mark(id, at[0], at[1], at[2], at[3], false);
        continue;
      }
    }
    // A word that found no place in the grid has no mark to fall back on.
    if (const WordSearch::Placement* hidden = puzzle.Of(id))
      Mark(id, hidden->x, hidden->y, hidden->EndX(), hidden->EndY(), !found);
  }
}

// Works out the whole row from found_ and the mode, so it can be called again after any change.
void WordSearchView::ShowWord(size_t index) {
  const QuizWord& word = words[index];
  const Row& row = rows_[index];
  const bool found = Found(word.Id()), shown = !found && Told();
  const std::string name = QueltChatWords::Plain(Text::Upper(QuestionTypes::Say(word.text, context->language)));
  const std::string line = QueltChatWords::Plain(Line(word));
  const Color tone =
      found ? UI::QueltPaper::Legible(node(), Tone(word.Id())) : UI::QueltPaper::At(node(), ColorRole::Danger);
  // Struck through if found, in the danger colour if only told. In Clue mode the next lines
  // replace this: an open word shows just its clue, or its name if it has none.
  std::string text = found ? Struck(name) : shown ? Coloured(tone, name) : name;
  if (mode_ == Mode::Clue)
    text = found || shown ? Bold(Coloured(tone, name)) + "  " + line : line.empty() ? name : line;
  else if (mode_ == Mode::OnFind && (found || shown) && !line.empty())
    text = Bold(text) +
           "\n<size=90%><color=" + UI::QueltTheme::ToHex(UI::QueltPaper::At(node(), ColorRole::TextSecondary)) + ">" +
           line + "</color></size>";
  row.label->SetText(text);
  row.dot->SetColor(found || shown ? tone : UI::QueltPaper::At(node(), ColorRole::TextMuted));
  // Found words step back during play so that the open ones stand out, except in OnFind, where the
  // line that has just appeared is there to be read.
  row.card->Need<Group>().SetAlpha(found && !context->reveal && mode_ != Mode::OnFind ? 0.7f : 1);
}

void WordSearchView::ShowCount() {
  count_->SetText(Text::Upper(QueltLoc::GetIn(context->language, "quiz.words.foundCount",
                                              {static_cast<int>(found_.size()), static_cast<int>(words.size())})));
}

void WordSearchView::PaintCell(int x, int y) {
  // Lets callers pass the -1 of an unset cell. They change startX_ or keyX_ first and then repaint
  // the old and the new cell, as the colour is read from those members.
  if (!puzzle.Has(x, y)) return;
  const Color accent = UI::QueltPaper::At(node(), ColorRole::Accent);
  const bool start = x == startX_ && y == startY_, keys = x == keyX_ && y == keyY_;
  cells_[static_cast<size_t>(y * puzzle.size + x)]->SetColor(
      start  ? CreatorUI::Alpha(accent, 0.55f)
      : keys ? CreatorUI::Alpha(accent, 0.3f)
             : UI::QueltPaper::At(node(), ColorRole::SurfaceRaised));
}

void WordSearchView::Point(int x, int y) {
  const int oldX = std::exchange(keyX_, x), oldY = std::exchange(keyY_, y);
  PaintCell(oldX, oldY);
  PaintCell(x, y);
}

void WordSearchView::Tap(int x, int y) {
  // The start is taken back in every case. Tapping 2, 3 and then 6, 3 picks the line between them,
  // tapping 2, 3 twice withdraws it, and a pair that matches nothing leaves the next tap to begin
  // anew.
  const int fromX = std::exchange(startX_, -1), fromY = std::exchange(startY_, -1);
  PaintCell(fromX, fromY);
  if (fromX == x && fromY == y) return;
  if (fromX >= 0) return Pick(fromX, fromY, x, y);
  startX_ = x;
  startY_ = y;
  PaintCell(x, y);
}

// A finger is wider than a letter: who misses the ends of a word by one means it all the same.
const WordSearch::Placement* WordSearchView::Near(int fromX, int fromY, int toX, int toY) const {
  const auto beside = [](int x, int y, int otherX, int otherY) {
    return std::abs(x - otherX) <= 1 && std::abs(y - otherY) <= 1;
  };
  const WordSearch::Placement* near = nullptr;
  for (const WordSearch::Placement& at : puzzle.placements) {
    // Each end may be off by one cell, slantwise too, and the line may run either way: a word from
    // 2, 3 to 6, 3 is also meant by 6, 4 to 2, 4.
    const bool isMeant = (beside(at.x, at.y, fromX, fromY) && beside(at.EndX(), at.EndY(), toX, toY)) ||
                         (beside(at.x, at.y, toX, toY) && beside(at.EndX(), at.EndY(), fromX, fromY));
    if (!isMeant || Found(at.id)) continue;
    if (near) return nullptr;  // it may be either
    near = &at;
  }
  return near;
}

// The picked letters count, not their place: ART is also found within PARTY.
void WordSearchView::Pick(int fromX, int fromY, int toX, int toY) {
  // A drag may come while a tapped cell still waits for its partner; that cell is given up. Coming
  // from Tap, it is already unset.
  const int oldX = std::exchange(startX_, -1), oldY = std::exchange(startY_, -1);
  PaintCell(oldX, oldY);
  // Takes the first open word that the letters spell. Two words with the same letters are
  // therefore found one after the other, in the order of the list.
  size_t index = 0;
  while (index < words.size() && (Found(words[index].Id()) || !Stands(words[index], fromX, fromY, toX, toY))) ++index;
  if (index == words.size()) {
    const WordSearch::Placement* near = DeviceManager::IsMobile() ? Near(fromX, fromY, toX, toY) : nullptr;
    // The hidden word's own cells spell a word that is still open, so this second call finds a
    // match and does not return here.
    if (near) Pick(near->x, near->y, near->EndX(), near->EndY());
    return;
  }
  const std::string id = words[index].Id();
  // The list and its copy in the play state are kept in step, and the cells are stored under the
  // word's id, so that MarkFound can lay the same mark again after a rebuild.
  found_.push_back(id);
  (*context->state)["found"] = found_;
  (*context->state)["lines"][id] = {fromX, fromY, toX, toY};
  UI::QueltUISound::Play(UI::QueltUICue::Success);
  Mark(id, fromX, fromY, toX, toY, false);
  ShowWord(index);
  ShowCount();
  context->Changed();
  // Asks for placed words only: if 7 of 8 words found room in the grid, those 7 are enough. It
  // comes last, after the find has been stored and shown.
  if (std::ranges::all_of(puzzle.placements, [&](const WordSearch::Placement& at) { return Found(at.id); })) Answer();
}

Task<> WordSearchView::Done() {
  // Counts every word of the question, including any that found no place.
  const int left = static_cast<int>(words.size() - found_.size());
  if (left > 0) {
    const auto say = [&](std::string_view key) { return QueltLoc::GetIn(context->language, key); };
    const std::string title = QueltLoc::GetIn(context->language, QueltLoc::PluralKey("quiz.words.leftAsk.title", left),
                                              {left}),
                      body = say("quiz.words.leftAsk.body"), yes = say("quiz.words.leftAsk.confirm"),
                      no = say("quiz.words.leftAsk.cancel");
    // Kept in a member so that OnDestroy can close the question if the view goes first.
    asked_ = UI::QueltPopup::Ask({.title = title, .message = body, .confirm = yes, .cancel = no});
    // The view may have ended during the wait, so this is checked before Answer uses the context.
    if (co_await asked_ != UI::Answer::Yes || Ended()) co_return;
  }
  Answer();
}

}  // namespace

void WordSearch::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  Box& column = CreatorUI::Column(parent, "WordSearch", QuizLook::Gap);
  column.node()
      .Add<WordSearchView>([&](WordSearchView& made) {
        made.context = Own(&context);
        made.words = Hidden(context.item);
        // Has to be the language in which Stands compares, or hidden words would not match their
        // own letters.
        made.puzzle = Make(context.item, context.language);
      })
      .Build(column);
}

}  // namespace Quelt::Creator
