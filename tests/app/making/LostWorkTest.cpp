// No way out of a room, and no mood of the service, costs a maker their work.
#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "app/room/MainSceneUI.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Application.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using Quelt::UI::QueltPopup;

namespace {

constexpr const char* Script = "Doors";

struct LostWork : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  const Json elsewhere = space.service.AddSpace("The workshop", "Evening", 0);

  bool IsAsked() {
    return space.Until([] { return QueltPopup::IsOpen() && !QueltPopup::IsBusy(); }, 10);
  }
  void Answer(const char* button) {
    space.stage.Run(0.5);
    space.stage.Click(std::string("QueltPopup/Blocker/Panel/Buttons/") + button);
  }
  bool AtHome() { return Scenes::Active().name == "HomeScene"; }
};

// Each kind brings one change, made by hand. The cursor is still in the field where there is one.
struct Work {
  const char* kind;
  const char* route;  // on which it is saved
  void (*change)(LostWork& test, const std::string& words);
  bool (*isSaved)(LostWork& test, const std::string& words);
};

void WriteOnAThing(LostWork& test, const std::string& words) {
  OwnSpace& space = test.space;
  Quelt::Creator::QueltInspectorTabs::chosen = [] { return RuntimeMadeObject::WithId("11"); };
  if (OwnSpace::Element("11").CurrentProps().find("info") == std::string::npos) {
    OwnSpace::Element("11").SetElementBlob(R"({"info":{}})");
    ASSERT_TRUE(space.Until([] { return QueltSceneChanges::Ensure().Count() == 1; }));
    ASSERT_TRUE(space.KeepAll());
    ASSERT_TRUE(space.Until([] { return QueltSceneChanges::Ensure().Count() == 0; }));
  }
  Quelt::Creator::QueltInspectorTabs::Open("info");
  space.stage.Run(0.7);
  space.stage.Click(space.stage.Shown("infoContainer").Below<TextField>(false)->node());
  space.stage.Press(Key::LeftControl, Key::A);
  space.stage.Type(words);
}

void ChangeAScript(LostWork&, const std::string& words) {
  PageManager& pages = *PageManager::Instance;
  PageData* page = pages.GetPageByName(Script);
  if (!page) page = &pages.CreatePage(Script);
  page->VariablesManager->AddVariable(words, VariableType::Int, "3");
  AutoSaveManager::Instance->MarkDirty(page->Id);
}

bool HasScript(LostWork& test, const std::string& words) {
  const std::string scene = test.space.scene["Id"].get<std::string>();
  const auto list = IPageStore::Current().List(scene);
  if (!test.space.Until([&] { return list.Done(); })) return false;
  const Reading<std::vector<PageMetadata>> pages = list.Result();
  for (const PageMetadata& listed : pages ? *pages : std::vector<PageMetadata>()) {
    const auto page = IPageStore::Current().Load(scene, listed.PageId);
    if (test.space.Until([&] { return page.Done(); }) && page.Result() &&
        Record::Write(*page.Result()).find(words) != std::string::npos)
      return true;
  }
  return false;
}

const Work All[] = {
    {"scene", "/scenes/saveObjects", &WriteOnAThing,
     [](LostWork& test, const std::string& words) {
       return test.space.Saved().Textes[0].properties.find(words) != std::string::npos;
     }},
    {"scripts", "/SceneScenarios", &ChangeAScript, &HasScript},
};

struct WayOut {
  const char* name;
  void (*go)(LostWork& test);
};
const WayOut Ways[] = {
    {"home", [](LostWork&) { MainSceneUI::Instance->OnClickLeaveRoom(); }},
    {"closing", [](LostWork&) { Application::Now().AskToClose(); }},
    {"a trainer's order",
     [](LostWork& test) {
       const std::string scene = test.elsewhere["Id"].get<std::string>();
       auto request = DeepLinkRequest::Parse(DeepLinkRequest::Build(DeepLinkRequest::LearningMode, scene));
       request->preConfirmed = request->fromTrainer = true;
       DeepLinkRouter::Instance().Submit(std::move(*request));
     }},
};

