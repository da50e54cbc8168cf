/*
 * Runs the shared lane: one device moves the pins, the others copy them, and the deciding device
 * judges the game. OnFrame settles who moves, then either stands the pins up for a new frame or
 * glides them towards the poses that Read kept in heard_. The frame travels with the poses, so
 * stoodFor_ tells which frame the pins here belong to. Changes to the game come back through
 * ShowGame, which also fetches the ball. OnCreate has to come before Share and OnStart, since it
 * finds the pins and the ball.
 */
#include "app/worlds/museum/PinsManager.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/classroom/props/QueltSpaceInteractions.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/network/Multiplayer.h"
#include "app/space/nodes/ElementText.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/museum/BowlingBall.h"
#include "app/worlds/museum/Pin.h"
#include "engine/scene/Clock.h"

using Net = Quelt::Creator::QueltCreatorNet;

namespace {

ElementText& AddLine(Node& board, float height, float size, uint32_t color) {
  Node& line = board.AddChild("Line");
  line.SetLocalPose({0, height, 0.02f}, Quaternion::Around(Up, 180), One);  // words are read from behind their node
  ElementText& words = ElementText::Build(line);
  words.SetSize(size);
  words.SetColor(Color::Hex(color));
  return words;
}

}  // namespace

void PinsManager::OnCreate() {
  for (Node* pin : WorldPlan::Pieces("pin")) pins_.emplace_back(pin->Add<Pin>());
  ball_ = WorldPlan::Piece("ball").Add<BowlingBall>();
  ball_->pinsManager = *this;
  for (const Ref<Pin>& pin : pins_) ball_->lane.Add(pin->startPos);
  ball_->lane.Add(ball_->startPos);
  constexpr Vector3 Around{1.6f, 1, 1};  // metres: behind the pins, and over gutters and rails
  ball_->lane = {ball_->lane.min - Around, ball_->lane.max + Around};
  ball_->pit = ball_->lane;
  // Takes the last pin of the plan for one in the back row: with it at x = -9, the near edge of
  // the pit is at -9.15.
  ball_->pit.max.x = pins_.back()->startPos.x - 0.15f;  // people roll it towards -x

  Node& board = WorldPlan::AddAt(node(), "Score", WorldPlan::Place("bowling", "score"));
  score_ = AddLine(board, 0, 1.4f, 0xFFFFFF);
  marks_ = AddLine(board, -0.2f, 1.4f, 0xF2B93F);
  heard_.resize(pins_.size());
  stoodFor_ = game_->frame;
  // Set before the first ShowGame, or that call would take the returns so far for a new one and
  // send the ball back.
  returns_ = game_->returns;
  game_.Changed().Listen(this, &PinsManager::ShowGame);
  ShowGame();
}

void PinsManager::Share(SpaceWalk& walk) {
  walk.shared.push_back(&node());
  walk.shared.push_back(&ball_->node());
}

// The room has given the lane its number by now.
void PinsManager::OnStart() {
  auto* view = node().Get<NetView>();
  if (!view) return;
  view_ = *view;
  view->view().SetTaking(RoomView::Taking::Free);
  view->view().Writing.Listen(this, &PinsManager::Write);
  view->view().Reading.Listen(this, &PinsManager::Read);
  view->view().calls.Add("RPC_AskProp", this, &PinsManager::RPC_AskProp);
  // A newcomer asks for the pins: the raised asked_ makes the others' next values differ, even
  // when no pin has moved.
  if (Multiplayer::InRoom()) view->view().Call(CallTo::Others, "RPC_AskProp");
}

bool PinsManager::Moves() const { return !view_ || !Multiplayer::InRoom() || view_->IsMine(); }

void PinsManager::TransferPinsOwnership() const {
  // Moves is true without a view, so past this test view_ is set.
  if (!Moves()) view_->view().GiveTo(Multiplayer::Client().me().actor);
}

int PinsManager::Fallen() const {
  return static_cast<int>(std::ranges::count_if(pins_, &Pin::isFallen, &Ref<Pin>::operator*));
}

std::optional<Vector3> PinsManager::MiddleOfStanding() const {
  Vector3 sum;
  int count = 0;
  for (const Ref<Pin>& pin : pins_) {
    if (pin->isFallen()) continue;
    sum += pin->node().position();
    ++count;
  }
  if (count == 0) return {};
  return sum / static_cast<float>(count);
}

// ---- the pins, moved by one device

