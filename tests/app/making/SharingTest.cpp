/*
 * Tests how a scene or space is shared and entered again, from the text of a link up to two people
 * meeting in a room. The first tests call the parsing and file helpers directly with tables of
 * input and expected output, some of them without any stage. The later ones drive the whole app
 * through a Visitor, who clicks, types and waits until the interface shows the next state. Where
 * several people take part, what one reads from the share sheet is kept in a variable outside that
 * person's block, and the next person types or submits it. The order of steps matters there,
 * because each wait makes sure that the window for the following click is present.
 */
#include <gtest/gtest.h>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/making/sharing/LinkHandoff.h"
#include "app/making/sharing/LinkScheme.h"
#include "app/making/sharing/QueltJoinCodeSheet.h"
#include "app/making/sharing/QueltSceneCode.h"
#include "app/making/sharing/QueltShareSheet.h"
#include "app/making/sharing/SceneJoiner.h"
#include "app/network/Multiplayer.h"
#include "base/data/Files.h"
#include "base/words/Dates.h"
#include "engine/input/Clipboard.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Account.h"

using namespace Quelt::UI;
using namespace Quelt::Share;

TEST(Sharing, LinksAreReadOrSayWhatIsWrong) {
  Stage stage(StartQuelt);
  struct Case {
    const char* link;
    const char* leadsTo;  // or the key of what is wrong
  };
  // The kind of scene decides which ids are good: 0 is refused for LearningMode, yet it is a valid
  // QueltSpace, since those go by name. The number 1 in place of a kind reads as TrainingMode. A
  // web address counts when its link parameter holds an encoded link, so the one with
  // "&link=quelt%3A%2F%2F..." gives LearningMode:42, while the bare https address is not a Quelt
  // link. A stray percent sign, as in "100%", is kept as it stands.
  for (const Case& it :
       {Case{"QUELT://OpenScene/learningmode/42", "LearningMode:42"},
        {" \"quelt://openscene/LearningMode/42\" ", "LearningMode:42"},
        {"quelt://openscene//TrainingMode//45/extra?x=1#top", "TrainingMode:45"},
        {"https://example.org/play/?from=mail&link=quelt%3A%2F%2Fopenscene%2FLearningMode%2F42#top", "LearningMode:42"},
        {"quelt://openscene/1/45", "TrainingMode:45"},
        {"quelt://openscene/QueltSpace/Science%20Lab", "QueltSpace:Science Lab"},
        {"quelt://openscene/QueltSpace/A%2FB", "QueltSpace:A/B"},
        {"quelt://openscene/QueltSpace/100%", "QueltSpace:100%"},
        {"quelt://openscene/QueltSpace/0", "QueltSpace:0"},
        {"", "link.error.empty"},
        {"https://example.org", "link.error.notQuelt"},
        {"quelt://", "link.error.noAction"},
        {"quelt://openscene/LearningMode", "link.error.incomplete"},
        {"quelt://openscene/LearningMode/%20", "link.error.noId"},
        {"quelt://openscene/LearningMode/0", "link.error.badId"},
        {"quelt://openscene/LearningMode/abc", "link.error.badId"}}) {
    Reading<DeepLinkRequest> request = DeepLinkRequest::Parse(it.link);
    // A request that parsed is compared by its name, a failed one by its translated reason. A link
    // that parses although an error is expected therefore fails too, because its name is then held
    // against the bare key.
    EXPECT_EQ(request ? request->Name() : request.why, request ? it.leadsTo : QueltLoc::Get(it.leadsTo)) << it.link;
  }
  // This message names the action that was not understood, so the expected text needs "open"
  // filled in and does not fit the table above.
  EXPECT_EQ(DeepLinkRequest::Parse("quelt://open/LearningMode/4").why, QueltLoc::Get("link.error.action", {"open"}));
  // Build has to escape what would otherwise split or garble the link: the slash in "A/B" must not
  // start a new part, and accents, spaces and percent signs must come back unchanged.
  for (const char* name : {"Science Lab", "A/B", "Été à 100 %"}) {
    Reading<DeepLinkRequest> back = DeepLinkRequest::Parse(DeepLinkRequest::Build(DeepLinkRequest::QueltSpace, name));
    EXPECT_EQ(back->id, name);
  }
}

