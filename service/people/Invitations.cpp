#include "base/Random.h"
#include "base/Text.h"
#include "service/people/Friends.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

constexpr size_t LongestMessage = 500, LongestRoom = 128;
constexpr int MostWaiting = 30;  // of one person: nobody can flood the others

constexpr const char* Tables[] = {
    R"(CREATE TABLE invitations (
         id TEXT PRIMARY KEY, sender INTEGER NOT NULL, recipient INTEGER NOT NULL,
         scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE, room TEXT NOT NULL, mode TEXT NOT NULL,
         message TEXT NOT NULL, status TEXT NOT NULL DEFAULT 'pending',
         waives INTEGER NOT NULL,  -- the sender may let people in without the scene's password
         created TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ')), responded TEXT,
         expires TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%SZ', 'now', '+1 day')));
       CREATE INDEX invitationsOfRecipient ON invitations (recipient, status);
       CREATE INDEX invitationsOfSender ON invitations (sender, created);)"};

constexpr char Still[] = " AND status = 'pending' AND expires > strftime('%Y-%m-%dT%H:%M:%SZ')";

Json Read(Database& database, const std::string& which, int64_t person, std::string_view id = {}, int64_t limit = 100) {
  Json all = Json::array();
  Rows rows = database.Ask(
      "SELECT invitations.id, scene, scenes.title, scenes.image, mode, room,"
      " sender, a.first || ' ' || a.last, a.username, a.image, recipient, b.first || ' ' || b.last, b.username,"
      " iif(status = 'pending' AND expires <= strftime('%Y-%m-%dT%H:%M:%SZ'), 'expired', status), message,"
      " scenes.password <> '' AND NOT waives, created, responded, expires"
      " FROM invitations JOIN scenes ON scenes.id = scene"
      " JOIN people a ON a.id = sender JOIN people b ON b.id = recipient WHERE " +
          which + " ORDER BY created DESC, invitations.rowid DESC LIMIT ?3",
      person, id, limit);
  while (rows.Next()) {
    Json one;
    int column = 0;
    for (const char* name : {"id", "sceneId", "sceneTitle", "sceneImage", "mode", "room", "fromUserId", "fromName",
                             "fromUsername", "fromImage", "toUserId", "toName", "toUsername", "status", "message",
                             "needsPassword", "createdAt", "respondedAt", "expiresAt"}) {
      const std::string_view key = name;
      if (key == "needsPassword")
        one[name] = rows.Number(column) != 0;
      else if (key.ends_with("Id"))
        one[name] = rows.Number(column);
      else if (!rows.Empty(column))
        one[name] = rows.Text(column);
      ++column;
    }
    all.push_back(std::move(one));
  }
  return all;
}

Person Recipient(Call& call, Database& database) {
  const std::string to = Text::Trim(TextOf(call.body, "to"));
  // Who asks for many names that don't exist is guessing.
  Guesses::Try attempt = call.backend.guesses.Begin("invite", "person " + std::to_string(call.person.id));
  Rows rows =
      database.Ask("SELECT id, username, admin FROM people WHERE iif(?1 = '', id = ?2, username = ?1 OR email = ?1)",
                   to, WholeOf(call.body, "toUserId"));
  if (!rows.Next()) throw Refusal{404, "not_found", "There is no such account."};
  attempt.Right();
  Person person{rows.Number(0), std::string(rows.Text(1)), rows.Number(2) != 0};
  if (person.id == call.person.id) throw Refusal{400, "self", "This is your own account."};
  return person;
}

