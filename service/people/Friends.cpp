/*
 * Serves the list of friends and the requests to become one. A friendship is two rows, one for
 * each direction, so a list needs to look at one column only; accepting writes both and removing
 * deletes both. Requests follow the rules of Asked, set up here with a table, an id prefix and an
 * event name. AddFriends registers the tables and binds each handler to its route, as one that
 * reads or one that writes.
 */
#include "service/people/Friends.h"

#include "base/Random.h"
#include "service/people/Asked.h"
#include "service/people/Presence.h"
#include "service/routing/Backend.h"

namespace {

constexpr const char* FriendTables[] = {
    R"(CREATE TABLE friends (  -- both ways
         person INTEGER NOT NULL, friend INTEGER NOT NULL, since TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ')),
         PRIMARY KEY (person, friend)) WITHOUT ROWID;)"};

// The shared columns are set into the statement, and the raw string closes its bracket. The first
// index serves the requests waiting for a person, the second the limits on what a sender has asked
// lately.
const std::string RequestTables = std::string("CREATE TABLE friendRequests (") + Asked::Columns +
                                  R"();
       CREATE INDEX friendRequestsOfRecipient ON friendRequests (recipient, status);
       CREATE INDEX friendRequestsOfSender ON friendRequests (sender, created);)";

const Asked& Requests() {
  static const Asked requests{"friendRequests", "finv_", "friend_invite"};
  return requests;
}

HttpResponse ListFriends(Call& call, Database& database) {
  Json friends = Json::array();
  // The LEFT JOIN keeps friends who have no row in presence; they come without "lastSeenAt".
  Rows rows = database.Ask(
      "SELECT id, first || ' ' || last, username, image, since, online, seen FROM friends"
      " JOIN people ON id = friend LEFT JOIN presence ON presence.person = friend WHERE friends.person = ?"
      " ORDER BY username",
      call.person.id);
  while (rows.Next()) {
    Json one{{"userId", rows.Number(0)}, {"name", rows.Text(1)},         {"username", rows.Text(2)},
             {"image", rows.Text(3)},    {"friendsSince", rows.Text(4)}, {"online", rows.Number(5) != 0}};
    if (!rows.Empty(6)) one["lastSeenAt"] = rows.Text(6);
    friends.push_back(std::move(one));
  }
  return SocialData(std::move(friends));
}

HttpResponse RemoveFriend(Call& call, Database& database) {
  const int64_t other = WholeOf(call.body, "userId");
  // Deletes both directions at once. If no row was there, nobody is told anything.
  if (!database.Run("DELETE FROM friends WHERE (person = ?1 AND friend = ?2) OR (person = ?2 AND friend = ?1)",
                    call.person.id, other)) {
    throw Refusal{404, "not_found", "You are no friends."};
  }
  call.Tell(other, "friend_removed", {{"userId", call.person.id}});
  call.Tell(call.person.id, "friend_removed", {{"userId", other}});
  return Social({{"success", true}});
}

// The order of the checks decides the answer. A request from the other side is a conflict and
// comes along, so that the client can accept it. The caller's own open one is handed back with a
// mark, without a new row or news. Both come before MayAsk, so repeating a request doesn't run
// into its limits.
HttpResponse Ask(Call& call, Database& database) {
  const std::string message = Requests().Message(call);
  const Person to = Requests().Recipient(call, database);
  if (database.Ask("SELECT 1 FROM friends WHERE person = ? AND friend = ?", call.person.id, to.id).Next())
    throw Refusal{409, "alreadyFriends", "You are friends already."};
  auto open = [&](int64_t sender, int64_t recipient) {
    // Find takes its second value as text; SQLite turns it into a number to compare it with the
    // INTEGER column. Expired requests don't match, so they don't block a new one.
    return Requests().Find(database, std::string("sender = ?1 AND recipient = ?2 AND ") + Asked::StillPending, sender,
                           std::to_string(recipient), 1);
  };
  if (const Json theirs = open(to.id, call.person.id); !theirs.empty())
    throw Refusal{409, "alreadyPending", "They have asked already.", {{"invitation", theirs[0]}}};
  if (Json mine = open(call.person.id, to.id); !mine.empty()) {
    mine[0]["alreadyPending"] = true;
    return SocialData(std::move(mine[0]));
  }
  Requests().MayAsk(database, call.person.id, to.id);
  const std::string id = Requests().idPrefix + Secure::HexId();
  // Status and creation time come from the defaults of the table.
  database.Run(
      "INSERT INTO friendRequests (id, sender, recipient, message, expires)"
      " VALUES (?, ?, ?, ?, strftime('%Y-%m-%dT%H:%M:%SZ', 'now', '+30 days'))",
      id, call.person.id, to.id, message);
  return SocialData(Requests().Made(call, database, id));
}

HttpResponse Waiting(Call& call, Database& database) { return SocialData(Requests().Received(call, database)); }

HttpResponse Sent(Call& call, Database& database) {
  // No condition on the status: answered, withdrawn and expired requests are listed too. A limit
  // of 500 becomes 100, and 0 becomes 1.
  return SocialData(Requests().Find(database, "sender = ?1", call.person.id, {},
                                    std::clamp<int64_t>(call.Query("limit", 50), 1, 100)));
}

HttpResponse Accept(Call& call, Database& database) {
  // Throws unless the caller is the recipient and the request is still pending, so no friendship
  // is written without one.
  const Json accepted = Requests().Settle(call, database, Asked::Side::Recipient, "accepted");
  // IGNORE skips a direction that exists already instead of failing on the primary key.
  database.Run("INSERT OR IGNORE INTO friends (person, friend) VALUES (?1, ?2), (?2, ?1)",
               WholeOf(accepted, "fromUserId"), WholeOf(accepted, "toUserId"));
  return SocialData(accepted);
}

HttpResponse Refuse(Call& call, Database& database) {
  return SocialData(Requests().Settle(call, database, Asked::Side::Recipient, "refused"));
}

HttpResponse Cancel(Call& call, Database& database) {
  // The side is the sender's here: only the person who asked can withdraw.
  return SocialData(Requests().Settle(call, database, Asked::Side::Sender, "cancelled"));
}

}  // namespace

void AddFriends(Backend& backend) {
  backend.storage.Keep("friends", FriendTables);
  const char* requests[] = {RequestTables.c_str()};
  backend.storage.Keep("friendRequests", requests);
  // ListFriends joins the presence table, so it has to exist as well.
  Presence::AddTables(backend.storage);
  backend.routes.Reads("GET /Friends/list", ListFriends);
  backend.routes.Writes("POST /Friends/remove", RemoveFriend);
  backend.routes.Writes("POST /FriendInvitations/create", Ask);
  backend.routes.Reads("GET /FriendInvitations/pending", Waiting);
  backend.routes.Reads("GET /FriendInvitations/sent", Sent);
  // What stands in place of {} is the id that Asked reads from call.parts[0].
  backend.routes.Writes("POST /FriendInvitations/accept/{}", Accept);
  backend.routes.Writes("POST /FriendInvitations/refuse/{}", Refuse);
  backend.routes.Writes("POST /FriendInvitations/cancel/{}", Cancel);
}
