/*
 * Checks how backend records are read from JSON and written back. The tests read literal text or
 * fill a record by hand, turn it into a tree or a string, and look at which keys appear, which are
 * null and in what order. Reading is lenient about form, while writing keeps to one fixed shape.
 */
#include <gtest/gtest.h>

#include "app/backend/records/Accounts.h"
#include "app/backend/records/Animations.h"
#include "app/backend/records/Catalogue.h"
#include "app/backend/records/Spaces.h"

namespace {

TEST(Records, PropertiesComeInAnyForm) {
  struct Case {
    const char *sent, *properties;
  };
  // An object or list becomes compact text and null becomes empty. The older key props is used
  // only where properties is missing, whichever of the two comes first.
  for (const Case& it : {Case{R"({"properties":{"a": 1}})", R"({"a":1})"}, Case{R"({"properties":null})", ""},
                         Case{R"({"props":"old"})", "old"}, Case{R"({"properties":"new","props":"old"})", "new"},
                         Case{R"({"props":[1, 2]})", "[1,2]"}, Case{R"({"props":"old","properties":"new"})", "new"}}) {
    auto document = Record::Read<TPDocument>(it.sent);
    ASSERT_TRUE(document) << it.sent << document.why;
    EXPECT_EQ(document->properties, it.properties) << it.sent;
    Json written = Record::ToTree(*document);
    // Written back, it is a string under the newer key, whatever form it came in.
    EXPECT_EQ(written["properties"], it.properties);
    EXPECT_FALSE(written.contains("props"));
  }
}

TEST(Records, WhatIsOnlyReadIsNeverSentBack) {
  auto scene = Record::Read<TP>(
      R"({"Id":"7","ApprovalStatus":"draft","Approved":1,"Documents":[{"pages":[{"index":0,"url":"a"}]}]})");
  ASSERT_TRUE(scene) << scene.why;
  EXPECT_EQ(scene->ApprovalStatus, "draft");
  EXPECT_EQ(scene->Documents[0].pages[0].url, "a");
  Json written = Record::ToTree(*scene);
  EXPECT_FALSE(written.contains("ApprovalStatus") || written.contains("Approved") ||
               written["Documents"][0].contains("pages"));
  // The tree keeps the order of writing, so begin() is the first field that was written.
  EXPECT_EQ(written["Documents"][0].begin().key(), "isUnityEnvironement");
  EXPECT_TRUE(written["idTp"].is_null());
  EXPECT_EQ(written["environnementUnity"].begin().key(), "identifier");
}

TEST(Records, AScenesPasswordIsSetTakenAwayOrLeft) {
  // A password has three states: absent leaves it alone, null takes it away, and a string sets it.
  SceneCreation scene{.idTp = "4", .Titre = "Fire drill"};
  EXPECT_FALSE(Record::ToTree(scene).contains("Password") || Record::ToTree(scene).contains("Visibility"));
  // This fills the outer optional with an empty value, which is written as null instead of being
  // left out.
  scene.Password.emplace();
  EXPECT_TRUE(Record::ToTree(scene).at("Password").is_null());
  scene.Password = "secret";
  EXPECT_EQ(Record::ToTree(scene).at("Password"), "secret");
}

TEST(Records, AListKeepsWhatItDoesNotKnow) {
  auto scene = Record::Read<TPScene>(R"({"Categorie":["a",1],"Tags":{"b":2},"player_count":null})");
  ASSERT_TRUE(scene) << scene.why;
  Json written = Record::ToTree(*scene);
  // Mixed lists and even an object in place of a list come back unchanged.
  EXPECT_EQ(written["Categorie"], Json::parse(R"(["a",1])"));
  EXPECT_EQ(written["Tags"], Json::parse(R"({"b":2})"));
  EXPECT_FALSE(written.contains("player_count"));
}

TEST(Records, SigningInSaysEverything) {
  Json written = Record::ToTree(User{.Username = "marie", .Password = "secret"});
  // Unset strings are written as null and not skipped, and the keys follow a fixed order, so the
  // whole text can be compared.
  EXPECT_EQ(
      written.dump(),
      R"({"Result":false,"token":null,"refreshToken":null,"Id":null,"Nom":null,"Prenom":null,"isAdmin":0,)"
      R"("Image":null,"Username":"marie","avatar":null,"Password":"secret","Email":null,"Validate":0,"error":null})");
  auto refused = Record::Read<UserError>(R"({"Email":["taken"]})");
  EXPECT_TRUE(refused && refused->Password.empty() && refused->Email.size() == 1);
}

TEST(Records, AQuestionNamesOneThingAndLeavesTheRestOpen) {
  EXPECT_EQ(Record::Write(ModelsCategory{.Id = "3"}), R"({"Id":"3","Nom":null,"Image":null})");
  Json question = Record::ToTree(EnvironementObject{.Id = "3"});
  // The size is taken first, because [] on a tree adds a missing key as null and would change the
  // count.
  EXPECT_EQ(question.size(), 10u);
  EXPECT_TRUE(question["nom"].is_null() && question["OBJFile"].is_null());
  EXPECT_EQ(Record::Write(TPAnimation{.SceneId = "7"}),
            R"({"SceneId":"7","objectid":null,"objecttype":null,"animations":[]})");
}

TEST(Records, APlacedModelGoesBackIntoTheCatalogue) {
  ElementsEnvironnement placed;
  placed.Id = "own";
  // The catalogue's Id comes from idElement, not from the placed thing's own Id. Likewise
  // idCategorie becomes Categorie, and Categorie becomes NomCategorie.
  placed.idElement = "12";
  placed.idCategorie = "3";
  placed.Categorie = "Chairs";
  placed.Nom = "Stool";
  EnvironementObject model;
  model.CopyFromElementEnv(placed);
  EXPECT_EQ(Record::Write(model),
            R"({"Id":"12","nom":"Stool","Folder":null,"MTLFile":null,"OBJFile":null,"Type":null,"Categorie":"3",)"
            R"("NomCategorie":"Chairs","is3dModel":"1","Image":null})");
}

TEST(Records, APlaceIsNeverFlat) {
  // A decimal comma is understood, so "2,5" is 2.5. Zero and text that is no number both give 1.
  SceneEnvironementResult place{.rotationX = "90", .scaleX = "2,5", .scaleY = "0", .scaleZ = "wide"};
  EXPECT_EQ(place.Scale(), (Vector3{2.5f, 1, 1}));
  // A quarter turn about x takes +z to -y; the tolerance absorbs float rounding.
  EXPECT_NEAR((place.Rotation() * Vector3{0, 0, 1}).y, -1, 1e-5f);
}

}  // namespace
