/*
 * Keeps the question types in one list and does the work on lists of answers that they share. Rows
 * travel as copies: `Words` reads them from a question's JSON, `SetWords` writes the whole list
 * back and notes the ids that are gone, and `NewWordId` passes those over. For learners, blank
 * rows are dropped and the first build stores its order in the play state, so later builds repeat
 * it. Answers in JSON are reduced to ids by `Ids` before they are matched with words.
 */
#include "app/activity/questions/QuestionTypes.h"

#include "app/activity/questions/QuizLook.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr double DoubleClick = 0.3;                 // seconds
constexpr std::string_view Deleted = "deletedIds";  // in the data of a question

PerRun<std::vector<Own<IQuestionType>>> types;

// Learners don't see rows that their author is still writing, and these count for nothing. Two words are a question.
void DropUnwritten(QuizWords& words) {
  const auto blank = std::ranges::count_if(words, &QuizWord::IsBlank);
  // "Ice", "Fire" and a blank make 3 - 1 = 2 written rows, so the blank goes. "Ice" and a blank
  // make one, and both stay.
  if (std::ssize(words) - blank > 1) std::erase_if(words, [](const QuizWord& word) { return word.IsBlank(); });
}

std::string IdOf(const Json& answer) {
  // A number is taken like a string. Other shapes, such as an object or a null, give the empty id,
  // which `Ids` skips.
  return answer.is_string() || answer.is_number() ? AsText(answer).value_or("") : std::string();
}

}  // namespace

// ---- the contexts

QuizItem& QuizEditContext::item() {
  // Looked up each time, as a reference into the quiz's items may not survive a change of that
  // list. Once the question is gone, edits land in `deleted_` and don't reach the quiz.
  QuizItem* found = def ? def->Item(id) : nullptr;
  return found ? *found : deleted_;
}

Json& QuizEditContext::Data() {
  Json& data = item().data;
  if (!data.is_object()) data = Json::object();
  return data;
}

// `opens` lies 0.3 seconds ahead, so the second press of a double click still falls before it.
// `state` starts as an object because `InOrder` writes into it by key.
QuizPlayContext::QuizPlayContext()
    : language(QueltLoc::Language()),
      random(Random::Shared().Next()),
      state(std::make_shared<Json>(Json::object())),
      width(QuizLook::AnswersWidth()),
      opens(Clock::RealTime() + DoubleClick) {}

void QuizPlayContext::Hint(std::string_view words) {
  if (hint) hint->SetText(words);
}

// ---- what types have in common

bool IQuestionType::OfferedIn(std::string_view quizKind) const {
  // A survey takes both sorts of types, a poll only those that aren't graded.
  return Graded() ? quizKind != QuizDef::Poll : quizKind == QuizDef::Poll || quizKind == QuizDef::Survey;
}

std::vector<QuizChoice> IQuestionType::Branches(const QuizItem& item, const std::string& language) const {
  std::vector<QuizChoice> choices;
  if (!HasChoices()) return choices;
  for (const QuizWord& word : QuestionTypes::Words(item.data, "choices")) {
    const std::string words = QuestionTypes::Say(word.text, language);
    // The size is read before the push, so it is this row's place: "A" for the first. A row
    // without words keeps its letter and shows "...".
    choices.push_back({word.Id(), QuestionTypes::Letter(choices.size()) + "  " + (words.empty() ? "..." : words)});
  }
  return choices;
}

QuizWords QuestionTypeBase::Choices(const QuizItem& item) {
  QuizWords words = QuestionTypes::Words(item.data, "choices");
  DropUnwritten(words);
  return words;
}

Box& QuestionTypeBase::List(Node& parent) { return CreatorUI::Column(parent, "Answers", 8); }

std::string QuestionTypeBase::OneId(const Json& answer) { return IdOf(answer); }

std::vector<std::string> QuestionTypeBase::Ids(const Json& answer) { return QuestionTypes::Ids(answer); }

