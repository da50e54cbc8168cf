#pragma once
#include "app/making/saving/SceneRecords.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;

// One save, from what is changed to what the backend has taken.
struct SaveJob {
  static constexpr size_t BatchSize = 30;
  int scene = 0;
  bool automatically = false;
  SceneRecords known;  // what is saved, as far as we have heard

  void Gather();  // what differs from that
  size_t Batches() const;
  Json Batch(size_t number) const;
  void Keep(size_t number, const TP& stored);  // the backend has it
  TP Deletions();                              // saved elements that were removed, by their ids alone
  std::set<std::string> gone;

  bool good = false;  // all of it is saved
  bool lost = false;  // what is left would fail as well
  std::string why;    // a key; empty where only some of it failed
  size_t saved = 0;   // batches

 private:
  struct Changed {
    Ref<RuntimeMadeObject> element;
    std::unique_ptr<IQueltRecord> record;
  };
  void GatherSurroundings();
  std::span<const Changed> Slice(size_t number) const;
  std::vector<Changed> changed_;
  std::optional<EnvironementTransform> surroundings_;  // none: they stay as they are
};
