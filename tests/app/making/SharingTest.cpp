#include <gtest/gtest.h>

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/making/sharing/LinkHandoff.h"
#include "app/making/sharing/LinkScheme.h"
#include "app/making/sharing/QueltJoinCodeSheet.h"
#include "app/making/sharing/QueltSceneCode.h"
#include "app/making/sharing/QueltShareSheet.h"
#include "app/making/sharing/SceneJoiner.h"
#include "app/network/Multiplayer.h"
#include "base/Dates.h"
#include "base/Files.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;
using namespace Quelt::Share;

TEST(Sharing, LinksAreReadOrSayWhatIsWrong) {
  Stage stage(StartQuelt);
  struct Case {
    const char* link;
    const char* leadsTo;  // or the key of what is wrong
  };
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
    EXPECT_EQ(request ? request->Name() : request.why, request ? it.leadsTo : QueltLoc::Get(it.leadsTo)) << it.link;
  }
  EXPECT_EQ(DeepLinkRequest::Parse("quelt://open/LearningMode/4").why, QueltLoc::Get("link.error.action", {"open"}));
  for (const char* name : {"Science Lab", "A/B", "Été à 100 %"}) {
    Reading<DeepLinkRequest> back = DeepLinkRequest::Parse(DeepLinkRequest::Build(DeepLinkRequest::QueltSpace, name));
    EXPECT_EQ(back->id, name);
  }
}

TEST(Sharing, AnotherStartHandsItsLinkOver) {
  Stage stage(StartQuelt);
  const std::string file = Files::Data() + "/deeplink.handoff", link = "quelt://openscene/LearningMode/3";
  const int64_t now = Dates::WholeSeconds(Dates::Now());
  struct Case {
    std::string content;
    std::optional<std::string> link;
  };
  for (const Case& it : {Case{std::to_string(now - 100) + "|" + link, link},
                         {std::to_string(now - 200) + "|" + link, {}},
                         {std::to_string(now + 200) + "|" + link, {}},
                         {"soon|" + link, link},
                         {link + "\n", link},
                         {"|" + link, "|" + link}}) {
    Files::Write(file, it.content);
    EXPECT_EQ(LinkHandoff::Take(), it.link) << it.content;
    EXPECT_FALSE(Files::Exists(file));
  }
}

TEST(Sharing, TheDesktopOpensLinksWithThisProgramUnlessSomebodyChoseAnother) {
  const std::string ours = "x-scheme-handler/quelt=quelt.desktop\n";
  for (auto [list, wanted] :
       {std::pair<std::string, std::string>{"", "[Default Applications]\n" + ours},
        {"[Added Associations]\na=b\n\n", "[Added Associations]\na=b\n[Default Applications]\n" + ours},
        {"[Default Applications]\na=b\n", "[Default Applications]\n" + ours + "a=b\n"},
        {"[Default Applications]\nx-scheme-handler/quelt=other.desktop\n",
         "[Default Applications]\nx-scheme-handler/quelt=other.desktop\n"}}) {
    EXPECT_EQ(LinkScheme::WithUs(list), wanted);
    EXPECT_EQ(LinkScheme::WithUs(wanted), wanted);
  }
}

TEST(Sharing, CodesAreFoundInWhatPeopleType) {
  struct Case {
    const char *typed, *code;
    bool valid;
  };
  for (const Case& it : {Case{"ab-cd efgh", "ABCDEFGH", true},
                         {"https://example.org/k7q2mnpr/?from=mail", "K7Q2MNPR", true},
                         {"ABCD1234", "ABCD1234", false},
                         {"ABC", "ABC", false},
                         {"", "", false}}) {
    EXPECT_EQ(QueltSceneCode::Find(it.typed), it.code);
    EXPECT_EQ(QueltSceneCode::IsValid(it.code), it.valid) << it.code;
  }
}

