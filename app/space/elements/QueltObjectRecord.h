#pragma once
#include "app/backend/records/SceneDocument.h"
#include "base/Math.h"

class RuntimeMadeObject;

// The records of elements as they stand now, with all that was changed since they were saved.
class QueltObjectRecord {
 public:
  static std::shared_ptr<IQueltRecord> Capture(const RuntimeMadeObject& element);  // none where it has no record
  static std::shared_ptr<IQueltRecord> ForCopy(const RuntimeMadeObject& element, Vector3 place);

 private:
  static void FillLive(const RuntimeMadeObject& element, IQueltRecord& record);
};
