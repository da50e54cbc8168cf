#include "app/people/pointing/ThroughOneself.h"

#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace {

float Extent(const Rect& area) { return area.width * area.height; }

// Of all signs, one reads a single one. Its edge may stay hidden.
bool HidesWords(const Rect& own, const Rect& picture) {
  constexpr float Share = 0.3f;  // of the words
  const std::span<const Rect> signs = Quelt::UI::WordsInRoom::Signs();
  const auto weight = [&](const Rect& words) { return Readable::Weight(words, picture); };
  const auto read = std::ranges::max_element(signs, {}, weight);
  return read != signs.end() && weight(*read) > 0 && Extent(Common(*read, own)) > Share * Extent(*read);
}

bool HidesSpeaker(const Rect& own, const Camera& eye) {
  constexpr float Farthest = 10, Share = 0.4f, ToWaist = 2;  // metres; of what is seen of them; heads below the face
  static std::vector<Vector3> speakers;                      // its room serves the next look
  speakers.clear();
  (*Quelt::UI::MeantInRoom::Speakers)(speakers);
  return std::ranges::any_of(speakers, [&](const Vector3& head) {
    const std::optional<Rect> face = HeadsInView::AreaOf(head, eye, Farthest);
    if (!face) return false;
    const Rect seen =
        FromShare({face->x, face->y - ToWaist * face->height, face->width, (1 + ToWaist) * face->height}, eye.Area());
    return Extent(Common(seen, own)) > Share * Extent(seen) && HeadsInView::SeesFace(eye, head);
  });
}

}  // namespace

void ThroughOneself::OnLateFrame() {
  constexpr double Every = 0.2, Still = 0.6;  // seconds
  const double now = Clock::RealTime();
  if (now < nextLook_) return;
  nextLook_ = now + Every;
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset() || PlayerNetworkSetup::Instance.Get() != node().Get<PlayerNetworkSetup>())
    return;
  if (Quelt::UI::WordsInRoom::StandsFor() < Still) return;
  const std::optional<Rect> back = HeadsInView::OwnBack(*eye);
  if (!back) return;
  const Rect own = FromShare(*back, eye->Area());
  if (HidesWords(own, eye->Area()) || HidesSpeaker(own, *eye)) OwnBodyFade::SeeThrough(node());
}
