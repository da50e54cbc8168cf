/*
 * Sends requests that no proper client would send to a backend running inside the test, and checks
 * that the answers stay below 500. The fixture registers one visitor and lets her make a record
 * under /tps and a scene in it, so that some of the requests find something to work on. One test
 * fills JSON members with random values, one damages well-formed bodies, and one sends bodies with
 * 17 MiB of text or very many parts to see which are refused with 413.
 */
#include "base/Random.h"
#include "tests/service/Visitor.h"

// Whatever is sent is taken or refused, and never ends in a failure of the service.
namespace {

struct OutsideInput : testing::Test {
  // Members are built in this order and destroyed in reverse: the backend needs the folder, and
  // the visitor needs the backend.
  Place place;
  Backend backend{place.folder};
  Visitor ada{backend};
  Random random{20};

  // The new scene already counts on the first record having the id 1, and so do the requests that
  // put 1 into their ids.
  void SetUp() override {
    ada.Register("ada");
    ada.Post("/tps/add", {{"Titre", "Harbour"}});
    ada.Post("/scenes/add", {{"idTp", 1}, {"Titre", "Quay"}});
  }
  Json Junk(int depth = 0) {
    // The last two cases call Junk again, so from depth 3 on only the eight plain values are
    // drawn. That ends the recursion after at most three nested containers.
    switch (random.Below(depth > 2 ? 8 : 10)) {
      case 0: return nullptr;
      case 1: return random.Below(2) == 1;
      // Gives -2 to 2, so an id may be negative, zero, or the 1 that exists.
      case 2: return random.Below(5) - 2;
      case 3: return -9.3e300;
      case 4: return INT64_MAX;
      case 5: return "1";
      case 6: return "\xC3\xA9' OR 1=1; --%_\\\"";
      case 7: return std::string(static_cast<size_t>(random.Below(3000)), 'x');
      case 8: return Json::array({Junk(depth + 1), Junk(depth + 1)});
      default: return {{"Id", Junk(depth + 1)}, {"content", Junk(depth + 1)}, {"randomNumber", Junk(depth + 1)}};
    }
  }
};

}  // namespace

TEST_F(OutsideInput, MembersMayBeOfAnySort) {
  const char* members[] = {
      "Id",          "idTp",     "Titre",      "Description", "Tags",         "See",     "Visibility",
      "page",        "limit",    "query",      "refs",        "uses",         "content", "title",
      "baseVersion", "sceneId",  "pageId",     "version",     "Documents",    "Textes",  "environnementUnity",
      "SceneId",     "objectid", "animations", "userId",      "refreshToken", "Email",   "type",
      "includeSub",  "Code",     "events",     "tasks",       "tutorial_pc"};
  const char* routes[] = {"/tps/list",
                          "/tps/add",
                          "/tps/edit",
                          "/scenes/getAll",
                          "/scenes/add",
                          "/scenes/edit",
                          "/scenes/details_mini",
                          "/scenes/detailsScene/1",
                          "/scenes/ressources",
                          "/scenes/saveObjects",
                          "/scenes/deleteObjects/1",
                          "/animations/get",
                          "/animations/get2",
                          "/animations/save",
                          "/animations/saveAnimationObject",
                          "/Library/batch",
                          "/Library/create/quizzes",
                          "/Library/save/quizzes/1",
                          "/Library/duplicate/quizzes/1",
                          "/Library/sceneUsage/1",
                          "/SceneScenarios",
                          "/objects/getAll",
                          "/objects/list",
                          "/objects/categories",
                          "/ScenePermissions/grant",
                          "/ScenePermissions/revoke",
                          "/users/refreshTokenLogin",
                          "/users/recoverPassword",
                          "/Friends/remove",
                          "/scenes/save",
                          "/Scenes/shareLink",
                          "/Scenes/byCode",
                          "/QueltSpaces/shareLink",
                          "/documents/getAll",
                          "/documents/delete",
                          "/modele3ds/config",
                          "/tutorials/edit",
                          "/unityevents/save",
                          "/unityevents/get",
                          "/unitytasks/save",
                          "/unitytasks/get"};
  for (int i = 0; i < 4000; ++i) {
    const char* route = routes[random.Below(std::size(routes))];
    Json record = Json::object();
    for (const char* member : members) {
      // Each of the 33 members is there with a chance of one in four, which makes about eight in a
      // record.
      if (random.Below(4) == 0) record[member] = Junk();
    }
    // With random ids alone, hardly a request would get past looking up its scene.
    if (random.Below(3) == 0) record["Id"] = record["sceneId"] = record["SceneId"] = 1;
    // The body itself may then be a number, a text or null, without any members to look for.
    if (random.Below(50) == 0) record = Junk();
    HttpResponse answer = ada.Send("POST", std::string("/API/v1") + route, "application/json", WriteJson(record));
    ASSERT_LT(answer.status, 500) << route << " " << WriteJson(record).substr(0, 500);
    // Refusals must be readable JSON too, not just the answers to requests that were taken.
    ASSERT_TRUE(ReadJson(answer.body)) << answer.body.substr(0, 500);
  }
}

