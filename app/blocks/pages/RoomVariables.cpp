/*
 * Keeps script variables in step across a room, with the master deciding. A change made here comes
 * to Tell: the master passes the new value on, while anybody else numbers the change, sends it to
 * the master and holds it in unheard_ until RPC_VariablesHeard confirms the number. The master
 * skips numbers that it has counted, decides the rest and sends out its value, over which Take
 * lays one's own unconfirmed changes. The confirmation must go out before the value, or a change
 * would count twice. TellAgain sends once more what is still unconfirmed.
 */
#include "app/blocks/pages/RoomVariables.h"

#include <set>

#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/network/Multiplayer.h"
#include "base/Numbers.h"
#include "base/words/Dates.h"

namespace {

// MostLate limits how many names wait in late_ for their page. Up to 8 changes go out as single
// calls; from the ninth on, they go together as one batch.
constexpr size_t MostLate = 1000, ManyAtOnce = 8;
const std::string KeptKey = "cn_left.";  // of the room, with a page

bool IsMaster() { return ScriptAuthority::Online() && Multiplayer::Client().IsMaster(); }
bool FromMaster(const SentBy& by) {
  return by.sender && Multiplayer::InRoom() && by.sender->actor == Multiplayer::Client().room()->master;
}

// An empty id means the program's global variables, a reserved one those of the scene. Null if the
// page isn't here, which callers must expect while pages are still on their way.
VariableTable* TableOf(std::string_view pageId) {
  if (ReservedPageIds::IsReserved(pageId)) return &SceneVariablesManager::Instance();
  if (pageId.empty()) return &VariablesManager::Instance();
  PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(pageId) : nullptr;
  return page ? page->VariablesManager.Get() : nullptr;
}

Variable* Find(std::string_view pageId, std::string_view key) {
  VariableTable* table = TableOf(pageId);
  return table ? table->GetVariableByKey(key) : nullptr;
}

}  // namespace

void RoomVariables::OnCreate() {
  Instance = this;
  // Milliseconds are far below 2^53, up to which a double holds whole numbers exactly, so counting
  // up by one from here loses nothing.
  number_ = std::floor(Dates::Seconds(Dates::Now()) *
                       1000);  // higher than in an earlier run of the program with the same place
  Calls& calls = view().calls;
  // The same name stands for three calls, told apart by what they carry: a bare value, one with
  // the speaker's number, and one with the number and the time of the change. A new parameter must
  // be added to the call and its handler alike.
  calls.Add("RPC_SetVariable", this, &RoomVariables::RPC_SetVariable);
  calls.Add("RPC_SetVariable", this, &RoomVariables::SetByPlayer);
  calls.Add("RPC_SetVariable", this, &RoomVariables::SetAgain);
  calls.Add("RPC_ChangeVariableBy", this, &RoomVariables::RPC_ChangeVariableBy);
  calls.Add("RPC_ChangeVariableBy", this, &RoomVariables::ChangeByPlayer);
  calls.Add("RPC_ChangeVariableBy", this, &RoomVariables::ChangeAgain);
  calls.Add("RPC_VariablesHeard", this, &RoomVariables::RPC_VariablesHeard);
  calls.Add("RPC_ResetAllVariables", this, &RoomVariables::RPC_ResetAllVariables);
  calls.Add("RPC_ReplayVariableBatch", this, &RoomVariables::RPC_ReplayVariableBatch);
  VariableNews::Tell = Action<const std::vector<VariableNews>&>(this, &RoomVariables::Tell);
  VariableNews::TellReset = Action<const std::string&>(this, &RoomVariables::TellReset);
  VariablesManager::GlobalVariablesChanged->Listen(this, &RoomVariables::OnTable);
  SceneVariablesManager::AnyUpdated->Listen(this, &RoomVariables::OnSceneTable);
}

void RoomVariables::OnDestroy() {
  // Both hooks point at this object, so they are emptied before it goes.
  VariableNews::Tell = Action<const std::vector<VariableNews>&>();
  VariableNews::TellReset = Action<const std::string&>();
}

// ---- what changed here

