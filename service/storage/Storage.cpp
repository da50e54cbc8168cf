#include "service/storage/Storage.h"

#include <deque>
#include <map>
#include <ranges>

#include "base/Log.h"
#include "base/Waiting.h"

Storage::Storage(const std::filesystem::path& file) : file_(file), writer_(file, Database::Use::Write) {
  // See Together. Where triggers follow a change, SQLite first copies what that overwrites: in memory, a thing of 15 MB
  // takes seven times as long as in a file.
  writer_.RunAll("PRAGMA synchronous = NORMAL; PRAGMA temp_store = FILE");
  writer_.RunAll("CREATE TABLE IF NOT EXISTS features (name TEXT PRIMARY KEY, steps INTEGER NOT NULL) WITHOUT ROWID");
  thread_ = std::thread([this] { Write(); });
}

Storage::~Storage() {
  {
    std::lock_guard hold(lock_);
    closing_ = true;
  }
  more_.notify_one();
  thread_.join();
}

void Storage::Keep(std::string_view feature, std::span<const char* const> steps) {
  Write([&](Database& database) {
    int64_t taken = 0, known = static_cast<int64_t>(steps.size());
    if (Rows rows = database.Ask("SELECT steps FROM features WHERE name = ?", feature); rows.Next()) {
      taken = rows.Number(0);
    }
    if (taken > known) {
      throw std::runtime_error(file_.string() + " was written by a newer version (" + std::string(feature) + ")");
    }
    if (taken == known) return;
    for (const char* step : steps.subspan(static_cast<size_t>(taken))) database.RunAll(step);
    database.Run("REPLACE INTO features (name, steps) VALUES (?, ?)", feature, known);
  });
}

Storage::Reading::Reading(Storage& from) : storage(from) {
  {
    std::lock_guard hold(storage.idleLock_);
    if (!storage.idle_.empty()) {
      database = std::move(storage.idle_.back());
      storage.idle_.pop_back();
    }
  }
  if (!database) database = std::make_unique<Database>(storage.file_, Database::Use::Read);
  database->Run("BEGIN");
}

Storage::Reading::~Reading() {
  try {
    database->Run("COMMIT");
  } catch (const DatabaseFailure&) {
    return;  // a connection in an unknown state is not used again
  }
  std::lock_guard hold(storage.idleLock_);
  storage.idle_.push_back(std::move(database));
}

void Storage::Do(std::function<void(Database&)> work, Asker asker) {
  Expect(std::this_thread::get_id() != thread_.get_id(), "A write within a write would wait for itself");
  Job job{std::move(work), std::move(asker)};
  {
    std::unique_lock hold(lock_);
    waiting_.push_back(&job);
    more_.notify_one();
    finished_.wait(hold, [&job] { return job.done; });
  }
  if (job.failure) std::rethrow_exception(job.failure);
}

void Storage::Later(std::function<void(Database&)> work) {
  std::lock_guard hold(lock_);
  waiting_.push_back(new Job{.work = std::move(work), .later = true});
  more_.notify_one();
}

void Storage::InParts(std::function<bool(Database&)> part) {
  Later([this, part](Database& database) {
    if (!part(database)) return;
    {
      std::lock_guard hold(lock_);
      if (closing_) return;
    }
    InParts(part);
  });
}

namespace {

bool IsFull(const std::exception_ptr& failure) {
  try {
    if (failure) std::rethrow_exception(failure);
  } catch (const DatabaseFailure& why) {
    return why.Full();
  } catch (...) {}
  return false;
}

}  // namespace

void Storage::Finish(Job* job) {
  if (job->failure) LogEscaped("[Storage] A write that nobody waits for", job->failure);
  delete job;
}

void Storage::Write() {
  constexpr std::chrono::seconds Pause{1};
  std::deque<Job*> postponed;  // since the disk was full; in their order, as the last word counts
  std::string last;            // whose the last one was
  bool closing = false;
  while (!closing || !postponed.empty()) {
    std::vector<Job*> jobs;
    {
      std::unique_lock hold(lock_);
      const auto mayGoOn = [this] { return closing_ || !waiting_.empty(); };
      if (postponed.empty())
        more_.wait(hold, mayGoOn);
      else
        more_.wait_for(hold, Pause, mayGoOn);
      closing = closing_ && waiting_.empty();
      jobs.swap(waiting_);
    }
    while (!postponed.empty()) {
      Job* const first = postponed.front();
      first->failure = nullptr;
      Together({&first, 1});
      if (IsFull(first->failure) && !closing) break;
      Finish(first);
      postponed.pop_front();
    }
    if (!postponed.empty()) {
      std::erase_if(jobs, [&](Job* job) {
        if (job->later) postponed.push_back(job);
        return job->later;
      });
    }
    TakeTurns(jobs, last);
    const size_t done = Together(jobs);
    if (done) last = jobs[done - 1]->asker.who;
    {
      std::lock_guard hold(lock_);
      waiting_.insert(waiting_.begin(), jobs.begin() + static_cast<ptrdiff_t>(done), jobs.end());
      jobs.resize(done);
      for (Job* job : jobs) {
        job->done = true;
        if (!job->later) continue;
        if (IsFull(job->failure))
          postponed.push_back(job);
        else
          Finish(job);
      }
    }
    finished_.notify_all();
  }
}

void Storage::Run(const Job& job) {
  constexpr std::chrono::milliseconds Long{500};
  const auto began = std::chrono::steady_clock::now();
  const auto report = [&] {
    const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - began);
    if (took > Long)
      Log::Warning("[Storage] All writes waited " + std::to_string(took.count()) + " ms for " +
                   (job.asker.what.empty() ? "the service itself" : job.asker.what + " of " + job.asker.who) + ".");
  };
  constexpr size_t MostNamed = 100'000;  // what the service itself brings up to date may be more
  writer_.BeginWrite(job.asker.what.empty() ? SIZE_MAX : MostNamed);
  try {
    job.work(writer_);
  } catch (...) {
    report();
    throw;
  }
  report();
}

// Each has one before anybody has a second one, and whoever had the last one comes after the others.
void Storage::TakeTurns(std::vector<Job*>& jobs, const std::string& last) {
  std::map<std::string_view, int> had{{last, 1}};
  std::vector<std::pair<int, Job*>> turns;
  for (Job* job : jobs) turns.emplace_back(job->asker.who.empty() ? 0 : had[job->asker.who]++, job);
  std::ranges::stable_sort(turns, {}, &std::pair<int, Job*>::first);
  std::ranges::copy(turns | std::views::values, jobs.begin());
}

// Answers how many it has done: the others have to wait until these are on the disk.
size_t Storage::Together(std::span<Job* const> jobs) {
  constexpr std::chrono::milliseconds Enough{50};
  const auto began = std::chrono::steady_clock::now();
  size_t done = 0;
  for (; done < jobs.size() && (done == 0 || std::chrono::steady_clock::now() - began < Enough); ++done) {
    // Each has a transaction of its own, since undoing a part of one would keep copies of all that it changes.
    try {
      writer_.Run("BEGIN IMMEDIATE");
      Run(*jobs[done]);
      writer_.Run("COMMIT");
    } catch (...) {
      jobs[done]->failure = std::current_exception();
      if (writer_.InTransaction()) writer_.RunAll("ROLLBACK");
    }
  }
  try {
    writer_.Sync();
  } catch (...) {
    for (Job* job : jobs.first(done)) {
      if (!job->failure) job->failure = std::current_exception();
    }
  }
  return done;
}
