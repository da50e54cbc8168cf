/*
 * Builds the protective wear and keeps hot glass out of bare hands. Fill and Wear are the builder
 * and the action of each kind. BurnsMe is the one test behind both rules: Check makes a hand let
 * go of glass that grew hot, and Refuses stops somebody from taking it.
 */
#include "app/lab/devices/LabSafety.h"

#include "app/interface/notices/PlayNotice.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/devices/InstrumentPlan.h"
#include "app/lab/glass/LabContainer.h"
#include "app/space/carrying/CarryRules.h"
#include "app/space/carrying/HeadsetGrab.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/physics/Collider.h"

namespace Quelt::Interactables {

namespace {

// Exactly 50 °C doesn't burn yet. With the safety setting off, while LabEdit has an owner, or with
// tongs, nothing does.
bool BurnsMe(const LabContainer& glass) {
  return glass.Temperature() > LabSafety::Hot && LabScene::Settings().safety && !LabEdit::Owner() &&
         !LabWear::Wears(LabWear::Tongs);
}

void Warn() { UI::PlayNotice::ShowKey("lab.toast.hot", UI::ToastKind::Warning); }

// Warns of things that have become hot in somebody's hand.
void Check() {
  for (const LabContainer* glass : LabContainer::Present()) {
    if (!BurnsMe(*glass)) continue;
    const bool carried = QueltFlatGrab::Held() == &glass->node();
    if (carried) QueltFlatGrab::Instance->Drop();
    // The warning needs a real release; otherwise it would come up at each tick for hot glass that
    // nobody holds.
    if (carried || HeadsetGrab::Release(glass->node())) Warn();
  }
}

bool Refuses(const Node& thing) {
  const auto* glass = thing.Get<LabContainer>();
  if (!glass || !BurnsMe(*glass)) return false;
  Warn();
  return true;
}

struct Thing {
  const char *kind, *drawn;
  Vector3 size;  // metres
};

// The index is a template argument, so that each kind gets a plain function to register.
template <int which>
void Fill(Node& root) {
  static constexpr Thing Things[]{{"holder", "tongs", {0.05f, 0.02f, 0.22f}},
                                  {"goggles", "goggles", {0.17f, 0.08f, 0.14f}},
                                  {"coat", "coat stand", {0.5f, 1.72f, 0.34f}},
                                  {"gloves", "gloves", {0.23f, 0.12f, 0.12f}}};
  const Thing& thing = Things[which];
  InstrumentPlan().Hang(root, thing.drawn);
  // The box is raised by half its height to stand on the root's origin: the coat stand's centre is
  // at 0.86 m.
  root.Add<Collider>([&](Collider& box) { box.SetBox({0, thing.size.y / 2, 0}, thing.size); });
}

template <char letter>
void Wear(LabObject& lab) {
  LabWear::Toggle(letter);
  (*LabEvents::Used)(lab);
}

}  // namespace

void LabSafety::Build() {
  LabKinds::Build("holder", &Fill<0>);
  LabKinds::Build("goggles", &Fill<1>);
  LabKinds::Build("coat", &Fill<2>);
  LabKinds::Build("gloves", &Fill<3>);
  LabKinds::Run("holder", "hold", &Wear<LabWear::Tongs>);
  LabKinds::Run("goggles", "wear", &Wear<LabWear::Goggles>);
  LabKinds::Run("coat", "wear", &Wear<LabWear::Coat>);
  LabKinds::Run("gloves", "wear", &Wear<LabWear::Gloves>);
}

void LabSafety::Boot() {
  LabRunner::Ticks->Listen(&Check);
  CarryRules::Refuses->Add(&Refuses);
}

}  // namespace Quelt::Interactables
