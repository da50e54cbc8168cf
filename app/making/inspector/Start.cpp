#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/PlaceTab.h"
#include "app/making/inspector/RolesTab.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// The panel shows the one that was selected last.
RuntimeMadeObject* Chosen() {
  if (!QueltEditPresenter::IsEditing()) return nullptr;
  const auto& selected = QueltEditPresenter::Instance->Session().Selections();
  auto* leading = selected.empty() ? nullptr : dynamic_cast<QueltEditTarget*>(selected.back().Get());
  return leading ? &leading->element() : nullptr;
}

void JoinEditing() {
  *QueltInspectorTabs::chosen = &Chosen;
  *QueltInspectorTabs::letGo = Action<>([] {
    if (QueltEditPresenter::Instance) QueltEditPresenter::Instance->Session().Deselect();
  });
}

}  // namespace

void StartMakingInspector(Start& start) {
  start.Loaded([] {
    QueltInspectorTabs::Register<PlaceTab>();
    QueltInspectorTabs::Register<RolesTab>();
  });
  start.BeforeFirstScene(JoinEditing);
}
