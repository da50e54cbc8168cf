/*
 * Teaches the handling of one tube in five steps. Begin puts a closed tube on the bench, OnFrame
 * advances when it has been grabbed and then opened, and ReciveEventEtape advances on the reports
 * of mixing and of throwing away. During those last two tasks a large moving model is shown, and
 * shown_ keeps OnFrame from building it twice.
 */
#include "app/worlds/practical/tutorials/SDK_Chimie_TutoTubeEssai.h"

#include "app/worlds/practical/BenchThings.h"
#include "app/worlds/practical/SDK_Chimie_Tubeessai.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"
#include "app/worlds/practical/SDK_ObjectControl.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"

namespace {

// Turns a tube over and back, again and again, as the learner is to do it.
class TubeDemonstration final : public Component {
 public:
  bool throwing = false;
  void OnFrame() override {
    constexpr double Move = 0.9, Rest = 0.5, Long = 2 * (Move + Rest);  // seconds
    const double at = std::fmod(Clock::Time(), Long);
    // One round lasts 2.8 seconds. At 0.45 s the share is 0.5; at 1.2 s it is 1.33, which the
    // clamp holds at 1 as the rest; at 1.85 s it is 0.5 again on the way back; at 2.5 s it is
    // below 0 and rests at 0.
    const double share = at < Move + Rest ? at / Move : 1 - (at - Move - Rest) / Move;
    const float soft = static_cast<float>(std::clamp(share, 0.0, 1.0));
    // The curve 3s² - 2s³ starts and stops gently: a quarter of the time gives about 0.16 of the
    // angle, half of it gives half.
    node().SetLocalRotation(Quaternion::Around(Forward, (throwing ? 140 : 180) * soft * soft * (3 - 2 * soft)));
  }
};

// Only to be looked at.
Node& MakeModel(Node& parent, const char* name) {
  Node& made = *BenchThings::Make(parent, name);
  for (Collider* area : made.AllBelow<Collider>()) DestroyNow(*area);
  // The Poubelle is made here too, so a tube part is optional; an SDK_ObjectControl is required of
  // whatever is made.
  if (auto* tube = made.Get<SDK_Chimie_Tubeessai>()) DestroyNow(*tube);
  DestroyNow(*made.Get<SDK_ObjectControl>());
  return made;
}

}  // namespace

void SDK_Chimie_TutoTubeEssai::Begin() {
  LayOut("");
  Node& tube = PutTube({0.23f, 2.2811f}, 1000);
  tube.Get<SDK_Chimie_Tubeessai>()->isOpen = false;
  // Only noted here: OnFrame changes the step, and a tube that was put down again still counts as
  // taken.
  tube.Get<SDK_ObjectControl>()->onGrabObject.Listen(this, [this](Node&, SDK_ObjectControl::Hand) { taken_ = true; });
  TubeEssai = tube;
  GoTo(1);
}

void SDK_Chimie_TutoTubeEssai::SpawnBouteille() {
  constexpr Vector3 Stands{0.451f, BenchThings::Top, 2.253f};
  Poubelle = BenchThings::Make(node(), "Poubelle");
  Poubelle->SetPosition(Stands);
}

void SDK_Chimie_TutoTubeEssai::OnFrame() {
  if (Etape() == 1 && taken_) GoTo(2);
  const auto* tube = TubeEssai ? TubeEssai->Get<SDK_Chimie_Tubeessai>() : nullptr;
  if (!tube) return;
  if (Etape() == 2 && !tube->IsClose()) GoTo(3);
  // The learner sees how it goes on as soon as the cap is as it has to be.
  if (!shown_ && ((Etape() == 3 && tube->IsClose()) || (Etape() == 4 && !tube->IsClose()))) Demonstrate(Etape() == 4);
}

bool SDK_Chimie_TutoTubeEssai::ReciveEventEtape(Node&, const infoTp::Etape& etape) {
  if (Etape() == 3 && etape.type_etape == infoTp::vortex) {
    EndDemonstration();
    SpawnBouteille();
    GoTo(4);
    return true;
  }
  if (Etape() == 4 && etape.type_etape == infoTp::Jetter) {
    EndDemonstration();
    GoTo(5);
    return true;
  }
  return false;
}

// Large, beside the board, where neither map nor tools cover it.
void SDK_Chimie_TutoTubeEssai::Demonstrate(bool throwing) {
  constexpr float Scale = 4;
  Node& stage = node().AddChild("Demonstration");
  stage.SetLocalPose({-0.68f, 1.5f, 2.7f}, {}, One * Scale);
  Node& turned = stage.AddChild("Turned");
  Node& tube = MakeModel(turned, "eppendorf20");
  tube.SetLocalPosition(Up * -0.03f);  // about its middle
  tube.children()[0]->SetActive(!throwing);
  tube.children()[1]->SetActive(throwing);
  auto& liquid = *tube.Below<SDK_Chimie_Wobble>();
  liquid.AddLiquide(throwing ? 0 : 1000);
  liquid.SetColor(AskCarateristique(Solution));
  turned.Add<TubeDemonstration>().throwing = throwing;
  if (throwing) MakeModel(stage, "Poubelle").SetLocalPose({-0.03f, -0.14f, 0}, {}, One * 0.5f);
  shown_ = stage;
}

// Clearing shown_ lets OnFrame build the model of the next step, so this has to happen between
// step 3 and step 4.
void SDK_Chimie_TutoTubeEssai::EndDemonstration() {
  if (shown_) Destroy(*shown_);
  shown_ = nullptr;
}
