/*
 * Saves a furnished space as a template, reads it back from the list and applies it, to see what a
 * space gets from it. What names an element of the template must name the new copy afterwards,
 * while a name that belongs elsewhere stays as it is. An adding that can't be completed must leave
 * the space as it was. The tests share a fixture whose level has one element that names another.
 */
#include <gtest/gtest.h>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltRecordCommands.h"
#include "app/making/templates/QueltSceneTemplates.h"
#include "app/making/templates/SceneTemplate.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

// A space with roles, and something in it that names a quiz and another element.
struct TemplatesTest : testing::Test {
  OwnSpace space{Level()};
  static TP Level() {
    TP level = ElementsTest::Level();
    TPTexte roles;
    roles.Text = "Roles";
    roles.randomNumber = "20000001";
    roles.PositionY = "-500";
    // at holds the randomNumber of the words below; the two must be kept equal, or the check of
    // what the copy names has nothing to follow.
    roles.properties = R"({"players":{"roles":["guide"]},"hint":{"quiz":"q_abcd1234","at":"20000002"}})";
    TPTexte words;
    words.Text = "Here";
    words.randomNumber = "20000002";
    level.Textes.push_back(roles);
    level.Textes.push_back(words);
    return level;
  }
  template <class T>
  T Done(Task<T> task) {
    EXPECT_TRUE(space.Until([&] { return task.Done(); }));
    return task.Result();
  }
  static std::vector<RuntimeMadeObject*> Named(std::string_view name) {
    std::vector<RuntimeMadeObject*> found;
    for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
      // For elements of another type the cast gives null, and they are passed over. One that is
      // being deleted can still be in the list, so it is left out as well.
      auto* words = dynamic_cast<TPTexte*>(element->objectData.get());
      if (words && words->Text == name && !element->beingDeleted) found.push_back(element);
    }
    return found;
  }
};

}  // namespace

TEST_F(TemplatesTest, AnotherSpaceBeginsFromItWithRolesAndScripts) {
  ASSERT_TRUE(space.Enter());
  const size_t before = RuntimeMadeObject::All->size();
  UnifiedBlock say = QueltFlowWriter::Block("objects_hide", {{"object", "20000002"}});
  ASSERT_TRUE(QueltFlowWriter::AddPage("Welcome", {QueltFlowWriter::WhenPageStarts({say})}, false));
  EXPECT_EQ(Done(QueltSceneTemplates::Save("First day", "For new colleagues", false)), "");
  const std::vector<QueltSceneTemplates::Saved> all = *Done(QueltSceneTemplates::List());
  ASSERT_EQ(all.size(), 1u);
  EXPECT_EQ(all[0].name + "|" + all[0].line, "First day|For new colleagues");
  EXPECT_TRUE(all[0].mine && !all[0].isPublic);

  // Here the roles are known already: only they don't come again.
  ASSERT_TRUE(Done(QueltSceneTemplates::Apply(all[0])));
  // Everything comes a second time but the element with the roles: of 5 elements there would be 9.
  EXPECT_EQ(RuntimeMadeObject::All->size(), 2 * before - 1);
  const std::vector<RuntimeMadeObject*> words = Named("Here");
  ASSERT_EQ(words.size(), 2u);
  EXPECT_NE(words[0]->objectApiID, words[1]->objectApiID);
  PageData* page = PageManager::Instance->GetPageByName("Welcome (2)");
  ASSERT_TRUE(page);
  const UnifiedBlock copy = PageManager::Instance->Document(page->Id)->Roots.at(0).Body.at(0).Statements.at(0);
  // New elements come after the old ones in the list, so words[1] is the copy, and the copied
  // block must name that one.
  EXPECT_EQ(copy.Find("object")->literal, words[1]->objectApiID);
  EXPECT_NE(copy.Guid, say.Guid);
  space.stage.Press(Key::LeftControl, Key::Z);
  EXPECT_TRUE(space.Until([&] { return RuntimeMadeObject::All->size() == before; }))
      << "all of it is one thing to undo";

  // Walks through a copy of the list, because deleting may change the list itself during the loop.
  for (RuntimeMadeObject* element : std::vector(*RuntimeMadeObject::All)) element->OnClickDelete();
  ASSERT_TRUE(space.Until([] { return Named("Here").empty() && Named("Roles").empty(); }));
  // Now the space has no roles of its own, so those of the template come along.
  ASSERT_TRUE(Done(QueltSceneTemplates::Apply(all[0])));
  ASSERT_EQ(Named("Roles").size(), 1u);
  const auto hint = QueltRecords::Read(*Named("Roles")[0], "hint");
  ASSERT_TRUE(hint && QueltRecords::Read(*Named("Roles")[0], "players"));
  EXPECT_EQ(TextOf(*hint, "at"), Named("Here").at(0)->objectApiID) << "what names another thing names the new one";
  EXPECT_EQ(TextOf(*hint, "quiz"), "q_abcd1234");
}

