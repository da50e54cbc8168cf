/*
 * Starts this same program a second time with one measure to run, hands it the service and the
 * words through the environment, and ends it again.
 */
#include "tests/bench/Companion.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <sstream>

#include "tests/support/app/Visitor.h"

Companion::Companion(const char* measure, const std::string& words)
    : notes_(std::filesystem::temp_directory_path() / ("quelt-company-" + std::to_string(getpid()))) {
  const ServiceProcess& service = Visitor::Service();
  // Set before the spawn, since the new program gets a copy of the environment as it is then.
  setenv("QUELT_COMPANY",
         (service.address() + " " + service.Certificate().string() + " " + words + " " + notes_.string()).c_str(), 1);
  std::string program = std::filesystem::read_symlink("/proc/self/exe");
  const char* arguments[] = {program.c_str(), measure, nullptr};
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_addopen(&files, 1, "/dev/null", O_WRONLY, 0);
  posix_spawn(&process_, program.c_str(), &files, nullptr, const_cast<char**>(arguments), environ);
  posix_spawn_file_actions_destroy(&files);
}

Companion::~Companion() {
  Leave();
  std::filesystem::remove(notes_);
}

void Companion::Leave() {
  if (process_ <= 0) return;
  kill(process_, SIGTERM);
  // Forgetting the process makes a second call do nothing, and waiting for its end means that it
  // no longer writes when the destructor removes the notes.
  waitpid(std::exchange(process_, -1), nullptr, 0);
}

std::string Companion::Words() {
  std::istringstream words(std::getenv("QUELT_COMPANY"));
  std::string address, certificate, rest;
  words >> address >> certificate >> std::ws;
  // Spaces are kept here: this is the words and, at the end, the path of the notes.
  std::getline(words, rest);
  Visitor::Elsewhere = Online::Place{address, certificate};
  return rest;
}
