/*
 * Runs block scripts on a small stack machine, each until it has to wait. Start, Frame and
 * GoOnAfter hand scripts to Ready, whose one loop takes them through Go and Run in turn. A script
 * that waits for a frame or a time lies in a list of `state` until Frame takes it up; one that
 * waits for a task is held by GoOnAfter. Of its progress only the step and the loops outlast a
 * pause, so Run pauses where no value on its stack is still needed. Completion, cancellation and
 * failure all lead to Finish.
 */
#include "app/blocks/language/ScriptEngine.h"

#include <cmath>

#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/Unanswered.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::Unanswered;

namespace {

constexpr size_t MostStartsAtOnce = 100000;  // scripts that start each other without a wait go on in the next frame

// The lists own their scripts. `time` is a heap with the earliest `due_` in front; whoever changes
// it has to keep it one, with the same comparison.
struct Waiting {
  std::vector<Own<RunningScript>> ready;  // the last goes on first
  std::vector<Own<RunningScript>> frame, time;
  std::vector<Own<RunningScript>> held;  // see LastingScripts::Holds
  size_t starts = 0;
  bool going = false;
  const ScriptRun* asking = nullptr;  // whose block reads its inputs
  RunningScript* entering = nullptr;  // whose block begins
  std::vector<Ref<RunningScript>> speaking;
  // Plain pointers that own nothing: Run takes a script out when it goes on, and Finish when it
  // ends.
  std::vector<const RunningScript*> asked;  // others, before the block at which they stand
};
PerRun<Waiting> state;

// In Reporter and Command steps `to` is a set of kinds to wait for, not a distance to jump; 0
// means none.
inline Unanswered::Kinds KindsOf(const Step& builds) { return static_cast<Unanswered::Kinds>(builds.to); }

// Equal as far as people care: one ten-thousandth of the larger number, or of 1.
inline bool Same(float a, float b) {
  // 1000 and 1000.05 are equal, since they may differ by 0.1; 1 and 1.05 are not. NaN equals
  // nothing, itself included.
  return std::abs(a - b) <= 0.0001f * std::max(1.f, std::max(std::abs(a), std::abs(b)));
}

// Remainder(-7, 3): fmod gives -1, its sign differs from that of 3, so the result is 2. A divisor
// of 0 gives 0, not NaN.
inline float Remainder(float a, float b) {  // with the sign of b
  if (b == 0) return 0;
  float rest = std::fmod(a, b);
  return rest != 0 && (rest < 0) != (b < 0) ? rest + b : rest;
}

// Two whole limits give a whole number, both limits included: for 1 and 6 the count is 6, and a
// draw of one half gives floor(3) + 1 = 4. Otherwise it is some number between them. The limits
// may come in either order.
float RandomBetween(float a, float b) {
  float low = std::min(a, b), high = std::max(a, b);
  // Grows with the limits, as the error of a float does. The smallest amount matters for 0 and 0:
  // without it the slack would be 0, and 0 < 0 would say that 0 isn't whole.
  float slack = std::max(1e-6f * std::max(std::abs(low), std::abs(high)), 8 * std::numeric_limits<float>::denorm_min());
  auto whole = [slack](float value) { return std::abs(value - std::nearbyint(value)) < slack; };
  if (!whole(low) || !whole(high)) return std::min(high, Random::Shared().Between(low, high));
  double count = std::nearbyint(double{high}) - std::nearbyint(double{low}) + 1;
  double chosen = std::floor(count * (Random::Shared().Next() * 0x1p-32));
  return static_cast<float>(std::nearbyint(double{low}) + chosen);
}

// Whom a personal value is about. None: they have left.
const RoomPlayer* PersonOf(const ScriptRun& run) {
  // The run has to be personal: without a TriggerActor, front() needs somebody in Together. Ask
  // checks that before. If the first choice has left, anybody still in the room whom the run is
  // about stands in.
  const JoinedRoom& room = *Multiplayer::Client().room();
  if (const RoomPlayer* player = room.WhoIs(run.TriggerActor ? run.TriggerActor : run.Together.front())) return player;
  const auto back = std::ranges::find_if(room.players, [&](const auto& one) { return run.IsAbout(one.first); });
  return back == room.players.end() ? nullptr : back->second.Get();
}

// A reporter that throws counts as 0 and is logged, so one bad value doesn't end the script. A
// personal value of somebody who has left is 0 too, and the reporter isn't asked.
float Ask(BlockProgram& program, size_t reporter, const ScriptRun* run) {
  const BlockProgram::Asked& asked = program.reporters[reporter];
  try {
    const RoomPlayer* who = nullptr;
    const bool personal = asked.value ? asked.value.IsPersonal() : asked.truth.IsPersonal();
    if (personal && run && run->IsPersonal() && ScriptAuthority::Online()) {
      who = PersonOf(*run);
      if (!who) return 0;
    }
    if (asked.value) return asked.value(program.context.Get(), asked.target, who);
    return asked.truth(program.context.Get(), asked.target, who);
  } catch (...) {
    LogEscaped("A value of a script", std::current_exception());
    return 0;
  }
}

// Make adds one and Finish takes it away, often at another step. The count stays right only if
// ScriptAt finds the same script for both.
void Count(BlockProgram& program, int32_t step, int32_t more) {
  BlockProgram::Script* script = program.ScriptAt(step);
  if (!script) return;
  script->running += more;
  script->ranAt = Clock::Time();
}

}  // namespace

