/*
 * Sets up a bench in the studio with a camera before it, for pictures of things that stand on it.
 * Come has to succeed first, since it enters the studio and makes the eye that Look moves. Places
 * are measured from the top of the bench: Put, Glass and Look add High to them.
 */
#pragma once
#include "app/lab/glass/LabContainer.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// A bench in the studio, and an eye before it.
struct LabTable {
  static constexpr float High = 0.9f;
  Visitor mila;
  Ref<Camera> eye;

  bool Come() {
    Picture::SetSize({1280, 720});
    if (!mila.EnterStudio() || !mila.Appear()) return false;
    PlayerMovement::Stand({5.2f, 0.05f, 0.4f}, 90);  // out of reach, or prompts would hang over the table
    // Lowered by High, which Put adds again: the bench itself stands at height 0.
    Put("bench", -Up * High);
    eye = mila.stage.Add("Eye").Add<Camera>([](Camera& camera) {
      camera.depth = 10;
      camera.near = 0.02f;
      camera.fieldOfView = 36;
    });
    return true;
  }
  Node& Put(std::string_view kind, Vector3 place) {
    auto made = PrefabPhotonSpawnManager::Place(Quelt::Interactables::LabKinds::Get(kind)->prefab, std::string(kind),
                                                {place + Up * High, {}, One});
    mila.Until([&] { return made.Done(); });
    // Set once more when it is made, so that it stands exactly where the caller asked.
    made.Result()->node().SetPosition(place + Up * High);
    return made.Result()->node();
  }
  // Only for kinds whose node has a LabContainer.
  Quelt::Interactables::LabContainer& Glass(const char* kind, Vector3 place, const char* substance, double ml) {
    auto& glass = *Put(kind, place).Get<Quelt::Interactables::LabContainer>();
    glass.Fill(substance, ml);
    return glass;
  }
  void Look(Vector3 from, float down) {
    eye->node().SetLocalPose(from + Up * High, Quaternion::Around(Right, down), One);
  }
  void Save(const char* file, double after = 1) {
    mila.Run(after);
    Frames::Picture().SavePng(Picture::Path(file));
  }
};
