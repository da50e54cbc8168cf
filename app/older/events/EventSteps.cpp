/*
 * Carries out single steps of an event and tests its conditions, for the whole room. Do returns
 * nothing when the event can go on at once, or an Awaited for an animation or a die, which the
 * caller hands to IsOver until that says true. Show and the deletion in Do leave a note in
 * justShown, and IsThere and Holds believe a fresh note before the thing itself. Confirm has to
 * run in each frame: it drops old notes and repeats calls that had no effect.
 */
#include "app/older/events/EventSteps.h"

#include "app/activity/animations/AnimationSystem.h"
#include "app/activity/counters/CounterVariable.h"
#include "app/activity/counters/DiceRoller.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/space/elements/DeviceLink.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/models/ModelClips.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using StepKind = QueltEventsType;
using Awaited = EventSteps::Awaited;

namespace {

// The room tells back what was shown or hidden a moment later than the next step asks for it.
struct Shown {
  std::string element;
  bool visible;
  double until;
  // Noted as hidden too, but Confirm then sends no RPC_SetActive for it.
  bool deleted = false;
  int again = 0;
};
PerRun<std::vector<Shown>> justShown;
constexpr double Echo = 3;  // seconds

// Replaces the older note, so an element has one at most, and a hide right after a show leaves no
// contradiction.
void Note(std::string_view element, bool visible, bool deleted = false) {
  std::erase_if(*justShown, [&](const Shown& one) { return one.element == element; });
  justShown->push_back({std::string(element), visible, Clock::RealTime() + Echo, deleted});
}

// The pointer leads into justShown: use it before the next Note or Confirm moves the entries.
const Shown* JustShown(std::string_view element) {
  const auto told = std::ranges::find_if(
      *justShown, [&](const Shown& one) { return one.element == element && one.until >= Clock::RealTime(); });
  return told == justShown->end() ? nullptr : &*told;
}

// Dice that have come to rest since somebody threw them here.
class Throw final : public Object {
 public:
  Throw(std::string element, Rollable& die) : element(std::move(element)) {
    die.landed.Listen(Action<>(this, [this] { landed = true; }));
  }
  const std::string element;
  // Never set back. The next throw of the same die gets a new Throw instead.
  bool landed = false;
};
PerRun<std::vector<Own<Throw>>> thrown;

// A number kept as text: "12" gives 12, "many" gives none. Count then changes nothing, and Holds
// says false.
std::optional<int32_t> Amount(const DoubleTarget& step) {
  return Numbers::ParseInt(Text::Trim(step.AdditionalTargetName));
}

void Count(const RuntimeMadeObject& element, const DoubleTarget& step, int sign) {
  const std::optional<int32_t> amount = Amount(step);
  auto* counter = element.node().Get<CounterVariable>();
  if (counter && amount) counter->AddValue(sign * *amount);
}

void ChangeParent(RuntimeMadeObject& element, const std::string& to) {
  constexpr const char* Call = "RPC_Set_Object_Parent";
  if (to.empty()) return element.Play(Call, int32_t{0});
  const RuntimeMadeObject* parent = RuntimeMadeObject::WithId(to);
  const NetView* view = parent ? parent->node().Get<NetView>() : nullptr;
  // A thing can't go under its own descendant, which would close a circle in the tree. A parent
  // that is missing or has no NetView changes nothing either.
  if (view && !parent->node().IsBelow(element.node())) element.Play(Call, view->id());
}

std::optional<Awaited> Animate(const RuntimeMadeObject& element, StepKind kind, const std::string& name) {
  auto* system = element.node().Get<AnimationSystem>();
  if (!system) return std::nullopt;
  if (kind == StepKind::PauseAnimation) system->Pause();
  if (kind == StepKind::StopAnimation) system->Stop();
  // The awaited name is that of the paused animation, not the step's own text.
  if (kind == StepKind::ResumeAnimation && system->IsPaused()) {
    system->Resume();
    return Awaited{system->Playing()->name};
  }
  // Pausing and stopping end here with nothing to wait for, and so does a start whose name the
  // thing doesn't know.
  if (kind != StepKind::StartAnimation || !system->GetAnimationByName(name)) return std::nullopt;
  system->Play(name);
  return Awaited{name};
}

std::optional<Awaited> Roll(const RuntimeMadeObject& element) {
  Rollable* die = Rollable::Of(element.node());
  if (!die) return std::nullopt;
  // An earlier Throw may say landed already, which would end this wait at once. The new one
  // listens before Roll is called, so that it can't miss the landing.
  std::erase_if(*thrown, [&](const Own<Throw>& one) { return one->element == element.objectApiID; });
  thrown->push_back(Make<Throw>(element.objectApiID, *die));
  die->Roll();
  return Awaited{};
}

// Once, from its beginning, also while it plays.
void PlayAudio(RuntimeMadeObject& element) {
  if (element.mytype != "myaudio") return;
  auto* player = element.node().Below<AudioAndVideoPlayer>();
  if (AudioAndVideoPlayer::Sound sound = player ? player->HowItSounds() : AudioAndVideoPlayer::Sound(); sound.loop) {
    sound.loop = false;
    player->SetSound(sound);
  }
  element.SetMediaTimeForRoom(0);
  element.SetMediaPlayingForRoom(true);
}

}  // namespace

