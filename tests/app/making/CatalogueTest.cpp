// What everybody may place: how it is sorted, found and put into a space.
#include <gmock/gmock.h>

#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/making/catalogue/CatalogueActions.h"
#include "app/making/catalogue/CategoryGallery.h"
#include "app/making/catalogue/ModelUpload.h"
#include "app/making/catalogue/PrefabSpawningObject.h"
#include "app/making/catalogue/QueltCatalogueTabs.h"
#include "app/making/catalogue/QueltEnvironmentPlacing.h"
#include "app/making/catalogue/QueltLibraryPage.h"
#include "app/making/catalogue/QueltMediaCard.h"
#include "app/making/editing/EditActions.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/preview/QueltModelPreview.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/surroundings/QueltSurround.h"
#include "base/AlongGround.h"
#include "base/data/Files.h"
#include "base/data/Settings.h"
#include "engine/files/Pixels.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/RoomsTest.h"
#include "tests/support/app/SignedIn.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;
using Quelt::Library::QueltObjectLibrary;
using Family = QueltObjectLibrary::Family;
using testing::ElementsAre;

namespace {

// Makes an item as the catalogue would list it, without a store. The ending of its file address is
// reserved and leads nowhere, so no real file can be fetched. A name for the category is needed
// just where the list of categories lacks it.
Own<QueltObjectLibrary::Item> Thing(const std::string& name, const std::string& category,
                                    const std::string& categoryName = {}) {
  auto item = Make<QueltObjectLibrary::Item>();
  item->record.nom = name;
  item->record.Categorie = category;
  item->record.OBJFile = "https://files.invalid/" + name + ".glb";
  item->categoryName = categoryName;
  return item;
}

// A parent of 0 means the top level. Most categories share position 9, which leaves their order to
// their names.
Json Category(int id, const char* name, int parent = 0, int position = 9) {
  return {{"Id", id}, {"Nom", name}, {"Type", "3d"}, {"ParentId", parent}, {"Position", position}};
}

// Writes one line for each category, with a dash for every level of depth, the name and the number
// of things: "-Seats 1" lies one level down and holds one thing.
std::vector<std::string> Tree(const QueltObjectLibrary::Store& store) {
  std::vector<std::string> lines;
  for (const auto* one : store.Categories())
    lines.push_back(std::string(static_cast<size_t>(one->depth), '-') + one->name + " " + std::to_string(one->count));
  return lines;
}

struct CatalogueSharingTest : RoomsTest {};

TEST_F(CatalogueSharingTest, EndsForWhoeverMayRemoveAThing) {
  SignIn("mila");
  const auto item = Thing("Chair", "1");
  item->record.Id = "987654";
  // Looks for an entry marked as dangerous in the menu, whatever its words are.
  const auto offers = [&] {
    return std::ranges::any_of(CatalogueActions::Menu(item, nullptr), &QueltContextMenu::Item::Danger);
  };
  // Being signed in is not enough. The item itself must say that this person may remove it.
  EXPECT_FALSE(offers());
  item->mayRemove = true;
  EXPECT_TRUE(offers());
  // Stays open until the question is confirmed, so it is started here and awaited after the click.
  const Task<> ends = CatalogueActions::EndSharing(item);
  stage.Run(0.5);
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_TRUE(Until([&] { return ends.Done(); }, 5));
}

// A large one takes minutes.
TEST(CatalogueUpload, GoesOnWhileItsWindowIsClosed) {
  // Whoever holds this keeps the upload's answer back, so the test decides when it arrives.
  std::mutex gate;
  // Atomic, as the web's handler reads it while the test sets it.
  std::atomic<bool> well = false;
  SmallWeb web([&](const HttpRequest& request) -> HttpResponse {
    // Answered before the lock is asked for, so the window gets its lists even while an upload is
    // held back.
    if (request.path.ends_with("/config"))
      return {.body = R"({"categorie":[{"id":"1","categorie":"Seats"}],"license":[{"value":"1","text":"Free"}],)"
                      R"("download":[{"value":"1","text":"All"}]})"};
    std::lock_guard wait(gate);
    return {.body = well ? R"({"success":true})" : R"({"success":false})"};
  });
  Online::Use({web.Link("")});
  Stage stage{StartQuelt};
  // Stands in for signing in, as this small web has no accounts.
  UserData::Instance->id = UserData::Instance->token = "7";
  const std::string folder = Files::Temporary() + "/upload-test";
  Files::Write(folder + "/chair.glb", "glTF");
  Files::Write(folder + "/chair.png", "picture");
  // The picker is opened once at this folder and left again, so that it shows the folder when the
  // window asks for a file.
  QueltFilePicker::ChooseFile({}, {}, folder);
  stage.Press(Key::Escape);
  int shared = 0;
  const auto open = [&] {
    // The callback counts what was shared, which shows later that it ran even with the window
    // closed.
    ModelUpload::Open([&] { ++shared; });
    stage.Run(0.4);
  };
  // Finds a button by the words on it and fails by name if there is none.
  const auto press = [&](std::string_view words) {
    for (QueltButton* button : stage.Find("QueltModelUpload").AllBelow<QueltButton>()) {
      if (button->label && button->label->text() == words) return stage.Click(button->node());
    }
    ADD_FAILURE() << words;
  };
  open();
  // The categories come over the web, so the window may open before they are there.
  ASSERT_TRUE(SmallWeb::Until(stage, [&] {
    return std::ranges::any_of(stage.Find("QueltModelUpload").AllBelow<Label>(false),
                               [](const Label* label) { return label->text() == "Seats"; });
  })) << "one can choose a category";
  for (const char* file : {"chair.glb", "chair.png"}) {
    press("Choose a file");
    stage.Run(0.4);
    for (Label* label : stage.Find("FileDialog").AllBelow<Label>(false)) {
      if (label->text() == file) stage.Click(label->node().Above<QueltButton>()->node());
    }
    stage.Click("FileDialog/Card/Foot/Confirm");
    stage.Run(0.4);
  }
  // Every text field gets the same words, so none that must be filled in stays empty.
  for (TextField* field : stage.Find("QueltModelUpload").AllBelow<TextField>()) field->SetText("A chair");
  stage.Click("QueltModelUpload/Card/Head/Close");
  stage.Run(0.4);
  open();  // all of it is still there
  // Holds the answer back, shares, and waits until the request has reached the web. The window is
  // then closed while the upload is still on its way, and the answer is let go as this returns.
  // The web must count a request before it answers, or the wait would not end.
  const auto send = [&] {
    std::lock_guard hold(gate);
    const int before = web.Asked("POST /API/v1/modele3ds/add");
    press("Share");
    ASSERT_TRUE(SmallWeb::Until(stage, [&] { return web.Asked("POST /API/v1/modele3ds/add") > before; }));
    stage.Click("QueltModelUpload/Card/Head/Close");
    // Closing just switches the canvas off. The node stays, and with it what was filled in.
    EXPECT_FALSE(stage.Find("QueltModelUpload").Get<Canvas>()->enabled());
  };
  const auto told = [&] { return SmallWeb::Until(stage, [&] { return stage.Has("Toast"); }); };
  send();
  EXPECT_TRUE(told());
  // The failure was told by a toast, and nothing was reported as shared.
  EXPECT_EQ(shared, 0);
  // The old toast must go, or the next wait would take it for the new one.
  QueltToasts::DismissAll();
  stage.Run(1);
  well = true;
  open();  // with all that was filled in
  send();
  EXPECT_TRUE(told());
  // One success and one failure: the callback ran for the success alone, with the window closed.
  EXPECT_EQ(shared, 1);
}

TEST(CatalogueTree, HoldsWhatHasThingsInTheOrderOfTheBackend) {
  Stage stage;
  auto store = Make<QueltObjectLibrary::Store>(Family::Models);
  // Besides plain ones there are a category without things, one that is its own parent, two that
  // are each other's parent, and a page of its own with a child. Sorting must come to an end with
  // all of them.
  const Json categories{Category(1, "Furniture"), Category(2, "Seats", 1),       Category(3, "empty", 1),
                        Category(4, "Animals"),   Category(5, "First", 0, 1),    Category(6, "own parent", 6),
                        Category(7, "a", 8),      Category(8, "goes around", 7), Category(9, "queltenvironements"),
                        Category(10, "Halls", 9)};
  // "stray" names category 77, which the list above lacks, so its own category name has to do.
  store->Settle({Thing("stool", "2"), Thing("cat", "4"), Thing("table", "1"), Thing("one", "5"), Thing("self", "6"),
                 Thing("round", "7"), Thing("stray", "77", "Strays"), Thing("hall", "10")},
                categories);
  // "First" leads by its position of 1, the rest follow by name in any case. Furniture counts 2,
  // its table and the stool below it in Seats. What has no things is left out, and those whose
  // parents run in a circle stand at the top level.
  EXPECT_THAT(Tree(*store),
              ElementsAre("First 1", "a 1", "Animals 1", "Furniture 2", "-Seats 1", "own parent 1", "Strays 1"));
  // Eight were given. The hall is missing, since its category lies below the environments.
  EXPECT_EQ(store->All()->size(), 7u);  // without what has a page of its own
  // Picking Furniture also means Seats. The empty category 3 is not among them.
  EXPECT_THAT(store->Find("1")->ids, ElementsAre("1", "2"));
}

TEST(CatalogueTabs, AreAllReadAndReachedInASmallWindow) {
  Stage stage{StartQuelt};
  // The high number puts the tab at the end, where a narrow window would cut it off first.
  QueltCatalogueTabs::Add({"Last", "lab.catalogue", 1000, Action<Node&>([](Node&) {})});
  Settings::SetText(QueltCatalogueTabs::Pref, "Last");  // as one left it
  Box& page = QueltUIFactory::Rect(MakeOverlay("Window", 1).node(), "Page");
  // Narrower than a usual window, so the tabs have to share little room.
  page.SetSize({900, 600});
  QueltCatalogueTabs::Build(page.node());
  stage.Run(0.3);
  for (const QueltButton* tab : stage.Find("SubMenu").AllBelow<QueltButton>())
    EXPECT_GE(tab->node().Get<Box>()->width(), tab->label->Preferred().x) << tab->node().name;
  // The remembered tab must not be the only way to it: its button has to be within reach.
  stage.Click("SubMenu/Last");
}

TEST(CataloguePage, GoesOnWhenTheCatalogueWasReadAgain) {
  Stage stage{StartQuelt};
  // Gives the same two things at each call, with Seats below Furniture.
  auto read = [] {
    QueltObjectLibrary::Of(Family::Models)
        .Settle({Thing("table", "1"), Thing("stool", "2")}, {Category(1, "Furniture"), Category(2, "Seats", 1)});
  };
  read();
  auto& page = QueltLibraryPage::Make(MakeOverlay("Window", 1).node(), Family::Models);
  auto rows = [&] {
    return std::ranges::count(page.node().AllBelow<Button>(false), "Category",
                              [](const Button* row) { return row->node().name; });
  };
  EXPECT_EQ(rows(), 2);  // all, and furniture
  // The page was built from the first reading. It must cope when the store is emptied and filled
  // behind its back.
  QueltObjectLibrary::Forget();
  read();
  page.Picked("1");
  // Picking Furniture opens it, which adds the row for Seats.
  EXPECT_EQ(rows(), 3);
}

TEST(CataloguePage, LeadsBackToEverythingWhereNothingWasFound) {
  Stage stage{StartQuelt};
  QueltObjectLibrary::Of(Family::Models)
      .Settle({Thing("table", "1"), Thing("stool", "2")}, {Category(1, "Furniture"), Category(2, "Seats")});
  auto& page = QueltLibraryPage::Make(MakeOverlay("Window", 1).node(), Family::Models);
  // The table is in category 1, so looking for it in category 2 finds nothing.
  page.Picked("2");
  page.Typed("table");
  EXPECT_EQ(page.Showing().size(), 0);
  stage.Run(0.3);
  stage.Click("Empty/WayOut");
  // Both things are back, so the way out has dropped the category and the typed words. Had either
  // stayed, just one would show.
  EXPECT_EQ(page.Showing().size(), 2);
  EXPECT_FALSE(stage.Find("Empty").shown());
}

TEST(CataloguePage, SaysWhyThereAreNoCategoriesAndTriesAgain) {
  Stage stage{StartQuelt};  // without a service
  CategoryGallery::Build(MakeOverlay("Window", 1).node());
  // Waits for the words in the empty place, as the attempt to load fails only after a while.
  const auto says = [&](const char* key) {
    return SmallWeb::Until(stage, [&] { return stage.Find("Empty/Label").Get<Label>()->text() == QueltLoc::Get(key); });
  };
  ASSERT_TRUE(says("models.library.failed"));
  stage.Run(0.3);
  // Put into the store by hand, as there is still no service. Pressing the button must then find
  // it and hide the message.
  QueltObjectLibrary::Of(Family::Models).Settle({Thing("table", "1")}, {Category(1, "Furniture")});
  stage.Click("Empty/WayOut");
  EXPECT_TRUE(SmallWeb::Until(stage, [&] { return !stage.Find("Empty").shown(); }));
}

struct CatalogueSpacesTest : SignedIn {};

TEST_F(CatalogueSpacesTest, ThatCouldNotBeReadAreReadTheNextTime) {
  // Loads once and returns the problem, which is empty when all went well. The optional keeps an
  // answer without a problem apart from no answer at all.
  const auto why = [&] {
    std::optional<std::string> answer;
    QueltObjectLibrary::LoadEnvironments([&](const std::string& problem) { answer = problem; });
    EXPECT_TRUE(Until([&] { return answer.has_value(); }, 60));
    return answer.value_or("no answer");
  };
  service.When("/objects/categories", MoodyService::Broken);
  EXPECT_NE(why(), "");
  // The failure before must not be remembered as a finished load, or this second call would not
  // ask again.
  service.When("/objects/categories", MoodyService::Well);
  EXPECT_EQ(why(), "");
}

TEST(CatalogueWords, AreFoundWithoutAccentsAndInAnyCase) {
  QueltObjectLibrary::Item item;
  item.record.nom = "Café table";
  item.description = "For four";
  item.categoryName = "Seats";
  // Needed after the fields are set, as the search goes by what is prepared here.
  item.Index();
  // Blanks at the ends do not count, and typing nothing finds everything. Inside, two blanks are
  // not one, so "cafe  table" fails. "tablefor" fails as well, since the end of the name and the
  // start of the description are not run together.
  for (auto [typed, found] : {std::pair("CAFE t", true),
                              {"  four ", true},
                              {"seats", true},
                              {"", true},
                              {"   ", true},
                              {"cafe  table", false},
                              {"tablefor", false}})
    EXPECT_EQ(QueltObjectLibrary::Matches(item, QueltObjectLibrary::Wanted(typed)), found) << typed;
}

TEST(CatalogueCard, SaysHowLongASoundIs) {
  // Below a minute there is a decimal where one is needed, and from there on minutes and seconds.
  // Halves go to the even second: 125.5 becomes 126, so 2:06, but 124.5 becomes 124, so 2:04.
  for (auto [seconds, text] :
       {std::pair(2.5f, "2.5 s"), {12.0f, "12 s"}, {60.4f, "1:00"}, {125.5f, "2:06"}, {124.5f, "2:04"}})
    EXPECT_EQ(QueltMediaCard::Length(seconds), text);
}

TEST(CatalogueCard, AsksAgainForAPictureThatWasOnItsWayWhenItWasHidden) {
  // Holds the picture back until the page has been hidden.
  std::mutex gate;
  SmallWeb web([&](const HttpRequest&) -> HttpResponse {
    std::lock_guard wait(gate);
    // A real picture, since the card has to be able to decode it.
    const std::vector<uint8_t> file = Pixels(8, 8).EncodePng();
    return {.type = "image/png", .body = {file.begin(), file.end()}};
  });
  Stage stage{StartQuelt};
  Node& page = MakeOverlay("Window", 1).node();
  auto& card = *QueltMediaCard::Build(page, true).Get<QueltMediaCard>();
  const auto table = Thing("table", "1");
  table->record.Image = web.Link("/table.png");
  {
    std::lock_guard hold(gate);
    card.Show(table);
    // The request must be out before the page is hidden, or this would merely test a card that had
    // not asked yet.
    ASSERT_TRUE(SmallWeb::Until(stage, [&] { return web.Asked("GET /table.png") == 1; }));
    page.SetActive(false);
    stage.Frame();
  }
  // The lock is free by now, so the picture can come. The card must end up showing it, although it
  // was hidden when the request was under way.
  page.SetActive(true);
  EXPECT_TRUE(SmallWeb::Until(stage, [&] { return card.node().Get<QueltCardView>()->picture->node().active(); }));
}

// The whole way: from the window to things that stand in the space for everybody.
TEST(Catalogue, ThingsOfAllSortsArePlaced) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  // What the space held before; everything beyond this number is removed at the end.
  const size_t own = RuntimeMadeObject::All->size();
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  QueltModelBrowser::Open("QueltCatalogue");
  // Loads the family's store and waits for it, then picks the item with this very name.
  auto find = [&](Family family, std::string_view name) {
    auto& store = QueltObjectLibrary::Of(family);
    store.Load();
    EXPECT_TRUE(mila.Until([&] { return bool(store.All()); }));
    auto found = std::ranges::find(*store.All(), name, [](const auto& item) { return item->Name(); });
    EXPECT_NE(found, store.All()->end()) << name;
    return *found;
  };
  // Waits until the placing is through while the person accepts what they are asked on the way. A
  // thing counts as placed once it has its record.
  auto place = [&](const CatalogueActions::Item& item, CatalogueActions::Way way = CatalogueActions::Way::Usual) {
    auto placing = CatalogueActions::Place(item, way);
    EXPECT_TRUE(mila.Accept([&] { return placing.Done(); }));
    EXPECT_TRUE(placing.Result() && placing.Result()->objectData) << item->Name();
    return placing.Result().Get();
  };

