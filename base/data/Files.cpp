/*
 * Reads, replaces, copies and extends files through system calls and keeps the reason of a failure
 * per thread. Write, Copy and CopyPart all go through PutInPlace, which fills a file beside the
 * target and renames it, so readers see the old content or the new. Append works on the file
 * itself and cuts it back when it fails. Trouble turns errno into the log entry, the reason and
 * the mark that the disk was full. Data derives the folder that the profile and the environment
 * choose.
 */
#include "base/data/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>

#include "base/Log.h"

namespace {

namespace Fs = std::filesystem;

// Ends the name of each unfinished file; List leaves these out.
constexpr std::string_view Aside = ".aside";
std::string profile;
std::atomic<bool> full = false;
// Each write takes its bytes from this, and a request that doesn't fit fails like a full disk. The
// start value leaves the real disk as the limit.
std::atomic<int64_t> room = INT64_MAX;
thread_local std::string reason;

// Call it right after the failing call, before anything else can change errno. Returns false, so
// that callers can return it directly.
bool Trouble(const char* what, const std::string& path) {
  if (errno == ENOSPC || errno == EDQUOT) full = true;
  reason = std::strerror(errno);
  Log::Error(std::string("[Files] ") + what + " " + path + ": " + reason);
  return false;
}

class Handle {
 public:
  explicit Handle(int file) : file_(file) {}
  Handle(const Handle&) = delete;
  ~Handle() {
    if (file_ >= 0) ::close(file_);
  }
  explicit operator bool() const { return file_ >= 0; }
  operator int() const { return file_; }
  // Closing can report a late write error, which the destructor would swallow. The -1 keeps the
  // destructor from closing the number again, which may belong to another file by then.
  bool Close() { return ::close(std::exchange(file_, -1)) == 0; }

