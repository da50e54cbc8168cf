/*
 * Stores the things that stand in scenes and puts together the answers that show them, mostly by
 * joining stored JSON text without parsing it. Reading goes through Details, in pages, and
 * Resources, the toolbox. Saving has two stages: ElementsOf and Prepare read the request and merge
 * it with what others have stored, outside the write; then a short write checks that the merged
 * rows still stand and changes those that differ. Media are documents whose "Added" isn't "1":
 * they belong to a scene without standing in it, and have routes of their own.
 */
#include "base/Text.h"
#include "base/data/Merge.h"
#include "service/accounts/StockWords.h"
#include "service/content/Uploads.h"
#include "service/routing/Backend.h"
#include "service/spaces/ElementNames.h"
#include "service/spaces/ElementRows.h"
#include "service/spaces/Rights.h"
#include "service/spaces/SceneSize.h"
#include "service/spaces/ShownDocuments.h"
#include "service/spaces/Spaces.h"
#include "service/storage/DocumentNames.h"
#include "service/storage/LaidOver.h"

namespace {

// Elements are kept as the text that clients sent, without the id, so that a page of a scene is put together
// without reading them.
constexpr const char* ElementTables[] = {
    R"(CREATE TABLE elements (
         id INTEGER PRIMARY KEY AUTOINCREMENT, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE,
         kind INTEGER NOT NULL, number TEXT NOT NULL, content TEXT NOT NULL);
       CREATE UNIQUE INDEX elementsByNumber ON elements (scene, kind, number) WHERE number <> '';
       CREATE INDEX elementsOfScene ON elements (scene, kind, id);)",
    // Finds the things below another one. Most are below none.
    "CREATE INDEX elementsByParent ON elements (scene, content ->> 'parent') WHERE content ->> 'parent' <> ''",
    // See ElementRows. The texts from before are read when somebody asks for the size of their scene.
    R"(ALTER TABLE elements ADD COLUMN parent CHAR NOT NULL DEFAULT '';  -- no TEXT: it names no files
       ALTER TABLE elements ADD COLUMN bytes INTEGER;
       UPDATE elements SET parent = content ->> 'parent' WHERE content ->> 'parent' <> '';
       DROP INDEX elementsByParent;
       CREATE INDEX elementsByParent ON elements (scene, parent) WHERE parent <> '';
       CREATE INDEX elementSizes ON elements (scene, bytes);)"};

// The place in this list is the number stored in elements.kind, and the name is the list's key in
// requests and answers. A new kind can only go at the end: another order would give stored rows a
// different kind.
constexpr const char* Kinds[] = {"Documents", "Lumieres", "Cameras", "Textes", "Characters", "ElementsEnvironnement"};
constexpr int64_t Documents = 0, CatalogueModels = 5;
constexpr int64_t MostOfCatalogue = 300, MostOfLibrary = 1000;  // that a toolbox begins with

// One element on its way through a save. `content` is the text to be stored, without the id;
// `record` is the same parsed, without the pages, which makes it fit for merging.
struct Element {
  int64_t kind, id;
  std::string number, content;
  Json record, before = {};  // the latter as its maker had read it; null where he doesn't say
  // Empty as long as LayOver has found no row to merge with.
  std::string stored = {};   // over what `record` was laid
};

// Cuts off the opening brace and sets the id before the rest: 7 and {"a":1} give {"Id":"7","a":1}.
// The text needs at least one member, or a comma would be left before the closing brace.
void Append(std::string& text, int64_t id, std::string_view content) {
  text.append("{\"Id\":\"").append(std::to_string(id)).append("\",").append(content.substr(1));
}

