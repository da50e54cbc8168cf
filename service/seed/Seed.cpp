#include "service/seed/Seed.h"

#include "base/Files.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "service/content/Uploads.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"
#include "service/seed/EightPlanets.h"
#include "service/seed/FilmOpening.h"
#include "service/seed/OldReception.h"
#include "service/seed/SeedCharacter.h"
#include "service/seed/SeedLaboratory.h"
#include "service/seed/SeedQuiz.h"
#include "service/seed/SeedScene.h"
#include "service/seed/SeedSession.h"
#include "service/seed/SeedSheet.h"
#include "service/seed/SnackBar.h"
#include "service/storage/NewNumber.h"

namespace {

class Planter {
 public:
  Planter(const std::filesystem::path& folder, const std::filesystem::path& samples)
      : backend_(folder), folder_(folder), files_(backend_, samples) {
    backend_.localAccounts = true;
  }

  void Plant() {
    for (const char* part : {"outputs", "assets"}) std::filesystem::create_directories(folder_ / part);
    Seed::Stock(backend_, files_);
    std::string mila = Register("mila", "Mila", "Sommer"), jonas = Register("jonas", "Jonas", "Keller");
    backend_.storage.Write([&](Database& database) {
      // They know their way around already.
      const Json tours{{"tutorial_pc", 1}, {"tutorial_mobile", 1}, {"tutorial_vr", 1}};
      database.Run("UPDATE people SET here = 1, admin = (username = 'mila'), tours = ?", WriteJson(tours));
      for (std::string name : {"mila", "jonas"}) {
        if (!std::filesystem::exists(files_.samples / (name + ".glb"))) continue;
        database.Run("UPDATE people SET avatar = ?, image = ? WHERE username = ?", "/outputs/" + name + ".glb",
                     files_.Keep(name + ".png"), name);
      }
      database.Run(
          "INSERT INTO friends (person, friend) SELECT a.id, b.id FROM people a JOIN people b ON a.id <> b.id");
      AddLibrary(database, "mila");
      AddLibrary(database, "jonas");
    });
    for (const Json& character : SeedCharacter::Everybody(files_)) AddCharacter(mila, character);
    AddMotion(mila, "star_jump", {{"en", "Star jump"}, {"fr", "Saut en étoile"}}, 1.6, true);
    AddMotion(mila, "curtain_call", {{"en", "Curtain call"}, {"fr", "Salut final"}}, 3, false);
    AddMoreSpaces(mila, jonas);
    AddLaboratory(mila);
    AddStudio(mila);
    AddNews(mila, jonas);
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
      Uploads::Note(database, link, 0, 0);
      Uploads::NotePages(database, link, pages);
      int64_t id = database.Add(
          "INSERT INTO library (id, place, owner, title, description, type, file, pages, image)"
          " SELECT ?, ?, id, ?, '', ?, ?, ?, ? FROM people WHERE username = ?",
          NewNumber(database, "library"), static_cast<int64_t>(&file - files) + 1, file.title, file.type, link, pages,
          files_.Keep(file.image), owner);
      if (std::string_view(file.type) == "PDF") welcome_ = id;
    }
  }

