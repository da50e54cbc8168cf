// How the progress of a list goes on: on the device that keeps it, and what others ask of that one.
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/objectives/ObjectivesWindows.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleGifts.h"
#include "app/network/hub/ForPeople.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/moving/Passage.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

// Stands in the key for people without a team, so that they share one progress among themselves.
constexpr std::string_view NoTeam = "none";
// Used on both sides of the same wait: Advance lets this much time pass after the end of a shared
// task before it is missed, and OnOp accepts a time that lies up to this far back. The two have to
// match, or a task done just in time could already be closed when the news arrives.
constexpr int64_t OnItsWay = 1000;  // milliseconds that somebody's "done" may take
// The largest number there is, so that std::min and "at <= now" work for tasks without any date,
// with no special case.
constexpr int64_t Never = std::numeric_limits<int64_t>::max();

// Requests go to the one device that decides for the room; the notices below go to people, whose
// own devices act on them.
constexpr const char *AskOp = "objectives.op", *AskStart = "objectives.begin";
constexpr const char *TellStart = "objectives.start", *TellComplete = "objectives.complete",
                     *TellAdd = "objectives.add";

// The key says whose progress is meant, the time is the sender's own. Neither is taken as it
// comes: OnOp compares the key with the sender's and limits the time.
struct Wish {  // to the device that decides
  std::string list, key, op, task;
  int64_t at = 0;
  std::optional<TaskDef> added;
  std::optional<int32_t> by;  // from scripts: who set them off
  FIELDS(Named("l", list), Named("k", key), op, Named("t", task), at, Named("a", added), Named("w", by))
};
struct Closing {
  std::string list, task;
  bool skip = false;
  FIELDS(Named("l", list), Named("t", task), skip)
};
struct Adding {
  std::string list;
  TaskDef task;
  FIELDS(Named("l", list), Named("a", task))
};

// The same key is used in two places: StartForAll sets it in the info of the room, OnStart in that
// of the player here.
std::string StartedOf(const std::string& list) { return std::string(QueltObjectives::StartedKey) + list; }
// The player who did the last task, and so ended the list. 0: nobody did any.
int32_t CloserOf(const ObjectiveProgress& progress) {
  if (progress.done.empty()) return 0;
  // The latest time decides. With a done at 500 and b done at 900, the answer is whoever stands in
  // progress.who for b, or 0 if nobody does.
  const auto last = std::ranges::max_element(progress.done, {}, [](const auto& done) { return done.second; });
  const auto who = progress.who.find(last->first);
  return who == progress.who.end() ? 0 : who->second;
}
// The task that ended with this step, the last one of it to be closed.
const TaskDef* EndedBy(const TaskDef& step, const ObjectiveProgress::Op& op, const ObjectiveView& view,
                       const std::vector<ObjectiveProgress::Op>& happened) {
  using Op = ObjectiveProgress::Op;
  // Starting, hints and the end of the list don't close a task, so they can't end its parent.
  const auto closes = [](const Op& one) { return one.op == Op::Done || one.op == Op::Missed || one.op == Op::Skip; };
  const TaskDef* parent = view.ParentOf(step);
  // A task that is its own parent isn't a step of anything.
  if (!closes(op) || parent == &step) return nullptr;
  const auto isOfIt = [&](const Op& one) { return std::ranges::count(parent->steps, one.task, &TaskDef::id) > 0; };
  // Searched from the back, so the parent is reported once. If s1 and s2 of one task are closed
  // together, s1 gives null and s2 gives the parent. Addresses are compared, so op has to be an
  // element of happened and not a copy; that also makes sure that the search finds something.
  const auto last = std::ranges::find_if(happened.rbegin(), happened.rend(),
                                         [&](const Op& one) { return closes(one) && isOfIt(one); });
  return &*last == &op ? parent : nullptr;
}
// Never, for a task without a hint, or whose hint was given.
int64_t HintAt(const TaskDef& task, const ObjectiveProgress& progress) {
  // A task without an id can't be marked as hinted, so its hint would come again and again.
  if (task.id.empty() || !(task.hint.after > 0) || task.hint.text.IsEmpty() || progress.IsHinted(task.id)) return Never;
  // The hint's delay is in seconds, all else in milliseconds: begun at 10000 with a delay of 30,
  // it is due at 40000.
  return progress.Began(task.id) + static_cast<int64_t>(task.hint.after * 1000);
}

}  // namespace

// ---- whose progress it is

