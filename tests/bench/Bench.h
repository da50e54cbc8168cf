#pragma once
#include <chrono>
#include <ctime>
#include <string>
#include <utility>
#include <vector>

// A measure: `MEASURE("routine.steps", "M/s") { ... return value; }`. `./bench` prints name, value and unit. One whose
// name begins with + is company for the others, in a process of its own: it only runs when they ask for it. Most of
// them wait more than they work, and run beside two others; those that need every core say `Alone` after the unit.
class Measure {
 public:
  static constexpr bool Alone = true;
  Measure(const char* name, const char* unit, double (*take)(), bool alone = false);
  static int RunAll(const std::string& beginning);

 private:
  static std::vector<const Measure*> RunAtOnce(const std::vector<const Measure*>& chosen, size_t atOnce);

  const char *name_, *unit_;
  double (*take_)();
  bool alone_;
  Measure* next_;
};

#define MEASURE_NAMED(id, name, unit, ...)                                                    \
  static double Take##id();                                                                   \
  static const Measure measure##id(name, unit, Take##id __VA_OPT__(, Measure::) __VA_ARGS__); \
  static double Take##id()
#define MEASURE_NUMBER(number, ...) MEASURE_NAMED(number, __VA_ARGS__)
#define MEASURE(...) MEASURE_NUMBER(__COUNTER__, __VA_ARGS__)

// How often this thread has asked for memory.
size_t Allocations();

// The seconds that this thread, or the whole program, has worked: others may use the machine as well.
double Worked(clockid_t whose = CLOCK_THREAD_CPUTIME_ID);

// The seconds of the quickest of several runs: what the work costs when nothing disturbs it.
template <class F>
double Quickest(int runs, F work) {
  double best = 1e30;
  for (int run = 0; run < runs; ++run) {
    auto start = std::chrono::steady_clock::now();
    work();
    double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    if (seconds < best) best = seconds;
  }
  return best;
}
