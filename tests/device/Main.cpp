// Another person's device, told what to do by whoever started it: a line in, a line out.
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <set>
#include <sstream>

#include "app/Start.h"
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/results/QueltQuizReview.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/activity/talkers/NPC_Creator.h"
#include "app/activity/zones/QueltZone.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageLockRequestRouter.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/blocks/world/FreezePlayer.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/order/AdminstrateRoom.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/RoomTool.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"
#include "rooms/net/NetLoop.h"
#include "rooms/values/KeptValues.h"
#include "tests/support/Patience.h"
#include "tests/support/app/ActivityPlayer.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ChosenBlocks.h"
#include "tests/support/app/KeptSamples.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/PlainWorld.h"
#include "tests/support/app/SpaceScripts.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/Tempo.h"

namespace {

// What was asked of the service.
struct CountingStore final : IPageStore {
  int reads = 0;
  Own<ApiPageStore> backend = Make<ApiPageStore>();
  Task<Reading<UnifiedPageDocument>> Load(std::string sceneId, std::string pageId) override {
    ++reads;
    return backend->Load(std::move(sceneId), std::move(pageId));
  }
  Task<Reading<UnifiedPageDocument>> Save(std::string sceneId, UnifiedPageDocument page) override {
    return backend->Save(std::move(sceneId), std::move(page));
  }
  Task<Reading<std::vector<PageMetadata>>> List(std::string sceneId) override {
    return backend->List(std::move(sceneId));
  }
  Task<Reading<bool>> Delete(std::string sceneId, std::string pageId) override {
    return backend->Delete(std::move(sceneId), std::move(pageId));
  }
};

Variable* Find(const std::string& key) {
  if (!PageManager::Instance) return nullptr;
  for (const Own<PageData>& page : PageManager::Instance->Pages()) {
    if (Variable* variable = page->VariablesManager->GetVariableByKey(key)) return variable;
  }
  return nullptr;
}

// Where it looks, whether it sits, and what stands above it.
std::string CharacterNow(const std::string& id) {
  const auto* character = Quelt::Creator::QueltCharacter::Get(id);
  if (!character || !character->Body()) return "nobody";
  std::string now = std::to_string(std::lround(character->node().rotation().ToEuler().y));
  if (character->Sits()) now += " sits";
  const auto* bubble = character->Body()->Below<Quelt::Creator::QueltSpeechBubble>(false);
  return bubble ? now + " " + bubble->node().Child("Words")->Get<Label>()->text() : now;
}

std::string TalkNow() {
  const auto* run = Quelt::Creator::QueltDialogues::Current();
  const bool goesOn = run && run->State() != Quelt::Creator::DialogueRun::Phase::Ended;
  return goesOn && run->Showing() ? run->Showing()->words : "nothing";
}

std::string FilmNow() {
  const auto* film = Quelt::Creator::QueltCutscene::Get(Quelt::Creator::CutscenePlayer::Watching());
  return film ? film->block().name : "none";
}

std::string TalkerNow(const std::string& name) {
  Node* node = Scenes::Find("NPC_" + name);
  const auto* talker = node ? node->Get<Quelt::Creator::NPC_Creator>() : nullptr;
  return talker && talker->Body() ? talker->npcData.messages.front().message : "nobody";
}

std::string ToastsNow() {
  std::string all;
  for (Node* root : Scenes::Kept().roots()) {
    const auto* toasts = root->Below<Quelt::UI::QueltToasts>(false);
    for (const Label* label : toasts ? toasts->node().AllBelow<Label>(false) : std::vector<Label*>())
      all += label->text() + "; ";
  }
  return all;
}

// Of a scene from before the scripts: its event, and how many seconds are left.
std::string TaskNow() {
  using Quelt::Creator::QueltEventsScenarios;
  return std::string(QueltEventsScenarios::Current()) + " " +
         std::to_string(QueltEventsScenarios::remainingTime().value_or(0));
}

// What the room tells this device: notices, and which values have changed, by the names of their rows.
struct RoomEar final : Object {
  std::multiset<std::string> heard;
  RoomEar() { Multiplayer::Client().Happened.Listen(this, &RoomEar::Hear); }
  void Hear(const RoomEvent& event) {
    constexpr uint8_t Notice = 71;
    const RoomList* list = event.code == Notice ? event.content.As<RoomList>() : nullptr;
    if (list && !list->empty()) heard.insert((*list)[0].Or<std::string>(""));
    const RoomTable* changes = event.code == RoomEvent::PropertiesCode ? event.content.As<RoomTable>() : nullptr;
    for (const RoomTable::Entry& entry : changes ? *changes : RoomTable()) {
      const std::string* key = entry.key.text();
      for (const KeptValues::Whose whose : {KeptValues::Room, KeptValues::Person}) {
        const KeptValues::Row* row = key ? KeptValues::Find(whose, *key) : nullptr;
        if (row) heard.insert(std::string(row->name));
      }
    }
  }
  std::string Tell() {
    std::string all;
    for (const std::string& one : std::exchange(heard, {})) all += one + " ";
    return all;
  }
};

// Somebody who makes a space.
class Maker {
 public:
  Maker(Json space, const std::string& name) : visit_(std::move(space), name) {
    UserData::Instance->tutorialPc = 1;  // nobody shows them around
  }
  Stage& stage() { return visit_.stage; }
  std::string Do(const std::string& what, const std::string& id, const std::string& value) {
    if (what == "enter") {
      const bool there = visit_.Enter() && visit_.Until([] { return PhotonCobblenewSync::Instance->IsInStep(); });
      return there ? "there" : "not there";
    }
    if (what == "save") return visit_.KeepAll() ? "saved" : "not saved";
    if (what == "changes") return std::to_string(QueltSceneChanges::Ensure().Count());
    if (what == "end") return Quelt::Creator::QueltScore::EndSession(true), "ends";
    if (what == "session") return Quelt::Creator::QueltSessions::Current();
    if (what == "leave") return visit_.GoHome() ? "at home" : "still there";
    if (what == "play") return QueltEditPresenter::Ensure().Session().SetEditing(false), "plays";
    if (what == "talker") return TalkerNow(id);
    if (what == "task") return TaskNow();
    if (what == "count") return std::to_string(SpaceScripts::Count(id));
    if (what == "toasts") return ToastsNow();
    if (what == "drop") return Multiplayer::Client().line()->Break(), "dropped";
    if (what == "online") return Multiplayer::InRoom() ? "yes" : "no";
    if (what == "copies") return std::to_string(SpaceScripts::Copies());
    if (what == "scan") return Quelt::Creator::QueltKit::RaiseScanned(id, id), "scanned";
    if (what == "scanned") return Quelt::Creator::QueltKit::HasScanned(id) ? "yes" : "no";
    if (what == "take") {
      auto* item = Quelt::Creator::QueltItem::Find(id);
      return item ? Quelt::Creator::QueltItemRoom::Take(*item, false), "takes" : "not there";
    }
    if (what == "carries") return std::to_string(Quelt::Creator::QueltBag::Count(id));
    if (what == "speaks") return Quelt::UI::QueltLoc::SetLanguage(id), id;
    if (what == "points") return std::to_string(std::lround(ActivityPlayer::Points(id)));
    if (what == "begin" || what == "activity") return PlayActivity(what, id);
    if (what == "film") return FilmNow();
    if (what == "talks") return TalkNow();
    if (what == "heard") return ear_->Tell();
    if (what == "frozen") return FreezePlayer::Frozen() ? "yes" : "no";
    if (what == "tell") return Quelt::Creator::QueltCreatorNet::Notice(id, value), "told";
    RuntimeMadeObject* element = RuntimeMadeObject::WithId(id);
    if (!element) return "gone";
    if (what == "character") return CharacterNow(id);
    if (what == "seen") return element->node().active() ? "yes" : "no";
    if (what == "at") return std::to_string(element->node().position().x);
    if (what == "name") element->SetPhotonName(value);
    if (what == "size") element->SetElementProps("{\"size\":" + value + "}");
    if (what == "state") {  // place, name and size
      return std::to_string(std::lround(element->node().position().x)) + " " + element->myName + " " +
             std::to_string(std::lround(element->Props().size));
    }
    if (what == "switch") Quelt::Creator::QueltControl::Get(id)->SetState(value);
    if (what == "shown") return Quelt::Creator::QueltObjectScreen::Find(id)->Content().lines[0].text.Get();
    if (what == "may") return Quelt::Creator::QueltControl::Get(id)->MayUse() ? "yes" : "no";
    if (what == "switched") return Quelt::Creator::QueltControl::Get(id)->State();
    if (what == "zone") Quelt::Creator::ZoneState::SetOn(Quelt::Creator::QueltZone::Find(id), value == "on");
    if (what == "zoned") return Quelt::Creator::ZoneState::IsOn(Quelt::Creator::QueltZone::Find(id)) ? "on" : "off";
    if (what == "write") element->Tell("UpdateTextMessage", value);
    if (what == "delete") element->OnClickDelete();
    if (what == "blocks") element->SetElementBlob(value);
    if (what == "click") {
      if (auto* pointer = element->node().Get<WorldPointerListener>()) pointer->Clicked();
    }
    if (what == "move") visit_.Move(id, Vector3{static_cast<float>(std::atof(value.c_str())), 1, 0});
    if (what == "read") {
      auto* words = dynamic_cast<TPTexte*>(element->objectData.get());
      return words ? words->Text.value_or("") : "there";
    }
    return "done";
  }