// The first build of a question decides. Words that came later follow those that it knew.
QuizWords QuestionTypeBase::InOrder(QuizPlayContext& context, QuizWords words) {
  DropUnwritten(words);
  // Only ids are kept, so the words themselves are always current. With b, a kept, the words a, b,
  // c come out as b, a, c.
  if (const Json& kept = PartOf(*context.state, "order"); kept.is_array()) {
    QuestionTypes::Sort(words, Ids(kept));
    return words;
  }
  if (context.shuffle) context.random.Shuffle(words);
  // Stored even if nothing was shuffled, so that later builds take the branch above whatever
  // `shuffle` says by then.
  Json order = Json::array();
  for (const QuizWord& word : words) order.push_back(word.Id());
  (*context.state)["order"] = std::move(order);
  return words;
}

// ---- the registry

void QuestionTypes::Register(const Own<IQuestionType>& type) {
  // Erase first: it would invalidate the position found below. Types of equal place stay in the
  // order they were registered.
  std::erase_if(*types, [&](const Own<IQuestionType>& one) { return one->Id() == type->Id(); });
  auto after = std::ranges::upper_bound(*types, type->Place(), {}, [](const auto& one) { return one->Place(); });
  types->insert(after, type);
}

const std::vector<Own<IQuestionType>>& QuestionTypes::All() { return *types; }

const IQuestionType* QuestionTypes::Get(std::string_view id) {
  auto found = std::ranges::find_if(*types, [&](const Own<IQuestionType>& one) { return one->Id() == id; });
  return found == types->end() ? nullptr : found->Get();
}

bool QuestionTypes::IsGraded(std::string_view id) {
  const IQuestionType* type = Get(id);
  // An id that isn't registered counts as not graded, so `QuizDef::TotalPoints` leaves its points
  // out.
  return type && type->Graded();
}

// ---- lists of answers

QuizWords QuestionTypes::Words(const Json& data, std::string_view key) {
  QuizWords words;
  const Json& list = PartOf(data, key);
  if (!list.is_array()) return words;
  for (const Json& one : list) {
    if (!one.is_object()) continue;
    if (Reading<QuizWord> word = Record::Read<QuizWord>(one, Record::Blocks)) words.push_back(std::move(*word));
  }
  return words;
}

void QuestionTypes::SetWords(Json& data, std::string_view key, const QuizWords& words) {
  if (!data.is_object()) data = Json::object();
  std::vector<std::string> deleted;
  // Must run before the list is replaced below. Going from a, b, c to a, c finds that b was
  // deleted.
  for (const QuizWord& old : Words(data, key)) {
    if (old.id && std::ranges::find(words, old.id, &QuizWord::id) == words.end()) deleted.push_back(*old.id);
  }
  Json list = Json::array();
  for (const QuizWord& word : words) {
    Json one = Record::ToTree(word, Record::Blocks);
    if (word.effects.empty()) one.erase("effects");
    if (word.reply.IsEmpty()) one.erase("reply");
    if (std::abs(word.value) <= 0.0001f) one.erase("value");
    list.push_back(std::move(one));
  }
  data[std::string(key)] = std::move(list);
  for (const std::string& id : deleted) Forget(data, id);
}

void QuestionTypes::Forget(Json& data, const std::string& id) {
  // One list serves all lists of answers in this data, and an id enters it once. `data` must be an
  // object here, which `SetWords` ensures.
  Json& ids = data[std::string(Deleted)];
  if (!ids.is_array()) ids = Json::array();
  if (std::ranges::find(ids, Json(id)) == ids.end()) ids.push_back(id);
}

void QuestionTypes::Sort(QuizWords& words, const std::vector<std::string>& order) {
  // An id missing from `order` gets the position past its end. The sort must be stable to keep
  // such words in their own order.
  std::ranges::stable_sort(words, {},
                           [&](const QuizWord& word) { return std::ranges::find(order, word.Id()) - order.begin(); });
}

std::string QuestionTypes::NewWordId(const QuizWords& words, const Json& data) {
  const Json& deleted = PartOf(data, Deleted);
  for (int n = 0;; ++n) {
    // n from 0 to 25 gives a to z, 26 gives "a1" and 52 "a2". With a and c in use and b deleted,
    // the result is "d".
    std::string id(1, static_cast<char>('a' + n % 26));
    if (n >= 26) id += std::to_string(n / 26);
    const bool used = std::ranges::any_of(words, [&](const QuizWord& word) { return word.id == id; });
    if (!used && (!deleted.is_array() || std::ranges::find(deleted, Json(id)) == deleted.end())) return id;
  }
}

