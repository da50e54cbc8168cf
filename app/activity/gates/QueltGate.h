#pragma once
#include "app/activity/gates/GateBlock.h"
#include "app/activity/gates/GateLook.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Creator {

struct TurnstileState;

// A door, barrier, wall or turnstile. It is open or closed for each person: by the room's state, by their role, or
// because they carry the key. Each device shows and bars what goes for who plays there.
class QueltGate final : public PlacedFeature<QueltGate, GateBlock> {
 public:
  static constexpr const char* Kind = "gate";
  static constexpr Color Yellow{0.98f, 0.78f, 0.26f, 1};

  bool HidesWords() const override;  // words that carry it only mark its place
  bool HasOwnLook() const { return !HidesWords(); }
  bool IsTurnstile() const { return block().kind == GateBlock::Turnstile; }
  bool IsOpenFor(const RoomPlayer* player = nullptr) const;
  std::string KeyFor(const RoomPlayer* player) const;  // an item, or a tag; empty: none opens it for them
  std::string StateWords() const;
  int PassCount() const;

  // Whether a closed one stands in the way of who plays here. `Near`: within that many metres.
  bool Bars(Vector3 from, Vector3 to) const;
  static bool AnyBars(Vector3 from, Vector3 to);
  Vector3 Middle() const;

  // ---- for its makers
  void Preview(std::optional<bool> open) { preview_ = open; }

  Event<> OnOpened, OnClosed;                                   // for everybody
  Event<const std::string&> OnBumped, OnPassed;                 // who: by their number in the room
  static inline PerRun<Event<QueltGate&>> Bumped;               // who plays here stands before it and can't go on
  static inline PerRun<Event<QueltGate&, RoomPlayer*>> Passed;  // a turnstile, on every device
  static inline PerRun<Event<>> Changed;
  static void Stale() { ++rules_.Get(); }  // who may pass may have changed

  void OnBlock() override;
  void OnShown() override;
  void OnHidden() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  struct Near {
    Vector3 feet;  // seen from the gate
    bool inside = false, close = false;
  };
  void ReadRules();
  bool CharacterComes();
  void Follow(const std::optional<Near>& near, bool editing);
  std::optional<Near> WhereIAm() const;
  void Bar(bool bars, const std::optional<Near>& near, bool editing);
  void Bump(const Near& near);
  void UseKey(const Near& near);
  void SpendKey();
  void GoThroughTurnstile(const Near& near, const TurnstileState& state);
  void WatchPasses(const TurnstileState& state);

  static inline PerRun<int> rules_{1};
  Live<Own<GateLook>> look_;
  std::optional<bool> preview_, soundedOpen_, wasOpenForAll_;
  int read_ = 0;  // of the rules
  // For who plays here: by the room or their role, as a host, because of the key.
  struct {
    bool open = false, host = false, key = false;
    bool Any() const { return open || host || key; }
  } may_;
  bool target_ = false, editing_ = false, drawn_ = false, coming_ = false;
  bool unlocking_ = false;  // went through with a key that is used up once the gate stays open
  float progress_ = 0;      // 1: open
  double nextLook_ = 0, bumpedAt_ = -100, askedAt_ = -100;
  int keySide_ = 0, entrySide_ = 0;
  int passes_ = 0;  // of the rules, when the passes were counted
  std::optional<int> counted_;
};

}  // namespace Quelt::Creator
