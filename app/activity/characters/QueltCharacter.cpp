/*
 * Brings a character of the scene to life: it reads the definition, builds the body and keeps its
 * plate, collider and place in step. Reload starts a Load, which goes through Appear and, where
 * the body has to change, BuildBody. These wait in between, so a ticket tells them whether a newer
 * load has begun. OnLateFrame then does what must follow the element each frame. The questions in
 * the first half tell other code who moves the character, who talks to it and whether it is alive.
 */
#include "app/activity/characters/QueltCharacter.h"

#include "app/activity/characters/QueltCharacterBody.h"
#include "app/activity/characters/QueltCharacterFace.h"
#include "app/activity/characters/QueltCharacterLife.h"
#include "app/activity/characters/QueltCharacterPlate.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/QueltSpeech.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/FaceDisc.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/avatars/TopOfHead.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/players/LetsNamesPast.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/Presence.h"
#include "app/room/map/MapBlip.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "base/Numbers.h"
#include "engine/animation/Animator.h"
#include "engine/physics/Collider.h"
#include "engine/scene/AskWhileWanted.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Waits.h"

// The body and parts of a character. Its commands are in CharacterCommands.cpp.

namespace Quelt::Creator {

namespace {
constexpr float TagGap = 0.24f, UsualHeight = 1.8f, Thickness = 0.28f;  // metres
constexpr float AsksAgain = 15;                                         // seconds
constexpr double CoverPatience = 20;                                    // seconds

// Keeps the face of a character in sight while it speaks, or somebody stands close to it: neither their own head nor
// names hide it.
void StaySeen(const QueltCharacter& one) {
  constexpr float Close = 2.5f, FaceHeight = 0.9f;  // metres; of the whole
  const Vector3 place = one.node().position();
  const auto* me = PlayerNetworkSetup::Instance.Get();
  if (!me) return;
  // Needs a definition further down. The caller makes sure of that by asking for a body first,
  // which is built from one.
  if (!one.LookHeld() && Clock::Time() >= one.SpeakingUntil && Distance(me->node().position(), place) >= Close) return;
  const Vector3 face = place + Up * one.Def()->body.heightM * FaceHeight;
  CameraOrbit::KeepInSight(face);
  QueltTagFacing::KeepClear(face);
}
}  // namespace

// ---- those in this space

std::vector<QueltCharacter*> QueltCharacter::Present() {
  std::vector<QueltCharacter*> all = QueltRecords::All<QueltCharacter>(CharacterPlacement::Block);
  std::erase_if(all, [](const QueltCharacter* one) { return !one || !one->ActiveAndEnabled(); });
  return all;
}

std::string QueltCharacter::Name() const {
  // The name given in the scene goes before that of the definition. Until one has been read, a
  // nameless character has the text for "unnamed".
  if (!block().name.empty()) return block().name;
  return *def_ ? (*def_)->Name() : UI::QueltLoc::Get("characters.unnamed");
}

Node& QueltCharacter::Head() const {
  Node* head = body_ ? QueltHumanoid::Head(body_->Below<Animator>()) : nullptr;
  // Falls back to the character's own node, so callers get a place even before there is a body.
  return head ? *head : node();
}

bool QueltCharacter::Shown() const { return Presence::Of(node()) == Presence::Here; }

const IdleLife* QueltCharacter::Idle() const {
  // Idle settings of the scene replace those of the definition as a whole; they aren't mixed. Null
  // means that nothing has been read yet.
  if (block().idle) return &*block().idle;
  return *def_ ? &(*def_)->behaviour.idle : nullptr;
}

bool QueltCharacter::OwnCopy() const {
  const auto* sync = node().Get<QueltNetworkTransform>();
  // In edit mode there are no personal copies: the makers then deal with the one that all share.
  return sync && sync->Personal && !EditMode::IsOn();
}

bool QueltCharacter::OwnHere() const {
  const auto* sync = node().Get<QueltNetworkTransform>();
  // Wider than OwnCopy: it also holds while just the pose is this person's own, and that isn't
  // ended by edit mode.
  return sync && (sync->PersonalPose || OwnCopy());
}

bool QueltCharacter::TalkedTo() const {
  // An empty id could match the entry of people who talk with nobody.
  if (Id().empty()) return false;
  const auto talks = [this](const RoomPlayer* player) { return QueltCreatorNet::Info(player, TalkingKey) == Id(); };
  // A personal copy asks just the person here, since what others say to theirs doesn't concern it.
  return OwnCopy() ? talks(QueltCreatorNet::Me()) : std::ranges::any_of(QueltCreatorNet::EveryoneNow(), talks);
}

void QueltCharacter::TalkingWith(const QueltCharacter* character) {
  RoomPlayer* me = QueltCreatorNet::Me();
  const std::string id = character ? character->Id() : "";
  // Null takes the entry away. Comparing first keeps an unchanged value from being sent again.
  if (me && QueltCreatorNet::Info(me, TalkingKey) != id)
    QueltCreatorNet::SetInfo(me, TalkingKey, id.empty() ? RoomValue() : RoomValue(id));
}

// The character stands still while its maker is alone. While others play, it goes on for all of them, even if the
// maker's device decides.
bool QueltCharacter::IsAlive() const {
  // The count includes the person here, so more than one means that somebody else is there.
  return *def_ && body_ && (!EditMode::IsOn() || QueltCreatorNet::EveryoneNow().size() > 1);
}

bool QueltCharacter::DecidesHere() const { return IsAlive() && (OwnCopy() || QueltCreatorNet::Decides()); }

bool QueltCharacter::IsWalking() const {
  const auto* mover = node().Get<QueltMover>();
  // Being moved isn't enough: the body itself has to go faster than `Walks`.
  return mover && mover->IsMoving() && motion_ && motion_->speed > Walks;
}

bool QueltCharacter::Sits() const { return QueltAnimations::Sits(stands_); }

// ---- its life as a component

void QueltCharacter::OnCreate() {
  node().Need<QueltCharacterLife>();
  PeopleBefore::Add(node());
  // The words that carry it get what people bump into when they are built, and anew with each change.
  const auto again = [this] { standsIn_ = std::nullopt; };
  element().ContentBuilt.Listen(this, again);
  element().PropsChanged.Listen(this, again);
  QueltRecords::Changed->Listen(this, &QueltCharacter::HearRecord);
  UI::QueltLoc::Changed().Listen(this, [this] {
    if (plate_ && *def_) plate_->Show(Name(), (*def_)->role.Get());
  });
}

void QueltCharacter::OnShown() { PresentChanged.Get()(); }

void QueltCharacter::OnHidden() {
  // The plate is made without a parent, so hiding the node wouldn't hide it.
  if (plate_) plate_->node().SetActive(false);
  PresentChanged.Get()();
}

void QueltCharacter::OnDestroy() {
  // Loads that still wait find their ticket outdated and stop.
  ++ticket_;
  if (holder_) Destroy(*holder_);
  if (plate_) Destroy(plate_->node());
  if (standIn_) Destroy(*standIn_);
  if (auto* life = node().Get<QueltCharacterLife>()) Destroy(*life);
  // ShowStandIn has switched off the colliders of the element's own look; here they come back.
  for (Collider* collider : node().AllBelow<Collider>()) collider->SetEnabled(true);
}

// ---- reading it

void QueltCharacter::Reload() { Load(++ticket_).Forget(); }

Task<> QueltCharacter::Load(int ticket) {
  RoomOpening::Wait cover("character(s)", CoverPatience);
  const Ref<QueltCharacter> self(this);
  // Asked after each wait. If a second Reload makes the ticket 2, the load with 1 ends without
  // changing anything. `self` has to be asked first, because `ticket_` can't be read once the
  // character is gone.
  const auto stale = [&] { return !self || ticket != ticket_; };
  const std::string reference = block().Reference();
  Definition def = co_await QueltCharacters::Library().Resolve(reference);
  if (stale()) co_return;
  gone_ = !def;
  if (gone_) {
    Log::Warning("[QueltCharacter] Character " + reference + " could not be read.");
    cover.End();
  }
  while (!def) {  // nobody may have answered
    co_await RealSeconds(AsksAgain);
    // An empty reference has nothing to ask for, so it ends here instead of asking every 15
    // seconds.
    if (stale() || reference.empty()) co_return;
    def = co_await QueltCharacters::Library().Resolve(reference);
    if (stale()) co_return;
  }
  gone_ = false;
  *def_ = def;
  // Nobody shall miss whom they have to talk to, but the room needn't wait for it.
  co_await AskWhileWanted([&] { return Appear(def, ticket); },
                          [&] {
                            cover.End();
                            return !stale();
                          });
}

Task<bool> QueltCharacter::Appear(Definition def, int ticket) {
  // What makes a new body necessary: its file and its height to the centimetre. 1.80 and 1.804
  // both give "1.80" and keep the body, as does a change of name, role or animations.
  const std::string made = def->body.File() + "|" + ::Numbers::Format(def->body.heightM, "F2");
  const Ref<QueltCharacter> self(this);
  bool built = body_ && built_ == made;
  if (built)
    QueltCharacterBody::Animate(*motion_, def->animations);
  else
    built = co_await BuildBody(def, ticket);
  if (!self || ticket != ticket_) co_return false;
  // Noted on success alone. After a failed build the old value stays, so the next try builds
  // again.
  if (built) built_ = made;
  // Runs even if the body failed, so that plate, place and face follow the new definition. The
  // result still says false, which lets Load ask again.
  Dress();
  PutAtStart();
  ReadFace();
  PresentChanged.Get()();
  co_return built;
}

Task<bool> QueltCharacter::BuildBody(Definition def, int ticket) {
  const Ref<QueltCharacter> self(this);
  MakeHolder();
  const Ref<Node> made = co_await QueltCharacterBody::Build(*def, holder_);
  if (!made) co_return false;  // it keeps the one it has
  if (!self || ticket != ticket_) {
    // This body came too late for anybody to take it over, so it has to be removed here.
    Destroy(*made);
    co_return false;
  }
  // The old body goes when the new one is there, so a slow or failed build leaves no gap.
  if (body_) Destroy(*body_);
  body_ = made;
  motion_ = CharacterMotion::Of(*made);
  made->SetLayers(static_cast<uint8_t>(Layers::Number("Player")));  // the map marks people and doesn't draw them
  MapBlip::AddPerson(*holder_, [id = Id()](Node& mark, float size) { FaceDisc::Add(mark, size).Show(id); });
  made->Need<QueltCharacterFace>().blinks = def->body.eyes;
  element().ShowParts();  // it may be hidden
  Stand();
  BodyReady();
  // This also reaches the listener from OnCreate, so the colliders are gone through again now that
  // there is a body.
  element().ContentBuilt();  // features of the element measure the body, or put things into its hands
  co_return true;
}

// The body is no part of the element's own look, and keeps its size however the element is stretched.
void QueltCharacter::MakeHolder() {
  if (!holder_) {
    holder_ = node().AddChild("CharacterBody");
    holder_->Add<QueltTraitsExempt>();
    shade_ = QueltBlobShadow::Attach(*holder_);
  }
  const Vector3 scale = node().worldScale();
  // Undoes the stretch: a scale of 2 gives 0.5, and together they make 1. The lower limit keeps a
  // scale of 0 from dividing by zero.
  const auto share = [](float by) { return 1 / std::max(std::abs(by), 0.0001f); };
  const Vector3 own{share(scale.x), share(scale.y), share(scale.z)};
  // Called each frame, so it writes just when something has changed.
  if (Distance(holder_->localScale(), own) > 0.0001f) holder_->SetLocalScale(own);
}

void QueltCharacter::Dress() {
  const CharacterBody& body = (*def_)->body;
  Stand();
  if (body.nameTag && !plate_) plate_ = QueltCharacterPlate::Make();
  // Follows the definition both ways: a reload that takes the name tag away removes the plate, and
  // a later one can make it again.
  if (!body.nameTag && plate_) Destroy(plate_->node());
  if (body.nameTag) plate_->Show(Name(), (*def_)->role.Get());
  AddCollider();
}

// A character without a body has no collider.
void QueltCharacter::AddCollider() {
  if (!body_) return;
  if (!collider_) {
    collider_ = holder_->Add<Collider>();
    holder_->Need<LetsNamesPast>();
  }
  // The limits hold for the collider alone. The capsule's middle is at half its height, 0.9 m for
  // 1.8, so that it stands on the ground.
  const float height = std::clamp((*def_)->body.heightM, 0.5f, 3.0f);
  collider_->SetCapsule(Up * (height / 2), Thickness, height);
  // As a trigger it lets people walk through, but can still be noticed.
  collider_->SetTrigger(!(*def_)->behaviour.solid);
  standsIn_ = std::nullopt;
}

void QueltCharacter::HearRecord(std::string_view kind, RuntimeMadeObject&) {
  // The starting point may be built after the character. While it is awaited, any change to a
  // point tries again.
  if (awaitsStart_ && kind == QueltPoint::Kind) PutAtStart();
}

void QueltCharacter::PutAtStart() {
  const QueltPoint* start = block().start.empty() ? nullptr : QueltPoints::Get(block().start);
  // Waits just for a point that is named but not found; without a name there is nothing to wait
  // for.
  awaitsStart_ = !start && !block().start.empty();
  const auto* mover = node().Get<QueltMover>();
  // A reload mustn't pull back a character that has been moved or is on its way.
  if (!start || moved_->has_value() || (mover && mover->Current())) return;
  if (auto* sync = node().Get<QueltNetworkTransform>()) {
    // Keeps the pose that its author gave it before it is put elsewhere.
    home_ = sync->AuthoredPose();
    sync->MarkDisplaced();
  }
  node().SetPosition(start->Position());
  node().SetRotation(start->Facing());
}

float QueltCharacter::WordsHeight() const {
  return (*def_ ? (*def_)->body.heightM : UsualHeight) + QueltSpeech::HeadRoom;
}

// ---- each frame, when it has moved

void QueltCharacter::OnLateFrame() {
  if (holder_) MakeHolder();  // its element may have been stretched
  const bool shown = Shown();
  // Nobody shall bump into a character that they can't see.
  if (collider_) collider_->SetEnabled(shown);
  if (shade_) shade_->SetActive(shown);
  TurnToFace();
  ShowStandIn();
  PlacePlate();
  if (body_ && shown) StaySeen(*this);
}

// Its makers find it before its body has come, or where that can't be had.
void QueltCharacter::ShowStandIn() {
  const bool shown = !body_ && EditMode::IsOn();
  // An empty `standsIn_` equals neither true nor false. Resetting it therefore makes the next
  // frame do the work below even if the answer is the same.
  if (standsIn_ == shown) return;
  standsIn_ = shown;
  for (Collider* collider : node().AllBelow<Collider>()) {
    // The character's own capsule is left out, as OnLateFrame decides about it.
    if (collider_ != collider) collider->SetEnabled(shown);
  }
  if (shown && !standIn_) {
    standIn_ = node().AddChild("CharacterStandIn");
    standIn_->Add<QueltTraitsExempt>();
    CreatorMarkers::Part(*standIn_, Mesh::Capsule(), Up * 0.9f, {}, {0.5f, 0.9f, 0.5f}, {0.71f, 0.78f, 0.84f, 0.5f});
    CreatorMarkers::Name(*standIn_, Name(), Up * 2.1f);
  }
  if (standIn_) standIn_->SetActive(shown);
}

void QueltCharacter::PlacePlate() {
  if (!plate_) return;
  const bool shown = body_ && Shown() && !(*NamedElsewhere)(*this);
  plate_->node().SetActive(shown);
  if (!shown) return;
  const CharacterBody& body = (*def_)->body;
  // Measured on the body as it is now, so the plate comes down when it sits. Where that can't be
  // had, the height from the definition serves.
  const Vector3 head = TopOfHead::Of(*body_).value_or(node().position() + Up * body.heightM);
  plate_->Place(head + Up * body.tagLift, TagGap);
}

}  // namespace Quelt::Creator
