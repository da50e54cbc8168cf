#pragma once
#include "app/activity/clues/KitSettings.h"
#include "app/activity/clues/QueltClues.h"
#include "app/activity/kit/KitNotebook.h"
#include "app/activity/players/PlayersSetup.h"
#include "app/backend/session/PersonMemory.h"
#include "app/network/hub/ForPeople.h"
#include "rooms/notebooks/Notebook.h"

namespace Quelt::Creator {

// The notebook, camera, scanner and calculator of the player here: what they hold, found and noted. No player means
// this one. Outside a room all of it works on this device alone.
//
//   QueltKit::Found({.def = *card.clue, .kind = SceneClue::Info, .where = "Info card of Desk"});
//   QueltKit::AddClue("knife", QueltPlayers::Of(audience, &run));
//   if (QueltKit::Has(nullptr, "knife")) ...
class QueltKit {
 public:
  using Players = std::vector<RoomPlayer*>;
  static constexpr const char *CluesKey = "cl", *ToolsKey = "kt";  // values of a player
  static constexpr const char* LastSum = "sum";                    // see PersonValues
  static constexpr float ToastSeconds = 3.5f;

  // ---- tools
  static std::vector<std::string> Tools(const RoomPlayer* player = nullptr);
  static bool HasTool(std::string_view tool, const RoomPlayer* player = nullptr);
  static bool Available() { return !Tools().empty(); }
  static void SetToolHere(const std::string& tool, bool on);
  static void Enable(const std::string& tool, const ForPeople::People& people, bool on);
  static void Open(const std::string& tool, const Players& players);  // or "documents"

  // ---- clues
  static const Notebook& Book();
  static bool Has(const RoomPlayer* player, std::string_view clue);
  static int Count(std::string_view category = {}, const RoomPlayer* player = nullptr);  // no category: all
  static void AddClue(const std::string& clue, const ForPeople::People& people);
  static void RemoveClue(const std::string& clue, const ForPeople::People& people);
  static void Found(const SceneClue& clue, const std::string& source = {});  // by the player here
  static void RemoveHere(const std::string& clue);

  // ---- what the player writes
  static void MarkImportant(const std::string& clue, bool on);
  static void Link(const std::string& a, const std::string& b);  // linked ones are parted again
  static void SetNote(const std::string& clue, std::string_view text);
  static NoteText WriteNote(const std::string& note, std::string_view text);  // an empty id: a new one
  static void DeleteNote(const std::string& note);
  static bool Pin(NotePin pin);  // false: it was there
  static void Unpin(const std::string& pin);

  // ---- photos, scans, the calculator
  static int PhotoLimit();
  static int PhotosTaken();  // by the player here, in this session
  static int PhotosOf(std::string_view subject);
  static NotePhoto NewPhoto();  // of this moment
  static void AddPhoto(const KitNotebook::Place& place, const NotePhoto& photo, std::string jpeg);
  static void RaiseScanned(const std::string& subject, const std::string& name);
  static bool HasScanned(std::string_view subject);
  static void SetResult(double value);
  static std::optional<double> LastResult();

  // ---- what happened here
  static inline PerRun<Event<const std::string&>> ClueAdded, ClueRemoved;
  static inline PerRun<Event<const NotePhoto&>> PhotoTaken;
  static inline PerRun<Event<const std::string&, const std::string&>> Scanned;  // what, and its name
  static inline PerRun<Event<>> NoteChanged, Changed, ToolsChanged;
  static inline PerRun<Event<const std::string&>> OpenAsked;  // a tool, or "documents"

  static std::string Owner(const RoomPlayer* player = nullptr);  // of their notebook: an account, or "team-red"
  static bool TeamBook() { return Owner().starts_with("team-"); }
  static std::string IconOf(std::string_view tool);
  static std::string Clock(std::string_view time);  // "14:05", local time
  static std::string Now();
  static std::string NewId(std::string_view beginning);

  static void Boot();

 private:
  struct ToolNews {
    std::string tool;
    bool on = true;
    FIELDS(tool, on)
  };
  struct ClueNews {
    std::string id;
    std::optional<ClueDef> def;
    std::optional<std::string> where, pic;
    bool gone = false;  // it was taken away
    FIELDS(id, def, where, pic, gone)
  };
  // Each waits for the one before: a clue that is given and taken again is gone at the end, though it may stand in a
  // document that has to be read first.
  static Task<> Give(Task<> before, std::string clue, ForPeople::People people);
  static Task<> TakeBack(Task<> before, std::string clue, ForPeople::People people);
  static Task<> Receive(Task<> before, ClueNews news);
  static void HearClue(RoomPlayer*, const ClueNews& news);
  static void HearTool(RoomPlayer*, const ToolNews& news) { SetToolHere(news.tool, news.on); }
  static void HearPlayer(RoomPlayer* player, const RoomTable& changes);
  static void GiveStart(const RoleDef& role);
  static Task<> GiveAtStart(std::vector<std::string> clues);
};

}  // namespace Quelt::Creator
