/*
 * Follows pictures from a link to an Image by way of a local server, the copy on this device and
 * memory. A test makes targets with Target, prepares a request with Ask, starts it and lets Await
 * run the stage until the end is heard; the words in Heard then show which callbacks came, and in
 * what order. A picture that is in memory answers within start(), the others take frames, and
 * web_.Asked tells whether the server was needed. Holding gate_ keeps the /slow paths waiting, so
 * that requests can be replaced, released or lose their target on the way.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/files/downloads/Link.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/files/pictures/Davinci.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "base/data/Files.h"
#include "engine/device/Device.h"
#include "engine/render/Blit.h"
#include "tests/support/app/SmallWeb.h"

namespace {

// All four channels get 200, so the picture is slightly transparent. The PNG comes back as a
// string because that is what a response body holds.
std::string File(int width, int height) {
  Pixels pixels(width, height);
  std::fill(pixels.rgba.begin(), pixels.rgba.end(), 200);
  std::vector<uint8_t> file = pixels.EncodePng();
  return {file.begin(), file.end()};
}

// A thing amid nothing: a quarter of the height is free below it.
std::string Floating() {
  Pixels pixels(64, 64);
  // Fills rows 16 to 39 of 64 with opaque white. Row 0 is the lowest, so the 16 rows under the
  // thing are the free quarter.
  std::fill(pixels.At(0, 16), pixels.At(0, 40), 255);
  std::vector<uint8_t> file = pixels.EncodePng();
  return {file.begin(), file.end()};
}

// What a request tells, in words.
struct Heard : Object {
  std::string words;
  void Loaded() { words += "loaded "; }
  void Ended() { words += "ended "; }
  void Failed(const std::string& reason) { words += "failed: " + reason + " "; }
  void Downloaded() { words += "downloaded "; }
};

class DavinciTest : public testing::Test {
 protected:
  std::mutex gate_;  // held, it keeps "/slow" waiting
  std::string huge_;
  SmallWeb web_{[this](const HttpRequest& request) -> HttpResponse {
    if (request.path.starts_with("/slow")) std::lock_guard wait(gate_);
    if (request.path == "/missing.png") return {.status = 404};
    // The request being answered is already counted, so the first for a /shaky path fails and
    // later ones get the picture below.
    if (request.path.starts_with("/shaky") && web_.Asked("GET " + request.path) == 1) return {.status = 404};
    if (request.path.starts_with("/huge")) return {.type = "image/png", .body = huge_};
    if (request.path == "/bench.png") return {.type = "image/png", .body = Floating()};
    if (request.path == "/page.png") return {.type = "text/html", .body = "<html>sorry</html>"};
    return {.type = "image/png", .body = File(800, 400)};
  }};
  Stage stage_{StartQuelt};

  Image& Target(std::string name = "Picture") { return stage_.Add(std::move(name)).Add<Image>(); }
  // Sets up the target and the four callbacks but doesn't start, so a test can still add options.
  // The fade is off unless a test turns it on.
  Own<Davinci> Ask(const std::string& link, Image& image, Heard& heard) {
    Own<Davinci> request = Davinci::get();
    request->load(link).into(image).setFadeTime(0).withDownloadedAction({&heard, &Heard::Downloaded});
    request->withLoadedAction({&heard, &Heard::Loaded})
        .withErrorAction({&heard, &Heard::Failed})
        .withEndAction({&heard, &Heard::Ended});
    return request;
  }
  // Waits for the last word, after success and failure alike. Words pile up, so a Heard that is
  // used again must be cleared, or its old end would satisfy this at once.
  void Await(Heard& heard) {
    EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return heard.words.ends_with("ended "); })) << heard.words;
  }
};

}  // namespace

TEST_F(DavinciTest, OnePictureServesAllWhoWantIt) {
  auto one = Make<Heard>(), two = Make<Heard>(), small = Make<Heard>(), later = Make<Heard>();
  Image &first = Target("1"), &second = Target("2"), &third = Target("3"), &fourth = Target("4");
  std::string link = web_.Link("/a picture.png");
  Ask(link, first, *one)->start();
  // A space and %20 name the same picture, so the two requests share one download and one sprite.
  Ask(web_.Link("/a%20picture.png"), second, *two)->start();
  Await(*one);
  Await(*two);
  EXPECT_EQ(one->words, "downloaded loaded ended ");
  EXPECT_EQ(web_.Asked("GET /a picture.png"), 1);
  ASSERT_TRUE(first.sprite());
  EXPECT_EQ(first.sprite(), second.sprite());
  EXPECT_EQ(first.sprite()->texture()->width(), 800);

  // 800 by 400 becomes 100 by 50: the longer side is brought down to the limit and the shape is
  // kept.
  Ask(link, third, *small)->asThumbnail(100).start();  // from this device, in its own size
  Await(*small);
  EXPECT_EQ(third.sprite()->size(), (Vector2{100, 50}));
  EXPECT_EQ(web_.Asked("GET /a picture.png"), 1);

  Ask(link, fourth, *later)->start();
  EXPECT_EQ(later->words, "downloaded loaded ended ");  // at once
  // Clears memory and disk: even the sprite on show loses its texture, and the next request goes
  // to the server again.
  Davinci::ClearCache(link);
  EXPECT_FALSE(first.sprite()->texture());
  later->words.clear();
  Ask(link, fourth, *later)->start();
  Await(*later);
  EXPECT_EQ(web_.Asked("GET /a picture.png"), 2);
}

TEST_F(DavinciTest, ThingsStandOnTheLowerEdgeWhereThatIsWanted) {
  for (const bool stands : {false, true}) {
    auto heard = Make<Heard>();
    Image& image = Target();
    Ask(web_.Link("/bench.png"), image, *heard)->asThumbnail(64).standing(stands).start();
    Await(*heard);
    ASSERT_TRUE(image.sprite());
    const Own<RenderTarget> target = TemporaryTarget(64, 64);
    Blit(image.sprite()->texture(), *target);
    const Pixels shown = Device::Read(*target);
    // Unmoved, the thing covers rows 16 to 39; standing, it sinks by 16 to rows 0 to 23. So row 2
    // is covered only when it stands, row 36 only when it doesn't, and row 21 in both cases.
    EXPECT_EQ(shown.At(32, 2)[3] > 128, stands);
    EXPECT_EQ(shown.At(32, 21)[3] > 128, true);
    EXPECT_EQ(shown.At(32, 36)[3] > 128, !stands);
  }
}

// Three ways in which an answer becomes unwanted: image asks for something else, row is released,
// and leaving is destroyed. The first two requests fall silent, while the third still says that it
// ended.
TEST_F(DavinciTest, ATargetShowsWhatItAskedForLast) {
  auto old = Make<Heard>(), next = Make<Heard>(), gone = Make<Heard>();
  Image &image = Target(), &row = Target("Row"), &leaving = Target("Leaving");
  {
    std::lock_guard hold(gate_);
    Ask(web_.Link("/slow"), image, *old)->start();
    Ask(web_.Link("/slow row"), row, *old)->start();
    Ask(web_.Link("/slow leaving"), leaving, *gone)->start();
    // Once the last of the three has reached the server, they can be dropped in mid-flight.
    SmallWeb::Until(stage_, [&] { return web_.Asked("GET /slow leaving") == 1; });
    Davinci::release(row);
    Destroy(leaving.node());
    Ask(web_.Link("/fast"), image, *next)->start();
    Await(*next);
    Await(*gone);
  }
  Own<Sprite> shown = image.sprite();
  // Asks for the held picture on behalf of another target. When this is heard, /slow has arrived,
  // and a late answer has had its chance to overwrite image.
  Ask(web_.Link("/slow"), Target("Other"), *next)->start();
  next->words.clear();
  Await(*next);
  stage_.Run(0.1);
  EXPECT_EQ(image.sprite(), shown);
  EXPECT_FALSE(row.sprite());
  EXPECT_EQ(old->words, "");
  EXPECT_EQ(gone->words, "ended ");
}

TEST_F(DavinciTest, OnlyTheLastAnswerCountsEvenWhenAllIsInMemory) {
  auto old = Make<Heard>(), next = Make<Heard>();
  Image& image = Target();
  // Brings both pictures into memory, so that the requests below are answered within start().
  for (const char* path : {"/one", "/two"}) {
    next->words.clear();
    Ask(web_.Link(path), image, *next)->start();
    Await(*next);
  }
  Own<Sprite> two = image.sprite();
  // The start action puts a newer request on the same image while the outer start() is still
  // running. The outer one must then neither set its picture nor call back.
  Ask(web_.Link("/one"), image, *old)->withStartAction([&] { Ask(web_.Link("/two"), image, *next)->start(); }).start();
  EXPECT_EQ(image.sprite(), two);
  EXPECT_EQ(old->words, "");

  // Whoever tries another one when the first fails keeps it, too.
  auto cross = Make<Texture>(2, 2);
  // Runs in the middle of the failing request. The placeholder of that request must not cover the
  // picture set here.
  auto tries = [&](const std::string&) { Ask(web_.Link("/one"), image, *next)->start(); };
  Own<Davinci> missing = Davinci::get();
  missing->load(web_.Link("/missing.png"))
      .into(image)
      .setErrorPlaceholder(cross)
      .withErrorAction(Action<const std::string&>(tries));
  missing->withEndAction({old.Get(), &Heard::Ended}).start();
  Await(*old);
  EXPECT_NE(image.sprite()->texture(), cross.Get());
}

// Eight at once; what nobody wants any more when its turn comes is never fetched.
TEST_F(DavinciTest, PicturesWaitForTheirTurn) {
  // Counts the twelve numbered paths only; /slow/ground is not among them.
  auto asked = [&] {
    int count = 0;
    for (int i = 0; i < 12; ++i) count += web_.Asked("GET /slow/" + std::to_string(i));
    return count;
  };
  std::vector<Own<Heard>> heard;
  Task<Own<Sprite>> ground;
  {
    std::lock_guard hold(gate_);
    for (int i = 0; i < 12; ++i) {
      heard.push_back(Make<Heard>());
      Image& image = Target(std::to_string(i));
      Ask(web_.Link("/slow/" + std::to_string(i)), image, *heard.back())->start();
    }
    // 0 to 7 are at the server now, and 8 to 11 stand in line.
    EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return asked() == 8; }));
    Davinci::release(stage_.Find("9"));
    Destroy(stage_.Find("10"));
    // A request without a target, which also has to wait for a free place and still yields its
    // sprite.
    ground = Davinci::Picture(web_.Link("/slow/ground"));
    Ask("", Target(), *Make<Heard>())->start();  // as an item without a picture does
    stage_.Run(0.2);
    EXPECT_EQ(asked(), 8);
  }
  EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return ground.Done(); }));
  EXPECT_TRUE(ground.Result());
  for (int i : {8, 10, 11}) Await(*heard[static_cast<size_t>(i)]);
  EXPECT_EQ(heard[9]->words, "");
  EXPECT_EQ(heard[10]->words, "ended ");
  // The first eight, then 8 and 11. The released 9 says nothing at all, and 10, whose node was
  // destroyed, says only that it ended.
  EXPECT_EQ(asked(), 10);
}

TEST_F(DavinciTest, MemoryForgetsWhatWasUsedLongAgo) {
  MemoryOptimizer::OptimizeImagesSize = MemoryOptimizer::CompressImages = false;
  auto heard = Make<Heard>();
  std::vector<Image*> images;
  // Returns whether the callbacks came within start(), which means that the picture was still in
  // memory.
  auto show = [&](const char* path) {
    heard->words.clear();
    images.push_back(&Target());
    Ask(web_.Link(path), *images.back(), *heard)->start();
    bool atOnce = !heard->words.empty();
    Await(*heard);
    return atOnce;
  };
  huge_ = File(3600, 3600);
  show("/huge/1");
  show("/small");
  show("/huge/2");  // 66 MB each, of 128
  EXPECT_TRUE(show("/small"));
  EXPECT_TRUE(show("/huge/2"));
  // Two huge pictures are too much for memory, and this one was used longest ago. It comes from
  // the copy on this device, as the single request shows, and gets a sprite of its own while the
  // first image keeps the old one.
  EXPECT_FALSE(show("/huge/1"));
  EXPECT_TRUE(images[0]->sprite()->texture()) << "what is seen stays";
  EXPECT_NE(images[0]->sprite(), images.back()->sprite());
  EXPECT_EQ(web_.Asked("GET /huge/1"), 1);
}

// Copies lie in davinci under a name made from the link, so the test can look for the file itself.
// setCached(false) leaves none there.
TEST_F(DavinciTest, KeepsOnThisDeviceOnlyWhatItShould) {
  auto heard = Make<Heard>();
  std::string link = web_.Link("/once"), file = Files::Data() + "/davinci/" + Davinci::CreateMD5(link);
  Ask(link, Target(), *heard)->setCached(false).start();
  Await(*heard);
  EXPECT_FALSE(Files::Exists(file));
  Files::SetRoom(0);  // the picture is shown all the same
  heard->words.clear();
  // The thumbnail is another size than the one in memory, and there is no file either, so the
  // picture is downloaded again. Without room on the disk it is shown but not kept.
  Ask(link, Target(), *heard)->asThumbnail(64).start();
  Await(*heard);
  Files::SetRoom(INT64_MAX);
  EXPECT_EQ(heard->words, "downloaded loaded ended ");
  EXPECT_FALSE(Files::Exists(file));
}

TEST_F(DavinciTest, SaysWhatWentWrong) {
  struct Case {
    std::string link, words;
  };
  // Each failure gives its reason, then the end, and puts the placeholder on the image. The page
  // arrives with status 200, so it fails only when it is decoded.
  for (const Case& it : {Case{web_.Link("/missing.png"), "failed: 404 Not Found ended "},
                         Case{web_.Link("/page.png"), "failed: Failed to decode image data. ended "},
                         Case{"", "failed: Url has not been set. Use 'load' funtion to set image url. ended "},
                         Case{"no link", "failed: Url is not correct. ended "}}) {
    auto heard = Make<Heard>();
    auto cross = Make<Texture>(2, 2);
    Image& image = Target();
    Ask(it.link, image, *heard)->setErrorPlaceholder(cross).start();
    Await(*heard);
    EXPECT_EQ(heard->words, it.words);
    EXPECT_EQ(image.sprite()->texture(), cross.Get());
  }
  auto heard = Make<Heard>();
  // Without a target there is nothing to wait for: the reason is there as soon as start() returns.
  Own<Davinci> aimless = Davinci::get();
  aimless->load(web_.Link("/a")).withErrorAction({heard.Get(), &Heard::Failed}).start();
  EXPECT_EQ(heard->words, "failed: Target has not been set. Use 'into' function to set target component. ");
}

// A copy that can't be decoded is no failure to the caller. The picture is downloaded, and the
// file is overwritten with the bytes from the server.
TEST_F(DavinciTest, ADamagedCopyIsFetchedAgain) {
  auto heard = Make<Heard>();
  std::string link = web_.Link("/b.png"), file = Files::Data() + "/davinci/" + Davinci::CreateMD5(link);
  Files::Write(file, "half of");
  Image& image = Target();
  Ask(link, image, *heard)->start();
  Await(*heard);
  EXPECT_EQ(heard->words, "downloaded loaded ended ");
  EXPECT_EQ(web_.Asked("GET /b.png"), 1);
  EXPECT_EQ(Files::Read(file), File(800, 400));
}

// The colour had an alpha of 0.8, so half way through a fade of 1 s it is 0.4. The second request
// starts from nothing and again aims at 0.8; had it taken the 0.4 of that moment for its goal, it
// would be at 0.2 after half a second.
TEST_F(DavinciTest, FadesInToTheColourThatWas) {
  auto heard = Make<Heard>(), next = Make<Heard>();
  Ask(web_.Link("/d"), Target("Other"), *next)->start();  // from now on, it is there at once
  Await(*next);
  Image& image = Target();
  image.SetColor({1, 1, 1, 0.8f});
  Ask(web_.Link("/c"), image, *heard)->setFadeTime(1).start();
  SmallWeb::Until(stage_, [&] { return image.sprite() != nullptr; });
  stage_.Run(0.5);
  EXPECT_NEAR(image.color().a, 0.4f, 0.05f);
  Ask(web_.Link("/d"), image, *next)->setFadeTime(1).start();  // while the first one still fades
  stage_.Run(0.5);
  EXPECT_NEAR(image.color().a, 0.4f, 0.05f);
  stage_.Run(0.6);
  EXPECT_NEAR(image.color().a, 0.8f, 1e-5f);
}

TEST(Link, IsWrittenAsTheWebDoes) {
  struct Case {
    const char *link, *normal, *extension;
  };
  for (const Case& it :
       {Case{"HTTPS://Example.ORG/A b.PNG?x=1", "https://example.org/A%20b.PNG?x=1", ".png"},
        Case{"http://a.b", "http://a.b/", ".b"}, Case{"http://a.b/é%41%", "http://a.b/%C3%A9%41%25", ""},
        Case{"/home/x.jpg", "file:///home/x.jpg", ".jpg"}, Case{"http:///x", "", ""}, Case{"a b://c", "", ""},
        Case{"http://a/x.glb/", "http://a/x.glb/", ""}, Case{"http://a/b.Glb#part", "http://a/b.Glb#part", ".glb"}}) {
    EXPECT_EQ(Link::Normal(it.link), it.normal) << it.link;
    EXPECT_EQ(Link::Extension(it.link), it.extension) << it.link;
  }
}

TEST_F(DavinciTest, FeaturesGetPicturesToDrawThemselves) {
  using Quelt::Creator::CreatorPictures;
  // Runs the stage until the task is done. A picture that can't be had comes back as an empty
  // sprite and not as an exception.
  const auto get = [&](const char* path) -> Own<Sprite> {
    const Task<Own<Sprite>> coming = CreatorPictures::Get(web_.Link(path));
    EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return coming.Done(); }));
    return coming.Result();
  };
  const Own<Sprite> first = get("/one.png");
  ASSERT_TRUE(first);
  EXPECT_EQ(get("/one.png"), first);
  EXPECT_EQ(web_.Asked("GET /one.png"), 1);
  EXPECT_FALSE(get("/missing.png"));
  // Puts the bytes where Get finds them, so the link is never asked for, though the server would
  // have answered it with a picture of 800 by 400.
  CreatorPictures::Keep(web_.Link("/new.png"), File(20, 10));
  ASSERT_TRUE(get("/new.png"));
  EXPECT_EQ(get("/new.png")->size(), (Vector2{20, 10}));
  EXPECT_EQ(web_.Asked("GET /new.png"), 0);
}

// The first answer to each /shaky path is a 404. Show and GetFor both try again after it, hence
// the limit of 30 s and exactly two requests for the first path.
TEST_F(DavinciTest, APictureThatPeopleNeedIsAskedForAgain) {
  using Quelt::Creator::CreatorPicture, Quelt::Creator::CreatorPictures;
  Image& shown = CreatorPicture::Show(stage_.Add("Frame"), web_.Link("/shaky1.png"), {});
  const Task<Own<Sprite>> coming = CreatorPictures::GetFor(web_.Link("/shaky2.png"), shown);
  ASSERT_TRUE(SmallWeb::Until(stage_, [&] { return coming.Done() && shown.sprite(); }, 30, 0.1));
  EXPECT_TRUE(coming.Result());
  EXPECT_EQ(web_.Asked("GET /shaky1.png"), 2);
}

// The first round has to fetch the picture, and the second finds it in memory, where the answer
// can come before Show returns. In both the image must end up with a sprite and enabled.
TEST_F(DavinciTest, WhoShowsAPictureThatIsInMemorySeesIt) {
  using Quelt::Creator::CreatorPicture;
  for (const char* frame : {"First", "Second"}) {
    const Image& shown = CreatorPicture::Show(stage_.Add(frame), web_.Link("/one.png"), {.covers = true});
    EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return shown.sprite() && shown.enabled(); }, 5)) << frame;
  }
}
