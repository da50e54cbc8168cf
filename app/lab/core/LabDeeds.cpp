/*
 * Carries out what players and scripts ask of lab objects. A wish goes out with a rising number
 * and waits in `asked`; a device that doesn't decide shows its outcome ahead on its own values.
 * The deciding device works it out anew and sends the changed values together with the answer for
 * that player. Follow then goes back to the room's values, shows the open wishes on top and calls
 * back the settled ones. Since numbers rise, the front of `asked` is the oldest wish.
 */
#include "app/lab/core/LabDeeds.h"

#include <deque>

#include "app/blocks/pages/SceneBlocks.h"
#include "app/lab/core/LabBatch.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/network/hub/HubRights.h"
#include "base/Log.h"
#include "base/PerRoom.h"

namespace Quelt::Interactables {

using Net = Creator::QueltCreatorNet;

namespace {

constexpr const char* Request = "lab.do";

struct Wish {
  int64_t number = 0;            // of the device that asks; rising
  std::optional<int64_t> heard;  // up to this one, it has the answers
  std::string name;
  std::vector<std::string> things;
  Json with;
  bool script = false;
  FIELDS(number, UnlessNull(heard), name, things, with, script)
};

// The last one that was decided for a player. It goes out with the values, so that nobody sees a deed twice. The
// player's line may drop meanwhile, so the ones before it stay until the player has said that they have come.
struct Answer {
  static constexpr size_t MostBefore = 100;
  int64_t number = 0;
  Json result;
  std::optional<std::vector<Answer>> before;
  FIELDS(number, result, UnlessNull(before))

