// Scripts in a space: they start when somebody clicks a thing, and everybody sees what they do.
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageSubscriptionRegistry.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/world/FreezePlayer.h"
#include "app/blocks/world/PutBack.h"
#include "app/blocks/world/ScriptCopies.h"
#include "app/blocks/world/TeleportPlayer.h"
#include "app/blocks/world/TransformMotion.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/models/ModelClips.h"
#include "app/space/models/ModelParts.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "base/data/Files.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/film/FilmPlayer.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Body.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/PlainWorld.h"

namespace {

// Pages that never leave this device.
struct PagesHere final : Object, IPageStore {
  // Load fails for whatever is asked, so a page has to carry its whole document in this list to be
  // found.
  std::vector<PageMetadata> pages;
  Task<Reading<UnifiedPageDocument>> Load(std::string, std::string) override {
    co_return Reading<UnifiedPageDocument>::Failed("none");
  }
  // Hands the page back as saved but leaves the list as it was, so a later List still shows the
  // document that Open put in.
  Task<Reading<UnifiedPageDocument>> Save(std::string, UnifiedPageDocument page) override { co_return page; }
  Task<Reading<std::vector<PageMetadata>>> List(std::string) override { co_return pages; }
  Task<Reading<bool>> Delete(std::string, std::string) override { co_return true; }
};

UnifiedBlock SetText(const char* target, const char* text) {
  return Block("action_set_text_value", {{"target", target}, {"value", text}});
}

// Opens one page of scripts in a furnished space. The page is named "Page" and has an int "turns"
// that starts at 0, which many tests use as their counter. What a script did is then read from
// that counter, from the words on element 11 or from the elements themselves.
struct WorldScripts : ElementsTest {
  // The order matters: the store is in use before a PageManager exists to ask it, and the scene is
  // loaded before the page starts, so that scripts find the elements they name. On success the
  // page is already running when this returns, and AtStart scripts may have begun.
  void Open(Blocks roots, TP level = Level()) {
    UnifiedPageDocument page;
    page.PageId = page.PageName = "Page";
    page.Variables = {{"turns", "int", "0"}};
    page.Roots = std::move(roots);
    auto store = std::make_shared<PagesHere>();
    store->pages = {{.PageId = "Page", .Document = page}};
    IPageStore::Use(store);
    Furnish(std::move(level));
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }, 30));
    maker->node().Need<PageManager>();
    ASSERT_TRUE(Until([] { return PageExecutionRegistry::IsRunning("Page"); }));
  }
  // The element must exist by now. Tests that ask whether it is there use WithId and look at the
  // pointer.
  Node& Thing(const char* id) { return RuntimeMadeObject::WithId(id)->node(); }
  // Reads the label people see, which scripts change. The words the makers saved are in objectData
  // and are compared separately.
  std::string Words(const char* id) { return Thing(id).Below<ElementText>()->label->text(); }
  // As when the file of a model has come.
  static ClipPlayer& LoadClips(RuntimeMadeObject& model) {
    ClipPlayer& player = model.node().AddChild("Model").Add<ClipPlayer>();
    // What stands before the underscore tells the parts of a model apart: Door_Open and Door_Close
    // take turns, while Fan_Loop goes on beside them. 00_Rest is a clip too, but it isn't offered
    // to those who write scripts.
    for (const char* name : {"00_Rest", "Door_Open", "Door_Close", "Fan_Loop"}) {
      auto clip = Make<AnimationClip>();
      clip->name = name;
      clip->length = 0.5f;
      player.Add(clip);
    }
    // Comes after the last clip has been added, because commands given before the model was there
    // take effect here and need their clips. A test that started Fan_Loop earlier finds it playing
    // as soon as this returns.
    model.ContentBuilt();
    return player;
  }
};

// Lena is in the room first and has marked its scripts as started, so what begins with the page is
// her task and not this device's. Clicks made here still run here, and their text has to reach her
// view. When she leaves, this device becomes the one that goes on with the forever loop.
TEST_F(WorldScripts, StartWithAClickAndAreSeenByAll) {
  Guest& lena = Come("lena");
  lena.client->SetRoomProperties({{PhotonCobblenewSync::AutoStartedProperty, true}});
  auto view = Make<RoomView>(*lena.client);
  view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
  struct Ear : Object {
    std::string text;
    void Hear(const std::string& said) { text = said; }
  };
  auto ear = Make<Ear>();
  view->calls.Add("UpdateTextMessage", ear.Get(), &Ear::Hear);

  Enter();
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("11"); }));
  // {turns} is filled in when the block runs, after the variable has been changed. The use from
  // the prompt makes it 1 and the click with the pointer 2, hence "Clicked 2 times" further down.
  Open({Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "11"}},
               {Block("variables_change_variable", {{"variable", "turns"}, {"amount", "1"}}),
                SetText("11", "Clicked {turns} times")}),
        AtStart({SetText("11", "Set up"),
                 Block("control_forever", {},
                       {{SetText("11", "Master"), Block("control_wait_seconds", {{"seconds", 99}})}})})});
  EXPECT_NE(Words("11"), "Set up") << "lena runs what begins with the page";
  WorldPointerListener* listener = Thing("11").Get<WorldPointerListener>();
  ASSERT_TRUE(listener);
  listener->UseFromPrompt();
  // And with the pointer, on the words themselves. They stand as their makers left them, whoever placed them here.
  Node& eye = QueltViewer::Camera()->node();
  // Steps back 1.5 along the direction in which the text itself faces and takes over its rotation.
  // The words are then straight ahead, and a click at the middle of the screen hits them however
  // they were turned.
  eye.SetPosition(Thing("11").position() - Thing("11").rotation() * Vector3{0, 0, 1.5f});
  eye.SetRotation(Thing("11").rotation());
  stage.Run(1.2);
  stage.ClickAt(Screen::Size() / 2);
  // Both ends have to agree: the text that came to Lena's view as a call and the label on this
  // device.
  ASSERT_TRUE(Until([&] { return ear->text == "Clicked 2 times" && Words("11") == ear->text; })) << ear->text;
  auto* saved = dynamic_cast<TPTexte*>(RuntimeMadeObject::WithId("11")->objectData.get());
  EXPECT_EQ(saved->Text, "Welcome") << "what its makers wrote stays";
  // Whoever runs the room's scripts after her goes on with their loops.
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return Words("11") == "Master"; })) << Words("11");
}

