/*
 * Lets a maker edit one reaction on a form and puts the result together when it is asked for. Fill
 * splits the draft into two ingredients, one product and a remainder without controls; the
 * controls then write into those shares or straight into the draft. Result joins them again, and
 * trying, comparing and saving go through it. The draft must be set before Fill is called.
 */
#include "app/lab/studio/LabReactionEditor.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/lab/studio/LabLibrary.h"
#include "app/lab/studio/LabStudio.h"
#include "app/lab/studio/LabTry.h"
#include "app/making/panels/FormRows.h"
#include "base/Text.h"
#include "engine/interface/canvas/BelongsTo.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Interactables {

using namespace Creator;
using UI::QueltToasts, UI::ToastKind;

void LabReactionEditor::Fill(Node& footer) {
  // The first two in the map's order get controls, the rest is set aside. With uses x 1, y 2 and z
  // 1, a_ holds x, b_ holds y, and otherUses_ keeps z with 1. This must precede the rows, which
  // show these values.
  for (const auto& [id, amount] : draft.uses) {
    if (a_.id.empty())
      a_ = {id, amount};
    else if (b_.id.empty())
      b_ = {id, amount};
    else
      otherUses_[id] = amount;
  }
  for (const auto& [id, amount] : draft.makes) {
    if (product_.id.empty())
      product_ = {id, amount};
    else
      otherMakes_[id] = amount;
  }
  LabStudio::Names(node(), draft.name);
  AddIngredients();
  AddEffects();
  CreatorUI::Button(footer, "lab.studio.try", ButtonVariant::Secondary, "visibility",
                    {this, [this] { LabTry::Run(Result()); }});
  CreatorUI::Button(footer, "common.save", ButtonVariant::Primary, "check", {this, [this] { Save().Forget(); }});
  // Taken from Result and not from the draft, so that IsChanged compares two records put together
  // the same way. A value that is changed and set back counts as unchanged.
  before_ = Record::Write(Result());
}

bool LabReactionEditor::IsChanged() const { return Record::Write(Result()) != before_; }

// Fills the list from the substances that aren't solid. ids and words run in parallel, with "none"
// as an empty id at place 0, so the place chosen leads straight to the id. The action writes into
// the share itself, which therefore has to be a member that lives as long as the row.
void LabReactionEditor::Pick(const char* key, Share& share) {
  std::string& id = share.id;
  std::vector<std::string> ids{""}, words{QueltLoc::Get("lab.value.none")};
  int chosen = 0;
  for (const SubstanceDef& one : LabSubstances::All()) {
    if (one.solid > 0) continue;
    // Read before the push: the first substance listed finds one entry, "none", and so has place
    // 1.
    if (one.id == id) chosen = static_cast<int>(ids.size());
    ids.push_back(one.id);
    words.push_back(one.Name());
  }
  Box& row = CreatorUI::LabelledRow(node(), key, LabStudio::LabelWidth);
  CreatorUI::Dropdown(row, words, chosen,
                      {this,
                       [this, &id, ids](int place) {
                         id = ids[static_cast<size_t>(place)];
                         Check();
                       }})
      .node()
      .name = key;
  share.warning = CreatorUI::Words(node(), "", TextRole::BodySmall, ColorRole::Warning).SetTags(false).SetWrap(true);
  share.warning->node().Add<BelongsTo>();
}

void LabReactionEditor::AddIngredients() {
  CreatorUI::Overline(node(), "lab.studio.when");
  Pick("lab.studio.a", a_);
  Pick("lab.studio.b", b_);
  const FormRows rows(node(), LabStudio::LabelWidth);
  rows.Number("lab.studio.ratioA", a_.amount, 0.1f, 10, {this, [this](float to) { a_.amount = to; }});
  rows.Number("lab.studio.ratioB", b_.amount, 0.1f, 10, {this, [this](float to) { b_.amount = to; }});
  rows.Number("lab.studio.minTemp", std::isnan(draft.minTemp) ? 0 : draft.minTemp, -50, 400,
              {this, [this](float to) { draft.minTemp = to > 0 ? to : ReactionDef().minTemp; }});
  CreatorUI::Overline(node(), "lab.studio.then");
  Pick("lab.studio.makes", product_);
  // Comes after the three picks, because they make the labels in which the warnings stand.
  Check();
}

// Reactions count the amount of a substance. A liquid without a concentration has none.
void LabReactionEditor::Check() {
  for (const Share* share : {&a_, &b_, &product_}) {
    const SubstanceDef* substance = LabSubstances::Get(share->id);
    // A warning only: Save doesn't ask for a concentration. An empty choice gives no warning.
    const bool warns = substance && substance->conc <= 0;
    if (!share->warning) continue;
    if (warns) share->warning->SetText(QueltLoc::Get("lab.studio.noConc", {substance->Name()}));
    share->warning->node().SetActive(warns);
  }
}

