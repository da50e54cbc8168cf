/*
 * Traces the laser's light past blocks, mirror and target in each frame and draws it when its
 * course has changed. OnFrame gathers the optics at their present poses, lets paths_ follow the
 * beam, and compares the result with shown_, the segments last drawn. A ray cast into the room
 * tells how far the light gets before something else stops it.
 */
#include "app/worlds/museum/LaserBeam.h"

#include "app/interface/notices/MeantInRoom.h"
#include "app/lab/optics/AngleLabels.h"
#include "app/lab/optics/LabBeamView.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/museum/RefractiveSurface.h"
#include "engine/physics/Physics.h"

using namespace Quelt::Interactables;

namespace {

constexpr float BeamHeight = 0.11f;  // metres; over the bench

// The beam meets the true shape of things on the bench, not their box.
float FreeWay(const Ray& ray, float most) {
  Physics::Hit hit;
  // With nothing in the way, the whole length asked for is free.
  return Physics::Cast(ray, hit, most, {Physics::Filter::Usual, Physics::Filter::Pass}) ? hit.distance : most;
}

// Its front looks along the node.
OpticShape Front(const Node& node, float out, float halfWidth, float halfHeight, bool round) {
  const Matrix4& pose = node.world();
  return OpticShape::Sheet(pose.Point({0, BeamHeight, out}), pose.Direction(Right * halfWidth),
                           pose.Direction(Up * halfHeight), round);
}

}  // namespace

void LaserBeam::OnCreate() {
  mirror_ = WorldPlan::Piece("mirror");
  target_ = WorldPlan::Piece("target");
  lines_ = LabBeamView::Build(node());
  // The answer is only ever added: a yes from another listener stays.
  Quelt::UI::MeantInRoom::Asked->Listen(
      this, [this](Quelt::UI::MeantInRoom& meant) { meant.isCloseWork |= ActiveAndEnabled() && IsWatched(); });
}

// From close by, the bench fills the picture.
bool LaserBeam::IsWatched() const {
  constexpr float Close = 1.6f;  // metres
  const Node* eye = QueltViewer::Eye();
  // Without an eye nobody watches. A positive product means that the block lies before the viewer,
  // not behind their back.
  return eye && std::ranges::any_of(blocks, [&](const Ref<RefractiveSurface>& block) {
           const Vector3 way = block->node().position() - eye->position();
           return way.Length() < Close && Dot(way, eye->forward()) > 0;
         });
}

void LaserBeam::Gather() {
  constexpr float MirrorWidth = 0.184f, MirrorHeight = 0.134f, MirrorFront = 0.002f, Target = 0.06f,
                  TargetFront = 0.0075f;  // metres
  optics_.clear();
  for (const Ref<RefractiveSurface>& block : blocks) {
    Optic optic{.kind = OpticKind::Refractor, .shape = OpticShape::Block(block->form, block->Pose())};
    optic.indices.fill(block->refractiveIndex);
    // True for the first block alone, while the list is still empty.
    optic.showsReflected = optics_.empty();  // one is enough to see that some light always turns back
    optics_.push_back(std::move(optic));
  }
  optics_.push_back(
      {.kind = OpticKind::Mirror, .shape = Front(*mirror_, MirrorFront, MirrorWidth / 2, MirrorHeight / 2, false)});
  // Front() takes half measures: Target is one already, for a disc 12 cm across, while the
  // mirror's are halved above.
  optics_.push_back({.kind = OpticKind::Blocker, .shape = Front(*target_, TargetFront, Target, Target, true)});
}

void LaserBeam::OnFrame() {
  constexpr float Opening = 0.1f;  // metres before the middle of the laser
  static const BeamPaths::Room room = &FreeWay;
  Gather();
  const Vector3 from = node().world().Point({-Opening, BeamHeight, 0}), way = node().world().Direction(-Right).Unit();
  paths_.Trace({.from = from, .direction = way, .range = maxDistance, .bounces = maxReflections}, optics_, room);
  const auto same = [](const BeamPaths::Segment& a, const BeamPaths::Segment& b) { return a.a == b.a && a.b == b.b; };
  if (!std::ranges::equal(paths_.segments, shown_, same)) Show();
}

void LaserBeam::Show() {
  constexpr float Width = 0.0025f;  // metres
  shown_ = paths_.segments;
  if (!paths_.marks.empty()) paths_.marks.front().show = true;
  lines_->Show(paths_, LabLight::Tint("red"), Width);
  AngleLabels::Show({&paths_});
}

void LaserBeam::OnDisable() {
  paths_.Clear();
  // Emptied, so that the first trace after switching on differs from it and is drawn.
  shown_.clear();
  // LaserActivator disables the beam while adding it, when OnCreate may not have built the lines
  // yet.
  if (!lines_) return;
  lines_->Hide();
  AngleLabels::Show({});
}