// A lamp that goes out starts a film, and one that is lit stops it for everybody.
TEST_F(WorldScripts, HearWhatIsShownAndPlayed) {
  FilmPlayer::patient = true;
  // Kept under the same path that the document's Fichier gets below, so that element 13 finds its
  // film in the cache.
  ASSERT_TRUE(CacheSystem::Instance->Keep("films/rising.mp4", *Files::Read(Fixture("engine/film/rising.mp4"))));
  TP level = Level();
  level.Documents.resize(1);
  level.Documents[0].Type = "VID";
  level.Documents[0].Fichier = "films/rising.mp4";
  // Ties element 12 to the film in element 13: when the lamp changes in the way of "when", the
  // film gets the command "does". Hide resumes it and Show stops it.
  const auto lamp = [](const char* when, const char* does) {
    return Script("trigger_visibility_on_visibility_change", {{"target", "12"}, {"action", when}},
                  {Block("action_video_control_video", {{"action", does}, {"target", "13"}})});
  };
  // Writes on element 11 which change of the film was heard, so that stopping, pausing and ending
  // can be told apart by one label.
  const auto film = [](const char* when, const char* says) {
    return Script("trigger_video_on_video", {{"action", when}, {"target", "13"}}, {SetText("11", says)});
  };
  Enter();
  Open({lamp("Hide", "Resume"), lamp("Show", "Stop"), film("Stop", "Stopped"), film("Pause", "Paused"),
        film("ends", "Over")},
       level);
  auto& light = *Thing("12").Get<RuntimeMadeObject>();
  auto& media = *Thing("13").Get<QueltElementTraits>();
  const auto show = [&](bool visible) { light.Play("RPC_SetMeshRenderer", visible); };
  show(true);  // it is already
  stage.Run(0.5);
  EXPECT_FALSE(media.Running());
  show(false);
  ASSERT_TRUE(Until([&] { return media.Running() && media.Position() > 0.3; }));
  show(true);
  ASSERT_TRUE(Until([&] { return !media.Running(); }));
  EXPECT_TRUE(Until([&] { return Words("11") == "Stopped"; })) << Words("11");
  // Stopping also goes back to the beginning. It is heard as "Stop", while halting the film for
  // the room further down is heard as "Pause".
  EXPECT_TRUE(Until([&] { return media.Position() == 0; }));
  show(false);
  ASSERT_TRUE(Until([&] { return media.Running() && media.Position() > 0.3; }));
  RuntimeMadeObject::WithId("13")->SetMediaPlayingForRoom(false);
  EXPECT_TRUE(Until([&] { return Words("11") == "Paused"; })) << Words("11");
  RuntimeMadeObject::WithId("13")->SetMediaPlayingForRoom(true);
  // By the room's clock it is over, and this device is a little behind. Where the film runs out, it has ended, and
  // nobody has paused it.
  FilmPlayer& player = *Thing("13").Below<FilmPlayer>();
  ASSERT_TRUE(Until([&] { return media.Running(); }));
  media.Anchor(player.length() + 0.1, Multiplayer::Client().Seconds());
  player.SetTime(player.length() - 0.4);
  EXPECT_TRUE(Until([&] { return Words("11") == "Over"; }, 20)) << Words("11");
}

// The master's values win, changes of two people add up, and effects reach those whom they are for.
TEST_F(WorldScripts, ShareVariablesAndEffects) {
  // Notes calls as short words: a value that was set as "turns10", a change as "turns+2". The
  // number of the latest change is kept in last, since the master has to name it when confirming
  // what was counted.
  struct Ear : Object {
    std::vector<std::string> heard;
    double last = 0;
    void Set(const std::string&, const std::string& key, const std::string& value) { heard.push_back(key + value); }
    void Change(const std::string&, const std::string& key, const std::string& by, double number) {
      heard.push_back(key + "+" + by);
      last = number;
    }
  };
  Guest& lena = Come("lena");
  lena.client->SetRoomProperties({{PhotonCobblenewSync::AutoStartedProperty, true}});
  auto view = Make<RoomView>(*lena.client);
  view->SetId(FixedViews::Scripts);
  auto ear = Make<Ear>();
  view->calls.Add("RPC_SetVariable", ear.Get(), &Ear::Set);
  view->calls.Add("RPC_ChangeVariableBy", ear.Get(), &Ear::Change);
  Enter();
  Open({});
  PageData& page = *PageManager::Instance->GetPage("Page");
  Variable& turns = *page.VariablesManager->GetVariableByKey("turns");
  auto hears = [&](const std::string& what) {
    return Until([&] { return std::ranges::find(ear->heard, what) != ear->heard.end(); });
  };
  turns.Add(1);
  turns.Add(1);
  EXPECT_TRUE(hears("turns+2")) << "to the master, once a frame";
  auto tell = [&](const char* value) {
    view->Call(CallTo::Others, "RPC_SetVariable", std::string("Page"), std::string("turns"), std::string(value));
  };
  // Our own change of 2 hasn't been confirmed, so it is added to what the master says: 7 + 2 = 9.
  // Without that, a value sent before our change arrived would wipe it out for a moment.
  tell("7");
  EXPECT_TRUE(Until([&] { return turns.Int() == 9; })) << "he hasn't counted ours yet";
  // Tells this device that its changes up to that number are in the master's values. From here on
  // they are taken as they come: 10 stays 10 and 7 stays 7, where adding ours again would give 12
  // and 9.
  view->Call(CallTo::Others, "RPC_VariablesHeard", Multiplayer::Client().me().actor, ear->last);
  tell("10");
  EXPECT_TRUE(Until([&] { return turns.Int() == 10; }));
  tell("7");
  EXPECT_TRUE(Until([&] { return turns.Int() == 7; }));
  ScriptEffects::Send("freeze", "1", Audience::Everyone, nullptr);
  // Checked without running a frame: the effect works on the device that sends it within Send
  // itself. The others get it through the room, which is why the next check waits.
  EXPECT_TRUE(FreezePlayer::Frozen());
  EXPECT_TRUE(Until([&] {
    return std::ranges::any_of(lena.heard, [](const RoomEvent& event) {
      return event.content == RoomValue(RoomList{"effects.keep", R"({"kind":"freeze","payload":"1"})"});
    });
  })) << "the master keeps it for everybody";

  // Who has which page open, also for those who come later.
  std::vector<int32_t> both{lena.actor()};
  EXPECT_EQ(PageSubscriptionRegistry::GetTargetActors("Page"), both) << "the master";
  // Lena is among the targets because she is the master, not because she has the page open. That
  // comes with her player property, and IsSubscribed turns true once it has arrived.
  EXPECT_FALSE(PageSubscriptionRegistry::IsSubscribed("Page", lena.actor()));
  lena.client->SetProperties(lena.client->me(), {{PageSubscriptionRegistry::OpenPageProperty, std::string("Page")}});
  EXPECT_TRUE(Until([&] { return PageSubscriptionRegistry::IsSubscribed("Page", lena.actor()); }));
  int32_t me = Multiplayer::Client().me().actor;
  EXPECT_TRUE(Until([&] { return lena.client->room()->Find(me)->properties.Get<std::string>("cn_page") != nullptr; }));

  // Pages stop and start for everybody.
  view->Call(CallTo::Others, "RPC_StopPage", std::string("Page"));
  // Stopping a page also takes back what its effects hold on to, here the freeze that was sent to
  // everyone.
  EXPECT_TRUE(Until([&] { return !page.IsExecuting && !FreezePlayer::Frozen(); }));
  view->Call(CallTo::Others, "RPC_StartScript", std::string("Page"), int32_t{1}, int32_t{0});
  EXPECT_TRUE(Until([&] { return page.IsExecuting; }));
  // Gives the sum below a known start. Jonas adds 3, so he must hear 10; counting his repeated
  // message as a second change would make it 13.
  turns.ChangeIntValue(7);

  lena.client->Leave();
  // Waits until this device is the master, since the changes Jonas sends go to the master, who
  // adds them up and tells the new value.
  ASSERT_TRUE(Until([] { return Multiplayer::Client().IsMaster(); }));
  Guest& jonas = Come("jonas");
  auto his = Make<RoomView>(*jonas.client);
  his->SetId(FixedViews::Scripts);
  his->calls.Add("RPC_SetVariable", ear.Get(), &Ear::Set);
  for (int i = 0; i < 2; ++i) {  // told twice, it counts once
    his->Call(CallTo::Master, "RPC_ChangeVariableBy", std::string("Page"), std::string("turns"), std::string("3"), 1.0);
  }
  EXPECT_TRUE(hears("turns10"));
}

