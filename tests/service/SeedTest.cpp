/*
 * Plants the starting contents in a folder that bears the traces of an interrupted start, then
 * looks at the result as its two residents would. On the way it gathers links to files from the
 * libraries, the catalogue, the tools and the scene in one set. At the end each link is fetched
 * through the same backend and must lead to a file of more than 1000 bytes. In between the stock
 * is laid in a second time, which must not add any models.
 */
#include <set>

#include "service/seed/Seed.h"
#include "tests/service/Visitor.h"

TEST(Seed, BeginsWithTwoFriendsAndAFurnishedSpaceForThisMachineAlone) {
  Place place;
  // What a first start left that was cut off.
  std::filesystem::create_directories(place.folder / "first-run/files");
  std::filesystem::create_directories(place.folder / "files/half");
  // And what a former database had not taken in when it was killed and then removed.
  {
    Database former(place.folder / "quelt.db", Database::Use::Write);
    former.RunAll("CREATE TABLE people (id INTEGER PRIMARY KEY)");
    // The copy is taken while the database is open, because SQLite folds the log into the main
    // file and deletes it when the last connection closes.
    std::filesystem::copy(place.folder / "quelt.db-wal", place.folder / "kept");
  }
  std::filesystem::remove(place.folder / "quelt.db");
  // Now a log lies there without its database, and Plant has to begin in spite of it.
  std::filesystem::rename(place.folder / "kept", place.folder / "quelt.db-wal");
  Seed::Plant(place.folder);
  EXPECT_FALSE(std::filesystem::exists(place.folder / "first-run"));
  EXPECT_FALSE(std::filesystem::exists(place.folder / "files/half"));

  Backend backend(place.folder);
  Visitor mila{backend}, jonas{backend}, far{backend};
  Json login{{"Username", "mila"}, {"Password", "hello mila"}};
  // The password is right, yet without localAccounts the planted account is refused.
  far.Post("/users/connect", login);
  EXPECT_EQ(far.status, 400);
  backend.localAccounts = true;
  mila.token = TextOf(mila.Post("/users/connect", login), "token");
  jonas.token = TextOf(jonas.Post("/users/connect", {{"Username", "jonas"}, {"Password", "hello jonas"}}), "token");
  // This key was given out while local accounts were allowed. Switching them off must stop it as
  // well, not only new sign-ins, hence the 401 below.
  far.token = mila.token;
  backend.localAccounts = false;
  far.Get("/Friends/list");
  EXPECT_EQ(far.status, 401);
  backend.localAccounts = true;
  EXPECT_EQ(mila.Get("/Friends/list")["data"][0]["username"], "jonas");

  std::string space =
      TextOf(jonas.Post("/tps/list", {{"page", 1}, {"limit", 24}, {"query", "studio"}})["data"][0], "Id");
  Json scenes = jonas.Post("/scenes/getAll", {{"Id", space}})["data"];
  ASSERT_EQ(scenes.size(), 2u);
  EXPECT_EQ(scenes[1]["Secured"], true);
  Json scene = jonas.Post("/scenes/detailsScene/" + TextOf(scenes[0], "Id"), {{"limit", 99999}})["data"];
  EXPECT_EQ(scene["environnementUnity"]["identifier"], "studio");
  for (const char* list : {"Documents", "Textes", "Lumieres", "ElementsEnvironnement"}) {
    EXPECT_FALSE(scene[list].empty()) << list;
  }

  // Sets, because several lists may name the same file; the count of globe links below relies on
  // equal links falling together.
  std::set<std::string> types, links;
  Json library = jonas.Get("/libraries"), categories = jonas.Get("/objects/categories");
  for (const Json& file : library["data"]) {
    types.insert(TextOf(file, "type"));
    links.insert(TextOf(file, "fichier"));
  }
  // Compared as a whole, so a kind that is absent and a kind that is unexpected both fail.
  EXPECT_EQ(types, (std::set<std::string>{"3D", "AUDIO", "IMG", "PDF", "VID"}));
  for (const Json& category : categories["data"]) {
    EXPECT_NE(TextOf(category, "Image"), "") << category;
    Json models = jonas.Post("/objects/getAll", {{"Id", category["Id"]}})["data"];
    // The inner braces choose the insert that takes a list, so the model and its picture are both
    // added.
    for (const Json& model : models) links.insert({TextOf(model, "OBJFile"), TextOf(model, "Image")});
  }
  // What can be placed in a space is there without anybody having files of their own.
  Json tools = jonas.Post("/scenes/ressources", {{"Id", scenes[0]["Id"]}})["data"];
  EXPECT_GT(tools["ElementsEnvironnement"].size(), 20u);
  EXPECT_GT(tools["Documents"].size(), 10u);
  for (const Json& tool : tools["Documents"]) links.insert(TextOf(tool, "Fichier"));
  for (const char* shape : {"cube", "sphere", "capsule"})
    links.insert("https://localhost:8443/assets/shapes/" + std::string(shape) + ".glb");
  // Counted in the table itself and before the second stocking, as the measure for the list
  // afterwards.
  const size_t models = backend.storage.Read([](Database& database) {
    Rows rows = database.Ask("SELECT count(*) FROM catalogue");
    rows.Next();
    return static_cast<size_t>(rows.Number(0));
  });
  for (const char* type : {"sound_effect", "music", "360"}) {
    const Json items = jonas.Post("/objects/list", {{"type", type}, {"limit", 100}})["data"];
    EXPECT_GT(items.size(), 1u) << type;
    for (const Json& item : items) {
      links.insert(TextOf(item, "file"));
      // Both sides must agree: sounds and music need a duration above zero, while a 360 item must
      // have none.
      EXPECT_EQ(NumberOf(item["Properties"], "duration") > 0, type != std::string("360")) << item;
    }
  }
  Seed::Stock(backend);  // with the next start
  // The limit has to stay above the number of models, or the list would be cut short and the
  // comparison fail for that reason alone.
  EXPECT_EQ(jonas.Post("/objects/list", {{"limit", 1000}})["data"].size(), models);
  for (const Json& document : scene["Documents"]) links.insert(TextOf(document, "Fichier"));
  // The catalogue's globe is the file that stands in the room and in the libraries: it is fetched once.
  EXPECT_EQ(std::ranges::count_if(links, [](const std::string& link) { return link.ends_with("/globe.glb"); }), 1);
  // The avatar comes as a path without a host, so it gets the prefix that the loop below takes off
  // again.
  links.insert("https://localhost:8443" + TextOf(jonas.Get("/avatars/me")["data"], "avatar"));
  for (const std::string& link : links) {
    HttpResponse file = far.Send("GET", link.substr(std::min<size_t>(22, link.size())));
    EXPECT_TRUE(file.file && std::filesystem::file_size(*file.file) > 1000) << link;
  }
}
