// The window that shows one file large, and the small pictures that are made of models and films.
#include "app/Start.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/library/preview/QueltEnvironmentViews.h"
#include "app/making/library/preview/QueltModelPreview.h"
#include "app/making/library/preview/QueltPreviewModelStage.h"
#include "app/making/library/preview/QueltThumbnails.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "engine/device/Texture.h"
#include "engine/interface/graphics/Label.h"
#include "rooms/web/Web.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/engine/GlbFile.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using PreviewKind = QueltPreviewRequest::Kind;

namespace {

Own<Sprite> Poster() { return Make<Sprite>(Make<Texture>(Pixels(40, 30))); }

// A floor of so many metres, with whatever else stands in it.
std::string Floor(float size, const std::vector<Json>& more = {}) {
  // The size is half a side: `Floor(5)` reaches from -5 to 5 on x and z and is ten metres wide.
  GlbFile file;
  const int places = file.Floats({-size, 0, -size, size, 0, -size, size, 0, size, -size, 0, size}, 3);
  // glTF requires the bounds of a POSITION accessor, so they have to follow the corners if those
  // change.
  file.json["accessors"][static_cast<size_t>(places)]["min"] = {-size, 0, -size};
  file.json["accessors"][static_cast<size_t>(places)]["max"] = {size, 0, size};
  // Both triangles turn so that the floor faces up.
  const int faces = file.Indices({0, 2, 1, 0, 3, 2});
  file.json["materials"] = {{{"doubleSided", true}}};
  file.json["meshes"] = {
      {{"primitives", {{{"attributes", {{"POSITION", places}}}, {"indices", faces}, {"material", 0}}}}}};
  file.json["nodes"] = {{{"name", "Floor"}, {"mesh", 0}}};
  // Roots are places in the list of nodes. The floor is 0, so two further nodes become 1 and 2;
  // each number is the length of the list before its node is added.
  Json roots = {0};
  for (const Json& node : more) {
    roots.push_back(file.json["nodes"].size());
    file.json["nodes"].push_back(node);
  }
  file.json["scenes"] = {{{"nodes", roots}}};
  const std::vector<uint8_t> bytes = file.Bytes();
  return {bytes.begin(), bytes.end()};
}

struct PreviewTest : testing::Test {
  Stage stage{StartQuelt};
  // Puts the bytes into the cache under a link whose host can never be resolved, so a test that
  // shows it depends on the cache alone.
  std::string Keep(const std::string& name, const std::string& bytes) {
    std::string link = "https://files.invalid/" + name;
    CacheSystem::Instance->Keep(link, bytes);
    return link;
  }
  bool Until(const std::function<bool()>& holds) { return SmallWeb::Until(stage, holds, 20); }
  std::string TextOf(const char* name) { return stage.Shown(name).Below<Label>()->text(); }
  Image& NewImage() { return stage.Add("Card").Add<Image>(); }
  // Null when nothing is open, and also when what is open has another kind of stage. Tests that
  // use the result directly must have opened a model or a place first.
  QueltPreviewModelStage* Model() {
    return QueltModelPreview::live ? dynamic_cast<QueltPreviewModelStage*>(QueltModelPreview::live->Stage()) : nullptr;
  }
};

TEST_F(PreviewTest, HoldsThePlayerAndClosesBeforeItDoesAnything) {
  // Each run of the action adds 1 if the window is already gone and 100 if it is still open. A sum
  // of 1 therefore means that it ran once, and after closing.
  int used = 0;
  QueltModelPreview::Open({.title = "Hills",
                           .kind = PreviewKind::Image,
                           .poster = Poster(),
                           .act = Action<>([&] { used += QueltModelPreview::live ? 100 : 1; }),
                           .actKey = "toolbox.title"});
  ASSERT_TRUE(QueltModelPreview::live);
  EXPECT_TRUE(QueltMoveLock::Held());
  stage.Run(0.5);
  // A click on the picture itself must leave the window open; further down, a click near the
  // corner of the screen closes it.
  stage.Click("QueltModelPreview/Card/Stage/Pointer");
  EXPECT_TRUE(QueltModelPreview::live);
  stage.Click("QueltModelPreview/Card/Facts/Act");
  EXPECT_EQ(used, 1);
  EXPECT_FALSE(QueltModelPreview::live || QueltMoveLock::Held());

  // Without a title of its own, the window falls back to the general one.
  QueltModelPreview::Open({.kind = PreviewKind::Light});
  stage.Run(0.5);
  EXPECT_EQ(TextOf("QueltModelPreview/Card/Head/Title"), QueltLoc::Get("preview.title"));
  stage.ClickAt({20, 20});
  EXPECT_FALSE(QueltModelPreview::live);
}

TEST_F(PreviewTest, TwoFingersEnlargeAPicture) {
  QueltModelPreview::Open({.kind = PreviewKind::Image, .poster = Poster()});
  stage.Run(0.5);
  const Vector2 middle = stage.Reach(stage.Shown("QueltModelPreview/Card/Stage/Pointer"));
  stage.Touch(middle, 0);  // rests
  // The second finger lands 100 from the resting one and ends 200 from it. The picture grows by
  // the ratio of the two, 200 / 100 = 2.
  for (float apart : {100, 150, 200}) stage.Touch(middle + Vector2{apart, 0}, 1);
  EXPECT_NEAR(stage.Shown("QueltModelPreview/Card/Stage/Inner/Frame").localScale().x, 2, 0.05f);
  for (int finger : {0, 1}) stage.LiftFinger(finger);
}

TEST_F(PreviewTest, OnlyWhatIsHereCanBeShown) {
  const std::string here = Keep("floor.glb", Floor(1));
  // A model has to be in the cache already, so the same kind appears once with a kept link and
  // once with an unknown one. Sound needs only a link, and a character not even that.
  const struct {
    PreviewKind kind;
    std::string link;
    bool can;
  } cases[] = {{PreviewKind::Model, here, true},
               {PreviewKind::Model, "https://files.invalid/other.glb", false},
               {PreviewKind::Environment, "", false},
               {PreviewKind::Image, "", false},
               {PreviewKind::Audio, "https://files.invalid/a.mp3", true},
               {PreviewKind::Character, "", true}};
  for (const auto& one : cases) {
    EXPECT_EQ(QueltModelPreview::CanPreview(one.kind, one.link), one.can) << one.link;
    // `Open` must agree with `CanPreview`: for what cannot be shown it leaves no window behind.
    QueltModelPreview::Open({.link = one.link, .kind = one.kind});
    EXPECT_EQ(bool(QueltModelPreview::live), one.can) << one.link;
    QueltModelPreview::Close();
  }
}

TEST_F(PreviewTest, ABrokenModelSaysSoAndCannotBePlaced) {
  bool placed = false;
  // The text starts with the four letters of a binary glTF file, but no usable header follows
  // them.
  QueltModelPreview::Open({.link = Keep("broken.glb", "glTF but nothing else"),
                           .act = Action<>([&] { placed = true; }),
                           .actKey = "menu.place"});
  // Loading fails only after some frames. The button is pressed once the message is there, so that
  // the click meets the failed state and not the loading one.
  ASSERT_TRUE(
      Until([&] { return TextOf("QueltModelPreview/Card/Stage/Inner/Busy") == QueltLoc::Get("preview.failed"); }));
  stage.Click("QueltModelPreview/Card/Facts/Act");
  EXPECT_FALSE(placed);
}

TEST_F(PreviewTest, APlaceWithViewsIsWalkedThrough) {
  const Json first{{"name", "VIEW_1_Entrance"}, {"translation", {2, 1.6, 0}}};
  const Json second{{"name", "VIEW_2_ReadingRoom"}, {"translation", {-2, 1.6, 0}}};
  // The second view goes into the file before the first, so the order expected below can only come
  // from the numbers in the names.
  const std::string link = Keep("hall.glb", Floor(5, {second, first}));
  const auto arrival = QueltEnvironmentViews::ArrivalOf(CacheSystem::Instance->isFileExists(link));
  ASSERT_TRUE(arrival);
  // This is the view numbered 1: its x of 2 in the file becomes -2 here, although the other view
  // comes earlier in the file.
  EXPECT_NEAR(arrival->position.x, -2, 1e-5f);  // our axes are left-handed

  QueltModelPreview::Open({.link = link, .title = "Hall", .kind = PreviewKind::Environment});
  ASSERT_TRUE(Until([&] { return Model()->Tour(); }));
  EXPECT_EQ(Model()->ViewNames(),
            (std::vector<std::string>{"1. " + QueltLoc::Get("tour.name.entrance"), "2. Reading room"}));
  stage.Run(0.2);
  // Going back leads round to the last view, number 1 counted from 0. It has x = -2 in the file
  // and so 2 here.
  stage.Click("Rounds/Before");
  stage.Run(1);
  EXPECT_TRUE(Model()->Inside());
  EXPECT_EQ(Model()->Tour()->At(), 1);
  EXPECT_NEAR(Model()->Tour()->Position().x, 2, 0.01f);
  // Going on from the last view leads round to the first.
  stage.Click("Rounds/After");
  stage.Run(1);
  EXPECT_EQ(Model()->Tour()->At(), 0);
  EXPECT_NEAR(Model()->Tour()->Position().x, -2, 0.01f);
  stage.Click("Rounds/Overview");
  EXPECT_FALSE(Model()->Inside());
}

TEST_F(PreviewTest, ViewsHaveNamesThatPeopleCanRead) {
  // The number right after VIEW is dropped unless nothing else is left, while one at the end
  // stays. Words are parted at capitals, but a run of them, as in TVCorner, is left whole.
  for (auto [name, label] : {std::pair("VIEW_2_LivingRoom_3", "Living room 3"),
                             {"VIEW_Hall_2", "Hall 2"},
                             {"VIEW_7", "7"},
                             {"VIEW_small_TVCorner", "small TVCorner"}}) {
    EXPECT_EQ(QueltEnvironmentViews::Label(name), label);
  }
  const Json ready = ReadJson(Assets::Read("catalogue/things.json").value_or("")).OrDefault();
  for (const Json& thing : PartOf(ready, "environments")) {
    for (const Json& view : PartOf(thing, "views")) {
      // The colons are needed because the fixture has a `TextOf` of its own, which hides the free
      // function.
      const std::string name = ::TextOf(view, "name");
      QueltLoc::SetLanguage("en");
      const std::string english = QueltEnvironmentViews::Label(name);
      QueltLoc::SetLanguage("fr");
      // A name without a translation would read the same in both languages.
      EXPECT_NE(QueltEnvironmentViews::Label(name), english);
    }
  }
}

// Parts of a second are cut off, not rounded, so 59.99 stays 0:59. Minutes run on past an hour,
// and what is no usable length counts as zero.
TEST(PreviewStageTest, TimesAreMinutesAndSeconds) {
  for (auto [seconds, text] : {std::pair(-3.0, "0:00"),
                               {NAN, "0:00"},
                               {INFINITY, "0:00"},
                               {59.99, "0:59"},
                               {75.9, "1:15"},
                               {7200.0, "120:00"}}) {
    EXPECT_EQ(QueltPreviewStage::Clock(seconds), text);
  }
}

TEST_F(PreviewTest, AModelGetsItsOwnPictureAndACardKeepsWhatItAskedForLast) {
  const std::string floor = Keep("floor.glb", Floor(1)), other = Keep("other.glb", Floor(2));
  Image &card = NewImage(), &reused = NewImage(), &taken = NewImage();
  QueltThumbnails::Show(floor, card, QueltThumbnails::Kind::Model);
  QueltThumbnails::Show(floor, reused, QueltThumbnails::Kind::Model);
  // The same card asks for a second model before the first picture is there. Only the later
  // request may fill it.
  QueltThumbnails::Show(other, reused, QueltThumbnails::Kind::Model);
  QueltThumbnails::Show(floor, taken, QueltThumbnails::Kind::Model);
  const Own<Sprite> poster = Poster();
  // This card is given another picture while its own is still being made; the late one must not
  // replace it.
  taken.SetSprite(poster);
  ASSERT_TRUE(Until([&] { return card.sprite() && reused.sprite(); }));
  EXPECT_NE(card.sprite(), reused.sprite());
  EXPECT_EQ(taken.sprite(), poster);
  EXPECT_TRUE(Files::Exists(QueltThumbnails::File(floor, false)));
}

TEST_F(PreviewTest, APictureThatNeverComesHoldsUpNoOthers) {
  // Declared before the server, so it outlives the handler that reads it.
  std::atomic<bool> over = false;
  SmallWeb silent([&](const HttpRequest&) {
    while (!over) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return HttpResponse{};
  });
  const std::string floor = Keep("floor.glb", Floor(1));
  // The floor now has a picture at an address that does not answer in time, yet the card must
  // still be filled.
  QueltThumbnails::Known(floor, silent.Link("/picture.png"));
  Image& card = NewImage();
  Web::Pace = 100;
  QueltThumbnails::Show(floor, card, QueltThumbnails::Kind::Model);
  // An EXPECT, since an ASSERT would leave the test here, with the pace still raised and the
  // handler still waiting.
  EXPECT_TRUE(Until([&] { return bool(card.sprite()); }));
  Web::Pace = 1;
  over = true;
}

}  // namespace
