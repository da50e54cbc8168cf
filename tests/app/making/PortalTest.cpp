/*
 * Plays people who make spaces and scenes on the portal pages, and checks what the forms send,
 * what the lists offer and when the app asks back. Most tests open a page beside a small web that
 * records what is saved and can refuse or break on demand; others let a visitor go the whole way
 * from an empty list into a scene. The steps depend on each other: a form must have its categories
 * or surroundings before it is sent, and buttons need a moment before they take the next click.
 * Hence the many waits between the clicks.
 */
#include <gtest/gtest.h>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/classroom/tours/QueltCoach.h"
#include "app/classroom/tours/QueltHomeTour.h"
#include "app/files/pictures/QueltLocalImage.h"
#include "app/interface/files/FileDialog.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltLitGround.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/making/portal/MySceneCreator.h"
#include "app/making/portal/MySceneLister.h"
#include "app/making/portal/MyTPCreator.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/QueltApprovalSheet.h"
#include "app/making/portal/QueltVisibilitySheet.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/making/sharing/QueltShareSheet.h"
#include "app/network/Multiplayer.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/scene/Application.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/HomeWeb.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;
using Quelt::Approval::QueltApprovalSheet;
using Quelt::Approval::QueltVisibilitySheet;

namespace {

// Somebody new, on the pages where one makes spaces.
struct Maker : Visitor {
  using Visitor::Visitor;
  // Looked up anew at each call, so it doesn't hold on to pages from before a visit to a scene.
  TPAllInterfacesManager& Pages() { return *stage.Find("Menus/PortalPanel").Get<TPAllInterfacesManager>(); }

  // With the hands, as far as the sample pictures lead.
  void ChoosePicture(const std::string& page) {
    stage.Click(page + "/Body/Side/form.picture.choose");
    // A failed ASSERT leaves just this helper, and the test that called it goes on unless it looks
    // for fatal failures itself.
    ASSERT_TRUE(FileDialog::IsOpen());
    Run(0.4);
    for (Label* label : stage.Find("FileDialog").AllBelow<Label>(false)) {
      if (label->text() != "garden.jpg") continue;
      // The label only shows the name of the file; the button that can be clicked lies somewhere
      // above it.
      stage.Click(label->node().Above<QueltButton>()->node());
      break;
    }
    stage.Click("FileDialog/Card/Foot/Confirm");
    ASSERT_FALSE(FileDialog::IsOpen());
  }
  std::string Status(const std::string& page) { return stage.Find(page + "/Body/Side/Status").Get<Label>()->text(); }
  void CreateSpace(const std::string& title, bool isHidden = false) {
    const std::string ofEmptyList = "Browse/Spaces/Empty/Empty/spaces.create";
    // Neither is there before the list has come.
    ASSERT_TRUE(Until([&] { return stage.Find(ofEmptyList).shown() || stage.Find("home.createSpace").shown(); }));
    // Somebody without spaces finds the button in the empty list, others find it on the home
    // screen. Which one is shown decides the way.
    stage.Click(stage.Find(ofEmptyList).shown() ? ofEmptyList : "home.createSpace");
    // The form is usable only when its categories have arrived.
    ASSERT_TRUE(Until([&] { return !Pages().createTpInterface->categories.empty(); }));
    Run(0.3);
    stage.TypeInto("SpaceName", title);
    // The third choice hides the space from others. Left alone, the form keeps the choice it
    // opened with.
    if (isHidden) stage.Click("SpaceVisibility/See/Choice2");
    stage.Click("SpaceForm/Body/Side/Submit");  // a name is all it takes
    // The page for the first scene follows by itself once the space is made. On failure, the words
    // of the form's status tell why.
    ASSERT_TRUE(Until([&] { return Pages().createSceneInterface->node().shown(); }, 20)) << Status("SpaceForm");
    Run(0.1);  // the next page says that the space is ready, and has room for its picture
    EXPECT_LT(stage.Find("SceneForm/Body/Side/Status").Get<Box>()->height(), 60);
  }
};

// The pages beside a small backend that writes down what is sent.
struct Pages {
  Stage stage{StartQuelt};
  HomeWeb web;
  TPAllInterfacesManager* pages = nullptr;

