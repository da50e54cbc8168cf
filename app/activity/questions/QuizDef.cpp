/*
 * Works out what a quiz shows and asks as a whole: names and labels, the number of questions, the
 * points to earn and the next free ids. Pools and questions share one list, so both totals first
 * gather the ids that pools claim, skip those questions, and let each pool stand for what it
 * draws. Nothing is cached.
 */
#include "app/activity/questions/QuizDef.h"

#include <set>

#include "app/activity/questions/QuestionTypes.h"

namespace Quelt::Creator {

namespace {

std::set<std::string, std::less<>> InPools(const QuizDef& quiz) {
  std::set<std::string, std::less<>> ids;
  for (const QuizItem& item : quiz.items) {
    if (item.IsPool()) ids.insert(item.pool.begin(), item.pool.end());
  }
  return ids;
}

template <class List>
std::string FreeId(const std::string& prefix, size_t number, const List& list) {
  // Tries numbers upward until one is free. With q1 and q3, `NewItemId` starts at 3, finds q3
  // taken and returns "q4".
  std::string id;
  do {
    id = prefix + std::to_string(number++);
  } while (std::ranges::any_of(list, [&](const auto& one) { return one.id == id; }));
  return id;
}

}  // namespace

std::string QuizItem::Label(const QuizDef& quiz) const {
  std::string label = id;
  const std::vector<const QuizItem*> questions = quiz.Questions();
  auto found = std::ranges::find_if(questions, [&](const QuizItem* one) { return one->id == id; });
  // The number is the place among all questions, pooled ones included, so it changes when they are
  // reordered, while `id` stays.
  if (!IsPool() && found != questions.end()) label = "Q" + std::to_string(found - questions.begin() + 1);
  return name.value_or("").empty() ? label : label + " · " + *name;
}

std::string QuizDef::Name() const {
  std::string name = title.Get();
  return name.empty() ? QueltLoc::Get("quiz.untitled") : name;
}

std::vector<const QuizItem*> QuizDef::Questions() const {
  std::vector<const QuizItem*> questions;
  for (const QuizItem& item : items) {
    // The pointers lead into `items` and can dangle once items are added or removed.
    if (!item.IsPool()) questions.push_back(&item);
  }
  return questions;
}

const QuizItem* QuizDef::Item(std::string_view itemId) const {
  auto found = std::ranges::find(items, itemId, &QuizItem::id);
  return found == items.end() ? nullptr : &*found;
}

// The cast is allowed because this overload is only called on a quiz that isn't const.
QuizItem* QuizDef::Item(std::string_view itemId) { return const_cast<QuizItem*>(std::as_const(*this).Item(itemId)); }

int QuizDef::QuestionCount() const {
  const auto pooled = InPools(*this);
  int count = 0;
  for (const QuizItem& item : items) {
    // The clamp keeps a pool within what it holds: a draw of 5 from 3 questions counts 3, a
    // negative one 0.
    if (item.IsPool())
      count += std::clamp(item.draw, 0, static_cast<int>(item.pool.size()));
    else if (!pooled.contains(item.id))
      ++count;
  }
  return count;
}

// A pool counts with the average of its questions, as nobody knows which of them are drawn.
float QuizDef::TotalPoints() const {
  const auto pooled = InPools(*this);
  float total = 0;
  for (const QuizItem& item : items) {
    if (!item.IsPool()) {
      if (!pooled.contains(item.id) && QuestionTypes::IsGraded(item.type)) total += item.points;
      continue;
    }
    float sum = 0;
    int graded = 0;
    for (const std::string& member : item.pool) {
      const QuizItem* question = Item(member);
      if (!question || !QuestionTypes::IsGraded(question->type)) continue;
      sum += question->points;
      ++graded;
    }
    // Without graded members the average would be 0 / 0 and turn the total into NaN. Members worth
    // 10 and 20 with a draw of 1 add 15.
    if (graded)
      total += sum / static_cast<float>(graded) *
               static_cast<float>(std::clamp(item.draw, 0, static_cast<int>(item.pool.size())));
  }
  return total;
}

std::string QuizDef::NewItemId(bool pool) const {
  const auto same = std::ranges::count_if(items, [&](const QuizItem& item) { return item.IsPool() == pool; });
  return FreeId(pool ? "p" : "q", static_cast<size_t>(same) + 1, items);
}

std::string QuizDef::NewSectionId() const { return FreeId("s", sections.size() + 1, sections); }

}  // namespace Quelt::Creator
