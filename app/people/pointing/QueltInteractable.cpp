#include "app/people/pointing/QueltInteractable.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/people/pointing/StaysForPointer.h"
#include "base/AlongGround.h"
#include "base/BoxDistance.h"
#include "base/Random.h"
#include "engine/input/Controllers.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"

using Quelt::UI::PlayNotice;

namespace {

constexpr float Never = std::numeric_limits<float>::max();
constexpr float AfterGoals = 1000;  // points: a seat beside what people have come for
constexpr double Reaction = 0.25;   // seconds from reading a prompt to pressing the key
constexpr float Farther = 0.75f;    // metres: from so much farther one reaches what one clicks, or a hand points at

// Wearers have buttons on their hands. If a keyboard plays the headset, E is a grip.
bool KeyWentDown() { return !DeviceManager::IsHeadset() && Keyboard::WentDown(Key::E); }

bool PrimaryHeld() { return Controller::Of(Hand::Left).primary || Controller::Of(Hand::Right).primary; }

const Node* PlayerNode() {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  return player ? &player->node() : nullptr;
}

// Whoever clicks a thing instead of its prompt means the same, unless a click there does something else. What somebody
// carries is no such thing: it hangs before whatever they click.
bool ClickMeansPrompt(const QueltInteractable& thing) {
  return thing.IsShowing() && !thing.first && !ClickableThing(InteractableFocus::Now->clicked.Get());
}

// Not only its own body: a hot plate is meant by its knob as well.
bool HandPointsAt(const Node& thing) {
  const Node* met = InteractableFocus::Now->metByHand.Get();
  return met && met->IsBelow(thing);
}

// Of the player, in metres along the ground.
float Away(const Node& thing) {
  const Node* player = PlayerNode();
  return player ? FlatDistance(player->position(), thing.position()) : Never;
}

// A guide leads there.
bool IsGoal(const QueltInteractable& one) {
  return QueltInteractable::IsWanted(one.node()) || QueltInteractable::IsWanted(one.Target());
}

// The lower, the more a thing is meant. What a task leads to comes right after what one points at, wherever it stands
// before somebody: they have come for that, and not for what happens to lie straight ahead. Only a mouse always points:
// in a headset or on a phone, people turn to what they mean, such as the mirrors that send light to the goal.
constexpr float AfterPointing = -0.9f;
// Somebody who has just talked still has the mouse on whom they clicked. A click there talks to them again; the key is
// for what the task leads to.
constexpr float PersonPointedAt = -0.5f;

// In degrees; 0 where one of them has no length.
float Between(Vector3 a, Vector3 b) {
  float lengths = a.Length() * b.Length();
  return lengths < 1e-15f ? 0 : std::acos(std::clamp(Dot(a, b) / lengths, -1.0f, 1.0f)) / ToRadians;
}

}  // namespace

PerRun<InteractableFocus> InteractableFocus::Now;

// ---- coming and going

void QueltInteractable::OnEnable() { InteractableFocus::Now->awake.push_back(this); }

void QueltInteractable::OnDisable() {
  std::erase(InteractableFocus::Now->awake, this);
  state_->wanted = state_->promptWanted = false;
  Show(false);
  Outline(nullptr);
}

void QueltInteractable::OnDestroy() {
  if (state_->prompt) Destroy(state_->prompt->node());
}

bool QueltInteractable::AnyOtherUnder(const Node* root, const QueltInteractable* except) {
  return root && std::ranges::any_of(InteractableFocus::Now->awake, [&](const QueltInteractable* one) {
           // One that stands elsewhere counts as long as it offers to do something with the thing.
           const bool about =
               one->target && one->state_->promptWanted && !one->comesLast && one->target->IsBelow(*root);
           return one != except && (about || one->node().IsBelow(*root));
         });
}

// ---- whether it is offered

bool QueltInteractable::Near() const {
  bool near = Away(Anchor()) <= distance + (HandPointsAt(Target()) ? Farther : 0);
  if (near) fromHere(near);
  return near;
}