void RoomVariables::Tell(const std::vector<VariableNews>& news) {
  if (IsMaster()) return TellOthers(news);
  // Neither in a room nor waiting to get back into one: there is nobody to tell. While away, the
  // change is noted but not sent, and TellAgain brings it later.
  if (!ScriptAuthority::Online() && !ScriptAuthority::Away.Get()) return;
  for (const VariableNews& one : news) {
    Change& change = Note(one);
    if (ScriptAuthority::Online()) TellMaster({one.variable->PageId, one.variable->Key}, change);
  }
}

RoomVariables::Change& RoomVariables::Note(const VariableNews& one) {
  std::vector<Change>& changes = unheard_[{one.variable->PageId, one.variable->Key}];
  // While the line is down, one change takes them all.
  if (changes.empty() || changes.back().sent) changes.push_back({.number = ++number_});
  Change& change = changes.back();
  change.at = Multiplayer::Client().Seconds();
  // Additions pile up until a value is set; from then on the text counts. So +2 and +3 give 5
  // added, a set to 10 makes that "10", and another +1 makes it "11".
  if (one.set || change.set) {
    change.set = true;
    change.text = one.variable->AsText();
  } else {
    change.added += one.added;
  }
  return change;
}

// Our line may be dead already, and somebody else the master. So the room tells us which of our changes it has.
void RoomVariables::TellOthers(const std::vector<VariableNews>& news) {
  std::vector<Entry> changed;
  std::set<std::string> pages;
  for (const VariableNews& one : news) {
    if (keeps_) pages.insert(one.variable->PageId);
    changed.push_back({one.variable->PageId, one.variable->Key, one.variable->AsText()});
    changedAt_[{one.variable->PageId, one.variable->Key}] = Multiplayer::Client().Seconds();
    // Decide marks the variable that it changes for another player. Noting that as ours would lay
    // the same change over the value a second time.
    if (one.variable.Get() == deciding_) continue;  // whoever did it keeps it
    Note(one).sent = true;
    toTell_[ScriptAuthority::LocalActor()] = number_;
  }
  // Before the values: whoever added 2 to 5 drops that addition first and then takes the 7. The
  // other way round, they would show 9 until the next value.
  TellHeard();
  for (const std::string& page : pages) KeepPage(page);
  if (changed.size() > ManyAtOnce) return Send(changed, nullptr);
  for (const Entry& one : changed) view().Call(CallTo::Others, "RPC_SetVariable", one.PageId, one.Key, one.Value);
}

void RoomVariables::TellHeard() {
  // Taken out as a whole, so that each confirmation goes once. Our own also comes back to us
  // through the room, and that is the proof that the room has our changes.
  for (const auto& [actor, number] : std::exchange(toTell_, {})) {
    const bool ours = actor == ScriptAuthority::LocalActor();
    view().Call(ours ? CallTo::EveryoneInOrder : CallTo::Others, "RPC_VariablesHeard", actor, number);
  }
}

void RoomVariables::TellMaster(const Name& name, Change& change) {
  change.sent = true;
  if (change.set)
    view().Call(CallTo::Master, "RPC_SetVariable", name.first, name.second, change.text, change.number);
  else
    view().Call(CallTo::Master, "RPC_ChangeVariableBy", name.first, name.second, Numbers::Shortest(change.added),
                change.number);
}

// They may be old by now, so the master hears when that was.
void RoomVariables::TellMasterAgain(const Name& name, Change& change) {
  change.sent = true;
  if (change.set)
    view().Call(CallTo::Master, "RPC_SetVariable", name.first, name.second, change.text, change.number, change.at);
  else
    view().Call(CallTo::Master, "RPC_ChangeVariableBy", name.first, name.second, Numbers::Shortest(change.added),
                change.number, change.at);
}