TEST(Sharing, AnotherStartHandsItsLinkOver) {
  Stage stage(StartQuelt);
  const std::string file = Files::Data() + "/deeplink.handoff", link = "quelt://openscene/LearningMode/3";
  // Whole seconds, because the file begins with the time as a plain integer, followed by a bar and
  // the link.
  const int64_t now = Dates::WholeSeconds(Dates::Now());
  struct Case {
    std::string content;
    std::optional<std::string> link;
  };
  // A link from 100 seconds ago is still taken, while one from 200 seconds ago or 200 seconds
  // ahead is dropped. Text before the bar that is no number, like "soon", is cut off without an
  // age check. With no bar the whole content counts, less its line break, and with nothing before
  // the bar the bar stays in the result.
  for (const Case& it : {Case{std::to_string(now - 100) + "|" + link, link},
                         {std::to_string(now - 200) + "|" + link, {}},
                         {std::to_string(now + 200) + "|" + link, {}},
                         {"soon|" + link, link},
                         {link + "\n", link},
                         {"|" + link, "|" + link}}) {
    Files::Write(file, it.content);
    EXPECT_EQ(LinkHandoff::Take(), it.link) << it.content;
    // Taking uses the file up even when its link was too old, so the same link cannot be followed
    // a second time.
    EXPECT_FALSE(Files::Exists(file));
  }
}

TEST(Sharing, TheDesktopOpensLinksWithThisProgramUnlessSomebodyChoseAnother) {
  const std::string ours = "x-scheme-handler/quelt=quelt.desktop\n";
  // The entry goes directly below an existing [Default Applications] heading, and the section is
  // added at the end if there is none. An entry that names another program for the same scheme is
  // left alone.
  for (auto [list, wanted] :
       {std::pair<std::string, std::string>{"", "[Default Applications]\n" + ours},
        {"[Added Associations]\na=b\n\n", "[Added Associations]\na=b\n[Default Applications]\n" + ours},
        {"[Default Applications]\na=b\n", "[Default Applications]\n" + ours + "a=b\n"},
        {"[Default Applications]\nx-scheme-handler/quelt=other.desktop\n",
         "[Default Applications]\nx-scheme-handler/quelt=other.desktop\n"}}) {
    EXPECT_EQ(LinkScheme::WithUs(list), wanted);
    // Applying it to its own result must change nothing, otherwise each further run would add the
    // line again.
    EXPECT_EQ(LinkScheme::WithUs(wanted), wanted);
  }
}

TEST(Sharing, CodesAreFoundInWhatPeopleType) {
  struct Case {
    const char *typed, *code;
    bool valid;
  };
  // Find normalises without judging: "ab-cd efgh" loses its separators and becomes ABCDEFGH, and a
  // web address gives its path part in capitals. Eight characters alone do not make a code valid,
  // since ABCD1234 is found but then refused by IsValid.
  for (const Case& it : {Case{"ab-cd efgh", "ABCDEFGH", true},
                         {"https://example.org/k7q2mnpr/?from=mail", "K7Q2MNPR", true},
                         {"ABCD1234", "ABCD1234", false},
                         {"ABC", "ABC", false},
                         {"", "", false}}) {
    EXPECT_EQ(QueltSceneCode::Find(it.typed), it.code);
    EXPECT_EQ(QueltSceneCode::IsValid(it.code), it.valid) << it.code;
  }
}

TEST(Sharing, ALinkIsFoundInTheMessageAroundIt) {
  const std::string link = "quelt://openscene/LearningMode/42", web = "https://play.quelt.example/play/?link=";
  // Punctuation that people put around a link must not end up in its id, so "42." still yields 42.
  // The encoded link inside a web address comes back in its plain form.
  for (const std::string& message :
       {link, "Join me: " + link, link + ".", link + "\nSee you there", "(" + link + ")", "Join me: <" + link + ">!",
        "Here: " + web + "quelt%3A%2F%2Fopenscene%2FLearningMode%2F42, at ten"})
    EXPECT_EQ(DeepLinkRequest::In(message), link) << message;
  // A bare code, or a web address that merely carries one, is no link and gives an empty string.
  for (const char* other : {"", "K7Q2MNPR", "See https://example.org/k7q2mnpr/", "Scene 42, please"})
    EXPECT_EQ(DeepLinkRequest::In(other), "") << other;
}

