/*
 * Holds the values and rules of one lab object and carries changes to the room and to the object's
 * parts. Reading looks in `live_`, then in `block_`, then at the kind. Adopt fills `block_` when
 * the record comes, and the first time it also loads `live_` from the room. A player's change
 * passes the checks in Set and goes out as a deed. Write hands new values to the current LabBatch
 * if there is one; without it, only the deciding device changes `live_` directly, queues the
 * object in LabNet and tells the parts through Raise.
 */
#include "app/lab/core/LabObject.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/Who.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/lab/chemistry/LabMix.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabBatch.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabRunner.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/QueltUsable.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Interactables {

using Creator::QueltCreatorNet, Creator::QueltPlayers;
using UI::QueltLoc;

namespace {

// Value and SetupValue return references, so "no value" needs an object that outlives the call.
const Json None;

std::string StateKey(std::string_view key) { return "s." + std::string(key); }
std::string AccessKey(std::string_view key) { return "a." + std::string(key); }

// Compares with a string_view, so no string is built for the key. The pointer leads into the map
// itself and holds only until that map changes.
template <class T>
const T* FindIn(const ByName<T>& map, std::string_view key) {
  for (const auto& [name, value] : map) {
    if (name == key) return &value;
  }
  return nullptr;
}

// Things that a host or a script has taken from a player.
bool IsBarred(const std::string& id, LabObject::Player player) {
  // The own device asks QueltUsable directly; for somebody else the answer comes from the
  // comma-separated list of ids in their player info.
  if (!player || player == QueltCreatorNet::Me()) return !QueltUsable::Allowed(id);
  const auto barred = Text::Split(QueltCreatorNet::Info(player, QueltUsable::InfoKey), ",");
  return std::ranges::find(barred, id) != barred.end();
}

// Something else may have been poured into a bottle. Empty: what it holds now is a mix, or a secret.
std::string NameOfContent(const LabObject& bottle) {
  constexpr double Nearly = 0.95;  // of all that is in it
  if (bottle.State(LabObject::Secret) == true) return {};
  std::string id = bottle.Text("substance");
  const LabMix mix = LabMix::FromJson(bottle.State("mix"));
  if (!mix.Empty()) {
    // A mix that isn't empty overrides the "substance" value. With a volume of 200, a liquid must
    // reach 190 to give the bottle its name; a mix of 150 and 50 has none.
    const ByName<double> liquids = mix.Liquids();
    const auto most =
        std::ranges::find_if(liquids, [least = Nearly * mix.Volume()](const auto& one) { return one.second >= least; });
    id = most == liquids.end() ? "" : most->first;
  }
  const SubstanceDef* known = LabSubstances::Get(id);
  return known ? known->Name() : "";
}

}  // namespace

// ---- finding them

const std::string& LabObject::Id() const {
  // Id returns a reference, so the empty id must live on after the call.
  static const std::string without;
  const RuntimeMadeObject* made = Made();
  return made ? made->objectApiID : without;
}

LabObject* LabObject::Find(std::string_view id) {
  // Objects that have no element yet have an empty id too, and the search would return the first
  // of them.
  if (id.empty()) return nullptr;
  auto found = std::ranges::find_if(Present(), [&](const LabObject* one) { return one->Id() == id; });
  return found == Present().end() ? nullptr : *found;
}

void LabObject::OfKind(std::string_view kind, std::vector<LabObject*>& into) {
  into.clear();
  std::ranges::copy_if(Present(), std::back_inserter(into), [&](const LabObject* one) { return one->kind == kind; });
}

void LabObject::OnCreate() {
  // This comes before Woken, so that its listeners can already use Made and Id.
  made_ = Ref<RuntimeMadeObject>(node().Get<RuntimeMadeObject>());
  LabRunner::Ensure();
  (*Woken)(*this);
}

void LabObject::OnShown() { (*Changed)(); }

// Its record may say nothing of the lab, then it is as its kind has it.
void LabObject::OnStart() {
  // Adopt may have run before this is called; an empty block would then wipe out the set-up that
  // came with the record.
  const auto begin = [this] {
    if (!adopted_) Adopt({});
  };
  if (RuntimeMadeObject* made = Made())
    made->WhenKnown({this, begin});
  else
    begin();
}

