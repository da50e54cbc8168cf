/*
 * Makes questions whose answers are pictures with captions, kept as words under "choices" in the
 * item's data. The player shuffles or keeps their order through InOrder and puts one tile per word
 * into a grid. How many words are right then decides the flow: with none or one, a press answers
 * at once with a single id, while with more, presses toggle picks in PickedAnswers and a confirm
 * step is added below. Grade splits at the same count, so the two have to change together.
 */
#include "app/activity/questions/picture/PictureChoice.h"

#include "app/activity/questions/PickedAnswers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/space/pictures/QueltPictureViewer.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float TileGap = 14, Strip = 62, Badge = 36, Side = 10, ThumbMisses = 24;

struct Tiles {
  int columns;
  float width, picture;  // picture: how high it is
};

Tiles LayOut(const QuizPlayContext& context, int count) {
  // Four tiles stand in one row or two by two, not as three and one. Other counts get up to three
  // columns, so five make a row of three and one of two. The clamp also keeps the divisor below
  // from being 0.
  const int columns = count == 4 ? (context.Wide() ? 4 : 2) : std::clamp(count, 1, 3);
  const float each = (context.width - TileGap * static_cast<float>(columns - 1)) / static_cast<float>(columns);
  // On a wide screen with a width of 1000, three columns leave (1000 - 28) / 3 = 324 each, under
  // the cap of 330, and the picture becomes round(324 * 0.68) = 220 high.
  const float width = std::floor(std::min(context.Wide() ? 330.0f : 420.0f, each));
  return {columns, width, std::round(width * 0.68f)};
}

// The button's own label becomes the caption, below the picture.
QueltButton& AddTile(Node& grid, int letter, const QuizWord& word, const std::string& caption, float height) {
  QueltButton& button =
      Factory::Button(grid, "Answer_" + std::to_string(letter), "", ButtonVariant::Secondary, ControlSize::Large);
  Node& node = button.node();
  button.hoverScale = 0;
  // Picture and caption are placed by anchors and the grid sets the tile's size, so the factory's
  // own layout and fitter must go. Both are dereferenced unchecked: the factory has to have added
  // them.
  DestroyNow(*node.Get<RowLayout>());
  DestroyNow(*node.Get<ContentFitter>());
  Image& frame = Factory::Panel(node, "Picture", ColorRole::SurfaceSunken, 8);
  // Hangs from the tile's top edge, 8 in from the sides. The offsets -8 - height and -8 leave
  // exactly the asked height between them.
  frame.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetOffsetMin({8, -8 - height}).SetOffsetMax({-8, -8});
  Image& art = CreatorPicture::Show(frame, word.picture.value_or(""), {.inset = 4, .icon = 32, .longest = 1600});

  auto enlarge = [&art, caption] { QueltPictureViewer::Show(art.sprite(), caption); };
  QueltButton& zoom = CreatorUI::IconButton(frame, "Zoom", "zoom_in", "picture.viewer.open", {&art, enlarge},
                                            ControlSize::Small, ButtonVariant::Secondary);
  zoom.node().Get<Box>()->SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-6, -6});
  if (UI::QueltPhoneSize::IsPhone()) {  // a thumb that just misses it would answer
    // The negative margin reaches 24 past the button on each side, and an alpha of 0 keeps this
    // larger target invisible.
    Box& around = Factory::Rect(zoom, "Around");
    CreatorUI::Loose(around);
    around.Fill(-ThumbMisses).node().Add<Image>([](Image& made) { made.SetColor({0, 0, 0, 0}); });
  }
  zoom.node().Need<Group>().SetIgnoresParents(true);  // also once the answer is shown

  Box& strip = CreatorUI::Row(node, "Caption", Side);
  // Takes what is left below the picture: 12 is the margin of 8 above the picture plus a gap of 4.
  strip.Fill(Side, 4, Side, height + 12);
  Image& badge = Factory::Panel(strip, "Badge", ColorRole::SurfaceRaised, 8);
  Factory::Size(badge, Badge, Badge, 0, 0);
  CreatorUI::Words(badge, QuestionTypes::Letter(static_cast<size_t>(letter)), TextRole::BodyStrong,
                   ColorRole::TextSecondary)
      .SetAlign(AlignX::Center, AlignY::Middle)
      .box()
      .Fill();
  ::Label& words = *button.label;
  // Only the parent changes; button.label still points here, which lets BuildPlayer measure the
  // caption afterwards.
  words.node().SetParent(&strip.node(), Keep::Local);
  if (auto* themed = words.node().Get<UI::QueltThemedText>()) themed->keepAuthoredSize = true;
  // Tags are off before the caption goes in, so that markup typed into it shows as plain text.
  words.SetTags(false)
      .SetText(caption)
      .SetSize(UI::QueltPhoneSize::Letters(16))
      .SetWrap(true)
      .SetMaxLines(2)
      .SetOverflow(Overflow::Ellipsis);
  words.SetAlign(AlignX::Left, AlignY::Middle);
  Factory::Size(words, 10, -1, 1);
  node.Add<QuizLookMark>([&](QuizLookMark& mark) {
    mark.corner = mark.cornerLeft = true;
    mark.sign = static_cast<size_t>(letter);
  });
  return button;
}

}  // namespace

PictureChoice::PictureChoice()
    : QuestionTypeBase({.id = "picture",
                        .group = "choose",
                        .icon = "image",
                        .place = 4,
                        .parts = true,
                        .spread = true,
                        .choices = true}) {}

