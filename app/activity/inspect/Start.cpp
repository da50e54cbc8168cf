#include "app/activity/inspect/InspectBlocks.h"
#include "app/activity/inspect/InspectTab.h"
#include "app/activity/inspect/QueltInspectCopy.h"
#include "app/activity/inspect/QueltInspectView.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// The thing's own prompt is that of the close look. A card that is read by a prompt stands beside one that is opened by
// a click.
bool AnswersInstead(const QueltInfo& card) {
  const auto* thing = card.node().Get<QueltInspect>();
  if (!thing || (DeviceManager::IsHeadset() && thing->RealGrab())) return false;
  return !thing->OpensByPress() || card.block().Pressed();
}

}  // namespace

void StartActivityInspect(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltInspect>(QueltInspect::Kind);
    InspectTab::Register();
    RegisterInspectBlocks();
  });
  start.AfterFirstScene([] {
    QueltInspect::Boot();
    QueltInfo::answersOtherwise->Add(&AnswersInstead);
    QueltWorldClicks::covered->Add(&QueltInspectView::IsOpen);
    QueltEditPresenter::covered->Add(&QueltInspectView::IsOpen);
    ScreenBusy::With->Add(&QueltInspectView::IsOpen);
  });
}
