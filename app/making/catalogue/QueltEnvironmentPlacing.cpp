/*
 * Places a room or landscape so that its arrival spot lies where the player stands. Boot hooks
 * this into TileSpawner, where tiles that are no environments get an empty answer. Place works out
 * a turn and an origin from the arrival data and the view, spawns the content at its own size and
 * starts StandOn. That task looks each frame, for up to a minute, for the new floor under the
 * player, then lifts them onto it and moves a flying edit camera there.
 */
#include "app/making/catalogue/QueltEnvironmentPlacing.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/making/catalogue/QueltObjectLibrary.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/library/preview/QueltEnvironmentViews.h"
#include "app/making/toolbox/QueltSpawnSizing.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/AlongGround.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

bool QueltEnvironmentPlacing::Is(const ToolBoxBTN& tile) {
  const auto* model = std::get_if<EnvironementObject>(&tile.data);
  return model && Quelt::Library::QueltObjectLibrary::IsEnvironment(*model);
}

void QueltEnvironmentPlacing::Boot() {
  TileSpawner::surround = [](const ToolBoxBTN& tile) { return Is(tile) ? std::optional(Place(tile)) : std::nullopt; };
}

Task<Ref<RuntimeMadeObject>> QueltEnvironmentPlacing::Place(ToolBoxBTN tile) {
  const PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  if (!player) co_return nullptr;
  CacheSystem* files = CacheSystem::Instance.Get();
  const auto arrival = QueltEnvironmentViews::ArrivalOf(files ? files->isFileExists(tile.link) : "")
                           .value_or(QueltEnvironmentViews::Arrival());
  const Node* eye = QueltViewer::Eye();
  const Vector3 ahead = eye ? eye->forward() : player->node().forward();
  // Degrees around the vertical: 0 along z, 90 along x. A view at 100 degrees and an arrival at 0
  // give 100 / 90, rounded to 1, thus a turn of 90.
  auto heading = [](Vector3 way) { return std::atan2(way.x, way.z) * ToDegrees; };
  // In quarter turns: walls stay in line with what stands there already.
  const Quaternion turn = Quaternion::Around(Up, std::nearbyint((heading(ahead) - heading(arrival.forward)) / 90) * 90);
  // Shifts the origin so that the turned arrival spot lands on the player: unturned, with the spot
  // at x 2 and the player at x 10, it is x 8.
  const Vector3 origin = player->node().position() - turn * AlongGround(arrival.position) + Up * Lift;
  Ref<RuntimeMadeObject> placed = co_await TileSpawner::SpawnGameObject(
      std::move(tile), {.pose = Quelt::Editing::EditPose{origin, turn, One}, .size = QueltSpawnSizing::KeepSize});
  if (!placed) co_return placed;
  {
    const QueltEditRecorder::Quietly partOfPlacingIt;
    placed->Tell("RPC_Set_Object_Trigger", false);  // new things let people through, floors don't
  }
  StandOn(placed, turn * HeadingOf(arrival.forward)).Forget();
  co_return placed;
}

// People below the new floor are lifted onto it. Who flies while they edit looks from there: behind their person, they
// would see a wall from outside.
Task<> QueltEnvironmentPlacing::StandOn(Ref<RuntimeMadeObject> placed, Vector3 ahead) {
  constexpr double Patience = 60;  // seconds
  constexpr float Eyes = 1.6f;     // metres
  for (const double until = Clock::RealTime() + Patience; placed && Clock::RealTime() < until;) {
    PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
    PlayerMovement* legs = PlayerMovement::Instance();
    if (!player || !legs) co_return;
    Physics::Hit floor;
    const Vector3 feet = player->node().position();
    // The ray starts 1.4 above the feet and is 3 long, so it finds floors down to 1.6 below them.
    // A hit on anything other than the placed element doesn't count.
    if (Physics::Cast({feet + Up * 1.4f, -Up}, floor, 3, {.triggers = Physics::Filter::Pass}) &&
        floor.collider->node().IsBelow(placed->node())) {
      // A floor at or below the feet moves nobody. One at 0.15 above puts them at 0.2.
      if (floor.point.y > feet.y + 0.01f) legs->changeMyPosition(floor.point + Up * 0.05f);
      if (!QueltEditPresenter::IsEditing()) co_return;
      Quelt::Editing::EditCameraDriver& view = QueltEditPresenter::Instance->CameraDriver();
      if (view.Mode() == Quelt::Editing::EditCameraMode::Fly)
        view.GoTo(floor.point + Up * Eyes, Quaternion::Looking(ahead));
      co_return;
    }
    co_await NextFrame();
  }
}
