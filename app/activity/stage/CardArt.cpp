// How title cards look.
#include "app/activity/stage/PresentStage.h"
#include "app/activity/stage/StageWords.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr Color White{1, 1, 1, 1}, Gold{1, 0.82f, 0.4f, 1};

void Dim(Node& root, Color colour) {
  Image& dim = Factory::Rect(root, "Dim").node().Add<Image>();
  dim.pointerTarget = false;
  dim.SetColor(colour);
  dim.box().Fill();
}

// A soft dark band behind the words, from side to side: what stands written in the room there would be read along with
// them.
void Shade(Node& column) {
  constexpr float Beside = 900, Above = 260, Soft = 0.2f;  // units, and how sharp its edge is
  Image& shade = Factory::Rect(column, "Shade").node().Add<Image>();
  shade.pointerTarget = false;
  shade.SetSprite(UI::QueltSprites::Shadow(8, 48, 48, 48)).SetMode(Image::Mode::Sliced).SetMultiplier(Soft);
  shade.SetColor({0, 0, 0, 0.75f});
  CreatorUI::Loose(shade);
  // Negative insets push the band out past the column: 900 units on either side and 260 above and
  // below, so it grows with the words.
  shade.box().Fill(-Beside, -Above, -Beside, -Above);
}

Image& Bar(Node& parent, const char* name, Color colour, float width, float height) {
  Image& bar = Factory::Rect(parent, name).node().Add<Image>();
  bar.pointerTarget = false;
  bar.SetColor(colour);
  Factory::Size(bar, width, height);
  return bar;
}

// A little above the middle of the screen, where the head of who plays would be behind the last line. Never closer than
// `Side` to the screen's sides.
Node& MiddleColumn(Node& root, float width, float spacing) {
  constexpr float Side = 80, Height = 0.57f;
  const float screen = root.Get<Box>()->width();
  Box& column = Factory::Rect(root, "Column");
  // On a screen 1000 wide a column that asks for 1300 gets 840, which leaves 80 on either side. A
  // root that has no width yet gives the full width asked for, as subtracting the sides would make
  // it negative.
  column.SetAnchors({0.5f, Height}).SetSize(0, screen > 0 ? std::min(width, screen - 2 * Side) : width);
  Factory::Column(column, spacing, {}, Align::MiddleCenter).SetExpand(false, false);
  // Only the width is fixed. The height follows the words, so long titles wrap and the column
  // grows around its anchor.
  column.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  Shade(column);
  return column.node();
}

void Add(Node& column, const char* name, const LocText& words, const StageWords::Look& look) {
  // Empty words make no label at all, because an empty one would still take a place and its
  // spacing in the column. Titles don't go through here and always get their label.
  if (std::string text = words.Get(); !text.empty()) StageWords::Add(column, name, text, look);
}

void LowerThird(Node& root, const CardDef& card) {
  constexpr float High = 290, HighNarrow = 130, HighWorn = 180;  // there, subtitles are below it
  // A narrow view that isn't a phone lowers the panel to 130. Phones keep 290 however narrow they
  // are, and a headset takes 180 before this is even asked.
  const bool low = !DeviceManager::IsMobile() && root.Get<Box>()->width() < UI::QueltUiScale::Narrow;
  Image& panel = Factory::Rect(root, "Panel").node().Add<Image>();
  panel.pointerTarget = false;
  panel.SetSprite(UI::QueltSprites::Rounded(12)).SetMode(Image::Mode::Sliced).SetColor({0.04f, 0.06f, 0.09f, 0.82f});
  // Anchor and pivot are both the lower left corner, so the panel grows to the right and upwards
  // with its words and its lower edge stays put.
  panel.box().SetAnchors({0, 0}).SetPivot({0, 0}).SetAnchoredPosition(
      {UI::ScreenPlaces::BesideRail(), DeviceManager::IsHeadset() ? HighWorn
                                       : low                      ? HighNarrow
                                                                  : High});
  // The row stretches its children in height but not in width. That is why the accent bar below
  // can leave its height open with -1 and still be as tall as the words beside it.
  Factory::Row(panel, 24, {0, 36, 0, 0}, Align::MiddleLeft).SetExpand(false, true);
  panel.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Bar(panel, "Accent", Gold, 8, -1);
  Node& column = Factory::Rect(panel, "Column").node();
  Factory::Column(column, 4, {0, 0, 18, 20}, Align::MiddleLeft);
  constexpr AlignX Left = AlignX::Left;
  Add(column, "Over", card.over,
      {.size = 18, .colour = Gold, .bold = true, .upper = true, .spacing = 10, .wraps = false, .align = Left});
  StageWords::Add(column, "Title", card.title.Get(), {.size = 40, .bold = true, .wraps = false, .align = Left});
  Add(column, "Sub", card.sub, {.size = 24, .colour = White.WithAlpha(0.8f), .wraps = false, .align = Left});
}

// Above the heads, so that one sees who has made it, and what they have reached.
void OverBrightRoom(Node& root, const CardDef& card) {
  constexpr float Height = 0.8f;
  constexpr Color Paper{1, 0.976f, 0.933f, 0.96f}, Sun{0.984f, 0.749f, 0.141f, 1};
  Image& sheet = Factory::Rect(root, "Sheet").node().Add<Image>();
  sheet.pointerTarget = false;
  sheet.SetSprite(UI::QueltSprites::Rounded(28)).SetMode(Image::Mode::Sliced).SetColor(Paper);
  sheet.box().SetAnchors({0.5f, Height});
  Factory::Column(sheet, 12, {56, 56, 26, 30}, Align::MiddleCenter).SetExpand(false, false);
  // The sheet takes both sizes from its words. None of them wraps, so a long title makes the sheet
  // wider rather than higher.
  sheet.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  StageWords::Add(sheet, "Title", card.title.Get(),
                  {.size = 64, .colour = SaidLine::Ink, .bold = true, .wraps = false});
  Bar(sheet, "Rule", Sun, 120, 6);
  Add(sheet.node(), "Sub", card.sub, {.size = 28, .colour = SaidLine::Ink, .wraps = false});
}

}  // namespace

void PresentStage::Art(Node& root, const CardDef& card) {
  // Brightness is asked before the style, so a bright card looks the same whatever style it has,
  // and the room behind it isn't dimmed.
  if (card.bright) return OverBrightRoom(root, card);
  if (card.style == CardDef::Lower) return LowerThird(root, card);
  if (card.style == CardDef::Centre) {
    Dim(root, {0.02f, 0.03f, 0.05f, 0.78f});
    Node& column = MiddleColumn(root, 1300, 16);
    StageWords::Add(column, "Title", card.title.Get(), {.size = 64});
    // This style has one small line only. The line meant for above the title moves below it when
    // there is no other, and is left out when both are given.
    Add(column, "Sub", card.sub.IsEmpty() ? card.over : card.sub,
        {.size = 28, .colour = White.WithAlpha(0.8f), .italic = true});
    return;
  }
  // Chapter cards end up here, and so does a card whose style is none of the known ones.
  Dim(root, {0, 0, 0, 0.68f});
  Node& column = MiddleColumn(root, 1400, 14);
  Add(column, "Over", card.over, {.size = 24, .colour = Gold, .bold = true, .upper = true, .spacing = 18});
  StageWords::Add(column, "Title", card.title.Get(), {.size = 76, .bold = true});
  Bar(column, "Rule", White.WithAlpha(0.55f), 120, 3);
  Add(column, "Sub", card.sub, {.size = 30, .colour = White.WithAlpha(0.85f)});
}

}  // namespace Quelt::Creator
