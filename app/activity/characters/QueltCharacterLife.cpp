/*
 * Lets a placed character act by itself: it looks at people, follows, strolls, waits for whoever
 * is in its way and greets. OnFrame thinks a few times a second on the device that decides, and
 * the results go out through stored texts and QueltMoves, or stay here for a copy that one player
 * has. OnLateFrame isn't bound to the deciding device: it turns look_ into a target for the face
 * and a turn of the body, and tells QueltCharacterTalk who is near. Boot has to come before
 * OnCreate, which reads the texts that Boot sets up.
 */
#include "app/activity/characters/QueltCharacterLife.h"

#include "app/activity/characters/PersonPictures.h"
#include "app/activity/characters/QueltCharacterFace.h"
#include "app/activity/characters/QueltSpeech.h"
#include "app/activity/flow/ThingInfo.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/network/hub/PlayValues.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/Presence.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/AlongGround.h"
#include "base/Numbers.h"
#include "base/PerRoom.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr double Thinks = 0.25;  // seconds from one thought to the next; half of it while it moves
constexpr double FollowsEvery = 0.75, NoPointsFor = 5, ShortestCooldown = 10;
constexpr double WaitsFor = 3, PassesFor = 2.5;  // seconds, for people in its way

// The number of the person it looks at, as text, or empty for nobody. A change that arrives goes
// into look_ through the callback in Boot.
PerRun<Own<ThingInfo>> looks;
PerRun<Own<ThingInfo>> meetings;                                   // whom it has greeted or talked with: ",1,,7,"
PerRoom<std::map<std::string, std::string, std::less<>>> metHere;  // the same, by copies that only one player sees

// With a comma on both sides, a search for 1 doesn't hit 11 or 21. Entries can be appended and cut
// out whole.
std::string Number(const QueltCharacterLife::Person& person) { return "," + std::to_string(person.actor) + ","; }

float YawOf(Vector3 way) { return std::atan2(way.x, way.z) * ToDegrees; }

// Whom it concerns: the room, or the person here alone, who has a copy of their own.
struct Hearers {
  explicit Hearers(const QueltCharacter& character)
      : audience(character.OwnCopy() ? Audience::TriggeringPlayer : Audience::Everyone) {
    // The audience and the actor go together: a copy of one's own names the local person as the
    // one who triggered it, a shared character names 0.
    run.TriggerActor = character.OwnCopy() ? ScriptAuthority::LocalActor() : 0;
  }
  Audience audience;
  ScriptRun run;
};

}  // namespace

// Once the room forgets a player, their number is cut out of what each present character has
// stored, so a later person with that number is greeted as new.
void QueltCharacterLife::Boot() {
  looks = Make<ThingInfo>("chl.", [](Node& thing, const std::string& text) {
    auto* life = thing.Get<QueltCharacterLife>();
    if (life) life->look_ = Numbers::ParseInt(text);
  });
  meetings = Make<ThingInfo>("chg.", [](Node&, const std::string&) {});
  PlayValues::RoomForgets->Listen(Action<const RoomPlayer&>([](const RoomPlayer& player) {
    const std::string number = Number({.actor = player.person});
    for (const QueltCharacter* character : QueltCharacter::Present()) {
      const std::string met = (*meetings)->Read(character->node());
      if (met.find(number) != std::string::npos) (*meetings)->Write(character->node(), Text::Replace(met, number, ""));
    }
  }));
}

void QueltCharacterLife::OnCreate() {
  character_ = node().Get<QueltCharacter>();
  // The first thought falls at a random moment within the interval, which spreads the work of
  // characters that were created together.
  nextThought_ = Clock::Time() + Random::Shared().Unit() * Thinks;
  // The callback reports changes, so a look that was stored before this component existed has to
  // be read here.
  look_ = Numbers::ParseInt((*looks)->Read(node()));
  character_->OnPhraseSaid.Listen(this, &QueltCharacterLife::NoteSaid);
}

void QueltCharacterLife::OnDisable() {
  if (character_) QueltCharacterTalk::Update(*character_, false);
}

// ---- deciding

void QueltCharacterLife::OnFrame() {
  // Just the deciding device gets past this; otherwise several would start moves and greetings for
  // the same character.
  if (!character_ || Clock::Time() < nextThought_ || !character_->DecidesHere()) return;
  const auto* mover = node().Get<QueltMover>();
  nextThought_ = Clock::Time() + (mover && mover->IsMoving() ? Thinks / 2 : Thinks);
  Think();
}

