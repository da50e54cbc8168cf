#pragma once
#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <thread>

#include "service/rooms/RoomState.h"

struct sqlite3;

// Writes the rooms' lasting state to disk, on a thread of its own: what changed within a twentieth of a second goes
// out together, all of it or nothing. The rooms never wait for it.
class RoomStore final : public RoomRecorder {
 public:
  static constexpr std::chrono::milliseconds Pause{50};

  ~RoomStore() { Close(); }
  // Answers the rooms that were open. A damaged file is put aside and begun anew.
  std::map<uint64_t, RoomState::Rows> Open(const std::filesystem::path& file);
  void Close();                              // writes what is left
  uint64_t epoch() const { return epoch_; }  // when the oldest of these rooms began, by the system's clock

  void Put(uint64_t room, Part part, std::string key, std::string value) override;
  void Drop(uint64_t room, Part part, std::string key) override;
  void DropRoom(uint64_t room) override;

 private:
  using Place = std::tuple<uint64_t, Part, std::string>;
  struct Changes {
    std::vector<uint64_t> closed;                      // these go before anything else
    std::map<Place, std::optional<std::string>> rows;  // only the last word on each counts
    bool empty() const { return closed.empty() && rows.empty(); }
  };
  bool Prepare(const std::filesystem::path& file);
  static void Erase(std::map<Place, std::optional<std::string>>& rows, uint64_t room);
  void Work();
  bool Write(const Changes& changes);

  sqlite3* database_ = nullptr;
  uint64_t epoch_ = 0;
  std::mutex lock_;
  std::condition_variable more_;
  Changes waiting_;  // under the lock, as is the next
  bool closing_ = false;
  std::thread thread_;
};
