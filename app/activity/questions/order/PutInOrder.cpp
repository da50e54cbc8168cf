/*
 * Runs the question whose items must be put in order. The items are stored in their right order,
 * so the list itself is the solution and no separate key exists. An order travels as a list of
 * ids: Arranged gives the first one, OrderBoard changes it through Moved, and the confirm button
 * hands it on as the answer. Settled goes before the comparisons in Grade, Summary and KeepRight,
 * so that items with the same text can stand in for each other. Between tries, KeepRight leaves
 * "arranged" and "pinned" in the state, from which BuildPlayer starts again.
 */
#include "app/activity/questions/order/PutInOrder.h"

#include "app/activity/questions/AnswerParts.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/order/OrderBoard.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Order = PutInOrder::Order;

namespace {

QuizWords Items(const QuizItem& item) { return QuestionTypes::Words(item.data, "items"); }

Order RightOrder(const QuizWords& words) {
  Order ids;
  for (const QuizWord& word : words) ids.push_back(word.Id());
  return ids;
}

// The result points into the list that was passed in, so that list must outlive it; an unknown id
// gives null.
const QuizWord* Find(const QuizWords& words, std::string_view id) {
  auto found = std::ranges::find_if(words, [&](const QuizWord& word) { return word.Id() == id; });
  return found == words.end() ? nullptr : &*found;
}

// Nobody can tell items with the same text apart: each takes the place that is its own, if the other stands there.
Order Settled(const QuizWords& words, Order given) {
  // If "a" and "c" have the same text, the given c, b, a becomes a, b, c. Ids that aren't among
  // the words stay where they are, and a short answer is checked only as far as it goes.
  for (size_t i = 0; i < std::min(words.size(), given.size()); ++i) {
    const QuizWord* there = Find(words, given[i]);
    auto own = std::ranges::find(given, words[i].Id());
    if (there && own != given.end() && there->text == words[i].text) std::swap(given[i], *own);
  }
  return given;
}

// As the learner left it; at first mixed, and never right already.
Order Arranged(const QuizPlayContext& context, const Order& right, const Order& stored) {
  // A stored order counts only while it has exactly the present ids; once items were added or
  // removed, a new mix is made.
  if (std::ranges::is_permutation(stored, right)) return stored;
  Random random = AnswerParts::By(context.item, "items");
  Order mixed = right;
  for (int tries = 0; tries < 7 && mixed == right; ++tries) random.Shuffle(mixed);
  // After seven shuffles that all came out right, a swap forces a difference. A single item can
  // only stay as it is.
  if (mixed == right && mixed.size() > 1) std::swap(mixed[0], mixed[1]);
  (*context.state)["arranged"] = mixed;
  return mixed;
}

}  // namespace

Order PutInOrder::Moved(const Order& before, const Order& pinned, const std::string& id, size_t to) {
  auto isPinned = [&](const std::string& one) { return std::ranges::find(pinned, one) != pinned.end(); };
  const auto from = static_cast<size_t>(std::ranges::find(before, id) - before.begin());
  // An unknown id gives a from equal to the size and is refused here, as are a target past the end
  // and a pinned item.
  if (from >= before.size() || to >= before.size() || isPinned(id)) return before;
  std::vector<size_t> free;
  Order others;
  for (size_t i = 0; i < before.size(); ++i) {
    if (isPinned(before[i])) continue;
    free.push_back(i);
    if (i != from) others.push_back(before[i]);
  }
  // The nearest free place; of two, the one on the side that it came from.
  auto distance = [to](size_t place) { return place > to ? place - to : to - place; };
  size_t target = 0;
  for (size_t i = 1; i < free.size(); ++i) {
    const size_t now = distance(free[i]), best = distance(free[target]);
    // The free places go upwards, so a tie first keeps the lower one. With b pinned in a, b, c, d,
    // dragging d to place 1 ties 0 with 2; d came from below, so it takes 2 and gives a, b, d, c.
    if (now < best || (now == best && from > to)) target = i;
  }
  // The others are one fewer than the free places, so even the last target is a valid spot to
  // insert at.
  others.insert(others.begin() + static_cast<ptrdiff_t>(target), id);
  Order after = before;
  // Only free places are refilled, so pinned items keep their index. With b pinned in a, b, c, d,
  // moving a to place 2 gives c, b, a, d.
  for (size_t i = 0; i < free.size(); ++i) after[free[i]] = others[i];
  return after;
}