// The look is chosen first because it holds in each of the cases below. Being talked to then ends
// the thought early; without that, waiting comes before following, and following before strolling.
// Greeting comes last and also happens while it waits.
void QueltCharacterLife::Think() {
  const std::vector<Person> people = People();
  const std::optional<QueltCharacter::Following> following = character_->Follows();
  ChooseLook(people, following);
  const auto* mover = node().Get<QueltMover>();
  if (character_->TalkedTo()) {
    const bool strolls = mover && mover->Current() && !mover->Current()->done && mover->Current()->stroll;
    // Only a stroll of its own is broken off by a conversation; a move that it was told to make
    // goes on.
    if (strolls) QueltMoves::Stop(node());
    nextStroll_ = std::nullopt;
    // Those who talk with it count as met, so they aren't greeted afterwards. Others who merely
    // stand by are left out and can still be greeted.
    std::vector<Person> talkers = people;
    std::erase_if(talkers, [this](const Person& person) {
      return QueltCreatorNet::Info(person.player, QueltCharacter::TalkingKey) != character_->Id();
    });
    return Meet(talkers);
  }
  if (!WaitsForPeople(people)) {
    if (following)
      FollowOn(*following);
    else
      Stroll(people);
  }
  Greet(people);
}

// Offline, and for a copy of one's own, the list holds the person here alone, with number 0 if
// there is no player. People without an avatar are missing, as they have no place to measure from.
std::vector<QueltCharacterLife::Person> QueltCharacterLife::People() const {
  std::vector<Person> people;
  const auto add = [&](RoomPlayer* player) {
    if (const PlayerNetworkSetup* avatar = AvatarOf(player))
      people.push_back({player ? player->person : 0, player, avatar->node().position()});
  };
  if (!QueltCreatorNet::Online() || character_->OwnCopy()) {
    add(QueltCreatorNet::Me());
  } else {
    for (RoomPlayer* player : QueltCreatorNet::EveryoneNow()) add(player);
  }
  return people;
}

float QueltCharacterLife::Away(const Person& person) const { return FlatDistance(person.place, node().position()); }

// The nearest person, but not a new one at each step of a crowd.
void QueltCharacterLife::ChooseLook(const std::vector<Person>& people,
                                    const std::optional<QueltCharacter::Following>& following) {
  constexpr float Further = 0.75f, Nearer = 0.5f;  // metres: how long it keeps to somebody
  const IdleLife* idle = character_->Idle();
  const Person *chosen = nullptr, *now = nullptr;
  for (const Person& person : people) {
    if (look_ == person.actor) now = &person;
    if (idle && idle->lookAt.on && Away(person) <= idle->lookAt.radius && (!chosen || Away(person) < Away(*chosen)))
      chosen = &person;
  }
  // Whoever it looks at now keeps the look up to 0.75 metres beyond the radius, and until somebody
  // else is at least half a metre nearer. With the other at 2 metres, the present one keeps it at
  // 2.4 and loses it at 2.6.
  if (now && idle && idle->lookAt.on && Away(*now) <= idle->lookAt.radius + Further &&
      (!chosen || Away(*now) < Away(*chosen) + Nearer))
    chosen = now;
  // A person whom it follows comes before the nearest one, at whatever distance and even with
  // looking switched off.
  for (const Person& person : people) {
    if (following && !following->target.starts_with("o:") && following->Person() == person.player) chosen = &person;
  }
  const std::optional<int32_t> wanted = chosen ? std::optional(chosen->actor) : std::nullopt;
  if (character_->OwnCopy()) {
    // A copy keeps the choice to itself. For a shared character the text is compared first, so an
    // unchanged look isn't written again with each thought.
    look_ = wanted;
  } else if (const std::string text = wanted ? std::to_string(*wanted) : ""; (*looks)->Read(node()) != text) {
    look_ = wanted;
    (*looks)->Write(node(), text);
  }
}

// ---- going

