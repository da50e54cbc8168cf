/*
 * Lets one person ask another into a scene, and lets the other follow, accept or refuse. The state
 * of each invitation is a row of one table: Invite inserts a row or refreshes the one still
 * waiting, and the later routes name it by its id. The handlers share the Asked object from
 * Invitations(), which is told the table, the fields and the join, and add what is special to
 * scenes. Following and accepting also note in another table that the recipient needs no password.
 */
#include "base/Random.h"
#include "service/accounts/StockWords.h"
#include "service/people/Asked.h"
#include "service/people/Friends.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

// In bytes. A longer room name is cut, not refused.
constexpr size_t LongestRoom = 128;

// The second entry adds a column with 0 as its default, so a row from before it counts as having
// rung in 1970, outside the time that CheckRings looks at.
constexpr const char* InvitationTables[] = {
    R"(CREATE TABLE invitations (
         id TEXT PRIMARY KEY, sender INTEGER NOT NULL, recipient INTEGER NOT NULL,
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, room TEXT NOT NULL, mode TEXT NOT NULL,
         message TEXT NOT NULL, status TEXT NOT NULL DEFAULT 'pending',
         waives INTEGER NOT NULL,  -- the sender may let people in without the scene's password
         created TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ')), responded TEXT,
         expires TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ', 'now', '+1 day')));
       CREATE INDEX invitationsOfRecipient ON invitations (recipient, status);
       CREATE INDEX invitationsOfSender ON invitations (sender, created);)",
    "ALTER TABLE invitations ADD COLUMN rang INTEGER NOT NULL DEFAULT 0"};  // when it last did, in seconds since 1970

// Built at the first call and shared from then on. The two lists in braces pair up by position:
// needsPassword, for instance, is true when the scene has a password and the invitation doesn't
// waive it.
const Asked& Invitations() {
  static const Asked invitations{
      "invitations",
      "inv_",
      "scene_invite",
      {"sceneId", "sceneTitle", "sceneImage", "mode", "room", "needsPassword"},
      {"scene", "scenes.title", "scenes.image", "mode", "room", "scenes.password <> '' AND NOT waives"},
      "JOIN scenes ON scenes.id = scene",
      200};  // a trainer asks a whole class
  return invitations;
}

// Whoever is asked into several scenes gets a few cards, and none for each room through which somebody walks.
constexpr int64_t RingsEvery = 60, MostInThatTime = 5;  // seconds

// Counts rows by their latest ring, so an invitation that rang twice counts once. After rings at
// seconds 0, 10, 20, 30 and 40, a new invitation at 50 is refused; at 60 the first has dropped
// out, four are left, and it passes. The answer names the whole minute, the longest that the wait
// can be.
void CheckRings(Database& database, int64_t sender, int64_t recipient) {
  Rows rings =
      database.Ask("SELECT count(*) FROM invitations WHERE sender = ? AND recipient = ? AND rang > unixepoch() - ?",
                   sender, recipient, RingsEvery);
  if (rings.Next() && rings.Number(0) >= MostInThatTime)
    throw Refusal{429, "slow_down", "Give them some time.", {{"retryAfter", RingsEvery}}};
}

