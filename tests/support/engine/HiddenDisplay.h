#pragma once
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>

extern char** environ;

// Real web pages need a display. Where there is none, this is one that nobody sees.
class HiddenDisplay {
 public:
  HiddenDisplay() {
    if (getenv("DISPLAY")) return;
    const char* words[] = {"Xvfb", ":87", "-screen", "0", "1280x800x24", nullptr};
    if (posix_spawnp(&process_, "Xvfb", nullptr, nullptr, const_cast<char**>(words), environ) != 0) return;
    for (int i = 0; i < 200 && access("/tmp/.X11-unix/X87", F_OK) != 0; ++i) usleep(20000);
    setenv("DISPLAY", ":87", 1);
  }
  HiddenDisplay(const HiddenDisplay&) = delete;
  ~HiddenDisplay() {
    if (process_ <= 0) return;
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
    unsetenv("DISPLAY");
  }

 private:
  pid_t process_ = 0;
};