  Pages() {
    // The device has to be there before the web opens the app, so that the pages are built for
    // fingers from the beginning.
    if (DeviceManager::Ordered == DeviceManager::MOBILE) Scenes::Kept().Add("Device").Add<DeviceManager>();
    web.Furnish(1);
    // Gives the space a category other tests can recognise: the form shows number 3 as "Meeting".
    web.spaces[0].Categorie = "3";
    web.Open(stage);
    stage.Run(0.3);
    stage.Click("Tabs/PortalPanel");
    // Searched after the click on the tab, which brings the pages up.
    pages = stage.Find("Menus/PortalPanel").Get<TPAllInterfacesManager>();
  }
  bool Until(const std::function<bool()>& holds) { return HomeWeb::Until(stage, holds, 20); }
};

}  // namespace

TEST(Portal, AChangedSpaceKeepsItsCategory) {
  Pages mine;
  mine.web.broken = 2;  // the list of categories comes late
  mine.pages->ShowUpdateTPInterface(std::make_shared<SimpleTP>(mine.web.spaces[0]));
  MyTPCreator& form = *mine.pages->createTpInterface;
  ASSERT_TRUE(mine.Until([&] { return !form.categories.empty(); }));
  // The form was opened before the list of categories was there, so it had to keep the 3 of the
  // space and find its name later.
  EXPECT_EQ(form.categoryDropDown->caption->text(), "Meeting");
  mine.stage.Run(0.5);
  mine.stage.Click("SpaceForm/Body/Side/Submit");
  bool counts = false;  // words are sent at once
  ASSERT_TRUE(mine.Until([&] {
    // Looks at the status on each pass and remembers a percentage once seen, because the words may
    // be gone again when the sending is over.
    counts = counts || mine.stage.Find("SpaceForm/Body/Side/Status").Get<Label>()->text().ends_with("%)");
    return !mine.web.saved.empty();
  }));
  EXPECT_FALSE(counts);
  // What nobody changed isn't sent, so that it stays.
  EXPECT_EQ(mine.web.saved[0]["Categorie"], Json());
  EXPECT_EQ(mine.web.saved[0]["Tags"], Json());
}

// Where nothing points, what is rare stands in a menu with its words. Cards are copies: each menu is about its own
// space.
TEST(Portal, FingersFindTheToolsOfACardInItsMenu) {
  // Must stand before the pages, whose constructor looks at the ordered device.
  const OrderedDevice phone(DeviceManager::MOBILE);
  Pages mine;
  // Searches again on each call and gives null while the list is empty, since the cards come only
  // with the answer of the web.
  const auto card = [&]() -> TPElement* {
    const auto cards = mine.pages->tpLister->spawnContent->AllBelow<TPElement>(false);
    return cards.empty() ? nullptr : cards[0];
  };
  ASSERT_TRUE(mine.Until([&] { return card() && card()->node().shown(); }));
  mine.stage.Run(0.5);
  mine.stage.Click(*card()->node().Child("Tools/More"));
  ASSERT_TRUE(QueltContextMenu::IsOpen());
  mine.stage.Run(0.2);
  const auto rows = mine.stage.Find("QueltContextMenu").AllBelow<QueltMenuRow>(false);
  ASSERT_EQ(rows.size(), 4u);
  // The menu uses the long words of the tip, as nobody can hover with a finger. To delete is the
  // last of the four rows.
  EXPECT_EQ(rows[3]->node().Below<Label>()->text(), QueltLoc::Get("mine.space.delete.tip"));
  mine.stage.Click(rows[3]->node());
  EXPECT_TRUE(mine.Until([] { return QueltPopup::IsOpen(); }));
}