  // A model is looked at first, and placed from there in the size in which it was made.
  const auto trophy = find(Family::Models, "Trophy");
  // Pressing a model opens its preview and does not place it yet.
  CatalogueActions::Press(trophy, nullptr);
  ASSERT_TRUE(mila.Accept([] { return bool(QueltModelPreview::live); }));
  QueltModelPreview::Close();
  RuntimeMadeObject* made = place(trophy);
  ASSERT_TRUE(made);
  EXPECT_FALSE(QueltModelBrowser::IsOpen());
  // Placing also puts the thing into the toolbox, from where the hall is taken again further down.
  EXPECT_TRUE(CatalogueActions::OnShelf(trophy->File()));
  // The file may still be loading, so the height is measured until it fits: 0.48, give or take
  // 0.03.
  EXPECT_TRUE(mila.Until([&] {
    auto box = EditBounds::TryMeasureWorld(made->node());
    return box && std::abs(box->size().y - 0.48f) < 0.03f;
  }));

  made = place(find(Family::Sounds, "Rain"));
  ASSERT_TRUE(made);
  // A sound placed in the space is heard from where it stands.
  EXPECT_TRUE(QueltElementProps::Read(made->objectData->RecordProps()).spatial);
  made = place(find(Family::Panoramas, "Valley at night"), CatalogueActions::Way::Sky);
  ASSERT_TRUE(made);
  EXPECT_TRUE(QueltElementProps::Read(made->objectData->RecordProps()).IsSky());
  mila.Run(1);
  // Another one takes its place, and one undo brings it back.
  const std::string night = made->objectApiID;
  ASSERT_TRUE(place(find(Family::Panoramas, "Valley by day"), CatalogueActions::Way::Sky));
  mila.Run(1);
  // Placing the second sky did two things, removing the old and adding the new. One undo must
  // reverse both, so a single sky is left and has the first one's id.
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(mila.Until(
      [&] {
        const auto skies = QueltSurround::Skies();
        return skies.size() == 1 && skies[0]->element()->objectApiID == night;
      },
      10));