  void Save(const std::string& token, const std::string& scene, const SeedScene& things) {
    Ask(token, "/scenes/saveObjects", things.Saved(scene));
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

  // Somebody new wants to be Mila's friend, and Jonas asks her to come.
  void AddNews(const std::string& mila, const std::string& jonas) {
    const std::string amira = Register("amira", "Amira", "Haddad");
    backend_.storage.Write([](Database& database) { database.Run("UPDATE people SET here = 1"); });
    Ask(amira, "/FriendInvitations/create", {{"to", "mila"}, {"message", "We met at the workshop yesterday."}});
    const std::string space =
        TextOf(Ask(mila, "/tps/list", {{"page", 1}, {"limit", 24}, {"query", "studio"}})["data"][0], "Id");
    Ask(jonas, "/SceneInvitations/create",
        {{"to", "mila"},
         {"sceneId", WholeOf(Ask(mila, "/scenes/getAll", {{"Id", space}})["data"][0], "Id")},
         {"message", "I have moved the chairs. Have a look?"}});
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

    SeedScene things(files_);
    things.Arrival({-4.1, 0, 0.4, 90});
    things.Document("IMG", "Hills in the morning", "sunrise.png", {-2.95, 1.75, -4.47, 180}, 0.078);
    things.Document("AUDIO", "Morning melody", "melody.wav", {4.75, 1.3, 0.35}, 1,
                    {{"clickPlay", true}, {"buttons", false}, {"volume", 0.6}, {"spatial", true}, {"range", 10}});
    things.Film();
    things.Document("PDF", "Welcome", "welcome.pdf", {-5.95, 1.6, -2.1, -90}, 1.296, {{"doc", welcome_}});
    const std::string globe = things.Model("Globe", "globe", {1.08, 0.366, -1.38}, {{"info", Card()}});
    const std::string words = things.Words("Welcome to the studio", "1.2", {5.97, 1.94, -0.97, 90});
    things.Lamp("Reading lamp", {-0.5, 1.6, -2.9});
    const std::string door = AddGarden(things);
    Save(token, scene, things);
    if (!globe.empty()) AddPage(token, GlobePage(globe, words, door).Saved(scene, "mila"));

    // Up on the gallery.
    SeedScene hidden(files_);
    hidden.Arrival({3.2, 2.55, -2.7, 90});
    hidden.Words("You found the quiet corner", "1", {5.97, 4.25, -3.2, 90}, {{"plate", true}});
    hidden.Document("IMG", "Hills in the morning", "sunrise.png", {4.4, 4.1, -4.47, 180}, 0.078);
    hidden.Model("Building blocks", "blocks", {4.9, 2.55, -3.3});
    Save(token, secret, hidden);
  }

  void AddLaboratory(const std::string& token) {
    const std::string space =
        AddSpace(token, "The laboratory", "A bench for each team: light, heat, and what is in a glass.", "1",
                 {"science", "laboratory"});
    const std::string scene =
        AddScene(token, space, "Light and reactions", "Send the laser round the corner. Then see what fizzes.", "2");
    SetPictures(space, "laboratory", {{scene, "laboratory"}});
    SeedScene things(files_);
    SeedLaboratory::Furnish(things);
    Save(token, scene, things);
  }

  // Up on the gallery one talks among few. In the garden are a bench, a turnstile, and a door that opens to a click.
  static std::string AddGarden(SeedScene& things) {
    constexpr double Ground = -0.36, Seat = 0.455, High = 2.1;
    things.Words(
        "Quiet corner", "38", {4.2, 2.55, -3.2},
        {{"zone",
          {{"name", "Quiet corner"},
           {"shape", {{"size", {3.6, 2.6, 2.4}}}},
           {"effects",
            {{"voice", {{"on", true}, {"group", 2}}},
             {"message",
              {{"on", true},
               {"title", {{"en", "Quiet corner"}, {"fr", "Coin tranquille"}}},
               {"line", {{"en", "Only those up here hear you."}, {"fr", "Seuls ceux d'ici vous entendent."}}}}}}}}}});
    const double hips = 0.5 + 0.06 / Seat;  // in the measure of the bench
    things.Shape("cube", "Bench", {-1, Ground + Seat / 2, 12, 180}, {1.6, Seat, 0.42}, "#8A6B4E",
                 {{"seat", {{"places", {{{"p", {-0.25, hips, 0}}}, {{"p", {0.25, hips, 0}}}}}}}});
    things.Words("Turnstile", "38", {-3, Ground, 11.5},
                 {{"gate", {{"name", "Turnstile"}, {"kind", "turnstile"}, {"starts", "open"}, {"size", {1, 1}}}}});
    return things.Shape(
        "cube", "Garden door", {-5, Ground + High / 2, 13}, {1, High, 0.06}, "#3F6F5A",
        {{"gate", {{"name", "Garden door"}, {"admins", "same"}, {"closeAfter", 6}, {"opens", {{"by", "swingIn"}}}}}});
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
            {"pictures", Json::array({files_.Keep("sunrise.png")})},
            {"hint", "always"}};
  }

  // Whoever clicks the globe turns it once around, and the words on the wall say so.
  static SeedPage GlobePage(const std::string& globe, const std::string& words, const std::string& door) {
    SeedPage page("globe", "The globe turns");
    page.Number("turns");
    page.When(page.Block("trigger_selection_on_mouse", {{"action", "Click"}, {"target", globe}}),
              {page.Block("motion_rotate_by", {{"target", globe}, {"rx", 0}, {"ry", 360}, {"rz", 0}, {"dur", 4}}),
               page.Block("variables_change_variable", {{"variable", "turns"}, {"amount", "1"}}),
               page.Block("action_set_text_value", {{"target", words},
                                                    {"value", "Turns of the globe: {turns}"},
                                                    {"audience", "All users connected"}})});
    page.When(page.Block("trigger_selection_on_mouse", {{"action", "Click"}, {"target", door}}),
              {page.Block("zones_open_gate", {{"gate", door}, {"audience", "All users connected"}})});
    return page;
  }
  void AddPage(const std::string& token, const Json& page) { Ask(token, "/SceneScenarios", page); }