// Its title goes there and back, and there again. The first answer is lost.
TEST(Portal, AChangeCountsAlsoWhenItWasMadeBefore) {
  OwnSpace lena(ElementsTest::Level());
  lena.stage.Run(0.5);
  lena.stage.Click("Tabs/PortalPanel");
  auto& pages = *lena.stage.Find("Menus/PortalPanel").Get<TPAllInterfacesManager>();
  MySceneCreator& form = *pages.createSceneInterface;
  // Asks the service itself for the scene, past the form, so that the comparison shows what was
  // really stored.
  const auto kept = [&] {
    TPScene question;
    question.Id = TextOf(lena.scene, "IdTPS");
    const auto asked = QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", question);
    EXPECT_TRUE(lena.Until([&] { return asked.Done(); }));
    return asked.Result()->data->at(0);
  };
  const std::string first = kept().Titre.value_or("");
  // Just the first change loses its answer. The later ones are answered normally.
  lena.service.When("/scenes/edit", MoodyService::Dropped, 1);
  // The third round sends the same title as the first. Whatever recognises a repeated request must
  // not take it for the old one, or the scene would keep its first title.
  for (const std::string& title : {std::string("Quay"), first, std::string("Quay")}) {
    pages.ShowUpdateSceneInterface(std::make_shared<TPScene>(kept()));
    lena.stage.Run(0.5);
    // TypeInto adds to what is there, so the field is emptied first.
    form.title->SetText("");
    lena.stage.TypeInto("SceneName", title);
    // The count from before tells this round's request apart from those of the earlier rounds.
    const int before = lena.service.Asked("/scenes/edit");
    lena.stage.Click("SceneForm/Body/Side/Submit");
    ASSERT_TRUE(lena.Until([&] { return lena.service.Asked("/scenes/edit") > before; }));
    // The form takes input again only when the request has come to its end, and not before is it
    // fair to ask what is stored.
    ASSERT_TRUE(lena.Until([&] { return form.thisUI->interactable(); }));
    EXPECT_EQ(kept().Titre, title);
  }
}

// A scene keeps its password until somebody takes it away, and who may see it until somebody chooses anew.
TEST(Portal, AChangedSceneSaysOnlyWhatWasChanged) {
  Pages mine;
  auto scene = std::make_shared<TPScene>(mine.web.scenes[0]);
  scene->Protected = true;
  // The first round changes nothing, and neither visibility nor password may be sent. The second
  // switches the protection off.
  for (const bool opens : {false, true}) {
    mine.pages->ShowUpdateSceneInterface(scene);
    mine.stage.Run(0.5);
    if (opens) mine.stage.Click("SceneVisibility/visibility.protect/Switch");
    mine.stage.Run(0.2);
    mine.stage.Click("SceneForm/Body/Side/Submit");
    ASSERT_TRUE(mine.Until([&] { return mine.web.saved.size() == (opens ? 2u : 1u); }));
    const Json& sent = mine.web.saved.back();
    EXPECT_EQ(sent.contains("Visibility"), opens) << sent;
    EXPECT_EQ(sent.contains("Password"), opens) << sent;
    // A password that is sent as null takes the old one away, whereas one that is missing from the
    // request leaves it alone. That is why both contains and is_null are looked at.
    if (opens) EXPECT_TRUE(sent["Password"].is_null());
    // The form closes and the list comes back after saving. The next round would otherwise open
    // the form while it is still leaving.
    mine.Until([&] { return mine.pages->SceneLister->node().active(); });
  }
}

// Whoever is inside would be asked for a password that comes again, and sent home.
TEST(Portal, ANewTitleLeavesThePasswordOfASpaceAlone) {
  Pages mine;
  SimpleTP space = mine.web.spaces[0];
  space.See = "3";
  // Stands where a password would be: the form sees that there is one but doesn't know it, and
  // must not send these stars back as a new one.
  space.Password = "***";
  mine.pages->ShowUpdateTPInterface(std::make_shared<SimpleTP>(space));
  ASSERT_TRUE(mine.Until([&] { return !mine.pages->createTpInterface->categories.empty(); }));
  mine.stage.Run(0.5);
  // Is added to the title that the form shows already, so the expected one is the old title with "
  // 2" behind it.
  mine.stage.TypeInto("SpaceName", " 2");
  mine.stage.Click("SpaceForm/Body/Side/Submit");
  ASSERT_TRUE(mine.Until([&] { return !mine.web.saved.empty(); }));
  EXPECT_EQ(mine.web.saved[0]["Titre"], space.Titre + " 2");
  EXPECT_EQ(mine.web.saved[0]["Password"], Json());
  EXPECT_EQ(mine.web.saved[0]["See"], Json());
}

