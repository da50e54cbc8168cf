/*
 * Fetches sounds and pictures through ApiConnection from a small web server, from the cache and
 * from plain files. Each fetch is a task that finishes while the stage runs frames, so the helpers
 * run the stage before they read a result. The tests check where the data came from, which error a
 * bad answer gives and what an Image shows in the meantime and afterwards.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/CacheSystem.h"
#include "base/data/Files.h"
#include "engine/files/Pixels.h"
#include "engine/interface/graphics/Image.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/engine/WavFile.h"

namespace {

struct MediaFetchTest : testing::Test {
  SmallWeb web{[](const HttpRequest& request) -> HttpResponse {
    if (request.path.ends_with(".wav")) return {.type = "audio/wav", .body = Tone()};
    if (request.path.ends_with(".png")) return {.type = "image/png", .body = Picture()};
    // Has the name of a sound but the content of a web page, so a fetch that went by the name
    // alone would be misled.
    if (request.path == "/page.mp3") return {.type = "text/html", .body = "<html>sorry</html>"};
    return {.status = 404};
  }};
  Stage stage{StartQuelt};
  ApiConnection& api = *ApiConnection::Instance.Get();

  static std::string Tone() {
    // 800 samples at 8000 a second last 0.1 seconds, the length that the test of sounds expects.
    std::vector<uint8_t> file = WavFile({1, 8000, std::vector<float>(800, 0.5f)});
    return {file.begin(), file.end()};
  }
  static std::string Picture() {
    std::vector<uint8_t> file = Pixels(64, 32).EncodePng();
    return {file.begin(), file.end()};
  }
  Reading<ApiConnection::Sound> Fetch(const std::string& link) {
    auto task = api.getAudioFromLink(link);
    EXPECT_TRUE(SmallWeb::Until(stage, [&] { return task.Done(); }));
    return task.Result();
  }
};

}  // namespace

TEST_F(MediaFetchTest, SoundsComeFromThisDeviceWhereTheyAreKept) {
  std::string link = web.Link("/bell.wav");
  Reading<ApiConnection::Sound> sound = Fetch(link);
  ASSERT_TRUE(sound);
  EXPECT_EQ(sound->link, link);
  EXPECT_NEAR(sound->clip->Seconds(), 0.1, 0.001);

  CacheSystem& files = *CacheSystem::Instance.Get();
  // From here on the link is answered from the cache. The result names the local file, the same
  // one whether the link or the path was asked for, and the server's count stays at 1.
  files.Keep(link, Tone());
  sound = Fetch(link);
  ASSERT_TRUE(sound);
  EXPECT_EQ(sound->link, "file://" + files.isFileExists(link));
  EXPECT_EQ(Fetch(files.isFileExists(link))->link, sound->link);
  EXPECT_EQ(web.Asked("GET /bell.wav"), 1);

  // A damaged one is fetched again.
  files.Keep(link, "no sound at all");
  sound = Fetch(link);
  ASSERT_TRUE(sound);
  EXPECT_EQ(sound->link, link);
  // The damaged copy is gone from the cache, and fetching the sound again did not put a new one
  // there.
  EXPECT_EQ(files.isFileExists(link), "");

  for (const char* path : {"/missing.mp3", "/page.mp3"})
    EXPECT_EQ(Fetch(web.Link(path)).why, "Failed to load audio") << path;
}

TEST_F(MediaFetchTest, APictureByItselfFromALinkOrAFile) {
  // Takes a task of any result type, so that pictures from links and from files can share the
  // waiting.
  auto ask = [&](auto task) {
    EXPECT_TRUE(SmallWeb::Until(stage, [&] { return task.Done(); }));
    return task.Result();
  };
  Reading<Own<Sprite>> picture = ask(api.getImageFromURL(web.Link("/card.png")));
  ASSERT_TRUE(picture) << picture.why;
  EXPECT_EQ((*picture)->size(), (Vector2{64, 32}));
  EXPECT_EQ((*picture)->pivot, Vector2{});
  for (const char* path : {"/missing.jpg", "/page.mp3"})
    EXPECT_EQ(ask(api.getImageFromURL(web.Link(path))).why, "Failed to load image") << path;

  std::string file = Files::Data() + "/card.png";
  ASSERT_TRUE(Files::Write(file, Picture()));
  EXPECT_EQ(ask(api.getImageFromFile(file))->size(), (Vector2{64, 32}));
  // A path that does not exist gives an empty result, not a picture.
  EXPECT_FALSE(ask(api.getImageFromFile(file + "x")));
}

TEST_F(MediaFetchTest, PicturesOrTheDefaultOneAndAnEndOfWaiting) {
  Image& image = stage.Add("Picture").Add<Image>();
  Node& marker = stage.Add("Marker");
  ASSERT_TRUE(api.defaultImage);
  struct Case {
    std::string link;
    bool shown, told, waits = true;
  };
  // The picture that arrives comes first, so the next case must replace it with the default one. A
  // TIF is refused at once, despite capitals and a query behind the name, but the caller is still
  // told. With an empty link the caller is not told at all.
  for (const Case& one : {Case{web.Link("/card.png"), true, true},
                          {web.Link("/missing.jpg"), false, true},
                          {web.Link("/scan.TIF?page=2"), false, true, false},
                          {"", false, false, false}}) {
    SCOPED_TRACE(one.link);
    bool told = false;
    marker.SetActive(one.link.empty());  // that of a picture that was awaited before
    api.getCachedImage(one.link, &image, &marker, [&] { told = true; }, 16);
    // Looked at before another frame runs: the marker is on only if there is something to wait
    // for, and goes off when the wait is over.
    EXPECT_EQ(marker.active(), one.waits);
    // Where no call is expected, a short wait is enough to notice one that comes all the same.
    SmallWeb::Until(stage, [&] { return told; }, one.told ? 10 : 0.1);
    EXPECT_EQ(told, one.told);
    EXPECT_FALSE(marker.active());
    ASSERT_TRUE(image.sprite());
    EXPECT_EQ(image.sprite() != api.defaultImage, one.shown);
  }
}