TEST(Sharing, SomebodyComesByTheCodeThatTheyWereGiven) {
  std::string code;
  {
    Visitor mila;
    QueltShareSheet::Open(ShareTarget::Scene(mila.FindScene("Morning in the studio")));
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
  const auto& go = *stage.Find("QueltJoinCode/Card/Footer/code.open").Get<QueltButton>();
  const Color greyed = go.background->color();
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

TEST(Sharing, TheLinkOfASceneWithAPasswordAsksForIt) {
  using Quelt::Approval::QueltSceneVisibility;
  std::string id;
  const auto protect = [&](bool on) {
    Visitor mila;
    const auto scene = std::make_shared<TPScene>(mila.FindScene("By the pond"));
    id = scene->Id.value();
    bool saved = false;
    QueltSceneVisibility::SaveScene(scene, std::string(QueltSceneVisibility::SceneListed), on, on ? "open sesame" : "",
                                    [&](const QueltSceneVisibility::Outcome& outcome) { saved = outcome.ok; });
    EXPECT_TRUE(mila.Until([&] { return saved; }));
    if (!on) return;
    QueltShareSheet::Open(ShareTarget::Scene(*scene));
    const std::string hint = QueltLoc::Get("share.hint.password");
    EXPECT_TRUE(mila.Until([&] {
      return mila.stage.Has("QueltShare") && std::ranges::any_of(mila.stage.Find("QueltShare").AllBelow<Label>(false),
                                                                 [&](Label* one) { return one->text() == hint; });
    })) << "the owner reads that the code isn't enough";
  };
  protect(true);
  {
    Visitor jonas("jonas");
    DeepLinkRouter::Submit(DeepLinkRequest::Build(DeepLinkRequest::LearningMode, id));
    ASSERT_TRUE(jonas.Until([] { return QueltPrompt::Current() != nullptr; }));
    jonas.Run(0.5);
    EXPECT_FALSE(QueltPopup::IsOpen()) << "it lies over the question";
    jonas.stage.TypeInto("QueltPrompt/Card/Field0", "open sesame");
    jonas.stage.Press(Key::Enter);
    ASSERT_TRUE(jonas.Until([] { return QueltPopup::IsOpen() && !QueltPopup::IsBusy(); })) << "enter?";
    EXPECT_TRUE(jonas.Arrive());
  }
  protect(false);
}

// Its owner shares a scene of each kind, and a second person tries its code and its link.
TEST(Sharing, ASecondPersonGetsInOrReadsWhyNot) {
  struct Kind {
    std::string title, visibility, password;
    const char *code, *link;  // the question that comes, or why none does
  };
  const Kind kinds[]{{"Open day", "listed", "", "link.ask.title", "link.ask.title"},
                     {"Friends only", "unlisted", "", "link.ask.title", "link.ask.title"},
                     {"My drafts", "private", "", "code.error.notFound", "link.unavailable"},
                     {"Exam", "listed", "open sesame", "code.error.locked", "visibility.ask.title"}};
  std::map<std::string, std::pair<std::string, std::string>> shared;  // code and number
  {
    Visitor mila;
    const auto ask = [&](const std::string& route, const Json& record) {
      auto asked = QueltCreatorApi::Post<Json>(route, record);
      EXPECT_TRUE(mila.Until([&] { return asked.Done(); }) && asked.Result()) << route;
      return asked.Result() ? *asked.Result() : Json();
    };
    const std::string space = TextOf(ask("/tps/add", {{"Titre", "School"}, {"See", 1}}), "id");
    for (const Kind& kind : kinds) {
      Json scene{{"idTp", space}, {"Titre", kind.title}, {"Visibility", kind.visibility}};
      if (!kind.password.empty()) scene["Password"] = kind.password;
      const std::string id = TextOf(ask("/scenes/add", scene), "id");
      shared[kind.title] = {TextOf(PartOf(ask("/Scenes/shareLink", {{"Id", id}}), "data"), "code"), id};
    }
  }
  Visitor jonas("jonas");
  Stage& stage = jonas.stage;
  const auto says = [&](const std::string& words) {
    return jonas.Until(
        [&] {
          for (const char* window : {"QueltPopup", "QueltPrompt", "QueltJoinCode"}) {
            if (!stage.Has(window)) continue;
            for (Label* label : stage.Find(window).AllBelow<Label>(false)) {
              if (label->node().shown() && label->text() == words) return true;
            }
          }
          return false;
        },
        15);
  };
  for (const Kind& kind : kinds) {
    SCOPED_TRACE(kind.title);
    const auto& [code, id] = shared[kind.title];
    jonas.Run(0.5);
    stage.Click("JoinCode");
    jonas.Run(0.5);
    stage.TypeInto("QueltJoinCode/Card/Body/Field", code);
    stage.Click("QueltJoinCode/Card/Footer/code.open");
    EXPECT_TRUE(says(QueltLoc::Get(kind.code))) << "by its code";
    jonas.Run(0.5);
    stage.Press(Key::Escape);
    jonas.Run(0.5);
    DeepLinkRouter::Submit(DeepLinkRequest::Build(DeepLinkRequest::LearningMode, id));
    EXPECT_TRUE(says(QueltLoc::Get(kind.link))) << "by its link";
    jonas.Run(0.5);
    stage.Press(Key::Escape);
    jonas.Run(0.5);
  }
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
  const std::string link = stage.Find(row).Get<Label>()->text();
  EXPECT_TRUE(link.starts_with("quelt://openscene/QueltSpace/")) << link;
  QueltShareSheet::Close();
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
  EXPECT_TRUE(Multiplayer::Client().room()->name.starts_with("scene-" + *scene.Id + "-together-"));
}