// The source is made only when somebody asks. Asked after the end, it completes at once, since
// Finish has already been and won't do it.
Task<> RunningScript::Ended() {
  if (!endedTask_) endedTask_.emplace();
  if (!program_) endedTask_->Complete();
  return endedTask_->task();
}

// Goes on once the work is done. If the work fails or the run is cancelled, the script ends; a
// failure is logged as well.
Task<> RunningScript::GoOnAfter(Task<> work) {
  // While the script waits here it is in none of the lists, so this reference keeps it alive.
  Own<RunningScript> self(this);
  bool on = false;
  try {
    co_await work.Until(run_.Token);
    on = true;
  } catch (const Cancelled&) {
  } catch (...) {
    LogEscaped("A block", std::current_exception());
  }
  if (on)
    ScriptEngine::Ready(self);
  else
    ScriptEngine::Finish(*this);
}

// The frame of a loop's pass is left out, as frames are counted on each device for itself. GoOn
// sets it to 0.
ScriptPlace RunningScript::Place() const {
  ScriptPlace place{.step = place_};
  for (const Loop& loop : loops_) {
    place.left.push_back(loop.left);
    place.done.push_back(loop.done);
  }
  return place;
}

RunningScript* ScriptEngine::Entering() { return state->entering; }

Own<RunningScript> ScriptEngine::Make(int32_t place, ScriptRun run) {
  auto script = ::Make<RunningScript>();
  Expect(run.Context && run.Context->program, "A script was started without a program");
  script->program_ = run.Context->program;
  script->run_ = std::move(run);
  script->place_ = place;
  if (script->run_.IsPersonal()) script->noted.toldAt = Clock::Time();
  // Steps use their loop number as an index without a check, so there has to be a place for each
  // loop of the program.
  script->loops_.resize(static_cast<size_t>(script->program_->loops));
  Count(*script->program_, place, 1);
  return script;
}

Own<RunningScript> ScriptEngine::Start(int32_t place, ScriptRun run, Ref<Object> trigger, Action<> ended) {
  Own<RunningScript> script = Make(place, std::move(run));
  // Both are set before Ready, which may run the script to its end before it returns; `ended`
  // would come too late after it.
  script->trigger_ = std::move(trigger);
  script->ended_ = std::move(ended);
  Ready(script);
  return script;
}

// Tells whether a place is one where Run can leave a script. Step 0 is refused, since the step
// before the place is looked at below.
bool ScriptEngine::CanStandAt(const BlockProgram& program, const ScriptPlace& place) {
  if (place.step < 1 || static_cast<size_t>(place.step) >= program.steps.size()) return false;
  const Step* at = program.steps.data() + place.step;
  if (at->code == Step::ForeverPass) return true;
  while (at->code < Step::Value && (at->code != Step::Reporter || !at->to)) ++at;
  if ((at->code == Step::Reporter || at->code == Step::Command) && at->to) return true;  // it waits for the room there
  // After a wait or a block, Run notes the step that follows. So it is the step before the place
  // that shows whether a script can have stopped here.
  switch (program.steps[static_cast<size_t>(place.step) - 1].code) {
    case Step::Command:
    case Step::WaitSeconds:
    case Step::WaitFrame:
    case Step::RepeatRest: return true;
    default: return false;
  }
}

