// What the drop-downs of blocks for glasses offer.
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/blocks/LabLists.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/glass/LabContainer.h"

namespace Quelt::Interactables {

using UI::QueltLoc;

namespace {

constexpr const char *Gone = "lab.flow.unknown", *Gas = "co2";

bool IsGlass(const LabObject& lab) { return lab.node().Get<LabContainer>() != nullptr; }

// Substances stay readable when the scene no longer offers them.
std::string SaySubstance(const std::string& id, const std::string&) {
  const SubstanceDef* substance = LabSubstances::Get(id);
  // The gas is tested first and has words of its own, so its name doesn't depend on the table of
  // substances. An id that is neither the gas nor in the table is shown as it is.
  return id == Gas ? QueltLoc::Get("lab.sub.co2") : substance ? substance->Name() : id;
}

std::string SayReaction(const std::string& id, const std::string&) {
  const ReactionDef* reaction = LabSubstances::Reaction(id);
  // "Any" is no reaction in the table and takes its words from the texts. An unknown reaction
  // shows its id.
  return id == LabFlowBlocks::Any ? QueltLoc::Get("lab.flow.anyReaction") : reaction ? reaction->Name() : id;
}

DropdownList::Options Substances() {
  DropdownList::Options all;
  for (const SubstanceDef* one : LabSubstances::Offered()) all.push_back(one->id);
  return all;
}

DropdownList::Options Reactions() {
  DropdownList::Options all{LabFlowBlocks::Any};
  for (const ReactionDef& one : LabSubstances::AllReactions()) all.push_back(one.id);
  return all;
}

// Pairs each glass present with each offered substance and with the gas: two glasses and three
// substances give 2 x (3 + 1) = 8 choices.
DropdownList::Options Contents() {
  const DropdownList::Options substances = Substances();
  DropdownList::Options all;
  for (const LabObject* lab : LabObject::Present()) {
    // A glass without an id is left out, because the id is what the value finds it by later.
    if (lab->Id().empty() || !IsGlass(*lab)) continue;
    for (const std::string& substance : substances) all.push_back(lab->Id() + "|" + substance);
    all.push_back(lab->Id() + "|" + Gas);
  }
  return all;
}

// "Beaker 2 contains water"; where it is about how much there is, "water in Beaker 2".
std::string SayContent(const std::string& value, const std::string& block) {
  if (value.empty()) return value;
  const LabFlowBlocks::Part part = LabFlowBlocks::Split(value);
  // The glass and the substance are looked up apart. If the glass is gone, its place takes the
  // text for unknown things while the substance keeps its name.
  const LabObject* lab = LabObject::Find(part.id);
  return QueltLoc::Get(block == "reporter_lab_amount" ? "lab.flow.in" : "lab.flow.contains",
                       {lab ? LabLists::NameOf(*lab) : QueltLoc::Get(Gone), SaySubstance(part.what, "")});
}

}  // namespace

void LabFlowBlocks::AddGlassLists() {
  LabLists::AddThings("creator.lab_containers", &IsGlass);
  LabLists::AddThings("creator.lab_containers_any", &IsGlass, "lab.flow.anyContainer");
  DynamicDropdownRegistry::Register("creator.lab_substances", {.options = &Substances, .say = &SaySubstance});
  DynamicDropdownRegistry::Register("creator.lab_reactions", {.options = &Reactions, .say = &SayReaction});
  DynamicDropdownRegistry::Register("creator.lab_contents", {.options = &Contents, .say = &SayContent});
  // The contents are made of objects and substances, so they must be refreshed when either
  // changes. The two other lists here depend only on the substances.
  LabObject::Changed->Listen(Action<>([] { DynamicDropdownRegistry::Changed("creator.lab_contents"); }));
  LabSubstances::Changed->Listen(Action<>([] {
    for (const char* list : {"creator.lab_substances", "creator.lab_reactions", "creator.lab_contents"})
      DynamicDropdownRegistry::Changed(list);
  }));
}

}  // namespace Quelt::Interactables
