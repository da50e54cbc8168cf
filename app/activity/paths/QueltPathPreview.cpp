/*
 * Works out a timed plan from the stops of a path once, then sets a figure in each frame to where
 * the plan has it at that moment. Play replaces a running preview, and OnFrame ends it when the
 * plan is over, the path is gone or editing stops.
 */
#include "app/activity/paths/QueltPathPreview.h"

#include "app/interface/focus/EditMode.h"
#include "app/making/panels/CreatorMarkers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

bool QueltPathPreview::IsRunning(const QueltPath& path) { return instance_ && instance_->path_ == &path; }

void QueltPathPreview::Stop() {
  if (QueltPathPreview* running = instance_.Get()) DestroyNow(running->node());
}

void QueltPathPreview::Play(QueltPath& path) {
  // Comes before the check, so asking for too short a path still ends the running preview.
  Stop();
  if (path.block().stops.size() < 2) return;
  Scenes::Active().Add("QueltPathPreview").Add<QueltPathPreview>([&](QueltPathPreview& made) {
    instance_ = &made;
    made.Begin(path);
  });
}

void QueltPathPreview::Begin(QueltPath& path) {
  path_ = path;
  MoveState state;
  state.shape = path.block().shape;
  const std::vector<Vector3> places = path.StopPositions();
  for (size_t i = 0; i < places.size(); ++i) {
    const StopDef& stop = path.block().stops[i];
    // A pace of zero or less counts as 1.
    state.stops.push_back({{places[i]}, stop.wait, stop.pace > 0 ? stop.pace : 1, path.FaceAngle(stop)});
  }
  *plan_ = MovePlan::Build(state);
  started_ = Clock::Time();
  const Color accent = CreatorMarkers::Theme(UI::ColorRole::Accent, {0, 1, 1, 1});
  walker_ = node().AddChild("Walker");
  CreatorMarkers::Part(*walker_, Mesh::Capsule(), {0, 0.9f, 0}, {}, {0.45f, 0.85f, 0.45f}, accent.WithAlpha(0.55f));
  CreatorMarkers::Part(*walker_, Mesh::Box(), {0, 1.5f, 0.22f}, {}, {0.2f, 0.06f, 0.12f}, accent);
}

void QueltPathPreview::OnFrame() {
  constexpr float TurnsWalking = 10, TurnsWaiting = 6;
  const double seconds = Clock::Time() - started_;
  // The figure stands at the end for one more second. Stop destroys this component, so nothing may
  // follow it.
  if (!path_ || !EditMode::IsOn() || seconds > plan_->Total() + 1) return Stop();
  const MovePlan::Pose pose = plan_->At(seconds);
  walker_->SetPosition(pose.position);
  const auto turn = [&](Quaternion to, float speed) {
    // The share depends on the time passed, so turning is equally quick at any frame rate: at
    // speed 10, 0.1 s covers about 63 percent, in one frame or in two.
    walker_->SetRotation(Slerp(walker_->rotation(), to, 1 - std::exp(-speed * Clock::Delta())));
  };
  // While it waits without a face to take, it keeps the direction it came with.
  if (!pose.waiting)
    turn(Quaternion::Looking(pose.heading), TurnsWalking);
  else if (pose.face != MoveState::NoFace)
    turn(Quaternion::Around(Up, pose.face), TurnsWaiting);
}

}  // namespace Quelt::Creator
