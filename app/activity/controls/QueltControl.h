#pragma once
#include "app/activity/controls/ControlBlock.h"
#include "app/activity/items/ItemUnit.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/LabelSpot.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Only.h"
#include "base/PerRoom.h"

class QueltInteractable;
class QueltOutlineShell;

namespace Quelt::Creator {

struct MovingPart;

// A thing that people use: a button, a switch, a selector, a keypad or a dial. Its state belongs to the room, or to
// each person. It offers itself to who is near, and shows its state by a glow, by lamps, and by how its parts stand.
class QueltControl final : public PlacedFeature<QueltControl, ControlBlock> {
 public:
  static constexpr const char *Kind = "control", *StateKey = "ct.", *AllowKey = "ca.", *OrderKey = "cn.",
                              *PersonalKey = "cp", *Open = "open",
                              *UsesValue = "uses";      // see PersonValues
  static QueltControl* Get(std::string_view nameOrId);  // or what stands on it

  std::string Label() const;  // what people read

  // ---- its state. Of a dial it is a number, of an opened keypad "open", of a button nothing.
  std::string State() const { return StateFor(nullptr); }
  std::string StateFor(const RoomPlayer* player) const;  // none: who plays here
  float Value() const;
  bool IsOpen() const { return State() == Open; }
  std::string ValueWords(float value) const;
  void SetState(const std::string& state);
  void SetStateFor(RoomPlayer* player, const std::string& state);
  void SetValue(float value) { SetState(Written(value)); }
  std::string Written(float value) const;  // on the dial's grid

  // ---- who may use it
  bool MayUse() const;
  void Allow(bool allow, const std::vector<RoomPlayer*>* people);  // none: everybody
  int TimesUsed() const;                                           // by who plays here, in this session

  void Pressed();                           // its prompt was used
  void PressedDown();                       // a button or a finger went down on the thing itself
  void EnterCode(const std::string& code);  // the answer comes to `CodeEntered`
  void Chosen();                            // in its panel

  static inline PerRun<Event<QueltControl&, const ItemUnit*>> Used;  // by who plays here, and with what
  // The same once they have done what it is there for: chosen a state, turned it rightly, or found the code.
  static inline PerRun<Event<QueltControl&, const ItemUnit*>> Done;
  static inline PerRun<Event<QueltControl&, const std::string&>> StateChanged;  // as this device shows it
  static inline PerRun<Event<QueltControl&, bool, float>> CodeEntered;          // here: right? seconds to wait
  static inline PerRun<Event<QueltControl&>> DialRight;                         // it came into its right range
  static inline PerRun<Event<>> Changed;

  void OnStart() override;
  void OnBlock() override;
  void OnShown() override;
  void OnHidden() override;
  void OnDestroy() override;

  // ---- for the desk
  void Refresh(bool quietly = false);                        // its state may be another one
  bool Advance();                                            // a frame; false: it rests
  bool WasUsed() const { return Raw(nullptr).has_value(); }  // it has another state than at first, or had one
  int ChangedAt() const;  // a number that rises with each change of any control, also for who came later
  void Answered(bool right, float wait);
  void Feedback();                                                       // somebody has used it
  static void SetMine(const std::string& id, const std::string& state);  // also of one that isn't here yet
  static void HearAllowed(const std::string& id, bool allow) { allowed_.Get()[id] = allow; }

 private:
  struct Part {
    Ref<Node> node;
    Vector3 place;
    Quaternion turn;
    const MovingPart* moves = nullptr;  // a piece made for that
  };
  std::optional<std::string> Raw(const RoomPlayer* player) const;
  void Available(bool& may);
  bool HandFits() const;
  void Complete();
  bool IsSolved() const;  // nothing is left to be found out
  void Advanced();        // to the next state
  Bounds Seen() const;
  void Wake();
  void CollectPieces(Node& node);
  void CollectParts();
  void Rest();
  float Share() const;  // of the way that moving pieces go
  void Pose(const StateLook* look, float share);
  void Glow();
  static void Switch(const StateLook& look);
  static int NextChange();

  static inline PerRoom<std::map<std::string, std::string, std::less<>>> mine_;  // personal states, by its id
  static inline PerRoom<std::map<std::string, bool, std::less<>>> allowed_;      // to who plays here
  static inline PerRun<int> changes_;
  Ref<QueltInteractable> use_;
  Ref<Node> spot_;
  LabelSpot label_;
  Live<Ref<QueltOutlineShell>> outline_;
  Live<std::vector<Part>> parts_;
  Live<std::optional<std::string>> shown_;
  Live<std::optional<bool>> wasRight_;
  Vector3 turned_, moved_, push_;  // of its parts, now
  float share_ = 0;
  float holding_ = -1;  // how far, while the key is held
  std::optional<ItemUnit> usedWith_;
  bool onThing_ = false;  // it is held by a button or a finger on the thing
  double lockedUntil_ = 0, flashUntil_ = 0, pressUntil_ = 0;
  int changedAt_ = 0;
};

}  // namespace Quelt::Creator