Json PictureChoice::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  QuizWords words;
  // The first character tells the two ids apart: "a" starts out as right, "b" does not.
  for (const char* id : {"a", "b"}) words.push_back(QuestionTypes::Word(id, language, "", *id == 'a'));
  QuestionTypes::SetWords(data, "choices", words);
  return data;
}

std::vector<std::string_view> PictureChoice::Validate(const QuizItem& item) const {
  const QuizWords words = Choices(item);
  std::vector<std::string_view> problems;
  if (words.size() < 2) problems.push_back("quiz.check.twoAnswers");
  // One word without a picture is enough, and the problem is listed once however many lack theirs.
  if (std::ranges::any_of(QuestionTypes::Words(item.data, "choices"),
                          [](const QuizWord& word) { return word.picture.value_or("").empty(); }))
    problems.push_back("quiz.check.pictures");
  if (PickedAnswers::RightOnes(words).empty()) problems.push_back("quiz.check.someRight");
  return problems;
}

void PictureChoice::BuildEditor(Node& parent, QuizEditContext& context) const {
  CreatorUI::Overline(parent, "quiz.edit.pictures");
  // Two rows is also the least that Validate accepts; six pictures fill two rows of three in the
  // player.
  QuestionTypes::WordRows(
      parent, context,
      {.key = "choices",
       .addKey = "quiz.edit.addPicture",
       .least = 2,
       .most = 6,
       .mark = [&context](Node& row,
                          const QuizWord& word) { QuestionTypes::RightTick(row, context, "choices", word, false); },
       .pictures = true,
       .reacts = true,
       .placeholderKey = "quiz.picture.caption"});
}

void PictureChoice::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  const QuizWords words = InOrder(context, Choices(context.item));
  if (words.empty()) return;
  const bool several = PickedAnswers::RightOnes(words).size() > 1;
  const int count = static_cast<int>(words.size());
  const Tiles tiles = LayOut(context, count);
  Box& grid = Factory::Rect(parent, "Tiles");

  PickedAnswers& picks = PickedAnswers::On(grid, context);
  // Picks that earlier tries found wrong matter only until the reveal. After it the list is empty
  // and the marks come from picks.MarkOf alone.
  const std::vector<std::string> tried =
      context.reveal ? std::vector<std::string>() : Ids(PartOf(*context.state, "wrongPicks"));
  const std::vector<int> letters = QuestionTypes::Letters(words, Choices(context.item));
  float caption = 0;  // of all, the highest: larger letters need more room for their second line
  for (size_t i = 0; i < words.size(); ++i) {
    const QuizWord& word = words[i];
    const std::string id = word.Id();
    QueltButton& tile = AddTile(grid, letters[i], word, QuestionTypes::Say(word.text, context.language), tiles.picture);
    // Measured at the width the words get beside the badge and three gaps of 10: a tile of 324
    // leaves 324 - 36 - 30 = 258.
    caption = std::max(caption, tile.label->Preferred(tiles.width - Badge - 3 * Side).y);
    // Runs long after this loop, so id and several are copied, while the context, picks and tile
    // are referenced and must outlive the press.
    auto press = [&context, &picks, &tile, id, several] {
      if (several)
        picks.Toggle(id, tile);
      else
        context.Answer(Json(id));
    };
    QuestionTypes::AnswerLook look{.mark = picks.MarkOf(word), .chosen = picks.Has(id)};
    const bool wasWrong = std::ranges::find(tried, id) != tried.end();
    // A tile that was tried before shows as wrong and gets no press, so the same mistake cannot be
    // sent twice.
    if (wasWrong)
      look.mark = false;
    else
      look.press = {&picks, press};
    QuestionTypes::LetAnswer(tile, context, look);
    if (wasWrong) QuestionTypes::Still(tile, true, false);
  }
  // The 20 covers the 12 above and 4 below the strip, and 4 to spare. Captions up to 42 high keep
  // the usual 62; one of 50 makes it 70. This has to follow the loop, since all cells share one
  // height.
  const float height = tiles.picture + std::max(Strip, std::ceil(caption) + 20);
  grid.node().Add<GridLayout>([&](GridLayout& made) {
    made.SetCell({tiles.width, height})
        .SetSpacing({TileGap, TileGap})
        .SetColumns(tiles.columns)
        .SetAlign(Align::UpperCenter);
  });
  // Rounds up: five tiles in three columns give (5 + 2) / 3 = 2 rows. The last row has no gap
  // after it, so one TileGap is taken off the total.
  const int rows = (count + tiles.columns - 1) / tiles.columns;
  Factory::Size(grid, -1, static_cast<float>(rows) * (height + TileGap) - TileGap, 1);
  if (several) picks.AddConfirm(parent);
}

QuizGrade PictureChoice::Grade(const QuizItem& item, const Json& answer) const {
  const std::vector<std::string> ids = Ids(answer);
  // Sets make the order of the ids and repeated ids irrelevant. With fewer than two right words,
  // only a single pick equal to the right set passes; if no word is right, nothing can.
  const std::set<std::string> picked(ids.begin(), ids.end()), right = PickedAnswers::RightOnes(Choices(item));
  return right.size() < 2 ? QuizGrade::Of(picked.size() == 1 && picked == right) : PickedAnswers::Grade(picked, right);
}

std::string PictureChoice::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  return QuestionTypes::NamesOf(Choices(item), answer, language);
}

std::vector<QuizBar> PictureChoice::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                            const std::string& language) const {
  return QuestionTypes::CountWords(Choices(item), answers, language, &Ids);
}

}  // namespace Quelt::Creator
