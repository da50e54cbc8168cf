/*
 * Turns a plain button into a themed disc with one icon, and later switches that icon between play
 * and pause. The icon's node, found by its fixed name, is also the sign that a button has been
 * dressed: Dress then leaves it alone, and Mark does nothing without it.
 */
#include "app/space/media/QueltMediaButtonSkin.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"

using namespace Quelt::UI;

std::string_view QueltMediaButtonSkin::IconName(std::string_view what) {
  return what == "Listen" ? "play_arrow" : what == "Pause" ? "pause" : what == "View" ? "visibility" : "stop";
}

void QueltMediaButtonSkin::Dress(Button& button, std::string_view what) {
  Node& node = button.node();
  // Without a theme nothing is changed, so the button can still be dressed later.
  if (!QueltThemes::Current() || node.Child(Glyph)) return;
  node.Need<QueltPaper>();  // light, as all that one uses in the room; what moves people on phones is dark
  const QueltTheme* theme = QueltPaper::ThemeAt(node);
  auto pale = [](Color color) {
    color.a = 0.92f;
    return color;
  };
  // Hides the button's older pictures and keeps its disc. It has to come before the icon is made,
  // or it would hide that as well.
  for (Image* image : node.AllBelow<Image>()) {
    if (&image->node() == &node)
      image->SetColor(pale(theme->palette.surface));
    else
      image->SetEnabled(false);
  }
  Vector2 size = node.Need<Box>().rect().size();
  // On a button of 64 units the icon measures 0.56 * 64, about 36.
  Image& icon = QueltIconSprites::Make(node, std::string(Glyph), IconName(what), 0.56f * std::max(size.x, size.y),
                                       pale(theme->palette.textPrimary));
  icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, 0});
  // Seen in a mirror it would point backwards.
  if (node.worldScale().x < 0) icon.node().SetLocalScale({-1, 1, 1});
}

void QueltMediaButtonSkin::Mark(Button& button, bool playing) {
  if (Node* glyph = button.node().Child(Glyph))
    QueltIconSprites::Set(glyph->Get<Image>(), playing ? "pause" : "play_arrow");
}
