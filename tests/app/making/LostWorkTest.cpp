// No way out of a room, and no mood of the service, costs a maker their work.
#include "app/activity/kit/QueltKit.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/lab/studio/LabLibrary.h"
#include "app/lab/studio/LabStudio.h"
#include "app/making/documents/QueltLibraryStore.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/UnsavedWork.h"
#include "app/older/events/LegacyEvents.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/people/voice/QueltMicrophone.h"
#include "app/room/MainSceneUI.h"
#include "base/data/Files.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Application.h"
#include "engine/sound/Microphone.h"
#include "rooms/wire/UnsavedChanges.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"

using Quelt::UI::QueltPopup;
using namespace Quelt::Creator;
using Quelt::Interactables::LabLibrary, Quelt::Interactables::LabStudio;
using OlderEvents = QueltTriggerEventManager;

namespace {

// All script changes go into this one page, so HasScript and the return test know where to look.
constexpr const char* Script = "Doors";

struct Note final : ILibraryDoc {
  LocText title;
  std::string text;
  FIELDS(id, version, title, text)
};

// Begin builds a room with no unsaved work and one of each thing the changes need; the tests then
// make a change, try to leave and look at what was kept. The stores and the voice host live as
// long as the fixture, so work they still hold counts as unsaved while a test runs.
struct LostWork : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  // A second space, the goal of the links that Follow builds.
  const Json elsewhere = space.service.AddSpace("The workshop", "Evening", 0);
  using Notes = QueltLibraryStore<Note>;
  Own<Notes> notes =
      Make<Notes>("documents", [](const Note& note) { return LibraryHeader{.title = note.title}; }, [](Note&) {});
  Note note;
  // Every lookup by the voice host yields this one object, whatever the id. It is declared before
  // voices and so destroyed after it, which keeps the pointer valid.
  IVoiced said;
  Own<VoiceHost> voices = Make<VoiceHost>(
      VoiceHost::Setup{.find = [this](const std::string&) { return &said; },
                       .change = [this](const std::string&, const VoiceHost::Change& change) { change(said); }});

  // The room for files is shared by the whole program. WriteANote sets it to 0, and without this
  // the next test could write nothing.
  ~LostWork() override { Files::SetRoom(INT64_MAX); }
  template <class T>
  T Wait(Task<T> task) {
    // An expectation and not an assertion, because gtest's assertions can't be used in a function
    // that returns a value.
    EXPECT_TRUE(space.Until([&] { return task.Done(); }));
    return task.Result();
  }
  std::string SceneId() const { return space.scene["Id"].get<std::string>(); }
  // A scene with older events, in which an object has a card.
  void Begin() {
    // Posted before the room is entered, so that the scene already has older events when it opens.
    // RenameAnEvent later finds this one by its id, "ring".
    const Json event{{"id", "ring"},
                     {"eventName", "Ring"},
                     {"groupName", ""},
                     {"description", "Do"},
                     {"trigger", "ClickObject"},
                     {"mainObjectId", "12"},
                     {"isEvent", {true}},
                     {"deleteOnTrigger", true},
                     {"hideOnStart", false},
                     {"isStarted", false},
                     {"targetObjects", Json::array({{{"targetEvent", "HideObject"},
                                                     {"targetId", "13"},
                                                     {"AdditionalTarget", ""},
                                                     {"AdditionalTargetName", ""}}})}};
    Wait(QueltCreatorApi::Post<Json>("/unityevents/save",
                                     Json{{"sceneId", SceneId()}, {"events", Json::array({event})}}));
    ASSERT_TRUE(space.Enter());
    ASSERT_TRUE(LegacyEvents::Enabled());
    // Stands in for a selection by hand: the inspector takes thing "11" as the chosen one, so
    // WriteOnAThing writes there.
    QueltInspectorTabs::chosen = [] { return RuntimeMadeObject::WithId("11"); };
    OwnSpace::Element("11").SetElementBlob(R"({"info":{}})");
    // The count must rise to 1 and, once kept, fall to 0. That shows the change was noticed and
    // that the test starts with nothing unsaved in the scene.
    ASSERT_TRUE(space.Until([&] { return QueltSceneChanges::Ensure().Count() == 1; }));
    ASSERT_TRUE(space.KeepAll());
    ASSERT_TRUE(space.Until([&] { return QueltSceneChanges::Ensure().Count() == 0; }));
    note.title.Set("Drills");
    // The note is replaced by what the service returned, so later saves refer to a document that
    // exists there.
    note = *Wait(notes->Create(note)).document;
    // Ten silent samples under the name "Desk", which is then selected. Speak plays its tone under
    // the same name.
    Microphones::Play("Desk", std::vector<float>(10), 48000);
    Quelt::UI::QueltMicrophone::Select("Desk", "Desk");
    space.stage.Run(1);
  }
  // A question that is busy can't be answered yet, so being open is not enough.
  bool IsAsked() {
    return space.Until([] { return QueltPopup::IsOpen() && !QueltPopup::IsBusy(); }, 20);
  }
  // The stage runs first, to give the popup time to settle before the click. The button is the
  // name of a node below Buttons.
  void Answer(const char* button) {
    space.stage.Run(0.5);
    space.stage.Click(std::string("QueltPopup/Blocker/Panel/Buttons/") + button);
  }
  bool AtHome() { return Scenes::Active().name == "HomeScene"; }
  // Selecting everything first makes the words replace what the field held. Nothing leaves the
  // field afterwards, so the text is still being typed when the test goes on.
  void TypeInto(const std::string& container, const std::string& words) {
    space.stage.Run(0.7);
    space.stage.Click(space.stage.Shown(container).Below<TextField>(false)->node());
    space.stage.Press(Key::LeftControl, Key::A);
    space.stage.Type(words);
  }
};

