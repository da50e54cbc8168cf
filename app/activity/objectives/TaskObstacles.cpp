/*
 * Finds the first reason why a task can't be done by those who should do it, and gives it as a
 * text key. Of asks in turn whether a switch already has the wanted state, whether the roles allow
 * the deed, and whether enough items are left. The roles are judged from MayAllDo through MayDo
 * down to MayUse and IsGiven, the items from HasEnough through NeededFor to UsesUp and
 * MostCarried. It keeps nothing, so an answer holds only until the setup or a block changes.
 */
#include "app/activity/objectives/TaskObstacles.h"

#include "app/activity/controls/QueltControl.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/ItemSupply.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/BuiltInConditions.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr int Many = ItemSupply::Many;

// Null both for a condition of another kind and for a control that isn't found; callers then put
// no limit on it.
const QueltControl* ControlOf(const TaskCondition& done) {
  return done.kind == "use" ? QueltControl::Find(done.Target()) : nullptr;
}

// ---- roles

bool MayUse(const RoleDef* role, const QueltControl& control) {
  constexpr std::string_view OfRole = "role:";
  const std::string& who = control.block().who;
  // Closed to learners whatever their role says. MayAllDo makes its exception for shared lists
  // before it gets here.
  if (who == ControlBlock::Hosts) return false;
  // With "role:guide" only the role whose id is "guide" passes; somebody without a role never
  // does.
  if (who.starts_with(OfRole) && (!role || role->id != who.substr(OfRole.size()))) return false;
  // An empty list of controls in a role means no restriction, not that it may use none.
  return !role || role->can.controls.empty() || std::ranges::count(role->can.controls, control.Id());
}

// They have it without taking it from anywhere.
bool IsGiven(const RoleDef& role, const std::string& item) {
  const auto counts = [&](const std::string& type) { return ItemUnit{.type = type}.Is(item); };
  return !item.empty() && (std::ranges::any_of(role.does.items, counts) || ItemSupply::IsGiven(item));
}

bool MayDo(const RoleDef* role, const TaskCondition& done) {
  const QueltControl* control = ControlOf(done);
  // With an Extra the task is about a state of the control rather than about using it, so the
  // right to use it isn't asked for.
  if (control && done.Extra().empty() && !MayUse(role, *control)) return false;
  if (!role) return true;
  if (done.kind == "talk") return role->can.talk;
  if (done.kind == "dialogue") return role->can.talk || BuiltInConditions::ScriptBegins(std::string(done.Target()));
  const QueltHunt* hunt = done.kind == "hunt" ? QueltHunt::Find(done.Target()) : nullptr;
  const std::string item = BuiltInConditions::ItemFor(done);
  // These deeds need a thing in hand. A role that can't pick up anything still passes if it is
  // given that thing.
  const bool takes = done.kind == "carry" || done.kind == "put" || (control && done.Extra().empty() && !item.empty()) ||
                     (hunt && hunt->block().means != HuntBlock::Click);
  return !takes || role->can.pickUp || IsGiven(*role, item);
}

bool MayAllDo(const QueltObjectives& list, const TaskCondition& done) {
  const QueltControl* control = ControlOf(done);
  const bool isShared = list.block().IsShared();
  // Must come before the roles are asked, because MayUse refuses a control for hosts to each of
  // them.
  if (isShared && control && control->block().who == ControlBlock::Hosts) return true;  // whoever leads them does it
  std::vector<const RoleDef*> learners, named;
  for (const RoleDef& role : QueltPlayers::Setup().roles) {
    if (role.host) continue;
    learners.push_back(&role);
    if (role.does.objectives == list.Id()) named.push_back(&role);
  }
  // It begins for those whose role has it.
  if (list.block().starts == ObjectiveBlock::StartsScript && !named.empty()) learners = named;
  // Without roles for learners, only the control itself can still refuse, by whom it is meant for.
  if (learners.empty()) return MayDo(nullptr, done);
  const auto mayDo = [&](const RoleDef* role) { return MayDo(role, done); };
  // In a shared list one role that can do it is enough; otherwise each has to manage it alone.
  return isShared ? std::ranges::any_of(learners, mayDo) : std::ranges::all_of(learners, mayDo);
}

