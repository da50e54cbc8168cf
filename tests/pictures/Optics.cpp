#include "app/lab/card/LabCard.h"
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabTarget.h"
#include "app/people/moving/CameraManager.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;

namespace {

std::vector<LabObject*> All(const char* kind) {
  std::vector<LabObject*> found;
  LabObject::OfKind(kind, found);
  return found;
}

}  // namespace

// The maze of the first laboratory before and after it is solved, its glassware, and its light bench.
PICTURE("optics") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Appear() || !mila.Until([] { return All("laser").size() >= 5; }, 30)) return;
  mila.Run(2);
  Picture::Save(mila.stage, "optics-arrival");

  // While the card of a mirror is open, one sees where its light goes.
  Stand(mila, {-4.65f, 0, -0.75f}, 180);
  Picture::Save(mila.stage, "optics-at-the-maze");
  LabCard::Open(*All("mirror").front());
  mila.Run(2);
  Picture::Save(mila.stage, "optics-card");
  LabCard::CloseCard();
  mila.Run(1.5);
  Picture::Save(mila.stage, "optics-afterwards");

  // Who works at a bench stands right before it, and looks down at it with their own eyes.
  CameraManager::Instance->switchCamera();
  const auto look = [&](const char* name, Vector3 feet, float heading, float down) {
    Stand(mila, feet, heading);
    CameraOrbit::Current()->yDeg = down;
    mila.Run(1.5);
    Picture::Save(mila.stage, std::string("optics-") + name);
  };
  constexpr Vector3 Maze{-4.65f, 0, -0.8f}, Glass{4.75f, 0, -0.8f}, Bench{-4.6f, 0, 1.5f};
  look("maze", Maze, 180, 32);
  // The three mirrors stand in the order in which light meets them.
  std::vector<LabObject*> mirrors;
  for (LabObject* mirror : All("mirror")) {
    if (mirror->Movement() == Movements::Rotate) mirrors.push_back(mirror);
  }
  const float angles[]{45, 45, -45};
  for (size_t i = 0; i < mirrors.size() && i < 3; ++i) {
    mirrors[i]->Force("angle", angles[i]);
    mirrors[i]->Force("angles", true);
  }
  mila.Run(3);
  for (LabObject* target : All("target")) std::printf("  %d hits\n", target->node().Get<LabTarget>()->Hits());
  look("maze-solved", Maze, 180, 32);
  look("chemistry", Glass, 180, 32);
  look("bench", Bench, 0, 30);
  look("half-disc", Bench - Right * 1.1f, 0, 38);
  look("prism", Bench + Right * 0.15f, 0, 38);
}
