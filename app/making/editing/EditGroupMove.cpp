/*
 * Moves the selected things together, along with whatever stands on them. Begin takes a writer for
 * each thing it may move and a rider for each thing that stands on one; Follow or Nudge gives the
 * writers new poses, and Carry derives the riders from those. Finish or PutBack ends the move and
 * sets used_ to zero, which is what Busy looks at. Follow and Carry reckon from the poses grabbed
 * at the start, so a long drag doesn't add up rounding errors.
 */
#include "app/making/editing/EditGroupMove.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/StandsOn.h"

namespace Quelt::Editing {

namespace {

Vector3 Growth(const EditPose& from, const EditPose& to) {
  Vector3 grown = One;
  // An axis that was as good as flat keeps the factor 1, since dividing by its scale would give a
  // wild number. From 2 to 3 the factor is 1.5.
  for (int axis = 0; axis < 3; ++axis) {
    if (std::abs(from.Scale[axis]) >= 1e-6f) grown[axis] = to.Scale[axis] / from.Scale[axis];
  }
  return grown;
}

int DepthOf(const EditTransformWriter& writer) {
  int depth = 0;
  for (const Node* node = &writer.Target()->node(); node; node = node->parent()) ++depth;
  return depth;
}

}  // namespace

void EditGroupMove::Begin(const EditSession& session, bool asks) {
  Finish();
  said_ = false;
  for (const Ref<IEditTarget>& target : session.Selections()) {
    if (!IEditTarget::Lives(target) || (!target->CanWrite() && !asks)) continue;
    if (!target->CanWrite()) target->Claim();
    if (used_ == writers_.size()) writers_.emplace_back();
    writers_[used_++].Begin(target.Get());
    // Things that hang under it move along at once, without waiting for its owner.
    for (IEditTarget* below : target->node().AllBelow<IEditTarget>()) below->Claim();
  }
  // Parents are written before what hangs under them, so that a child gets its own pose after its
  // parent has moved it.
  std::ranges::stable_sort(std::span(writers_).first(used_), {}, DepthOf);
  TakeAlong();
}

// ---- what stands on them

void EditGroupMove::TakeAlong() {
  std::vector<IEditTarget*> moved;
  for (const EditTransformWriter& writer : std::span(writers_).first(used_)) moved.push_back(writer.Target());
  for (const StandsOn& one : StandsOn::Find(moved)) {
    if (!one.rider->CanWrite()) one.rider->Claim();
    riders_.emplace_back(EditTransformWriter(), Ref<IEditTarget>(one.carrier)).writer.Begin(one.rider);
  }
}

// In their order: what stands on a tray comes after the tray.
void EditGroupMove::Carry() {
  std::vector<const EditTransformWriter*> carriers;
  for (const EditTransformWriter& writer : std::span(writers_).first(used_)) carriers.push_back(&writer);
  for (Rider& rider : riders_) {
    const auto on = std::ranges::find(carriers, rider.on.Get(), &EditTransformWriter::Target);
    if (on == carriers.end()) continue;
    const EditPose &from = (*on)->Grabbed, &now = (*on)->Written(), &before = rider.writer.Grabbed;
    // The rider's offset in the carrier's own axes, stretched as the carrier was. If an unturned
    // carrier goes from x = 0 to x = 2 and doubles its scale, a rider at x = 0.5 gets 0.5 * 2 = 1
    // and lands at x = 3. Its own scale stays.
    const Vector3 place = from.Rotation.Inverse() * (before.Position - from.Position) * Growth(from, now);
    rider.writer.Apply(
        {now.Position + now.Rotation * place, now.Rotation * from.Rotation.Inverse() * before.Rotation, before.Scale});
    carriers.push_back(&rider.writer);
  }
}

RestingPlace::Skips EditGroupMove::Moving() const {
  std::vector<Ref<IEditTarget>> all;
  for (const EditTransformWriter& writer : std::span(writers_).first(used_)) all.emplace_back(writer.Target());
  for (const Rider& rider : riders_) all.emplace_back(rider.writer.Target());
  return [all = std::move(all)](const Node& part) {
    return std::ranges::any_of(all, [&](const auto& one) { return one && part.IsBelow(one->node()); });
  };
}

bool EditGroupMove::ComeOut(EditTransformWriter& writer) const {
  // A thing that was inside another from the start and hasn't been moved is left there.
  if (!IEditTarget::Lives(Ref<IEditTarget>(writer.Target())) || writer.Target()->IsSurroundings() ||
      EditTransformCommand::Matches(writer.Grabbed, writer.Written()))
    return false;
  const auto free = RestingPlace::OutOfHiding(RestingPlace::Of(writer.Target()->node(), Moving()));
  return free && writer.Apply(*free);
}

// ---- moving

// Whoever pulls at it would wonder why it stays.
void EditGroupMove::SayIfLocked(const IEditTarget& pulled) {
  if (pulled.State().Identity.IsLocked && !std::exchange(said_, true)) UI::QueltToasts::ShowKey("parts.locked.note");
}

bool EditGroupMove::Follow(const IEditTarget& leading, const EditPose& before, const EditPose& now) {
  SayIfLocked(leading);
  const Quaternion turned = now.Rotation * before.Rotation.Inverse();
  const Vector3 grown = Growth(before, now);
  bool leads = false;
  for (EditTransformWriter& writer : std::span(writers_).first(used_)) {
    const EditPose& from = writer.Grabbed;
    if (writer.Target() == &leading) {
      leads = writer.Apply(now);
    } else {
      // The others turn around the place where the leading one was, and go along with it.
      // Stretching changes their scale but not their distance: what was 2 m away stays 2 m away
      // when the leading one doubles.
      writer.Apply(
          {now.Position + turned * (from.Position - before.Position), turned * from.Rotation, from.Scale * grown});
    }
  }
  Carry();
  return leads;
}

void EditGroupMove::Nudge(const EditSession& session, const EditNudgePolicy::Ask& ask, float metres, float degrees,
                          Vector3 view) {
  if (!Busy()) Begin(session);
  if (const IEditTarget* leading = session.Selection()) SayIfLocked(*leading);
  // Steps start from the pose last written, not the grabbed one, so repeated keys add up until
  // Finish.
  for (EditTransformWriter& writer : std::span(writers_).first(used_))
    writer.Apply(EditNudgePolicy::Step(session.Tool(), writer.Written(), ask, session.Space(), metres, degrees, view));
  Carry();
}

void EditGroupMove::PutBack() {
  const auto back = [](EditTransformWriter& writer) {
    writer.Apply(writer.Grabbed);
    writer.End();
  };
  std::ranges::for_each(std::span(writers_).first(std::exchange(used_, 0)), back);
  for (Rider& rider : std::exchange(riders_, {})) back(rider.writer);
}

Own<IEditCommand> EditGroupMove::Finish() {
  bool cameOut = false;
  // With |= each writer gets its turn; || would stop at the first that came out.
  for (EditTransformWriter& writer : std::span(writers_).first(used_)) cameOut |= ComeOut(writer);
  if (cameOut) Carry();
  std::vector<EditTransformStep> steps;
  bool moved = false;
  const auto end = [&](EditTransformWriter& writer) {
    Ref<IEditTarget> target(writer.Target());
    writer.End();
    if (!IEditTarget::Lives(target)) return;
    // Each living thing gets a step, moved or not, from its home pose rather than the grabbed one.
    // There is a command only if at least one has moved beyond the tolerance.
    steps.push_back({target, writer.Home, writer.Belongs()});
    moved |= !EditTransformCommand::Matches(writer.Grabbed, writer.Written());
  };
  std::ranges::for_each(std::span(writers_).first(std::exchange(used_, 0)), end);
  for (Rider& rider : std::exchange(riders_, {})) end(rider.writer);
  if (!moved) return nullptr;
  return Make<EditTransformCommand>(std::move(steps));
}

}  // namespace Quelt::Editing
