#pragma once
#include "app/activity/dialogues/DialogueStage.h"

class RoomPlayer;

namespace Quelt::Creator {

class DialogueHandle;
class DialogueRun;

// Lets several people have the same dialogue, each alone on their own device. Their devices say how it ended to whoever
// waits for that under a key.
class DialogueOwnRuns {
 public:
  static void Start(const DialogueDef& dialogue, const DialogueCast& cast, const std::vector<int32_t>& people,
                    const std::string& key, bool record);
  static void Stop(const std::string& dialogue, const std::vector<int32_t>& people);
  static void Wait(const std::string& key, Own<DialogueHandle> handle);  // does nothing without a key
  static void Forget(const std::string& key);
  // A talk that a script has given the person here. If their program ends in the middle of it, it begins again when
  // they come back: nobody else would start it.
  static void Outlast(DialogueRun& run, const DialogueCast& cast, const std::string& key);
  static void Boot();

 private:
  struct Begin {
    std::string d;  // the dialogue
    int32_t v = 0;
    ByName<std::string> c;  // the cast
    std::string k;          // the key
    bool rec = true;
    FIELDS(d, v, c, Via<TextOrNull>(k), rec)
  };
  static Begin InShort(const DialogueDef& dialogue, const DialogueCast& cast, const std::string& key, bool record);
  static Task<> Play(Begin begin);
  static Task<> TellOnceAway(Ref<DialogueRun> run, std::string key);
  static void Tell(const std::string& key, const std::string& outcome);
  static void HearStart(RoomPlayer* by, const Begin& begin);
  static void HearStop(RoomPlayer* by, const std::string& dialogue);
  static void HearDone(RoomPlayer* by, const Json& content);
};

}  // namespace Quelt::Creator
