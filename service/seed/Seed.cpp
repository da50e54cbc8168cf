#include "service/seed/Seed.h"

#include "base/Files.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"

namespace {

// Where things stand, in the axes and metres of the studio: facing 0 looks along +z.
struct Spot {
  double x, y, z, facing = 0;
};

class Planter {
 public:
  Planter(const std::filesystem::path& folder, const std::filesystem::path& samples)
      : backend_(folder), folder_(folder), samples_(samples) {
    backend_.localAccounts = true;
  }

  void Plant() {
    std::string mila = Register("mila", "Mila", "Sommer"), jonas = Register("jonas", "Jonas", "Keller");
    std::filesystem::create_directories(folder_ / "outputs");
    std::filesystem::create_directories(folder_ / "assets/FileType");
    for (std::string name : {"template", "mila", "jonas", "visitor-3", "visitor-5", "visitor-8", "visitor-12",
                             "visitor-16", "visitor-21"}) {
      for (const char* part : {".glb", ".png"}) Copy(name + part, "outputs/" + name + part);
    }
    Copy("blocks.png", "assets/FileType/3D.png");
    backend_.storage.Write([&](Database& database) {
      database.Run("UPDATE people SET here = 1, admin = (username = 'mila')");
      for (std::string name : {"mila", "jonas"}) {
        if (!std::filesystem::exists(samples_ / (name + ".glb"))) continue;
        database.Run("UPDATE people SET avatar = ?, image = ? WHERE username = ?", "/outputs/" + name + ".glb",
                     Keep(name + ".png"), name);
      }
      database.Run(
          "INSERT INTO friends (person, friend) SELECT a.id, b.id FROM people a JOIN people b ON a.id <> b.id");
      database.Run("INSERT INTO categories VALUES (1, 'Learning'), (2, 'Meeting'), (3, 'Playing')");
      database.Run("INSERT INTO worlds (identifier, name, image) VALUES ('studio', 'Studio', ?)",
                   Keep("cover-above.png"));
      AddLibrary(database, "mila");
      AddLibrary(database, "jonas");
    });
    AddMoreSpaces(mila, jonas);
    AddStudio(mila);
    Seed::Stock(backend_);
  }

 private:
  Json Ask(const std::string& token, const std::string& path, const Json& record) {
    HttpResponse answer = backend_.Answer({.method = "POST",
                                           .path = Routes::Base + path,
                                           .headers = {{"authorization", "Bearer " + token}, {"host", "localhost"}},
                                           .body = WriteJson(record)});
    if (answer.status != 200) throw std::runtime_error(path + " answered " + answer.body);
    return ReadJson(answer.body).OrDefault();
  }
  std::string Register(const std::string& name, const char* first, const char* last) {
    return TextOf(Ask("", "/users/register",
                      {{"Nom", last},
                       {"Prenom", first},
                       {"Username", name},
                       {"Password", "hello " + name},
                       {"Email", name + "@quelt.example"}}),
                  "token");
  }
  void Copy(const std::string& name, const std::string& to) {
    std::error_code missing;
    std::filesystem::copy_file(samples_ / name, folder_ / to, missing);
  }
  // The link of a sample in the file store; empty when there is none.
  std::string Keep(const std::string& name) {
    if (name.empty()) return {};
    auto [known, fresh] = links_.try_emplace(name);
    if (std::optional<std::string> bytes; fresh && (bytes = Files::Read(samples_ / name))) {
      known->second = backend_.files.Keep(name, *bytes);
    }
    return known->second;
  }

  void AddLibrary(Database& database, const char* owner) {
    struct {
      const char *type, *title, *file, *image;
    } files[] = {{"PDF", "Welcome", "welcome.pdf", ""},
                 {"AUDIO", "Morning melody", "melody.wav", ""},
                 {"VID", "Sunrise", "sunrise.mp4", "sunrise-wide.png"},
                 {"IMG", "Hills in the morning", "sunrise.png", "sunrise.png"},
                 {"3D", "Globe", "globe.glb", "globe.png"}};
    for (auto& file : files) {
      std::string link = Keep(file.file);
      if (link.empty()) continue;
      int64_t id = database.Add(
          "INSERT INTO library (owner, title, description, type, file, pages, image)"
          " SELECT id, ?, '', ?, ?, ?, ? FROM people WHERE username = ?",
          file.title, file.type, link, backend_.files.Pages(link), Keep(file.image), owner);
      if (std::string_view(file.type) == "PDF") welcome_ = id;
    }
  }

