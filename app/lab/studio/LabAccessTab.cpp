/*
 * Builds the inspector page on which a maker sets who may use a lab object and how it is handled
 * and labelled. Build keeps the object in lab_ and adds the rows from top to bottom, each showing
 * what the object's LabBlock holds now. The controls write through Change, which saves a whole
 * block and has the page built again, so rows that depend on another choice appear or go.
 */
#include "app/lab/studio/LabAccessTab.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/Who.h"
#include "app/interface/panels/FieldName.h"
#include "app/lab/card/LabRows.h"
#include "app/lab/core/LabTurn.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/nodes/ApiObjectGrabbable.h"

namespace Quelt::Interactables {

using namespace Creator;

// Sums up in one text what the page depends on: the block as a record, and whether the object
// stands on a station, because AddOwnership picks its hint by that. Empty for an object that is no
// lab object.
std::string LabAccessTab::Said(const RuntimeMadeObject& object) const {
  const auto* lab = object.node().Get<LabObject>();
  return lab ? Record::Write(lab->Block(), Record::Blocks) + (lab->Station ? "on a station" : "") : "";
}

// Works on a copy of the block and saves it whole, so fields that the change leaves alone keep
// their values. Rebuild comes after Save, else the page would be drawn from the old block. Does
// nothing once the object is gone.
template <class F>
void LabAccessTab::Change(F change) {
  if (!lab_) return;
  LabBlock block = lab_->Block();
  change(block);
  lab_->Save(block);
  QueltInspectorTabs::Rebuild(Id());
}

void LabAccessTab::Build(Node& page, RuntimeMadeObject& object) {
  lab_ = Ref<LabObject>(object.node().Get<LabObject>());
  if (!lab_) return;
  // A station keeps its ownership in its own value "own", which LabStation::Personal reads, and
  // not in the block's field that AddOwnership sets.
  if (lab_->kind != "station") AddOwnership(page);
  FormRows(page, LabelWidth)
      .Choose("lab.access.use", Who::Choices(), lab_->Block().use,
              {this, [this](const std::string& who) { Change([&](LabBlock& block) { block.use = who; }); }});
  AddHandling(page);
  AddWords(page);
  FormRows::Buttons(page, "lab.access.readings",
                    {{Readings::Scene, "lab.read.scene"},
                     {Readings::Always, "lab.read.always"},
                     {Readings::Instrument, "lab.read.instrument"},
                     {Readings::Never, "lab.read.never"}},
                    lab_->Block().readings, Sets(&LabBlock::readings));
  AddWhoChanges(page);
}

// ---- pieces

Action<const std::string&> LabAccessTab::Sets(std::string LabBlock::* field) {
  // The member pointer is captured by value because the action outlives this call. One function so
  // serves ownership, readings and labelMode.
  return {this, [this, field](const std::string& now) { Change([&](LabBlock& block) { block.*field = now; }); }};
}

// ---- the page

void LabAccessTab::AddOwnership(Node& page) {
  FormRows::Buttons(page, "lab.access.own",
                    {{LabBlock::Shared, "lab.access.shared"}, {LabBlock::Personal, "lab.access.personal"}},
                    lab_->Block().ownership, Sets(&LabBlock::ownership));
  CreatorUI::Hint(page, lab_->Station ? "lab.access.inStation" : "lab.access.own.hint");
}

void LabAccessTab::AddHandling(Node& page) {
  CreatorUI::SwitchRow(
      page, "lab.access.lock", "lab.access.lock.hint", lab_->Block().locking != LabBlock::Together,
      {this, [this](bool on) {
         Change([&](LabBlock& block) { block.locking = on ? LabBlock::OneAtATime : LabBlock::Together; });
       }});
  const auto* hands = lab_->node().Get<ApiObjectGrabbable>();
  // What holds in effect, asked of the grabbable itself; without one the switch shows off.
  const bool taken = hands && hands->MayCarry();
  if (lab_->node().Below<LabTurn>()) {
    CreatorUI::SwitchRow(page, "lab.access.turn", "", lab_->MovementAllowsTurn(),
                         {this, [this, taken](bool on) {
                            Change([&](LabBlock& block) {
                              block.movement = on ? Movements::Rotate : Movements::Fixed;
                              // Writes down the carrying as it was when the page was built, so
                              // that a new movement doesn't change it along the way. The page is
                              // rebuilt after each change, which keeps the captured value fresh.
                              block.pickUp = taken;
                            });
                          }});
  }
  CreatorUI::SwitchRow(page, "lab.access.pick", "", taken,
                       {this, [this](bool on) { Change([&](LabBlock& block) { block.pickUp = on; }); }});
}

void LabAccessTab::AddWords(Node& page) {
  const LabBlock& block = lab_->Block();
  FormRows::Buttons(page, "lab.access.label",
                    {{LabBlock::Real, "lab.label.real"},
                     {LabBlock::Custom, "lab.label.custom"},
                     {LabBlock::Hidden, "lab.label.hiddenChoice"}},
                    block.labelMode, Sets(&LabBlock::labelMode));
  // The field for the maker's own words exists just in this mode. Choosing the mode rebuilds the
  // page, and that brings the field in or takes it away.
  if (block.labelMode == LabBlock::Custom) {
    CreatorUI::Field(
        page, "lab.label.placeholder", block.label.value_or(""),
        {this, [this](const std::string& typed) { Change([&](LabBlock& changed) { changed.label = typed; }); }});
  }
  FieldName(page, "lab.access.info");
  CreatorUI::Area(
      page, "lab.access.info.placeholder", block.info.value_or(""),
      {this, [this](const std::string& typed) { Change([&](LabBlock& changed) { changed.info = typed; }); }});
}

void LabAccessTab::AddWhoChanges(Node& page) {
  if (!lab_->Def()) return;
  bool first = true;
  // Lists the parameters that are Changeable, and puts the heading before the first of them, so
  // that an object with none shows no heading. The key is copied into the action, which runs long
  // after the loop.
  for (const ParamDef& param : lab_->Def()->parameters) {
    if (lab_->AccessOf(param.key) != Access::Changeable) continue;
    if (std::exchange(first, false)) CreatorUI::Label(page, "lab.access.whoChanges", TextRole::BodyStrong);
    FormRows(page, LabelWidth)
        .Choose(param.LabelKey(lab_->kind), Who::Choices(), lab_->WhoOf(param.key),
                {this, [this, key = param.key](const std::string& who) {
                   Change([&](LabBlock& block) { block.who[key] = who; });
                 }});
  }
}

}  // namespace Quelt::Interactables