  // Each keeps what its title promises.
  void AddMoreSpaces(const std::string& mila, const std::string& jonas) {
    std::string club =
        AddSpace(jonas, "Film club", "Once a month a short film, and an hour to talk about it.", "2", {"film"});
    std::string film = AddScene(jonas, club, "The film of the month", "Click the screen, and it begins for everybody.");
    const std::string old =
        AddScene(jonas, club, "The old reception", "Ring the bell, wake the lantern, and be quick.", "");
    SetPictures(club, "film", {{film, "film"}, {old, "nook"}});
    SeedScene cinema(files_);
    cinema.Arrival({2.4, 0, 0.9, 90});
    cinema.Film();
    const std::string tonight = cinema.Words("Tonight: Sunrise", "1.3", {5.95, 2.4, 1.48, 90},
                                             {{"plate", true}, {"reach", 8}});  // from where one arrives
    SnackBar::Library snacks;
    Json items = Json::array();
    for (const auto& [name, kind] : SnackBar::Kinds(files_)) {
      snacks[name] = AddItem(jonas, kind);
      items.push_back("items:" + snacks[name]);
    }
    SnackBar::Furnish(cinema, snacks);
    const std::string lou = AddCharacter(jonas, FilmOpening::Host(files_));
    items.push_back("characters:" + lou);
    const SeedPage opening = FilmOpening::Furnish(cinema, files_, lou, tonight);
    Save(jonas, film, cinema);
    AddPage(jonas, opening.Saved(film, "jonas"));
    Ask(jonas, "/Library/sceneUsage/" + film, {{"uses", items}});
    SeedScene reception(files_);
    const OldReception play = OldReception::Furnish(reception);
    Save(jonas, old, reception);
    Ask(jonas, "/unityevents/save", {{"sceneId", old}, {"events", play.events}});
    Ask(jonas, "/unitytasks/save", {{"sceneId", old}, {"tasks", play.tasks}});

    std::string sky =
        AddSpace(jonas, "Planets above our heads", "How far they are, and how long they take.", "1", {"science"});
    std::string planets = AddScene(jonas, sky, "The eight planets", "Five hang under the roof. Where are the others?");
    SetPictures(sky, "planets", {{planets, "planets"}});
    SeedScene orbits(files_);
    EightPlanets lesson(files_.samples);
    EightPlanets::Shelf shelf;
    auto& [cast, talks, things, sheets, finalRound] = shelf;
    for (const auto& [name, talk] : lesson.Talks())
      talks[name] = TextOf(Ask(jonas, "/Library/create/dialogues", talk)["data"], "id");
    for (auto [name, character] : lesson.Cast(files_)) {
      if (name == "ada") character["behaviour"]["dialogue"] = talks[name];  // the others talk when it is time
      cast[name] = AddCharacter(jonas, character);
    }
    for (auto [name, talk] : lesson.Talks()) {  // now that those who speak have their ids
      talk["content"]["speakers"][0]["defaultCharacter"] = cast[name];
      talk["baseVersion"] = 1;
      talk["uses"] = Json::array({"characters:" + cast[name]});
      Ask(jonas, "/Library/save/dialogues/" + talks[name], talk);
    }
    for (const auto& [name, kind] : lesson.Items()) things[name] = AddItem(jonas, kind);
    for (const auto& [name, sheet] : lesson.Sheets()) sheets[name] = AddDocument(jonas, sheet);
    finalRound = TextOf(Ask(jonas, "/Library/create/quizzes", lesson.FinalRound())["data"], "id");
    const SeedPage page = lesson.Furnish(orbits, shelf);
    Save(jonas, planets, orbits);
    Json uses = Json::array();
    for (const auto& [name, id] : cast) uses.push_back("characters:" + id);
    for (const auto& [name, id] : talks) uses.push_back("dialogues:" + id);
    for (const auto& [name, id] : things) uses.push_back("items:" + id);
    for (const auto& [name, id] : sheets) uses.push_back("documents:" + id);
    uses.push_back("quizzes:" + finalRound);
    Ask(jonas, "/Library/sceneUsage/" + planets, {{"uses", uses}});
    AddPage(jonas, page.Saved(planets, "jonas"));
    backend_.storage.Write([&](Database& database) { SeedSession::Add(database, planets, lesson.Scoring(talks)); });

    AddWaterQuiz(mila);
    std::string aid = AddSpace(mila, "First aid in the garden", "What to do until the ambulance has come.", "1",
                               {"safety", "health"});
    std::string first = AddScene(mila, aid, "What comes first", "Three things, in this order.");
    std::string heat = AddScene(mila, aid, "Sunstroke", "Shade, water, rest.");
    std::string pond = AddScene(mila, aid, "By the pond", "Open ground in the last light of the day.", "");
    SetPictures(aid, "garden", {{first, "garden"}, {heat, "parasol"}, {pond, "garden"}});
    SeedScene evening(files_);
    evening.Arrival({0, 0, 0, 0});
    evening.Look({{"sky", "golden"}, {"ground", "grass"}, {"platform", true}, {"skyTurn", 20}});
    evening.Shape("cube", "Pond", {0, -0.46, 13, 0}, {12, 1, 7}, "#FFFFFF",
                  {{"surfaced", true}, {"surface", "water"}, {"gloss", 0.95}, {"painted", false}});
    for (double x : {-6.6, 6.6}) evening.Lamp("Garden lamp", {x, 1.6, 9});
    evening.Sign("Never go in alone.\nReach, throw, call.", {-3, 1.5, 8.6, 0});
    Save(mila, pond, evening);
    SeedScene garden(files_);
    garden.Arrival({-2.4, 0, 7.8, 0});
    garden.Sign("1. Look\nIs it safe to go there?", {-0.75, 1.5, 11.5, 0});
    garden.Sign("2. Speak\nDo they answer?", {-2.4, 1.5, 11.5, 0});
    garden.Sign("3. Call 112\nWhere, what, how many?", {-4.05, 1.5, 11.5, 0});
    garden.Words("What comes first", "38", {0, -500, 0}, {{"objectives", FirstAid(garden)}});
    AddAidSheets(mila, first, garden);
    Save(mila, first, garden);
    SeedScene shade(files_);
    shade.Arrival({0.8, 0, 6.9, 90});
    shade.Sign("Shade\nHead and back raised", {6.9, 1, 4.6, 90});
    shade.Sign("Water\nIn small sips", {6.9, 1, 6.9, 90});
    shade.Sign("Rest\nNever left alone", {6.9, 1, 9, 90});
    shade.Model("Lounge chair", "lounge-chair", {4.6, 0, 5.4, -70},
                {{"info",
                  {{"title", {{"en", "Lounge chair"}, {"fr", "Chaise longue"}}},
                   {"text",
                    {{"en", "Lay them down here, with head and back raised. Cool their neck and forehead."},
                     {"fr", "Allongez la personne ici, la tête et le dos relevés. Rafraîchissez nuque et front."}}},
                   {"hint", "look"}}}});
    shade.Words("Nirk", "38", {3.7, 0, 7.42, -100}, {{"chatbot", {{"look", 0}}}});  // one can ask it about all that
    Save(mila, heat, shade);
  }

