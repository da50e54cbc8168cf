/*
 * Stores the bodies of successful answers in a table, by person, request and key, and finds them
 * again. Once asks Find first, runs the work only when nothing is there, and then stores what came
 * out. All of it goes through the one Database that the caller hands in, so inside one write
 * transaction the work and its answer are kept together or not at all.
 */
#include "service/routing/Answers.h"

#include "base/words/Dates.h"
#include "service/routing/Backend.h"

namespace {

// Seconds. A program that was cut off asks again as soon as it can, but it may not run for weeks. For so long only
// small answers are kept.
constexpr int64_t Lifetime = 90 * 24 * 3600, LifetimeOfLarge = 24 * 3600;

// For a text, length() counts characters; as a BLOB it counts bytes, as std::ssize does for the
// rows that Once adds.
constexpr const char* AnswerTables[] = {
    R"(CREATE TABLE answers (
         person INTEGER NOT NULL, request TEXT NOT NULL, key TEXT NOT NULL, body TEXT NOT NULL, at INTEGER NOT NULL,
         PRIMARY KEY (person, request, key)) WITHOUT ROWID;
       CREATE INDEX answersByAge ON answers (at);)",
    R"(ALTER TABLE answers ADD COLUMN bytes INTEGER NOT NULL DEFAULT 0;
       UPDATE answers SET bytes = length(CAST(body AS BLOB));
       CREATE INDEX answersOfPerson ON answers (person, bytes);
       CREATE INDEX largeAnswers ON answers (at) WHERE bytes > 65536;)"};

std::string KeyOf(const Call& call) {
  // An empty key means that nothing is looked up or stored. Keys that agree in their first 100
  // bytes count as the same.
  return call.request.method == "GET" ? "" : call.request.Header("idempotency-key").substr(0, 100);
}

std::string RequestOf(const Call& call) { return call.request.method + " " + call.request.path; }

}  // namespace

void Answers::Keep(Backend& backend) {
  backend.storage.Keep("answers", AnswerTables);
  backend.storageUse.Count("SELECT sum(bytes) FROM answers WHERE person = ?");
}

std::optional<HttpResponse> Answers::Find(Database& database, const Call& call) {
  const std::string key = KeyOf(call), request = RequestOf(call);
  if (key.empty()) return std::nullopt;
  Rows rows = database.Ask("SELECT body FROM answers WHERE person = ? AND request = ? AND key = ?", call.person.id,
                           request, key);
  return rows.Next() ? std::optional(Reply::Text(std::string(rows.Text(0)))) : std::nullopt;
}

HttpResponse Answers::Once(Database& database, const Call& call, const std::function<HttpResponse(Database&)>& work) {
  if (std::optional<HttpResponse> earlier = Find(database, call)) return *earlier;
  HttpResponse answer = work(database);
  // A failed answer isn't stored, so asking again with the same key does the work again.
  if (const std::string key = KeyOf(call); !key.empty() && answer.status == 200) {
    const int64_t now = Dates::WholeSeconds(Dates::Now());
    database.Run("DELETE FROM answers WHERE at < ?", now - Lifetime);
    // Has the same condition as the partial index `largeAnswers`, which lets SQLite use it.
    database.Run("DELETE FROM answers WHERE bytes > 65536 AND at < ?", now - LifetimeOfLarge);
    database.Run("INSERT INTO answers VALUES (?, ?, ?, ?, ?, ?)", call.person.id, RequestOf(call), key, answer.body,
                 now, std::ssize(answer.body));
  }
  return answer;
}
