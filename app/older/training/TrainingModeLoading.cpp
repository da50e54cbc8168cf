/*
 * Reads the things that TrainningModeSaver wrote and puts the scene back as they describe. LoadAll
 * sorts them into those that still stand and those that are gone, claims and moves the first, then
 * spawns the second one by one. What succeeded becomes one undo command, and failures of both
 * kinds add up to one message. The right to edit the scene decides whether missing things return
 * and whether the undo command is recorded.
 */
#include "app/older/training/TrainingModeLoading.h"

#include <set>

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/SceneData.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/together/EditTogether.h"
#include "app/older/training/DeviceFile.h"
#include "app/older/training/TrainningModeSaver.h"
#include "app/older/training/TranningObject.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SavedElements.h"
#include "base/Log.h"
#include "base/data/Files.h"
#include "engine/physics/Body.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using namespace Quelt::Editing;
using Quelt::UI::QueltToasts, Quelt::UI::ToastKind;

namespace {

// The counterpart of TrainningModeSaver::Describe: a change to how place, turn or size is written
// there must be made here too.
EditPose PoseOf(const TranningObject& saved) {
  return {
      {saved.x, saved.y, saved.z}, Quaternion::Euler({saved.rx, saved.ry, saved.rz}), {saved.sx, saved.sy, saved.sz}};
}

// Kept by older versions: it stands there anyway, and has another number on each visit.
bool IsBuilding(const IQueltRecord* record) {
  const auto* document = dynamic_cast<const TPDocument*>(record);
  return document && document->isUnityEnvironement;
}

bool MayAdd() { return ScenePermissionService::Instance().CanEditScene(); }

// The one that still stands. What has no number is told by its name and kind.
QueltEditTarget* Find(const TranningObject& saved, const IQueltRecord* record,
                      const std::set<QueltEditTarget*>& taken) {
  // A number, where the record has one, decides alone: if no target is found by it, the thing
  // counts as gone, even when another with the same name and kind stands there.
  const std::string id = record ? record->randomNumber.value_or("") : "";
  if (!id.empty()) return QueltEditTarget::Find(id);
  // Two saved things "Chair" of one kind and without numbers get two different targets, since
  // LoadAll puts the first into taken before it looks for the second. A third finds none and
  // counts as gone.
  for (QueltEditTarget* target : QueltEditTarget::All()) {
    const RuntimeMadeObject& element = target->element();
    if (target->IsAlive() && element.myName == saved.name && element.mytype == saved.myType && !taken.contains(target))
      return target;
  }
  return nullptr;
}

}  // namespace

// People who may not edit the scene change nothing for others: alone in it, they put things back where they were.
bool TrainingModeLoading::IsOffered() {
  const SceneData* scene = SceneData::instance.Get();
  const bool may = MayAdd() || (scene && scene->roomMode == SceneData::Solo);
  return may && Files::Exists(DeviceFile::Path(TrainningModeSaver::Folder));
}

std::vector<TranningObject> TrainingModeLoading::getListOfObjects() {
  std::vector<TranningObject> list;
  for (const std::string& line : DeviceFile::Lines(DeviceFile::Path(TrainningModeSaver::Folder))) {
    // A line that can't be read is logged and left out; the others still load.
    if (Reading<TranningObject> saved = Record::Read<TranningObject>(line))
      list.push_back(std::move(*saved));
    else
      Log::Error("[TrainingModeLoading] A line can't be read: " + saved.why);
  }
  return list;
}

void TrainingModeLoading::OnClickLoadAll() {
  // LoadAll runs over many frames, so loading_ keeps a second click from starting another run
  // beside it.
  if (!loading_ && IsOffered()) LoadAll().Forget();
}

std::shared_ptr<IQueltRecord> TrainingModeLoading::RecordOf(const TranningObject& saved) {
  // additionalData may be "null" or unreadable. Then an empty record of the same kind is tried,
  // and only if that fails too is there nothing to place.
  std::shared_ptr<IQueltRecord> record = SavedElement::Read(saved.myType, saved.additionalData);
  if (!record) record = SavedElement::Read(saved.myType, "{}");
  if (!record) return nullptr;
  // A record without a number may come from "{}" and hold nothing of the thing, so name, file and
  // physics are filled in from the saved fields. A record that has its number keeps its own
  // values.
  if (record->randomNumber.value_or("").empty()) {
    record->randomNumber = QueltObjectRecord::FreshNumber();
    record->SetRecordName(saved.name);
    QueltObjectRecord::SetFile(*record, saved.link);
    record->gravity = saved.gravity;
    record->isTrigger = saved.isTrigger;
    record->isMeshCollider = !saved.isBoxCollider;
  }
  QueltObjectRecord::SetPose(*record, PoseOf(saved));
  return SavedElement::Of(*record).prefab.empty() ? nullptr : record;
}

