#include "app/people/pointing/ThroughOneself.h"

#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/players/OwnBack.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace {

// One's own body, as the view has it before what is beyond it.
class OwnFigure {
 public:
  OwnFigure(const Camera& eye, Vector3 feet)
      : eye_(eye), parts_(OwnBack::PartsIn(eye)), away_(eye.ToScreen(feet + Up).z + Carried) {}
  // `area`: in pixels, of what has its middle there. Nobody misses its edges.
  bool Hides(const Rect& area, Vector3 middle) const {
    constexpr float Edge = 0.1f;
    if (area.width <= 0 || area.height <= 0 || eye_.ToScreen(middle).z < away_) return false;
    const Rect inner{area.x + Edge * area.width, area.y + Edge * area.height, (1 - 2 * Edge) * area.width,
                     (1 - 2 * Edge) * area.height};
    return std::ranges::any_of(parts_, [&](const Rect& part) { return Overlap(part, inner); });
  }

 private:
  static constexpr float Carried = 0.4f;  // metres before oneself
  const Camera& eye_;
  OwnBack::Parts parts_;
  float away_;
};

bool HidesWords(const OwnFigure& body) {
  return std::ranges::any_of(Readable::InSight(), [&](const Readable::Sign& sign) {
    const Vector2 size{sign.area.width * sign.words.filled.x, sign.area.height * sign.words.filled.y},
        middle = sign.area.center();
    return body.Hides({middle.x - size.x / 2, middle.y - size.y / 2, size.x, size.y}, sign.words.middle());
  });
}

// Their faces and chests.
bool HidesPeople(const OwnFigure& body, const Camera& eye) {
  constexpr float Farthest = 8;       // metres
  static std::vector<Vector3> heads;  // its room serves the next look
  heads.clear();
  HeadsInView::AddCharacters(heads);
  return std::ranges::any_of(heads, [&](const Vector3& head) {
    const std::optional<Rect> face = HeadsInView::AreaOf(head, eye, Farthest);
    return face &&
           body.Hides(FromShare({face->x, face->y - face->height, face->width, 2 * face->height}, eye.Area()), head) &&
           HeadsInView::SeesFace(eye, head);
  });
}

bool HidesThings(const OwnFigure& body, const Camera& eye) {
  constexpr float Farthest = 8;  // metres
  const Vector3 from = eye.node().position();
  return std::ranges::any_of(InteractableFocus::Now->awake, [&](const QueltInteractable* one) {
    if (one->about != QueltInteractable::About::Thing || Distance(one->node().position(), from) > Farthest)
      return false;
    Node& thing = one->Target();
    const Bounds area = QueltSight::DrawnArea(&thing);
    return body.Hides(QueltSight::OnScreen(eye, area), area.center()) && Presence::Of(thing) == Presence::Here &&
           QueltSight::Line(from, area.center(), &thing);
  });
}

}  // namespace

void ThroughOneself::OnLateFrame() {
  constexpr double Every = 0.2, Stands = 0.2;  // seconds
  const double now = Clock::RealTime();
  if (now < nextLook_) return;
  nextLook_ = now + Every;
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset() || PlayerNetworkSetup::Instance.Get() != node().Get<PlayerNetworkSetup>() ||
      Quelt::UI::WordsInRoom::StandsFor() < Stands)
    return;
  const OwnFigure body(*eye, node().position());
  if (HidesWords(body) || HidesPeople(body, *eye) || HidesThings(body, *eye)) OwnBodyFade::SeeThrough(node());
}
