/*
 * Times an entry with two shared clock readings: the start and the last mark, from which a logged
 * line takes its total and its step. Begin sets both, Mark moves the last one on, and End puts
 * started back to -1, which means that no entry is timed. Continue and Note choose their path by
 * Running.
 */
#include "app/interface/cover/QueltEntryClock.h"

#include "app/interface/cover/QueltHitchRecorder.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

namespace {
constexpr double LongPause = 30;  // seconds
struct Times {
  double started = -1, last = 0;
};
PerRun<Times> times;

std::string InSeconds(double seconds) { return Numbers::Format(seconds, "0.0"); }
}  // namespace

bool QueltEntryClock::Running() { return times->started >= 0; }

void QueltEntryClock::Begin(std::string_view text) {
  times->started = times->last = Clock::RealTime();
  Log::Info("[Entry] 0.0 s: " + std::string(text));
}

void QueltEntryClock::Continue(std::string_view text) {
  if (Running() && Clock::RealTime() - times->last < LongPause)
    Mark(text);
  else
    Begin(text);
}

void QueltEntryClock::Mark(std::string_view text) {
  if (!Running()) return;
  double now = Clock::RealTime();
  Log::Info("[Entry] " + InSeconds(now - times->started) + " s (+" + InSeconds(now - times->last) +
            "): " + std::string(text));
  times->last = now;
}

void QueltEntryClock::Note(std::string_view text) {
  if (Running())
    Mark(text);
  else
    Log::Info("[Entry] " + std::string(text));
}

void QueltEntryClock::End(std::string_view text) {
  // The recorder listens to the log from here on, so it already hears the line written by Mark; it
  // starts even if no entry is timed.
  QueltHitchRecorder::Begin("the room");
  Mark(text);
  times->started = -1;
}
