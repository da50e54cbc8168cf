#include "service/accounts/Accounts.h"

#include "base/Text.h"
#include "base/words/Dates.h"
#include "service/accounts/Keys.h"
#include "service/accounts/LookAlike.h"
#include "service/accounts/Secrets.h"
#include "service/accounts/Words.h"
#include "service/routing/Backend.h"

namespace {

constexpr int64_t Hour = 3600, Day = 24 * Hour, DeviceKept = 365 * Day;  // seconds
// A sign-in renews itself, unless nobody comes back for the second time.
constexpr int64_t SignInLasts = 7 * Day, SignedOutAfter = 90 * Day;

constexpr const char* AccountTables[] = {
    R"(CREATE TABLE people (
         id INTEGER PRIMARY KEY AUTOINCREMENT,
         username TEXT NOT NULL UNIQUE COLLATE NOCASE,
         email TEXT NOT NULL UNIQUE COLLATE NOCASE,
         first TEXT NOT NULL, last TEXT NOT NULL,
         password TEXT NOT NULL,
         admin INTEGER NOT NULL DEFAULT 0,
         here INTEGER NOT NULL DEFAULT 0,  -- signs in where local accounts may
         image TEXT NOT NULL DEFAULT '', avatar TEXT NOT NULL DEFAULT '',
         tours TEXT NOT NULL DEFAULT '{}');
       CREATE TABLE keys (
         hash TEXT PRIMARY KEY, kind INTEGER NOT NULL, person INTEGER NOT NULL, ends INTEGER NOT NULL) WITHOUT ROWID;
       CREATE INDEX keysOfPerson ON keys (person, ends);)",
    "CREATE TABLE keySecret (secret BLOB NOT NULL)",
    "ALTER TABLE people ADD COLUMN language TEXT NOT NULL DEFAULT ''",  // in which they last signed in
    // Names that look the same have the same here.
    "ALTER TABLE people ADD COLUMN looks TEXT NOT NULL DEFAULT ''; CREATE INDEX looksOfPeople ON people (looks)",
    "UPDATE people SET looks = ''",                                        // compared more strictly from here on
    "ALTER TABLE people ADD COLUMN signedUp INTEGER NOT NULL DEFAULT 0"};  // 0: before this was noted

// The record of an account as clients read it, with new keys.
Json Record(Call& call, Database& database, int64_t person, Keys::Maker key) {
  if (key == &Keys::Give)  // letters that others cause are written in their language
    database.Run("UPDATE people SET language = ?1 WHERE id = ?2 AND language <> ?1",
                 Words(call.request.Header("accept-language")).language(), person);
  Rows rows =
      database.Ask("SELECT first, last, admin, image, username, avatar, email, tours FROM people WHERE id = ?", person);
  if (!rows.Next()) throw Refusal{404, "not_found", "There is no such account."};
  Json user{{"Result", true},
            {"token", key(database, Keys::Kind::SignIn, person, SignInLasts)},
            {"refreshToken", key(database, Keys::Kind::Refresh, person, SignedOutAfter)},
            {"Id", std::to_string(person)},
            {"Nom", rows.Text(1)},
            {"Prenom", rows.Text(0)},
            {"isAdmin", rows.Number(2)},
            {"Image", rows.Text(3)},
            {"Username", rows.Text(4)},
            {"avatar", rows.Text(5)},
            {"Password", nullptr},
            {"Email", rows.Text(6)},
            {"Validate", 1},
            {"error", nullptr}};
  user.update(ReadJson(rows.Text(7)).OrDefault());
  return user;
}

// Does what gives somebody keys. On a full disk they are signed instead of kept, so that people can still come in.
template <class F>
auto WithKeys(Storage& storage, F work) {
  try {
    return storage.Write([&](Database& database) { return work(database, &Keys::Give); });
  } catch (const DatabaseFailure& failure) {
    if (!failure.Full()) throw;
    return storage.Read([&](Database& database) { return work(database, &Keys::Sign); });
  }
}

// A device that has signed in keeps a key by which the service knows it again.
HttpResponse SignedIn(Call& call, int64_t person, bool isKnownDevice = false) {
  return Reply::Whole(WithKeys(call.backend.storage, [&](Database& database, Keys::Maker key) {
    Json record = Record(call, database, person, key);
    if (!isKnownDevice && key == &Keys::Give) record["device"] = key(database, Keys::Kind::Device, person, DeviceKept);
    return record;
  }));
}

