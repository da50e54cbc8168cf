/*
 * Decides who may find or enter a scene or space, saves changes to that, and asks for the password
 * of a locked scene. Records hold free text, which OfSpace and OfScene reduce to a few known words
 * for the rest to compare. A save goes to the backend first, and the shared record changes only
 * once it is known to have worked. Gate leads through AskPassword, Unlock and Hear to one of the
 * caller's two actions. Waiting times set by Hear are kept per scene, so closing the question
 * doesn't end them.
 */
#include "app/backend/access/QueltSceneVisibility.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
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

// The optional members let Read tell a value that is absent from one that is false or empty.
struct SceneReply {
  bool success = false;
  std::optional<std::string> reason;
  std::optional<int> retryAfter;
  std::optional<std::string> visibility;
  std::optional<bool> isProtected;
  FIELDS(success, reason, retryAfter, visibility, isProtected)
};
struct UnlockBody {
  int32_t Id = 0;
  std::string password;
  FIELDS(Id, password)
};
// Used when a 429 comes with a readable reply that doesn't say how long to wait.
constexpr int PatienceWithoutWord = 60;  // seconds
constexpr std::string_view WrongPassword = "scene_password_invalid";

// Per scene id, the moment on Clock::RealTime until which no password is sent from the question.
// Hear writes it, SecondsToWait reads it.
PerRun<std::map<std::string, double, std::less<>>> waitUntil;

// Members of replies count whatever the case of their names.
Json ReadReply(std::string_view text) {
  // Anything but an object gives null, which callers check for before they look for members.
  if (!Text::Trim(text).starts_with('{')) return {};
  Json tree = ReadJson(text).OrDefault(), reply = Json::object();
  if (!tree.is_object()) return {};
  for (auto& [name, value] : tree.items()) {
    std::string plain = Text::Lower(name);
    // Lower case would lose the two names that SceneReply spells otherwise, so they are mapped by
    // hand: "RetryAfter" becomes "retryAfter", "Protected" becomes "isProtected", since protected
    // is a keyword in C++.
    reply[plain == "retryafter" ? "retryAfter" : plain == "protected" ? "isProtected" : plain] = value;
  }
  return reply;
}

}  // namespace

// ---- what records say

std::string_view QueltSceneVisibility::OfSpace(const SimpleTP& space) {
  // An unknown value counts as unlisted, so that a space is not taken for listed by mistake.
  // OfScene falls the other way, to listed. Both return the constants, not a view into the record.
  return space.See == Listed ? Listed : space.See == Protected ? Protected : Unlisted;
}

std::string_view QueltSceneVisibility::OfScene(const TPScene& scene) {
  return scene.Visibility == SceneUnlisted  ? SceneUnlisted
         : scene.Visibility == ScenePrivate ? ScenePrivate
                                            : SceneListed;
}

bool QueltSceneVisibility::SceneSupported(const TPScene& scene) {
  // The former words are still accepted, though OfScene has no result of their own for them.
  constexpr std::array Known{SceneListed, SceneUnlisted, ScenePrivate, FormerPublic, FormerPassword};
  return std::ranges::find(Known, std::string_view(scene.Visibility)) != Known.end();
}

bool QueltSceneVisibility::IsProtected(const TPScene& scene) {
  // Private outranks a password, even if the flag is set. The former password word counts as
  // protected without the flag.
  return OfScene(scene) != ScenePrivate && (scene.Protected.value_or(false) || scene.Visibility == FormerPassword);
}

// Whether this person still has to give a password, unlike IsProtected, which tells whether the
// scene has one. Gate clears it after the right answer.
bool QueltSceneVisibility::SceneAsks(const TPScene& scene) { return scene.Secured.value_or(false); }

bool QueltSceneVisibility::Owns(const TPScene& scene) {
  UserData* user = UserData::Instance.Get();
  // Without the test for an empty id, a scene with no owner would belong to a user with no id.
  return user && !user->id.empty() && scene.idUser == user->id;
}

bool QueltSceneVisibility::HiddenFromOthers(const TPScene& scene) {
  return scene.Visibility == ScenePrivate && !Owns(scene);
}

std::string_view QueltSceneVisibility::PasswordProblem(std::string_view password) {
  // For spaces. The least length is counted without blanks at the ends, the greatest with them. An
  // empty result means that the password will do.
  if (Text::Length(Text::Trim(password)) < PasswordMin) return "visibility.error.passwordShort";
  return Text::Length(password) > PasswordMax ? "visibility.error.passwordLong" : "";
}