TEST(Sharing, SomebodyComesByTheCodeThatTheyWereGiven) {
  // Declared outside the block so that the code outlives the first visitor, whose app ends with
  // the block before the second one starts.
  std::string code;
  {
    Visitor mila;
    const ShareTarget morning = ShareTarget::Scene(mila.FindScene("Morning in the studio"));
    QueltShareSheet::Open(morning);
    QueltShareSheet::Close();
    EXPECT_FALSE(mila.stage.Has("QueltShare")) << "at once, though the answer is still on its way";
    // Opened again right after closing, so the request of the first sheet may still be unanswered
    // while the second one waits for its code.
    QueltShareSheet::Open(morning);
    ASSERT_TRUE(mila.Until([&] { return mila.stage.Find("QueltShare").Find("share.code"); }));
    code = mila.stage.Find("QueltShare/Card/Body/share.code/Row/Words").Get<Label>()->text();
    ASSERT_TRUE(QueltSceneCode::IsValid(code)) << code;
    mila.Run(1);
    EXPECT_FALSE(mila.stage.Has("NotListed"));
  }
  Visitor jonas("jonas");
  Stage& stage = jonas.stage;
  jonas.Run(0.5);
  stage.Click("JoinCode");
  jonas.Run(0.5);
  // The link stands in a sentence and ends with a full stop. Pasting it is enough: the popup has
  // to come up without a click on the open button.
  Clipboard::Write("Join me: quelt://openscene/LearningMode/99999.");
  stage.Press(Key::LeftControl, Key::V);
  ASSERT_TRUE(jonas.Until([] { return QueltPopup::IsOpen() && !QueltPopup::IsBusy(); })) << "the link is followed";
  stage.Press(Key::Escape);
  jonas.Run(0.5);
  stage.Click("JoinCode");
  jonas.Run(0.5);
  const auto& go = *stage.Find("QueltJoinCode/Card/Footer/code.open").Get<QueltButton>();
  // A copy of the colour, taken while the field is still empty, so that it can be compared after
  // typing has changed the button.
  const Color greyed = go.background->color();
  // Eight letters once the dash is gone, so the button becomes active and the refusal has to come
  // from the lookup instead of from the shape of the code.
  stage.TypeInto("QueltJoinCode/Card/Body/Field", "AAAA-AAAA");
  EXPECT_NE(go.background->color(), greyed);
  stage.Click("QueltJoinCode/Card/Footer/code.open");
  const std::string unknown = QueltLoc::Get("code.error.notFound");
  ASSERT_TRUE(jonas.Until([&] {
    for (Label* label : stage.Find("QueltJoinCode").AllBelow<Label>(false)) {
      if (label->text() == unknown) return true;
    }
    return false;
  }));
  stage.Press(Key::Escape);
  jonas.Run(0.5);
  stage.Click("JoinCode");
  jonas.Run(0.5);
  stage.TypeInto("QueltJoinCode/Card/Body/Field", code);
  stage.Click("QueltJoinCode/Card/Footer/code.open");
  ASSERT_TRUE(jonas.Until([] { return QueltPopup::IsOpen() && !QueltPopup::IsBusy(); }));
  ASSERT_TRUE(jonas.Arrive());
  EXPECT_TRUE(Multiplayer::InRoom());
  // The same link leads nowhere new.
  DeepLinkRouter::Submit(
      DeepLinkRequest::Build(DeepLinkRequest::LearningMode, jonas.FindScene("Morning in the studio").Id.value()));
  ASSERT_TRUE(jonas.Until([] { return QueltPopup::IsOpen() && !QueltPopup::IsBusy(); }));
  EXPECT_EQ(stage.Find("QueltPopup").Below<QueltPopupView>()->titleText->text(), QueltLoc::Get("link.alreadyHere"));
}

