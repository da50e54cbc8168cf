/*
 * Builds the parts of the escape game, applies what people do on the deciding device and shows the
 * outcome on each one. A deed goes from Say to OnDeed, where EscapeRules changes `game_`; that
 * change calls Follow, which passes the state on through `Looks`. OnFrame adds the levels that
 * time brings by itself. What has to last lives in `game_`, while notices carry passing sights
 * only, such as the storm or the card of a loss. Build has to finish before deeds are judged or
 * anything is shown.
 */
#include "app/worlds/escape/LevelManager.h"

#include "app/activity/scoring/QueltObjectivesClock.h"
#include "app/activity/stage/PresentStage.h"
#include "app/classroom/props/QueltSpaceInteractions.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/room/InteractionsManager.h"
#include "app/room/places/PlayersPositionChanger.h"
#include "app/space/effects/ReadyEffects.h"
#include "app/worlds/CarriedPiece.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/BellShaker.h"
#include "app/worlds/escape/CrocodileStandManager.h"
#include "app/worlds/escape/CrowsPanelManager.h"
#include "app/worlds/escape/GameStartControl.h"
#include "app/worlds/escape/GateLevers.h"
#include "app/worlds/escape/ObjectPositionManager.h"
#include "app/worlds/escape/PanelRise.h"
#include "app/worlds/escape/TeleportTunnel.h"
#include "app/worlds/escape/TimerController.h"
#include "base/Log.h"
#include "content/motions/BodyPlans.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::QueltObjectivesClock;
using Quelt::UI::QueltLoc;
using Net = Quelt::Creator::QueltCreatorNet;

namespace {

constexpr const char *DeedRequest = "world.escape", *LevelNotice = "SetLevelRpc";
// The index is the value of Levels, for the log as well as for `places_`, so the order has to
// match the enum.
constexpr const char* Names[] = {"not started", "waiting room", "level 1", "level 2", "level 3"};  // in the plan

// Everybody has the end of the game as the title of a film. Only a loss darkens the room.
void ShowEnd(const char* how, bool won) {
  constexpr float Seconds = 6;
  // "won" takes its title from escape.won and the line below it from escape.won.line.
  const std::string key = std::string("escape.") + how;
  Quelt::Creator::CardDef card;
  card.title = Quelt::Creator::LocText(QueltLoc::Get(key));
  card.sub = Quelt::Creator::LocText(QueltLoc::Get(key + ".line"));
  card.bright = won;
  Quelt::Creator::PresentStage::Get().ShowCard(card, Seconds);
}

}  // namespace

void LevelManager::OnCreate() {
  // A second manager gives way to the first. The comparison with `this` lets the same object
  // through again after Build has called this method itself.
  if (Instance && Instance != this) return Destroy(*this);
  Instance = this;
  Net::OnRequest(DeedRequest, this, &LevelManager::OnDeed, &Net::Anybody);
  Net::OnNotice(LevelNotice, this, &LevelManager::SetLevelRpc, &Net::IsDecider);
  Net::NotReady->Add(this, &LevelManager::IsOnItsWay);  // what people do meanwhile waits
  game_.Changed().Listen(this, &LevelManager::Follow);
}

void LevelManager::Find(Node& root, SpaceWalk& walk) {
  // `built_` keeps a later walk through the same world from making the parts twice.
  if (auto* game = root.Get<LevelManager>(); game && !game->built_) game->Build(walk);
}

void LevelManager::Build(SpaceWalk& walk) {
  OnCreate();  // a world that stood before its scene came is found earlier
  // Each level gets its node even if the plan has no places for it; otherwise the later indices in
  // `places_` would shift.
  for (const char* name : Names) {
    Node& area = node().AddChild(name);
    for (const FurnishedSpace::Place& place : WorldPlan::Places("levels")) {
      if (place.what == name) WorldPlan::AddAt(area, "Place", place);
    }
    places_.emplace_back(area);
  }
  // The parts listen to `Looks` through Instance as soon as they are created, which is why
  // OnCreate comes first in this method.
  node().AddChild("Start").Add<GameStartControl>();
  node().AddChild("Panels").Add<PanelRise>();
  node().AddChild("Crows").Add<CrowsPanelManager>();
  node().AddChild("Sun").Add<ObjectPositionManager>();
  node().AddChild("Bell").Add<BellShaker>();
  node().AddChild("Stand").Add<CrocodileStandManager>();
  node().AddChild("Levers").Add<GateLevers>();
  node().AddChild("Ways").Add<TeleportTunnel>();
  const std::vector<FurnishedSpace::Place> clocks = WorldPlan::Places("countdown");
  // The first clock in the plan belongs to level 1, any further one to level 2.
  for (size_t i = 0; i < clocks.size(); ++i) {
    WorldPlan::AddAt(node(), "Countdown", clocks[i]).Add<TimerController>([&](TimerController& made) {
      made.level = i == 0 ? Levels::level1 : Levels::level2;
    });
  }
  CarriedPiece::Share(walk);
  // The levers learn from the plan which of them have bolts while they are being created, so the
  // rules can be filled only after the parts stand.
  const auto& crows = *node().Below<CrowsPanelManager>();
  const auto& levers = *node().Below<GateLevers>();
  rules_.crowWays = crows.Ways();
  rules_.rightLevers = levers.Right();
  // Set last: with `rightLevers` still 0, the rules would take every lever for a wrong one.
  built_ = true;
}

// ---- what people do

void LevelManager::Say(const char* what, int thing, int place) const {
  Net::Request(DeedRequest, EscapeDeed{what, thing, place});
}

