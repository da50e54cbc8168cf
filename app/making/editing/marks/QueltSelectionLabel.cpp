#include "app/making/editing/marks/QueltSelectionLabel.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/DeviceManager.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

QueltSelectionLabel& QueltSelectionLabel::Build(Node& screen) {
  QueltSelectionLabel& label = screen.Add<QueltSelectionLabel>();
  const float top = DeviceManager::IsMobile() ? 8 : 28;  // in line with the bars
  Image& plate = Factory::Panel(screen, "SelectionLabel", ColorRole::SurfaceRaised, 16);
  plate.pointerTarget = false;
  plate.box().SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, -top}).SetSize({100, 56});
  Factory::Size(Factory::Outline(plate, "Edge", ColorRole::BorderStrong, 16)).SetIgnored(true);
  Factory::Row(plate, 12, {18, 22, 14, 14}, Align::MiddleCenter);
  plate.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
  Image& marker = Factory::Panel(plate, "Marker", ColorRole::Accent, 3);
  marker.pointerTarget = false;
  Factory::Size(marker, 5, 26, 0, 0);
  Label& words = Factory::Text(plate, "Words", TextRole::Subheading, "", "", Align::MiddleLeft);
  words.SetWrap(false).SetTags(false);
  words.pointerTarget = false;
  label.plate_ = plate.node();
  label.words_ = words;
  label.Hide();
  return label;
}

void QueltSelectionLabel::Show(std::string_view name, size_t count) {
  const int others = static_cast<int>(count) - 1;
  std::string said(name);
  if (others > 0) said = QueltLoc::Plural("edit.selection.named_count", others, {said, others});
  if (words_->text() != said) words_->SetText(said);
  plate_->SetActive(true);
}
