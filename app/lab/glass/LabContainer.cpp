/*
 * Keeps what a glass holds in step with the "mix" state of its lab object, and answers questions
 * about it. SetupMix makes the first contents from the settings; once a state is stored, MixOf
 * reads that instead. OnLab copies the result into mix_ and raises MixChanged. Heat works on mix_
 * directly and lets small changes gather until Store writes them to the state, so a change to the
 * stored contents has to start from TakeOver, which adds what has gathered.
 */
#include "app/lab/glass/LabContainer.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabResults.h"
#include "app/lab/glass/LabStopper.h"
#include "app/lab/stations/LabReadings.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/render/Camera.h"

namespace Quelt::Interactables {

namespace {

std::string Shown(double number, std::string_view pattern) { return UI::QueltNumbers::Say(number, pattern); }

constexpr const char* MixState = "mix";
constexpr float Told = 0.15f;      // °C: smaller steps wait until they add up
constexpr double FizzAhead = 1.4;  // seconds for which a boiling glass says that it fizzes

}  // namespace

// ---- what is in it

LabMix LabContainer::SetupMix(const LabObject& lab) {
  const LabVessel& vessel = LabVessel::For(lab.kind, lab.Text("capacity"));
  LabMix mix;
  if (lab.kind == "bottle") {
    // A bottle starts with no more than its capacity. An unlimited one gets four fifths of it: 40
    // mL for a capacity of 50.
    const double amount = std::min(vessel.capacityMl, lab.Number("amount", 30));
    mix.Add(lab.Text("substance"), lab.Bool("unlimited") ? vessel.capacityMl * 0.8 : amount);
  } else {
    mix.Add(lab.Text("start"), std::min<double>(vessel.MaxMl(), lab.Number("startMl")));
    LabChem::React(mix, LabNet::Clock());
  }
  return mix;
}

LabMix LabContainer::MixOf(const LabObject& lab) {
  const Json& state = lab.State(MixState);
  return state.is_object() ? LabMix::FromJson(state) : SetupMix(lab);
}

LabMix LabContainer::TakeOver(LabObject& lab) {
  LabMix mix = MixOf(lab);
  auto* glass = lab.node().Get<LabContainer>();
  if (!glass || !Creator::QueltCreatorNet::Decides()) return mix;
  // The gathered warmth is moved, not copied: with 40 °C told and 40.1 °C here, the mix gains 0.1
  // and this glass falls back to 40, so a second call adds nothing. The caller must store the mix,
  // or that warmth is lost.
  mix.temp += std::exchange(glass->mix_->temp, glass->warming_->told) - glass->warming_->told;
  mix.Evaporate(std::exchange(glass->warming_->boiledOff, 0));
  return mix;
}

std::vector<LabChem::Happened> LabContainer::LeadIn(LabObject& lab, const ByName<double>& gas) {
  const double now = LabNet::Clock();
  LabMix mix = TakeOver(lab);
  for (const auto& [id, mmol] : gas) mix.gas[id] += mmol;
  // The gas can prolong or strengthen a fizz, but doesn't shorten or weaken one that is under way.
  mix.fizzUntil = std::max(mix.fizzUntil, now + 4);
  mix.fizz = std::max(mix.fizz, 0.35f);
  std::vector<LabChem::Happened> happened = LabChem::React(mix, now);
  lab.SetState(MixState, mix.ToJson());
  return happened;
}

void LabContainer::OnLab(LabObject& lab, const LabChange& change) {
  if (change.Has("capacity")) vessel_ = LabVessel::For(lab.kind, lab.Text("capacity"));
  constexpr std::string_view Keys[]{"s.mix", "capacity", "start", "startMl", "substance", "unlimited", "amount"};
  if (std::ranges::none_of(Keys, [&](std::string_view key) { return change.Has(key); })) return;
  // Another substance is chosen for a bottle that is in use.
  if (!change.Everything() && change.Has("substance") && lab.State(MixState).is_object() &&
      Creator::QueltCreatorNet::Decides()) {
    // Without a state, MixOf goes back to SetupMix and so to the new substance. A change that
    // covers everything is left out above, so that it doesn't wipe stored contents.
    lab.SetState(MixState, nullptr);
    return;
  }
  // Read before mix_ is replaced. A glass that is already cracked when its first contents arrive
  // gives no notice.
  const bool wasWhole = warming_->known && !mix_->cracked;
  mix_ = MixOf(lab);
  // The count starts anew, with boiledOff back at 0: warmth that hasn't been taken over or stored
  // by now is dropped.
  warming_ = {.told = mix_->temp, .known = true};
  MixChanged();
  const Camera* eye = Camera::Main();
  if (wasWhole && mix_->cracked && eye && Distance(eye->node().position(), node().position()) < 4)
    UI::PlayNotice::ShowKey("lab.toast.cracked", UI::ToastKind::Error);
}

void LabContainer::OnSubstancesChanged() {
  for (LabContainer* glass : std::vector(Present())) {
    if (glass->warming_->known) glass->OnLab(glass->Lab(), {});
  }
}

LabContainer::Step LabContainer::StepBetween(const LabMix& before, const LabMix& after) {
  return {before.Volume(), after.Volume(), LabChem::Ph(before), LabChem::Ph(after)};
}

Json LabContainer::Noted(const std::string& reaction, double units, float ph, float tempC) {
  return {{"reaction", reaction},
          {"mmol", Numbers::Round(units, 4)},
          {"ph", Numbers::Round(static_cast<double>(ph), 2)},
          {"tempC", Numbers::Round(static_cast<double>(tempC), 1)}};
}

// ---- readings

float LabContainer::Ph() const { return LabChem::Ph(mix_); }
Color LabContainer::Colour() const { return LabChem::Colour(mix_); }

std::string LabContainer::VolumeWords() const {
  const double ml = Volume();
  // From 9.995 on, two decimals would round up to 10.00: 9.99 stays "9.99 mL", 9.996 becomes "10.0
  // mL".
  return Shown(ml, ml < 9.995 ? "0.00" : "0.0") + " mL";
}

bool LabContainer::Receives() const { return Lab().Value("receive").is_null() || Lab().Bool("receive"); }
bool LabContainer::HeatProof() const { return Lab().Value("heatproof").is_null() || Lab().Bool("heatproof"); }

bool LabContainer::ParticipantMayAdd() const {
  const Json& allowed = Lab().Value("allowed");
  return allowed.is_array() && !allowed.empty() && Lab().MayChange("allowed");
}

void LabContainer::Readouts(std::vector<Reading>& into) {
  into.push_back({"lab.read.volume", [this] { return VolumeWords(); }});
  if (LabReadings::Shows(Lab(), LabReadings::Ph))
    into.push_back({"lab.read.ph", [this] { return Shown(Ph(), "0.0"); }});
  if (LabReadings::Shows(Lab(), LabReadings::Temperature))
    into.push_back({"lab.read.temp", [this] { return Shown(Temperature(), "0.0") + " °C"; }});
}

bool LabContainer::IsSecret(const LabObject& lab) {
  // Heat sets this state too, on a glass that receives gas from a secret one.
  return lab.Block().labelMode != LabBlock::Real || lab.State(LabObject::Secret) == true;
}

std::string LabContainer::ContentsWords() const {
  std::string words;
  const bool isSecret = IsSecret(Lab()) || LabReadings::Rule(Lab()) != Readings::Always;
  if (isSecret && !LabEdit::Owner()) return words;
  const auto add = [&](const std::string& part) { words += (words.empty() ? "" : " · ") + part; };
  for (const auto& [id, ml] : mix_->Liquids()) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    if (!substance || ml < 0.01) continue;
    add(substance->Name() + " " + Shown(ml, "0.##") + " mL");
  }
  constexpr double Least = 0.001;  // mL
  for (const SubstanceDef& one : LabSubstances::All()) {
    if (one.solid > 0 && mix_->SolidMl(one.colour) > Least) add(one.Name());
  }
  if (mix_->Contains("co2")) add(UI::QueltLoc::Get("lab.studio.co2"));
  return words;
}