void LabReactionEditor::AddEffects() {
  const FormRows rows(node(), LabStudio::LabelWidth);
  // The actions capture the member pointer by value, since they run after this function has
  // returned. The rows are used just while building.
  const auto number = [&](const char* key, float ReactionDef::* field, float least, float most) {
    rows.Number(key, draft.*field, least, most, {this, [this, field](float to) { draft.*field = to; }});
  };
  const auto flag = [&](const char* key, const char* hint, bool ReactionDef::* field) {
    CreatorUI::SwitchRow(node(), key, hint, draft.*field, {this, [this, field](bool on) { draft.*field = on; }});
  };
  CreatorUI::SwitchRow(node(), "lab.studio.solid", "", !draft.solid.empty(), {this, [this](bool on) {
                                                                                // The colour itself says whether a solid forms;
                                                                                // empty means none. Switching on therefore needs a
                                                                                // colour to begin with, and AddSolid then shows or
                                                                                // hides the swatches.
                                                                                draft.solid = on ? "#F2F2F2" : "";
                                                                                AddSolid();
                                                                              }});
  solid_ = CreatorUI::Column(node(), "Solid", 0).node();
  AddSolid();
  // Also kept as text, where empty means none. A draft with another gas keeps it until the switch
  // is moved.
  CreatorUI::SwitchRow(node(), "lab.studio.gas", "", !draft.gas.empty(),
                       {this, [this](bool on) { draft.gas = on ? "co2" : ""; }});
  number("lab.studio.bubbles", &ReactionDef::bubbles, 0, 1);
  number("lab.studio.seconds", &ReactionDef::seconds, 0, 60);
  flag("lab.studio.foam", "", &ReactionDef::foam);
  number("lab.studio.heat", &ReactionDef::heat, -200, 200);
  flag("lab.studio.faster", "lab.studio.faster.hint", &ReactionDef::fasterWhenHot);
}

// Runs once while the form is built and again at each turn of the switch, so it empties the column
// first, else the swatches would pile up.
void LabReactionEditor::AddSolid() {
  CreatorUI::Clear(*solid_);
  solid_->SetActive(!draft.solid.empty());
  if (draft.solid.empty()) return;
  // The colour that the switch sets stands first, so that it can be found among the swatches.
  std::vector<std::string> colours{"#F2F2F2"};
  colours.insert(colours.end(), CreatorUI::Palette.begin(), CreatorUI::Palette.end());
  CreatorUI::Swatches(*solid_, colours, draft.solid, {this, [this](const std::string& hex) { draft.solid = hex; }});
}

ReactionDef LabReactionEditor::Result() const {
  ReactionDef result = draft;
  result.uses = {};
  result.makes = {};
  for (const Share* share : {&a_, &b_}) {
    if (!share->id.empty()) result.uses[share->id] = share->amount;
  }
  if (!product_.id.empty()) result.makes[product_.id] = product_.amount;
  // emplace leaves an entry that is there already, so a share chosen above wins over the
  // remainder. If otherUses_ has z with 1 and the maker picks z as an ingredient with 2, the
  // result holds z with 2.
  for (const auto& [id, amount] : otherUses_) result.uses.emplace(std::string(id), float{amount});
  for (const auto& [id, amount] : otherMakes_) result.makes.emplace(std::string(id), float{amount});
  return result;
}

Task<bool> LabReactionEditor::Save() {
  // Needs two different ingredients: with the same one twice, Result would hold a single entry. A
  // product may be missing.
  if (a_.id.empty() || b_.id.empty() || a_.id == b_.id) {
    QueltToasts::ShowKey("lab.studio.needTwo", ToastKind::Warning);
    co_return false;
  }
  if (Text::IsBlank(draft.name.Get())) {
    LabStudio::AskForName(node());
    co_return false;
  }
  // A second press while the first save runs ends here. It stands after the checks, so that a
  // refused attempt doesn't leave saving_ set.
  if (std::exchange(saving_, true)) co_return false;
  const Ref<LabReactionEditor> self(*this);
  const bool kept = co_await LabLibrary::Save(Result());
  // The window may have been closed during the wait. Then no member may be touched, and just the
  // answer is passed on.
  if (!self) co_return kept;
  saving_ = false;
  if (kept) Saved();
  co_return kept;
}

}  // namespace Quelt::Interactables