void RoomVariables::TellAgain() {
  if (IsMaster()) {
    // Our values count now, with all that we changed. The room brings us what the last master left undone.
    for (auto& [name, changes] : unheard_) {
      for (Change& change : changes) change.sent = true;
    }
    // As master we have our own changes in our values, so they count as heard up to the latest
    // number. They stay in unheard_ until the confirmation comes back to us.
    heard_[ScriptAuthority::LocalActor()] = toTell_[ScriptAuthority::LocalActor()] = number_;
    TellHeard();
    TellAll();
    return;
  }
  if (!ScriptAuthority::Online()) return;
  std::vector<std::pair<const Name*, Change*>> all;
  for (auto& [name, changes] : unheard_) {
    for (Change& change : changes) all.emplace_back(&name, &change);
  }
  // The list is grouped by variable, but the master takes rising numbers only: if 12 came before
  // 11, then 11 would be dropped as old. The pointers hold because sending adds and removes no
  // changes.
  std::ranges::sort(all, {}, [](const auto& one) { return one.second->number; });
  for (auto& [name, change] : all) TellMasterAgain(*name, *change);
}

void RoomVariables::TellAll(const RoomPlayer* newcomer, bool defaults) {
  if (!ScriptAuthority::Online() || !PageManager::Instance) return;
  // First, so that they don't add to our values what is in these already.
  if (const auto heard = newcomer ? heard_.find(newcomer->actor) : heard_.end(); heard != heard_.end())
    view().CallOne(*newcomer, "RPC_VariablesHeard", heard->first, heard->second);
  std::vector<Entry> batch;
  auto add = [&](const VariableTable& table, const std::string& pageId) {
    for (const Own<Variable>& variable : table.GetAllVariables()) {
      std::string value = variable->AsText();
      // A value that equals its declared default is left out, as the other side starts with the
      // same one. With defaults set, all are sent, for those who may hold something else.
      if (defaults || value != variable->DeclaredDefault) batch.push_back({pageId, variable->Key, std::move(value)});
    }
  };
  for (const Own<PageData>& page : PageManager::Instance->Pages()) add(*page->VariablesManager, page->Id);
  add(SceneVariablesManager::Instance(), std::string(ReservedPageIds::SceneScope));
  Send(batch, newcomer);
}

void RoomVariables::Send(const std::vector<Entry>& batch, const RoomPlayer* to) {
  if (batch.empty()) return;
  if (to)
    view().CallOne(*to, "RPC_ReplayVariableBatch", Record::Write(batch));
  else
    view().Call(CallTo::Others, "RPC_ReplayVariableBatch", Record::Write(batch));
}

// ---- for whoever comes back alone

void RoomVariables::Keep(bool keeps) {
  // Only the step from off to on writes everything. After that, TellOthers and ResetHere keep the
  // pages that change.
  if (std::exchange(keeps_, keeps) || !keeps || !PageManager::Instance) return;
  KeepPage(std::string(ReservedPageIds::SceneScope));
  for (const Own<PageData>& page : PageManager::Instance->Pages()) KeepPage(page->Id);
}

void RoomVariables::KeepPage(const std::string& pageId) {
  const VariableTable* table = keeps_ && ScriptAuthority::Online() ? TableOf(pageId) : nullptr;
  if (!table) return;
  // The whole page is written each time, defaults too, since one property holds all its variables
  // and replaces what was there.
  std::vector<Entry> values;
  for (const Own<Variable>& variable : table->GetAllVariables())
    values.push_back({pageId, variable->Key, variable->AsText()});
  if (!values.empty()) Multiplayer::Client().SetRoomProperties({{KeptKey + pageId, Record::Write(values)}});
}

void RoomVariables::TakeKept() {
  // Goes through a copy: Take flushes pending news, and on the master that can write these very
  // properties.
  for (const auto& [key, value] : RoomTable(Multiplayer::Client().room()->properties)) {
    if (!key.text() || !key.text()->starts_with(KeptKey)) continue;
    auto values = Record::Read<std::vector<Entry>>(value.Or<std::string>({}));
    for (Entry& entry : values ? *values : std::vector<Entry>())
      Take({entry.PageId, entry.Key}, std::move(entry.Value));
  }
}

// ---- as the master