// Whoever clicks a thing sees it and means it, though its prompt doesn't show: it is behind the back of an armchair, or
// a little too far away.
bool QueltInteractable::ReachedByClick() const {
  const Node* player = PlayerNode();
  if (!player || held || fromHere || Presence::Of(Target()) != Presence::Here) return false;
  const Bounds seen = QueltSight::DrawnArea(&Target());  // all of it, not the place where one would sit
  return FlatDistance(player->position(), NearestIn(seen, player->position())) <= distance + Farther;
}

// And looks at it, while no guide leads on.
bool QueltInteractable::IsBefore() const {
  constexpr float Close = 0.6f, Ahead = 25;  // metres, degrees
  const Node *eye = QueltViewer::Eye(), *player = PlayerNode();
  if (!eye || !player || !Wanted->empty() || Away(Anchor()) > Close) return false;
  return Between(AlongGround(eye->forward()), AlongGround(Anchor().position() - player->position())) < Ahead;
}

bool QueltInteractable::Allowed() const {
  bool may = true;
  available(may);
  return may;
}

bool QueltInteractable::Wants() {
  State& now = state_;
  bool aimed = Aimed(), met = mode == Mode::Aim ? aimed : Near() || (mode == Mode::Both && aimed);
  if (!met) {
    // It is asked all the same now and then: features keep the words of their prompts up to date there.
    if (Clock::RealTime() >= now.nextIdleAsk) {
      now.nextIdleAsk = Clock::RealTime() + Random::Shared().Between(0.4f, 0.6f);
      Allowed();
    }
    now.nextSight = 0;
    return false;
  }
  const bool looks = Clock::RealTime() >= now.nextSight;
  if (!looks && !now.inSight && !first && !aimed) return false;  // whether it may be offered matters once it is seen
  if (const bool may = Allowed() && Presence::Of(Target()) == Presence::Here;
      !may || first || aimed || about == About::Oneself) {
    now.nextSight = 0;
    return may;
  }
  if (looks) {
    now.nextSight = Clock::RealTime() + SightSeconds * Random::Shared().Between(0.75f, 1.25f);  // not all in one frame
    now.inSight = QueltSight::Noticed(&Target(), Area(), sightIgnore.Get());
  }
  return now.inSight;
}

void QueltInteractable::OnFrame() {
  state_->wanted = Wants();
  state_->promptWanted = state_->wanted && ByPrompt();
  state_->score = state_->promptWanted ? Score() : Never;
}

bool QueltInteractable::IsWanted(const Node& thing) {
  return std::ranges::any_of(*Wanted, [&](const auto& one) { return one && thing.IsBelow(*one); });
}

// The lower, the more it is meant: what is near, and ahead.
float QueltInteractable::Score() const {
  if (first) return -2;
  if (comesLast) return 1e6f;
  if (Aimed() || PointedAt(Target()) || PointedAt(node()) || HandPointsAt(Target()))
    return about == About::Person && DeviceManager::IsDesktop() && !IsGoal(*this) ? PersonPointedAt : -1;
  Vector3 place = Anchor().position();
  const Node *eye = QueltViewer::Eye(), *player = PlayerNode();
  if (!eye) return player ? Distance(place, player->position()) * 8 : 0;
  Vector3 from = eye->position(), ahead = eye->forward(), faced;
  if (player) {
    Vector3 head = player->position() + Up * 1.55f;
    if (Distance(head, from) > 0.8f) {  // seen from behind, it is the person who is near things, and turns to them
      from = head;
      faced = AlongGround(player->forward());
    }
  }
  constexpr float Before = 75, AtFeet = 0.8f;  // degrees, metres
  Vector3 way = place - from, flatAhead = AlongGround(ahead), flatWay = AlongGround(way);
  bool upright = flatAhead.LengthSquared() < 1e-4f || flatWay.LengthSquared() < 1e-4f;
  float around = upright ? 0 : Between(flatAhead, flatWay);
  const float upOrDown = std::abs(Between(ahead, way) - around);
  if (!upright && faced.LengthSquared() > 1e-4f) around = std::min(around, Between(faced, flatWay));
  const float score = way.Length() * 8 + around + 0.3f * upOrDown + yields;
  if (IsGoal(*this)) {
    const bool isBefore = around < Before || Away(Anchor()) < AtFeet;
    return std::min(score - 30, DeviceManager::IsDesktop() && isBefore ? AfterPointing + score / 1000 : Never);
  }
  return about == About::Seat && InteractableFocus::Now->hasGoalNear ? score + AfterGoals : score;
}