std::vector<std::string> LabContainer::HazardCodes() const {
  std::vector<std::string> codes;
  if (Lab().Block().labelMode == LabBlock::Hidden && !LabEdit::Owner()) return codes;
  for (const auto& [id, part] : mix_->parts) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    if (!substance || mix_->Strength(id) < 0.05) continue;
    for (const std::string& code : substance->hazards) {
      if (!std::ranges::count(codes, code)) codes.push_back(code);
    }
  }
  return codes;
}

// ---- heat

void LabContainer::Store() {
  // Both are reset before SetState, so that TakeOver finds nothing to add a second time.
  warming_->told = mix_->temp;
  warming_->boiledOff = 0;
  Lab().SetState(MixState, mix_->ToJson());
}

bool LabContainer::Heat(float toward, float rate, float seconds) {
  LabMix& mix = mix_;
  if (mix.Volume() < 1e-4 && mix.SolidMl() < 1e-4) {  // glass alone: quick, and only its own device needs to know
    // A straight step of at most four times the rate in a second: rate 0.5 over 0.1 s moves it by
    // 0.2 °C. The told value moves along, so nothing gathers for TakeOver.
    const float most = rate * 4 * seconds;
    mix.temp += std::clamp(toward - mix.temp, -most, most);
    warming_->told = mix.temp;
    return false;
  }
  const float before = mix.temp, boil = LabChem::Boil(mix);
  const float volume = std::max(static_cast<float>(mix.Volume()), 1.0f);
  // More volume warms more slowly, by its square root: at rate 0.5, 25 mL go 0.5 / 5 * 0.1 = 1% of
  // the way in 0.1 s, which is 1 °C from 20 towards 120. The clamp keeps a long step from
  // overshooting.
  mix.temp += (toward - mix.temp) * Clamp01(rate / std::sqrt(volume) * seconds);
  const bool boils = toward > boil && mix.temp >= boil && mix.Volume() > 1e-4;
  const double now = LabNet::Clock();
  if (boils) {
    const double ml = std::min<double>(rate * 0.02 * seconds, mix.Volume());
    mix.temp = boil;
    mix.Evaporate(ml);
    mix.gas.clear();
    warming_->boiledOff += ml;
  }
  // At the boiling point the temperature stands still, so its difference alone would no longer
  // lead to Store. Renewing the fizz once less than 0.5 s is left does, about every 1.4 - 0.5 =
  // 0.9 s.
  const bool fizzEnds = boils && mix.fizzUntil < now + 0.5;
  if (fizzEnds) {
    mix.fizzUntil = now + FizzAhead;
    mix.fizz = std::max(mix.fizz, 0.6f);
  }
  if (std::abs(mix.temp - warming_->told) <= Told && !fizzEnds) return boils;
  // Some reactions wait until it is warm enough.
  const float phBefore = LabChem::Ph(mix);
  const double mlBefore = mix.Volume();
  // Reactions are tried only if this step has warmed the mix; one that cools is just stored.
  const auto happened = mix.temp > before ? LabChem::React(mix, now) : std::vector<LabChem::Happened>();
  lastStep = {mlBefore, mix.Volume(), phBefore, LabChem::Ph(mix)};
  // Taken out before Store, so that the stored mix doesn't carry this gas and it is passed on
  // once. Without a receiver it is gone.
  const ByName<double> released = std::exchange(mix.released, {});
  Store();
  if (LabContainer* end = released.empty() ? nullptr : LabStopper::ReceiverOf(*this)) {
    // Otherwise the receiving glass could give away what the secret one holds.
    if (IsSecret(Lab())) end->Lab().SetState(LabObject::Secret, true);
    for (const auto& one : LeadIn(end->Lab(), released)) (*LabEvents::GasReaction)(end->Lab(), one.reaction);
  }
  for (const auto& one : happened) {
    (*Reacted)(*this, one.reaction, one.units, nullptr);
    LabResults::RecordForOwner(Lab(), "reaction", Noted(one.reaction, one.units, lastStep.ph, Temperature()));
  }
  // Warming or boiling without a reaction isn't told as a change of contents.
  if (!happened.empty()) (*ContentChanged)(*this, nullptr);
  return boils;
}

