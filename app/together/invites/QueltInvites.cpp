/*
 * Sends invitations to the scene where the user is, answers those received and follows an accepted
 * one to its room. Send and SendToUser check whom they ask and meet in Create, which adds the
 * place and the message. Accepting has two stages: Answer reports Follow and gives the journey to
 * the deep link router, and OnFrame reports Accept once the user has arrived in the scene. Between
 * the two, goingTo_ holds the invitation and leaves_ the room that was left.
 */
#include "app/together/invites/QueltInvites.h"

#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/InviteRules.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "app/network/UnsavedWork.h"
#include "base/Text.h"

namespace Quelt::Invites {

using Social::QueltRest;

namespace {

// The typed words without invisible characters.
std::string CleanMessage(std::string_view text) {
  std::string kept;
  // Drops control characters except line breaks, so a tab between two words joins them. The cast
  // matters where char is signed: the bytes of a letter such as "é" would be negative there and be
  // dropped as well.
  for (char c : text) {
    if (static_cast<unsigned char>(c) >= ' ' || c == '\n') kept += c;
  }
  return Text::Trim(kept);
}

}  // namespace

void QueltInvites::OnCreate() {
  Instance = this;
  list_ = Make<AskedList>(AskedList::Kind{"SceneInvitations/", "inv_", "scene_invite"});
}

// Empty unless the user is in a room, in the Together mode, with a scene id of at least 1.
std::optional<QueltInvites::Here> QueltInvites::WhereIAm() {
  const JoinedRoom* room = Multiplayer::Client().room();
  const SceneData* now = SceneData::instance.Get();
  const int scene = TPSaver::Instance ? TPSaver::Instance->sceneID : 0;
  if (!room || !now || now->roomMode != SceneData::Together || scene < 1) return {};
  const bool trains = Text::Lower(now->modeName).find("training") != std::string::npos;
  // A room whose name doesn't belong to the scene is left blank, and Create then sends the scene
  // without a room.
  return Here{scene, InviteRules::IsRoomOf(room->name, scene) ? room->name : "", trains ? "training" : "learning"};
}

// Who was asked into another room of the scene can be told where one is now.
bool QueltInvites::IsInvitedHere(int userId) {
  const std::optional<Here> here = WhereIAm();
  return here && userId > 0 && std::ranges::any_of(List().sent, [&](const SceneInvitation& one) {
           return one.toUserId == userId && one.sceneId == here->scene && one.room == here->room && one.IsPending() &&
                  !one.IsExpired();
         });
}

// ---- inviting

Task<SocialResult> QueltInvites::Send(std::string to, std::string message) {
  to = Text::Trim(to);
  if (to.empty()) co_return SocialResult::Failure("empty");
  if (Text::Length(to) > MaxTarget) co_return SocialResult::Failure("invalid");
  const UserData* me = UserData::Instance.Get();
  // Without user data the check for one's own name is left out.
  if (me && Text::EqualIgnoringCase(Text::Trim(me->username), to)) co_return SocialResult::Failure("self");
  co_return co_await Create({{"to", to}}, std::move(message));
}

Task<SocialResult> QueltInvites::SendToUser(int userId, std::string name, std::string message) {
  // The insertion fails while an invitation to the same person is under way, so a second press
  // ends here without a request.
  if (userId < 1 || !sendingTo_.insert(userId).second) co_return SocialResult{};
  // Listeners are told before and after the request, so they can show that it is under way. The
  // entry is erased before the second call, so that they no longer find it.
  list_->Changed();
  const SocialResult result = co_await Create({{"toUserId", userId}}, std::move(message));
  sendingTo_.erase(userId);
  list_->Changed();
  co_return result;
}

Task<SocialResult> QueltInvites::Create(Json whom, std::string message) {
  // Cleaned before it is measured, so the limit counts what would be sent.
  message = CleanMessage(message);
  if (Text::Length(message) > MaxMessage) co_return SocialResult::Failure("too_large");
  // Read at the time of sending, since the user may have moved on after opening the dialog.
  const std::optional<Here> here = WhereIAm();
  if (!here) co_return SocialResult::Failure("not_here");
  whom.update({{"sceneId", here->scene}, {"mode", here->mode}});
  if (!here->room.empty()) whom["room"] = here->room;
  if (!message.empty()) whom["message"] = message;
  const QueltRest::Reply reply = co_await list_->Create(whom);
  if (!reply.ok) co_return SocialResult::Failure(reply.reason, reply.retryAfter);
  const auto made = Record::Read<SceneInvitation>(reply.data, Record::Blocks).OrDefault();
  co_return SocialResult::Success(made.alreadyPending ? "invites.send.again" : "invites.send.done",
                                  made.RecipientName(), made);
}

// ---- answering

Task<SocialResult> QueltInvites::Answer(SceneInvitation invitation, AskedList::Answering how) {
  if (how != AskedList::Answering::Accept) co_return co_await list_->Answer(invitation, how);
  // Asked before anything is sent: whoever stays with their unsaved work leaves the invitation
  // unanswered.
  if (!co_await UnsavedWork::MayGo()) co_return SocialResult{};
  const SocialResult result = co_await list_->Answer(invitation, AskedList::Answering::Follow);
  // The invitation that came back with the reply goes before the one passed in.
  if (result.ok) Join(result.asked.value_or(invitation));
  co_return result;
}

void QueltInvites::Join(const SceneInvitation& invitation) {
  DeepLinkRequest request;
  request.rawUrl = "invite:" + invitation.id;
  request.action = "invite";
  request.mode = invitation.IsTraining() ? DeepLinkRequest::TrainingMode : DeepLinkRequest::LearningMode;
  request.id = std::to_string(invitation.sceneId);
  if (InviteRules::IsRoomOf(invitation.room, invitation.sceneId)) request.preferredRoom = invitation.room;
  request.preConfirmed = true;
  goingTo_ = invitation;
  // Remembered so that OnFrame doesn't take the present room for the arrival, even if it has the
  // same scene. It is set before Submit, along with the rest that OnFrame reads.
  leaves_ = Multiplayer::Client().room();
  hasAccepted_ = false;
  DeepLinkRouter::Instance().Submit(std::move(request));
}

// A room that is full or has closed leads to another one of the same scene: whoever looks for their friend there should
// know. Who called the way off and comes later by another one has asked for nobody's room.
void QueltInvites::OnFrame() {
  const std::optional<Here> here =
      goingTo_ && Multiplayer::Client().room() != leaves_.Get() ? WhereIAm() : std::nullopt;
  if (!here || here->scene != goingTo_->sceneId) return;
  // Before that they were asked about files and passwords, and could have said no.
  if (!std::exchange(hasAccepted_, true)) list_->Answer(*goingTo_, AskedList::Answering::Accept).Forget();
  // While the cover is up, later frames come back to this point; hasAccepted_ keeps them from
  // sending Accept again.
  if (*UI::QueltLoadingCover::IsShowing) return;
  // Emptying goingTo_ ends the watch, so the notice below comes at most once for a journey.
  const SceneInvitation from = *std::exchange(goingTo_, std::nullopt);
  if (!InviteRules::IsRoomOf(from.room, from.sceneId)) return;
  const RoomPassedBy& passed = *RoomManager::passedBy;
  // The notice is for those who were passed by the very room of the invitation and ended up in
  // another.
  if (passed.room != from.room || here->room == from.room) return;
  const char* why = passed.why == Protocol::NoRoom ? "invites.elsewhere.closed" : "invites.elsewhere";
  UI::QueltToasts::Show(UI::QueltLoc::Get(why, {from.SenderName()}), UI::ToastKind::Warning, 8);
}

}  // namespace Quelt::Invites