// Looks for a waiting invitation to the same scene first: if there is one, it is brought up to
// date, otherwise a new row is made. The answer says which in alreadyPending.
HttpResponse Invite(Call& call, Database& database) {
  const SceneRights rights = SceneToEnter(database, call.person, WholeOf(call.body, "sceneId"));
  const std::string message = Invitations().Message(call), room = TextOf(call.body, "room").substr(0, LongestRoom);
  const Person to = Invitations().Recipient(call, database);
  // The recipient must be able to find the scene too. The sender gets a refusal in words that fit,
  // since the one caught here speaks of the recipient's rights.
  try {
    SceneToFind(database, to, rights.scene);
  } catch (const Refusal&) {
    throw Refusal{403, "forbidden", "This scene is private, and they may not see it."};
  }
  // The second column tells whether the waiting invitation still lacks a message.
  Rows waiting = database.Ask(
      std::string("SELECT id, message = '' FROM invitations WHERE sender = ? AND recipient = ? AND scene = ? AND ") +
          Asked::StillPending,
      call.person.id, to.id, rights.scene);
  std::string id = waiting.Next() ? std::string(waiting.Text(0)) : "";
  // The row may be read only if there is one, so `again` has to stand before Number(1).
  const bool again = !id.empty(), bringsWords = again && !message.empty() && waiting.Number(1);
  // Whatever isn't "training" counts as learning, a missing mode too.
  const std::string mode = TextOf(call.body, "mode") == "training" ? "training" : "learning";
  if (again) {
    // Their card must lead to where one is now, and have the words that the first one lacked. The same once more brings
    // it up no second time, and neither does another room soon after: who accepts is told the latest.
    const bool moved = database.Run(
        "UPDATE invitations SET room = ?1, mode = ?2, message = iif(?4 = '', message, ?4)"
        " WHERE id = ?3 AND (room <> ?1 OR mode <> ?2 OR (message = '' AND ?4 <> ''))",
        room, mode, id, message);
    // New words ring at once, a new room or mode only a minute after the last ring. If it rang at
    // second 100, a move at 130 changes the row silently, and one at 160 rings again.
    const bool rings = moved && database.Run(
                                    "UPDATE invitations SET rang = unixepoch() WHERE id = ?1"
                                    " AND (?2 OR rang <= unixepoch() - ?3)",
                                    id, bringsWords, RingsEvery);
    // Nothing to ring for: the sender gets the row as it stands now, without the step through
    // Made.
    if (!rings) {
      Json known = Invitations().Find(database, "sender = ?1 AND asked.id = ?2", call.person.id, id).at(0);
      known["alreadyPending"] = true;
      return SocialData(std::move(known));
    }
  } else {
    Invitations().MayAsk(database, call.person.id, to.id);
    // Only new rows are held to this count; a repeated invitation has its own wait above. It comes
    // before the insert, so five get through within a minute and the sixth leaves no row.
    CheckRings(database, call.person.id, to.id);
    id = Invitations().idPrefix + Secure::HexId();
    // Whether the password is waived is settled here by the sender's right to edit; the update of
    // a waiting row leaves it alone. The insert counts as the first ring.
    database.Run(
        "INSERT INTO invitations (id, sender, recipient, scene, room, mode, message, waives, rang)"
        " VALUES (?, ?, ?, ?, ?, ?, ?, ?, unixepoch())",
        id, call.person.id, to.id, rights.scene, room, mode, message, rights.mayEdit);
  }
  Json made = Invitations().Made(call, database, id);
  made["alreadyPending"] = again;
  return SocialData(std::move(made));
}

// The titles go through the stock words of this call before they are sent.
HttpResponse WaitingInvitations(Call& call, Database& database) {
  const StockWords words(call, StockWords::Spaces);
  Json waiting = Invitations().Received(call, database);
  for (Json& one : waiting) one["sceneTitle"] = words(TextOf(one, "sceneTitle"));
  return SocialData(std::move(waiting));
}

HttpResponse SentInvitations(Call& call, Database& database) {
  // Thirty if the call doesn't say. Asking for 500 gives 100, and 0 gives 1.
  const int64_t limit = std::clamp<int64_t>(call.Query("limit", 30), 1, 100);
  return SocialData(Invitations().Find(database, "sender = ?1", call.person.id, {}, limit));
}

// An invitation by an editor of the scene lets this one person in without its password.
void Unlock(Database& database, const std::string& invitation) {
  // Without waives the SELECT finds no row and nothing is written. Who follows and then accepts
  // comes here twice, and OR IGNORE passes over the row that is there already.
  database.Run(
      "INSERT OR IGNORE INTO unlocked (scene, person) SELECT scene, recipient FROM invitations"
      " WHERE id = ? AND waives",
      invitation);
}

// Somebody sets out, and may still turn back: they accept once they have come.
HttpResponse FollowInvitation(Call& call, Database& database) {
  // Unlock doesn't look at who calls, so the invitation has to be opened from the recipient's side
  // before it.
  const Json open = Invitations().Open(call, database, Asked::Side::Recipient);
  Unlock(database, call.parts[0]);
  return SocialData(open);
}

HttpResponse AcceptInvitation(Call& call, Database& database) {
  const Json accepted = Invitations().Settle(call, database, Asked::Side::Recipient, "accepted");
  // Needed here as well, for those who accept without having followed.
  Unlock(database, call.parts[0]);
  return SocialData(accepted);
}

HttpResponse RefuseInvitation(Call& call, Database& database) {
  return SocialData(Invitations().Settle(call, database, Asked::Side::Recipient, "refused"));
}

// The one answer that is the sender's to give; the others are settled from the recipient's side.
HttpResponse CancelInvitation(Call& call, Database& database) {
  return SocialData(Invitations().Settle(call, database, Asked::Side::Sender, "cancelled"));
}

}  // namespace

// The `{}` of a path reaches the handlers as call.parts[0], the id of the invitation.
void AddInvitations(Backend& backend) {
  backend.storage.Keep("invitations", InvitationTables);
  backend.routes.Writes("POST /SceneInvitations/create", Invite);
  backend.routes.Reads("GET /SceneInvitations/pending", WaitingInvitations);
  backend.routes.Reads("GET /SceneInvitations/sent", SentInvitations);
  backend.routes.Writes("POST /SceneInvitations/follow/{}", FollowInvitation);
  backend.routes.Writes("POST /SceneInvitations/accept/{}", AcceptInvitation);
  backend.routes.Writes("POST /SceneInvitations/refuse/{}", RefuseInvitation);
  backend.routes.Writes("POST /SceneInvitations/cancel/{}", CancelInvitation);
}