// The backend may have done what it never confirmed. To take it back is a change, though it looks like none.
TEST(Portal, AfterAFailureEverythingIsSent) {
  Pages mine;
  const auto space = std::make_shared<SimpleTP>(mine.web.spaces[0]);
  const auto scene = std::make_shared<TPScene>(mine.web.scenes[0]);
  for (const std::string page : {"Space", "Scene"}) {
    SCOPED_TRACE(page);
    const bool ofSpace = page == "Space";
    ofSpace ? mine.pages->ShowUpdateTPInterface(space) : mine.pages->ShowUpdateSceneInterface(scene);
    // Both forms share a base with the title and the part that can be locked, so one loop can
    // drive the two.
    PortalForm& form = ofSpace ? static_cast<PortalForm&>(*mine.pages->createTpInterface)
                               : static_cast<PortalForm&>(*mine.pages->createSceneInterface);
    ASSERT_TRUE(mine.Until([&] { return !ofSpace || !mine.pages->createTpInterface->categories.empty(); }));
    const std::string title = ofSpace ? space->Titre : *scene->Titre;
    mine.web.saved.clear();
    // The web refuses what has this title, yet writes the request down.
    mine.web.refuses = "Quay";
    // After the refused title, the original one is typed again. Compared with what the form opened
    // with, nothing has changed, but the form can no longer know what the backend holds and has to
    // send visibility and password as well.
    for (const std::string& typed : {std::string("Quay"), title}) {
      mine.stage.Run(1);  // buttons rest for a moment
      form.title->SetText("");
      mine.stage.TypeInto(page + "Name", typed);
      const size_t before = mine.web.saved.size();
      mine.stage.Click(page + "Form/Body/Side/Submit");
      ASSERT_TRUE(mine.Until([&] { return mine.web.saved.size() > before && form.thisUI->interactable(); }));
    }
    const Json& sent = mine.web.saved.back();
    EXPECT_EQ(TextOf(sent, "Titre"), title);
    EXPECT_FALSE(PartOf(sent, ofSpace ? "See" : "Visibility").is_null()) << sent;
    EXPECT_TRUE(sent.contains("Password")) << "one that was set meanwhile goes";
  }
}

TEST(Portal, AHalfFilledFormGoesOnlyAfterAQuestion) {
  Pages mine;
  Stage& stage = mine.stage;
  MyTPCreator& form = *mine.pages->createTpInterface;
  mine.pages->ShowCreateTPInterface();
  ASSERT_TRUE(mine.Until([&] { return !form.categories.empty(); }));
  stage.Run(0.5);
  // The categories have filled themselves in by now. That doesn't count as something written, so
  // leaving needs no question.
  stage.Click("SpaceForm/TopBar/Back");
  EXPECT_FALSE(QueltPopup::IsOpen() || form.node().active()) << "nothing was written";

  mine.pages->ShowCreateTPInterface();
  stage.Run(0.5);
  stage.TypeInto("SpaceName", "Quay");
  // Four ways out: the arrow back, the tab, the button for another space, and closing the whole
  // app. One form goes through all of them, so each must leave it as it was.
  const std::function<void()> ways[]{[&] { stage.Click("SpaceForm/TopBar/Back"); },
                                     [&] { stage.Click("Tabs/PortalPanel"); }, [&] { stage.Click("home.createSpace"); },
                                     [] { Application::Now().AskToClose(); }};
  for (const std::function<void()>& leave : ways) {
    leave();
    // The difference of the two addresses is the index of the way that failed.
    ASSERT_TRUE(mine.Until([] { return QueltPopup::IsOpen(); })) << &leave - ways;
    stage.Run(0.5);
    // Escape answers the question with staying: the title is still there, and the app doesn't
    // quit.
    stage.Press(Key::Escape);
    stage.Run(0.5);
    EXPECT_EQ(form.title->text(), "Quay");
    EXPECT_TRUE(form.node().shown() && !Application::Now().quitting);
  }
}

