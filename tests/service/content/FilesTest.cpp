/*
 * Exercises uploaded files from end to end: a multipart request is taken apart, its file is stored
 * under a link, and the link serves it again. Around that the tests check who may list, change,
 * replace and delete an upload, how PDFs become pictures and text, how models and templates are
 * published, and when an upload is refused for lack of room. Requests go straight into the backend
 * as ada, bob or another visitor, mostly through bodies built by Multipart. Links come back with a
 * host in front, which has to be cut off before they can be requested as paths.
 */
#include <fstream>

#include "service/content/Uploads.h"
#include "tests/service/Visitor.h"

namespace {

// Builds a body by hand to control each byte. The words before the first boundary belong to no
// part, and a reader has to skip them.
std::string Multipart(std::initializer_list<std::array<std::string, 3>> parts) {  // field, file name or "", content
  std::string body = "before the first part";
  for (const auto& [field, name, content] : parts) {
    body += "\r\n--cut here\r\nContent-Disposition: form-data; name=\"" + field + "\"";
    // Only parts with a file name carry one; an empty name makes a plain form field.
    if (!name.empty()) body += "; filename=\"" + name + "\"\r\nContent-Type: application/octet-stream";
    body += "\r\n\r\n" + content;
  }
  return body + "\r\n--cut here--\r\n";
}

// The boundary contains a space, so it has to stand in quotes, and a reader must take those off.
constexpr char MultipartType[] = "multipart/form-data; charset=utf-8; boundary=\"cut here\"";

// Binary mode keeps line ends and zero bytes as they are, so that the contents can be compared
// byte for byte.
std::string Contents(const std::filesystem::path& path) {
  std::ifstream stream(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(stream), {}};
}

// Two empty pages. Readers find their way without a table of places.
constexpr char TwoPages[] =
    "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>endobj\n"
    "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>endobj\n"
    "4 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>endobj\ntrailer<</Root 1 0 R>>\n%%EOF\n";

using FilesTest = AdaAndBob;

}  // namespace

TEST_F(FilesTest, AreUploadedToTheLibraryAndServedToWhoeverKnowsTheirLink) {
  // The content holds "--cut her", the boundary less its last letter, and an empty line like the
  // one that ends a part's headers. Neither may end the part.
  std::string content = "ab\r\n--cut her\r\n\r\n\0c", link;
  // Added on its own, because a string made from a literal stops at the first zero byte. The file
  // must come back with this one at its end.
  content.push_back('\0');
  HttpResponse answer = ada.Send("POST", "/API/v1/libraries", MultipartType,
                                 Multipart({{"Titre", "", "Höhe"},
                                            {"Type", "", "IMG"},
                                            {"folder", "", " Trips\\2024/ "},
                                            {"file", "../Höhe 1.PNG", content}}));
  Json item = Json::parse(answer.body);
  // Spaces around the folder and the slash at its end are dropped, and the backslash becomes a
  // slash.
  EXPECT_EQ(item["folder"], "Trips/2024");
  link = TextOf(item, "fichier");
  ASSERT_TRUE(link.starts_with("https://localhost:8443/files/")) << link;
  HttpResponse file = bob.Send("GET", link.substr(22));
  EXPECT_EQ(file.type, "image/png");
  ASSERT_TRUE(file.file);
  EXPECT_EQ(Contents(*file.file), content);

  std::string id = std::to_string(WholeOf(item, "id"));
  // To bob the upload of somebody else looks as if it didn't exist: 404, not 403.
  bob.Send("PUT", "/API/v1/libraries/" + id, "application/x-www-form-urlencoded", "Titre=Mine");
  EXPECT_EQ(bob.status, 404);
  // In a form "+" is a space and "%2B" a plus, so the title becomes "One + one". The empty folder
  // takes the item out of Trips/2024, where it is no longer found below.
  ada.Send("PUT", "/API/v1/libraries/" + id, "application/x-www-form-urlencoded", "Titre=One+%2B+one&folder=");
  Json list = ada.Get("/libraries?page=1&limit=10&type=IMG&query=one +&folder=");
  ASSERT_EQ(list["data"].size(), 1u);
  EXPECT_EQ(list["data"][0]["titre"], "One + one");
  EXPECT_EQ(list["data"][0]["fichier"], link);
  EXPECT_EQ(list["pagination"]["totalItems"], 1);
  EXPECT_EQ(ada.Get("/libraries?folder=Trips/2024")["data"].size(), 0u);
  EXPECT_EQ(bob.Get("/libraries")["data"].size(), 0u);
  bob.Send("DELETE", "/API/v1/libraries/" + id);
  EXPECT_EQ(bob.status, 404);
  // Deleting again must succeed as well, so that a device may simply repeat a request whose answer
  // it never got.
  for (int i = 0; i < 2; ++i) {  // the first answer got lost
    ada.Send("DELETE", "/API/v1/libraries/" + id);
    EXPECT_EQ(ada.status, 200);
  }
  EXPECT_EQ(ada.Get("/libraries")["data"].size(), 0u);
}

