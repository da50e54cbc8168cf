#include "app/lab/chemistry/LabChem.h"

#include "app/interface/kit/QueltTheme.h"
#include "app/lab/chemistry/BuiltInSubstances.h"
#include "app/lab/chemistry/LabSubstances.h"

namespace Quelt::Interactables {

namespace {

constexpr double LeastUnits = 1e-6, LeastMl = 1e-6;

// ---- reactions

template <class T>
T* Find(ByName<T>& map, std::string_view id) {
  for (auto& [name, value] : map) {
    if (name == id) return &value;
  }
  return nullptr;
}

// The mmol of something, as a liquid or as a gas that was led in. None if it isn't there.
double* Held(LabMix& mix, std::string_view id) {
  if (LabMix::Part* part = Find(mix.parts, id)) return &part->mmol;
  return Find(mix.gas, id);
}

// The substance, if it lies on the ground of this mix as a solid; else none.
const SubstanceDef* SolidIn(const LabMix& mix, std::string_view id) {
  const SubstanceDef* substance = mix.solids.empty() ? nullptr : LabSubstances::Get(id);
  return substance && substance->solid > 0 ? substance : nullptr;
}

double MmolOf(LabMix& mix, std::string_view id) {
  if (const double* held = Held(mix, id)) return std::max(0.0, *held);
  const SubstanceDef* solid = SolidIn(mix, id);
  return solid ? mix.SolidMl(solid->colour) / solid->solid : 0;
}

// Takes so many mmol out of the mix, or all that there is. How much that was.
double TakeOut(LabMix& mix, std::string_view id, double mmol) {
  mmol = std::min(mmol, MmolOf(mix, id));
  if (double* held = Held(mix, id))
    *held -= mmol;
  else if (const SubstanceDef* solid = SolidIn(mix, id))
    mix.Dissolve(solid->colour, mmol * solid->solid);
  return mmol;
}

double Have(LabMix& mix, const ReactionDef& reaction, std::string_view id) {
  double mmol = MmolOf(mix, id);
  if (!reaction.builtIn || reaction.exact) return mmol;
  for (const auto& standIn : BuiltInSubstances::StandIns) {
    if (standIn.replaced == id) mmol += MmolOf(mix, standIn.id) * standIn.strength;
  }
  return mmol;
}

void Use(LabMix& mix, const ReactionDef& reaction, std::string_view id, double mmol, ByName<double>& made) {
  mmol -= TakeOut(mix, id, mmol);
  if (!reaction.builtIn || reaction.exact) return;
  for (const auto& standIn : BuiltInSubstances::StandIns) {
    if (standIn.replaced != id || mmol <= 0) continue;
    const double used = TakeOut(mix, standIn.id, mmol / standIn.strength);
    mmol -= used * standIn.strength;
    for (const auto& change : standIn.instead) made[std::string(change.id)] += used * change.mmol;
  }
}

double UnitsOf(LabMix& mix, const ReactionDef& reaction) {
  if (reaction.uses.empty() || mix.temp < reaction.minTemp) return 0;  // without a least temperature it is never below
  if (!reaction.catalyst.empty() && !mix.Contains(reaction.catalyst)) return 0;
  double units = std::numeric_limits<double>::max();
  for (const auto& [id, amount] : reaction.uses) {
    if (!(amount > 0)) return 0;
    units = std::min(units, Have(mix, reaction, id) / amount);
  }
  return units;
}

void Fizz(LabMix& mix, const ReactionDef& reaction, double units, double now) {
  const float hot = reaction.fasterWhenHot ? std::exp2((mix.temp - LabMix::Room) / 10) : 1;
  const float much = std::clamp(static_cast<float>(2 * units), 0.3f, 1.0f);
  // However hot it is, one has to see it.
  const float seconds = std::max(reaction.seconds / std::max(hot, 0.5f), std::min(reaction.seconds, 1.0f));
  mix.fizzUntil = std::max(mix.fizzUntil, now + seconds);
  mix.fizz = std::max(mix.fizz, Clamp01(std::sqrt(hot * reaction.bubbles * much)));
  mix.foam = mix.foam || (reaction.foam && units > 0.3);
}

// Some carbon dioxide bubbles up where it forms. The rest stays in the liquid, which may bind it.
void GiveOff(LabMix& mix, const std::string& gas, double mmol) {
  constexpr double Bubbles = 0.2;
  const double stays = gas == BuiltInSubstances::CarbonDioxide ? mmol * (1 - Bubbles) : 0;
  if (stays > 0) mix.gas[gas] += stays;
  mix.released[gas] += mmol - stays;
}

// Gas that the liquid can't hold comes off, and the warmer it is, the less it holds.
void LetCarbonDioxideOff(LabMix& mix) {
  constexpr double Bubble = 0.01;  // mmol
  double* held = Find(mix.gas, BuiltInSubstances::CarbonDioxide);
  const double most = BuiltInSubstances::MostCarbonDioxide(mix.temp) * mix.Volume();
  if (!held || *held < most + Bubble) return;
  mix.released[std::string(BuiltInSubstances::CarbonDioxide)] += *held - most;
  *held = most;
}

void Run(LabMix& mix, const ReactionDef& reaction, double units, double now) {
  constexpr double Nothing = 1e-12;  // mmol
  ByName<double> made;
  for (const auto& [id, amount] : reaction.uses) Use(mix, reaction, id, units * amount, made);
  for (const auto& [id, amount] : reaction.makes) made[id] += units * std::max(0.0f, amount);
  for (const auto& [id, mmol] : made) {
    if (std::abs(mmol) > Nothing) mix.parts[id].mmol += mmol;
  }
  if (!reaction.solid.empty()) mix.AddSolid(reaction.solid, units * std::max(0.0f, reaction.solidMlPerMmol), now);
  if (!reaction.gas.empty()) GiveOff(mix, reaction.gas, units * std::max(0.0f, reaction.gasPerUnit));
  const double heatCapacity = std::max(0.5, mix.Volume()) * 4.18;  // J for each degree, as of water
  LabChem::SetTemperature(mix, static_cast<float>(mix.temp + units * reaction.heat / heatCapacity));
  if (reaction.bubbles > 0) Fizz(mix, reaction, units, now);
}

uint64_t MarksOf(const LabMix& mix) {
  uint64_t marks = 0;
  for (const auto& [id, part] : mix.parts) {
    if (part.mmol > 0) marks |= LabSubstances::Mark(id);
  }
  for (const auto& [id, mmol] : mix.gas) marks |= LabSubstances::Mark(id);
  if (!mix.solids.empty()) {
    for (const SubstanceDef& one : LabSubstances::All()) {
      if (one.solid > 0 && mix.SolidMl(one.colour) > 0) marks |= LabSubstances::Mark(one.id);
    }
  }
  for (const auto& standIn : BuiltInSubstances::StandIns) {
    if (marks & LabSubstances::Mark(standIn.id)) marks |= LabSubstances::Mark(standIn.replaced);
  }
  return marks;
}

// ---- acids and bases

constexpr double Water = 1e-14;  // hydrogen times hydroxide, in any water (mol²/L²)

double HydrogenOf(double acidity) {  // hydrogen less hydroxide, in mol/L
  const double half = std::abs(acidity) / 2, more = half + std::sqrt(half * half + Water);
  return acidity >= 0 ? more : Water / more;
}

// The ions of one substance that stay as they are, for each mole of it (of each litre, if it has no concentration). The
// pure liquid then has the pH that its maker gave it.
double FixedCharge(const SubstanceDef& substance) {
  if (substance.salt) return substance.salt;
  const double own = substance.acidity / (substance.conc > 0 ? static_cast<double>(substance.conc) : 1);
  return substance.acid ? substance.acid->Charge(HydrogenOf(substance.acidity)) - own : -own;
}

// All ions in a liquid. Their charges are in balance: that gives the pH.
struct Ions {
  struct Weak {
    const WeakAcid* acid;
    double amount;
    double Charge(double hydrogen) const { return amount * acid->Charge(hydrogen); }
  };
  struct Metal {
    double amount, hydroxide;
    // It takes hydroxide out of the liquid, as long as there is some of it left.
    double Charge(double hydrogen) const {
      const double dissolves = hydroxide * (hydrogen / Water) * (hydrogen / Water);
      return 2 * std::max(0.0, amount - dissolves);
    }
  };
  double fixed = 0;  // mol/L, positive less negative
  std::vector<Weak> weak;
  std::vector<Metal> metals;

