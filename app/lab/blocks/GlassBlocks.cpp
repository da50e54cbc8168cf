// Blocks for glasses and what is in them.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/glass/LabContainer.h"
#include "base/Numbers.h"

namespace Quelt::Interactables {

using Creator::FeatureTrigger;

namespace {

using Lab = LabFlowBlocks;
using Player = LabObject::Player;
constexpr auto Script = LabContainer::As::Script;

// ---- what they do

double Millilitres(float typed) { return std::max(typed, 0.0f); }

// A negative amount becomes 0 before it reaches the glass. Unlike the other commands that change
// the content, this one passes no Script mark.
void Fill(ScriptRun, Choice container, float n, Choice substance) {
  if (auto* glass = Lab::Find<LabContainer>(container, "container")) glass->Fill(substance, Millilitres(n));
}

void Add(ScriptRun, Choice substance, float n, Choice container) {
  if (auto* glass = Lab::Find<LabContainer>(container, "container")) glass->Add(substance, Millilitres(n), Script);
}

void Pour(ScriptRun, Choice container, Choice into, float n) {
  // Both glasses are looked up before either is tested, so that each missing one gets its own word
  // in the log. Nothing is poured unless both are there.
  auto *from = Lab::Find<LabContainer>(container, "container"), *to = Lab::Find<LabContainer>(into, "into");
  if (from && to) from->PourInto(*to, Millilitres(n), Script);
}

void Empty(ScriptRun, Choice container) {
  if (auto* glass = Lab::Find<LabContainer>(container, "container")) glass->Empty(Script);
}

void Heat(ScriptRun, Choice container, float degrees) {
  // The number is the new temperature and not an increase, and it goes to the glass as typed,
  // without limits here.
  if (auto* glass = Lab::Find<LabContainer>(container, "container")) glass->SetTemperature(degrees);
}

// ---- what they hear of

// One that listens to a glass. "Any" means those with which whoever plays here does something; what scripts do to them
// doesn't count then.
class GlassTrigger : public FeatureTrigger {
 protected:
  explicit GlassTrigger(BlockParameters& inputs) : container_(inputs.GetDropdown("container")) {}
  bool IsAny() const { return container_ == Lab::Any; }
  // Where the block names one glass, the player isn't looked at, so what scripts do to that glass
  // counts as well.
  bool Picked(const LabObject& lab, Player by) const { return IsAny() ? by != nullptr : lab.Id() == container_; }
  const std::string container_;
};

class Reaction final : public GlassTrigger {
 public:
  explicit Reaction(BlockParameters& inputs) : GlassTrigger(inputs), reaction_(inputs.GetDropdown("reaction")) {}

 private:
  // Two events lead to the same test in Judge: reactions inside a glass, which may carry a player,
  // and gas reactions, which carry none.
  void Hook() override {
    Hear(*LabContainer::Reacted, &Reaction::OnReacted);
    Hear(*LabEvents::GasReaction, &Reaction::OnGas);
  }
  void OnReacted(LabContainer& glass, const std::string& reaction, double, Player by) {
    Judge(glass.Lab(), reaction, by);
  }
  // With no player to pass on, a gas reaction fires only for a block that names its object, and
  // not for "any".
  void OnGas(LabObject& lab, const std::string& reaction) { Judge(lab, reaction, nullptr); }
  void Judge(const LabObject& lab, const std::string& reaction, Player by) {
    // An empty choice of reaction means the same as "any".
    if (Picked(lab, by) && (reaction_.empty() || reaction_ == Lab::Any || reaction_ == reaction)) Fire();
  }
  const std::string reaction_;
};

class Content final : public GlassTrigger {
 public:
  explicit Content(BlockParameters& inputs) : GlassTrigger(inputs) {}

 private:
  void Hook() override { Hear(*LabContainer::ContentChanged, &Content::OnChanged); }
  void OnChanged(LabContainer& glass, Player by) {
    if (Picked(glass.Lab(), by)) Fire();
  }
};

class Overflow final : public GlassTrigger {
 public:
  explicit Overflow(BlockParameters& inputs) : GlassTrigger(inputs) {}

 private:
  void Hook() override { Hear(*LabContainer::Overflowed, &Overflow::OnOverflow); }
  void OnOverflow(LabContainer& glass, Player) {
    // Compares the id directly instead of asking Picked, so "any" has no special meaning here, and
    // who caused the overflow doesn't matter.
    if (glass.Lab().Id() == container_) Fire();
  }
};

class PouredInto final : public GlassTrigger {
 public:
  explicit PouredInto(BlockParameters& inputs) : GlassTrigger(inputs) {}

 private:
  void Hook() override { Hear(*LabContainer::Poured, &PouredInto::OnPoured); }
  // The glass that receives is the one judged; the one poured from is ignored.
  void OnPoured(LabContainer&, LabContainer& into, double, Player by) {
    if (Picked(into.Lab(), by)) Fire();
  }
};

class VolumeReaches final : public GlassTrigger {
 public:
  explicit VolumeReaches(BlockParameters& inputs) : GlassTrigger(inputs), wanted_(inputs.GetFloat("n")) {}

