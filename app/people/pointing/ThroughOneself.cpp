#include "app/people/pointing/ThroughOneself.h"

#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/players/OwnBack.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "base/AlongGround.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace {

// One reads what is largest and in the middle, or what hangs beside it and is about as large. Its edge may stay hidden.
std::optional<Rect> HiddenWords(const Camera& eye) {
  constexpr float Share = 0.3f, Alike = 0.6f;  // of the words; of the weight of the others
  const Rect picture = eye.Area();
  const std::span<const Rect> signs = Quelt::UI::WordsInRoom::Signs();
  float most = 0;
  for (const Rect& words : signs) most = std::max(most, Readable::Weight(words, picture));
  if (most == 0) return std::nullopt;
  const auto hidden = std::ranges::find_if(signs, [&](const Rect& words) {
    return Readable::Weight(words, picture) >= Alike * most && OwnBack::Covers(eye, ShareOf(words, picture)) > Share;
  });
  return hidden == signs.end() ? std::nullopt : std::optional(*hidden);
}

void SeeWords(const Camera& eye, const Rect& area) {
  for (const Readable::Words& words : Readable::ReadNow(eye)) {
    const auto& [lowerLeft, upperLeft, upperRight, lowerRight] = words.corners;
    const Vector3 middle = (lowerLeft + upperRight) * 0.5f, seen = eye.ToScreen(middle);
    if (seen.z > 0 && area.Contains(Vector2{seen.x, seen.y}))
      return ThroughOneself::Meets(middle, Distance(lowerLeft, lowerRight) / 2,
                                   OwnBack::Covers(eye, ShareOf(area, eye.Area())));
  }
}

bool HidesSpeaker(const Camera& eye) {
  constexpr float Farthest = 10, Share = 0.4f, ToWaist = 2;  // metres; of what is seen of them; heads below the face
  static std::vector<Vector3> speakers;                      // its room serves the next look
  speakers.clear();
  (*Quelt::UI::MeantInRoom::Speakers)(speakers);
  return std::ranges::any_of(speakers, [&](const Vector3& head) {
    const std::optional<Rect> face = HeadsInView::AreaOf(head, eye, Farthest);
    if (!face) return false;
    const Rect seen{face->x, face->y - ToWaist * face->height, face->width, (1 + ToWaist) * face->height};
    return OwnBack::Covers(eye, seen) > Share && HeadsInView::SeesFace(eye, head);
  });
}

}  // namespace

void ThroughOneself::Meets(Vector3 place, float half, float hidden) {
  constexpr double Still = 0.4;                // seconds
  constexpr float Mostly = 0.6f, Near = 3.5f;  // metres: what is further away isn't worth it
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me || Quelt::UI::WordsInRoom::StandsFor() < Still) return;
  CameraOrbit* orbit = CameraOrbit::Current();
  if (orbit && !orbit->StepAside(place, half)) return;
  if (hidden > Mostly && FlatDistance(me->node().position(), place) < Near) OwnBodyFade::SeeThrough(me->node());
}

void ThroughOneself::OnLateFrame() {
  constexpr double Every = 0.2, Still = 0.6;  // seconds
  const double now = Clock::RealTime();
  if (now < nextLook_) return;
  nextLook_ = now + Every;
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset() || PlayerNetworkSetup::Instance.Get() != node().Get<PlayerNetworkSetup>())
    return;
  if (Quelt::UI::WordsInRoom::StandsFor() < Still) return;
  if (HidesSpeaker(*eye))
    OwnBodyFade::SeeThrough(node());
  else if (const std::optional<Rect> words = HiddenWords(*eye))
    SeeWords(*eye, *words);
}
