#pragma once
#include "app/making/editing/LineRendererManager.h"
#include "app/network/Multiplayer.h"
#include "app/network/poses/EditPose.h"
#include "app/people/arriving/Stroller.h"

// Somebody else who edits the space that the program is in: a client of its own that takes a thing and moves it as the
// program does.
class Colleague final : public Object {
 public:
  Colleague(std::string name, int look) : person(Make<Stroller>(std::move(name), look)) {}
  void Follow() { person->Follow(Multiplayer::Client()); }
  void Pump() { person->Pump(); }

  // From now on `pose` is where this thing is: as others say, or, once it is his, as he says.
  void Watch(const NetView& thing, const Quelt::Editing::EditPose& now) {
    pose = now;
    thing_ = Make<RoomView>(person->client());
    thing_->SetTaking(RoomView::Taking::RoomAnswers);
    thing_->Reading.Listen(this, &Colleague::Read);
    thing_->Writing.Listen(this, &Colleague::Write);
    thing_->SetId(thing.id());
  }
  void Take() {
    thing_->AskForIt();
    person->body().Call(CallTo::EveryoneInOrderKept, LineRendererManager::DrawLine, thing_->id(), true);
  }
  bool Has() const { return thing_ && thing_->IsMine(); }

  const Own<Stroller> person;
  Quelt::Editing::EditPose pose;

 private:
  void Read(StreamReader& values, const SentBy&) {
    const auto flags = values.Next<uint8_t>();
    if (flags & 1) {
      pose.Position = values.Next<Vector3>();
      pose.Rotation = values.Next<Quaternion>();
    }
    if (flags & 4) pose.Scale = values.Next<Vector3>();
  }
  void Write(RoomList& values) {
    values.emplace_back(uint8_t{7});
    values.emplace_back(pose.Position);
    values.emplace_back(pose.Rotation);
    values.emplace_back(pose.Scale);
  }
  Own<RoomView> thing_;
};
