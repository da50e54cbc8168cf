/*
 * Defines the sorting question on top of its JSON data: groups, cards, pairs of similar groups and
 * a layout. The editor's callbacks read that data afresh, write it back through the context and
 * report the change, while playing is handed to SortBoard. An answer maps card ids to group ids.
 * Grade, Summary, KeepRight and the marks on the board all judge it by the same Right, so they
 * agree on each card.
 */
#include "app/activity/questions/sort/SortGroups.h"

#include "app/activity/questions/AnswerParts.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/sort/SortBoard.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

namespace {

// The order counts in the text: g1 and g2 give g1|g2, turned round they give g2|g1. Whoever looks
// up a pair has to try both.
std::string Pair(const QuizWord& a, const QuizWord& b) { return a.Id() + "|" + b.Id(); }

bool Exists(const QuizWords& groups, const std::optional<std::string>& id) {
  // False both for a card that names no group and for one whose group was deleted.
  return id && std::ranges::find(groups, id, &QuizWord::id) != groups.end();
}

// One without a name is called by the letter of its row.
std::vector<std::string> GroupNames(QuizEditContext& context) {
  // The names keep the order of the groups, since the dropdown and the pairs address them by
  // index. The size so far is the index of the current group, so an unnamed third one gets the
  // letter for 2.
  std::vector<std::string> names;
  for (const QuizWord& group : SortGroups::Groups(context.item())) {
    const std::string name = group.text.In(context.language);
    names.push_back(name.empty() ? QuestionTypes::Letter(names.size()) : name);
  }
  return names;
}

void AddGroupOf(Node& row, QuizEditContext& context, const QuizWord& card, const QuizWords& groups) {
  const auto lies = std::ranges::find(groups, card.group, &QuizWord::id);
  // A group that is not found shows as the first, which is also where Complete puts such a card.
  const int chosen = lies == groups.end() ? 0 : static_cast<int>(lies - groups.begin());
  // The index refers to the groups as they were when the row was built, so they are captured as a
  // copy. The cards are read anew, or a choice would write back old ones over edits made since.
  auto choose = [&context, groups, id = card.id](int index) {
    QuizWords cards = SortGroups::Cards(context.item());
    for (QuizWord& one : cards) {
      if (one.id == id) one.group = groups[static_cast<size_t>(index)].id;
    }
    QuestionTypes::SetWords(context.Data(), "cards", cards);
    context.Changed();
  };
  DropDown& list = CreatorUI::Dropdown(row, GroupNames(context), chosen, {&context, choose}, 120);
  context.Renamed.Listen(Action<>(&list, [&list, &context] { list.SetOptions(GroupNames(context)); }));
}

// Whether cards of two groups may lie in either.
void AddPair(Node& parent, QuizEditContext& context, const QuizWords& groups, size_t first, size_t second) {
  const QuizWord &a = groups[first], &b = groups[second];
  const std::string pair = Pair(a, b), turned = Pair(b, a);
  const SortGroups::Pairs similar = SortGroups::Similar(context.item());
  // The names are looked up by position at each renaming. If fewer groups are left by then, say
  // two names for the indexes 0 and 2, the text is empty instead of reading past the end.
  const auto words = [&context, first, second] {
    const std::vector<std::string> names = GroupNames(context);
    return std::max(first, second) < names.size() ? names[first] + "  ~  " + names[second] : std::string();
  };
  ::Label& label = CreatorUI::Words(parent, "", TextRole::BodySmall);
  label.SetTags(false).SetText(words());
  context.Renamed.Listen(Action<>(&label, [&label, words] { label.SetText(words()); }));
  auto change = [&context, pair, turned](bool on) {
    SortGroups::Pairs pairs = SortGroups::Similar(context.item());
    // The turned form goes in either case. A pair is thus kept in one form only, and switching off
    // also removes one that was saved the other way round.
    pairs.erase(turned);
    if (on)
      pairs.insert(pair);
    else
      pairs.erase(pair);
    context.Data()["similar"] = pairs;
    context.Changed();
  };
  CreatorUI::SwitchRow(parent, "quiz.sort.noCost", "", similar.contains(pair) || similar.contains(turned),
                       {&context, change});
}

}  // namespace