TEST_F(FilesTest, HaveNoWayOutOfTheirFolder) {
  std::string link = backend.files.Keep("a.txt", "text").substr(std::strlen("quelt://here"));
  Visitor stranger{backend};
  // This visitor has not registered; the link alone is enough.
  EXPECT_TRUE(stranger.Send("GET", link).file);
  // Among these are a real link with a zero byte behind it, made with an explicit length so that
  // the zero isn't lost, and dots that are written as %2e. All of them get the same 404 as a file
  // that doesn't exist.
  for (std::string path :
       {std::string("/quelt.db"), std::string("/files/../quelt.db"), std::string("/files"), std::string("/"),
        std::string("//"), std::string("/outputs/..//quelt.db"), link + std::string("\0", 1),
        std::string("/etc/passwd"), std::string("/files/%2e%2e/quelt.db")}) {
    HttpResponse answer = stranger.Send("GET", path);
    EXPECT_EQ(answer.status, 404) << path;
    EXPECT_FALSE(answer.file) << path;
  }
}

TEST_F(FilesTest, PagesOfADocumentArePictures) {
  HttpResponse answer = ada.Send("POST", "/API/v1/libraries", MultipartType,
                                 Multipart({{"Type", "", "PDF"}, {"file", "plan.pdf", TwoPages}}));
  // Pages are indexed from 0 here, so the last of two has index 1.
  Json pages = Json::parse(answer.body)["pages"];
  ASSERT_EQ(pages.size(), 2u);
  EXPECT_EQ(pages[1]["index"], 1);
  std::string second = TextOf(pages[1], "url").substr(22);
  HttpResponse picture = ada.Send("GET", second);
  EXPECT_EQ(picture.type, "image/jpeg");
  ASSERT_TRUE(picture.file);
  EXPECT_TRUE(Contents(*picture.file).starts_with("\xff\xd8\xff"));
  // The fifth character from the end is the page's number in the address. With a 3 there, it names
  // a page that a document of two pages doesn't have.
  second[second.size() - 5] = '3';
  EXPECT_EQ(ada.Send("GET", second).status, 404);

  Json document = ada.Post("/documents/get", {{"Id", Json::parse(answer.body)["id"]}});
  // No Titre was sent, so the file's name serves as title.
  EXPECT_EQ(document["title"], "plan.pdf");
  EXPECT_EQ(document["pages"], pages);
  ada.Post("/documents/get", {{"Id", 999}});
  EXPECT_EQ(ada.status, 404);
  // Forty characters hold no more than the beginning of the PDF, and the upload is refused rather
  // than kept without pages.
  EXPECT_EQ(ada.Send("POST", "/API/v1/libraries", MultipartType,
                     Multipart({{"Type", "", "PDF"}, {"file", "torn.pdf", std::string(TwoPages).substr(0, 40)}}))
                .status,
            400);
}

