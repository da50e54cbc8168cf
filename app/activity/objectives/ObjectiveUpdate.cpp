// What a device looks after four times a second: whether its player has done what tasks ask for, hints, and the way.
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/objectives/ObjectivesNews.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/StoodThere.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltNotices.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/players/MyFeet.h"
#include "base/Log.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::QueltToasts, UI::ToastKind;

namespace {
constexpr double Every = 0.25, AskAgain = 3, TeamTakes = 10;  // seconds
PerRoom<bool> hasEdited;

// Newcomers get their team in a moment, and the person who leads the teams is in none. Neither may begin a team's list.
bool WaitsForTeam() {
  struct Arrival {
    int32_t actor = 0;
    double at = 0;
  };
  static PerRun<Arrival> arrival;
  if (QueltPlayers::Setup().teams.empty() || !QueltPlayers::TeamOf().empty()) return false;
  const int32_t me = Net::Me() ? Net::Me()->actor : 0;
  if (arrival->actor != me) *arrival = {me, Clock::RealTime()};
  const bool leads = QueltPlayers::MayHost() && std::ranges::any_of(Net::EveryoneNow(), [](const RoomPlayer* one) {
                       return !QueltPlayers::TeamOf(one).empty();
                     });
  return leads || Clock::RealTime() - arrival->at < TeamTakes;
}
}  // namespace

void QueltObjectives::UpdateAll() {
  if (EditMode::IsOn()) hasEdited = true;
  const double now = Clock::RealTime();
  bool looked = false;
  // One after another, so that no frame has to look after all of them: first the one that has waited longest, or on a
  // slow device the last ones would never have their turn.
  for (size_t left = Present().size() / 8 + 1; left > 0; --left) {
    const auto next = std::ranges::min_element(Present(), {}, &QueltObjectives::nextUpdate_);
    if (next == Present().end() || now < (*next)->nextUpdate_) break;
    (*next)->nextUpdate_ = now + Every;
    (*next)->Update();
    looked = true;
  }
  if (looked) ChoosePinned();
}

void QueltObjectives::UpdateSoon() {
  for (QueltObjectives* list : Present()) list->nextUpdate_ = 0;
}

bool QueltObjectives::MayAsk(const std::string& what) {
  double& asked = asked_.try_emplace(what, -AskAgain).first->second;
  if (Clock::RealTime() - asked < AskAgain) return false;
  asked = Clock::RealTime();
  return true;
}

void QueltObjectives::Update() {
  if (EditMode::IsOn())
    hidden_->reset();
  else if (!*hidden_ && HidesMarker())
    *hidden_ = std::make_unique<Absence>(node());
  ApplyDue();
  if (!ForMe()) {
    seen_ = Progress().Started() ? mine_->progress : nullptr;
    feet_.reset();
    return StopGuide();
  }
  ShowChanges();
  if (!Progress().Started()) {
    const std::string_view key = StartedKey;
    const auto told = [&] {
      const std::string started = std::string(key) + Id();
      return Net::RoomInfo(started) == "1" || Net::Info(Net::Me(), started) == "1";
    };
    const bool starts = block().starts != ObjectiveBlock::StartsScript || told();
    const bool waits = block().scope == ObjectiveBlock::Team && WaitsForTeam();
    if (starts && !waits && !View().leaves.empty() && MayAsk("start")) Start();
    return StopGuide();
  }
  if (Progress().finished > 0) return StopGuide();
  CheckTasks();
  BeginTasks();
  Guide();
}

// Once people have read what comes next, they get what it takes.
void QueltObjectives::BeginTasks() {
  constexpr int64_t ReadIn = 2500;  // milliseconds
  const auto isDue = [this](const TaskDef* task) {
    return Now() - Progress().Began(task->id) >= ReadIn && !begun_.contains(task->id);
  };
  if (ObjectivesNews::Holds(*this) || std::ranges::none_of(View().open, isDue)) return;
  const std::vector<const TaskDef*> open = View().open;  // what begins may change it
  // Whoever makes the scene and has just come in may be here to edit it. They open the first quiz themselves.
  const bool mayWantToEdit = QueltPlayers::MayEdit() && !*hasEdited && Progress().done.empty();
  // Of another list, too: a quiz would lie over what comes first there.
  const bool isOnly =
      !mayWantToEdit && open.size() == 1 && std::ranges::none_of(Present(), [this](const QueltObjectives* other) {
        return other != this && other->Progress().Started() && other->Progress().finished == 0 &&
               !other->View().open.empty();
      });
  bool begins = false;
  for (const TaskDef* task : open) {
    if (!isDue(task)) continue;
    begun_.insert(task->id);
    TaskConditions::Get(task->done.kind).Begin(task->done, isOnly);
    begins = true;
  }
  if (begins) (*Progressed)();  // they may hold something now that the card offers
}