 private:
  // Until it has begun, or to its end. Answers what wasn't as it should be.
  std::string PlayActivity(const std::string& what, const std::string& id) {
    player_.wrong.clear();
    try {
      what == "begin" ? player_.Begin(id) : player_.Play(id);
    } catch (const std::exception& fault) {
      player_.wrong += fault.what();
    }
    std::ranges::replace(player_.wrong, '\n', ' ');
    return player_.wrong;
  }

  SpaceVisit visit_;
  const Own<RoomEar> ear_ = Make<RoomEar>();
  ActivityPlayer player_{visit_};
};

class ToldDevice {
 public:
  // The scene's number, in a world without looks, the title of one that comes with the program, or a space to be made.
  ToldDevice(const std::string& name, const std::string& scene) : scene_(std::atoi(scene.c_str())), title_(scene) {
    if (scene.starts_with('{')) {
      maker_.emplace(ReadJson(scene).OrDefault(), name);
      return;
    }
    if (scene_ == 0) {
      visitor_.emplace(name);
      return;
    }
    plain_.emplace(StartQuelt);
    PlainWorld::AddScenes();
    IPageStore::Use(store_);
    PlainWorld::SignIn(name, until_);
    Scenes::Load("HomeScene");
  }

  void Serve() {
    fcntl(0, F_SETFL, O_NONBLOCK);
    std::string line;
    for (;;) {
      Frame();
      char letter;
      ssize_t got;
      while ((got = read(0, &letter, 1)) == 1 && letter != '\n') line += letter;
      if (got == 0) return;  // whoever started it has gone
      if (got < 0) continue;
      std::printf("%s\n", Do(std::exchange(line, "")).c_str());
      std::fflush(stdout);
    }
  }

