#pragma once
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

// Several changes that belong together. What parts show follows once all of them are made, when the outermost batch
// ends.
class LabBatch {
 public:
  LabBatch();
  ~LabBatch();
  LabBatch(const LabBatch&) = delete;
  static LabBatch* Now() { return now_.Get(); }

  void Replace(LabObject& lab, Json live);
  void Undo();
  // For everybody, in one message, with other values of the room.
  void Send(RoomTable others = {});

 private:
  struct Changed {
    Ref<LabObject> lab;
    Json before;
  };
  void Append(std::vector<Changed>& changes);
  static inline PerRun<LabBatch*> now_{nullptr};
  LabBatch* outer_;
  std::vector<Changed> changed_;
};

}  // namespace Quelt::Interactables