Task<bool> TrainingModeLoading::SpawnSaved(std::shared_ptr<IQueltRecord> record) {
  co_return bool(co_await QueltKeptObject::Restore({std::move(record)}));
}

Task<> TrainingModeLoading::LoadAll() {
  constexpr double Patience = 3;  // seconds, until others have given away what they hold
  loading_ = true;
  // The targets are held by Ref because one may vanish while LoadAll waits; it then tests as empty
  // below.
  std::vector<std::pair<Ref<QueltEditTarget>, EditPose>> standing;
  std::vector<QueltKeptObject> added;
  std::set<QueltEditTarget*> taken;
  std::vector<TranningObject> missing;
  int failed = 0;
  for (const TranningObject& saved : getListOfObjects()) {
    const std::shared_ptr<IQueltRecord> record = SavedElement::Read(saved.myType, saved.additionalData);
    if (IsBuilding(record.get())) continue;
    if (QueltEditTarget* target = Find(saved, record.get(), taken)) {
      taken.insert(target);
      standing.emplace_back(*target, PoseOf(saved));
    } else if (MayAdd()) {
      // Without the right to add, a missing thing is passed over and doesn't count as failed.
      missing.push_back(saved);
    }
  }

  constexpr TransformSyncPolicy Exact{0.001f, 0.1f, 0.001f};
  // What is locked, or already stands at its saved pose within these tolerances, drops out here:
  // it is neither claimed nor moved, gives no undo step and isn't counted as failed.
  std::erase_if(standing, [&](const auto& one) {
    return one.first->IsLocked() || !Exact.HasMoved(one.first->Pose(), one.second);
  });
  // All are claimed before the wait begins, so one span of Patience serves for all of them
  // together, not 3 seconds for each.
  for (const auto& [target, pose] : standing) target->Claim();
  const double since = Clock::RealTime();
  const auto ready = [&] {
    // A target that has vanished counts as ready, so that it doesn't use up the wait. The loop
    // below counts it as failed.
    return std::ranges::all_of(standing, [](const auto& one) { return !one.first || one.first->CanWrite(); });
  };
  while (!ready() && Clock::RealTime() - since < Patience) co_await NextFrame();
  std::vector<EditTransformStep> steps;
  for (const auto& [target, pose] : standing) {
    if (!target || !target->CanWrite()) {
      ++failed;
      continue;
    }
    steps.push_back({Ref<IEditTarget>(*target), EditTransformStep::Home(*target), pose});
    target->MoveTo(pose);
    // A body that moves by physics would carry its old speed along and drift away from the place
    // it was just given.
    if (Body* body = target->node().Get<Body>(); body && !body->kinematic()) {
      body->SetVelocity({});
      body->SetSpin({});
    }
  }

  for (const TranningObject& saved : missing) {
    const std::shared_ptr<IQueltRecord> record = RecordOf(saved);
    // Only what was really spawned goes into added, so that the undo command holds no thing that
    // never appeared.
    if (record && co_await SpawnSaved(record)) {
      added.push_back({record});
      continue;
    }
    ++failed;
    Log::Error("[TrainingModeLoading] SpawnObject returned null for '" + saved.name + "' (type '" + saved.myType +
               "'); skipping this object.");
  }

  std::vector<Own<IEditCommand>> parts;
  if (!steps.empty()) parts.push_back(Make<EditTransformCommand>(std::move(steps)));
  if (!added.empty())
    parts.push_back(Make<QueltExistenceCommand>(QueltExistenceCommand::Did::Placed, std::move(added)));
  // Those who may not edit have had their things moved by now, but get no undo step for it. A run
  // that changed nothing records none either.
  if (!parts.empty() && MayAdd())
    QueltEditRecorder::Push(Make<EditTogether>(std::move(parts), EditTogether::StaleWith::All));
  // One target that others didn't give away and two things that couldn't be spawned make failed 3,
  // and the warning replaces the message of success.
  if (failed > 0)
    QueltToasts::Show(Quelt::UI::QueltLoc::Plural("training.load.some", failed, {failed}), ToastKind::Warning);
  else
    QueltToasts::ShowKey("training.load.done", ToastKind::Success);
  if (!Ended()) loading_ = false;
}
