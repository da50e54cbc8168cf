#include "app/people/pointing/ThroughOneself.h"

#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/CameraOrbit.h"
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

// Oneself, as the view has one before what is beyond. Hips and legs hide little, and so only count before the one thing
// that a prompt offers.
class OwnFigure {
 public:
  // `step`: as if the view stood so many metres further to the right.
  OwnFigure(const Camera& eye, Vector3 feet, float step = 0)
      : eye_(eye), parts_(OwnBack::PartsIn(eye)), away_(eye.ToScreen(feet + Up).z + Carried) {
    step_ = step * eye.Area().height / 2 / std::tan(eye.fieldOfView / 2 * ToRadians);
    constexpr float Solid = 0.4f;  // of the trunk, from one's hands up
    const Rect& trunk = parts_[1];
    shoulders_ = {trunk.x, trunk.y + Solid * trunk.height, trunk.width, (1 - Solid) * trunk.height};
  }
  // How much of an area it hides, in pixels, of what has its middle there.
  float Hidden(const Rect& area, Vector3 middle) const { return Hidden({parts_[0], shoulders_}, area, middle); }
  float HiddenByAll(const Rect& area, Vector3 middle) const {
    return Hidden({parts_[0], parts_[1], parts_[2]}, area, middle);
  }
  static float SizeOf(const Rect& area) { return area.width * area.height; }

 private:
  static constexpr float Carried = 0.4f;  // metres before oneself
  float Hidden(std::initializer_list<Rect> parts, const Rect& area, Vector3 middle) const {
    const float away = eye_.ToScreen(middle).z;
    if (away < away_) return 0;
    const float moved = step_ * (1 / (away_ - Carried) - 1 / away);  // oneself, compared with that
    float hidden = 0;
    for (const Rect& part : parts) hidden += SizeOf(Common({part.x - moved, part.y, part.width, part.height}, area));
    return hidden;
  }
  const Camera& eye_;
  OwnBack::Parts parts_;
  Rect shoulders_;
  float away_, step_;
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
bool HidesThing(const QueltInteractable& one, const Camera& eye,
                const std::function<float(const Rect& area, Vector3 middle)>& hidden, float tiny) {
  constexpr float Farthest = 8, Most = 0.5f;  // metres; of it
  const Vector3 from = eye.node().position();
  if (one.about != QueltInteractable::About::Thing || Distance(one.node().position(), from) > Farthest) return false;
  Node& thing = one.Target();
  const Bounds bounds = QueltSight::DrawnArea(&thing);
  const Rect area = QueltSight::OnScreen(eye, bounds);
  const float size = OwnFigure::SizeOf(area);
  return size > tiny && hidden(area, bounds.center()) > Most * size && Presence::Of(thing) == Presence::Here &&
         QueltSight::Line(from, bounds.center(), &thing);
}

bool HidesThings(const OwnFigure& body, const Camera& eye) {
  constexpr float Tiny = 0.0008f;  // of the square of the picture's height
  const auto hidden = [&](const Rect& area, Vector3 middle) { return body.Hidden(area, middle); };
  const float tiny = Tiny * eye.Area().height * eye.Area().height;
  return std::ranges::any_of(InteractableFocus::Now->awake,
                             [&](const QueltInteractable* one) { return HidesThing(*one, eye, hidden, tiny); });
}

bool HidesMuch(const OwnFigure& body, const Camera& eye) {
  return HidesWords(body, eye) || HidesPeople(body, eye) || HidesThings(body, eye);
}

bool HidesWhatIsOffered(const OwnFigure& body, const Camera& eye) {
  const QueltInteractable* offered = QueltInteractable::Focused();
  return offered &&
         HidesThing(*offered, eye, [&](const Rect& area, Vector3 middle) { return body.HiddenByAll(area, middle); }, 0);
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
  const bool isOffered = HidesWhatIsOffered(body, *eye);
  if (!isOffered && !HidesMuch(body, *eye)) return;
  auto* view = CameraOrbit::Current();
  const OwnFigure other(*eye, node().position(), view ? view->ToOtherShoulder() : 0);
  if (view && !HidesWhatIsOffered(other, *eye) && !HidesMuch(other, *eye) && view->ChangeShoulder()) {
    constexpr double Glides = 1.2;  // seconds
    nextLook_ = now + Glides;
    return;
  }
  OwnBodyFade::SeeThrough(node(), isOffered ? OwnBodyFade::Part::All : OwnBodyFade::Part::Upper);
}
