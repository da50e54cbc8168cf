/*
 * Draws small badges, and for an owner a send button, over the picture of a scene's or space's
 * card. The public methods turn a record into a Badge and hand it to Place, which builds the pill
 * in a corner: approval in the upper right, visibility in the lower left, the button in the lower
 * right. The pieces are found again by fixed names, so a call first destroys what an earlier one
 * left, and a card can be filled anew. Clear leaves the visibility badge alone; SceneVisibility
 * replaces only that one.
 */
#include "app/backend/access/QueltApprovalCards.h"

#include "app/backend/access/QueltSceneApproval.h"
#include "app/backend/access/QueltSceneVisibility.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/kit/SmallestLetters.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/widgets/QueltButton.h"

using namespace Quelt::UI;

namespace Quelt::Approval {

using Factory = QueltUIFactory;

namespace {

// What Place needs for one pill. The words are already in the reader's language, while the tip is
// still a key. A role left at TextSecondary makes it a calm badge, whose icon has the colour of
// plain text.
struct Badge {
  std::string words;
  const char *icon, *tip;
  ColorRole role = ColorRole::TextSecondary;
};

// A listed scene without a password is the plain case and gets no badge. IsProtected is false for
// private scenes, so the lock never hides that a scene is private. An unlisted scene with a
// password gets both words, joined by the dot, and the lock in place of the link.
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
  // Destroyed at once, so that the name is free before Place adds a new piece under it in the same
  // call.
  if (Node* before = cover.node().Child(name)) DestroyNow(*before);
}

void Corner(Box& piece, Vector2 corner) {
  constexpr float Inset = QueltApprovalCards::Inset;
  // Anchor and pivot are the same corner, so the offset has to point inwards: {1, 0} gives {-10,
  // 10}, which is left of and above the lower right corner.
  piece.SetAnchors(corner).SetPivot(corner).SetAnchoredPosition(
      {corner.x > 0 ? -Inset : Inset, corner.y > 0 ? -Inset : Inset});
  Factory::Size(piece).SetIgnored(true);
}

// Puts a badge into a corner of the cover. Only its icon has the colour of its state: the picture comes first.
// Corners: {0, 0} is the lower left, {1, 1} the upper right.
Box& Place(Box& cover, std::string_view name, Vector2 corner, const Badge& badge) {
  const auto colour = [&cover](ColorRole role) { return QueltPaper::At(cover.node(), role); };
  const bool calm = badge.role == ColorRole::TextSecondary;
  Box& pill = Factory::Rect(cover, std::string(name));
  Corner(pill, corner);
  pill.node()
      .Add<Image>()
      .SetSprite(QueltSprites::Rounded(12))
      .SetMode(Image::Mode::Sliced)
      .SetColor(colour(ColorRole::Background).WithAlpha(0.93f));
  Factory::Row(pill, 5, {9, 11, 4, 4});
  // The pill grows with its words, which don't wrap. LetPress relies on this fitter and on the
  // image above being there.
  pill.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Factory::Size(
      QueltIconSprites::Make(pill, "Icon", badge.icon, 15, colour(calm ? ColorRole::TextPrimary : badge.role)).node(),
      15, 15);
  Label& words = Factory::Text(pill, "Words", TextRole::Label, "", badge.words, Align::MiddleLeft);
  words.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  words.SetWrap(false);
  SmallestLetters(words);  // it lies on a picture
  QueltTooltipTarget::Explain(&pill, badge.tip);
  return pill;
}

// A touch beside it is meant for it as well, so it stays as low as badges that only tell something.
void LetPress(Box& badge, const Action<>& open) {
  // Taken while the pill holds only its icon and words. Once the button is added, the fitter lets
  // go of the height and this number is set by hand.
  const float height = Layout::Preferred(badge, 1);
  badge.node().Add<Button>([&](Button& button) {
    button.target = *badge.node().Get<Image>();
    button.tinted = false;
    button.clicked.Listen(open);
  });
  badge.node().Get<ContentFitter>()->SetHeight(ContentFitter::Free);
  badge.SetSize(1, height);
}

Badge Approval(std::string_view state, const char* tip) {
  return {QueltSceneApproval::BadgeWords(state), QueltSceneApproval::BadgeIcon(state), tip,
          QueltSceneApproval::BadgeRole(state)};
}

}  // namespace

