#include "app/making/sharing/QueltSceneDetails.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "base/Log.h"

using Quelt::Approval::QueltSceneVisibility;

namespace {

struct Wanted {
  int Id = 0;
  FIELDS(Id)
};

Task<bool> Unlocked(int scene) {
  auto answer = std::make_shared<TaskSource<bool>>();
  QueltSceneVisibility::AskPassword(std::to_string(scene), "", "", Action<>([answer] { answer->Complete(true); }),
                                    Action<>([answer] { answer->Complete(false); }));
  co_return co_await answer->task();
}

}  // namespace

Task<QueltSceneDetails::Answer> QueltSceneDetails::Ask(int scene) {
  for (;;) {
    if (!ApiConnection::Instance || !UserData::Instance) co_return Answer{};
    auto answer = co_await ApiConnection::Instance->ApiPostFormDataRaw("/scenes/details_mini", Wanted{scene},
                                                                       UserData::Instance->token);
    if (QueltSceneVisibility::IsLocked(answer.status, answer.body)) {
      if (!co_await Unlocked(scene)) co_return Answer{{}, true, answer.status};
      continue;
    }
    Answer told{{}, false, answer.status};
    if (answer.status == 200) {
      Reading<TPTemplateMinified> reply = Record::Read<TPTemplateMinified>(answer.body);
      if (reply && reply->Good() && !reply->data->idTp.empty()) told.scene = *reply->data;
      if (!reply) Log::Warning("[QueltSceneDetails] Unreadable scene: " + reply.why);
    } else {
      Log::Warning("[QueltSceneDetails] details_mini failed: " + std::to_string(answer.status) + " " +
                   (answer.error.empty() ? answer.body : answer.error));
    }
    co_return told;
  }
}