void QueltCharacterLife::FollowOn(const QueltCharacter::Following& following) {
  constexpr float Behind = 0.7f, Moved = 1, Runs = 6;  // metres
  const Node* target = nullptr;
  if (following.target.starts_with("o:")) {
    target = ThingInfo::Find(std::string_view(following.target).substr(2));
    if (target == &node()) target = nullptr;
    // A thing that can't be found, or the character itself, ends the following. A person who isn't
    // here doesn't: the order stands, and it goes on once they have an avatar again.
    if (!target) return character_->StopFollowing();
  } else {
    if (const PlayerNetworkSetup* avatar = AvatarOf(following.Person())) target = &avatar->node();
  }
  if (!target || Clock::Time() < nextFollow_) return;
  nextFollow_ = Clock::Time() + FollowsEvery;
  const Vector3 place = target->position(), here = node().position();
  const float away = FlatDistance(place, here);
  // With a distance of 1.5 it sets out from 2.2 metres on. The gap of 0.7 keeps it from shuffling
  // after small steps, and the same target has to move a metre before a new move is sent.
  if (away < following.distance + Behind || (followedTo_ && FlatDistance(*followedTo_, place) < Moved)) return;
  followedTo_ = place;
  const Vector3 back = AlongGround(here - place).Unit();
  // The goal lies on its own side of the target, at the wished distance, so it stops short instead
  // of walking into it. It faces the target on arrival.
  const Vector3 spot = QueltMoves::Ground(place + back * following.distance, target);
  const Hearers hearers(*character_);
  QueltMoves::GoTo(node(), spot, {.pace = away > Runs ? character_->RunPace() : 1, .face = YawOf(-back)},
                   hearers.audience, &hearers.run)
      .Forget();
}

void QueltCharacterLife::Stroll(const std::vector<Person>& people) {
  constexpr float AtIt = 0.5f;  // metres
  // Forgetting the last goal lets a later order to follow start at once, even if the target stands
  // where it stood before.
  followedTo_ = std::nullopt;
  const auto* mover = node().Get<QueltMover>();
  const bool busy = mover && mover->Current() && !mover->Current()->done;
  const IdleLife* idle = character_->Idle();
  if (!idle || !idle->wander.on) {
    nextStroll_ = std::nullopt;
    return;
  }
  const double now = Clock::Time();
  // The pause is drawn anew whenever a move begins or ends, so it counts from the end of the last
  // walk, whoever ordered that walk.
  if (std::exchange(wasBusy_, busy) != busy || !nextStroll_) {
    const std::vector<float>& pause = idle->wander.pause;
    // No values give 5 seconds, a single 3 gives exactly 3, and 4 with 2 gives 4, as the upper end
    // is raised to the lower. Negative values count as 0.
    const float from = pause.empty() ? 5 : std::max(pause[0], 0.0f),
                to = std::max(from, pause.size() > 1 ? pause[1] : from);
    nextStroll_ = now + Lerp(from, to, Random::Shared().Unit());
  }
  if (busy || now < *nextStroll_ || now < character_->SpeakingUntil) return;
  // Nobody has to run after somebody whom they want to ask something.
  const CharacterBehaviour& behaviour = character_->Def()->behaviour;
  if (!behaviour.dialogue.empty() && std::ranges::any_of(people, [&](const Person& person) {
        return FlatDistance(person.place, node().position()) <= behaviour.talkRange;
      }))
    return;
  std::vector<QueltPoint*> points = QueltPoints::All();
  // What remains are the points listed for wandering, without the one it stands at: a walk to that
  // would end where it began.
  std::erase_if(points, [&](const QueltPoint* point) {
    return std::ranges::find(idle->wander.points, point->Id()) == idle->wander.points.end() ||
           Distance(point->Position(), node().position()) < AtIt;
  });
  if (points.empty()) {
    nextStroll_ = now + NoPointsFor;
    return;
  }
  // Cleared on leaving, so that a new pause is drawn at the next thought that gets this far.
  nextStroll_ = std::nullopt;
  const QueltPoint& point = *points[static_cast<size_t>(Random::Shared().Whole(0, static_cast<int>(points.size())))];
  const Hearers hearers(*character_);
  QueltMoves::GoTo(node(), point, {.stroll = true}, hearers.audience, &hearers.run).Forget();
}

// The room knows when the wait is over: it walks on although this device may have left by then.
bool QueltCharacterLife::WaitsForPeople(const std::vector<Person>& people) {
  constexpr float InTheWay = 1.4f, Ahead = 0.6f;  // metres; the cosine of the angle
  const auto* mover = node().Get<QueltMover>();
  if (!mover || !mover->Current() || mover->Current()->done || !character_->Def()->behaviour.solid) return false;
  const Vector3 forward = node().rotation() * Forward;
  const Person* blocks = nullptr;
  for (const Person& person : people) {
    const Vector3 way = AlongGround(person.place - node().position());
    // Somebody is in the way within 1.4 metres and about 53 degrees to either side of where it
    // faces.
    if (way.Length() < InTheWay && Dot(way.Unit(), forward) > Ahead) blocks = &person;
  }
  const MoveState& move = *mover->Current();
  const double now = QueltMover::Now();
  if (mover->IsPaused()) {
    // A pause without an end isn't lifted here. One with an end is lifted early as soon as the way
    // is free.
    if (!move.until || blocks) return true;
    passUntil_ = now + PassesFor;
    QueltMoves::Resume(node());
    return true;
  }
  // After a wait it walks for 2.5 seconds before it may pause again; otherwise someone who stays
  // put would hold it for good. If the wait ends at 100, the next can begin at 102.5. Using the
  // end stored in the move covers waits that ran out by themselves.
  const double passes = std::max(passUntil_, move.until ? *move.until + PassesFor : 0);
  if (!blocks || now < passes) return false;
  QueltMoves::Pause(node(), {}, WaitsFor);
  character_->OnBlocked(blocks->player);
  return true;
}

