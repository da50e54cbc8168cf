#pragma once
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/spots/DropSpotBlock.h"
#include "app/space/elements/PlacedFeature.h"

class Animator;

namespace Quelt::Creator {

class SpotLabel;

// A place where items belong: a shelf, a till, the hands of a character. It says which are right there, counts them and
// adds up what they are worth.
class QueltDropSpot final : public PlacedFeature<QueltDropSpot, DropSpotBlock> {
 public:
  static constexpr const char* Kind = "dropSpot";
  static constexpr std::string_view ContentsKey = "ds.";  // of the room, followed by its id
  static constexpr const char* SummaryKey = "dsp";        // of a player: what lies in their own
  static constexpr const char *AskPut = "spot.put", *AskTake = "spot.take", *AskEmpty = "spot.empty",
                              *EmptyNotice = "flow.item.empty";
  static constexpr float Reach = 2.2f;  // metres

  // The player here has put an item in, and it counts. True: it belongs there.
  static inline PerRun<Event<QueltDropSpot&, const ItemUnit&, bool>> Put;
  static inline PerRun<Event<QueltDropSpot&, bool>> Completed;  // on every device; true: one's own
  // Somebody has put something in, told once, where it is decided. True: it was the last that was missing.
  static inline PerRun<Event<QueltDropSpot&, const SpotEntry&, RoomPlayer*, bool>> Settled;
  // The same for what doesn't belong there, and stays in the hand.
  static inline PerRun<Event<QueltDropSpot&, const ItemUnit&, RoomPlayer*>> Refused;
  static inline PerRun<Event<>> Changed;  // one came, went or has another block

  std::string ShownName() const;  // in the language of whoever reads it
  bool IsShared() const;
  const std::vector<SpotEntry>& Contents() const { return contents_; }
  int Count() const { return static_cast<int>(contents_.size()); }
  int RightCount() const;
  int WrongCount() const { return Count() - RightCount(); }
  bool Complete() const { return block().goal >= 1 && RightCount() >= block().goal; }
  bool Completes(const SpotEntry& last, const std::vector<SpotEntry>& contents) const;  // which hold it already
  bool Full() const { return block().holds >= 1 && Lying(contents_) >= block().holds; }
  float Total() const { return block().total.empty() ? 0 : TotalOf(block().total); }
  float TotalOf(std::string_view property) const;
  std::string TotalInWords() const;
  bool Accepts(const ItemUnit& unit) const;
  bool Shown() const;        // while its thing is hidden, nobody sees what lies there, or puts anything in
  Animator* Person() const;  // a character, who holds what is given to them

  void PutHand();  // what the player here holds
  void TakeBack(const SpotEntry& entry);
  void Empty();                                            // everything goes back to where it came from
  void EmptyFor(const std::vector<RoomPlayer*>& players);  // their own; a shared one for all

  std::vector<class QueltSpotItem*> Items() const;  // that one sees there

  // ---- for the eye
  Bounds Own() const;  // the thing itself, in the world
  // Into which the player here would put something now. One that they have tapped comes first.
  static QueltDropSpot* InReach(const Node* tapped = nullptr);
  static QueltDropSpot* At(Vector3 place);  // what lies there lies in it

  static void ShowGhosts();  // as often as one looks

  static void Boot();
  void OnBlock() override;
  void OnShown() override;
  void OnHidden() override;
  void OnMoved() override { Wake(); }
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  friend class SpotDesk;
  static int Lying(const std::vector<SpotEntry>& contents);
  static int FreeSlot(const std::vector<SpotEntry>& contents);
  Task<> PutWhenKnown(ItemUnit unit);
  void PutIn(const ItemUnit& unit);
  void Counted(const SpotEntry& entry);
  void HearBack(const ItemUnit& unit);  // it wasn't let in
  void ReadContents();
  void Refresh();
  void Draw();
  void DrawInHand(Node& hand);
  Node& Place(const SpotEntry& entry, Node& under, float size);
  void ShowGhost();
  void PlaceLabel();
  void LookAtGoal();
  Vector3 SlotPlace(int slot, const SpotEntry* entry) const;  // from the holder
  float ItemSize() const;
  std::vector<SpotEntry>& Personal() const;
  static void Summarize();
  static void FindOwnAgain();  // what the player here had left in their own ones

  std::vector<SpotEntry> contents_;
  std::vector<std::pair<SpotEntry, double>> sent_;  // put here, and not yet confirmed; since when
  std::map<std::string, Ref<Node>> drawn_;          // by entry
  Ref<Node> holder_;  // of what lies there: it is no part of the thing, so it isn't measured, copied or saved with it
  Ref<SpotLabel> label_;
  Bounds box_;  // of the thing, from the holder
  std::optional<bool> complete_;
  Ref<Node> ghost_;  // of what the player here holds, where it would lie
  std::string ghostKey_;
};

// An item that lies in a drop spot, for those who look for things to take.
class QueltSpotItem final : public Component {
 public:
  Ref<QueltDropSpot> spot;
  SpotEntry entry;
};

}  // namespace Quelt::Creator
