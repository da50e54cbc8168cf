#include "app/room/QueltMicIndicator.h"

#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/QueltCounts.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Around the sign. In the bar that stands above a word, which the ring must not touch when it is widest.
Image& Ring(QueltButton& button) {
  const float size = button.label ? 24 : 38, up = button.label ? BarWord::High / 2 : 0;
  Image& ring = Factory::Outline(button, "Level", ColorRole::Accent, size / 2, button.label ? 2 : 3);
  ring.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, up}).SetSize({size, size});
  Factory::Size(ring).SetIgnored(true);
  ring.node().SetIndex(0);
  return ring;
}

}  // namespace

QueltMicIndicator& QueltMicIndicator::Build(QueltButton& live, QueltButton& muted) {
  Node& bar = *live.node().parent();
  return bar.Add<QueltMicIndicator>([&](QueltMicIndicator& made) {
    made.live_ = live;
    made.muted_ = muted;
    made.ring_ = Ring(live);
    made.liveDot_ = QueltCounts::Dot(live, ColorRole::Success);
    made.dot_ = QueltCounts::Dot(muted, ColorRole::TextMuted);  // red is for what needs somebody
    // A light before the word, or else below the sign: at its corner, it would seem to be news.
    constexpr float Below = 18;
    for (Image* dot : {made.liveDot_.Get(), made.dot_.Get()}) {
      dot->box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, -Below}).SetSize({6, 6});
      if (live.label)
        dot->box().SetAnchors({0, 0}).SetAnchoredPosition({BarWord::LightRoom - 1, 2 + BarWord::High / 2});
    }
  });
}

void QueltMicIndicator::OnFrame() {
  const PhotonRecorderManager* recorder = PhotonRecorderManager::Instance.Get();
  const bool open = recorder && live_->node().shown() && recorder->GetVoiceStatus();
  const float wanted = open ? std::max(recorder->VoiceLevel(), Least) : 0, step = Ease * Clock::RealDelta();
  level_ += std::clamp(wanted - level_, -step, step);
  const bool seen = level_ > 0.01f;
  if (ring_->node().active() != seen) ring_->node().SetActive(seen);
  if (!seen) return;
  ring_->node().SetLocalScale(One * (1 + 0.32f * level_));
  auto* themed = ring_->node().Get<QueltThemedImage>();
  themed->opacity = 0.18f + 0.52f * Clamp01(level_);
  themed->Apply();
}
