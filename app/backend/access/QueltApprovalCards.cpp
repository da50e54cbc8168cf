#include "app/backend/access/QueltApprovalCards.h"

#include "app/backend/access/QueltSceneApproval.h"
#include "app/backend/access/QueltSceneVisibility.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltTooltip.h"

using namespace Quelt::UI;

namespace Quelt::Approval {

namespace {

struct Badge {
  std::string words;
  const char *icon, *tip;
  ColorRole role = ColorRole::TextSecondary;
};

std::optional<Badge> ForOwner(const TPScene& scene) {
  const std::string_view seen = QueltSceneVisibility::OfScene(scene);
  const bool asks = QueltSceneVisibility::IsProtected(scene), hidden = seen == QueltSceneVisibility::ScenePrivate;
  const std::string locked = QueltLoc::Get("visibility.protected");
  if (seen == QueltSceneVisibility::SceneListed)
    return asks ? std::optional(Badge{locked, "lock", "visibility.password.tip"}) : std::nullopt;
  std::string words = QueltLoc::Get(hidden ? "visibility.private" : "visibility.scene.unlisted");
  if (asks) words += " · " + locked;
  return Badge{words,
               asks     ? "lock"
               : hidden ? "visibility_off"
                        : "link",
               hidden ? "visibility.private.tip" : "visibility.scene.unlisted.tip"};
}

void Remove(Box& cover, std::string_view name) {
  if (Node* before = cover.node().Child(name)) DestroyNow(*before);
}

// Puts a badge into a corner of the cover: {0, 0} is the lower left, {1, 1} the upper right.
void Place(Box& cover, std::string_view name, Vector2 corner, const Badge& badge) {
  using Factory = QueltUIFactory;
  const QueltTheme* theme = QueltThemes::Current();
  const bool calm = badge.role == ColorRole::TextSecondary;
  const Color ground = theme ? theme->palette.background : Color{0.08f, 0.09f, 0.12f, 1};
  const Color fill = calm ? ground.WithAlpha(0.93f)
                          : (theme ? theme->Resolve(badge.role) : Color{0.5f, 0.5f, 0.5f, 1}).WithAlpha(0.96f);
  const Color ink = calm    ? (theme ? theme->palette.textPrimary : Color{1, 1, 1, 1})
                    : theme ? theme->palette.textOnAccent
                            : ground;
  constexpr float Inset = QueltApprovalCards::Inset;
  Box& pill = Factory::Rect(cover, std::string(name));
  pill.SetAnchors(corner).SetPivot(corner).SetAnchoredPosition(
      {corner.x > 0 ? -Inset : Inset, corner.y > 0 ? -Inset : Inset});
  Factory::Size(pill).SetIgnored(true);
  pill.node().Add<Image>().SetSprite(QueltSprites::Rounded(12)).SetMode(Image::Mode::Sliced).SetColor(fill);
  Factory::Row(pill, 5, {9, 11, 4, 4});
  pill.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Factory::Size(QueltIconSprites::Make(pill, "Icon", badge.icon, 15, ink).node(), 15, 15);
  Label& words = Factory::Text(pill, "Words", TextRole::Label, "", badge.words, Align::MiddleLeft);
  words.node().Get<QueltThemedText>()->manageColor = false;
  words.SetWrap(false).SetColor(ink);
  QueltTooltipTarget::Explain(&pill, badge.tip);
}

}  // namespace

void QueltApprovalCards::SceneInList(Box* cover, const TPScene& scene) {
  Clear(cover);
  if (!cover || QueltSceneApproval::IsListed(scene)) return;
  const std::string_view state = QueltSceneApproval::StateOf(scene);
  Place(*cover, BadgeName, {1, 1},
        {QueltSceneApproval::BadgeWords(state), QueltSceneApproval::BadgeIcon(state), "approval.badge.listTip",
         QueltSceneApproval::BadgeRole(state)});
}

void QueltApprovalCards::Clear(Box* cover) {
  if (cover) Remove(*cover, BadgeName);
}

void QueltApprovalCards::SceneVisibility(Box* cover, const TPScene* scene, bool owner) {
  if (!cover) return;
  Remove(*cover, VisibilityName);
  if (!scene) return;
  std::optional<Badge> badge;
  if (owner)
    badge = ForOwner(*scene);
  else if (QueltSceneVisibility::SceneAsks(*scene))
    badge = Badge{QueltLoc::Get("visibility.protected"), "lock", "visibility.locked.tip"};
  if (badge) Place(*cover, VisibilityName, {0, 0}, *badge);
}

}  // namespace Quelt::Approval