void LabObject::OnHidden() { (*Changed)(); }

// Takes it off the list of objects to be sent; values that haven't gone out yet are dropped.
void LabObject::OnDestroy() { LabNet::Forget(*this); }

void LabObject::Adopt(const LabBlock& block) {
  // The comparison has to happen before `block_` is replaced. It looks at the values alone, so a
  // new label or new access rules leave what play has done as it is.
  const bool first = !std::exchange(*adopted_, true), otherSetup = !first && block.values != block_.values;
  block_ = LabBlock(block);
  // The kind of the object itself wins over the one in the record.
  block_.kind = kind;
  if (first) {
    // Only the first time: later on `live_` may hold values that the room hasn't got yet.
    live_ = LabNet::Read(Id());
  } else if (otherSetup && !live_->empty() && QueltCreatorNet::Decides()) {
    RestoreLive(Json::object());  // what play has made of the old set-up would hide the new one
  }
  Raise({});
  (*Changed)();
}

// ---- values

const Json& LabObject::Value(std::string_view key) const {
  const Json& live = PartOf(live_, key);
  // A null in `live_` counts as no value, so writing null during play lets the set-up show through
  // again.
  return live.is_null() ? SetupValue(key) : live;
}

const Json& LabObject::SetupValue(std::string_view key) const {
  if (const Json* set = FindIn(block_.values, key); set && !set->is_null()) return *set;
  const KindDef* def = Def();
  const ParamDef* parameter = def ? def->Param(key) : nullptr;
  return parameter ? parameter->def : None;
}

const Json& LabObject::State(std::string_view key) const { return PartOf(live_, StateKey(key)); }

std::string LabObject::Text(std::string_view key) const {
  const Json& value = Value(key);
  if (value.is_null()) return {};
  // Other types come as JSON text: the number 5 gives "5", and true gives "true".
  return value.is_string() ? value.get<std::string>() : WriteJson(value);
}

bool LabObject::Bool(std::string_view key) const {
  const Json& value = Value(key);
  // Only true and the text "true" count; the number 1 is false.
  return value == true || value == "true";
}

float LabObject::Number(std::string_view key, float fallback) const {
  const Json& value = Value(key);
  float number = fallback;
  if (value.is_number())
    number = value.get<float>();
  else if (value.is_string())
    number = Numbers::ParseFloat(value.get_ref<const std::string&>()).value_or(fallback);
  return std::isfinite(number) ? number : fallback;  // 1e300 is none
}

// ---- who may do what

Access LabObject::AccessOf(std::string_view key) const {
  const Json& inPlay = PartOf(live_, AccessKey(key));
  const std::string* set = FindIn(block_.access, key);
  // What scripts have allowed in play goes before the set-up: "c" under "a." + key opens a value
  // that the block hides with "h".
  const std::string code = inPlay.is_string() ? inPlay.get<std::string>() : set ? *set : std::string();
  if (code == "h") return Access::Hidden;
  if (code == "c") return Access::Changeable;
  const KindDef* def = Def();
  const ParamDef* parameter = def ? def->Param(key) : nullptr;
  // The kind's default holds only where neither layer has a code. An unknown code, or a key that
  // the kind doesn't have, means visible.
  return code.empty() && parameter ? parameter->DefaultAccess() : Access::Visible;
}

std::string_view LabObject::WhoOf(std::string_view key) const {
  const std::string* rule = FindIn(block_.who, key);
  // The view points into `block_`, so it mustn't be kept beyond the next Adopt.
  return rule ? std::string_view(*rule) : Who::All;
}

bool LabObject::MayUse(Player player) const {
  const bool me = !player || player == QueltCreatorNet::Me();
  // This exemption is for the player of this device alone. For anybody else all three checks below
  // must agree.
  if (me && LabEdit::Owner()) return true;
  return Who::Allows(block_.use, player) && !IsBarred(Id(), player) && LabClaims::MayUse(*this, player);
}

bool LabObject::MayChange(std::string_view key, Player player) const {
  const bool me = !player || player == QueltCreatorNet::Me();
  if (me && LabEdit::Owner()) return true;
  // Three rules together: the player may use the object, the value is changeable, and its own rule
  // admits this player.
  return MayUse(player) && AccessOf(key) == Access::Changeable && Who::Allows(WhoOf(key), player);
}

