#pragma once
#include <atomic>
#include <condition_variable>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "service/rooms/RoomState.h"

class Database;

// Writes the rooms' lasting state to disk, on a thread of its own: what changed while it wrote goes out together, all
// of it or nothing. The rooms never wait for it, but tell nobody of a change before it is written. To make the disk
// keep it through a power cut can take a busy machine half a second: another thread does that, and nobody waits for it.
class RoomStore final : public RoomRecorder {
 public:
  static constexpr std::chrono::milliseconds Pause{2};

  RoomStore();
  ~RoomStore();
  // Answers the rooms that were open. A damaged file is put aside and begun anew; throws when it can't be used for
  // another reason.
  std::map<uint64_t, RoomState::Rows> Open(const std::filesystem::path& file);
  void Close();                              // writes what is left
  uint64_t epoch() const { return epoch_; }  // when the oldest of these rooms began, by the system's clock
  uint64_t time() const { return time_; }    // what the rooms' clock showed when it was last noted
  void NoteTime(uint64_t now);

  uint64_t Put(uint64_t room, Part part, std::string key, std::string value) override;
  uint64_t Drop(uint64_t room, Part part, std::string key) override;
  void DropRoom(uint64_t room) override;
  void PutAside(uint64_t room) override;
  uint64_t Written() const override { return written_; }
  bool Failing() const override { return failing_; }

 private:
  using Place = std::tuple<uint64_t, Part, std::string>;
  struct Changes {
    std::vector<uint64_t> aside, closed;               // these go before anything else
    std::map<Place, std::optional<std::string>> rows;  // only the last word on each counts
    uint64_t epoch = 0, time = 0;
    bool empty() const { return aside.empty() && closed.empty() && rows.empty() && !epoch && !time; }
  };
  void Prepare(const std::filesystem::path& file);
  std::map<uint64_t, RoomState::Rows> Read();
  uint64_t Change(uint64_t room, Part part, std::string key, std::optional<std::string> value);
  static void Erase(std::map<Place, std::optional<std::string>>& rows, uint64_t room);
  void Work();
  void Write(const Changes& changes);
  void KeepSynced();

  std::filesystem::path file_;
  std::unique_ptr<Database> database_, synced_;  // the latter for the thread that syncs
  uint64_t epoch_ = 0, time_ = 0;
  std::mutex lock_;
  std::condition_variable more_, closes_;
  Changes waiting_;  // under the lock, as are the next two
  uint64_t asked_ = 0;
  bool closing_ = false;
  std::atomic<uint64_t> written_ = 0;
  std::atomic<bool> failing_ = false;
  std::thread thread_, syncing_;
};