QuizWord QuestionTypes::Word(std::string id, std::string_view language, std::string_view text, bool right,
                             std::optional<std::string> group) {
  QuizWord word;
  word.id = std::move(id);
  word.text.Set(language, text);
  word.right = right;
  word.group = std::move(group);
  return word;
}

std::string QuestionTypes::Say(const LocText& text, std::string_view language) {
  std::string words = text.In(language);
  return words.empty() ? text.Get() : words;
}

std::string QuestionTypes::Letter(size_t place) { return std::string(1, static_cast<char>('A' + place % 26)); }

// `place` must be an index into `words`; the letter follows that list, not the order on the
// screen.
std::string QuestionTypes::NameOf(const QuizWords& words, size_t place, std::string_view language) {
  const std::string name = Say(words[place].text, language);
  return name.empty() ? Letter(place) : name;
}

std::string QuestionTypes::NamesOf(const QuizWords& words, const Json& answer, std::string_view language) {
  const std::vector<std::string> ids = Ids(answer);
  std::vector<std::string> names;
  // Going through the words gives names in their order and passes over unknown ids. If a is "Ice"
  // and b a picture, the answer b, a reads "Ice + B".
  for (size_t i = 0; i < words.size(); ++i) {
    if (std::ranges::find(ids, words[i].Id()) != ids.end()) names.push_back(NameOf(words, i, language));
  }
  return Text::Join(names, " + ");
}

std::vector<int> QuestionTypes::Letters(const QuizWords& shown, const QuizWords& words) {
  // One word without text makes all use their places in `words`, to agree with `NameOf`. If c, a
  // are shown of a, b, c, that gives 2, 0; otherwise they are numbered 0, 1.
  const bool own = std::ranges::any_of(words, [](const QuizWord& word) { return word.text.IsEmpty(); });
  std::vector<int> places;
  for (const QuizWord& word : shown) {
    const auto place = own ? std::ranges::find(words, word.id, &QuizWord::id) - words.begin() : std::ssize(places);
    places.push_back(static_cast<int>(place));
  }
  return places;
}

std::vector<QuizBar> QuestionTypes::CountWords(const QuizWords& words, const std::vector<Json>& answers,
                                               const std::string& language, const Picked& picked) {
  std::vector<QuizBar> bars;
  ByName<size_t> places;
  for (size_t i = 0; i < words.size(); ++i) {
    places.emplace(words[i].Id(), bars.size());
    bars.push_back({NameOf(words, i, language), 0, words[i].right});
  }
  for (const Json& answer : answers) {
    std::vector<std::string> ids = picked(answer);  // each counts once, however often a device names it
    // `unique` removes only equal neighbours, hence the sort. The picks a, b, a from one answer
    // add 1 to a and 1 to b.
    std::ranges::sort(ids);
    ids.erase(std::ranges::unique(ids).begin(), ids.end());
    for (const std::string& id : ids) {
      if (auto found = places.find(id); found != places.end()) ++bars[found->second].value;
    }
  }
  return bars;
}

std::vector<std::string> QuestionTypes::Ids(const Json& answer) {
  std::vector<std::string> ids;
  // A single id becomes a list of one. In a list, entries that are no id are skipped, while order
  // and repeats stay.
  if (!answer.is_array()) {
    if (std::string id = IdOf(answer); !id.empty()) ids.push_back(std::move(id));
    return ids;
  }
  for (const Json& one : answer) {
    if (std::string id = IdOf(one); !id.empty()) ids.push_back(std::move(id));
  }
  return ids;
}

int QuestionTypes::Answered(const std::vector<Json>& answers) {
  // Only a null means skipped: an empty list counts as an answer.
  return static_cast<int>(std::ranges::count_if(answers, [](const Json& answer) { return !answer.is_null(); }));
}

}  // namespace Quelt::Creator