 private:
  void Hook() override { Hear(*LabContainer::ContentChanged, &VolumeReaches::OnChanged); }
  void OnChanged(LabContainer& glass, Player) {
    const double wanted = wanted_.GetValue();
    const LabContainer::Step& step = glass.lastStep;
    // Only the step that crosses the amount upwards fires. With 50 wanted, a step from 45 to 50
    // fires, one from 50 to 55 doesn't, since it began there, and neither does one from 60 down to
    // 40.
    if (glass.Lab().Id() == container_ && step.mlBefore < wanted && step.ml >= wanted) Fire();
  }
  VariableParameter wanted_;
};

// Reaching the value counts, as after the last drop of a titration, and so does passing it.
class PhReaches final : public GlassTrigger {
 public:
  explicit PhReaches(BlockParameters& inputs) : GlassTrigger(inputs), wanted_(inputs.GetFloat("n")) {}

 private:
  // All three values are rounded to two decimals before they are compared, so tiny remainders
  // can't keep a value from being reached: with 7 wanted, 6.996 counts as 7.
  static double Read(double ph) { return Numbers::Round(ph, 2); }
  void Hook() override { Hear(*LabContainer::ContentChanged, &PhReaches::OnChanged); }
  void OnChanged(LabContainer& glass, Player by) {
    const double wanted = Read(wanted_.GetValue()), before = Read(glass.lastStep.phBefore),
                 now = Read(glass.lastStep.ph);
    // The step must begin strictly on one side of the value and end on it or beyond. With 7
    // wanted, 6.5 to 7 fires and so does 8 to 6, but 7 to 8 doesn't, so leaving the value is not
    // taken for reaching it.
    const bool reached = (before < wanted && now >= wanted) || (before > wanted && now <= wanted);
    if (reached && Picked(glass.Lab(), by)) Fire();
  }
  VariableParameter wanted_;
};

// ---- what they tell

template <auto Read, int Otherwise>
float Measure(ExecutableContext*, const std::string& id) {
  // Read is the method of the glass to call, and Otherwise is what the block shows when there is
  // no such glass. Both are fixed where the reporter is registered, as with Ph and 7.
  const auto* glass = Lab::Peek<LabContainer>(id);
  return glass ? static_cast<float>((glass->*Read)()) : static_cast<float>(Otherwise);
}

float AmountIn(ExecutableContext*, const std::string& value) {
  // The value joins a glass and a substance: "12|water" gives the id "12" and the substance
  // "water". With nothing after the bar, or no bar, the glass isn't asked and the answer is 0.
  const Lab::Part part = Lab::Split(value);
  const auto* glass = Lab::Peek<LabContainer>(part.id);
  return glass && !part.what.empty() ? static_cast<float>(glass->AmountOf(part.what)) : 0;
}

bool Contains(ExecutableContext*, const std::string& value) {
  const Lab::Part part = Lab::Split(value);
  const auto* glass = Lab::Peek<LabContainer>(part.id);
  // The same conditions as in AmountIn, but a missing glass or substance gives false.
  return glass && !part.what.empty() && glass->Contains(part.what);
}

}  // namespace

void LabFlowBlocks::AddGlasses() {
  constexpr const char *Glasses = "creator.lab_containers", *Contents = "creator.lab_contents";
  BlockCommandRegistry::Register("lab_fill", {"container", "n", "substance"}, &Fill);
  // The names follow the order of the function's parameters, which differs between commands: Add
  // takes the substance first, Fill the container.
  BlockCommandRegistry::Register("lab_add", {"substance", "n", "container"}, &Add);
  BlockCommandRegistry::Register("lab_pour", {"container", "into", "n"}, &Pour);
  BlockCommandRegistry::Register("lab_empty", {"container"}, &Empty);
  BlockCommandRegistry::Register("lab_heat", {"container", "n"}, &Heat);
  BlockCommandRegistry::Register<Reaction>("trigger_lab_reaction");
  BlockCommandRegistry::Register<Content>("trigger_lab_content");
  BlockCommandRegistry::Register<Overflow>("trigger_lab_overflow");
  BlockCommandRegistry::Register<PouredInto>("trigger_lab_poured");
  BlockCommandRegistry::Register<VolumeReaches>("trigger_lab_volume");
  BlockCommandRegistry::Register<PhReaches>("trigger_lab_ph");
  ValueReporters::Register("reporter_lab_volume", &Measure<&LabContainer::Volume, 0>, Glasses);
  ValueReporters::Register("reporter_lab_ph", &Measure<&LabContainer::Ph, 7>, Glasses);
  ValueReporters::Register("reporter_lab_temp", &Measure<&LabContainer::Temperature, 20>, Glasses);
  // These two reporters choose from the list whose values hold a glass and a substance together,
  // which is why their functions split the value.
  ValueReporters::Register("reporter_lab_amount", &AmountIn, Contents);
  BoolReporters::Register("reporter_lab_contains", &Contains, Contents);
}

}  // namespace Quelt::Interactables