// ---- the focus

void QueltInteractable::Rest(Vector3 around, float metres, double seconds) {
  InteractableFocus::Now->rest = {around, metres, Clock::RealTime() + seconds};
}

// What one has in the hand, or does with oneself, can be ended at any time.
bool QueltInteractable::Rests() const {
  const auto& rest = InteractableFocus::Now->rest;
  return Clock::RealTime() < rest.until && !first && about != About::Oneself &&
         Distance(Target().position(), rest.around) < rest.metres;
}

int QueltInteractable::Showing() { return InteractableFocus::Now->showing; }

QueltInteractable* QueltInteractable::Focused() {
  QueltInteractable* focused = InteractableFocus::Now->focused.Get();
  return focused && focused->IsShowing() ? focused : nullptr;
}

Bounds QueltInteractable::Area() const {
  Bounds area = targetArea ? Bounds() : QueltSight::DrawnArea(&Target());
  targetArea(area);
  return area;
}

// A ball on a bench is meant before the bench: one can still sit down when it is taken.
Ref<QueltInteractable> QueltInteractable::WhatLiesOn(QueltInteractable& thing) {
  constexpr float Sinks = 0.1f, LowestSeat = 0.2f, HighestBack = 1.4f;  // metres
  std::optional<Bounds> under;
  for (QueltInteractable* one : InteractableFocus::Now->awake) {
    if (one == &thing || !one->state_->promptWanted || one->comesLast) continue;
    if (!under) under = QueltSight::DrawnArea(&thing.Target());  // all of it, not the place where one would sit
    const Bounds area = one->Area();
    const Vector3 middle = area.center();
    const float up = area.min.y - under->min.y, height = under->size().y;
    const bool onTop = std::abs(up - height) < Sinks;
    const bool beforeBack = up > LowestSeat && up < height && height < HighestBack;
    if (middle.x > under->min.x && middle.x < under->max.x && middle.z > under->min.z && middle.z < under->max.z &&
        (onTop || beforeBack))
      return Ref<QueltInteractable>(*one);
  }
  return Ref<QueltInteractable>(thing);
}

// What one has just done oneself changes prompts, and surprises nobody.
void QueltInteractable::NoteChange() {
  constexpr double OwnDoing = 1;  // seconds
  InteractableFocus& now = InteractableFocus::Now;
  const double since = std::exchange(state_->saysSince, Clock::RealTime());
  if (Clock::RealTime() > now.usedAt + OwnDoing && Clock::RealTime() >= since + Reaction)  // it was read
    now.before = {Ref<QueltInteractable>(*this), promptKey, state_->arguments, Clock::RealTime()};
}

// Something else stood there a moment ago. Where a picture takes long, people have seen that for longer.
bool QueltInteractable::HasJustCome() const {
  const auto& before = InteractableFocus::Now->before;
  const bool isSame = before.prompt == this && before.key == promptKey && before.arguments == state_->arguments;
  return !isSame && Clock::RealTime() <= before.until + Reaction + Clock::RealDelta();
}

bool QueltInteractable::HasGoalNear() {
  return std::ranges::any_of(InteractableFocus::Now->awake, [](const QueltInteractable* one) {
    return one->about != About::Seat && one->Near() && (one->about == About::Person || IsGoal(*one)) &&
           Presence::Of(one->Target()) == Presence::Here;
  });
}

// Not everybody can point at a seat, with a finger for example: who stands a step before it may mean it as well.
bool QueltInteractable::GivesWay() const {
  constexpr float OneStep = 0.9f;  // metres
  return about == About::Seat && InteractableFocus::Now->hasGoalNear && !IsPointedAt() && !IsGoal(*this) &&
         Away(Anchor()) > OneStep;
}

