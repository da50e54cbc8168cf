/*
 * Handles questions answered by typing, with four ways to check them: against accepted texts, by
 * keywords, by the host or not at all. The "check" entry of the question's data decides which
 * settings the editor shows, what Validate asks for and how Grade judges. Settings of the other
 * ways stay in the data when the check changes, so code that reads one has to look at the check
 * first. While playing, the field passes what is typed to the keyword chips and the letter counter
 * below it.
 */
#include "app/activity/questions/text/FreeText.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/TypedAnswer.h"
#include "app/activity/questions/text/KeywordChips.h"
#include "app/activity/questions/text/KeywordsEditor.h"
#include "app/interface/panels/CreatorLists.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// The order must be that of the choices in BuildEditor, which turns a position into a check and
// back through this list.
constexpr std::array<std::string_view, 4> Checks{FreeText::Exact, FreeText::Keywords, FreeText::Host, FreeText::None};
constexpr size_t MostBars = 6;

// An answer that isn't a string counts as empty text.
std::string Typed(const Json& answer) { return answer.is_string() ? answer.get<std::string>() : std::string(); }

// Texts for learners, or for the host who reads the answers.
void AddText(Node& parent, QuizEditContext& context, const std::string& key) {
  auto write = [&context, key](const std::string& typed) {
    Json& texts = context.Data()[key];
    // Anything but an object is replaced, since texts are stored by language.
    if (!texts.is_object()) texts = Json::object();
    const std::string text = Text::Trim(typed);
    // A cleared text is removed instead of being stored empty, so the languages listed are those
    // that have one.
    if (text.empty())
      texts.erase(context.language);
    else
      texts[context.language] = text;
    context.Changed();
  };
  CreatorUI::Field(parent, "quiz.text." + key + ".placeholder", TextOf(PartOf(context.Data(), key), context.language),
                   {&context, write});
}

void AddPointsWhen(Node& parent, QuizEditContext& context) {
  CreatorUI::Label(parent, "quiz.text.pointsWhen", TextRole::BodySmall);
  auto choose = [&context](int chosen) {
    context.Data()["pointsWhen"] = chosen ? FreeText::PointsNow : FreeText::PointsAccepted;
    context.Changed();
  };
  // The comparison serves as the chosen position: false is 0, accepted, and true is 1, now.
  // Without a stored value the first one is shown, in line with the default in PointsOnceAccepted.
  CreatorUI::Choice(parent, "PointsWhen", {"quiz.text.pointsWhen.accepted", "quiz.text.pointsWhen.now"},
                    TextOf(context.Data(), "pointsWhen") == FreeText::PointsNow, {&context, choose}, {},
                    {"quiz.text.pointsWhen.accepted.tip", "quiz.text.pointsWhen.now.tip"});
}

void AddMinLetters(Node& parent, QuizEditContext& context) {
  QuestionTypes::PickNumber(CreatorUI::LabelledRow(parent, "quiz.text.minLetters", 180, "quiz.text.minLetters.tip"),
                            context, "minLetters", FreeText::MinChoices, FreeText::MinLetters(context.item()),
                            [](int letters) {
                              return letters > 0 ? QueltLoc::Get("quiz.text.minLetters.n", {letters})
                                                 : QueltLoc::Get("quiz.text.minLetters.any");
                            });
}

}  // namespace

FreeText::FreeText()
    : QuestionTypeBase({.id = "text",
                        .group = "write",
                        .icon = "keyboard",
                        .place = 9,
                        .parts = true,
                        .columns = {"quiz.sheet.accepted"}}) {}

// Data without a check counts as exact.
std::string FreeText::Check(const QuizItem& item) { return TextOf(item.data, "check", Exact); }
bool FreeText::PointsOnceAccepted(const QuizItem& item) {
  // The host check is tested first because "pointsWhen" may be left over from it after another
  // check was chosen.
  return Check(item) == Host && TextOf(item.data, "pointsWhen", PointsAccepted) == PointsAccepted;
}
int FreeText::MinLetters(const QuizItem& item) { return IntOf(item.data, "minLetters"); }

