/*
 * Runs the practical from the learner's arrival to the change from one exercise to another. Once
 * the player and the surroundings exist, it hides the pieces of the plan's own bench and opens the
 * menu. Each start then replaces the bench node, adds the protocol or tutorial while that node is
 * still hidden, activates it, and hangs the board before the exercise begins. The name and kind of
 * what was started are kept, and the change of language and the search for the next tutorial rely
 * on them.
 */
#include "app/worlds/practical/SDK_Chimie_Main.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/WalkHint.h"
#include "app/space/surroundings/Surroundings.h"
#include "app/worlds/practical/BenchBar.h"
#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/BenchLayout.h"
#include "app/worlds/practical/BenchMachines.h"
#include "app/worlds/practical/BenchNames.h"
#include "app/worlds/practical/BenchView.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_Menu.h"
#include "app/worlds/practical/SDK_Chimie_Posesaver.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/tutorials/ColumnTutorial.h"
#include "app/worlds/practical/tutorials/MachinesTutorial.h"
#include "app/worlds/practical/tutorials/PipetteTutorial.h"
#include "app/worlds/practical/tutorials/SDK_Chimie_TutoTubeEssai.h"
#include "base/Log.h"
#include "base/data/Assets.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc;

namespace {

constexpr Vector3 Board{0.2f, 1.68f, 2.958f};  // before the learner

// Gives each kind of tutorial a plain function of one and the same type, so that the table below
// can hold them side by side.
template <class T>
SDK_Chimie_TutorielAbstract& AddTo(Node& bench) {
  return bench.Add<T>();
}

constexpr struct Lesson {
  const char* name;
  SDK_Chimie_TutorielAbstract& (*add)(Node& bench);
} Lessons[]{{"TutoTubeEssai", &AddTo<SDK_Chimie_TutoTubeEssai>},
            {"TutoPipette", &AddTo<PipetteTutorial>},
            {"TutoAppareil", &AddTo<MachinesTutorial>},
            {"TutoExtract", &AddTo<ColumnTutorial>}};

// In the language "fr", Dilution is read from "practical/fr/Dilution.txt". The path follows the
// current language at each call, which is how Translate gets the other text.
std::string FileOf(const std::string& protocol) {
  return "practical/" + QueltLoc::Language() + "/" + protocol + ".txt";
}

// Behind the bench, at its height.
ProtocolBoard& HangBoard(Node& bench) {
  Node& wall = bench.AddChild("Board");
  wall.SetLocalPosition(Board);
  wall.Add<Collider>([](Collider& area) { area.SetBox({}, {1.18f, 0.86f, 0.01f}); });
  ProtocolBoard& board = ProtocolBoard::Build(wall, "Pages");
  board.node().SetLocalPosition({0, 0, -0.008f});
  BenchMachines::TurnPageOnUse(board);
  return board;
}

}  // namespace

const std::vector<std::string>& SDK_Chimie_Main::Protocols() {
  static const std::vector<std::string> names{"Dilution", "Purification"};
  return names;
}

const std::vector<std::string>& SDK_Chimie_Main::Tutorials() {
  // Taken from the table once, so that the menu offers just what StartTutorial can find. The order
  // of the table is also the order in which NextTutorial goes on.
  static const std::vector<std::string> names = [] {
    std::vector<std::string> all;
    for (const Lesson& lesson : Lessons) all.emplace_back(lesson.name);
    return all;
  }();
  return names;
}

void SDK_Chimie_Main::OnCreate() {
  Instance = this;
  QueltLoc::Changed().Listen(this, &SDK_Chimie_Main::Translate);
  Arrive().Forget();
}

Task<> SDK_Chimie_Main::Arrive() {
  while (!Ended() && !(PlayerNetworkSetup::Instance.Get() && Surroundings::Here.Get())) co_await NextFrame();
  // The wait also stops when this component has ended, and then the player and the surroundings
  // can't be counted on.
  if (Ended()) co_return;
  // The plan shows a bench at work; this one is laid out anew for each protocol.
  for (const char* name :
       {"pipette stand", "centrifuge", "oven", "vortex", "cycler", "burner", "bin", "tip box", "rack", "micro tube"}) {
    for (Node* piece : Surroundings::Here->Pieces(name)) piece->SetActive(false);
  }
  // One needn't walk here, and the board has to be seen.
  if (auto* hint = PlayerNetworkSetup::Instance->node().Get<WalkHint>()) hint->SetEnabled(false);
  PlayerMovement::Stand(BenchView::Learner(), 0);
  ToBench();
  MenuPrincipal();
}

void SDK_Chimie_Main::ToBench() {
  if (auto* view = node().Get<BenchView>()) view->Begin();
}

// What comes back is empty and hidden. Both starts add their component first and activate the node
// afterwards; references into the old bench must not be used after this.
Node& SDK_Chimie_Main::ClearBench() {
  if (bench_) DestroyNow(*bench_);
  bench_ = node().AddHiddenChild("Protocol_TP");
  return *bench_;
}