void QueltInteractable::Decide() {
  InteractableFocus& now = InteractableFocus::Now;
  if (std::exchange(now.frame, Clock::Frame()) == Clock::Frame()) return;
  QueltInteractable *best = nullptr, *last = now.focused.Get(), *seen = Focused();
  now.offered.clear();
  now.hasGoalNear = HasGoalNear();
  for (QueltInteractable* one : now.awake) {
    if (!one->state_->promptWanted || one->GivesWay()) continue;
    if (!best || one->state_->score < best->state_->score) best = one;
    if (!one->comesLast) now.offered.push_back(one->Anchor().position());
  }
  // What a hand points at is meant, though one may have to come a step closer: then nothing else is offered. A hand at
  // rest also points at things across the room, which mean nothing.
  constexpr float Step = 1;  // metres
  const bool isTooFar = now.metByHand && (!best || best->state_->score > -1) &&
                        std::ranges::any_of(now.awake, [&](QueltInteractable* one) {
                          return HandPointsAt(one->Target()) && one->mode != Mode::Aim && one->ByPrompt() &&
                                 !one->Near() && Away(one->Anchor()) <= one->distance + Farther + Step &&
                                 one->Allowed();
                        });
  if (isTooFar) best = nullptr;
  // It doesn't jump between things that are meant about equally.
  bool stays = best && last && last->state_->promptWanted && !last->GivesWay() && best->state_->score >= 0 &&
               last->state_->score <= best->state_->score + Stickiness;
  now.focused = Ref<QueltInteractable>(stays ? last : best);
  if (now.focused && now.focused->state_->score >= 0) now.focused = WhatLiesOn(*now.focused);
  now.blocked = QueltWorldClicks::Blocked();
  now.elsewhere = (*InteractableFocus::Elsewhere)();
  bool hand = PrimaryHeld(), pressed = hand && !std::exchange(now.handHeld, hand);
  now.handHeld = hand;
  now.usePressed = !now.blocked && (pressed || (KeyWentDown() && !Quelt::Editing::EditTypingFocus::Active()));
  if (now.usePressed && IsSecondKeyPress()) now.usePressed = false;
  // Who presses means the prompt that they saw, even if it would go in this very frame. Where another one has just come
  // in its place, such as that of a bench behind somebody who walks on, nothing happens: they read it, and press again.
  if (now.usePressed) {
    const bool goes = seen && seen != now.focused;
    if (goes && seen->Allowed() && !seen->HasJustCome())
      now.focused = Ref<QueltInteractable>(*seen);
    else if (goes || (now.focused && now.focused->HasJustCome()))
      now.usePressed = false;
  }
  if (isTooFar && now.usePressed && !seen) PlayNotice::ShowKey("interact.comeCloser");
  ReadClick();
  const Node* clicked = now.clicked ? now.clicked.Get() : now.beyond.Get();
  if (now.blocked || now.elsewhere || !clicked || ClickableThing(now.clicked.Get())) return;
  // A click that would do something from nearby, if only by the prompt that shows there, shall not seem to be lost.
  QueltInteractable* meant = nullptr;  // the nearest place of a bench
  for (QueltInteractable* one : now.awake) {
    const bool isThere = !one->first && !one->comesLast && one->about != About::Oneself;
    if (clicked->IsBelow(one->Target()) && one->mode != Mode::Aim && (isThere || one->ByClick()) &&
        !one->state_->wanted && (!meant || Away(one->Anchor()) < Away(meant->Anchor())) && one->Allowed())
      meant = one;
  }
  if (meant && meant->ReachedByClick()) return meant->Act();
  if ((meant && !meant->Near()) || ClickableFromNearer(clicked)) PlayNotice::ShowKey("interact.comeCloser");
}

