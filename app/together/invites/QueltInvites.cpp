#include "app/together/invites/QueltInvites.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/InviteRules.h"
#include "app/network/Multiplayer.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Invites {

using Creator::QueltCreatorApi;
using UI::QueltLoc;

namespace {

constexpr std::pair<std::string_view, std::string_view> Problems[] = {{"empty", "invites.error.empty"},
                                                                      {"invalid", "invites.error.invalid"},
                                                                      {"self", "invites.error.self"},
                                                                      {"not_found", "invites.error.noAccount"},
                                                                      {"not_here", "invites.error.notHere"},
                                                                      {"forbidden", "invites.error.forbidden"},
                                                                      {"not_pending", "invites.error.gone"},
                                                                      {"offline", "invites.error.offline"},
                                                                      {"slow_down", "invites.error.slowDownSoon"},
                                                                      {"too_many", "invites.error.slowDownSoon"}};

std::vector<SceneInvitation> ListIn(const QueltCreatorApi::Reply& reply) {
  return Record::Read<std::vector<SceneInvitation>>(reply.data).OrDefault();
}

std::string Me() {
  const UserData* user = UserData::Instance.Get();
  return user && user->isLoggedIn ? user->token : "";
}

}  // namespace

std::string SceneInvitation::SceneName() const {
  const std::string title = Text::Trim(sceneTitle);
  return title.empty() ? QueltLoc::Get("link.thisScene") : title;
}

QueltInvites::Result QueltInvites::Failure(std::string reason) {
  auto known = std::ranges::find(Problems, reason, &std::pair<std::string_view, std::string_view>::first);
  std::string words = QueltLoc::Get(known == std::end(Problems) ? "invites.error.failed" : known->second);
  return {false, std::move(reason), std::move(words)};
}

std::optional<QueltInvites::Here> QueltInvites::WhereIAm() {
  const JoinedRoom* room = Multiplayer::Client().room();
  const SceneData* now = SceneData::instance.Get();
  const int scene = TPSaver::Instance ? TPSaver::Instance->sceneID : 0;
  if (!room || !now || now->roomMode != SceneData::Together || scene < 1) return {};
  const bool trains = Text::Lower(now->modeName).find("training") != std::string::npos;
  return Here{scene, InviteRules::IsRoomOf(room->name, scene) ? room->name : "", trains ? "training" : "learning"};
}

// ---- reading

// Nobody tells this program of news, so it asks now and then.
void QueltInvites::OnFrame() {
  const std::string me = Me();
  const double now = Clock::RealTime();
  if (std::exchange(token_, me) != me) {
    nextRead_ = now + FirstRead;
    if (me.empty()) {
      pending.clear();
      sent.clear();
      (*Changed)();
    }
  }
  if (me.empty() || now < nextRead_) return;
  nextRead_ = now + Between;
  Refresh().Forget();
}

Task<> QueltInvites::Refresh() {
  const std::string me = token_;
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Get("SceneInvitations/pending");
  if (Ended() || me != token_ || !reply.ok) co_return;
  const std::vector<SceneInvitation> before = std::exchange(pending, ListIn(reply));
  (*Changed)();
  const std::vector<SceneInvitation> all = pending;
  for (const SceneInvitation& one : all) {
    if (std::ranges::find(before, one.id, &SceneInvitation::id) == before.end()) (*Received)(one);
  }
}

Task<> QueltInvites::LoadSent() {
  const std::string me = token_;
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Get("SceneInvitations/sent?limit=30");
  if (Ended() || me != token_ || !reply.ok) co_return;
  sent = ListIn(reply);
  (*Changed)();
}

// ---- inviting

Task<QueltInvites::Result> QueltInvites::Send(std::string to, std::string message) {
  to = Text::Trim(to);
  if (to.empty()) co_return Failure("empty");
  if (Text::Length(to) > MaxTarget) co_return Failure("invalid");
  const std::optional<Here> here = WhereIAm();
  if (!here) co_return Failure("not_here");
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Post(
      "SceneInvitations/create", {{"to", to},
                                  {"sceneId", here->scene},
                                  {"room", here->room},
                                  {"mode", here->mode},
                                  {"message", Text::Cut(Text::Trim(message), MaxMessage)}});
  if (!reply.ok) co_return Failure(reply.reason);
  const auto made = Record::Read<SceneInvitation>(reply.data).OrDefault();
  if (!Ended()) co_await LoadSent();
  co_return Result{
      true, "",
      QueltLoc::Get(made.alreadyPending ? "invites.send.again" : "invites.send.done", {made.RecipientName()})};
}

// ---- answering

Task<QueltInvites::Result> QueltInvites::Answer(SceneInvitation invitation, Answering how) {
  if (IsBusy(invitation)) co_return Result{};
  busy_.push_back(invitation.id);
  (*Changed)();
  const char* verb = how == Answering::Accept ? "accept/" : how == Answering::Refuse ? "refuse/" : "cancel/";
  const QueltCreatorApi::Reply reply =
      co_await QueltCreatorApi::Post(std::string("SceneInvitations/") + verb + invitation.id, Json::object());
  if (Ended()) co_return Result{};
  std::erase(busy_, invitation.id);
  const bool gone = reply.reason == "not_pending" || reply.reason == "not_found";
  if (reply.ok || gone) std::erase_if(pending, [&](const SceneInvitation& one) { return one.id == invitation.id; });
  if (how == Answering::Cancel)
    co_await LoadSent();
  else
    (*Changed)();
  if (!reply.ok) co_return Failure(gone ? "not_pending" : reply.reason);
  if (how == Answering::Accept) Join(invitation);
  co_return Result{true};
}

void QueltInvites::Join(const SceneInvitation& invitation) {
  DeepLinkRequest request;
  request.rawUrl = "invite:" + invitation.id;
  request.action = "invite";
  request.mode = invitation.IsTraining() ? DeepLinkRequest::TrainingMode : DeepLinkRequest::LearningMode;
  request.id = std::to_string(invitation.sceneId);
  if (InviteRules::IsRoomOf(invitation.room, invitation.sceneId)) request.preferredRoom = invitation.room;
  request.preConfirmed = true;
  DeepLinkRouter::Instance().Submit(std::move(request));
}

}  // namespace Quelt::Invites