  // What stands in one scene.
  struct Things {
    Json documents = Json::array(), texts = Json::array(), lights = Json::array(), models = Json::array();
  };
  void Document(Things& things, const char* type, const char* title, const char* file, Spot spot, double scale,
                const Json& properties = Json::object()) {
    if (Keep(file).empty()) return;
    things.documents.push_back({{"isUnityEnvironement", false},
                                {"Titre", title},
                                {"Description", ""},
                                {"Categorie", "0"},
                                {"Fichier", Keep(file)},
                                {"Type", type},
                                {"Image", ""},
                                {"Added", "1"},
                                {"isRessource", 0}});
    Place(things.documents.back(), spot, scale);
    things.documents.back()["properties"] = properties.empty() ? "" : WriteJson(properties);
  }
  void Film(Things& things) {
    Document(things, "VID", "Sunrise", "sunrise.mp4", {5.9155, 1.52, 1.48, 90}, 1.025,
             {{"audience", "later"}, {"clickPlay", true}, {"volume", 0.8}, {"spatial", true}, {"range", 12}});
  }
  void Model(Things& things, const char* name, const char* file, Spot spot) {
    if (Keep(file + std::string(".glb")).empty()) return;
    things.models.push_back({{"idElement", "4"},
                             {"Nom", name},
                             {"Image", Keep(file + std::string(".png"))},
                             {"Folder", ""},
                             {"MTLFile", ""},
                             {"OBJFile", Keep(file + std::string(".glb"))},
                             {"Type", "3D"},
                             {"idCategorie", "2"},
                             {"Categorie", "Learning"}});
    Place(things.models.back(), spot, 1);
    things.models.back()["grabbable"] = true;
  }
  void Words(Things& things, const char* words, const char* size, Spot spot, const Json& properties = Json::object()) {
    things.texts.push_back({{"Text", words}, {"Couleur", "#EDE9DA"}, {"Taille", size}});
    Place(things.texts.back(), spot, 1);
    things.texts.back()["properties"] = properties.empty() ? "" : WriteJson(properties);
  }
  // On a dark plate, to be read before a bright background.
  void Sign(Things& things, const char* words, Spot spot, const char* size = "1.3") {
    Words(things, words, size, spot, {{"plate", true}});
  }
  void Arrival(Things& things, Spot spot) {
    Words(things, "Arrival", "38", spot, {{"spawnpoint", true}, {"point", {{"spawn", true}}}});
  }
  void Save(const std::string& token, const std::string& scene, const Things& things) {
    Ask(token, "/scenes/saveObjects",
        {{"Id", scene},
         {"Documents", things.documents},
         {"Textes", things.texts},
         {"Lumieres", things.lights},
         {"ElementsEnvironnement", things.models}});
  }

  std::string AddSpace(const std::string& token, const char* title, const char* description, const char* category,
                       const std::vector<std::string>& tags) {
    return TextOf(Ask(token, "/tps/add",
                      {{"Type", "VR"},
                       {"Titre", title},
                       {"Description", description},
                       {"Categorie", category},
                       {"Tags", tags},
                       {"See", 1}}),
                  "id");
  }

  void AddStudio(const std::string& token) {
    std::string space =
        AddSpace(token, "The studio", "A bright room with a garden, to try things out.", "1", {"welcome", "studio"});
    std::string scene = AddScene(token, space, "Morning in the studio", "Come in, sit down, look around.");
    std::string secret = AddScene(token, space, "Behind the door", "Its password is: open sesame");
    Ask(token, "/scenes/edit",
        {{"Id", secret},
         {"Titre", "Behind the door"},
         {"Description", "Its password is: open sesame"},
         {"environnementUnity", "1"},
         {"Visibility", "listed"},
         {"Password", "open sesame"}});
    SetPictures(space, "arrival", {{scene, "arrival"}, {secret, "nook"}});

    Things things;
    Arrival(things, {-4.1, 0, 0.4, 90});
    Document(things, "IMG", "Hills in the morning", "sunrise.png", {-2.95, 1.75, -4.47, 180}, 0.078);
    Document(things, "AUDIO", "Morning melody", "melody.wav", {4.75, 1.3, 0.35}, 1,
             {{"clickPlay", true}, {"buttons", false}, {"volume", 0.6}, {"spatial", true}, {"range", 10}});
    Film(things);
    Document(things, "PDF", "Welcome", "welcome.pdf", {-5.95, 1.6, -2.1, -90}, 1.296, {{"doc", welcome_}});
    Model(things, "Globe", "globe", {1.08, 0.366, -1.38});
    if (!things.models.empty()) things.models.back()["properties"] = WriteJson({{"info", Card()}});
    Words(things, "Welcome to the studio", "1.2", {5.97, 1.94, -0.97, 90});
    Json light{{"Nom", "Reading lamp"}, {"Type", "PointLight"},  {"Fov", "50"},
               {"Near", "1"},           {"Far", "20"},           {"Color", "#FFD9A0"},
               {"Intensity", "1.2"},    {"SkyColor", "#ffffff"}, {"GroundColor", "#ffffff"},
               {"Distance", "5"},       {"Decay", "0"},          {"Width", "0"},
               {"Height", "0"},         {"Angle", "1"},          {"Penumbra", "1"},
               {"properties", ""}};
    constexpr double FootOfLamp = 3.572;  // documents say where the foot of such a lamp stands
    Place(light, {-0.5, 1.6 - FootOfLamp, -2.9}, 1);
    things.lights.push_back(light);
    Save(token, scene, things);
    if (!things.models.empty())
      AddScript(token, scene, TextOf(things.models.back(), "randomNumber"),
                TextOf(things.texts.back(), "randomNumber"));

    // Up on the gallery.
    Things hidden;
    Arrival(hidden, {3.2, 2.55, -2.7, 90});
    Words(hidden, "You found the quiet corner", "1", {5.97, 4.25, -3.2, 90}, {{"plate", true}});
    Document(hidden, "IMG", "Hills in the morning", "sunrise.png", {4.4, 4.1, -4.47, 180}, 0.078);
    Model(hidden, "Building blocks", "blocks", {4.9, 2.55, -3.3});
    Save(token, secret, hidden);
  }

