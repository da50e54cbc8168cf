#pragma once
#include <string>
#include <vector>

class RoomPlayer;

namespace Quelt::Creator {

// Things that scripts and roles put into people's bags, or take out of them. Everybody's own device does it; who is
// away gets theirs when they are back.
class ItemGifts {
 public:
  static constexpr const char *GiveNotice = "flow.item.give", *TakeNotice = "flow.item.take";
  static void Give(const std::vector<RoomPlayer*>& players, const std::string& type, int count);
  static void Take(const std::vector<RoomPlayer*>& players, const std::string& typeOrTag, int count);
  static void GiveHere(const std::string& type, int count);
  static void TakeHere(const std::string& typeOrTag, int count);
  static void Boot();
};

}  // namespace Quelt::Creator
