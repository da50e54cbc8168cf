/*
 * Furnishes a room for tests of elements: Level makes up the data, Furnish opens a plain world and
 * hands the data to its maker, and Ids tells which elements stand there. PlaceAs adds one from
 * another client's side. PutBeforeEyes needs no level, but a node called "Eye" in the stage.
 */
#include "tests/support/app/ElementsTest.h"

#include "app/network/BundleSpawner.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/PlainWorld.h"

TP ElementsTest::Level() {
  TP level;
  // Takes the row as a copy and returns it filled in, so the same picture can be placed twice with
  // another "Added" in between. All rows share height, depth, turn and scale, and differ in id and
  // x.
  auto place = [](auto row, const char* id, const char* x) {
    row.randomNumber = id;
    row.PositionX = x;
    row.PositionY = "0";
    row.PositionZ = "2";
    row.RotationX = "0";
    row.RotationY = "90";
    row.RotationZ = "0";
    row.ScaleX = row.ScaleY = row.ScaleZ = "2";
    return row;
  };
  TPTexte words;
  words.Text = "Welcome";
  words.Couleur = "#FF0000";
  words.Taille = "3";
  // This x is written with a decimal comma, unlike the whole numbers of the others.
  level.Textes = {place(words, "11", "1,5")};
  Lumiere lamp;
  lamp.Nom = "Lamp";
  lamp.Type = "pointlight";
  lamp.Color = "#00FF00";
  lamp.Intensity = "2";
  lamp.Distance = "7";
  level.Lumieres = {place(lamp, "12", "3")};
  TPDocument picture;
  picture.Type = "IMG";
  picture.Titre = "Hills";
  picture.Added = "1";
  level.Documents = {place(picture, "13", "4")};
  picture.Added = "0";
  level.Documents.push_back(place(picture, "14", "5"));
  return level;
}

void ElementsTest::OpenWorld() { maker = PlainWorld::Open(stage); }

void ElementsTest::Furnish(TP level) {
  OpenWorld();
  maker->UseDetails(std::move(level));
}

std::set<std::string> ElementsTest::Ids() {
  std::set<std::string> ids;
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) ids.insert(element->objectApiID);
  // A set swallows duplicates, so two elements with the same id show up here as a difference in
  // size.
  EXPECT_EQ(ids.size(), RuntimeMadeObject::All->size());
  return ids;
}

int32_t ElementsTest::PlaceAs(Guest& other, const char* prefab, const char* id, float x) {
  // The view's number comes from the guest's own client, and the event goes to the others only.
  // The element's id travels as the last entry of the custom data.
  int32_t view = other.client->AllocateViewId();
  other.client->Raise(BundleSpawner::ManualInstantiationCodePhoton,
                      RoomTable{{"prefabname", prefab},
                                {"position", Vector3{x, 0, 2}},
                                {"rotation", Quaternion{}},
                                {"photonviewid", view},
                                {"userPrefabExtension", true},
                                {"customdata", RoomList{false, false, true, false, false, true, id}}},
                      RoomClient::To::Others, RoomClient::Keep::Yes);
  return view;
}

// The box and its collider sit on a child, so whatever hits it finds "Body" and not `thing`
// itself. By default the eye is at z -1 and the thing at 1.5, which leaves 2.5 between them.
Node& ElementsTest::PutBeforeEyes(Node& thing, Vector3 place, float size) {
  thing.SetLocalPose(place, {}, One * size);
  Node& body = thing.AddChild("Body");
  body.Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Mesh::Box());
    made.SetMaterial(Make<Material>(Shader::Lit()));
  });
  body.Add<Collider>().SetBox({}, One);
  stage.Add("Player").Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
  stage.Find("Eye").SetLocalPose({0, 1.6f, -1}, {}, One);
  return body;
}
