/*
 * Lists, saves and deletes spaces, and lets people into those with a password. The lists read rows
 * with one common SELECT, which Space turns into JSON, adding how many people are inside and
 * putting stock texts into the asker's words. Saving goes the other way: texts are turned into
 * English, slow hashing is done first, and then one write checks the rights and changes the row. A
 * right password is remembered per person in openedSpaces until the space gets a new one. Changes
 * that may shut people out add the space's scenes to rightsChanged of the call.
 */
#include "service/spaces/Spaces.h"

#include "base/Text.h"
#include "service/accounts/Secrets.h"
#include "service/accounts/StockWords.h"
#include "service/routing/Backend.h"
#include "service/routing/ListPage.h"
#include "service/spaces/Removal.h"
#include "service/spaces/Rights.h"
#include "service/storage/NewNumber.h"

namespace {

// As ids are random, lists sort by `place`. Rows from before that column get their id as place,
// which keeps their old order.
constexpr const char* SpaceTables[] = {
    R"(CREATE TABLE categories (id INTEGER PRIMARY KEY, name TEXT NOT NULL);
       CREATE TABLE spaces (
         id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER NOT NULL, type TEXT NOT NULL, title TEXT NOT NULL,
         description TEXT NOT NULL, category TEXT NOT NULL, tags TEXT NOT NULL, see INTEGER NOT NULL,
         password TEXT NOT NULL DEFAULT '', image TEXT NOT NULL DEFAULT '',
         made TEXT NOT NULL DEFAULT (strftime('%Y-%m-%d %H:%M:%S', 'now')));
       CREATE INDEX spacesOfOwner ON spaces (owner);)",
    R"(CREATE TABLE openedSpaces (  -- who knew the password of a space
         space INTEGER NOT NULL REFERENCES spaces ON DELETE CASCADE, person INTEGER NOT NULL,
         PRIMARY KEY (space, person)) WITHOUT ROWID;)",
    // Numbers are random; `place` says which was made last.
    R"(ALTER TABLE spaces ADD COLUMN place INTEGER NOT NULL DEFAULT 0;
       UPDATE spaces SET place = id;
       CREATE INDEX spacesByPlace ON spaces (place);)"};

// Visibility of a space: 3 means with a password.
constexpr int64_t Unlisted = 0, Listed = 1, Protected = 3;

// Space reads these columns by position, from 0 for the id to 12 for the number of approved
// scenes, so a column added in between shifts the rest. The password itself is not among them,
// just whether there is one. The join leaves out a space whose owner isn't in people.
const std::string SpaceRows =
    "SELECT spaces.id, type, substr(title, 1, 300), username, owner, substr(description, 1, 10000), category,"
    " substr(tags, 1, 10000), spaces.image, see,"
    " spaces.password <> '', made,"
    " (SELECT count(*) FROM scenes WHERE space = spaces.id AND visibility = 'listed' AND approval = 'approved')"
    " FROM spaces JOIN people ON people.id = owner ";

// How many people are in each space right now.
std::map<int64_t, int> PeopleBySpace(const Backend& backend, Database& database) {
  std::map<int64_t, int> bySpace;
  for (const auto& [match, people] : backend.people()) {
    // Keys such as "scene:7" stand for scenes, and substr(6) leaves the 7; other keys are skipped,
    // and so are scenes that no longer exist. Two scenes of one space with 3 and 2 people give it
    // 5.
    if (!match.starts_with("scene:")) continue;
    Rows rows = database.Ask("SELECT space FROM scenes WHERE id = ?", ToNumber(match.substr(6)));
    if (rows.Next()) bySpace[rows.Number(0)] += people;
  }
  return bySpace;
}

// Expects a row of SpaceRows. A space that `people` doesn't have counts as empty.
Json Space(const Rows& rows, const std::map<int64_t, int>& people, const StockWords& words) {
  auto inside = people.find(rows.Number(0));
  return {{"Date", rows.Text(11)},
          {"Id", rows.Text(0)},
          {"Type", rows.Text(1)},
          {"Titre", words(rows.Text(2))},
          {"Owner", rows.Text(3)},
          {"OwnerId", rows.Text(4)},
          {"Description", words(rows.Text(5))},
          {"Categorie", rows.Text(6)},
          {"Tags", words.Tags(rows.Text(7))},
          {"Image", rows.Text(8)},
          {"See", rows.Text(9)},
          {"Download", "0"},
          {"Environnement", "1"},
          {"bgColor", ""},
          {"idUser", rows.Text(4)},
          {"Price", "0"},
          {"Password", rows.Number(10) ? "***" : ""},  // says only that there is one
          {"Etat", "1"},
          {"player_count", inside == people.end() ? 0 : inside->second},
          {"ApprovedScenes", rows.Number(12)}};
}