// Each kind brings one change, made by hand. The cursor is still in the field where there is one.
struct Work {
  // Must equal the name of a kind in UnsavedWork, by which EachKindIsTested matches them. It also
  // names the test once its spaces are gone.
  const char* kind;
  const char* route;  // on which it is saved
  void (*change)(LostWork& test, const std::string& words);
  // Looks at what was kept in the end. Speak leaves no words, so its row ignores them and asks for
  // a recording instead.
  bool (*isSaved)(LostWork& test, const std::string& words);
};

void WriteOnAThing(LostWork& test, const std::string& words) {
  QueltInspectorTabs::Open("info");
  test.TypeInto("infoContainer", words);
}

// The page is made on the first call and found by name afterwards. Each call adds a variable named
// after the words, so every change can be told from the earlier ones.
void ChangeAScript(LostWork&, const std::string& words) {
  PageManager& pages = *PageManager::Instance;
  PageData* page = pages.GetPageByName(Script);
  if (!page) page = &pages.CreatePage(Script);
  page->VariablesManager->AddVariable(words, VariableType::Int, "3");
  // The variable is added straight to the page's manager, so the page is marked here to have it
  // saved.
  AutoSaveManager::Instance->MarkDirty(page->Id);
}

// Asks the page store and not the PageManager, which would also show changes that were never
// saved. A failed reading counts as not saved, and pages without a document are passed over.
bool HasScript(LostWork& test, const std::string& words) {
  const Reading<std::vector<PageMetadata>> pages = test.Wait(IPageStore::Current().List(test.SceneId()));
  return pages && std::ranges::any_of(*pages, [&](const PageMetadata& page) {
           return page.Document && Record::Write(*page.Document).find(words) != std::string::npos;
         });
}

void RenameAnEvent(LostWork&, const std::string& words) {
  // A copy is changed, so nothing happens to the stored event until Update. "ring" must exist, as
  // Begin sees to.
  QueltEventTrigger event = *OlderEvents::Find("ring");
  event.eventName = words;
  OlderEvents::Update(event);
}

