#pragma once
#include <map>

#include "app/making/saving/ChangedSurroundings.h"
#include "app/making/saving/SceneRecords.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;

// One save, from what is changed to what the backend has taken.
struct SaveJob {
  static constexpr size_t BatchSize = 30;
  int scene = 0;
  bool automatically = false;
  bool isPart = false;   // of another deed, which says itself that it is done
  bool wasTold = false;  // that it failed before
  SceneRecords known;    // what is saved, as far as we have heard

  // Gathers the changes made in this room. `both` replaces the things that it contains.
  void Gather(const std::map<std::string, std::shared_ptr<IQueltRecord>>& both);
  size_t Batches() const;
  Json Batch(size_t number);
  void Keep(size_t number, const TP& stored);  // the backend has it
  TP Deletions();                              // saved elements that were removed, by their ids alone
  std::set<std::string> gone;
  std::set<std::string> open, theirs;  // not to be sent: nobody knows yet what is right, or what others saved is
  std::set<std::string> Unsaved() const;
  // What others have saved and this device doesn't show yet: as it was saved before. None: it wasn't there.
  std::map<std::string, std::shared_ptr<const IQueltRecord>> unseen;
  TP Seen() const;  // what is saved, but for that

  bool good = false;  // all of it is saved
  bool lost = false;  // what is left would fail as well
  std::string why;    // a key; empty where only some of it failed
  size_t saved = 0;   // batches

 private:
  struct Changed {
    Ref<RuntimeMadeObject> element;
    std::shared_ptr<IQueltRecord> record;
    bool saved = false;
  };
  std::span<Changed> Slice(size_t number);
  std::vector<Changed> changed_;
  std::optional<ChangedSurroundings> surroundings_;  // none: they stay as they are
};
