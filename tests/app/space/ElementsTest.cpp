/*
 * Checks how the elements of a saved level come to stand in a shared room, and what the room's
 * other members are told of them. The fixture's tests enter, hand over a level and wait with
 * Until, because placing goes on over many frames, and then look elements up by id. Other members
 * are Guests, whose heard events and room properties show what went over the line. The last two
 * tests do without the fixture: one walks through the studio as a Visitor, the other only reads
 * and writes element properties.
 */
#include "tests/support/app/ElementsTest.h"

#include <map>

#include "app/files/downloads/CacheSystem.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/LightSystem.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "app/space/nodes/ElementText.h"
#include "base/data/Files.h"
#include "content/people/PersonModel.h"
#include "engine/film/FilmPlayer.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/sound/SoundSource.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/app/Visitor.h"

namespace {

// Documents know the foot of a lamp, the room its light.
TEST_F(ElementsTest, ALampStandsOnItsFootAndIsSavedThere) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  RuntimeMadeObject& lamp = *RuntimeMadeObject::WithId("12");
  // The lamp is saved at height 0, yet its node is at 7.144, twice 3.572. Lifted by one, it is
  // saved at 1, so Capture takes the same offset off again.
  EXPECT_NEAR(lamp.node().position().y, 2 * 3.572f, 0.001f);
  lamp.node().SetPosition(lamp.node().position() + Up);
  EXPECT_NEAR(SavedElement::Position(*QueltObjectRecord::Capture(lamp)).y, 1, 0.001f);
  // ForCopy is told where the copy's node will be, so its record lies lower by the same offset: 9
  // - 7.144 = 1.856.
  EXPECT_NEAR(SavedElement::Position(*QueltObjectRecord::ForCopy(lamp, Up * 9)).y, 9 - 2 * 3.572f, 0.001f);

  // A street lamp hangs beside its foot: turned to the side, the light is before or behind it.
  Vector3 light = LightSystem::RecordToRoom("SpotLight", {}, Quaternion::Euler({0, 90, 0}), One);
  // The record lies at the origin with size one, so the result is the bare offset from foot to
  // light. A quarter turn trades x and z: without the rotation the 2.657 would be found along x.
  EXPECT_NEAR(light.x, -0.01f, 0.001f);
  EXPECT_NEAR(light.z, 2.657f, 0.001f);
}

TEST_F(ElementsTest, TheFirstOnePlacesTheLevelForAll) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  EXPECT_EQ(Ids(), (std::set<std::string>{"11", "12", "13"}));

  RuntimeMadeObject& words = *RuntimeMadeObject::WithId("11");
  EXPECT_EQ(words.node().position(), (Vector3{1.5f, 0, 2}));
  EXPECT_EQ(words.node().localScale(), One * 2);
  EXPECT_EQ(words.node().Below<ElementText>()->label->text(), "Welcome");
  EXPECT_EQ(words.node().Below<ElementText>()->label->color(), (Color{1, 0, 0, 1}));
  Light& light = *RuntimeMadeObject::WithId("12")->node().Below<Light>();
  EXPECT_EQ(light.kind, Light::Kind::Lamp);
  EXPECT_EQ(light.range, 7);

  Guest& late = Meet("lena");
  ASSERT_TRUE(Until([&] { return late.heard.size() == 3; }));
  // The count is a room property and may arrive apart from the three events. Get gives a null
  // pointer until then, so it is waited for before it is dereferenced.
  ASSERT_TRUE(Until([&] { return late.client->room()->properties.Get<int32_t>(SceneMaker::PlacedCountKey); }));
  EXPECT_EQ(*late.client->room()->properties.Get<int32_t>(SceneMaker::PlacedCountKey), 3);
}

// Two text rows share the id 11, and the one with the higher Id, 7, wins over the 6 although it
// comes earlier in the list. The doubled document likewise gives a single 13.
TEST_F(ElementsTest, RowsOfOneIdAreOneElement) {
  TP level = Level();
  TPTexte older = level.Textes[0];
  level.Textes[0].Id = "7";
  older.Id = "6";
  older.Text = "Older";
  level.Textes.push_back(older);
  level.Documents[1] = level.Documents[0];
  TPDocument odd = level.Documents[0];
  odd.randomNumber = "15";
  odd.Type = "ZIP";
  // This row has an id of its own, 15, but a type from which no element is made. It must neither
  // appear nor keep the scene from being fully loaded.
  level.Documents.push_back(odd);
  Enter();
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  EXPECT_EQ(Ids(), (std::set<std::string>{"11", "12", "13"}));
  EXPECT_EQ(RuntimeMadeObject::WithId("11")->myName, "Welcome");
}