// It still runs when they leave.
void Speak(LostWork& test, const std::string&) {
  // 48,000 samples at 48,000 a second make one second of tone, while the stage runs for just 0.2
  // seconds before the test tries to leave. The recording is therefore still going.
  std::vector<float> tone(48000);
  for (size_t i = 0; i < tone.size(); ++i) tone[i] = std::sin(static_cast<float>(i) * 0.04f) * 0.3f;
  // Emptied first, so that a recording from an earlier turn can't pass for this one.
  test.said = {};
  test.voices->ToggleRecording("Hello", "en");
  Microphones::Play("Desk", tone, 48000);
  test.space.stage.Run(0.2);
}

// Neither the service nor this device has room for it.
void WriteANote(LostWork& test, const std::string& words) {
  // Takes up the store's current copy if it has one, since earlier turns may have changed the
  // document.
  if (const auto now = test.notes->FindMine(test.note.id)) test.note = *now;
  Files::SetRoom(0);
  test.note.text = words;
  // Nobody waits for the result: the save is meant to be unfinished or failed when the way out is
  // taken.
  test.notes->Save(test.note).Forget();
}

void InventASubstance(LostWork& test, const std::string& words) {
  // A fresh id each time opens a form for a new substance. The words go into its field and stay
  // there unsaved; they are later looked for as its name.
  LabStudio::EditSubstance({.id = LabLibrary::NewId("sub_")});
  test.TypeInto("QueltLabSubstance", words);
}

// EachKind runs once for each row. A new kind of unsaved work needs a row here, or
// EachKindIsTested fails.
const Work All[] = {
    {"scene", "/scenes/saveObjects", &WriteOnAThing,
     [](LostWork& test, const std::string& words) {
       return test.space.Saved().Textes[0].properties.find(words) != std::string::npos;
     }},
    {"scripts", "/SceneScenarios", &ChangeAScript, &HasScript},
    {"older events", "/unityevents/save", &RenameAnEvent,
     [](LostWork& test, const std::string& words) {
       const auto events =
           test.Wait(QueltCreatorApi::Post<Json>("/unityevents/get", Json{{"sceneId", test.SceneId()}, {"page", "0"}}));
       return events && WriteJson(*events).find(words) != std::string::npos;
     }},
    {"recordings", "/libraries", &Speak,
     [](LostWork& test, const std::string&) { return VoiceHost::Has(&test.said, "en"); }},
    {"documents", "/Library/save", &WriteANote,
     [](LostWork& test, const std::string& words) {
       // Read from the service again and compared whole, where the rows above search for the words
       // within a larger text.
       const auto kept = test.Wait(QueltCreatorApi::Get("Library/get/documents/" + test.note.id));
       return TextOf(PartOf(kept.data, "content"), "text") == words;
     }},
    {"forms", "/Library/create", &InventASubstance,
     [](LostWork&, const std::string& words) {
       return std::ranges::any_of(LabLibrary::Substances().Mine(),
                                  [&](const auto& mine) { return mine.definition.Name() == words; });
     }},
};

// The link is built and parsed again, so it passes through the same text form as one that is
// opened. With fromTrainer it counts as confirmed beforehand, and the question whether to join is
// left out.
void Follow(LostWork& test, bool fromTrainer) {
  const std::string scene = test.elsewhere["Id"].get<std::string>();
  auto request = DeepLinkRequest::Parse(DeepLinkRequest::Build(DeepLinkRequest::LearningMode, scene));
  request->preConfirmed = request->fromTrainer = fromTrainer;
  DeepLinkRouter::Instance().Submit(std::move(*request));
}

struct WayOut {
  const char* name;
  void (*go)(LostWork& test);
};
const WayOut Ways[] = {
    {"home", [](LostWork&) { MainSceneUI::Instance->OnClickLeaveRoom(); }},
    {"closing", [](LostWork&) { Application::Now().AskToClose(); }},
    {"a link",
     [](LostWork& test) {
       Follow(test, false);
       // A link asks twice: first whether to leave and join, then about the unsaved work. The
       // first is answered here, so that each way ends at the second.
       if (test.IsAsked()) test.Answer("ConfirmButton");  // yes, leave and join
       // Gives the first question up to two seconds to close, lest the caller take it for the next
       // one.
       test.space.Until([] { return !QueltPopup::IsOpen(); }, 2);
     }},
    {"a trainer's order", [](LostWork& test) { Follow(test, true); }},
};

