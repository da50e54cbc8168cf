#include "app/files/downloads/QueltSceneWarmer.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/QueltTutorialSession.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "engine/scene/Clock.h"

using Quelt::Approval::QueltSceneVisibility;
using Quelt::Tutorial::QueltTutorialSession;

namespace {

constexpr int AllOfThem = 99999;  // elements a page

struct Pending {
  int id = 0;
  std::string token;  // of whom it is for: somebody else may not see it
  double at = 0;      // when it began, then when it was here
  Task<QueltSceneWarmer::Details> details;
};
struct Kept {
  std::vector<Pending> pending;
  int handedId = std::numeric_limits<int>::min();
  double handedAt = 0;
  std::optional<TP> handed;
};
PerRun<Kept> kept;

Task<QueltSceneWarmer::Details> Note(int id) {
  QueltSceneWarmer::Details details = co_await QueltSceneWarmer::Fetch(id);
  for (Pending& one : kept->pending) {
    if (one.id == id) one.at = Clock::RealTime();
  }
  co_return details;
}

std::string WhyNot(const std::string& fault, const Reading<TPTemplate>& reply) {
  const std::string& said = reply ? reply->error : fault.empty() ? reply.why : fault;
  return !said.empty() ? said : fault.empty() ? "Failed to retrieve scene data" : fault;
}

void ForgetOld() {
  const std::string token = UserData::Instance.Get() ? UserData::Instance->token : "";
  std::erase_if(kept->pending, [&](const Pending& one) {
    return one.token != token || (one.details.Done() && Clock::RealTime() - one.at > QueltSceneWarmer::KeepForSeconds);
  });
}

}  // namespace

Task<QueltSceneWarmer::Details> QueltSceneWarmer::Fetch(int id) {
  if (QueltTutorialSession::IsTourScene(id)) co_return std::move(*QueltTutorialSession::LocalScene().data);
  std::optional<TP> whole;
  for (int page = 1;; ++page) {
    if (!UserData::Instance) co_return Details::Failed("Failed to retrieve scene data");
    TPPaginatedRequest request{std::to_string(id), AllOfThem, page};
    auto answer = co_await QueltCreatorApi::Ask("/scenes/detailsScene/" + std::to_string(id), Record::Write(request));
    if (QueltSceneVisibility::IsLocked(answer->status, answer->body))
      co_return Details::Failed(std::string(QueltSceneVisibility::PasswordRequired));
    Reading<TPTemplate> reply = Record::Read<TPTemplate>(answer->body);
    if (!reply || !reply->Good()) co_return Details::Failed(WhyNot(answer->error, reply));
    bool more = reply->data->pagination && reply->data->pagination->hasNext;
    if (whole)
      whole->Append(std::move(*reply->data));
    else
      whole = std::move(reply->data);
    if (!more) co_return std::move(*whole);
  }
}

void QueltSceneWarmer::Warm(int id) {
  if (id == TPSaver::NoSavedScene || !ApiConnection::Instance.Get() || !UserData::Instance.Get()) return;
  ForgetOld();
  auto& pending = kept->pending;
  std::erase_if(pending, [id](const Pending& one) {
    return one.id == id && one.details.Done() && Clock::RealTime() - one.at > FreshForSeconds;
  });
  if (std::any_of(pending.begin(), pending.end(), [id](const Pending& one) { return one.id == id; })) return;
  while (pending.size() >= KeepAtMost) {
    pending.erase(std::min_element(pending.begin(), pending.end(),
                                   [](const Pending& a, const Pending& b) { return a.at < b.at; }));
  }
  pending.push_back({id, UserData::Instance->token, Clock::RealTime(), {}});
  Task<Details> details = Note(id);
  for (Pending& one : pending) {
    if (one.id == id) one.details = details;
  }
}

Task<QueltSceneWarmer::Details> QueltSceneWarmer::Take(int id) {
  ForgetOld();
  for (size_t i = 0; i < kept->pending.size(); ++i) {
    if (kept->pending[i].id != id) continue;
    Task<Details> details = std::move(kept->pending[i].details);
    kept->pending.erase(kept->pending.begin() + static_cast<ptrdiff_t>(i));
    if (details.Done() && !details.Result()) return {};
    return details;
  }
  return {};
}

void QueltSceneWarmer::HandOff(int id, const TP& details) {
  kept->handedId = id;
  kept->handedAt = Clock::RealTime();
  kept->handed = details;
}

std::optional<TP> QueltSceneWarmer::TakeHandOff(int id) {
  bool good = kept->handedId == id && Clock::RealTime() - kept->handedAt <= HandOffForSeconds;
  std::optional<TP> details = std::exchange(kept->handed, {});
  kept->handedId = std::numeric_limits<int>::min();
  return good ? std::move(details) : std::nullopt;
}