// While we ask Lena what runs, Ben starts the page anew. Lena's answer was on its way already.
TEST_F(WorldScripts, KeepTheNewestStartOfAPageThatWasStartedAnewMeanwhile) {
  // Lena is the master this device asks on joining, and Ben is a second guest who restarts the
  // page in between. His start has number 4 and hers, which is older, number 3. Hers arrives last,
  // and the page must still end up with 4.
  Guest &lena = Come("lena"), &ben = Come("ben");
  lena.client->SetRoomProperties({{PhotonCobblenewSync::AutoStartedProperty, true}});
  struct Ear : Object {
    Own<RoomView> lenas, bens;
    bool asked = false;
    const std::string page = "Page";
    void Ask(int32_t) {
      // The request may come more than once, but Ben starts the page anew just for the first. A
      // second restart would set off another answer from Lena.
      if (std::exchange(asked, true)) return;
      bens->Call(CallTo::Others, "RPC_StopPage", page);
      bens->Call(CallTo::Others, "RPC_StartScript", page, int32_t{4}, int32_t{0});
    }
    // Lena hears Ben's start and only then sends her answer, which fixes the order: this device is
    // told of start 4 first and of start 3 afterwards. The last call ends the joining, which the
    // test waits for with IsInStep.
    void Start(const std::string&, int32_t, int32_t) {
      const RoomPlayer& us = Multiplayer::Client().me();
      lenas->CallOne(us, "RPC_VersionManifestResponse", std::string(R"({"ready":true,"pages":[]})"));
      lenas->CallOne(us, "RPC_StartScript", page, int32_t{3}, int32_t{0});
      lenas->CallOne(us, "RPC_LateJoinComplete");
    }
  };
  auto ear = Make<Ear>();
  ear->lenas = Make<RoomView>(*lena.client);
  ear->bens = Make<RoomView>(*ben.client);
  // Both views carry the fixed number of the scripts' view, so that calls between the guests and
  // this device meet at the same place.
  for (RoomView* view : {ear->lenas.Get(), ear->bens.Get()}) view->SetId(FixedViews::Scripts);
  ear->lenas->calls.Add("RPC_RequestLateJoinSupplement", ear.Get(), &Ear::Ask);
  ear->lenas->calls.Add("RPC_StartScript", ear.Get(), &Ear::Start);
  Enter();
  Open({});
  EXPECT_TRUE(Until([] { return PhotonCobblenewSync::Instance->IsInStep(); }));
  EXPECT_EQ(PageManager::Instance->GetPage("Page")->Context->StartNumber, 4);
}

// Lena's line breaks without her leaving the room, so she counts as away and not as gone. An
// effect for everyone that is sent meanwhile has to be among what she hears after she has
// rejoined.
TEST_F(WorldScripts, WhoIsAwayForAMomentIsTakenAlong) {
  Enter();
  Open({AtStart({Block("appearance_set_visibility", {{"action", "Hide"}, {"target", "11"}})})});
  Guest& lena = Come("lena");
  lena.patience = 1000;
  lena.client->line()->Break();
  const int32_t number = lena.client->place().actor;
  // The effect must not go out before she is known to be away. Sent earlier, it would test
  // ordinary delivery instead of what is kept for her return.
  ASSERT_TRUE(
      Until([&] { return Quelt::Creator::QueltCreatorNet::IsAway(Quelt::Creator::QueltCreatorNet::Find(number)); }));
  ScriptEffects::Send("teleport", "Box", Audience::Everyone, nullptr);
  lena.client->ReconnectAndRejoin();
  EXPECT_TRUE(Until([&] {
    return std::ranges::any_of(lena.heard, [&](const RoomEvent& event) {
      const RoomList* notice = event.code == 71 ? event.content.As<RoomList>() : nullptr;
      return notice && (*notice)[0] == RoomValue(std::string("effects.told")) &&
             (*notice)[1].Or<std::string>("").find("teleport") != std::string::npos;
    });
  }));
}

// Her line was down for a while. Nobody wants a sound of before, but a message is still one.
TEST_F(WorldScripts, WhatIsOverAtOnceLapses) {
  // Static so that note can write to it without capturing anything, as the registered effects may
  // outlive this test's locals. It is cleared because a static keeps its contents when the test is
  // repeated.
  static std::vector<std::string> done;
  done.clear();
  const auto note = [](const std::string& what, const ScriptRun&) { done.push_back(what); };
  // Two kinds that differ in one thing: "ring" is registered as Brief and may lapse, "say" isn't
  // and has to be carried out however late it comes.
  ScriptEffects::Register("ring", note, {}, {}, ScriptEffects::Brief);
  ScriptEffects::Register("say", note, {});
  Enter();
  Open({AtStart({Block("control_wait_seconds", {{"seconds", 1}})})});
  Guest& lena = Come("lena");
  // Sends an effect as if it had been raised some seconds ago. Now() counts in milliseconds, so 30
  // seconds become 30000 taken off the time in "at". Kind and age together make the payload, such
  // as "ring30", which shows in done what got through.
  const auto send = [&](const char* kind, double ago) {
    const int64_t at = static_cast<int64_t>(Multiplayer::Client().Now()) - std::llround(ago * 1000);
    const Json effect{{"kind", kind}, {"payload", std::string(kind) + std::to_string(std::lround(ago))}, {"at", at}};
    lena.client->post.Raise(71, RoomList{"effects.told", WriteJson(effect)}, Protocol::To::Others);
  };
  for (const char* kind : {"ring", "say"}) {
    send(kind, 30);
    send(kind, 2);
  }
  // Four are sent and three are carried out: "ring30" is too old for something brief, while
  // "ring2" is recent enough. The comparison below also holds them to the order in which they were
  // sent.
  EXPECT_TRUE(Until([&] { return done.size() == 3; }));
  EXPECT_EQ(done, (std::vector<std::string>{"ring2", "say30", "say2"}));
}

// The players see it; what the space's makers want stays as it is.
TEST_F(WorldScripts, PlayWithThings) {
  Enter();
  Open({AtStart({Block("appearance_set_visibility", {{"action", "Hide"}, {"target", "11"}}),
                 Block("appearance_set_colour", {{"target", "12"}, {"colour", "Red"}}),
                 Block("action_physics_set_solid", {{"status", "Off"}, {"target", "11"}}),
                 Block("action_transform_set_parent", {{"target", "11"}, {"parent", "12"}}),
                 Block("action_delete_object", {{"target", "13"}})})});
  // Deleting element 13 is the last block of the script, so once it is gone the blocks before it
  // have had their turn.
  ASSERT_TRUE(Until([] { return !RuntimeMadeObject::WithId("13"); }));
  RuntimeMadeObject& words = *RuntimeMadeObject::WithId("11");
  EXPECT_TRUE(Until([&] { return words.HangsUnder() == RuntimeMadeObject::WithId("12"); }));
  // Solid "Off" shows as isTrigger being true. These are the values of the running element;
  // objectData, looked at next, holds what gets saved and must still say visible.
  EXPECT_TRUE(!words.isMeshVisible && words.isTrigger);
  EXPECT_TRUE(words.objectData->isMeshVisible);
}

