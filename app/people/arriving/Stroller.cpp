/*
 * Runs a simulated person through a room client of their own. Follow connects, the Connected
 * handler joins the room by name, and OnJoined creates the body and announces it to the others.
 * After that Stroll moves the pose along the points of the walks, and Write hands it out whenever
 * the body's view is written. Begin has to come before Stroll, and before joining if the announced
 * position is to be the right one.
 */
#include "app/people/arriving/Stroller.h"

#include "app/backend/client/Online.h"
#include "app/network/BundleSpawner.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "content/motions/BodyPlans.h"
#include "rooms/wire/Chat.h"

// The look also seeds the chance, so the same number brings the same pace and the same series of
// draws.
Stroller::Stroller(std::string name, int look)
    : avatar(std::string(QueltAvatarDefaults::AvatarUrl) + "/" + std::to_string(look)),
      chance_(static_cast<uint64_t>(look)),
      client_(Make<RoomClient>(Online::Way())) {
  client_->me().nickname = std::move(name);
  client_->hasAllViews = false;  // but its own body, and the chat
  client_->Connected.Listen(this, [this] { client_->JoinByName(room_); });
  client_->RoomJoined.Listen(this, &Stroller::OnJoined);
  pace_ = chance_.Between(0.9f, 1.35f);
}

Stroller::~Stroller() {
  client_->Leave();  // else the place would be kept for a while, with somebody who stands there
  client_->Disconnect();
}

void Stroller::Follow(RoomClient& who, const RoomTable& identity) {
  if (!who.room()) return;
  // Stored before connecting, because the Connected handler reads it.
  room_ = who.room()->name;
  client_->Connect(who.url(), identity);
}

void Stroller::OnJoined() {
  body_ = Make<RoomView>(*client_);
  body_->SetId(client_->AllocateViewId());
  body_->Writing.Listen(this, &Stroller::Write);
  body_->calls.Add("RPC_AskPose", this, &Stroller::RPC_AskPose);
  body_->calls.Add("RPC_SendAnimatorState", this, &Stroller::RPC_SendAnimatorState);
  body_->calls.Add("RPC_AskRig", this, &Stroller::RPC_SendAnimatorState);  // its hands never rest
  // Kept for those who join later. The custom data has the same order as in SpawnManager: avatar
  // link, a flag, and whether a headset is worn. Pose and hands are read at this moment, so a
  // headset given later is not announced.
  client_->Raise(BundleSpawner::ManualInstantiationCodePhoton,
                 RoomTable{{"prefabname", "PC/Player"},
                           {"position", pose.position},
                           {"rotation", Quaternion::Euler({0, pose.heading, 0})},
                           {"photonviewid", body_->id()},
                           {"userPrefabExtension", false},
                           {"customdata", RoomList{avatar, false, static_cast<uint8_t>(hands ? 1 : 0)}}},
                 RoomClient::To::Others, RoomClient::Keep::Yes);
}

void Stroller::Write(RoomList& values) {
  pose.Write(values);
  // The bytes for head and hands come after the pose, and only for somebody with a headset.
  if (!hands) return;
  Bytes bytes(Quelt::XR::RigPoseCodec::Size);
  Quelt::XR::RigPoseCodec::Write(*hands, std::span<uint8_t, Quelt::XR::RigPoseCodec::Size>(bytes));
  values.emplace_back(std::move(bytes));
}

// As of somebody who talks while they walk.
void Stroller::MoveHands(float seconds) {
  lived_ += seconds;
  // The pace shifts the phase, so that people don't sway in step: paces of 1.0 and 1.1 are 2
  // radians apart in the first wave and 5 in the second. The caller must have made sure that there
  // are hands.
  const float sways = std::sin(lived_ * 1.7f + pace_ * 20), lifts = std::sin(lived_ * 1.1f + pace_ * 50);
  hands->HeadPosition = {0, 1.6f + 0.01f * sways, 0};
  hands->HeadRotation = Quaternion::Euler({4 * sways, 25 * lifts, 0});
  hands->LeftPosition = {-0.25f, 1.05f + 0.12f * lifts, 0.28f + 0.06f * sways};
  hands->RightPosition = {0.25f, 1.1f - 0.15f * sways, 0.3f + 0.05f * lifts};
  hands->LeftRotation = Quaternion::Euler({-20 * lifts, 15, 0});
  hands->RightRotation = Quaternion::Euler({-20 * sways, -15, 0});
  hands->LeftTracked = hands->RightTracked = true;
}

