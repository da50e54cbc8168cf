/*
 * Runs `quelt-device` as a child process and talks with it over two pipes, one line for a command
 * and one for an answer. What has come of an answer gathers in `heard_` until its newline, so it
 * can be asked for without waiting. The running children are counted in `Stage::others`, and
 * `Patience::Longer` stays at 3 until the last of them is killed.
 */
#include "tests/support/app/OtherDevice.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <stdexcept>

#include "base/Log.h"
#include "tests/support/Patience.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/ServiceProcess.h"

OtherDevice::OtherDevice(const ServiceProcess& service, const std::string& name, const std::string& scene) {
  Start(service.address(), service.Certificate(), name, scene);
}

OtherDevice::OtherDevice(const std::string& service, const Json& space, const std::string& name) {
  Start(service, "", name, space.dump());
}

void OtherDevice::Start(const std::string& service, const std::string& certificate, const std::string& name,
                        const std::string& scene) {
  signal(SIGPIPE, SIG_IGN);  // where it has crashed, `Tell` says so
  std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "quelt-device";
  int to[2], from[2];
  // Closed on exec, so the child keeps only the copies made as its input and output, which don't
  // inherit the flag.
  Expect(pipe2(to, O_CLOEXEC) == 0 && pipe2(from, O_CLOEXEC) == 0, "No pipes");
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, to[0], 0);
  posix_spawn_file_actions_adddup2(&files, from[1], 1);
  posix_spawn_file_actions_addopen(&files, 2, "/dev/null", O_WRONLY, 0);
  const char* words[] = {program.c_str(), service.c_str(), certificate.c_str(), name.c_str(), scene.c_str(), nullptr};
  Expect(posix_spawn(&process_, program.c_str(), &files, nullptr, const_cast<char**>(words), environ) == 0,
         "No device at " + program);
  posix_spawn_file_actions_destroy(&files);
  ++Stage::others;
  Patience::Longer = 3;
  // The child has its own copies of these ends. If this process kept them open too, a child's
  // death would show neither as a failed write nor as an end of reading.
  close(to[0]);
  close(from[1]);
  in_ = to[1];
  out_ = from[0];
}

OtherDevice::~OtherDevice() {
  Kill();
  close(in_);
  close(out_);
}

void OtherDevice::Tell(const std::string& command) {
  std::string line = command + "\n";
  Expect(write(in_, line.data(), line.size()) == static_cast<ssize_t>(line.size()), "The device has gone");
}

bool OtherDevice::Answered() {
  pollfd wait{out_, POLLIN, 0};
  // One letter at a time, so nothing behind the newline is taken: a second answer stays in the
  // pipe for the next call.
  char letter;
  while (!heard_.ends_with('\n') && poll(&wait, 1, 0) > 0 && read(out_, &letter, 1) == 1) heard_ += letter;
  return heard_.ends_with('\n');
}

std::string OtherDevice::Answer() {
  for (Patience patience(150); !Answered() && patience.Lasts();) usleep(1000);
  if (heard_.empty()) throw std::runtime_error("The device doesn't answer");  // ends this test, not all others
  heard_.pop_back();
  return std::exchange(heard_, "");
}

bool OtherDevice::Says(const std::string& answer, const std::string& command) {
  for (Patience patience(60); patience.Lasts(); usleep(10'000)) {
    if (Ask(command) == answer) return true;
  }
  return false;
}

void OtherDevice::Kill() {
  // The destructor kills too, so after an earlier `Kill` the child must not be counted down twice.
  if (process_ <= 0) return;
  if (--Stage::others == 0) Patience::Longer = 1;
  kill(process_, SIGKILL);
  // Waiting collects the dead process, which would otherwise remain as a zombie.
  waitpid(std::exchange(process_, -1), nullptr, 0);
}

void OtherDevice::Freeze(bool frozen) { kill(process_, frozen ? SIGSTOP : SIGCONT); }