HttpResponse Invite(Call& call, Database& database) {
  const SceneRights rights = SceneToEnter(database, call.person, WholeOf(call.body, "sceneId"));
  const std::string message = TextOf(call.body, "message"), room = TextOf(call.body, "room");
  if (Text::Length(message) > LongestMessage) throw Refusal{400, "too_large", "The message is too long."};
  const Person to = Recipient(call, database);
  try {
    SceneToFind(database, to, rights.scene);
  } catch (const Refusal&) {
    throw Refusal{403, "forbidden", "This scene is private, and they may not see it."};
  }
  Rows waiting =
      database.Ask("SELECT id FROM invitations WHERE sender = ? AND recipient = ? AND scene = ?" + std::string(Still),
                   call.person.id, to.id, rights.scene);
  std::string id = waiting.Next() ? std::string(waiting.Text(0)) : "";
  const bool again = !id.empty();
  if (again) {
    database.Run("UPDATE invitations SET room = ?, message = ? WHERE id = ?", room.substr(0, LongestRoom), message, id);
  } else {
    Rows sent = database.Ask("SELECT count(*) FROM invitations WHERE sender = ?" + std::string(Still), call.person.id);
    if (sent.Next() && sent.Number(0) >= MostWaiting)
      throw Refusal{429, "slow_down", "Wait until some of them have answered."};
    id = "inv_" + Secure::HexId();
    const bool trains = TextOf(call.body, "mode") == "training";
    database.Run(
        "INSERT INTO invitations (id, sender, recipient, scene, room, mode, message, waives)"
        " VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
        id, call.person.id, to.id, rights.scene, room.substr(0, LongestRoom), trains ? "training" : "learning", message,
        rights.mayEdit);
  }
  Json made = Read(database, "sender = ?1 AND invitations.id = ?2", call.person.id, id).at(0);
  made["alreadyPending"] = again;
  return Social({{"success", true}, {"data", std::move(made)}});
}

HttpResponse Waiting(Call& call, Database& database) {
  return Social({{"success", true}, {"data", Read(database, "recipient = ?1" + std::string(Still), call.person.id)}});
}

HttpResponse Sent(Call& call, Database& database) {
  const int64_t limit = std::clamp<int64_t>(call.Query("limit", 30), 1, 100);
  return Social({{"success", true}, {"data", Read(database, "sender = ?1", call.person.id, {}, limit)}});
}

HttpResponse Settle(Call& call, Database& database, const char* side, const char* status) {
  const std::string mine = std::string(side) + " = ?1 AND invitations.id = ?2";
  Json found = Read(database, mine, call.person.id, call.parts[0]);
  if (found.empty()) throw Refusal{404, "not_found", "This invitation is gone."};
  if (found[0]["status"] != "pending")
    throw Refusal{409, "not_pending", "This invitation was answered already.", {{"status", found[0]["status"]}}};
  database.Run("UPDATE invitations SET status = ?, responded = strftime('%Y-%m-%dT%H:%M:%SZ') WHERE id = ?", status,
               call.parts[0]);
  return Social({{"success", true}, {"data", Read(database, mine, call.person.id, call.parts[0]).at(0)}});
}

HttpResponse Accept(Call& call, Database& database) {
  HttpResponse answer = Settle(call, database, "recipient", "accepted");
  // Who may change a scene lets this person in, and nobody else, without its password.
  database.Run(
      "INSERT OR IGNORE INTO unlocked (scene, person) SELECT scene, recipient FROM invitations"
      " WHERE id = ? AND waives",
      call.parts[0]);
  return answer;
}

HttpResponse Refuse(Call& call, Database& database) { return Settle(call, database, "recipient", "refused"); }
HttpResponse Cancel(Call& call, Database& database) { return Settle(call, database, "sender", "cancelled"); }

}  // namespace

void AddInvitations(Backend& backend) {
  backend.storage.Keep("invitations", Tables);
  backend.routes.Writes("POST /SceneInvitations/create", Invite);
  backend.routes.Reads("GET /SceneInvitations/pending", Waiting);
  backend.routes.Reads("GET /SceneInvitations/sent", Sent);
  backend.routes.Writes("POST /SceneInvitations/accept/{}", Accept);
  backend.routes.Writes("POST /SceneInvitations/refuse/{}", Refuse);
  backend.routes.Writes("POST /SceneInvitations/cancel/{}", Cancel);
}
