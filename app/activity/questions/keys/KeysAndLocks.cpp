/*
 * Holds the rules of a question in which keys are matched to locks: its default data, checks,
 * editor, grade and texts. Keys and locks are two word lists in the item's data, and a lock names
 * its key by id in its group. An answer holds "pairs", from lock id to key id, and a number of
 * mistakes. Opens compares such a pair with the lock's group, and both Grade and Summary build on
 * it. The instant and reuse switches decide which keys a lock may take and whether mistakes lower
 * the score.
 */
#include "app/activity/questions/keys/KeysAndLocks.h"

#include "app/activity/questions/QuestionTypes.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

namespace {

constexpr size_t Most = 8;
constexpr int MostMistakes = 1000;  // that a device can claim

// The result points into words, so that list must outlive it. No id, or one that isn't in the
// list, gives nullptr.
const QuizWord* Find(const QuizWords& words, const std::optional<std::string>& id) {
  auto found = std::ranges::find_if(words, [&](const QuizWord& word) { return id && word.Id() == *id; });
  return found == words.end() ? nullptr : &*found;
}

// The number comes with the answer, so it is kept in range: -3 becomes 0 and 5000 becomes 1000.
int MistakesOf(const Json& answer) { return std::clamp(IntOf(answer, "mistakes"), 0, MostMistakes); }

// A lock without a pair reads as an empty key. That is ruled out first, so it can't match a group
// that is empty too.
bool Opens(const QuizWord& lock, const Json& answer) {
  const std::string key = TextOf(PartOf(answer, "pairs"), lock.Id());
  return !key.empty() && lock.group == key;
}

// Stops at the first group that the set already has: k1, k2, k1 gives true. Locks without a key
// count as "", so two of those share as well.
bool AnyShared(const QuizWords& locks) {
  std::set<std::string> keys;
  return !std::ranges::all_of(locks, [&](const QuizWord& lock) { return keys.insert(lock.group.value_or("")).second; });
}

// Names of the keys, in their order, for the list beside a lock. A key without a name gets its
// position: if the second of three is blank, it becomes number 2. AddKeyChooser relies on this
// order, as it turns a chosen index into an id.
std::vector<std::string> LockNames(QuizEditContext& context) {
  std::vector<std::string> names;
  for (const QuizWord& key : KeysAndLocks::Keys(context.item())) {
    const std::string name = QuestionTypes::Say(key.text, context.language);
    names.push_back(name.empty() ? QueltLoc::Get("quiz.keys.keyN", {static_cast<int>(names.size()) + 1}) : name);
  }
  return names;
}

void AddKeyChooser(Node& row, QuizEditContext& context, const QuizWord& lock) {
  std::vector<std::string> ids;
  int chosen = 0;
  for (const QuizWord& key : KeysAndLocks::Keys(context.item())) {
    if (lock.group == key.Id()) chosen = static_cast<int>(ids.size());
    ids.push_back(key.Id());
  }
  // Keeps the ids and the lock's id as copies, and reads the locks anew when a choice is made, so
  // edits made since the row was built aren't overwritten. If the lock is gone or the index is out
  // of range, nothing is written.
  auto choose = [&context, ids, id = lock.Id()](int key) {
    QuizWords locks = KeysAndLocks::Locks(context.item());
    auto found = std::ranges::find_if(locks, [&](const QuizWord& one) { return one.Id() == id; });
    if (found == locks.end() || key < 0 || static_cast<size_t>(key) >= ids.size()) return;
    found->group = ids[static_cast<size_t>(key)];
    QuestionTypes::SetWords(context.Data(), "locks", locks);
    context.Changed();
  };
  CreatorUI::Icon(row, "key", 18, ColorRole::Accent);
  DropDown& list = CreatorUI::Dropdown(row, LockNames(context), chosen, {&context, choose}, 170);
  // A rename changes the names in the list but not the ids, so the indexes that choose uses still
  // fit.
  context.Renamed.Listen(Action<>(&list, [&list, &context] { list.SetOptions(LockNames(context)); }));
  UI::QueltUIFactory::Size(list, 170, 38, 0);
}

}  // namespace