// Scenes on which this person may work: they needn't be public. In their own space, that is all.
int64_t ScenesToMake(Database& database, const Person& person, int64_t space) {
  Rows rows = database.Ask(
      "SELECT count(*) FROM scenes JOIN spaces ON spaces.id = space WHERE space = ?1 AND (owner = ?2 OR scenes.id IN"
      " (SELECT scene FROM sceneRights WHERE person = ?2 AND (editScene OR editScenarios)))",
      space, person.id);
  // count(*) without groups gives one row even when nothing matches, so there is no need to test
  // it.
  rows.Next();
  return rows.Number(0);
}

HttpResponse SpacesOfPerson(Call& call, Database& database) {
  // Number(0) is the person from the path, who needn't be the one asking. Others see just the
  // spaces that this person owns and that aren't unlisted.
  bool own = call.person.admin || call.person.id == call.Number(0);
  Json spaces = Json::array();
  const StockWords words(call, StockWords::Spaces);
  const std::map<int64_t, int> people = PeopleBySpace(call.backend, database);
  // To themselves, also those in which somebody lets them work.
  Rows rows = database.Ask(
      SpaceRows +
          "WHERE (owner = ?1 AND (?2 OR see <> 0)) OR (?2 AND spaces.id IN (SELECT space FROM scenes JOIN sceneRights"
          " ON scene = scenes.id WHERE person = ?1 AND (editScene OR editScenarios)))"
          " ORDER BY spaces.place DESC, spaces.id DESC",
      call.Number(0), own);
  while (rows.Next()) spaces.push_back(Space(rows, people, words));
  return Reply::Data(std::move(spaces));
}

HttpResponse ListSpaces(Call& call, Database& database) {
  // Limits how much one request can ask for; the same object gives the offset below and the page
  // details in the answer.
  const ListPage page(WholeOf(call.body, "page"), WholeOf(call.body, "limit"), 1000);
  std::string query = TextOf(call.body, "query");
  const StockWords words(call, StockWords::Spaces);
  // Stock texts are stored in English, so a query in another language wouldn't be found in the
  // columns. The ones that fit it go to SQL as one JSON array, ?2, and are compared whole with the
  // title, the description and single tags. Commas around both sides make that exact: ",art," is
  // found in ",fine,art," but not in ",party,".
  const std::string meant = WriteJson(words.Containing(query));
  // What nobody else can enter would fill everybody's list.
  std::string where =
      "WHERE (see <> 0 AND EXISTS (SELECT 1 FROM scenes WHERE space = spaces.id AND visibility = 'listed'"
      " AND approval = 'approved') OR (see <> 0 OR ?1 <> '') AND (owner = ?3 OR spaces.id IN"
      " (SELECT space FROM scenes JOIN sceneRights ON scene = scenes.id"
      " WHERE person = ?3 AND (editScene OR editScenarios))))"
      " AND (?1 = '' OR instr(folded(title || ' ' || description || ' ' || tags || ' ' || username),"
      " folded(?1)) OR title IN (SELECT value FROM json_each(?2))"
      " OR description IN (SELECT value FROM json_each(?2))"
      " OR EXISTS (SELECT 1 FROM json_each(?2) WHERE instr(',' || tags || ',', ',' || value || ',')))";
  // Uses the same condition as the page of rows, with the same ?1 to ?3, so the total fits what
  // paging through gives. It needs the join with people too, because the condition searches
  // username.
  Rows counted = database.Ask("SELECT count(*) FROM spaces JOIN people ON people.id = owner " + where, query, meant,
                              call.person.id);
  counted.Next();
  int64_t total = counted.Number(0);
  Json spaces = Json::array();
  const std::map<int64_t, int> people = PeopleBySpace(call.backend, database);
  Rows rows = database.Ask(SpaceRows + where + " ORDER BY spaces.place DESC, spaces.id DESC LIMIT ?4 OFFSET ?5", query,
                           meant, call.person.id, page.limit, page.Before());
  while (rows.Next()) {
    spaces.push_back(Space(rows, people, words));
    // Whoever only looks around finds nothing of their own there that nobody else finds.
    const bool meansOwn = !query.empty() || rows.Number(4) != call.person.id;
    // For a space without approved scenes, the number becomes that of the scenes this person can
    // work on. Without a query, their own space keeps its 0; with one, or where somebody else owns
    // the space, it shows, say, 2 unfinished scenes.
    if (!rows.Number(12) && meansOwn)
      spaces.back()["ApprovedScenes"] = ScenesToMake(database, call.person, rows.Number(0));
  }
  return Reply::Whole({{"success", true},
                       {"error", nullptr},
                       {"data", std::move(spaces)},
                       {"query", query},
                       {"pagination", page.About(total)}});
}