void SDK_Chimie_Main::MenuPrincipal() {
  ClearBench();
  // An empty name is what running() reports as nothing, so the menu's Toggle leads to the main
  // panel again.
  ProtocolRun.clear();
  inTuto = false;
  if (auto* menu = node().Get<SDK_Chimie_Menu>()) menu->Retour();
}

void SDK_Chimie_Main::Translate() {
  SDK_Chimie_Protocol* protocol = SDK_Chimie_Protocol::Current.Get();
  if (ProtocolRun.empty() || !protocol) return;
  if (inTuto) {
    // The cast holds because inTuto is set only by StartTutorial, and the functions in its table
    // return tutorials. A tutorial has no text file to read again, so it repeats its current step
    // instead.
    static_cast<SDK_Chimie_TutorielAbstract*>(protocol)->SayStep();
    return BenchLayout::Translate(*protocol, protocol->file());
  }
  const ProtocolFile other = ProtocolFile::Read(Assets::Read(FileOf(ProtocolRun)).value_or(""));
  BenchLayout::Translate(*protocol, other);
  protocol->Translate(other);
}

void SDK_Chimie_Main::StartProtocol(const std::string& nameProtocol) {
  const std::string file = FileOf(nameProtocol);
  const std::optional<std::string> text = Assets::Read(file);
  // Looked up before the bench is cleared, so a wrong name leaves the running exercise as it is.
  if (!text) return Log::Error("[Practical] There is no protocol " + file);
  Node& bench = ClearBench();
  auto& protocol = bench.Add<SDK_Chimie_Protocol>();
  bench.SetActive(true);
  protocol.board = HangBoard(bench);
  protocol.Run(ProtocolFile::Read(*text));
  // The text has been handed over to the protocol, so the lines it couldn't use are read back from
  // there.
  for (const std::string& line : protocol.file().wrong) Log::Warning("[Practical] " + file + ": " + line);
  BenchLayout::Build(protocol);
  bench.Add<BenchHand>();
  bench.Add<BenchBar>();
  bench.Add<BenchNames>();
  ProtocolRun = nameProtocol;
  inTuto = false;
  ToBench();
}

std::string SDK_Chimie_Main::NextTutorial() const {
  // Null for an ordinary protocol and when nothing runs, so both give an empty name.
  const auto* tutorial = dynamic_cast<const SDK_Chimie_TutorielAbstract*>(SDK_Chimie_Protocol::Current.Get());
  const auto now = std::ranges::find(Tutorials(), ProtocolRun);
  // The end is tested before now + 1 is formed. After "TutoPipette" comes "TutoAppareil"; after
  // "TutoExtract", the last, there is none.
  const bool next = tutorial && tutorial->Finished() && now != Tutorials().end() && now + 1 != Tutorials().end();
  return next ? *(now + 1) : "";
}

void SDK_Chimie_Main::StartTutorial(const std::string& nameTutorial) {
  const auto* lesson = std::ranges::find(Lessons, nameTutorial, &Lesson::name);
  if (lesson == std::end(Lessons)) return Log::Error("[Practical] There is no tutorial " + nameTutorial);
  Node& bench = ClearBench();
  SDK_Chimie_TutorielAbstract& tutorial = lesson->add(bench);
  // Connected before the bench is activated and the tutorial begins, so that no advance is missed.
  tutorial.Advanced.Listen(this, [this] { Run(OfferNext()); });
  bench.SetActive(true);
  tutorial.board = HangBoard(bench);
  bench.Add<BenchHand>();
  bench.Add<BenchBar>();
  bench.Add<BenchNames>();
  tutorial.Begin();
  ProtocolRun = nameTutorial;
  inTuto = true;
  ToBench();
}

// After the last words have been read.
Routine SDK_Chimie_Main::OfferNext() {
  constexpr double Reading = 6;
  // Remembered across the wait. If the learner has gone elsewhere in these seconds, bench_ is
  // another node and the menu stays closed.
  const Ref<Node> bench = bench_;
  co_await Seconds(Reading);
  auto* menu = node().Get<SDK_Chimie_Menu>();
  if (bench && bench.Get() == bench_.Get() && menu && !menu->IsOpen()) menu->OuvrirMenuOption();
}

void SDK_Chimie_Main::ResetPos() const {
  if (BenchHand* hand = BenchHand::Here.Get()) hand->PutBack();
  for (SDK_Chimie_Posesaver* thing : node().AllBelow<SDK_Chimie_Posesaver>()) {
    // Out of the hand and no longer gliding, before it is put in its place; otherwise either could
    // carry it off again.
    HandHeld::Release(thing->node());
    if (auto* control = thing->node().Get<SDK_ObjectControl>()) control->StopGliding();
    thing->ResetPos();
  }
  if (SDK_Chimie_Protocol* protocol = SDK_Chimie_Protocol::Current.Get()) protocol->ResetLiquide();
}
