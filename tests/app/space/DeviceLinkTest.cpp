// Things that stand where a real device says.
#include "app/Start.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/TPSaver.h"
#include "app/space/elements/DeviceLink.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/SmallWeb.h"

namespace {

TEST(DeviceLink, FollowsTheDeviceUntilThereIsNone) {
  std::atomic<int> answers = 0;
  SmallWeb web([&](const HttpRequest&) {
    // The first answer names two places, and the height of 2.5 shows that the first entry is taken
    // and not the 7. From the third request on, the answer stays an empty list.
    const char* said[]{R"([{"PositionY":2.5,"RotationY":90},{"PositionY":7}])", R"([{"PositionX":1}])", "[]"};
    return HttpResponse{.type = "application/json", .body = said[std::min(answers++, 2)]};
  });
  // Made after the web, so it is destroyed before it, and the web is still there while the stage
  // shuts down.
  Stage stage{StartQuelt};
  ApiConnection::Instance->Domain = web.Link("");
  if (!TPSaver::Instance) stage.Add("Saver").Add<TPSaver>();
  Node& drone = stage.Add("Drone");
  drone.SetPosition({3, 0, 4});
  drone.Add<RuntimeMadeObject>().objectApiID = "12";
  std::string heard;
  DeviceLink& link = drone.Need<DeviceLink>();
  link.Changed.Listen(Action<bool>([&](bool on) { heard += on ? "on " : "off "; }));
  link.Switch(true);
  // A second switch must not announce itself, or the text at the end would hold "on " twice.
  link.Switch(true);  // it runs already
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return drone.position().y == 2.5f; }));
  EXPECT_EQ(drone.position(), (Vector3{3, 2.5f, 4})) << "what it doesn't say stays";
  EXPECT_NEAR(drone.rotation().ToEuler().y, 90, 0.01f);
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return drone.position().x == 1; }));
  // An empty list ends the link by itself. As the text below shows, listeners don't hear "off "
  // for that.
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return !link.on(); }));
  EXPECT_EQ(heard, "on ");
}

}  // namespace
