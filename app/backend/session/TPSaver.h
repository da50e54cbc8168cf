#pragma once
#include <algorithm>

#include "base/Only.h"
#include "engine/scene/Component.h"

// Which scene was chosen, and of which space.
class TPSaver final : public Component {
 public:
  static constexpr int NoSavedScene = -55;  // of a ready-made space that keeps none
  static constexpr int TourRoom = -77;      // in which the tour through a room takes place
  static inline Only<TPSaver> Instance;

  int sceneID = -1, tpId = -1;
  std::string sceneToLoadAfterLoading;
  static int SceneId() { return Instance ? std::max(Instance->sceneID, 0) : 0; }  // that is saved; 0 for any other
  void OnCreate() override;
};
