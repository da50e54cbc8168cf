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
constexpr float Mostly = 0.6f;
constexpr int Few = 3;  // lines

// What one is about to use, behind one's own back.
struct Thing {
  Vector3 place;
  float half = 0, hidden = 0;
  double until = 0;
};
PerRun<Thing> thing;

// Something that the view tries to see beside one's own body.
struct HalfHidden {
  Rect area;         // in pixels
  float away;        // metres before the eye
  float counts = 1;  // compared with others
};

Rect Around(const Camera& eye, Vector3 place, float half) {
  const Vector3 seen = eye.ToScreen(place);
  const float wide = std::abs(eye.ToScreen(place + eye.node().rotation() * Right * half).x - seen.x);
  return {seen.x - wide, seen.y - wide, 2 * wide, 2 * wide};
}

Rect AreaOf(const Camera& eye, const Readable::Words& words) {
  Vector2 low{1e6f, 1e6f}, high = low * -1;
  for (const Vector3& corner : words.corners) {
    const Vector3 at = eye.ToScreen(corner);
    low = {std::min(low.x, at.x), std::min(low.y, at.y)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y)};
  }
  return Common({low.x, low.y, high.x - low.x, high.y - low.y}, eye.Area());
}

// A letter of a few words is missed sooner than a line of many. Small signs count where they are near.
void AddSigns(const Camera& eye, Vector3 me, std::vector<HalfHidden>& sights) {
  constexpr float Small = 0.5f, FewWords = 3;
  const Rect picture = eye.Area();
  const auto add = [&](const Readable::Words& words, const Rect& area, float counts) {
    sights.push_back({area, eye.ToScreen(words.middle()).z, counts * (words.lines <= Few ? FewWords : 1)});
  };
  float most = 0;  // the first has the most
  for (const Readable::Words& words : Readable::ReadNow(eye)) {
    const Rect area = AreaOf(eye, words);
    const float weight = Readable::Weight(area, picture);
    most = std::max(most, weight);
    if (weight > 0) add(words, area, std::sqrt(weight / most));
  }
  for (const Readable::Sign& sign : Readable::InSight()) {
    if (Readable::Weight(sign.area, picture) == 0 && FlatDistance(me, sign.words.middle()) < Near)
      add(sign.words, sign.area, Small);
  }
}

// Down to their chests: one turns to them to talk.
void AddPeople(const Camera& eye, std::vector<HalfHidden>& sights) {
  constexpr float Farthest = 8, Middle = 0.6f;  // metres; of the picture's width
  static std::vector<Vector3> heads;            // its room serves the next look
  heads.clear();
  HeadsInView::AddCharacters(heads);
  for (const Vector3& head : heads) {
    const std::optional<Rect> face = HeadsInView::AreaOf(head, eye, Farthest);
    if (!face || std::abs(face->center().x - 0.5f) > Middle / 2 || !HeadsInView::SeesFace(eye, head)) continue;
    const Rect seen{face->x, face->y - face->height, face->width, 2 * face->height};
    sights.push_back({FromShare(seen, eye.Area()), eye.ToScreen(head).z});
  }
}

// Finds how far the view has to go to the right, or to the left, until one's own body hides least of all that: 0 where
// it hides nothing, or no place is clearly better.
float BestStep(const Camera& eye, std::span<const HalfHidden> sights, float aside) {
  constexpr float Most = 1.6f, Each = 0.1f;      // metres from behind one's back
  constexpr float Way = 0.01f, Missed = 0.005f;  // what a metre costs; what may be hidden
  constexpr float Edge = 0.1f, BeforeIt = 0.3f;  // of its width, that it keeps off; metres
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const OwnBack::Parts body = OwnBack::PartsIn(eye);
  const float away = me ? eye.ToScreen(me->node().position() + Up).z : 0;
  if (away <= BeforeIt) return 0;
  const float pixels = eye.Area().height / (2 * std::tan(eye.fieldOfView / 2 * ToRadians));  // of a metre, from a metre
  const auto hides = [&](float by, float edge) {
    float all = 0;
    for (const HalfHidden& sight : sights) {
      if (sight.away < away + BeforeIt || sight.area.width <= 0 || sight.area.height <= 0) continue;
      const float shift = -by * pixels * (1 / away - 1 / sight.away);
      float covered = 0;
      for (const Rect& part : body) {
        const Rect common =
            Common(sight.area, {part.x + shift - edge * part.width, part.y, (1 + 2 * edge) * part.width, part.height});
        covered += common.width * common.height;
      }
      // Rather the edges of two than the middle of one.
      all += sight.counts * std::pow(covered / (sight.area.width * sight.area.height), 1.5f);
    }
    return all;
  };
  if (hides(0, 0) < Missed) return 0;
  float best = 0, least = hides(0, Edge) - Missed;
  for (float to = -Most; to <= Most; to += Each) {
    const float by = to - aside, cost = hides(by, Edge) + Way * std::abs(by);
    if (cost >= least) continue;
    least = cost;
    best = by;
  }
  return best;
}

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

void ThroughOneself::Meets(Vector3 place, float half, float hidden) {
  constexpr double Stays = 0.3;  // seconds
  *thing = {place, half, hidden, Clock::RealTime() + Stays};
}

// Once for each place where one stands, so that the view is calm though people walk about; and again for a sign that
// has come since, such as a question. False: it stays where it is.
bool ThroughOneself::StepAside(const Camera& eye) {
  constexpr double Again = 1;  // seconds
  CameraOrbit* orbit = CameraOrbit::Current();
  const double now = Clock::RealTime();
  const bool hasStepped = orbit->HasSteppedAside();
  if (hasStepped && now - steppedAt_ < Again) return false;
  static std::vector<HalfHidden> sights;  // its room serves the next look
  sights.clear();
  AddSigns(eye, node().position(), sights);
  if (now < thing->until) sights.push_back({Around(eye, thing->place, thing->half), eye.ToScreen(thing->place).z});
  if (!hasStepped) AddPeople(eye, sights);
  const float step = BestStep(eye, sights, orbit->Aside());
  if (!hasStepped || step != 0) orbit->StepAside(step);
  steppedAt_ = now;
  return step != 0;
}

void ThroughOneself::OnLateFrame() {
  constexpr double Every = 0.2, Stops = 0.35, Still = 0.6;  // seconds
  const double now = Clock::RealTime();
  if (now < nextLook_) return;
  nextLook_ = now + Every;
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset() || PlayerNetworkSetup::Instance.Get() != node().Get<PlayerNetworkSetup>())
    return;
  const double stands = Quelt::UI::WordsInRoom::StandsFor();
  if (stands < Stops) return;
  const CameraOrbit* orbit = CameraOrbit::Current();
  const bool isSpeakerHidden = HidesSpeaker(*eye);
  if (!isSpeakerHidden && orbit && orbit->MayStepAside() && (StepAside(*eye) || !orbit->HasArrived())) return;
  if (stands < Still) return;
  if (isSpeakerHidden) return OwnBodyFade::SeeThrough(node());
  const auto isNear = [&](Vector3 place) { return FlatDistance(node().position(), place) < Near; };
  const Readable::Sign* sign = HiddenWords(*eye, node().position());
  const bool hidesSign =
                 sign && isNear(sign->words.middle()) &&
                 OwnBack::Covers(*eye, ShareOf(sign->area, eye->Area())) > (sign->words.lines < Few ? Mostly : OfBoard),
             hidesThing = now < thing->until && thing->hidden > Mostly && isNear(thing->place);
  if (hidesSign || hidesThing) OwnBodyFade::SeeThrough(node());
}
