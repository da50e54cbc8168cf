/*
 * Turns the way a held tube is tilted into actions. Closed, it counts swings over and back until
 * they make a mix; open, it empties the tube over the bin or spills it elsewhere. Mixing and
 * binning are reported to the protocol, whose answer decides whether binned liquid goes, while a
 * spill asks nobody. Whether the cap is on isn't stored apart: it is read from which child is
 * active.
 */
#include "app/worlds/practical/SDK_Chimie_Tubeessai.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"
#include "app/worlds/practical/SDK_ObjectControl.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

using Quelt::UI::QueltLoc;

void SDK_Chimie_Tubeessai::OnStart() {
  ShowCap(!isOpen);
  node().Get<SDK_ObjectControl>()->Used.Listen(this, &SDK_Chimie_Tubeessai::OuvrirOuFermerBouchon);
}

// The first child is how it looks closed, the second how it looks open.
void SDK_Chimie_Tubeessai::ShowCap(bool closed) {
  node().children()[0]->SetActive(closed);
  node().children()[1]->SetActive(!closed);
}

bool SDK_Chimie_Tubeessai::IsClose() const { return node().children()[0]->active(); }

SDK_Chimie_Wobble& SDK_Chimie_Tubeessai::Liquid() const { return *node().Below<SDK_Chimie_Wobble>(); }

float SDK_Chimie_Tubeessai::Tilt() const {
  // The height of the turned up vector is the cosine of the tilt: -0.5 gives 120 degrees. Rounding
  // can push it just past 1, where acos has no result, hence the clamp.
  return std::acos(std::clamp((node().rotation() * Up).y, -1.0f, 1.0f)) * ToDegrees;
}

void SDK_Chimie_Tubeessai::OnFrame() {
  if (node().Get<SDK_ObjectControl>()->HeldBy() == SDK_ObjectControl::None) {
    turns_ = 0;
    return;
  }
  if (IsClose())
    GestionEventMix();
  else
    GestionEventJette();
}

void SDK_Chimie_Tubeessai::GestionEventMix() {
  constexpr int Mixed = 4;
  const double now = Clock::Time();
  if (turns_ > 0 && now >= turnUntil_) turns_ = 0;
  const bool over = turns_ % 2 == 0;  // what comes next
  // An even count waits for more than 130 degrees, an odd one for less than 50. The gap between
  // keeps a tube that trembles at one angle from counting again and again. Each turn gets its own
  // three seconds from the one before.
  if (over ? Tilt() <= UpsideDown : Tilt() >= Upright) return;
  turnUntil_ = now + MoveWithin;
  if (++turns_ < Mixed) return;
  turns_ = 0;
  infoTp::Etape report;
  report.type_etape = infoTp::vortex;
  report.setUpNom(Liquid().Get_name(), Liquid().Get_name(), "");
  SDK_Chimie_Protocol::Report(node(), report);
}

bool SDK_Chimie_Tubeessai::OverBin() const {
  constexpr float Below = 0.6f;
  Physics::Hit hits[16];
  const size_t count = Physics::CastAll({node().position(), -Up}, hits, Below);
  // Any hit will do, not just the nearest, so something lying between the tube and the bin doesn't
  // hide it.
  return std::ranges::any_of(std::span(hits, count), [](const Physics::Hit& hit) {
    const auto* thing = hit.collider->node().Above<SDK_ObjectControl>();
    return thing && thing->node().tag == "Poubelle";
  });
}

void SDK_Chimie_Tubeessai::GestionEventJette() {
  constexpr double Between = 0.5;
  // Opening the cap halfway through a mix loses the turns made so far.
  turns_ = 0;
  if (Clock::Time() < throwAgain_ || Tilt() <= Pours || !Liquid().Hasliquide()) return;
  if (!OverBin()) {
    // Taking all of it makes Hasliquide false, so the notice comes once and not on every frame
    // that the tube stays tilted.
    Liquid().RemoveLiquide(Liquid().Getliquide());
    return Quelt::UI::PlayNotice::ShowAction(QueltLoc::Get("practical.spilled"), "warning",
                                             QueltLoc::Get("practical.reset"), Action<>([] {
                                               if (SDK_Chimie_Main* main = SDK_Chimie_Main::Instance.Get())
                                                 main->ResetPos();
                                             }));
  }
  // When the protocol refuses, the liquid stays and the tube is still tilted; the pause keeps the
  // report from repeating every frame.
  throwAgain_ = Clock::Time() + Between;
  infoTp::Etape report;
  report.type_etape = infoTp::Jetter;
  report.setUpNom(Liquid().Get_name(), Liquid().Get_name(), "");
  // A liquid that mustn't be thrown away yet stays.
  if (SDK_Chimie_Protocol::Report(node(), report)) Liquid().RemoveLiquide(Liquid().Getliquide());
}