TEST_F(OutsideInput, BodiesMayHoldAnyBytes) {
  std::string multipart =
      "--ab\r\nContent-Disposition: form-data; name=\"json\"\r\n\r\n{\"Titre\":\"A\",\"Tags\":[\"b\"]}"
      "\r\n--ab\r\nContent-Disposition: form-data; name=\"image\"; filename=\"a.png\"\r\n"
      "Content-Type: image/png\r\n\r\nbytes\r\n--ab--\r\n";
  struct {
    std::string type, body;
  } requests[] = {{"multipart/form-data; boundary=ab", multipart},
                  {"application/x-www-form-urlencoded", "json=%7B%22Titre%22%3A%22A%22%7D&a=%41+b&c"},
                  {"application/json", R"({"Titre":"A","Tags":["\u00e9"],"See":1})"}};
  for (int i = 0; i < 6000; ++i) {
    // This copies the entry, so the changes don't pile up in the well-formed originals.
    auto [type, body] = requests[random.Below(std::size(requests))];
    for (int changes = random.Below(4) + 1; changes > 0; --changes) {
      // An empty body would leave no position to draw, which is why each change ends by filling it
      // again.
      size_t at = static_cast<size_t>(random.Below(static_cast<int>(body.size())));
      switch (random.Below(4)) {
        case 0: body[at] = static_cast<char>(random.Next()); break;
        case 1: body.erase(at, static_cast<size_t>(random.Below(20))); break;
        // Repeats up to 30 bytes from at or before this position, which can double a boundary or a
        // header.
        case 2: body.insert(at, body.substr(static_cast<size_t>(random.Below(static_cast<int>(at) + 1)), 30)); break;
        // Flips the lowest bit of one character: a boundary "ab" may become "ac", which no longer
        // fits the body.
        default: type[static_cast<size_t>(random.Below(static_cast<int>(type.size())))] ^= 1;
      }
      if (body.empty()) body = "-";
    }
    HttpResponse answer = ada.Send("POST", "/API/v1/tps/add", type, body);
    ASSERT_LT(answer.status, 500) << type << "\n" << body;
  }
}

TEST_F(OutsideInput, OnlyFilesMayBeLarge) {
  // The header line in "named" is left open, so that each case can end it as a file, as a plain
  // field, or with an endless name.
  const std::string much(17 << 20, 'x'), named = "--ab\r\nContent-Disposition: form-data; name=\"file\"";
  std::string many;
  // Empty parts of 10 bytes each make only 2,000,000 bytes, so this case is about their number
  // more than their size.
  for (int i = 0; i < 200'000; ++i) many += "--ab\r\n\r\n\r\n";
  constexpr char Multipart[] = "multipart/form-data; boundary=ab";
  struct {
    std::string type, body;
    int status;
  } cases[] = {{Multipart, named + "; filename=\"a.png\"\r\n\r\n" + much + "\r\n--ab--\r\n", 200},
               {Multipart, named + "\r\n\r\n" + much + "\r\n--ab--\r\n", 413},
               {Multipart, named + much + "\r\n\r\n\r\n--ab--\r\n", 413},
               {Multipart, many + "--ab--\r\n", 413},
               {"multipart/other", much, 413},
               {"application/json", '"' + much + '"', 413}};
  for (size_t i = 0; i < std::size(cases); ++i) {
    // Each body is sent once and may be moved away, so a failure is reported by its index.
    ada.Send("POST", "/API/v1/libraries", cases[i].type, std::move(cases[i].body));
    EXPECT_EQ(ada.status, cases[i].status) << i;
  }
}
