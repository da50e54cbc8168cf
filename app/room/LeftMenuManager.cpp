#include "app/room/LeftMenuManager.h"

#include "app/interface/widgets/QueltButton.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/room/InteractionsManager.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

LeftMenuManager& LeftMenuManager::Build(Node& screen) {
  constexpr float Side = 22, Top = 100;
  constexpr char32_t WaveGlyph = 0xE766, CloserGlyph = 0xE145, FurtherGlyph = 0xE15B;
  Image& rail = Factory::Panel(screen, "LeftMenu", ColorRole::Surface, 16);
  rail.node().Get<QueltThemedImage>()->opacity = 0.92f;
  rail.box().SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({Side, -Top}).SetSize({56, 56});
  Factory::Outline(rail.node(), "Edge", ColorRole::Border, 16).node().Need<LayoutSize>().SetIgnored(true);
  Factory::Column(rail.node(), 6, {6, 6, 6, 6}, Align::UpperCenter);
  rail.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  LeftMenuManager& menu = rail.node().Add<LeftMenuManager>();
  auto button = [&](std::string name, char32_t glyph, std::string_view tip, void (LeftMenuManager::*press)()) {
    Factory::IconButton(rail.node(), std::move(name), glyph, tip).clicked.Listen(&menu, press);
  };
  button("Animations", WaveGlyph, "scene.reactions.tip", &LeftMenuManager::OnClickAnimations);
  Factory::Size(Factory::Divider(rail.node()).node(), 28, 1);
  button("ZoomIn", CloserGlyph, "scene.zoomIn.tip", &LeftMenuManager::OnClickZoomIn);
  button("ZoomOut", FurtherGlyph, "scene.zoomOut.tip", &LeftMenuManager::OnClickZoomOut);
  return menu;
}

void LeftMenuManager::OnClickZoomIn() {
  if (auto* controls = PCPlayerUiManager::Instance.Get()) controls->setZoomValue(true);
}

void LeftMenuManager::OnClickZoomOut() {
  if (auto* controls = PCPlayerUiManager::Instance.Get()) controls->setZoomValue(false);
}

void LeftMenuManager::OnClickAnimations() {
  if (InteractionsManager* mine = InteractionsManager::Mine()) mine->setInverseActiveStatus();
}