TEST(Portal, WhoSeesASpaceCanBeTakenBackAfterAFailure) {
  Pages mine;
  mine.web.spaces[0].See = "1";
  mine.web.breaks = "/tps/Edit";
  QueltVisibilitySheet::OpenSpace(std::make_shared<SimpleTP>(mine.web.spaces[0]), {});
  // Choice0 is what the space had at the start. After the failure of Choice2 it must be sent
  // nevertheless, since the change before it may have got through.
  for (const std::string choice : {"Choice2", "Choice0"}) {
    mine.stage.Run(1);
    mine.stage.Click("QueltVisibility/Card/Body/See/" + choice);
    mine.stage.Run(0.3);
    mine.web.broken = choice == "Choice2";
    mine.stage.Click("QueltVisibility/Card/Footer/common.save");
    const std::string failed = QueltLoc::Get("visibility.error.failed");
    ASSERT_TRUE(mine.Until([&] {
      const auto labels = mine.stage.Find("QueltVisibility").AllBelow<Label>(false);
      // Ends with either outcome, a saved request or the words of the failure. The number of saved
      // requests below then tells which one it was.
      return !mine.web.saved.empty() ||
             std::ranges::any_of(labels, [&](Label* label) { return label->text() == failed; });
    })) << choice;
    EXPECT_EQ(mine.web.saved.size(), choice == "Choice2" ? 0u : 1u);
  }
  EXPECT_EQ(mine.web.saved.back()["See"], 1);
}

// Somebody lets one work in theirs. The backend refuses the rest.
TEST(Portal, WhatOnlyTheOwnerMayDoIsOfferedToThemAlone) {
  Pages mine;
  // The person signed in is 7. In the round with 8 the same space and scene belong to somebody
  // else who has let them in.
  for (const std::string owner : {"7", "8"}) {
    SCOPED_TRACE(owner);
    mine.web.spaces[0].OwnerId = owner;
    mine.web.scenes[0].idUser = owner;
    // A draft is what can be sent for approval, so its owner is offered that, too.
    mine.web.scenes[0].ApprovalStatus = "draft";
    const auto offers = [&](const PortalList& list, const std::string& name) {
      const Node* card = nullptr;
      EXPECT_TRUE(mine.Until([&] { return (card = list.spawnContent->Find(name)) && card->shown(); }));
      mine.stage.Run(0.3);
      std::set<std::string> offered;
      for (const char* part : {"Edit", "Visibility", "Share", "Delete", "ApprovalSend"}) {
        // The search runs inside one card, and a button that exists but is switched off isn't
        // counted as offered.
        const Node* found = card ? card->Find(part) : nullptr;
        if (found && found->active()) offered.insert(part);
      }
      return offered;
    };
    const bool own = owner == "7";
    using Names = std::set<std::string>;
    mine.pages->ShowTpListInterface();
    EXPECT_EQ(offers(*mine.pages->tpLister, mine.web.spaces[0].Titre),
              own ? Names({"Edit", "Visibility", "Share", "Delete"}) : Names({"Share"}));
    mine.pages->ShowSceneList(mine.web.spaces[0]);
    EXPECT_EQ(offers(*mine.pages->SceneLister, *mine.web.scenes[0].Titre),
              own ? Names({"Edit", "Visibility", "Share", "Delete", "ApprovalSend"}) : Names({"Share"}));
  }
}