std::string FreeText::Map(const QuizItem& item, std::string_view key, std::string_view language) {
  return WordGroup::Say(PartOf(item.data, key), language);
}

Json FreeText::CreateDefault(const std::string&) const {
  Json data = Json::object();
  data["check"] = Exact;
  data["accepted"] = data["hostHint"] = Json::object();
  data["lines"] = 1;
  return data;
}

// The host check and no check need nothing. An exact check needs an accepted text, and keywords
// need enough groups to reach the number asked for.
std::vector<std::string_view> FreeText::Validate(const QuizItem& item) const {
  const std::string check = Check(item);
  if (check == Exact && Map(item, "accepted", "").empty()) return {"quiz.check.accepted"};
  if (check == Keywords) {  // nobody can mention a group without words
    const auto groups = Groups(item);
    const auto usable = std::ranges::count_if(groups, [](const WordGroup& group) { return !group.AllWords().empty(); });
    // With 3 needed and four groups of which two have no words, 2 is below 3 and the question is
    // reported. At least one usable group is asked for even if the number needed is 0.
    if (usable < std::max(Needed(item), 1)) return {"quiz.check.keywords"};
  }
  return {};
}

void FreeText::BuildEditor(Node& parent, QuizEditContext& context) const {
  const std::string check = Check(context.item());
  CreatorUI::Label(parent, "quiz.text.check", TextRole::BodySmall);
  auto choose = [&context](int now) {
    context.Data()["check"] = Checks[static_cast<size_t>(now)];
    context.Changed();
    // The settings below depend on the check, so the editor has to be rebuilt. The switch for more
    // lines does without this.
    context.Refresh();
  };
  CreatorUI::ChoiceGrid(
      parent, "Check",
      {"quiz.text.check.exact", "quiz.text.check.keywords", "quiz.text.check.host", "quiz.text.check.none"},
      CreatorLists::PlaceIn(Checks, check), 2, {&context, choose},
      {"quiz.text.check.exact.tip", "quiz.text.check.keywords.tip", "quiz.text.check.host.tip",
       "quiz.text.check.none.tip"});
  if (check == Exact) {
    AddText(parent, context, "accepted");
    CreatorUI::Hint(parent, "quiz.text.accepted.hint");
  } else if (check == Keywords) {
    KeywordsEditor::Build(parent, context);
  } else {
    if (check == Host) {
      AddText(parent, context, "hostHint");
      AddPointsWhen(parent, context);
    }
    AddMinLetters(parent, context);
  }
  auto stretch = [&context](bool on) {
    // Anything above 1 counts as several lines, both for this switch and for the player.
    context.Data()["lines"] = on ? 4 : 1;
    context.Changed();
  };
  CreatorUI::SwitchRow(parent, "quiz.text.lines", "", IntOf(context.Data(), "lines", 1) > 1, {&context, stretch});
}

void FreeText::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  // The least length may be left over from another kind of check. A right answer can be shorter, so it counts only
  // where the editor shows it.
  const std::string check = Check(context.item);
  const int least = check == Exact || check == Keywords ? 0 : MinLetters(context.item);
  // Spaces around the text don't count, so "  hi " has 2 letters. The ready test and the counter
  // both use this and therefore agree.
  auto length = [](const std::string& typed) { return static_cast<int>(Text::Length(Text::Trim(typed))); };
  // The field comes first, but what stands below follows each letter.
  auto below = std::make_shared<std::function<void(const std::string&)>>();
  TypedAnswer::Build(
      parent, context,
      {.placeholderKey = "quiz.play.typeHere",
       .lines = IntOf(context.item.data, "lines", 1) > 1,
       .ready = [least, length](const std::string& typed) { return length(typed) >= std::max(1, least); },
       .changed =
           [below](const std::string& typed) {
             if (*below) (*below)(typed);
           }});
  const Ref<KeywordChips> chips(KeywordChips::Build(parent, context));
  Ref<::Label> counter;
  if (least > 0 && !context.reveal) {
    Box& row = CreatorUI::Row(parent, "Length", 8, 22);
    ::Label& rule = CreatorUI::Words(row, QueltLoc::GetIn(context.language, "quiz.play.minLetters", {least}),
                                     TextRole::BodySmall, ColorRole::TextMuted);
    Factory::Size(rule, -1, -1, 1);
    counter = CreatorUI::Words(row, "", TextRole::BodyStrong, ColorRole::TextSecondary);
    Factory::Size(counter->SetAlign(AlignX::Right, AlignY::Middle), 160, 22, 0);
  }
  *below = [chips, counter, least, length, language = context.language](const std::string& typed) {
    if (chips) chips->Paint(typed);
    if (!counter) return;
    // With a least length of 20, 12 typed letters show in the quiet colour, and from 20 on the
    // counter turns to the colour of success.
    counter->SetText(QueltLoc::GetIn(language, "quiz.play.letters", {length(typed), least}));
    CreatorUI::Tone(*counter, length(typed) < least ? ColorRole::TextSecondary : ColorRole::Success);
  };
  (*below)(TypedAnswer::Shown(context));
}

