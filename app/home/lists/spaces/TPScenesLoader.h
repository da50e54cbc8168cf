#pragma once
#include "app/home/lists/spaces/TPDefiner.h"
#include "base/Task.h"

// A row of the list of spaces. One tap describes its space; a second one opens it, which shows its scenes. A protected
// space asks for its password first.
class TPScenesLoader final : public Component {
 public:
  static constexpr float DoubleTap = 0.4f;  // seconds within which the second tap counts
  Ref<Node> uiElementPrefab;                // the row of a scene
  Ref<Node> spawnContent;
  Ref<TPDefiner> definer;
  Ref<TPSLoader> tpsLoader;
  Ref<Node> openLock, closedLock;
  int clicks = 0;
  bool started = false;  // opens its space already
  bool isRoomPass = false;

  void Bind(TPSLoader* list);
  void setRoomLocked(bool locked);
  void onClickScenes();
  void startDirectly();
  void GetNMaps();  // shows the scenes
  void confirmPass(std::string password, Action<bool> answered);

  static std::string FormatDate(std::string_view text);  // as people read it; empty for what is no date
  static std::string RemoveHtmlTags(std::string_view text);
  void OnStart() override;

 private:
  void Describe();
  Task<> ResetClicks(int turn);
  Task<> AskForScenes(SimpleTP space, int request);
  Task<> OfferWayBack(int request);
  Task<> Check(std::string password, std::string space, Action<bool> answered);
  void Show(const SimpleTP& space, const std::vector<TPScene>& scenes);
  Live<int> turn_;  // of the last tap
};
