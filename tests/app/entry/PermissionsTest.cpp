/*
 * Checks how rights for the open scene are fetched, retried and weighed against device and role. A
 * small web server plays the backend, and the fixture signs in a PC user who is neither admin nor
 * owner. Each resolution raises a counter, which Answered waits for while it runs frames.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/interface/screen/DeviceManager.h"
#include "tests/support/app/SmallWeb.h"

namespace {

struct ScenePermissions : testing::Test {
  std::atomic<int> broken = 0;
  SmallWeb web{[this](const HttpRequest& request) {
    // Each failing answer uses up one of broken, and the test on zero keeps it from going
    // negative. What is left afterwards tells how many requests came.
    if (broken > 0 && broken--) return HttpResponse{.status = 500, .body = "down"};
    const bool may = request.path.ends_with("/12");
    return HttpResponse{.body = may ? R"({"success":true,"data":{"can_edit_scene":true,"can_host":false}})"
                                    : R"({"success":true})"};
  }};
  Stage stage{StartQuelt};
  ScenePermissionService& service = ScenePermissionService::Instance();
  int resolved = 0;

  ScenePermissions() {
    stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::PC; });
    ApiConnection::Instance->Domain = web.Link("");
    UserData::Instance->isLoggedIn = true;
    UserData::Instance->isAdmin = UserData::Instance->isCurrentSceneOwner = false;
    service.OnPermissionsResolved.Listen(&service, [this] { ++resolved; });
  }
  void Ask(int scene) {
    TPSaver::Instance->sceneID = scene;
    service.FetchForCurrentScene();
  }
  // times counts from the start of the test, so a second question waits for 2. Longer frames bring
  // the pauses between attempts to an end in fewer steps.
  bool Answered(int times, double frame = 1.0 / 60) {
    return SmallWeb::Until(stage, [&] { return resolved == times; }, 10, frame);
  }
};

TEST_F(ScenePermissions, AreTheBackendsForTheSceneThatIsOpen) {
  Ask(13);
  Ask(12);  // only the last one counts
  EXPECT_FALSE(service.isLoaded || service.CanEditScene());
  ASSERT_TRUE(Answered(1));
  EXPECT_TRUE(service.CanEditScene());
  EXPECT_FALSE(service.CanEditScenarios() || service.CanHost());
  // The device is weighed when the right is asked for, so no new fetch is needed.
  DeviceManager::Instance->myDevice = DeviceManager::MOBILE;
  EXPECT_FALSE(service.CanEditScene());
  service.allowForMobile = true;
  EXPECT_TRUE(service.CanEditScene());
  // Without a saved scene there is nothing to ask, and the answer is there before any frame runs.
  Ask(TPSaver::NoSavedScene);
  EXPECT_EQ(resolved, 2);
  EXPECT_FALSE(service.CanEditScene());

  UserData::Instance->isAdmin = true;
  Ask(12);
  DeviceManager::Instance->myDevice = DeviceManager::VR;
  // In VR even an admin may not edit the scene, while the other two rights hold although the
  // backend denies can_host.
  EXPECT_FALSE(service.CanEditScene());
  EXPECT_TRUE(service.CanEditScenarios() && service.CanHost());
}

TEST_F(ScenePermissions, AreAskedForAgainWhenTheBackendIsDown) {
  broken = 3;
  Ask(12);
  ASSERT_TRUE(Answered(1, 0.25));
  EXPECT_TRUE(service.CanEditScene());
  broken = 9;
  Ask(12);
  ASSERT_TRUE(Answered(2, 0.25));
  EXPECT_FALSE(service.CanEditScene());
  // 9 - 5 = 4 attempts were made; then the service gives up, resolving without rights.
  EXPECT_EQ(broken, 5);
}

}  // namespace