struct EachKind : LostWork, testing::WithParamInterface<Work> {};
// Test names in gtest may not hold spaces, so "older events" becomes "olderevents".
INSTANTIATE_TEST_SUITE_P(LostWork, EachKind, testing::ValuesIn(All), [](const auto& info) {
  std::string name = info.param.kind;
  std::erase(name, ' ');
  return name;
});

TEST_P(EachKind, IsAskedAboutWhileTheServiceFails) {
  const Work& work = GetParam();
  Begin();
  // An assertion that fails inside Begin leaves Begin alone, so the test has to stop itself.
  if (HasFatalFailure()) return;
  int turn = 0;
  // Two moods and four ways make eight turns, "Mind1" to "Mind8". The number keeps one turn's
  // words from being mistaken for another's.
  for (const MoodyService::Mood mood : {MoodyService::Broken, MoodyService::Full}) {
    for (const WayOut& way : Ways) {
      const std::string words = "Mind" + std::to_string(++turn);
      SCOPED_TRACE(std::string(way.name) + ", " + std::to_string(mood));
      // The mood comes before the change, or the work might be saved before the way out is tried.
      space.service.When(work.route, mood);
      work.change(*this, words);
      way.go(*this);
      ASSERT_TRUE(space.Until([] { return QueltPopup::IsOpen() && !QueltPopup::IsBusy(); }, 60));
      // Asked while the popup is open, so it joins that question and gives the test its outcome,
      // which the popup itself doesn't return.
      const Task<bool> goes = UnsavedWork::MayGo();  // the answer to this same question
      Answer("ConfirmButton");
      ASSERT_TRUE(space.Until([&] { return goes.Done(); }, 90));
      space.stage.Run(0.5);
      if (QueltPopup::IsOpen()) space.stage.Press(Key::Escape);  // it says why not
      space.stage.Run(0.5);
      // Saving was agreed to but failed, so the answer must be no and the maker must still be in
      // the room.
      EXPECT_FALSE(goes.Result() || AtHome() || Application::Now().quitting) << "it couldn't be saved";
      // The same way again without a new change. A failed save must leave the work counted as
      // unsaved, or this second question wouldn't come.
      way.go(*this);
      ASSERT_TRUE(IsAsked()) << "it still isn't";
      space.stage.Run(0.5);
      space.stage.Press(Key::Escape);
      space.stage.Run(0.5);
      EXPECT_FALSE(QueltPopup::IsOpen() || AtHome() || Application::Now().quitting) << "Escape stays";
    }
  }
  // A silent one keeps them waiting, and takes it once it answers.
  space.service.When(work.route, MoodyService::Silent);
  Files::SetRoom(INT64_MAX);
  const std::string words = "Mind" + std::to_string(++turn);
  work.change(*this, words);
  MainSceneUI::Instance->OnClickLeaveRoom();
  // Confirms each time a question is ready and something is unsaved, so it can be polled through
  // several questions. It is done at home, or when nothing is left to save and the popup is still
  // open.
  const auto saveAll = [&] {
    if (QueltPopup::IsOpen() && !QueltPopup::IsBusy() && UnsavedWork::Count()) Answer("ConfirmButton");
    return AtHome() || (UnsavedWork::Count() == 0 && QueltPopup::IsOpen());
  };
  // Four seconds of silence must bring neither a finished save nor the way home.
  EXPECT_FALSE(space.Until(saveAll, 4) || AtHome());
  space.service.When(work.route, MoodyService::Well);
  // How the leaving ends is not judged here; the line below asks whether the work was kept.
  space.Until(saveAll);
  EXPECT_TRUE(space.Until([&] { return work.isSaved(*this, words); }));
}

