#include "tests/support/rooms/ServiceProcess.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "base/Log.h"
#include "tests/support/rooms/Account.h"

ServiceProcess::ServiceProcess(bool seeded) : seeded_(seeded) {
  std::string name = (std::filesystem::temp_directory_path() / "quelt-service-XXXXXX").string();
  folder_ = mkdtemp(name.data());
  using_ = open((folder_ / "users").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  flock(using_, LOCK_SH);
  Start();
}

ServiceProcess::~ServiceProcess() {
  Kill();
  close(using_);
  std::filesystem::remove_all(folder_);
}

void ServiceProcess::Start() {
  std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "quelt-service";
  int answer[2];
  Expect(pipe2(answer, O_CLOEXEC) == 0, "No pipe");
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, answer[1], 1);
  std::string folder = folder_, users = folder_ / "users";
  const std::string port = std::to_string(port_.number);
  std::vector<const char*> words = {program.c_str(), "--port",       port.c_str(), "--data",
                                    folder.c_str(),  "--while-used", users.c_str()};
  if (seeded_) words.push_back("--local-accounts");
  words.push_back(nullptr);
  Expect(posix_spawn(&process_, program.c_str(), &files, nullptr, const_cast<char**>(words.data()), environ) == 0,
         "No service at " + program);
  posix_spawn_file_actions_destroy(&files);
  close(answer[1]);
  std::string line;
  pollfd wait{answer[0], POLLIN, 0};
  char letter;
  while (poll(&wait, 1, 300'000) > 0 && read(answer[0], &letter, 1) == 1 && letter != '\n') line += letter;
  close(answer[0]);
  size_t at = line.find("http");
  Expect(at != std::string::npos, "The service did not start: " + line);
  address_ = line.substr(at);
}

void ServiceProcess::Kill() {
  if (process_ <= 0) return;
  kill(process_, SIGKILL);
  waitpid(std::exchange(process_, -1), nullptr, 0);
}

void ServiceProcess::Freeze() { kill(process_, SIGSTOP); }

std::string ServiceProcess::RoomAddress() const { return "ws" + address_.substr(4); }

std::string ServiceProcess::Ticket(Web& web, const std::string& name) {
  return Account::Register(web, address_, name, "secret of " + name).Ticket();
}

double ServiceProcess::ProcessorSeconds() const {
  std::ifstream file("/proc/" + std::to_string(process_) + "/stat");
  std::string text((std::istreambuf_iterator<char>(file)), {});
  // The fields after the name in brackets; the times are the 14th and 15th of all.
  std::istringstream fields(text.substr(text.rfind(')') + 2));
  std::string skipped;
  for (int i = 0; i < 11; ++i) fields >> skipped;
  double user = 0, system = 0;
  fields >> user >> system;
  return (user + system) / static_cast<double>(sysconf(_SC_CLK_TCK));
}