HttpResponse RefusedFields(const std::string& error, const std::map<std::string, std::string>& byField) {
  Json answer;
  for (const char* field : {"Nom", "Prenom", "Username", "Password", "Email"}) {
    auto found = byField.find(field);
    answer[field] = found == byField.end() ? Json::array() : Json::array({found->second});
  }
  answer["error"] = error;
  HttpResponse response = Reply::Whole(answer);
  response.status = 400;
  return response;
}

struct StoredAccount {
  int64_t person = 0;
  std::string password;  // locked
};

// An account by its name, and by its address if one is given.
StoredAccount Find(Call& call, const std::string& username, const std::string& email = {}) {
  return call.backend.storage.Read([&](Database& database) {
    Rows rows =
        database.Ask("SELECT id, password FROM people WHERE username = ?1 AND (?2 = '' OR email = ?2) AND here <= ?3",
                     username, email, call.backend.localAccounts);
    return rows.Next() ? StoredAccount{rows.Number(0), std::string(rows.Text(1))} : StoredAccount{};
  });
}

HttpResponse Connect(Call& call) {
  const std::string name = Text::Trim(TextOf(call.body, "Username")), device = TextOf(call.body, "device"),
                    account = "account " + Text::Lower(name);
  const StoredAccount known = Find(call, name);
  const bool isKnownDevice = known.person && !device.empty() && call.backend.storage.Read([&](Database& database) {
    return Keys::Holder(database, Keys::Kind::Device, device) == known.person;
  });
  // A device on which this person has signed in before has tries of its own: nobody keeps them out by wrong ones.
  Guesses& guesses = call.backend.guesses;
  std::vector<Guesses::Try> attempts;
  if (isKnownDevice) {
    attempts.push_back(guesses.Begin(account, "device " + device));
  } else {
    attempts.push_back(guesses.Begin(account, call.request.from, Guesses::OfAnAddress));
    attempts.push_back(guesses.BeginFromEverywhere(account));
  }
  // Outside of every transaction: it takes a tenth of a second.
  if (!Secrets::Opens(TextOf(call.body, "Password"), known.password)) {
    return RefusedFields("The user name or the password is wrong.", {});
  }
  for (Guesses::Try& attempt : attempts) attempt.Right();
  return SignedIn(call, known.person, isKnownDevice);
}

bool LooksLikeEmail(std::string_view text) {
  size_t at = text.find('@'), dot = text.rfind('.');
  return at > 0 && at != std::string_view::npos && text.find('@', at + 1) == std::string_view::npos &&
         text.find(' ') == std::string_view::npos && dot != std::string_view::npos && dot > at + 1 &&
         dot + 1 < text.size();
}

HttpResponse Register(Call& call) {
  std::string username = LookAlike::WithoutInvisible(TextOf(call.body, "Username")),
              email = Text::Trim(TextOf(call.body, "Email"));
  std::string first = LookAlike::WithoutInvisible(TextOf(call.body, "Prenom")),
              last = LookAlike::WithoutInvisible(TextOf(call.body, "Nom"));
  std::string password = TextOf(call.body, "Password");
  std::map<std::string, std::string> problems;
  auto check = [&](const char* field, const std::string& text, size_t least, size_t most) {
    size_t length = Text::Length(text);
    if (length < least || length > most)
      problems[field] = "Needs " + std::to_string(least) + " to " + std::to_string(most) + " characters.";
  };
  check("Nom", last, 1, 50);  // some names are as short as that
  check("Prenom", first, 1, 50);
  check("Username", username, 3, 50);
  check("Password", password, Secrets::Shortest, Secrets::Longest);
  if (!LooksLikeEmail(email) || Text::Length(email) > 254) problems["Email"] = "This is no e-mail address.";
  if (!problems.empty()) return RefusedFields("Some fields can't be used.", problems);
  if (call.backend.isDiskLow()) throw DiskFull();

  call.backend.guesses.Begin("register " + Text::Lower(username), call.request.from,
                             Guesses::OfAnAddress);  // accounts have an end, too
  const std::string locked = Secrets::Locked(password), looks = LookAlike::Of(username);
  HttpResponse answer = call.backend.storage.Write([&](Database& database) {
    if (database.Ask("SELECT 1 FROM people WHERE username = ?", username).Next() ||
        LookAlike::IsTaken(database, username)) {
      problems["Username"] = "This name is taken.";
    }
    if (database.Ask("SELECT 1 FROM people WHERE email = ?", email).Next()) {
      problems["Email"] = "This address has an account already.";
    }
    if (!problems.empty()) return RefusedFields("Some fields can't be used.", problems);
    int64_t person = database.Add(
        "INSERT INTO people (username, email, first, last, password, looks, signedUp)"
        " VALUES (?, ?, ?, ?, ?, ?, unixepoch())",
        username, email, first, last, locked, looks);
    Json record = Record(call, database, person, &Keys::Give);
    record["device"] = Keys::Give(database, Keys::Kind::Device, person, DeviceKept);
    return Reply::Whole(record);
  });
  if (answer.status == 200) return answer;
  // A program that asks again because the answer was lost has this account already, and knows its password.
  Guesses::Try attempt =
      call.backend.guesses.Begin("account " + Text::Lower(username), call.request.from, Guesses::OfAnAddress);
  Guesses::Try overall = call.backend.guesses.BeginFromEverywhere("account " + Text::Lower(username));
  StoredAccount known = Find(call, username, email);
  if (!known.person || !Secrets::Opens(password, known.password)) return answer;
  attempt.Right();
  overall.Right();
  return SignedIn(call, known.person);
}