TEST(Portal, WhoShutsPeopleOutIsToldThatTheyAreInside) {
  Pages mine;
  const auto space = std::make_shared<SimpleTP>(mine.web.spaces[0]);
  const auto scene = std::make_shared<TPScene>(mine.web.scenes[0]);
  space->player_count = scene->player_count = 3;
  const std::string words = QueltLoc::Plural("portal.inside", 3, {3});
  const auto warns = [&](const std::string& page) {
    const auto labels = mine.stage.Find(page).AllBelow<Label>(false);
    // The label may exist all the time; what counts is whether it can be seen.
    return std::ranges::any_of(labels, [&](Label* label) { return label->node().shown() && label->text() == words; });
  };
  const struct {
    std::function<void()> open;
    std::string page, see, closes, leavesOpen;
  } cases[]{
      {[&] { mine.pages->ShowUpdateTPInterface(space); }, "SpaceVisibility", "/See/", "Choice1", "Choice2"},
      {[&] { mine.pages->ShowUpdateSceneInterface(scene); }, "SceneVisibility", "/See/", "Choice2", "Choice1"},
      {[&] { QueltVisibilitySheet::OpenSpace(space, {}); }, "QueltVisibility", "/Card/Body/See/", "Choice1", "Choice2"},
  };
  for (const auto& it : cases) {
    it.open();
    // The open choice comes first and must not warn, though the same three people are inside.
    for (const std::string& choice : {it.leavesOpen, it.closes}) {
      mine.stage.Run(0.6);
      mine.stage.Click(it.page + it.see + choice);
      mine.stage.Run(0.3);
      EXPECT_EQ(warns(it.page), choice == it.closes) << it.page << " " << choice;
    }
  }
}

TEST(Portal, AfterAFailureOnlyTheMissingFilesGoAgain) {
  Pages mine;
  Stage& stage = mine.stage;
  mine.pages->ShowSceneUploadDocuments(std::make_shared<TPScene>(mine.web.scenes[0]));
  for (const char* file : {"board.jpg", "garden.jpg", "planets.jpg"}) {
    stage.Run(0.3);
    stage.Click("Kinds/IMG/Head/Add");
    stage.Run(0.4);
    // Two clicks per file: first into the folder of samples, then on the picture itself. The
    // labels are read anew for the second, as the dialog shows something else by then.
    for (const std::string& words : {QueltLoc::Get("picker.samples"), std::string(file)}) {
      std::vector<Label*> labels = stage.Find("FileDialog").AllBelow<Label>(false);
      auto found = std::ranges::find(labels, words, [](Label* label) { return label->text(); });
      ASSERT_NE(found, labels.end()) << words;
      stage.Click((*found)->node().Above<QueltButton>()->node());
      stage.Run(0.3);
    }
    stage.Click("FileDialog/Card/Foot/Confirm");
  }
  mine.web.refuses = "garden";
  stage.Run(0.3);
  stage.Click("upload.files");
  auto said = [&] { return stage.Find("Documents/Body/Foot/Status").Get<Label>()->text(); };
  ASSERT_TRUE(mine.Until([&] { return said() == QueltLoc::Get("docs.uploadFailed", {"garden"}); })) << said();
  stage.Run(1);  // buttons rest for a moment
  stage.Click("upload.files");
  ASSERT_TRUE(mine.Until([&] { return said() == QueltLoc::Get("docs.allUploaded"); })) << said();
  std::vector<std::string> sent;
  for (const Json& file : mine.web.saved) sent.push_back(TextOf(file, "Titre"));
  // Refused files are recorded as well, so garden stands here twice. As planets comes after the
  // second one, the first attempt ended at the refusal, and board wasn't sent again.
  EXPECT_EQ(sent, (std::vector<std::string>{"board", "garden", "garden", "planets"}));
}