Own<RunningScript> ScriptEngine::GoOn(const ScriptPlace& place, ScriptRun run, RunningScript::Noted noted,
                                      Task<> wait) {
  Own<RunningScript> script = Make(place.step, std::move(run));
  // The place may list fewer or more loops than the program has. Only those that both know are
  // restored, and the others stay at zero.
  for (size_t i = 0; i < std::min({script->loops_.size(), place.left.size(), place.done.size()}); ++i)
    script->loops_[i] = {0, place.left[i], place.done[i]};
  script->noted = std::move(noted);
  script->GoOnAfter(std::move(wait)).Forget();
  return script;
}

// Called from within a running step, this only queues the script, and the outermost call runs it.
// So scripts that start each other don't nest Run inside Run.
void ScriptEngine::Ready(Own<RunningScript> script) {
  Waiting& waiting = *state;
  if (LastingScripts::Holds(*script)) {
    waiting.held.push_back(std::move(script));
    return;
  }
  // The count starts anew with each Frame. Two scripts that start each other endlessly thus give
  // the frame back instead of hanging it.
  if (waiting.starts >= MostStartsAtOnce) {
    waiting.frame.push_back(std::move(script));
    return;
  }
  ++waiting.starts;
  waiting.ready.push_back(std::move(script));
  if (waiting.going) return;
  waiting.going = true;
  while (!waiting.ready.empty()) {
    // Taken out before Go, because the steps may add to `ready` and move its memory.
    Own<RunningScript> next = std::move(waiting.ready.back());
    waiting.ready.pop_back();
    size_t before = waiting.ready.size();
    Pause pause = Go(*next);
    // This comes before the reversal below, because what hears of the end may start scripts too,
    // and they belong in the same order.
    if (pause == Pause::Over) Finish(*next);
    // Scripts that it started go on before it, the first of them first.
    auto begin = waiting.ready.begin() + static_cast<ptrdiff_t>(before);
    // With X waiting, A starts B and then C: the list is X, B, C and becomes X, C, B. If A paused
    // for others it goes in below them: X, A, C, B. The last goes first, so the order is B, C, A,
    // X.
    std::reverse(begin, waiting.ready.end());
    if (pause == Pause::Others) waiting.ready.insert(begin, std::move(next));
  }
  waiting.going = false;
}

// A second call does nothing, since `program_` is empty by then. The count needs the program and
// the place, so it comes before that; the callbacks come after, so that they find the script over.
void ScriptEngine::Finish(RunningScript& script) {
  if (!script.program_) return;
  Count(*script.program_, script.place_, -1);
  if (!state->asked.empty()) std::erase(state->asked, &script);
  script.program_ = nullptr;
  LastingScripts::OnEnd(script);
  // A press is answered only if the script ends in the frame in which its words did. Words over in
  // frame 500 and an end in frame 530 mean that it waited for something else, and the press is
  // dropped.
  const Action<> again = script.spoken_ == Clock::Frame() ? std::exchange(script.again_, {}) : Action<>();
  if (script.endedTask_) script.endedTask_->Complete();
  std::exchange(script.ended_, {})();
  again();
}

Task<> ScriptEngine::Speak(float seconds, Cancel cancel) {
  // Read before the first wait, because `entering` is set only while Enter calls the block.
  // Without a script this is a plain wait.
  const Own<RunningScript> script(state->entering);
  if (!script) co_return co_await Seconds(seconds, cancel);
  // A press during words that ended in this same frame is kept, so it survives from one spoken
  // line to the next.
  if (script->spoken_ != Clock::Frame()) script->again_ = {};
  script->speaks_ = true;
  std::vector<Ref<RunningScript>>& all = state->speaking;
  std::erase_if(all, [&](const Ref<RunningScript>& one) { return !one || !one->speaks_ || one == script; });
  all.emplace_back(script);
  co_await Seconds(seconds, cancel);
  script->speaks_ = false;
  script->spoken_ = Clock::Frame();
}

bool ScriptEngine::PressAgain(const Object& trigger, Action<> again) {
  for (const Ref<RunningScript>& script : state->speaking) {
    if (!script || !script->speaks_ || !script->program_ || script->trigger_ != &trigger) continue;
    // A later press replaces the earlier one, so many presses run one action.
    script->again_ = std::move(again);
    return true;
  }
  return false;
}