std::string QueltObjectives::KeyOf(const RoomPlayer* player) const {
  // Only with the scope Team does the key get an ending: list "a1" and team "red" give the prefix,
  // then "a1.red". For other scopes the player makes no difference.
  std::string key = std::string(ProgressKey) + Id();
  if (block().scope != ObjectiveBlock::Team) return key;
  const std::string_view team = QueltPlayers::TeamOf(player);
  return key.append(".").append(team.empty() ? NoTeam : team);
}

std::vector<RoomPlayer*> QueltObjectives::PeopleOf(const std::string& key) const {
  std::vector<RoomPlayer*> people;
  // A personal list has the same key on every device, so the key can't tell people apart; it is
  // always about the player here.
  if (!block().IsShared()) return {Net::Me()};
  for (RoomPlayer* player : Net::Everyone()) {
    if (KeyOf(player) == key) people.push_back(player);
  }
  return people;
}

// ---- one step further

void QueltObjectives::Request(Op op) {
  // Time and person are set here, whatever the caller has put in. A personal list, or any list
  // outside a room, is changed at once; a shared one only changes when the device that decides has
  // agreed.
  op.at = Now();
  op.by = Net::MyNumber();
  if (!block().IsShared() || !Net::Online()) return ApplyOps(myKey_, {op});
  SendOp(myKey_, op);
}

void QueltObjectives::SendOp(const std::string& key, const Op& op, std::optional<int32_t> by) const {
  // The added task is copied into the wish, so the pointer in op needs to be valid only during
  // this call.
  Net::Request(AskOp, Wish{Id(), key, op.op, op.task, op.at, op.added ? std::optional(*op.added) : std::nullopt, by});
}

void QueltObjectives::ApplyOps(const std::string& key, const std::vector<Op>& ops) {
  // Works on a copy of the progress, so that known keeps the old state and its view until
  // everything is applied. With no ops, as from ApplyDue, only the passing of time is looked at.
  Known& known = LoadProgress(key);
  ObjectiveProgress progress = *known.progress;
  std::vector<Op> happened;
  for (const Op& op : ops) {
    const TaskDef* task = op.task.empty() ? nullptr : known.view.Find(op.task);
    if (!task || task->steps.empty()) {
      if (progress.Apply(op)) happened.push_back(op);
      continue;
    }
    // The task itself is never marked, only its steps. Steps that Apply refuses are left out of
    // happened, so nobody hears of them again.
    for (const TaskDef& step : task->steps) {  // whoever closes a task closes its steps
      Op closes = op;
      closes.task = step.id;
      if (progress.Apply(closes)) happened.push_back(std::move(closes));
    }
  }
  // Runs before anything is written, so that a closed task and what follows from it, such as the
  // end of the list, are saved in one go.
  const bool reopened = Advance(progress, happened);
  if (happened.empty() && !reopened) {
    // Nothing is written or told, but the date has to be worked out anew, or ApplyDue would find
    // the same key due every time.
    known.due = DueAt(known);
    return;
  }
  const std::string text = progress.Write();
  if (block().IsShared())
    Net::SetRoomInfo(key, text);
  else
    Net::SetInfo(Net::Me(), key, text);
  // Loaded again before anybody is told, so that listeners who ask the list find the new progress
  // and not the one from before.
  LoadProgress(key);
  RaiseEvents(key, progress, happened);
  if (key == myKey_) ShowChanges();
}

