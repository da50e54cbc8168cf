/*
 * Lays a database of former shape into an empty folder, starts the backend on it and checks by
 * requests that scenes, animations, labs and quizzes still come out. Ada and Bob get tokens
 * straight from the database, as nobody signs in here. Files are then cleared and the scene is
 * saved again, so reading and writing are both tried on what was brought along.
 */
#include "base/data/Files.h"
#include "service/accounts/Keys.h"
#include "tests/service/Visitor.h"
#include "tests/support/Fixture.h"

// "former.sql" is the database of an earlier version: Ada has a scene with three things, a page of blocks, an animation
// and a lab, a quiz, a PDF and a picture.
TEST(FormerDatabase, ComesAlongWithoutALoss) {
  Place place;
  {
    // The block closes this database before the backend opens the same file.
    Database former(place.folder / "quelt.db", Database::Use::Write);
    former.RunAll(*Files::Read(Fixture("service/storage/former.sql")));
  }
  const std::string sun = "9a2cd5d508d448838b3dbeab4fdc9d18", sheet = "cb8b97e7652147e59d09c41875f57657";
  for (const std::string& name : {sun, sheet}) Files::Write(place.folder / "files" / name / "a.png", "x");
  Backend backend(place.folder);
  Visitor ada{backend}, bob{backend};
  backend.storage.Write([&](Database& database) {
    ada.token = Keys::Give(database, Keys::Kind::SignIn, 2, 1000);
    bob.token = Keys::Give(database, Keys::Kind::SignIn, 3, 1000);
  });
  const std::string scene = "1873382361", quiz = "/Library/get/quizzes/q_769agbpnvbty66eg";
  const Json things = ada.Post("/scenes/detailsScene/" + scene, {{"Id", scene}})["data"]["Textes"];
  ASSERT_EQ(things.size(), 3u);
  EXPECT_EQ(things[1]["parent"], "1");
  EXPECT_EQ(ada.Get("/SceneScenarios/" + scene)["data"].size(), 1u);
  EXPECT_EQ(ada.Post("/animations/get2", {{"SceneId", scene}})[0]["animations"][0]["n"], 1);
  EXPECT_EQ(ada.Get("/Labs/state/" + scene)["data"]["state"]["objects"]["flask"], 1);
  EXPECT_EQ(ada.Get("/Labs/snapshots/" + scene)["data"][0]["name"], "Exam");
  EXPECT_EQ(ada.Get(quiz)["data"]["content"]["q"].size(), 1u);
  bob.Post("/documents/get", {{"Id", 2008855374}});
  EXPECT_EQ(bob.status, 200) << "the scene shows it";
  backend.fileUses.Clear();
  // With `since` at 0, whatever the first Clear noted as unused counts as long unused, so the
  // second would have no reason of age to keep it. Both files must outlast that.
  backend.storage.Write([](Database& database) { database.Run("UPDATE unusedFiles SET since = 0"); });
  backend.fileUses.Clear();
  for (const std::string& name : {sun, sheet}) EXPECT_TRUE(exists(place.folder / "files" / name)) << name;
  // And it goes on.
  ada.Post("/scenes/saveObjects", {{"Id", scene}, {"Textes", {{{"randomNumber", "4"}, {"Text", "New"}}}}});
  EXPECT_EQ(ada.status, 200);
  EXPECT_EQ(backend.storage.Read([](Database& database) {
    // Both numbers come back in one text: "2 2" is element number 2 below parent 1, and two rows
    // in namedPdfs.
    Rows rows = database.Ask("SELECT (SELECT number FROM elements WHERE parent = '1'), count(*) FROM namedPdfs");
    rows.Next();
    return std::string(rows.Text(0)) + " " + std::string(rows.Text(1));
  }),
            "2 2")
      << "what hangs under the table, and the places of PDFs that there are";
}