namespace {

// Whether this stands somewhere in the window.
bool Reads(Stage& stage, std::string_view window, const std::string& words) {
  // Has is asked first, so Find runs only for a window that exists. The label must be shown and
  // match in full; a text that merely contains the words does not count.
  return stage.Has(window) && std::ranges::any_of(stage.Find(window).AllBelow<Label>(false), [&](Label* label) {
           return label->node().shown() && label->text() == words;
         });
}

// One row of the table below: how a scene is created, followed by the text keys that its owner and
// a stranger should meet.
struct SharedScene {
  std::string title, visibility, password;
  const char* hint;  // what its owner reads about who gets in
  bool listed;
  const char *byCode, *byLink;  // what somebody else reads: the question whether to enter, or why not
  // Empty at first; both are filled in from the owner's share sheet and used later by the second
  // person.
  std::string code = {}, link = {};
};

}  // namespace

// An owner shares a scene of each kind, an administrator approves those for everybody, and a second person tries to get
// in by the list, by code and by link.
TEST(Sharing, ASecondPersonGetsInOrReadsWhyNot) {
  const std::string school = "Night school", secret = "open sesame";
  // Listed and unlisted scenes open by code and by link alike. A private one is refused either
  // way, though with different words. The one with a password refuses its code but asks for the
  // password when its link is followed. "Open day" has to stay first, because its link serves
  // below as the newer one.
  std::array scenes{
      SharedScene{"Open day", "listed", "", "share.hint", true, "link.ask.title", "link.ask.title"},
      SharedScene{"Friends only", "unlisted", "", "share.hint", false, "link.ask.title", "link.ask.title"},
      SharedScene{"My drafts", "private", "", "share.hint.private", false, "code.error.notFound", "link.unavailable"},
      SharedScene{"Exam", "listed", secret, "share.hint.password", true, "code.error.locked", "visibility.ask.title"}};
  std::string space;
  {
    Visitor ines("ines");
    // Posts a record as the signed-in owner and waits for the answer. A failure is reported with
    // its route and yields an empty Json, so the test goes on instead of stopping here.
    const auto ask = [&](const std::string& route, const Json& record) {
      auto asked = QueltCreatorApi::Post<Json>(route, record);
      EXPECT_TRUE(ines.Until([&] { return asked.Done(); }) && asked.Result()) << route;
      return asked.Result() ? *asked.Result() : Json();
    };
    space = TextOf(ask("/tps/add", {{"Titre", school}, {"See", 1}}), "id");
    for (const SharedScene& scene : scenes) {
      Json record{{"idTp", space}, {"Titre", scene.title}, {"Visibility", scene.visibility}};
      if (!scene.password.empty()) record["Password"] = scene.password;
      const std::string id = TextOf(ask("/scenes/add", record), "id");
      // Approval is requested just for the listed scenes, so those are the ones the administrator
      // finds waiting.
      if (scene.listed) ask("/scenes/requestApproval", {{"Id", id}, {"Message", "For all"}});
    }
    Stage& stage = ines.stage;
    stage.Click("Tabs/PortalPanel");
    const auto card = [&](const std::string& title) { return stage.Find("Menus/PortalPanel").Find(title); };
    ASSERT_TRUE(ines.Until([&] { return card(school); }));
    ines.Run(0.5);
    stage.Click(*card(school));
    // Taken by reference without const, because the code and link read here are written back into
    // the table.
    for (SharedScene& scene : scenes) {
      SCOPED_TRACE(scene.title);
      ASSERT_TRUE(ines.Until([&] { return card(scene.title); }));
      ines.Run(0.5);
      stage.Click(*card(scene.title)->Child("Tools/Share"));
      ASSERT_TRUE(ines.Until([&] { return stage.Find("QueltShare").Find("share.link"); }));
      EXPECT_TRUE(ines.Until([&] { return Reads(stage, "QueltShare", QueltLoc::Get(scene.hint)); }, 10));
      const Node& code = stage.Find("QueltShare/Card/Body/share.code");
      // True for "Open day" and "Friends only", false for "My drafts" and "Exam". Comparing with a
      // string_view compares the characters; two plain char pointers would compare addresses.
      EXPECT_EQ(code.shown(), scene.byCode == std::string_view("link.ask.title")) << "where the code alone leads in";
      // Read even where the row is hidden, so that the second person can later type such a code
      // and be refused.
      scene.code = code.Child("Row/Words")->Get<Label>()->text();
      scene.link = stage.Find("QueltShare/Card/Body/share.link/Row/Words").Get<Label>()->text();
      ines.Run(0.5);
      stage.Click("QueltShare/Card/Footer/common.close");
      ASSERT_TRUE(ines.Until([&] { return !stage.Has("QueltShare"); }, 10));
    }
  }
  {
    Visitor mila;
    Stage& stage = mila.stage;
    // Set before the home scene is loaded, since the notice about waiting scenes is looked for
    // once that scene is up.
    UserData::Instance->isAdmin = true;
    BundleLoader::Instance->LoadScene("HomeScene");  // where she finds out what waits
    const std::string waiting = "approval.waiting";
    ASSERT_TRUE(mila.Until([&] { return stage.Has(waiting) && stage.Find(waiting).shown(); }));
    mila.Run(0.5);
    stage.Click(waiting);
    for (const SharedScene& scene : scenes) {
      if (!scene.listed) continue;
      mila.Run(0.5);
      for (Label* label : stage.Find("QueltWaiting").AllBelow<Label>(false)) {
        if (label->text() != scene.title) continue;
        // The accept button is looked up from the parent of the matching title, so the decision
        // falls on this scene and not on another in the list. The loop stops after the click
        // because the entry is about to disappear, which the next wait checks.
        stage.Click(*label->node().parent()->Find("approval.decide.accept"));
        break;
      }
      EXPECT_TRUE(mila.Until([&] { return !Reads(stage, "QueltWaiting", scene.title); }, 10)) << scene.title;
    }
  }

  Visitor jonas("jonas");
  Stage& stage = jonas.stage;
  // An answer may appear in the popup, in the password prompt or inside the code sheet, depending
  // on the way taken, so all three are searched for up to 15 seconds.
  const auto reads = [&](std::string_view key) {
    return jonas.Until(
        [&] {
          return std::ranges::any_of(std::array{"QueltPopup", "QueltPrompt", "QueltJoinCode"},
                                     [&](const char* window) { return Reads(stage, window, QueltLoc::Get(key)); });
        },
        15);
  };
  // Ends back at home, so that each attempt starts from the same place.
  const auto getsIn = [&] {
    EXPECT_TRUE(jonas.Arrive() && Multiplayer::InRoom());
    EXPECT_TRUE(jonas.GoHome());
    jonas.Run(0.5);
  };

  // By the list, he finds those that are for everybody.
  TPSLoader& list = *TPSLoader::Instance;
  stage.Click(list.searchField->node());
  stage.Type(school);
  ASSERT_TRUE(jonas.Until([&] { return list.tpSpawnContent->Find(school); }));
  jonas.Run(0.5);
  stage.Click(*list.tpSpawnContent->Find(school));
  jonas.Run(0.8);
  stage.Click("SingleWayIn/Enter");
  ASSERT_TRUE(jonas.Until([&] { return list.InScenes() && !list.sceneTpContent->children().empty(); }));
  for (const SharedScene& scene : scenes) {
    SCOPED_TRACE(scene.title);
    Node* card = list.sceneTpContent->Find(scene.title);
    // The card must be there for listed scenes and missing for the others: neither an unlisted nor
    // a private scene may show up in the list.
    ASSERT_EQ(card != nullptr, scene.listed);
    // Leaves "Exam" alone to go on: its password question is opened and dismissed, which keeps the
    // list in place for entering "Open day" afterwards.
    if (!card || scene.password.empty()) continue;
    stage.Click(*card);
    jonas.Run(0.8);
    stage.Click("WaysIn/Together");
    EXPECT_TRUE(reads("visibility.ask.title"));
    jonas.Run(0.5);
    stage.Press(Key::Escape);
    jonas.Run(0.5);
  }
  stage.Click(*list.sceneTpContent->Find("Open day"));
  jonas.Run(0.8);
  stage.Click("WaysIn/Together");
  getsIn();

  for (const SharedScene& scene : scenes) {
    SCOPED_TRACE(scene.title);
    // Each scene is tried twice, first by code and then by link, which makes eight attempts for
    // the four scenes.
    for (const bool byCode : {true, false}) {
      const std::string_view wanted = byCode ? scene.byCode : scene.byLink;
      if (byCode) {
        stage.Click("JoinCode");
        jonas.Run(0.5);
        stage.TypeInto("QueltJoinCode/Card/Body/Field", scene.code);
        stage.Click("QueltJoinCode/Card/Footer/code.open");
      } else {
        DeepLinkRouter::Submit(scene.link);
      }
      EXPECT_TRUE(reads(wanted)) << wanted << (byCode ? " by its code" : " by its link");
      jonas.Run(0.5);
      // Reached by the link of "Exam". The password is typed only after that link is submitted
      // again, because the newer link has replaced the first question. The right password then
      // leads to the ordinary question whether to enter.
      if (wanted == "visibility.ask.title") {
        // A newer link takes the place of one whose question is still open.
        DeepLinkRouter::Submit(scenes.front().link);
        EXPECT_TRUE(reads("link.ask.title"));
        jonas.Run(0.5);
        stage.Press(Key::Escape);
        jonas.Run(0.5);
        DeepLinkRouter::Submit(scene.link);
        EXPECT_TRUE(reads(wanted));
        jonas.Run(0.5);
        stage.TypeInto("QueltPrompt/Card/Field0", secret);
        stage.Press(Key::Enter);
        EXPECT_TRUE(reads("link.ask.title"));
      }
      // Matches both "link.ask.title" and "visibility.ask.title", as the password has been given
      // by now. Anything else is a refusal, whose window must be closed before the next attempt.
      if (wanted.ends_with("ask.title")) {
        getsIn();
      } else {
        stage.Press(Key::Escape);
        jonas.Run(0.5);
      }
    }
  }

  // Later tests find their own spaces where these are by themselves.
  const ServiceProcess& service = Visitor::Service();
  // The owner's app ended with her block, so she signs in afresh over a plain web session to
  // delete the space by its id.
  Web web;
  web.Trust(service.address(), service.Certificate());
  Account::SignIn(web, service.address(), "ines", "hello ines").Post("/tps/delete", {{"Id", space}});
}

