/*
 * Keeps the requests that one has received and sent, for friends or for scenes, in step with the
 * server. ReadBoth fetches the whole lists, Heard takes in single events as they come, and Create
 * and Answer send one's own doings. Changes to single requests pass through Keep and Close, which
 * mark the id in news_; a read that is still under way then doesn't undo them with its older
 * reply. After a wait for the server the session is compared, so that a reply for an earlier
 * sign-in never reaches the lists.
 */
#include "app/together/friends/Asked.h"

#include "app/backend/client/QueltRealtime.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/together/friends/QueltFriends.h"
#include "app/together/friends/QueltSocialRunner.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Social {

using Realtime::QueltRealtime;
using UI::QueltLoc;

namespace {

constexpr size_t MostSent = 50;

// For friends and for invitations; where the first is missing, both say the same.
struct Problem {
  std::string_view reason, ofFriends, ofScenes;
};
constexpr Problem Problems[] = {
    {"empty", "friends.error.empty", "invites.error.empty"},
    {"self", "friends.error.self", "invites.error.self"},
    {"alreadyFriends", "friends.error.alreadyFriends", ""},
    {"alreadyPending", "friends.error.theyAsked", ""},
    {"not_pending", "friends.error.gone", "invites.error.gone"},
    {"forbidden", "friends.error.forbidden", "invites.error.forbidden"},
    {"too_large", "", "invites.error.tooLong"},
    {"ambiguous", "", "invites.error.ambiguous"},
    {"signed_out", "", "invites.error.signedOut"},
    {"not_found", "", "invites.error.noAccount"},
    {"not_here", "", "invites.error.notHere"},
    {"invalid", "", "invites.error.invalid"},
    {"offline", "", "invites.error.offline"},
};

auto ById(std::vector<Asked>& list, std::string_view id) { return std::ranges::find(list, id, &Asked::id); }

}  // namespace

bool Asked::IsExpired() const {
  const std::optional<Moment> end = Dates::Parse(expiresAt);
  // The server's time is used, so a wrong clock on the device doesn't matter. A date that can't be
  // read counts as not expired.
  return end && *end <= QueltRest::ServerNow();
}
std::string Asked::SenderName() const { return SocialNames::Of(fromUserId, fromUsername, fromName); }
std::string Asked::RecipientName() const { return SocialNames::Of(toUserId, toUsername, toName); }
std::string Asked::SceneName() const {
  const std::string title = Text::Trim(sceneTitle);
  return title.empty() ? QueltLoc::Get("link.thisScene") : title;
}

SocialResult SocialResult::Success(std::string_view key, const std::string& name, Asked asked) {
  return {true, "", QueltLoc::Get(key, {name}), std::move(asked)};
}

SocialResult SocialResult::Failure(const std::string& reason, int retryAfter, std::string name, bool aboutFriends) {
  SocialResult result{false, reason.empty() ? "failed" : reason, "", {}};
  if (Text::IsBlank(name)) name = QueltLoc::Get("invites.someone");
  if (reason == "slow_down") {
    // Rounded up, so nobody is told too short a wait: 60 seconds are 1 minute, 61 are 2.
    const int minutes = (retryAfter + 59) / 60;
    result.words = retryAfter <= 0   ? QueltLoc::Get("invites.error.slowDownSoon")
                   : retryAfter < 60 ? QueltLoc::Get("invites.error.slowDown", {retryAfter})
                                     : QueltLoc::Plural("invites.error.slowDownMinutes", minutes, {minutes});
    return result;
  }
  const auto* known = std::ranges::find(Problems, reason, &Problem::reason);
  std::string_view key = "invites.error.failed";
  if (known != std::end(Problems)) key = aboutFriends && !known->ofFriends.empty() ? known->ofFriends : known->ofScenes;
  // The key is empty when the reason has words for friends alone, as "alreadyFriends" has, and the
  // request is for a scene. It then gets the general words, like an unknown reason.
  result.words = QueltLoc::Get(key.empty() ? "invites.error.failed" : key, {name});
  return result;
}

bool SocialResult::IsAboutName() const {
  constexpr std::string_view Reasons[]{"empty", "self", "alreadyFriends", "ambiguous", "not_found", "invalid"};
  return !ok && std::ranges::find(Reasons, reason) != std::end(Reasons);
}

// ---- the list

AskedList::AskedList(Kind kind) : kind_(std::move(kind)) {
  QueltRealtime::MessageReceived->Listen(this, &AskedList::Heard);
  QueltSocialRunner::Read->Listen(this, &AskedList::Read);
  QueltSocialRunner::Swept->Listen(this, &AskedList::Sweep);
  QueltSocialRunner::SignedInChanged->Listen(this, &AskedList::Forget);
}

// Gives 0 while neither source knows the user. The tests on the recipient are then skipped rather
// than failed.
int AskedList::MyId() {
  if (const int id = QueltRealtime::UserId()) return id;
  const UserData* user = UserData::Instance.Get();
  return user ? Numbers::ParseInt(user->id).value_or(0) : 0;
}

