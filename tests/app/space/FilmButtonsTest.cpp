/*
 * Builds a film seven metres before the camera on two mobile screens and checks that its Listen
 * control is at least a finger high there.
 */
#include "app/people/pointing/QueltSight.h"
#include "app/space/media/MediaTemplates.h"
#include "engine/interface/canvas/Box.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/RoomScreen.h"

namespace {

struct FilmButtonsTest : RoomScreen {};

TEST_F(FilmButtonsTest, AreAsLargeAsAFingerAcrossTheRoom) {
  constexpr float Away = 7;  // metres
  Enter(DeviceManager::MOBILE);
  for (const auto& [screen, finger] : {std::pair(Vector2{1440, 1080}, 48.0f), {{1600, 720}, 60.0f}}) {
    SCOPED_TRACE(screen.x);
    Screen::Set(screen);
    stage.Frame();
    const Camera& eye = *Camera::Main();
    Node& film = stage.Add("Film");
    film.SetLocalPose(eye.Through(screen / 2).At(Away), eye.node().rotation(), One);
    MediaTemplates::BuildFilm(film);
    stage.Run(0.2);
    Bounds area;
    // The box hangs in the room, so its corners are taken through the camera to get a height that
    // compares with 48 or 60.
    for (const Vector3& corner : film.Find("Listen")->Get<Box>()->Corners()) area.Add(corner);
    EXPECT_GE(QueltSight::OnScreen(eye, area).height, finger);
    DestroyNow(film);
  }
}

}  // namespace
