/*
 * Carries one player's wish for a locked page to the player who holds the lock, and the holder's
 * yes or no back, as remote calls on one NetView. On the asking side asked_ remembers which actor
 * was asked for which page, and a reply counts only if it comes from that actor. On the holder's
 * side waiting_ keeps the newest request while the coroutine Ask shows it with a countdown and
 * hands a yes or no to Answer. A request that runs out of time gets no reply.
 */
#include "app/blocks/pages/PageLockRequestRouter.h"

#include <cmath>

#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/UnaskedQuestion.h"
#include "app/network/Multiplayer.h"
#include "app/network/NetView.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc;
using Quelt::UI::QueltPopup;
using Quelt::UI::QueltToasts;
using Quelt::UI::ToastKind;
using Quelt::UI::UnaskedQuestion;

namespace {

std::string PageName(const std::string& pageId) {
  PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(pageId) : nullptr;
  return page ? page->Name : pageId;
}

}  // namespace

void PageLockRequestRouter::OnCreate() {
  Instance = this;
  Calls& calls = node().Need<NetView>().view().calls;
  calls.Add("RPC_AccessRequested", this, &PageLockRequestRouter::RPC_AccessRequested);
  calls.Add("RPC_AccessGranted", this, &PageLockRequestRouter::RPC_AccessGranted);
  calls.Add("RPC_AccessDenied", this, &PageLockRequestRouter::RPC_AccessDenied);
}

// ---- who wants a page

void PageLockRequestRouter::RequestEditAccess(const std::string& pageId) {
  if (pageId.empty()) return;
  JoinedRoom* room = Multiplayer::Client().room();
  if (!room) return QueltToasts::ShowKey("flow.request.offline");
  const PageLockManager::LockInfo* holder = PageLockManager::Instance->GetLockHolder(pageId);
  RoomPlayer* player = holder ? room->Find(holder->ActorNumber) : nullptr;
  if (!player) return QueltToasts::ShowKey("flow.request.unlocked");
  // Noted before the call goes out, so that the reply finds it. Asking again overwrites the actor,
  // and a late reply from an earlier holder no longer counts.
  asked_[pageId] = player->actor;
  const RoomPlayer& me = Multiplayer::Client().me();
  node().Get<NetView>()->view().CallOne(*player, "RPC_AccessRequested", pageId, me.userId, me.nickname);
  QueltToasts::ShowKeyWith("flow.request.sent", ToastKind::Info, {holder->UserName});
}

// Uses up the note on a match, so a second reply for the same page is ignored; a reply from
// another actor leaves the note in place.
bool PageLockRequestRouter::WasAsked(const std::string& pageId, const SentBy& by) {
  auto asked = asked_.find(pageId);
  if (asked == asked_.end() || !by.sender || by.sender->actor != asked->second) return false;
  asked_.erase(asked);
  return true;
}

void PageLockRequestRouter::RPC_AccessGranted(const std::string& pageId, const std::string&, const SentBy& by) {
  if (!WasAsked(pageId, by)) return;
  QueltToasts::ShowKeyWith("flow.request.granted", ToastKind::Success, {PageName(pageId)});
  if (PageOpenRegistry::IsOpen(pageId)) PageLockManager::Instance->TryAcquireLock(pageId);
}

void PageLockRequestRouter::RPC_AccessDenied(const std::string& pageId, const std::string&, const SentBy& by) {
  if (WasAsked(pageId, by)) QueltToasts::ShowKeyWith("flow.request.declined", ToastKind::Warning, {PageName(pageId)});
}

// ---- who has it

void PageLockRequestRouter::RPC_AccessRequested(const std::string& pageId, const std::string& user, const std::string&,
                                                const SentBy& by) {
  if (!by.sender || !PageLockManager::Instance->IsLockedByMe(pageId)) return;
  // A newer request takes the place of one still waiting. The shown name and the actor to answer
  // come from the sender, not from the arguments; user is only sent back with the reply.
  waiting_ = {pageId, user, by.sender->nickname, by.sender->actor, Clock::RealTime() + RequestTimeoutSeconds};
  // One Ask runs at a time; while it does, it finds the new request in waiting_ by itself.
  if (!std::exchange(asking_, true)) Run(Ask());
}

Routine PageLockRequestRouter::Ask() {
  using Answered = Quelt::UI::Answer;
  while (waiting_) {
    const Request request = *waiting_;
    // Rounded up, so 29.2 seconds show as 30, and 0 is reached only once the time is over.
    auto left = [&] { return static_cast<int>(std::ceil(request.until - Clock::RealTime())); };
    // The deadline serves as the request's identity: once waiting_ holds another one, this request
    // no longer stands.
    auto stands = [&] { return waiting_ && waiting_->until == request.until && left() > 0; };
    while (QueltPopup::IsOpen() && stands()) co_await NextFrame();  // something else is being answered
    if (stands()) {
      std::string name = request.name.empty() ? QueltLoc::Get("flow.request.unknownUser") : request.name;
      auto text = [&] { return QueltLoc::Get("flow.request.body", {name, PageName(request.pageId), left()}); };
      std::string title = QueltLoc::Get("flow.request.title"), body = text(), yes = QueltLoc::Get("flow.request.allow"),
                  no = QueltLoc::Get("flow.request.deny");
      Task<Answered> answer = UnaskedQuestion::Ask({.title = title, .message = body, .confirm = yes, .cancel = no});
      for (int shown = left(); !answer.Done() && stands(); co_await NextFrame()) {
        if (left() != std::exchange(shown, left())) QueltPopup::Reword(text());
      }
      // Not done means that time ran out or a newer request came. After Replaced, waiting_ stays
      // set, so the loop asks again while time is left.
      if (!answer.Done())
        QueltPopup::Close();
      else if (answer.Result() != Answered::Replaced)
        Answer(request, answer.Result() == Answered::Yes);
    }
    if (waiting_ && waiting_->until == request.until && left() <= 0) waiting_.reset();
  }
  asking_ = false;
}

void PageLockRequestRouter::Answer(const Request& request, bool granted) {
  waiting_.reset();
  // Released before the reply goes out, because the other side tries to take the lock as soon as
  // it hears of the grant, if it has the page open.
  if (granted) PageLockManager::Instance->ReleaseLock(request.pageId);
  JoinedRoom* room = Multiplayer::Client().room();
  RoomPlayer* player = room ? room->Find(request.actor) : nullptr;
  if (!player) return;
  node().Get<NetView>()->view().CallOne(*player, granted ? "RPC_AccessGranted" : "RPC_AccessDenied", request.pageId,
                                        request.user);
}
