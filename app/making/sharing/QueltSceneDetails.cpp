/*
 * Fetches the details of a scene and turns the reply into a record, or into nothing if it is
 * unusable. Ask puts the password question whenever the backend says that the scene is locked, and
 * fetches again once the password has passed. Get makes the same request a single time and never
 * asks.
 */
#include "app/making/sharing/QueltSceneDetails.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "base/Log.h"
#include "engine/scene/Waits.h"

using Quelt::Approval::QueltSceneVisibility;
using Quelt::UI::QueltPopup, Quelt::UI::QueltPrompt;

namespace {

struct Wanted {
  int Id = 0;
  FIELDS(Id)
};

// The question may go without an answer: when they sign out, or another one takes its place.
Task<bool> Unlocked(int scene, QueltSceneDetails::Still wanted) {
  if (QueltPopup::IsBusy()) QueltPopup::Close();  // it would lie over the question
  auto passed = std::make_shared<bool>(false);
  QueltSceneVisibility::AskPassword(std::to_string(scene), "", "", Action<>([passed] { *passed = true; }), {});
  // Followed by reference, so the loop ends however the prompt goes away; only the callback sets
  // passed, and any other end counts as a refusal.
  const Ref<QueltPrompt> question(QueltPrompt::Current());
  while (question) {
    if (wanted && !wanted()) QueltPrompt::Close();
    co_await NextFrame();
  }
  co_return *passed;
}

Task<QueltCreatorApi::Answer> Fetch(int scene) {
  return QueltCreatorApi::Ask("/scenes/details_mini", Record::Write(Wanted{scene}));
}

std::optional<TPMinified> Read(const QueltCreatorApi::Raw& answer) {
  if (answer.status != 200) {
    Log::Warning("[QueltSceneDetails] details_mini failed: " + std::to_string(answer.status) + " " +
                 (answer.error.empty() ? answer.body : answer.error));
    return {};
  }
  Reading<TPTemplateMinified> reply = Record::Read<TPTemplateMinified>(answer.body);
  if (!reply) Log::Warning("[QueltSceneDetails] Unreadable scene: " + reply.why);
  return reply && reply->Good() && !reply->data->idTp.empty() ? reply->data : std::nullopt;
}

}  // namespace

Task<QueltSceneDetails::Answer> QueltSceneDetails::Ask(int scene, Still wanted) {
  // A passed password brings no details by itself, so the request is repeated. If that answer is
  // locked too, the question comes again.
  for (;;) {
    const QueltCreatorApi::Answer answer = co_await Fetch(scene);
    if (!QueltSceneVisibility::IsLocked(answer->status, answer->body))
      co_return Answer{answer->status ? Read(*answer) : std::nullopt, false, answer->status};
    if (!co_await Unlocked(scene, wanted)) co_return Answer{{}, true, answer->status};
  }
}

// An id below 1 yields nothing without a request, so callers may pass 0 for no scene.
Task<std::optional<TPMinified>> QueltSceneDetails::Get(int scene) {
  if (scene < 1) co_return std::nullopt;
  co_return Read(*co_await Fetch(scene));
}