PutInOrder::PutInOrder()
    : QuestionTypeBase({.id = "order",
                        .group = "order",
                        .icon = "swap_vert",
                        .place = 5,
                        .parts = true,
                        .columns = {"quiz.sheet.inOrder"},
                        .whole = true}) {}

Json PutInOrder::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  QuizWords words;
  for (const char* id : {"a", "b", "c"}) words.push_back(QuestionTypes::Word(id, language, ""));
  QuestionTypes::SetWords(data, "items", words);
  return data;
}

std::vector<std::string_view> PutInOrder::Validate(const QuizItem& item) const {
  if (Items(item).size() < 3) return {"quiz.check.threeItems"};
  return {};
}

bool PutInOrder::CanBeAnswered(const QuizItem& item) const { return !Items(item).empty(); }

void PutInOrder::BuildEditor(Node& parent, QuizEditContext& context) const {
  CreatorUI::Overline(parent, "quiz.edit.rightOrder");
  CreatorUI::Hint(parent, "quiz.order.hint");
  const Order order = RightOrder(Items(context.item()));
  auto addUp = [&context, first = order.empty() ? std::string() : order[0]](Node& row, const QuizWord& word) {
    auto up = [&context, id = word.Id()] {
      // Reads the items afresh, as they may have changed since the row was built. The loop begins
      // at 1 because the first item has nothing above it to swap with.
      QuizWords words = QuestionTypes::Words(context.Data(), "items");
      for (size_t i = 1; i < words.size(); ++i) {
        if (words[i].Id() != id) continue;
        std::swap(words[i - 1], words[i]);
        break;
      }
      QuestionTypes::SetWords(context.Data(), "items", words);
      context.Changed();
      // The rows still stand in the old order, so they are built anew after the data has changed.
      context.Refresh();
    };
    QueltButton& button =
        CreatorUI::IconButton(row, "Up", "arrow_upward", "quiz.order.up.tip", {&context, up}, ControlSize::Small);
    if (word.Id() != first) return;
    button.SetInteractable(false);
    button.node().Need<::Group>().SetAlpha(0);  // it only keeps its place, so that all words begin at the same one
  };
  QuestionTypes::WordRows(parent, context,
                          {.key = "items", .addKey = "quiz.edit.addItem", .least = 3, .most = 8, .mark = addUp});
}

void PutInOrder::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  const QuizWords words = Items(context.item);
  const Order right = RightOrder(words);
  OrderBoard& board = OrderBoard::Make(parent, context);
  if (context.reveal) {
    for (const std::string& id : Ids(context.given)) {
      // Takes each known id once, so unknown and repeated ids in an answer bring no rows.
      if (Find(words, id) && std::ranges::find(board.order, id) == board.order.end()) board.order.push_back(id);
    }
    // Without an answer, the right order would stand there: also where it stays a secret.
    if (board.order.empty() && !context.showRight)
      board.order = Arranged(context, right, Ids(PartOf(*context.state, "arranged")));
    // Items that the answer left out follow in their right order, so that each item gets a row.
    for (const std::string& id : right) {
      if (std::ranges::find(board.order, id) == board.order.end()) board.order.push_back(id);
    }
    // Same-text items are settled before the rows are marked, to agree with Grade.
    board.order = Settled(words, std::move(board.order));
  } else {
    board.order = Arranged(context, right, Ids(PartOf(*context.state, "arranged")));
    for (const std::string& id : Ids(PartOf(*context.state, "pinned"))) {
      const auto place = std::ranges::find(board.order, id) - board.order.begin();
      // A pin holds only if the item still stands at its right place, as the order may have been
      // mixed anew since it was stored. An id that isn't found gives the size as its place and
      // fails the first test.
      if (place < std::ssize(right) && right[static_cast<size_t>(place)] == id) board.pinned.push_back(id);
    }
  }
  for (size_t i = 0; i < board.order.size(); ++i) {
    // Find can't give null here: both branches leave only ids that come from these words.
    const QuizWord& word = *Find(words, board.order[i]);
    const auto place = static_cast<size_t>(std::ranges::find(right, word.Id()) - right.begin());
    board.AddRow(i, word, place);
  }
  if (context.reveal) return;
  board.ShowHint();
  QuestionTypes::Confirm(parent, context, [board = Ref<OrderBoard>(board)] { return Json(board->order); });
}