TEST_F(FilesTest, DocumentsAreReadWhereSomebodyShowsThem) {
  const int64_t id = WholeOf(Json::parse(ada.Send("POST", "/API/v1/libraries", MultipartType,
                                                  Multipart({{"Type", "", "PDF"}, {"file", "plan.pdf", TwoPages}}))
                                             .body),
                             "id");
  Visitor cem{backend};
  cem.Register("cem");
  // Asks both routes, for the pages and for the text, and requires that they agree on whether this
  // person may read the document.
  auto reads = [&](const Visitor& who) {
    const bool pages = who.Post("/documents/get", {{"Id", id}}).contains("pages");
    EXPECT_EQ(who.Get("/Documents/text/" + std::to_string(id))["success"], pages);
    return pages;
  };
  // See 1 opens the space to everybody; 3 goes with a password here, and whoever hasn't given it
  // can't read what the scene shows.
  auto scene = [](const Visitor& who, int see, const char* password) {
    const std::string space =
        TextOf(who.Post("/tps/add", {{"Titre", "S"}, {"See", see}, {"Password", password}}), "id");
    return TextOf(who.Post("/scenes/add", {{"idTp", space}, {"Titre", "S"}}), "id");
  };
  // The object has the same randomNumber each time, so placing another document replaces the one
  // shown before, and placing 0 takes it away.
  auto place = [&](const Visitor& who, const std::string& scene, const Json& document) {
    who.Post("/scenes/saveObjects",
             {{"Id", scene},
              {"Documents", {{{"randomNumber", "1"}, {"properties", WriteJson({{"doc", document}, {"reach", 2}})}}}}});
  };
  EXPECT_TRUE(reads(ada));
  EXPECT_FALSE(reads(bob));
  // A scene of his own that names it helps nobody.
  place(bob, scene(bob, 1, ""), id);
  EXPECT_FALSE(reads(bob));
  // The document is first shown only behind the password: bob gains it by unlocking the scene, cem
  // not before it also stands in the open one.
  const std::string open = scene(ada, 1, ""), shut = scene(ada, 3, "anchor");
  place(ada, shut, id);
  EXPECT_FALSE(reads(bob));
  bob.Post("/scenes/unlock", {{"Id", shut}, {"password", "anchor"}});
  EXPECT_TRUE(reads(bob));
  EXPECT_FALSE(reads(cem));
  place(ada, open, id);
  EXPECT_TRUE(reads(cem));
  place(ada, open, 0);
  EXPECT_FALSE(reads(cem));
  // A knowledge base lists it, and a scene uses that.
  const std::string shelf = TextOf(
      ada.Post("/Library/create/documents", {{"content", {{"docs", {"pdf:" + std::to_string(id)}}}}})["data"], "id");
  // Being listed in a knowledge base isn't enough; the open scene has to show that knowledge base.
  EXPECT_FALSE(reads(cem));
  place(ada, open, shelf);
  EXPECT_TRUE(reads(cem));
  place(ada, open, 0);
  EXPECT_FALSE(reads(cem));
  // What its owner names in a room isn't saved yet: the document itself, or a knowledge base that lists it.
  std::string named;
  // Stands in for the rooms: it says whether this person is being shown, by the owner, one of the
  // documents in the set. The set must hold the document itself and the knowledge bases that list
  // it, since "named" is one or the other in turn.
  backend.shown = [&](int64_t person, int64_t by, const std::set<std::string>& documents) {
    return person == cem.id && by == ada.id && documents.contains(named);
  };
  EXPECT_FALSE(reads(cem));
  // Rooms use bare names, so the knowledge base's id is cut after its first underscore.
  for (const std::string& name : {std::to_string(id), shelf.substr(shelf.find('_') + 1)}) {
    named = name;
    EXPECT_TRUE(reads(cem)) << name;
  }
  // Its owner deletes it, and the board of the open scene goes on showing it.
  place(ada, open, id);
  // This takes the document out of ada's list but keeps it readable, because her scenes still show
  // it.
  ada.Send("DELETE", "/API/v1/libraries/" + std::to_string(id));
  EXPECT_TRUE(ada.Get("/libraries")["data"].empty());
  EXPECT_TRUE(reads(cem));
  // Both boards have to let go, since the locked scene has shown the document all along. Only then
  // does deleting it again take it from ada as well.
  for (const std::string& shows : {open, shut}) place(ada, shows, 0);
  ada.Send("DELETE", "/API/v1/libraries/" + std::to_string(id));
  EXPECT_FALSE(reads(ada)) << "nothing shows it any more";
}