// False for what came before, from a player who wasn't sure of it.
bool RoomVariables::IsNews(const SentBy& by, double number) {
  if (!by.sender || !IsMaster()) return false;  // whoever is master now hears it again
  // Starts at 0 for a player not heard of yet. If the last was 40, then 41 is news, and the same
  // 41 once more is not. The number is noted for confirmation either way, so the speaker can stop
  // repeating it.
  double& last = heard_[by.sender->actor];
  const bool isNews = number > last;
  toTell_[by.sender->actor] = last = std::max(last, number);
  if (!isNews) TellHeard();  // the last master's word of it got lost
  return isNews;
}

// Of what was said some time ago: false if the page was reset since, or the variable set anew. Then its speaker sees
// the newer value again.
bool RoomVariables::StillCounts(const Name& name, double at, bool set, const SentBy& by) {
  const auto since = [at](const auto& times, const auto& what) {
    const auto found = times.find(what);
    return found != times.end() && found->second > at;
  };
  // A set from second 100 gives way to a change at 105, but an addition from second 100 still
  // counts on top of it. A reset at 105 ends both.
  if (!since(resetAt_, name.first) && !(set && since(changedAt_, name))) return true;
  // The speaker has to drop the refused change first, or Take would lay it over the value that
  // follows. The sender isn't null here, as IsNews comes before this.
  TellHeard();
  if (const Variable* variable = Find(name.first, name.second))
    view().CallOne(*by.sender, "RPC_SetVariable", name.first, name.second, variable->AsText());
  return false;
}

// Runs a change that another player asked for. The first flush sends out what we did before, while
// it still counts as ours; the second sends this change while deciding_ still names the variable.
// The earlier mark is put back at the end, so calls may nest.
template <class F>
void RoomVariables::Decide(Variable& variable, F change) {
  VariableNews::Flush();
  const Variable* before = std::exchange(deciding_, &variable);
  change();
  VariableNews::Flush();
  deciding_ = before;
}

void RoomVariables::SetAgain(const std::string& pageId, const std::string& key, const std::string& value, double number,
                             double at, const SentBy& by) {
  // IsNews must come first: it notes the number even if the change is then refused as too old, and
  // it makes sure that we are the master.
  if (IsNews(by, number) && StillCounts({pageId, key}, at, true, by)) RPC_SetVariable(pageId, key, value, by);
}

void RoomVariables::ChangeAgain(const std::string& pageId, const std::string& key, const std::string& delta,
                                double number, double at, const SentBy& by) {
  if (IsNews(by, number) && StillCounts({pageId, key}, at, false, by)) RPC_ChangeVariableBy(pageId, key, delta);
}

void RoomVariables::SetByPlayer(const std::string& pageId, const std::string& key, const std::string& value,
                                double number, const SentBy& by) {
  if (IsNews(by, number)) RPC_SetVariable(pageId, key, value, by);
}

void RoomVariables::ChangeByPlayer(const std::string& pageId, const std::string& key, const std::string& delta,
                                   double number, const SentBy& by) {
  if (IsNews(by, number)) RPC_ChangeVariableBy(pageId, key, delta);
}

void RoomVariables::RPC_ChangeVariableBy(const std::string& pageId, const std::string& key, const std::string& delta) {
  // A text that isn't a number changes nothing.
  auto amount = Numbers::ParseFloat(delta);
  if (!amount) return;
  if (!IsMaster())  // there is another one meanwhile
    view().Call(CallTo::Master, "RPC_ChangeVariableBy", pageId, key, delta);
  else if (Variable* variable = Find(pageId, key))
    Decide(*variable, [&] { variable->Add(*amount); });
}

// ---- what others changed

void RoomVariables::RPC_SetVariable(const std::string& pageId, const std::string& key, const std::string& value,
                                    const SentBy& by) {
  Variable* variable = IsMaster() ? Find(pageId, key) : nullptr;
  if (variable)
    Decide(*variable, [&] { variable->Set(value); });  // which tells all others
  else if (FromMaster(by))
    Take({pageId, key}, value);
}

