#include "service/accounts/Keys.h"

#include "service/accounts/Secrets.h"

int64_t Keys::Now() {
  return std::chrono::duration_cast<std::chrono::seconds>(std::chrono::system_clock::now().time_since_epoch()).count();
}

std::string Keys::Give(Database& database, Kind kind, int64_t person, int64_t seconds) {
  std::string key = Secrets::RandomWord(32);
  database.Run("DELETE FROM keys WHERE person = ? AND ends < ?", person, Now());
  database.Run("INSERT INTO keys (hash, kind, person, ends) VALUES (?, ?, ?, ?)", Secrets::Hash(key),
               static_cast<int>(kind), person, Now() + seconds);
  return key;
}

int64_t Keys::Holder(Database& database, Kind kind, std::string_view key) {
  std::string hash = Secrets::Hash(key);
  Rows rows = database.Ask("SELECT person FROM keys WHERE hash = ? AND kind = ? AND ends > ?", hash,
                           static_cast<int>(kind), Now());
  return rows.Next() ? rows.Number(0) : 0;
}

void Keys::End(Database& database, Kind kind, std::string_view key, int64_t seconds) {
  database.Run("UPDATE keys SET ends = min(ends, ?) WHERE hash = ? AND kind = ?", Now() + seconds, Secrets::Hash(key),
               static_cast<int>(kind));
}

Person Keys::Asker(Database& database, const HttpRequest& request) {
  std::string line = request.Header("authorization");
  constexpr std::string_view Bearer = "Bearer ";
  if (line.starts_with(Bearer)) {
    int64_t holder = Holder(database, Kind::SignIn, std::string_view(line).substr(Bearer.size()));
    Rows rows = database.Ask("SELECT id, username, admin FROM people WHERE id = ? AND here <= ?", holder,
                             request.fromThisMachine);
    if (rows.Next()) return {rows.Number(0), std::string(rows.Text(1)), rows.Number(2) != 0};
  }
  throw Refusal{401, "signed_out", ""};
}
