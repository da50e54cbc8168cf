/*
 * Puts a pill with an icon and a few words into the lower left corner of a card's picture.
 * SceneVisibility first removes the former pill, which it finds by name, then chooses a badge by
 * who is looking and has Place build it. A card can therefore be given another scene, or none,
 * without keeping an old badge.
 */
#include "app/making/portal/QueltApprovalCards.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/messages/QueltTooltip.h"
#include "app/making/portal/QueltSceneVisibility.h"

using namespace Quelt::UI;

namespace Quelt::Approval {

namespace {

// `words` are ready to show, while `tip` is still a key.
struct Badge {
  std::string words;
  const char *icon, *tip;
};

std::optional<Badge> ForOwner(const TPScene& scene) {
  const std::string_view seen = QueltSceneVisibility::OfScene(scene);
  const bool asks = QueltSceneVisibility::IsProtected(scene), hidden = seen == QueltSceneVisibility::ScenePrivate;
  const std::string locked = QueltLoc::Get("visibility.protected");
  // Being listed is the plain case and gets no badge unless a password is asked for.
  if (seen == QueltSceneVisibility::SceneListed) return asks ? std::optional(Badge{locked, "lock", "visibility.password.tip"}) : std::nullopt;
  std::string words = QueltLoc::Get(hidden ? "visibility.private" : "visibility.scene.unlisted");
  if (asks) words += " · " + locked;
  // The lock goes before the other icons. A private scene with a password shows both words, the
  // lock and the tip for private; without one it shows `visibility_off`.
  return Badge{words, asks ? "lock" : hidden ? "visibility_off" : "link", hidden ? "visibility.private.tip" : "visibility.scene.unlisted.tip"};
}

void Place(Box& cover, const Badge& badge) {
  using Factory = QueltUIFactory;
  const QueltTheme* theme = QueltThemes::Current();
  const Color ground = theme ? theme->palette.background : Color{0.08f, 0.09f, 0.12f, 1}, ink = theme ? theme->palette.textPrimary : Color{1, 1, 1, 1};
  Box& pill = Factory::Rect(cover, std::string(QueltApprovalCards::VisibilityName));
  pill.SetAnchors({0, 0}).SetPivot({0, 0}).SetAnchoredPosition({QueltApprovalCards::Inset, QueltApprovalCards::Inset});
  // Keeps a layout on the cover from moving the pill, which is why the fitter below has to size
  // it.
  Factory::Size(pill).SetIgnored(true);
  pill.node().Add<Image>().SetSprite(QueltSprites::Rounded(12)).SetMode(Image::Mode::Sliced).SetColor(ground.WithAlpha(0.93f));
  Factory::Row(pill, 5, {9, 11, 4, 4});
  pill.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Factory::Size(QueltIconSprites::Make(pill, "Icon", badge.icon, 15, ink).node(), 15, 15);
  Label& words = Factory::Text(pill, "Words", TextRole::Label, "", badge.words, Align::MiddleLeft);
  // Otherwise the theme could replace the ink that was chosen to suit the ground.
  words.node().Get<QueltThemedText>()->manageColor = false;
  words.SetWrap(false).SetColor(ink);
  QueltTooltipTarget::Explain(&pill, badge.tip);
}

}  // namespace

void QueltApprovalCards::SceneVisibility(Box* cover, const TPScene* scene, bool owner) {
  if (!cover) return;
  if (Node* before = cover->node().Child(VisibilityName)) DestroyNow(*before);
  if (!scene) return;
  std::optional<Badge> badge;
  if (owner) badge = ForOwner(*scene);
  else if (QueltSceneVisibility::SceneAsks(*scene)) badge = Badge{QueltLoc::Get("visibility.protected"), "lock", "visibility.locked.tip"};
  if (badge) Place(*cover, *badge);
}

}  // namespace Quelt::Approval