QuizGrade FreeText::Grade(const QuizItem& item, const Json& answer) const {
  const std::string check = Check(item), typed = Typed(answer);
  if (check == Exact) return QuizGrade::Of(Accepts(item, typed));
  const int needed = check == Keywords ? Needed(item) : 0;
  // Covers the host check and no check, where any answer is graded as right, and keywords with
  // none needed. It also keeps the division below from dividing by zero.
  if (needed == 0) return QuizGrade::Of(true);
  const int hits = static_cast<int>(std::ranges::count(Found(item, typed), true));
  // With 3 groups needed, 2 found give a wrong answer with a share of 0.67 and 1 still missing; 4
  // found give a right one, with the share held at 1 and none missing.
  return {hits >= needed, std::min(static_cast<float>(hits) / static_cast<float>(needed), 1.0f),
          std::max(needed - hits, 0)};
}

std::string FreeText::Describe(const QuizItem&, const Json& answer, const std::string&) const { return Typed(answer); }

// Answers that say the same share a bar, in the words of the first.
std::vector<QuizBar> FreeText::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                       const std::string&) const {
  std::vector<QuizBar> bars;
  std::unordered_map<std::string, size_t> places;
  for (const Json& answer : answers) {
    if (!answer.is_string()) continue;
    // The size is taken before the bar is added, so it is the position that the new bar will get.
    // These positions are no longer valid once the bars are sorted.
    const auto [found, added] = places.try_emplace(Plain(Typed(answer)), bars.size());
    if (added) bars.push_back({Typed(answer), 0, false});
    ++bars[found->second].value;
  }
  // The sort is stable, so bars of equal height stay in the order in which their answers first
  // came. It has to run before the cut, which drops the rarest.
  std::ranges::stable_sort(bars, std::greater(), &QuizBar::value);
  if (bars.size() > MostBars) bars.resize(MostBars);
  // Marked after the cut, so dropped bars aren't checked. Without an exact check no bar is marked
  // right.
  for (QuizBar& bar : bars) bar.right = Check(item) == Exact && Accepts(item, bar.label);
  return bars;
}

// Takes the first cell as the accepted text. The texts of other languages are dropped, while
// entries such as "lines" stay as they are. A row without cells gives an empty text.
void FreeText::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const {
  if (!item.data.is_object()) item.data = Json::object();
  item.data["check"] = Exact;
  item.data["accepted"] = Json::object();
  item.data["accepted"][language] = cells.empty() ? std::string() : Text::Trim(cells[0]);
}

std::string FreeText::RightWords(const QuizItem& item, const std::string& language) const {
  if (Check(item) != Exact) return {};
  std::vector<std::string> words;
  // A slash separates alternatives, and blank ones are dropped: "grey/ gray /" becomes "grey /
  // gray".
  for (const std::string& piece : Text::Split(Map(item, "accepted", language), "/")) {
    if (std::string word = Text::Trim(piece); !word.empty()) words.push_back(std::move(word));
  }
  return Text::Join(words, " / ");
}

}  // namespace Quelt::Creator
