/*
 * Turns what was changed in this room into numbered requests and notes what the backend has stored
 * of them. Gather fills changed_ and surroundings_, Batch builds one request from a slice, and
 * Keep takes the answer for the same number into `known`. Numbers hold only until the next Gather,
 * as both cut changed_ by position. Unsaved then tells what is left, and Deletions goes by
 * `known`.
 */
#include "app/making/saving/SaveJob.h"

#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace {

// Which scene it belongs to, and that it stands there.
void Place(IQueltRecord& record, const TP& scene) {
  if (record.Id.value_or("").empty()) record.Id = "0";
  if (auto* document = dynamic_cast<TPDocument*>(&record)) {
    document->Added = "1";
    if (document->isRessource == 0) document->Id = "0";
  }
  auto belongs = [&](auto* row) {
    if (row) row->idScene = scene.Id;
  };
  belongs(dynamic_cast<TPDocument*>(&record));
  belongs(dynamic_cast<Lumiere*>(&record));
  belongs(dynamic_cast<TPCamera*>(&record));
  belongs(dynamic_cast<TPTexte*>(&record));
  belongs(dynamic_cast<ElementsEnvironnement*>(&record));
}

}  // namespace

void SaveJob::Gather(const std::map<std::string, std::shared_ptr<IQueltRecord>>& both) {
  changed_.clear();
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    if (!QueltSceneChanges::BelongsToScene(*element)) continue;
    if (open.contains(element->objectApiID) || theirs.contains(element->objectApiID)) continue;
    const IQueltRecord* stored = known.Find(element->objectApiID);
    // Without a record from before, nobody here has changed the element. It may differ because
    // others have saved it, and sending ours would undo their work.
    if (stored && !RoomBaseline::Instance->Before(*element)) continue;
    auto merged = both.find(element->objectApiID);
    // The merged record is shared with `both`, so what Place and IsSaved write into it shows there
    // too.
    std::shared_ptr<IQueltRecord> record = merged != both.end() ? merged->second : QueltObjectRecord::Capture(*element);
    Place(*record, known.details());
    if (!stored || !SceneRecords::IsSaved(*record, *stored)) changed_.push_back({Ref(*element), std::move(record)});
  }
  surroundings_ = ChangedSurroundings::Of(known.details().environnementUnity);
}

std::set<std::string> SaveJob::Unsaved() const {
  std::set<std::string> ids = open;
  for (const Changed& one : changed_) {
    if (!one.saved) ids.insert(*one.record->randomNumber);
  }
  if (surroundings_ && surroundings_->element) ids.insert(surroundings_->element->objectApiID);
  return ids;
}

TP SaveJob::Seen() const {
  SceneRecords seen(known.Copy());
  for (const auto& [id, before] : unseen) before ? seen.Put(*before) : seen.Remove({id});
  return std::move(seen).Take();
}

size_t SaveJob::Batches() const {
  // Rounds up: 61 changes make (61 + 29) / 30 = 3 batches. Changed surroundings alone still need
  // one, since they travel in batch 0.
  return std::max<size_t>((changed_.size() + BatchSize - 1) / BatchSize, surroundings_ ? 1 : 0);
}

std::span<SaveJob::Changed> SaveJob::Slice(size_t number) {
  const size_t first = number * BatchSize;
  // The number must be below Batches(), or the unsigned subtraction could wrap. With surroundings
  // alone, slice 0 is empty.
  return std::span(changed_).subspan(first, std::min(BatchSize, changed_.size() - first));
}

Json SaveJob::Batch(size_t number) {
  TP request;
  request.Id = known.details().Id;
  request.idTp = known.details().idTp;
  TP before;  // so that what others save in this moment isn't lost
  for (const Changed& one : Slice(number)) {
    SceneRecords::Add(request, *one.record);
    if (const IQueltRecord* stored = known.Find(*one.record->randomNumber)) SceneRecords::Add(before, *stored);
  }
  Json tree = Record::ToTree(request), read = Record::ToTree(before);
  tree["before"] = Json::object();
  for (auto& [name, value] : read.items()) {
    if (value.is_array() && !value.empty()) tree["before"][name] = std::move(value);
  }
  // Nothing said of the place leaves it there, an empty one takes it away.
  tree["environnementUnity"] = number == 0 && surroundings_ ? Record::ToTree(surroundings_->now) : Json();
  return tree;
}

void SaveJob::Keep(size_t number, const TP& stored) {
  ++saved;
  for (Changed& one : Slice(number)) {
    known.Put(*one.record);
    one.saved = true;
  }
  // The answer comes second, so that what the backend returns, such as an Id, wins over what we
  // sent.
  SceneRecords::Each(stored, [&](const IQueltRecord& record) { known.Put(record); });
  for (const Changed& one : Slice(number)) {
    IQueltRecord* live = one.element ? one.element->objectData.get() : nullptr;
    const IQueltRecord* now = known.Find(*one.record->randomNumber);
    if (live && now && !dynamic_cast<TPDocument*>(live)) live->Id = now->Id;
  }
  if (number != 0 || !surroundings_) return;
  known.SetSurroundings(surroundings_->now);
  if (!surroundings_->element) QueltRemovedObjects::Settle({ChangedSurroundings::Removed});
  // surroundings_ itself stays set, so Batches() gives the same count while the other batches go
  // on.
  surroundings_->element = nullptr;  // it is saved
}

TP SaveJob::Deletions() {
  TP request;
  gone.clear();
  SceneRecords::Each(known.details(), [&](const auto& record) {
    const std::string& id = *record.randomNumber;
    // Being absent here isn't enough: it must also have been marked as removed.
    if (RuntimeMadeObject::WithId(id) || !QueltRemovedObjects::WasRemoved(id)) return;
    if (open.contains(id) || theirs.contains(id)) return;
    // A row of the same type with nothing but the id, so that Add finds the right list for it.
    std::remove_cvref_t<decltype(record)> number;
    number.randomNumber = id;
    SceneRecords::Add(request, number);
    gone.insert(id);
  });
  return request;
}
