#include "app/lab/card/LabCard.h"
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabTarget.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/pointing/QueltViewer.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;

namespace {

struct Shot {
  const char* name;
  Vector3 eye, target, up;
  float angle;
};

std::vector<LabObject*> All(const char* kind) {
  std::vector<LabObject*> found;
  LabObject::OfKind(kind, found);
  return found;
}

}  // namespace

// The light bench of the first laboratory, and the maze once it is solved: from above, with their angles.
PICTURE("optics") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Until([] { return All("laser").size() >= 5; }, 30)) return;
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

  // Labels turn to whoever looks: so these are seen with the player's own eyes.
  CameraManager::Instance->DisableCameraOrbits(true);
  ::Camera& eye = *QueltViewer::Camera();
  const auto show = [&](const Shot& view) {
    eye.node().SetPosition(view.eye);
    eye.node().SetRotation(Quaternion::Looking(view.target - view.eye, view.up));
    eye.fieldOfView = view.angle;
    mila.Run(0.3);
    Picture::Save(mila.stage, std::string("optics-") + view.name);
  };
  const Vector3 maze{-4.65f, 0.9f, -1.75f}, bench{-4.6f, 0.9f, 2.35f};
  show({"maze", maze + Vector3{0, 1, 1.1f}, maze, Up, 55});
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
  show({"maze-solved", maze + Vector3{0, 1, 1.1f}, maze, Up, 55});
  show({"maze-above", maze + Vector3{0, 1.2f, 0}, maze, -Forward, 62});
  const Vector3 glass{4.65f, 0.9f, -1.75f};
  show({"chemistry", glass + Vector3{0.1f, 0.75f, 1.2f}, glass, Up, 60});
  show({"bench", bench + Vector3{-0.3f, 0.9f, -1.2f}, bench, Up, 60});
  show({"half-disc", bench + Vector3{-1.1f, 0.95f, -0.05f}, bench + Vector3{-1.1f, 0, 0}, Forward, 50});
  show({"prism", bench + Vector3{0.15f, 1.1f, 0}, bench + Vector3{0.15f, 0, 0.05f}, Forward, 55});
}
