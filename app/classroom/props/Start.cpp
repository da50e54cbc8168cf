#include "app/classroom/props/SceneChanger.h"
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/room/QueltToolsPanel.h"
#include "app/room/WorldScene.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartClassroomProps(Start& start) {
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      const std::vector<std::string> readyMade = FurnishedSpace::Names();
      if (std::ranges::find(readyMade, scene.name) == readyMade.end()) return;
      SceneChanger::AddDoors(scene.Add("SceneChanger"), scene.name);
      webViewPhotonReciever::AddScreens(scene.Add("WebScreens"), scene.name);
    });
  });
  start.Loaded([] {
    QueltToolsPanel::Add({"WebPage", "language", "web.tool", Action<>([] {
                            if (auto* pages = webViewPhotonReciever::Instance.Get()) pages->ShowCurrentWebView();
                          }),
                          [] { return webViewPhotonReciever::Instance.Get() != nullptr; }});
  });
}