// A hidden thing is away altogether: a lamp gives no light, and a door lets people through.
void EventSteps::Show(std::string_view id, bool visible) {
  RuntimeMadeObject* element = RuntimeMadeObject::WithId(id);
  if (!element) return;
  element->Play("RPC_SetActive", visible);
  Note(id, visible);
}

// With Echo at 3 s and three tries, a thing that stays wrong is told again about 3, 6 and 9 s
// after the first call, and its note goes at about 12 s. If the thing is right, gone or deleted,
// the note goes at the first check.
void EventSteps::Confirm() {
  constexpr int Tries = 3;
  std::erase_if(*justShown, [](Shown& one) {
    if (Clock::RealTime() < one.until) return false;
    RuntimeMadeObject* element = RuntimeMadeObject::WithId(one.element);
    if (one.deleted || !element || element->node().active() == one.visible || one.again++ >= Tries) return true;
    element->Play("RPC_SetActive", one.visible);
    // This also makes JustShown believe the note again while the repeated call is under way.
    one.until = Clock::RealTime() + Echo;
    return false;
  });
}

// Others may still click it on their screens.
bool EventSteps::IsThere(std::string_view id) {
  const RuntimeMadeObject* element = RuntimeMadeObject::WithId(id);
  const Shown* told = JustShown(id);
  return element && !element->beingDeleted && (!told || told->visible);
}

std::optional<Awaited> EventSteps::Do(const DoubleTarget& step) {
  const std::optional<StepKind> kind = step.Effect();
  RuntimeMadeObject* element = kind ? RuntimeMadeObject::WithId(step.target) : nullptr;
  // An unknown effect or a missing target is passed over, so that one lost thing doesn't stop the
  // event.
  if (!element) return std::nullopt;
  switch (*kind) {
    case StepKind::None: break;
    case StepKind::StartAnimation:
    case StepKind::PauseAnimation:
    case StepKind::StopAnimation:
    case StepKind::ResumeAnimation: return Animate(*element, *kind, step.AdditionalTargetName);
    case StepKind::ShowObject:
    case StepKind::HideObject: Show(step.target, *kind == StepKind::ShowObject); break;
    case StepKind::DeleteObject:
      // Noted before the deletion, which isn't awaited: IsThere says false from here on, though
      // the thing may exist a little longer.
      Note(step.target, false, true);
      SceneTargets::DeleteAsync(element->node(), {}).Forget();
      break;
    case StepKind::ChangeParent: ChangeParent(*element, step.AdditionalTarget); break;
    case StepKind::PlayAudio: PlayAudio(*element); break;
    case StepKind::PlayIntegratedAnimation:
    case StepKind::StopIntegratedAnimation:
      element->Play(ModelClips::Call, *kind == StepKind::PlayIntegratedAnimation);
      break;
    case StepKind::AddToCounter: Count(*element, step, 1); break;
    case StepKind::SubFromCounter: Count(*element, step, -1); break;
    case StepKind::RollDice: return Roll(*element);
    case StepKind::StartIotSynch:
    case StepKind::StopIotSynch: element->Play(DeviceLink::Call, *kind == StepKind::StartIotSynch); break;
  }
  return std::nullopt;
}

// An animation is over after its first round, even if it loops on. A die is over when its Throw
// has landed, or after 5 s. That limit also serves a device that takes over from another: thrown
// isn't shared with the room, so it has no Throw to ask.
bool EventSteps::IsOver(const DoubleTarget& step, const Awaited& awaited, double seconds) {
  constexpr double LongestRoll = 5;  // seconds
  const RuntimeMadeObject* element = RuntimeMadeObject::WithId(step.target);
  if (!element) return true;
  if (!awaited.animation.empty()) {
    const auto* system = element->node().Get<AnimationSystem>();
    return !system || !system->InFirstRound(awaited.animation);
  }
  return seconds > LongestRoll || std::ranges::any_of(*thrown, [&](const Own<Throw>& one) {
           return one->element == step.target && one->landed;
         });
}

bool EventSteps::Holds(const DoubleTarget& step) {
  const std::optional<QueltConditionType> kind = step.Condition();
  if (!kind) return true;  // nobody knows what it asks
  const RuntimeMadeObject* element = RuntimeMadeObject::WithId(step.target);
  if (!element) return false;
  if (*kind == QueltConditionType::IsObjectVisible || *kind == QueltConditionType::IsObjectHidden) {
    // Right after a hide step the thing may still be active here, so the note goes first.
    const Shown* told = JustShown(step.target);
    const bool visible = told ? told->visible : element->node().active();
    return visible == (*kind == QueltConditionType::IsObjectVisible);
  }
  const auto* counter = element->node().Get<CounterVariable>();
  const std::optional<int32_t> amount = Amount(step);
  if (!counter || !amount) return false;
  const int32_t value = counter->GetValue();
  // With a counter at 5 and an amount of "3", Bigger holds and the other two don't.
  return *kind == QueltConditionType::IsCounterBigger    ? value > *amount
         : *kind == QueltConditionType::IsCounterSmaller ? value < *amount
                                                         : value == *amount;
}

}  // namespace Quelt::Creator
