// Pictures and sounds of elements whose files are replaced, or out of reach for a moment.
#include "engine/files/Pixels.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/sound/SoundSource.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/engine/WavFile.h"

namespace {

// Serves pictures and sounds from a small web server inside the test and looks at what the
// elements made of them. Answer gives files under "/new" another size than the rest, so the width
// of the picture and the length of the sound tell which file has arrived. With puts the links into
// a level, Furnish hands it over, and the two measuring methods are polled until the files are
// there.
struct ElementFilesTest : ElementsTest {
  template <class Bytes>
  static std::string Text(const Bytes& bytes) {
    return {bytes.begin(), bytes.end()};
  }
  static HttpResponse Answer(const HttpRequest& request) {
    // The path alone decides: a new picture is 40 wide instead of 20, and a new sound has 8000
    // samples at a rate of 8000, one second, instead of 800, a tenth of one.
    const bool isNew = request.path.starts_with("/new");
    if (request.path.ends_with(".png"))
      return {.type = "image/png", .body = Text(Pixels(isNew ? 40 : 20, 20).EncodePng())};
    return {.type = "audio/wav", .body = Text(WavFile({1, 8000, std::vector<float>(isNew ? 8000 : 800, 0.5f)}))};
  }
  // A picture "13" and a sound "14".
  static TP With(const std::string& picture, const std::string& sound) {
    TP level = Level();
    level.Documents[0].Fichier = picture;
    level.Documents[1].Added = "1";
    level.Documents[1].Type = "AUDIO";
    level.Documents[1].Fichier = sound;
    return level;
  }
  // Gives 0 as long as the element, its renderer or its sprite is missing, so it can be polled
  // from the first moment on.
  static float PictureWidth() {
    RuntimeMadeObject* element = RuntimeMadeObject::WithId("13");
    const auto* shown = element ? element->node().Below<SpriteRenderer>() : nullptr;
    return shown && shown->sprite() ? shown->sprite()->size().x : 0;
  }
  static double SoundSeconds() {
    RuntimeMadeObject* element = RuntimeMadeObject::WithId("14");
    const auto* source = element ? element->node().Get<SoundSource>() : nullptr;
    return source && source->clip ? source->clip->Seconds() : 0;
  }
};

TEST_F(ElementFilesTest, WhoComesLaterHasThoseThatReplacedTheFirst) {
  SmallWeb web(&Answer);
  Guest& lena = Meet("lena");
  ASSERT_TRUE(Until([&] { return lena.In(); }));
  const TP level = With(web.Link("/old.png"), web.Link("/old.wav")),
           replaced = With(web.Link("/new.png"), web.Link("/new.wav"));
  Own<RoomView> views[2];
  constexpr const char *prefabs[] = {"SceneMaker/ImagePrefab", "SceneMaker/AudioSourcePrefab"}, *ids[] = {"13", "14"},
                       *kinds[] = {"myimage", "myaudio"};
  for (size_t i = 0; i < 2; ++i) {
    views[i] = Make<RoomView>(*lena.client);
    views[i]->SetId(PlaceAs(lena, prefabs[i], ids[i], 1.5f));
    // Sent before we enter and kept by the room, while the level given to Furnish still names the
    // old files. A width of 40 therefore shows that the kept call won.
    views[i]->Call(CallTo::EveryoneInOrderKept, "RPC_Photon_Props_and_spawn", std::string("Replaced"),
                   replaced.Documents[i].Fichier.value_or(""), std::string(kinds[i]),
                   Record::Write(replaced.Documents[i]));
  }
  Enter();
  Furnish(level);
  EXPECT_TRUE(Until([] { return PictureWidth() == 40; })) << PictureWidth();
  EXPECT_TRUE(Until([] { return SoundSeconds() > 0.9; })) << SoundSeconds();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  EXPECT_EQ(maker->warmedUpModels, maker->totalObjectsToLoad) << "nobody waits for what was never under way";
}

TEST_F(ElementFilesTest, AreFetchedAgainAfterALineThatWasDown) {
  auto web = std::make_unique<SmallWeb>(&Answer);
  // The links contain the port, so the second server has to take the same one or they would lead
  // nowhere.
  const int port = web->port();
  const TP level = With(web->Link("/new.png"), web->Link("/new.wav"));
  web.reset();
  Enter();
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  stage.Run(1);
  EXPECT_EQ(PictureWidth(), 0);
  EXPECT_EQ(SoundSeconds(), 0);
  web = std::make_unique<SmallWeb>(&Answer, port);
  // Nothing here asks for the files again; the elements have to try by themselves, which is why
  // this wait has a longer limit.
  EXPECT_TRUE(Until([] { return PictureWidth() == 40 && SoundSeconds() > 0.9; }, 60));
}

}  // namespace