// The scene's own fields, as JSON text that still wants its lists.
std::string Head(const Call& call, Database& database, int64_t scene) {
  // People are joined with LEFT JOIN, so a space whose owner is missing still gives a row. The
  // scene itself must exist: callers have checked the rights to it before.
  Rows rows = database.Ask(
      "SELECT space, scenes.title, username, owner, scenes.description, kind, scenes.image, surroundings,"
      " EXISTS (SELECT 1 FROM olderLists WHERE scene = scenes.id AND name = 'events' AND content <> '[]')"
      " FROM scenes JOIN spaces ON spaces.id = space LEFT JOIN people ON people.id = owner WHERE scenes.id = ?",
      scene);
  rows.Next();
  const StockWords words(call, StockWords::Spaces);
  Json head{{"Id", std::to_string(scene)},
            {"idTp", rows.Text(0)},
            {"Titre", words(rows.Text(1))},
            {"Owner", rows.Text(2)},
            {"OwnerId", rows.Text(3)},
            {"Description", words(rows.Text(4))},
            {"IdentifiantEnvironnement", ""},
            {"Environnement", rows.Text(5)},
            {"bgColor", ""},
            {"idUser", rows.Text(3)},
            {"Ordre", "1"},
            {"Image", rows.Text(6)},
            {"Background", false},
            {"TypeBackground", ""},
            {"BackgroundFile", ""},
            {"OlderEvents", rows.Number(8) != 0}};
  // The surroundings are stored as JSON text and set in unparsed. The last brace is then taken
  // off, so callers add their lists and close with two braces, one for the data and one for
  // Opening.
  std::string text = With(head, "environnementUnity", rows.Text(7));
  text.pop_back();
  return text;
}

// The first two letters of the preferred language: "fr-CA,en;q=0.8" gives "fr".
std::string LanguageOf(const Call& call) {
  return Text::Lower(std::string_view(call.request.Header("accept-language")).substr(0, 2));
}

constexpr char Opening[] = "{\"success\":true,\"error\":null,\"data\":";

