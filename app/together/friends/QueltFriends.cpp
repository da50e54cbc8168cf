/*
 * Keeps the signed-in user's friends up to date from full reads, realtime events and what the user
 * does here. A reply may be older than an event that came while it was on its way, so ids touched
 * meanwhile are noted in news_ and win over it. Requests live in an AskedList, whose Accepted
 * event adds the new friend. A change of sign-in empties everything, and ReadList and Remove
 * compare session numbers after waiting, to drop replies that belong to the earlier one.
 */
#include "app/together/friends/QueltFriends.h"

#include "app/backend/client/QueltRealtime.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/together/friends/QueltRoomPeople.h"
#include "app/together/friends/QueltSocialRunner.h"
#include "base/Text.h"

namespace Quelt::Social {

using Realtime::QueltRealtime;
using UI::QueltLoc;

// ---- names

std::string SocialNames::Pick(std::string_view username, std::string_view name) {
  // The user name wins, and one of spaces only counts as missing: "  " and " guest " give "guest".
  for (std::string_view one : {username, name}) {
    if (std::string trimmed = Text::Trim(one); !trimmed.empty()) return trimmed;
  }
  return QueltLoc::Get("invites.someone");
}

// Only a blank user name starts the search, first among friends, then in the room. What is found
// there goes before the name passed in.
std::string SocialNames::Of(int userId, std::string_view username, std::string_view name) {
  if (Text::IsBlank(username)) {
    if (const Friend* known = QueltFriends::Find(userId); known && !Text::IsBlank(known->username))
      return Text::Trim(known->username);
    if (const RoomPerson* here = QueltRoomPeople::Find(userId)) return here->name;
  }
  return Pick(username, name);
}

std::string Friend::DisplayName() const { return SocialNames::Pick(username, name); }

// ---- friends

void QueltFriends::OnCreate() {
  Instance = this;
  // Must come before the listener below, and Requests() dereferences it unchecked, so nobody may
  // call that earlier.
  requests_ = Make<AskedList>(AskedList::Kind{"FriendInvitations/", "finv_", "friend_invite", true});
  requests_->Accepted.Listen(this, &QueltFriends::OnAccepted);
  QueltRealtime::On<PresenceEventData>("friend_removed", this, &QueltFriends::OnRemoved);
  QueltRealtime::On<PresenceEventData>("friend_online", this, &QueltFriends::OnOnline);
  QueltRealtime::On<PresenceEventData>("friend_offline", this, &QueltFriends::OnOffline);
  QueltSocialRunner::Read->Listen(this, &QueltFriends::RefreshList);
  QueltSocialRunner::SignedInChanged->Listen(this, &QueltFriends::Forget);
}

const std::vector<Friend>& QueltFriends::List() {
  static const std::vector<Friend> none;
  return Instance ? Instance->friends_ : none;
}

// The pointer leads into friends_ and holds only until that list next changes or is sorted. Copy
// the friend before waiting or raising an event.
const Friend* QueltFriends::Find(int userId) {
  const auto found = std::ranges::find(List(), userId, &Friend::userId);
  return userId > 0 && found != List().end() ? &*found : nullptr;
}

const Asked* QueltFriends::ReceivedFrom(int userId) {
  const auto found = std::ranges::find(Requests().received, userId, &Asked::fromUserId);
  return userId > 0 && found != Requests().received.end() ? &*found : nullptr;
}

const Asked* QueltFriends::SentTo(int userId) {
  // Answered or expired requests to the same person are passed over, so that an old one can't hide
  // one still waiting.
  const auto found = std::ranges::find_if(
      Requests().sent, [&](const Asked& one) { return one.toUserId == userId && one.IsPending() && !one.IsExpired(); });
  return userId > 0 && found != Requests().sent.end() ? &*found : nullptr;
}

void QueltFriends::Sort() {
  std::ranges::stable_sort(
      friends_, [](const Friend& a, const Friend& b) { return Text::Order(a.DisplayName(), b.DisplayName()) < 0; });
}

void QueltFriends::Forget() {
  // Without clearing reading_, a read left waiting from the earlier session would hold back the
  // first one of the new session.
  loaded_ = adding_ = reading_ = readAgain_ = false;
  friends_.clear();
  requesting_.clear();
  removing_.clear();
  (*ListChanged)();
}

Task<> QueltFriends::ReadList() {
  // One read runs at a time. Five calls during it lead to one more read at its end, not to five.
  if (std::exchange(reading_, true)) {
    readAgain_ = true;
    co_return;
  }
  const int session = QueltSocialRunner::Session();
  news_.Begin();
  const QueltRest::Reply reply = co_await QueltRest::Get("Friends/list");
  // Forget has already reset the flags, and a read of the new session may have set reading_ again,
  // so it is left alone.
  if (Ended() || session != QueltSocialRunner::Session()) co_return;
  reading_ = false;
  if (reply.ok) {
    std::vector<Friend> now;
    // Touched ids come from friends_, not from the reply. If 7 was removed during the read, the
    // reply may still list it, but neither loop adds it; if 9 was accepted, the second loop keeps
    // it though the reply lacks it.
    for (Friend& one : Record::Read<std::vector<Friend>>(reply.data, Record::Blocks).OrDefault()) {
      if (one.userId > 0 && !news_.Has(one.userId)) now.push_back(std::move(one));
    }
    for (const Friend& one : friends_) {
      if (news_.Has(one.userId)) now.push_back(one);
    }
    friends_ = std::move(now);
    loaded_ = true;
    Sort();
    (*ListChanged)();
  } else if (reply.reason != "offline") {
    Log::Warning("[Friends] Could not read the friends list (" + reply.reason + ").");
  }
  if (std::exchange(readAgain_, false)) RefreshList();
}

void QueltFriends::OnAccepted(const Asked& one) {
  const bool mine = one.fromUserId == AskedList::MyId();
  const int other = mine ? one.toUserId : one.fromUserId;
  if (other > 0 && !Find(other)) {
    // Noted as news, or a reply already on its way could drop the new friend again. Their online
    // state stays empty, which counts as Unknown.
    news_.Touch(other);
    friends_.push_back({.userId = other,
                        .name = mine ? one.toName : one.fromName,
                        .username = mine ? one.toUsername : one.fromUsername,
                        .image = mine ? one.toImage : one.fromImage});
    Sort();
    (*ListChanged)();
  }
  RefreshList();  // says whether they are online
}

void QueltFriends::OnRemoved(const PresenceEventData& data) {
  // Noted even if the person isn't listed, since a running read may still bring them. Remove ends
  // here too; a later event for the same removal finds nothing left to erase.
  news_.Touch(data.userId);
  std::erase_if(friends_, [&](const Friend& one) { return one.userId == data.userId; });
  (*ListChanged)();
}

void QueltFriends::OnOnline(const PresenceEventData& data) {
  const auto one = std::ranges::find(friends_, data.userId, &Friend::userId);
  if (one == friends_.end()) return RefreshList();  // the reply that is on its way may be older
  news_.Touch(data.userId);
  // A state nobody has told counts as not online, so CameOnline is raised for it too, but not for
  // a repeated event.
  const bool was = std::exchange(one->online, true).value_or(false);
  // Copied because a listener of ListChanged may cause friends_ to change, which would leave the
  // iterator dangling.
  const Friend now = *one;
  (*ListChanged)();
  if (!was) (*CameOnline)(now);
}

void QueltFriends::OnOffline(const PresenceEventData& data) {
  const auto one = std::ranges::find(friends_, data.userId, &Friend::userId);
  if (one == friends_.end()) return RefreshList();
  news_.Touch(data.userId);
  one->online = false;
  one->lastSeenAt = data.lastSeenAt.empty() ? Dates::Utc(QueltRest::ServerNow()) : data.lastSeenAt;
  (*ListChanged)();
}

// ---- doing

Task<SocialResult> QueltFriends::Add(std::string text) {
  constexpr size_t Longest = 254;
  text = Text::Trim(text);
  if (text.empty()) co_return SocialResult::Failure("empty", 0, "", true);
  if (Text::Length(text) > Longest) co_return SocialResult::Failure("invalid", 0, "", true);
  const UserData* me = UserData::Instance.Get();
  if (me && Text::EqualIgnoringCase(Text::Trim(me->username), text))
    co_return SocialResult::Failure("self", 0, "", true);
  // Only user names are compared, so a friend's e-mail address goes on to the backend.
  for (const Friend& one : friends_) {
    if (Text::EqualIgnoringCase(Text::Trim(one.username), text))
      co_return SocialResult::Failure("alreadyFriends", 0, one.DisplayName(), true);
  }
  adding_ = true;
  requests_->Changed();
  const SocialResult result = co_await Ask(0, text, text);
  adding_ = false;
  requests_->Changed();
  co_return result;
}

Task<SocialResult> QueltFriends::Request(int userId, std::string username) {
  // The insert is also the lock: a second call for the same person during the wait gets a result
  // without words, for which Toast shows nothing.
  if (userId <= 0 || !requesting_.insert(userId).second) co_return SocialResult{};
  requests_->Changed();
  const SocialResult result = co_await Ask(userId, "", username);
  requesting_.erase(userId);
  requests_->Changed();
  co_return result;
}

Task<SocialResult> QueltFriends::Ask(int userId, std::string text, std::string name) {
  const QueltRest::Reply reply =
      co_await requests_->Create(userId > 0 ? Json{{"toUserId", userId}} : Json{{"to", text}});
  if (reply.ok) {
    const Asked made = Record::Read<Asked>(reply.data, Record::Blocks).OrDefault();
    co_return SocialResult::Success(made.alreadyPending ? "friends.add.again" : "friends.add.sent",
                                    made.RecipientName(), made);
  }
  SocialResult result = SocialResult::Failure(reply.reason, reply.retryAfter, name, true);
  if (reply.reason == "alreadyFriends") RefreshList();
  if (reply.reason == "alreadyPending") {  // they have asked: one may accept
    // Here the request comes inside a failed reply. One's own repeated request is another case:
    // that reply is ok and has alreadyPending set.
    result.asked = Record::Read<Asked>(PartOf(reply.body, "invitation"), Record::Blocks).OrDefault();
    requests_->Keep(*result.asked);
  }
  co_return result;
}

Task<SocialResult> QueltFriends::Remove(Friend one) {
  if (!removing_.insert(one.userId).second) co_return SocialResult{};
  (*ListChanged)();
  const int session = QueltSocialRunner::Session();
  const QueltRest::Reply reply = co_await QueltRest::Post("Friends/remove", {{"userId", one.userId}});
  // Forget has emptied removing_ by now, and the new session may hold the same id in it.
  if (session != QueltSocialRunner::Session()) co_return SocialResult{};
  removing_.erase(one.userId);
  // With not_found the friendship is already gone, so the friend leaves the list as after a
  // success.
  if (!reply.ok && reply.reason != "not_found") {
    (*ListChanged)();
    co_return SocialResult::Failure(reply.reason, reply.retryAfter, one.DisplayName(), true);
  }
  OnRemoved({.userId = one.userId});
  co_return SocialResult::Success("friends.removed", one.DisplayName());
}

// ---- presence

PresenceState QueltPresence::Of(const Friend& one) {
  // The room goes first: somebody seen there is Here, whatever the friend list says of them.
  if (QueltRoomPeople::IsHere(one.userId)) return PresenceState::Here;
  return !one.online ? PresenceState::Unknown : *one.online ? PresenceState::Online : PresenceState::Offline;
}

// IsOnline relies on the order of PresenceState, so friends in the room count too.
int QueltPresence::OnlineCount() { return static_cast<int>(std::ranges::count_if(QueltFriends::List(), &IsOnline)); }

std::string QueltPresence::Line(const Friend& one) {
  switch (Of(one)) {
    case PresenceState::Unknown: return "";
    case PresenceState::Online: return QueltLoc::Get("presence.online");
    case PresenceState::Here: return QueltLoc::Get("presence.here");
    case PresenceState::Offline: break;
  }
  const std::string ago = Ago(one.lastSeenAt);
  return ago.empty() ? QueltLoc::Get("presence.offline") : QueltLoc::Get("presence.seen", {ago});
}

std::string QueltPresence::Ago(std::string_view date) {
  const std::optional<Moment> then = Dates::Parse(date);
  if (!then) return "";
  const double minutes = (Dates::Seconds(QueltRest::ServerNow()) - Dates::Seconds(*then)) / 60;
  // A date slightly ahead of the server's clock gives a negative number and also ends here.
  if (minutes < 1) return QueltLoc::Get("invites.ago.now");
  auto ago = [](std::string_view key, double count) {
    return QueltLoc::Plural(key, static_cast<int>(count), {static_cast<int>(count)});
  };
  // Counts are cut, not rounded: 119 minutes show as 1 hour, and 1440 as 1 day.
  if (minutes < 60) return ago("invites.ago.minutes", minutes);
  if (minutes < 24 * 60) return ago("invites.ago.hours", minutes / 60);
  return ago("invites.ago.days", minutes / 60 / 24);
}

}  // namespace Quelt::Social
