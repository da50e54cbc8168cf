/*
 * The home screen is driven as a person would drive it, by clicks, keys and typing, and judged by
 * the cards, details and words it then shows. Tests on HomeTest fill a made-up web first, open the
 * home and wait for its list; those with a Visitor use a running service and go on into rooms and
 * back. The rest try single parts on a bare stage. Answers arrive while the stage runs, so a test
 * waits with Until for what should come, and waits a short, fixed time where nothing should.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/access/QueltApprovalCards.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/PersonMemory.h"
#include "app/backend/session/QueltModeName.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/UserData.h"
#include "app/home/lists/DetailLines.h"
#include "app/home/lists/HomeScene.h"
#include "app/home/lists/QueltListFilter.h"
#include "app/home/lists/QueltProfileMenu.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/QueltSuggestedRail.h"
#include "app/home/lists/QueltTpCard.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/home/lists/spaces/TPScenesLoader.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/LabelLinkHandler.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/room/MainSceneUI.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/HomeWeb.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

namespace {

// Holds a running program and the web it talks to. Spaces and scenes are added to web_ before
// Open, so that the first load finds them.
class HomeTest : public testing::Test {
 protected:
  // The members are made before this body runs, so the stage already exists when the window gets
  // its size.
  HomeTest() { Screen::Set({1920, 1080}); }
  Stage stage_{StartQuelt};
  HomeWeb web_;

  TPSLoader& Open() {
    web_.Open(stage_);
    // EXPECT and not ASSERT, because ASSERT returns without a value and cannot stand in a function
    // that returns a reference.
    EXPECT_TRUE(Until([] { return TPSLoader::Instance.Get() && !TPSLoader::Instance->Loading(); }));
    stage_.Run(0.3);
    return *TPSLoader::Instance.Get();
  }
  // The limit of 20 is for things that should happen. Tests for things that should not happen call
  // HomeWeb::Until with about 0.3, as they wait for the whole limit whenever they pass.
  bool Until(const std::function<bool()>& holds) { return HomeWeb::Until(stage_, holds, 20); }
  // Reads the cards in the order of the rows. Rows that are hidden or carry no cover card are left
  // out, so the size is the number of cards a person can find.
  std::vector<std::string> Titles(Node& content) {
    std::vector<std::string> titles;
    for (Node* row : content.children()) {
      auto* card = row->active() ? row->Get<Quelt::UI::QueltCoverCard>() : nullptr;
      if (card) titles.push_back(card->title->text());
    }
    return titles;
  }
  // Nothing runs between the two clicks, which keeps them close enough to count as one double
  // click.
  void DoubleClick(std::string_view name) {
    stage_.Click(name);
    stage_.Click(name);
  }
};

}  // namespace

TEST(HomeParts, InitialsAndModes) {
  using Quelt::UI::QueltModeName, Quelt::UI::QueltProfileMenu;
  // The first and the last word give the letters, so "paul" is passed over. Spaces, dots, dashes
  // and underscores all part words, and a name made of nothing else has no initials. "é" takes two
  // bytes in UTF-8, so cutting off one byte would break it.
  for (auto [name, initials] : {std::pair{"ada lovelace", "AL"},
                                {"jean-paul_sartre", "JS"},
                                {" ada ", "A"},
                                {" ._-", ""},
                                {"élan vital", "ÉV"}}) {
    EXPECT_EQ(QueltProfileMenu::Initials(name), initials) << name;
  }
  Stage stage(StartQuelt);
  // Neither capitals nor an added "Mode" matter for the known words. An unknown one such as "Quiz"
  // is shown as it came.
  for (auto [mode, words] : {std::pair{"LearningMode", "For learning"},
                             {"TRAINING", "For training"},
                             {"Assetment", "Ready-made space"},
                             {"Tutorial Mode", "Guided tour"},
                             {"Quiz", "Quiz"},
                             {"", ""}}) {
    EXPECT_EQ(QueltModeName::Describe(mode), words) << mode;
  }
}

TEST(HomeParts, AddressesInDescriptionsAreLinksAndNothingElseIsMarkup) {
  Stage stage(StartQuelt);
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>();
  Label& label = Quelt::UI::QueltUIFactory::Text(screen, "About", Quelt::UI::TextRole::Body);
  label.node().Add<LabelLinkHandler>();
  // The text brings its own size and link marks. Only the address may become a link, so the target
  // "17" must be missing from the links, and the size mark must remain as words to read.
  DetailLines::Line(&label, "", "<size=900>See https://quelt.example/first <link=\"17\">now</link>");
  EXPECT_EQ(label.layout().markup().links, std::vector<std::string>{"https://quelt.example/first"});
  EXPECT_NE(label.layout().markup().text.find("size=900>See"), std::string::npos);
  // An empty text hides its line instead of leaving a gap.
  DetailLines::Line(&label, "", "");
  EXPECT_FALSE(label.node().active());
  // A "<" followed by a space opens no tag, so the comparison survives while the paragraph marks
  // go.
  EXPECT_EQ(DetailLines::Plain("<p class='a'>If 5 < 7 and 8 > 3</p>"), "If 5 < 7 and 8 > 3");
}

TEST(HomeParts, CardsSayWhoMayFindAScene) {
  Stage stage(StartQuelt);
  Box& cover = Quelt::UI::QueltUIFactory::Rect(stage.Add("Screen"), "Cover");
  struct Case {
    const char* visibility;
    bool isProtected, asks;
    const char *owner, *others;
  };
  // Owners read how the scene is set, others only what concerns them: a password that this person
  // is not asked for stays unmentioned. "Private" stands alone even if there is a password too.
  for (const Case& one : {Case{"listed", false, false, "", ""},
                          {"listed", true, true, "Password", "Password"},
                          {"listed", true, false, "Password", ""},
                          {"unlisted", false, false, "Unlisted", ""},
                          {"unlisted", true, false, "Unlisted · Password", ""},
                          {"private", true, false, "Private", ""}}) {
    TPScene scene;
    scene.Visibility = one.visibility;
    scene.Protected = one.isProtected;
    scene.Secured = one.asks;
    for (bool owner : {true, false}) {
      // The same cover serves all cases, so each call has to clear the badge of the one before.
      // The second case in which nobody is asked shows it: "Password" for the owner, then nothing
      // for others.
      Quelt::Approval::QueltApprovalCards::SceneVisibility(&cover, &scene, owner);
      auto* words = cover.node().Below<Label>();
      EXPECT_EQ(words ? words->text() : "", owner ? one.owner : one.others) << one.visibility << owner;
    }
  }
}

TEST(HomeParts, CardsSayWhichScenesAreNotApproved) {
  Stage stage(StartQuelt);
  Box& cover = Quelt::UI::QueltUIFactory::Rect(stage.Add("Screen"), "Cover");
  struct Case {
    const char* status;
    std::optional<int> approved;
    const char* words;
  };
  // The status outweighs the number: "approved" with 0 has no badge, "rejected" with 1 has one.
  // The number decides only where the status is empty, and having neither counts as nothing to
  // say. An unknown status gets the plain words.
  for (const Case& one : {Case{"", {}, ""},
                          {"", 1, ""},
                          {"", 0, "Not public"},
                          {"approved", 0, ""},
                          {"draft", {}, "Not public"},
                          {"sent", {}, "Not public · In review"},
                          {"rejected", 1, "Not public · Declined"},
                          {"revoked", {}, "Not public · Withdrawn"},
                          {"paused", 1, "Not public"}}) {
    TPScene scene;
    scene.ApprovalStatus = one.status;
    scene.Approved = one.approved;
    // Twice, because a list may be drawn again and must not gather a second badge.
    for (int time = 0; time < 2; ++time) Quelt::Approval::QueltApprovalCards::SceneInList(&cover, scene);
    auto badges = cover.node().AllBelow<Label>();
    EXPECT_EQ(badges.size(), *one.words ? 1u : 0u) << one.status;
    EXPECT_EQ(badges.empty() ? "" : badges[0]->text(), one.words) << one.status;
  }
}

TEST_F(HomeTest, FromTheListIntoASpaceAndBack) {
  web_.AddSpace("Lab", "Nora", "board").Description = "Mix <b>two</b> things";
  web_.AddSpace("Garden", "Tom", "garden");
  web_.AddScene("Morning", "table");
  // Two private scenes differ only in whose they are. Below, "Draft" of person 7 is listed and
  // "Diary" of person 8 is not.
  TPScene& hidden = web_.AddScene("Diary", "nook");
  hidden.Visibility = "private";
  hidden.idUser = "8";
  TPScene& own = web_.AddScene("Draft", "nook");
  own.Visibility = "private";
  own.idUser = "7";
  TPSLoader& list = Open();
  EXPECT_EQ(Titles(*list.tpSpawnContent), (std::vector<std::string>{"Lab", "Garden"}));

  stage_.Click("Lab");  // tells about it, and asks for nothing
  stage_.Run(0.6);
  EXPECT_EQ(list.title->text(), "Lab");
  EXPECT_TRUE(list.sceneDescriptionField->text().ends_with("Mix two things"));
  EXPECT_TRUE(list.sceneCreationDate->text().ends_with("14 Sep 2026"));
  EXPECT_FALSE(list.InScenes());

  DoubleClick("Lab");
  ASSERT_TRUE(Until([&] { return list.InScenes(); }));
  EXPECT_EQ(SceneData::instance.Get()->tpName, "Lab");
  EXPECT_EQ(Titles(*list.sceneTpContent), (std::vector<std::string>{"Morning", "Draft"}));
  // Total speaks of spaces, not of scenes: 0 while the two scenes are shown, 2 again after going
  // back.
  EXPECT_EQ(list.Total(), 0);

  Screen::Set({1280, 720});
  stage_.Click("Morning");
  stage_.Run(0.6);
  EXPECT_EQ(list.title->text(), "Morning");
  // The title needs at least the height its words ask for, give or take 1, also in the smaller
  // window.
  EXPECT_GE(list.title->box().height() + 1, list.title->Preferred().y) << "the words below would lie on it";
  EXPECT_TRUE(stage_.Shown("WaysIn/Together").shown());
  // A scene offers several ways in, a space just one, so the two sets of buttons must change
  // places.
  EXPECT_FALSE(list.singleWayIn->active());

  stage_.Click("Back");
  EXPECT_FALSE(list.InScenes());
  EXPECT_FALSE(list.sceneDetailsMenu->active());
  EXPECT_EQ(list.Total(), 2);
}

TEST(Home, SaysHowManyPeopleAreInside) {
  Visitor mila;
  TPScene garden = mila.FindScene("Sunstroke");
  // The count before anybody enters, so that the 2 further down can only come from the two guests.
  EXPECT_EQ(garden.player_count, 0);
  ServiceProcess& service = Visitor::Service();
  Guests others;
  // The guests connect to the service with its own certificate, so this has to come before the
  // first Connect.
  others.web.Trust(service.address(), service.Certificate());
  for (const char* name : {"petra", "quentin"}) {
    Guest& guest = others.Add(name);
    guest.Connect(service.RoomAddress(), service.Ticket(others.web, name));
    guest.Meet("scene:" + garden.Id.value_or(""), "the garden");
    // Each guest must really be inside before the next one starts; otherwise the count below could
    // be taken too early.
    ASSERT_TRUE(others.Until([&] { return guest.In(); }));
  }
  EXPECT_EQ(mila.FindScene("Sunstroke").player_count, 2);
  auto spaces = QueltCreatorApi::Post<TpListPage>("/tps/list", TpListQuery{1, 24, ""});
  ASSERT_TRUE(mila.Until([&] { return spaces.Done(); }));
  const std::vector<SimpleTP> all = *spaces.Result()->data;
  int inside = 0;
  // The count of a space is made up of those in its scenes. Both guests are in the garden, so its
  // space must say 2 as well; a missing count is taken as 0.
  for (const SimpleTP& space : all) inside += space.Id == garden.IdTPS ? space.player_count.value_or(0) : 0;
  EXPECT_EQ(inside, 2);

  others.all[0]->client->Leave();
  // The scene is asked for afresh on each try, since the service learns of the leaving a little
  // later.
  EXPECT_TRUE(others.Until([&] { return mila.FindScene("Sunstroke").player_count == 1; }));
}

TEST(Home, WithTheMouseAloneFromTheCardsIntoTheRoom) {
  Screen::Set({1280, 720});
  Visitor mila;
  Scenes::Add("HomeScene", BuildHomeScene);
  BundleLoader::Instance->LoadScene("HomeScene");
  // Looked up on every call: there is no list before the home is loaded, and one kept from before
  // the visit to the room need not be there afterwards.
  auto list = [] { return TPSLoader::Instance.Get(); };
  ASSERT_TRUE(mila.Until([&] { return list() && !list()->alltps.empty() && mila.In("HomeScene"); }));
  mila.Run(0.3);
  mila.stage.Click("The studio");
  mila.Run(0.8);
  // A space is entered by its single button; the scene further down has several and is entered by
  // "Together".
  mila.stage.Click("SingleWayIn/Enter");
  ASSERT_TRUE(mila.Until([&] { return list()->InScenes(); }));
  mila.Run(0.3);
  mila.stage.Click("Morning in the studio");
  mila.Run(0.8);
  mila.stage.Click("WaysIn/Together");
  ASSERT_TRUE(mila.Arrive());
  EXPECT_EQ(SceneData::instance.Get()->tpName, "The studio");

  ASSERT_TRUE(mila.GoHome());
  // Three things have to hold together: the list is there again, it stands in the space that was
  // left, and the details show the scene that was left.
  const auto isOffered = [&] {
    return list() && list()->InScenes() && list()->title->text() == "Morning in the studio";
  };
  ASSERT_TRUE(mila.Until(isOffered)) << "who left by mistake is back with one press";
  mila.Run(0.8);
  mila.stage.Click("WaysIn/Together");
  EXPECT_TRUE(mila.Arrive());
}

TEST(Home, WhoseProgramEndedInARoomFindsTheWayBack) {
  Visitor mila;
  Scenes::Add("HomeScene", BuildHomeScene);
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  // Entering a room leaves a note behind, and going home in the ordinary way removes it. A note
  // still found when the home opens therefore means that the program ended inside.
  const std::string inside = PersonMemory::Text("quelt.inside");
  EXPECT_FALSE(inside.empty());
  ASSERT_TRUE(mila.GoHome());
  EXPECT_TRUE(PersonMemory::Text("quelt.inside").empty()) << "they left by themselves";
  // Putting the note back and loading the home again plays a program that ended in the room.
  PersonMemory::SetText("quelt.inside", inside);
  BundleLoader::Instance->LoadScene("HomeScene");
  EXPECT_TRUE(mila.Until([] {
    const TPSLoader* list = TPSLoader::Instance.Get();
    return list && list->InScenes() && list->title->text() == "Morning in the studio";
  }));
}

TEST(Home, ScenesAreCalledInTodaysLanguageAtHomeAndInside) {
  Visitor mila;
  Scenes::Add("HomeScene", BuildHomeScene);
  BundleLoader::Instance->LoadScene("HomeScene");
  auto list = [] { return TPSLoader::Instance.Get(); };
  ASSERT_TRUE(mila.Until([&] { return list() && !list()->alltps.empty() && mila.In("HomeScene"); }));
  // A copy of the card's record, so that it does not depend on the card while the view changes.
  const SimpleTP studio = *mila.stage.Find("The studio").Get<TPDefiner>()->myTp;
  list()->OpenTp(studio);
  ASSERT_TRUE(mila.Until([&] { return list()->InScenes(); }));
  // The space is already open when the language changes, so both its heading and the cards in it
  // have to be renamed where they stand.
  Quelt::UI::QueltLoc::SetLanguage("fr");
  ASSERT_TRUE(
      mila.Until([&] { return list()->openedName->text() == "Le Studio" && mila.stage.Has("Matin au Studio"); }));
  // The scene is still looked up by its English name; only what is shown is in French.
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  EXPECT_EQ(MainSceneUI::Instance->sceneName->text(), "Matin au Studio");
  Quelt::UI::QueltLoc::SetLanguage("en");
  EXPECT_TRUE(mila.Until([] { return MainSceneUI::Instance->sceneName->text() == "Morning in the studio"; }));
}

// The details open where the right column is.
TEST_F(HomeTest, EveryCardOpensWithADoubleClick) {
  web_.Furnish(6);
  // Without this, a space with a password would stop at the question for it and never open by the
  // double click alone.
  for (SimpleTP& space : web_.spaces) space.Password = {};
  TPSLoader& list = Open();
  // The titles are read once, before the first click, since the list is left and shown again in
  // each round.
  for (const std::string& title : Titles(*list.tpSpawnContent)) {
    DoubleClick(title);
    ASSERT_TRUE(Until([&] { return list.InScenes(); })) << title;
    stage_.Run(1);
    stage_.Click("Back");
    ASSERT_TRUE(Until([&] { return !list.InScenes() && !list.Loading(); }));
    stage_.Run(1);
  }
}

TEST_F(HomeTest, ALateAnswerAfterBackChangesNothing) {
  web_.AddSpace("Lab", "Nora", "");
  web_.AddScene("Morning", "");
  TPSLoader& list = Open();
  // Nothing runs between opening and returning, so the answer is sure to arrive after the person
  // has gone back. It must not pull them into the space.
  list.OpenTp("1");
  list.OnClickReturn();
  list.ShowSpaceList();
  EXPECT_FALSE(HomeWeb::Until(stage_, [&] { return list.InScenes(); }, 0.3));
}

// Somebody was there by invitation, and their program has ended in it.
TEST_F(HomeTest, ASpaceThatOneCannotSeeWithoutAnInvitationGivesWayToTheList) {
  web_.AddSpace("Lab", "Nora", "");
  web_.AddScene("Rehearsal", "").Visibility = "private";
  TPSLoader& list = Open();
  // No space in the list has this id.
  list.OpenTp("99");
  EXPECT_FALSE(HomeWeb::Until(stage_, [&] { return list.InScenes(); }, 0.5)) << "nothing would be in it";
  // The attempt that led nowhere must not block the next one.
  DoubleClick("Lab");
  EXPECT_TRUE(Until([&] { return list.InScenes(); }));
}

TEST_F(HomeTest, ASpaceThatTakesLongSaysSoAndCanBeLeft) {
  web_.AddSpace("Lab", "Nora", "");
  web_.AddScene("Morning", "");
  TPSLoader& list = Open();
  // The web keeps back its answer to this address until Hold is called with nothing.
  web_.Hold("/scenes/getAll");
  DoubleClick("Lab");
  // The sign waits a little, so that a quick answer does not make it flicker: absent at once,
  // there after 0.5.
  EXPECT_FALSE(stage_.Find("Lab/Frame/Opening").shown());
  EXPECT_FALSE(list.returnBtn->active()) << "the list stays as it is for a moment";
  stage_.Run(0.5);
  EXPECT_TRUE(stage_.Find("Lab/Frame/Opening").shown());
  stage_.Click("Back");
  stage_.Run(0.1);
  EXPECT_FALSE(stage_.Find("Lab/Frame/Opening").shown());
  EXPECT_FALSE(list.returnBtn->active());
  // Lets the held answer go only after the person has left. It comes too late and must change
  // nothing, yet the same space must open when asked for anew.
  web_.Hold("");
  EXPECT_FALSE(HomeWeb::Until(stage_, [&] { return list.InScenes(); }, 0.3));
  DoubleClick("Lab");
  EXPECT_TRUE(Until([&] { return list.InScenes(); }));
}

TEST_F(HomeTest, ComingBackFromTheOtherPanelShowsTheSpaces) {
  web_.AddSpace("Lab", "Nora", "");
  web_.AddScene("Morning", "");
  TPSLoader& list = Open();
  list.OpenTp("1");
  ASSERT_TRUE(Until([&] { return list.InScenes(); }));
  stage_.Click("Morning");
  stage_.Run(0.6);
  stage_.Click("Tabs/WorldsPanel");
  stage_.Run(0.3);
  stage_.Click("Tabs/SpacesPanel");
  stage_.Run(0.3);
  // Changing panels gives up the opened space and its details, even though "Morning" was chosen in
  // it.
  EXPECT_FALSE(list.InScenes());
  EXPECT_FALSE(list.returnBtn->active());
  EXPECT_FALSE(list.sceneDetailsMenu->active());
  stage_.Click("Lab");
  EXPECT_EQ(list.title->text(), "Lab");
}

TEST_F(HomeTest, WhoUsesTheKeysGoesOnWhereTheViewChanged) {
  // "Lab" is deliberately not the first card: on the way back the focus must return to it, where
  // merely taking the first card would give "Attic".
  for (const char* name : {"Attic", "Lab"}) web_.AddSpace(name, "Nora", "");
  for (const char* name : {"Morning", "Evening"}) web_.AddScene(name, "");
  TPSLoader& list = Open();
  auto selected = [] { return EventSystem::Selected() ? EventSystem::Selected()->name : ""; };
  Quelt::UI::QueltTabKey::Focus(stage_.Find("Lab"));
  // The first Enter opens the details and moves on to their button; the second presses that button
  // and lands on the first scene.
  stage_.Press(Key::Enter);
  stage_.Run(0.6);
  EXPECT_EQ(selected(), "Enter");
  stage_.Press(Key::Enter);
  ASSERT_TRUE(Until([&] { return list.InScenes(); }));
  EXPECT_EQ(selected(), "Morning");
  Quelt::UI::QueltTabKey::Focus(*list.returnBtn);
  stage_.Press(Key::Enter);
  EXPECT_EQ(selected(), "Lab");
}

TEST_F(HomeTest, DetailsAndBadgesFollowTheLanguage) {
  web_.AddSpace("Lab", "Nora", "");
  web_.AddScene("Morning", "").Secured = true;
  TPSLoader& list = Open();
  stage_.Click("Lab");
  EXPECT_EQ(list.sceneOwnerField->text(), "Created by Nora");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  // Nothing runs after the language is set, so the words have to change at once.
  EXPECT_EQ(list.sceneOwnerField->text(), "Créé par Nora");
  list.OpenTp("1");
  ASSERT_TRUE(Until([&] { return list.InScenes() && stage_.Has("VisibilityBadge"); }));
  Quelt::UI::QueltLoc::SetLanguage("en");
  EXPECT_EQ(stage_.Find("VisibilityBadge/Words").Get<Label>()->text(), "Password");
}

TEST_F(HomeTest, AFurtherPageThatFailsIsAskedForAgainAfterARest) {
  for (int i = 0; i < 120; ++i) web_.AddSpace("Space " + std::to_string(i), "Tom", "");
  TPSLoader& list = Open();
  // Three failures use up the tries for one page, as two are still overcome when the list is first
  // loaded. After them the web answers again, so only the rest stands between the list and its
  // next page.
  web_.broken = 3;
  // Position 0, 0 is the lower end, and reaching it is what calls for the next page.
  auto toTheEnd = [&] { list.tpSpawnContent->Above<ScrollView>()->SetPosition({0, 0}); };
  ASSERT_TRUE(Until([&] {
    toTheEnd();
    return list.CouldNotLoad();
  }));
  const size_t asked = web_.listed.size();
  // Starts at 1 and so runs for one less than Rest. Scrolling to the end again and again within
  // that time must not send a single request.
  for (int i = 1; i < SpacePages::Rest; ++i) {
    toTheEnd();
    stage_.Run(1);
  }
  EXPECT_EQ(web_.listed.size(), asked);
  EXPECT_LT(Titles(*list.tpSpawnContent).size(), 120u);
  EXPECT_TRUE(Until([&] {
    toTheEnd();
    return Titles(*list.tpSpawnContent).size() == 120;
  }));
}

TEST_F(HomeTest, ComesPageByPageWithoutWhatIsNotToBeListed) {
  for (int i = 0; i < 60; ++i) web_.AddSpace("Space " + std::to_string(i), "Tom", "");
  // Of the 60, three fall away: one by its Etat, one without approved scenes, and one that repeats
  // the id of the first space. That leaves 57.
  web_.spaces[3].Etat = "0";
  web_.spaces[5].ApprovedScenes = 0;
  web_.spaces[30].Id = "1";  // once more
  TPSLoader& list = Open();
  EXPECT_LT(Titles(*list.tpSpawnContent).size(), 57u);
  for (int i = 0; i < 12; ++i) {
    list.tpSpawnContent->Above<ScrollView>()->SetPosition({0, 0});
    stage_.Run(0.2);
    // Only waits for the page to come; the result does not matter, as the number is checked at the
    // end.
    Until([&] { return !list.Loading(); });
  }
  EXPECT_EQ(Titles(*list.tpSpawnContent).size(), 57u);
}

TEST_F(HomeTest, SearchingAndSortingAskTheBackend) {
  for (const char* name : {"Beach", "attic", "Cellar"}) web_.AddSpace(name, "Tom", "");
  TPSLoader& list = Open();
  // The blanks around the word are cut off before it is sent. Setting "cell" afterwards is
  // therefore the same search and must not ask again.
  stage_.TypeInto("Search/Box", "  cell ");
  ASSERT_TRUE(Until([&] { return Titles(*list.tpSpawnContent).size() == 1; }));
  EXPECT_EQ(web_.listed.back()["query"], "cell");
  size_t asked = web_.listed.size();
  list.searchField->SetText("cell");
  stage_.Run(1);
  EXPECT_EQ(web_.listed.size(), asked);

  list.searchField->SetText("");
  ASSERT_TRUE(Until([&] { return Titles(*list.tpSpawnContent).size() == 3; }));
  // Sorting by name needs the whole list, hence the one large request. Turning the order round
  // then works with what is already there. Capitals do not count: "attic" comes before "Beach".
  list.Order(Quelt::UI::ListOrder::NameAscending);
  ASSERT_TRUE(Until([&] { return !list.Loading(); }));
  EXPECT_EQ(web_.listed.back()["limit"], 1000);
  EXPECT_EQ(Titles(*list.tpSpawnContent), (std::vector<std::string>{"attic", "Beach", "Cellar"}));
  asked = web_.listed.size();
  list.Order(Quelt::UI::ListOrder::NameDescending);
  EXPECT_EQ(web_.listed.size(), asked);
  EXPECT_EQ(Titles(*list.tpSpawnContent), (std::vector<std::string>{"Cellar", "Beach", "attic"}));
}

TEST_F(HomeTest, TheDetailsOpenTheirSpaceAlsoWhenTheListHasChanged) {
  for (const char* name : {"Beach", "attic", "Cellar"}) web_.AddSpace(name, "Tom", "");
  web_.AddScene("Morning", "");
  TPSLoader& list = Open();
  stage_.Click("Beach");
  // Loads the list anew in another order, which moves "Beach" from the first place to the second.
  // The details must go by the space they show and not by its place.
  list.Order(Quelt::UI::ListOrder::NameAscending);
  ASSERT_TRUE(Until([&] { return !list.Loading(); }));
  EXPECT_EQ(list.title->text(), "Beach");
  list.OpenChosen();
  ASSERT_TRUE(Until([&] { return list.InScenes(); }));
  EXPECT_EQ(list.openedSpace.Titre, "Beach");
}

TEST_F(HomeTest, ChoosingACardKeepsItsWidthAndItsHeightOnTheScreen) {
  for (int i = 0; i < 40; ++i) web_.AddSpace("Space " + std::to_string(i), "Tom", "");
  TPSLoader& list = Open();
  Node& card = *list.tpSpawnContent->children()[14];  // the last of its row
  list.tpSpawnContent->Above<ScrollView>()->Show(*card.Get<Box>(), 100);
  stage_.Run(0.3);
  // Measured before the click, while the details are still closed; both rounds below are compared
  // with it.
  const float width = card.Get<Box>()->width(), height = card.position().y;
  stage_.Click(card);
  // The first round looks at the details the click has opened, the second at the list after
  // closing them. The card may change neither its size nor its place under the mouse.
  for (const bool open : {true, false}) {
    if (!open) list.CloseDetails();
    stage_.Run(1);
    EXPECT_EQ(list.sceneDetailsMenu->active(), open);
    EXPECT_NEAR(card.Get<Box>()->width(), width, 1);
    EXPECT_NEAR(card.position().y, height, 3) << open;
  }
}

TEST_F(HomeTest, TriesAgainAndThenSaysWhatIsWrong) {
  web_.AddSpace("Lab", "Nora", "");
  // Two failures stay unseen because the list tries again by itself. The third in a row, below,
  // brings up the message with its button.
  web_.broken = 2;
  TPSLoader& list = Open();
  EXPECT_EQ(Titles(*list.tpSpawnContent).size(), 1u);

  web_.broken = 3;
  list.ReloadScenesFromAPI();
  ASSERT_TRUE(Until([&] { return !list.Loading(); }));
  stage_.Run(0.1);
  EXPECT_TRUE(stage_.Shown("Again").shown());
  stage_.Click("Again");
  EXPECT_TRUE(Until([&] { return Titles(*list.tpSpawnContent).size() == 1; }));
}

TEST_F(HomeTest, ReadyMadeSpacesThatRunHereCanBeChosen) {
  web_.AddWorld("Harbour", "terrace");
  // Marked as not running here: it is still listed, but its button cannot be pressed.
  web_.AddWorld("Cave", "nook", false, false);
  Open();
  stage_.Click("Tabs/WorldsPanel");
  QueltSpaceManager& screen = *QueltSpaceManager::instance.Get();
  ASSERT_TRUE(Until([&] { return screen.spacesReady; }));
  stage_.Run(0.3);
  // A copy of the pointers, so that each row keeps its number while the search and the filter hide
  // and show it.
  std::vector<Node*> rows(screen.queltSpaceContent->children().begin(), screen.queltSpaceContent->children().end());
  stage_.Click(*rows[0]);
  stage_.Run(0.6);
  EXPECT_EQ(screen.title->text(), "Harbour");
  EXPECT_TRUE(stage_.Shown("Details/Column/Start").shown());
  EXPECT_FALSE(rows[1]->Get<Button>()->interactable());

  // Part of a word is enough, and more than the title is searched: "quest/" finds Cave, which does
  // not have it in its name.
  for (auto [words, first, second] :
       {std::tuple{"quest/", false, true}, {"harb", true, false}, {"mobile", false, false}, {"", true, true}}) {
    screen.searchField->SetText(words);
    if (*words)
      screen.searchField->Submit();  // else it happens by itself
    else
      stage_.Run(2.5);
    stage_.Run(0.2);
    EXPECT_EQ(rows[0]->active(), first) << words;
    EXPECT_EQ(rows[1]->active(), second) << words;
    if (!first && !second) EXPECT_EQ(stage_.Shown("Message/Words/Title").Get<Label>()->text(), "Nothing found");
  }

  auto& filter = *screen.node().Below<Quelt::UI::QueltListFilter>();
  // This choice hides Cave, and the words hide Harbour, so nothing is left. Taking the choice back
  // may bring in only what the words allow.
  filter.OnPlatform(2);
  EXPECT_FALSE(rows[1]->active());
  screen.searchField->SetText("quest/");
  screen.searchField->Submit();
  EXPECT_FALSE(rows[0]->active() || rows[1]->active());  // neither undoes the other
  filter.OnPlatform(0);
  EXPECT_FALSE(rows[0]->active());
  EXPECT_TRUE(rows[1]->active());
  // The rows are made again here, so the pointers kept above are no longer used and the rows are
  // counted instead.
  screen.LoadSpaces();
  ASSERT_TRUE(Until([&] { return screen.spacesReady; }));
  filter.OnPlatform(0);
  EXPECT_EQ(std::ranges::count_if(screen.queltSpaceContent->children(), [](Node* row) { return row->active(); }), 1)
      << "the words still stand there";
}

TEST_F(HomeTest, AProtectedSpaceOpensWithItsPassword) {
  // The stars are not the word that opens it; that there is something at all makes the list ask.
  web_.AddSpace("Vault", "Nora", "").Password = "***";
  web_.AddScene("Gold", "");
  TPSLoader& list = Open();
  DoubleClick("Vault");
  stage_.Run(0.5);
  ASSERT_TRUE(list.passwordPopUp->shown());
  stage_.TypeInto("Password/Card/Field/Box", "guess");
  stage_.Click("Password/Card/Buttons/Open");
  // The message is the sign that the answer has come. The window must stay open with it, so that
  // another word can be tried.
  ASSERT_TRUE(Until([&] { return !list.passwordError->text().empty(); }));
  EXPECT_TRUE(list.passwordPopUp->shown());
  stage_.Run(1);          // buttons rest for a moment
  stage_.Type("sesame");  // in place of the wrong one
  stage_.Press(Key::Enter);
  EXPECT_TRUE(Until([&] { return list.InScenes(); }));
  EXPECT_FALSE(list.passwordPopUp->shown());

  // A change of language draws the words of the panel anew, which must not bring up the question
  // for the password.
  list.node().SetActive(false);
  Quelt::UI::QueltLoc::SetLanguage("fr");
  EXPECT_FALSE(list.passwordPopUp->shown()) << "behind another panel, it opens nothing anew";
  Quelt::UI::QueltLoc::SetLanguage("en");
}

TEST_F(HomeTest, WhoHasNoSpacesFindsAFewReadyMadeOnes) {
  // Numbers 0, 3 and 6 do not run here, so six of the nine are left, and the rail takes five
  // different ones of them.
  for (int i = 0; i < 9; ++i) web_.AddWorld("World " + std::to_string(i), "", i % 3 != 0);
  Open();
  auto& rail = *Quelt::UI::QueltSuggestedRail::Shown.Get();
  ASSERT_TRUE(Until([&] { return rail.content->Below<QueltSpaceIdentifier>(); }));
  auto cards = rail.content->AllBelow<QueltSpaceIdentifier>(false);
  EXPECT_EQ(cards.size(), 5u);
  std::set<std::string> names;
  for (auto* card : cards) {
    EXPECT_TRUE(card->myScene->isPC);
    names.insert(card->textName->text());
  }
  EXPECT_EQ(names.size(), 5u);
  EXPECT_TRUE(rail.header->active());

  stage_.Run(0.5);
  stage_.Click(cards[1]->node());
  stage_.Run(0.5);
  // The question must name the card that was clicked, here the second one, and not simply the
  // first.
  EXPECT_EQ(stage_.Shown("QueltJoinPrompt/Card/Title").Get<Label>()->text(), cards[1]->textName->text());
  stage_.Click("QueltJoinPrompt/Card/Actions/Cancel");
  stage_.Run(0.5);
  stage_.Click(cards[0]->node());
  stage_.Run(0.5);
  // The question was opened with the mouse, and nothing has been focused by key; Enter has to
  // reach it all the same.
  stage_.Press(Key::Enter);
  stage_.Run(0.5);
  EXPECT_FALSE(stage_.Find("QueltJoinPrompt").active()) << "who came with the mouse answers by key";
}

TEST_F(HomeTest, TheCatalogueIsAskedForOnceAndAnswersInOrder) {
  web_.AddWorld("Harbour", "");
  web_.AddWorld("Ruin", "");
  // Taken out of the catalogue by this, so each good answer below has one space in it.
  web_.worlds[1]["etat"] = 0;
  web_.worlds[0]["sceneId"] = 12;
  web_.AddSpace("Lab", "Nora", "");
  Open();
  // Each answer writes its name, the number of spaces and "!" for an error: "a1b1" means that a
  // and b each got one space, in the order they asked.
  std::string order;
  auto ask = [&](bool force, char name) {
    QueltSpaceCatalog::Instance().Fetch(
        force, Action<const QueltSpaceCatalog::List&, const std::string&>(
                   [&order, name](const QueltSpaceCatalog::List& spaces, const std::string& error) {
                     order += name + std::to_string(spaces.size()) + (error.empty() ? "" : "!");
                   }));
  };
  ask(false, 'a');
  // Forced, but asked while the first request is still under way, so it shares that answer. Hence
  // a single request in the count below.
  ask(true, 'b');
  ASSERT_TRUE(Until([&] { return order == "a1b1"; })) << order;
  ask(false, 'c');
  // No waiting here: what is already known is handed over within the call itself.
  EXPECT_EQ(order, "a1b1c1");
  EXPECT_EQ(web_.Asked("GET /API/v1/queltSpaces"), 1);
  const QueltSpaceCatalog::List& spaces = QueltSpaceCatalog::Instance().Spaces();
  EXPECT_EQ(QueltSpaceCatalog::Find(spaces, " harbour "), spaces[0].Get());
  EXPECT_EQ(QueltSpaceCatalog::FindByScene(spaces, 12), spaces[0].Get());
  // 0 stands for no scene and must not match a space that has none.
  EXPECT_EQ(QueltSpaceCatalog::FindByScene(spaces, 0), nullptr);

  // One failure is enough here: the caller is told at once, with an empty list and an error.
  web_.broken = 1;
  ask(true, 'd');
  ASSERT_TRUE(Until([&] { return order.ends_with("d0!"); })) << order;
  // The failure must not be kept as the answer: the next one to ask, even without force, gets the
  // space again.
  ask(false, 'e');
  EXPECT_TRUE(Until([&] { return order.ends_with("e1"); })) << order;
}

TEST_F(HomeTest, TheProfileDropsDownAndFoldsUp) {
  web_.AddSpace("Lab", "Nora", "");
  Open();
  UserData::Instance->image = "/covers/table.png";
  auto& portrait = *Quelt::UI::QueltProfileMenu::Shown.Get()->avatar;
  ASSERT_TRUE(Until([&] { return portrait.enabled(); }));
  // The panel takes a moment to fold, so its state is read only after the stage has run.
  auto open = [&] {
    stage_.Run(0.3);
    return stage_.Find("ProfilePanel").active();
  };
  stage_.Click("Profile");
  EXPECT_TRUE(portrait.enabled());  // the picture is not gone for a moment
  EXPECT_TRUE(open());
  stage_.Click("Profile");
  EXPECT_FALSE(open());
  stage_.Click("Profile");
  // A press beside the panel closes it, just as the profile button does, and so does the portrait
  // inside it further down.
  stage_.ClickAt({900, 300});
  EXPECT_FALSE(open());
  stage_.Click("Profile");
  stage_.Run(0.3);
  stage_.Click("ProfilePanel/Avatar");
  EXPECT_FALSE(open());
}

TEST(HomeParts, ARowOfItsOwnIsSortedByItsFilter) {
  using Quelt::UI::QueltListFilter;
  Stage stage(StartQuelt);
  Node& list = stage.Add("List");
  for (const char* name : {"beach", "Cellar", "Attic"}) list.AddChild(name);
  auto& filter = stage.Add("Filter").Add<QueltListFilter>([&](QueltListFilter& made) { made.content = list; });
  // First letters in the order of the rows, which makes an order readable as "AbC".
  auto rows = [&] {
    std::string names;
    for (Node* row : list.children()) names += row->name[0];
    return names;
  };
  // The rows keep their order from one case to the next. 1 sorts by name whatever the capitals, 7
  // turns that round, and after it 0 and -3 must still leave "CbA".
  for (auto [order, wanted] : {std::pair{1, "AbC"}, {7, "CbA"}, {0, "CbA"}, {-3, "CbA"}}) {
    filter.OnOrder(order);
    EXPECT_EQ(rows(), wanted) << order;
  }
}
