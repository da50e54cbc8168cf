/*
 * Builds the colliders of a hoop around a rim mesh, notices balls that fall through its sensor,
 * and helps throws to aim at it. Build makes the boxes first and adds the component last, as
 * OnCreate looks for the sensor among them. Enabled hoops stand in a shared list that Snap
 * searches. Entered and Left share the ball, its time and its height to tell a basket from a
 * touch.
 */
#include "app/classroom/props/QueltHoop.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/LineDistance.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace {

constexpr const char* Sensor = "HoopSensor";
constexpr float NetLength = 0.45f;  // metres

}  // namespace

// In metres of the world, however the rim is stretched.
void QueltHoop::AddBox(Node& hoop, const char* name, Vector3 center, Vector3 size, Quaternion turn) {
  Node& part = hoop.AddChild(name);
  part.SetPosition(center);
  part.SetRotation(turn);
  const Vector3 scale = part.worldScale();
  // Box sizes are local, so the world's scale is divided out: 0.022 wanted under a scale of 2
  // gives 0.011. The lower limit keeps a scale of zero from dividing by zero.
  const auto real = [](float wanted, float by) { return wanted / std::max(std::abs(by), 0.0001f); };
  part.Add<Collider>([&](Collider& made) {
    made.SetBox({}, {real(size.x, scale.x), real(size.y, scale.y), real(size.z, scale.z)});
    made.SetTrigger(std::string_view(name) == Sensor);
  });
}

QueltHoop* QueltHoop::Build(MeshRenderer& rim, const MeshRenderer* board) {
  constexpr float Overlap = 1.05f, BoardThick = 0.04f;
  if (rim.node().Below<QueltHoop>()) return nullptr;
  const Bounds area = rim.WorldBounds();
  const Vector3 half = area.size() / 2, middle{area.center().x, area.max.y - Iron / 2, area.center().z};
  // Half the iron is taken off, so that the boxes' outer faces stay within the mesh: a half width
  // of 0.23 gives a radius of 0.219.
  const float radius = std::min(half.x, half.z) - Iron / 2;
  Node& hoop = rim.node().AddHiddenChild("QueltHoop");
  hoop.SetPosition(middle);
  hoop.SetRotation({});
  for (int i = 0; i < RimSegments; ++i) {
    const Quaternion turn = Quaternion::Around(Up, 360.0f / RimSegments * static_cast<float>(i));
    // Each box lies along the circle and is a sixteenth of it plus 5 percent, so neighbours
    // overlap. At radius 0.219 that is about 0.09.
    AddBox(hoop, ("Rim" + std::to_string(i)).c_str(), middle + turn * Forward * radius,
           {radius * 2 * Pi / RimSegments * Overlap, Iron, Iron}, turn);
  }
  // Reaches from 0.01 to 0.23 below the middle of the iron, so a ball has to sink into the ring to
  // touch it.
  AddBox(hoop, Sensor, middle - Up * 0.12f, {radius * 1.5f, 0.22f, radius * 1.5f});
  if (board) {
    // A slab just inside the face that is away from the rim.
    const Bounds wall = board->WorldBounds();
    const Vector3 size = wall.size(), away = wall.center() - area.center();
    // The board faces along the axis on which it lies further from the rim. If both middles are
    // within a centimetre, its thinner side decides.
    const bool aside =
        away.x * away.x + away.z * away.z > 0.0001f ? std::abs(away.x) >= std::abs(away.z) : size.x <= size.z;
    Vector3 center = wall.center(), slab = size;
    const int axis = aside ? 0 : 2;
    // The slab's middle lies 0.04 inside the far face, so it fills the depth from 0.02 to 0.06.
    center[axis] += (size[axis] / 2 - BoardThick) * (away[axis] >= 0 ? 1.0f : -1.0f);
    slab[axis] = BoardThick;
    AddBox(hoop, "HoopBoard", center, slab);
  }
  QueltHoop& made = hoop.Add<QueltHoop>();
  hoop.SetActive(true);
  return &made;
}

void QueltHoop::OnCreate() {
  Contacts& sensor = node().Child(Sensor)->Add<Contacts>();
  sensor.began.Listen(this, &QueltHoop::Entered);
  sensor.ended.Listen(this, &QueltHoop::Left);
}

// The camera behind a player is as high as the net, and would see nothing else: neither in it, nor right behind it.
void QueltHoop::OnLateFrame() {
  constexpr float Near = 0.9f, BeforeOwn = 0.6f, Slack = 0.1f, Head = 1.5f;  // metres
  const Camera* camera = Camera::Main();
  if (!camera || !node().parent()) return hidden_->clear();
  const Vector3 eye = camera->node().position(), net = node().position() - Up * NetLength / 2;
  // Once hidden, both limits grow by 0.1, to 1.0 and 0.7, so that a camera at the edge doesn't
  // make the hoop flicker.
  const float slack = hidden_->empty() ? 0 : Slack;
  const auto* own = PlayerNetworkSetup::Instance.Get();
  const auto isBeforeOwn = [&] {
    return own && DistanceToLine(eye, own->node().position() + Up * Head, net) < BeforeOwn + slack;
  };
  if (Distance(eye, node().position()) >= Near + slack && !isBeforeOwn()) return hidden_->clear();
  if (!hidden_->empty()) return;
  for (Renderer* part : node().parent()->AllBelow<Renderer>()) hidden_->emplace_back(*part);
}

bool QueltHoop::Snap(const Ray& sight, float within, Vector3& target) {
  constexpr float Above = 0.08f;  // metres
  bool found = false;
  const Vector3 ahead = sight.direction.Unit();
  for (const QueltHoop* hoop : all_.Get()) {
    const Vector3 place = hoop->node().position();
    const float along = Dot(place - sight.origin, ahead);
    const float beside = Distance(place, sight.origin + ahead * along);
    if (along <= 0 || beside >= within) continue;
    target = place + Up * Above;
    // Narrowing the limit makes the hoop closest to the line of sight win, not the one closest to
    // the eye. The target stays untouched when none is found.
    within = beside;
    found = true;
  }
  return found;
}

void QueltHoop::Entered(const Contact& contact) {
  if (!contact.otherBody || !contact.otherBody->node().Get<QueltSceneProp>()) return;
  // One ball is watched at a time: a later one takes the place of the first, whose leaving then
  // counts for nothing.
  ballInside_ = contact.other;
  enteredAt_ = Clock::Time();
  enteredY_ = contact.other.bounds().center().y;
}

void QueltHoop::Left(const Contact& contact) {
  constexpr float Drops = 0.05f;  // metres
  if (ballInside_ != &contact.other) return;
  ballInside_ = nullptr;
  const double now = Clock::Time();
  // Its middle must leave more than 0.05 lower than it came, within 1.5 seconds. A ball that
  // enters at 3.00 and leaves at 2.80 counts; one that pops out at the top doesn't.
  const bool basket = contact.other.bounds().center().y < enteredY_ - Drops && now - enteredAt_ < Quiet;
  if (!basket || now - saidAt_ <= Quiet) return;
  saidAt_ = now;
  Quelt::UI::PlayNotice::ShowKey("sport.basket", Quelt::UI::ToastKind::Success, 2);
}