HttpResponse CheckPassword(Call& call) {
  int64_t space = WholeOf(call.body, "tpId");
  // Read on its own and not within a write, so that the slow check of the password doesn't hold up
  // the database.
  std::string locked = call.backend.storage.Read([&](Database& database) {
    Rows rows = database.Ask("SELECT password FROM spaces WHERE id = ?", space);
    return std::string(rows.Next() ? rows.Text(0) : "");
  });
  // Tries are counted for this person at this space, and begun before the password is checked.
  Guesses::Try attempt =
      call.backend.guesses.Begin("space " + std::to_string(space), "person " + std::to_string(call.person.id));
  bool opens = Secrets::Opens(TextOf(call.body, "password"), locked);
  if (opens) {
    attempt.Right();
    call.backend.storage.Write([&](Database& database) {
      // The password is compared once more with the one that was checked. If the owner changed it
      // in the meantime, no row matches and the old password opens nothing. OR IGNORE covers
      // somebody who is in the table already.
      database.Run("INSERT OR IGNORE INTO openedSpaces SELECT id, ? FROM spaces WHERE id = ? AND password = ?",
                   call.person.id, space, locked);
    });
  }
  return Reply::Whole({{"success", opens}});
}

// None when no array was sent, which leaves the tags alone. An empty array gives an empty text,
// which removes them all.
std::optional<std::string> TagsIn(const Json& body, const StockWords& words) {
  const Json& sent = PartOf(body, "Tags");
  if (!sent.is_array()) return std::nullopt;
  std::vector<std::string> tags;
  // The comma separates tags in the column, so one within a tag becomes a space: "red,blue" stays
  // one tag, "red blue", instead of turning into two.
  for (const Json& tag : sent) tags.push_back(words.InEnglish(Text::Replace(AsText(tag).value_or(""), ",", " ")));
  std::string all = Text::Join(tags, ",");
  // The limit is for the joined text, commas included, and not for a single tag.
  if (all.size() > LongestDescription) throw Refusal{400, "too_long", "There are too many tags."};
  return all;
}

// The visibility in a request; none where it doesn't say.
std::optional<int64_t> SeeIn(const Json& body) {
  if (PartOf(body, "See").is_null()) return std::nullopt;
  const int64_t see = WholeOf(body, "See");
  // Any other number becomes 0, so a value such as 2 hides the space instead of showing it.
  return see == Listed || see == Protected ? see : Unlisted;
}

