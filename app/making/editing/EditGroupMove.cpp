#include "app/making/editing/EditGroupMove.h"

namespace Quelt::Editing {

namespace {

int DepthOf(const EditTransformWriter& writer) {
  int depth = 0;
  for (const Node* node = &writer.Target()->node(); node; node = node->parent()) ++depth;
  return depth;
}

}  // namespace

void EditGroupMove::Begin(const EditSession& session, bool asks) {
  Finish();
  for (const Ref<IEditTarget>& target : session.Selections()) {
    if (!IEditTarget::Lives(target) || (!target->CanWrite() && !asks)) continue;
    if (!target->CanWrite()) target->Claim();
    if (used_ == writers_.size()) writers_.emplace_back();
    writers_[used_++].Begin(target.Get());
    // Things that hang under it move along at once, without waiting for its owner.
    for (IEditTarget* below : target->node().AllBelow<IEditTarget>()) below->Claim();
  }
  std::ranges::stable_sort(std::span(writers_).first(used_), {}, DepthOf);
}

bool EditGroupMove::Follow(const IEditTarget& leading, const EditPose& before, const EditPose& now) {
  const Quaternion turned = now.Rotation * before.Rotation.Inverse();
  const auto ratio = [](float to, float from) { return std::abs(from) < 1e-6f ? 1 : to / from; };
  const Vector3 grown{ratio(now.Scale.x, before.Scale.x), ratio(now.Scale.y, before.Scale.y),
                      ratio(now.Scale.z, before.Scale.z)};
  bool leads = false;
  for (EditTransformWriter& writer : std::span(writers_).first(used_)) {
    const EditPose& from = writer.Grabbed;
    if (writer.Target() == &leading) {
      leads = writer.Apply(now);
    } else {
      writer.Apply(
          {now.Position + turned * (from.Position - before.Position), turned * from.Rotation, from.Scale * grown});
    }
  }
  return leads;
}

void EditGroupMove::Nudge(const EditSession& session, const EditNudgePolicy::Ask& ask, float metres, float degrees,
                          Vector3 view) {
  if (!Busy()) Begin(session);
  for (EditTransformWriter& writer : std::span(writers_).first(used_))
    writer.Apply(EditNudgePolicy::Step(session.Tool(), writer.Written(), ask, session.Space(), metres, degrees, view));
}

void EditGroupMove::PutBack() {
  for (EditTransformWriter& writer : std::span(writers_).first(std::exchange(used_, 0))) {
    writer.Apply(writer.Grabbed);
    writer.End();
  }
}

Own<IEditCommand> EditGroupMove::Finish() {
  std::vector<EditTransformStep> steps;
  bool moved = false;
  for (EditTransformWriter& writer : std::span(writers_).first(std::exchange(used_, 0))) {
    Ref<IEditTarget> target(writer.Target());
    writer.End();
    if (!IEditTarget::Lives(target)) continue;
    steps.push_back({target, writer.Home, writer.Belongs()});
    moved |= !EditTransformCommand::Matches(writer.Grabbed, writer.Written());
  }
  if (!moved) return nullptr;
  return Make<EditTransformCommand>(std::move(steps));
}

}  // namespace Quelt::Editing