// A model whose parts move apart: what a door does leaves the fan alone, and a script goes on once the door is open.
TEST_F(WorldScripts, MoveThePartsOfModels) {
  Enter();
  auto control = [](const char* action, const char* clip) {
    return Block("action_animation_control_animation", {{"action", action}, {"target", "12"}, {"animation", clip}});
  };
  // One change of "turns" runs the whole sequence. Each text stands right behind a start command,
  // so the label tells when the script got past the clip before it.
  Open({Script("events_when_variable_changes", {{"variable", "turns"}},
               {control("Start", "Door_Open"), SetText("11", "Open"), control("Start", "Door_Close"),
                SetText("11", "Shut"), control("Pause", "Fan_Loop")})});
  RuntimeMadeObject& model = *RuntimeMadeObject::WithId("12");
  // Given while the model has no clips at all. The element has to remember the command until
  // LoadClips brings them.
  model.Play(ModelClips::Command, std::string("start"), std::string("Fan_Loop"));
  CatchUp();  // its file comes later
  ClipPlayer& player = LoadClips(model);
  EXPECT_TRUE(player.Playing("Fan_Loop"));
  const std::vector<std::string> offered = DynamicDropdownRegistry::Get("animations_on_target")->optionsFor("12");
  EXPECT_EQ(offered, (std::vector<std::string>{"Door_Open", "Door_Close", "Fan_Loop"}));
  EXPECT_EQ(DynamicDropdownRegistry::Get("scene_objects.with_animations")->options().size(), 1u);

  PageManager::Instance->GetPage("Page")->VariablesManager->GetVariableByKey("turns")->Add(1);
  ASSERT_TRUE(Until([&] { return player.Playing("Door_Open"); }));
  // The block that starts the clip holds the script until the clip is over. If it went on at once,
  // the text would already have changed.
  EXPECT_NE(Words("11"), "Open");
  ASSERT_TRUE(Until([&] { return Words("11") == "Open"; }));
  EXPECT_EQ(player.Find("Door_Open")->time, 0.5f) << "it stays open";
  ASSERT_TRUE(Until([&] { return Words("11") == "Shut"; }));
  // Door_Close has taken the place of Door_Open, as both move the same part. The fan belongs to
  // another part and was left running all the while.
  EXPECT_FALSE(player.Playing("Door_Open"));
  EXPECT_TRUE(player.Playing("Fan_Loop"));
  // A paused clip isn't taken off: it stays where it is with speed 0, which is why its time can be
  // compared later.
  EXPECT_TRUE(Until([&] { return player.Find("Fan_Loop")->speed == 0; }));

  // Whoever has its file later finds each part as it is.
  const float still = player.Find("Fan_Loop")->time;
  // Takes the clips away and brings new ones, as on a device that gets the file late. The element
  // must restore the last state of each part: the door with Door_Close, not with Door_Open before
  // it, and the fan halted at the same time as before.
  DestroyNow(player.node());
  ClipPlayer& later = LoadClips(model);
  EXPECT_TRUE(later.Playing("Door_Close"));
  EXPECT_FALSE(later.Playing("Door_Open"));
  EXPECT_NEAR(later.Find("Fan_Loop")->time, still, 0.002f);
  EXPECT_EQ(later.Find("Fan_Loop")->speed, 0);
}

// Models have their animations part by part, or simply one after another.
TEST_F(WorldScripts, LeaveNoDoorOpenForTheNextGroup) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  RuntimeMadeObject& model = *RuntimeMadeObject::WithId("12");
  // The same course twice: first with a rest clip beside Door_Open, then with Door_Open alone. In
  // the second round no clip describes the closed door, and it has to find its way back to 0 all
  // the same.
  for (const bool inParts : {true, false}) {
    Node& body = model.node().AddChild("Model");
    const Node& door = body.AddChild("Door");
    ClipPlayer& player = body.Add<ClipPlayer>();
    for (const char* name : {"00_Rest", "Door_Open"}) {
      if (!inParts && name[0] == '0') continue;
      auto clip = Make<AnimationClip>();
      clip->name = name;
      clip->length = 0.5f;
      // Moves the child "Door" along x within half a second. Door_Open takes it from 0 to 1; the
      // rest clip goes from 0 to 0 and so holds it closed.
      clip->Add("Door", AnimationClip::PositionX, {Curve::Linear, {{0, 0}, {0.5f, name[0] == '0' ? 0.f : 1.f}}});
      player.Add(clip);
    }
    model.ContentBuilt();
    // The parts are asked first. If they don't take the request, the command is played on the
    // model itself, so both kinds of model get the door open.
    if (!model.node().Get<ModelParts>()->Ask("start", "Door_Open"))
      model.Play(ModelClips::Command, std::string("start"), std::string("Door_Open"));
    ASSERT_TRUE(Until([&] { return door.localPosition().x > 0.9f; })) << inParts;
    PutBack::All();
    EXPECT_TRUE(Until([&] { return door.localPosition().x == 0; })) << inParts;
    // Being at 0 once isn't enough: a clip that still ran would push the door out again within
    // these 0.2 seconds.
    stage.Run(0.2);
    EXPECT_EQ(door.localPosition().x, 0) << inParts;
    // The next round adds a "Model" of its own, and this one with its player must be gone by then.
    DestroyNow(body);
  }
}

TEST_F(WorldScripts, HearWhenAPartOfAModelHasMoved) {
  Enter();
  Open({Script("trigger_animation_on_animation", {{"action", "Finish"}, {"target", "12"}, {"animation", "Door_Open"}},
               {CountUp("turns")})});
  const Variable& turns = *PageManager::Instance->GetPage("Page")->VariablesManager->GetVariableByKey("turns");
  RuntimeMadeObject& model = *RuntimeMadeObject::WithId("12");
  ClipPlayer& player = LoadClips(model);
  // Both parts start, but the script waits for the end of Door_Open. The fan running beside it
  // must not set the script off.
  for (const char* part : {"Door_Open", "Fan_Loop"}) model.Play(ModelClips::Command, std::string("start"), part);
  ASSERT_TRUE(Until([&] { return player.Playing("Door_Open"); }));
  // The clip lasts 0.5 seconds, so after 0.2 it is still under way and nothing may have been
  // counted. The 1.5 seconds below take it well past its end, and it counts once.
  stage.Run(0.2);
  EXPECT_EQ(turns.Int(), 0);
  stage.Run(1.5);
  EXPECT_EQ(turns.Int(), 1);
}