TEST_F(ElementsTest, WhoComesLaterPlacesNothingAndFindsTheRecords) {
  Guest& lena = Come("lena");
  PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f);
  // A count in the room says that the level is placed, even if it is 1 and the level has three
  // rows. So we create nothing, and 12 and 13 stay away. The words and size of 11, which PlaceAs
  // does not mention, come from our own level.
  lena.client->SetRoomProperties({{SceneMaker::PlacedCountKey, int32_t{1}}});
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  EXPECT_EQ(Ids(), (std::set<std::string>{"11"}));
  Node& words = RuntimeMadeObject::WithId("11")->node();
  EXPECT_EQ(words.Below<ElementText>()->label->text(), "Welcome");
  EXPECT_EQ(words.localScale(), One * 2);
}

TEST_F(ElementsTest, WhatAHostLeftUnplacedComesFromTheNextOne) {
  Guest& lena = Come("lena");
  PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f);
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId("11"); }));
  // Lena placed one element of three and set no count. With her gone the rest falls to us: 12 and
  // 13 are added beside her 11.
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::All->size() >= 3; }));
  CatchUp();
  EXPECT_EQ(Ids(), (std::set<std::string>{"11", "12", "13"}));
}

// Else whoever saves the space next would save it without it.
TEST_F(ElementsTest, WhatAMakerTakesWhilePlayingStaysInTheSpaceThoughTheLineIsDown) {
  Enter();
  Furnish();
  Guest& lena = Come("lena");
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("13"); }));
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  RuntimeMadeObject::WithId("13")->OnClickDelete(true);
  // Searched anew at each call, since the list of heard events grows while we wait.
  const auto told = [&] {
    return std::ranges::find(lena.heard, BundleSpawner::ManualDestroyCodePhoton, &RoomEvent::code);
  };
  // The deletion was made outside the room, so lena can hear of it only once the line is back.
  ASSERT_TRUE(Until([&] { return told() != lena.heard.end(); }));
  const bool* byPlay = told()->content.As<RoomTable>()->Get<bool>("byPlay");
  EXPECT_TRUE(byPlay && *byPlay);

  for (const bool byPlay : {true, false}) {
    const char* id = byPlay ? "77" : "78";
    const int32_t view = PlaceAs(lena, "SceneMaker/TextPrefab", id, 3);
    // The view has to be here before the event is raised, or the next wait, for its absence, would
    // be over at once.
    ASSERT_TRUE(Until([&] { return NetView::Find(view); }));
    lena.client->Raise(BundleSpawner::ManualDestroyCodePhoton, RoomTable{{"photonviewid", view}, {"byPlay", byPlay}});
    ASSERT_TRUE(Until([&] { return !NetView::Find(view); }));
    EXPECT_TRUE(QueltRemovedObjects::IsGone(id));
    // Both are gone from the room, but only 78, taken away for good, counts as removed. Saving
    // relies on that difference.
    EXPECT_EQ(QueltRemovedObjects::WasRemoved(id), !byPlay);
  }
}

TEST_F(ElementsTest, PropertiesReachTheRoomAndThoseWhoComeLater) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  RuntimeMadeObject& words = *RuntimeMadeObject::WithId("11");
  QueltElementProps props;
  props.SetWords({0, 0, 1});
  words.SetElementBlob(props.Write());
  EXPECT_EQ(words.CurrentProps(), props.Write());
  Label& label = *words.node().Below<ElementText>()->label;
  // The blob can be read back at once, while the label is still red: the new colour takes some
  // frames to get there.
  EXPECT_EQ(label.color(), (Color{1, 0, 0, 1}));
  EXPECT_TRUE(Until([&] { return label.color() == Color{0, 0, 1, 1}; }));
}

// It begins as a model does, and the rest is gone.
TEST_F(ElementsTest, AModelWhoseCopyIsDamagedIsFetchedAgain) {
  std::vector<uint8_t> glb = PersonModel(PersonLook{}).Glb();
  SmallWeb web(
      [&](const HttpRequest&) { return HttpResponse{.type = "model/gltf-binary", .body = {glb.begin(), glb.end()}}; });
  std::string link = web.Link("/statue.glb");
  // The cache holds 2004 bytes under the link, so there is a copy to be found, and a look at its
  // first four letters would accept it.
  CacheSystem::Instance->Keep(link, "glTF" + std::string(2000, '\0'));
  TP level;
  level.ElementsEnvironnement.emplace_back();
  level.ElementsEnvironnement[0].Nom = "Statue";
  level.ElementsEnvironnement[0].OBJFile = link;
  level.ElementsEnvironnement[0].randomNumber = "11";
  Enter();
  Furnish(std::move(level));
  EXPECT_TRUE(Until([] {
    return RuntimeMadeObject::WithId("11") && RuntimeMadeObject::WithId("11")->node().Below<SkinnedRenderer>();
  }));
  // One request means that the damaged copy was given up and that the good one was not fetched
  // twice.
  EXPECT_EQ(web.Asked("GET /statue.glb"), 1);
}

