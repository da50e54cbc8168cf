/*
 * Plays the server behind the home page: it makes up spaces, scenes and worlds, signs somebody in,
 * loads the home scene and answers the program's requests from those lists. Fill the lists through
 * Furnish or the Add methods before Open, since the scene starts asking once it is loaded; Settle
 * then waits for the covers in view. Answer runs on the network's threads under lock_, which it
 * shares with Hold. What the program asks of the paged list is kept in listed, and what it sends
 * to be stored in saved.
 */
#include "tests/support/app/HomeWeb.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/home/lists/QueltTpCard.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltViewport.h"
#include "app/network/RoomManager.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "service/net/Form.h"

SimpleTP& HomeWeb::AddSpace(const std::string& title, const std::string& owner, const std::string& cover) {
  SimpleTP space;
  // The size is read before the space is added, so the first one gets "1".
  space.Id = std::to_string(spaces.size() + 1);
  space.Titre = title;
  space.Owner = owner;
  space.Image = cover.empty() ? "" : "/covers/" + cover + ".png";
  space.Date = "2026-09-14 10:30:00";
  space.Etat = "1";
  return spaces.emplace_back(std::move(space));
}

TPScene& HomeWeb::AddScene(const std::string& title, const std::string& cover) {
  TPScene scene;
  // Scenes count from 100, which keeps their ids apart from those of the first 99 spaces. All of
  // them belong to space "1", the first that AddSpace makes.
  scene.Id = std::to_string(scenes.size() + 100);
  scene.IdTPS = "1";
  scene.Titre = title;
  scene.Image = cover.empty() ? "" : "/covers/" + cover + ".png";
  scene.Visibility = "listed";
  return scenes.emplace_back(std::move(scene));
}

// One flag stands for both kinds of headset, so isQuest and isRiff are equal in each world.
void HomeWeb::AddWorld(const std::string& name, const std::string& cover, bool pc, bool mobile, bool headsets) {
  worlds.push_back({{"id", worlds.size() + 1},
                    {"sceneId", nullptr},
                    {"sceneName", name},
                    {"sceneObjectName", "Studio"},
                    {"image", "/covers/" + cover + ".png"},
                    {"isQuest", headsets ? 1 : 0},
                    {"isRiff", headsets ? 1 : 0},
                    {"isMobile", mobile ? 1 : 0},
                    {"isPc", pc ? 1 : 0},
                    {"link", ""},
                    {"etat", 1}});
}

void HomeWeb::Furnish(int count, bool french) {
  struct Text {
    const char *english, *french, *owner, *cover;
    int people;
  };
  // The rows hold short and very long titles, one without an owner, and from 0 to 128 people.
  constexpr Text Texts[] = {
      {"The learning house", "La maison des apprentissages", "Nora Lindqvist", "welcome", 12},
      {"First aid in the garden: what to do until the ambulance has come",
       "Premiers secours au jardin : les gestes qui sauvent avant l’arrivée des pompiers", "Samuel Okafor", "garden",
       0},
      {"Planets above our heads", "Le système solaire suspendu", "Maya Delcourt", "planets", 3},
      {"Reading circle", "Cercle de lecture", "Médiathèque intercommunale des Trois-Vallées et de la Haute-Plaine",
       "reading", 0},
      {"Around the table: how to give feedback that helps", "Autour de la table : donner un retour constructif",
       "Inès Marchetti", "table", 6},
      {"Welcome day for new colleagues", "Journée d’accueil des nouveaux collaborateurs", "Samuel Okafor", "arrival",
       4},
      {"Open-air workshop", "Atelier en plein air", "Tom Aaltonen", "terrace", 0},
      {"Geometry on the board", "Géométrie au tableau", "Maya Delcourt", "board", 0},
      {"Fire drill: find the way out", "Exercice d’évacuation : trouver la sortie la plus proche", "Samuel Okafor",
       "above", 128},
      {"The mezzanine", "La mezzanine", "Tom Aaltonen", "gallery", 0},
      {"Film club", "Ciné-club", "Nora Lindqvist", "film", 2},
      {"Our library", "Notre bibliothèque", "Maya Delcourt", "library", 0},
      {"A quiet corner", "Un coin tranquille", "", "nook", 0},
      {"Lunch under the parasol", "Déjeuner sous le parasol", "Inès Marchetti", "parasol", 0},
  };
  for (int i = 0; i < count; ++i) {
    // There are 14 rows, so from the fifteenth space on they repeat, with the same title but a new
    // id.
    const Text& text = Texts[static_cast<size_t>(i) % std::size(Texts)];
    SimpleTP& space = AddSpace(french ? text.french : text.english, text.owner, text.cover);
    // With 0 people the count isn't set at all, rather than set to 0.
    if (text.people) space.player_count = text.people;
    // Locks the spaces at i = 3, 9, 15 and so on.
    if (i % 6 == 3) space.Password = "***";
    space.Description = french ? "<p>Faites connaissance, apprenez à vous déplacer et à parler, et trouvez les cinq "
                                 "objets que Nora a cachés entre l’escalier et la terrasse.</p>"
                               : "<p>Meet the group, learn to move and to speak, and find the five things that Nora "
                                 "has hidden between the stairs and the terrace.</p>";
    space.Tags = french ? "accueil, premiers pas, groupe" : "welcome, first steps, group";
  }
  for (const Text& text : Texts) {
    // Compares addresses, which works because the loop goes over the rows by reference; a copy
    // would never be the first.
    const bool first = &text == Texts;  // it isn't called like the space around it
    TPScene& scene = AddScene(first    ? (french ? "Premiers pas" : "First steps")
                              : french ? text.french
                                       : text.english,
                              text.cover);
    // Scenes borrow their description and tags from the first space, so the loop over spaces has
    // to run first. Without any space the description is empty and the tags are null.
    scene.Description = spaces.empty() ? "" : spaces[0].Description;
    scene.Tags = spaces.empty() ? Json() : Json(spaces[0].Tags);
    if (text.people) scene.player_count = text.people;
  }
  for (size_t i = 0; i < 7; ++i) {
    // Starts at the ninth row and wraps around: i = 5 takes row 13, and i = 6 takes row 0 again.
    // The flags mix the devices: the world at i = 1 is for computers only, the one at i = 4 for
    // headsets only.
    const Text& text = Texts[(i + 8) % std::size(Texts)];
    AddWorld(french ? text.french : text.english, text.cover, i != 4, i % 3 != 1, i % 2 == 0);
  }
}