// A cup of which each learner has their own belongs to whoever opened the room. What this one does with theirs counts.
TEST_F(WorldScripts, HearWhatALearnerDoesWithTheirOwnCopy) {
  Guest& lena = Come("lena");
  PlaceAs(lena, "SceneMaker/TextPrefab", "77", 4);
  lena.client->SetRoomProperties({{PhotonCobblenewSync::AutoStartedProperty, true}});
  Enter();
  // The amounts 1, 10 and 100 keep the three scripts apart in one number. A sum of 111 means that
  // each fired once; 11 would mean that the pair named the other way round was missed.
  const auto add = [](const char* amount) {
    return Block("variables_change_variable", {{"variable", "turns"}, {"amount", amount}});
  };
  Open({Script("trigger_player_grab", {{"target", "77"}, {"action", "Grabs"}}, {add("1")}),
        Script("trigger_collision_on_pair_collision", {{"target1", "77"}, {"target2", "Tray"}, {"action", "Enter"}},
               {add("10")}),
        Script("trigger_collision_on_pair_collision", {{"target1", "Tray"}, {"target2", "77"}, {"action", "Enter"}},
               {add("100")})});
  Node& tray = stage.Add("Tray");
  tray.SetPosition({20, 50, 0});
  tray.Add<ObjectSelectorItem>();
  tray.Add<Collider>([](Collider& shape) {
    shape.SetBox({}, One);
    shape.SetTrigger(true);
  });
  Node& cup = Thing("77");
  cup.Add<Collider>().SetBox({}, One);
  // A kinematic body isn't moved by forces, so the cup stays where the test puts it.
  cup.Need<Body>().SetKinematic(true);
  cup.Get<RuntimeMadeObject>()->SetElementBlob(R"({"own":true})");
  auto& pose = *cup.Get<QueltNetworkTransform>();
  ASSERT_TRUE(Until([&] { return pose.KeepsOwnCopy(); }));
  // The cup still belongs to Lena in the network, though this device now keeps a copy of its own.
  // Scripts must go by that copy and not by who owns the view.
  EXPECT_FALSE(cup.Get<NetView>()->IsMine());
  stage.Run(1.2);  // until its shape is known
  // Taking hold of the cup is the grab. Moving it to 0.2 from the middle of the tray then makes
  // the two boxes overlap, which both pair scripts should notice.
  pose.SetHeld(true);
  cup.SetPosition({20, 50, 0.2f});
  const Variable& turns = *PageManager::Instance->GetPage("Page")->VariablesManager->GetVariableByKey("turns");
  EXPECT_TRUE(Until([&] { return turns.Int() == 111; }, 5)) << turns.Int();
}

// Elements that only keep data of the scene are no things, and marks come after what people see.
TEST_F(WorldScripts, OfferThingsAndNoRecords) {
  TP level = Level();
  // A copy and not a reference, because rows are put in at the front and the first place then
  // holds another row.
  const auto row = level.Textes[0];
  const char* const records[] = {"players", "presentation", "docs", "labScene", "sceneLook", "cutscene"};
  // Puts a text element at the front of the level whose properties hold a single key, such as
  // {"zone":{}}. That key is what makes it a record or a mark.
  const auto add = [&](std::string id, std::string_view kind) {
    level.Textes.insert(level.Textes.begin(), row);
    level.Textes[0].randomNumber = std::move(id);
    level.Textes[0].properties = "{\"" + std::string(kind) + "\":{}}";
  };
  for (const char* kind : records) add(std::string("of ") + kind, kind);
  add("99", "zone");
  Enter();
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }, 30));
  stage.Run(1);
  for (const char* kind : records)
    EXPECT_EQ(ObjectSelectorRegistry::LabelOf(&Thing(("of " + std::string(kind)).c_str())), "") << kind;
  const std::vector<std::string> offered = DynamicDropdownRegistry::Get("scene_objects")->options();
  // The zone and three other things are offered, and none of the six records. The zone was added
  // last and so stands first in the level, yet it has to be last in the list.
  ASSERT_EQ(offered.size(), 4u);
  EXPECT_EQ(offered.back(), ObjectSelectorRegistry::LabelOf(&Thing("99")));
}

// Programs that speak of things by number are understood, by the one device that runs the room's scripts or by all.
TEST_F(WorldScripts, HearOtherPrograms) {
  Enter();
  Open({Script("events_receive_message", {{"msg", "bell"}}, {SetText("11", "Rings")})});
  MessagesManager::Instance().AddMessage("bell");
  PageManager::Instance->StopPageWithoutBroadcast(*PageManager::Instance->GetPage("Page"));
  PageManager::Instance->ExecutePageWithoutBroadcast(*PageManager::Instance->GetPage("Page"));
  Guest& lena = Come("lena");
  auto view = Make<RoomView>(*lena.client);
  view->SetId(FixedViews::Scripts);
  // These programs know a thing by the number of its network view and not by the id that scripts
  // use, so the number is looked up for each call.
  auto number = [&](const char* id) { return Thing(id).Get<NetView>()->id(); };
  RuntimeMadeObject& words = *RuntimeMadeObject::WithId("11");
  PlainWorld::LetWrite(backend.service, 42, "lena");  // else a script would have to do it
  view->Call(CallTo::Others, "RPC_RaiseMessage", std::string("bell"));
  view->Call(CallTo::Others, "RPC_SetSolid", number("11"), true);
  view->Call(CallTo::Others, "RPC_SetParent", number("11"), number("12"));
  // Calls that lead nowhere are mixed in with the others, such as a parent that doesn't exist or a
  // player on a text. They must be passed over without holding up what is sent after them.
  view->Call(CallTo::Others, "RPC_SetParent", number("12"), int32_t{987654});
  view->Call(CallTo::Others, "RPC_SetKinematic", number("12"), false);
  view->Call(CallTo::Others, "RPC_MediaPlayerCommand", number("11"), std::string("Play"));  // it has none
  // This call was sent after those for solid and parent, so once it has worked, the next lines can
  // check the others without waiting.
  EXPECT_TRUE(Until([&] { return !RuntimeMadeObject::WithId("12")->isKinematic; }));
  EXPECT_TRUE(!words.isTrigger && words.HangsUnder() == RuntimeMadeObject::WithId("12"));
  EXPECT_TRUE(words.objectData->isTrigger) << "what its makers want stays";
  EXPECT_TRUE(Until([&] { return Words("11") == "Rings"; }));
}

TEST_F(WorldScripts, StartTheirOwnPageAnew) {
  Enter();
  // The page is asked for as "PAGE" though it is named "Page", so the case of the letters must not
  // matter. The block after the restart belongs to the old run, which has ended, and its text must
  // not appear.
  Open({AtStart({SetText("11", "Set up")}),
        Script("events_when_variable_changes", {{"variable", "turns"}},
               {SetText("11", "Again"), Block("pages_restart_page", {{"page", "PAGE"}}), SetText("11", "Never")})});
  PageData& page = *PageManager::Instance->GetPage("Page");
  ASSERT_TRUE(Until([&] { return Words("11") == "Set up"; }));
  std::vector<bool> runs;
  PageManager::Instance->OnPageExecutionChanged.Listen([&](PageData& one) { runs.push_back(one.IsExecuting); });
  page.VariablesManager->GetVariableByKey("turns")->Add(1);
  // Compared without running a frame: the change of the variable runs the script up to the
  // restart, and the page stops and starts again within Add. Exactly one stop and one start, in
  // this order, may be reported.
  EXPECT_EQ(runs, (std::vector<bool>{false, true}));
  ASSERT_TRUE(Until([&] { return Words("11") == "Set up"; }));
  // Leaves time for the rest of the old script. Had it survived the restart, "Never" would replace
  // the text by now.
  stage.Run(0.3);
  EXPECT_EQ(Words("11"), "Set up");
}

