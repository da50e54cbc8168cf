#pragma once
#include "app/backend/records/Spaces.h"
#include "app/interface/kit/QueltChatWords.h"
#include "engine/interface/controls/Control.h"

class TPSLoader;

// Says which space a row of a list stands for.
class TPDefiner final : public Component {
 public:
  std::optional<SimpleTP> myTp;
  Ref<Label> tpName;
  std::string imageLink;

  void initMyRoom(const SimpleTP& space) {
    myTp = space;
    imageLink = space.Image;
    Quelt::UI::QueltChatWords::Typed(tpName.Get(), space.Titre);
  }
};

// Says which scene a row stands for, and which list shows it.
class TPSceneDefiner final : public Component {
 public:
  std::optional<TPScene> myScene;
  Ref<Label> sceneName;
  std::string imageLink;
  Ref<Button> startBtn;  // in the list's details
  Ref<TPSLoader> tpsloader;

  void initMyRoom(const TPScene& scene) {
    myScene = scene;
    imageLink = scene.Image.value_or("");
    Quelt::UI::QueltChatWords::Typed(sceneName.Get(), scene.Titre.value_or(""));
  }
};
