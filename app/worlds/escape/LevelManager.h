#pragma once
#include "app/worlds/WorldState.h"
#include "app/worlds/escape/EscapeState.h"
#include "base/Only.h"
#include "engine/scene/Node.h"

struct SpaceWalk;

// Runs the escape game in its ready-made world. Each device says what its own person does; the one that decides applies
// the rules. All that people see follows the state of the game: the parts of the game listen to `Looks`.
class LevelManager final : public Component {
 public:
  static constexpr const char* World = "escape";
  static inline Only<LevelManager> Instance;

  const EscapeState& Game() const { return *game_; }
  Levels GetCurrentLevel() const { return game_->Level(); }
  void SetCurrentLevel(Levels level);  // by the deciding device; the level only rises, or the game is over
  void Say(const char* what, int thing = 0, int place = 0) const;
  Event<const EscapeState&, bool> Looks;  // true: it has been so for a while, and nothing is to be seen moving

  static void Find(Node& root, SpaceWalk& walk);  // once the world stands
  void OnCreate() override;
  void OnFrame() override;

 private:
  bool IsOnItsWay() const { return !built_; }
  void Build(SpaceWalk& walk);
  void OnDeed(RoomPlayer* by, const EscapeDeed& deed);
  void SetLevelRpc(RoomPlayer* by, const LevelChange& change);
  void TellLevel(Levels before) const;
  void Follow();
  Routine MovePlayer();
  Routine Celebrate();

  WorldState<EscapeState> game_{World};
  EscapeRules rules_;
  Levels level_ = Levels::notStarted;  // in which this device shows the game
  bool firstConnection_ = true, built_ = false, begun_ = false, moving_ = false, outside_ = false;
  double nextLook_ = 0;
  std::vector<Ref<Node>> places_;  // by level: its children say where people stand
};