TEST_F(WorldScripts, MoveThingsEvenlyAndStopWhereTheyAre) {
  Node& box = stage.Add("Box");
  box.Add<ObjectSelectorItem>();
  // Adds the box as the target, so that the blocks below name just what they change.
  auto move = [&](const char* block, BlockInputValues inputs) {
    inputs.push_back({"target", "Box"});
    return Block(block, std::move(inputs));
  };
  TestPage page;
  // The first move takes 2 seconds and the second has no duration. After 1 second the box has
  // risen by half of 1, and after 2.1 the first move is over and the second has put it at x 5 at
  // once.
  page.Run({AtStart({move("motion_move_by", {{"y", 1}, {"dur", 2}}), move("motion_move_to", {{"x", 5}})})});
  stage.Run(1);
  EXPECT_NEAR(box.position().y, 0.5f, 0.03f);
  stage.Run(1.1);
  EXPECT_NEAR(box.position().x, 5, 0.001f);
  // 720 degrees in 4 seconds are 180 a second, so after the first the box faces backwards. Two
  // full turns end where they began, and a move that looked only at the end would not turn at all.
  page.Run({AtStart({move("motion_rotate_by", {{"ry", 720}, {"dur", 4}}), move("motion_move_to", {{"x", 0}})})});
  stage.Run(1);
  EXPECT_LT(Angle(box.rotation(), Quaternion::Euler({0, 180, 0})), 5);
  // Stops in the middle of the turn. The rotation has to stay as it is at that moment, and the
  // move to x 0 that was to follow must not come, so x is still 5.
  page.context->Stop(true);
  Quaternion there = box.rotation();
  stage.Run(4);
  EXPECT_LT(Angle(box.rotation(), there), 0.1f);
  EXPECT_NEAR(box.position().x, 5, 0.001f);
  // From 350 to 10 degrees the short way is 20 degrees through 0, so after 0.55 seconds the box
  // stands at about 1 degree. The scale then goes from 2, 2, 2 to 4, 2, 2 by multiplying and to 4,
  // 3, 2 by adding.
  page.Run({AtStart({move("motion_rotate_to", {{"ry", 350}}), move("motion_rotate_to", {{"ry", 10}, {"dur", 1}}),
                     move("motion_scale_to", {{"x", 2}, {"y", 2}, {"z", 2}}),
                     move("action_transform_multiply_scale", {{"fx", 2}, {"fy", 1}, {"fz", 1}}),
                     move("action_transform_add_scale", {{"dy", 1}})})});
  stage.Run(0.55);
  EXPECT_LT(Angle(box.rotation(), Quaternion()), 2) << "the shortest way";
  stage.Run(0.6);
  EXPECT_EQ(box.localScale(), (Vector3{4, 3, 2}));
  // Applied twice to 4, 3, 2. The first time gives 1, 2, 2; the second would bring x to -2, but it
  // is held at 0, while y goes on to 1.
  const UnifiedBlock shrink = move("action_transform_add_scale", {{"dx", -3}, {"dy", -1}, {"dz", 0}});
  page.Run({AtStart({shrink, shrink})});
  stage.Run(0.1);
  EXPECT_EQ(box.localScale(), (Vector3{0, 1, 2})) << "it ends at nothing";
  page.Run({AtStart({move("motion_scale_to", {{"x", 4}, {"y", 3}, {"z", 2}})})});
  stage.Run(0.1);
  // A number that grew beyond all bounds takes nothing away for good.
  const UnifiedBlock endless = Block("operators_multiply", {{"left", 1e30}, {"right", 1e30}});
  // The blocks with the endless number must leave the box untouched and let the script go on. The
  // last one shows both: x goes from 5 to 6, which it couldn't if an infinite place had been taken
  // over.
  page.Run({AtStart({move("motion_move_by", {{"x", endless}}), move("motion_move_to", {{"x", endless}, {"dur", 0.1}}),
                     move("action_transform_set_position", {{"x", endless}}), move("motion_scale_to", {{"x", endless}}),
                     move("motion_rotate_by", {{"ry", endless}}), move("motion_rotate_to", {{"ry", endless}}),
                     move("motion_move_by", {{"x", 1}})})});
  stage.Run(0.3);
  EXPECT_NEAR(box.position().x, 6, 0.001f);
  EXPECT_EQ(box.localScale(), (Vector3{4, 3, 2}));
  EXPECT_LT(Angle(box.rotation(), Quaternion::Euler({0, 10, 0})), 0.1f);
}

TEST_F(WorldScripts, GoOnWhenWhatTheyMoveIsDeleted) {
  Node& target = stage.Add("Target");
  target.Add<ObjectSelectorItem>();
  TestPage page;
  const Variable& after = page.Add("after", VariableType::Int);
  page.Run({AtStart({Block("motion_move_by", {{"x", 2}, {"dur", 2}, {"target", "Target"}}), CountUp("after")})});
  stage.Run(0.5);
  // Deleted half a second into a move of 2 seconds. The next block has to run soon after, at 0.7
  // seconds, and neither hang nor wait for the time that was left.
  Destroy(target);
  stage.Run(0.2);
  EXPECT_EQ(after.Int(), 1);
}

TEST_F(WorldScripts, NameThingsApart) {
  for (const char* name : {"Cube", "Cube", "Cube 2", "Cube"}) stage.Add(name).Add<ObjectSelectorItem>();
  auto labels = ObjectSelectorRegistry::GetDisplayNames();
  // The second "Cube" becomes "Cube 2". The thing really named "Cube 2" then finds its name taken
  // and becomes "Cube 2 2", and the last "Cube" gets the next free number, 3. No two things may
  // share a label, since scripts find them by it.
  EXPECT_EQ(labels, (std::vector<std::string>{"Cube", "Cube 2", "Cube 2 2", "Cube 3"}));
  Node* third = ObjectSelectorRegistry::GetObject("Cube 2 2");
  ASSERT_TRUE(third);
  third->name = "Ball";
  // Labels follow a new name with the next frame, and the old label then leads nowhere.
  stage.Frame();
  EXPECT_EQ(ObjectSelectorRegistry::GetObject("Ball"), third);
  EXPECT_FALSE(ObjectSelectorRegistry::GetObject("Cube 2 2") || ObjectSelectorRegistry::GetObject(""));
  QueltHiddenRecord::On(*third->Get<ObjectSelectorItem>());  // it only keeps data now
  EXPECT_FALSE(ObjectSelectorRegistry::GetObject("Ball"));
  EXPECT_EQ(ObjectSelectorRegistry::GetAll().size(), 3u);
}

