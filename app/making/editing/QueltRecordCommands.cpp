#include "app/making/editing/QueltRecordCommands.h"

#include "app/making/editing/QueltEditRecorder.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

std::string Count(const char* verb, size_t count) {
  return std::string(verb) + (count == 1 ? " an object" : " " + std::to_string(count) + " objects");
}

constexpr int32_t MayFall = QueltObjectRecord::Physics | QueltObjectRecord::Solid | QueltObjectRecord::Grab;

// Where it was before it fell, once the room has told that it no longer falls.
Task<> PutBack(Ref<RuntimeMadeObject> element, std::shared_ptr<IQueltRecord> before) {
  constexpr double Patience = 2;  // seconds
  const QueltRestoring restoring;
  const auto falls = [&] {
    const auto now = QueltObjectRecord::Capture(*element);
    return now && (QueltObjectRecord::Diff(*before, *now) & MayFall);
  };
  for (const double until = Clock::RealTime() + Patience; element && falls() && Clock::RealTime() < until;)
    co_await NextFrame();
  if (!element || element->beingDeleted) co_return;
  const QueltEditRecorder::Quietly quietly;
  QueltObjectRecord::Apply(*element, *before, true);
}

}  // namespace

// ---- changed

RuntimeMadeObject* QueltRecordStep::Live() const {
  return made && !made->beingDeleted ? made.Get() : QueltKeptObject::Find(id);
}

std::string QueltRecordCommand::Describe() const { return Count("change", steps_.size()); }

std::string QueltRecordCommand::About() const {
  const RuntimeMadeObject* element = steps_.size() == 1 ? steps_[0].Live() : nullptr;
  return element ? element->myName : "";
}

RuntimeMadeObject* QueltRecordCommand::Fitting(const QueltRecordStep& step, bool undoing) const {
  RuntimeMadeObject* element = step.Live();
  const std::shared_ptr<IQueltRecord> now = element ? QueltObjectRecord::Capture(*element) : nullptr;
  if (!now) return nullptr;
  const int32_t differs = QueltObjectRecord::Diff(undoing ? *step.after : *step.before, *now);
  return (withPose_ ? differs : differs & ~QueltObjectRecord::PoseOnly) ? nullptr : element;
}

bool QueltRecordCommand::IsStaleFor(bool undoing) const {
  return std::ranges::none_of(steps_, [&](const QueltRecordStep& step) { return Fitting(step, undoing); });
}

void QueltRecordCommand::Apply(bool undoing) {
  QueltEditRecorder::Quietly quietly;
  for (const QueltRecordStep& step : steps_) {
    RuntimeMadeObject* element = Fitting(step, undoing);
    if (!element) continue;
    const bool mayHaveFallen = undoing && (QueltObjectRecord::Diff(*step.before, *step.after) & MayFall) &&
                               !QueltEditRecorder::OthersWorkedOn(*element);
    QueltObjectRecord::Apply(*element, undoing ? *step.before : *step.after, withPose_);
    if (mayHaveFallen && !withPose_) PutBack(Ref(element), step.before).Forget();
  }
}

void QueltPlaceAgain::Undo() {
  for (const QueltRecordStep& step : stood_) {
    RuntimeMadeObject* element = step.Live();
    if (element && !QueltEditRecorder::OthersWorkedOn(*element)) PutBack(Ref(element), step.before).Forget();
  }
}

// ---- placed or deleted

std::string QueltExistenceCommand::Describe() const {
  if (did_ == Did::ClearedScene) return "clear the scene";
  return Count(did_ == Did::Placed ? "place" : "delete", kept_.size());
}

// Things that somebody else has worked on meanwhile aren't taken away from them.
std::vector<RuntimeMadeObject*> QueltExistenceCommand::Ours() const {
  std::vector<RuntimeMadeObject*> ours;
  for (const QueltKeptObject& one : kept_) {
    RuntimeMadeObject* element = QueltKeptObject::Find(one.Id());
    if (element && !QueltEditRecorder::OthersWorkedOn(*element)) ours.push_back(element);
  }
  return ours;
}

// Others may have brought them back, or taken them away.
bool QueltExistenceCommand::IsStaleFor(bool undoing) const {
  const bool comes = undoing == (did_ != Did::Placed);
  if (!comes) return Ours().empty();
  return std::ranges::all_of(kept_, [](const auto& one) { return QueltKeptObject::Find(one.Id()); });
}

void QueltExistenceCommand::Undo() {
  for (const auto& one : along_) {
    if (!one->IsStaleFor(true)) one->Undo();
  }
  Be(did_ != Did::Placed);
}

void QueltExistenceCommand::Redo() {
  Be(did_ == Did::Placed);
  for (const auto& one : along_) {
    if (!one->IsStaleFor(false)) one->Redo();
  }
}

void QueltExistenceCommand::Be(bool there) {
  if (there) return RestoreAll(kept_).Forget();
  QueltEditRecorder::Quietly quietly;
  for (RuntimeMadeObject* element : Ours()) {
    const auto one = std::ranges::find(kept_, element->objectApiID, &QueltKeptObject::Id);
    *one = QueltKeptObject::Of(*element).value_or(*one);  // it may have been changed since
    QueltKeptObject::Remove(*element);
  }
}

Task<> QueltExistenceCommand::RestoreAll(std::vector<QueltKeptObject> kept) {
  const QueltRestoring restoring;
  for (const QueltKeptObject& one : kept) {
    if (!QueltKeptObject::Find(one.Id())) co_await QueltKeptObject::Restore(one);
  }
}