void RoomVariables::RPC_VariablesHeard(int32_t actor, double number, const SentBy& by) {
  if (!FromMaster(by)) return;
  // Everybody notes this for every actor, not just for themselves: whoever becomes master next
  // then knows which changes are in the values already.
  double& last = heard_[actor];
  last = std::max(last, number);
  if (actor != ScriptAuthority::LocalActor()) return;
  for (auto& [name, changes] : unheard_) {
    // A change that hasn't been sent stays whatever its number, as no master can have counted it.
    std::erase_if(changes, [number](const Change& change) { return change.sent && change.number <= number; });
  }
  std::erase_if(unheard_, [](const auto& entry) { return entry.second.empty(); });
}

// The master's value, with what we did that isn't in it.
void RoomVariables::Take(const Name& name, std::string value) {
  // Changes of this frame get into unheard_ this way before it is read below; otherwise the
  // master's value would wipe them out.
  VariableNews::Flush();  // in this very frame too
  Variable* variable = Find(name.first, name.second);
  if (!variable) {
    // The variable's page may not be here yet. A name that waits already gets the newer value even
    // when the list is full.
    if (late_.size() < MostLate || late_.contains(name)) late_[name] = std::move(value);
    return;
  }
  if (variable->AsText() != value) changedAt_[name] = Multiplayer::Client().Seconds();
  auto ours = unheard_.find(name);
  // In the order in which we made them: on the master's 10, an unheard +2 gives 12; a set to 5
  // followed by +1 gives 6, whatever the master said. Int variables are rounded, so 10 and 2.6
  // make 13. An addition to a text that is no number is passed over.
  for (const Change& change : ours == unheard_.end() ? std::vector<Change>() : ours->second) {
    if (change.set) {
      value = change.text;
    } else if (auto number = Numbers::ParseDouble(value)) {
      double sum = *number + change.added;
      value = variable->Type == VariableType::Int ? std::to_string(Numbers::RoundToInt(sum))
                                                  : Numbers::Shortest(static_cast<float>(sum));
    }
  }
  variable->Apply(value);
}

void RoomVariables::TakeLate() {
  if (late_.empty()) return;
  // The list is emptied first, because Take puts back whatever still has no variable.
  for (auto& [name, value] : std::exchange(late_, {})) Take(name, std::move(value));
}

void RoomVariables::RPC_ReplayVariableBatch(const std::string& json, const SentBy& by) {
  // The master's own values count, so it takes a batch from nobody but the actor in teller. All
  // others take one from the master alone.
  if (IsMaster() ? !by.sender || by.sender->actor != teller : !FromMaster(by)) return;
  auto batch = Record::Read<std::vector<Entry>>(json);
  if (!batch) return Log::Warning("[RoomVariables] The room's values can't be read: " + batch.why);
  for (Entry& entry : *batch) Take({entry.PageId, entry.Key}, std::move(entry.Value));
}

// ---- back to the defaults

void RoomVariables::TellReset(const std::string& pageId) {
  // The call to everyone includes us, so in a room the reset here comes through
  // RPC_ResetAllVariables, with the same check as for the others.
  if (ScriptAuthority::Online())
    view().Call(CallTo::Everyone, "RPC_ResetAllVariables", pageId);
  else
    ResetHere(pageId);
}

// Everybody does it at once. The master's values follow: he may have changed some just before he heard of it.
void RoomVariables::RPC_ResetAllVariables(const std::string& pageId, const SentBy& by) {
  constexpr std::string_view Resets[] = {"variables_reset_all_variables", "variables_reset_all_scene_variables"};
  if (SceneBlocks::Allow(by, Resets)) ResetHere(pageId);
}

void RoomVariables::ResetHere(const std::string& pageId) {
  VariableTable* table = TableOf(pageId);
  if (!table) return;
  // StillCounts compares with this, so that a change from before the reset which arrives late
  // doesn't undo it.
  resetAt_[pageId] = Multiplayer::Client().Seconds();
  table->ResetAllToDefault();
  if (!IsMaster()) return;
  // Unlike TellAll, this sends the defaults too: somebody may have got an older value from the
  // master after resetting, and leaving it out would let that stand.
  std::vector<Entry> batch;
  for (const Own<Variable>& variable : table->GetAllVariables()) {
    batch.push_back({pageId, variable->Key, variable->AsText()});
  }
  Send(batch, nullptr);
  KeepPage(pageId);
}
