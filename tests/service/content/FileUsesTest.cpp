#include "tests/service/Visitor.h"

namespace {

struct FileUsesTest : AdaAndBob {
  std::string Upload(const std::string& name = "a.png", const std::string& content = "a picture") {
    return backend.files.Keep(name, content);
  }
  bool Exists(const std::string& link) { return backend.files.Find(link.substr(strlen("quelt://here"))).has_value(); }
  // Clears now and a day later.
  void DayPasses() {
    // The first Clear notes the files that nothing names, with the time. Moving that time back by
    // 86400 seconds makes them a day old, and only then does the second Clear delete them. Without
    // the first there would be nothing to move.
    backend.fileUses.Clear();
    backend.storage.Write([](Database& database) { database.Run("UPDATE unusedFiles SET since = since - 86400"); });
    backend.fileUses.Clear();
  }
  static Json About(const std::string& link) { return {{"content", {{"picture", link}}}, {"baseVersion", 1}}; }
};

TEST_F(FileUsesTest, AFileStaysWhileAnyVersionNamesIt) {
  const std::string first = Upload(), second = Upload(), forgotten = Upload();
  const std::string id = TextOf(ada.Post("/Library/create/documents", About(first))["data"], "id");
  ada.Post("/Library/save/documents/" + id, About(second));
  backend.fileUses.Clear();
  EXPECT_TRUE(Exists(forgotten)) << "whoever uploads a file names it later";
  DayPasses();
  EXPECT_FALSE(Exists(forgotten));
  EXPECT_TRUE(Exists(first) && Exists(second)) << "somebody may have pinned the older version";

  // A duplicate takes over the current content alone. So "first", which only an older version of
  // ada's document names, goes with that document, while "second" lives on.
  const std::string copy = TextOf(bob.Post("/Library/duplicate/documents/" + id, Json::object())["data"], "id");
  ada.Post("/Library/delete/documents/" + id, Json::object());
  DayPasses();
  EXPECT_FALSE(Exists(first));
  EXPECT_TRUE(Exists(second)) << "it is in bob's copy";
  bob.Post("/Library/delete/documents/" + copy, Json::object());
  DayPasses();
  EXPECT_FALSE(Exists(second));
}

TEST_F(FileUsesTest, ScenesRoomsAndUploadedDocumentsNameFilesToo) {
  const std::string element = Upload(), page = Upload(), inRoom = Upload(), inTemplate = Upload();
  const std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
  const std::string scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
  const Json placed{{"randomNumber", "7"}, {"Fichier", element}, {"Added", "1"}};
  ada.Post("/scenes/saveObjects", {{"Id", scene}, {"Documents", {placed}}});
  ada.Post("/SceneScenarios", {{"sceneId", scene}, {"pageId", "p"}, {"pageName", "P"}, {"sound", page}});
  // Rooms report bare names: the 32 characters that follow /files/ in a link.
  backend.fileUses.others = [&] { return std::set<std::string>{inRoom.substr(strlen("quelt://here/files/"), 32)}; };
  // The link inside this file has escaped slashes and another host, and must be recognised all the
  // same. The template names just the file "whole", which in turn names inTemplate.
  const std::string whole = Upload("scene.json", "{\"picture\":\"https:\\/\\/elsewhere\\/files\\/" +
                                                     inTemplate.substr(strlen("quelt://here/files/")) + "\"}");
  const std::string id = TextOf(ada.Post("/Library/create/templates", About(whole))["data"], "id");
  DayPasses();
  for (const std::string& link : {element, page, inRoom, inTemplate, whole}) EXPECT_TRUE(Exists(link)) << link;

  ada.Post("/scenes/Delete", {{"Id", scene}});
  ada.Post("/Library/delete/templates/" + id, Json::object());
  // The room lets go of its file too; otherwise inRoom would stay for good.
  backend.fileUses.others = [] { return std::set<std::string>(); };
  DayPasses();
  DayPasses();  // what only a file named goes after it
  for (const std::string& link : {element, page, inRoom, inTemplate, whole}) EXPECT_FALSE(Exists(link)) << link;
}

}  // namespace