std::string_view QueltSceneVisibility::ScenePasswordProblem(std::string_view password) {
  if (Text::Length(password) < ScenePasswordMin || Text::IsBlank(password))
    return "visibility.error.scenePasswordShort";
  // The upper limit is in bytes, not characters: in UTF-8 ten letters "é" count as 20.
  return password.size() > ScenePasswordMaxBytes ? "visibility.error.scenePasswordLong" : "";
}

// ---- what the backend answers

std::string_view QueltSceneVisibility::ErrorKey(int status, std::string_view reason) {
  constexpr std::pair<std::string_view, std::string_view> reasons[] = {
      {"password_too_short", "visibility.error.scenePasswordShort"},
      {"password_too_long", "visibility.error.scenePasswordLong"},
      {"password_required", "visibility.error.passwordRequired"},
      {WrongPassword, "browse.wrongPassword"},
      {"slow_down", "approval.error.busy"},
      {"not_found", "visibility.error.goneOrPrivate"},
      {"forbidden", "visibility.error.notYours"}};
  // The reason outranks the status. So a 404 with "not_found" says that the scene is gone or
  // private, while a bare 404 gets the text of "visibility.error.notYet".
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
  // A known waiting time is worth more than the general words for the same 429.
  if (retryAfter >= 1) return QueltLoc::Get("visibility.error.slowDown", {retryAfter});
  return QueltLoc::Get(ErrorKey(status, reason));
}

QueltSceneVisibility::Outcome QueltSceneVisibility::Read(int status, std::string_view text) {
  Outcome outcome;
  outcome.status = status;
  Json tree = ReadReply(text);
  // The status is kept, so ErrorKey still finds words. A 429 without a readable object leaves
  // retryAfter unset here, and no wait is noted for it.
  if (tree.is_null()) return outcome;
  Reading<SceneReply> reply = Record::Read<SceneReply>(tree);
  if (!reply) {
    Log::Warning("[SceneVisibility] Unreadable reply (" + std::to_string(status) + "): " + reply.why);
    return outcome;
  }
  outcome.reason = reply->reason.value_or("");
  // At least one second, so that a 429 does lead to a wait: 0 becomes 1, 25 stays 25, and none
  // given becomes 60.
  if (status == 429) outcome.retryAfter = std::max(1, reply->retryAfter.value_or(PatienceWithoutWord));
  outcome.visibility = reply->visibility.value_or("");
  outcome.isProtected = reply->isProtected;
  outcome.ok = reply->success && (status == 200 || status == 201);
  return outcome;
}

// Reads just this one member, so replies whose other members don't fit SceneReply can be asked as
// well. A missing reason or one that isn't text gives "".
std::string QueltSceneVisibility::ReasonOf(std::string_view text) {
  Json reply = ReadReply(text);
  auto reason = reply.is_null() ? reply.end() : reply.find("reason");
  return !reply.is_null() && reason != reply.end() && reason->is_string() ? reason->get<std::string>() : "";
}

bool QueltSceneVisibility::IsLocked(int status, std::string_view text) {
  // The status isn't enough, since a 403 can also mean that the scene belongs to somebody else.
  return status == 403 && ReasonOf(text) == PasswordRequired;
}

// ---- saving