// Moves the list on: the next task begins, time is up, the list ends, or it continues because makers have added a task.
// True: something changed.
bool QueltObjectives::Advance(ObjectiveProgress& progress, std::vector<Op>& happened) const {
  bool reopened = false;
  const int64_t now = Now();
  // Only what really changed the progress gets into happened, and so to the listeners.
  const auto apply = [&](const Op& op) {
    if (!progress.Apply(op)) return false;
    happened.push_back(op);
    return true;
  };
  // One more round follows when a task was missed or the list was reopened, as other tasks may be
  // open then. It ends because Apply returns false for what changes nothing. A list that hasn't
  // started is left alone.
  for (bool again = progress.Started(); again;) {
    again = false;
    // Made anew in each round, since the one before has changed the progress it is drawn from.
    const ObjectiveView view(block(), progress);
    if (progress.finished > 0) {
      // A finished list stays finished while all is done, or when no tasks are left in it.
      // Otherwise a task was added, and it goes on. No op stands for that, so the return value has
      // to tell ApplyOps to write it.
      if (view.AllDone() || view.leaves.empty()) return reopened;
      progress.finished = 0;
      reopened = again = true;
      continue;
    }
    if (view.AllDone()) {
      apply({.op = Op::Finish, .at = now});
      return reopened;
    }
    for (const TaskDef* task : view.open) {
      // Has to come first: the hint below counts from when the task began, and with one task at a
      // time that is when its turn comes.
      if (block().IsOneAtATime()) apply({.op = Op::Since, .task = task->id, .at = now});
      // Recorded with the time it was due, which may lie before now if nobody looked in between.
      if (const int64_t at = HintAt(*task, progress); at <= now) apply({.op = Op::Hint, .task = task->id, .at = at});
      // The time limit may belong to another task than the open one, yet it is the open one that
      // is marked as missed.
      const TaskDef& timed = view.Timed(*task);
      const int64_t end = view.EndOf(timed);
      // Example: a shared task that ends at 60000 is closed from 61000 on, but with 60000 as its
      // time, so the wait doesn't show. A personal one is closed at 60000 right away.
      if (!timed.time.Ends() || now < end + (block().IsShared() ? OnItsWay : 0)) continue;
      again |= apply({.op = Op::Missed, .task = task->id, .at = end});  // never, for one without an id
    }
  }
  return reopened;
}

int64_t QueltObjectives::DueAt(const Known& known) const {
  // These dates must be the same as those in Advance. An earlier one would wake ApplyDue for
  // nothing, a later one would delay hints and ends.
  int64_t due = Never;
  for (const TaskDef* task : known.view.open) {
    due = std::min(due, HintAt(*task, *known.progress));
    const TaskDef& timed = known.view.Timed(*task);
    if (timed.time.Ends()) due = std::min(due, known.view.EndOf(timed) + (block().IsShared() ? OnItsWay : 0));
  }
  return due;
}

void QueltObjectives::ApplyDue() {
  if (!OwnsProgress()) return;
  const int64_t now = Now();
  // The keys are collected first, because ApplyOps loads progress and may change known_ while it
  // is being walked through.
  std::vector<std::string> due;
  for (const auto& [key, known] : known_) {
    // Shared progress is moved on for whatever key is known here; a personal list only if it is
    // meant for the player here.
    if (known.due <= now && known.progress->Started() && (block().IsShared() || ForMe())) due.push_back(key);
  }
  for (const std::string& key : due) ApplyOps(key);
}

// ---- telling it, once

void QueltObjectives::RaiseEvents(const std::string& key, const ObjectiveProgress& progress,
                                  const std::vector<Op>& happened) {
  // A listener may also remove the list itself. So self is tested before each op and again before
  // the parent is told.
  const Ref<QueltObjectives> self(this);
  const ObjectiveBlock copy = block();  // whoever hears of it may change the list
  // The view is built on the copy, so the pointers to tasks below stay valid whatever listeners do
  // to the block.
  const ObjectiveView view(copy, progress);
  for (const Op& op : happened) {
    const TaskDef* task = op.task.empty() ? nullptr : view.Find(op.task);
    // An op whose task can't be found in the list is passed over; one without a task, like the end
    // of the list, goes on.
    if (!self || (!op.task.empty() && !task)) continue;
    const TaskDef* ended = task ? EndedBy(*task, op, view, happened) : nullptr;
    const News news{*this, task, op.by, PeopleOf(key)};
    if (op.op == Op::Since) {
      (*TaskStarted)(news);
    } else if (op.op == Op::Done) {
      Log(news, "done", progress);
      (*TaskDone)(news);
    } else if (op.op == Op::Missed) {
      Log(news, "missed", progress);
      (*TaskMissed)(news);
    } else if (op.op == Op::Skip) {
      Log(news, "skipped", progress);
    } else if (op.op == Op::Hint) {
      if (IsNews(*task, view, progress)) (*HintShown)(news);
    } else if (op.op == Op::Finish) {
      // Advance finishes a list without naming a person. For a shared one, the player who closed
      // the last task is looked up instead.
      const News last{*this, nullptr, copy.IsShared() ? CloserOf(progress) : op.by, news.people};
      Log(last, "", progress);
      (*ListDone)(last);
    }
    if (!self || !ended) continue;
    // The parent comes after its last step, and its own state decides which event it gets: a step
    // that was done can still end a parent that counts as missed. In any other state nothing is
    // told. Only the steps are logged, not the parent.
    const ObjectiveView::State state = view.StateOf(*ended);
    if (state == ObjectiveView::State::Done) (*TaskDone)({*this, ended, op.by, PeopleOf(key)});
    if (state == ObjectiveView::State::Missed) (*TaskMissed)({*this, ended, op.by, PeopleOf(key)});
  }
}

