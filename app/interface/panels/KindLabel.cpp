/*
 * Makes a pill with translated words in two looks. `Build` does the common part; the callers
 * choose colours and place, a faint tint of the text colour of the paper in a row, and nearly
 * opaque white on a picture.
 */
#include "app/interface/panels/KindLabel.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"

namespace Quelt::Creator {

namespace {

Box& Build(Node& parent, std::string_view key, Color fill, Color ink) {
  Box& pill = CreatorUI::Pill(parent, "", fill, ink);
  pill.node().Get<ContentFitter>()->SetHeight(ContentFitter::Preferred);
  UI::LocalizedText::Say(pill.node().Below<::Label>(), key);
  return pill;
}

}  // namespace

void KindLabel::InRow(Node& row, std::string_view key) {
  const Color ink = UI::QueltPaper::At(row, ColorRole::TextSecondary);
  Build(row, key, ink.WithAlpha(0.14f), ink);
}

Box& KindLabel::OnPicture(Node& picture, std::string_view key) {
  Box& pill = Build(picture, key, {1, 1, 1, 0.85f}, LitStage::Ink);
  // Anchor and pivot are both the upper left corner, and y points up, so this is 8 to the right
  // and 8 down.
  pill.SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({8, -8});
  return pill;
}

}  // namespace Quelt::Creator
