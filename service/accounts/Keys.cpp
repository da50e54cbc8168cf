#include "service/accounts/Keys.h"

#include "base/Dates.h"
#include "base/Hash.h"
#include "base/Random.h"
#include "base/Text.h"

namespace {

std::string Hashed(std::string_view key) { return Text::Hex(Hash::Sha256(key)); }

}  // namespace

int64_t Keys::Now() { return Dates::WholeSeconds(Dates::Now()); }

std::string Keys::Give(Database& database, Kind kind, int64_t person, int64_t seconds) {
  std::string key = Text::Hex(Secure::Bytes(32));
  database.Run("DELETE FROM keys WHERE person = ? AND ends < ?", person, Now());
  database.Run("INSERT INTO keys (hash, kind, person, ends) VALUES (?, ?, ?, ?)", Hashed(key), static_cast<int>(kind),
               person, Now() + seconds);
  return key;
}

int64_t Keys::Holder(Database& database, Kind kind, std::string_view key) {
  std::string hash = Hashed(key);
  Rows rows = database.Ask("SELECT person FROM keys WHERE hash = ? AND kind = ? AND ends > ?", hash,
                           static_cast<int>(kind), Now());
  return rows.Next() ? rows.Number(0) : 0;
}

void Keys::End(Database& database, Kind kind, std::string_view key, int64_t seconds) {
  database.Run("UPDATE keys SET ends = min(ends, ?) WHERE hash = ? AND kind = ?", Now() + seconds, Hashed(key),
               static_cast<int>(kind));
}

Person Keys::PersonOf(Database& database, int64_t id) {
  Rows rows = database.Ask("SELECT id, username, admin FROM people WHERE id = ?", id);
  return rows.Next() ? Person{rows.Number(0), std::string(rows.Text(1)), rows.Number(2) != 0} : Person{};
}

Person Keys::Asker(Database& database, const HttpRequest& request, bool localAccounts) {
  std::string line = request.Header("authorization");
  constexpr std::string_view Bearer = "Bearer ";
  if (line.starts_with(Bearer)) {
    int64_t holder = Holder(database, Kind::SignIn, std::string_view(line).substr(Bearer.size()));
    Rows rows =
        database.Ask("SELECT id, username, admin FROM people WHERE id = ? AND here <= ?", holder, localAccounts);
    if (rows.Next()) return {rows.Number(0), std::string(rows.Text(1)), rows.Number(2) != 0};
  }
  throw Refusal{401, "signed_out", ""};
}