void QueltObjectives::Log(const News& news, const char* state, const ObjectiveProgress& progress) {
  Json data;
  if (news.task) {
    const std::string& id = news.task->id;
    const auto at = [&](const ObjectiveProgress::Times& times) {
      const auto found = times.find(id);
      return found == times.end() ? Now() : found->second;
    };
    // A skipped task is in neither of the two, so its time runs until now.
    const int64_t end = progress.done.contains(id) ? at(progress.done) : at(progress.missed);
    // Kept at 0 or more, since OnOp accepts times that lie a little back: begun at 5400 and done
    // at 5000 would give -400.
    data = {{"task", id}, {"state", state}, {"ms", std::max(end - progress.Began(id), int64_t{0})}};
  } else {
    // For the whole list: how long it took, and how many tasks ended in which way.
    data = {{"ms", progress.finished - progress.started},
            {"done", progress.done.size()},
            {"missed", progress.missed.size()},
            {"skipped", progress.skipped.size()},
            {"hints", progress.hinted.size() + news.list.overdue_.size()}};
  }
  data["scope"] = news.list.block().scope;
  const RoomPlayer* by = Net::WhoIs(news.by);
  QueltSessions::Record({.sys = "objectives",
                         .type = news.task ? "task" : "list",
                         .ref = news.list.Id(),
                         .data = std::move(data),
                         .user = by ? Net::AccountOf(by) : ""});
}

// ---- for the player here

void QueltObjectives::Start() {
  // Asks only if the list isn't running yet, so Complete can call this every time.
  if (!Progress().Started()) Request({.op = Op::Start});
}

void QueltObjectives::Complete(const std::string& task) {
  // Comes before the task, so that a task can be closed in a list that nobody has started. Skip
  // doesn't do this.
  Start();
  Request({.op = Op::Done, .task = task});
}

void QueltObjectives::Skip(const std::string& task) { Request({.op = Op::Skip, .task = task}); }

// ---- for others

// Of a list that several share it is asked once for each team; else each person hears it.
template <class T>
void QueltObjectives::TellOthers(const std::string& id, const People& people, Op op, int32_t by, const char* notice,
                                 const T& message) {
  // A personal list, one that isn't known here, or any outside a room is handled by notice: each
  // person's device changes its own progress. Only for a shared list are wishes sent to the device
  // that decides.
  const QueltObjectives* list = Find(id);
  if (!list || !list->block().IsShared() || !Net::Online())
    return ForPeople::Tell(notice, id + "/" + (op.added ? op.added->id : op.task), message, people);
  const std::vector<RoomPlayer*> all = people ? *people : QueltPlayers::Of(Audience::Everyone);
  op.at = Now();
  std::set<std::string> keys;
  // The set leaves one key for each progress: five people in two teams give two wishes, not five.
  // Without it, the same op would be asked for once per person.
  for (const RoomPlayer* player : all) keys.insert(list->KeyOf(player));
  for (const std::string& key : keys) list->SendOp(key, op, by);
}

void QueltObjectives::StartFor(const std::string& list, const People& people) {
  // With people named, only they or their teams start. With none, the whole room is asked, and
  // StartForAll leaves a mark in the room's info.
  if (people)
    TellOthers(list, people, {.op = Op::Start}, 0, TellStart, list);
  else
    Net::Request(AskStart, list);
}

void QueltObjectives::CompleteFor(std::string_view listAndTask, const People& people, bool skip, int32_t by) {
  // Text that isn't a list and a task with a slash between them is ignored.
  const auto place = Split(listAndTask);
  if (!place) return;
  const Closing closing{std::string(place->list), std::string(place->task), skip};
  TellOthers(closing.list, people, {.op = skip ? Op::Skip : Op::Done, .task = closing.task}, by, TellComplete, closing);
}

void QueltObjectives::AddTaskFor(const std::string& list, std::string_view words, const People& people) {
  // The id is made once, here, so that the task has the same one on every device that adds it. The
  // op below only points into adding, which therefore has to live until TellOthers returns.
  Adding adding{.list = list, .task = {.id = ObjectiveBlock::NewTaskId(), .added = true}};
  const std::string title = Text::Trim(words);
  // Words that are blank after trimming, or a list that isn't here, add nothing.
  if (title.empty() || !Find(list)) return;
  // A script gives the words once, so they are set for every language and nobody sees an empty
  // title.
  for (const auto& language : UI::QueltLoc::Available) adding.task.title.Set(language.code, title);
  TellOthers(list, people, {.op = Op::Add, .added = &adding.task}, 0, TellAdd, adding);
}