QuizGrade PutInOrder::Grade(const QuizItem& item, const Json& answer) const {
  const QuizWords words = Items(item);
  const Order right = RightOrder(words), given = Settled(words, Ids(answer));
  size_t hits = 0;
  // Counts items at their exact place: for a, b, c, d the answer a, c, b, d has 2 hits of 4, and
  // b, c, d, a has none. Missing items can't hit but still count in the total.
  for (size_t i = 0; i < std::min(right.size(), given.size()); ++i) hits += right[i] == given[i];
  return AnswerParts::Grade(hits, right.size());
}

std::string PutInOrder::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  const QuizWords words = Items(item);
  std::string text;
  for (const std::string& id : Ids(answer)) {
    const QuizWord* word = Find(words, id);
    // An id whose item no longer exists is left out of the text.
    if (!word) continue;
    if (!text.empty()) text += " > ";
    text += QuestionTypes::Say(word->text, language);
  }
  return text;
}

std::string PutInOrder::RightWords(const QuizItem& item, const std::string& language) const {
  return Describe(item, Json(RightOrder(Items(item))), language);
}

// The five orders that were given most often.
std::vector<QuizBar> PutInOrder::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                         const std::string& language) const {
  struct Group {
    Order order;
    size_t first = 0, count = 0;
  };
  const QuizWords words = Items(item);
  std::map<Order, Group> groups;
  for (size_t i = 0; i < answers.size(); ++i) {
    if (!answers[i].is_array()) continue;
    // Answers that differ only by a swap of same-text items fall into one group.
    Order order = Settled(words, Ids(answers[i]));
    Group& group = groups.try_emplace(order, Group{order, i, 0}).first->second;
    ++group.count;
  }
  std::vector<Group> sorted;
  for (auto& [order, group] : groups) sorted.push_back(std::move(group));
  std::ranges::sort(sorted, [](const Group& a, const Group& b) {
    // The most frequent order comes first; on a tie, the one that was given earlier.
    return a.count != b.count ? a.count > b.count : a.first < b.first;
  });
  const Order right = RightOrder(words);
  std::vector<QuizBar> bars;
  for (const Group& group : sorted) {
    if (bars.size() == 5) break;
    // Describes the first answer of the group as it was given; settling swaps only items of equal
    // text, so the words read the same.
    bars.push_back(
        {Describe(item, answers[group.first], language), static_cast<float>(group.count), group.order == right});
  }
  return bars;
}

void PutInOrder::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const {
  QuizWords words;
  for (const std::string& cell : cells) {
    const std::string text = Text::Trim(cell);
    // The new id is made from the words so far, which is why each word is added before the next id
    // is asked for. Blank cells are skipped, and the order of the cells becomes the right order.
    if (!text.empty()) words.push_back(QuestionTypes::Word(QuestionTypes::NewWordId(words), language, text));
  }
  QuestionTypes::SetWords(item.data, "items", words);
}

void PutInOrder::KeepRight(const QuizItem& item, const Json& tried, Json& state) const {
  const QuizWords words = Items(item);
  // Settling first lets an item be pinned when its same-text twin was put in its place.
  const Order right = RightOrder(words), order = Settled(words, Ids(tried));
  Order pinned;
  for (size_t i = 0; i < std::min(right.size(), order.size()); ++i) {
    // If the right order is a, b, c and a, c, b was tried, only a is pinned, and the next try
    // begins from a, c, b.
    if (right[i] == order[i]) pinned.push_back(order[i]);
  }
  state["arranged"] = order;
  state["pinned"] = pinned;
}

}  // namespace Quelt::Creator