 private:
  int file_;
};

bool WriteAll(int file, std::string_view content) {
  // Taken first and checked after, so two threads can't both count on the same room. With 10 left,
  // 16 bytes lead to -6, are given back and fail.
  if ((room -= static_cast<int64_t>(content.size())) < 0) {
    room += static_cast<int64_t>(content.size());
    errno = ENOSPC;
    return false;
  }
  while (!content.empty()) {
    ssize_t written = ::write(file, content.data(), content.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    // A write may take only a part, so the rest goes into the next round.
    content.remove_prefix(static_cast<size_t>(written));
  }
  return true;
}

bool CopyAll(int from, off_t at, uint64_t length, int to) {
  if ((room -= static_cast<int64_t>(length)) < 0) {
    room += static_cast<int64_t>(length);
    errno = ENOSPC;
    return false;
  }
  std::vector<char> block;  // where the system can't copy between these places by itself
  while (length > 0) {
    // The offset is passed along and moved on by the call, so the position of the caller's open
    // file stays where it was.
    ssize_t copied = block.empty() ? ::copy_file_range(from, &at, to, nullptr, length, 0) : -1;
    if (copied < 0 && errno == EINTR) continue;
    if (copied < 0 && errno != ENOSPC && errno != EDQUOT) {
      block.resize(1 << 20);
      copied = ::pread(from, block.data(), std::min<uint64_t>(length, block.size()), at);
      if (copied > 0) {
        // WriteAll takes these bytes from the room again, though the whole length was taken at the
        // start.
        room += copied;  // counted already
        if (!WriteAll(to, {block.data(), static_cast<size_t>(copied)})) return false;
      }
      at += std::max<ssize_t>(copied, 0);
    }
    // Reaching the end early sets no errno, so Trouble would report an unrelated one.
    if (copied == 0) errno = EIO;  // the file became shorter
    if (copied <= 0) return false;
    length -= static_cast<uint64_t>(copied);
  }
  return true;
}

// Fills a file aside and puts it in its place.
template <class F>
bool PutInPlace(const std::string& path, Files::Care care, F fill) {
  static std::atomic<int> count = 0;
  std::string folder = Fs::path(path).parent_path().string();
  std::error_code error;
  if (!folder.empty()) Fs::create_directories(folder, error);
  // Process id and counter keep writers of the same path apart. It lies in the same folder because
  // rename can't cross file systems.
  std::string aside = path + "." + std::to_string(::getpid()) + "-" + std::to_string(++count) + std::string(Aside);
  Handle file(::open(aside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644));
  if (!file) return Trouble("Can't write", path);
  // The order counts: content reaches the disk and the file closes without an error before the
  // name points to it. The first failure stops the chain and leaves the target as it was.
  bool good = fill(file) && (care == Files::Usual || ::fsync(file) == 0) && file.Close() &&
              ::rename(aside.c_str(), path.c_str()) == 0;
  if (!good) {
    // Before unlink, which could overwrite errno.
    Trouble("Can't write", path);
    ::unlink(aside.c_str());
    return false;
  }
  if (care == Files::Lasting) {
    Handle place(::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    // The rename is an entry in the folder, so the folder has to reach the disk too, or a power
    // cut could undo it.
    if (place) ::fsync(place);
  }
  return true;
}

std::string Variable(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

}  // namespace

namespace Files {

std::string WhyNot() { return reason; }

std::optional<std::string> Read(const std::string& path, size_t most) {
  // O_NONBLOCK keeps the open from hanging on a pipe without a writer; what isn't a regular file
  // is refused below.
  Handle file(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat about;
  if (!file || ::fstat(file, &about) != 0) {
    // A missing file or folder only leaves a reason and isn't logged.
    if (errno == ENOENT || errno == ENOTDIR)
      reason = std::strerror(errno);
    else
      Trouble("Can't read", path);
    return std::nullopt;
  }
  if (!S_ISREG(about.st_mode) || static_cast<uint64_t>(about.st_size) > most) {
    reason = S_ISREG(about.st_mode) ? "it is too large: " + std::to_string(about.st_size) + " bytes" : "it is no file";
    Log::Error("[Files] Can't read " + path + ": " + reason);
    return std::nullopt;
  }
  std::string content(static_cast<size_t>(about.st_size), '\0');
  size_t done = 0;
  while (done < content.size()) {
    ssize_t got = ::read(file, content.data() + done, content.size() - done);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) {
      Trouble("Can't read", path);
      return std::nullopt;
    }
    if (got == 0) break;  // it became shorter meanwhile
    done += static_cast<size_t>(got);
  }
  // Cuts off the zeros that were never filled if the file became shorter.
  content.resize(done);
  return content;
}

bool Write(const std::string& path, std::string_view content, Care care) {
  return PutInPlace(path, care, [&](int file) { return WriteAll(file, content); });
}

bool CopyPart(int from, uint64_t at, uint64_t length, const std::string& to, Care care) {
  return PutInPlace(to, care, [&](int file) { return CopyAll(from, static_cast<off_t>(at), length, file); });
}

bool Copy(const std::string& from, const std::string& to, Care care) {
  Handle file(::open(from.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat about;
  if (!file || ::fstat(file, &about) != 0) return Trouble("Can't read", from);
  // The length is fixed here: what is added later isn't copied, and a file that shrinks meanwhile
  // makes the copy fail.
  return CopyPart(file, 0, static_cast<uint64_t>(about.st_size), to, care);
}

bool Append(const std::string& path, std::string_view content) {
  const auto open = [&] { return ::open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644); };
  int opened = open();
  if (opened < 0 && errno == ENOENT) {  // mostly, its folder is there
    std::error_code error;
    Fs::create_directories(Fs::path(path).parent_path(), error);
    opened = open();
  }
  Handle file(opened);
  struct stat before;
  // The size before writing is what a failed append goes back to.
  if (!file || ::fstat(file, &before) != 0) return Trouble("Can't write", path);
  if (WriteAll(file, content)) return true;
  Trouble("Can't write", path);
  // Half of it would spoil what comes next.
  if (::ftruncate(file, before.st_size) != 0) Trouble("Can't shorten", path);
  return false;
}

// Asking also clears the mark, so each report of a full disk is given to one caller.
bool WasFull() { return full.exchange(false); }
void SetRoom(int64_t bytes) { room = bytes; }

bool Exists(const std::string& path) {
  std::error_code error;
  return Fs::exists(path, error);
}

uint64_t Size(const std::string& path) {
  std::error_code error;
  uint64_t size = Fs::file_size(path, error);
  return error ? 0 : size;
}

bool Remove(const std::string& path) {
  std::error_code error;
  // A path that doesn't exist is no error, so removing it counts as done.
  Fs::remove_all(path, error);
  if (!error) return true;
  reason = error.message();
  Log::Error("[Files] Can't remove " + path + ": " + reason);
  return false;
}

std::vector<std::string> List(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code error;
  // A folder that is missing or can't be read gives an empty list.
  for (Fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
    std::string name = at->path().filename().string();
    if (!name.ends_with(Aside)) names.push_back(std::move(name));
  }
  std::sort(names.begin(), names.end());
  return names;
}

std::string Data() {
  if (profile.find('/') != profile.npos) return profile;
  // A named profile goes before QUELT_DATA. With XDG_DATA_HOME=/d, no name gives /d/quelt, "test"
  // gives /d/quelt-test, and "/tmp/x" has already been returned as it is.
  if (std::string chosen = Variable("QUELT_DATA"); !chosen.empty() && profile.empty()) return chosen;
  std::string home = Variable("XDG_DATA_HOME");
  if (home.empty()) home = Variable("HOME") + "/.local/share";
  return home + "/quelt" + (profile.empty() ? "" : "-" + profile);
}

std::string Temporary() { return Data() + "/temporary"; }

// The name is kept without a lock, so set it before other threads ask for Data. A vault of
// Credentials keeps the folder it was created with.
void UseProfile(std::string_view nameOrPath) { profile = nameOrPath; }

}  // namespace Files
