/*
 * Fills an empty data folder with two sample people, their libraries and their spaces, by running
 * a service inside this process and sending it requests like a client's. Planter registers the
 * people first, because the tokens it gets back sign every later request. What is set without a
 * request, such as covers, approval and friendship, goes straight into the database. Lessons come
 * after their scenes, whose numbers they need. Seed::Plant has all of this grow in a folder aside
 * and moves it into place when nothing has thrown.
 */
#include "service/seed/Seed.h"

#include "base/Log.h"
#include "base/Numbers.h"
#include "base/data/Files.h"
#include "service/content/Uploads.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"
#include "service/seed/SeedLesson.h"
#include "service/seed/SeedScene.h"
#include "service/seed/SeedSession.h"
#include "service/storage/NewNumber.h"

namespace {

class Planter {
 public:
  Planter(const std::filesystem::path& folder, const std::filesystem::path& samples)
      : backend_(folder), folder_(folder), files_(backend_, samples) {
    backend_.localAccounts = true;
  }

  void Plant() {
    // Seed::Plant moves these folders by name afterwards, and a rename throws when its source is
    // missing. So they have to exist even if nothing is ever put into them.
    for (const char* part : {"outputs", "assets"}) std::filesystem::create_directories(folder_ / part);
    Seed::Stock(backend_, files_);
    std::string mila = Register("mila", "Mila", "Sommer"), jonas = Register("jonas", "Jonas", "Keller");
    backend_.storage.Write([&](Database& database) {
      // They know their way around already.
      const Json tours{{"tutorial_pc", 1}, {"tutorial_mobile", 1}, {"tutorial_vr", 1}};
      // There is no WHERE, so this reaches everybody registered so far; the comparison makes mila
      // an administrator and leaves the others without that right.
      database.Run("UPDATE people SET here = 1, admin = (username = 'mila'), tours = ?", WriteJson(tours));
      for (std::string name : {"mila", "jonas"}) {
        // Somebody whose figure isn't among the samples is passed over, and keeps the avatar and
        // picture that registering gave them.
        if (!std::filesystem::exists(files_.samples / (name + ".glb"))) continue;
        database.Run("UPDATE people SET avatar = ?, image = ? WHERE username = ?", "/outputs/" + name + ".glb",
                     files_.Keep(name + ".png"), name);
      }
      // Friendship is stored in both directions: two people make two rows, a with b and b with a.
      // The condition keeps anybody from being their own friend.
      database.Run(
          "INSERT INTO friends (person, friend) SELECT a.id, b.id FROM people a JOIN people b ON a.id <> b.id");
      AddLibrary(database, "mila");
      AddLibrary(database, "jonas");
    });
    // The object is dropped at once. Its constructor does the work, since that creates the
    // documents in the library of whoever the token belongs to.
    SeedLesson(files_, "people", LibraryOf(mila));  // only what lies in her library
    // An owner other than "mila" is taken for jonas, so a third person needs a token of their own
    // here.
    for (const Json& space : SeedLesson::Read("spaces")) AddSpace(space["owner"] == "mila" ? mila : jonas, space);
  }

 private:
  // Sends one request through the same routes as a client would, without a network. An answer
  // other than 200 throws, which ends the planting and makes Seed::Plant throw away what has grown
  // so far.
  Json Ask(const std::string& token, const std::string& path, const Json& record) {
    HttpResponse answer = backend_.Answer({.method = "POST",
                                           .path = Routes::Base + path,
                                           .headers = {{"authorization", "Bearer " + token}, {"host", "localhost"}},
                                           .body = WriteJson(record)});
    if (answer.status != 200) throw std::runtime_error(path + " answered " + answer.body);
    return ReadJson(answer.body).OrDefault();
  }
  // Returns the token of the new account, which the caller hands to Ask for whatever this person
  // is to own.
  std::string Register(const std::string& name, const char* first, const char* last) {
    return TextOf(Ask("", "/users/register",
                      {{"Nom", last},
                       {"Prenom", first},
                       {"Username", name},
                       {"Password", "hello " + name},
                       {"Email", name + "@quelt.example"}}),
                  "token");
  }
  // Writes the rows directly. A sample file that can't be kept gives an empty link and is passed
  // over, so a library may hold fewer than five entries. The owner's number comes from the SELECT,
  // so the person has to be registered before: for an unknown name the statement would insert
  // nothing.
  void AddLibrary(Database& database, const char* owner) {
    struct {
      const char *type, *title, *file, *image;
    } files[] = {{"PDF", "Welcome", "welcome.pdf", ""},
                 {"AUDIO", "Morning melody", "melody.wav", ""},
                 {"VID", "Sunrise", "sunrise.mp4", "sunrise-wide.png"},
                 {"IMG", "Morning view", "sunrise.png", "sunrise.png"},
                 {"3D", "Globe", "globe.glb", "globe.png"}};
    for (auto& file : files) {
      std::string link = files_.Keep(file.file);
      if (link.empty()) continue;
      const int pages = backend_.files.Pages(link);
      Uploads::Note(database, link, 0, 0, std::numeric_limits<int64_t>::max());
      Uploads::NotePages(database, link, pages);
      int64_t id = database.Add(
          "INSERT INTO library (id, place, owner, title, description, type, file, pages, image)"
          " SELECT ?, ?, id, ?, '', ?, ?, ?, ? FROM people WHERE username = ?",
          NewNumber(database, "library"), static_cast<int64_t>(&file - files) + 1, file.title, file.type, link, pages,
          files_.Keep(file.image), owner);
      // AddLesson hands this number to the lessons, which write it as "$welcome". A later call
      // replaces the number of an earlier one.
      if (std::string_view(file.type) == "PDF") welcome_ = id;
    }
  }

