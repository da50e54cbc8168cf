/*
 * Serves the catalogue of objects that everybody can place, and lets people share models of their
 * own in it. The listing handlers read categories and objects from two tables and put the names
 * through StockWords before they answer. UploadChoices and AddModel belong together: both go
 * through the query Offered, the one to show the choices, the other to find the chosen category by
 * its place. The owner column decides later who may take a model back: ListObjects reports it for
 * each object, and RemoveModel checks it again.
 */
#include "base/Text.h"
#include "service/accounts/StockWords.h"
#include "service/accounts/Words.h"
#include "service/library/Library.h"
#include "service/routing/Backend.h"
#include "service/routing/ListPage.h"

namespace {

// The entries build on each other in this order: later ones alter the tables that the first
// creates, and the last one indexes the owner column, which the one before it adds.
constexpr const char* CatalogueTables[] = {
    R"(CREATE TABLE catalogueCategories (
         id INTEGER PRIMARY KEY, type TEXT NOT NULL, name TEXT NOT NULL, image TEXT NOT NULL DEFAULT '',
         parent INTEGER NOT NULL DEFAULT 0);
       CREATE TABLE catalogue (
         id INTEGER PRIMARY KEY, category INTEGER NOT NULL REFERENCES catalogueCategories, name TEXT NOT NULL,
         description TEXT NOT NULL DEFAULT '', file TEXT NOT NULL, image TEXT NOT NULL DEFAULT '');
       CREATE INDEX catalogueByCategory ON catalogue (category, id);)",
    "ALTER TABLE catalogue ADD COLUMN license TEXT NOT NULL DEFAULT ''",
    R"(ALTER TABLE catalogue ADD COLUMN seconds REAL NOT NULL DEFAULT 0;
       UPDATE catalogueCategories SET type = 'sound_effect' WHERE type = 'audio';)",
    "ALTER TABLE catalogue ADD COLUMN owner INTEGER NOT NULL DEFAULT 0",  // who shared it; 0: it came with the service
    "CREATE INDEX catalogueOfOwner ON catalogue (owner)"};

// A category without a picture shows what is in it.
constexpr char Categories[] =
    "SELECT id, name, CASE WHEN image <> '' THEN image ELSE coalesce((SELECT image FROM catalogue WHERE image <> '' AND"
    " (category = c.id OR category IN (SELECT id FROM catalogueCategories WHERE parent = c.id)) ORDER BY id), '') END,"
    " type, parent FROM catalogueCategories c WHERE ?1 = '' OR type = ?1 ORDER BY id";

constexpr char Models[] = "3d";
// Categories in which people may put their own models.
constexpr char Offered[] =
    "SELECT id, name FROM catalogueCategories WHERE type = ? AND name <> 'queltenvironements' ORDER BY id";

HttpResponse ModelCategories(Call& call, Database& database) {
  const StockWords words(call);
  Json categories = Json::array();
  // The query settles the picture: the category's own, else that of the object with the lowest id
  // that has one, in the category or directly below it, else an empty text. Objects two levels
  // down don't count.
  Rows rows = database.Ask(Categories, Models);
  while (rows.Next()) {
    categories.push_back({{"Id", rows.Text(0)}, {"Nom", words(rows.Text(1))}, {"Image", rows.Text(2)}});
  }
  return Reply::Data(std::move(categories));
}

HttpResponse CategoriesOfType(Call& call, Database& database) {
  const StockWords words(call);
  Json categories = Json::array();
  const std::string type = TextOf(call.body, "type");
  // An empty type turns the filter off and brings the categories of every type.
  Rows rows = database.Ask(Categories, type);
  while (rows.Next()) {
    // Position is the number of entries already in the list, so it runs 0, 1, 2 in the order of
    // the ids.
    categories.push_back({{"Id", rows.Text(0)},
                          {"Nom", words(rows.Text(1))},
                          {"Image", rows.Text(2)},
                          {"Type", rows.Text(3)},
                          {"ParentId", rows.Text(4)},
                          {"Position", categories.size()}});
  }
  return Reply::Data(std::move(categories));
}