  // What the globe says of itself.
  Json Card() {
    return {{"title", {{"en", "Our Earth"}, {"fr", "Notre Terre"}}},
            {"text",
             {{"en",
               "It turns around once a day. Where it turns towards the sun, it is morning. Click the globe, and a day "
               "passes."},
              {"fr",
               "Elle fait un tour sur elle-même par jour. Là où elle se tourne vers le soleil, c'est le matin. Cliquez "
               "sur le globe, et un jour passe."}}},
            {"pictures", Json::array({Keep("sunrise.png")})},
            {"hint", "always"}};
  }

  // Whoever clicks the globe turns it once around, and the words on the wall say so.
  void AddScript(const std::string& token, const std::string& scene, const std::string& globe,
                 const std::string& words) {
    int number = 0;
    auto block = [&number](const char* type, Json arguments, Json below = nullptr) {
      Json made{{"guid", "globe-" + std::to_string(++number)},
                {"type", type},
                {"arguments", std::move(arguments)},
                {"comment", ""},
                {"locked", false},
                {"body", Json::array()}};
      if (!below.is_null()) made["body"].push_back({{"branch", std::move(below)}});
      return made;
    };
    Json say =
        block("action_set_text_value",
              {{"target", words}, {"value", "Turns of the globe: {turns}"}, {"audience", "All users connected"}});
    Json count = block("variables_change_variable", {{"variable", "turns"}, {"amount", "1"}});
    Json turn = block("motion_rotate_by", {{"target", globe}, {"rx", 0}, {"ry", 360}, {"rz", 0}, {"dur", 4}});
    Json clicked = block("trigger_selection_on_mouse", {{"action", "Click"}, {"target", globe}},
                         Json::array({std::move(turn), std::move(count), std::move(say)}));
    clicked["x"] = 120;
    clicked["y"] = -120;
    Ask(token, "/SceneScenarios",
        {{"sceneId", scene},
         {"pageId", "globe"},
         {"pageName", "The globe turns"},
         {"groupName", nullptr},
         {"autoStart", true},
         {"user", "mila"},
         {"version", 1},
         {"seq", 0},
         {"variables", {{{"key", "turns"}, {"type", "int"}, {"default", "0"}}}},
         {"messages", Json::array()},
         {"roots", Json::array({std::move(clicked)})}});
  }

