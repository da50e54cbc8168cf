#include "app/making/editing/QueltEditRecorder.h"

#include "app/files/downloads/BundleLoader.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"

void QueltEditRecorder::OnCreate() {
  Instance = this;
  RuntimeMadeObject::Changing->Listen(this, &QueltEditRecorder::Before);
  RuntimeMadeObject::Placed->Listen(this, &QueltEditRecorder::Placed);
  RuntimeMadeObject::Deleting->Listen(this, &QueltEditRecorder::Deleting);
  RuntimeMadeObject::Authored->Listen(this, &QueltEditRecorder::Changed);
  BundleLoader::SceneBegins->Listen(this, &QueltEditRecorder::Forget);
}

void QueltEditRecorder::Forget() {
  pending_.clear();
  placed_.clear();
  deleted_.clear();
}

bool QueltEditRecorder::Recording() {
  return quiet_.Get() == 0 && (QueltEditPresenter::IsEditing() || outside_.Get() > 0);
}

void QueltEditRecorder::Push(Own<Quelt::Editing::IEditCommand> command) {
  QueltEditPresenter::Ensure().History().Push(std::move(command));
}

// ---- changed

// The room tells of every change, also of our own: those come soon after we have made them.
void QueltEditRecorder::Changed(RuntimeMadeObject& element) {
  constexpr double Echo = 5;
  const auto here = changedHere_.find(element.node().id());
  if (here == changedHere_.end() || Clock::RealTime() - here->second > Echo) others_.insert(element.node().id());
}

bool QueltEditRecorder::OthersWorkedOn(const RuntimeMadeObject& element) {
  const auto* pose = element.node().Get<QueltNetworkTransform>();
  return (pose && pose->PlacedByOthers()) || (Instance && Instance->others_.contains(element.node().id()));
}

void QueltEditRecorder::Before(RuntimeMadeObject& element) {
  changedHere_[element.node().id()] = Clock::RealTime();
  if (!Recording()) return;
  const double now = Clock::RealTime();
  if (auto known = std::ranges::find(pending_, &element, [](const Pending& one) { return one.made.Get(); });
      known != pending_.end()) {
    known->last = now;
  } else if (std::shared_ptr<IQueltRecord> record = QueltObjectRecord::Capture(element)) {
    pending_.push_back({Ref<RuntimeMadeObject>(element), std::move(record), now, now});
  }
}

void QueltEditRecorder::Hold(RuntimeMadeObject& element, bool held) {
  for (Pending& one : pending_) {
    if (!(one.made == &element)) continue;
    one.held = held;
    one.since = one.last = Clock::RealTime();
  }
}

void QueltEditRecorder::Commit(bool force) {
  const double now = Clock::RealTime();
  std::vector<QueltRecordStep> steps;
  bool rose = false;
  std::erase_if(pending_, [&](const Pending& one) {
    if (!one.made) return true;
    if (one.held || (!force && now - one.last < Quiet)) return false;
    std::shared_ptr<IQueltRecord> after = QueltObjectRecord::Capture(*one.made);
    // Changes of the pose alone are recorded by the handles. But larger words stand higher.
    const int32_t changes = after ? QueltObjectRecord::Diff(*one.before, *after) : 0;
    const bool counts = changes & ~QueltObjectRecord::PoseOnly;
    rose |= (changes & QueltObjectRecord::Text) && (changes & QueltObjectRecord::Moved);
    if (counts) steps.push_back({one.made->objectApiID, one.made, one.before, std::move(after)});
    return counts || force || now - one.since >= GiveUp;  // the room may yet tell it
  });
  if (steps.empty()) return;
  Own<Quelt::Editing::IEditCommand> command = Make<QueltRecordCommand>(std::move(steps), rose);
  together_.Get() > 0 ? along_->push_back(std::move(command)) : Push(std::move(command));
}

// ---- placed and deleted

void QueltEditRecorder::Placed(RuntimeMadeObject& element) {
  if (!Recording()) return;
  placed_.emplace_back(element);
  placedAt_ = Clock::RealTime();
}

// The record of a new one comes back from the room. What was placed at once waits for the last.
void QueltEditRecorder::CommitPlaced() {
  std::vector<QueltKeptObject> kept;
  for (const Ref<RuntimeMadeObject>& one : placed_) {
    if (!one) continue;
    if (auto made = QueltKeptObject::Of(*one))
      kept.push_back(std::move(*made));
    else if (Clock::RealTime() - placedAt_ < GiveUp)
      return;
  }
  placed_.clear();
  QueltExistenceCommand::Along along = std::exchange(*along_, {});
  if (!kept.empty())
    Push(Make<QueltExistenceCommand>(QueltExistenceCommand::Did::Placed, std::move(kept), std::move(along)));
}

void QueltEditRecorder::Deleting(RuntimeMadeObject& element) {
  if (!Recording()) return;
  if (auto kept = QueltKeptObject::Of(element)) deleted_.push_back(std::move(*kept));
}

void QueltEditRecorder::EndGroup() {
  if (group_ == 0 || --group_ > 0 || deleted_.empty()) return;
  Push(Make<QueltExistenceCommand>(QueltExistenceCommand::Did::ClearedScene, std::exchange(deleted_, {})));
}

void QueltEditRecorder::OnFrame() {
  if (!pending_.empty()) Commit(false);
  if (together_.Get() == 0 && !placed_.empty()) CommitPlaced();
  if (together_.Get() == 0 && placed_.empty()) {  // what nothing was placed with
    for (Own<Quelt::Editing::IEditCommand>& one : std::exchange(*along_, {})) {
      if (Recording()) Push(std::move(one));
    }
  }
  if (group_ == 0 && !deleted_.empty())
    Push(Make<QueltExistenceCommand>(QueltExistenceCommand::Did::Deleted, std::exchange(deleted_, {})));
}