TEST_F(LostWork, EachKindIsTested) {
  for (const UnsavedWork::Kind& kind : UnsavedWork::All()) {
    // Kinds that have no count are excused, and so is "lab"; each other kind must have a row in
    // All.
    const bool isTested = std::ranges::any_of(All, [&](const Work& work) { return work.kind == kind.name; });
    EXPECT_TRUE(isTested || !kind.count || kind.name == "lab") << kind.name;
  }
}

// Nobody can be asked: the service is gone, or the sign-in is over. The room and this device keep what was made.
TEST_F(LostWork, WhatNobodyCouldBeAskedAboutIsThereOnReturn) {
  // Both turns share one fixture: the first loses the service, the second the sign-in. Begin runs
  // in the first alone, and the words differ so that "Horn" can't pass for "Bell".
  for (const bool signedOut : {false, true}) {
    SCOPED_TRACE(signedOut);
    const std::string words = signedOut ? "Bell" : "Horn";
    if (!signedOut) Begin();
    WriteOnAThing(*this, words);
    // Tab leaves the field, so the words are taken over before the connection goes.
    space.stage.Press(Key::Tab);
    RenameAnEvent(*this, words);
    ChangeAScript(*this, words);
    space.stage.Run(1);
    if (signedOut) {
      // The script's route refuses the expired sign-in too, so the page can't be saved there
      // before the sign-in screen comes.
      space.service.When("/SceneScenarios", MoodyService::Expired);
      QueltPhotonAuth::LoginExpired();
      ASSERT_TRUE(IsAsked());
      space.stage.Run(1.1);  // it has come by itself
      Answer("ConfirmButton");
      ASSERT_TRUE(space.Until([] { return Scenes::Active().name == "LoginScene" && LoginManager::Current; }));
      // The route must answer again before the sign-in, so that the script still held can go out.
      space.service.When("/SceneScenarios", MoodyService::Well);
      space.stage.Run(1);
      LoginManager::Current->SignInFromTrainer("lena", "secret of lena", false);
      ASSERT_TRUE(space.Until([&] { return AtHome(); }));
    } else {
      space.service.Leave();
      ASSERT_TRUE(space.Until([&] { return !Multiplayer::InRoom(); }));
      // Getting home may take up to a hundred seconds, tried one second at a time.
      for (int second = 0; second < 100 && !AtHome(); ++second) space.stage.Run(1);
      ASSERT_TRUE(AtHome());
      space.service.Return();
      space.stage.Run(0.5);
      space.stage.Press(Key::Escape);
    }
    // The way back into the space needs a connected client, after a new sign-in as after a
    // returned service.
    ASSERT_TRUE(space.Until([] { return Multiplayer::Client().ready(); }));
    ASSERT_TRUE(space.Enter());
    // The thing, the older event and the script are kept by different means, so each is looked for
    // by itself.
    EXPECT_TRUE(space.Until([&] { return OwnSpace::Element("11").CurrentProps().find(words) != std::string::npos; }));
    EXPECT_EQ(OlderEvents::Find("ring")->eventName, words);
    EXPECT_TRUE(space.Until([&] {
      // The manager may not be there yet while the room loads, so null means ask again.
      PageData* page = PageManager::Instance ? PageManager::Instance->GetPageByName(Script) : nullptr;
      return page && page->VariablesManager->GetVariableByKey(words);
    }));
    // Being in the room is not enough: the script must have reached the service as well.
    EXPECT_TRUE(HasScript(*this, words));
  }
}

TEST_F(LostWork, TheRoomWaitsAgainForWhoStaysAndGoesOn) {
  Begin();
  if (HasFatalFailure()) return;
  // The room carries this property while the one who is leaving has nothing left to save; its
  // absence means the room should wait.
  const auto isLetGo = [] { return Multiplayer::Client().room()->properties.Find(UnsavedChanges::LetGo) != nullptr; };
  MainSceneUI::Instance->OnClickLeaveRoom();
  ASSERT_TRUE(IsAsked());
  // Let go already while the question is open, before any answer.
  ASSERT_TRUE(space.Until(isLetGo)) << "nothing is left to save";
  space.stage.Run(0.5);
  space.stage.Press(Key::Escape);
  // A new change after Escape must take the property away again, so that the room waits for this
  // work too.
  RenameAnEvent(*this, "Horn");
  EXPECT_TRUE(space.Until([&] { return !isLetGo(); }));
}