// Takes just the objects that lie in the category itself, unlike ListObjects, which can bring
// those below it too. An id that doesn't exist gives an empty list, not a refusal.
HttpResponse ModelsOfCategory(Call& call, Database& database) {
  const StockWords words(call);
  Json models = Json::array();
  Rows rows = database.Ask(
      "SELECT catalogue.id, catalogue.name, file, category, catalogueCategories.name,"
      " catalogue.image FROM catalogue JOIN catalogueCategories ON catalogueCategories.id = category"
      " WHERE category = ? ORDER BY catalogue.id",
      WholeOf(call.body, "Id"));
  while (rows.Next()) {
    models.push_back({{"Id", rows.Text(0)},
                      {"nom", words(rows.Text(1))},
                      {"Folder", ""},
                      {"MTLFile", ""},
                      {"OBJFile", rows.Text(2)},
                      {"Type", "3D"},
                      {"Categorie", rows.Text(3)},
                      {"NomCategorie", words(rows.Text(4))},
                      {"is3dModel", "1"},
                      {"Image", rows.Text(5)}});
  }
  return Reply::Data(std::move(models));
}

// Whoever shared something may take it back, and an administrator what nobody should see.
bool MayRemove(const Person& person, int64_t owner) { return owner && (owner == person.id || person.admin); }

HttpResponse ListObjects(Call& call, Database& database) {
  const StockWords words(call), asWritten("en");
  const ListPage page(WholeOf(call.body, "page"), WholeOf(call.body, "limit"), 1000);
  // A category brings those below it when asked to.
  std::string from =
      " FROM catalogue JOIN catalogueCategories ON catalogueCategories.id = category"
      " WHERE (?1 = 0 OR category = ?1 OR (?2 AND parent = ?1)) AND (?3 = '' OR type = ?3)";
  // An Id of 0 means all categories, and an empty type all types. With includeSub, Id 5 brings the
  // objects in 5 and in categories whose parent is 5; if 7 is one of those, a category whose
  // parent is 7 stays out.
  int64_t category = WholeOf(call.body, "Id");
  bool below = FlagOf(call.body, "includeSub");
  std::string type = TextOf(call.body, "type");
  // The count and the page below share the same FROM and WHERE, with the same values for ?1 to ?3.
  // A filter added to only one of them would make the total disagree with the rows.
  Rows counted = database.Ask("SELECT count(*)" + from, category, below, type);
  counted.Next();
  int64_t total = counted.Number(0);
  Json objects = Json::array(), names = Json::object();
  Rows rows = database.Ask(
      "SELECT catalogue.id, catalogue.name, description, catalogue.image, file, type, category,"
      " catalogueCategories.name, seconds, license, owner" +
          from + " ORDER BY catalogue.id LIMIT ?4 OFFSET ?5",
      category, below, type, page.limit, page.Before());
  while (rows.Next()) {
    const StockWords& own = rows.Text(9).empty() ? words : asWritten;  // what people shared is called as they say
    // Keyed by category id, so many objects of one category leave a single entry. Only categories
    // that occur on this page get a name here.
    names[std::string(rows.Text(6))] = words(rows.Text(7));
    objects.push_back({{"Id", rows.Number(0)},
                       {"name", own(rows.Text(1))},
                       {"description", own(rows.Text(2))},
                       {"Image", rows.Text(3)},
                       {"file", rows.Text(4)},
                       {"Type", rows.Text(5)},
                       {"Categorie", rows.Text(6)},
                       {"is3dModel", "1"},
                       {"MayRemove", MayRemove(call.person, rows.Number(10))},
                       {"Properties", {{"duration", rows.Real(8)}}}});
  }
  return Reply::Whole({{"success", true},
                       {"categories", std::move(names)},
                       {"data", std::move(objects)},
                       {"pagination", page.About(total)}});
}

// Categories and licences from which one chooses while uploading a model.
HttpResponse UploadChoices(Call& call, Database& database) {
  Json categories = Json::array();
  // AddModel counts through this same query to find the category, so its filter and order must
  // stay the same for both.
  Rows rows = database.Ask(Offered, Models);
  const StockWords stock(call);
  while (rows.Next()) categories.push_back({{"id", rows.Text(0)}, {"categorie", stock(rows.Text(1))}});
  Words words(call.request.Header("accept-language"));
  return Reply::Whole({{"categorie", std::move(categories)},
                       {"download", Json::array({{{"value", "everyone"}, {"text", words("models.access.everyone")}}})},
                       {"license", Json::array({{{"value", "cc0"}, {"text", "CC0 1.0"}},
                                                {{"value", "cc-by"}, {"text", "CC BY 4.0"}}})}});
}