 private:
  void Frame() {
    (maker_ ? maker_->stage() : visitor_ ? visitor_->stage : *plain_).LiveFrame();
    if (pause_ > 0) usleep(static_cast<useconds_t>(pause_ * 1000));
  }

  static std::string Said() {
    if (!Quelt::UI::QueltPopup::IsOpen()) return "";
    for (Node* root : Scenes::Kept().roots()) {
      if (auto* popup = root->Below<Quelt::UI::QueltPopupView>(false)) return popup->messageText->text();
    }
    return "";
  }

  std::string Do(const std::string& line) {
    std::istringstream words(line);
    std::string what, name;
    words >> what;
    if (what == "slow") return words >> pause_, "slow";  // milliseconds more for each frame
    if (what == "hurry") return words >> Tempo::times, "hurries";
    if (maker_) {
      std::string value;
      words >> name;
      std::getline(words >> std::ws, value);
      return maker_->Do(what, name, value);
    }
    std::getline(words >> std::ws, name);
    PageManager* pages = PageManager::Instance.Get();
    PageData* page = pages ? pages->GetPage(name) : nullptr;
    if (what == "enter" && visitor_) {
      visitor_->Row(visitor_->FindScene(title_)).startOnlineDirectly();
      bool there = visitor_->Arrive() && until_([] { return PhotonCobblenewSync::Instance->IsInStep(); });
      return there ? "in step" : "out of step";
    }
    if (what == "try" && visitor_) {  // to come back; says what stands in the way
      visitor_->Until([&] { return visitor_->In("HomeScene") && Multiplayer::Client().ready(); });
      if (Quelt::UI::QueltPopup::IsOpen()) visitor_->stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
      visitor_->Run(1);
      visitor_->Row(visitor_->FindScene(title_)).startOnlineDirectly();
      visitor_->Until([&] { return Multiplayer::InRoom() || (visitor_->In("HomeScene") && !Said().empty()); });
      return Multiplayer::InRoom() ? "in the room" : Said();
    }
    if (what == "trouble" && visitor_) return MakeTrouble(static_cast<uint32_t>(std::atoi(name.c_str())));
    if (what == "said") return Said();
    if (what == "where") return Scenes::Active().name;
    if (what == "values") {  // what the blocks of this page can read here
      return WriteJson(Json(ChosenBlocks::Told(UnifiedPageDocument::Read(name).OrDefault().Roots, until_)));
    }
    if (what == "agent") {  // what the notice says that shows one at work
      const Node* notice = Scenes::Find("QueltMcpChipCanvas");
      const Label* words = notice ? notice->Below<Label>(false) : nullptr;
      return words ? words->text() : "none";
    }
    if (what == "use") {
      Quelt::Creator::QueltControl* control = Quelt::Creator::QueltControl::Get(name);
      if (control) control->Pressed();
      return control ? "used" : "not there";
    }
    if (what == "stand") {
      Vector3 place;
      std::istringstream(name) >> place.x >> place.y >> place.z;
      PlayerMovement* me = PlayerMovement::Instance();
      if (me) me->changeMyPosition(place);
      return me ? "stands" : "not there";
    }
    if (what == "rights") {
      const KeptTool people = RoomTools::Find(RoomTools::Of(RoomTool::Group::Top), "People");
      return std::string(ScenePermissionService::Instance().canEditScene ? "edits" : "looks") +
             (people && people->IsShown() ? ", keeps order" : "");
    }
    if (what == "held") {  // by who keeps order in the room
      PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
      return !me ? "away" : std::string(me->isMuted ? "muted" : "speaks") + (me->isFrozen ? ", frozen" : ", walks");
    }
    if (what == "enter") {
      PlainWorld::Enter(scene_, until_);
      Ref<SceneMaker> maker = PlainWorld::Open(*plain_);
      TP level;
      if (!name.empty()) {  // "enter {...}": with one element, which is and does this
        level.Textes.emplace_back().properties = name;
        level.Textes[0].randomNumber = "11";
      }
      maker->UseDetails(level);
      if (!until_([&] { return maker->IsSceneFullyLoaded; })) return "no world";
      double ready = NetLoop::Now();
      maker->node().Need<PageManager>().OnPageExecutionChanged.Listen(
          [this](PageData& changed) { startedAt_[changed.Id] = changed.IsExecuting ? NetLoop::Now() : 0; });
      if (!until_([] { return PhotonCobblenewSync::Instance->IsInStep(); })) return "out of step";
      return std::to_string(NetLoop::Now() - ready);
    }
    if (what == "fetch") {  // the newest
      Task<> fetched = PageStateLoader::Instance->Fetch(name, ProjectRepository::Instance().GetVersion(name) + 1);
      until_([&] { return fetched.Done(); });
    }
    if (what == "run" && page) pages->ExecutePage(*page);
    if (what == "stop" && page) pages->StopPage(*page);
    if (what == "started") return std::to_string(startedAt_[name]);
    if (what == "author") ScenePermissionService::Instance().canEditScenarios = true;
    if (what == "take" && page) {  // and the room knows it
      if (!PageLockManager::Instance->TryAcquireLock(page->Id)) return "somebody else's";
      until_([&] {
        const JoinedRoom* room = Multiplayer::Client().room();
        const auto* table = room ? room->properties.Get<std::string>(PageLockManager::RoomPropertyKey) : nullptr;
        return !room || (table && table->find(WriteJson(page->Id)) != std::string::npos);
      });
      return "his";
    }
    if (what == "give" && page) PageLockManager::Instance->ReleaseLock(page->Id);
    if (what == "ask" && page) PageLockRequestRouter::Instance->RequestEditAccess(page->Id);
    if (what == "write") return Write(name);
    if (what == "shape" && page) return InShort(pages->Document(page->Id)->Roots);
    if (what == "reads") return std::to_string(store_->reads);
    if (what == "running") return std::to_string(PageExecutionRegistry::RunningIds().size());
    if (what == "master") return Multiplayer::InRoom() && Multiplayer::Client().IsMaster() ? "yes" : "no";
    if (what == "pages") {
      std::string names;
      for (const Own<PageData>& one : pages->Pages()) names += (names.empty() ? "" : ", ") + one->Name;
      return names;
    }
    if (what == "visit") {  // a ready-made space, such as "Studio"
      WebPage::Program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "browser-stand-in";
      return visitor_->EnterReadyMade(name) ? "there" : "not there";
    }
    if (what == "share") return Share(name);
    if (what == "talk") return Talk(name);
    if (what == "quiz") return Quiz(name);
    if (what == "drop") Multiplayer::Client().line()->Break();
    if (what == "leave") {
      Multiplayer::Client().Leave();
      until_([] { return !Quelt::Creator::QueltCreatorNet::Online(); });
    }
    if (what == "anew") Quelt::Creator::NewSession::ForAll();
    if (what == "again") {
      for (RoomPlayer* player : Quelt::Creator::QueltCreatorNet::Everyone()) {
        if (player->nickname == name || player->userId == name) Quelt::Creator::NewSession::For(*player);
      }
    }
    if (what == "mine") {  // a sample of each value that people write themselves
      RoomClient& client = Multiplayer::Client();
      client.SetProperties(client.me(), KeptSamples::By(KeptValues::Person, KeptValues::Own));
    }
    if (what == "samples") {  // of the room's values, and of everybody's that the deciding device writes
      RoomClient& client = Multiplayer::Client();
      client.SetRoomProperties(KeptSamples::By(KeptValues::Room, KeptValues::Master | KeptValues::All));
      for (const auto& [actor, player] : client.room()->players)
        client.SetProperties(*player, KeptSamples::By(KeptValues::Person, KeptValues::Master));
    }
    Variable* variable = Find(name);
    if (what == "add" && variable) variable->Add(1);
    if (what == "value") return variable ? variable->AsText() : "none";
    return "done";
  }