  std::string AddDocument(const std::string& token, const Json& document) {
    return TextOf(Ask(token, "/Library/create/documents", document)["data"], "id");
  }

  // What one has to know, to be read and heard at a board, and found again in the knowledge of the scene.
  void AddAidSheets(const std::string& token, const std::string& scene, SeedScene& garden) {
    const Json words = ReadJson(Files::Read(files_.samples / "people.json").value_or("")).OrDefault();
    const auto say = [&](const char* id) { return PartOf(words, id); };
    SeedSheet call(say("aid.call"));
    call.Recording(files_.Keep("voice-aid.call.all-en.wav"), "Call 112")
        .Add("heading", say("aid.call"))
        .Add("callout", say("aid.call.first"), {{"tone", "warning"}})
        .Steps({say("aid.where"), say("aid.what"), say("aid.how"), say("aid.wait")})
        .Add("text", say("aid.call.more"), {{"clue", "Stay on the line"}});
    const std::string sheet = AddDocument(token, call.Saved());
    const std::string base =
        AddDocument(token, SeedSheet::Knowledge(say("aid.knowledge"), say("aid.chapter"), {sheet}));
    garden.Shape("cube", "Board", {-5.7, 1.05, 11.5, 170}, {1.2, 1.7, 0.05}, "#2A3745", SeedSheet::Board(sheet));
    garden.Shape("cube", "Post", {-5.7, -0.08, 11.5, 170}, {0.1, 0.56, 0.05}, "#8A6B4E");
    garden.Words("Documents", "38", {0, -500, 0}, {{"docs", {{"kbs", {base}}, {"keepReading", true}}}});
    Ask(token, "/Library/sceneUsage/" + scene, {{"uses", {"documents:" + sheet, "documents:" + base}}});
  }

