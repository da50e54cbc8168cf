/*
 * Turns approval states into words, icons and colours, and asks the backend about them. The badge
 * methods look a state up in one table through LookOf, so what they show for it always comes from
 * the same row. Fetch and Request check the scene's number, then Send asks, Read makes an Outcome
 * of the reply, and done hears it. Send doesn't touch the scene's record; Apply is what copies a
 * state into it.
 */
#include "app/backend/access/QueltSceneApproval.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/words/Dates.h"

using namespace Quelt::UI;

namespace Quelt::Approval {

namespace {

// One row of the table. A null key means that there is nothing to add to the words for not being
// public.
struct Look {
  std::string_view state;
  const char *key, *icon;  // the key says more than that it isn't public
  ColorRole role;
};

const Look& LookOf(std::string_view state) {
  using Scene = QueltSceneApproval;
  // The draft has to stay last, since a state without a row falls back to the last one. The table
  // is static because references and views into it are handed out.
  static constexpr Look Looks[] = {{Scene::Approved, "approval.badge.approved", "check_circle", ColorRole::Success},
                                   {Scene::Sent, "approval.badge.sent", "schedule", ColorRole::Warning},
                                   {Scene::Rejected, "approval.badge.rejected", "error", ColorRole::Danger},
                                   {Scene::Revoked, "approval.badge.revoked", "error", ColorRole::Danger},
                                   {Scene::Draft, nullptr, "visibility_off", ColorRole::TextSecondary}};
  for (const Look& look : Looks) {
    if (look.state == state) return look;
  }
  return std::end(Looks)[-1];
}

struct ApprovalReply {
  bool success = false;
  std::string error, reason;
  // May be missing, which Read counts as a failure even beside a success.
  std::optional<ApprovalState> data;
  FIELDS(success, error, reason, data)
};
struct StatusBody {
  int Id = 0;
  FIELDS(Id)
};
struct RequestBody {
  int Id = 0;
  std::string Message;
  FIELDS(Id, Message)
};

// Route, body and callback are taken by value, as they must last while the coroutine waits for its
// answer.
template <class Body>
Task<> Send(std::string route, Body body, QueltSceneApproval::Done done) {
  QueltSceneApproval::Outcome outcome;
  // Stays so when nobody is signed in: nothing is asked then, and done still hears of it.
  outcome.status = 401;
  if (!QueltCreatorApi::Token().empty()) {
    auto answer = co_await QueltCreatorApi::Ask(std::move(route), Record::Write(body));
    outcome = QueltSceneApproval::Read(answer->status, answer->body);
    // Raised before done, and after a Fetch as well as a Request, so a listener that answers it
    // with another Fetch would keep itself going.
    if (outcome.ok) QueltSceneApproval::Changed.Get()(std::to_string(body.Id));
  }
  done(outcome);
}

// Its number; without one, who asks hears so at once.
std::optional<int> SceneNumber(std::string_view id, const QueltSceneApproval::Done& done) {
  std::optional<int> number = Numbers::ParseInt(id);
  if (number && *number > 0) return number;
  QueltSceneApproval::Outcome unknown;
  // ErrorKey knows neither this number nor this reason, so the words become those of
  // "approval.error.failed".
  unknown.status = 400;
  unknown.reason = "invalid_scene";
  done(unknown);
  return {};
}

}  // namespace

// Backends that know of no approval send none: all their scenes are for everybody.
std::string_view QueltSceneApproval::StateOf(const TPScene& scene) {
  // The word outranks the number. The view points into the scene's own text, so it ends with the
  // scene or with the next Apply.
  if (!scene.ApprovalStatus.empty()) return scene.ApprovalStatus;
  return scene.Approved == 0 ? Draft : Approved;
}

// An empty Status makes StateOf go by the number again. The history isn't copied.
void QueltSceneApproval::Apply(TPScene& scene, const ApprovalState& state) {
  scene.Approved = state.Approved;
  scene.ApprovalStatus = state.Status;
  scene.ApprovalReason = state.Reason;
  scene.ApprovalMessage = state.Message;
}

// The view is into the table, so it may outlive the argument.
std::string_view QueltSceneApproval::Known(std::string_view state) { return LookOf(state).state; }

std::string QueltSceneApproval::BadgeWords(std::string_view state) {
  const Look& look = LookOf(state);
  if (look.state == Approved) return QueltLoc::Get(look.key);
  // A sent scene reads as not public, then the dot and its own words; a draft has no key and stops
  // after the first part.
  std::string words = QueltLoc::Get("approval.badge.notPublic");
  return look.key ? words + " · " + QueltLoc::Get(look.key) : words;
}

const char* QueltSceneApproval::BadgeIcon(std::string_view state) { return LookOf(state).icon; }
ColorRole QueltSceneApproval::BadgeRole(std::string_view state) { return LookOf(state).role; }

std::string QueltSceneApproval::EntryWords(std::string_view state) {
  // A request without a status counts as pending. Other words go into the key unchanged, so a new
  // one needs a text of its own.
  return QueltLoc::Get("approval.entry." + std::string(state.empty() ? "pending" : state));
}

ColorRole QueltSceneApproval::EntryRole(std::string_view state) {
  // Requests say "accepted" where scenes say "approved". Pending and unknown ones end up as a
  // warning.
  if (state == "accepted") return ColorRole::Success;
  return state == Rejected || state == Revoked ? ColorRole::Danger : ColorRole::Warning;
}

std::string QueltSceneApproval::When(std::string_view date) {
  // Ten characters of date, a space and eight of time make 19. Whatever has another shape or can't
  // be parsed comes back as it was, an empty date too.
  std::optional<Moment> moment = date.size() == 19 && date[10] == ' ' ? Dates::Parse(date) : std::nullopt;
  return moment ? Dates::Format(*moment, QueltLoc::Get("approval.dateFormat")) : std::string(date);
}

// ---- asking for it

std::string_view QueltSceneApproval::ErrorKey(int status, std::string_view reason) {
  constexpr std::pair<std::string_view, std::string_view> Reasons[] = {
      {"message_required", "approval.error.messageRequired"},
      {"message_too_long", "approval.error.messageTooLong"},
      {"already_pending", "approval.error.alreadyPending"},
      {"already_approved", "approval.error.alreadyApproved"},
      {"not_found", "approval.error.notFound"}};
  // The reason goes first because it says more than the number: a 400 with "already_pending" gets
  // that text, a 400 with an unknown reason the general one.
  for (auto [name, key] : Reasons) {
    if (name == reason) return key;
  }
  switch (status) {
    case 404: return "approval.error.notFound";
    case 0: return "approval.error.offline";
    case 401: return "approval.error.signedOut";
    case 429: return "approval.error.busy";
  }
  return "approval.error.failed";
}

std::string QueltSceneApproval::Outcome::Words() const { return QueltLoc::Get(ErrorKey(status, reason)); }

QueltSceneApproval::Outcome QueltSceneApproval::Read(int status, std::string_view text) {
  Outcome outcome;
  outcome.status = status;
  // The status alone then decides the words: 0 reads as offline, 429 as busy.
  if (text.empty()) return outcome;
  Reading<ApprovalReply> reply = Record::Read<ApprovalReply>(text);
  if (!reply) {
    Log::Warning("[SceneApproval] Unreadable reply (" + std::to_string(status) + "): " + reply.why);
    return outcome;
  }
  outcome.reason = reply->reason;
  outcome.state = reply->data;
  // The data is required too, so an ok outcome has its state filled.
  outcome.ok = (status == 200 || status == 201) && reply->success && reply->data;
  return outcome;
}

void QueltSceneApproval::Fetch(std::string_view sceneId, Done done) {
  // Where the number is bad, SceneNumber has already called done and nothing is sent, so done
  // isn't called twice.
  if (auto id = SceneNumber(sceneId, done)) Send("/scenes/approvalStatus", StatusBody{*id}, std::move(done)).Forget();
}

void QueltSceneApproval::Request(std::string_view sceneId, std::string_view message, Done done) {
  if (auto id = SceneNumber(sceneId, done))
    Send("/scenes/requestApproval", RequestBody{*id, Text::Trim(message)}, std::move(done)).Forget();
}

}  // namespace Quelt::Approval