TEST(Sharing, AReadyMadeSpaceIsSharedWhereOneReadsAboutItAndEnteredByItsLink) {
  Visitor mila;
  Stage& stage = mila.stage;
  stage.Click("Tabs/WorldsPanel");
  ASSERT_TRUE(
      mila.Until([&] { return stage.Has("World") && stage.Find("WorldsView").Below<QueltSpaceIdentifier>(false); }));
  mila.Run(0.5);
  stage.Click(stage.Find("WorldsView").Below<QueltSpaceIdentifier>(false)->node());
  mila.Run(1);
  stage.Click("QueltSpace/Details/Share");
  const std::string row = "QueltShare/Card/Body/share.link/Row/Words";
  ASSERT_TRUE(mila.Until([&] { return stage.Find("QueltShare").Find("share.link"); }));
  // Copied out of the label, so the link is still at hand after the sheet is closed.
  const std::string link = stage.Find(row).Get<Label>()->text();
  EXPECT_TRUE(link.starts_with("quelt://openscene/QueltSpace/")) << link;
  QueltShareSheet::Close();
  // Switched after the link was read: the space is still found under "Museum" while its shared
  // title is translated, and the earlier link must still lead into a room.
  QueltLoc::SetLanguage("fr");
  const QueltSpaceScene* museum = QueltSpaceCatalog::Find(QueltSpaceCatalog::Instance().Spaces(), "Museum");
  ASSERT_TRUE(museum);
  EXPECT_EQ(ShareTarget::Space(*museum).title, "Musée");
  DeepLinkRouter::Submit(link);
  ASSERT_TRUE(mila.Until([] { return QueltPopup::IsOpen() && !QueltPopup::IsBusy(); }));
  ASSERT_TRUE(mila.Accept([] { return Multiplayer::InRoom(); }));
}

TEST(Sharing, ASceneIsEnteredByItsNumber) {
  Visitor mila;
  const TPScene scene = mila.FindScene("Morning in the studio");
  SceneJoiner::instance->JoinScene(DeepLinkRequest::LearningMode, *scene.Id);
  ASSERT_TRUE(mila.Arrive());
  // The room's name is built from the scene's number, so a scene with id 42 gives a name beginning
  // with "scene-42-together-". It is read after arriving, when there is a room to ask.
  EXPECT_TRUE(Multiplayer::Client().room()->name.starts_with("scene-" + *scene.Id + "-together-"));
}