// Of two places beside each other, people reach one first. While they read what opened there, they arrive nowhere else.
void QueltObjectives::CheckTasks() {
  constexpr double Opens = 1;  // seconds until what a task brings is there
  const bool arrives = !CreatorModal::AnyInPlay() && Clock::RealTime() >= closedAt_ + Opens;
  const std::optional<Vector3> feet = arrives ? MyFeet() : std::nullopt;
  const ObjectiveCheck check{*this, feet_, feet};
  if (arrives) feet_ = feet;
  if (feet) StoodThere::Leave(*feet);
  const Shared progress = mine_->progress;  // closing a task makes another one
  const TaskDef *met = nullptr, *lost = nullptr;
  for (const TaskDef* task : View().open) {
    if (StoodThere::Has(Id(), task->id)) continue;
    bool isMet = false;
    try {
      isMet = TaskConditions::Get(task->done.kind).Met(task->done, check);
      if (!isMet && !lost && TaskConditions::Get(task->done.kind).Lost(task->done, nullptr)) lost = task;
    } catch (const std::exception& failure) {
      Log::Warning(std::string("[Objectives] condition failed: ") + failure.what());
    }
    if (isMet && !met && MayAsk("close:" + task->id)) met = task;
  }
  const int64_t now = Now();
  for (const TaskDef* task : View().open) {
    if (task != met) CheckClocks(*task, now);
  }
  if (!met && lost && MayAsk("lost:" + lost->id)) return Request({.op = Op::Missed, .task = lost->id});
  if (!met) return;
  closedAt_ = Clock::RealTime();
  nextUpdate_ = 0;  // there may be more
  Request({.op = Op::Done, .task = met->id});
}

void QueltObjectives::CheckClocks(const TaskDef& task, int64_t now) {
  const TaskDef& timed = View().Timed(task);
  if (timed.time.limit > 0 && !timed.time.Ends() && now >= View().EndOf(timed) && overdue_.insert(timed.id).second) {
    QueltNotices::Minor(QueltLoc::Get("objectives.toast.over", {timed.Title()}));
    LogTold("overtime", timed);
  }
}

// Logs a hint or notice about a task that this player got.
void QueltObjectives::LogTold(const char* what, const TaskDef& task) const {
  QueltSessions::Record(
      {.sys = "objectives", .type = what, .ref = Id(), .data = Json{{"task", task.id}, {"scope", block().scope}}});
}

// ---- the way

void QueltObjectives::StopGuide() {
  *guide_ = nullptr;
  guidedFor_ = nullptr;
}

void QueltObjectives::Guide() {
  if (Pinned() != this || ObjectivesNews::Holds(*this)) return StopGuide();
  const int64_t now = Now();
  if (guidedFor_ == mine_->progress && now < guideDue_) return;
  guidedFor_ = mine_->progress;
  guideDue_ = std::numeric_limits<int64_t>::max();
  for (const TaskDef* task : View().open) {
    const TaskGuide& guide = task->guide;
    if (guide.aids.empty()) continue;
    const int64_t from = Progress().Began(task->id) + static_cast<int64_t>(guide.after * 1000);
    if (guide.when == TaskGuide::AsHint && now < from) {
      guideDue_ = std::min(guideDue_, from);
      continue;
    }
    const std::string target = task->LeadsTo();
    if (target.empty()) continue;
    const Color colour =
        UI::QueltPaper::OnCards(View().Timed(*task).time.limit > 0 ? ColorRole::Warning : ColorRole::Accent);
    if (*guide_ && (*guide_)->target == target && (*guide_)->aids == guide.aids && (*guide_)->colour == colour) return;
    *guide_ = QueltGuide::Show(target, guide.aids, colour, QueltGuide::Task);
    return;
  }
  *guide_ = nullptr;
}

}  // namespace Quelt::Creator
