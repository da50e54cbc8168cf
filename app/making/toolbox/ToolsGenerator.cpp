#include "app/making/toolbox/ToolsGenerator.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/TPSaver.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/space/elements/SceneMaker.h"
#include "base/Log.h"
#include "engine/scene/Waits.h"

void ToolsGenerator::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

void ToolsGenerator::OnStart() {
  if (SceneMaker* maker = SceneMaker::Instance.Get()) maker->ToolFound.Listen(this, &ToolsGenerator::GenerateUI);
  LoadObjects();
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
