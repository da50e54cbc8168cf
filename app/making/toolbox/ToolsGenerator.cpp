#include "app/making/toolbox/ToolsGenerator.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/TPSaver.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/network/BundleSpawner.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/space/elements/SavedElements.h"
#include "app/space/elements/SceneMaker.h"
#include "base/Log.h"
#include "engine/scene/Waits.h"

void ToolsGenerator::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

void ToolsGenerator::LoadObjects() { Run(Load()); }

Routine ToolsGenerator::Load() {
  Ref<SceneMaker> maker = SceneMaker::Instance.Get();
  TPSaver* chosen = TPSaver::Instance.Get();
  if (!maker) co_return;
  if (!chosen || chosen->sceneID <= 0) co_return maker->UseNoDetails();
  for (;;) {
    Reading<TP> details = co_await maker->GetSceneDetailsComplete(chosen->sceneID);
    if (!maker) co_return;
    if (details) {
      if (details->idTp.value_or("").empty()) co_return maker->UseNoDetails();
      co_return maker->UseDetails(std::move(*details));
    }
    Log::Error("[ToolsGenerator] " + details.why);
    if (ApiConnection::LooksExpired(details.why)) co_return QueltPhotonAuth::LoginExpired();
    co_await RealSeconds(std::min(std::ldexp(1.0f, getDataFailures++), 8.0f));
  }
}

// ---- the place in which it plays

Task<> ToolsGenerator::SpawnEnvironmentIfMissing(EnvironementTransform wanted) {
  constexpr size_t Ending = 36;  // behind the key, in the path of what was made of it
  const std::string key = wanted.identifier.value_or("");
  auto isOfIt = [&](BundleObjectTag* tag) {
    return tag->contentPath.size() == key.size() + Ending && tag->contentPath.starts_with(key);
  };
  BundleSpawner* spawner = BundleSpawner::Instance.Get();
  if (key.empty() || !spawner || std::ranges::any_of(BundleObjectTag::All(), isOfIt)) co_return;
  auto number = [](const std::optional<std::string>& text) { return SavedElement::toFloat(text); };
  Quaternion rotation =
      Quaternion::Euler({number(wanted.rotationX), number(wanted.rotationY), number(wanted.rotationZ)});
  RoomList data{false, true, false, false, true};
  Ref<Node> made = co_await spawner->SpawnObject(
      key, {number(wanted.positionX), number(wanted.positionY), number(wanted.positionZ)}, rotation, std::move(data));
  QueltEntryClock::Note("room environment " + key + (made ? " placed" : " failed to load"));
  if (!made)
    co_return Log::Error("[ToolsGenerator] SpawnObject returned null for '" + key + "'; skipping this object.");
  TPDocument record;
  record.isUnityEnvironement = true;
  record.Description = record.Titre = key;
  record.Type = "UnityObject";
  record.Added = "1";
  record.randomNumber = IQueltRecord::NewRandomNumber();
  record.PositionX = wanted.positionX;
  record.PositionY = wanted.positionY;
  record.PositionZ = wanted.positionZ;
  record.RotationX = wanted.rotationX;
  record.RotationY = wanted.rotationY;
  record.RotationZ = wanted.rotationZ;
  record.ScaleX = wanted.scaleX;
  record.ScaleY = wanted.scaleY;
  record.ScaleZ = wanted.scaleZ;
  record.gravity = record.isTrigger = false;
  RoomView& view = made->Get<NetView>()->view();
  view.Call(CallTo::EveryoneInOrderKept, "RPC_Photon_Props_and_spawn", key, std::string(), std::string("UnityObject"),
            Record::Write(record));
}
