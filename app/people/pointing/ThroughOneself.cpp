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
  OwnFigure(const Camera& eye, Vector3 feet)
      : eye_(eye), parts_(OwnBack::PartsIn(eye)), away_(eye.ToScreen(feet + Up).z) {}

  // Something that counts, and so much of it: 1 is as much as one notices. `step`: as if the view stood so many metres
  // further to the right, and up.
  bool Hides(float much, Vector2 step = {}) {
    much_ = much;
    step_ = step * eye_.Area().height / 2 / std::tan(eye_.fieldOfView / 2 * ToRadians);
    const QueltInteractable* offered = QueltInteractable::Focused();
    return (offered && HidesThing(*offered, Part::All)) || HidesWords() || HidesPeople() || HidesThings();
  }

 private:
  enum class Part { Upper, All };
  static float SizeOf(const Rect& area) { return area.width * area.height; }
  bool HidesWords() const;
  bool HidesPeople() const;
  bool HidesThings() const;
  bool HidesThing(const QueltInteractable& one, Part part) const;
  float Hidden(Part part, const Rect& area, Vector3 middle) const;

  const Camera& eye_;
  OwnBack::Parts parts_;
  float away_, much_ = 1;
  Vector2 step_;
};

// How much of an area it hides, in pixels, of what has its middle there; less where only much of it counts.
float OwnFigure::Hidden(Part part, const Rect& area, Vector3 middle) const {
  constexpr float Carried = 0.4f, Solid = 0.4f;  // metres before oneself; of the trunk, from one's hands up
  const auto& [head, trunk, legs] = parts_;
  const Rect shoulders{trunk.x, trunk.y + Solid * trunk.height, trunk.width, (1 - Solid) * trunk.height};
  const float away = eye_.ToScreen(middle).z;
  if (away < away_ + Carried) return 0;
  const Vector2 moved = step_ * (1 / away_ - 1 / away);  // oneself, compared with that
  const auto hidden = [&](Rect own) {
    own.x -= moved.x;
    own.y -= moved.y;
    return SizeOf(Common(own, area));
  };
  return (hidden(head) + (part == Part::All ? hidden(trunk) + hidden(legs) : hidden(shoulders))) / much_;
}

// So much that letters are missing. Of a large board, that is a small part; nobody reads tiny signs from there.
bool OwnFigure::HidesWords() const {
  constexpr float Letters = 0.0015f, Tiny = 0.003f, Missed = 0.12f;  // of the square of the picture's height; of a sign
  const float height = eye_.Area().height, square = height * height;
  return std::ranges::any_of(Readable::InSight(), [&](const Readable::Sign& sign) {
    const Vector2 size{sign.area.width * sign.words.filled.x, sign.area.height * sign.words.filled.y},
        middle = sign.area.center();
    const Rect words{middle.x - size.x / 2, middle.y - size.y / 2, size.x, size.y};
    const float hidden = Hidden(Part::Upper, words, sign.words.middle()), all = SizeOf(words);
    return hidden > Letters * square || (all > Tiny * square && hidden > Missed * all);
  });
}

bool OwnFigure::HidesPeople() const {
  constexpr float Farthest = 8, Most = 0.4f;  // metres; of a face
  static std::vector<Vector3> heads;          // its room serves the next look
  heads.clear();
  HeadsInView::AddCharacters(heads);
  return std::ranges::any_of(heads, [&](const Vector3& head) {
    const std::optional<Rect> share = HeadsInView::AreaOf(head, eye_, Farthest);
    if (!share) return false;
    const Rect face = FromShare(*share, eye_.Area());
    return Hidden(Part::Upper, face, head) > Most * SizeOf(face) && HeadsInView::SeesFace(eye_, head);
  });
}

bool OwnFigure::HidesThings() const {
  return std::ranges::any_of(InteractableFocus::Now->awake,
                             [&](const QueltInteractable* one) { return HidesThing(*one, Part::Upper); });
}

// What one sees at both sides of oneself isn't hidden, and nobody misses what would be tiny, unless it is offered.
bool OwnFigure::HidesThing(const QueltInteractable& one, Part part) const {
  constexpr float Farthest = 8, Most = 0.5f, Tiny = 0.004f;  // metres; of it; of the square of the picture's height
  const Vector3 from = eye_.node().position();
  if (one.about != QueltInteractable::About::Thing || Distance(one.node().position(), from) > Farthest) return false;
  Node& thing = one.Target();
  const Bounds bounds = QueltSight::DrawnArea(&thing);
  const Rect area = QueltSight::OnScreen(eye_, bounds);
  const float size = SizeOf(area), height = eye_.Area().height;
  return size > (part == Part::All ? 0 : Tiny * height * height) && Hidden(part, area, bounds.center()) > Most * size &&
         Presence::Of(thing) == Presence::Here && QueltSight::Line(from, bounds.center(), &thing);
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
  OwnFigure own(*eye, node().position());
  constexpr float Noticed = 1, Much = 1.5f;
  if (!own.Hides(Noticed)) return;
  const bool isMuch = own.Hides(Much);
  auto* view = CameraOrbit::Current();
  const auto goes = [&](float most) {
    return std::ranges::any_of(ViewStand::Others, [&](const ViewStand::Other& other) {
      return !own.Hides(most, view->StepTo(other)) && view->StandAt(other);
    });
  };
  if (view && (goes(Noticed) || (isMuch && goes(Much)))) {
    constexpr double Glides = 1.2;  // seconds
    nextLook_ = now + Glides;
    return;
  }
  if (isMuch) OwnBodyFade::SeeThrough(node());
}
