#include "service/storage/Storage.h"

#include "base/Log.h"
#include "base/Waiting.h"

Storage::Storage(const std::filesystem::path& file) : file_(file), writer_(file, Database::Use::Write) {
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

void Storage::Do(std::function<void(Database&)> work) {
  Expect(std::this_thread::get_id() != thread_.get_id(), "A write within a write would wait for itself");
  Job job{std::move(work)};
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

void Storage::Write() {
  while (true) {
    std::vector<Job*> jobs;
    {
      std::unique_lock hold(lock_);
      more_.wait(hold, [this] { return closing_ || !waiting_.empty(); });
      if (waiting_.empty()) return;
      jobs.swap(waiting_);
    }
    Together(jobs);
    {
      std::lock_guard hold(lock_);
      for (Job* job : jobs) {
        job->done = true;
        if (!job->later) continue;
        if (job->failure) LogEscaped("[Storage] A write that nobody waits for", job->failure);
        delete job;
      }
    }
    finished_.notify_all();
  }
}

void Storage::Together(const std::vector<Job*>& jobs) {
  size_t first = 0;  // of those that the running transaction holds
  auto lose = [&](size_t end) {
    for (; first < end; ++first) {
      if (!jobs[first]->failure) jobs[first]->failure = std::current_exception();
    }
  };
  for (size_t i = 0; i < jobs.size(); ++i) {
    try {
      if (!writer_.InTransaction()) writer_.Run("BEGIN IMMEDIATE");
      writer_.Run("SAVEPOINT one");
      jobs[i]->work(writer_);
      writer_.Run("RELEASE one");
    } catch (...) {
      jobs[i]->failure = std::current_exception();
      try {
        // A full disk ends the whole transaction, and with it what the others before had written.
        if (!writer_.InTransaction()) {
          lose(i + 1);
        } else {
          writer_.Run("ROLLBACK TO one");
          writer_.Run("RELEASE one");
        }
      } catch (...) {
        lose(i + 1);
        if (writer_.InTransaction()) writer_.RunAll("ROLLBACK");
      }
    }
  }
  try {
    if (writer_.InTransaction()) writer_.Run("COMMIT");
  } catch (...) {
    lose(jobs.size());
    if (writer_.InTransaction()) writer_.RunAll("ROLLBACK");
  }
}