QuizWords SortGroups::Groups(const QuizItem& item) { return QuestionTypes::Words(item.data, "groups"); }
QuizWords SortGroups::Cards(const QuizItem& item) { return QuestionTypes::Words(item.data, "cards"); }

SortGroups::Pairs SortGroups::Similar(const QuizItem& item) {
  // A pair that is listed twice counts once, because it goes into a set.
  const std::vector<std::string> pairs = Ids(PartOf(item.data, "similar"));
  return {pairs.begin(), pairs.end()};
}

// A card without a home group or without a place is wrong, even if both are empty. Similarity
// holds both ways but is not passed on: with g1|g2 and g2|g3, a card of g1 is still wrong in g3.
bool SortGroups::Right(const std::string& should, const std::string& went, const Pairs& similar) {
  if (should.empty() || went.empty()) return false;
  return should == went || similar.contains(should + "|" + went) || similar.contains(went + "|" + should);
}

bool SortGroups::Right(const QuizWord& card, const Json& answer, const Pairs& similar) {
  return Right(card.group.value_or(""), TextOf(answer, card.Id()), similar);
}

SortGroups::SortGroups()
    : QuestionTypeBase(
          {.id = "sort", .group = "order", .icon = "folder_open", .place = 7, .parts = true, .spread = true}) {}

// One card starts in each of the two groups. No layout is set, which the editor and the board both
// take for the grid.
Json SortGroups::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  data["similar"] = Json::array();
  QuestionTypes::SetWords(data, "groups",
                          {QuestionTypes::Word("g1", language, ""), QuestionTypes::Word("g2", language, "")});
  QuestionTypes::SetWords(
      data, "cards",
      {QuestionTypes::Word("a", language, "", false, "g1"), QuestionTypes::Word("b", language, "", false, "g2")});
  return data;
}

// Collects the problems instead of stopping at the first. Without cards the check of their groups
// passes, so only their number is reported.
std::vector<std::string_view> SortGroups::Validate(const QuizItem& item) const {
  const QuizWords groups = Groups(item), cards = Cards(item);
  std::vector<std::string_view> problems;
  if (groups.size() < 2) problems.push_back("quiz.check.twoGroups");
  if (cards.size() < 2) problems.push_back("quiz.check.twoCards");
  if (!std::ranges::all_of(cards, [&](const QuizWord& card) { return Exists(groups, card.group); }))
    problems.push_back("quiz.check.cardGroup");
  return problems;
}

// Less strict than Validate: one group and one card are enough to play.
bool SortGroups::CanBeAnswered(const QuizItem& item) const { return !Groups(item).empty() && !Cards(item).empty(); }

// Every card lies in a group, as its row shows it: a new one, and one whose group was deleted, in the first.
void SortGroups::Complete(QuizItem& item) const {
  const QuizWords groups = Groups(item);
  QuizWords cards = Cards(item);
  bool changed = false;
  for (QuizWord& card : cards) {
    // Without groups there is no first one to move the card to, so it stays as it is.
    if (groups.empty() || Exists(groups, card.group)) continue;
    card.group = groups[0].id;
    changed = true;
  }
  // The data is written only if a card was moved, so a question that was complete stays untouched.
  if (changed) QuestionTypes::SetWords(item.data, "cards", cards);
}

