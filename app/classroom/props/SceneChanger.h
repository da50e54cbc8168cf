#pragma once
#include "app/backend/session/SceneData.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/people/pointing/QueltInteractable.h"
#include "rooms/RoomView.h"

// A door in a ready-made space that leads into the others: for oneself, or for everybody in the room.
class SceneChanger final : public Component {
 public:
  static constexpr std::string_view Call = "LoadLearningSpace";
  static constexpr double CallCounts = 60;       // seconds: who comes later stays
  static constexpr float OthersFollowAfter = 3;  // seconds
  static constexpr float AskAgainAfter = 10;     // seconds, if the spaces couldn't be read
  std::vector<SceneDataModel> scenesData;        // where it leads

  static void AddDoors(Node& room, std::string space);  // where its plan has them
  void LoadSceneForAll(int destination);
  void LoadSceneForMe(int destination) { Go(scenesData[static_cast<size_t>(destination)], 0).Forget(); }

  void OnCreate() override;

 private:
  struct Called {
    std::string to;
    double at;  // seconds of the room's clock
    bool mine;
  };
  Task<> Place(std::string space);
  void AskForSpaces();
  Task<> AskAgain();
  void Follow(const Called& call);
  static bool MayLeadAll();
  void LoadLearningSpace(const std::string& tpName, const std::string& sceneName, const std::string& modeName,
                         const std::string& sceneToLoadName, const std::string& roomToJoinName, int32_t tpid,
                         int32_t sceneid, int32_t view, const SentBy& by);
  Task<> Go(SceneDataModel to, float delay);
  void FindDestinations();
  bool MayGo() const { return !scenesData.empty() && !going_; }
  void Ask();
  Own<Quelt::Creator::CreatorModal> question_;
  std::vector<Called> early_;  // before it was known where this leads
  bool going_ = false, known_ = false;
};
