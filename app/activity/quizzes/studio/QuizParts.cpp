/*
 * Works out which section and pool each item of a quiz belongs to, and makes the changes to them.
 * The items lie in one flat list: a section is only named by its items, and a pool holds the ids
 * of its members, which are items themselves. SectionOf and InPools read this, Rows turns it into
 * the order of reading, and the changing functions build on them. Nothing is stored between calls.
 */
#include "app/activity/quizzes/studio/QuizParts.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/interface/widgets/lists/QueltReorder.h"
#include "app/making/panels/NewNumber.h"
#include "base/Text.h"

namespace Quelt::Creator {

std::string QuizParts::SectionOf(const QuizDef& quiz, const QuizItem& item) {
  // A section that no longer exists counts as none, so such an item shows up in the first section
  // and isn't lost. A quiz without sections gives an empty id.
  if (item.section && std::ranges::count(quiz.sections, *item.section, &QuizSection::id)) return *item.section;
  return quiz.sections.empty() ? "" : quiz.sections.front().id;
}

// The views point into the ids stored in the quiz, so the set must not be used after its pools
// have changed.
std::set<std::string_view> QuizParts::InPools(const QuizDef& quiz, std::string_view but) {
  std::set<std::string_view> ids;
  for (const QuizItem& item : quiz.items) {
    if (item.IsPool() && item.id != but) ids.insert(item.pool.begin(), item.pool.end());
  }
  return ids;
}

std::vector<QuizParts::Row> QuizParts::Rows(const QuizDef& quiz) {
  std::vector<Row> rows;
  const std::set<std::string_view> pooled = InPools(quiz);
  // The first pass sorts the loose items by section, in the order of the list. The second walks
  // the sections and puts members right below their pool, under the pool's section whatever their
  // own is.
  std::map<std::string, std::vector<const QuizItem*>> bySection;
  for (const QuizItem& item : quiz.items) {
    if (!pooled.contains(item.id)) bySection[SectionOf(quiz, item)].push_back(&item);
  }
  int number = 0;
  for (const QuizSection& section : quiz.sections) {
    rows.push_back({.section = section.id});
    for (const QuizItem* item : bySection[section.id]) {
      // A pool takes no number but its members do: a question, a pool of two and another question
      // give 1, 0, 2, 3, 4.
      rows.push_back({.section = section.id, .item = item->id, .number = item->IsPool() ? 0 : ++number});
      for (const std::string& member : item->IsPool() ? item->pool : std::vector<std::string>()) {
        // An id without a question gets no row and uses up no number.
        if (quiz.Item(member))
          rows.push_back({.section = section.id, .item = member, .pool = item->id, .number = ++number});
      }
    }
  }
  return rows;
}

// ---- changing it

namespace {
// Nobody can get more questions than there are.
void FitDraw(QuizItem& pool) { pool.draw = std::clamp(pool.draw, 1, std::max(1, static_cast<int>(pool.pool.size()))); }
}  // namespace

// The pointers lead into quiz.items and hold only until an item is added or removed.
std::vector<QuizItem*> QuizParts::Beside(QuizDef& quiz, const std::string& section, bool withPooled) {
  const std::set<std::string_view> pooled = InPools(quiz);
  std::vector<QuizItem*> items;
  for (QuizItem& item : quiz.items) {
    if (SectionOf(quiz, item) == section && (withPooled || !pooled.contains(item.id))) items.push_back(&item);
  }
  return items;
}

// Questions of other sections and pools keep their place in the list.
void QuizParts::Reorder(QuizDef& quiz, const std::string& section, int from, int to) {
  // Only the places of this section are filled anew. With A and B in it and X of another section
  // between them, A X B becomes B X A. The items are copied first, as the places are overwritten
  // one by one.
  const std::vector<QuizItem*> places = Beside(quiz, section, false);
  std::vector<QuizItem> items;
  for (const QuizItem* item : places) items.push_back(*item);
  UI::QueltReorder::Move(items, from, to);
  for (size_t i = 0; i < places.size(); ++i) *places[i] = std::move(items[i]);
}

void QuizParts::ReorderPool(QuizDef& quiz, const std::string& pool, int from, int to) {
  QuizItem* item = quiz.Item(pool);
  if (!item) return;
  std::vector<std::string> present, others;
  // from and to count the members that Rows shows, so ids without a question are set aside and put
  // back at the end.
  for (const std::string& id : item->pool) (quiz.Item(id) ? present : others).push_back(id);
  UI::QueltReorder::Move(present, from, to);
  present.insert(present.end(), others.begin(), others.end());
  item->pool = std::move(present);
}

void QuizParts::Move(QuizDef& quiz, const std::string& id, int step) {
  for (QuizItem& pool : quiz.items) {
    const auto at = std::ranges::find(pool.pool, id);
    // A member of a pool moves within that pool and nowhere else.
    if (!pool.IsPool() || at == pool.pool.end()) continue;
    const int from = static_cast<int>(at - pool.pool.begin());
    return UI::QueltReorder::Move(pool.pool, from, from + step);
  }
  const QuizItem* item = quiz.Item(id);
  if (!item) return;
  const std::string section = SectionOf(quiz, *item);
  // What gets here is in no pool, so the list without pooled items is sure to hold it.
  const std::vector<QuizItem*> all = Beside(quiz, section, false);
  const int from = static_cast<int>(std::ranges::find(all, item) - all.begin());
  Reorder(quiz, section, from, from + step);
}

std::string QuizParts::Duplicate(QuizDef& quiz, const std::string& id) {
  const QuizItem* item = quiz.Item(id);
  if (!item) return {};
  QuizItem copy = *item;
  if (!copy.name.value_or("").empty()) *copy.name += "_2";
  return Paste(quiz, std::move(copy), id);
}

std::string QuizParts::Paste(QuizDef& quiz, QuizItem copied, const std::string& after) {
  // The copy lands right after the given item and takes over its section. If there is no such item
  // it goes to the end, in its own section if this quiz has that, or else in the first. The
  // section is read before the insert, which makes the iterator invalid.
  const auto at = std::ranges::find(quiz.items, after, &QuizItem::id);
  copied.id = quiz.NewItemId();
  copied.section = at == quiz.items.end() ? SectionOf(quiz, copied) : SectionOf(quiz, *at);
  return quiz.items.insert(at == quiz.items.end() ? at : at + 1, std::move(copied))->id;
}

// The questions of a deleted pool stay in the quiz.
void QuizParts::Delete(QuizDef& quiz, const std::string& id) {
  std::erase_if(quiz.items, [&](const QuizItem& item) { return item.id == id; });
  for (QuizItem& item : quiz.items) {
    // The id also leaves each pool that held it, and the draw follows: a pool of three that draws
    // 3 then draws 2. Links and the layout entry go as well, so nothing here still names the item.
    if (std::erase(item.pool, id)) FitDraw(item);
  }
  std::erase_if(quiz.links, [&](const QuizLink& link) { return link.from == id || link.to == id; });
  quiz.layout.erase(id);
}

std::string QuizParts::AddSection(QuizDef& quiz, const std::string& language) {
  QuizSection section{.id = quiz.NewSectionId()};
  const auto title = [&](const QuizSection& one) { return one.title.In(language); };
  section.title.Set(language, NewName("quiz.section.new", quiz.sections, title, language));
  return quiz.sections.emplace_back(std::move(section)).id;
}

std::string QuizParts::AddPool(QuizDef& quiz, const std::string& section) {
  QuizItem pool;
  pool.id = quiz.NewItemId(true);
  pool.type = QuizItem::Pool;
  pool.section = section;
  return quiz.items.emplace_back(std::move(pool)).id;
}

std::string QuizParts::AddQuestion(QuizDef& quiz, std::string_view type, const std::string& section,
                                   const std::string& after) {
  QuizItem question = QuizLibrary::NewQuestion(quiz, type, section);
  const auto at = std::ranges::find(quiz.items, after, &QuizItem::id);
  // An item of another section is no neighbour. The question then goes to the end of the list,
  // which is also the end of its own section.
  const bool beside = at != quiz.items.end() && SectionOf(quiz, *at) == section;
  return quiz.items.insert(beside ? at + 1 : quiz.items.end(), std::move(question))->id;
}

int QuizParts::AddRows(QuizDef& quiz, std::string_view type, const std::string& section, const std::string& language,
                       std::string_view rows) {
  const IQuestionType* known = QuestionTypes::Get(type);
  int added = 0;
  // An unknown type gives no lines, and so the answer 0.
  for (const std::string& line : known ? Text::Lines(rows) : std::vector<std::string>()) {
    if (Text::IsBlank(line)) continue;
    // A tab anywhere in the line wins, so semicolons within the cells stay. Without one, "2+2?;4"
    // gives the question "2+2?" and the cell "4".
    std::vector<std::string> cells = Text::Split(line, line.find('\t') != std::string::npos ? "\t" : ";");
    QuizItem question = QuizLibrary::NewQuestion(quiz, type, section);
    question.text.Set(language, Text::Trim(cells[0]));
    cells.erase(cells.begin());
    // The default answers are emptied before FromRow fills in the cells that follow the question.
    question.data = Json::object();
    known->FromRow(question, cells, language);
    quiz.items.push_back(std::move(question));
    ++added;
  }
  return added;
}

void QuizParts::PutInPool(QuizDef& quiz, const std::string& id, const std::string& question, bool in) {
  QuizItem* pool = quiz.Item(id);
  if (!pool) return;
  // Taking it out first means that switching it on twice leaves one entry, which moves to the end.
  std::erase(pool->pool, question);
  if (in) pool->pool.push_back(question);
  FitDraw(*pool);
}

void QuizParts::ChangeType(QuizItem& item, std::string_view type, const std::string& language) {
  const IQuestionType* known = QuestionTypes::Get(type);
  if (!known) return;
  item.type = type;
  item.data = known->CreateDefault(language);
  // An ungraded type gets 0 points. A graded one keeps 5 as 5, but 0 becomes 10, as after a change
  // from an ungraded type.
  item.points = !known->Graded() ? 0 : item.points > 0 ? item.points : 10;
}

}  // namespace Quelt::Creator
