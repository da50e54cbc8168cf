/*
 * Gathers the real length of a number of frames and the traffic counters before and after, then
 * logs averages and the slow end. The first OnFrame only sets the starting marks, each later one
 * adds a time, and the last writes the report, puts traffic counting back as it was and destroys
 * the node.
 */
#include "app/people/players/QueltPerfProbe.h"

#include <numeric>

#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "rooms/RoomLine.h"

static void Totals(uint64_t (&into)[4]) {
  const auto now = Multiplayer::Client().traffic();
  into[0] = now.bytesOut;
  into[1] = now.packetsOut;
  into[2] = now.bytesIn;
  into[3] = now.packetsIn;
}

QueltPerfProbe& QueltPerfProbe::Run(std::string label, int count) {
  auto& probe = Scenes::Kept().Add("QueltPerfProbe").Add<QueltPerfProbe>();
  probe.label_ = std::move(label);
  probe.frames_ = static_cast<size_t>(std::max(count, FewestFrames));
  return probe;
}

// The frame in which it was made isn't measured.
void QueltPerfProbe::OnFrame() {
  if (!std::exchange(begun_, true)) {
    startedAt_ = Clock::SinceStart();
    const RoomLine* line = Multiplayer::Client().line();
    // Counting may already be on for somebody else; then it is left on at the end.
    counted_ = line && line->traffic.counted;
    Multiplayer::Client().CountTraffic(true);
    return Totals(before_);
  }
  times_.push_back(Clock::RealDelta() * 1000);
  if (times_.size() < frames_) return;
  Report();
  if (!counted_) Multiplayer::Client().CountTraffic(false);
  Destroy(node());
}

void QueltPerfProbe::Report() {
  const double seconds = std::max(Clock::SinceStart() - startedAt_, 0.001);
  const float average = std::accumulate(times_.begin(), times_.end(), 0.0f) / static_cast<float>(times_.size());
  std::ranges::sort(times_);
  // The sorted place up to which 95 % lie: 200 frames give 190 - 1 = 189, but 10 give 9, the same
  // as the worst.
  const auto late = static_cast<size_t>(std::ceil(static_cast<double>(times_.size()) * 0.95)) - 1;
  std::string line = "no connection to a room";
  char text[200];
  if (Multiplayer::InRoom()) {
    uint64_t now[4];
    Totals(now);
    const auto rate = [&](int which) { return static_cast<double>(now[which] - before_[which]) / seconds; };
    std::snprintf(text, sizeof text, "out %.0f B/s (%.1f packets/s), in %.0f B/s (%.1f packets/s)", rate(0), rate(1),
                  rate(2), rate(3));
    line = text;
  }
  // Line holds its own copy of the first text, so the buffer can be used again.
  std::snprintf(text, sizeof text, "%zu frames in %.1f s | frame avg %.2f ms, p95 %.2f ms, worst %.2f ms | GC %s | ",
                times_.size(), seconds, average, times_[late], times_.back(), "n/a (release player)");
  Log::Info("[QueltPerfProbe] " + label_ + ": " + text + line);
}
