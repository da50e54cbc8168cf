/*
 * Keeps one time for the whole room, that of the cut, and derives the rest from it. OnCut() only
 * sends a request; Cut() writes the time, and the change leads to Follow(), which drops the ribbon
 * and opens the door. Someone who arrives later joins at the point the others have reached. When
 * the time goes back to 0, Mend() restores ribbon and door.
 */
#include "app/worlds/museum/CutManager.h"

#include "app/activity/scoring/QueltObjectivesClock.h"
#include "app/interface/focus/EditPointer.h"
#include "app/worlds/ObjectReseter.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/museum/RibbonHalf.h"
#include "engine/input/Keyboard.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Waits.h"

using Net = Quelt::Creator::QueltCreatorNet;
using Quelt::Creator::QueltObjectivesClock;

namespace {

constexpr const char* CutRequest = "world.ribbon";
constexpr float DoorOpens = 1, HalvesGo = 5;  // seconds after the cut

}  // namespace

void CutManager::OnCreate() {
  Instance = this;
  ribbon_ = WorldPlan::Piece("ribbon");
  area_ = ribbon_->Get<Collider>();
  for (const float side : {-1.0f, 1.0f}) AddHalf(side);
  Net::OnRequest(CutRequest, this, &CutManager::Cut, &Net::Anybody);
  game_.Changed().Listen(this, &CutManager::Follow);
  Follow();
}

void CutManager::AddHalf(float side) {
  constexpr float PostHeight = 0.92f, MiddleHeight = 0.85f, Half = 1.35f;  // metres, as the ribbon hangs
  Node& half = node().AddHiddenChild("Half");
  cloth_.emplace_back(half.Add<RibbonHalf>([&](RibbonHalf& made) {
    // The halves share the cut in the middle and differ in the post, 1.35 m to either side.
    made.post = ribbon_->position() + ribbon_->rotation() * Vector3{side * Half, PostHeight, 0};
    made.cut = ribbon_->position() + ribbon_->rotation() * Vector3{0, MiddleHeight, 0};
    made.floor = ribbon_->position().y;
  }));
  cloth_.back()->Look(*ribbon_);
}

void CutManager::OnFrame() {
  if (hasCut() || !Keyboard::WentDown("o", Key::O) || !Keyboard::Control() || Quelt::Editing::EditTypingFocus::Active())
    return;
  Keyboard::Take(Key::O);
  OnCut();
}

void CutManager::OnCut() const {
  if (!hasCut()) Net::Request(CutRequest);
}

void CutManager::Cut(RoomPlayer*, const std::string&) {
  // Asked again here: of two requests sent at nearly the same time, the second must not move the
  // time of the cut.
  if (!hasCut()) game_.Change([](RibbonState& ribbon) { ribbon.cut = QueltObjectivesClock::Now(); });
}

void CutManager::Follow() {
  if (!hasCut()) {
    if (std::exchange(shown_, false)) Mend();
    return;
  }
  // A further change while the cut is already shown must not start a second fall.
  if (std::exchange(shown_, true)) return;
  const float since = static_cast<float>(QueltObjectivesClock::Now() - game_->cut) / 1000;
  ribbon_->SetActive(false);
  if (since >= HalvesGo) return OpenDoor(true);  // long before this person came
  Run(Fall(std::max(since, 0.0f)));
}

void CutManager::Mend() {
  // A fall that is still waiting would open the door after the reset.
  StopRoutines();
  ribbon_->SetActive(true);
  for (const Ref<RibbonHalf>& half : cloth_) half->node().SetActive(false);
  for (Node* leaf : WorldPlan::Pieces("door leaf")) WorldPlan::Moved(*leaf).ResetObject();
}

Routine CutManager::Fall(float since) {
  for (const Ref<RibbonHalf>& half : cloth_) half->node().SetActive(true);
  co_await Seconds(std::max(DoorOpens - since, 0.0f));
  OpenDoor(false);
  // The waits end five seconds after the cut: for someone who joins at 0.4 they are 0.6 and 4, at
  // 3 they are 0 and 2.
  co_await Seconds(HalvesGo - std::max(DoorOpens, since));
  for (const Ref<RibbonHalf>& half : cloth_) half->node().SetActive(false);
}

void CutManager::OpenDoor(bool atOnce) {
  constexpr float Opens = 1.5f;  // seconds
  const std::vector<FurnishedSpace::Place> open = WorldPlan::Places("door open");
  const std::vector<Node*> leaves = WorldPlan::Pieces("door leaf");
  // Leaf and open place are paired by their order, so there must be a place for each leaf.
  for (size_t i = 0; i < leaves.size(); ++i)
    WorldPlan::Moved(*leaves[i]).GoTo(open[i].position, WorldPlan::Turn(open[i]), atOnce ? 0 : Opens);
}
