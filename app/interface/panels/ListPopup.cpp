/*
 * Builds and places the parts of a list that opens at a field. The caller adds a hidden layer,
 * then the panel and perhaps the search, measures the field with `AreaOf`, hands that to `Place`,
 * and shows everything with `HoldFocus`. Areas count from the lower left corner of the layer,
 * while the panel is positioned from the upper left, so `Place` turns y round.
 */
#include "app/interface/panels/ListPopup.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LeadingField.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

Node& ListPopup::AddLayer(::Canvas& canvas, std::string name) {
  Node& layer = canvas.Root().node().AddHiddenChild(std::move(name));
  layer.Add<Box>().Fill();
  UI::QueltFingerSize::On(layer.Add<::Canvas>());
  layer.Add<PointerTester>();
  return layer;
}

// The gap is part of the distance that is asked for and is taken off again, which leaves the
// height of the field alone.
float ListPopup::SearchHeight(const Node& layer) { return UI::QueltFingerSize::Apart(layer, 44 + Gap) - Gap; }

Box& ListPopup::AddPanel(Node& layer, const Action<>& close) {
  Box& blocker = Factory::Rect(layer, "Blocker");
  Factory::Stretch(blocker);
  // Invisible, but an image is there for presses beside the panel to land on. It is added before
  // the panel and so lies below it.
  blocker.node().Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  blocker.node().Add<UI::QueltBackdropDismiss>().dismissed.Listen(close);
  Box& panel = Factory::Rect(layer, "Panel");
  panel.SetAnchors({0, 1}).SetPivot({0, 1});
  UI::AddCardBack(panel.node(), ColorRole::SurfaceRaised, 12, UI::QueltLift::Menu);
  return panel;
}

TextField& ListPopup::AddSearch(Box& panel, std::string_view key) {
  UI::QueltFieldRefs search = Factory::Field(panel.node(), "Search", "", key);
  search.root.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1});
  const float height = SearchHeight(panel.node());
  // Measured from the upper edge of the panel: with a height of 44, the field reaches from -52 to
  // -8.
  search.root.SetOffsetMin({Pad, -Pad - height}).SetOffsetMax({-Pad, -Pad});
  search.root.node().Child("Label")->SetActive(false);
  ShowItSearches(search.input);
  Factory::Size(search.input, -1, height);
  return search.input;
}

void ListPopup::HoldFocus(Node& layer, const Action<>& close, const Ref<TextField>& search) {
  const bool types = search && DeviceManager::IsDesktop();  // elsewhere, a keyboard would cover the list
  layer.Add<UI::QueltHoldsFocus>([&](UI::QueltHoldsFocus& holds) {
    holds.escape = close;
    if (types) holds.first = search.Get();
  });
  // The layer is shown after its focus holder has been filled in, and typing starts after that, as
  // a hidden field can't take it.
  layer.SetActive(true);
  if (types) search->StartTyping();
}

Rect ListPopup::AreaOf(const Box& field, const Box& layer) {
  const Matrix4 toLayer = layer.node().world().Inverse();
  const auto corners = field.Corners();
  const Vector3 low = toLayer.Point(corners[0]), high = toLayer.Point(corners[2]);
  // The origin of this rect depends on the pivot of the layer; subtracting it makes the result
  // count from the corner.
  const Rect all = layer.rect();
  return {low.x - all.x, low.y - all.y, high.x - low.x, high.y - low.y};
}

void ListPopup::Place(Box& panel, const Rect& field, Vector2 wanted, float width) {
  constexpr float Enough = 320, Least = 200;
  const Rect all = panel.node().parent()->Need<Box>().rect();
  const float below = field.y - Gap - Margin, above = all.height - field.top() - Gap - Margin;
  // Below wins as soon as 320, or the wanted height if that is less, fits there. In a layer of
  // 1000 with a field from 300 to 344 and 500 wanted, 287 is left below and 643 above, so the list
  // opens above.
  const bool under = below >= std::min(wanted.y, Enough) || below >= above;
  const Vector2 size{wanted.x, std::min(wanted.y, std::max(under ? below : above, Least))};
  const float x = std::clamp(field.x, Margin, std::max(all.width - width - Margin, Margin));
  const float y = all.height - (under ? field.y - Gap : field.top() + Gap + size.y);
  // A list that keeps its least height of 200 in too little room is pushed back into the layer
  // here. The inner `max` keeps the upper limit from falling under the lower one, which
  // `std::clamp` doesn't allow.
  panel.SetAnchoredPosition({x, -std::clamp(y, Margin, std::max(all.height - size.y - Margin, Margin))});
  panel.SetSize(size);
}

}  // namespace Quelt::Creator
