#pragma once
#include "app/activity/seats/SeatPlaces.h"
#include "app/network/NetView.h"
#include "base/Only.h"
#include "base/Task.h"

class ChairSystem;
class Surroundings;

// A place to sit that belongs to a building. Its node is where the hips are.
class Chair final : public Component {
 public:
  Ref<ChairSystem> system;
  int number = 0;
  bool hasFront = true;
  bool CanSit() const;  // whoever plays here
  void OnDisable() override;
};

// All chairs of a building, ready-made or around a scene. Who leads the class can ask everybody to sit down, each on a
// chair of their own.
class ChairSystem final : public Component, public Quelt::Creator::SeatPlaces {
 public:
  static inline Only<ChairSystem> Here;
  std::vector<Ref<Chair>> chairs;  // a chair's number is its place here

  Node& Where() const override { return node(); }
  std::string_view SeatId() const override { return "chairs"; }
  int PlaceCount() const override { return static_cast<int>(chairs.size()); }
  int PlaceKey(int place) const override;  // of one that isn't there now: none that anybody could hold
  Vector3 PlacePoint(int place) const override { return ChairNode(place).position(); }
  Quaternion PlaceTurn(int place) const override { return ChairNode(place).rotation(); }
  bool HasFront(int place) const override;

  int CurrentChair() const;  // of who plays here; -1: they don't sit on one of these
  void SitDown(int chair);
  void StandUp();
  void SitRandomly() { SitRandomly(0).Forget(); }
  void MakeEveryoneSit(bool sit);  // all others
  static void AddTools();          // for those who lead the class

  void OnCreate() override;
  void OnEnable() override { Offer(); }
  void OnDisable() override { Withdraw(); }

 private:
  void Build(Surroundings& ground);
  Node& ChairNode(int chair) const;
  void RPC_SitRandom(int32_t sender, bool sit, const SentBy& by);
  Task<> Obey(bool sit, uint64_t order);
  Task<> SitRandomly(uint64_t order);
  int Draw(uint64_t order) const;
  uint64_t order_ = 0;  // the last one
};
