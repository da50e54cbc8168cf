#include "app/lab/chemistry/LabSubstances.h"

#include "app/lab/chemistry/BuiltInSubstances.h"
#include "base/Log.h"
#include "base/Text.h"

namespace Quelt::Interactables {

namespace {

struct Definitions {
  std::vector<SubstanceDef> substances;
  std::vector<ReactionDef> reactions;
};

struct Catalogue {
  Definitions scene, mine;
  std::vector<std::string> offered;
  std::optional<ReactionDef> trial;
  Definitions all;  // each id once: the program's, else the scene's, else one's own
  std::map<std::string, size_t, std::less<>> places;
  std::vector<LabSubstances::Known> known;
};

template <class T>
void AddNew(std::vector<T>& to, const std::vector<T>& more) {
  for (const T& one : more) {
    if (!one.id.empty() && !std::ranges::count(to, one.id, &T::id)) to.push_back(one);
  }
}

template <class T>
bool Has(const std::vector<T>& list, std::string_view id) {
  return std::ranges::find(list, id, &T::id) != list.end();
}

void ListReactions(Catalogue& catalogue) {
  catalogue.known.clear();
  const auto add = [&](const ReactionDef& reaction) {
    uint64_t needs = 0;
    for (const auto& [id, amount] : reaction.uses) needs |= LabSubstances::Mark(id);
    catalogue.known.push_back({&reaction, needs});
  };
  for (const ReactionDef& one : catalogue.all.reactions) {
    const bool counts = one.builtIn || Has(catalogue.scene.reactions, one.id);
    if (counts && !(catalogue.trial && catalogue.trial->id == one.id)) add(one);
  }
  if (catalogue.trial) add(*catalogue.trial);
}

void Join(Catalogue& catalogue) {
  Definitions& all = catalogue.all;
  all = {BuiltInSubstances::Substances(), BuiltInSubstances::Reactions()};
  for (const Definitions* more : {&catalogue.scene, &catalogue.mine}) {
    AddNew(all.substances, more->substances);
    AddNew(all.reactions, more->reactions);
  }
  catalogue.places.clear();
  for (size_t at = 0; at < all.substances.size(); ++at) catalogue.places[all.substances[at].id] = at;
  ListReactions(catalogue);
}

Catalogue& All() {
  static PerRun<Catalogue> catalogue;
  if (catalogue->places.empty()) Join(catalogue);
  return catalogue;
}

void Change() {
  Join(All());
  (*LabSubstances::Changed)();
}

// One that can't be read is left out; the others still count.
template <class T>
std::vector<T> ReadAll(const Json& list) {
  std::vector<T> all;
  if (!list.is_array()) return all;
  for (const Json& one : list) {
    if (Reading<T> read = Record::Read<T>(one, Record::Blocks))
      all.push_back(std::move(*read));
    else
      Log::Warning("[Lab] Could not read a definition of the scene: " + read.why);
  }
  return all;
}

}  // namespace

const SubstanceDef* LabSubstances::Get(std::string_view id) {
  const Catalogue& catalogue = Quelt::Interactables::All();
  auto found = catalogue.places.find(id);
  return found == catalogue.places.end() ? nullptr : &catalogue.all.substances[found->second];
}

const ReactionDef* LabSubstances::Reaction(std::string_view id) {
  const std::vector<ReactionDef>& all = AllReactions();
  auto found = std::ranges::find(all, id, &ReactionDef::id);
  return found == all.end() ? nullptr : &*found;
}

const std::vector<SubstanceDef>& LabSubstances::All() { return Quelt::Interactables::All().all.substances; }
const std::vector<ReactionDef>& LabSubstances::AllReactions() { return Quelt::Interactables::All().all.reactions; }
const std::vector<LabSubstances::Known>& LabSubstances::Reactions() { return Quelt::Interactables::All().known; }

std::vector<const SubstanceDef*> LabSubstances::Offered() {
  (*Offering)();
  const std::vector<std::string>& wanted = Quelt::Interactables::All().offered;
  std::vector<const SubstanceDef*> offered;
  for (const SubstanceDef& one : All()) {
    if (!one.onlyMade && (wanted.empty() || std::ranges::count(wanted, one.id))) offered.push_back(&one);
  }
  std::ranges::stable_sort(
      offered, [](const SubstanceDef* a, const SubstanceDef* b) { return Text::Order(a->Name(), b->Name()) < 0; });
  return offered;
}

LabSubstances::Trial::Trial(ReactionDef reaction) {
  Quelt::Interactables::All().trial = std::move(reaction);
  ListReactions(Quelt::Interactables::All());
}

LabSubstances::Trial::~Trial() {
  Quelt::Interactables::All().trial.reset();
  ListReactions(Quelt::Interactables::All());
}

void LabSubstances::SetMine(std::vector<SubstanceDef> substances) {
  Quelt::Interactables::All().mine.substances = std::move(substances);
  Change();
}

void LabSubstances::SetMine(std::vector<ReactionDef> reactions) {
  Quelt::Interactables::All().mine.reactions = std::move(reactions);
  Change();
}

bool LabSubstances::IsOnlyMine(std::string_view substance) {
  const SubstanceDef* known = Get(substance);
  return known && !known->builtIn && !Has(Quelt::Interactables::All().scene.substances, substance);
}

void LabSubstances::Carry(const Json& carried) {
  Quelt::Interactables::All().scene = {ReadAll<SubstanceDef>(PartOf(carried, "subs")),
                                       ReadAll<ReactionDef>(PartOf(carried, "reactions"))};
  Change();
}

void LabSubstances::Offer(std::vector<std::string> substances) {
  Quelt::Interactables::All().offered = std::move(substances);
}

Json LabSubstances::CarryFor(const std::vector<std::string>& substances, std::string_view saved) {
  const Catalogue& catalogue = Quelt::Interactables::All();
  Definitions newest;
  std::ranges::copy_if(catalogue.mine.substances, std::back_inserter(newest.substances),
                       [&](const SubstanceDef& one) { return one.id == saved; });
  std::ranges::copy_if(catalogue.mine.reactions, std::back_inserter(newest.reactions),
                       [&](const ReactionDef& one) { return one.id == saved; });
  for (const Definitions* more : {&catalogue.scene, &catalogue.mine}) {
    AddNew(newest.substances, more->substances);
    AddNew(newest.reactions, more->reactions);
  }
  const auto isBuiltIn = [](const auto* one) { return one && one->builtIn; };
  const auto carries = [&](std::string_view id) { return std::ranges::count(substances, id) > 0; };
  const auto isThere = [&](const auto& used) {
    return carries(used.first) || isBuiltIn(Get(used.first)) || !Get(used.first);  // what is no substance is a gas
  };
  Json carried = {{"subs", Json::array()}, {"reactions", Json::array()}};
  for (const SubstanceDef& one : newest.substances) {
    if (!isBuiltIn(Get(one.id)) && carries(one.id)) carried["subs"].push_back(Record::ToTree(one, Record::Blocks));
  }
  for (const ReactionDef& one : newest.reactions) {
    if (!isBuiltIn(Reaction(one.id)) && std::ranges::all_of(one.uses, isThere))
      carried["reactions"].push_back(Record::ToTree(one, Record::Blocks));
  }
  return carried;
}

Color LabSubstances::IndicatorAt(float ph) {
  static constexpr Color Scale[]{
      {0.82f, 0.08f, 0.08f}, {0.88f, 0.15f, 0.08f}, {0.95f, 0.3f, 0.08f},  {1, 0.5f, 0.1f},      {1, 0.68f, 0.1f},
      {0.98f, 0.85f, 0.12f}, {0.7f, 0.85f, 0.2f},   {0.2f, 0.68f, 0.25f},  {0.1f, 0.6f, 0.5f},   {0.15f, 0.42f, 0.78f},
      {0.3f, 0.26f, 0.75f},  {0.42f, 0.18f, 0.68f}, {0.48f, 0.14f, 0.62f}, {0.5f, 0.12f, 0.58f}, {0.5f, 0.1f, 0.55f}};
  ph = std::clamp(ph, 0.0f, 14.0f);
  const int below = std::min(static_cast<int>(ph), 13);
  return Lerp(Scale[below], Scale[below + 1], ph - static_cast<float>(below));
}

}  // namespace Quelt::Interactables
