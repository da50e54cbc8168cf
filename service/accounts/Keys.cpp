/*
 * Gives out keys and finds the person behind one. Most are random and have a row in the table of
 * keys, found by their hash; signed ones have no row and carry their kind, person and end
 * themselves. Holder accepts both, and Asker builds on it for requests.
 */
#include "service/accounts/Keys.h"

#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Hash.h"
#include "base/words/Dates.h"

namespace {

std::string Hashed(std::string_view key) { return Text::Hex(Hash::Sha256(key)); }

// Kept keys are hex and can't begin like this, so Holder can tell the two sorts apart.
constexpr std::string_view Signed = "signed.";

// Empty where there is no such account.
std::string Signature(Database& database, std::string_view what, int64_t person) {
  // Also without a row until MakeSecret has run. The password column is part of what is signed, so
  // a new password voids the signed keys of its account.
  Rows rows = database.Ask("SELECT secret, password FROM keySecret, people WHERE id = ?", person);
  if (!rows.Next()) return {};
  return Text::Hex(Hash::HmacSha256(rows.Text(0), std::string(what) + "." + std::string(rows.Text(1))));
}

}  // namespace

int64_t Keys::Now() { return Dates::WholeSeconds(Dates::Now()); }

std::string Keys::Give(Database& database, Kind kind, int64_t person, int64_t seconds) {
  return GiveFor(database, kind, "", person, seconds);
}

std::string Keys::GiveFor(Database& database, Kind kind, const std::string& about, int64_t person, int64_t seconds) {
  std::string key = Text::Hex(Secure::Bytes(32));
  constexpr int64_t MostOfKind = 300;  // a class may share an account
  database.Run("DELETE FROM keys WHERE person = ? AND ends < ?", person, Now());
  // Makes room for one: of 300 keys the 299 that end last stay, and the new one makes 300 again.
  // SQLite takes an OFFSET only after a LIMIT, and -1 means none.
  database.Run(
      "DELETE FROM keys WHERE hash IN (SELECT hash FROM keys WHERE person = ? AND kind = ? ORDER BY ends DESC"
      " LIMIT -1 OFFSET ?)",
      person, static_cast<int>(kind), MostOfKind - 1);
  database.Run("INSERT INTO keys (hash, kind, person, ends) VALUES (?, ?, ?, ?)", Hashed(key + about),
               static_cast<int>(kind), person, Now() + seconds);
  return key;
}

std::string Keys::Sign(Database& database, Kind kind, int64_t person, int64_t seconds) {
  // For kind 1 and person 42 this reads "signed.1.42." and the end. Asking for more than a day
  // gives a day.
  const std::string what = std::string(Signed) + std::to_string(static_cast<int>(kind)) + "." + std::to_string(person) +
                           "." + std::to_string(Now() + std::min(seconds, LongestSigned));
  return what + "." + Signature(database, what, person);
}

void Keys::MakeSecret(Database& database) {
  // A second secret would void what the first has signed.
  if (database.Ask("SELECT 1 FROM keySecret").Next()) return;
  const std::string secret = Secure::Bytes(32);
  database.Run("INSERT INTO keySecret VALUES (?)", Blob{secret});
}

int64_t Keys::Holder(Database& database, Kind kind, std::string_view key) {
  if (key.starts_with(Signed)) {
    const std::vector<std::string> parts = Text::Split(key, ".");
    // Five parts: the prefix, kind, person, end and signature.
    if (parts.size() != 5 || ToNumber(parts[1]) != static_cast<int>(kind) || ToNumber(parts[3]) <= Now()) return 0;
    const int64_t person = ToNumber(parts[2]);
    const std::string right = Signature(database, key.substr(0, key.rfind('.')), person);
    // An empty signature means no account, and must not match an empty last part.
    return !right.empty() && Hash::EqualInConstantTime(right, parts[4]) ? person : 0;
  }
  std::string hash = Hashed(key);
  Rows rows = database.Ask("SELECT person FROM keys WHERE hash = ? AND kind = ? AND ends > ?", hash,
                           static_cast<int>(kind), Now());
  return rows.Next() ? rows.Number(0) : 0;
}

void Keys::End(Database& database, Kind kind, std::string_view key, int64_t seconds) {
  // Only ever shortens: a key with 10 seconds left keeps them when 60 are given. Signed keys have
  // no row and stay as they are.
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
    // Without localAccounts only accounts with "here" at 0 are found. A holder of 0 finds none,
    // and ends in the same 401 as a missing header.
    Rows rows =
        database.Ask("SELECT id, username, admin FROM people WHERE id = ? AND here <= ?", holder, localAccounts);
    if (rows.Next()) return {rows.Number(0), std::string(rows.Text(1)), rows.Number(2) != 0};
  }
  throw Refusal{401, "signed_out", ""};
}