// ---- speaking

void QueltCharacterLife::NoteSaid(const std::string& phrase) {
  const IdleLife* idle = character_->Idle();
  const CharacterPhrase* said = character_->Def() ? character_->Def()->Phrase(phrase) : nullptr;
  // A phrase of the greeting set puts off the next greeting whoever had it said, so an ordered
  // hello isn't followed by one of its own.
  if (idle && said && said->set == idle->barks.set)
    nextGreeting_ = Clock::Time() + std::max<double>(idle->barks.cooldown, ShortestCooldown);
}

std::string QueltCharacterLife::Met() const {
  return character_->OwnCopy() ? metHere.Get()[character_->Id()] : (*meetings)->Read(node());
}

bool QueltCharacterLife::HasMet(const Person& person) const { return Met().find(Number(person)) != std::string::npos; }

// Numbers are added and none removed, so an equal length means nobody was new and nothing needs to
// be written.
void QueltCharacterLife::Meet(const std::vector<Person>& people) {
  std::string met = Met();
  const size_t before = met.size();
  for (const Person& person : people) {
    if (met.find(Number(person)) == std::string::npos) met += Number(person);
  }
  if (met.size() == before) return;
  if (character_->OwnCopy())
    metHere.Get()[character_->Id()] = std::move(met);
  else
    (*meetings)->Write(node(), met);
}

// Everybody once: who stays, comes back or has talked with it isn't greeted again.
void QueltCharacterLife::Greet(const std::vector<Person>& people) {
  const IdleLife* idle = character_->Idle();
  const double now = Clock::Time();
  const auto whom = character_->OwnCopy() ? Presence::For::Me : Presence::For::Room;
  if (Presence::Of(node(), whom) != Presence::Here || !idle || !idle->barks.on || now < nextGreeting_ ||
      now < character_->SpeakingUntil)
    return;
  std::vector<Person> near = people;
  std::erase_if(near, [&](const Person& person) { return Away(person) > idle->barks.radius; });
  // This also ends it when nobody is near, since all_of is true for an empty list. One new person
  // among several is enough for a greeting.
  if (std::ranges::all_of(near, [this](const Person& person) { return HasMet(person); })) return;
  std::vector<const CharacterPhrase*> phrases;
  for (const CharacterPhrase& phrase : character_->Def()->phrases) {
    if (phrase.set == idle->barks.set && !phrase.variants.empty()) phrases.push_back(&phrase);
  }
  if (phrases.empty()) return;
  // The cooldown is set and everybody near is noted before it speaks. One phrase therefore greets
  // the whole group, and the next thought doesn't start a second.
  nextGreeting_ = now + std::max<double>(idle->barks.cooldown, ShortestCooldown);
  Meet(near);
  const Hearers hearers(*character_);
  character_->Say(phrases[static_cast<size_t>(Random::Shared().Whole(0, static_cast<int>(phrases.size())))]->id,
                  hearers.audience, &hearers.run);
}

// Before it speaks: a first word that has to be fetched comes late, and a face beside it as well.
void QueltCharacterLife::FetchVoices() {
  constexpr int Most = 24;
  const QueltCharacter::Definition& def = character_->Def();
  // The address of the definition marks what has been fetched, so this can be called each frame,
  // and a newly read definition is fetched again.
  if (fetched_ == def.get()) return;
  fetched_ = def.get();
  PersonPictures::FaceFor (*def)().Forget();
  int count = 0;
  for (const CharacterPhrase& phrase : def->phrases) {
    for (const PhraseVariant& variant : phrase.variants) {
      std::string voice = QueltVoices::LinkOf(variant, QueltSpeech::LanguageFor(variant.text, variant));
      // Just variants with a link count towards the limit; those beyond the first 24 aren't loaded
      // ahead.
      if (!voice.empty() && count++ < Most) QueltVoices::Load(std::move(voice)).Forget();
    }
  }
}

// ---- what one sees, on every device

