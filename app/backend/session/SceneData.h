#pragma once
#include "base/Only.h"
#include "engine/scene/Component.h"

// The scene that is being entered: read on the way there, and in the room.
class SceneData final : public Component {
 public:
  static constexpr std::string_view Together = "together", Solo = "solo";
  static inline Only<SceneData> instance;

  std::string tpName, sceneName;
  std::string modeName;  // such as "Trainning Mode", which others compare as it is written
  std::string SceneToLoadName, RoomToJoinName;
  bool isDLC = false;   // a ready-made space whose scene opens over the general one
  int spaceApiId = -1;  // of a ready-made space
  std::string roomMode{Together};

  void Entering(int spaceId, std::string_view mode);
  void OnCreate() override;
};

// One destination of a change of space from within a room.
struct SceneDataModel {
  int tpid = 0, sceneid = 0;
  std::string tpName, sceneName, modeName, SceneToLoadName, RoomToJoinName;
};
