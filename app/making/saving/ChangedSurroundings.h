#pragma once
#include <optional>

#include "app/backend/records/SceneDocument.h"
#include "base/Object.h"

class RuntimeMadeObject;

// The place in which a space plays, where the makers of the space have moved or removed it. It is kept with the space
// itself, not among its elements.
struct ChangedSurroundings {
  static constexpr const char* Removed = "surroundings";  // for the room, whatever number they had

  Ref<RuntimeMadeObject> element;  // none where they were removed
  EnvironementTransform now;
  std::shared_ptr<IQueltRecord> saved;  // as an element's

  static std::optional<ChangedSurroundings> Of(const EnvironementTransform& saved);  // none where nothing changed
};
