#pragma once
#include <condition_variable>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <thread>

#include "service/storage/Database.h"

// The database of the service. Many threads read side by side, each from a snapshot. Writes run one after another on a
// thread of their own, each in its transaction, and share a sync: those that wait while the disk is busy become durable
// together.
class Storage {
 public:
  explicit Storage(const std::filesystem::path& file);
  Storage(const Storage&) = delete;
  ~Storage();

  bool Gone() const { return writer_.Gone(); }

  // The tables of a feature, as the steps that made them: a step that a database already took is never changed,
  // and what the feature needs later is a further step.
  void Keep(std::string_view feature, std::span<const char* const> steps);

  template <class Work>
  auto Read(Work&& work) {
    Reading reading(*this);
    return work(*reading.database);
  }
  // The account that asks for a write, and the name of the route.
  struct Asker {
    std::string who, what;
  };
  // All of it or nothing: an exception undoes it. Durable when this returns. Everybody's writes wait meanwhile: those
  // who ask take turns, and what takes long is logged.
  template <class Work>
  auto Write(Work&& work, Asker asker = {}) {
    using Result = decltype(work(std::declval<Database&>()));
    if constexpr (std::is_void_v<Result>) {
      Do([&](Database& database) { work(database); }, std::move(asker));
    } else {
      std::optional<Result> result;
      Do([&](Database& database) { result.emplace(work(database)); }, std::move(asker));
      return std::move(*result);
    }
  }
  // The same, without waiting for it. As long as the disk is full it is tried again; any other failure is logged.
  void Later(std::function<void(Database&)> work);
  // What takes long, in parts between which others write, until one answers false. What is left as the service ends is
  // for its next start.
  void InParts(std::function<bool(Database&)> part);

 private:
  struct Job {
    std::function<void(Database&)> work;
    Asker asker = {};
    std::exception_ptr failure = nullptr;
    bool done = false;   // under the lock
    bool later = false;  // nobody waits for it
  };
  struct Reading {
    explicit Reading(Storage& from);
    ~Reading();
    Storage& storage;
    std::unique_ptr<Database> database;
  };

  void Do(std::function<void(Database&)> work, Asker asker);
  void Run(const Job& job);
  static void Finish(Job* job);  // one that nobody waits for
  void Write();
  static void TakeTurns(std::vector<Job*>& jobs, const std::string& last);
  size_t Together(std::span<Job* const> jobs);

  const std::filesystem::path file_;
  Database writer_;
  std::mutex lock_;
  std::condition_variable more_, finished_;
  std::vector<Job*> waiting_;  // under the lock, as is the next
  bool closing_ = false;
  std::mutex idleLock_;
  std::vector<std::unique_ptr<Database>> idle_;
  std::thread thread_;
};
