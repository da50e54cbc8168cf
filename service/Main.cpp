#include <fcntl.h>
#include <sys/file.h>

#include <charconv>
#include <csignal>
#include <cstdio>

#include "service/Service.h"

namespace {
constexpr char usage[] =
    "quelt-service --port N --data FOLDER\n"
    "  --address A   listen there instead of on this machine alone (127.0.0.1)\n"
    "  --plain       without TLS; only on this machine\n"
    "  --proxy       requests come through a proxy on this machine, which says in X-Forwarded-For who asks\n"
    "  --local-accounts  begins with two accounts whose passwords everybody knows, and lets them sign in; only where\n"
    "                no other machine reaches this service, also not through a proxy\n"
    "  --studio-key KEY  with it other programs may open the avatar studio; with --local-accounts that is pk_local\n"
    "  --while-used FILE  ends when no program holds a lock on that file any more\n";

int Complain(const std::string& line) {
  std::fprintf(stderr, "quelt-service: %s\n", line.c_str());
  return 1;
}

// Takes the lock and keeps it: who comes now waits until this service has gone.
bool Unused(const std::string& file) {
  static int lock = file.empty() ? -1 : open(file.c_str(), O_RDWR | O_CLOEXEC);
  return lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) == 0;
}
}  // namespace

int main(int count, char** values) {
  Service::Settings settings{.port = -1};
  std::string users;
  for (int i = 1; i < count; ++i) {
    std::string_view name = values[i];
    if (name == "--help") {
      std::fputs(usage, stdout);
      return 0;
    }
    if (name == "--plain") {
      settings.plain = true;
      continue;
    }
    if (name == "--proxy") {
      settings.proxy = true;
      continue;
    }
    if (name == "--local-accounts") {
      settings.localAccounts = true;
      continue;
    }
    if (name != "--port" && name != "--data" && name != "--address" && name != "--while-used" &&
        name != "--studio-key") {
      return Complain("\"" + std::string(name) + "\" is no option\n" + usage);
    }
    if (i + 1 == count) return Complain(std::string(name) + " needs a value");
    std::string_view value = values[++i];
    if (name == "--data") settings.data = value;
    if (name == "--address") settings.address = value;
    if (name == "--while-used") users = value;
    if (name == "--studio-key") settings.studioKey = value;
    if (name == "--port") {
      auto end = value.data() + value.size();
      auto read = std::from_chars(value.data(), end, settings.port);
      if (read.ptr != end || read.ec != std::errc() || settings.port < 0 || settings.port > 65535) {
        return Complain("\"" + std::string(value) + "\" is no port");
      }
    }
  }
  if (settings.port < 0 || settings.data.empty())
    return Complain(std::string("it needs a port and a folder\n") + usage);

  if (settings.localAccounts && settings.studioKey.empty()) settings.studioKey = "pk_local";

  // Every thread inherits this: the signals wait for the line below.
  sigset_t ending;
  sigemptyset(&ending);
  sigaddset(&ending, SIGINT);
  sigaddset(&ending, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &ending, nullptr);

  Service service;
  if (std::string problem = service.Open(settings); !problem.empty()) {
    if (!users.empty()) std::printf("%s\n", problem.c_str());  // the program that started it reads the first line
    return Complain(problem);
  }
  std::printf("Quelt's service listens at %s\n", service.Address().c_str());
  std::fflush(stdout);
  timespec second{1, 0};
  while (sigtimedwait(&ending, nullptr, &second) < 0 && !Unused(users)) {}
  return 0;
}