TEST_F(LostWork, NobodyLeavesWithoutAQuestionWhileTheServiceFails) {
  for (const UnsavedWork::Kind& kind : UnsavedWork::All()) {
    const bool isTested = std::ranges::any_of(All, [&](const Work& work) { return work.kind == kind.name; });
    constexpr std::string_view Elsewhere[]{"older events", "recordings", "documents", "forms", "lab"};
    const bool isElsewhere = std::ranges::find(Elsewhere, kind.name) != std::end(Elsewhere);
    EXPECT_TRUE(isTested || !kind.count || isElsewhere) << kind.name;
  }
  ASSERT_TRUE(space.Enter());
  space.stage.Run(1);
  int turn = 0;
  for (const Work& work : All) {
    for (const MoodyService::Mood mood : {MoodyService::Broken, MoodyService::Full}) {
      for (const WayOut& way : Ways) {
        const std::string words = "Mind" + std::to_string(++turn);
        SCOPED_TRACE(std::string(work.kind) + ", " + way.name + ", " + std::to_string(mood));
        work.change(*this, words);
        space.service.When(work.route, mood);
        way.go(*this);
        ASSERT_TRUE(IsAsked());
        Answer("ConfirmButton");
        ASSERT_TRUE(space.Until([] { return !QueltPopup::IsOpen() && !UnsavedWork::IsSaving(); }, 60));
        EXPECT_FALSE(AtHome() || Application::Now().quitting) << "it couldn't be saved";
        way.go(*this);
        ASSERT_TRUE(IsAsked()) << "it still isn't";
        space.stage.Run(0.5);
        space.stage.Press(Key::Escape);
        space.stage.Run(0.5);
        EXPECT_FALSE(QueltPopup::IsOpen() || AtHome() || Application::Now().quitting) << "Escape stays";
        space.service.When(work.route, MoodyService::Well);
      }
    }
    MainSceneUI::Instance->OnClickLeaveRoom();
    ASSERT_TRUE(IsAsked());
    Answer("ConfirmButton");
    EXPECT_TRUE(space.Until([] { return UnsavedWork::Count() == 0 && QueltPopup::IsOpen(); }));
    EXPECT_TRUE(work.isSaved(*this, "Mind" + std::to_string(turn))) << work.kind;
    space.stage.Press(Key::Escape);
    space.stage.Run(0.5);
  }
}

TEST_F(LostWork, AScriptKeepsWhatANewerProgramWroteIntoIt) {
  const std::string scene = space.scene["Id"].get<std::string>();
  const Json block{{"guid", "b1"}, {"type", "control_wait_seconds"}, {"colour", "red"}};
  const Json page{{"sceneId", scene}, {"pageId", "newer"}, {"pageName", "Newer"},
                  {"version", 1},     {"mood", "calm"},    {"roots", Json::array({block})}};
  const auto wait = [&](const Task<Reading<Json>>& asked) {
    EXPECT_TRUE(space.Until([&] { return asked.Done(); }));
    return asked.Result();
  };
  wait(QueltCreatorApi::Post<Json>("/SceneScenarios", page));
  ASSERT_TRUE(space.Enter());
  const auto mine = [] { return PageManager::Instance ? PageManager::Instance->GetPage("newer") : nullptr; };
  ASSERT_TRUE(space.Until([&] { return mine(); }));
  PageManager::Instance->RenamePage(*mine(), "Ours");
  AutoSaveManager::Instance->FlushAll();
  ASSERT_TRUE(space.Until([] { return !AutoSaveManager::Instance->IsDirty("newer"); }));
  const auto kept = wait(QueltCreatorApi::Get<Json>("/SceneScenarios/" + scene));
  const std::string text = kept ? WriteJson(*kept) : kept.why;
  for (const char* word : {"Ours", "calm", "red"}) EXPECT_NE(text.find(word), std::string::npos) << text;
}

// Nobody can be asked, since nobody answers. The script waits on this device.
TEST_F(LostWork, AScriptOutlastsALineThatIsGoneForGood) {
  ASSERT_TRUE(space.Enter());
  space.stage.Run(1);
  ChangeAScript(*this, "Bell");
  space.service.Leave();
  ASSERT_TRUE(space.Until([&] { return !Multiplayer::InRoom(); }));
  for (int second = 0; second < 100 && !AtHome(); ++second) space.stage.Run(1);
  ASSERT_TRUE(AtHome());
  space.service.Return();
  space.stage.Run(0.5);
  space.stage.Press(Key::Escape);
  ASSERT_TRUE(space.Until([] { return Multiplayer::Client().ready(); }));
  ASSERT_TRUE(space.Enter());
  EXPECT_TRUE(space.Until([] {
    PageData* page = PageManager::Instance ? PageManager::Instance->GetPageByName(Script) : nullptr;
    return page && page->VariablesManager->GetVariableByKey("Bell");
  }));
  EXPECT_TRUE(HasScript(*this, "Bell"));
}

}  // namespace
