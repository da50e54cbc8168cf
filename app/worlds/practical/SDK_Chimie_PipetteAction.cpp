/*
 * Lets a pipette be set, fitted with a tip, filled and emptied. In each frame in which it is held,
 * it looks for the nearest thing at the end of the tip and deals with it once per dip. Meeting a
 * vessel moves no liquid by itself: it reports what the learner is attempting, and the two apply
 * methods do the moving. They work only during that report, while the vessel is remembered. A
 * saved copy of the tip's contents allows a step to be taken back.
 */
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"

#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/worlds/practical/BenchThings.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/SDK_Chimie_Tubeessai.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"
#include "app/worlds/practical/SDK_ObjectControl.h"
#include "engine/input/Controllers.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

using infoTp::Etape;

// A colour other than "Gris" and "Jaune" gets the blue range.
const SDK_Chimie_PipetteAction::Range& SDK_Chimie_PipetteAction::RangeOf(std::string_view colour) {
  static constexpr Range Grey{0.5f, 10, 0.01f, 1}, Yellow{20, 200, 1, 50}, Blue{100, 1000, 1, 100};
  return colour == "Gris" ? Grey : colour == "Jaune" ? Yellow : Blue;
}

// The colour has to be set before this runs, since it decides the smallest volume.
void SDK_Chimie_PipetteAction::OnStart() { SetCapacity(RangeOf(ColorPipette).least); }

// ---- the volume

void SDK_Chimie_PipetteAction::SetCapacity(float microlitres) {
  const Range& range = RangeOf(ColorPipette);
  // Rounding to two places keeps many small steps of 0.01 from drifting apart from what the scale
  // shows.
  capacity_ = std::clamp(static_cast<float>(Numbers::Round(microlitres, 2)), range.least, range.most);
  if (scale) scale->SetText(Shown());
}

std::string SDK_Chimie_PipetteAction::Shown() const { return Quelt::UI::QueltNumbers::Say(capacity_) + " µl"; }

void SDK_Chimie_PipetteAction::Change(float value) {
  constexpr double Between = 0.5, AtRound = 0.8;  // seconds between single steps, and of rest
  constexpr float StepsASecond = 60;
  // Letting go clears the wait and the leftover fraction, so the next push acts at once.
  if (value == 0) nextStep_ = part_ = 0;
  // The volume can't be changed while there is liquid in the tip.
  if (value == 0 || HasLiquide() || Clock::Time() < nextStep_) return;
  const Range& range = RangeOf(ColorPipette);
  // Below half a push this is 0 and gives single steps; from half it is 1, and at full push 2,
  // with the sign of the push.
  const int quick = static_cast<int>(2 * value);
  if (quick == 0) {
    nextStep_ = Clock::Time() + Between;
    return SetCapacity(capacity_ + std::copysign(range.fine, value));
  }
  // Counts steps of range.fine. Blue at full push makes 2 * 60 = 120 a second: a frame of 0.01 s
  // gives 1.2, of which 1 is set and 0.2 carried over. Grey stays at 60, however hard the push.
  part_ += static_cast<float>(range.fine < 1 ? std::copysign(1, value) : quick) * StepsASecond * Clock::Delta();
  const float whole = std::trunc(part_), last = capacity_;
  part_ -= whole;
  if (whole == 0) return;
  SetCapacity(capacity_ + whole * range.fine);
  constexpr float Rounding = 0.001f;
  // The next multiple in the direction of the push. Blue at 198 going up aims at 200, and from 200
  // at 300; going down, both aim at 100. Rounding makes 199.9999 count as 200 already, so that it
  // doesn't rest there twice.
  const float next = value > 0 ? (std::floor(last / range.round + Rounding) + 1) * range.round
                               : (std::ceil(last / range.round - Rounding) - 1) * range.round;
  if (value > 0 ? capacity_ < next - Rounding : capacity_ > next + Rounding) return;
  // Goes back to the multiple if the step went past it: 199 + 2 becomes 200, not 201.
  SetCapacity(next);
  nextStep_ = Clock::Time() + AtRound;
}