void ScriptEngine::Frame() {
  Waiting& waiting = *state;
  waiting.starts = 0;
  // The list is emptied first, so a script that waits for a frame again goes on in the next one
  // and not in this one.
  std::vector<Own<RunningScript>> now = std::exchange(waiting.frame, {});
  // Turned round, because the heap functions put the largest in front and the earliest is wanted
  // there.
  auto later = [](const Own<RunningScript>& a, const Own<RunningScript>& b) { return a->due_ > b->due_; };
  while (!waiting.time.empty() && waiting.time.front()->due_ <= Clock::Time()) {
    std::ranges::pop_heap(waiting.time, later);
    now.push_back(std::move(waiting.time.back()));
    waiting.time.pop_back();
  }
  for (Own<RunningScript>& script : std::exchange(waiting.held, {})) Ready(std::move(script));
  for (Own<RunningScript>& script : now) Ready(std::move(script));
  if (waiting.frame.empty()) {
    now.clear();
    waiting.frame = std::move(now);  // its memory is used again
  }
  VariableNews::Flush();
  LastingScripts::Frame();
}

// These nest: each puts back the one before it when it ends. Only the address is kept, so the run
// has to outlive it.
ScriptEngine::Asking::Asking(const ScriptRun& run) : before_(std::exchange(state->asking, &run)) {}
ScriptEngine::Asking::~Asking() { state->asking = before_; }

// Those that wait for a task aren't in these lists; GoOnAfter ends them by the same token.
void ScriptEngine::DropCancelled() {
  std::vector<Own<RunningScript>> dropped;
  for (auto* list : {&state->frame, &state->time, &state->held}) {
    auto rest = std::ranges::stable_partition(
        *list, [](const Own<RunningScript>& script) { return !script->run_.Token.Requested(); });
    std::ranges::move(rest, std::back_inserter(dropped));
    list->erase(rest.begin(), rest.end());
  }
  // Taking scripts out of the middle breaks the heap, so it is built again. Only then are they
  // finished, since that may start scripts which wait in these lists.
  std::ranges::make_heap(state->time, [](const auto& a, const auto& b) { return a->due_ > b->due_; });
  for (const Own<RunningScript>& script : dropped) Finish(*script);
}

// Without a script nothing can wait, so the steps have to lead to a Value without loops or blocks.
// Reporters answer for the run of the innermost Asking.
float ScriptEngine::Read(BlockProgram& program, int32_t input) {
  program.FindVariables();
  Pause none = Pause::Over;
  return Run(program, program.inputs.data() + input, nullptr, none);
}

ScriptEngine::Pause ScriptEngine::Go(RunningScript& script) {
  if (!script.program_ || script.run_.Token.Requested()) return Pause::Over;
  // Held here because the script may be finished, and let go of its program, while Run still reads
  // the steps.
  Own<BlockProgram> program = script.program_;
  program->FindVariables();
  Pause pause = Pause::Over;
  Run(*program, program->steps.data() + script.place_, &script, pause);
  return pause;
}

ScriptEngine::Pause ScriptEngine::WaitFor(RunningScript& script, float seconds) {
  LastingScripts::OnWait(script, seconds);
  // Written this way round so that NaN, too, waits for the next frame, like 0 and negative times.
  // Longer waits are capped: 100000 seconds become 86400.
  if (!(seconds > 0)) {
    state->frame.emplace_back(&script);
    return Pause::Waits;
  }
  script.due_ = Clock::Time() + std::min(seconds, 86400.f);
  state->time.emplace_back(&script);
  std::ranges::push_heap(state->time, [](const auto& a, const auto& b) { return a->due_ > b->due_; });
  return Pause::Waits;
}

