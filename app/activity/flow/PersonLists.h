#pragma once
#include "app/network/hub/ForPeople.h"

namespace Quelt::Creator {

// Lists of ids that people have as values of theirs: the things that they may not use ("nouse"), the characters that
// offer to talk to them ("talk"). The deciding device adds and removes, so that two scripts at once lose nothing.
class PersonLists {
 public:
  static constexpr const char *MayNotUse = "nouse", *OfferedTalks = "talk";
  static void Set(const char* list, std::string_view id, bool on, const ForPeople::People& people);
  static bool Has(const char* list, std::string_view id, const RoomPlayer* who = nullptr);  // none: who plays here
  static void Boot();
};

}  // namespace Quelt::Creator