  // "start 7 vote": for everybody here; "pick yes"; "next"; "says": what the window shows.
  std::string Talk(const std::string& line) {
    using namespace Quelt::Creator;
    std::istringstream words(line);
    std::string what, which, mode;
    words >> what >> which >> mode;
    DialogueRun* run = QueltDialogues::Current();
    if (what == "start") {
      const auto read = QueltDialogues::Resolve(which);
      if (!until_([&] { return read.Done(); }) || !read.Result()) return "no such dialogue";
      std::vector<int32_t> people;
      for (const RoomPlayer* player : QueltCreatorNet::EveryoneNow()) people.push_back(player->actor);
      return SharedRuns::Start({.dialogue = read.Result(), .mode = mode, .people = people}) ? "started" : "busy";
    }
    if (!run || run->State() == DialogueRun::Phase::Ended) return "nothing";
    if (what == "pick") run->Pick(which);
    if (what == "next") run->Continue();
    if (run->State() == DialogueRun::Phase::Choosing) return "choose " + std::to_string(run->Offered().size());
    return run->Showing() ? run->Showing()->words : "";
  }

  // An address, for all to see on the first board. Then, as without one, who shows what there: "me: https://..."
  std::string Share(const std::string& address) {
    auto& pages = *webViewPhotonReciever::Instance;
    if (!until_([&] { return !pages.screen.empty(); })) return "no board";
    const WebViewData& board = *pages.screen.front();
    if (!address.empty()) {
      pages.canvasWebView().Open(address);
      pages.startSharing(0);
      until_([&] { return board.page().address() == address; });
    }
    if (!board.screenInUse()) return "nobody";
    return (board.Mine() && pages.isSharing ? "me" : board.ownerName()) + ": " + board.page().address();
  }

