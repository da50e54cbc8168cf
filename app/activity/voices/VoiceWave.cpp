/*
 * Draws loudness as bars centred on the row's height, from one list of levels. Show fills the list
 * once from a finished track, while Record empties it and lets OnFrame add to it from the
 * microphone. Paint squeezes a finished voice into the width, but scrolls a growing one.
 */
#include "app/activity/voices/VoiceWave.h"

#include "app/activity/voices/QueltVoices.h"
#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::Creator {

namespace {
constexpr float BarStep = 5, Width = 3, Least = 0.12f;  // units; share of the height that silence has
constexpr size_t LevelsASecond = 20;
}  // namespace

VoiceWave& VoiceWave::Make(Node& parent, const Color& color) {
  Box& box = UI::QueltUIFactory::Rect(parent, "Wave");
  UI::QueltUIFactory::Size(box, 60, 28, 1);
  return box.node().Add<VoiceWave>([&](VoiceWave& made) {
    made.pointerTarget = false;
    made.SetColor(color);
  });
}

void VoiceWave::Show(const QueltVoiceTrack& track) {
  records_ = false;
  levels_.clear();
  for (int i = 0; i < track.Count(); ++i)
    levels_.push_back(track.At((static_cast<double>(i) + 0.5) / QueltVoiceTrack::Hz).loud);
  Repaint();
}

void VoiceWave::Record() {
  records_ = true;
  levels_.clear();
  Repaint();
}

void VoiceWave::OnFrame() {
  if (!records_) return;
  const auto wanted = static_cast<size_t>(QueltVoices::RecordedSeconds() * LevelsASecond);
  if (levels_.size() >= wanted) return;
  // At 1.5 seconds 30 levels are wanted. After a slow frame, the missing ones all get the present
  // level.
  levels_.resize(wanted, QueltVoices::Level());
  Repaint();
}

void VoiceWave::Paint(Brush& brush) {
  const Rect area = box().rect();
  const auto bars = static_cast<size_t>(std::max(area.width / BarStep, 1.0f));
  // While it records, the latest is at the end once the row is full.
  const size_t first = records_ && levels_.size() > bars ? levels_.size() - bars : 0;
  for (size_t bar = 0; bar < bars; ++bar) {
    float level = 0;
    if (records_) {
      // The row isn't full yet, so the space to the right stays empty.
      if (first + bar >= levels_.size()) return;
      level = levels_[first + bar];
    } else if (!levels_.empty()) {
      // Each bar shows the loudest of its share: of 100 levels on 40 bars, bar 1 takes 2 to 4.
      // With fewer levels than bars, from + 1 still gives it one.
      const size_t from = bar * levels_.size() / bars, to = std::max((bar + 1) * levels_.size() / bars, from + 1);
      for (size_t i = from; i < std::min(to, levels_.size()); ++i) level = std::max(level, levels_[i]);
    }
    const float height = area.height * std::max(level, Least);
    brush.Shape({area.x + static_cast<float>(bar) * BarStep, area.y + (area.height - height) / 2, Width, height},
                {.radius = Width / 2}, color());
  }
}

}  // namespace Quelt::Creator
