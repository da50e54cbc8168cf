#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <new>
#include <thread>
#include <vector>

#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

namespace {
Measure* first = nullptr;
bool briefly = false;
thread_local size_t allocations;
constexpr int NoResult = 3;    // how its process ends
constexpr double Never = 1e9;  // what a measure returns then
size_t Cores() { return std::max(std::thread::hardware_concurrency(), 3u); }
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
  std::vector<const Measure*> failed = RunAtOnce({chosen.begin(), chosen.end()}, briefly ? Cores() : 3);
  // What failed among all the others gets a second try by itself.
  if (briefly && !failed.empty()) failed = RunAtOnce(std::exchange(failed, {}), 1);
  return failed.empty() ? 0 : 1;
}

// Those without a result.
std::vector<const Measure*> Measure::RunAtOnce(const std::vector<const Measure*>& chosen, size_t atOnce) {
  std::vector<const Measure*> failed;
  std::map<pid_t, const Measure*> running;
  const auto wait = [&](size_t atMost) {
    while (running.size() > atMost) {
      int status = 0;
      const pid_t process = ::wait(&status);
      if (process < 0) return running.clear();  // whoever started this program collects them
      const auto ended = running.extract(process);
      if (!ended || status == 0) continue;
      failed.push_back(ended.mapped());
      const bool late = WIFSIGNALED(status) && WTERMSIG(status) == SIGALRM;
      const bool none = WIFEXITED(status) && WEXITSTATUS(status) == NoResult;
      std::fprintf(stderr, "%s %s\n", ended.mapped()->name_,
                   late   ? "takes too long"
                   : none ? "has no result: what it measures didn't happen"
                          : "has crashed");
    }
  };
  for (const Measure* measure : chosen) {
    const unsigned longest = briefly ? 600 : 120;  // seconds
    wait(measure->alone_ && !briefly ? 0 : atOnce - 1);
    // In a process of its own: none finds the memory that another has left behind, and one that hangs can be ended.
    if (const pid_t process = fork(); process > 0) {
      running[process] = measure;
      continue;
    }
    alarm(longest);
    const double value = measure->take_();
    if (!(value < Never)) _exit(NoResult);
    std::printf("%s %.4g %s\n", measure->name_, value, measure->unit_);
    std::fflush(stdout);
    _exit(0);
  }
  wait(0);
  return failed;
}

// "--briefly": all at once, so that the numbers mean little. It only tells whether each measure still has a result.
int main(int count, char** values) {
  Stage::real = true;
  setenv("QUELT_PASSWORDS", "quick", 1);  // twenty people who register would take most of the time
  briefly = count > 1 && std::string(values[1]) == "--briefly";
  const int beginning = briefly ? 2 : 1;
  return Measure::RunAll(count > beginning ? values[beginning] : "");
}