  double Charge(double hydrogen) const {
    double charge = fixed + hydrogen - Water / hydrogen;
    for (const Weak& one : weak) charge -= one.Charge(hydrogen);
    for (const Metal& one : metals) charge -= one.Charge(hydrogen);
    return charge;
  }
  double Hydrogen() const {
    if (weak.empty() && metals.empty()) return HydrogenOf(-fixed);
    double low = 0, high = 14;  // pH; the more hydrogen, the higher the charge
    for (int step = 0; step < 30; ++step) {
      const double middle = (low + high) / 2;
      (Charge(std::pow(10, -middle)) > 0 ? low : high) = middle;
    }
    return std::pow(10, -low);
  }
};

float PhFrom(double hydrogen) { return std::clamp(static_cast<float>(-std::log10(hydrogen)), 0.0f, 14.0f); }

constexpr Color ClearLiquid{0.86f, 0.92f, 1, 0.15f};

}  // namespace

std::vector<LabChem::Happened> LabChem::React(LabMix& mix, double now) {
  constexpr int MostPasses = 4;  // a reaction may make what an earlier one needs
  std::vector<Happened> happened;
  SetTemperature(mix, mix.temp);
  for (int pass = 0; pass < MostPasses; ++pass) {
    const size_t before = happened.size();
    uint64_t marks = MarksOf(mix);
    for (const auto& [reaction, needs] : LabSubstances::Reactions()) {
      if ((needs & marks) != needs) continue;
      const double units = UnitsOf(mix, *reaction);
      if (units < LeastUnits) continue;
      Run(mix, *reaction, units, now);
      happened.push_back({reaction->id, units});
      marks = MarksOf(mix);
    }
    if (happened.size() == before) break;
  }
  // Salt that a stand-in owes is made by a later reaction, or was never there.
  for (auto& [id, part] : mix.parts) part.mmol = std::max(0.0, part.mmol);
  LetCarbonDioxideOff(mix);
  return happened;
}

float LabChem::Ph(const LabMix& mix) {
  const double volume = mix.Volume();
  if (volume < LeastMl) return 7;
  Ions ions;
  for (const auto& [id, part] : mix.parts) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    if (!substance) continue;
    const double amount = (substance->conc > 0 ? part.mmol : part.ml) / volume;
    if (amount <= 0) continue;
    ions.fixed += amount * FixedCharge(*substance);
    if (substance->acid) ions.weak.push_back({substance->acid, amount});
    if (substance->hydroxide > 0) ions.metals.push_back({amount, substance->hydroxide});
  }
  if (const auto gas = mix.gas.find(std::string(BuiltInSubstances::CarbonDioxide)); gas != mix.gas.end())
    ions.weak.push_back({&BuiltInSubstances::CarbonicAcid(), gas->second / volume});
  return PhFrom(ions.Hydrogen());
}