// It becomes part of an address.
bool AskedList::IsValidId(std::string_view id) const {
  // A bare prefix and an empty id fail too, so a record without an id is dropped by this same
  // test.
  return id.size() <= 64 && id.size() > kind_.idPrefix.size() && id.starts_with(kind_.idPrefix) &&
         std::ranges::all_of(id, [](char c) {
           return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c == '-';
         });
}

void AskedList::Sort(std::vector<Asked>& list) {
  // Newest first. Equal times keep their order, which leaves one that Keep put in front ahead of
  // the others.
  std::ranges::stable_sort(list, std::greater(), &Asked::createdAt);  // all are in one time zone
}

void AskedList::Forget() {
  // ReadBoth leaves without clearing reading_ when the session has changed. Were it not cleared
  // here, later reads would think one is still running.
  reading_ = readAgain_ = false;
  busy_.clear();
  sent.clear();
  // The list is emptied before Closed is called, so whoever reacts to that finds the new state.
  const std::vector<Asked> before = std::exchange(received, {});
  Changed();
  for (const Asked& one : before) Closed(one);
}

// ---- reading

Task<> AskedList::ReadBoth() {
  // One read runs at a time. However many calls come meanwhile, they lead to a single further read
  // at the end.
  if (std::exchange(reading_, true)) {
    readAgain_ = true;
    co_return;
  }
  const int session = QueltSocialRunner::Session();
  // Must come before the first request: what is touched from here on is newer than the replies.
  news_.Begin();
  const QueltRest::Reply pending = co_await QueltRest::Get(kind_.route + "pending");
  if (session != QueltSocialRunner::Session()) co_return;
  // A failed read leaves the list as it was, instead of emptying it.
  if (pending.ok) TakeReceived(Record::Read<std::vector<Asked>>(pending.data, Record::Blocks).OrDefault());
  const QueltRest::Reply mine = co_await QueltRest::Get(kind_.route + "sent?limit=" + std::to_string(MostSent));
  if (session != QueltSocialRunner::Session()) co_return;
  if (mine.ok) TakeSent(Record::Read<std::vector<Asked>>(mine.data, Record::Blocks).OrDefault());
  if (!pending.ok && pending.reason != "offline")
    Log::Warning("[Social] Could not read " + kind_.route + " (" + pending.reason + ").");
  reading_ = false;
  if (std::exchange(readAgain_, false)) Read();
}

// Sorts what is held against the server's list. With A and B held and B and C listed, A is gone, B
// is brought up to date and C has arrived. A stays, though, if it was touched since the read began
// or is just being answered.
void AskedList::TakeReceived(const std::vector<Asked>& all) {
  std::vector<Asked> now, arrived, gone;
  for (const Asked& one : received) {
    const bool listed = std::ranges::find(all, one.id, &Asked::id) != all.end();
    (listed || news_.Has(one.id) || IsBusy(one.id) ? now : gone).push_back(one);
  }
  const int me = MyId();
  for (const Asked& one : all) {
    if (!IsValidId(one.id) || !one.IsPending() || one.IsExpired() || (me && one.toUserId && one.toUserId != me))
      continue;
    if (auto known = ById(now, one.id); known != now.end()) {
      *known = one;
    } else if (!news_.Has(one.id)) {
      // One that was closed during the read can still be in the reply. It is neither held nor new
      // here, so it doesn't come back.
      now.push_back(one);
      arrived.push_back(one);
    }
  }
  Sort(now);
  // The list is complete before anybody is told of single requests. The false marks those found by
  // reading, unlike those that Heard passes on.
  received = std::move(now);
  Changed();
  for (const Asked& one : gone) Closed(one);
  for (const Asked& one : arrived) Received(one, false);
}

void AskedList::TakeSent(const std::vector<Asked>& all) {
  std::vector<Asked> now, answered;
  for (const Asked& one : all) {
    if (!IsValidId(one.id)) continue;
    const auto known = ById(sent, one.id);
    // One's own copy wins if it changed after the read began.
    const bool newer = known != sent.end() && news_.Has(one.id);
    now.push_back(newer ? *known : one);
    // The answer came while nobody could tell us.
    if (!newer && known != sent.end() && known->IsPending() && (one.status == "accepted" || one.status == "refused"))
      answered.push_back(one);
  }
  // A request sent during the read may be missing from the reply and would otherwise be lost.
  for (const Asked& one : sent) {
    if (news_.Has(one.id) && ById(now, one.id) == now.end()) now.push_back(one);
  }
  Sort(now);
  // The list is sorted by now, so the oldest are the ones cut off.
  if (now.size() > MostSent) now.resize(MostSent);
  sent = std::move(now);
  Changed();
  for (const Asked& one : answered) {
    Answered(one);
    if (one.status == "accepted") Accepted(one);
  }
}

void AskedList::Sweep() {
  // Gathered first, because Close erases from the list that this loop walks through. One being
  // answered is left to Answer.
  std::vector<Asked> over;
  for (const Asked& one : received) {
    if (one.IsExpired() && !IsBusy(one.id)) over.push_back(one);
  }
  for (const Asked& one : over) Close(one.id);
  if (!over.empty()) Changed();
}

// ---- news

