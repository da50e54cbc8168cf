#include "app/lab/chemistry/LabMix.h"

#include "app/lab/chemistry/LabSubstances.h"
#include "base/Numbers.h"

namespace Quelt::Interactables {

namespace {

constexpr double Nothing = 1e-6;  // mL

LabMix::Part PartOfMix(const LabMix& mix, std::string_view id) {
  for (const auto& [name, part] : mix.parts) {
    if (name == id) return part;
  }
  return {};
}

double Mean(double a, double aWeight, double b, double bWeight) {
  return (a * aWeight + b * bWeight) / std::max(Nothing, aWeight + bWeight);
}

// Labs that were kept when these liquids couldn't react yet don't say how much is dissolved in them. Where they have
// reacted, there is what they became.
void AddMissingAmounts(LabMix& mix) {
  static constexpr struct {
    std::string_view id, becomes, orElse;
  } Liquids[]{{"vinegar", "acetate", ""}, {"lemon", "citrate", ""}, {"soapy", "fattyacid", "limesoap"}};
  for (const auto& [id, becomes, orElse] : Liquids) {
    const LabMix::Part part = PartOfMix(mix, id);
    const bool reacted = PartOfMix(mix, becomes).mmol > 0 || PartOfMix(mix, orElse).mmol > 0;
    const SubstanceDef* substance = LabSubstances::Get(id);
    if (part.ml > 0 && part.mmol <= 0 && !reacted && substance)
      mix.parts[std::string(id)].mmol = part.ml * substance->conc;
  }
}

// Stored amounts below nothing count as nothing.
double Quantity(const Json& value) { return std::max(0.0, AsNumber(value).value_or(0)); }

}  // namespace

double LabMix::Volume() const {
  double ml = 0;
  for (const auto& [id, part] : parts) ml += part.ml;
  return ml;
}

double LabMix::SolidMl() const {
  double ml = 0;
  for (const Solid& solid : solids) ml += solid.ml;
  return ml;
}

double LabMix::SolidMl(std::string_view colour) const {
  double ml = 0;
  for (const Solid& solid : solids) ml += solid.colour == colour ? solid.ml : 0;
  return ml;
}

bool LabMix::Empty() const { return Volume() < 0.001 && SolidMl() < 0.001; }

double LabMix::Remaining(std::string_view id) const {
  const Part part = PartOfMix(*this, id);
  if (part.ml <= 1e-9) return 0;
  const SubstanceDef* substance = LabSubstances::Get(id);
  if (!substance || substance->conc <= 0) return 1;
  return std::clamp(part.mmol / (part.ml * substance->conc), 0.0, 1.0);
}

double LabMix::Amount(std::string_view id) const {
  const Part part = PartOfMix(*this, id);
  const SubstanceDef* substance = LabSubstances::Get(id);
  return substance && substance->conc > 0 ? part.mmol / substance->conc : part.ml;
}

double LabMix::Strength(std::string_view id) const {
  const double volume = Volume();
  return volume < Nothing ? 0 : Amount(id) / volume;
}

bool LabMix::Contains(std::string_view id) const {
  if (auto part = parts.find(std::string(id)); part != parts.end()) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    return substance && substance->conc > 0 ? part->second.mmol > 1e-6 : part->second.ml > 1e-4;
  }
  auto held = gas.find(std::string(id));
  return held != gas.end() && held->second > 1e-6;
}

ByName<double> LabMix::Liquids() const {
  ByName<double> liquids, made;  // made: as much as it would be from its bottle
  double usedUp = 0, allMade = 0;
  for (const auto& [id, part] : parts) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    const double whole = substance && substance->conc > 0 ? part.mmol / substance->conc : part.ml;
    const double left = std::min(part.ml, whole);
    if (left > Nothing) liquids[id] += left;
    usedUp += part.ml - left;
    if (whole - left <= Nothing) continue;
    made[id] = whole - left;
    allMade += whole - left;
  }
  if (usedUp <= Nothing) return liquids;
  if (made.empty()) liquids["water"] += usedUp;
  for (const auto& [id, ml] : made) liquids[id] += usedUp * ml / allMade;
  return liquids;
}

void LabMix::Add(std::string_view id, double ml) {
  const SubstanceDef* substance = LabSubstances::Get(id);
  if (!(ml > 0) || !substance) return;
  temp = static_cast<float>(Mean(temp, Volume(), Room, ml));
  Part& part = parts[std::string(id)];
  part.ml += ml;
  part.mmol += ml * std::max(0.0f, substance->conc);
}

LabMix LabMix::Take(double ml, double now) {
  LabMix taken;
  taken.temp = temp;
  const double volume = Volume();
  if (volume <= Nothing || !(ml > 0)) return taken;
  const double share = std::min(1.0, ml / volume);
  for (auto& [id, part] : parts) {
    taken.parts[id] = {part.ml * share, part.mmol * share};
    part.ml -= part.ml * share;
    part.mmol -= part.mmol * share;
  }
  // Solids on the ground mostly stay there. The part that comes along is stirred up.
  for (Solid& solid : solids) {
    const double out = solid.ml * share * (solid.Settled(now) < 1 ? 1 : 0.15);
    solid.ml -= out;
    if (out > Nothing) taken.AddSolid(solid.colour, out, now);
  }
  std::erase_if(solids, [](const Solid& solid) { return solid.ml < Nothing; });
  for (auto& [id, mmol] : gas) {
    taken.gas[id] = mmol * share;
    mmol -= mmol * share;
  }
  return taken;
}