// The right stick, while a headset's hand holds it. Nobody is to be teleported by that.
void SDK_Chimie_PipetteAction::ReadStick() {
  constexpr float Rest = 0.15f;
  const Vector2 stick = Controller::Of(Hand::Right).stick;
  // Only a push that is more up or down than sideways sets the volume; the rest leaves the stick
  // free for moving.
  const bool sets = std::abs(stick.y) > std::max(Rest, std::abs(stick.x));
  if (sets)
    QueltMoveLock::Hold(this);
  else
    QueltMoveLock::Drop(this);
  Change(sets ? stick.y : 0);
}

// ---- the tip

void SDK_Chimie_PipetteAction::Set_Embout(Node& tip) {
  // Without colliders and control the tip is no longer found by UnderTip, nor can it be picked up
  // apart from the pipette.
  for (Collider* area : tip.AllBelow<Collider>()) Destroy(*area);
  if (auto* control = tip.Get<SDK_ObjectControl>()) Destroy(*control);
  tip.SetParent(&node());
  tip.SetLocalPose(Up * -0.03f, {}, One);
  embout_ = tip;
}

void SDK_Chimie_PipetteAction::Remove_Embout() {
  if (embout_) Destroy(*embout_);
  embout_ = nullptr;
}

// Without a tip the pipette's own position serves, so that it can find a tip to put on.
Vector3 SDK_Chimie_PipetteAction::TipEnd() const { return embout_ ? embout_->position() : node().position(); }

SDK_Chimie_Wobble* SDK_Chimie_PipetteAction::Inside() const {
  return embout_ ? embout_->Below<SDK_Chimie_Wobble>() : nullptr;
}

float SDK_Chimie_PipetteAction::ulAmount() const { return Inside() ? Inside()->Getliquide() : 0; }

std::string SDK_Chimie_PipetteAction::Get_name() const {
  return Inside() ? Inside()->Get_name() : SDK_Chimie_Wobble::Nothing;
}

Node* SDK_Chimie_PipetteAction::UnderTip() const {
  constexpr float Width = 0.012f;  // metres
  Collider* around[16];
  const size_t count = Physics::TouchBall(TipEnd(), Width, around);
  Node* nearest = nullptr;
  float best = 1;
  for (const Collider* one : std::span(around, count)) {
    auto* thing = one->node().Above<SDK_ObjectControl>();
    // Passes over pipettes, this one included, and whatever has no control above it.
    if (!thing || thing->node().Get<SDK_Chimie_PipetteAction>()) continue;
    const Vector3 middle = one->bounds().center(), end = TipEnd();
    // Only the distance sideways counts, so it doesn't matter how deep the tip is in a tall
    // vessel.
    const float away = std::hypot(middle.x - end.x, middle.z - end.z);
    if (away >= best) continue;
    best = away;
    nearest = &thing->node();
  }
  return nearest;
}

void SDK_Chimie_PipetteAction::OnFrame() {
  const auto* hand = node().Get<SDK_ObjectControl>();
  if (!hand || hand->HeldBy() == SDK_ObjectControl::None) {
    in_ = nullptr;
    return QueltMoveLock::Drop(this);
  }
  if (hand->HeldBy() != SDK_ObjectControl::PC) ReadStick();
  Node* thing = UnderTip();
  // Something else on the way counts as nothing there, so it is neither met nor touched.
  if (hand->HeldBy() == SDK_ObjectControl::PC && thing != aims.Get()) thing = nullptr;
  // It draws or gives once, until it has been pulled out again.
  if (in_ && thing != in_.Get()) in_ = nullptr;
  // The pause holds even after the tip has been pulled out, so trembling at the rim doesn't draw
  // and give in quick succession.
  if (thing && !in_ && Clock::Time() >= pauseUntil_) Meet(*thing);
}

// OnFrame no longer runs then, and the lock on moving would otherwise remain.
void SDK_Chimie_PipetteAction::OnDisable() { QueltMoveLock::Drop(this); }

