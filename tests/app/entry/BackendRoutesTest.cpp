/*
 * Takes a newly registered person through the backend's routes with the client's own record types,
 * to show that what one route stores another gives back. SetUp signs the person up and puts the
 * token into UserData, where later requests find it. Get, Post and Upload start a request and hand
 * it to Read, which waits, notes failures with the route and unwraps the record. The long test
 * builds on itself: ids from earlier replies go into later requests, so its steps can't change
 * places freely.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/Login.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Animations.h"
#include "app/backend/records/Catalogue.h"
#include "app/backend/records/Spaces.h"
#include "app/backend/session/UserData.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"

namespace {

// Somebody who makes a space through the client, with its records, and reads it again.
struct BackendRoutes : testing::Test {
  MoodyService service;
  Stage stage{StartQuelt};
  std::string person;

  // The ASSERT ends SetUp if no answer comes, and the test body is then skipped. Without a user in
  // the answer the lines below have nothing to read, so every test here depends on this sign-up.
  void SetUp() override {
    User user{.Nom = "Vogel", .Prenom = "Lena", .Username = "lena", .Password = "secret", .Email = "lena@example.org"};
    Task<Login> login = Login::Ask("/users/register", user);
    ASSERT_TRUE(SmallWeb::Until(stage, [&] { return login.Done(); }));
    UserData::Instance->token = login.Result().user->token.value();
    person = login.Result().user->Id.value();
  }
  // Where every request ends up. A failed one is noted with its route and reason, and the caller
  // gets a default record, so the test can go on. The route serves the messages only; the request
  // has already been started.
  template <class R>
  R Read(const std::string& route, Task<Reading<R>> answer) {
    EXPECT_TRUE(SmallWeb::Until(stage, [&] { return answer.Done(); })) << route;
    Reading<R> read = answer.Result();
    EXPECT_TRUE(read) << route << ": " << read.why;
    return std::move(read).OrDefault();
  }
  template <class R>
  R Get(const std::string& route) {
    return Read(route, QueltCreatorApi::Get<R>(route));
  }
  template <class R, class Q>
  R Post(const std::string& route, const Q& record) {
    return Read(route, QueltCreatorApi::Post<R>(route, record));
  }
  template <class R, class Q>
  R Upload(const std::string& route, const Q& record, std::vector<WebRequest::Part> files) {
    // The record always goes first, under the name "json", before any files. Callers pass only the
    // files, and with none the list holds just the record.
    files.insert(files.begin(), {"json", Record::Write(record), "", ""});
    return Read(route, QueltCreatorApi::As<R>(QueltCreatorApi::Upload({.route = route, .parts = std::move(files)})));
  }
};

}  // namespace

TEST_F(BackendRoutes, ASpaceIsMadeFurnishedReadAndTakenAway) {
  const WebRequest::Part picture{"image", "a picture", "cover.png", "image/png"};
  TPCreation making{.Type = "VR", .Titre = "Harbour", .Tags = std::vector<std::string>{"ships", "sea"}, .See = 1};
  auto space = Upload<TPCreationResult>("/tps/add", making, {picture});
  ASSERT_TRUE(space.Success);
  making.Id = space.id;
  // The same record is sent again, now with the id the backend gave, so it changes the space
  // rather than adding one. No picture goes along, and the check on Image below shows that the
  // first one stays.
  making.Titre = "Old harbour";
  EXPECT_TRUE(Upload<TPCreationResult>("/tps/Edit", making, {}).Success);
  auto own = Get<SimpleTPTemplate>("/tps/getAll/" + person);
  ASSERT_TRUE(own.Good() && own.data->size() == 1);
  EXPECT_EQ(own.data->front().Titre, "Old harbour");
  EXPECT_TRUE(own.data->front().Image.ends_with("/cover.png")) << own.data->front().Image;
  EXPECT_EQ(Post<TpListPage>("/tps/list", TpListQuery{1, 24, "harbour"}).pagination->totalItems, 1);
  // The results of these three are dropped: Read already checks that the answer arrives and fits
  // the record type.
  Get<std::vector<TPCategory>>("/scenes/categories");
  Post<std::vector<SceneEnvironementResult>>("/UnityEnvironments/getAll", std::string());
  Post<Json>("/spaces/getAll", std::string());

  std::string scene =
      Upload<TPCreationResult>("/scenes/add", SceneCreation{.idTp = space.id, .Titre = "Quay"}, {picture}).id;
  auto scenes = Post<TPSceneTemplate>("/scenes/getAll", TPScene{.Id = space.id});
  ASSERT_TRUE(scenes.Good() && scenes.data->size() == 1);
  EXPECT_EQ(scenes.data->front().Id, scene);
  TP question;
  question.Id = scene;
  // Asked with the scene's id, the answer carries the title of the space around it, in its edited
  // form.
  EXPECT_EQ(Post<TPTemplateMinified>("/scenes/details_mini", question).data->TitreTp, "Old harbour");

  TP furnished = question;
  // A reference into furnished, so the fields set below are part of what saveObjects sends.
  TPDocument& crate = furnished.Documents.emplace_back();
  crate.Id = "0";
  crate.Titre = "Crate";
  crate.Added = "1";
  // The number by which later requests name this object: the synchron query and the animation's
  // objectid both repeat it.
  crate.randomNumber = "12345678";
  crate.properties = R"({"a":1})";
  EXPECT_TRUE(Post<TPTemplate>("/scenes/saveObjects", furnished).Good());
  auto details = Post<TPTemplate>("/scenes/detailsScene/" + scene, TPPaginatedRequest{.Id = scene});
  ASSERT_TRUE(details.Good() && details.data->Documents.size() == 1);
  // The properties are JSON inside a string and have to come back character for character.
  EXPECT_EQ(details.data->Documents[0].properties, crate.properties);
  EXPECT_FALSE(details.data->pagination->hasNext);
  EXPECT_TRUE(
      Post<std::vector<SynchroIo>>("/objects/synchron", SynchroiotPost{space.id, scene, "12345678", "DOC"}).empty());

  TPAnimation opens{
      .SceneId = scene, .objectid = "12345678", .objecttype = "DOC", .animations = {{{"animationName", "Open"}}}};
  EXPECT_TRUE(Post<TPAnimationResult>("/animations/save", std::vector{opens}).success);
  EXPECT_EQ(Post<std::vector<TPAnimation>>("/animations/get2", TPAnimation{.SceneId = scene})[0].animations,
            opens.animations);

  TPDocumentsPost about{scene, "map", "description", "IMG", "1"};
  auto map = Upload<TPDocumentsPostResult>("/documents/add", about, {{"file", "a map", "map.png", "image/png"}});
  ASSERT_TRUE(map.success);
  auto media = Post<std::vector<TPDocumentsGetResult>>("/documents/getAll", TPDocumentsGet{scene});
  ASSERT_EQ(media.size(), 1u);
  EXPECT_EQ(media[0].fichier, map.fichier);
  // The file added through /documents/add must also show among the scene's resources, not only in
  // the list of documents.
  EXPECT_EQ(Post<TPTemplate>("/scenes/ressources", question).data->Documents[0].Titre, "map");
  ApiDone gone = Post<ApiDone>("/documents/delete", TPDocumentsGet{map.id});
  EXPECT_FALSE(ApiDone::Refused(&gone));
  EXPECT_TRUE(Post<std::vector<TPDocumentsGetResult>>("/documents/getAll", TPDocumentsGet{scene}).empty());

  // The scene goes before the space that holds it, while both ids are still valid.
  EXPECT_TRUE(Post<TPSceneTemplate>("/scenes/Delete", ModelsCategory{.Id = scene}).success);
  EXPECT_TRUE(Post<TPSceneTemplate>("/tps/Delete", ModelsCategory{.Id = space.id}).success);
  EXPECT_TRUE(Get<SimpleTPTemplate>("/tps/getAll/" + person).data->empty());
}

// The edit answers with the record it was sent plus a success field. The second sign-in matters:
// it reads the account anew from the backend, so the 1 can't come from anything held on this side.
// The tour that wasn't reported stays unset.
TEST_F(BackendRoutes, AToursEndIsKeptWithTheAccount) {
  EXPECT_EQ(Post<Json>("/tutorials/edit", std::map<std::string, int>{{"tutorial_vr", 1}}),
            Json({{"tutorial_vr", 1}, {"success", true}}));
  Task<Login> login = Login::Ask("/users/connect", User{.Username = "lena", .Password = "secret"});
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return login.Done(); }));
  EXPECT_EQ(login.Result().user->tutorial_vr, 1);
  EXPECT_FALSE(login.Result().user->tutorial_pc);
}
