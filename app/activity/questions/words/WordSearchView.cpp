#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/words/WordSearch.h"
#include "app/activity/questions/words/WordSearchDrag.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/Text.h"

// The square of letters, and the words beside it.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltChatWords;

namespace {

constexpr float Gap = 4;

std::string Bold(const std::string& words) { return "<b>" + words + "</b>"; }
std::string Struck(const std::string& words) { return "<s>" + words + "</s>"; }
std::string Coloured(const Color& colour, const std::string& words) {
  return "<color=" + UI::QueltTheme::ToHex(colour) + ">" + words + "</color>";
}

class WordSearchView final : public Component {
 public:
  Ref<QuizPlayContext> context;
  QuizWords words;
  WordSearch::Puzzle puzzle;
  float cell = 0;

  void Build(Node& parent);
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
  enum class Mode : uint8_t { Plain, Clue, OnFind };

  bool Found(std::string_view id) const { return std::ranges::find(found_, id) != found_.end(); }
  bool Told() const { return context->reveal && context->showRight; }
  bool Stands(const QuizWord& word, int fromX, int fromY, int toX, int toY) {
    const std::u32string line = puzzle.Line(fromX, fromY, toX, toY), back(line.rbegin(), line.rend());
    const std::u32string letters = WordSearch::Letters(QuestionTypes::Say(word.text, context->language));
    return !line.empty() && (letters == line || letters == back);
  }
  std::string Line(const QuizWord& word) const { return QuestionTypes::Say(word.feedback, context->language); }
  Color Tone(std::string_view id) const {
    auto at = std::ranges::find_if(words, [&](const QuizWord& word) { return word.Id() == id; });
    const size_t place = at == words.end() ? 0 : static_cast<size_t>(at - words.begin());
    return UI::QueltTheme::Hex(QuizLook::Highlighters[place % QuizLook::Highlighters.size()]);
  }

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
  void Answer() { context->Answer(Json{{"found", found_}}); }
  Task<> Done();