  static std::string KeyOf(int32_t actor) { return "ld." + std::to_string(actor); }
  // Number 0 with a null result if the room has no answer for this player.
  static Answer Of(int32_t actor) {
    const std::string_view told = Net::RoomInfo(KeyOf(actor));
    return told.empty() ? Answer() : Record::Read<Answer>(told).OrDefault();
  }
  // Builds the answer that replaces this one. The current one joins those before it, and what the
  // player has confirmed drops out: from answer 7 with 6 before it, wish 8 that has heard 6 makes
  // answer 8 with only 7 before it.
  Answer Next(const Wish& wish, const Json& result) const {
    Answer next{wish.number, result};
    if (!wish.heard) return next;
    std::vector<Answer> all = before.value_or(std::vector<Answer>());
    all.push_back({number, this->result});
    std::erase_if(all, [&](const Answer& one) { return one.number <= *wish.heard; });
    // One is added at a time, so dropping the oldest is enough to keep the limit.
    if (all.size() > MostBefore) all.erase(all.begin());
    if (!all.empty()) next.before = std::move(all);
    return next;
  }
  // A null means refused, but also that the number isn't among the answers kept.
  Json ResultOf(int64_t wish) const {
    if (wish == number || !before) return wish == number ? result : Json();
    const auto found = std::ranges::find(*before, wish, &Answer::number);
    return found == before->end() ? Json() : found->result;
  }
};

struct Asked {
  Wish wish;
  LabDeeds::Then then;
};

struct Kind {
  LabDeeds::Doing doing;
  LabDeedRules rules;
};

PerRun<std::map<std::string, Kind, std::less<>>> kinds;
PerRoom<std::deque<Asked>> asked;  // not decided yet
PerRoom<int64_t> heard;            // the newest of our answers
PerRun<int64_t> lastNumber;

// The pointer stays good while other deeds are added, as a map doesn't move its entries.
const Kind* FindKind(const std::string& name) {
  auto found = kinds->find(name);
  return found == kinds->end() ? nullptr : &found->second;
}

// For a script the blocks alone settle it, and `rules.may` isn't asked. For a player, `rules.may`
// replaces the usual test that they may use each thing.
bool May(const Kind& kind, const LabDeed& deed) {
  if (Net::Online() && !deed.by) return false;  // they have left
  if (deed.script) return SceneBlocks::Allow(deed.by, kind.rules.blocks);
  if (kind.rules.may) return kind.rules.may(deed);
  return std::ranges::all_of(deed.things, [&](const LabObject* one) { return one->MayUse(deed.by); });
}

// Changes the things as the newest values are. A null, and no change at all, if it can't be done.
Json Do(const Wish& wish, LabDeed& deed, LabBatch& batch) {
  const Kind* kind = FindKind(wish.name);
  if (!kind) Log::Warning("[Lab] Nobody knows how to do '" + wish.name + "'.");
  for (const std::string& id : wish.things) {
    LabObject* lab = LabObject::Find(id);
    if (lab && std::ranges::find(deed.things, lab) == deed.things.end()) deed.things.push_back(lab);
  }
  // Each thing must be found, and named once: the ids a, a give one thing for two names, so the
  // deed is refused, just as when one of them is gone.
  if (!kind || deed.things.empty() || deed.things.size() != wish.things.size()) return {};
  if (!May(*kind, deed)) {
    if (!deed.preview && !deed.script) Creator::HubRights::Refuse(deed.by, wish.name);
    return {};
  }
  deed.with = wish.with;
  deed.script = wish.script;
  Json result;
  // A deed that throws leaves the result null and so ends like a refusal: its changes are undone
  // and its own room values dropped, so nothing half done goes out.
  try {
    result = kind->doing(deed);
  } catch (...) {
    LogEscaped(("[Lab] " + wish.name).c_str(), std::current_exception());
  }
  if (result.is_null()) {
    batch.Undo();
    deed.told = {};
  }
  return result;
}

void Tell(const Asked& decided, const Json& result) {
  const Kind* kind = FindKind(decided.wish.name);
  decided.then(result);
  if (result.is_null() || decided.wish.script || !kind || !kind->rules.uses) return;
  // Looked up again by id, as a thing may have gone since it was asked, or in the callback.
  for (const std::string& id : decided.wish.things) {
    if (LabObject* lab = LabObject::Find(id)) (*LabEvents::Used)(*lab);
  }
}

void Take(int64_t number, const Json& result) {
  auto found = std::ranges::find(asked.Get(), number, [](const Asked& one) { return one.wish.number; });
  if (found == asked->end()) return;
  // Taken out of the list before its callback runs, since that may ask for something new and
  // change the list.
  const Asked decided = std::move(*found);
  asked->erase(found);
  Tell(decided, result);
}

// On the device that decides.
void Decide(RoomPlayer* by, const Wish& wish) {
  Json result;
  {
    LabBatch batch;
    LabDeed deed;
    deed.by = by;
    deed.script = wish.script;
    result = Do(wish, deed, batch);
    // Another player's answer travels with the values, also when it is a null, or their wish would
    // stay open. This device's own wish is settled by Take below, once the batch has ended.
    if (by && by != Net::Me())
      deed.told[Answer::KeyOf(by->actor)] = Record::Write(Answer::Of(by->actor).Next(wish, result));
    batch.Send(std::move(deed.told));
  }
  if (!by || by == Net::Me()) Take(wish.number, result);
}

void ShowAhead(const Wish& wish) {
  const Kind* kind = FindKind(wish.name);
  if (!kind || !kind->rules.preview) return;
  LabBatch batch;
  LabDeed deed;
  deed.by = Net::Me();
  deed.script = wish.script;
  deed.preview = true;
  // The result is dropped and the batch isn't sent: `then` gets only what is decided.
  Do(wish, deed, batch);
}

void Send(const std::vector<LabObject*>& things, std::string_view name, Json with, LabDeeds::Then then, bool script) {
  // Also after a restart, when the room still has the last answer to the old program.
  lastNumber = std::max(*lastNumber + 1, static_cast<int64_t>(LabNet::Clock() * 1000));
  Wish wish{
      .number = *lastNumber, .heard = *heard, .name = std::string(name), .with = std::move(with), .script = script};
  for (const LabObject* lab : things) wish.things.push_back(lab->Id());
  // Queued before the request goes out: where this device decides, Take looks for the wish within
  // that call.
  asked->push_back({wish, std::move(then)});
  if (!Net::Decides()) ShowAhead(wish);
  Net::Request(Request, wish);
}

}  // namespace

void LabDeeds::Add(std::string name, Doing doing, LabDeedRules rules) {
  kinds.Get()[std::move(name)] = {doing, std::move(rules)};
}

void LabDeeds::Ask(const std::vector<LabObject*>& things, std::string_view name, Json with, Then then) {
  Send(things, name, std::move(with), std::move(then), false);
}

void LabDeeds::AskByScript(const std::vector<LabObject*>& things, std::string_view name, Json with, Then then) {
  Send(things, name, std::move(with), std::move(then), true);
}

// The room has other values: what is shown begins with them, and what was asked and isn't decided yet comes on top.
void LabDeeds::Follow(std::vector<LabObject*> stale) {
  std::vector<Asked> decided;
  Answer answer;
  if (!asked->empty()) {
    answer = Answer::Of(LabNet::MyActor());
    *heard = std::max(*heard, answer.number);
    // With 4, 5 and 6 open and answer 5, the wishes 4 and 5 leave and 6 stays.
    while (!asked->empty() && asked->front().wish.number <= answer.number) {
      decided.push_back(std::move(asked->front()));
      asked->pop_front();
    }
  }
  const auto add = [&](const Asked& one) {
    for (const std::string& id : one.wish.things) {
      LabObject* lab = LabObject::Find(id);
      if (lab && std::ranges::find(stale, lab) == stale.end()) stale.push_back(lab);
    }
  };
  // After a refusal the room's values are as before, so only this refresh takes away what was
  // shown ahead.
  std::ranges::for_each(decided, add);
  if (!stale.empty()) {
    // Open wishes are shown anew, so their things must go back to the room's values first. A
    // counter at 3 with an open plus 1 shows 4; shown again without the refresh, it would be 5.
    std::ranges::for_each(asked.Get(), add);
    LabBatch batch;
    for (LabObject* lab : stale) LabNet::Refresh(*lab);
    if (!Net::Decides()) {
      for (const Asked& one : asked.Get()) ShowAhead(one.wish);
    }
  }
  // Comes last, so that callbacks find the new values and may ask again without disturbing the
  // loops above.
  for (const Asked& one : decided) Tell(one, answer.ResultOf(one.wish.number));
}

namespace {

Json Set(LabDeed& deed) {
  const std::string key = TextOf(deed.with, "key");
  const Json& value = PartOf(deed.with, "value");
  const KindDef* kind = deed.lab().Def();
  const ParamDef* parameter = kind ? kind->Param(key) : nullptr;
  if (!parameter || !parameter->Accepts(value)) return {};
  // May has only asked whether the player may use the object; this asks about the single
  // parameter. The value has to fit for scripts too.
  if (!deed.script && !deed.lab().MayChange(key, deed.by)) return {};
  deed.lab().Force(key, value);
  return true;
}

Json Force(LabDeed& deed) {
  const std::string key = TextOf(deed.with, "key");
  if (key.empty() || key.find('.') != std::string::npos) return {};  // states have their own deeds
  deed.lab().Force(key, PartOf(deed.with, "value"));
  return true;
}

Json Allow(LabDeed& deed) {
  // Access lies beside the value under a key of its own: `power` with `change` on puts `c` into
  // `a.power`. Force turns such keys away because of the dot.
  deed.lab().Force("a." + TextOf(deed.with, "key"), FlagOf(deed.with, "change") ? "c" : "v");
  return true;
}

Json Reset(LabDeed& deed) {
  for (LabObject* lab : deed.things) lab->ResetToSetup();
  return true;
}

// May gets here only when no script does the deed, so this shuts out players and leaves scripts to
// their blocks.
bool OnlyScripts(const LabDeed&) { return false; }

}  // namespace

void LabDeeds::Boot() {
  Add("set", &Set);
  Add("force", &Force,
      {.blocks = {"lab_set", "lab_turn", "lab_laser", "lab_laser_colour", "lab_heater", "lab_heater_target",
                  "lab_board_lock"},
       .may = &OnlyScripts});
  Add("allow", &Allow, {.blocks = {"lab_allow"}, .may = &OnlyScripts});
  Add("reset", &Reset, {.blocks = {"lab_reset", "lab_station_reset"}, .may = &OnlyScripts});
  Net::OnRequest(Request, &Decide, &Net::Anybody);
  Net::PlayerLeft->Listen([](RoomPlayer& player) {
    const std::string answer = Answer::KeyOf(player.actor);
    // Left to the deciding device, so that the others don't all clear the same key.
    if (Net::Decides() && !Net::RoomInfo(answer).empty()) Net::SetRoomInfo(answer, nullptr);
  });
}

}  // namespace Quelt::Interactables