// Adds a space, or changes what is sent of the one that the request names.
HttpResponse SaveSpace(Call& call) {
  // An Id of 0 means a new space. The texts below are optional: none means that the request
  // doesn't change them.
  int64_t space = WholeOf(call.body, "Id");
  std::optional<std::string> title = ChangedText(call.body, "Titre", LongestTitle);
  const StockWords words(call, StockWords::Spaces);
  if (title) title = words.InEnglish(Text::Trim(*title));
  // A title that is sent must not be empty after trimming. One that is missing is fine for a
  // change, but not for a new space.
  if (title ? title->empty() : !space) throw Refusal{400, "title_required", "The space needs a title."};
  const std::optional<int64_t> see = SeeIn(call.body);
  std::optional<std::string> description = ChangedText(call.body, "Description", LongestDescription);
  if (description) description = words.InEnglish(*description);
  const std::optional<std::string> allTags = TagsIn(call.body, words),
                                   category = ChangedText(call.body, "Categorie", LongestTitle);
  if (!space) call.CheckRoom();
  std::string password = TextOf(call.body, "Password");
  // A password makes sense only with See 3. Where See isn't sent, the password stays for now, and
  // the UPDATE decides by what the space has.
  if (see && see != Protected) password.clear();
  // Hashing is slow, so it comes before the transaction; rights are checked again within it.
  std::string before;
  if (space) {
    before = call.backend.storage.Read([&](Database& database) {
      // Refuses before the hashing and before an image is kept, for people who may not change this
      // space.
      SpaceToChange(database, call.person, space);
      Rows rows = database.Ask("SELECT password FROM spaces WHERE id = ?", space);
      return std::string(rows.Next() ? rows.Text(0) : "");
    });
  }
  // Sending the password that a space has already changes nothing: people who gave it stay inside.
  if (!password.empty() && !before.empty() && Secrets::Opens(password, before)) password.clear();
  // Space shows "***" in place of a password, so a form that sends it back unchanged must not make
  // it the new one. An empty `locked` means that there is no new password.
  std::string locked = password.empty() || password == "***" ? "" : Secrets::Locked(password), image;
  if (const Form::File* file = call.form.FileIn("image")) image = call.Keep(*file);
  const std::optional<std::string> type = ChangedText(call.body, "Type", LongestTitle);

  return call.Write([&](Database& database) {
    if (space) {
      // Rights may have changed since the read above, while the password was being hashed.
      SpaceToChange(database, call.person, space);
    } else {
      constexpr int64_t Most = 200;
      // Counted in the same write that adds the space: with 200 there already, the next is
      // refused, except for those whom IsFree lets through.
      Rows count = database.Ask("SELECT count(*) FROM spaces WHERE owner = ?", call.person.id);
      if (count.Next() && count.Number(0) >= Most && !call.backend.IsFree(call.person))
        throw Refusal{409, "too_many", "You have as many spaces as anybody can have. Please delete one first."};
      // Adds a blank, unlisted space for the UPDATE below to fill, so adding and changing share
      // one statement. max() gives a row even for an empty table, so the first space gets place 1.
      space = database.Add(
          "INSERT INTO spaces (id, place, owner, type, title, description, category, tags, see)"
          " SELECT ?, coalesce(max(place), 0) + 1, ?, 'VR', '', '', '', '', 0 FROM spaces",
          NewNumber(database, "spaces"), call.person.id);
    }
    // NULL keeps a column, while an empty text replaces it, except for type and image, where empty
    // keeps the old one too. On the right side, `see` is still the old value. So a protected space
    // without a new password keeps its own, one going from 1 to 3 without any ends up with '', and
    // one that isn't protected afterwards loses it.
    database.Run(
        "UPDATE spaces SET type = coalesce(nullif(?1, ''), type), title = coalesce(?2, title),"
        " description = coalesce(?3, description), category = coalesce(?4, category), tags = coalesce(?5, tags),"
        " see = coalesce(?6, see), image = iif(?7 = '', image, ?7),"
        " password = CASE WHEN coalesce(?6, see) <> 3 THEN '' WHEN ?8 = '' AND see = 3 THEN password ELSE ?8 END"
        " WHERE id = ?9",
        type, title, description, category, allTags, see, image, locked, space);
    // A new password shuts out those who knew the old one. Their entries in `unlocked` go as well,
    // but just for scenes without a password of their own.
    if (!locked.empty()) {
      for (Rows rows = database.Ask("SELECT id FROM scenes WHERE space = ?", space); rows.Next();)
        call.rightsChanged.push_back(rows.Number(0));
      database.Run("DELETE FROM openedSpaces WHERE space = ?", space);
      database.Run("DELETE FROM unlocked WHERE scene IN (SELECT id FROM scenes WHERE space = ? AND password = '')",
                   space);
    }
    // Looked at after the UPDATE, because whether a password is left depends on the old row as
    // well as on the request.
    if (database.Ask("SELECT 1 FROM spaces WHERE id = ? AND see = 3 AND password = ''", space).Next()) {
      throw Refusal{400, "password_required", "A protected space needs a password."};
    }
    return Reply::Whole({{"Success", true}, {"id", std::to_string(space)}});
  });
}

HttpResponse DeleteSpace(Call& call, Database& database) {
  int64_t space = WholeOf(call.body, "Id");
  SpaceToChange(database, call.person, space);
  // Collected while the scenes still exist; after the removal this query would find none.
  for (Rows rows = database.Ask("SELECT id FROM scenes WHERE space = ?", space); rows.Next();)
    call.rightsChanged.push_back(rows.Number(0));
  // The scenes go before their space. Rows in openedSpaces need no step here, as they are deleted
  // along with it.
  Removal::Scenes(call.backend.storage, database, 0, space);
  database.Run("DELETE FROM spaces WHERE id = ?", space);
  return Reply::Data(Json::array());
}

HttpResponse Categories(Call& call, Database& database) {
  const StockWords words(call);
  Json categories = Json::array();
  Rows rows = database.Ask("SELECT id, name FROM categories ORDER BY id");
  while (rows.Next()) categories.push_back({{"id", rows.Text(0)}, {"categorie", words(rows.Text(1))}});
  return Reply::Whole(categories);
}

}  // namespace

void AddSpaces(Backend& backend) {
  backend.storage.Keep("spaces", SpaceTables);
  // Each space counts as 1000 towards the storage that its owner uses, whatever its texts hold.
  backend.storageUse.Count("SELECT count(*) * 1000 FROM spaces WHERE owner = ?");
  backend.routes.Reads("GET /tps/getAll/{}", SpacesOfPerson, Routes::Large);
  backend.routes.Reads("POST /tps/list", ListSpaces, Routes::Large);
  // These handlers get no open database and start their own reads and writes, which lets them hash
  // in between. Adding and changing share SaveSpace, where the Id in the body decides which it is,
  // not the path.
  backend.routes.Works("POST /tps/checkPassword", CheckPassword, Routes::Slow);
  backend.routes.Works("POST /tps/add", SaveSpace, Routes::Slow);
  backend.routes.Works("POST /tps/edit", SaveSpace, Routes::Slow);
  backend.routes.Writes("POST /tps/delete", DeleteSpace);
  backend.routes.Reads("GET /scenes/categories", Categories);
}