// Over: the script goes on at once. Anything else is why it doesn't.
ScriptEngine::Pause ScriptEngine::Enter(RunningScript& script, ExecutableCommand& command) {
  VariableNews::Flush();
  size_t others = state->ready.size();
  Task<> work;
  RunningScript* const before = std::exchange(state->entering, &script);
  try {
    const Asking asking(script.run_);
    work = command.OnEnterAsync(script.run_);
  } catch (...) {
    // What the block throws at once becomes a failed task, so GoOnAfter logs it and ends the
    // script as it does for later failures.
    TaskSource<> failed;
    failed.Fail(std::current_exception());
    work = failed.task();
  }
  state->entering = before;
  // A task that is already done costs no frame. A failed one counts as waiting, so that GoOnAfter
  // deals with it and Ready doesn't finish the script a second time.
  if (work && (!work.Done() || work.Failed())) {
    LastingScripts::OnBlock(script);
    script.GoOnAfter(std::move(work)).Forget();
    return Pause::Waits;
  }
  return state->ready.size() > others ? Pause::Others : Pause::Over;
}

// The input read first is `left`, the second is still in `top`. For 8 / 2 the steps leave 2 and
// then 8, so Divide computes right / left = 4.
#define BINARY(code, result) \
  case Step::code: {         \
    float left = *--below;   \
    float right = top;       \
    top = result;            \
    break;                   \
  }

