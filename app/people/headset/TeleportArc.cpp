/*
 * Turns a push of the stick into a jump. Aim decides whether somebody aims, Follow traces the arc
 * and sets goal_ where they may land, and letting go moves goal_ to going_, which OnFrame carries
 * out when its time has come. Whoever adds this must set rig before the first frame.
 */
#include "app/people/headset/TeleportArc.h"

#include "app/people/headset/FreeStanding.h"
#include "app/people/headset/QueltComfort.h"
#include "app/people/headset/QueltComfortEffects.h"
#include "app/people/headset/QueltTeleportSurfaces.h"
#include "app/people/headset/QueltXRMoves.h"
#include "engine/render/Camera.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float AimsAt = 0.7f, LetsGoBelow = 0.4f;  // of the stick's way
constexpr float Throw = 7.5f, ArcGravity = 9.81f;   // metres a second; of the arc
constexpr float Slice = 0.05f;                      // seconds between two of its points
// The hand is the first point, so 39 slices follow, or 1.95 seconds. Thrown level, the arc ends
// about 14.6 metres ahead and 18 below, if nothing stops it.
constexpr size_t Most = 40;
constexpr Color Leads{0.133f, 0.827f, 0.933f, 0.9f}, Ends{0.95f, 0.35f, 0.3f, 0.7f};

LineRenderer& AddLine(Node& to, std::string name, float width) {
  Node& node = to.AddHiddenChild(std::move(name));
  LineRenderer& line = node.Add<LineRenderer>();
  line.SetLook({.startWidth = width, .endWidth = width, .corners = 2, .caps = 2});
  line.SetMaterial(Material::Of("Sprites/Default"));
  return line;
}

void Paint(LineRenderer& line, const Color& color) {
  // A look is set as a whole, so the width and the closed ring are carried over.
  LineRenderer::Look look = line.look();
  look.startColor = look.endColor = color;
  line.SetLook(look);
}

}  // namespace

void TeleportArc::OnCreate() {
  line_ = AddLine(node(), "Teleport Interactor", 0.012f);
  ring_ = AddLine(node(), "Teleport Ring", 0.025f);
  LineRenderer::Look look = ring_->look();
  look.closed = true;
  ring_->SetLook(look);
}

void TeleportArc::Aim(float push, bool may) {
  // This drops the aim but not going_: a jump that has begun is still carried out.
  if (!may || !*Wanted) {
    aiming_ = false;
    goal_.reset();
    return Show(false);
  }
  if (push > AimsAt && !going_) aiming_ = true;
  if (!aiming_) return;
  if (push < LetsGoBelow) {
    aiming_ = false;
    // This is the goal of the last frame that had an arc. If it led nowhere, going_ stays empty
    // and nobody moves.
    going_ = std::exchange(goal_, {});
    goesAt_ = Clock::RealTime() + (QueltComfort::TeleportBlink() ? QueltComfortEffects::BlinkIn : 0);
    return Show(false);
  }
  const Node* hand = rig->RightHand();
  // aiming_ stays on, so the arc is back as soon as the hand is.
  if (!hand || !hand->shown()) {
    goal_.reset();  // nobody goes where no arc leads any more
    return Show(false);
  }
  Follow(*hand);
  Show(true);
}

// The view darkens first.
void TeleportArc::OnFrame() {
  rig->Effects().Prepare(going_.has_value());
  if (!going_ || Clock::RealTime() < goesAt_) return;
  const Vector3 feet = *std::exchange(going_, {});
  rig->Effects().Prepare(false);
  rig->TeleportTo(feet, rig->Yaw());
}

void TeleportArc::Follow(const Node& hand) {
  std::vector<Vector3> points{hand.position()};
  goal_.reset();
  // Nobody reaches through a wall to teleport behind it.
  const bool reaches = (rig->Moves().Stuck() || !FreeStanding::HeadIsIn(*rig, rig->Head()->node().position())) &&
                       !FreeStanding::LiesBetween(*rig, rig->Head()->node().position(), hand.position());
  Vector3 speed = hand.forward() * Throw;
  while (points.size() < Most) {
    // The step uses the speed from before gravity is taken off, so the first slice runs straight
    // along the hand.
    const Vector3 from = points.back(), way = speed * Slice;
    speed.y -= ArcGravity * Slice;
    Physics::Hit hits[8];
    const size_t count =
        Physics::CastAll({from, way}, hits, way.Length(), {QueltXRRig::SolidLayers(), Physics::Filter::Pass});
    const Physics::Hit* first = nullptr;
    for (size_t i = 0; i < count; ++i) {
      // The nearest hit is picked by hand, because those that don't block the way must be left out
      // first.
      if (!rig->PassesThrough(*hits[i].collider) && (!first || hits[i].distance < first->distance)) first = &hits[i];
    }
    points.push_back(first ? first->point : from + way);
    if (!first) continue;
    // What is hit ends the arc in either case, but becomes a goal only if one may land there.
    if (reaches && QueltTeleportSurfaces::MayLand(*rig, *first)) goal_ = first->point;
    break;
  }
  const Color color = goal_ ? Leads : Ends;
  Paint(*line_, color);
  line_->SetPoints(std::move(points));
  if (!goal_) return;
  std::vector<Vector3> around;
  // 24 points, 15 degrees apart, make the full circle, 2 centimetres above the ground.
  for (int i = 0; i < 24; ++i)
    around.push_back(*goal_ + Up * 0.02f + Quaternion::Around(Up, static_cast<float>(i) * 15) * Forward * 0.25f);
  Paint(*ring_, color);
  ring_->SetPoints(std::move(around));
}

void TeleportArc::Show(bool show) {
  line_->node().SetActive(show);
  ring_->node().SetActive(show && goal_);
}