HttpResponse Details(Call& call, Database& database) {
  SceneRights rights = SceneToEnter(database, call.person, call.Number(0));
  int64_t asked = WholeOf(call.body, "limit"), page = std::max<int64_t>(1, WholeOf(call.body, "page"));
  // Without a usable limit a page has 10 elements, and at most 99,999.
  int64_t limit = asked < 1 ? 10 : std::min<int64_t>(asked, 99'999);
  // Page 3 with a limit of 10 starts after 20 elements. The page is capped at 1,048,576 for this,
  // so the product stays far from overflowing.
  int64_t first = (std::min<int64_t>(page, 1 << 20) - 1) * limit;

  const std::string language = LanguageOf(call);
  std::string text = Opening + Head(call, database, rights.scene);
  int64_t counts[std::size(Kinds)] = {}, found = 0;
  // Sorted by kind first, so that one pass over the rows fills the lists one after the other.
  Rows rows = database.Ask("SELECT kind, id, content FROM elements WHERE scene = ? ORDER BY kind, id LIMIT ? OFFSET ?",
                           rights.scene, limit, first);
  bool more = rows.Next();
  for (int64_t kind = 0; kind < std::ssize(Kinds); ++kind) {
    text.append(",\"").append(Kinds[kind]).append("\":[");
    // A row of a later kind ends the loop and waits for its own list; a kind without rows gets an
    // empty one.
    for (; more && rows.Number(0) == kind; more = rows.Next()) {
      if (counts[kind]++) text += ',';
      ++found;
      Append(text, rows.Number(1), ElementNames::Translate(rows.Text(2), language));
    }
    text += ']';
  }
  int64_t total = first + found;
  // A first page that isn't full holds the whole scene, so what was counted on the way is right: 7
  // found with a limit of 10 are 7 in all. Otherwise the database counts, and its numbers replace
  // those of this page.
  if (page > 1 || found == limit) {
    Rows counted = database.Ask("SELECT kind, count(*) FROM elements WHERE scene = ? GROUP BY kind", rights.scene);
    for (total = 0; counted.Next();) total += counts[counted.Number(0)] = counted.Number(1);
  }
  Json countsByKind;
  for (int64_t kind = 0; kind < std::ssize(Kinds); ++kind) countsByKind[Kinds[kind]] = counts[kind];
  text += ",\"pagination\":" +
          WriteJson({{"page", page},
                     {"limit", limit},
                     {"total", total},
                     {"hasNext", first + limit < total},
                     {"hasPrevious", page > 1},
                     {"counts", countsByKind}}) +
          "}}";
  return {.body = std::move(text)};
}

// The toolbox of a scene: media that belong to it without standing in it, the person's own library, the first things of
// each category of the catalogue, and other models that the scene has already.
HttpResponse Resources(Call& call, Database& database) {
  SceneRights rights = SceneToEnter(database, call.person, WholeOf(call.body, "Id"));
  std::string text = Opening + Head(call, database, rights.scene) + ",\"Documents\":[";
  // The length with the list still empty: once the text is longer, something stands in the list
  // and a comma is due.
  size_t none = text.size();
  // IS NOT also takes documents that don't have "Added" at all; with <> the missing value would
  // drop them.
  Rows documents = database.Ask(
      "SELECT id, content FROM elements WHERE scene = ? AND kind = ? AND"
      " content ->> 'Added' IS NOT '1' ORDER BY id",
      rights.scene, Documents);
  while (documents.Next()) {
    if (text.size() > none) text += ',';
    Append(text, documents.Number(0), documents.Text(1));
  }
  Rows files = database.Ask(
      "SELECT id, title, description, type, file, image FROM library WHERE owner = ?"
      " AND type <> 'DATA' AND folder NOT LIKE 'quelt/%' ORDER BY place DESC, id DESC LIMIT ?",
      call.person.id, MostOfLibrary);
  while (files.Next()) {
    if (text.size() > none) text += ',';
    text += WriteJson({{"Id", files.Text(0)},
                       {"idScene", std::to_string(rights.scene)},
                       {"Titre", files.Text(1)},
                       {"Description", files.Text(2)},
                       {"Type", files.Text(3)},
                       {"Fichier", files.Text(4)},
                       {"Image", files.Text(5)},
                       {"Added", "0"}});
  }
  // One query feeds two lists. Images and sounds go straight into Documents, which is still open,
  // while the models wait here for their own list.
  std::string models;
  const StockWords words(call);
  // Numbers the things within each category by id and takes models up to place 20, images and
  // sounds up to place 3. So a large category doesn't crowd out the others before the limit is
  // reached.
  Rows catalogue = database.Ask(
      "SELECT * FROM (SELECT catalogue.id, catalogue.name, file, catalogue.image, type, category,"
      " catalogueCategories.name, row_number() OVER (PARTITION BY category ORDER BY catalogue.id) place"
      " FROM catalogue JOIN catalogueCategories ON catalogueCategories.id = category"
      " WHERE type IN ('3d', 'image', 'sound_effect') AND catalogueCategories.name <> 'queltenvironements')"
      " WHERE place <= iif(type = '3d', 20, 3) ORDER BY category, id LIMIT ?",
      MostOfCatalogue);
  while (catalogue.Next()) {
    const bool model = catalogue.Text(4) == "3d";
    std::string& list = model ? models : text;
    if (list.size() > (model ? 0 : none)) list += ',';
    list += WriteJson(model ? Json{{"Id", catalogue.Text(0)},
                                   {"Nom", words(catalogue.Text(1))},
                                   {"OBJFile", catalogue.Text(2)},
                                   {"Image", catalogue.Text(3)},
                                   {"Folder", ""},
                                   {"MTLFile", ""},
                                   {"Type", "3D"},
                                   {"idCategorie", catalogue.Text(5)},
                                   {"Categorie", words(catalogue.Text(6))},
                                   {"ScaleX", "1"}}
                            : Json{{"Id", "0"},
                                   {"idScene", std::to_string(rights.scene)},
                                   {"Titre", words(catalogue.Text(1))},
                                   {"Description", ""},
                                   {"Type", catalogue.Text(4) == "image" ? "IMG" : "AUDIO"},
                                   {"Fichier", catalogue.Text(2)},
                                   {"Image", catalogue.Text(3)},
                                   {"Added", "0"}});
  }
  text += "],\"ElementsEnvironnement\":[" + models;
  // Points to where the models begin, not to the end, so that the next loop sets a comma if the
  // catalogue gave some.
  none = text.size() - models.size();
  // One row for each idElement, however often the model stands in the scene. With min(id) SQLite
  // takes the bare column `content` from that same row, so id and text belong together.
  Rows placed = database.Ask(
      "SELECT content ->> 'idElement', min(id), content FROM elements WHERE scene = ? AND kind = ?"
      " AND content ->> 'OBJFile' NOT IN (SELECT file FROM catalogue) GROUP BY 1",
      rights.scene, CatalogueModels);
  while (placed.Next()) {
    if (text.size() > none) text += ',';
    Append(text, placed.Number(0), placed.Text(2));
  }
  text += "]}}";
  return {.body = std::move(text)};
}

// Elements as they were read before the write, by their numbers.
std::map<std::string, Json> ReadBefore(const Json& body, const char* kind) {
  // Elements without a number are left out, as nothing could match them. A missing list gives an
  // empty map, and then nothing is merged.
  std::map<std::string, Json> before;
  const Json& list = PartOf(PartOf(body, "before"), kind);
  if (!list.is_array()) return before;
  for (const Json& record : list) {
    if (std::string number = TextOf(record, "randomNumber"); !number.empty()) before[std::move(number)] = record;
  }
  return before;
}

// The elements that a request saves, each once, and the documents with pages that they show.
struct Wanted {
  // In the order of Kinds; the answer to a save relies on that.
  std::vector<Element> elements;
  std::set<int64_t> shows = {};
  size_t named = 0;  // each of them as often as a thing names it
};

// Takes the records out of call.form.json, changes them and moves them away, so later steps must
// use `Wanted` for them.
Wanted ElementsOf(Call& call, int64_t scene) {
  Wanted wanted;
  for (int64_t kind = 0; kind < std::ssize(Kinds); ++kind) {
    std::map<std::string, Json> before = ReadBefore(call.body, Kinds[kind]);
    std::set<std::string> numbers;
    auto list = call.form.json.find(Kinds[kind]);
    if (list == call.form.json.end() || !list->is_array()) continue;
    for (Json& record : *list) {
      if (!record.is_object()) throw Refusal{400, "unreadable", "An element of the scene is no record."};
      // Counted over all kinds together, before the next element is read.
      if (wanted.elements.size() >= MostElements || wanted.named > MostNamedInScene)
        throw Refusal{413, "too_large", "These are too many things at once."};
      Element element{kind, WholeOf(record, "Id"), TextOf(record, "randomNumber")};
      // A number counts once within its kind, and the first record wins. Records without a number
      // are all kept.
      if (!element.number.empty() && !numbers.insert(element.number).second) continue;
      if (const auto read = before.find(element.number); read != before.end()) {
        // Id, idScene and pages are set by the service. Left in, they would look like changes that
        // the maker has made.
        element.before = std::move(read->second);
        for (const char* own : {"Id", "idScene", "pages"}) element.before.erase(own);
      }
      // The id has been read into `element` by now; the stored text must not have it, because
      // Append adds it.
      for (const char* own : {"Id", "pages"}) record.erase(own);
      if (record.contains("idScene")) record["idScene"] = std::to_string(scene);
      // Written even when it is empty, so the text has at least one member, as Append needs.
      record["randomNumber"] = element.number;
      element.content = WriteJson(record);
      std::set<int64_t> named = PdfsIn(element.content);
      // Counted before the merge, which moves the new ones out of `named`.
      wanted.named += named.size();
      wanted.shows.merge(named);
      element.record = std::move(record);
      wanted.elements.push_back(std::move(element));
    }
  }
  return wanted;
}

// Adds how many pages an element's file has. Clients show that, but never send it.
void AddPages(Database& database, Element& element) {
  const std::string file = element.kind == Documents ? TextOf(element.record, "Fichier") : "";
  const int64_t pages = file.empty() ? 0 : Uploads::Pages(database, file);
  if (!pages) return;
  // A copy, so that `record` stays without pages: the merge compares fields that clients send.
  Json shown = element.record;
  shown["pages"] = Uploads::ListPages(file, pages);
  element.content = WriteJson(shown);
}

// Others may have changed it since its maker read it: then what he has changed is laid over that.
void LayOver(Database& database, int64_t scene, Element& element) {
  // Without an earlier state there is nothing to compare with, and without a number no row to
  // find: such an element is saved as it was sent.
  if (!element.before.is_object() || element.number.empty()) return;
  Rows rows = database.Ask("SELECT content FROM elements WHERE scene = ? AND kind = ? AND number = ?", scene,
                           element.kind, element.number);
  // If the row is still the one that was merged last time, the result holds and isn't made again.
  if (!rows.Next() || rows.Text(0) == element.stored) return;
  element.stored = rows.Text(0);
  Json stored = ReadJson(element.stored).OrDefault();
  stored.erase("pages");
  // If the maker read x 1 and red and sends x 2 and red, while blue is stored by now, the result
  // is x 2 and blue.
  element.record = Merge::Onto(stored, element.before, std::move(element.record));
  // From here on the merged record is compared with what it was laid over. If the row changes once
  // more, the next merge carries over the maker's changes again, not those of others.
  element.before = std::move(stored);
  element.content = WriteJson(element.record);
  AddPages(database, element);
}

// May run again for the same elements when a row has changed before the write. Those merged
// earlier are then only compared with their rows; the others go through all the steps.
void Prepare(Database& database, int64_t scene, std::vector<Element>& elements) {
  size_t bytes = 0;
  for (Element& element : elements) {
    if (!element.stored.empty()) {
      LayOver(database, scene, element);
      continue;
    }
    // Comes before LayOver, which often returns early and then leaves the text as it is here.
    AddPages(database, element);
    LayOver(database, scene, element);
    // Summed up after merging, and stopped as soon as it is too much for a scene, before any write
    // begins.
    if ((bytes += element.content.size()) > LargestScene) throw SceneTooLarge();
  }
}

// Leaves alone what stands there already.
void Save(Database& database, int64_t scene, Element& element) {
  // Lives outside the block, at whose end the rows are let go, before the same row is written.
  bool isThere = false;
  {
    // Texts above 65,536 bytes come as NULL and are compared inside the database instead of being
    // fetched. Rows whose `bytes` is still NULL give their text.
    constexpr std::string_view ById =
                                   "SELECT id, iif(bytes > 65536, NULL, content) FROM elements"
                                   " WHERE scene = ? AND kind = ? AND id = ?",
                               ByNumber =
                                   "SELECT id, iif(bytes > 65536, NULL, content) FROM elements"
                                   " WHERE scene = ? AND kind = ? AND number = ? AND number <> ''";
    // An element without a number is found by its id, but only within this scene and kind: an id
    // from elsewhere finds nothing, and the element is added as a new one.
    Rows rows = element.number.empty() ? database.Ask(ById, scene, element.kind, element.id)
                                       : database.Ask(ByNumber, scene, element.kind, element.number);
    isThere = rows.Next();
    if (isThere) {
      element.id = rows.Number(0);
      const auto stands = [&](const std::string& text) {
        return rows.Empty(1) ? database.Holds("elements", "content", element.id, text) : rows.Text(1) == text;
      };
      const bool isLaidOver = element.before.is_object() && !element.number.empty();
      // What was merged must rest on what stands there now, or the change of somebody else would
      // be lost. `stored` is empty if there was no row while preparing, so a row that has appeared
      // since counts as a change, too.
      if (isLaidOver && !stands(element.stored)) throw ChangedMeanwhile();
      // After the check above the row is known to equal `stored`, so a merged element needs no
      // second look at the database.
      if (isLaidOver ? element.stored == element.content : stands(element.content)) return;
    }
  }
  const std::string parent = TextOf(element.record, "parent");
  if (isThere)
    ElementRows::Change(database, element.id, element.content, parent);
  else
    element.id = ElementRows::Add(database, scene, element.kind, element.number, element.content, parent);
}

// Without the record the surroundings stay; an empty one takes them away.
void SaveSurroundings(Database& database, int64_t scene, const Json& record) {
  auto found = record.find("environnementUnity");
  if (found == record.end() || !found->is_object()) return;
  Json surroundings = Json::object();
  for (auto& [key, value] : found->items()) {
    // Only texts that aren't empty are kept; other values are dropped silently.
    if (value.is_string() && value != "") AddMember(surroundings.get_ref<Json::object_t&>(), key) = value;
  }
  const std::string text = WriteJson(surroundings);
  constexpr size_t Longest = 256 << 10;
  if (text.size() > Longest) throw SceneTooLarge();
  database.Run("UPDATE scenes SET surroundings = ? WHERE id = ?", text, scene);
}

// In a scene that is saved whole, what isn't sent no longer stands there. Media that never stood there stay.
void DropOthers(Database& database, int64_t scene, const std::vector<Element>& kept) {
  // The ids are those that Save has set, so this must run after it. With nothing sent, everything
  // that stands in the scene goes.
  Json ids = Json::array();
  for (const Element& element : kept) ids.push_back(element.id);
  database.Run(
      "DELETE FROM elements WHERE scene = ? AND (kind <> ? OR content ->> 'Added' = '1')"
      " AND id NOT IN (SELECT value FROM json_each(?))",
      scene, Documents, WriteJson(ids));
  // Animations hang on an element's number, not on its row, so they are cleared here, after the
  // elements are gone.
  database.Run(
      "DELETE FROM animations WHERE scene = ?1 AND element NOT IN (SELECT number FROM elements WHERE scene = ?1)",
      scene);
}

HttpResponse Save(Call& call, bool whole) {
  int64_t scene = WholeOf(call.body, "Id");
  // Refuses early, before the request is taken apart. The write checks again, because the rights
  // may have changed until then.
  call.backend.storage.Read([&](Database& database) { SceneToEdit(database, call.person, scene); });
  const bool isFull = call.IsFull();
  Wanted wanted = ElementsOf(call, scene);
  std::vector<Element>& elements = wanted.elements;
  const auto prepare = [&] {
    call.backend.storage.Read([&](Database& database) { Prepare(database, scene, elements); });
  };
  const std::string place = "scene:" + std::to_string(scene);
  const std::set<int64_t> shows = ShownDocuments::ToNote(call, place, wanted.shows);
  auto save = [&](Database& database) {
    // Read anew inside the write, so that the rights below are those of now, not those from the
    // start of the request.
    call.person = call.backend.routes.asker(database, call.request);
    SceneToEdit(database, call.person, scene);
    // Taken before the first change and checked after the last one.
    const SceneSize size(database, scene, call.person, isFull);
    for (Element& element : elements) Save(database, scene, element);
    ShownDocuments::Note(database, place, shows);
    if (whole) DropOthers(database, scene, elements);
    SaveSurroundings(database, scene, call.body);
    size.Check(database);
    return Head(call, database, scene);
  };
  const std::string language = LanguageOf(call);
  // `prepare` does the reading and merging outside the write, which keeps the write short;
  // ChangedMeanwhile from Save tells that this work is out of date.
  std::string text = Opening + WritePrepared(prepare, [&] { return call.backend.storage.Write(save, call.Asker()); });
  // Elements are sorted by kind, so one pass is enough. The answer also has those that didn't
  // change, with their ids, and shows the merged text, from which clients learn what others did.
  auto element = elements.begin();
  for (int64_t kind = 0; kind < std::ssize(Kinds); ++kind) {
    text.append(",\"").append(Kinds[kind]).append("\":[");
    for (bool first = true; element != elements.end() && element->kind == kind; ++element, first = false) {
      if (!first) text += ',';
      Append(text, element->id, ElementNames::Translate(element->content, language));
    }
    text += ']';
  }
  return {.body = text + "}}"};
}

HttpResponse SaveElements(Call& call) { return Save(call, false); }
HttpResponse SaveWholeScene(Call& call) { return Save(call, true); }

HttpResponse DeleteElements(Call& call, Database& database) {
  SceneRights rights = SceneToEdit(database, call.person, call.Number(0));
  const SceneSize size(database, rights.scene, call.person);
  size_t count = 0;
  for (int64_t kind = 0; kind < std::ssize(Kinds); ++kind) {
    const Json& list = PartOf(call.body, Kinds[kind]);
    if (!list.is_array()) continue;
    // Counted over all kinds, before this kind's list is gone through.
    if ((count += list.size()) > MostElements) throw Refusal{413, "too_large", "These are too many things at once."};
    // Numbers travel as one JSON text, so the statement stays the same however many there are.
    // Records without a number are passed over.
    Json numbers = Json::array();
    for (const Json& record : list) {
      if (std::string number = TextOf(record, "randomNumber"); !number.empty()) numbers.push_back(std::move(number));
    }
    const std::string all = WriteJson(numbers);
    database.Run(
        "DELETE FROM elements WHERE scene = ? AND kind = ? AND number <> ''"
        " AND number IN (SELECT value FROM json_each(?))",
        rights.scene, kind, all);
    database.Run("DELETE FROM animations WHERE scene = ? AND element IN (SELECT value FROM json_each(?))", rights.scene,
                 all);
  }
  // Deleting doesn't make a scene larger, so the size is noted here, not checked against a limit.
  size.Note(database);
  return {.body = Opening + Head(call, database, rights.scene) + "}}"};
}

// Places that outside devices give to elements: no device is connected here.
HttpResponse PoseFromOutside(Call&, Database&) { return Reply::Whole(Json::array()); }

// ---- media that belong to a scene without standing in it

Json Medium(int64_t id, int64_t scene, const Json& content) {
  return {{"id", std::to_string(id)},
          {"idScene", std::to_string(scene)},
          {"fichier", TextOf(content, "Fichier")},
          {"titre", TextOf(content, "Titre")},
          {"description", TextOf(content, "Description")},
          {"type", TextOf(content, "Type")}};
}

HttpResponse ListMedia(Call& call, Database& database) {
  int64_t scene = SceneToEnter(database, call.person, WholeOf(call.body, "Id")).scene;
  Json media = Json::array();
  Rows rows = database.Ask(
      "SELECT id, content FROM elements WHERE scene = ? AND kind = ? AND content ->> 'Added' IS NOT '1'"
      " ORDER BY id",
      scene, Documents);
  while (rows.Next()) media.push_back(Medium(rows.Number(0), scene, ReadJson(rows.Text(1)).OrDefault()));
  return Reply::Whole(media);
}

HttpResponse AddMedium(Call& call) {
  int64_t scene = WholeOf(call.body, "idScene");
  // Checked before the file is kept, so that nobody fills the storage of a scene that isn't theirs
  // to edit, and once more in the write.
  call.backend.storage.Read([&](Database& database) { SceneToEdit(database, call.person, scene); });
  const Form::File* file = call.form.FileIn("file");
  if (!file || file->bytes.empty()) throw Refusal{400, "linkrequired", "There is no file."};
  Json content{{"idScene", std::to_string(scene)}};
  for (const char* key : {"Titre", "Description", "Categorie", "Type"})
    content[key] = TextUpTo(call.body, key, LongestDescription);
  const std::string link = call.Keep(*file);
  content["Fichier"] = link;
  // Marks it as belonging to the scene without standing in it; ListMedia and DeleteMedium go by
  // that, and saving the whole scene leaves it alone.
  content["Added"] = "0";
  // The pages are counted before the write begins, so that reading the file doesn't hold up the
  // database.
  const int pages = call.backend.files.Pages(link);
  return call.Write([&](Database& database) {
    SceneToEdit(database, call.person, scene);
    Uploads::NotePages(database, link, pages);
    // Has no number, so the unique index doesn't cover it, and it is deleted by its id.
    Json medium = Medium(ElementRows::Add(database, scene, Documents, "", WriteJson(content), ""), scene, content);
    medium["success"] = true;
    return Reply::Whole(medium);
  });
}

HttpResponse DeleteMedium(Call& call, Database& database) {
  int64_t id = WholeOf(call.body, "Id");
  // The scene comes from the row, not from the request, so the rights are checked for the scene
  // that really has the file. A document that stands in a scene isn't found here.
  Rows rows = database.Ask("SELECT scene FROM elements WHERE id = ? AND kind = ? AND content ->> 'Added' IS NOT '1'",
                           id, Documents);
  if (!rows.Next()) throw Refusal{404, "not_found", "This file is gone."};
  SceneToEdit(database, call.person, rows.Number(0));
  database.Run("DELETE FROM elements WHERE id = ?", id);
  return Reply::Done();
}

}  // namespace

// The handlers added with Works get no database: they open their own reads and writes, which lets
// them prepare or keep files in between.
void AddElements(Backend& backend) {
  backend.storage.Keep("elements", ElementTables);
  backend.routes.Reads("POST /scenes/detailsScene/{}", Details, Routes::Large);
  backend.routes.Reads("POST /scenes/ressources", Resources, Routes::Large);
  backend.routes.Works("POST /scenes/saveObjects", SaveElements);
  backend.routes.Works("POST /scenes/save", SaveWholeScene);
  backend.routes.Writes("POST /scenes/deleteObjects/{}", DeleteElements);
  backend.routes.Reads("POST /objects/synchron", PoseFromOutside);
  backend.routes.Reads("POST /documents/getAll", ListMedia, Routes::Large);
  backend.routes.Works("POST /documents/add", AddMedium, Routes::Documents);
  backend.routes.Writes("POST /documents/delete", DeleteMedium);
}