  // An effect is looked at first, too, and placed from there.
  QueltModelBrowser::Open("QueltCatalogue");
  mila.Run(0.5);
  mila.stage.Click("SubMenu/Effects");
  // Looked up anew at each call, as the page may have replaced its cards in the meantime.
  const auto card = [] { return Scenes::Active().top().Below<PrefabSpawningObject>(false); };
  ASSERT_TRUE(mila.Until([&] { return card() && card()->LocalState() == PrefabSpawningObject::Here; }));
  mila.Run(0.5);
  mila.stage.Click(card()->node());
  ASSERT_TRUE(mila.Until([] { return bool(QueltModelPreview::live); }));
  mila.Run(0.5);
  mila.stage.Click(*QueltModelPreview::live->node().Find("Act"));
  // Found by its type, as the effect was placed by a click and no pointer to it came back.
  EXPECT_TRUE(mila.Until([] {
    return std::ranges::any_of(*RuntimeMadeObject::All, [](const auto& one) { return one->mytype == "myeffect"; });
  }));

  // One stands at the door of an environment, on its floor.
  bool read = false;
  // The callback comes when reading is over, even with a problem, so the list is checked
  // separately below.
  QueltObjectLibrary::LoadEnvironments(Action<const std::string&>([&](const std::string&) { read = true; }));
  ASSERT_TRUE(mila.Until([&] { return read; }));
  ASSERT_FALSE(QueltObjectLibrary::Environments()->empty());
  const auto hall = QueltObjectLibrary::Environments()->front();
  EXPECT_TRUE(QueltObjectLibrary::IsEnvironment(hall->record));
  QueltModelBrowser::Open("QueltCatalogue");
  CatalogueActions::Press(hall, nullptr);
  ASSERT_TRUE(mila.Accept([] { return bool(QueltModelPreview::live); }));
  QueltModelPreview::Close();
  // Kept to see two things: the person is lifted with the environment, by more than half of Lift,
  // while the camera stays within 0.5 of the old place on the ground.
  const Vector3 before = PlayerNetworkSetup::Instance->node().position();
  made = place(hall);
  ASSERT_TRUE(made);
  EXPECT_TRUE(mila.Until([&] {
    return PlayerNetworkSetup::Instance->node().position().y > before.y + QueltEnvironmentPlacing::Lift / 2;
  }));
  EXPECT_TRUE(mila.Until([&] { return FlatDistance(Camera::Main()->node().position(), before) < 0.5f; }, 5))
      << "who flies sees it from inside";