// Returns the value at a Value step. For a script the result is in `pause`, which the caller sets
// to Over beforehand.
float ScriptEngine::Run(BlockProgram& program, const Step* at, RunningScript* script, Pause& pause) {
  // The values that steps leave: the last one, and those below it.
  float few[32], top = 0;
  std::vector<float> many;
  float* below = few;
  // The first value pushes the unused `top` down as well, so n values take n slots.
  if (program.deepest >= 32) {
    many.resize(static_cast<size_t>(program.deepest) + 1);
    below = many.data();
  }
  const BlockProgram::Cell* const cells = program.cells.data();
  RunningScript::Loop* const loops = script ? script->loops_.data() : nullptr;
  const int64_t frame = Clock::Frame();
  auto leave = [&](float value) {
    *below++ = top;
    top = value;
  };
  auto take = [&] { return std::exchange(top, *--below); };
  auto stayAt = [&](const Step* place) { script->place_ = static_cast<int32_t>(place - program.steps.data()); };
  // A block builds on what this script, or another one, has asked the room for. It begins once that is done, and
  // doesn't wait for what others ask meanwhile.
  const Step* begun = script && !state->asked.empty() && std::erase(state->asked, script) ? at : nullptr;
  // Notes the step itself, not the one after it, so that it is run once the room has answered. Run
  // then finds the script in `asked` and doesn't wait there again.
  auto beginsLater = [script, &program, &pause](const Step* place, const Step& builds) {
    script->place_ = static_cast<int32_t>(place - program.steps.data());
    state->asked.push_back(script);
    LastingScripts::OnBlock(*script);
    script->GoOnAfter(Unanswered::Answered(KindsOf(builds), script->run_.TriggerActor)).Forget();
    pause = Pause::Waits;
    return 0.f;
  };

  for (;;) {
    const Step& step = *at++;
    switch (step.code) {
      case Step::Number: leave(step.number); break;
      case Step::OfVariable: {
        const Variable* variable = cells[step.what].variable.Get();
        leave(variable ? variable->AsNumber() : 0);
        break;
      }
      case Step::Truth: {
        const Variable* variable = cells[step.what].variable.Get();
        leave(variable && variable->Bool());
        break;
      }
      // NaN stands for a missing variable and for a text that is no number. Comparisons with it
      // fail, where 0 would pass for a real value.
      case Step::Readable: {
        const Variable* variable = cells[step.what].variable.Get();
        if (!variable)
          leave(NAN);
        else
          leave(variable->Type == VariableType::String ? variable->TextAsNumber(NAN) : variable->AsNumber());
        break;
      }
      case Step::Reporter:
        // Values read so far are lost in a pause, so the script goes back to the first step of
        // this input: the one after the last step that isn't part of a value.
        if (script && Unanswered::Awaits(KindsOf(step), script->run_.TriggerActor)) {
          const Step* input = &step;  // all of it is read again
          while (input != program.steps.data() && input[-1].code < Step::Value) --input;
          if (input != begun) return beginsLater(input, step);
        }
        leave(Ask(program, static_cast<size_t>(step.what), script ? &script->run_ : state->asking));
        break;

        BINARY(Sum, left + right)
        BINARY(Subtract, left - right)
        BINARY(Multiply, left * right)
        BINARY(Divide, right / left)  // the divisor is read first
        BINARY(Mod, Remainder(left, right))
        BINARY(Min, std::min(left, right))
        BINARY(Max, std::max(left, right))
        BINARY(Random, RandomBetween(left, right))
        BINARY(Equal, Same(left, right))
        BINARY(NotEqual, !Same(left, right))
        BINARY(Greater, left > right)
        BINARY(Smaller, left < right)
        BINARY(AtLeast, left > right || Same(left, right))
        BINARY(AtMost, left < right || Same(left, right))
      case Step::Round: top = std::nearbyint(top); break;
      case Step::Abs: top = std::abs(top); break;
      case Step::Not: top = top == 0; break;
      // If the left side decides, it stays as the result and the right side is skipped. Otherwise
      // it is taken off, and the right side leaves the result. AndThen does the same for zero.
      case Step::OrElse:
        if (top != 0)
          at += step.to;
        else
          take();
        break;
      case Step::AndThen:
        if (top == 0)
          at += step.to;
        else
          take();
        break;
      // Unlike Unless, this leaves the value where it is.
      case Step::IfZero:
        if (top == 0) at += step.to;
        break;
      case Step::Value: return top;

      case Step::Jump: at += step.to; break;
      case Step::Unless:
        if (take() == 0) at += step.to;
        break;
      case Step::ForeverPass: loops[step.what].frame = frame; break;
      case Step::ForeverAgain:
        at += step.to;
        begun = nullptr;
        // A pass that waited began in an earlier frame and goes on at once. One without a wait
        // rests for a frame, or the loop would never give it back.
        if (loops[step.what].frame != frame) break;
        stayAt(at);
        pause = WaitFor(*script, 0);
        return 0;
      case Step::RepeatBegin:
        loops[step.what] = {0, Numbers::RoundToInt(take()), 0};
        if (loops[step.what].left <= 0) at += step.to;
        break;
      case Step::RepeatPass: loops[step.what].frame = frame; break;
      case Step::RepeatRest:
        // Ten passes without a wait are followed by a rest: 25 of them rest after the 10th and the
        // 20th, and so take three frames.
        if (++loops[step.what].done % 10 != 0 || loops[step.what].frame != frame) break;
        stayAt(at);
        pause = WaitFor(*script, 0);
        return 0;
      case Step::RepeatAgain:
        begun = nullptr;
        if (--loops[step.what].left > 0) at += step.to;
        break;
      case Step::WaitSeconds:
        stayAt(at);
        pause = WaitFor(*script, take());
        return 0;
      case Step::WaitFrame:
        stayAt(at);
        pause = WaitFor(*script, 0);
        return 0;
      // While the condition is zero, the script goes back to where `to` points and reads it again
      // in the next frame.
      case Step::Until:
        if (take() != 0) break;
        stayAt(at + step.to);
        pause = WaitFor(*script, 0);
        return 0;

      // Listeners to the variable may have started other scripts, which come first.
      case Step::SetVariable:
      case Step::AddToVariable: {
        Variable* variable = cells[step.what].variable.Get();
        // Taken even if the variable is missing, or the value would stay on the stack.
        float number = take();
        if (!variable) break;
        if (step.code == Step::AddToVariable) {
          variable->Add(number);
        } else if (variable->IsNumeric()) {
          variable->Set(number);
        } else {
          variable->Set(program.ReadText(program.texts[static_cast<size_t>(step.to)]));
        }
        // If nobody listens, no script can have been started, and the loop goes on without a
        // detour through Ready.
        if (!variable->ValueChanged.Heard()) break;
        stayAt(at);
        pause = Pause::Others;
        return 0;
      }
      case Step::Command: {
        if (&step != begun && Unanswered::Awaits(KindsOf(step), script->run_.TriggerActor))
          return beginsLater(&step, step);
        begun = nullptr;
        // Set before Enter, since a block that waits hands the script to GoOnAfter, which resumes
        // it from this place.
        stayAt(at);
        // A reference of its own keeps the command alive while its code runs.
        Own<ExecutableCommand> command = program.commands[static_cast<size_t>(step.what)];
        pause = Enter(*script, *command);
        if (pause == Pause::Over && !script->run_.Token.Requested()) {
          program.FindVariables();
          break;
        }
        return 0;
      }
      case Step::Stop: pause = Pause::Over; return 0;
    }
  }
}