void LabMix::Merge(const LabMix& other) {
  const double mine = Volume(), others = other.Volume();
  if (mine + others > Nothing) temp = static_cast<float>(Mean(temp, mine, other.temp, others));
  for (const auto& [id, part] : other.parts) {
    Part& sum = parts[id];
    sum.ml += part.ml;
    sum.mmol += part.mmol;
  }
  solids.insert(solids.end(), other.solids.begin(), other.solids.end());
  for (const auto& [id, mmol] : other.gas) gas[id] += mmol;
}

void LabMix::Evaporate(double ml) {
  const double volume = Volume();
  if (volume <= Nothing || !(ml > 0)) return;
  const double left = 1 - std::min(1.0, ml / volume);
  for (auto& [id, part] : parts) part.ml *= left;
}

// Solids that lie on the ground become one, so that a long titration doesn't leave hundreds.
void LabMix::AddSolid(const std::string& colour, double ml, double now) {
  Solid* ground = nullptr;
  for (Solid& solid : solids) {
    if (solid.colour != colour || solid.Settled(now) < 1) continue;
    if (ground) {
      ground->ml += solid.ml;
      solid.ml = 0;
    } else {
      ground = &solid;
    }
  }
  std::erase_if(solids, [](const Solid& solid) { return solid.ml <= 0; });
  solids.push_back({colour, ml, now});
}

void LabMix::Dissolve(std::string_view colour, double ml) {
  const double all = SolidMl(colour);
  if (!(ml > 0) || !(all > 0)) return;
  const double left = std::max(0.0, 1 - ml / all);
  for (Solid& solid : solids) solid.ml *= solid.colour == colour ? left : 1;
  std::erase_if(solids, [](const Solid& solid) { return solid.ml < Nothing; });
}

void LabMix::Clear() {
  const bool stays = cracked;
  ByName<double> lost = std::move(released);
  *this = {};
  cracked = stays;
  released = std::move(lost);
}

Json LabMix::ToJson() const {
  using Numbers::Round;
  Json liquids = Json::object();
  for (const auto& [id, part] : parts) {
    if (part.ml >= Nothing || part.mmol >= 1e-9) liquids[id] = {Round(part.ml, 4), Round(part.mmol, 6)};
  }
  Json json = {{"subs", std::move(liquids)}, {"t", Round(static_cast<double>(temp), 2)}};
  for (const Solid& solid : solids) json["sol"].push_back({solid.colour, Round(solid.ml, 4), solid.born});
  for (const auto& [id, mmol] : gas) {
    if (mmol > 1e-9) json["gas"][id] = Round(mmol, 6);
  }
  if (fizzUntil > 0) json["fz"] = {fizzUntil, Round(static_cast<double>(fizz), 3), foam};
  if (cracked) json["crack"] = 1;
  return json;
}

LabMix LabMix::FromJson(const Json& json) {
  LabMix mix;
  if (!json.is_object()) return mix;
  const auto isList = [](const Json& value, size_t size) { return value.is_array() && value.size() >= size; };
  const auto members = [&](std::string_view key) -> const Json& {
    static const Json none = Json::object();
    const Json& found = PartOf(json, key);
    return found.is_object() ? found : none;
  };
  for (const auto& [id, part] : members("subs").items()) {
    if (isList(part, 2)) mix.parts[id] = {Quantity(part[0]), Quantity(part[1])};
  }
  AddMissingAmounts(mix);
  for (const Json& solid : PartOf(json, "sol")) {
    if (isList(solid, 3))
      mix.solids.push_back({AsText(solid[0]).value_or(""), Quantity(solid[1]), AsNumber(solid[2]).value_or(0)});
  }
  for (const auto& [id, mmol] : members("gas").items()) mix.gas[id] = Quantity(mmol);
  mix.temp = NumberOf(json, "t", Room);
  if (const Json& fizzing = PartOf(json, "fz"); isList(fizzing, 3)) {
    mix.fizzUntil = AsNumber(fizzing[0]).value_or(0);
    mix.fizz = static_cast<float>(Quantity(fizzing[1]));
    mix.foam = AsFlag(fizzing[2]).value_or(false);
  }
  mix.cracked = FlagOf(json, "crack");
  return mix;
}

void LabMix::ShiftTimes(Json& stored, double by) {
  const auto shift = [by](Json& list, size_t at) {
    if (list.is_array() && list.size() > at) list[at] = AsNumber(list[at]).value_or(0) + by;
  };
  if (!stored.is_object()) return;
  if (const auto solids = stored.find("sol"); solids != stored.end() && solids->is_array()) {
    for (Json& solid : *solids) shift(solid, 2);
  }
  if (const auto fizzing = stored.find("fz"); fizzing != stored.end()) shift(*fizzing, 0);
}

}  // namespace Quelt::Interactables