void QueltCharacterLife::OnLateFrame() {
  if (!character_) return;
  const bool alive = character_->IsAlive();
  Node* target = alive ? LookTarget() : nullptr;
  // Written each frame, also when there is no target: a body that was loaded later gets its
  // target, and an old one is let go.
  if (Node* body = character_->Body()) body->Need<QueltCharacterFace>().lookAt = target;
  if (alive) {
    // When it stops being alive, near_ is reset and the talk offer withdrawn once. Coming alive
    // again beside somebody therefore counts as a new approach.
    NoteNear();
  } else if (std::exchange(near_, false)) {
    QueltCharacterTalk::Update(*character_, false);
  }
  TurnBody(target);
}

void QueltCharacterLife::NoteNear() {
  constexpr float Hears = 6;  // metres beyond that
  const std::optional<Vector3> feet = MyFeet();
  const CharacterBehaviour& behaviour = character_->Def()->behaviour;
  // With a talkRange of 3, voices are fetched from 9 metres on and the person counts as near from
  // 3. A range under 1 is raised to 1, and without feet the person counts as far away.
  const float away = feet ? FlatDistance(*feet, node().position()) : 1e9f, reach = std::max(behaviour.talkRange, 1.0f);
  if (away <= reach + Hears) FetchVoices();
  const bool near = away <= reach;
  // Raised on entering the range, not while staying in it; leaving and coming back raises it
  // again.
  if (near && !near_) character_->OnPlayerNear(QueltCreatorNet::Me());
  near_ = near;
  QueltCharacterTalk::Update(*character_, near && !behaviour.dialogue.empty());
}

Node* QueltCharacterLife::LookTarget() const {
  // A held look wins even when it points at nobody: then there is no target, and look_ isn't
  // asked.
  if (character_->LookHeld()) return character_->HeldLook();
  if (!look_) return nullptr;
  const RoomPlayer* player = QueltCreatorNet::Online() ? QueltCreatorNet::WhoIs(*look_) : nullptr;
  // Offline there is no player to find, and null goes on to AvatarOf. Online null means that the
  // person has left, so it has to end here.
  if (QueltCreatorNet::Online() && !player) return nullptr;
  const PlayerNetworkSetup* avatar = AvatarOf(player);
  return !avatar ? nullptr : avatar->head() ? avatar->head() : &avatar->node();
}

// The body turns to people whom the head alone can't reach, and turns back when they are gone.
void QueltCharacterLife::TurnBody(const Node* target) {
  constexpr float Before = 25, Turns = 180, TurnsWalking = 540;  // degrees, and degrees a second
  Node* holder = character_->BodyHolder();
  if (!holder) return;
  const bool walks = character_->IsWalking();
  float wanted = 0;
  if (target && !walks && !character_->Sits()) {
    const Vector3 way = target->position() - node().position();
    if (std::hypot(way.x, way.z) > 0.1f) {
      // The angle is taken from the node, which stays as it is while the holder turns below it;
      // measured from the holder it would shrink with each step. From straight it turns once
      // HeadReach is passed, and then turns back within 25 degrees of the front, so it doesn't
      // waver at one limit.
      const float aside = WrapDegrees(YawOf(way) - node().rotation().ToEuler().y);
      const bool straight = std::abs(bodyYaw_) <= 1;
      wanted = std::abs(aside) <= (straight ? HeadReach : Before) ? 0 : aside;
    }
  }
  if (wanted == bodyYaw_) return;
  // At 180 degrees a second and a frame of 0.02 seconds a step is at most 3.6 degrees, so a turn
  // of 90 takes half a second. Walking brings it straight three times as fast.
  const float most = (walks ? TurnsWalking : Turns) * Clock::Delta();
  bodyYaw_ = WrapDegrees(bodyYaw_ + std::clamp(WrapDegrees(wanted - bodyYaw_), -most, most));
  holder->SetLocalRotation(Quaternion::Around(Up, bodyYaw_));
}

// ---- with whom the person here could talk

namespace {
PerRun<Ref<QueltCharacter>> near;
}

QueltCharacter* QueltCharacterTalk::Near() { return near->Get(); }

void QueltCharacterTalk::Update(QueltCharacter& character, bool isNear) {
  // Nothing happens if the state is already right. A character that reports itself far can't clear
  // another one's place this way.
  if ((*near == &character) == isNear) return;
  QueltCharacter* before = near->Get();
  // The new value is stored before the events go out, so a listener that asks Near already gets
  // it. The former one is reported as gone before the new one is reported as near.
  near = Ref<QueltCharacter>(isNear ? &character : nullptr);
  if (before) (*NearChanged)(*before, false);
  if (isNear) (*NearChanged)(character, true);
}

}  // namespace Quelt::Creator
