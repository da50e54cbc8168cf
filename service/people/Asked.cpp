/*
 * Carries a question between two people from asking to its end, for whichever table the Asked
 * object names. Find builds the one SELECT that the other methods read questions through, and
 * turns rows into the JSON that clients get. A new question passes Recipient, Message and MayAsk
 * before the caller inserts it, and Made then reads it back and tells both people. Settle ends it:
 * Open checks that it is the caller's and still pending, then the new status is written and told
 * to both. What isn't allowed leaves as a thrown Refusal.
 */
#include "service/people/Asked.h"

#include "base/Random.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "service/accounts/StockWords.h"
#include "service/routing/Backend.h"

namespace {

// The table is called "asked" here, and the two people "a" and "b".
constexpr std::pair<const char*, const char*> Common[] = {
    {"id", "asked.id"},
    {"fromUserId", "sender"},
    {"fromName", "a.first || ' ' || a.last"},
    {"fromUsername", "a.username"},
    {"fromImage", "a.image"},
    {"toUserId", "recipient"},
    {"toName", "b.first || ' ' || b.last"},
    {"toUsername", "b.username"},
    {"toImage", "b.image"},
    {"status", "iif(status = 'pending' AND expires <= strftime('%Y-%m-%dT%H:%M:%SZ'), 'expired', status)"},
    {"message", "message"},
    {"createdAt", "created"},
    {"respondedAt", "responded"},
    {"expiresAt", "expires"}};

// The name decides the JSON type: "needs..." becomes a boolean, "...Id" a number, the rest text.
// The plain "id" has a small i and so stays text. Empty columns are left out, so "respondedAt" is
// missing until there is an answer.
void Add(Json& one, const std::string& name, Rows& rows, int column) {
  if (rows.Empty(column)) return;
  if (name.starts_with("needs")) {
    one[name] = rows.Number(column) != 0;
  } else if (name.ends_with("Id")) {
    one[name] = rows.Number(column);
  } else {
    one[name] = rows.Text(column);
  }
}

}  // namespace

HttpResponse Social(Json answer) {
  answer["serverTime"] = Dates::Utc(Dates::Now(), 3);
  return Reply::Whole(answer);
}

HttpResponse SocialData(Json data) { return Social({{"success", true}, {"data", std::move(data)}}); }

// The columns are read back by position, so both loops below must keep the order of the SELECT.
// `which` goes into the SQL as it stands and must be fixed text; values belong in ?1 and ?2. Dates
// have whole seconds, so rowid orders questions made within the same one.
Json Asked::Find(Database& database, const std::string& which, int64_t first, std::string_view second,
                 int64_t limit) const {
  std::string wanted;
  for (const auto& [name, column] : Common) wanted.append(wanted.empty() ? "" : ", ").append(column);
  for (const std::string& column : columns) wanted.append(", ").append(column);
  Json all = Json::array();
  Rows rows = database.Ask("SELECT " + wanted + " FROM " + table + " asked " + join +
                               " JOIN people a ON a.id = sender JOIN people b ON b.id = recipient WHERE " + which +
                               " ORDER BY created DESC, asked.rowid DESC LIMIT ?3",
                           first, second, limit);
  while (rows.Next()) {
    Json one;
    int column = 0;
    for (const auto& [name, from] : Common) Add(one, name, rows, column++);
    for (const std::string& name : names) Add(one, name, rows, column++);
    all.push_back(std::move(one));
  }
  return all;
}

Json Asked::Received(const Call& call, Database& database) const {
  const StockWords words(call, StockWords::Spaces);
  Json waiting = Find(database, std::string("recipient = ?1 AND ") + StillPending, call.person.id);
  for (Json& one : waiting) {
    if (one.contains("message")) one["message"] = words(TextOf(one, "message"));
  }
  return waiting;
}

Person Asked::Recipient(Call& call, Database& database) const {
  const std::string to = Text::Trim(TextOf(call.body, "to"));
  // Many questions to names that don't exist are guesses. Addresses count as well: one that exists tells whose it is.
  Guesses::Try attempt = call.backend.guesses.Begin("asked", "person " + std::to_string(call.person.id));
  // Somebody may have taken another's address as a name: with an "@" the address counts first.
  Rows rows = database.Ask(
      "SELECT id, username, admin FROM people WHERE iif(?1 = '', id = ?2, username = ?1 OR email = ?1)"
      " ORDER BY iif(instr(?1, '@'), email = ?1, username = ?1) DESC",
      to, WholeOf(call.body, "toUserId"));
  // An unknown name leaves before Right is called, and so does not count as a good attempt.
  if (!rows.Next()) throw Refusal{404, "not_found", "There is no such account."};
  if (to.find('@') == std::string::npos) attempt.Right();
  Person person{rows.Number(0), std::string(rows.Text(1)), rows.Number(2) != 0};
  if (person.id == call.person.id) throw Refusal{400, "self", "This is your own account."};
  return person;
}

std::string Asked::Message(const Call& call) const {
  std::string message = TextOf(call.body, "message");
  if (Text::Length(message) > LongestMessage) throw Refusal{400, "too_large", "The message is too long."};
  return message;
}

