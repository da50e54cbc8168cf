/*
 * Works out what the card of one lab object holds for the person here, as a value that can be
 * compared with the last one. `Of` settles first whether they edit and whether they may use the
 * object, since status, name, hazards, deeds and rows all depend on that. `ReadingsOf` and
 * `ContentsOf` ask the components on the object's node for live figures and words, and the page
 * keeps just the captions' keys.
 */
#include "app/lab/card/LabCardPage.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/lab/card/ILabContents.h"
#include "app/lab/card/LabRows.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/stations/LabReset.h"
#include "app/lab/stations/LabStation.h"

namespace Quelt::Interactables {

using namespace Creator;

namespace {

// The first case that fits wins: editing, then somebody else's use, then a missing right, then the
// station's title, or nothing without a station.
std::string Status(const LabObject& lab, const LabCardPage& page) {
  if (page.editing) return QueltLoc::Get("lab.status.editing");
  if (LabNet::TakenByOther(lab)) return QueltLoc::Get("lab.toast.inUse", {LabCardPage::HolderOf(lab)});
  if (!lab.MayUse()) {
    const std::string claim = LabClaims::Words(LabClaims::ClaimId(lab));
    return claim.empty() ? QueltLoc::Get("lab.status.notForYou") : claim;
  }
  const LabStation* station = LabStation::Of(lab);
  return station ? station->Title() : "";
}

// A host may use it although somebody else holds it; `Status` still names the holder to them.
bool MayUseNow(const LabObject& lab) {
  return lab.MayUse() && (!LabNet::TakenByOther(lab) || QueltPlayers::HostsHere());
}

// Who edits needs neither the right of use nor leave from the movement, but without a `LabTurn`
// below the node nobody turns it.
bool MayTurn(const LabObject& lab) {
  return lab.node().Below<LabTurn>() && (LabEdit::Owner() || (MayUseNow(lab) && lab.MovementAllowsTurn()));
}

bool MayReset(const LabObject& lab, const LabCardPage& page) {
  return lab.kind != LabStation::KindId && (page.editing || LabReset::MayReset(lab));
}

// An item that is worn offers to be taken off.
std::string LabelOf(const LabObject& lab, const ActionDef& action) {
  if (action.id == "hold" && LabWear::Wears(LabWear::Tongs)) return "lab.a.putDown";
  if (action.id != "wear") return action.LabelKey(lab.kind);
  // Whatever is neither goggles nor coat counts as gloves, so another kind to wear needs its own
  // case here.
  const char worn = lab.kind == "goggles" ? LabWear::Goggles : lab.kind == "coat" ? LabWear::Coat : LabWear::Gloves;
  return LabWear::Wears(worn) ? "lab.a.takeOff" : "lab.a.wear";
}

// The content of a glass whose name is a secret isn't shown.
bool Seen(const LabObject& lab, const ParamDef& param, bool editing) {
  // Comes before the test for editing: a setting that doesn't apply is left out for editors too.
  if (param.showIf && !param.showIf(lab)) return false;
  if (editing) return true;
  if (param.type == ParamType::Substance && lab.Block().labelMode != LabBlock::Real) return false;
  return param.type != ParamType::Substances && lab.AccessOf(param.key) != Access::Hidden;
}

}  // namespace

bool LabCardPage::IsFact(const LabObject& lab, const ParamDef& param, const Json& value) {
  if (param.type == ParamType::Bool) return value == true;
  return param.type != ParamType::Substance || LabRows::ValueWords(lab, param, value) != lab.Shown();
}

std::string LabCardPage::HolderOf(const LabObject& lab) {
  const RoomPlayer* holder = QueltCreatorNet::Find(LabNet::Holder(lab));
  return holder ? QueltCreatorNet::NameOf(holder) : "?";
}

std::vector<ILabReadout::Reading> LabCardPage::ReadingsOf(const LabObject& lab) {
  std::vector<ILabReadout::Reading> all;
  for (const Own<Component>& part : lab.node().components()) {
    if (auto* device = dynamic_cast<ILabReadout*>(part.Get())) device->Readouts(all);
  }
  // Cards keep them longer than the thing may be there.
  for (ILabReadout::Reading& reading : all) {
    // The reading's own function moves into the new one, which asks first whether the node is
    // still there and gives no words once it is gone.
    reading.value = [thing = Ref<Node>(lab.node()), value = std::move(reading.value)] {
      return thing ? value() : std::string();
    };
  }
  // Whoever may turn it reads that beside the slider.
  if (MayTurn(lab)) std::erase_if(all, [](const auto& reading) { return reading.key == "lab.read.angle"; });
  return all;
}

std::string LabCardPage::ContentsOf(const LabObject& lab) {
  const auto* inside = lab.node().Get<ILabContents>();
  const std::string words = inside ? inside->ContentsWords() : "";
  // A glass with a single liquid: the card's title names it, and its volume stands among the readings.
  const bool isSaid = words.starts_with(lab.Shown() + " ") && words.find(" · ") == std::string::npos;
  // With "Water" shown, "Water 50 ml" gives nothing, while "Water 50 ml · Salt 2 g" stays whole.
  // The space after the name keeps "Salt" from matching "Salty water".
  return isSaid ? "" : words;
}

LabCardPage LabCardPage::Of(const LabObject& lab) {
  LabCardPage page;
  page.editing = LabEdit::Owner();
  page.mayUse = MayUseNow(lab);
  page.name = page.editing ? lab.RealName() : lab.Shown();
  page.status = Status(lab, page);
  page.info = lab.Block().info.value_or("");
  for (const ILabReadout::Reading& reading : ReadingsOf(lab)) page.readings.push_back(reading.key);
  const auto* inside = lab.node().Get<ILabContents>();
  // Just `Hidden` holds the codes back from learners; `Seen` is stricter and drops the substance
  // for whatever isn't `Real`.
  if (inside && (page.editing || lab.Block().labelMode != LabBlock::Hidden)) page.hazards = inside->HazardCodes();
  const KindDef* kind = lab.Def();
  if (!kind) return page;

  if (page.mayUse || page.editing) {
    for (const ActionDef& action : kind->actions) {
      if (!action.shown || action.shown(lab)) page.deeds.push_back({action.id, LabelOf(lab, action), action.icon});
    }
    page.mayReset = MayReset(lab, page);
  }
  for (const ParamDef& param : kind->parameters) {
    if (!Seen(lab, param, page.editing)) continue;
    // Who may not use it still gets the rows, to read.
    const bool mayChange = page.editing || (page.mayUse && lab.MayChange(param.key));
    page.rows.push_back({param.key, lab.Value(param.key), mayChange});
  }
  // `ReadingsOf` drops the angle by the same test, so it never stands on the card twice.
  if (MayTurn(lab)) page.rows.push_back({"angle", FromFloat(lab.Number("angle", 0)), true});
  return page;
}

}  // namespace Quelt::Interactables