  // One question of each kind.
  void AddWaterQuiz(const std::string& token) {
    SeedQuiz quiz({{"en", "The way of the water"}, {"fr", "Le chemin de l’eau"}});
    for (const char* type : {"single", "multi", "truefalse", "number", "order", "sort", "highlight", "table", "words",
                             "keys", "sliders", "text"}) {
      const auto sample = Files::Read(files_.samples.parent_path() / "questions" / (std::string(type) + ".json"));
      if (sample) quiz.AskSample(type, ReadJson(*sample).OrDefault());
    }
    if (!quiz.empty()) Ask(token, "/Library/create/quizzes", quiz.Saved());
  }

  // Each of the three comes with its place, in this order.
  static Json FirstAid(SeedScene& garden) {
    const struct {
      const char *id, *en, *fr, *more, *plus;
      double x;
    } steps[]{{"look", "Look around", "Regardez autour de vous", "Is it safe to go there?",
               "Peut-on s’approcher sans danger ?", -0.75},
              {"speak", "Speak to them", "Parlez à la personne", "Do they answer? Do they breathe?",
               "Répond-elle ? Respire-t-elle ?", -2.4},
              {"call", "Call 112", "Appelez le 112", "Where, what, how many? Then stay on the line.",
               "Où, quoi, combien ? Puis restez en ligne.", -4.05}};
    Json tasks = Json::array();
    for (const auto& [id, en, fr, more, plus, x] : steps) {
      const std::string place = garden.Point(en, {x, 0, 10.6, 0});
      tasks.push_back({{"id", id},
                       {"title", {{"en", en}, {"fr", fr}}},
                       {"detail", {{"en", more}, {"fr", plus}}},
                       {"done", {{"kind", "reach"}, {"target", "point:" + place}, {"radius", 0.7}}},
                       {"guide", {{"aids", {"arrow", "line"}}}}});
    }
    return {{"name", "What comes first"},
            {"title", {{"en", "What comes first"}, {"fr", "Ce qui vient d’abord"}}},
            {"tasks", tasks}};
  }

  std::string AddCharacter(const std::string& token, const Json& definition) {
    return TextOf(Ask(token, "/Library/create/characters",
                      {{"content", definition},
                       {"title", definition["name"]},
                       {"sub", definition["body"]["source"]},
                       {"tags", {"lang:en", "lang:fr"}},
                       {"thumb", definition["thumb"]},
                       {"uses", Json::array()}})["data"],
                  "id");
  }

  // One that its owner brought from a file of another program.
  void AddMotion(const std::string& token, const std::string& file, const Json& name, double seconds, bool loops) {
    const std::string original = files_.Keep(file + ".fbx"), motion = files_.Keep(file + ".vmotion");
    if (motion.empty()) return;
    const Json content{{"v", 1},
                       {"name", name},
                       {"category", "gestures"},
                       {"source",
                        {{"kind", "upload"},
                         {"original", original},
                         {"format", "fbx"},
                         {"skeleton", "mixamo"},
                         {"motion", motion},
                         {"length", seconds}}},
                       {"settings", {{"loop", loops}, {"speed", 1}}}};
    Ask(token, "/Library/create/animations",
        {{"content", content}, {"title", name}, {"sub", "gestures"}, {"tags", Json::array()}});
  }

  std::string AddItem(const std::string& token, const Json& definition) {
    Json tags = Json::array();
    for (const Json& tag : definition["tags"]) tags.push_back("tag:" + tag.get<std::string>());
    return TextOf(Ask(token, "/Library/create/items",
                      {{"content", definition},
                       {"title", definition["name"]},
                       {"sub", "item"},
                       {"tags", tags},
                       {"thumb", definition.value("icon", "")}})["data"],
                  "id");
  }

  void SetPictures(const std::string& space, const std::string& picture,
                   const std::vector<std::pair<std::string, const char*>>& scenes) {
    backend_.storage.Write([&](Database& database) {
      database.Run("UPDATE spaces SET image = ? WHERE id = ?", files_.Keep("cover-" + picture + ".png"), space);
      for (auto [scene, cover] : scenes)
        database.Run("UPDATE scenes SET image = ?, approval = 'approved' WHERE id = ?",
                     files_.Keep("cover-" + std::string(cover) + ".png"), scene);
    });
  }

  std::string AddScene(const std::string& token, const std::string& space, const char* title, const char* description,
                       const char* building = "1") {
    return TextOf(Ask(token, "/scenes/add",
                      {{"idTp", space},
                       {"Titre", title},
                       {"Environnement", "1"},
                       {"Description", description},
                       {"environnementUnity", building},
                       {"Visibility", "listed"}}),
                  "id");
  }

  Backend backend_;
  const std::filesystem::path folder_;
  SeedFiles files_;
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
