#include "app/people/moving/TalkView.h"

#include <optional>

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/RoomBesideCards.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/players/QueltTagFacing.h"
#include "base/AlongGround.h"
#include "engine/scene/Clock.h"

namespace {

struct Framed {
  Vector3 face;  // as it was when it last moved clearly
  bool wordsAbove = false;
  double until = 0;                   // the talk may have ended since
  double actedAt = -10;               // when the person here last looked around or walked
  bool isTaken = false, had = false;  // they have taken the view back from who speaks now, or from another one
  std::optional<Vector3> place;       // from where that face is seen
  Vector3 eye, at;                    // from where and whom the view sees on its way to another one
  float way = 0;                      // from the usual view, up to 1
};
PerRun<Framed> framed;

constexpr float Glides = 0.45f;  // seconds

// In metres: from a face to the eye with the widest lens, with room for words above it or without. On phones, they are
// larger.
float Away(bool wordsAbove) {
  if (!wordsAbove) return 2.1f;
  return Quelt::UI::QueltPhoneSize::IsPhone() ? 3.0f : 2.7f;
}
// Of the picture's height, from below.
float HeightOf(bool wordsAbove) {
  if (!wordsAbove) return 0.66f;
  return Quelt::UI::QueltPhoneSize::IsPhone() ? 0.46f : 0.52f;
}

// By how much others come nearer to that eye than who speaks, who is to be the largest.
float Crowd(Vector3 eye, Vector3 face) {
  constexpr float Behind = 0.4f, Own = 0.45f;  // metres: how far behind them others stand; who is at that face has it
  constexpr float Level = 0.5f;                // metres: who is on another floor isn't seen beside them
  float nearest = Distance(eye, face) + Behind;
  const float most = nearest;
  for (const Node* one : PeopleBefore::All()) {
    const Vector3 body = PeopleBefore::BodyNear(*one, eye);
    if (FlatDistance(body, face) > Own && std::abs(body.y - eye.y) < Level)
      nearest = std::min(nearest, Distance(body, eye));
  }
  return most - nearest;
}

// By how much a post or a wall beside the view comes too near to it: it would fill that side of the picture.
float Crammed(const CameraOrbit& orbit, Vector3 eye, Vector3 face) {
  constexpr float Near = 1.5f;  // metres
  float nearest = Near;
  for (const float aside : {-36.0f, -20.0f, 20.0f, 36.0f}) {
    const Vector3 way = Quaternion::Around(Up, aside) * (face - eye).Unit();
    nearest =
        std::min(nearest, orbit.ClearDistance(eye, way, Near, CameraOrbit::EyeRadius, CameraOrbit::SmallestBlocker));
  }
  return Near - nearest;
}

// Half from the side, where nothing stands between. From the side of who listens, since they are looked at. Among
// others, straight ahead may be better, once one's own head is behind the view.
std::optional<Vector3> PlaceFor(const CameraOrbit& orbit, Vector3 face, bool wordsAbove) {
  constexpr float Least = 0.9f, Lower = -0.1f, Higher = 0.35f, ClearlyMore = 0.1f;  // metres
  constexpr float OwnHead = 0.6f;                                                   // metres behind the eye
  constexpr float Larger = 2;  // that somebody else looks larger is worse than a wall at the edge of the picture
  const Vector3 own = orbit.target->position() + Up * orbit.targetHeight, back = HeadingOf(own - face);
  const bool isFirstPerson = orbit.maxDistance < 0;  // they don't step back
  const float away = Away(wordsAbove) * orbit.Further();
  const float wanted = isFirstPerson ? std::min(away, Distance(own, face)) : away;
  const float rise = std::clamp((own.y - face.y) / 2, Lower, Higher);
  std::optional<Vector3> best;
  float most = -wanted;
  for (const float aside : {18.0f, -18.0f, 0.0f, 45.0f, -45.0f}) {
    if (aside == 0 && Distance(own, face) < wanted + OwnHead) continue;
    const Vector3 way = (Quaternion::Around(Up, aside) * back * wanted + Up * rise).Unit();
    const float clear = orbit.ClearDistance(face, way, wanted, CameraOrbit::EyeRadius, CameraOrbit::SmallestBlocker);
    if (clear < Least) continue;
    const Vector3 eye = face + way * clear;
    const float room = clear - std::max(Larger * Crowd(eye, face), Crammed(orbit, eye, face));
    if (room < most) continue;
    best = eye;
    most = room + ClearlyMore;
    if (room >= wanted) break;
  }
  return best;
}

bool IsInPicture(const Camera& view, Vector3 face) {
  const Vector3 seen = view.ToScreen(face);
  return seen.z > 0 && view.Area().Contains({seen.x, seen.y});
}

}  // namespace

