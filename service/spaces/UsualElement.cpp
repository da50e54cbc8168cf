#include "service/spaces/UsualElement.h"

Json UsualElement() {
  return {{"properties", ""},
          {"haveAnimation", false},
          {"mass", 1},
          {"grabbable", false},
          {"distanceGrabbable", false},
          {"gravity", false},
          {"kinematic", true},
          {"frozenPosition", false},
          {"frozenRotation", false},
          {"isTrigger", false},
          {"isMeshCollider", false},
          {"isMeshVisible", true},
          {"isActive", true},
          {"parent", ""}};
}