// On what is flat, beside what isn't, and where a named place says.
TEST_F(WorldScripts, PutPeopleWhereTheyCanStand) {
  Node& player = stage.Add("Player");
  player.Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
  player.Add<PlayerMovement>();
  Node& box = stage.Add("Box");
  box.Add<ObjectSelectorItem>();
  box.SetPosition({10, 0.5f, 0});
  Collider& shape = box.Add<Collider>();
  // The size of the box, where the player stands before, and where they should be afterwards. The
  // middle of the box stays at 10, 0.5, 0.
  struct Case {
    Vector3 size, from, to;
  };
  // A box 0.1 high counts as flat: its top is at 0.55, and the player stands 0.05 above it. Beside
  // one that is 1 high they come to the side they were on, 0.8 from its edge at x 11, so at 11.8.
  // A player right at its middle has no such side and is put in front, at z -1.8.
  for (const Case& one : {Case{{2, 0.1f, 2}, {0, 0, 0}, {10, 0.6f, 0}},
                          {{2, 1, 2}, {13, 0, 0}, {11.8f, 0.05f, 0}},
                          {{2, 1, 2}, {10, 0, 0}, {10, 0.05f, -1.8f}}}) {
    shape.SetBox({}, one.size);
    player.SetPosition(one.from);
    TestPage page;
    page.Run({AtStart({Block("players_teleport", {{"audience", "me"}, {"target", "Box"}})})});
    EXPECT_LT(Distance(player.position(), one.to), 0.01f) << player.position().x << " " << player.position().y;
  }
  // Whoever is added here can place the player themselves and returns true to say so. The player
  // then stands exactly where the box is, without the rules for flat and high things.
  TeleportPlayer::placed->Add([&](Node& thing) {
    player.SetPosition(thing.position());
    return true;
  });
  TeleportPlayer::To(box);
  EXPECT_EQ(player.position(), box.position());
}

TEST_F(WorldScripts, SpeakToPeople) {
  TestPage page;
  // With "Skip" the script doesn't wait for the message to be closed: the popup is still open when
  // the freeze has already taken hold.
  page.Run(
      {AtStart({Block("players_show_message", {{"message", "Find the planet"}, {"audience", "me"}, {"wait", "Skip"}}),
                Block("players_freeze", {{"action", "Freeze"}, {"audience", "me"}})})});
  EXPECT_TRUE(Quelt::UI::QueltPopup::IsOpen() && FreezePlayer::Frozen());
  // Spaces around the word and small letters must not keep the action from being understood.
  page.Run({AtStart({Block("players_freeze", {{"action", " unfreeze "}, {"audience", "me"}})})});
  EXPECT_FALSE(FreezePlayer::Frozen());
}

// What the player of this device does with a thing starts scripts, once each time.
TEST_F(WorldScripts, StartByWhereThePlayerIs) {
  Node& player = stage.Add("Player");
  player.Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
  Node& box = stage.Add("Box");
  box.Add<ObjectSelectorItem>();
  box.Add<Collider>().SetBox({0, 1, 0}, {2, 2, 2});
  TestPage page;
  // Three pairs of coming and going. The actions are written in several ways on purpose, with
  // capitals, a leading space or a short form such as "exit", and have to be recognised all the
  // same.
  const std::pair<const char*, const char*> triggers[] = {{"trigger_collision_on_player_collision", "Starts touching"},
                                                          {"trigger_collision_on_player_collision", " STOPS TOUCHING"},
                                                          {"trigger_player_near", "Comes near"},
                                                          {"trigger_player_near", "Moves away"},
                                                          {"trigger_player_area", "Enters"},
                                                          {"trigger_player_area", "exit"}};
  Blocks roots;
  // Each trigger counts in a variable of its own, t0 to t5 in the order of the table, so the rows
  // below can be read by position.
  for (const auto& [type, action] : triggers) {
    std::string name = "t" + std::to_string(roots.size());
    page.Add(name, VariableType::Int);
    roots.push_back(Script(type, {{"target", "Box"}, {"action", action}, {"distance", 2}}, {CountUp(name.c_str())}));
  }
  page.Run(roots);
  struct Case {
    float x;
    std::vector<int> fired;
  };
  // The box reaches to x 1. At 3 the player is 2 away from it and so near; at 3.5 they haven't
  // moved away yet, which keeps the script from firing again and again at the border. 1.35 is
  // close enough to touch, and 0 lies inside the area. Going to 9 sets off the three that wait for
  // leaving, and coming back counts the others a second time.
  for (const Case& one : std::initializer_list<Case>{{9, {0, 0, 0, 0, 0, 0}},
                                                     {3, {0, 0, 1, 0, 0, 0}},
                                                     {3.5f, {0, 0, 1, 0, 0, 0}},  // still near enough
                                                     {1.35f, {1, 0, 1, 0, 0, 0}},
                                                     {0, {1, 0, 1, 0, 1, 0}},
                                                     {9, {1, 1, 1, 1, 1, 1}},
                                                     {0, {2, 1, 2, 1, 2, 1}}}) {
    player.SetPosition({one.x, 0, 0});
    stage.Run(0.3);
    std::vector<int> fired;
    for (size_t i = 0; i < roots.size(); ++i)
      fired.push_back(page.context->PageVariables->GetVariableByKey("t" + std::to_string(i))->Int());
    EXPECT_EQ(fired, one.fired) << "at " << one.x;
  }
}

TEST_F(WorldScripts, StartWhenThingsTouch) {
  // The collider sits on a child, while the scripts name the thing above it. A touch has to be
  // traced from the shape to the thing it belongs to.
  auto thing = [&](const char* name, float x, float size) -> Node& {
    Node& made = stage.Add(name);
    made.Add<ObjectSelectorItem>();
    made.SetPosition({x, 0, 0});
    made.AddChild("Shape").Add<Collider>().SetBox({}, One * size);
    return made;
  };
  Node &gate = thing("Gate", 0, 2), &ball = thing("Ball", 9, 1), &cup = thing("Cup", -9, 1);
  gate.Child("Shape")->Get<Collider>()->SetTrigger(true);
  // A second shape in the same place. Both enter the gate together, and that must count as one
  // thing entering, not as two.
  ball.AddChild("Other half").Add<Collider>().SetBox({}, One);
  for (Node* one : {&ball, &cup}) one->Add<Body>([](Body& body) { body.SetKinematic(true); });
  TestPage page;
  const char* names[] = {"enters", "exits", "pair"};
  for (const char* name : names) page.Add(name, VariableType::Int);
  page.Run(
      {Script("trigger_collision_on_object_collision", {{"target", "Gate"}, {"action", "Enter"}}, {CountUp("enters")}),
       Script("trigger_collision_on_object_collision", {{"target", "Gate"}, {"action", "exits"}}, {CountUp("exits")}),
       Script("trigger_collision_on_pair_collision", {{"target1", "Gate"}, {"target2", "Cup"}, {"action", "Enter"}},
              {CountUp("pair")})});
  auto fired = [&] {
    std::vector<int> all;
    for (const char* name : names) all.push_back(page.context->PageVariables->GetVariableByKey(name)->Int());
    return all;
  };
  stage.Run(1.2);
  // The gate reaches from -1 to 1, so the ball is now inside. It counts as entering, but not for
  // the script that waits for the gate and the cup.
  ball.SetPosition({0.5f, 0, 0});
  stage.Run(0.3);
  EXPECT_EQ(fired(), (std::vector<int>{1, 0, 0}));
  cup.SetPosition({-0.5f, 0, 0});
  stage.Run(0.3);
  EXPECT_EQ(fired(), (std::vector<int>{2, 0, 1}));
  ball.SetPosition({9, 0, 0});
  stage.Run(0.3);
  EXPECT_EQ(fired(), (std::vector<int>{2, 1, 1}));
}