// ---- changing them

bool LabObject::Set(std::string_view key, Json value) {
  if (LabEdit::Owner()) {
    SetSetup(key, std::move(value));
    return true;
  }
  if (!MayChange(key)) return false;
  // True means that the deed was asked for, not that it has happened. ParamChanged follows only if
  // the answer isn't null.
  LabDeeds::Ask(*this, "set", {{"key", key}, {"value", std::move(value)}},
                {this, [this, name = std::string(key)](const Json& done) {
                   if (!done.is_null()) (*LabEvents::ParamChanged)(*this, name, QueltCreatorNet::Me());
                 }});
  return true;
}

void LabObject::SetSetup(std::string_view key, Json value) {
  LabBlock changed = block_;
  const KindDef* def = Def();
  const auto set = [&](std::string_view name, Json to) {
    const ParamDef* parameter = def ? def->Param(name) : nullptr;
    // A value equal to the kind's default is removed rather than stored, so the set-up holds only
    // what differs from the kind.
    if (to.is_null() || (parameter && to == parameter->def))
      changed.values.erase(std::string(name));
    else
      changed.values[std::string(name)] = std::move(to);
  };
  set(key, value);
  const std::optional<float> most = Numbers::ParseFloat(AsText(value).value_or(""));
  if (def && most) {  // what was to fill a larger glass fills the smaller one
    for (const ParamDef& other : def->parameters) {
      // If the limit goes from 250 to 100, an amount of 200 that names it as its limit becomes 100
      // as well, while one of 80 stays.
      if (other.limit == key && AsNumber(SetupValue(other.key)).value_or(0) > *most) set(other.key, FromFloat(*most));
    }
  }
  Save(changed);
}

void LabObject::Save(const LabBlock& changed) {
  RuntimeMadeObject* made = Made();
  if (!made) return;
  // The draft starts from `block_` and is then overwritten, so that the difference between the two
  // is known when an existing record is written. Without a record the whole block is written as a
  // tree.
  Draft<LabBlock> draft(block_);
  *draft = LabBlock(changed);
  draft->kind = kind;
  if (QueltRecords::Read(*made, LabBlock::Kind))
    QueltRecords::Write(*made, LabBlock::Kind, draft);
  else
    QueltRecords::Write(*made, LabBlock::Kind, Record::ToTree(*draft, Record::Blocks));
}

void LabObject::Write(std::vector<std::pair<std::string, Json>> values) {
  if (LabBatch* batch = LabBatch::Now()) {
    // The batch gets a full copy with the new values in it; `live_` isn't touched here and no part
    // is told.
    Json live = live_;
    for (auto& [key, value] : values) live[key] = std::move(value);
    return batch->Replace(*this, std::move(live));
  }
  if (!QueltCreatorNet::Decides())
    return Log::Warning("[Lab] Only who decides can set " + values[0].first + " of " + node().name +
                        ": do it in a deed.");
  std::vector<std::string> keys;
  for (auto& [key, value] : values) {
    // A missing key reads as null as well. Without the test for the key, a null written for the
    // first time would be taken for no change.
    if (PartOf(live_, key) == value && live_->contains(key)) continue;
    (*live_)[key] = std::move(value);
    keys.push_back(std::move(key));
  }
  if (keys.empty()) return;
  // Queued before the parts hear of it: while the object waits, LabNet::Refresh leaves its values
  // alone, even if a part calls for it.
  LabNet::Write(*this);
  Raise(keys);
}

void LabObject::SetState(std::string_view key, Json value) { Write({{StateKey(key), std::move(value)}}); }

void LabObject::SetStates(std::vector<std::pair<std::string, Json>> states) {
  // The prefix keeps states apart from parameters: a state "on" is stored as "s.on" and can't hide
  // a parameter "on".
  for (auto& [key, value] : states) key = StateKey(key);
  Write(std::move(states));
}

// Checks neither MayUse nor MayChange, unlike Set. The key is written without a prefix, so it
// replaces a parameter's value.
void LabObject::Force(std::string_view key, Json value) {
  if (LabBatch::Now())
    Write({{std::string(key), std::move(value)}});
  else
    LabDeeds::AskByScript(*this, "force", {{"key", key}, {"value", std::move(value)}});
}

