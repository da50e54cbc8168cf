#pragma once
#include "base/Random.h"
#include "content/spaces/FurnishedSpace.h"
#include "rooms/RoomClient.h"
#include "rooms/people/RigPose.h"
#include "rooms/people/WalkPose.h"

// Somebody in the room who is played by nobody: a client of its own that says how it walks, as a real one does.
class Stroller final : public Object {
 public:
  Stroller(std::string name, int look);  // the number of a person that comes with the program
  ~Stroller() override;
  void Follow(RoomClient& who) { Follow(who, who.identity()); }  // into the same room
  void Follow(RoomClient& who, const RoomTable& identity);       // with another account
  bool In() const { return static_cast<bool>(body_); }
  void Pump() { client_->Pump(); }
  void Say(const std::string& message);  // for everybody in the room
  RoomClient& client() const { return *client_; }
  RoomView& body() const { return *body_; }  // once in the room

  WalkPose pose;       // as the others see it
  std::string avatar;  // its link
  // For one who wears a headset, before it comes: then it says where its head and hands are as well.
  std::optional<Quelt::XR::RigPose> hands;

  // Goes from point to point, where nobody else stands or goes, and now and then stops to wave or think.
  void Begin(const FurnishedSpace::Walks& walks, size_t at);
  void Stroll(const FurnishedSpace::Walks& walks, const std::vector<Own<Stroller>>& all, float seconds);

 private:
  void OnJoined();
  void Write(RoomList& values);
  void MoveHands(float seconds);
  void RPC_AskPose(const SentBy& by);
  void RPC_SendAnimatorState() {}  // the pose says it all
  void sendChatMessage(const std::string&, const std::string&) {}
  void GoOn(const FurnishedSpace::Walks& walks, const std::vector<Own<Stroller>>& all);

  Random chance_;
  Own<RoomClient> client_;
  Own<RoomView> body_, chat_;
  std::string room_;
  size_t from_ = 0, goal_ = 0;
  float rests_ = 0, reacts_ = 0, pace_;  // seconds, seconds, metres a second
  float lived_ = 0;                      // seconds
};