  // Each keeps what its title promises.
  void AddMoreSpaces(const std::string& mila, const std::string& jonas) {
    std::string club =
        AddSpace(jonas, "Film club", "Once a month a short film, and an hour to talk about it.", "2", {"film"});
    std::string film = AddScene(jonas, club, "The film of the month", "Click the screen, and it begins for everybody.");
    SetPictures(club, "film", {{film, "film"}});
    Things cinema;
    Arrival(cinema, {2.4, 0, 0.9, 90});
    Film(cinema);
    Sign(cinema, "Tonight: Sunrise", {5.95, 2.4, 1.48, 90});
    Save(jonas, film, cinema);

    std::string sky =
        AddSpace(jonas, "Planets above our heads", "How far they are, and how long they take.", "1", {"science"});
    std::string planets = AddScene(jonas, sky, "The eight planets", "They hang under the roof: look up.");
    SetPictures(sky, "planets", {{planets, "planets"}});
    Things orbits;
    Arrival(orbits, {-2.6, 0, 0.3, 90});
    // In a row before the windows, the sun on the left.
    const char* signs[] = {"Mercury\n58 million km\n88 days",    "Venus\n108 million km\n225 days",
                           "Earth\n150 million km\n1 year",      "Mars\n228 million km\n1.9 years",
                           "Jupiter\n778 million km\n12 years",  "Saturn\n1,430 million km\n29 years",
                           "Uranus\n2,870 million km\n84 years", "Neptune\n4,500 million km\n165 years"};
    double along = 5.5;
    for (const char* sign : signs) {
      Sign(orbits, sign, {along, 1.5, 4.35, 0}, "0.7");
      along -= 0.95;
    }
    Save(jonas, planets, orbits);

    std::string aid = AddSpace(mila, "First aid in the garden", "What to do until the ambulance has come.", "1",
                               {"safety", "health"});
    std::string first = AddScene(mila, aid, "What comes first", "Three things, in this order.");
    std::string heat = AddScene(mila, aid, "Sunstroke", "Shade, water, rest.");
    SetPictures(aid, "garden", {{first, "garden"}, {heat, "parasol"}});
    Things garden;
    Arrival(garden, {-2.4, 0, 7.8, 0});
    Sign(garden, "1. Look\nIs it safe to go there?", {-0.75, 1.5, 11.5, 0});
    Sign(garden, "2. Speak\nDo they answer?", {-2.4, 1.5, 11.5, 0});
    Sign(garden, "3. Call 112\nWhere, what, how many?", {-4.05, 1.5, 11.5, 0});
    Save(mila, first, garden);
    Things shade;
    Arrival(shade, {0.8, 0, 6.9, 90});
    Sign(shade, "Shade\nHead and back raised", {6.9, 1, 4.6, 90});
    Sign(shade, "Water\nIn small sips", {6.9, 1, 6.9, 90});
    Sign(shade, "Rest\nNever left alone", {6.9, 1, 9, 90});
    Save(mila, heat, shade);
  }

  void SetPictures(const std::string& space, const std::string& picture,
                   const std::vector<std::pair<std::string, const char*>>& scenes) {
    backend_.storage.Write([&](Database& database) {
      database.Run("UPDATE spaces SET image = ? WHERE id = ?", Keep("cover-" + picture + ".png"), space);
      for (auto [scene, cover] : scenes)
        database.Run("UPDATE scenes SET image = ?, approval = 'approved' WHERE id = ?",
                     Keep("cover-" + std::string(cover) + ".png"), scene);
    });
  }

  std::string AddScene(const std::string& token, const std::string& space, const char* title, const char* description) {
    return TextOf(Ask(token, "/scenes/add",
                      {{"idTp", space},
                       {"Titre", title},
                       {"Environnement", "1"},
                       {"Description", description},
                       {"environnementUnity", "1"},
                       {"Visibility", "listed"}}),
                  "id");
  }

  // The pose and the marks that every element carries. The plan of the studio is right-handed, the world is not.
  void Place(Json& element, Spot spot, double scale) {
    auto write = [&element](const char* part, double x, double y, double z) {
      double values[] = {x, y, z};
      for (int axis = 0; axis < 3; ++axis) {
        element[part + std::string(1, static_cast<char>('X' + axis))] = Numbers::Shortest(values[axis]);
      }
    };
    write("Position", -spot.x, spot.y, spot.z);
    write("Scale", scale, scale, scale);
    write("Rotation", 0, spot.facing == 0 ? 0 : 360 - spot.facing, 0);
    element["randomNumber"] = std::to_string(10'000'001 + ++placed_);
    element.update({{"haveAnimation", false},
                    {"mass", 1},
                    {"grabbable", false},
                    {"distanceGrabbable", false},
                    {"gravity", false},
                    {"kinematic", true},
                    {"frozenPosition", false},
                    {"frozenRotation", false},
                    {"isTrigger", false},
                    {"isMeshCollider", false},
                    {"isMeshVisible", true},
                    {"isActive", true},
                    {"parent", ""}});
  }

  Backend backend_;
  const std::filesystem::path folder_, samples_;
  std::map<std::string, std::string> links_;
  int placed_ = 0;
  int64_t welcome_ = 0;  // the document, in a library
};

}  // namespace

void Seed::Plant(const std::filesystem::path& folder) {
  // All of it grows aside; the database comes last, and whoever starts without one begins anew.
  std::filesystem::path bed = folder / "first-run";
  std::filesystem::remove_all(bed);
  std::filesystem::create_directories(bed);
  try {
    Planter(bed, Seed::Samples()).Plant();
  } catch (...) {
    std::error_code ignored;
    std::filesystem::remove_all(bed, ignored);  // a full disk has no room for half of it
    throw;
  }
  // What a former database had not taken in yet would be read into this one.
  for (const char* rest : {"quelt.db-wal", "quelt.db-shm"}) std::filesystem::remove(folder / rest);
  for (const char* part : {"files", "outputs", "assets", "quelt.db"}) {
    std::filesystem::remove_all(folder / part);
    std::filesystem::rename(bed / part, folder / part);
  }
  std::filesystem::remove_all(bed);
}
