/*
 * Carries out changes to what glasses hold. The methods of LabContainer check what this device can
 * know and send a deed through Ask; the deed's function works out the new mix where it is decided,
 * and Commit stores it and notes an Outcome. Tell gets these outcomes back on the asking device
 * and raises the events. Outcomes name glasses by their place in the list, so both sides must keep
 * the same order. A null result means that the deed was refused, and no events follow.
 */
#include "app/lab/glass/GlassDeeds.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabResults.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/glass/LabStopper.h"

namespace Quelt::Interactables {

using Creator::QueltPlayers;
using Net = Creator::QueltCreatorNet;
using UI::PlayNotice, UI::ToastKind;

namespace {

constexpr double Least = 1e-6;    // mL
constexpr double MostByHand = 5;  // mL that learners add at once

// The outcome of a deed for one glass, for its events.
struct Outcome {
  int glass = 0;             // among the things of the deed
  ByName<double> reactions;  // units
  float ph = 7, tempC = 20;
  bool overflowed = false;
  LabContainer::Step step;
  FIELDS(glass, reactions, ph, tempC, overflowed, step)
};

struct Outcomes {
  // Stays 0 for every deed but a pour, and so keeps Tell from raising Poured.
  double poured = 0;  // mL
  std::vector<Outcome> changed;
  FIELDS(poured, changed)
};

// ---- on the device that decides, and ahead of it on the one that asks

// A host elsewhere may be editing, which only their own device knows: it has looked already.
bool MayBeEditing(const LabDeed& deed) {
  return deed.by && deed.by != Net::Me() && QueltPlayers::IsHostOrMaster(deed.by);
}

bool NeedsGoggles(const LabDeed& deed, bool corrosive) {
  return corrosive && !deed.script && !LabWear::Ready(LabWear::Goggles, deed.by) && !MayBeEditing(deed);
}

// The glasses that somebody handles; after them may come the one at the end of a hose.
size_t Handled(const LabDeed& deed) {
  // A pour with a hose has three things, of which two are handled. A single thing counts as
  // handled even if the flag is set.
  return deed.things.size() - (FlagOf(deed.with, "hose") && deed.things.size() > 1 ? 1 : 0);
}

// The content of a glass without its real name stays a secret in the next one, also once it has reacted there.
void KeepSecret(const LabObject& from, LabObject& into) {
  if (LabContainer::IsSecret(from)) into.SetState(LabObject::Secret, true);
}

// Gas goes through the hose of a stopper into another glass, or is lost.
void LeadGas(LabDeed& deed, LabMix& from, size_t source, Outcomes& outcomes) {
  // The gas is taken out of the mix before any check, so whatever finds no way into another glass
  // is gone and isn't stored with the content.
  const ByName<double> released = std::exchange(from.released, {});
  if (released.empty() || Handled(deed) == deed.things.size()) return;
  const auto* glass = deed.things[source]->node().Get<LabContainer>();
  LabObject& receiver = *deed.things.back();
  const LabContainer* end = glass ? LabStopper::ReceiverOf(*glass) : nullptr;
  // The asking device named the last glass, but gas flows only if the hose of this very source
  // ends there. In a pour from A into B with a hose from B to C, gas from A doesn't reach C.
  if (!end || &end->Lab() != &receiver) return;
  Outcome outcome{.glass = static_cast<int>(deed.things.size()) - 1};
  KeepSecret(*deed.things[source], receiver);
  for (const auto& one : LabContainer::LeadIn(receiver, released)) outcome.reactions[one.reaction] += one.units;
  outcomes.changed.push_back(std::move(outcome));
}

// Takes the finished mix for one glass, lets it react, cuts it to what the glass holds, and stores
// it. Deeds that only take something out pass false for reacts.
void Commit(LabDeed& deed, size_t thing, LabMix mix, Outcomes& outcomes, bool reacts = true) {
  LabObject& lab = *deed.things[thing];
  const double now = LabNet::Clock(), most = LabVessel::For(lab.kind, lab.Text("capacity")).MaxMl();
  Outcome outcome{.glass = static_cast<int>(thing)};
  if (reacts) {
    for (const auto& one : LabChem::React(mix, now)) outcome.reactions[one.reaction] += one.units;
  }
  // Measured after the reactions, as they may change the volume. With room for 100 mL, a mix of
  // 104 loses 4 and is marked as overflowed; an excess of at most Least passes as rounding.
  outcome.overflowed = mix.Volume() > most + Least;
  if (outcome.overflowed) mix.Take(mix.Volume() - most, now);
  // Compares with the content that the glass still has, so it must come before the new mix is
  // stored.
  outcome.step = LabContainer::StepBetween(LabContainer::MixOf(lab), mix);
  outcome.ph = outcome.step.ph;
  outcome.tempC = mix.temp;
  // Has to come before ToJson, or the released gas would be written into the state of this glass
  // too.
  LeadGas(deed, mix, thing, outcomes);
  lab.SetState("mix", mix.ToJson());
  // The secret belongs to the content, so it ends when nothing is left.
  if (mix.Empty() && !lab.State(LabObject::Secret).is_null()) lab.SetState(LabObject::Secret, nullptr);
  outcomes.changed.push_back(std::move(outcome));
}

// A glass without this setting receives; only an explicit false closes it.
bool Receives(const LabObject& lab) { return lab.Value("receive").is_null() || lab.Bool("receive"); }

Json Add(LabDeed& deed) {
  const std::string id = TextOf(deed.with, "substance");
  const double ml = NumberOf(deed.with, "ml");
  const SubstanceDef* substance = LabSubstances::Get(id);
  // Written as !(ml > 0) so that NaN is refused as well. Scripts may add more than 5 mL at once.
  if (!substance || !(ml > 0) || (!deed.script && ml > MostByHand)) return {};
  const Json& allowed = deed.lab().Value("allowed");
  // Without a list of allowed substances learners can add nothing.
  if (!deed.script && (!allowed.is_array() || !std::ranges::count(allowed, Json(id)))) return {};
  if (!deed.script && !Receives(deed.lab())) return {};
  if (NeedsGoggles(deed, substance->Corrosive())) return {};
  LabMix mix = LabContainer::TakeOver(deed.lab());
  mix.Add(id, ml);
  Outcomes outcomes;
  Commit(deed, 0, std::move(mix), outcomes);
  return Record::ToTree(outcomes);
}

Json Pour(LabDeed& deed) {
  if (Handled(deed) != 2 || deed.things[0] == deed.things[1] || !Receives(*deed.things[1])) return {};
  LabObject& from = deed.lab();
  const double drops = NumberOf(deed.with, "drops");
  // Such a bottle gives learners drops only, unless "pour" is set.
  if (!deed.script && !(drops > 0) && from.kind == "bottle" && !from.Bool("pour")) return {};
  const double ml = drops > 0 ? drops * LabMix::MlPerDrop : NumberOf(deed.with, "ml");
  const double now = LabNet::Clock();
  const bool endless = from.kind == "bottle" && from.Bool("unlimited");
  // An endless bottle is only read and never committed below, so its content stays as it was.
  LabMix source = endless ? LabContainer::MixOf(from) : LabContainer::TakeOver(from);
  // What is reported can't exceed what is there: asking for 30 mL of 12 gives 12. It also counts
  // the part that then runs over in the receiving glass.
  Outcomes outcomes{.poured = std::min(ml, source.Volume())};
  if (!(outcomes.poured > Least) || NeedsGoggles(deed, LabChem::Corrosive(source))) return {};
  const LabMix share = source.Take(ml, now);
  KeepSecret(from, *deed.things[1]);  // first: an empty glass has no secret any more
  if (!endless) Commit(deed, 0, std::move(source), outcomes, false);
  LabMix into = LabContainer::TakeOver(*deed.things[1]);
  into.Merge(share);
  Commit(deed, 1, std::move(into), outcomes);
  return Record::ToTree(outcomes);
}

// The common path of deeds on one glass. The change is a plain function pointer, so its lambdas
// can't capture and must find their values in the deed.
Json Change(LabDeed& deed, void (*change)(LabMix& mix, const LabDeed& deed), bool reacts = true) {
  LabMix mix = LabContainer::TakeOver(deed.lab());
  change(mix, deed);
  Outcomes outcomes;
  Commit(deed, 0, std::move(mix), outcomes, reacts);
  return Record::ToTree(outcomes);
}

Json Spill(LabDeed& deed) {
  if (NeedsGoggles(deed, LabChem::Corrosive(LabContainer::TakeOver(deed.lab())))) return {};
  return Change(
      deed, [](LabMix& mix, const LabDeed& deed) { mix.Take(NumberOf(deed.with, "ml"), LabNet::Clock()); }, false);
}

Json Shake(LabDeed& deed) {
  return Change(deed, [](LabMix& mix, const LabDeed&) {
    for (LabMix::Solid& solid : mix.solids) solid.born = LabNet::Clock();
  });
}

Json Empty(LabDeed& deed) {
  return Change(deed, [](LabMix& mix, const LabDeed&) { mix.Clear(); }, false);
}

Json Fill(LabDeed& deed) {
  return Change(deed, [](LabMix& mix, const LabDeed& deed) {
    mix.Clear();
    mix.Add(TextOf(deed.with, "substance"), NumberOf(deed.with, "ml"));
  });
}

Json SetTemperature(LabDeed& deed) {
  return Change(deed,
                [](LabMix& mix, const LabDeed& deed) { LabChem::SetTemperature(mix, NumberOf(deed.with, "to", 20)); });
}

// Filling and heating are asked for with As::Script alone, so no person gets a yes here.
bool OnlyScripts(const LabDeed&) { return false; }

// The glass at the end of a hose belongs to nobody's hands.
bool MayHandle(const LabDeed& deed) {
  return std::ranges::all_of(std::span(deed.things).first(Handled(deed)),
                             [&](const LabObject* one) { return one->MayUse(deed.by); });
}

// Adding depends on the right to change "allowed", not on MayUse as with the other deeds.
bool MayAdd(const LabDeed& deed) { return MayBeEditing(deed) || deed.lab().MayChange("allowed", deed.by); }

// ---- on the device that has asked

struct Asked {
  // References, because a glass may be gone by the time the answer comes; Tell then skips it.
  std::vector<Ref<LabContainer>> glasses;
  bool hose = false;
  LabContainer::As who = LabContainer::As::Player;
};

void Tell(const Asked& asked, const Json& result) {
  if (result.is_null()) return;
  // A result that can't be read becomes one without changes and with nothing poured, so no event
  // is raised.
  const auto outcomes = Record::Read<Outcomes>(result).OrDefault();
  const LabContainer::Player by = asked.who == LabContainer::As::Player ? Net::Me() : nullptr;
  for (const Outcome& outcome : outcomes.changed) {
    // A negative number turns into a huge one here and fails the check of the range.
    const auto at = static_cast<size_t>(outcome.glass);
    if (at >= asked.glasses.size() || !asked.glasses[at]) continue;
    LabContainer& glass = *asked.glasses[at];
    // The glass at the end of the hose gets only the gas event: no player is named, no result is
    // recorded, and ContentChanged isn't raised for it.
    const bool byGas = asked.hose && at + 1 == asked.glasses.size();
    for (const auto& [reaction, units] : outcome.reactions) {
      if (byGas) {
        (*LabEvents::GasReaction)(glass.Lab(), reaction);
      } else {
        (*LabContainer::Reacted)(glass, reaction, units, by);
        LabResults::Record(&glass.Lab(), "reaction", LabContainer::Noted(reaction, units, outcome.ph, outcome.tempC));
      }
    }
    if (byGas) continue;
    // Set before the event, so that its listeners already find the new step.
    glass.lastStep = outcome.step;
    (*LabContainer::ContentChanged)(glass, by);
    if (!outcome.overflowed) continue;
    (*LabContainer::Overflowed)(glass, by);
    PlayNotice::ShowKey("lab.toast.overflow", ToastKind::Warning);
  }
  // Comes last, when the changes of both glasses have been told. An endless bottle has no outcome
  // of its own but still counts as the one that poured.
  const size_t handled = asked.glasses.size() - (asked.hose ? 1 : 0);
  if (outcomes.poured > 0 && handled == 2 && asked.glasses[0] && asked.glasses[1])
    (*LabContainer::Poured)(*asked.glasses[0], *asked.glasses[1], outcomes.poured, by);
}

}  // namespace

// The list must not be empty. Only the last glass is asked for a hose: pouring A into B, with a
// hose from B to C, sends A, B, C and the flag that tells Handled to leave out C.
void GlassDeeds::Ask(const std::vector<LabContainer*>& glasses, std::string_view name, Json with,
                     LabContainer::As who) {
  Asked asked{.who = who};
  asked.glasses.assign(glasses.begin(), glasses.end());
  if (LabContainer* end = LabStopper::ReceiverOf(*glasses.back())) {
    asked.glasses.emplace_back(*end);
    asked.hose = true;
    with["hose"] = true;
  }
  std::vector<LabObject*> things;
  for (const Ref<LabContainer>& glass : asked.glasses) things.push_back(&glass->Lab());
  // Keeps its own copy of asked, since the answer may come after this function has returned.
  const LabDeeds::Then then([asked](const Json& result) { Tell(asked, result); });
  if (who == LabContainer::As::Script)
    LabDeeds::AskByScript(things, name, std::move(with), then);
  else
    LabDeeds::Ask(things, name, std::move(with), then);
}

void GlassDeeds::Boot() {
  LabDeeds::Add("glass.add", &Add, {.blocks = {"lab_add"}, .may = &MayAdd});
  LabDeeds::Add("glass.pour", &Pour, {.blocks = {"lab_pour"}, .may = &MayHandle});
  LabDeeds::Add("glass.spill", &Spill, {.may = &MayHandle});
  LabDeeds::Add("glass.shake", &Shake, {.may = &MayHandle});
  LabDeeds::Add("glass.empty", &Empty, {.blocks = {"lab_empty"}, .may = &MayHandle});
  LabDeeds::Add("glass.fill", &Fill, {.blocks = {"lab_fill"}, .may = &OnlyScripts});
  LabDeeds::Add("glass.heat", &SetTemperature, {.blocks = {"lab_heat"}, .may = &OnlyScripts});
}

// ---- what one can do with a glass

void LabContainer::Fill(const std::string& substance, double ml) {
  GlassDeeds::Ask({this}, "glass.fill", {{"substance", substance}, {"ml", ml}}, As::Script);
}

void LabContainer::SetTemperature(float degrees) {
  GlassDeeds::Ask({this}, "glass.heat", {{"to", degrees}}, As::Script);
}

// True means that the deed was asked for, not that it succeeded. Players are checked here first so
// that they get their notice at once; the deed checks again where it is decided.
bool LabContainer::Add(const std::string& substance, double ml, As who) {
  if (who == As::Player) {
    const SubstanceDef* added = LabSubstances::Get(substance);
    if (!Receives()) {
      PlayNotice::ShowKey("lab.toast.noReceive", ToastKind::Warning);
      return false;
    }
    if (!added || LabWear::Blocks(added->Corrosive())) return false;
  }
  GlassDeeds::Ask({this}, "glass.add", {{"substance", substance}, {"ml", ml}}, who);
  return true;
}

double LabContainer::PourInto(LabContainer& into, double ml, As who) {
  // The return value is an estimate from the volume known here. The deed gets the full ml and sets
  // its own limit, and the Poured event carries the amount that counts.
  const double most = std::min(ml, Volume());
  if (&into == this || !into.Receives() || !(most > Least)) return 0;
  if (who == As::Player && LabWear::Blocks(LabChem::Corrosive(mix_))) return 0;
  GlassDeeds::Ask({this, &into}, "glass.pour", {{"ml", ml}}, who);
  return most;
}

double LabContainer::DropInto(LabContainer& into, int drops) {
  if (&into == this || !into.Receives() || !(Volume() > Least) || LabWear::Blocks(LabChem::Corrosive(mix_))) return 0;
  // Sends the number of drops instead of mL, which is how Pour tells them from a stream and lets
  // them out of a bottle that may not pour.
  GlassDeeds::Ask({this, &into}, "glass.pour", {{"drops", drops}}, As::Player);
  return drops * LabMix::MlPerDrop;
}

void LabContainer::Spill(double ml) {
  if (ml > Least && Volume() > Least) GlassDeeds::Ask({this}, "glass.spill", {{"ml", ml}}, As::Player);
}

void LabContainer::Shake() {
  // A notice only; the shaking goes on. In an open tube for 20 mL it appears above 10 mL.
  if (Lab().kind == "tube" && !Lab().Bool("stopper") && Volume() > vessel_.MaxMl() / 2)
    PlayNotice::ShowKey("lab.toast.shakeOpen", ToastKind::Info);
  GlassDeeds::Ask({this}, "glass.shake", Json::object(), As::Player);
}

void LabContainer::Empty(As who) { GlassDeeds::Ask({this}, "glass.empty", Json::object(), who); }

}  // namespace Quelt::Interactables