void Stroller::Say(const std::string& message) {
  if (!In()) return;
  // The chat view is made with the first message, so somebody who says nothing has none.
  if (!chat_) {
    chat_ = Make<RoomView>(*client_);
    chat_->SetId(Chat::View);
    chat_->calls.Add(std::string(Chat::Call), this, &Stroller::sendChatMessage);
  }
  chat_->Call(CallTo::EveryoneInOrderKept, Chat::Call, message, client_->me().nickname);
}

void Stroller::RPC_AskPose(const SentBy& by) {
  if (!by.sender) return;
  RoomList values;
  pose.Write(values);
  // Answers only who asked, with the same values that Write starts with.
  body_->CallOne(*by.sender, "RPC_Pose", values);
}

// ---- strolling

void Stroller::Begin(const FurnishedSpace::Walks& walks, size_t at) {
  // Wraps round, so with 12 points a start at 14 means point 2; the walks need at least one point.
  // As from_ equals goal_, no neighbour is ruled out for the first walk.
  from_ = goal_ = at % walks.at.size();
  pose.position = walks.at[goal_];
  pose.heading = chance_.Between(0, 360);
  rests_ = chance_.Between(0, 4);
}

void Stroller::Stroll(const FurnishedSpace::Walks& walks, const std::vector<Own<Stroller>>& all, float seconds) {
  constexpr float Near = 0.25f, TurnsBy = 200, Quickens = 2.5f;
  if (hands) MoveHands(seconds);
  // Back on their feet in the frame in which the reaction runs out.
  if (reacts_ > 0 && (reacts_ -= seconds) <= 0) pose.status = BodyPlans::OnFeet;
  Vector3 way = walks.at[goal_] - pose.position;
  // Only the level distance counts for arriving and turning; the height is followed separately at
  // the end.
  way.y = 0;
  float left = way.Length(), wish = 0;
  if (left < Near) {
    // After a walk without a rest rests_ is already used up, so the next point is chosen in the
    // frame of arrival. Otherwise both the rest and the reaction must be over.
    if ((rests_ -= seconds) <= 0 && reacts_ <= 0) GoOn(walks, all);
  } else {
    // Wrapped to turn the shorter way: from 350 to 10 degrees is 20, not -340.
    float off = WrapDegrees(std::atan2(way.x, way.z) * ToDegrees - pose.heading);
    pose.heading += std::clamp(off, -TurnsBy * seconds, TurnsBy * seconds);
    // Slows down near the goal and while facing elsewhere. With a pace of 1.2 and 0.5 metres left
    // it is 0.8, and at 60 degrees off half of that, 0.4. From 90 degrees on it is 0: they turn on
    // the spot.
    wish = std::min(pace_, 0.3f + left) * std::max(std::cos(off * ToRadians), 0.0f);
  }
  // Speed changes by at most 2.5 metres a second each second, so 0.05 in a frame of 0.02 seconds.
  pose.speed += std::clamp(wish - pose.speed, -Quickens * seconds, Quickens * seconds);
  if (wish == 0 && pose.speed < 0.02f) pose.speed = 0;
  Vector3 ahead = Quaternion::Euler({0, pose.heading, 0}) * Forward;
  pose.position += ahead * (pose.speed * seconds);
  pose.position.y = Lerp(pose.position.y, walks.at[goal_].y, Clamp01(seconds * 3));
}

// Chooses the next point among the neighbours of the present one, or a rest.
void Stroller::GoOn(const FurnishedSpace::Walks& walks, const std::vector<Own<Stroller>>& all) {
  std::vector<size_t> free;
  for (auto [one, other] : walks.ways) {
    if (one != goal_ && other != goal_) continue;
    size_t next = one == goal_ ? other : one;
    // A person's goal stays their point while they stand there, so this rules out points that are
    // occupied as well as those headed for.
    bool taken =
        std::ranges::any_of(all, [&](const Own<Stroller>& person) { return person != this && person->goal_ == next; });
    if (!taken && next != from_) free.push_back(next);
  }
  // Rests if there is nowhere to go, and otherwise in three of ten cases; half of the rests begin
  // with a reaction.
  if (free.empty() || chance_.Unit() < 0.3f) {
    constexpr std::array Reactions{BodyPlans::Wave,  BodyPlans::Clap,  BodyPlans::ThumbsUp,
                                   BodyPlans::Think, BodyPlans::Point, BodyPlans::NodYes};
    rests_ = chance_.Between(2, 6);
    if (chance_.Unit() < 0.5f) {
      pose.status = Reactions[static_cast<size_t>(chance_.Below(static_cast<int>(Reactions.size())))];
      reacts_ = 3;
    }
    from_ = goal_;  // the way back is free again
    return;
  }
  // The point just left becomes from_, which keeps them from turning straight back at the next
  // one.
  from_ = std::exchange(goal_, free[static_cast<size_t>(chance_.Below(static_cast<int>(free.size())))]);
}
