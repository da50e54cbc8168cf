#pragma once
#include "app/network/hub/ForPeople.h"

namespace Quelt::Creator {

// Things that scripts and roles put into people's bags, or take out of them. Everybody's own device does it; who is
// away gets theirs when they are back.
class ItemGifts {
 public:
  static constexpr const char *GiveNotice = "flow.item.give", *TakeNotice = "flow.item.take",
                              *ShowNotice = "flow.item.show";
  static void Give(const ForPeople::People& people, const std::string& type, int count);
  static void Take(const ForPeople::People& people, const std::string& typeOrTag, int count);
  static void GiveHere(const std::string& type, int count);
  static void TakeHere(const std::string& typeOrTag, int count);
  // Or lets these people alone see a thing, or see it no more.
  static void Show(const ForPeople::People& people, const std::string& placed, bool show);
  static void Boot();

  // Each person's own device does it; outside of a room this one, once.
  template <class T>
  static void ForEach(const std::vector<RoomPlayer*>& players, const char* notice, const T& message,
                      void (*here)(const T&)) {
    if (!QueltCreatorNet::Online()) return here(message);
    for (RoomPlayer* player : players) {
      if (!player || player == QueltCreatorNet::Me())
        here(message);
      else
        QueltCreatorNet::Notice(notice, message, player);
    }
  }
};

}  // namespace Quelt::Creator