std::optional<QueltObjectives::Place> QueltObjectives::Split(std::string_view listAndTask) {
  // Parts at the first slash: "a1/b2" gives a1 and b2, "a1/b/c" gives a1 and "b/c", and "a1/" an
  // empty task. "a1" and "/b2" give nothing. Both parts are views into the text passed in, so it
  // has to outlive them.
  const size_t slash = listAndTask.find('/');
  if (slash == 0 || slash == listAndTask.npos) return std::nullopt;
  return Place{listAndTask.substr(0, slash), listAndTask.substr(slash + 1)};
}

// ---- what is asked of this device. Devices of learners can't be trusted: what they may do is looked at here.

struct ObjectiveMessages {
  using Op = ObjectiveProgress::Op;

  static bool MayStart(const RoomPlayer* by, const QueltObjectives& list) {
    const RoleDef* role = QueltPlayers::RoleDefOf(by);
    // One reason is enough: the list doesn't wait for a script, it was started for the whole room,
    // the player's role brings it, or a script of theirs may start it.
    return list.block().starts != ObjectiveBlock::StartsScript || Net::RoomInfo(StartedOf(list.Id())) == "1" ||
           (role && role->does.objectives == list.Id()) || QueltPlayers::ByScript(by, {"objectives_start"});
  }

  static void OnOp(RoomPlayer* by, const Wish& wish) {
    QueltObjectives* list = QueltObjectives::Find(wish.list);
    // Personal lists are never changed from outside, and the key has to belong to the list that is
    // named.
    if (!by || !list || !list->block().IsShared() || !wish.key.starts_with(ProgressOf(*list))) return;
    // Being set off by a script is a claim of the sender. It holds only if ByScript agrees for the
    // block that belongs to this very op.
    const bool byScript = wish.by && QueltPlayers::ByScript(by, {BlockFor(wish.op)});
    // Without a script, one can only change the progress that is one's own, or one's team's.
    if (!byScript && list->KeyOf(by) != wish.key) return;
    const ObjectiveView& view = list->LoadProgress(wish.key).view;
    const TaskDef* task = view.Find(wish.task);
    const bool isOpen = task && std::ranges::count(view.open, task);
    // Players may close what is open and skip what is open and optional; a script may close or
    // skip any task that exists. Missed is accepted only if nobody can do the task any more, and
    // tasks are added by scripts alone. Since, Hint and Finish come from Advance, never from a
    // wish, so they end up as false like any unknown op.
    const bool allowed = wish.op == Op::Start    ? byScript || MayStart(by, *list)
                         : wish.op == Op::Done   ? isOpen || (task && byScript)
                         : wish.op == Op::Skip   ? (isOpen && view.IsOptional(*task)) || (task && byScript)
                         : wish.op == Op::Missed ? isOpen && NobodyCan(*list, wish.key, *task)
                         : wish.op == Op::Add    ? wish.added && byScript
                                                 : false;
    if (!allowed) return;
    // A task done in time counts, even if the news took a while.
    const int64_t now = QueltObjectives::Now(), at = std::clamp(wish.at, now - OnItsWay, now);
    // The person named in the wish counts only for a script; otherwise it is the sender, whatever
    // the wish says. The added task is pointed to, and the wish outlives the call.
    std::vector<Op> ops{{.op = wish.op,
                         .task = wish.task,
                         .by = byScript ? *wish.by : by->person,
                         .at = at,
                         .added = wish.added ? &*wish.added : nullptr}};
    // The start has to stand before the task, as in Complete, so that a script can close a task in
    // a list that isn't running yet.
    if (byScript && wish.op == Op::Done) ops.insert(ops.begin(), {.op = Op::Start, .at = at});
    list->ApplyOps(wish.key, ops);
  }
  static bool NobodyCan(const QueltObjectives& list, const std::string& key, const TaskDef& task) {
    const std::vector<RoomPlayer*> people = list.PeopleOf(key);
    // Hosts don't count as people who could still do it. So this is also true if only hosts, or
    // nobody at all, have this progress.
    return std::ranges::all_of(people, [&](const RoomPlayer* player) {
      return QueltPlayers::IsHost(player) || TaskConditions::Get(task.done.kind).Lost(task.done, player);
    });
  }
  static std::string ProgressOf(const QueltObjectives& list) {
    return std::string(QueltObjectives::ProgressKey) + list.Id();
  }
  static std::string_view BlockFor(const std::string& op) {
    // Done, Skip and Missed all fall under the block that completes tasks.
    return op == Op::Start ? "objectives_start" : op == Op::Add ? "objectives_add_task" : "objectives_complete";
  }