void SortGroups::BuildEditor(Node& parent, QuizEditContext& context) const {
  Complete(context.item());  // of an older one: that is no change of whoever opens it
  const QuizWords groups = Groups(context.item());
  CreatorUI::Overline(parent, "quiz.edit.groups");
  QuestionTypes::WordRows(
      parent, context,
      {.key = "groups", .addKey = "quiz.edit.addGroup", .least = 2, .most = 6, .placeholderKey = "quiz.sort.group"});
  CreatorUI::Overline(parent, "quiz.edit.cards");
  QuestionTypes::WordRows(
      parent, context,
      {.key = "cards",
       .addKey = "quiz.edit.addCard",
       .least = 2,
       .most = 30,
       .mark = [&context, groups](Node& row, const QuizWord& card) { AddGroupOf(row, context, card, groups); },
       .pictures = true,
       .placeholderKey = "quiz.sort.card"});

  CreatorUI::Label(parent, "quiz.sort.layout", TextRole::BodySmall);
  auto arrange = [&context](int index) {
    context.Data()["layout"] = index == 1 ? LayoutPyramid : LayoutGrid;
    context.Changed();
  };
  // The comparison serves as the chosen index: false is 0, the grid, and true is 1, the pyramid.
  // This has to match the order of the options and the test in arrange.
  CreatorUI::Choice(parent, "Layout", {"quiz.sort.layout.grid", "quiz.sort.layout.pyramid"},
                    TextOf(context.Data(), "layout") == LayoutPyramid, {&context, arrange}, {},
                    {"quiz.sort.layout.grid.tip", "quiz.sort.layout.pyramid.tip"});
  if (groups.size() < 2) return;
  CreatorUI::Label(parent, "quiz.sort.similar", TextRole::BodySmall);
  // The inner loop starts after i, so each pair gets one switch: 4 groups give 6, and the 6 that
  // the editor allows give 15.
  for (size_t i = 0; i < groups.size(); ++i) {
    for (size_t j = i + 1; j < groups.size(); ++j) AddPair(parent, context, groups, i, j);
  }
}

void SortGroups::BuildPlayer(Node& parent, QuizPlayContext& context) const { SortBoard::Make(parent, context); }

// Cards that were not placed count as wrong: with 8 cards, 6 of them placed and 5 of those right,
// the grade is made from 5 of 8.
QuizGrade SortGroups::Grade(const QuizItem& item, const Json& answer) const {
  const QuizWords cards = Cards(item);
  const Pairs similar = Similar(item);
  return AnswerParts::Grade(static_cast<size_t>(std::ranges::count_if(
                                cards, [&](const QuizWord& card) { return Right(card, answer, similar); })),
                            cards.size());
}

// Gives text such as Dog > Animals; Rose > -, in the order of the question. The dash stands for a
// card that was not placed or whose group is gone.
std::string SortGroups::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  const QuizWords groups = Groups(item), cards = Cards(item);
  std::string text;
  for (size_t i = 0; i < cards.size(); ++i) {
    const std::optional<std::string> went = TextOf(answer, cards[i].Id());
    auto group = std::ranges::find(groups, went, &QuizWord::id);
    if (!text.empty()) text += "; ";
    text += QuestionTypes::NameOf(cards, i, language) + " > ";
    text += group == groups.end() ? "-" : QuestionTypes::Say(group->text, language);
  }
  return text;
}

std::vector<QuizBar> SortGroups::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                         const std::string& language) const {
  const QuizWords cards = Cards(item);
  const Pairs similar = Similar(item);
  // Count gets two functions over the card's index, one for its name and one that tells whether a
  // given answer has it right.
  return AnswerParts::Count(
      cards.size(), answers, [&](size_t i) { return QuestionTypes::NameOf(cards, i, language); },
      [&](size_t i, const Json& answer) { return Right(cards[i], answer, similar); });
}

// Prepares the state for another try. Right cards stay in the group the learner chose, even if it
// is only a similar one, and the rest are left out of sorted, so ReadDeck deals them again. The
// pile is not touched, which keeps their order.
void SortGroups::KeepRight(const QuizItem& item, const Json& tried, Json& state) const {
  const Pairs similar = Similar(item);
  Json sorted = Json::object(), undo = Json::array();
  for (const QuizWord& card : Cards(item)) {
    if (!Right(card, tried, similar)) continue;
    sorted[card.Id()] = TextOf(tried, card.Id());
    // Cards that were kept can still be taken back. The answer does not tell when each was placed,
    // so they are listed in the order of the question.
    undo.push_back(card.Id());
  }
  state["sorted"] = std::move(sorted);
  state["undo"] = std::move(undo);
}

}  // namespace Quelt::Creator