TEST_F(ElementsTest, AModelWhoseServerIsAwayForAMomentComesLater) {
  std::vector<uint8_t> glb = PersonModel(PersonLook{}).Glb();
  auto answer = [&](const HttpRequest&) {
    return HttpResponse{.type = "model/gltf-binary", .body = {glb.begin(), glb.end()}};
  };
  auto web = std::make_unique<SmallWeb>(answer);
  // The link in the row contains this port, so the second server has to open at the same one.
  const int port = web->port();
  TP level = Level();
  TPDocument& row = level.Documents[0];
  row.Type = "3D";
  row.Fichier = web->Link("/statue.glb");
  web.reset();
  Enter();
  Furnish(std::move(level));
  // An unreachable model does not hold up the placing: element 13 stands already and gets its mesh
  // once the server answers, without a second Furnish.
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  web = std::make_unique<SmallWeb>(answer, port);
  EXPECT_TRUE(Until([] { return RuntimeMadeObject::WithId("13")->node().Below<SkinnedRenderer>(); }));
}

}  // namespace

TEST(FirstSpace, HoldsWhatItsMakersPutThere) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  std::map<std::string, Node*> found;
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) found[element->myName] = &element->node();
  // Asking the map for a missing name gives a null pointer, so these checks must come before
  // anything is dereferenced.
  ASSERT_TRUE(found["Globe"] && found["Hills in the morning"] && found["Morning melody"] && found["Reading lamp"]);
  EXPECT_TRUE(found["Hills in the morning"]->Below<SpriteRenderer>()->sprite());
  EXPECT_TRUE(found["Morning melody"]->Get<SoundSource>()->clip);
  EXPECT_EQ(found["Morning melody"]->Get<SoundSource>()->maxDistance, 10);
  ASSERT_TRUE(found["Sunrise"] && found["Welcome"]);
  EXPECT_TRUE(Files::Exists(found["Sunrise"]->Below<FilmPlayer>()->address));
  EXPECT_EQ(found["Welcome"]->Get<QueltPdfBoard>()->Count(), 2);
  ASSERT_TRUE(found["Globe"]->Below<MeshRenderer>());
  ASSERT_TRUE(mila.Until([&] { return found["Globe"]->Below<Collider>(); }));
  EXPECT_FALSE(found["Globe"]->Below<Collider>()->trigger());
}

TEST(ElementProps, AreEmptyWhileTheyAreAsUsual) {
  EXPECT_EQ(QueltElementProps().Write(), "");
  // One bad value spoils the whole text: with a volume of "loud" or a page of null, even the valid
  // mode "sky" is dropped and the properties are ordinary.
  for (const char* text : {"", "null", "{}", R"({"zone":{"a":1}})", R"({"mode":"sky","volume":"loud"})",
                           R"({"mode":"sky","page":null})", "[1]", "{"}) {
    EXPECT_TRUE(QueltElementProps::Read(text).IsOrdinary()) << text;
  }
  std::string sky = QueltElementProps::Sun();
  EXPECT_TRUE(sky.starts_with(R"({"mode":"sky","tint":"","exposure":1.0,)") &&
              sky.ends_with(R"("lightRandomEvery":1.0})"))
      << sky;
  // Counts the fields at the top level, so a further field that gets written changes this number.
  EXPECT_EQ(ReadJson(sky)->size(), 73u);
  EXPECT_TRUE(QueltElementProps::Read(sky).IsSky());

  QueltElementProps props;
  // As a float this is slightly more than 1, so ordinary means close to the usual value, not equal
  // to it.
  props.exposure = 1.0000001f;
  EXPECT_TRUE(props.IsOrdinary());
  props.SetPaint({1, 0.5f, 0, 0.5f});
  // Half of 255 is 127.5, which is rounded up to 128, hex 80. The alpha of 0.5 is left out.
  EXPECT_EQ(props.paint, "#FF8000");
  props.plateColour = "nonsense";
  EXPECT_EQ(props.PlateTint(), QueltElementProps().PlateTint());
}