TEST_F(FilesTest, WhatIsWrittenInADocumentCanBeSearched) {
  std::string written = TwoPages;
  const std::string second = "4 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]",
                    words = "BT /F 12 Tf 9 9 Td (Fire drill) Tj ET";
  // Puts a font and a stream of words before the second page's object and lets the page refer to
  // both. The text ends inside the page's dictionary, whose closing ">>endobj" still follows from
  // TwoPages. Length has to be the exact size of the stream.
  written.replace(written.find(second), second.size(),
                  "5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj\n6 0 obj<</Length " +
                      std::to_string(words.size()) + ">>stream\n" + words + "\nendstream endobj\n" + second +
                      "/Resources<</Font<</F 5 0 R>>>>/Contents 6 0 R");
  for (const std::string& pdf : {std::string(TwoPages), written}) {
    const bool any = pdf == written;
    HttpResponse answer = ada.Send("POST", "/API/v1/libraries", MultipartType,
                                   Multipart({{"Type", "", "PDF"}, {"file", "plan.pdf", pdf}}));
    const std::string id = std::to_string(WholeOf(Json::parse(answer.body), "id"));
    // Asking a second time must give the same answer as the first.
    for (int time = 0; time < 2; ++time) {
      const Json data = ada.Get("/Documents/text/" + id)["data"];
      EXPECT_EQ(data["hasText"], any);
      // Pages of text are counted from 1, and a page without words is listed with an empty text.
      // So hasText is what tells a document without any words from one that has some.
      EXPECT_EQ(data["pages"],
                Json::parse(R"([{"n":1,"text":""},{"n":2,"text":")" + std::string(any ? "Fire drill" : "") + R"("}])"));
    }
  }
  ada.Get("/Documents/text/999");
  EXPECT_EQ(ada.status, 404);
}

TEST_F(FilesTest, ThatSeveralDevicesWriteAreOnlyReplacedByWhoHasReadThem) {
  // "replaces" carries the link of the version that the device has read. The list's own route
  // makes a new item by POST; an item's route replaces its file by PUT.
  auto put = [&](const std::string& route, const std::string& replaces, const std::string& content) {
    HttpResponse answer = ada.Send(route == "/libraries" ? "POST" : "PUT", "/API/v1" + route, MultipartType,
                                   Multipart({{"replaces", "", replaces}, {"file", "notes.json", content}}));
    return Json::parse(answer.body);
  };
  const Json first = put("/libraries", "", "{}");
  const std::string route = "/libraries/" + std::to_string(WholeOf(first, "id")), link = TextOf(first, "fichier");
  // Replacing the file gives the item a new link. The first save names the current one and passes,
  // the second still names the old one and is stale. An empty "replaces" skips the comparison.
  EXPECT_EQ(put(route, link, "{\"a\":1}")["success"], true);
  EXPECT_EQ(put(route, link, "{\"b\":1}")["reason"], "stale_version");
  EXPECT_EQ(put(route, "", "{\"c\":1}")["success"], true);
}

TEST_F(FilesTest, DocumentsOfAnySortEndInPicturesOrInNone) {
  std::string pdf = TwoPages, locked = pdf, huge = pdf, endless = pdf;
  // The trailer now says that the document is encrypted, with made-up keys, so no page of it can
  // be read.
  locked.insert(locked.find("/Root"), "/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O<" + std::string(64, 'A') +
                                          ">/U<" + std::string(64, 'B') + ">>>");
  // Both pages get enormous measures. The search may go on from the same place, because "2000000
  // 1000000" no longer contains "200 100".
  for (size_t at = 0; (at = huge.find("200 100", at)) != std::string::npos;) huge.replace(at, 7, "2000000 1000000");
  // The document claims two billion pages but holds two. Counting must stop at 2000 at the latest,
  // whatever the file says.
  endless.replace(endless.find("Count 2"), 7, "Count 2000000000");
  struct Case {
    const char* what;
    std::string file;
    int pages;
  };
  // Keep takes any content under the name a.pdf. What can't be read counts 0 pages and has no
  // picture, while the huge pages still must yield one.
  for (const Case& one : {Case{"no document", "hello", 0}, Case{"empty", "", 0}, Case{"half", pdf.substr(0, 60), 0},
                          Case{"locked", locked, 0}, Case{"huge", huge, 2}}) {
    std::string link = backend.files.Keep("a.pdf", one.file);
    EXPECT_EQ(backend.files.Pages(link), one.pages) << one.what;
    auto picture = backend.files.Find(FileStore::Page(link, 1).substr(std::strlen("quelt://here")));
    EXPECT_EQ(picture.has_value(), one.pages > 0) << one.what;
  }
  EXPECT_LE(backend.files.Pages(backend.files.Keep("a.pdf", endless)), 2000);
}