float LabChem::PhOf(const SubstanceDef& substance) { return PhFrom(HydrogenOf(substance.acidity)); }

float LabChem::AcidityFor(float ph) {
  const double hydrogen = std::pow(10, -static_cast<double>(ph));
  return ph == 7 ? 0 : static_cast<float>(hydrogen - Water / hydrogen);
}

Color LabChem::Colour(const LabMix& mix) {
  const double volume = mix.Volume();
  if (volume < LeastMl) return ClearLiquid;
  Color sum{0, 0, 0, 0.12f};
  float weights = 0;
  double indicator = 0;
  for (const auto& [id, part] : mix.parts) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    if (!substance) continue;
    if (substance->indicator) {
      indicator += part.ml;
      continue;
    }
    const float strength = static_cast<float>((substance->conc > 0 ? part.mmol / substance->conc : part.ml) / volume);
    if (strength < 1e-6f) continue;
    const Color own = substance->Colour();
    const float weight = strength * (own.a + 0.15f);
    sum = {sum.r + own.r * weight, sum.g + own.g * weight, sum.b + own.b * weight,
           std::max(sum.a, own.a * Clamp01(1.6f * strength))};
    weights += weight;
  }
  const Color base = weights > 1e-6f ? Color{sum.r / weights, sum.g / weights, sum.b / weights, sum.a} : ClearLiquid;
  if (indicator <= LeastMl) return base;
  // A drop colours a test tube, and half as much in each mL still colours well.
  constexpr float Strongest = 0.85f, Strength = 150;
  const float share = 1 - static_cast<float>(std::exp(-Strength * indicator / volume));
  const float dye = Strongest * share, rest = base.a * (1 - share);
  // Light passes through both: yellow in a blue liquid looks green.
  const Color own = LabSubstances::IndicatorAt(Ph(mix)), through = Lerp({1, 1, 1}, base.WithAlpha(1), base.a);
  const Color both{own.r * through.r, own.g * through.g, own.b * through.b};
  return Lerp(base, both, dye / (dye + rest)).WithAlpha(Lerp(base.a, Strongest, share));
}

