/*
 * Ties the cards of lab objects to the rest of the program as it starts. Each object that wakes up
 * gets a `LabInput`, which later marks it as something used by a click. The other parts get small
 * questions to ask, and most of these look up at that moment whether a card is showing, so no
 * state is kept here.
 */
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabCloseUp.h"
#include "app/lab/card/LabInput.h"
#include "app/lab/core/LabObject.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/room/QueltOnePanel.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

void StartLabCard(Start& start) {
  start.Loaded(&LabCloseUp::Boot);
  start.Loaded(
      [] { LabObject::Woken->Listen(Action<LabObject&>([](LabObject& lab) { lab.node().Need<LabInput>(); })); });
  start.Loaded([] {
    const auto coversRoom = [] { return DeviceManager::IsMobile() && LabCard::Showing(); };
    QueltOnePanel::Add({"LabCard", coversRoom, Action<>(&LabCard::CloseCard)});
  });
  start.AfterFirstScene([] {
    Quelt::UI::FaintFrame::HasEye->Add([] { return LabCard::Showing() != nullptr; });
    PCPlayerUiManager::StandsStill->Add([] { return LabCard::Showing() != nullptr; });
    QueltFlatGrab::UsedByClick->Add([](const Node& thing) { return thing.Get<LabInput>() != nullptr; });
    QueltFlatGrab::HandsBusy->Add([] { return LabCard::Showing() != nullptr; });
    // With a headset, an open card doesn't count as being elsewhere.
    InteractableFocus::Elsewhere->Add([] { return !DeviceManager::IsHeadset() && LabCard::Showing(); });
  });
}