HttpResponse AddModel(Call& call) {
  const Form::File *file = call.form.FileIn("file"), *picture = call.form.FileIn("image");
  const std::string title = Text::Trim(TextUpTo(call.body, "Titre", LongestTitle));
  const std::string description = TextUpTo(call.body, "Description", LongestDescription);
  const std::string license = TextUpTo(call.body, "License", LongestTitle);
  if (!file || file->bytes.empty()) throw Refusal{400, "file_required", "There is no file."};
  if (title.empty()) throw Refusal{400, "title_required", "The model needs a name."};
  // The limit lets the fiftieth model in: with 49 shared, another may come, with 50 it is refused,
  // unless IsFree holds for the person.
  const auto checkCount = [&](Database& database) {  // everybody gets the whole catalogue
    constexpr int64_t Most = 50;
    Rows count = database.Ask("SELECT count(*) FROM catalogue WHERE owner = ?", call.person.id);
    if (count.Next() && count.Number(0) >= Most && !call.backend.IsFree(call.person))
      throw Refusal{409, "too_many", "You have shared as many models as anybody can share. Please remove one first."};
  };
  // Asked before the files are kept, so that somebody who is already at the limit is refused
  // without storing anything.
  call.backend.storage.Read(checkCount);
  // Files are kept ahead of the write because the new row names them. Should the write still
  // refuse, no row of the catalogue names them, and FileUses clears files that nothing has named
  // for a day.
  std::string model = call.Keep(*file);
  std::string image = picture ? call.Keep(*picture) : "";
  return call.Write([&](Database& database) {
    // Counted again together with the insert, since another upload of the same person may have
    // been added while the files were being kept.
    checkCount(database);
    // The category is named by its place among the choices, from 1.
    Rows rows = database.Ask(std::string(Offered) + " LIMIT 1 OFFSET ?", Models,
                             std::max<int64_t>(WholeOf(call.body, "Categorie"), 1) - 1);
    // With six choices, 6 skips five rows and finds the last, while 7 skips all six and ends here.
    // Anything below 1 counts as 1 and takes the first.
    if (!rows.Next()) throw Refusal{400, "bad_category", "There is no such category."};
    int64_t id = database.Add(
        "INSERT INTO catalogue (category, name, description, file, image, license, owner) VALUES (?, ?, ?, ?, ?, ?, ?)",
        rows.Number(0), title, description, model, image, license, call.person.id);
    return Reply::Whole({{"success", true}, {"id", std::to_string(id)}});
  });
}

// It stays where it was placed.
HttpResponse RemoveModel(Call& call, Database& database) {
  Rows rows = database.Ask("SELECT owner FROM catalogue WHERE id = ?", call.Number(0));
  if (!rows.Next()) return Reply::Done();  // somebody was faster
  // An owner of 0 marks what came with the service: MayRemove then says no to everybody,
  // administrators included.
  if (!MayRemove(call.person, rows.Number(0))) throw Refusal{403, "forbidden", "This is not yours to remove."};
  // Only the row goes here; the files it named are left to FileUses.
  database.Run("DELETE FROM catalogue WHERE id = ?", call.Number(0));
  return Reply::Done();
}

}  // namespace

void AddCatalogue(Backend& backend) {
  backend.storage.Keep("catalogue", CatalogueTables);
  backend.routes.Reads("GET /objects/categories", ModelCategories);
  backend.routes.Reads("POST /objects/categories", CategoriesOfType);
  backend.routes.Reads("POST /objects/getAll", ModelsOfCategory);
  backend.routes.Reads("POST /objects/list", ListObjects);
  backend.routes.Reads("POST /modele3ds/config", UploadChoices);
  // Handlers under Reads and Writes are given a Database. Those under Works get only the call and
  // open Read and Write themselves, which AddModel needs in order to keep files between the two.
  backend.routes.Works("POST /modele3ds/add", AddModel);
  backend.routes.Writes("POST /modele3ds/delete/{}", RemoveModel);
}
