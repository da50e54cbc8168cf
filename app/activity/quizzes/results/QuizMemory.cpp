/*
 * Remembers the attempts and results of the current person, in memory and in one file for each
 * run. EntryOf loads a run's file when the run is first needed, and Write puts the entry back and
 * removes the files of the oldest runs. Results are held twice, by quiz in memory for quick
 * questions and by run in the file, from which BringBack fills the first again. Call BringBack
 * before anything else looks up the run, because a run already in memory is left as it is.
 */
#include "app/activity/quizzes/results/QuizMemory.h"

#include "app/backend/session/PersonMemory.h"
#include "app/making/documents/LibrarySort.h"
#include "base/Text.h"
#include "base/data/Files.h"

namespace Quelt::Creator {

namespace {

constexpr const char* RunsKey = "quelt.quiz.runs";  // which are kept, the oldest first

struct Entry {
  QuizAttempt::Kept attempt;               // the latest
  std::vector<QuizAttempt::Kept> earlier;  // in which answers wait for a host
  std::vector<QuizResult> results;
  std::string keep;
  FIELDS(attempt, earlier, results, keep)
};
struct Remembered {
  std::map<std::string, Entry> runs;  // one without a run: nothing is kept of it
  std::map<std::string, std::vector<QuizResult>> results;
  std::map<std::string, std::string> keep;
};
PerPerson<Remembered> memory;

std::string Place(const std::string& run) {
  return Files::Data() + "/quizzes/" + PersonMemory::Who() + "/" + run + ".json";
}

// Makes an empty entry if there is none, so merely asking about a run adds it to the map. The file
// is read only that first time, and one that can't be read back gives a default entry. The
// reference survives other runs being added, but not Forget.
Entry& EntryOf(const std::string& run) {
  const auto [found, isNew] = memory->runs.try_emplace(run);
  if (isNew && LibrarySort::IsPlain(run)) {
    if (const auto text = Files::Read(Place(run))) found->second = Record::Read<Entry>(*text).OrDefault();
  }
  return found->second;
}

// The name becomes part of a path, so one that isn't plain stays in memory only.
void Write(const std::string& run) {
  if (!LibrarySort::IsPlain(run)) return;  // a name from outside
  std::vector<std::string> runs = Text::Split(PersonMemory::Text(RunsKey), ",");
  std::erase(runs, "");
  if (std::ranges::find(runs, run) == runs.end()) {
    runs.push_back(run);
    // Removes from the front, where the oldest are, until the list fits. A run already listed
    // keeps its place, so age goes by when it was first written.
    for (; runs.size() > QuizMemory::MostRuns; runs.erase(runs.begin())) Files::Remove(Place(runs[0]));
    PersonMemory::SetText(RunsKey, Text::Join(runs, ","));
  }
  Files::Write(Place(run), Record::Write(EntryOf(run)));
}

bool IsUnread(const QuizAttempt::Kept& attempt) {
  return std::ranges::any_of(attempt.answers, [](const auto& one) { return one.review == QuizAnswer::Pending; });
}

}  // namespace

// An attempt already among the earlier ones is updated there, as when a host reads an old answer.
// Otherwise it becomes the latest, and the one before moves to the earlier ones.
void QuizMemory::Keep(const QuizAttempt& attempt) {
  if (attempt.preview || !attempt.run) return;
  Entry& entry = EntryOf(attempt.run->run);
  const auto before = std::ranges::find(entry.earlier, attempt.id, &QuizAttempt::Kept::id);
  if (before != entry.earlier.end()) {
    *before = attempt.Keep();
  } else {
    if (entry.attempt.id != attempt.id) entry.earlier.push_back(std::move(entry.attempt));
    entry.attempt = attempt.Keep();
  }
  // Drops earlier attempts with nothing left to read. This also removes the blank attempt that a
  // new entry hands over.
  std::erase_if(entry.earlier, [](const auto& one) { return !IsUnread(one); });
  Write(attempt.run->run);
}

void QuizMemory::TakeOver(const QuizAttempt::Kept& kept) {
  QuizAttempt::Kept& here = EntryOf(kept.run).attempt;
  // Compared from left to right: attempt 2 without answers is further than attempt 1 with 9, and
  // the step decides only if the rest is equal. On a tie, what is here stays.
  const auto far = [](const QuizAttempt::Kept& one) { return std::tuple(one.attempt, one.answers.size(), one.step); };
  if (here.run != kept.run || far(here) < far(kept)) here = kept;
}

bool QuizMemory::IsLatest(const QuizAttempt& attempt) {
  return attempt.run && EntryOf(attempt.run->run).attempt.id == attempt.id;
}

// The earlier ones come first and the latest last, as copies.
std::vector<QuizAttempt::Kept> QuizMemory::Unread(const std::string& run) {
  const Entry& entry = EntryOf(run);
  std::vector<QuizAttempt::Kept> all = entry.earlier;
  all.push_back(entry.attempt);
  std::erase_if(all, [](const auto& one) { return !IsUnread(one); });
  return all;
}

const QuizAttempt::Kept* QuizMemory::Find(const std::string& run) {
  const QuizAttempt::Kept& kept = EntryOf(run).attempt;
  // A new entry holds a blank attempt whose run doesn't match, which is how an unknown run shows.
  return kept.run == run ? &kept : nullptr;
}

void QuizMemory::Add(const QuizResult& result, const std::string& keep) {
  memory->results[result.quiz].push_back(result);
  memory->keep[result.quiz] = keep;
  // Without a run there is no file, so the result lasts only as long as the memory does.
  if (!result.run) return;
  Entry& entry = EntryOf(*result.run);
  entry.results.push_back(result);
  entry.keep = keep;
  Write(*result.run);
}

std::vector<QuizResult>& QuizMemory::Results(const std::string& quiz) { return memory->results[quiz]; }

std::vector<std::string> QuizMemory::Played() {
  std::vector<std::string> played;
  for (const auto& [quiz, results] : memory->results) {
    // Results makes an empty list for a quiz it is merely asked about, so those are passed over.
    if (!results.empty()) played.push_back(quiz);
  }
  return played;
}

// Replaces the stored result of this attempt after a host's decision, in both places where it is
// held, and returns the new one.
QuizResult QuizMemory::Correct(const QuizAttempt& attempt) {
  QuizResult now = attempt.Result();
  const auto correct = [&](std::vector<QuizResult>& results) {
    // Searched from the end, so the newest result with this number and run is the one replaced. If
    // none is known, nothing is added.
    const auto known = std::ranges::find_if(results.rbegin(), results.rend(), [&](const QuizResult& one) {
      return one.attempt == now.attempt && one.run == now.run;
    });
    if (known == results.rend()) return;
    now.ms = known->ms;  // they didn't take the time until it was read
    *known = now;
  };
  correct(Results(attempt.def->id));
  if (now.run) {
    correct(EntryOf(*now.run).results);
    Write(*now.run);
  }
  return now;
}

const std::string& QuizMemory::KeepOf(const std::string& quiz) { return memory->keep[quiz]; }

void QuizMemory::Forget() {
  memory->runs.clear();  // their files stay
  memory->results.clear();
  memory->keep.clear();
}

void QuizMemory::Forget(const std::string& run) {
  memory->runs.erase(run);
  if (LibrarySort::IsPlain(run)) Files::Remove(Place(run));
}

void QuizMemory::BringBack(const std::string& run) {
  // Must come before EntryOf, which would add the run; without it a second call would append the
  // same results again.
  if (memory->runs.contains(run)) return;
  const Entry& entry = EntryOf(run);
  for (const QuizResult& result : entry.results) {
    memory->results[result.quiz].push_back(result);
    memory->keep[result.quiz] = entry.keep;
  }
}

}  // namespace Quelt::Creator
