#pragma once
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;
struct TranningObject;

// Brings back how the things of a scene stood when somebody kept that: what still stands returns to its place, and what
// is gone comes back, as far as one may edit the scene. All of it is one step to undo.
class TrainingModeLoading final : public Component {
 public:
  static inline Only<TrainingModeLoading> Instance;

  static bool IsOffered();  // something is kept, and one may bring it back
  static std::vector<TranningObject> getListOfObjects();
  void OnClickLoadAll();

  void OnCreate() override { Instance = this; }

 private:
  Task<> LoadAll();
  // Its record, where the makers of the space could place it anew; none for kinds that can't be placed.
  static std::shared_ptr<struct IQueltRecord> RecordOf(const TranningObject& saved);
  static Task<bool> SpawnSaved(std::shared_ptr<struct IQueltRecord> record);
  bool loading_ = false;
};