void SDK_Chimie_PipetteAction::Meet(Node& thing) {
  constexpr double Pause = 1;  // seconds
  const bool isTip = thing.tag == "embout";
  if (isTip == Has_Embout()) return;  // liquids need a tip, and one is enough
  in_ = thing;
  if (isTip) {
    // The tip is now part of the pipette, not something to be pulled out of. No pause is set
    // either, so a vessel can follow at once.
    in_ = nullptr;
    Set_Embout(thing);
  } else {
    pauseUntil_ = Clock::Time() + Pause;
    if (thing.tag == "Poubelle")
      ColliderPoubelle();
    else
      Colliderinteverre(thing);
  }
  Touched(thing);
}

// Meet comes here only with a tip on; that tip has to have a wobble below it.
void SDK_Chimie_PipetteAction::ColliderPoubelle() { Inside()->RemoveLiquide(ulAmount()); }

void SDK_Chimie_PipetteAction::Colliderinteverre(Node& vessel) {
  potentialWobble_ = vessel.Below<SDK_Chimie_Wobble>();
  if (!potentialWobble_) return;
  if (auto* tube = vessel.Get<SDK_Chimie_Tubeessai>()) tube->OuvrirBouchon();
  Etape report;
  const std::string& name = potentialWobble_->Get_name();
  report.setUpNom(name, name, Get_name());
  if (HasLiquide()) {
    report.type_etape = vessel.tag == "Extract" ? infoTp::AjoutDansColonne : infoTp::AjoutDansTube;
    report.quantiter = ulAmount();
  } else {
    report.type_etape = infoTp::AjoutDansPipette;
    // What can really be drawn: set to 100 with 40 left in the vessel, it reports 40. applyRemove
    // works out the same amount.
    report.quantiter = std::min(capacity_, potentialWobble_->Getliquide());
  }
  SDK_Chimie_Protocol::Report(node(), report);
  // Forgotten as soon as the report is over, so a later call of either apply method returns false.
  potentialWobble_ = nullptr;
}

bool SDK_Chimie_PipetteAction::applyRemove() {
  SDK_Chimie_Wobble* tip = Inside();
  if (!potentialWobble_ || !tip || !potentialWobble_->Hasliquide()) return false;
  const float amount = std::min(capacity_, potentialWobble_->Getliquide());
  tip->Set_name(potentialWobble_->Get_name());
  tip->SetColor(potentialWobble_->color());
  // The vessel loses the liquid only if the tip has taken it.
  return tip->AddLiquide(amount) && potentialWobble_->RemoveLiquide(amount);
}

bool SDK_Chimie_PipetteAction::applyAjoute(const Etape& expected) {
  SDK_Chimie_Wobble* tip = Inside();
  // The vessel is filled first; if it refuses, names, colours and the tip stay as they are.
  if (!potentialWobble_ || !tip || !potentialWobble_->AddLiquide(tip->Getliquide())) return false;
  // The expected step may name the mixture; without a new name, the vessel takes that of the
  // liquid added.
  const std::string becomes = expected.nomNouveau.empty() ? tip->Get_name() : expected.nomNouveau.front();
  potentialWobble_->Set_name(becomes);
  if (SDK_Chimie_Protocol::Current)
    potentialWobble_->SetColor(SDK_Chimie_Protocol::Current->AskCarateristique(becomes));
  return tip->RemoveLiquide(tip->Getliquide());
}

void SDK_Chimie_PipetteAction::saveLiquide() {
  const SDK_Chimie_Wobble* tip = Inside();
  saved_.amount = ulAmount();
  saved_.name = Get_name();
  if (tip) saved_.color = tip->color();
}

void SDK_Chimie_PipetteAction::ResetLiquide() {
  // Emptied first, so that the saved amount isn't added on top: 50 in the tip and 30 saved give
  // 30, not 80. If nothing was saved, the tip stays on, empty.
  if (HasLiquide()) Inside()->RemoveLiquide(ulAmount());
  if (saved_.amount <= 0) return;
  if (!Has_Embout()) Set_Embout(*BenchThings::Make(*node().parent(), "embout"));
  Inside()->AddLiquide(saved_.amount);
  Inside()->Set_name(saved_.name);
  Inside()->SetColor(saved_.color);
}
