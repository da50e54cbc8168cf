#pragma once
#include "app/backend/records/Replies.h"
#include "base/Object.h"
#include "engine/interface/graphics/Sprite.h"

// A ready-made space as the backend lists it.
struct QueltSpaceApiEntry {
  static constexpr int ActiveState = 1;
  int id = 0;
  std::optional<int> sceneId;  // the saved scene with what people have placed in it
  std::string sceneName, sceneObjectName, image;
  int isQuest = 0, isRift = 0, isMobile = 0, isPc = 0;  // 1: yes
  std::string link;
  int etat = 0;
  FIELDS(id, sceneId, sceneName, sceneObjectName, image, isQuest, Named("isRiff", isRift), isMobile, isPc, link, etat)
  bool IsActive() const { return etat == ActiveState; }
};

// A ready-made space that has to be downloaded, with where its content lies for each kind of device.
struct QueltSpaceDLC {
  int id = 0, creator = 0;
  std::string title, description, image, adrUrlPc, adrUrlMobile, adrUrlVr;
  int beta = 0;
  std::optional<int> state, etat;
  std::string createdAt, sceneName;
  FIELDS(id, creator, title, description, image, adrUrlPc, adrUrlMobile, adrUrlVr, beta, state, etat, createdAt,
         sceneName)
  bool IsActive() const { return etat.value_or(state.value_or(1)) == 1; }
};

// A ready-made space.
class QueltSpaceScene final : public Object {
 public:
  std::string queltSceneName;        // also what its content and its rooms are called
  std::string queltSceneObjectName;  // the scene to load
  Own<Sprite> queltImage;            // its picture, once somebody has loaded it
  bool isQuest = true, isRift = true, isPC = true, isMobile = true;
  std::vector<std::string> AdditionalKeys;
  bool isDlc = false;
  std::optional<QueltSpaceDLC> dlcData;
  int apiId = -1, sceneId = -1;
  std::string imageUrl, shareLink;

  QueltSpaceScene() = default;
  explicit QueltSpaceScene(const QueltSpaceApiEntry& entry);
  std::string Title() const;                   // its name for people, in today's language if it came with the program
  bool IsCalled(std::string_view name) const;  // in any language
  bool HasSavedScene() const { return sceneId > 0; }
  void UseItsScene() const;  // as the one that is entered
};

// Which devices can run a ready-made space.
class QueltSpacePlatform {
 public:
  static bool Supports(const QueltSpaceScene* space);  // this device
  static bool SupportsThisHeadset(const QueltSpaceScene& space);
  static bool SupportsAnyHeadset(const QueltSpaceScene* space) { return space && (space->isQuest || space->isRift); }
};
