/*
 * Show looks for the badge by its name below the cover, builds it when it is first needed, and
 * then only changes its number. A count that is missing, zero or negative hides the badge but
 * keeps it for the next time.
 */
#include "app/interface/cards/QueltPeopleBadge.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

namespace {

Node& Build(Box& cover) {
  using Factory = QueltUIFactory;
  constexpr float Height = QueltPeopleBadge::Height, Inset = QueltPeopleBadge::Inset;
  Box& badge = Factory::Rect(cover, std::string(QueltPeopleBadge::ObjectName));
  // The width of 60 is only a start; the fitter below makes the badge as wide as its dot, icon and
  // number.
  badge.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({60, Height}).SetAnchoredPosition({Inset, -Inset});
  Factory::Size(badge).SetIgnored(true);
  auto shape = [](Node& node, int radius, const Color& color) {
    Image& image = node.Add<Image>([](Image& made) { made.pointerTarget = false; });
    image.SetSprite(QueltSprites::Rounded(radius)).SetMode(Image::Mode::Sliced).SetColor(color);
  };
  // Half of the height of 26, which makes the ends round. The dot does the same with 4 of 8 and
  // becomes a circle.
  shape(badge, 13, {0.03f, 0.05f, 0.07f, 0.78f});
  Factory::Row(badge, 5, {9, 10, 0, 0});
  badge.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);

  QueltTheme* theme = QueltThemes::Current();
  Node& live = Factory::Rect(badge, "Live");
  shape(live, 4, theme ? theme->palette.success : Color{0.2f, 0.83f, 0.6f, 1});
  Factory::Size(live, 8, 8);
  Factory::Size(QueltIconSprites::Make(badge, "Icon", "person", 16, {1, 1, 1, 1}).node(), 16, 16);
  Label& count = Factory::Text(badge, "Count", TextRole::Label, "", "", Align::MiddleLeft);
  // Otherwise the theme would paint over the white, which has to stand out from the dark ground.
  count.node().Get<QueltThemedText>()->manageColor = false;
  count.SetWrap(false).SetEvenDigits(true).SetColor({1, 1, 1, 1});
  if (theme && theme->typography.semiBold) count.SetFont(*theme->typography.semiBold);
  return badge;
}

}  // namespace

void QueltPeopleBadge::Show(Box* cover, std::optional<int> count) {
  if (!cover) return;
  Node* badge = cover->node().Child(ObjectName);
  if (count.value_or(0) <= 0) {
    if (badge) badge->SetActive(false);
    return;
  }
  if (!badge) badge = &Build(*cover);
  // Moved to the end at each call, so that pictures added to the cover since then don't hide it.
  badge->SetIndex(INT32_MAX);
  // 99 is still written out; from 100 on it says "99+", which keeps the badge short.
  badge->Child("Count")->Get<Label>()->SetText(*count < 100 ? std::to_string(*count) : "99+");
  badge->SetActive(true);
}

}  // namespace Quelt::UI