// Its maker has just said that others shall not find it.
TEST(Portal, ASceneInAHiddenSpaceIsHiddenAndShowsItsSurroundings) {
  Maker greta("greta");
  greta.stage.Click("Tabs/PortalPanel");
  greta.Run(0.3);
  greta.CreateSpace("Titration", true);
  // An ASSERT inside CreateSpace ends only that helper. Without this line the test would go on
  // without a space.
  if (testing::Test::HasFatalFailure()) return;
  MySceneCreator& form = *greta.Pages().createSceneInterface;
  // The surroundings come from the backend, and until one is selected there is nothing to change.
  ASSERT_TRUE(greta.Until([&] { return bool(form.latestEnvironemntSelected); }));
  greta.Run(0.5);
  form.SetSelectedEnvironementByName("laboratory");
  EXPECT_TRUE(greta.Until([&] {
    const auto& picture = form.displayImage->sprite();
    return picture && picture->name == "laboratory.webp";
  })) << "one sees beforehand what the card will show";
  greta.stage.Click("SceneForm/Body/Side/Submit");
  const SceneElement* card = nullptr;
  // Assigns on purpose: the search is repeated until a card is there, and the checks below use the
  // one found.
  ASSERT_TRUE(greta.Until([&] { return (card = greta.stage.Find("Levels").Below<SceneElement>(false)); }));
  EXPECT_FALSE(QueltPopup::IsOpen()) << "nobody asks whether all shall find it";
  EXPECT_EQ(card->sceneData->Visibility, "unlisted");
  // Nobody chose a picture, so the card takes the one of its surroundings.
  EXPECT_TRUE(card->sceneData->Image.value_or("").ends_with(".webp")) << card->sceneData->Image.value_or("");
}

// It has just led there.
TEST(Portal, TheTourOfTheHomeScreenGivesWayToTheSceneThatOneHasMade) {
  Maker greta("greta");
  Stage& stage = greta.stage;
  Quelt::Tutorial::QueltHomeTour::Begin();
  ASSERT_TRUE(greta.Until([&] { return stage.Has("Choice_en") && stage.Find("Choice_en").shown(); }, 20));
  greta.Run(1);
  stage.Click("Choice_en");
  greta.Run(5);
  stage.Tap("TopBar/home.createSpace");
  ASSERT_TRUE(greta.Until([&] { return !greta.Pages().createTpInterface->categories.empty(); }));
  greta.Run(0.5);
  stage.TypeInto("SpaceName", "Falling bodies");
  stage.Click("SpaceForm/Body/Side/Submit");
  MySceneCreator& form = *greta.Pages().createSceneInterface;
  ASSERT_TRUE(greta.Until([&] { return form.node().shown() && form.latestEnvironemntSelected; }));
  greta.Run(0.5);
  stage.Click("SceneForm/Body/Side/Submit");
  const auto isSeen = [&] {
    const auto* card = stage.Find("Levels").Below<SceneElement>(false);
    return card && card->node().shown();
  };
  ASSERT_TRUE(greta.Until(isSeen));
  // Being seen once isn't enough: the tour could still cover the card or lead away from it, so it
  // is looked at again after three seconds.
  greta.Run(3);
  EXPECT_TRUE(isSeen());
  EXPECT_FALSE(Quelt::Tutorial::QueltCoach::Explains());
}