void LevelManager::OnDeed(RoomPlayer*, const EscapeDeed& deed) {
  const Levels before = GetCurrentLevel();
  bool done = false;
  // `done` is written inside the change and read right after it, so this relies on Change running
  // the function before it returns.
  game_.Change([&](EscapeState& game) { done = rules_.Do(game, deed, QueltObjectivesClock::Now()); });
  // Two people may pull the right one at once.
  if (!done && deed.what == "lever" && before == Levels::level3 && !rules_.IsRight(deed.thing))
    Net::Notice(GateLevers::StormNotice, deed);
  // A deed can end a level, so the level from before the change is compared with the one after it.
  TellLevel(before);
}

// If the rules leave the level as it was, TellLevel finds no difference and nobody gets a notice.
void LevelManager::SetCurrentLevel(Levels level) {
  const Levels before = GetCurrentLevel();
  game_.Change([&](EscapeState& game) { EscapeRules::SetLevel(game, level, QueltObjectivesClock::Now()); });
  TellLevel(before);
}

void LevelManager::TellLevel(Levels before) const {
  const Levels now = GetCurrentLevel();
  if (now == before) return;
  Log::Info("Setting level to " + std::string(Names[static_cast<size_t>(now)]));
  // The previous level goes along because SetLevelRpc can tell a loss only by where the game came
  // from.
  Net::Notice(LevelNotice, LevelChange{game_->level, game_->previous});
}

// The deciding device ends levels whose time is up.
void LevelManager::OnFrame() {
  constexpr double Every = 0.1;  // seconds
  if (!built_ || Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + Every;
  // Follow does nothing until `begun_` is set, so changes that arrived earlier were not shown.
  // This one call catches up with them, on deciding and other devices alike.
  if (!std::exchange(begun_, true)) Follow();
  if (!Net::Decides()) return;
  // Due gives back the current level as long as nothing is to happen, so most looks end here
  // without a change.
  const Levels due = EscapeRules::Due(*game_, QueltObjectivesClock::Now());
  if (due != GetCurrentLevel()) SetCurrentLevel(due);
}

// ---- what people see

void LevelManager::Follow() {
  if (!begun_) return;
  // On the first look and after a return to the start, things jump to their places instead of
  // moving there.
  Looks(*game_, firstConnection_ || GetCurrentLevel() == Levels::notStarted);
  // The order matters: `outside_` is set even on the first connection, so somebody who joins after
  // the win does not get the card at a later change.
  if (game_->outside && !std::exchange(outside_, true) && !firstConnection_) {
    ShowEnd("won", true);
    Run(Celebrate());
  }
  if (!game_->outside) outside_ = false;
  // `level_` begins as notStarted, so without the first test a newcomer to a game not yet started
  // would never get to MovePlayer, and `firstConnection_` would stay true.
  if (!firstConnection_ && GetCurrentLevel() == level_) return;
  level_ = GetCurrentLevel();
  // One routine at a time: while it waits for the player, further changes only update `level_`,
  // which it reads afterwards.
  if (!std::exchange(moving_, true)) Run(MovePlayer());
}

// Whoever plays here cheers for all to see, between two fountains of confetti.
Routine LevelManager::Celebrate() {
  constexpr float Lasts = 8, Ahead = 2.5f, Beside = 2, Around = 4;  // seconds; metres
  if (const std::optional<Vector3> feet = MyFeet()) QueltInteractable::Rest(*feet, Around, Lasts);
  if (InteractionsManager* body = InteractionsManager::Mine()) body->PlayReaction(BodyPlans::Cheer);
  const PlayerMovement* me = PlayerMovement::Instance();
  const ReadyEffects::Effect* confetti = ReadyEffects::Named("Confetti");
  // The cheer comes before this test, so reduced motion costs only the confetti.
  if (!me || !confetti || Quelt::UI::QueltMotion::Reduced()) co_return;
  // The party hangs on the game's node, not on the player, so the fountains stay where they began
  // when the player walks off.
  const Ref<Node> party(node().AddChild("Celebration"));
  party->SetPosition(me->node().position());
  party->SetRotation(me->node().rotation());
  for (const float side : {-Beside, Beside}) {
    Node& fountain = party->AddChild("Confetti");
    fountain.SetLocalPosition({side, 0, Ahead});
    confetti->build(fountain);
  }
  co_await Seconds(Lasts);
  // The node may have gone with its world during the wait, so the reference is tested again.
  if (party) Destroy(*party);
}

// Latecomers are put where the others are. The others walk from level to level by themselves, but they begin and end
// together.
Routine LevelManager::MovePlayer() {
  constexpr float AskAgain = 0.5f;
  while (!PlayerMovement::Instance()) co_await RealSeconds(AskAgain);
  moving_ = false;
  const bool first = std::exchange(firstConnection_, false);
  // Somebody who joins in level 2 is brought there, while those who play on from level 1 to level
  // 2 walk. Everybody already here is moved at the start of level 1 and on the return to
  // notStarted.
  const bool goes = first ? level_ != Levels::notStarted : level_ == Levels::notStarted || level_ == Levels::level1;
  if (goes) PlayersPositionChanger::BringMe(places_[static_cast<size_t>(level_)]).Forget();
}

void LevelManager::SetLevelRpc(RoomPlayer*, const LevelChange& change) {
  if (!built_ || static_cast<Levels>(change.level) != Levels::notStarted) return;
  const auto previous = static_cast<Levels>(change.previousLevel);
  // A return from level 3 shows nothing here; the card for a win comes from Follow, through
  // `outside`.
  if (previous == Levels::level1 || previous == Levels::level2) ShowEnd("lost", false);
}