// ---- things that are asked for twice

// One that neither fits into a bag nor shares a hand can't be carried with another.
int MostCarried(const std::string& item) {
  const auto def = QueltItems::Known(item);
  // Nothing is known about its size, so it sets no limit.
  if (!def) return Many;
  const int slots = QueltPlayers::Setup().bagSlots;
  if (!def->carry.bag) return 1;
  // Three slots with a stack of 5 make 15, and one more in the hand makes 16. Fewer than one slot
  // counts as no limit.
  return slots < 1 ? Many : slots * def->Stack() + (def->carry.hand ? 1 : 0);
}

// So many of these things are gone for good once it is done.
int UsesUp(const TaskCondition& done, const std::string& item) {
  if (BuiltInConditions::ItemFor(done) != item) return 0;
  const QueltDropSpot* spot = done.kind == "put" ? QueltDropSpot::Find(done.Target()) : nullptr;
  // A count of zero or less still stands for one thing. Things that are taken back afterwards
  // aren't used up.
  if (spot && spot->block().after != DropSpotBlock::TakeBack) return std::max(done.count, 1);
  const QueltControl* control = ControlOf(done);
  return control && control->block().use.useUp ? 1 : 0;
}

// Carrying uses nothing up, yet the things must be there together. So a carry task needs its count
// itself, but takes nothing from the tasks after it.
int NeededFor(const TaskCondition& done, const std::string& item) {
  return done.kind == "carry" ? std::max(done.count, 1) : UsesUp(done, item);
}

bool HasEnough(const QueltObjectives& list, const TaskDef& task) {
  const std::string item = BuiltInConditions::ItemFor(task.done);
  const int needed = item.empty() ? 0 : NeededFor(task.done, item);
  if (needed == 0) return true;
  if (task.done.kind == "carry" && needed > MostCarried(item)) return false;
  int used = 0;
  // Only a fixed order tells what was done before, so other lists give nothing to add up. The sum
  // stops at the task itself, and tasks with steps add nothing of their own.
  for (const TaskDef* one : list.block().IsOneAtATime() ? list.block().All() : std::vector<const TaskDef*>()) {
    if (one == &task) break;
    if (one->steps.empty()) used += UsesUp(one->done, item);
  }
  // If earlier tasks use up 3 and this one needs 2, a supply of 4 is too few. Where nothing was
  // used up before, the supply isn't asked.
  return used == 0 || used + needed <= ItemSupply::Of(item);
}

// ---- what needs no deed

// A switch has the state before anybody uses it, and no other task is about it: those that come later don't count.
bool IsSoFromTheStart(const QueltObjectives& list, const TaskDef& task) {
  constexpr std::string_view Sets[]{"objects_set_state"};
  const QueltControl* control = ControlOf(task.done);
  // Where the scene has a block that sets states, the starting state proves nothing, so the task
  // isn't reported.
  if (!control || !control->block().HasStates() || SceneBlocks::HasAny(Sets) ||
      !Text::EqualIgnoringCase(control->block().Start(), task.done.Extra()))
    return false;
  for (const QueltObjectives* one : QueltObjectives::Present()) {
    for (const TaskDef* other : one->block().All()) {
      // Ends only the loop over this list; the other lists are still searched whole. Without a
      // fixed order the task merely skips itself, and a later task about the same control counts
      // too.
      if (other == &task && list.block().IsOneAtATime()) break;
      if (other != &task && ControlOf(other->done) == control) return false;
    }
  }
  return true;
}

}  // namespace

// The order decides which reason is shown when several hold, since only one key is returned.
std::string TaskObstacles::Of(const QueltObjectives& list, const TaskDef& task) {
  if (IsSoFromTheStart(list, task)) return "check.task.alreadySo";
  if (!MayAllDo(list, task.done)) return "check.task.notForAll";
  return HasEnough(list, task) ? "" : BuiltInConditions::TooFew;
}

}  // namespace Quelt::Creator