// The addresses and the person have to be in place before the scene loads, as its first requests
// already use them. The listener, too, must be there before Scenes::Load to catch that scene; it
// isn't taken away here, so it also acts on scenes loaded later.
void HomeWeb::Open(Stage& stage) {
  ApiConnection& api = *ApiConnection::Instance.Get();
  api.Domain = web_.Link("");
  api.ObjectsDomain = web_.Link("/");
  UserData& user = *UserData::Instance.Get();
  user.isLoggedIn = true;
  user.username = "Ada Lovelace";
  user.id = "7";
  user.token = "a-token";
  // There are no rooms here to connect to.
  Scenes::loaded().Listen(Action<Scene&, SceneMode>([](Scene& scene, SceneMode) {
    if (Node* rooms = scene.Find("RoomManager")) rooms->Get<RoomManager>()->SetEnabled(false);
  }));
  Scenes::Load("HomeScene");
  stage.Frame();
}

// Waits until at least one card is there and each card in view has its cover. Cards out of view
// don't count. What Until answers is dropped, so a caller isn't told when the time ran out first,
// as it does on a page without cards.
void HomeWeb::Settle(Stage& stage) {
  Until(
      stage,
      [] {
        bool any = false;
        for (Node* root : Scenes::Active().roots()) {
          for (auto* card : root->AllBelow<Quelt::UI::QueltCoverCard>(false)) {
            any = true;
            bool seen =
                card->ActiveAndEnabled() && Quelt::UI::QueltViewport::DistanceFromView(card->node().Get<Box>()) <= 0;
            if (seen && !card->cover->sprite()) return false;
          }
        }
        return any;
      },
      5);
}

// Requests whose path ends with this route wait in Answer until another route, or an empty one, is
// given. The lock is let go before the waiting threads are woken, so that they can take it at
// once.
void HomeWeb::Hold(std::string route) {
  {
    std::lock_guard guard(lock_);
    held_ = std::move(route);
  }
  released_.notify_all();
}

// ---- on the network's threads

