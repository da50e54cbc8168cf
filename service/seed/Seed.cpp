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
      database.Run("INSERT INTO worlds (identifier, name, image) VALUES ('studio', 'Studio', ?)", Keep("above.png"));
      AddCatalogue(database);
      AddLibrary(database, "mila");
      AddLibrary(database, "jonas");
    });
    AddMoreSpaces(mila, jonas);
    AddSpace(mila);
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

  void AddCatalogue(Database& database) {
    struct {
      const char* name;
      std::array<std::pair<const char*, const char*>, 3> models;
    } categories[] = {
        {"Furniture", {{{"Armchair", "armchair"}, {"Floor lamp", "floor-lamp"}, {"Plant", "upright-plant"}}}},
        {"Learning", {{{"Globe", "globe"}, {"Building blocks", "blocks"}, {"Clock", "clock"}}}}};
    for (auto& category : categories) {
      int64_t id = database.Add("INSERT INTO catalogueCategories (type, name, image) VALUES ('3d', ?, ?)",
                                category.name, Keep(category.models[0].second + std::string(".png")));
      for (auto [name, file] : category.models) {
        std::string link = Keep(file + std::string(".glb"));
        if (link.empty()) continue;
        database.Run("INSERT INTO catalogue (category, name, file, image) VALUES (?, ?, ?, ?)", id, name, link,
                     Keep(file + std::string(".png")));
      }
    }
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

  void AddSpace(const std::string& token) {
    std::string space = TextOf(Ask(token, "/tps/add",
                                   {{"Type", "VR"},
                                    {"Titre", "The studio"},
                                    {"Description", "A bright room with a garden, to try things out."},
                                    {"Categorie", "1"},
                                    {"Tags", {"welcome", "studio"}},
                                    {"See", 1}}),
                               "id");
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
    backend_.storage.Write(
        [&](Database& database) { database.Run("UPDATE scenes SET approval = 'approved' WHERE space = ?", space); });

    Json documents = Json::array(), models = Json::array();
    auto document = [&](const char* type, const char* title, const char* file, Spot spot, double scale,
                        Json properties) {
      if (Keep(file).empty()) return;
      documents.push_back({{"isUnityEnvironement", false},
                           {"Titre", title},
                           {"Description", ""},
                           {"Categorie", "0"},
                           {"Fichier", Keep(file)},
                           {"Type", type},
                           {"Image", ""},
                           {"Added", "1"},
                           {"isRessource", 0}});
      Place(documents.back(), spot, scale);
      documents.back()["properties"] = properties.empty() ? "" : WriteJson(properties);
    };
    document("IMG", "Hills in the morning", "sunrise.png", {-2.95, 1.75, -4.47, 180}, 0.078, Json::object());
    document("AUDIO", "Morning melody", "melody.wav", {4.75, 1.3, 0.35}, 1,
             {{"clickPlay", true}, {"buttons", false}, {"volume", 0.6}, {"spatial", true}, {"range", 10}});
    document("VID", "Sunrise", "sunrise.mp4", {5.9155, 1.52, 1.48, 90}, 1.025,
             {{"audience", "later"}, {"volume", 0.8}, {"spatial", true}, {"range", 12}});
    document("PDF", "Welcome", "welcome.pdf", {-5.95, 1.6, -2.1, -90}, 1.296, {{"doc", welcome_}});
    if (!Keep("globe.glb").empty()) {
      models.push_back({{"idElement", "4"},
                        {"Nom", "Globe"},
                        {"Image", Keep("globe.png")},
                        {"Folder", ""},
                        {"MTLFile", ""},
                        {"OBJFile", Keep("globe.glb")},
                        {"Type", "3D"},
                        {"idCategorie", "2"},
                        {"Categorie", "Learning"}});
      Place(models.back(), {1.08, 0.366, -1.38}, 1);
      models.back()["grabbable"] = true;
    }
    Json text{{"Text", "Welcome to the studio"}, {"Couleur", "#EDE9DA"}, {"Taille", "1.2"}, {"properties", ""}};
    Place(text, {5.97, 1.94, -0.97, 90}, 1);
    Json arrival{{"Text", "Arrival"},
                 {"Couleur", "#FFFFFF"},
                 {"Taille", "38"},
                 {"properties", R"({"spawnpoint":true,"point":{"spawn":true}})"}};
    Place(arrival, {-4.1, 0, 0.4, 90}, 1);
    Json light{{"Nom", "Reading lamp"}, {"Type", "PointLight"},  {"Fov", "50"},
               {"Near", "1"},           {"Far", "20"},           {"Color", "#FFD9A0"},
               {"Intensity", "1.2"},    {"SkyColor", "#ffffff"}, {"GroundColor", "#ffffff"},
               {"Distance", "5"},       {"Decay", "0"},          {"Width", "0"},
               {"Height", "0"},         {"Angle", "1"},          {"Penumbra", "1"},
               {"properties", ""}};
    Place(light, {-0.5, 1.6, -2.9}, 1);
    Ask(token, "/scenes/saveObjects",
        {{"Id", scene},
         {"Documents", documents},
         {"Textes", {text, arrival}},
         {"Lumieres", {light}},
         {"ElementsEnvironnement", models}});
    if (!models.empty()) AddScript(token, scene, TextOf(models.back(), "randomNumber"), TextOf(text, "randomNumber"));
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

  // What a home screen looks like after some weeks.
  void AddMoreSpaces(const std::string& mila, const std::string& jonas) {
    struct Scene {
      const char *title, *description, *picture, *approval = "approved";
    };
    struct Space {
      const std::string& owner;
      const char *title, *description;
      std::vector<std::string> tags;
      const char* picture;
      std::vector<Scene> scenes;
    };
    const Space spaces[] = {
        {jonas,
         "Film club",
         "Once a month a short film, and an hour to talk about it.",
         {"film"},
         "film",
         {{"The film of the month", "Take a seat, it begins on time.", "film"}}},
        {jonas,
         "Fire drill: find the way out",
         "Where the exits are, and what one leaves behind.",
         {"safety"},
         "above",
         {{"The alarm", "Leave the house calmly, by the nearest way.", "above"},
          {"Meeting point", "Is everybody here?", "terrace"}}},
        {mila,
         "Around the table: feedback that helps",
         "Say what you saw, what it did to you, and what you wish.",
         {"talks"},
         "table",
         {{"First round", "In groups of three.", "table"}}},
        {jonas,
         "Planets above our heads",
         "How far, how large, how fast: a walk through the solar system.",
         {"science"},
         "planets",
         {{"The eight planets", "Look up.", "planets"},
          {"Questions on the board", "Draw what you remember.", "board"}}},
        {mila,
         "Reading circle",
         "A chapter a week. New readers are welcome.",
         {"books"},
         "reading",
         {{"This week", "Chapter four.", "reading"}, {"The shelves", "Find something for the weekend.", "library"}}},
        {mila,
         "First aid in the garden",
         "What to do until the ambulance has come.",
         {"safety", "health"},
         "garden",
         {{"What comes first", "Look, speak, call.", "garden"},
          {"Sunstroke", "Shade, water, rest.", "parasol"},
          {"Bandages", "Everybody winds one.", "terrace", "sent"}}},
        {mila,
         "Welcome day for new colleagues",
         "Who we are, and where the coffee is.",
         {"welcome"},
         "welcome",
         {{"Good morning", "Meet the others and look around.", "welcome"}}}};
    for (const Space& one : spaces) {
      std::string space = TextOf(Ask(one.owner, "/tps/add",
                                     {{"Type", "VR"},
                                      {"Titre", one.title},
                                      {"Description", one.description},
                                      {"Categorie", "1"},
                                      {"Tags", one.tags},
                                      {"See", 1}}),
                                 "id");
      std::vector<std::pair<std::string, const char*>> pictures;
      for (const Scene& scene : one.scenes) {
        pictures.emplace_back(AddScene(one.owner, space, scene.title, scene.description), scene.picture);
        backend_.storage.Write([&](Database& database) {
          database.Run("UPDATE scenes SET approval = ? WHERE id = ?", scene.approval, pictures.back().first);
        });
      }
      SetPictures(space, one.picture, pictures);
    }
  }

  void SetPictures(const std::string& space, const std::string& picture,
                   const std::vector<std::pair<std::string, const char*>>& scenes) {
    backend_.storage.Write([&](Database& database) {
      database.Run("UPDATE spaces SET image = ? WHERE id = ?", Keep(picture + ".png"), space);
      for (auto [scene, cover] : scenes)
        database.Run("UPDATE scenes SET image = ? WHERE id = ?", Keep(cover + std::string(".png")), scene);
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

// The build makes them and puts them beside the folder of the programs.
std::filesystem::path Samples() {
  std::error_code unknown;
  std::filesystem::path above = std::filesystem::read_symlink("/proc/self/exe", unknown).parent_path().parent_path();
  for (const char* place : {"samples", "share/quelt/samples"}) {
    if (std::filesystem::exists(above / place / "welcome.pdf", unknown)) return above / place;
  }
  Log::Warning("[Seed] There are no samples at " + above.string() +
               ": the first spaces have no pictures, sounds and models");
  return {};
}

}  // namespace

void Seed::Plant(const std::filesystem::path& folder) {
  // All of it grows aside; the database comes last, and whoever starts without one begins anew.
  std::filesystem::path bed = folder / "first-run";
  std::filesystem::remove_all(bed);
  std::filesystem::create_directories(bed);
  Planter(bed, Samples()).Plant();
  for (const char* part : {"files", "outputs", "assets", "quelt.db"}) {
    std::filesystem::remove_all(folder / part);
    std::filesystem::rename(bed / part, folder / part);
  }
  std::filesystem::remove_all(bed);
}
