#include "app/people/pointing/ThroughOneself.h"

#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/players/OwnBack.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "base/AlongGround.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float Near = 3.5f;     // metres: for what is further away, one's own body doesn't fade
constexpr float OfBoard = 0.1f;  // of the area of its words
constexpr int Few = 3;           // lines

// One reads what is largest and in the middle, or what hangs beside it and is about as large. Unless one is about to
// use a thing, one also reads all that stands right before one. The edge of a board may stay hidden, but not where
// its lines begin, and no letter of a few words.
const Readable::Sign* HiddenWords(const Camera& eye, Vector3 me) {
  constexpr float OfWords = 0.12f, Alike = 0.6f;  // the last: of the weight of the others
  const QueltInteractable* used = QueltInteractable::Focused();
  const float near = used && used->about != QueltInteractable::About::Seat ? 0 : Near;
  const Rect picture = eye.Area();
  const std::span<const Readable::Sign> signs = Readable::InSight();
  float most = 0;
  for (const Readable::Sign& sign : signs) most = std::max(most, Readable::Weight(sign.area, picture));
  const auto hidden = std::ranges::find_if(signs, [&](const Readable::Sign& sign) {
    const float weight = Readable::Weight(sign.area, picture);
    const bool isRead = (weight > 0 && weight >= Alike * most) || FlatDistance(me, sign.words.middle()) < near;
    return isRead && OwnBack::Covers(eye, ShareOf(sign.area, picture)) > (sign.words.lines < Few ? OfWords : OfBoard);
  });
  return hidden == signs.end() ? nullptr : &*hidden;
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

void ThroughOneself::Meets(Vector3 place, float half, float hidden, float mayStay) {
  constexpr double Still = 0.4;  // seconds
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me || Quelt::UI::WordsInRoom::StandsFor() < Still) return;
  CameraOrbit* orbit = CameraOrbit::Current();
  if (orbit && !orbit->StepAside(place, half)) return;
  if (hidden > mayStay && FlatDistance(me->node().position(), place) < Near) OwnBodyFade::SeeThrough(me->node());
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
  else if (const Readable::Sign* sign = HiddenWords(*eye, node().position()))
    Meets(sign->words.middle(), Distance(sign->words.corners[0], sign->words.corners[3]) / 2,
          OwnBack::Covers(*eye, ShareOf(sign->area, eye->Area())), sign->words.lines < Few ? Mostly : OfBoard);
}