  // From its tile in the toolbox it comes to the same place.
  const auto& tiles = ToolsGenerator::Instance->ObjectsInSpawnlist;
  // The tile came into the toolbox when the hall was first placed, and is known by the same file.
  const auto tile = std::ranges::find(tiles, hall->File(), &ToolBoxBTN::link);
  ASSERT_NE(tile, tiles.end());
  const Vector3 first = made->node().position();
  auto again = TileSpawner::Place(*tile);
  ASSERT_TRUE(mila.Until([&] { return again.Done(); }));
  ASSERT_TRUE(again.Result());
  const Vector3 second = again.Result()->node().position();
  // Compared along the ground alone; the height may differ.
  EXPECT_NEAR(std::hypot(second.x - first.x, second.z - first.z), 0, 0.05f);
  mila.Run(1);
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(mila.Until([&] { return !again.Result(); }, 10)) << "as one step";

  // Also when it is dragged somewhere.
  const size_t count = RuntimeMadeObject::All->size();
  // Dropped away from the middle of the screen. An environment must pay no heed to that and go
  // where the first one went.
  mila.AddThing(hall->Name(), Screen::Size() * Vector2{0.6f, 0.4f});
  ASSERT_TRUE(mila.Until([&] { return RuntimeMadeObject::All->size() > count; }));
  // New things join the end of the list, so the last is the one just dropped.
  const Vector3 third = RuntimeMadeObject::All->back()->node().position();
  EXPECT_NEAR(std::hypot(third.x - first.x, third.z - first.z), 0, 0.05f);

  // Other tests come to this space as well.
  const auto& all = RuntimeMadeObject::All.Get();
  // The things to delete are copied into a list of their own, because deleting shortens the one
  // they are in. The first ones belong to the space and stay.
  Quelt::Editing::EditActions::Delete(
      std::vector<Ref<RuntimeMadeObject>>(all.begin() + static_cast<ptrdiff_t>(own), all.end()));
  EXPECT_TRUE(mila.Until([&] { return all.size() == own; }));
}

}  // namespace