void AskedList::Close(const std::string& id) {
  // The id is marked even if it isn't held, so that a running read can't add it afterwards.
  news_.Touch(id);
  const auto known = ById(received, id);
  if (known == received.end()) return;
  // Copied, since erasing destroys the element and Closed still needs it.
  const Asked one = *known;
  received.erase(known);
  Closed(one);
}

// Puts a request in the list its sender decides, in place of an older copy with the same id.
void AskedList::Keep(Asked one) {
  if (!IsValidId(one.id)) return;
  news_.Touch(one.id);
  std::vector<Asked>& list = one.fromUserId == MyId() ? sent : received;
  if (auto known = ById(list, one.id); known != list.end())
    *known = std::move(one);
  else
    list.insert(list.begin(), std::move(one));
  Sort(list);
  Changed();
}

// The bare event name means a new request. A longer name carries at its end what became of it.
void AskedList::Heard(const std::string& event, const Json& data) {
  if (!event.starts_with(kind_.event)) return;
  Asked one = Record::Read<Asked>(PartOf(data, "invitation"), Record::Blocks).OrDefault();
  if (!IsValidId(one.id)) return;
  const int me = MyId();
  const bool mine = me && one.fromUserId == me;
  if (event == kind_.event) {
    if (one.IsExpired() || !one.IsPending() || (!mine && me && one.toUserId && one.toUserId != me)) return;
    Keep(one);
    if (!mine) Received(one, true);
    return;
  }
  // The end of the event's name gives the status if the record still says pending: what follows
  // the kind's name and one separating character, such as "accepted".
  if (one.IsPending()) one.status = event.substr(kind_.event.size() + 1);
  const auto known = ById(sent, one.id);
  // Asked before Keep overwrites the copy in the list with the new status. If the same answer is
  // heard again, the copy is no longer pending and Answered isn't called twice.
  const bool waited = mine && (known == sent.end() || known->IsPending());
  Close(one.id);
  if (mine) Keep(one);
  Changed();
  if (waited && one.status != "cancelled") Answered(one);
  if (one.status == "accepted") Accepted(one);
}

// ---- doing

Task<QueltRest::Reply> AskedList::Create(Json body) {
  const int session = QueltSocialRunner::Session();
  QueltRest::Reply reply = co_await QueltRest::Post(kind_.route + "create", body);
  // The caller still gets the reply, but the request doesn't enter the list of another session.
  if (session != QueltSocialRunner::Session()) co_return reply;
  if (reply.ok) Keep(Record::Read<Asked>(reply.data, Record::Blocks).OrDefault());
  co_return reply;
}

Task<SocialResult> AskedList::Answer(Asked one, Answering how) {
  if (!IsValidId(one.id)) co_return SocialResult::Failure("failed");
  // A second press while the first is under way gets an empty result and sends nothing.
  if (!busy_.insert(one.id).second) co_return SocialResult{};
  Changed();
  const int session = QueltSocialRunner::Session();
  // Indexed by the value of Answering, so the order in these three must match it. Following leaves
  // the request pending, hence it isn't closed below, yet it is reported with the words for
  // accepting.
  constexpr const char *Verbs[] = {"accept/", "refuse/", "cancel/", "follow/"},
                       *Now[] = {"accepted", "refused", "cancelled", "pending"},
                       *Keys[] = {"answer.accepted", "answer.refused", "answer.cancelled", "answer.accepted"};
  const auto at = static_cast<size_t>(how);
  const QueltRest::Reply reply = co_await QueltRest::Post(kind_.route + Verbs[at] + one.id, Json::object());
  if (session != QueltSocialRunner::Session()) co_return SocialResult{};
  busy_.erase(one.id);
  // Either reason means that there is nothing left to answer, so the request is closed as after a
  // success.
  const bool gone = reply.reason == "not_pending" || reply.reason == "not_found";
  if (reply.ok || gone) {
    // Since the card came up, the sender may have gone to another room.
    if (auto now = Record::Read<Asked>(reply.data, Record::Blocks); reply.ok && now && now->id == one.id)
      one = std::move(*now);
    // After a refusal by the server its own word on the status counts: if it says "accepted",
    // Accepted is called below although this answer failed. Without a word the request passes for
    // expired.
    one.status = reply.ok ? Now[at] : reply.invitationStatus.empty() ? "expired" : reply.invitationStatus;
    if (!one.IsPending()) Close(one.id);
    // One's own cancelled request stays in the sent list with its new status.
    if (how == Answering::Cancel) Keep(one);
  }
  Changed();
  if (one.status == "accepted") Accepted(one);  // perhaps on another device, while the line was down
  const std::string name = how == Answering::Cancel ? one.RecipientName() : one.SenderName();
  // "not_found" is turned into "not_pending" because in the table it stands for a missing account,
  // while here it is the request that is gone.
  if (!reply.ok)
    co_return SocialResult::Failure(gone ? "not_pending" : reply.reason, reply.retryAfter, name, kind_.ofFriends);
  co_return SocialResult::Success((kind_.ofFriends ? "friends." : "invites.") + std::string(Keys[at]), name, one);
}

}  // namespace Quelt::Social
