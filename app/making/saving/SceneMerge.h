#pragma once
#include <map>

#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/SceneRecords.h"

// What others have saved from another room since this one heard of the space last. What changed there and not here is
// taken over; where both changed the same, somebody has to choose.
class SceneMerge {
 public:
  using Entry = QueltSceneChanges::Entry;
  SceneMerge(const SceneRecords& saved, const TP& before);  // `before`: as this device read it last

  // Entries as if they were to be taken back: to what they have saved.
  std::vector<Entry> taken, conflicts;
  // Things that we and others changed in different ways, with both changes.
  std::map<std::string, std::shared_ptr<IQueltRecord>> both;

 private:
  void Look(RuntimeMadeObject& element, const SceneRecords& saved, bool wasSaved);
  // Ours with what only they have changed; none where both changed the same.
  static std::shared_ptr<IQueltRecord> Both(const IQueltRecord& before, const IQueltRecord& ours,
                                            const IQueltRecord& theirs);
};
