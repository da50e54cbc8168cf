#include "app/backend/access/QueltSceneApproval.h"

#include "app/interface/kit/QueltLoc.h"

using namespace Quelt::UI;

namespace Quelt::Approval {

namespace {

struct Look {
  std::string_view state;
  const char *key, *icon;  // the key says more than that it isn't public
  ColorRole role;
};

const Look& LookOf(std::string_view state) {
  using Scene = QueltSceneApproval;
  static constexpr Look Looks[] = {{Scene::Approved, "approval.badge.approved", "check_circle", ColorRole::Success},
                                   {Scene::Sent, "approval.badge.sent", "schedule", ColorRole::Warning},
                                   {Scene::Rejected, "approval.badge.rejected", "error", ColorRole::Danger},
                                   {Scene::Revoked, "approval.badge.revoked", "error", ColorRole::Danger},
                                   {Scene::Draft, nullptr, "visibility_off", ColorRole::TextSecondary}};
  for (const Look& look : Looks) {
    if (look.state == state) return look;
  }
  return std::end(Looks)[-1];
}

}  // namespace

// Backends that know of no approval send none: all their scenes are for everybody.
std::string_view QueltSceneApproval::StateOf(const TPScene& scene) {
  if (!scene.ApprovalStatus.empty()) return scene.ApprovalStatus;
  return scene.Approved == 0 ? Draft : Approved;
}

std::string QueltSceneApproval::BadgeWords(std::string_view state) {
  const Look& look = LookOf(state);
  if (look.state == Approved) return QueltLoc::Get(look.key);
  std::string words = QueltLoc::Get("approval.badge.notPublic");
  return look.key ? words + " · " + QueltLoc::Get(look.key) : words;
}

const char* QueltSceneApproval::BadgeIcon(std::string_view state) { return LookOf(state).icon; }
ColorRole QueltSceneApproval::BadgeRole(std::string_view state) { return LookOf(state).role; }

}  // namespace Quelt::Approval
