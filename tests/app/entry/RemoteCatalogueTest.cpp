/*
 * Checks content listed in a catalogue on a web server, from loading the list to releasing it. The
 * server hands out the list and its files, LoadCatalog makes the keys known to Contents,
 * BundleLoader fetches the files, and Contents::Load turns them into nodes and textures. A
 * separate test covers the version stamp on addresses.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/files/downloads/RemoteCatalogue.h"
#include "base/Text.h"
#include "base/data/Hash.h"
#include "content/people/PersonModel.h"
#include "engine/device/Texture.h"
#include "tests/support/app/SmallWeb.h"

TEST(RemoteCatalogue, BringsContentThatLiesBehindALink) {
  std::vector<uint8_t> glb = PersonModel(PersonLook{}).Glb(), png = Pixels(8, 8).EncodePng();
  const std::string model(glb.begin(), glb.end()), picture(png.begin(), png.end());
  // Hash and size are worked out from body, so an entry is honest only if the server sends that
  // same body. Fields in more are added or replace these.
  auto piece = [](const char* key, const char* file, const std::string& body, Json more = Json::object()) {
    Json made = {{"key", key}, {"file", file}, {"hash", Text::Hex(Hash::Sha256(body))}, {"bytes", body.size()}};
    made.update(more);
    return made;
  };
  SmallWeb web([&](const HttpRequest& request) -> HttpResponse {
    if (request.path == "/harbour/list.json") {
      // Crane needs Sign and also itself, which must not send the loader in circles. Odd has a
      // path where a hash belongs and must not be listed.
      return {.body =
                  Json{{"content",
                        {piece("Crane", "crane.glb", model, {{"needs", {"Sign", "Crane"}}, {"labels", {"harbour"}}}),
                         piece("Sign", "sign.png", picture),
                         piece("Forged", "forged.png", "something else"),
                         {{"key", "Odd"}, {"file", "odd.png"}, {"hash", "../../odd"}}}}}
                      .dump()};
    }
    if (request.path == "/harbour/crane.glb") return {.body = model};
    // Forged gets this picture too, which does not match the hash of "something else".
    if (request.path.ends_with(".png")) return {.body = picture};
    return {.status = 404};
  });
  Stage stage(StartQuelt);
  int loaded = 0;
  // The task ends on failure as well, but the callback runs only on success, so loaded tells the
  // two apart.
  auto load = [&](const std::string& path) {
    Task<> done = DlcCatalogLoader::LoadCatalog(web.Link(path), [&loaded] { ++loaded; });
    SmallWeb::Until(stage, [&] { return done.Done(); });
  };
  load("/missing.json");
  EXPECT_EQ(loaded, 0);
  // The files are looked for beside the list, so crane.glb is asked for under /harbour/ without
  // the query.
  load("/harbour/list.json?x=1");
  EXPECT_EQ(loaded, 1);
  EXPECT_TRUE(Contents::Has("harbour"));
  EXPECT_FALSE(Contents::Has("Odd"));
  EXPECT_EQ(Contents::BytesToDownload({"Crane", "Sign"}), static_cast<int64_t>(model.size() + picture.size()));

  std::string said;
  // said stays empty until one of the two callbacks fills it, and that ends the wait.
  auto bring = [&](const char* key) {
    said.clear();
    BundleLoader::Instance->Download({key}, {}, [&] { said = "here"; }, [&](const std::string& why) { said = why; });
    SmallWeb::Until(stage, [&] { return !said.empty(); }, 10, 0.1);
    return said;
  };
  EXPECT_EQ(bring("Crane"), "here");
  EXPECT_EQ(bring("Forged"), "The file is not the one that the catalogue lists.");
  // What has been fetched no longer counts.
  EXPECT_EQ(Contents::BytesToDownload({"Crane"}), 0);

  Own<Content> crane = Contents::Load<Node>("Crane"), sign = Contents::Load<Texture>("Sign");
  SmallWeb::Until(stage, [&] { return crane->Done() && sign->Done(); });
  EXPECT_EQ(sign->Get<Texture>()->width(), 8);
  Node& placed = crane->Get<Node>()->CopyHidden(&stage.Add("Here"));
  // The crane's file is really a person's model, so finding Hips shows that its nodes were built.
  EXPECT_TRUE(placed.Find("Hips"));

  DlcCatalogLoader::ReleaseCurrent();
  EXPECT_FALSE(Contents::Has("Crane"));
}

// The stamp joins with ? or, after an existing query, with &. An address that already has a vhash
// keeps it, and an empty stamp changes nothing.
TEST(RemoteCatalogue, StampsAddresses) {
  EXPECT_EQ(RemoteCatalogue::Stamped("http://a/b", "1"), "http://a/b?vhash=1");
  EXPECT_EQ(RemoteCatalogue::Stamped("http://a/b?c=2", "1"), "http://a/b?c=2&vhash=1");
  EXPECT_EQ(RemoteCatalogue::Stamped("http://a/b?vhash=3", "1"), "http://a/b?vhash=3");
  EXPECT_EQ(RemoteCatalogue::Stamped("http://a/b", ""), "http://a/b");
}