HttpResponse HomeWeb::Answer(const HttpRequest& request) {
  // Held until the answer is made, so requests are answered one at a time; only while one waits
  // for its route can others pass.
  std::unique_lock guard(lock_);
  released_.wait(guard, [&] { return held_.empty() || !request.path.ends_with(held_); });
  // "/covers/garden.png" is read from "catalogue/covers/garden.webp" and still sent as image/png.
  // A cover that isn't among the assets gives 404.
  if (request.path.starts_with("/covers/")) {
    // Whoever reads them looks at what is in them, not at what they are called.
    std::optional<std::string> picture = Assets::Read("catalogue" + Text::Replace(request.path, ".png", ".webp"));
    return picture ? HttpResponse{.type = "image/png", .body = *picture} : HttpResponse{.status = 404};
  }
  if (request.path.ends_with("/avatars/me")) return {.body = R"({"data":{"has_avatar":false}})"};
  for (const char* people : {"Invitations/", "/Friends/"}) {
    if (request.path.find(people) != std::string::npos) return {.body = R"({"success":true,"data":[]})"};
  }
  // Fails the next `broken` requests for this route, then answers as usual: with 2, the third one
  // succeeds. Covers, avatars and lists of people are answered further up, so they can't be made
  // to fail this way.
  if (broken > 0 && request.path.ends_with(breaks)) {
    --broken;
    return HttpResponse{.status = 500, .type = "text/html", .body = "<html>Oops</html>"};
  }
  auto answer = [](const Json& whole) { return HttpResponse{.body = WriteJson(whole)}; };
  if (request.path.ends_with("/queltSpaces")) return answer(worlds);
  if (request.path.ends_with("/tps/list")) return answer(Page(ReadForm(request, "http://nowhere").json));
  // Searched for within the path, not at its end, because more follows after the last slash.
  if (request.path.find("/tps/getAll/") != std::string::npos) {
    Json data = Json::array();
    for (const SimpleTP& space : spaces) data.push_back(ReadJson(Record::Write(space)).OrDefault());
    return answer({{"success", true}, {"error", ""}, {"data", data}});
  }
  if (request.path.ends_with("/scenes/categories")) {
    // The names follow the language that the program has when it asks, not the one that Furnish
    // was given.
    const bool french = Quelt::UI::QueltLoc::Language() == "fr";
    return answer({{{"id", "7"}, {"categorie", french ? "Apprendre" : "Learning"}},
                   {{"id", "3"}, {"categorie", french ? "Se rencontrer" : "Meeting"}}});
  }
  if (request.path.ends_with("/UnityEnvironments/getAll"))
    return answer({{{"identifier", "Studio"}, {"name", "Studio"}, {"image", "/covers/welcome.png"}}});
  if (request.path.ends_with("/scenes/approvalStatus")) return answer({{"success", true}, {"data", approval}});
  // The answer is the same for whatever scene is shared; 101 is the id that AddScene gives to the
  // second one.
  if (request.path.ends_with("/Scenes/shareLink"))
    return answer({{"data", {{"url", "quelt://openscene/LearningMode/101"}, {"code", "K7Q2MNPR"}}}});
  if (request.path.ends_with("/documents/getAll")) return answer(documents);
  for (const char* route : {"/tps/Edit", "/scenes/edit", "/documents/add"}) {
    if (!request.path.ends_with(route)) continue;
    // Kept before it is decided whether it is taken, so refused attempts are in saved as well.
    saved.push_back(ReadForm(request, "http://nowhere").json);
    const bool taken = refuses.empty() || TextOf(saved.back(), "Titre") != refuses;
    // A title is refused once only: sending the same again succeeds.
    if (!taken) refuses.clear();
    return answer({{"Success", taken}, {"success", taken}, {"id", "57"}});
  }
  // The same word opens each space; the password kept with a space isn't looked at.
  if (request.path.ends_with("/tps/checkPassword"))
    return answer({{"success", ReadForm(request, "http://nowhere").json["password"] == "sesame"}});
  if (request.path.ends_with("/scenes/getAll")) {
    Json data = Json::array();
    for (const TPScene& scene : scenes) {
      data.push_back(ReadJson(Record::Write(scene)).OrDefault());
      data.back()["Visibility"] = scene.Visibility;  // which the program never sends back
      data.back()["ApprovalStatus"] = scene.ApprovalStatus;
      data.back()["Secured"] = scene.Secured.value_or(false);
    }
    return answer({{"success", true}, {"error", ""}, {"data", data}});
  }
  return {.status = 404, .body = R"({"error":"unknown"})"};
}

// Needs a query with "query", "page" and "limit", with pages counted from 1 and a limit above 0,
// since it is divided by. The titles are filtered first, so count and pages are those of what was
// found.
Json HomeWeb::Page(const Json& query) {
  listed.push_back(query);
  std::vector<SimpleTP> found;
  for (const SimpleTP& space : spaces) {
    if (Text::ContainsIgnoringCase(space.Titre, query["query"].get<std::string>())) found.push_back(space);
  }
  int page = query["page"], limit = query["limit"], count = static_cast<int>(found.size());
  TpListPage reply;
  reply.success = true;
  // With 14 found and a limit of 6, page 3 runs from 12 to 14 and holds two. Page 4 would start at
  // 18, but both ends are capped at 14, which gives an empty list instead of reading past the end.
  int first = std::min((page - 1) * limit, count), last = std::min(page * limit, count);
  reply.data = std::vector<SimpleTP>(found.begin() + first, found.begin() + last);
  // The division rounds up: 14 found by 6 are (14 + 5) / 6 = 3 pages. The last two values tell
  // whether a page follows and whether one comes before.
  reply.pagination = TpListPaging{page, limit, (count + limit - 1) / limit, count, last < count, page > 1};
  return ReadJson(Record::Write(reply)).OrDefault();
}