namespace {

using Visibility = QueltSceneVisibility;
using Outcome = QueltSceneVisibility::Outcome;

// Fills in status and reason and leaves ok false; SendSpace starts from it for its good outcome
// too and sets ok itself.
Outcome Failed(int status, std::string reason = {}) {
  Outcome outcome;
  outcome.status = status;
  outcome.reason = std::move(reason);
  return outcome;
}

template <class Body>
Task<Outcome> Send(std::string route, Body body) {
  // Signed out is answered here without asking the backend.
  if (QueltCreatorApi::Token().empty()) co_return Failed(401);
  auto answer = co_await QueltCreatorApi::Ask(std::move(route), Record::Write(body));
  co_return Visibility::Read(answer->status, answer->body);
}

// Whether the backend has it so, after an answer that left it open.
Task<bool> SpaceIs(std::string space, std::string see) {
  if (!UserData::Instance) co_return false;
  auto mine = co_await QueltCreatorApi::Get<SimpleTPTemplate>("/tps/getAll/" + UserData::Instance->id);
  if (!mine || !mine->data) co_return false;
  // Compares through OfSpace, so see has to be one of the words that it returns.
  co_return std::ranges::any_of(
      *mine->data, [&](const SimpleTP& each) { return each.Id == space && Visibility::OfSpace(each) == see; });
}

// Saves a space and tells done once. An unclear answer to the edit isn't yet a failure: unless the
// connection looks offline, the user's own spaces are read again to see whether the change
// arrived.
Task<> SendSpace(Visibility::SpaceRecord space, std::string see, std::string password, Visibility::Done done) {
  const bool asks = see == Visibility::Protected;
  TPCreation request;
  request.Id = space->Id;
  request.See = Numbers::ParseInt(see).value_or(0);
  // Three cases: a space that no longer asks gets its password cleared, a new password is sent,
  // and protected with an empty one leaves the member out.
  if (!asks || !password.empty()) request.Password = asks ? password : "";  // without one it stays as it is
  auto reply = co_await QueltCreatorApi::Post<TPCreationResult>("/tps/Edit", request);
  bool saved = reply && reply->Success;
  if (!saved) {
    if (!reply && ApiConnection::LooksOffline(reply.why)) co_return done(Failed(0));
    // Has to be worked out before the record changes. From listed to protected the new state can
    // be seen in the list; from protected to protected with a new password it would look the same
    // either way, so that counts as failed.
    const bool tells = password.empty() || Visibility::OfSpace(*space) != see;  // another password alone isn't seen
    saved = tells && co_await SpaceIs(space->Id, see);
  }
  if (!saved) co_return done(Failed(500));
  space->See = see;
  // The record only shows that there is a password, not which.
  space->Password = asks ? "***" : "";
  Outcome outcome = Failed(200);
  outcome.ok = true;
  done(outcome);
}

Task<> SendScene(Visibility::SceneRecord scene, std::string visibility, bool protect, std::string password,
                 Visibility::Done done) {
  // Read before the request, because the record is overwritten below and the old state is needed
  // there.
  const bool hidden = visibility == Visibility::ScenePrivate, was = Visibility::IsProtected(*scene);
  // A private scene sends no password, even if one was typed.
  const bool sets = !hidden && protect && !password.empty();
  SceneCreation request;
  request.Id = scene->Id;
  request.idTp = scene->IdTPS;
  request.Visibility = visibility;
  // The member is an optional within an optional. Filled, it sets a password; emplaced with
  // nullopt, it is present but empty and takes the password away; left alone, the password stays.
  // Assigning nullopt instead of emplacing it would mean the last case.
  if (sets)
    request.Password.emplace(password);
  else if (!hidden && !protect)  // also where it seems to have none: an earlier answer may have been lost
    request.Password.emplace(std::nullopt);
  Outcome outcome = co_await Send("/scenes/edit", request);
  if (outcome.ok) {
    scene->Visibility = outcome.visibility.empty() ? visibility : outcome.visibility;
    // The backend's word counts first. Without it the result is worked out: protect with an empty
    // password keeps what was there, so a scene that had none stays without.
    scene->Protected = outcome.isProtected.value_or(!hidden && (sets || (protect && was)));
    scene->Secured = false;
  }
  done(outcome);
}

}  // namespace

void QueltSceneVisibility::SaveSpace(SpaceRecord space, std::string see, std::string password, Done done) {
  // A missing space or id gets the same 401 as a missing token, and done is called before this
  // returns.
  if (!space || space->Id.empty() || QueltCreatorApi::Token().empty()) return done(Failed(401));
  SendSpace(std::move(space), std::move(see), std::move(password), std::move(done)).Forget();
}

void QueltSceneVisibility::SaveScene(SceneRecord scene, std::string visibility, bool protect, std::string password,
                                     Done done) {
  // The reason gives the words for a scene that is gone or private. The token isn't checked here,
  // as Send does that.
  if (!scene || Numbers::ParseInt(scene->Id.value_or("")).value_or(0) < 1) return done(Failed(400, "not_found"));
  SendScene(std::move(scene), std::move(visibility), protect, std::move(password), std::move(done)).Forget();
}

// ---- the question