HttpResponse SignInAgain(Call& call) {
  std::string key = TextOf(call.body, "refreshToken");
  return Reply::Whole(WithKeys(call.backend.storage, [&](Database& database, Keys::Maker maker) -> Json {
    int64_t person = Keys::Holder(database, Keys::Kind::Refresh, key);
    if (!database.Ask("SELECT 1 FROM people WHERE id = ? AND here <= ?", person, call.backend.localAccounts).Next()) {
      return {{"Result", false}, {"error", "Please sign in again."}};
    }
    // The old one still helps for an hour: the answer with the new one may be lost on its way.
    if (maker == &Keys::Give) Keys::End(database, Keys::Kind::Refresh, key, Hour);
    return Record(call, database, person, maker);
  }));
}

// From now on, nobody comes in with what this device has had.
HttpResponse SignOut(Call& call, Database& database) {
  constexpr std::string_view Bearer = "Bearer ";
  Keys::End(database, Keys::Kind::SignIn, call.request.Header("authorization").substr(Bearer.size()), 0);
  Keys::End(database, Keys::Kind::Refresh, TextOf(call.body, "refreshToken"), 0);
  Keys::End(database, Keys::Kind::Ticket, TextOf(call.body, "ticket"), 0);
  return Reply::Done();
}

// Which tours somebody has seen, by device.
HttpResponse KeepTours(Call& call, Database& database) {
  Rows rows = database.Ask("SELECT tours FROM people WHERE id = ?", call.person.id);
  Json tours = rows.Next() ? ReadJson(rows.Text(0)).OrDefault() : Json::object();
  for (const char* tour : {"tutorial_pc", "tutorial_mobile", "tutorial_vr"}) {
    if (call.body.contains(tour)) tours[tour] = WholeOf(call.body, tour);
  }
  database.Run("UPDATE people SET tours = ? WHERE id = ?", WriteJson(tours), call.person.id);
  tours["success"] = true;
  return Reply::Whole(tours);
}

HttpResponse Ticket(Call& call) {
  constexpr int64_t Lasts = 12 * Hour;
  const std::string ticket = WithKeys(call.backend.storage, [&](Database& database, Keys::Maker key) {
    return key(database, Keys::Kind::Ticket, call.person.id, Lasts);
  });
  return Reply::Whole({{"ticket", ticket}, {"expiresAt", Dates::Utc(Dates::Now() + std::chrono::seconds(Lasts))}});
}

HttpResponse Version(Call&) {
  return Reply::Whole(
      {{"isUpdates", false}, {"version", ""}, {"linkMobile", ""}, {"linkPc", ""}, {"linkVr", ""}, {"description", ""}});
}

}  // namespace

void AddAccounts(Backend& backend) {
  backend.storage.Keep("accounts", AccountTables);
  backend.storage.Write(Keys::MakeSecret);
  backend.storage.Write(&LookAlike::AddMissing);
  backend.routes.asker = [&backend](Database& database, const HttpRequest& request) {
    return Keys::Asker(database, request, backend.localAccounts);
  };
  backend.routes.Public("GET /tps/update", Version);
  backend.routes.Public("POST /users/connect", Connect, Routes::Slow);
  backend.routes.Public("POST /users/register", Register, Routes::Slow);
  backend.routes.Public("POST /users/refreshTokenLogin", SignInAgain);
  backend.routes.Writes("POST /users/signOut", SignOut);
  backend.routes.Works("POST /photon/ticket", Ticket);
  backend.routes.Writes("POST /tutorials/edit", KeepTours);
}
