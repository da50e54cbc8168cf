/*
 * Builds two JSON objects with usual values, one for an element and one for what a lamp has
 * besides. The first holds real numbers and booleans, such as a mass of 1, while the second writes
 * even its numbers as texts, such as "50".
 */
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

Json UsualLamp() {
  return {{"Nom", "Light"},   {"Type", "PointLight"},  {"Fov", "50"},
          {"Near", "1"},      {"Far", "20"},           {"Color", "#FFFFFF"},
          {"Intensity", "1"}, {"SkyColor", "#ffffff"}, {"GroundColor", "#ffffff"},
          {"Distance", "5"},  {"Decay", "0"},          {"Width", "0"},
          {"Height", "0"},    {"Angle", "1"},          {"Penumbra", "1"}};
}