TEST_F(TemplatesTest, AnEmptySceneGetsItsSurroundingsToo) {
  space.service.AddWorld("studio");
  // Sets the surroundings at the service and not in the room, so it has to be done before the
  // Enter that is meant to show them.
  const auto become = [&](const char* place) {
    Done(QueltCreatorApi::Post("/scenes/edit", {{"Id", space.scene["Id"]}, {"environnementUnity", place}}));
  };
  become("studio");
  ASSERT_TRUE(space.Enter());
  ASSERT_EQ(SceneTemplate::Place(), "studio");
  const Vector3 place = Named("Here").at(0)->node().position();
  ASSERT_EQ(Done(QueltSceneTemplates::Save("First day", "", false)), "");
  ASSERT_TRUE(space.GoHome());
  become("");
  space.ForgetRooms();
  // With the old words gone, those found at the end can come from the template alone.
  space.Delete("20000002");
  ASSERT_TRUE(space.Enter());
  ASSERT_EQ(SceneTemplate::Place(), "");
  ASSERT_TRUE(Done(QueltSceneTemplates::Apply(Done(QueltSceneTemplates::List())->at(0))));
  const auto surroundings = [] {
    return std::ranges::count(*RuntimeMadeObject::All, true, &RuntimeMadeObject::isSceneEnvironment);
  };
  EXPECT_TRUE(space.Until([&] { return surroundings() == 1; }));
  EXPECT_EQ(Named("Here").at(0)->node().position(), place);
  EXPECT_EQ(space.Saved().environnementUnity.identifier, "studio");
}

TEST_F(TemplatesTest, NothingStaysOfOneThatCanNotBeAddedWhole) {
  ASSERT_TRUE(space.Enter());
  ASSERT_EQ(Done(QueltSceneTemplates::Save("First day", "", false)), "");
  const QueltSceneTemplates::Saved saved = Done(QueltSceneTemplates::List())->at(0);
  const size_t before = RuntimeMadeObject::All->size();
  // The service now answers the saving of objects with Full, so what the template has placed can't
  // be kept and must go until the old number is reached.
  space.service.When("/scenes/saveObjects", MoodyService::Full);
  EXPECT_FALSE(Done(QueltSceneTemplates::Apply(saved)));
  EXPECT_TRUE(space.Until([&] { return RuntimeMadeObject::All->size() == before; }));
}

TEST_F(TemplatesTest, OneMayLeaveWhileItIsAdded) {
  TP level = Level();
  // With 300 more signs the adding takes long enough to be left halfway: the test needs a moment
  // when some things are there and the task isn't done.
  for (int i = 0; i < 300; ++i) {
    TPTexte words;
    words.Text = "Sign";
    words.randomNumber = std::to_string(30000000 + i);
    level.Textes.push_back(words);
  }
  space.Save(level);
  ASSERT_TRUE(space.Enter());
  ASSERT_EQ(Done(QueltSceneTemplates::Save("First day", "", false)), "");
  const QueltSceneTemplates::Saved saved = Done(QueltSceneTemplates::List())->at(0);
  const size_t before = RuntimeMadeObject::All->size();
  // A fast device has placed all of it before the room is left: then it is the save that comes to nothing.
  space.service.When("/scenes/saveObjects", MoodyService::Full);
  const Task<bool> adding = QueltSceneTemplates::Apply(saved);
  ASSERT_TRUE(space.Until([&] { return RuntimeMadeObject::All->size() > before; }));
  ASSERT_FALSE(adding.Done());
  EXPECT_TRUE(space.GoHome());
  EXPECT_FALSE(Done(adding));
}