// Checks three limits in turn: questions still open, different people asked within a day, and how
// the last ones to this recipient ended. It only reads, so it has to run before the new question
// is inserted.
void Asked::MayAsk(Database& database, int64_t sender, int64_t recipient) const {
  Rows open = database.Ask("SELECT count(*) FROM " + table + " WHERE sender = ? AND " + StillPending, sender);
  if (open.Next() && open.Number(0) >= mostWaiting)
    throw Refusal{429, "slow_down", "Wait until some of them have answered."};
  // Each question rings somebody's devices, and tells who they are.
  constexpr int64_t MostInADay = 200;
  // Counts people, not questions: asking one person five times makes one.
  Rows today = database.Ask("SELECT count(DISTINCT recipient) FROM " + table +
                                " WHERE sender = ? AND created > strftime('%Y-%m-%dT%H:%M:%SZ', 'now', '-1 day')",
                            sender);
  if (today.Next() && today.Number(0) >= MostInADay)
    throw Refusal{429, "slow_down", "You have asked many people today. Please go on tomorrow."};
  // A refusal stands for a while, and each further one for longer. Who asks and withdraws all the time nags as well.
  constexpr int64_t Minute = 60, Waits[] = {Minute, 10 * Minute, 60 * Minute}, FreeWithdrawals = 2;
  // Looks at the last day alone, and only at what came after the latest accepted question, which
  // wipes the slate clean. The third column is the number of seconds since the latest refusal or
  // withdrawal.
  Rows ended = database.Ask(
      "SELECT sum(status = 'refused'), sum(status = 'cancelled'),"
      " unixepoch() - max(iif(status IN ('refused', 'cancelled'), unixepoch(responded), 0)) FROM " +
          table +
          " WHERE sender = ?1 AND recipient = ?2 AND coalesce(responded, created) > strftime('%Y-%m-%dT%H:%M:%SZ', "
          "'now', '-1 day')"
          " AND rowid > coalesce((SELECT max(rowid) FROM " +
          table + " WHERE sender = ?1 AND recipient = ?2 AND status = 'accepted'), 0)",
      sender, recipient);
  if (!ended.Next()) return;
  // One refusal and three withdrawals make 1 + (3 - 2) = 2, so the wait is 600 seconds; if the
  // last ended 240 seconds ago, 360 are left. From the third on it stays at an hour.
  const int64_t times = ended.Number(0) + std::max<int64_t>(ended.Number(1) - FreeWithdrawals, 0);
  if (times <= 0) return;
  const int64_t left = Waits[std::min<size_t>(static_cast<size_t>(times), std::size(Waits)) - 1] - ended.Number(2);
  if (left > 0) throw Refusal{429, "slow_down", "Give them some time.", {{"retryAfter", left}}};
}

// The row must be there already: at(0) throws if nothing is found.
Json Asked::Made(Call& call, Database& database, const std::string& id) const {
  Json made = Find(database, "sender = ?1 AND asked.id = ?2", call.person.id, id).at(0);
  TellBoth(call, event, made);
  return made;
}

// Both people get the same news, and "from" is whoever acts now, not whoever asked: when the
// recipient accepts, it carries the recipient's name and image.
void Asked::TellBoth(Call& call, const std::string& what, const Json& one) const {
  const bool sent = WholeOf(one, "fromUserId") == call.person.id;
  Json from{{"id", call.person.id}};
  for (auto [name, sender, recipient] : {std::tuple("name", "fromName", "toName"),
                                         {"username", "fromUsername", "toUsername"},
                                         {"image", "fromImage", "toImage"}})
    from[name] = TextOf(one, sent ? sender : recipient);
  const Json news{{"invitation", one}, {"from", std::move(from)}};
  call.Tell(WholeOf(one, "toUserId"), what, news);
  call.Tell(WholeOf(one, "fromUserId"), what, news);
}

// Ties the id to the caller's own side, so another person's question looks the same as one that
// doesn't exist.
static std::string Mine(Asked::Side side) {
  return std::string(side == Asked::Side::Sender ? "sender" : "recipient") + " = ?1 AND asked.id = ?2";
}

Json Asked::Open(Call& call, Database& database, Side side) const {
  Json found = Find(database, Mine(side), call.person.id, call.parts[0]);
  if (found.empty()) throw Refusal{404, "not_found", "This is gone."};
  // Find reports an overdue question as "expired" although the table still says "pending", so it
  // can't be answered either.
  if (found[0]["status"] != "pending")
    throw Refusal{409, "not_pending", "This was answered already.", {{"status", found[0]["status"]}}};
  return std::move(found[0]);
}

// Open is called for its checks alone. The question is read again after the update so that the
// answer and the news carry the new status and the time of it. The event is put together, as in
// "friend_invite_accepted".
Json Asked::Settle(Call& call, Database& database, Side side, const char* status) const {
  Open(call, database, side);
  database.Run("UPDATE " + table + " SET status = ?, responded = strftime('%Y-%m-%dT%H:%M:%SZ') WHERE id = ?", status,
               call.parts[0]);
  Json settled = Find(database, Mine(side), call.person.id, call.parts[0]).at(0);
  TellBoth(call, event + "_" + status, settled);
  return settled;
}