  static void StartForAll(RoomPlayer*, const std::string& id) {
    QueltObjectives* list = QueltObjectives::Find(id);
    if (!list) return;
    // The mark stays in the room's info, where MayStart reads it: from then on, players may ask to
    // start this list themselves.
    Net::SetRoomInfo(StartedOf(id), "1");
    // Outside a room there is nobody else to wait for, so the list starts right here.
    if (!Net::Online()) list->Start();
    QueltObjectives::UpdateSoon();
  }

  // The list itself may still be on its way here.
  static void OnStart(RoomPlayer*, const std::string& id) {
    // The mark is set without looking for the list, so it isn't lost if the list comes later.
    Net::SetInfo(Net::Me(), StartedOf(id), "1");
    QueltObjectives::UpdateSoon();
  }

  static void OnComplete(RoomPlayer*, const Closing& closing) {
    QueltObjectives* list = QueltObjectives::Find(closing.list);
    // Skipping leaves a list that isn't running as it is, while Complete starts it first.
    if (list && closing.skip) list->Skip(closing.task);
    if (list && !closing.skip) list->Complete(closing.task);
  }

  static void OnAdd(RoomPlayer*, const Adding& adding) {
    // Request either applies the op or copies the task into a wish before it returns, so pointing
    // into the notice is enough.
    if (QueltObjectives* list = QueltObjectives::Find(adding.list))
      list->Request({.op = Op::Add, .added = &adding.task});
  }

  static void OnTeamChanged(RoomPlayer*, const std::string&) { ResetAll(); }
  static void ResetAll() {
    // Goes through a copy, so that a change to the present lists during Reset doesn't disturb the
    // loop.
    for (QueltObjectives* list : std::vector(QueltObjectives::Present())) list->Reset();
  }
};

void QueltObjectives::Boot() {
  using M = ObjectiveMessages;
  // Anybody may send this one, because OnOp decides for itself, by op and by task. The messages
  // below are limited to scripts that use the fitting block.
  Net::OnRequest(AskOp, &M::OnOp, &Net::Anybody);
  Net::OnRequest(AskStart, &M::StartForAll,
                 [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"objectives_start"}); });
  Net::OnNotice(TellStart, &M::OnStart,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"objectives_start"}); });
  Net::OnNotice(TellComplete, &M::OnComplete,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"objectives_complete"}); });
  Net::OnNotice(TellAdd, &M::OnAdd,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"objectives_add_task"}); });
  for (const char* kind : {TellStart, TellComplete, TellAdd}) Net::KeepUntilHeard(kind);
  // A role that brings a list works like a notice to start it, without a sender; OnStart doesn't
  // look at who sent it.
  RoleGifts::Add([](const RoleDef& role) {
    if (!role.does.objectives.empty()) M::OnStart(nullptr, role.does.objectives);
  });
  QueltGuide::TaskIsOver->Add([](const std::string& task) {
    const auto place = Split(task);
    const QueltObjectives* list = place ? Find(place->list) : nullptr;
    const TaskDef* asked = list ? list->View().Find(place->task) : nullptr;
    // Relies on the order of the values in State: those from Done on count as over. A list or task
    // that can't be found isn't over.
    return asked && list->View().StateOf(*asked) >= ObjectiveView::State::Done;
  });
  Net::RoomChanged->Listen(Action<const RoomTable&>(&OnRoomChanged));
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(&OnPlayerChanged));
  // The team is part of the key, so with another team the player here has another progress.
  QueltPlayers::TeamChanged->Listen(Action<RoomPlayer*, const std::string&>(&M::OnTeamChanged));
  for (Event<>* news : {&*Net::MasterChanged, &*QueltPlayers::SetupChanged}) news->Listen(Action<>(&M::ResetAll));
  Net::InRoomChanged->Listen(Action<bool>([](bool) {
    ObjectivesWindows::HideFinished();
    M::ResetAll();
  }));
  // Nobody walks through what lies between where they were and where they are put.
  Passage::BeforeMove->Listen(Action<>([] {
    for (QueltObjectives* list : Present()) list->feet_.reset();
  }));
}

}  // namespace Quelt::Creator