namespace {

// The mean colour of solids, each counted as much as `weight` says.
template <class F>
LabChem::Look LookOf(const LabMix& mix, F weight) {
  LabChem::Look look;
  Color sum{0, 0, 0};
  for (const LabMix::Solid& solid : mix.solids) {
    const double amount = weight(solid);
    if (amount <= 0) continue;
    const Color own = UI::QueltTheme::TryHex(solid.colour).value_or(Color{1, 1, 1});
    sum = Lerp(sum, own, static_cast<float>(amount / (look.amount + amount)));
    look.amount += amount;
  }
  if (look.amount > 1e-9) look.colour = sum.WithAlpha(1);
  return look;
}

}  // namespace

LabChem::Look LabChem::Cloud(const LabMix& mix, double now) {
  Look look = LookOf(mix, [&](const LabMix::Solid& solid) { return solid.ml * (1 - solid.Settled(now)); });
  // Light gets lost on its way through: a thousandth of solid is half way to milk.
  look.amount = 1 - std::exp(-700 * look.amount / std::max(0.5, mix.Volume()));
  return look;
}

LabChem::Look LabChem::Settled(const LabMix& mix, double now) {
  return LookOf(mix, [&](const LabMix::Solid& solid) { return solid.ml * solid.Settled(now); });
}

// The first of the liquids that boils decides, if there is enough of it; else the one of which there is most.
float LabChem::Boil(const LabMix& mix) {
  constexpr float None = std::numeric_limits<float>::infinity();
  const double volume = mix.Volume();
  float lowest = None, most = 100;
  double mostMl = LeastMl;
  for (const auto& [id, part] : mix.parts) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    if (!substance || part.ml <= LeastMl) continue;
    if (part.ml > 0.2 * volume) lowest = std::min(lowest, substance->boil);
    if (part.ml <= mostMl) continue;
    mostMl = part.ml;
    most = substance->boil;
  }
  return lowest < None ? lowest : most;
}

bool LabChem::Corrosive(const LabMix& mix) {
  return std::ranges::any_of(mix.parts, [&](const auto& part) {
    const SubstanceDef* substance = LabSubstances::Get(part.first);
    return substance && substance->Corrosive() && mix.Strength(part.first) > 0.05;
  });
}

void LabChem::SetTemperature(LabMix& mix, float degrees) {
  mix.temp = mix.Volume() < LeastMl ? degrees : std::min(degrees, Boil(mix));
}

}  // namespace Quelt::Interactables