TEST_F(FilesTest, RequestsThatCannotBeReadAreRefusedAndNeverHalfTaken) {
  std::string whole = Multipart({{"Type", "", "IMG"}, {"file", "a.png", "picture"}});
  // The body ends in the 16 characters of the closing boundary with its line ends. The longest
  // piece tried lacks the last 11, so none of the pieces holds the whole boundary, and each must
  // be refused.
  for (size_t length = 0; length < whole.size() - 10; ++length) {
    ada.Send("POST", "/API/v1/libraries", MultipartType, whole.substr(0, length));
    EXPECT_EQ(ada.status, 400) << length;
  }
  // An object that is never closed, arrays nested 100,000 deep, which must not exhaust the stack,
  // and a second value after a complete first one.
  for (std::string body : {std::string("{"), std::string(100'000, '['), std::string("{\"content\":{}} {}")}) {
    ada.Send("POST", "/API/v1/Library/create/quizzes", "application/json", body);
    EXPECT_EQ(ada.status, 400) << body.substr(0, 20);
  }
  // A refused upload leaves no entry behind, not even the longest of the pieces.
  EXPECT_EQ(ada.Get("/libraries")["data"].size(), 0u);
}

TEST_F(FilesTest, OfAModelJoinTheCatalogue) {
  backend.storage.Write([](Database& database) {
    database.Run("INSERT INTO catalogueCategories (id, type, name) VALUES (4, '3d', 'Trees'), (7, '3d', 'Boats')");
  });
  Json choices = ada.Post("/modele3ds/config", "");
  EXPECT_EQ(choices["categorie"][1]["categorie"], "Boats");
  EXPECT_EQ(choices["download"][0]["text"], "Everybody");
  // Sends the record as JSON in a field of its own, beside the model and its picture. An empty
  // "file" stands for a model that was left out.
  auto upload = [&](const Json& record, const std::string& file) {
    return Json::parse(
        ada.Send("POST", "/API/v1/modele3ds/add", MultipartType,
                 Multipart(
                     {{"json", "", record.dump()}, {"file", "dinghy.glb", file}, {"image", "dinghy.png", "a picture"}}))
            .body);
  };
  // "2" is the second of the two choices, Boats, whose id is 7; that is the Id under which the
  // model is listed below. "3" would lie beyond the choices and is refused.
  Json dinghy{{"Titre", "Dinghy"},
              {"Categorie", "2"},
              {"License", choices["license"][0]["text"]}};  // its place among the choices
  EXPECT_EQ(upload(dinghy, "")["reason"], "file_required");
  EXPECT_EQ(upload({{"Titre", "Dinghy"}, {"Categorie", "3"}}, "glTF")["reason"], "bad_category");
  EXPECT_EQ(upload(dinghy, "glTF")["success"], true);
  Json models = bob.Post("/objects/getAll", {{"Id", "7"}})["data"];
  ASSERT_EQ(models.size(), 1u);
  EXPECT_EQ(models[0]["nom"], "Dinghy");
  EXPECT_TRUE(TextOf(models[0], "OBJFile").ends_with("/dinghy.glb"));

  // Everybody sees it. Whoever shared it takes it back, and so may an administrator.
  const auto removable = [](const Visitor& who) {
    // MayRemove depends on who asks, so the same list differs between ada and bob.
    return FlagOf(who.Post("/objects/list", {{"Id", "7"}, {"limit", 9}})["data"][0], "MayRemove");
  };
  EXPECT_TRUE(removable(ada));
  EXPECT_FALSE(removable(bob));
  const std::string remove = "/modele3ds/delete/" + TextOf(models[0], "Id");
  EXPECT_EQ(bob.Post(remove, Json::object())["reason"], "forbidden");
  backend.storage.Write([](Database& database) { database.Run("UPDATE people SET admin = 1 WHERE username = 'bob'"); });
  EXPECT_EQ(bob.Post(remove, Json::object())["success"], true);
  EXPECT_TRUE(ada.Post("/objects/getAll", {{"Id", "7"}})["data"].empty());
}

TEST_F(FilesTest, OfASceneAreATemplateForAllOnceTheirMakerSaysSo) {
  Json item = ReadJson(ada.Send("POST", "/API/v1/libraries", MultipartType,
                                Multipart({{"Type", "", "DATA"}, {"file", "template.json", "{}"}}))
                           .body)
                  .OrDefault();
  // The address given here must not count: the list below shows the link of the uploaded item
  // instead.
  const Json published{{"id", item["id"]}, {"name", "Classroom"}, {"line", "20 seats"}, {"url", "https://elsewhere/x"}};
  // Owning the file isn't enough to publish it for all. The same request passes once ada is an
  // administrator.
  EXPECT_EQ(ada.Post("/Templates/save", published)["reason"], "forbidden");
  backend.storage.Write([](Database& database) { database.Run("UPDATE people SET admin = 1 WHERE username = 'ada'"); });
  EXPECT_EQ(ada.Post("/Templates/save", published)["success"], true);
  Json all = bob.Get("/Templates/list")["data"];
  ASSERT_EQ(all.size(), 1u);
  EXPECT_EQ(all[0]["name"], "Classroom");
  EXPECT_EQ(all[0]["url"], item["fichier"]);
  const std::string gone = "/Templates/delete/" + std::to_string(WholeOf(item, "id"));
  EXPECT_EQ(bob.Post(gone, Json::object())["reason"], "not_found");
  EXPECT_EQ(ada.Post(gone, Json::object())["success"], true);
  EXPECT_EQ(bob.Get("/Templates/list")["data"].size(), 0u);
}

TEST_F(FilesTest, TheSameUploadIsStoredOnceAndThoseOfFeaturesShowOnlyWhenAskedFor) {
  auto upload = [&](Visitor& who, const std::string& number, const std::string& folder) {
    // Built by hand, because the request needs a header of its own: the idempotency-key, by which
    // a repeated upload is recognised.
    HttpRequest request{.method = "POST",
                        .path = "/API/v1/libraries",
                        .headers = {{"content-type", MultipartType}, {"authorization", "Bearer " + who.token}},
                        .body = Multipart({{"Titre", "", "ÉCOLE"}, {"folder", "", folder}, {"file", "a.png", "a"}})};
    if (!number.empty()) request.headers["idempotency-key"] = number;
    return WholeOf(ReadJson(backend.Answer(request).body).OrDefault(), "id");
  };
  const int64_t first = upload(ada, "1", "");
  EXPECT_EQ(upload(ada, "1", ""), first);
  EXPECT_NE(upload(bob, "1", ""), first);  // numbers are everybody's own
  // Without a number nothing marks an upload as a repetition, so the same content makes a second
  // item.
  EXPECT_NE(upload(ada, "", ""), first);
  upload(ada, "", "Quelt/items");
  // Ada has three items by now: two without a folder and one in Quelt/items. That last one is left
  // out until its folder is asked for, so the total is 2.
  EXPECT_EQ(ada.Get("/libraries")["pagination"]["totalItems"], 2);
  // Upper and lower case don't matter, neither for accented letters in a title nor for the
  // folder's name.
  EXPECT_EQ(ada.Get("/libraries?query=école")["data"].size(), 2u);
  EXPECT_EQ(ada.Get("/libraries?folder=quelt/items")["data"].size(), 1u);
}

// Reading a PDF may take long. It is done when the file comes, and never while something else is saved.
TEST_F(FilesTest, ThePagesOfADocumentAreCountedOnce) {
  const Json plan = Json::parse(ada.Send("POST", "/API/v1/libraries", MultipartType,
                                         Multipart({{"Type", "", "PDF"}, {"file", "plan.pdf", TwoPages}}))
                                    .body);
  const std::string link = TextOf(plan, "fichier"), space = TextOf(ada.Post("/tps/add", {{"Titre", "S"}}), "id"),
                    scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "S"}}), "id");
  // Ruins the stored file after the upload. If saving the scene read it again, the two pages could
  // not be found; they have to come from what was counted when the file arrived.
  std::ofstream(*backend.files.Find(link.substr(22))) << "nobody can read this any more";
  ada.Post("/scenes/saveObjects", {{"Id", scene}, {"Documents", {{{"randomNumber", "1"}, {"Fichier", link}}}}});
  const Json saved = ada.Post("/scenes/detailsScene/" + scene, {{"limit", 9}})["data"]["Documents"];
  ASSERT_EQ(saved.size(), 1u);
  EXPECT_EQ(saved[0]["pages"].size(), 2u);
}

