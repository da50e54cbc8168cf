#pragma once
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

// Personal things, and stations with all that stands on them, belong to the first person or team that uses them.
class LabClaims {
 public:
  using Player = LabObject::Player;
  static const std::string& ClaimId(const LabObject& lab);  // the station's, if it stands on one
  static bool Personal(const LabObject& lab);
  static bool ByTeam(const LabObject& lab);
  static bool MayUse(const LabObject& lab, Player player = nullptr);
  // For who plays here. False: it is somebody else's. Hosts use everything, and nothing becomes theirs by it.
  static bool Claim(LabObject& lab);
  static void Free(const std::string& claimId);

  static std::string ClaimOf(std::string_view claimId);           // "a:" and an account, or "t:" and a team; or nothing
  static std::string Mine(bool byTeam, Player player = nullptr);  // what they would claim it with
  static bool IsFor(std::string_view claim, Player player = nullptr);
  static std::string Words(std::string_view claimId);  // whose it is
  static int32_t ActorOf(std::string_view claimId);    // 0: nobody's, or a team's, or they aren't here

  static void Boot();
};

}  // namespace Quelt::Interactables