void QueltApprovalCards::SceneInList(Box* cover, const TPScene& scene) {
  Clear(cover);
  // Clearing comes first, so a card that showed an unapproved scene before loses its badge even if
  // the new scene is listed.
  if (!cover || QueltSceneApproval::IsListed(scene)) return;
  Place(*cover, BadgeName, {1, 1}, Approval(QueltSceneApproval::StateOf(scene), "approval.badge.listTip"));
}

void QueltApprovalCards::OwnScene(Box* cover, const TPScene& scene, const Action<>& open) {
  if (!cover) return;
  Clear(cover);
  const std::string_view state = QueltSceneApproval::StateOf(scene);
  LetPress(Place(*cover, BadgeName, {1, 1}, Approval(state, "approval.badge.tip")), open);
  SceneVisibility(cover, &scene, true);
  // The button needs both: a state that allows asking and a scene that is listed. An unlisted
  // draft has only its badge, which runs the same action.
  if (!QueltSceneApproval::CanRequest(state) ||
      QueltSceneVisibility::OfScene(scene) != QueltSceneVisibility::SceneListed)
    return;
  constexpr char32_t Glyph = 0xE163;  // keeps the place of the picture
  QueltButton& send = Factory::Button(*cover, std::string(SendName), "approval.send", ButtonVariant::Secondary,
                                      ControlSize::Small, Glyph);
  send.ShowPicture("send");
  Corner(*send.node().Get<Box>(), {1, 0});
  send.node().Get<ContentFitter>()->SetHeight(ContentFitter::Preferred);  // as high as a finger needs it
  send.clicked.Listen(open);
  QueltTooltipTarget::Explain(&send, "approval.send.tip");
}

void QueltApprovalCards::OwnSpace(Box* cover, const SimpleTP& space) {
  Clear(cover);
  const bool unlisted = QueltSceneVisibility::OfSpace(space) == QueltSceneVisibility::Unlisted;
  // For a space that isn't unlisted, a missing count leaves nothing to say, so it gets no badge.
  // An unlisted one needs no count.
  if (!cover || (!unlisted && !space.ApprovedScenes)) return;
  // The order matters: the count may be missing when the space is unlisted, and is surely there
  // otherwise. A listed space with 0 approved scenes reads as not listed, one with 3 as listed.
  if (unlisted || *space.ApprovedScenes < 1) {
    Place(*cover, BadgeName, {1, 1},
          {QueltLoc::Get("approval.space.notListed"), "visibility_off",
           unlisted ? "visibility.space.unlisted.tip" : "approval.space.notListed.tip"});
  } else {
    Place(*cover, BadgeName, {1, 1},
          {QueltLoc::Get("approval.space.listed"), "check_circle", "approval.space.listed.tip", ColorRole::Success});
  }
}

void QueltApprovalCards::Clear(Box* cover) {
  if (!cover) return;
  Remove(*cover, BadgeName);
  Remove(*cover, SendName);
}

void QueltApprovalCards::SceneVisibility(Box* cover, const TPScene* scene, bool owner) {
  if (!cover) return;
  Remove(*cover, VisibilityName);
  // Without a scene the call only takes the old badge away.
  if (!scene) return;
  std::optional<Badge> badge;
  if (owner)
    badge = ForOwner(*scene);
  else if (QueltSceneVisibility::SceneAsks(*scene))
    badge = Badge{QueltLoc::Get("visibility.protected"), "lock", "visibility.locked.tip"};
  if (badge) Place(*cover, VisibilityName, {0, 0}, *badge);
}

}  // namespace Quelt::Approval