  // Its number in the database, as text.
  std::string Known(const char* question, const std::string& name) {
    // Takes the first column of the first row. No row is an error that names what was looked for,
    // so a misspelt category or world stops the planting instead of leaving a space without it.
    return backend_.storage.Read([&](Database& database) {
      Rows rows = database.Ask(question, name);
      if (!rows.Next()) throw std::runtime_error("The sample spaces want " + name + ", which isn't there");
      return std::string(rows.Text(0));
    });
  }

  // A space and its scenes, as assets/lessons/spaces.json tells of them.
  void AddSpace(const std::string& token, const Json& space) {
    const std::string id =
        TextOf(Ask(token, "/tps/add",
                   {{"Type", "VR"},
                    {"Titre", space["title"]},
                    {"Description", space["description"]},
                    {"Categorie", Known("SELECT id FROM categories WHERE name = ?", space["category"])},
                    {"Tags", space["tags"]},
                    {"See", 1}}),
               "id");
    // The numbers stand in the order of space["scenes"]. The two loops below rely on that when
    // they pair scenes[i] with the i-th entry of the file.
    std::vector<std::string> scenes;
    for (const Json& scene : space["scenes"]) scenes.push_back(AddScene(token, id, scene));
    backend_.storage.Write([&](Database& database) {
      const auto cover = [this](const Json& of) { return files_.Keep("cover-" + TextOf(of, "cover") + ".png"); };
      database.Run("UPDATE spaces SET image = ? WHERE id = ?", cover(space), id);
      for (size_t i = 0; i < scenes.size(); ++i)
        database.Run("UPDATE scenes SET image = ?, approval = 'approved' WHERE id = ?", cover(space["scenes"][i]),
                     scenes[i]);
    });
    for (size_t i = 0; i < scenes.size(); ++i)
      AddLesson(token, TextOf(space, "owner"), scenes[i], TextOf(space["scenes"][i], "lesson"));
  }

  // One that names no world stands on open ground.
  std::string AddScene(const std::string& token, const std::string& space, const Json& scene) {
    Json record{{"idTp", space},
                {"Titre", scene["title"]},
                {"Environnement", "1"},
                {"Description", scene["description"]},
                {"environnementUnity", ""},
                {"Visibility", "listed"}};
    // The file calls a world by its identifier, while the request wants its number in the
    // database; hence the lookup.
    if (scene.contains("world"))
      record["environnementUnity"] = Known("SELECT id FROM worlds WHERE identifier = ?", scene["world"]);
    if (scene.contains("password")) record["Password"] = scene["password"];
    return TextOf(Ask(token, "/scenes/add", record), "id");
  }

  void AddLesson(const std::string& token, const std::string& author, const std::string& scene,
                 const std::string& name) {
    // Constructing the lesson already creates its library documents and gives its things their
    // ids. The requests below then save a scene, events and tasks that speak of these.
    const SeedLesson lesson(files_, name, LibraryOf(token), {{"welcome", std::to_string(welcome_)}});
    Ask(token, "/scenes/saveObjects", lesson.Scene(scene));
    // The name of the list makes both the path and the key: "events" goes to "/unityevents/save"
    // under "events". A lesson without such a list sends no request for it.
    for (const char* list : {"events", "tasks"}) {
      if (const Json all = lesson.Part(list); !all.is_null())
        Ask(token, std::string("/unity") + list + "/save", {{"sceneId", scene}, {list, all}});
    }
    if (lesson.HasPage()) Ask(token, "/SceneScenarios", lesson.Page(scene, author));
    if (const Json scoring = lesson.Part("scoring"); !scoring.is_null())
      backend_.storage.Write([&](Database& database) { SeedSession::Add(database, scene, scoring); });
  }

  // The function inside keeps a copy of the token but a bare pointer to this Planter, so the
  // library must not be used after the Planter is gone.
  SeedLibrary LibraryOf(const std::string& token) {
    return SeedLibrary([this, token](const std::string& path, const Json& record) { return Ask(token, path, record); });
  }

  // The order of these members matters: files_ is built from backend_, so backend_ has to be
  // declared before it.
  Backend backend_;
  const std::filesystem::path folder_;
  SeedFiles files_;
  int64_t welcome_ = 0;  // the document, in a library
};

}  // namespace

void Seed::Plant(const std::filesystem::path& folder) {
  // All of it grows aside; the database comes last, and whoever starts without one begins anew.
  std::filesystem::path bed = folder / Unfinished;
  // An earlier run that was cut off may have left its half-grown folder here; the new one has to
  // start empty.
  std::filesystem::remove_all(bed);
  std::filesystem::create_directories(bed);
  try {
    // The Planter is a temporary, so its Backend is destroyed at the end of this statement, before
    // the loop below moves the database that it worked on.
    Planter(bed, Seed::Samples()).Plant();
  } catch (...) {
    // With an error code the removal doesn't throw, so the caller gets the exception that stopped
    // the planting and not one from the clearing up.
    std::error_code ignored;
    std::filesystem::remove_all(bed, ignored);  // a full disk has no room for half of it
    throw;
  }
  // The log of a former database would be read into this one.
  for (const char* rest : {"quelt.db-wal", "quelt.db-shm"}) std::filesystem::remove(folder / rest);
  // What stands under these names is removed first, since a rename doesn't replace a folder that
  // has something in it. Therefore this must never be called on a folder whose content is still
  // wanted. The database has to stay the last in the list: while it is missing, the next start
  // knows that the move wasn't finished.
  for (const char* part : {"files", "outputs", "assets", "quelt.db"}) {
    std::filesystem::remove_all(folder / part);
    std::filesystem::rename(bed / part, folder / part);
  }
  std::filesystem::remove_all(bed);
}