  // What the makers of a space may do at any moment, to the things and to the others there.
  std::string MakeTrouble(uint32_t chance) {
    constexpr std::string_view Orders[]{"Promote", "Promote", "Freeze", "Mute"};
    if (!Multiplayer::InRoom()) return "away";
    const uint32_t which = chance / 4;
    if (chance % 4 == 0) return Quelt::Creator::NewSession::ForAll(), "begins a session";
    if (chance % 4 == 1) {
      if (!AdminstrateRoom::IsOpen()) AdminstrateRoom::Toggle();
      visitor_->Run(1);
      if (!AdminstrateRoom::IsOpen()) return "may not";
      for (auto* button : AdminstrateRoom::Modal()->card->node().AllBelow<Quelt::UI::QueltButton>(false)) {
        if (button->node().name != Orders[which % std::size(Orders)] || !button->Usable()) continue;
        button->Press();
        return button->node().name;
      }
      return "nobody";
    }
    std::vector<RuntimeMadeObject*> things;
    for (RuntimeMadeObject* one : *RuntimeMadeObject::All) {
      if (!one->isSceneEnvironment && !one->beingDeleted) things.push_back(one);
    }
    if (things.empty()) return "nothing";
    RuntimeMadeObject& thing = *things[which % things.size()];
    std::string name = thing.myName;
    std::ranges::replace(name, '\n', ' ');  // an answer is one line
    chance % 4 == 2 ? thing.OnClickDelete(true) : thing.SetElementBlob("{}");
    return name;
  }

