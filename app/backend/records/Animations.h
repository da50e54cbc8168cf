#pragma once
#include "base/data/Record.h"

// The movements that a scene's makers have given to one element.
struct TPAnimation {
  std::optional<std::string> SceneId,
      objectid;                           // the element by its number in the room; none to ask for all of a scene
  std::optional<std::string> objecttype;  // "DOC", "CAM", "TEXT", "LIG", "CHARACTER" or "ENV"
  std::vector<Json> animations;
  FIELDS(SceneId, objectid, objecttype, animations)
};

struct TPAnimationResult {
  bool success = false;
  std::string message;
  FIELDS(success, message)
};