TEST_F(FilesTest, OnePersonKeepsOnlySoMuch) {
  const auto upload = [](const Visitor& who) {
    who.Send("POST", "/API/v1/libraries", MultipartType, Multipart({{"file", "a.png", std::string(100, 'x')}}));
    return who.status;
  };
  // Enters a large upload by hand, so that ada has LeastOfFile + 150 bytes left. The first file of
  // 100 bytes fits, the second gets 413, and bob's share is untouched by hers.
  backend.storage.Write([&](Database& database) {
    database.Run("INSERT INTO uploads (name, person, bytes) VALUES ('films', ?, ?)", ada.id,
                 StorageUse::Most - Uploads::LeastOfFile - 150);
  });
  EXPECT_EQ(upload(ada), 200);
  EXPECT_EQ(upload(ada), 413);
  EXPECT_EQ(upload(bob), 200);
}

// A large body may take hours to arrive, and lies on the disk meanwhile.
TEST_F(FilesTest, OnTheirWayCountAsWell) {
  // Only the head of the request and its announced size are given, as they are known before the
  // body comes.
  const auto begin = [&](const Visitor& who) {
    constexpr size_t Large = StorageUse::Most / 3;
    return backend.Admit({.method = "POST",
                          .path = "/API/v1/libraries",
                          .headers = {{"authorization", "Bearer " + who.token}, {"content-type", MultipartType}}},
                         Large);
  };
  // An admission holds its room for as long as it exists, so the vector has to keep all three.
  // Each is a third of the limit, rounded down, so three fit and a fourth doesn't.
  std::vector<Server::Admission> coming;
  for (int i = 0; i < 3; ++i) {
    coming.push_back(begin(ada));
    EXPECT_FALSE(coming.back().refusal);
  }
  ASSERT_TRUE(begin(ada).refusal);
  EXPECT_EQ(begin(ada).refusal->status, 413);
  EXPECT_FALSE(begin(bob).refusal);
  // Dropping one admission gives its third back at once, and the next request finds room.
  coming.pop_back();
  EXPECT_FALSE(begin(ada).refusal);
}

// So that everybody can go on, and tidy up.
TEST_F(FilesTest, OnlySmallThingsAreTakenWhileTheDiskIsNearlyFull) {
  // Replaces the look at the real disk, so that the test doesn't depend on the machine it runs on.
  backend.isDiskLow = [] { return true; };
  const HttpRequest head{.method = "POST",
                         .path = "/API/v1/libraries",
                         .headers = {{"authorization", "Bearer " + ada.token}, {"content-type", MultipartType}}};
  // An upload of 1 MiB (1 << 20 bytes) is refused by its head alone, before the body is taken.
  const Server::Admission large = backend.Admit(head, 1 << 20);
  ASSERT_TRUE(large.refusal);
  EXPECT_EQ(large.refusal->status, 507);
  // A space is only a small record and is still accepted, while a new person is turned away with
  // 507.
  ada.Post("/tps/add", {{"Titre", "S"}});
  EXPECT_EQ(ada.status, 200);
  Visitor eve{backend};
  eve.Register("eve");
  EXPECT_EQ(eve.status, 507);
}