  Task<UI::Answer> asked_;  // whether they are done
  Mode mode_ = Mode::Plain;
  std::vector<std::string> found_;
  std::vector<Row> rows_;
  std::vector<Ref<Image>> cells_;
  Ref<Node> marks_;
  Ref<Label> count_;
  int startX_ = -1, startY_ = -1, keyX_ = -1, keyY_ = -1;
};

void WordSearchView::Build(Node& parent) {
  found_ = WordSearch::Found(context->item, context->reveal ? context->given : *context->state);
  if (std::ranges::any_of(words, [&](const QuizWord& word) { return !Line(word).empty(); }))
    mode_ = WordSearch::LineUse(context->item) == WordSearch::LineOnFind ? Mode::OnFind : Mode::Clue;

  const float count = static_cast<float>(puzzle.size);
  const float room = std::min(context->Wide() ? context->width * 0.6f : context->width, QuizLook::AnswersCap() - 16);
  cell = std::clamp(std::floor(room / count) - Gap, 24.0f, 46.0f);
  if (context->Wide()) {
    Box& row = CreatorUI::Row(parent, "Puzzle", 22, -1, Align::UpperLeft);
    BuildGrid(row);
    BuildWords(row);
  } else {
    BuildWords(parent);
    BuildGrid(parent);
  }
  MarkFound();
  for (size_t i = 0; i < words.size(); ++i) ShowWord(i);
  ShowCount();
  if (context->reveal) return;
  context->Hint(QueltLoc::GetIn(context->language, "quiz.words.play.hint"));
  BuildDone(parent);
}

void WordSearchView::BuildGrid(Node& parent) {
  const float step = cell + Gap, span = step * static_cast<float>(puzzle.size) - Gap;
  Box& place = Factory::Rect(parent, "GridPlace");  // the layout stretches it, not the square
  Factory::Size(place, span, span, 0, 0).SetMinHeight(span);
  Box& grid = Factory::Rect(place, "Grid");
  grid.SetAnchors({0, 1}).SetPivot({0.5f, 0.5f}).SetSize({span, span});
  grid.SetAnchoredPosition({span / 2, -span / 2});
  Image& area = grid.node().Add<Image>();
  area.SetColor({0, 0, 0, 0});
  area.pointerTarget = !context->reveal;

  auto layer = [&](const char* name) -> Node& {
    Box& box = Factory::Rect(grid, name);
    box.Fill();
    return box.node();
  };
  Node &plates = layer("Cells"), &marks = layer("Marks"), &letters = layer("Letters");
  marks_ = marks;
  const float size = std::clamp(Numbers::Round(cell / 2), 14.0f, 22.0f);
  for (int y = 0; y < puzzle.size; ++y) {
    for (int x = 0; x < puzzle.size; ++x) {
      const Vector2 centre = WordSearchDrag::Centre(x, y, cell, step, span);
      Box& plate = Factory::Rect(plates, "Cell");
      plate.SetPivot({0.5f, 0.5f}).SetAnchors({0.5f, 0.5f}).SetSizeDelta({cell, cell}).SetAnchoredPosition(centre);
      Image& image = plate.node().Add<Image>();
      image.SetSprite(UI::QueltSprites::Rounded(8)).SetMode(Image::Mode::Sliced);
      image.pointerTarget = false;
      cells_.push_back(image);
      PaintCell(x, y);
      std::string letter;
      Text::Add(letter, puzzle.At(x, y));
      ::Label& label = CreatorUI::Words(letters, letter, TextRole::BodyStrong);
      label.node().name = "Letter";
      label.box()
          .SetPivot({0.5f, 0.5f})
          .SetAnchors({0.5f, 0.5f})
          .SetSizeDelta({cell, cell})
          .SetAnchoredPosition(centre);
      label.SetSize(size).SetAlign(AlignX::Center, AlignY::Middle);
      label.pointerTarget = false;
    }
  }
  if (context->reveal) return;
  WordSearchDrag& drag = WordSearchDrag::On(grid, puzzle.size, cell, step, marks,
                                            CreatorUI::Alpha(UI::QueltPaper::At(node(), ColorRole::Accent), 0.38f));
  drag.restsUntil = context->opens;
  drag.picked = {this, &WordSearchView::Pick};
  drag.tapped = {this, &WordSearchView::Tap};
  drag.pointed = {this, &WordSearchView::Point};
}

void WordSearchView::BuildWords(Node& parent) {
  Box& aside = CreatorUI::Column(parent, "Aside", 6);
  Factory::Size(aside, -1, -1, 1).SetMinWidth(10);
  count_ = CreatorUI::Words(aside, "", TextRole::Overline, ColorRole::Accent);
  for (size_t i = 0; i < words.size(); ++i) {
    Box& card = CreatorUI::Card(aside, "Word", ColorRole::SurfaceSunken, 10, 10);
    Box& row = CreatorUI::Row(card, "Line", 10);
    Image& dot = CreatorUI::Dot(row, UI::QueltPaper::At(node(), ColorRole::TextMuted), 12);
    ::Label& label = CreatorUI::Words(row, "", mode_ == Mode::Clue ? TextRole::Body : TextRole::BodyStrong);
    label.SetTags(true).SetWrap(true);
    Factory::Size(label, 10, -1, 1).SetMinWidth(10);
    rows_.push_back({card.node(), dot, label});
  }
}

void WordSearchView::BuildDone(Node& parent) {
  QueltButton& done =
      CreatorUI::Button(context->footer ? *context->footer : parent, "quiz.play.imDone", ButtonVariant::Secondary,
                        "flag", {this, [this] { Done().Forget(); }}, ControlSize::Large);
  done.node().name = "Confirm";
  done.restsUntil = context->opens;
}

void WordSearchView::Mark(const std::string& id, int fromX, int fromY, int toX, int toY, bool missed) {
  const Color colour = missed ? UI::QueltPaper::At(node(), ColorRole::Danger) : CreatorUI::Alpha(Tone(id), 0.45f);
  const float step = cell + Gap, span = step * static_cast<float>(puzzle.size) - Gap;
  WordSearchDrag::Lay(WordSearchDrag::Capsule(*marks_, colour, missed), fromX, fromY, toX, toY, cell, step, span);
}

// A word may have been found elsewhere than it was hidden, so the play state also keeps where. In another language it
// stands elsewhere.
void WordSearchView::MarkFound() {
  const Json& lines = PartOf(*context->state, "lines");
  for (const QuizWord& word : words) {
    const std::string id = word.Id();
    const bool found = Found(id);
    if (!found && !Told()) continue;
    const Json& line = PartOf(lines, id);
    if (found && line.is_array() && line.size() == 4) {
      int at[4];
      for (size_t i = 0; i < 4; ++i)
        at[i] = static_cast<int>(std::clamp<int64_t>(AsWhole(line[i]).value_or(-1), -1, 99));
      if (Stands(word, at[0], at[1], at[2], at[3])) {
        Mark(id, at[0], at[1], at[2], at[3], false);
        continue;
      }
    }
    if (const WordSearch::Placement* hidden = puzzle.Of(id))
      Mark(id, hidden->x, hidden->y, hidden->EndX(), hidden->EndY(), !found);
  }
}

void WordSearchView::ShowWord(size_t index) {
  const QuizWord& word = words[index];
  const Row& row = rows_[index];
  const bool found = Found(word.Id()), shown = !found && Told();
  const std::string name = QueltChatWords::Plain(Text::Upper(QuestionTypes::Say(word.text, context->language)));
  const std::string line = QueltChatWords::Plain(Line(word));
  const Color tone =
      found ? UI::QueltPaper::Legible(node(), Tone(word.Id())) : UI::QueltPaper::At(node(), ColorRole::Danger);
  std::string text = found ? Struck(name) : shown ? Coloured(tone, name) : name;
  if (mode_ == Mode::Clue)
    text = found || shown ? Bold(Coloured(tone, name)) + "  " + line : line.empty() ? name : line;
  else if (mode_ == Mode::OnFind && (found || shown) && !line.empty())
    text = Bold(text) +
           "\n<size=90%><color=" + UI::QueltTheme::ToHex(UI::QueltPaper::At(node(), ColorRole::TextSecondary)) + ">" +
           line + "</color></size>";
  row.label->SetText(text);
  row.dot->SetColor(found || shown ? tone : UI::QueltPaper::At(node(), ColorRole::TextMuted));
  row.card->Need<Group>().SetAlpha(found && !context->reveal && mode_ != Mode::OnFind ? 0.7f : 1);
}

void WordSearchView::ShowCount() {
  count_->SetText(Text::Upper(QueltLoc::GetIn(context->language, "quiz.words.foundCount",
                                              {static_cast<int>(found_.size()), static_cast<int>(words.size())})));
}

void WordSearchView::PaintCell(int x, int y) {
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
  const int fromX = std::exchange(startX_, -1), fromY = std::exchange(startY_, -1);
  PaintCell(fromX, fromY);
  if (fromX == x && fromY == y) return;
  if (fromX >= 0) return Pick(fromX, fromY, x, y);
  startX_ = x;
  startY_ = y;
  PaintCell(x, y);
}

// The picked letters count, not their place: ART is also found within PARTY.
void WordSearchView::Pick(int fromX, int fromY, int toX, int toY) {
  const int oldX = std::exchange(startX_, -1), oldY = std::exchange(startY_, -1);
  PaintCell(oldX, oldY);
  size_t index = 0;
  while (index < words.size() && (Found(words[index].Id()) || !Stands(words[index], fromX, fromY, toX, toY))) ++index;
  if (index == words.size()) return;
  const std::string id = words[index].Id();
  found_.push_back(id);
  (*context->state)["found"] = found_;
  (*context->state)["lines"][id] = {fromX, fromY, toX, toY};
  UI::QueltUISound::Play(UI::QueltUICue::Success);
  Mark(id, fromX, fromY, toX, toY, false);
  ShowWord(index);
  ShowCount();
  context->Changed();
  if (std::ranges::all_of(puzzle.placements, [&](const WordSearch::Placement& at) { return Found(at.id); })) Answer();
}

Task<> WordSearchView::Done() {
  const int left = static_cast<int>(words.size() - found_.size());
  if (left > 0) {
    const auto say = [&](std::string_view key) { return QueltLoc::GetIn(context->language, key); };
    const std::string title = QueltLoc::GetIn(context->language, QueltLoc::PluralKey("quiz.words.leftAsk.title", left),
                                              {left}),
                      body = say("quiz.words.leftAsk.body"), yes = say("quiz.words.leftAsk.confirm"),
                      no = say("quiz.words.leftAsk.cancel");
    asked_ = UI::QueltPopup::Ask({.title = title, .message = body, .confirm = yes, .cancel = no});
    if (co_await asked_ != UI::Answer::Yes || Ended()) co_return;
  }
  Answer();
}

}  // namespace

void WordSearch::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  Box& column = CreatorUI::Column(parent, "WordSearch", QuizLook::Gap);
  column.node()
      .Add<WordSearchView>([&](WordSearchView& made) {
        made.context = context;
        made.words = Hidden(context.item);
        made.puzzle = Make(context.item, context.language);
      })
      .Build(column);
}

}  // namespace Quelt::Creator
