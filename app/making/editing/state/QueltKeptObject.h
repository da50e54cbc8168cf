#pragma once
#include "app/backend/records/SceneDocument.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;

// An element that can be brought back, as its makers have left it.
struct QueltKeptObject {
  std::shared_ptr<IQueltRecord> record;

  const std::string& Id() const { return *record->randomNumber; }
  static std::optional<QueltKeptObject> Of(const RuntimeMadeObject& element);  // none where it has no record
  static Task<Ref<Node>> Restore(QueltKeptObject kept);                        // for everybody; none without a world
  static void Remove(RuntimeMadeObject& element);
  static RuntimeMadeObject* Find(std::string_view id);  // one that stays
};
