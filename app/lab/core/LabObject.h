#pragma once
#include "app/lab/core/ILabPart.h"
#include "app/lab/core/LabBlock.h"
#include "app/lab/core/LabKinds.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/scene/Listed.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::Interactables {

// A placed thing of the laboratory: a laser, a beaker, a station. Each of its values has three layers. What counts is
// what play has made of it, for as long as the room lasts; else how its maker has set it up; else what its kind says.
//
// Play changes values in deeds, see LabDeeds. Only the device that decides may write them outside of one.
class LabObject final : public Listed<LabObject> {
 public:
  using Player = const RoomPlayer*;  // none: who plays here

  std::string kind;        // set by its template
  Ref<LabObject> Station;  // the station on which it stands; kept up to date by the stations

  static LabObject* Find(std::string_view id);
  static void OfKind(std::string_view kind, std::vector<LabObject*>& into);  // and nothing else is in the list
  static inline PerRun<Event<>> Changed;                                     // one came, went, or was set up otherwise
  static inline PerRun<Event<LabObject&>> Woken;      // a new one: give it the components that all of them have
  Event<LabObject&, const LabChange&> ValuesChanged;  // its parts know already

  RuntimeMadeObject* Made() const { return made_->Get(); }
  const std::string& Id() const;  // of its element. Empty: it has none yet
  const KindDef* Def() const { return LabKinds::Get(kind); }
  const LabBlock& Block() const { return block_; }

  // ---- values. A null where there is none
  const Json& Value(std::string_view key) const;
  const Json& SetupValue(std::string_view key) const;
  std::string Text(std::string_view key) const;
  bool Bool(std::string_view key) const;
  float Number(std::string_view key, float fallback = 0) const;
  const Json& State(std::string_view key) const;     // what a device keeps there; without a set-up
  const Json& LiveValues() const { return *live_; }  // all that play has changed; states with "s." before their key

  // ---- who may do what
  Access AccessOf(std::string_view key) const;
  std::string_view WhoOf(std::string_view key) const;
  bool MayUse(Player player = nullptr) const;
  bool MayChange(std::string_view key, Player player = nullptr) const;

  // ---- for whoever stands before it
  bool Set(std::string_view key, Json value);  // its maker changes the set-up. False: not allowed

  // ---- for its makers
  void SetSetup(std::string_view key, Json value);  // null: as its kind has it
  void Save(const LabBlock& changed);               // for everybody, but only what differs from `Block()`

  // ---- in deeds, and on the device that decides
  void SetState(std::string_view key, Json value);
  void SetStates(std::vector<std::pair<std::string, Json>> states);
  void RestoreLive(Json live);
  static constexpr std::string_view Allowed = "a.";  // begins the keys of what scripts let people change or see
  void ForgetAllowed();
  bool IsAsSetUp() const;  // play has changed nothing
  // ---- the same, and scripts may do it on any device
  void Force(std::string_view key, Json value);  // whoever may change it
  void ResetToSetup();
  void Allow(std::string_view key, bool change);  // learners may change it, or only see it, while this room lasts

  // ---- words and handling
  std::string Shown() const;                       // its label; a bottle is called by what it holds
  static constexpr const char* Secret = "secret";  // state: something without its real name came in
  std::string RealName() const;                    // its kind
  std::string Movement() const;
  bool PickUp() const;
  bool MovementAllowsTurn() const { return Movement() != Movements::Fixed; }

  void Rescan() { scanned_ = false; }  // its parts are others now

  void OnCreate() override;
  void OnShown() override;
  void OnStart() override;
  void OnHidden() override;
  void OnDestroy() override;

  // ---- for the core of the lab
  void Adopt(const LabBlock& block);  // its record came or changed
  void ApplyLive(Json live);          // as the room has it; tells only what differs
  void Raise(const LabChange& change);

 private:
  friend class LabBatch;
  void Write(std::vector<std::pair<std::string, Json>> values);
  const std::vector<Ref<Component>>& Parts();

  Live<Ref<RuntimeMadeObject>> made_;
  LabBlock block_;
  Live<Json> live_{Json::object()};
  Live<std::vector<Ref<Component>>> parts_;  // each is an ILabPart
  Live<bool> scanned_, adopted_;
};

}  // namespace Quelt::Interactables
