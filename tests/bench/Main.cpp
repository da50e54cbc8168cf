#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <new>
#include <vector>

#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

namespace {
Measure* first = nullptr;
thread_local size_t allocations;
}  // namespace

void* operator new(size_t size) {
  ++allocations;
  void* memory = std::malloc(size ? size : 1);
  if (!memory) throw std::bad_alloc();
  return memory;
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

size_t Allocations() { return allocations; }

double Worked(clockid_t whose) {
  timespec time{};
  clock_gettime(whose, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

Measure::Measure(const char* name, const char* unit, double (*take)(), bool alone)
    : name_(name), unit_(unit), take_(take), alone_(alone), next_(std::exchange(first, this)) {}

int Measure::RunAll(const std::string& beginning) {
  std::vector<Measure*> chosen;
  for (Measure* measure = first; measure; measure = measure->next_) {
    std::string name = measure->name_;
    if (name.starts_with(beginning) && name.starts_with('+') == beginning.starts_with('+')) chosen.push_back(measure);
  }
  if (chosen.empty()) {
    std::fprintf(stderr, "There is no measure that begins with \"%s\"\n", beginning.c_str());
    return 1;
  }
  std::sort(chosen.begin(), chosen.end(), [](const Measure* a, const Measure* b) {
    return a->alone_ != b->alone_ ? b->alone_ : std::strcmp(a->name_, b->name_) < 0;
  });
  bool whole = true;
  std::map<pid_t, const char*> running;
  const auto wait = [&](size_t atMost) {
    while (running.size() > atMost) {
      int status = 0;
      const pid_t process = ::wait(&status);
      if (process < 0) return running.clear();  // whoever started this program collects them
      const auto ended = running.extract(process);
      if (!ended || status == 0) continue;
      whole = false;
      const bool late = WIFSIGNALED(status) && WTERMSIG(status) == SIGALRM;
      std::fprintf(stderr, "%s %s\n", ended.mapped(), late ? "takes too long" : "has crashed");
    }
  };
  for (const Measure* measure : chosen) {
    constexpr size_t AtOnce = 3;
    constexpr unsigned Longest = 120;  // seconds
    wait(measure->alone_ ? 0 : AtOnce - 1);
    // In a process of its own: none finds the memory that another has left behind, and one that hangs can be ended.
    if (const pid_t process = fork(); process > 0) {
      running[process] = measure->name_;
      continue;
    }
    alarm(Longest);
    std::printf("%s %.4g %s\n", measure->name_, measure->take_(), measure->unit_);
    std::fflush(stdout);
    _exit(0);
  }
  wait(0);
  return whole ? 0 : 1;
}

int main(int count, char** values) {
  Stage::real = true;
  setenv("QUELT_PASSWORDS", "quick", 1);  // twenty people who register would take most of the time
  return Measure::RunAll(count > 1 ? values[1] : "");
}
