#pragma once
#include "app/activity/items/ItemDecision.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// What people ask of the device that decides about shared items, and what it does by itself: things return after a
// while, and what somebody had who left for good goes back.
class ItemDesk {
 public:
  static constexpr const char *AskTake = "item.take", *AskPick = "item.pick", *AskPutDown = "item.put",
                              *AskReturn = "item.back", *AskShow = "item.show", *AskGive = "item.give",
                              *AskAnswer = "item.answer", *SayGot = "item.got";
  static constexpr const char *Took = "item.took", *Picked = "item.picked", *Answered = "item.offerAnswer";
  static constexpr double OfferSeconds = 13;  // 10 to answer, and what lines take

  struct Wish {  // to take a thing, or one from the floor
    std::string id;
    bool hand = false, touched = false;
    FIELDS(id, hand, touched)
  };
  struct Answer {
    std::string id;
    bool ok = false;
    FIELDS(id, ok)
  };
  struct Put {
    std::string id;
    ItemUnit unit;
    std::vector<float> place;
    float yaw = 0;
    FIELDS(id, Named("u", unit), Named("p", place), Named("y", yaw))
  };
  struct Received {
    std::string id;
    bool ok = true;            // false: there was no room for it
    std::vector<float> place;  // where the person stands
    FIELDS(id, ok, Named("p", place))
  };
  struct Offer {
    std::string id;
    ItemUnit unit;
    int to = 0;
    std::vector<float> place;
    FIELDS(id, unit, to, Named("p", place))
  };
  struct OfferAnswered {
    std::string id;
    bool ok = false, late = false;  // late: nobody answered
    int by = 0;
    ItemUnit unit;
    FIELDS(id, ok, late, by, unit)
  };

  static void Show(const std::string& item, bool shown);  // for everybody

  // Features that keep items say which they have no place for any more, and let go of them.
  static inline PerRun<Event<ItemDecision&>> Tidying;

  static void Boot();
  static void Frame();  // where this device decides
  static void TidySoon();

 private:
  static void Tidy();
  static void ReturnLate(double now);
  static void HearRoom(const RoomTable& changed);
  static void Note(const std::string& id);
};

}  // namespace Quelt::Creator