KeysAndLocks::KeysAndLocks()
    : QuestionTypeBase({.id = "keys", .group = "order", .icon = "key", .place = 17, .parts = true}) {}

QuizWords KeysAndLocks::Keys(const QuizItem& item) { return QuestionTypes::Words(item.data, "keys"); }
QuizWords KeysAndLocks::Locks(const QuizItem& item) { return QuestionTypes::Words(item.data, "locks"); }

Json KeysAndLocks::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  data["instant"] = true;
  QuizWords keys, locks;
  // Makes keys k1 and k2, and locks l1 and l2 that go with k1 and k2. The texts start empty.
  for (const std::string number : {"1", "2"}) {
    keys.push_back(QuestionTypes::Word("k" + number, language, ""));
    locks.push_back(QuestionTypes::Word("l" + number, language, "", false, "k" + number));
  }
  QuestionTypes::SetWords(data, "keys", keys);
  QuestionTypes::SetWords(data, "locks", locks);
  return data;
}

std::vector<std::string_view> KeysAndLocks::Validate(const QuizItem& item) const {
  const QuizWords keys = Keys(item), locks = Locks(item);
  std::vector<std::string_view> problems;
  if (keys.empty() || locks.empty()) problems.push_back("quiz.check.keys.both");
  // An empty list of locks passes this and the next check, so it is reported just once, as
  // missing. Locks without any keys fail here too.
  if (!std::ranges::all_of(locks, [&](const QuizWord& lock) { return Find(keys, lock.group); }))
    problems.push_back("quiz.check.keys.opens");
  if (!Reuse(item) && AnyShared(locks)) problems.push_back("quiz.check.keys.reuse");
  return problems;
}

// Every lock must get a key before the answer can go.
bool KeysAndLocks::CanBeAnswered(const QuizItem& item) const {
  const QuizWords keys = Keys(item), locks = Locks(item);
  if (keys.empty() || locks.empty()) return false;
  // When the answer goes at the end, a wrong key can hang on a lock too, so the number of keys is
  // enough to decide: 2 keys can't fill 3 locks unless they may be reused. In instant mode a lock
  // takes just its right key, so that key must exist and be free.
  if (!Instant(item)) return Reuse(item) || keys.size() >= locks.size();
  return std::ranges::all_of(locks, [&](const QuizWord& lock) { return Find(keys, lock.group); }) &&
         (Reuse(item) || !AnyShared(locks));
}

// A lock always has the key that its row shows: a free one to begin with.
void KeysAndLocks::Complete(QuizItem& item) const {
  const QuizWords keys = Keys(item);
  QuizWords locks = Locks(item);
  bool changed = false;
  for (QuizWord& lock : locks) {
    if (keys.empty() || Find(keys, lock.group)) continue;
    // Searches the locks as changed so far, so a key given to an earlier lock isn't free for the
    // next. With k1 to k3 and locks k1, none, none, the two get k2 and k3. Once no key is free,
    // the first one is used again.
    auto free = std::ranges::find_if(
        keys, [&](const QuizWord& key) { return std::ranges::find(locks, key.id, &QuizWord::group) == locks.end(); });
    lock.group = (free == keys.end() ? keys[0] : *free).Id();
    changed = true;
  }
  if (changed) QuestionTypes::SetWords(item.data, "locks", locks);
}