void LabContainer::Crack() {
  // Has to come before Clear, as it compares the old contents with an empty mix.
  lastStep = StepBetween(mix_, LabMix());
  mix_->Clear();
  mix_->cracked = true;
  Store();
  (*ContentChanged)(*this, nullptr);
}

// ---- places

Vector3 LabContainer::SurfacePoint() const { return node().world().Point(Up * vessel_.HeightFor(Volume())); }
Vector3 LabContainer::Mouth() const { return node().world().Point(Up * vessel_.top); }
Vector3 LabContainer::Local(Vector3 point) const { return node().world().Inverse().Point(point); }

bool LabContainer::Inside(Vector3 point) const {
  const Vector3 at = Local(point);
  return at.y > vessel_.bottom - 0.002f && at.y < vessel_.top + 0.003f &&
         std::hypot(at.x, at.z) <= vessel_.innerR + 0.002f;
}

bool LabContainer::UnderOpening(Vector3 point, float reach) const {
  const Vector3 at = Local(point);
  // The reach is in metres of the world, the rest is local: at a scale of 2, 0.1 becomes 0.05. The
  // lower limit prevents a division by zero.
  return at.y > vessel_.bottom && at.y < vessel_.top + reach / std::max(node().worldScale().y, 1e-4f) &&
         std::hypot(at.x, at.z) <= vessel_.innerR + 0.012f;
}

LabContainer* LabContainer::Below(Vector3 point, const LabContainer* except, float reach) {
  LabContainer* highest = nullptr;
  for (LabContainer* glass : LabContainer::Present()) {
    if (glass == except || !glass->UnderOpening(point, reach)) continue;
    if (!highest || glass->Mouth().y > highest->Mouth().y) highest = glass;
  }
  return highest;
}

Vector3 LabContainer::HoseEnd(Vector3 from) const {
  Vector3 at = Local(from);
  const float away = std::hypot(at.x, at.z), most = vessel_.innerR * 0.5f;
  // Pulls the end to within half the inner radius: if that radius is 0.03 m, a point 0.06 m from
  // the axis is scaled by 0.25 to 0.015 m.
  const float pulled = away > most ? most / away : 1;
  // 12 mm below the surface, but at least 6 mm above the bottom, so in a nearly empty glass the
  // end can be clear of the liquid.
  const float y = std::max(vessel_.bottom + 0.006f, vessel_.HeightFor(Volume()) - 0.012f);
  return node().world().Point({at.x * pulled, y, at.z * pulled});
}

}  // namespace Quelt::Interactables