TEST(Portal, SomebodyNewMakesASpaceAndASceneAndEntersIt) {
  Maker nora("nora");
  Stage& stage = nora.stage;
  stage.Click("Tabs/PortalPanel");
  const std::string first = "Browse/Spaces/Empty/Empty/spaces.create";
  ASSERT_TRUE(nora.Until([&] { return stage.Has(first) && stage.Find(first).shown(); }));
  stage.Click(first);
  EXPECT_TRUE(nora.Pages().createTpInterface->node().shown()) << "an empty page says how to begin";
  stage.Click("SpaceForm/TopBar/Back");
  nora.Run(0.3);
  // Starts over from the empty list, since going back has closed the untouched form.
  nora.CreateSpace("Welcome day");
  if (testing::Test::HasFatalFailure()) return;
  MySceneCreator& form = *nora.Pages().createSceneInterface;
  EXPECT_EQ(form.title->text(), "Welcome day") << "its first scene has its name";
  ASSERT_TRUE(nora.Until([&] { return bool(form.latestEnvironemntSelected); }));
  // Takes the suggested title away, to see that the form refuses to be sent without one and marks
  // the field.
  form.title->SetText("");
  nora.Run(0.3);
  stage.Click("SceneForm/Body/Side/Submit");
  EXPECT_EQ(nora.Status("SceneForm"), QueltLoc::Get("form.titleShort"));
  EXPECT_TRUE(form.title->node().Above<QueltField>()->HasError());
  nora.Run(0.3);
  stage.TypeInto("SceneName", "First steps");
  stage.TypeInto("SceneDescription", "Look around");
  nora.ChoosePicture("SceneForm");
  // The picture counts as chosen once the form has its path, which takes longer than the dialog
  // needs to close.
  ASSERT_TRUE(nora.Until([&] { return !form.choosenImagePath.empty(); }, 10));
  stage.Click("SceneForm/Body/Side/Submit");
  const char* ask = "ApprovalSend";
  ASSERT_TRUE(nora.Until([&] { return stage.Has(ask) && stage.Find(ask).shown(); })) << nora.Status("SceneForm");
  EXPECT_FALSE(QueltPopup::IsOpen()) << "it is empty: nobody asks yet whether all shall find it";

  // It may be listed for everybody, once somebody has looked at it.
  nora.Run(0.5);
  stage.Click(ask);
  ASSERT_TRUE(nora.Until([] { return QueltApprovalSheet::IsOpen(); }));
  nora.Run(0.6);
  stage.TypeInto("QueltApproval/Card/Body/Field", "For the new ones");
  // The sheet holds typed words, so a click beside it must leave it open for the next one.
  stage.ClickAt({9, 9});  // a slip beside it
  stage.Click("QueltApproval/Card/Footer/approval.send");
  ASSERT_TRUE(nora.Until([] { return !QueltApprovalSheet::IsOpen(); }));
  ASSERT_TRUE(nora.Until([&] {
    auto* card = stage.Find("Levels").Below<SceneElement>(false);
    return card && card->sceneData->ApprovalStatus == "sent";
  }));

  // Until then it is hers alone.
  nora.Run(0.5);
  stage.Click("First steps/Tools/Visibility");
  nora.Run(0.6);
  stage.Click("QueltVisibility/Card/Body/See/Choice2");
  nora.Run(0.3);
  stage.Click("QueltVisibility/Card/Footer/common.save");
  // One card is kept through the wait, and its data must change in place when the answer comes.
  auto& card = *stage.Find("Levels").Below<SceneElement>(false);
  ASSERT_TRUE(nora.Until([&] { return card.sceneData->Visibility == "private"; }, 10));
  stage.Press(Key::Escape);
  EXPECT_FALSE(QueltVisibilitySheet::IsOpen());

  nora.Run(0.5);
  stage.Click("First steps");
  nora.Run(0.6);
  // Selecting the scene has opened its details, and with them the way in becomes the main step.
  const auto& create = *stage.Find("Levels/Head/levels.create").Get<QueltButton>();
  EXPECT_EQ(create.variant, ButtonVariant::Secondary) << "to enter comes next, not to make another";
  EXPECT_TRUE(QueltLitGround::IsBelow(card.title->node())) << "one sees of which scene the details are";
  stage.Click("Levels/Details/Column/WaysIn/Together");
  ASSERT_TRUE(nora.Arrive());
  EXPECT_TRUE(Multiplayer::InRoom());
  Quelt::Share::QueltShareSheet::Open(*Quelt::Share::ShareTarget::Here());
  EXPECT_TRUE(nora.Until([&] { return stage.Has("NotListed"); }, 10)) << "others can't find it yet";
  stage.Press(Key::Escape);

  // She comes back to where she chose it, and a double click is a way in, too.
  ASSERT_TRUE(nora.GoHome());
  ASSERT_TRUE(nora.Until([&] { return stage.Find("Levels").Below<SceneElement>(false); }));
  nora.Run(0.5);
  stage.Click("First steps");
  // Together with the click before, this makes the double click. Pressing and releasing come half
  // a second of frame time apart and must still count as its second half.
  for (const bool down : {true, false}) {  // the second one, while frames are slow
    stage.Frame(0.5);
    stage.HoldMouse(down);
  }
  ASSERT_TRUE(nora.Arrive());
}
