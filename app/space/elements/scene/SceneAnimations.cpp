// The movements of a world's elements.
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Log.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltToasts;
using Quelt::UI::ToastKind;

namespace {

// After a line that was down for a moment, things don't stand still for the whole visit.
Task<> FetchLater(Ref<SceneMaker> maker, TPAnimation question, Action<> read) {
  // Waits 10, 20, 40 and then 80 seconds each time, with no limit on the attempts.
  for (float pause = 10;; pause = std::min(pause * 2, 80.0f)) {
    co_await RealSeconds(pause);
    // The world may have been left during any wait, so the reference is tested again after each
    // one before it is used.
    if (!maker) co_return;
    const Reading<std::vector<TPAnimation>> reply =
        co_await QueltCreatorApi::Post<std::vector<TPAnimation>>("/animations/get2", question);
    // With an expired login the attempts end quietly, and the animations stay marked as missing.
    if (!reply && ApiConnection::LooksExpired(reply.why)) co_return;
    if (!reply) continue;
    while (maker && !maker->AllStands()) co_await RealSeconds(1);
    if (!maker) co_return;
    // Listeners look for the elements that the animations belong to, so this waits until all of
    // them stand. Only then does read() clear the mark.
    SceneMaker::AnimationsRead.Get()(*reply);
    read();
    co_return;
  }
}

}  // namespace

// All at once, while the elements are placed.
Task<> SceneMaker::FetchSceneAnimations() {
  constexpr int Attempts = 3;
  TPSaver* chosen = TPSaver::Instance.Get();
  UserData* user = UserData::Instance.Get();
  // Without a saved scene nothing is fetched, and nothing is marked as missing.
  if (!user || !chosen || chosen->sceneID <= 0) co_return;
  TPAnimation question{.SceneId = std::to_string(chosen->sceneID)};
  for (int attempt = 1; attempt <= Attempts; ++attempt) {
    Reading<std::vector<TPAnimation>> reply =
        co_await QueltCreatorApi::Post<std::vector<TPAnimation>>("/animations/get2", question);
    // Tested before any member is touched, as the maker may have ended while the request was under
    // way.
    if (Ended()) co_return;
    if (reply) {
      bulkSceneAnimations = std::move(*reply);
      co_return;
    }
    Log::Error("[ANIM-BULK] /animations/get2 attempt " + std::to_string(attempt) + "/" + std::to_string(Attempts) +
               " failed: " + reply.why);
    if (ApiConnection::LooksExpired(reply.why)) co_return QueltPhotonAuth::LoginExpired();
    // Pauses 1 second after the first failure and 2 after the second; the third goes straight on
    // to the warning.
    if (attempt < Attempts) co_await Seconds(static_cast<float>(attempt));
  }
  Log::Warning("[ANIM-BULK] Could not load the scene's animations; the room opens without them.");
  QueltToasts::ShowKey("world.animations.skipped", ToastKind::Warning, 6);
  animationsMissing = true;
  // Forget lets this method return now, while the later attempts run beside it.
  FetchLater(Ref<SceneMaker>(this), question, {this, [this] { animationsMissing = false; }}).Forget();
}
