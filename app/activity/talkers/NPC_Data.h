#pragma once
#include "base/data/Record.h"

namespace Quelt::Creator {

struct NPC_Message {
  static constexpr int Gestures = 11;
  enum NPC_Expression { Normal, Happy, Angry, Sad };
  std::string message;
  int animation = 0;  // below Gestures
  int expression = Normal;
  FIELDS(message, animation, expression)
};

// Somebody who was put into the room to say a few things, as everybody there gets to know it.
struct NPC_Data {
  enum NPC_Language { En, Fr };
  enum NPC_Message_Order { SequenceAll, Random };
  int npc_Language = En;
  std::string npc_Name;
  std::vector<NPC_Message> messages;
  std::string avatarURL;
  int npc_messages_order = SequenceAll;
  bool showInMap = true;
  float talkDetectionRadius = 5, hearRadius = 5;  // metres: where it begins to talk, and how far one hears it
  FIELDS(npc_Language, npc_Name, messages, avatarURL, npc_messages_order, showInMap, talkDetectionRadius, hearRadius)
};

}  // namespace Quelt::Creator
