#include "app/lab/card/LabCard.h"
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabTarget.h"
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

// The maze of the first laboratory before and after it is solved, its glassware, and its light bench: as somebody sees
// them who comes to a bench and uses a thing there.
PICTURE("optics") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Appear() || !mila.Until([] { return All("laser").size() >= 5; }, 30)) return;
  mila.Run(2);
  Picture::Save(mila.stage, "optics-arrival");

  constexpr Vector3 Maze{-4.65f, 0, -0.75f}, Glass{4.75f, 0, -0.8f}, Bench{-4.6f, 0, 1.5f};
  Stand(mila, Maze, 180);
  Picture::Save(mila.stage, "optics-at-the-maze");
  // Of a kind, the one that is nearest to a place.
  const auto use = [&](const char* name, Vector3 feet, float heading, const char* kind, Vector3 place) {
    Stand(mila, feet, heading);
    const std::vector<LabObject*> all = All(kind);
    LabCard::Open(**std::ranges::min_element(
        all, {}, [&](const LabObject* one) { return Distance(one->node().position(), place); }));
    mila.Run(2);
    Picture::Save(mila.stage, std::string("optics-") + name);
    LabCard::CloseCard();
    mila.Run(1.5);
  };
  use("maze", Maze, 180, "mirror", Maze);
  Picture::Save(mila.stage, "optics-afterwards");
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
  use("maze-solved", Maze, 180, "mirror", Maze);
  use("chemistry", Glass, 180, "bottle", Glass);
  use("bench", Bench, 0, "laser", Bench + Right * 0.5f);
  use("half-disc", Bench - Right * 1.1f, 0, "refractor", Bench - Right * 1.1f);
  use("prism", Bench + Right * 0.15f, 0, "refractor", Bench + Right * 0.15f);
}
