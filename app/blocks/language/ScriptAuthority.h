#pragma once
#include <string>

#include "app/blocks/language/ScriptRun.h"
#include "base/PerRun.h"

// Whom something is for: everyone, the player who caused it, or a role or team.
struct Audience {
  enum class Kinds : int32_t { Everyone, TriggeringPlayer, Role, Team };
  Kinds Kind = Kinds::Everyone;
  std::string Id;  // of the role or team

  static const Audience Everyone, TriggeringPlayer;
  bool IsGroup() const { return Kind == Kinds::Role || Kind == Kinds::Team; }
  bool Contains(int32_t actor) const;
  bool IsPersonalFor(const ScriptRun* run) const;  // not a matter of the whole room
  std::string Write() const;                       // as blocks store it
  bool operator==(const Audience&) const = default;

  // Whether a player has that role or is in that team. Said by whoever keeps them; until then, nobody is.
  static inline PerRun<bool (*)(const Audience& group, int32_t actor)> Membership{nullptr};
};

// Which device does what. Scripts that begin with their page run on one device alone, the master's; triggers listen
// everywhere.
class ScriptAuthority {
 public:
  static inline PerRun<bool> Away{false};  // the line to the room dropped
  static bool Online();                    // in a room
  static int32_t LocalActor();             // also while the line is down; 0 outside a room
  static bool RunsRoomScripts();
  static bool RunsHere(TriggerScope scope, const Node* target);
  static bool Reaches(const Audience& audience, const ScriptRun* run);
  static Audience ParseAudience(std::string_view text, Audience fallback = Audience::Everyone);
};
