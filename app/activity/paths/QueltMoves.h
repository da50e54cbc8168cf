#pragma once
#include "app/activity/paths/QueltMover.h"
#include "app/blocks/language/ScriptAuthority.h"

namespace Quelt::Creator {

class QueltPath;
class QueltPoint;

// Sends things along paths and to places, for everybody in the room, also for who comes later. What is for some players
// alone is seen by them alone, also when they come back, and not by later ones.
class QueltMoves {
 public:
  static constexpr const char *Prefix = "mv.", *PersonalEffect = "creator.move";  // of the room, and of scripts

  struct Way {
    float pace = 1;
    float seconds = 0;  // to be there after so long, whatever the pace; 0: by its pace
    float face = MoveState::NoFace;
    std::string anim;     // once it is there
    bool stroll = false;  // it goes by itself, and nobody sent it
  };

  // Each waits until nobody holds the thing, and ends with the id of the move; empty where there was nothing to start.
  static Task<std::string> Follow(Ref<Node> thing, Ref<QueltPath> path, std::string repeat, float pace,
                                  Audience audience, const ScriptRun* run, bool fromNearest);
  static Task<std::string> GoTo(Ref<Node> thing, Vector3 place, Way way, Audience audience, const ScriptRun* run);
  static Task<std::string> GoTo(Ref<Node> thing, const QueltPoint& point, Way way, Audience audience,
                                const ScriptRun* run);

  // Shows its maker how it would go there, on this device alone, and then puts it back.
  static Task<> Rehearse(Ref<Node> thing, Vector3 place, float face);

  // ---- the move that plays
  // With an end, in seconds from now, it goes on by itself: also when who paused it has left.
  static void Pause(Node& thing, std::optional<int32_t> holder = std::nullopt, std::optional<double> seconds = {});
  static void Resume(Node& thing);
  static void Stop(Node& thing);  // and stays where it is
  static void Clear(Node& thing);

  static void Write(const Node& thing, const std::optional<MoveState>& state);
  static void Keep(const Node& thing, const MoveState& state, bool personal);  // as it goes on now
  static std::string PoseOf(std::string_view pointId);                         // "@" and its name; empty: none
  static Vector3 Ground(Vector3 place, const Node* beside = nullptr);

  static void Boot();

 private:
  static void ApplyPersonal(const std::string& payload, const ScriptRun& cause);
  static void Send(Node& thing, const MoveState& state, const Audience& audience, const ScriptRun* run);
  static void Rewrite(QueltMover& mover, const MoveState& state);
};

}  // namespace Quelt::Creator
