#pragma once
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <string>

extern char** environ;

// Real web pages need a display. Where there is none, this is one that nobody sees.
class HiddenDisplay {
 public:
  HiddenDisplay() {
    int ends[2];
    if (getenv("DISPLAY") || pipe(ends) != 0) return;
    // The display takes a free number and says which: several programs may draw at once.
    const std::string answer = std::to_string(ends[1]);
    const char* words[] = {"Xvfb", "-displayfd", answer.c_str(), "-screen", "0", "1280x800x24", nullptr};
    const bool runs = posix_spawnp(&process_, "Xvfb", nullptr, nullptr, const_cast<char**>(words), environ) == 0;
    close(ends[1]);
    std::string number;
    for (char digit; runs && read(ends[0], &digit, 1) == 1 && digit != '\n';) number += digit;
    close(ends[0]);
    if (!number.empty()) setenv("DISPLAY", (":" + number).c_str(), 1);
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