TEST_F(LostWork, AScriptKeepsWhatANewerProgramWroteIntoIt) {
  // The unknown parts sit at two depths: "colour" in a block and "mood" on the page.
  const Json block{{"guid", "b1"}, {"type", "control_wait_seconds"}, {"colour", "red"}};
  const Json page{{"sceneId", SceneId()}, {"pageId", "newer"}, {"pageName", "Newer"},
                  {"version", 1},         {"mood", "calm"},    {"roots", Json::array({block})}};
  Wait(QueltCreatorApi::Post<Json>("/SceneScenarios", page));
  ASSERT_TRUE(space.Enter());
  const auto mine = [] { return PageManager::Instance ? PageManager::Instance->GetPage("newer") : nullptr; };
  ASSERT_TRUE(space.Until([&] { return mine(); }));
  // The renaming makes the page dirty, so the whole document is written anew, which is where
  // unknown fields could be lost.
  PageManager::Instance->RenamePage(*mine(), "Ours");
  AutoSaveManager::Instance->FlushAll();
  ASSERT_TRUE(space.Until([] { return !AutoSaveManager::Instance->IsDirty("newer"); }));
  const auto kept = Wait(QueltCreatorApi::Get<Json>("/SceneScenarios/" + SceneId()));
  // If the reading fails, its reason becomes the text, and the failing expectations print it.
  const std::string text = kept ? WriteJson(*kept) : kept.why;
  // "Ours" shows that the page was really rewritten; "calm" and "red" show that both unknown
  // values survived it.
  for (const char* word : {"Ours", "calm", "red"}) EXPECT_NE(text.find(word), std::string::npos) << text;
}

// Somebody who only plays there, while a colleague's device decides. Nobody asks them: it goes out later.
TEST(LostNotes, OfALearnerAreThereOnReturn) {
  MoodyService service;
  service.AddPerson("ada");
  const Json scene = service.AddSpace("The studio", "Morning", 0);
  service.AddPerson("omar");
  SpaceVisit omar(scene, "omar");
  OtherDevice ada(service.address(), scene, "ada");
  // The colleague must be in the space first, so that the learner finds that device there on
  // entering.
  ASSERT_EQ(ada.Ask("enter", omar), "there");
  // Set once the colleague is in, so the learner is the one who comes to play.
  service.letsOnlyPlay = true;
  int turn = 0;
  for (const MoodyService::Mood mood : {MoodyService::Broken, MoodyService::Silent, MoodyService::Dropped}) {
    ASSERT_TRUE(omar.Enter());
    // Notes are written here by somebody who is not editing.
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    omar.stage.Run(2);
    const std::string words = "Who was it? " + std::to_string(++turn);
    // The route fails before the note is written, so the note can't reach the service until the
    // mood is well again.
    service.When("/Sessions/notebook", mood);
    QueltKit::WriteNote("", words);
    omar.stage.Run(1);
    MainSceneUI::Instance->OnClickLeaveRoom();
    ASSERT_TRUE(omar.Until([] { return QueltPopup::IsOpen(); }, 20));
    omar.stage.Run(0.5);
    omar.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
    // Unlike a maker's work, an unsent note must not hold anyone back: home is reached while the
    // route still fails.
    ASSERT_TRUE(omar.Until([] { return Scenes::Active().name == "HomeScene" && Multiplayer::Client().ready(); }, 60));
    // Well again before the return, so the kept note can be sent and read back.
    service.When("/Sessions/notebook", MoodyService::Well);
    ASSERT_TRUE(omar.Enter());
    EXPECT_TRUE(omar.Until([&] {
      return std::ranges::any_of(QueltKit::Book().notes, [&](const NoteText& note) { return note.text == words; });
    })) << mood;
    // Each turn has to start from home, since it begins by entering.
    ASSERT_TRUE(omar.GoHome());
  }
}

}  // namespace
