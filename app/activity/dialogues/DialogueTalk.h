#pragma once
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/dialogues/DialogueRun.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Only.h"

class QueltInteractable;

namespace Quelt::Creator {

// Lets the person here walk up to a character and talk to it: that begins the dialogue which its makers, or a script,
// gave it. Scripts can also offer somebody to talk, and then decide themselves what happens.
class DialogueTalk final : public Component {
 public:
  static constexpr const char* RoomKey = "chd.";  // of the room, with the character's id: its dialogue, or None
  static constexpr const char* None = "-";

  static inline PerRun<Event<QueltCharacter&>> TalkedTo;           // by the person here
  static std::string DialogueOf(const QueltCharacter& character);  // as QueltDialogues resolves it; empty: none

  // For the whole room, asked of the device that decides. Without a dialogue nobody can talk to it.
  static void Set(const QueltCharacter& character, const std::string& dialogue);
  static void Restore(const QueltCharacter& character);        // that of the library
  static bool IsOfferedToMe(const QueltCharacter& character);  // see PersonLists
  static bool Begins();                                        // somebody was talked to, and is about to answer

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Attach {
    std::string character, dialogue;
    FIELDS(character, dialogue)
  };
  static void HearAttach(RoomPlayer* by, const Attach& wish);

  void Scan();
  void ScanSoon() { nextScan_ = 0; }
  void HearStarted(DialogueRun& run);
  void HearPlayer(RoomPlayer*, const RoomTable& changes);
  void Prompt(QueltCharacter& character);
  bool IsAvailable(const QueltCharacter& character) const;
  static bool SpeakingNear(const QueltCharacter& character);
  Task<> Talk(Ref<QueltCharacter> character);
  Task<> Begin(Ref<QueltCharacter> character);
  static std::vector<int32_t> PeopleNear(const QueltCharacter& character, float radius);

  static inline Only<DialogueTalk> instance_;
  const Own<RoomEntries<std::string>> offers_ = Make<RoomEntries<std::string>>(RoomKey);
  double nextScan_ = 0, talkedAt_ = -10;
  Ref<QueltCharacter> talkedTo_;
  bool starting_ = false;
};

}  // namespace Quelt::Creator