void TalkView::Begin() {
  framed->had = std::exchange(framed->isTaken, false);
  framed->place.reset();
}

void TalkView::Frame(Vector3 face, bool wordsAbove) {
  constexpr float Moved = 0.15f;  // metres: heads nod
  constexpr double Stays = 0.2;   // seconds
  if (Distance(face, framed->face) > Moved || wordsAbove != framed->wordsAbove) {
    framed->face = face;
    framed->wordsAbove = wordsAbove;
    framed->place.reset();
  }
  framed->until = Clock::Time() + Stays;
  if (!framed->isTaken) QueltTagFacing::NameOnly(face);  // who looks around wants to know who else is there
}

void TalkView::Apply(const CameraOrbit& orbit, Camera& view, Vector3& eye, Quaternion& turned, bool acts) {
  constexpr double Still = 0.4, StillAgain = 2;  // seconds: who has taken the view back is asked less soon
  constexpr double Returns = 5;                  // seconds: who has looked around goes on with the talk
  constexpr float Calm = 6;                      // a second, from one face to another
  Framed& it = *framed;
  const double time = Clock::Time();
  if (acts) {
    it.isTaken |= it.way > 0;
    it.actedAt = time;
  } else if (it.isTaken && time < it.until && time - it.actedAt > Returns && !IsInPicture(view, it.face)) {
    it.isTaken = false;
  }
  const bool isWanted = time < it.until && !it.isTaken && time - it.actedAt > (it.had ? StillAgain : Still);
  if (!isWanted && it.way == 0) return;
  if (isWanted && !it.place) it.place = PlaceFor(orbit, it.face, it.wordsAbove);
  const float step = Quelt::UI::QueltMotion::Reduced() ? 1 : Clock::Delta() / Glides;
  const bool begins = it.way == 0;
  it.way = Clamp01(it.way + (isWanted && it.place ? step : -step));
  if (it.way == 0) return;
  if (it.place) {
    const float share = begins ? 1 : Clamp01(Clock::Delta() * Calm);
    it.eye = Lerp(it.eye, *it.place, share);
    it.at = Lerp(it.at, it.face, share);
  }
  const float share = Share(), lens = orbit.LensFrom(Distance(it.eye, it.at), Away(it.wordsAbove));
  view.fieldOfView = std::lerp(view.fieldOfView, lens, share);
  const Vector3 angles = Quaternion::Looking(it.at - it.eye).ToEuler();
  const float steep = std::tan(view.fieldOfView / 2 * ToRadians);
  const float lower = std::atan((2 * HeightOf(it.wordsAbove) - 1) * steep) * ToDegrees;
  const float beside = Quelt::UI::RoomBesideCards::TurnBesidePanels(view);
  eye = Lerp(eye, it.eye, share);
  turned = Slerp(turned, Quaternion::Euler({angles.x + lower, angles.y + beside, 0}), share);
}

float TalkView::Share() {
  const float way = framed->way;
  return way * way * (3 - 2 * way);
}

const Vector3* TalkView::Face() { return framed->way > 0 ? &framed->at : nullptr; }
