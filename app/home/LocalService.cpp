#include "app/home/LocalService.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

#include "base/Log.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* Port = "44343";
constexpr int MostSeconds = 20;

std::string ReadAddress(const fs::path& folder) {
  std::string address;
  std::getline(std::ifstream(folder / "address"), address);
  return address;
}

bool Answers(const std::string& address) {
  size_t colon = address.rfind(':');
  if (colon == std::string::npos) return false;
  sockaddr_in target{};
  target.sin_family = AF_INET;
  target.sin_port = htons(static_cast<uint16_t>(std::atoi(address.c_str() + colon + 1)));
  target.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  int line = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  bool answers = connect(line, reinterpret_cast<sockaddr*>(&target), sizeof target) == 0;
  close(line);
  return answers;
}

// Up to the end of the line, or of the patience.
std::string ReadLine(int from) {
  std::string line;
  pollfd wait{from, POLLIN, 0};
  char letter;
  while (poll(&wait, 1, MostSeconds * 1000) > 0 && read(from, &letter, 1) == 1 && letter != '\n') line += letter;
  return line;
}

// Whether a service runs on this folder: a running one holds this lock. Call it only while no other program can start
// a service there.
bool Lives(const fs::path& folder) {
  int lock = open((folder / "in-use").c_str(), O_RDWR | O_CLOEXEC);
  bool lives = lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) != 0;
  if (lock >= 0) close(lock);
  return lives;
}

int OpenLock(const fs::path& file) { return open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600); }

}  // namespace

std::string LocalService::Join(const fs::path& folder) {
  folder_ = folder;
  std::error_code problem;
  fs::create_directories(folder, problem);
  using_ = OpenLock(folder / "users");
  int starting = OpenLock(folder / "starting");
  if (using_ < 0 || starting < 0) return "cannot write into the folder " + folder.string();
  flock(using_, LOCK_SH);  // one that is about to end is waited for
  flock(starting, LOCK_EX);
  address_ = ReadAddress(folder);
  // The lock says whether it lives: anybody may answer at its old address. The port of the last time, since links to
  // files hold it; if it is taken, any other will do.
  std::string wrong = Lives(folder) ? Meet() : Start({address_.substr(address_.rfind(':') + 1), Port, "0"});
  close(starting);
  if (wrong.empty()) watch_ = std::thread([this] { Watch(); });
  return wrong;
}

// One that somebody has just started may not listen yet.
std::string LocalService::Meet() {
  for (int tries = 0; tries < MostSeconds * 10; ++tries) {
    address_ = ReadAddress(folder_);
    if (Answers(address_)) return "";
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  return "the local service that works in " + folder_.string() + " does not answer";
}

std::string LocalService::Start(const std::vector<std::string>& ports) {
  for (const std::string& port : ports) {
    std::string address;
    if (port.empty() || !Run(port, address)) continue;
    address_ = address;
    return "";
  }
  return "The local service does not start: " + why_;
}

bool LocalService::Run(const std::string& port, std::string& address) {
  std::error_code error;
  std::string program = fs::read_symlink("/proc/self/exe", error).parent_path() / "quelt-service";
  std::string data = folder_, users = folder_ / "users", log = folder_ / "log";
  constexpr uintmax_t LongestLog = 4 << 20;
  if (fs::file_size(log, error) > LongestLog && !error) fs::rename(log, log + ".before", error);
  int answer[2];
  if (pipe2(answer, O_CLOEXEC) != 0) return false;
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_addopen(&files, 0, "/dev/null", O_RDONLY, 0);
  posix_spawn_file_actions_adddup2(&files, answer[1], 1);
  posix_spawn_file_actions_addopen(&files, 2, log.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);  // Ctrl+C here does not end it for the others
  const char* words[] = {program.c_str(), "--port",      port.c_str(),       "--data", data.c_str(),
                         "--while-used",  users.c_str(), "--local-accounts", nullptr};
  pid_t child = 0;
  int result = posix_spawn(&child, program.c_str(), &files, &attributes, const_cast<char**>(words), environ);
  posix_spawn_file_actions_destroy(&files);
  posix_spawnattr_destroy(&attributes);
  close(answer[1]);
  std::string line = result == 0 ? ReadLine(answer[0]) : "";
  close(answer[0]);
  size_t at = line.find("listens at http");
  if (at == std::string::npos) {
    if (result == 0) waitpid(child, nullptr, 0);
    why_ = line.empty() ? log + " says why" : line;
    return false;
  }
  process_ = child;
  address = line.substr(line.find("http", at));
  return true;
}

// ---- should it end by itself

void LocalService::Watch() {
  std::unique_lock hold(lock_);
  int pause = 1;
  while (!changed_.wait_for(hold, std::chrono::seconds(pause), [this] { return leaving_; })) {
    pause = Revive() ? 1 : std::min(pause * 2, 30);
  }
}

bool LocalService::Revive() {
  int starting = OpenLock(folder_ / "starting");
  bool lives = true;
  // Another program that holds this lock is starting the service already.
  if (starting >= 0 && flock(starting, LOCK_EX | LOCK_NB) == 0 && !Lives(folder_)) {
    if (process_) waitpid(std::exchange(process_, 0), nullptr, 0);
    std::string address;
    lives = Run(address_.substr(address_.rfind(':') + 1), address);  // everybody knows it by this port
    Log::Warning(std::string("[LocalService] The service had ended; ") +
                 (lives ? "it runs again." : "it does not start."));
  }
  if (starting >= 0) close(starting);
  return lives;
}

LocalService::~LocalService() {
  {
    std::lock_guard hold(lock_);
    leaving_ = true;
  }
  changed_.notify_all();
  if (watch_.joinable()) watch_.join();
  if (using_ >= 0) close(using_);
}