void LabObject::Allow(std::string_view key, bool change) {
  LabDeeds::AskByScript(*this, "allow", {{"key", key}, {"change", change}});
}

void LabObject::ResetToSetup() {
  if (LabBatch::Now())
    RestoreLive(Json::object());
  else
    LabDeeds::AskByScript(*this, "reset");
}

void LabObject::RestoreLive(Json live) {
  if (!live.is_object()) live = Json::object();
  // Permissions that scripts have given stay: they hold for the whole session.
  for (const auto& [key, value] : live_->items()) {
    // Where both have the same permission, the present one replaces the one in the given values.
    if (key.starts_with(Allowed)) live[key] = value;
  }
  if (LabBatch* batch = LabBatch::Now()) return batch->Replace(*this, std::move(live));
  if (!QueltCreatorNet::Decides()) return Log::Warning("[Lab] Only who decides can restore " + node().name + ".");
  // Outside a batch it opens one of its own, so the replacement takes the same way as in a deed.
  LabBatch batch;
  batch.Replace(*this, std::move(live));
  batch.Send();
}

bool LabObject::IsAsSetUp() const {
  // Permissions don't count as play, since RestoreLive keeps them too. With no live values at all
  // this is true.
  return std::ranges::all_of(live_->items(), [](const auto& one) { return one.key().starts_with(Allowed); });
}

void LabObject::ForgetAllowed() {
  Json live = Json::object();
  for (const auto& [key, value] : live_->items()) {
    if (!key.starts_with(Allowed)) live[key] = value;
  }
  if (live == *live_) return;
  // RestoreLive can't be used for this, as it would put the permissions straight back.
  LabBatch batch;
  batch.Replace(*this, std::move(live));
  batch.Send();
}

// ---- telling its parts

const std::vector<Ref<Component>>& LabObject::Parts() {
  // The tree is searched once and the result kept, so whoever adds or removes parts must call
  // Rescan.
  if (*scanned_) return parts_;
  scanned_ = true;
  parts_->clear();
  for (ILabPart* part : node().AllBelow<ILabPart>()) {
    auto* component = dynamic_cast<Component*>(part);
    // Another thing that hangs below has parts of its own.
    if (component && component->node().Above<LabObject>() == this) parts_->emplace_back(component);
  }
  return parts_;
}

void LabObject::Raise(const LabChange& change) {
  // Goes through a copy, since a part may cause a rescan that rebuilds the list during the loop. A
  // part that has gone meanwhile is skipped.
  for (const Ref<Component>& part : std::vector(Parts())) {
    try {
      if (part) As<ILabPart>(*part)->OnLab(*this, change);
    } catch (...) {
      // Caught for each part, so that one failure doesn't keep the change from the parts after it
      // or from ValuesChanged.
      LogEscaped(("[Lab] A part of " + node().name).c_str(), std::current_exception());
    }
  }
  ValuesChanged(*this, change);
}

// ---- words and handling

std::string LabObject::RealName() const {
  const KindDef* def = Def();
  return def ? QueltLoc::Get(def->NameKey()) : kind;
}

std::string LabObject::Shown() const {
  // A custom label that is blank is passed over, and the name is found as if there were none.
  if (block_.labelMode == LabBlock::Custom && block_.label && !Text::IsBlank(*block_.label)) return *block_.label;
  if (block_.labelMode == LabBlock::Hidden) return QueltLoc::Get("lab.label.hidden");
  const std::string held = kind == "bottle" ? NameOfContent(*this) : "";
  return held.empty() ? RealName() : held;
}

std::string LabObject::Movement() const {
  if (block_.movement && !block_.movement->empty()) return *block_.movement;
  const KindDef* def = Def();
  return def ? def->movement : Movements::Free;
}

// A mirror that only turns stays in its place.
bool LabObject::PickUp() const {
  const KindDef* def = Def();
  const bool stays = block_.movement == Movements::Fixed || block_.movement == Movements::Rotate;
  // An explicit `pickUp` in the block beats everything else. Of the movement only the block's own
  // entry is looked at, not the kind's default that Movement falls back to.
  return block_.pickUp.value_or(!stays && (!def || def->pickUp));
}

}  // namespace Quelt::Interactables
