#pragma once
#include "app/activity/items/QueltItem.h"
#include "app/space/elements/PlacedFeature.h"

namespace Quelt::Creator {

struct HuntTarget {
  std::string placed;  // the id of one item; else any with the tag
  std::string tag;
  int count = 1;  // so many with the tag
  FIELDS(placed, tag, count)
  int Count() const { return placed.empty() ? std::max(1, count) : 1; }
};

// The settings of a hunt.
struct HuntBlock {
  static constexpr const char *Each = "each", *Team = "team", *Room = "room";
  static constexpr std::array<const char*, 3> Scopes{Each, Team, Room};
  static constexpr const char *Pickup = "pickup", *Click = "click", *Drop = "drop";
  static constexpr std::array<const char*, 3> Means{Pickup, Click, Drop};
  static constexpr const char *StartsRoom = "room", *StartsScript = "script";
  std::string name;
  LocText title;  // for the players; empty: the name
  std::vector<HuntTarget> find;
  std::string scope = Each;    // who hunts together
  std::string means = Pickup;  // what counts as finding
  std::string spot;            // for Drop: where things have to go
  bool marks = true;           // a check over what was found
  float hintAfter = 120;       // seconds without a find; 0: no hints
  std::string starts = StartsRoom;
  FIELDS(name, title, find, scope, means, spot, marks, hintAfter, starts)

  int Total() const;
};

// What was found: a placed item by its id, others as "tag:fruit:" and where they come from.
struct HuntProgress {
  std::vector<std::string> found;
  int last = 0;  // who found the last one; an actor number
  FIELDS(Named("f", found), Named("l", last))
};

// Things to find among the items of a space, alone, as a team or all together. Its element is a marker that only its
// makers see.
class QueltHunt final : public PlacedMarker<QueltHunt, HuntBlock> {
 public:
  static constexpr const char* Kind = "hunt";
  // Names of the room's values, or of a player's where everybody hunts alone. The hunt's id follows.
  static constexpr std::string_view ProgressKey = "hn.", StartedKey = "hs.";
  static constexpr const char *AskFind = "hunt.find", *AskStart = "hunt.start", *TellStart = "hunt.start";

  static inline PerRun<Event<QueltHunt&>> Found;                     // by the player here
  static inline PerRun<Event<QueltHunt&, const std::string&>> Done;  // "me", the team's id or "room"
  static inline PerRun<Event<QueltHunt&, RoomPlayer*>> Settled;      // a find counts: told once, where it is decided
  static inline PerRun<Event<>> Changed, ProgressChanged;

  std::string Title() const;
  bool Running() const;
  void Start();                                                     // for everybody
  void StartFor(RoomPlayer* player);                                // none: who plays here
  HuntProgress Progress(const RoomPlayer* player = nullptr) const;  // of theirs, their team's or everybody's
  int FoundCount(const RoomPlayer* player = nullptr) const;
  bool IsDone(const RoomPlayer* player = nullptr) const;
  int Total() const { return block().Total(); }
  // How many learners can come by here, at most as many as it asks for.
  int CanFind() const;
  int CanFind(const HuntTarget& target) const;  // without that limit
  bool IsStarted() const;                       // by itself, or by a script
  bool Seeks(const ItemUnit& unit) const { return !FindFor(unit, {}).empty(); }
  std::string Spot() const;  // where things have to go: any that there is, until its makers choose one

  // ---- things to click on
  static bool IsClickTarget(const QueltItem& item);
  // There is only one, and others may still look for it: nobody carries it off by a second click.
  static bool StaysForOthers(const QueltItem& item);
  static bool ClickFind(const QueltItem& item);  // true: it counted

  static void Boot();
  static void LookAfterAll();  // marks and hints, now and then
  // Shared items for which several people or teams look: only the first can ever find these, so makers are warned.
  std::vector<QueltItem*> OnlyOnce() const;
  void OnBlock() override;
  void OnShown() override;
  void OnDestroy() override;

 private:
  struct Wish {  // to have a find counted
    std::string hunt, key, find;
    ItemUnit unit;
    FIELDS(hunt, key, find, Named("u", unit))
  };
  std::string KeyFor(const RoomPlayer* player) const;
  std::string FindFor(const ItemUnit& unit, const std::vector<std::string>& found) const;  // empty: it isn't sought
  static void Check(std::string_view means, const ItemUnit& unit, std::string_view spot);
  static void CountFind(RoomPlayer* by, const Wish& wish);
  void Record(const std::string& find, const ItemUnit& unit);
  void Counted(const std::string& find);
  void Begin();
  void HearProgress();
  void LookAfter(bool editing);
  void ShowMarks(bool runs);
  void ShowHint();
  static void HearRoom(const RoomTable& changed);

  double lastFind_ = 0;
  int seen_ = -1;
  HuntProgress mine_;  // as the player here sees it
  std::optional<bool> done_;
  bool ran_ = false;                // when one last looked
  std::vector<std::string> asked_;  // finds of ours that the room doesn't count yet
  std::map<std::string, Ref<Node>> marks_;
  Ref<Node> hint_;
  Live<std::unique_ptr<Absence>> hidden_;  // the marker, while people play
};

}  // namespace Quelt::Creator
