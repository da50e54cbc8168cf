#include "app/backend/access/QueltSceneVisibility.h"

#include <cmath>
#include <map>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPrompt.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;

namespace Quelt::Approval {

namespace {

struct SceneReply {
  bool success = false;
  std::optional<std::string> reason;
  std::optional<int> retryAfter;
  FIELDS(success, reason, retryAfter)
};
struct UnlockBody {
  int32_t Id = 0;
  std::string password;
  FIELDS(Id, password)
};
constexpr int PatienceWithoutWord = 60;  // seconds

PerRun<std::map<std::string, double, std::less<>>> waitUntil;

// Members of replies count whatever the case of their names.
Json ReadReply(std::string_view text) {
  if (!Text::Trim(text).starts_with('{')) return {};
  Json tree = ReadJson(text).OrDefault(), reply = Json::object();
  if (!tree.is_object()) return {};
  for (auto& [name, value] : tree.items()) {
    std::string plain = Text::Lower(name);
    reply[plain == "retryafter" ? "retryAfter" : plain] = value;
  }
  return reply;
}

}  // namespace

// ---- what records say

std::string_view QueltSceneVisibility::OfSpace(const SimpleTP& space) {
  return space.See == Listed ? Listed : space.See == Protected ? Protected : Unlisted;
}

std::string_view QueltSceneVisibility::OfScene(const TPScene& scene) {
  return scene.Visibility == SceneUnlisted  ? SceneUnlisted
         : scene.Visibility == ScenePrivate ? ScenePrivate
                                            : SceneListed;
}

bool QueltSceneVisibility::IsProtected(const TPScene& scene) {
  return OfScene(scene) != ScenePrivate && (scene.Protected.value_or(false) || scene.Visibility == FormerPassword);
}

bool QueltSceneVisibility::SceneAsks(const TPScene& scene) { return scene.Secured.value_or(false); }

bool QueltSceneVisibility::Owns(const TPScene& scene) {
  UserData* user = UserData::Instance.Get();
  return user && !user->id.empty() && scene.idUser == user->id;
}

bool QueltSceneVisibility::HiddenFromOthers(const TPScene& scene) {
  return scene.Visibility == ScenePrivate && !Owns(scene);
}

// ---- what the backend answers

std::string_view QueltSceneVisibility::ErrorKey(int status, std::string_view reason) {
  constexpr std::pair<std::string_view, std::string_view> reasons[] = {
      {"password_too_short", "visibility.error.scenePasswordShort"},
      {"password_too_long", "visibility.error.scenePasswordLong"},
      {"password_required", "visibility.error.passwordRequired"},
      {"scene_password_invalid", "browse.wrongPassword"},
      {"slow_down", "approval.error.busy"},
      {"not_found", "visibility.error.goneOrPrivate"},
      {"forbidden", "visibility.error.notYours"}};
  for (auto [name, key] : reasons) {
    if (name == reason) return key;
  }
  switch (status) {
    case 0: return "approval.error.offline";
    case 401: return "approval.error.signedOut";
    case 403: return "visibility.error.notYours";
    case 404: return "visibility.error.notYet";
    case 429: return "approval.error.busy";
  }
  return "visibility.error.failed";
}

std::string QueltSceneVisibility::Outcome::Words() const {
  if (retryAfter >= 1) return QueltLoc::Get("visibility.error.slowDown", {retryAfter});
  return QueltLoc::Get(ErrorKey(status, reason));
}

QueltSceneVisibility::Outcome QueltSceneVisibility::Read(int status, std::string_view text) {
  Outcome outcome;
  outcome.status = status;
  Json tree = ReadReply(text);
  if (tree.is_null()) return outcome;
  Reading<SceneReply> reply = Record::Read<SceneReply>(tree);
  if (!reply) {
    Log::Warning("[SceneVisibility] Unreadable reply (" + std::to_string(status) + "): " + reply.why);
    return outcome;
  }
  outcome.reason = reply->reason.value_or("");
  if (status == 429) outcome.retryAfter = std::max(1, reply->retryAfter.value_or(PatienceWithoutWord));
  outcome.ok = reply->success && (status == 200 || status == 201);
  return outcome;
}

std::string QueltSceneVisibility::ReasonOf(std::string_view text) {
  Json reply = ReadReply(text);
  auto reason = reply.is_null() ? reply.end() : reply.find("reason");
  return !reply.is_null() && reason != reply.end() && reason->is_string() ? reason->get<std::string>() : "";
}

bool QueltSceneVisibility::IsLocked(int status, std::string_view text) {
  return status == 403 && ReasonOf(text) == PasswordRequired;
}

// ---- the question

namespace {

Task<> SendUnlock(int32_t scene, std::string password, Action<const QueltSceneVisibility::Outcome&> done) {
  ApiConnection* api = ApiConnection::Instance.Get();
  UserData* user = UserData::Instance.Get();
  QueltSceneVisibility::Outcome outcome;
  outcome.status = 401;
  if (api && user && !user->token.empty()) {
    auto answer =
        co_await api->ApiPostFormDataRaw("/scenes/unlock", UnlockBody{scene, std::move(password)}, user->token);
    outcome = QueltSceneVisibility::Read(answer.status, answer.body);
  }
  done(outcome);
}

struct Question {
  std::string scene;
  Action<> passed, cancelled;
};

void Hear(const Question& question, const Ref<QueltPrompt>& card, const QueltSceneVisibility::Outcome& outcome) {
  if (outcome.ok) waitUntil->erase(question.scene);
  if (outcome.retryAfter > 0) (*waitUntil)[question.scene] = Clock::RealTime() + outcome.retryAfter;
  if (!card) return;  // nobody waits for it any more
  const bool gone = outcome.reason == "not_found";
  if (!outcome.ok && !gone) return card->Retry(outcome.Words());
  QueltPrompt::Close();
  if (outcome.ok) return question.passed();
  QueltToasts::ShowKey("visibility.error.goneOrPrivate", ToastKind::Warning, 3.5f);
  question.cancelled();
}

}  // namespace

void QueltSceneVisibility::Unlock(std::string_view sceneId, std::string password, Action<const Outcome&> done) {
  int32_t id = Numbers::ParseInt(sceneId).value_or(0);
  if (id > 0) return SendUnlock(id, std::move(password), std::move(done)).Forget();
  Outcome unknown;
  unknown.status = 400;
  unknown.reason = "not_found";
  done(unknown);
}

int QueltSceneVisibility::SecondsToWait(std::string_view sceneId) {
  auto until = waitUntil->find(sceneId);
  return until == waitUntil->end() ? 0 : std::max(0, static_cast<int>(std::ceil(until->second - Clock::RealTime())));
}

void QueltSceneVisibility::Gate(Object& owner, TPScene& scene, Action<> passed, Action<> cancelled) {
  if (!SceneAsks(scene)) return passed();
  Action<> unlocked(&owner, [&scene, passed = std::move(passed)] {
    scene.Secured = false;
    passed();
  });
  AskPassword(scene.Id.value_or(""), scene.Titre.value_or(""), "", std::move(unlocked), std::move(cancelled));
}

void QueltSceneVisibility::AskPassword(std::string sceneId, std::string title, std::string problem, Action<> passed,
                                       Action<> cancelled) {
  std::string words = !problem.empty() ? problem
                      : title.empty()  ? QueltLoc::Get("visibility.ask.bodyUnnamed")
                                       : QueltLoc::Get("visibility.ask.body", {title});
  QueltPrompt::Field field{"visibility.password", "", "visibility.password.placeholder", false, 72, true};
  auto check = [sceneId](const QueltPrompt::Values& values) -> std::string {
    if (int wait = SecondsToWait(sceneId)) return QueltLoc::Get("visibility.error.slowDown", {wait});
    return values[0].empty() ? QueltLoc::Get("visibility.error.passwordRequired") : "";
  };
  Question question{sceneId, std::move(passed), cancelled};
  Action<const QueltPrompt::Values&> answer([question](const QueltPrompt::Values& values) {
    Ref<QueltPrompt> card(QueltPrompt::Current());
    Unlock(question.scene, values[0],
           Action<const Outcome&>([question, card](const Outcome& outcome) { Hear(question, card, outcome); }));
  });
  QueltPrompt::Ask(QueltLoc::Get("visibility.ask.title"), words, {field}, "browse.enter", check, std::move(answer),
                   std::move(cancelled));
  if (QueltPrompt* card = QueltPrompt::Current()) card->waits = true;
}

}  // namespace Quelt::Approval