void KeysAndLocks::BuildEditor(Node& parent, QuizEditContext& context) const {
  // Must run before the rows are built: the chooser shows the first name for a lock whose key it
  // can't find, though nothing of the kind would be stored.
  Complete(context.item());  // of an older one: that is no change of whoever opens it
  CreatorUI::Overline(parent, "quiz.keys.keys");
  QuestionTypes::WordRows(parent, context,
                          {.key = "keys",
                           .addKey = "quiz.keys.addKey",
                           .least = 1,
                           .most = Most,
                           .placeholderKey = "quiz.keys.key.placeholder"});
  CreatorUI::Overline(parent, "quiz.keys.locks");
  QuestionTypes::WordRows(parent, context,
                          {.key = "locks",
                           .addKey = "quiz.keys.addLock",
                           .least = 1,
                           .most = Most,
                           .mark = [&context](Node& row, const QuizWord& lock) { AddKeyChooser(row, context, lock); },
                           .placeholderKey = "quiz.keys.lock.placeholder"});
  // The key is both the field in the data and the end of the text keys: "reuse" gives
  // quiz.keys.reuse and quiz.keys.reuse.hint.
  auto ask = [&](const std::string& key, bool on) {
    auto write = [&context, key](bool now) {
      context.Data()[key] = now;
      context.Changed();
    };
    CreatorUI::SwitchRow(parent, "quiz.keys." + key, "quiz.keys." + key + ".hint", on, {&context, write});
  };
  ask("instant", Instant(context.item()));
  ask("reuse", Reuse(context.item()));
}

QuizGrade KeysAndLocks::Grade(const QuizItem& item, const Json& answer) const {
  const QuizWords locks = Locks(item);
  // Without locks the answer is right, and the division below can't be by zero.
  if (locks.empty()) return QuizGrade::Of(true);
  const int all = static_cast<int>(locks.size()), mistakes = MistakesOf(answer);
  const int opened =
      static_cast<int>(std::ranges::count_if(locks, [&](const QuizWord& lock) { return Opens(lock, answer); }));
  // In instant mode wrong tries widen the divisor: 4 locks opened with 2 mistakes give 4 / 6,
  // about 0.67, and still count as right. Otherwise 3 of 4 opened give 0.75, whatever mistakes the
  // answer claims. The last value adds the locks left unopened to the mistakes.
  const int tries = all + (Instant(item) ? mistakes : 0);
  return {opened == all, static_cast<float>(opened) / static_cast<float>(tries), mistakes + all - opened};
}

std::string KeysAndLocks::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  const QuizWords keys = Keys(item);
  std::string text;
  for (const QuizWord& lock : Locks(item)) {
    // A lock without a key, or with one that has since been removed, still gets its entry, which
    // then ends after the " > ".
    const QuizWord* key = Find(keys, TextOf(PartOf(answer, "pairs"), lock.Id()));
    if (!text.empty()) text += " · ";
    text += QuestionTypes::Say(lock.text, language) + " > ";
    if (key) text += QuestionTypes::Say(key->text, language);
  }
  return text;
}

// If somebody tried a wrong key first, they didn't know any lock for sure.
std::vector<QuizBar> KeysAndLocks::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                           const std::string& language) const {
  const QuizWords locks = Locks(item);
  std::vector<QuizBar> bars;
  // One bar for each lock, in the same order, since the loop below uses one index for both lists.
  for (const QuizWord& lock : locks) bars.push_back({QuestionTypes::Say(lock.text, language), 0, true});
  for (const Json& answer : answers) {
    if (MistakesOf(answer) > 0) continue;
    for (size_t i = 0; i < locks.size(); ++i) {
      if (Opens(locks[i], answer)) ++bars[i].value;
    }
  }
  return bars;
}

std::string KeysAndLocks::RightWords(const QuizItem& item, const std::string& language) const {
  const QuizWords keys = Keys(item), locks = Locks(item);
  std::string text;
  // Goes by the locks, so a key that opens two of them is named twice. A lock whose key is missing
  // leaves a gap between the separators.
  for (size_t i = 0; i < locks.size(); ++i) {
    if (i) text += "  ·  ";
    if (const QuizWord* key = Find(keys, locks[i].group)) text += QuestionTypes::Say(key->text, language);
  }
  return text;
}

}  // namespace Quelt::Creator
