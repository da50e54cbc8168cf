#include "app/room/LeftMenuManager.h"

#include "app/interface/widgets/QueltButton.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/QueltPointerMode.h"
#include "app/room/InteractionsManager.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

LeftMenuManager& LeftMenuManager::Build(Node& rail) {
  constexpr char32_t WaveGlyph = 0xE766, CloserGlyph = 0xE145, FurtherGlyph = 0xE15B;
  LeftMenuManager& menu = rail.Add<LeftMenuManager>();
  auto button = [&](std::string name, char32_t glyph, std::string_view tip, void (LeftMenuManager::*press)()) {
    Factory::IconButton(rail, std::move(name), glyph, tip).clicked.Listen(&menu, press);
  };
  button("Animations", WaveGlyph, "scene.reactions.tip", &LeftMenuManager::OnClickAnimations);
  Factory::Size(Factory::Divider(rail).node(), 28, 1);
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

void LeftMenuManager::OnFrame() {
  const bool editing = QueltPointerMode::IsEditing();
  if (std::exchange(editing_, editing) == editing) return;
  for (const char* name : {"Animations", "Divider", "ZoomIn", "ZoomOut", "SwitchCamera"}) {
    if (Node* button = node().Child(name)) button->SetActive(!editing);
  }
}
