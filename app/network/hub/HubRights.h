#pragma once
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

// Whoever asks the deciding device for what they may not do gets an answer, and a program that sends what others will
// refuse says so in its log.
class HubRights {
 public:
  // Tells the sender that they may not. Requests refused by their `from` are answered by themselves; handlers that
  // check for themselves call this.
  static void Refuse(RoomPlayer* by, std::string_view kind);
  static void CheckOwn(uint8_t code, std::string_view kind, QueltCreatorNet::MaySend from);
  // Whether the service takes such requests or notices from the deciding device alone: others never hear of the rest.
  // Tests know its table.
  static inline bool (*OnlyDecidersMay)(uint8_t code, std::string_view kind) = nullptr;
  static void Boot();
};

}  // namespace Quelt::Creator
