/*
 * Sums up counts and times by name in one shared trace and logs them, longest first. Begin clears
 * the trace, switches it on and listens for scenes; spans, scene events and direct calls then end
 * in Add, which drops them while the trace is off. Report leaves the sums in place, so a later one
 * again counts from Begin.
 */
#include "app/interface/cover/QueltLoadTrace.h"

#include "base/Numbers.h"
#include "base/PerRun.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace {

struct Tally {
  std::string name;
  int count = 0;
  double milliseconds = 0;
};
struct Trace {
  bool on = false;
  double since = 0, lastScene = 0;
  std::vector<Tally> totals;
};
PerRun<Trace> trace;

void OnLoaded(Scene& scene, SceneMode) {
  double now = Clock::SinceStart();
  // A scene is charged with the time since the scene before it, or since Begin: begun at 5 s,
  // loads at 7.5 s and 8 s add 2500 and 500 ms.
  QueltLoadTrace::Add("scene: " + scene.name, (now - std::exchange(trace->lastScene, now)) * 1000);
}
void OnUnloaded(Scene& scene) { QueltLoadTrace::Add("unload: " + scene.name, 0); }

}  // namespace

QueltLoadTrace::Span::Span(std::string_view name) : name_(name), start_(Clock::SinceStart()) {}
// The time is added on whatever way the scope is left; a Span that is not kept in a variable ends
// at once.
QueltLoadTrace::Span::~Span() { Add(name_, (Clock::SinceStart() - start_) * 1000); }

bool QueltLoadTrace::Enabled() { return trace->on; }

void QueltLoadTrace::Begin() {
  double now = Clock::SinceStart();
  trace = Trace{true, now, now, {}};
  Scenes::loaded().Listen(Action<Scene&, SceneMode>(&OnLoaded));  // listening twice is listening once
  Scenes::unloaded().Listen(Action<Scene&>(&OnUnloaded));
  Log::Info("[TRACE] started");
}

void QueltLoadTrace::Add(std::string_view name, double milliseconds) {
  if (!trace->on) return;
  auto found =
      std::find_if(trace->totals.begin(), trace->totals.end(), [&](const Tally& one) { return one.name == name; });
  if (found == trace->totals.end()) found = trace->totals.insert(found, Tally{std::string(name)});
  ++found->count;
  found->milliseconds += milliseconds;
}

void QueltLoadTrace::Report(std::string_view heading) {
  if (!trace->on) return;
  std::vector<Tally> sorted = trace->totals;
  std::stable_sort(sorted.begin(), sorted.end(),
                   [](const Tally& a, const Tally& b) { return a.milliseconds > b.milliseconds; });
  std::string text = "[TRACE] " + std::string(heading) + " — " +
                     Numbers::Format(Clock::SinceStart() - trace->since, "0.0") + "s wall\n";
  for (const Tally& one : sorted) {
    char line[160];
    std::snprintf(line, sizeof line, "[TRACE]   %-28s %6d x   %8.1fs\n", one.name.c_str(), one.count,
                  one.milliseconds / 1000);
    text += line;
  }
  Log::Info(text);
}