void QueltInteractable::OnLateFrame() {
  Decide();
  const InteractableFocus& now = InteractableFocus::Now;
  Show(now.focused == this && !now.blocked && !now.elsewhere && !Rests());
  if (state_->showing) {
    state_->prompt->Follow(Anchor(), height);
    QueltTagFacing::Replace(Target().position());
    state_->prompt->ofOneself = about == About::Oneself;
    state_->prompt->SetBrief(about == About::Seat && !IsPointedAt() && !IsBefore());
  }
  bool byClick = state_->wanted && ByClick();
  Outline(highlight && (state_->showing || (byClick && PointedAt(Target()))) ? &Target() : nullptr);
  if (state_->showing && now.usePressed)
    Use();
  else if ((byClick || ClickMeansPrompt(*this)) && !now.blocked && ClickedOn(Target()))
    Act();
  else if (ClickMeansPrompt(*this) && !now.blocked && !held && now.clickFrame == Clock::Frame() &&
           PromptTransform()->Need<StaysForPointer>().StoodAt(now.downAt))
    Act();
}

// ---- the prompt

void QueltInteractable::Show(bool show) {
  State& now = state_;
  if (now.showing == show) return;
  now.showing = show;
  InteractableFocus::Now->showing += show ? 1 : -1;
  if (show)
    now.saysSince = Clock::RealTime();
  else
    NoteChange();
  if (!now.prompt) {
    now.prompt =
        QueltWorldPrompt::Create(Anchor(), height, promptKey, icon, now.hint.empty() ? DeviceHint() : now.hint);
    now.prompt->Pressed.Listen(this, &QueltInteractable::Use);
    now.prompt->thing = {this, [this](Bounds& area) { area = Area(); }};
    if (!now.arguments.empty()) now.prompt->Set(promptKey, icon, now.arguments);
  }
  now.prompt->held = held;
  now.prompt->SetShown(show);
}

void QueltInteractable::Outline(Node* thing) {
  auto& outline = state_->outline;
  if ((outline ? outline->Target() : nullptr) != thing) {
    if (outline) Destroy(outline->node());
    outline = thing ? Ref<QueltFocusHighlight>(QueltFocusHighlight::Show(*thing)) : nullptr;
  }
}

void QueltInteractable::SetPrompt(std::string_view key, std::string_view iconName,
                                  Quelt::UI::QueltLoc::Arguments arguments) {
  if (state_->showing && (promptKey != key || state_->arguments != arguments)) NoteChange();
  promptKey = key;
  icon = iconName;
  state_->arguments = std::move(arguments);
  if (state_->prompt) state_->prompt->Set(promptKey, icon, state_->arguments);
}

void QueltInteractable::SetHint(std::string_view key) {
  if (state_->hint == key) return;
  state_->hint = key;
  if (state_->prompt) state_->prompt->SetHint(key.empty() ? DeviceHint() : key);
}

std::string_view QueltInteractable::DeviceHint() {
  return DeviceManager::IsHeadset()  ? "interact.hint.headset"
         : DeviceManager::IsMobile() ? "interact.hint.touch"
                                     : "interact.hint.keyboard";
}

// ---- using it

void QueltInteractable::Use() {
  if (state_->showing && !QueltWorldClicks::Blocked()) Act();
}

void QueltInteractable::Act() {
  InteractableFocus::Now->usedAt = Clock::RealTime();
  Interacted();
}

bool QueltInteractable::UseHeld() const {
  if (PrimaryHeld() || (!DeviceManager::IsHeadset() && Keyboard::Held(Key::E))) return true;
  const Finger* finger = Fingers::Primary();
  const Mouse* mouse = Mouse::Current();
  return state_->prompt && state_->prompt->Hovered && ((finger && !finger->ended) || (mouse && mouse->Held()));
}

std::string QueltInteractable::UseWith() const {
  std::string word;
  if (useWithOf)
    useWithOf(word);
  else if (auto* thing = Target().Above<WorldThing>())
    word = thing->UseWith();
  return word;
}

bool QueltInteractable::ByPrompt() const { return DeviceManager::IsHeadset() || first || UseWith() != UseClick; }

bool QueltInteractable::ByClick() const {
  if (DeviceManager::IsHeadset()) return false;
  std::string word = UseWith();
  return word == UseClick || word == UseBoth;
}