namespace {

Task<> SendUnlock(int32_t scene, std::string password, Visibility::Done done) {
  done(co_await Send("/scenes/unlock", UnlockBody{scene, std::move(password)}));
}

// Travels by value with the answer, since the function that asked has long returned when it comes.
struct Question {
  std::string scene;
  Action<> passed, cancelled;
};

// Takes the backend's answer to a password. The waiting time is noted before the card is looked
// at, so closing the card and asking again doesn't get round it. A failure leaves the card open
// for another try, except for a scene that is gone, which ends the question as cancelled.
void Hear(const Question& question, const Ref<QueltPrompt>& card, const QueltSceneVisibility::Outcome& outcome) {
  if (outcome.ok) waitUntil->erase(question.scene);
  if (outcome.retryAfter > 0) (*waitUntil)[question.scene] = Clock::RealTime() + outcome.retryAfter;
  if (!card) return;  // nobody waits for it any more
  const bool gone = outcome.reason == "not_found";
  if (!outcome.ok && !gone) return card->Retry(outcome.Words(), outcome.reason == WrongPassword);
  // Closed before the actions run: they may open a prompt of their own, and Close isn't told which
  // one is meant.
  QueltPrompt::Close();
  if (outcome.ok) return question.passed();
  QueltToasts::ShowKey("visibility.error.goneOrPrivate", ToastKind::Warning, 3.5f);
  question.cancelled();
}

}  // namespace

void QueltSceneVisibility::Unlock(std::string_view sceneId, std::string password, Done done) {
  int32_t id = Numbers::ParseInt(sceneId).value_or(0);
  // An id that is no positive number is answered at once with the words for a scene that is gone.
  if (id > 0) return SendUnlock(id, std::move(password), std::move(done)).Forget();
  done(Failed(400, "not_found"));
}

int QueltSceneVisibility::SecondsToWait(std::string_view sceneId) {
  auto until = waitUntil->find(sceneId);
  // Rounded up, so it isn't 0 while time is left: 2.6 seconds give 3. Once the moment has passed,
  // the negative rest becomes 0.
  return until == waitUntil->end() ? 0 : std::max(0, static_cast<int>(std::ceil(until->second - Clock::RealTime())));
}

// Runs passed at once if no password is needed. Otherwise the scene is held by reference until the
// answer, so the record must stay where it is for that long.
void QueltSceneVisibility::Gate(Object& owner, TPScene& scene, Action<> passed, Action<> cancelled) {
  if (!SceneAsks(scene)) return passed();
  Action<> unlocked(&owner, [&scene, passed = std::move(passed)] {
    // Cleared before going on, so that a further Gate for the same record lets it through.
    scene.Secured = false;
    passed();
  });
  AskPassword(scene.Id.value_or(""), scene.Titre.value_or(""), "", std::move(unlocked), std::move(cancelled));
}

void QueltSceneVisibility::AskPassword(std::string sceneId, std::string title, std::string problem, Action<> passed,
                                       Action<> cancelled) {
  // A problem handed in takes the place of the usual question, for a caller that already knows
  // what went wrong.
  std::string words = !problem.empty() ? problem
                      : title.empty()  ? QueltLoc::Get("visibility.ask.bodyUnnamed")
                                       : QueltLoc::Get("visibility.ask.body", {title});
  QueltPrompt::Field field{"visibility.password", "", "visibility.password.placeholder", false, 72, true};
  auto check = [sceneId](const QueltPrompt::Values& values) -> std::string {
    // The wait comes first: while it lasts, even a filled field isn't sent.
    if (int wait = SecondsToWait(sceneId)) return QueltLoc::Get("visibility.error.slowDown", {wait});
    return values[0].empty() ? QueltLoc::Get("visibility.error.passwordRequired") : "";
  };
  // Here cancelled is copied, not moved, because the prompt needs it too: the prompt for closing
  // the card, Hear for a scene that is gone.
  Question question{sceneId, std::move(passed), cancelled};
  Action<const QueltPrompt::Values&> answer([question](const QueltPrompt::Values& values) {
    // Remembers the card that was answered, so that Hear can tell when it has gone before the
    // backend replies.
    Ref<QueltPrompt> card(QueltPrompt::Current());
    Unlock(question.scene, values[0],
           Action<const Outcome&>([question, card](const Outcome& outcome) { Hear(question, card, outcome); }));
  });
  QueltPrompt::Ask(QueltLoc::Get("visibility.ask.title"), words, {field}, "browse.enter", check, std::move(answer),
                   std::move(cancelled));
  // The card has to outlast the sending of the answer, as Hear closes it or hands it back for
  // another try.
  if (QueltPrompt* card = QueltPrompt::Current()) card->waits = true;
}

}  // namespace Quelt::Approval
