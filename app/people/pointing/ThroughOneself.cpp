#include "app/people/pointing/ThroughOneself.h"

#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/players/OwnBack.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace {

// One's own head and shoulders, as the view has them before what is beyond them. The rest of one stays solid anyway.
class OwnFigure {
 public:
  OwnFigure(const Camera& eye, Vector3 feet) : eye_(eye), away_(eye.ToScreen(feet + Up).z + Carried) {
    constexpr float Solid = 0.4f;  // of the trunk, from one's hands up
    const OwnBack::Parts parts = OwnBack::PartsIn(eye);
    const Rect& trunk = parts[1];
    parts_ = {parts[0], {trunk.x, trunk.y + Solid * trunk.height, trunk.width, (1 - Solid) * trunk.height}};
  }
  // How much of an area it hides, in pixels, of what has its middle there.
  float Hidden(const Rect& area, Vector3 middle) const {
    if (eye_.ToScreen(middle).z < away_) return 0;
    const auto hidden = [&](const Rect& part) { return SizeOf(Common(part, area)); };
    return hidden(parts_[0]) + hidden(parts_[1]);
  }
  static float SizeOf(const Rect& area) { return area.width * area.height; }

 private:
  static constexpr float Carried = 0.4f;  // metres before oneself
  const Camera& eye_;
  std::array<Rect, 2> parts_;
  float away_;
};

// So much that letters are missing. Of a large board, that is a small part.
bool HidesWords(const OwnFigure& body, const Camera& eye) {
  constexpr float Letters = 0.0015f;  // of the square of the picture's height
  const float height = eye.Area().height;
  return std::ranges::any_of(Readable::InSight(), [&](const Readable::Sign& sign) {
    const Vector2 size{sign.area.width * sign.words.filled.x, sign.area.height * sign.words.filled.y},
        middle = sign.area.center();
    return body.Hidden({middle.x - size.x / 2, middle.y - size.y / 2, size.x, size.y}, sign.words.middle()) >
           Letters * height * height;
  });
}

bool HidesPeople(const OwnFigure& body, const Camera& eye) {
  constexpr float Farthest = 8, Most = 0.4f;  // metres; of a face
  static std::vector<Vector3> heads;          // its room serves the next look
  heads.clear();
  HeadsInView::AddCharacters(heads);
  return std::ranges::any_of(heads, [&](const Vector3& head) {
    const std::optional<Rect> share = HeadsInView::AreaOf(head, eye, Farthest);
    if (!share) return false;
    const Rect face = FromShare(*share, eye.Area());
    return body.Hidden(face, head) > Most * OwnFigure::SizeOf(face) && HeadsInView::SeesFace(eye, head);
  });
}

// What one sees at both sides of oneself isn't hidden, and nobody misses what would be tiny.
bool HidesThings(const OwnFigure& body, const Camera& eye) {
  constexpr float Farthest = 8, Most = 0.5f, Tiny = 0.0008f;  // metres; of it; of the square of the picture's height
  const Vector3 from = eye.node().position();
  const float tiny = Tiny * eye.Area().height * eye.Area().height;
  return std::ranges::any_of(InteractableFocus::Now->awake, [&](const QueltInteractable* one) {
    if (one->about != QueltInteractable::About::Thing || Distance(one->node().position(), from) > Farthest)
      return false;
    Node& thing = one->Target();
    const Bounds bounds = QueltSight::DrawnArea(&thing);
    const Rect area = QueltSight::OnScreen(eye, bounds);
    const float size = OwnFigure::SizeOf(area);
    return size > tiny && body.Hidden(area, bounds.center()) > Most * size && Presence::Of(thing) == Presence::Here &&
           QueltSight::Line(from, bounds.center(), &thing);
  });
}

}  // namespace

void ThroughOneself::OnLateFrame() {
  if (OwnBodyFade::Fades(node())) QueltTagFacing::Replace(node().position());  // nobody stands below their name
  constexpr double Every = 0.2, Stands = 0.2;                                  // seconds
  const double now = Clock::RealTime();
  if (now < nextLook_) return;
  nextLook_ = now + Every;
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset() || PlayerNetworkSetup::Instance.Get() != node().Get<PlayerNetworkSetup>() ||
      Quelt::UI::WordsInRoom::StandsFor() < Stands)
    return;
  const OwnFigure body(*eye, node().position());
  if (HidesWords(body, *eye) || HidesPeople(body, *eye) || HidesThings(body, *eye)) OwnBodyFade::SeeThrough(node());
}