  // "lead 7": begins that quiz, question by question; "next". "unread": a written answer; "accept".
  // "answer a", "leave". Then, as after "card", what the card says.
  std::string Quiz(const std::string& line) {
    using namespace Quelt::Creator;
    const std::string what = line.substr(0, line.find(' '));
    if (what == "lead") {
      const auto begun = QueltQuizzes::Launch(line.substr(what.size() + 1), {.live = true, .led = true});
      return until_([&] { return begun.Done(); }) && begun.Result() ? "begun" : "no such quiz";
    }
    if (what == "next") {
      const std::vector<QuizRunState> runs = QueltQuizzes::Runs();
      if (runs.empty() || !runs[0].IsMine()) return "somebody else leads";
      return QueltQuizzes::Advance(runs[0].run), "goes on";
    }
    if (what == "unread" || what == "accept") {
      if (QueltQuizReview::Pending().empty()) return "none";
      const QuizReviewEntry first = QueltQuizReview::Pending()[0];
      if (what == "accept") QueltQuizReview::Decide(first, true);
      return first.text;
    }
    const auto asks = [] {
      const QuizAttempt* now = QueltQuizzes::Playing();
      return now && now->Now() == QuizAttempt::Step::Asking;
    };
    if (what != "card" && !until_(asks)) return "nothing is asked";
    if (what == "answer") {
      QueltQuizzes::Playing()->Answer(line.substr(what.size() + 1));
      QueltQuizzes::Playing()->Next();
    }
    if (what == "leave") {
      QueltQuizzes::Playing()->Leave();
      QuizPlayer::Close();
    }
    constexpr int Settles = 120;  // frames
    for (int i = 0; what == "card" && i < Settles; ++i) Frame();
    std::string says;
    const Node* card = QuizPlayer::IsOpen() ? Scenes::Find("QueltQuizCard") : nullptr;
    for (const Label* label : card ? card->AllBelow<Label>(false) : std::vector<Label*>()) says += label->text() + "; ";
    std::ranges::replace(says, '\n', ' ');
    return says;
  }

  // "Page a b": another block "b" below the block "a".
  static std::string Write(const std::string& words) {
    std::istringstream in(words);
    std::string page, below, guid;
    in >> page >> below >> guid;
    BatchPayload edit{.PageId = PageManager::Instance->GetPage(page)->Id};
    edit.BlockCreates.push_back({.BlockId = "control_wait_seconds", .BlockGuid = guid, .ChainBelowGuid = below});
    WorkspaceEditSync::Instance->BroadcastBatch(edit);
    return "written";
  }

  std::optional<Maker> maker_;
  std::optional<Visitor> visitor_;
  std::optional<Stage> plain_;
  int scene_;
  std::string title_;
  std::shared_ptr<CountingStore> store_ = std::make_shared<CountingStore>();
  std::map<std::string, double> startedAt_;
  int pause_ = 0;
  PlainWorld::Until until_ = [this](const std::function<bool()>& holds) {
    for (Patience patience(60); !holds() && patience.Lasts();) Frame();
    return holds();
  };
};

}  // namespace

int main(int count, char** values) {
  if (count != 5) {
    std::fputs("quelt-device SERVICE CERTIFICATE NAME SCENE\nIt is started by tests and measures.\n", stderr);
    return 1;
  }
  std::string folder = std::filesystem::temp_directory_path() / "quelt-device-XXXXXX";
  if (!mkdtemp(folder.data())) return 1;
  setenv("QUELT_DATA", folder.c_str(), 1);
  setenv("QUELT_SECRETS", "memory", 1);
  Online::Use({values[1], values[2]});
  Visitor::Elsewhere = Online::Place{values[1], values[2]};
  Stage::others = 1;
  Patience::Longer = 3;  // as long as whoever waits for this one
  Log::SetOn(false);
  ToldDevice(values[3], values[4]).Serve();
  std::filesystem::remove_all(folder);
}
