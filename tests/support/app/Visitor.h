#pragma once
#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/backend/records/Spaces.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/ServiceProcess.h"

// The whole program beside a service of its own that holds the first run's people and spaces. Mila, Jonas, or somebody
// who has just registered, is signed in and at home. Tests can add entrances of their own, without a look.
class Visitor {
 public:
  explicit Visitor(const std::string& name = "mila");

  bool Until(const std::function<bool()>& holds, double seconds = 60);  // false when that takes too long
  void Run(double seconds);                                             // while the service and workers go on
  TPScene FindScene(std::string_view title);                            // of the space that all first runs have
  RoomJoinPhoton& Row(const TPScene& scene);
  bool Accept(const std::function<bool()>& holds);  // the same, and whatever is asked is allowed
  bool EnterStudio() {
    Row(FindScene("Morning in the studio")).startOnlineDirectly();
    return Arrive();
  }
  void PressPencil(double wait = 1) {  // to edit, or to play again
    stage.Click("ToolRail/Edit");
    Run(wait);
  }
  bool EditStudio(Vector2 screen) {  // on one of this size
    Screen::Set(screen);
    if (!EnterStudio()) return false;
    Run(1);
    PressPencil();
    return true;
  }
  void PressInTool(const std::string& tool, const std::string& button) {
    for (const std::string& next : {std::string("ToolRail/Creator_tools"), tool, button}) {
      Run(0.5);
      stage.Click(next);
    }
  }
  bool EnterReadyMade(const std::string& space);  // such as "Studio"
  bool Arrive() {
    return Accept([this] { return In("GeneralScene"); });
  }
  bool Appear();                                       // as an avatar
  void AddThing(const std::string& tile, Vector2 to);  // from the toolbox to where this pixel shows
  bool GoHome();
  bool In(std::string_view scene) const;  // seen, not only loaded

  static ServiceProcess& Service();                      // all visitors of a program share it
  static inline std::optional<Online::Place> Elsewhere;  // instead: the service of another program

  struct Backend {
    Backend();
  } backend;
  Stage stage;
  double longestFrame = 0;  // seconds

 private:
  void Frame();
  double last_ = 0;
};