void PinsManager::Write(RoomList& values) {
  values.emplace_back(stoodFor_);
  values.emplace_back(asked_);
  for (const Ref<Pin>& pin : pins_) {
    values.emplace_back(pin->node().position());
    values.emplace_back(pin->node().rotation());
  }
}

void PinsManager::Read(StreamReader& values, const SentBy&) {
  const int32_t frame = values.Next<int32_t>();
  values.Next<uint8_t>();
  // Values for pins that this device moves itself, or too few for all of them, leave the frame and
  // the poses as they were.
  if (Moves() || values.left() < 2 * pins_.size()) return;
  // The first values for a new frame put the pins in place at once; gliding would show them rising
  // from where they lay.
  const bool first = std::exchange(stoodFor_, frame) != frame;
  for (size_t i = 0; i < pins_.size(); ++i) {
    heard_[i].position = values.Next<Vector3>(pins_[i]->startPos);
    heard_[i].rotation = values.Next<Quaternion>(pins_[i]->startRot);
    if (!first) continue;
    pins_[i]->node().SetPosition(heard_[i].position);
    pins_[i]->node().SetRotation(heard_[i].rotation);
  }
}

void PinsManager::FollowPins() {
  constexpr float Rate = 15, Near = 0.0005f;
  // The share fits the time passed: one step of 1/30 s covers 39% of the way, as do two of 1/60 s
  // with 22% each.
  const float share = 1 - std::exp(-Rate * Clock::Delta());
  for (size_t i = 0; i < pins_.size(); ++i) {
    Node& pin = pins_[i]->node();
    const Pose& to = heard_[i];
    // A quaternion and its negative are the same turn, hence the absolute value.
    if (Distance(pin.position(), to.position) < Near && std::abs(Dot(pin.rotation(), to.rotation)) > 0.999999f)
      continue;
    pin.SetPosition(Lerp(pin.position(), to.position, share));
    pin.SetRotation(Slerp(pin.rotation(), to.rotation, share));
  }
}

// The deciding device goes on with the pins of a player whose line has dropped.
void PinsManager::Adopt() const {
  // One device alone claims the pins, or several would compete for them.
  if (Moves() || !Multiplayer::Client().IsMaster()) return;
  const RoomPlayer* owner = Multiplayer::Client().room()->Find(view_->view().owner());
  if (!owner || owner->inactive) TransferPinsOwnership();
}

void PinsManager::OnFrame() {
  Adopt();
  const bool here = Moves();
  for (const Ref<Pin>& pin : pins_) pin->Simulate(here);
  if (!here) {
    FollowPins();
  } else if (std::exchange(stoodFor_, game_->frame) != game_->frame) {
    // A device that takes over keeps the stoodFor_ it last read, so it does not stand up pins
    // again that already stand for this frame.
    for (const Ref<Pin>& pin : pins_) pin->StandUp();
  }
  if (Net::Decides()) CheckAllDown();
}

// ---- the game

void PinsManager::ThrowFinished() {
  game_.Change([this](BowlingState& game) { game.ThrowOver(Fallen()); });
}

// Pins that another device hasn't stood up yet belong to the frame before.
void PinsManager::CheckAllDown() {
  if (stoodFor_ != game_->frame || Fallen() < BowlingState::Pins) {
    allDownSince_ = -1;
    return;
  }
  if (allDownSince_ < 0) allDownSince_ = Clock::Time();
  if (Clock::Time() - allDownSince_ < checkDelay) return;
  allDownSince_ = -1;
  game_.Change([](BowlingState& game) { game.AllDown(); });
}

void PinsManager::ShowGame() {
  const int32_t returned = std::exchange(returns_, game_->returns);
  if (returned != game_->returns) ball_->Return();
  // When returns falls, say from 7 to 0, stoodFor_ is forgotten, so that OnFrame stands the pins
  // up even where the frame's number has not changed.
  if (returned > game_->returns) stoodFor_ = -1;  // the next session begins with a frame of its own
  std::string marks;
  for (const std::string& mark : game_->marks) marks += (marks.empty() ? "" : "    ") + mark;
  marks_->SetText(marks);
  score_->node().SetLocalPosition({0, marks.empty() ? 0 : 0.22f, 0});  // above the marks; alone, in the middle
  Quelt::UI::LocalizedText::Say(score_->label.Get(),
                                game_->throws.empty() ? "museum.bowling.ready" : "museum.bowling.down",
                                {std::to_string(game_->Down())});
}
