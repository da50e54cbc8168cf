#pragma once
#include "base/Record.h"

// The movements that a scene's makers have given to one element.
struct TPAnimation {
  std::string SceneId, objectid, objecttype;
  std::vector<Json> animations;
  FIELDS(SceneId, objectid, objecttype, animations)
};