// Counts the elements on this device that came into being through scripts. Those of the space
// itself, such as element 11, aren't among them.
auto CopiesHere() {
  return std::ranges::count_if(*RuntimeMadeObject::All, [](auto* element) { return element->MadeByPlay(); });
}

// Each copy runs scripts of its own. A page has so many and no more, and they go with it.
TEST_F(WorldScripts, CopyThings) {
  Enter();
  Open(
      {Script("events_when_start_as_clone", {}, {CountUp("turns")}),
       AtStart({Block("control_repeat", {{"count", 60}},
                      {{Block("control_create_clone", {{"target", "11"}, {"mode", "Relative offset"}, {"y", 2}})}})})});
  PageManager& pages = *PageManager::Instance;
  PageData& page = *pages.GetPage("Page");
  Variable& turns = *page.VariablesManager->GetVariableByKey("turns");
  // 60 copies are asked for and 50 are made, which is the most a page may have. The script of each
  // copy adds 1, so turns shows that every one of them ran it once.
  ASSERT_TRUE(Until([&] { return turns.Int() == 50 && CopiesHere() == 50; })) << turns.Int() << " " << CopiesHere();
  auto copy = std::ranges::find_if(*RuntimeMadeObject::All, [](auto* element) { return element->MadeByPlay(); });
  // The offset is taken from the original and not from the copy before, so any copy will do for
  // this check: it stands 2 above element 11.
  EXPECT_LT(Distance((*copy)->node().position(), Thing("11").position() + Up * 2), 0.01f);
  EXPECT_TRUE(ScriptCopies::IsCopy((*copy)->node().Get<NetView>()->id()));
  pages.StopPage(page);
  EXPECT_TRUE(Until([] { return CopiesHere() == 0; })) << CopiesHere();
  EXPECT_TRUE(RuntimeMadeObject::WithId("11"));
}

TEST_F(WorldScripts, PlaceThingsThatHoldPeople) {
  Enter();
  Open({AtStart({Block("action_spawn_object", {{"id", "object"}})})});
  const auto isPlaced = [](const RuntimeMadeObject* element) { return element->MadeByPlay(); };
  ASSERT_TRUE(Until([&] { return std::ranges::any_of(*RuntimeMadeObject::All, isPlaced); }));
  // Not being a trigger means being solid, and a thing that lets people through could not hold
  // them.
  EXPECT_FALSE((*std::ranges::find_if(*RuntimeMadeObject::All, isPlaced))->isTrigger);
}

TEST_F(WorldScripts, TakeAwayTheCopyThatIsMadeWhileTheyStop) {
  Enter();
  // With 0.02 seconds between them, 50 copies take at least one second. The page is stopped after
  // the first few, while more are on the way, and one that arrives late has to go as well.
  Open({AtStart({Block(
      "control_repeat", {{"count", 50}},
      {{Block("control_create_clone", {{"target", "11"}}), Block("control_wait_seconds", {{"seconds", 0.02}})}})})});
  ASSERT_TRUE(Until([] { return CopiesHere() > 3; }));
  PageManager::Instance->StopPage(*PageManager::Instance->GetPage("Page"));
  EXPECT_TRUE(Until([] { return CopiesHere() == 0; })) << CopiesHere();
}

// The scripts of a copy mean the copy by the name of what was copied, however many copies lie between.
TEST_F(WorldScripts, MoveTheCopyOfACopy) {
  Enter();
  // Ends the chain. The copies count 1, 2 and 3, and the third no longer finds turns smaller than
  // 3, so it makes no further copy.
  const UnifiedBlock few = Block("operators_smaller_than", {{"left", VariableBlock("turns")}, {"right", 3}});
  const UnifiedBlock copy = Block("control_create_clone", {{"target", "11"}, {"mode", "Same as target"}});
  // In the script of a copy, "11" means that copy, both for the move and for the next copy it
  // makes. Each one goes up by 5 by itself.
  Open({Script("events_when_start_as_clone", {},
               {CountUp("turns"), Block("motion_move_by", {{"y", 5}, {"dur", 0}, {"target", "11"}}),
                Block("control_if", {{"condition", few}}, {{copy}})}),
        AtStart({copy})});
  const Vector3 place = Thing("11").position();
  const Variable& turns = *PageManager::Instance->GetPage("Page")->VariablesManager->GetVariableByKey("turns");
  ASSERT_TRUE(Until([&] { return turns.Int() == 3; }));
  // Gives a move that went to the wrong thing time to show. The original must stand where it
  // stood.
  stage.Run(0.5);
  EXPECT_LT(Distance(Thing("11").position(), place), 0.01f);
}

TEST_F(WorldScripts, LeaveNoTraceOfCopiesThatAreGone) {
  Enter();
  // Each copy counts itself and is deleted at once, so by the end six have come and gone, 0.4
  // seconds apart.
  Open({Script("events_when_start_as_clone", {}, {CountUp("turns"), Block("control_delete_clone", {{"target", ""}})}),
        AtStart({Block("control_repeat", {{"count", 6}},
                       {{Block("control_create_clone", {{"target", "11"}}),
                         Block("control_wait_seconds", {{"seconds", 0.4}})}})})});
  Variable& turns = *PageManager::Instance->GetPage("Page")->VariablesManager->GetVariableByKey("turns");
  ASSERT_TRUE(Until([&] { return turns.Int() == 6; })) << turns.Int();
  CatchUp();
  int known = 0;
  // Looks for what the copies left in the room's properties. Keys needn't be text, so text() is
  // asked first and its beginning compared only if there is one.
  for (const auto& [key, _] : Multiplayer::Client().room()->properties)
    known += key.text() && key.text()->starts_with(ScriptCopies::Prefix);
  EXPECT_LE(known, 2);
}

TEST_F(WorldScripts, GoOnWithCopiesOfWhoLeaves) {
  Guest& lena = Come("lena");
  int32_t hers = PlaceAs(lena, "SceneMaker/TextPrefab", "77", 4);
  // The key is made of the page's name and the network number of the element. It marks Lena's
  // element as a copy made by this page, which is how this device knows whose script to take over.
  lena.client->SetRoomProperties(
      {{PhotonCobblenewSync::AutoStartedProperty, true}, {"cn_copy_Page_" + std::to_string(hers), true}});
  Enter();
  Open({Script("events_when_start_as_clone", {}, {CountUp("turns")})});
  Variable& turns = *PageManager::Instance->GetPage("Page")->VariablesManager->GetVariableByKey("turns");
  stage.Run(0.5);
  EXPECT_EQ(turns.Int(), 0) << "hers runs at her place";
  lena.client->Leave();
  // With Lena gone, this device takes over her copy and runs its start script, which adds 1.
  EXPECT_TRUE(Until([&] { return turns.Int() == 1; }));
}

}  // namespace
