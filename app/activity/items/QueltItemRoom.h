#pragma once
#include "app/activity/items/ItemDecision.h"
#include "app/activity/items/QueltItem.h"

namespace Quelt::Creator {

// An item that lies on the floor, as this device knows it.
class WorldItem final : public Object {
 public:
  std::string uid;
  ItemUnit unit;
  Vector3 at;
  float yaw = 0;          // degrees around the vertical
  bool personal = false;  // only this device has it
  double since = 0;       // seen here, or since this device decides
  bool unsure = false;    // put down here; the room doesn't say so yet
  Ref<Node> look;
};

// What people do with the items of a room: take them, put them down, pick them up. Who gets a shared one decides
// ItemDesk; one's own, and everything outside of a room, is decided here.
class QueltItemRoom final : public Component {
 public:
  static void Take(QueltItem& item, bool wantsBag, bool touched = false);
  static void Pick(WorldItem& lying, bool wantsBag);
  static void PutDownHand();                 // in front of the person
  static void PutDownHandAt(Vector3 point);  // so that it faces them
  // Out of a bag, back to where it came from. What came from nowhere is used up.
  static void GiveBack(const ItemUnit& unit);
  static bool GoesToHand(const ItemDef* def, bool wantsBag, bool touched);

  static const std::vector<Own<WorldItem>>& Lying();
  static int MyActor();  // 0 outside of a room

  static inline PerRun<Event<QueltItem*, const ItemUnit&, bool>> Taken;  // by the player here; touched. No item: it lay
  static inline PerRun<Event<const ItemUnit&>> PutDown;
  static inline PerRun<Event<const ItemOnWay&>> Received;  // in the bag or the hand, whatever brought it
  static inline PerRun<Event<const std::string&, const ItemOnWay&>> Offered;  // somebody wants to give one

  // A place of the space keeps what the person here lays there out of their hand.
  static inline PerRun<AnyOf<Vector3>> Keeps;
  // The person here can't use their hands for things now: they sit, or carry something.
  static inline PerRun<AnyOf<>> HandsBusy;

  // Takes an item that another person gave, or that came from one's own place.
  static void Receive(const ItemOnWay& way);

  static void Boot();
  void OnFrame() override;

 private:
  static void HearRoom(const RoomTable& changed);
  static void HearInRoom(bool in);
  static void HearMaster();
  static void HearForget();
  static void LookAtRoom();
  static void LookAgain();
  static void Look(std::string_view key, std::string_view text);
  static Task<> Bring(std::string id, ItemOnWay way);
  static Task<> BringBack(std::vector<ItemUnit> given);
  static bool Keep(const ItemOnWay& way);
  static void Lay(const ItemUnit& unit, Vector3 at, float yaw);
  static void PutDownAt(Vector3 at, float yaw);
  static void ReturnOwn(double now);
};

}  // namespace Quelt::Creator
