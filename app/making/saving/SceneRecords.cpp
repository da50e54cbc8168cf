/*
 * Holds a scene's document together with an index from an element's id to its row in the lists.
 * The index points straight into those lists, so whatever moves rows must renew it: Put does so
 * when a full list grows, Remove after erasing. What Find returns is therefore good only until the
 * next Put or Remove.
 */
#include "app/making/saving/SceneRecords.h"

#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/scene/SavedElements.h"

namespace {

template <class List>
using RowOf = typename std::remove_cvref_t<List>::value_type;

template <class List>
const RowOf<List>* As(const List&, const IQueltRecord& record) {
  return dynamic_cast<const RowOf<List>*>(&record);
}

}  // namespace

SceneRecords::SceneRecords(TP details) : details_(std::move(details)) { Index(); }

// Files that belong to a scene without standing in it are none of its elements, nor is the place in which it plays.
bool SceneRecords::Counts(const IQueltRecord& record) {
  auto* document = dynamic_cast<const TPDocument*>(&record);
  return !record.randomNumber.value_or("").empty() &&
         (!document || (document->Added == "1" && !document->isUnityEnvironement));
}

void SceneRecords::Index() {
  known_.clear();
  EachList(details_, [this](auto& list) {
    for (auto& row : list) {
      // Where an id occurs twice, the first row wins and later ones can't be found.
      if (Counts(row)) known_.try_emplace(*row.randomNumber, &row);
    }
  });
}

const IQueltRecord* SceneRecords::Find(const std::string& id) const {
  auto found = known_.find(id);
  return found == known_.end() ? nullptr : found->second;
}

void SceneRecords::Add(TP& scene, const IQueltRecord& record) {
  EachList(scene, [&](auto& list) {
    if (auto* row = As(list, record)) list.push_back(*row);
  });
}

void SceneRecords::Put(const IQueltRecord& record) {
  const std::string& id = record.randomNumber.value_or("");
  auto found = known_.find(id);
  if (found != known_.end() && !SameSort(*found->second, record)) {
    Remove({id});
    // Remove has rebuilt the index, so the old `found` no longer holds; the record is now added
    // like a new one.
    found = known_.end();
  }
  EachList(details_, [&](auto& list) {
    auto* row = As(list, record);
    if (!row) return;
    if (found != known_.end()) {
      static_cast<RowOf<decltype(list)>&>(*found->second) = *row;
      return;
    }
    // A full list moves its rows on push_back: at 4 of 4 the whole index is rebuilt, at 3 of 4
    // only the new row is noted.
    const bool moves = list.size() == list.capacity();
    list.push_back(*row);
    if (moves)
      Index();
    else
      known_[id] = &list.back();
  });
}

void SceneRecords::Remove(const std::set<std::string>& ids) {
  EachList(details_, [&](auto& list) {
    std::erase_if(list, [&](const auto& row) { return Counts(row) && ids.contains(*row.randomNumber); });
  });
  Index();
}

bool SceneRecords::IsSaved(IQueltRecord& now, const IQueltRecord& saved) {
  constexpr Quelt::Editing::TransformSyncPolicy Hair{0.001f, 0.1f, 0.001f};
  if (!SameSort(now, saved)) return false;
  const std::unique_ptr<IQueltRecord> same = now.Copy();
  // By the same figures, another kind of lamp would stand elsewhere.
  static_cast<ElementPose&>(*same) = saved;
  // `same` is ours with the saved figures. If both stand within a hair of each other, `now` takes
  // those figures too, so this check can alter the record it is given.
  if (!Hair.HasMoved(QueltObjectRecord::PoseOf(now), QueltObjectRecord::PoseOf(*same)))
    static_cast<ElementPose&>(now) = saved;
  else
    static_cast<ElementPose&>(*same) = now;
  // A different Id alone is no change: a record that Place gave "0" can still equal the saved one.
  same->Id = saved.Id;
  return SavedElement::Write(*same) == SavedElement::Write(saved);
}
